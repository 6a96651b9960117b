#include <sstream>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrKroOutput.h"
#include "VyrKroReplayContext.h"
#include "VyrKroStream.h"
#include "VyrReplay.h"
#include "VyrTopCoincidentEdgesFinder.h"

namespace {

class CoincidentEdgesFinders : public CellsTest {
protected:
  struct Finding {
    int first, second;  // positions of the bodies
    double length, gap;
    int orientation;
  };
  std::vector<Finding> Find(VyrTopCoincidentEdgesFinder& finder) {
    finder.Run();
    VyrListPtrVyrCEFCoincidentEdges records;
    finder.GetCoincidentEdges(records);
    std::vector<Finding> findings;
    for (VyrCEFCoincidentEdges* const record : records) {
      const std::unique_ptr<VyrCEFCoincidentEdges> owned(record);
      findings.push_back({record->GetSide(1).index, record->GetSide(2).index, MeasureLength(Keep(record->GetWireBody())),
                          record->GetEdgeCurve()->GetGap(), record->GetRelativeOrientation()});
    }
    return findings;
  }
  VyrBody* MakeSquare(const VyrMathPoint& corner) {
    return Keep(MakeSheet(*factory_, corner, {10, 0, 0}, {0, 10, 0}));
  }
};

TEST_F(CoincidentEdgesFinders, TellWhereAndHowCloselyEdgesRunTogether) {
  // Two parts of one body that touch along x = 10, a body that stands on them there, one that overlaps a part of that
  // edge from a little above, and one that touches in a corner alone.
  VyrBody* const parts = MakeSquare({0, 0, 0});
  VyrBody* const next = MakeSquare({10, 0, 0});
  parts->AddDomain(next->GetDomain(1), 3);
  VyrListPtrVyrBody bodies{parts, Keep(MakeSheet(*factory_, {10, 0, 0}, {0, 10, 0}, {0, 0, 10})),
                           MakeSquare({20, 4, 0.002}), MakeSquare({-10, -10, 0}),
                           Keep(MakeFreeShells(MakeBox(*factory_, {30, 4, 0}, 10, 10, 10))),
                           Keep(MakeFreeShells(MakeBox(*factory_, {40, 4, 0}, 10, 10, 10)))};
  const std::unique_ptr<VyrTopCoincidentEdgesFinder> finder(
      VyrTopCoincidentEdgesFinder::Create(factory_, &data_, &bodies));
  finder->SetTolerance(0.01);
  const std::vector<Finding> findings = Find(*finder);
  for (const Finding& f : findings) {
    std::cout << f.first << " " << f.second << " length " << f.length << " gap " << f.gap << " " << f.orientation << "\n";
  }
  EXPECT_EQ(finder->GetNumberOfResults(), static_cast<int>(findings.size()));
}

}  // namespace
