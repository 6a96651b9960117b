#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "FactoryGuard.h"
#include "VyrHybAssemble.h"
#include "VyrKroJournalList.h"
#include "VyrRef.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrSurParam.h"

// Joins bodies as a host does. Each result must pass the body checker, each input stay as it was, and the journal tell
// the fate of each of its faces and border edges once.
class JoinTest : public FactoryTest {
protected:
  struct Counts {
    int shells, faces, edges, vertices;
    friend bool operator==(const Counts&, const Counts&) = default;
    friend std::ostream& operator<<(std::ostream& out, const Counts& c) {
      return out << c.shells << " shells, " << c.faces << " faces, " << c.edges << " edges, " << c.vertices
                 << " vertices";
    }
  };
  static Counts Count(const VyrBody* body);

  using Options = std::function<void(VyrHybAssemble&)>;
  std::unique_ptr<VyrHybAssemble> MakeJoin(VyrListPtrVyrBody bodies, double tolerance, const Options& setOptions = {});
  // Null when the join gives no body.
  VyrBody* Join(const VyrListPtrVyrBody& bodies, double tolerance = 0.001, const Options& setOptions = {});
  // The run and the checks alone; the join is kept for further questions.
  VyrBody* RunJoin(VyrHybAssemble& join, const VyrListPtrVyrBody& bodies);

  // Each face as a sheet of its own that shares nothing with its neighbours, every second one turned round.
  VyrListPtrVyrBody TakeApart(VyrBody* body);
  // The same, each moved its own way by less than twice the slip. The way tells one draw of them from another.
  VyrListPtrVyrBody TakeApartAndSlip(VyrBody* body, double slip, double way, double phase = 0);
  // A polygon square to z.
  VyrBody* MakeFlatFace(const std::vector<VyrSurParam>& corners, double z = 0);
  VyrListPtrVyrBody KeepAll(const VyrListPtrVyrBody& bodies);

  VyrRef<VyrSoftwareConfiguration> configuration_ =
      VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration());
  // Of the last join.
  VyrRef<VyrKroJournalList> journal_;

private:
  void CheckBody(VyrBody* body);
  void CheckJournal(const VyrListPtrVyrBody& bodies, const VyrBody* result);
};
