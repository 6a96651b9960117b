#include <gtest/gtest.h>

#include <cmath>

#include "JoinTest.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKroDiagnosis.h"
#include "VyrMathConstants.h"
#include "VyrNurbsSurface.h"
#include "VyrShell.h"

namespace {

// What a join tells of places that it cannot join, or is not sure of.
class JoinFindings : public JoinTest {
protected:
  // Keys with the numbers of faces and edges that they show: "KEY 2 1". Input bodies may stand between the two.
  std::vector<std::string> Read(const VyrListPtrVyrKroDiagnosis& diagnoses) {
    std::vector<std::string> texts;
    for (const VyrKroDiagnosis* diagnosis : diagnoses) {
      VyrListPtrVyrBody faces, edges;
      diagnosis->GetLocation(faces, edges);
      int nbFaces = 0, nbEdges = 0;
      for (VyrBody* body : faces) {
        nbFaces += Keep(body)->GetNbCells(2);
        nbEdges += body->GetNbCells(2) ? 0 : body->GetNbCells(1);
      }
      for (VyrBody* body : edges) nbEdges += body->GetNbCells(2) ? 0 : Keep(body)->GetNbCells(1);
      texts.push_back(diagnosis->GetMsgId() + std::string(" ") + std::to_string(nbFaces) + " " +
                      std::to_string(nbEdges));
    }
    return texts;
  }
  std::vector<std::string> ReadError(const VyrError* error) {
    VyrListPtrVyrKroDiagnosis diagnoses;
    if (error) error->GetDiagnosisList(diagnoses, 1);
    return Read(diagnoses);
  }
  std::vector<std::string> JoinAndReadWarnings(const VyrListPtrVyrBody& bodies, double tolerance = 0.001,
                                               bool wantsSolids = false) {
    const auto join = MakeJoin(bodies, tolerance, [=](VyrHybAssemble& it) {
      it.SetWarningMode(VyrKroWarning(701));
      it.SetVolumeCreationMode(wantsSolids);
    });
    RunJoin(*join, bodies);
    const std::unique_ptr<VyrError> warnings(join->GetWarning());
    return ReadError(warnings.get());
  }
  VyrBody* MakeRectangle(const VyrMathPoint& corner, const VyrMathVector& u, const VyrMathVector& v) {
    return Keep(MakeSheet(*factory_, corner, u, v));
  }

  // The very faces, each in a body of its own.
  VyrListPtrVyrBody MakePartsWithSharedEdges(const VyrBody* body) {
    VyrListPtrVyrCell faces;
    body->GetAllCells(faces, 2);
    VyrListPtrVyrBody parts;
    for (VyrCell* face : faces) {
      parts.Append(Keep(factory_->CreateBody()));
      VyrShell* const shell = parts[parts.Size()]->CreateShell();
      shell->AddCell(face);
      parts[parts.Size()]->AddDomain(shell);
    }
    return parts;
  }

  // Twisted sheets that close after half a turn, so that they have no two sides. Two neighbours may stand apart.
  VyrListPtrVyrBody MakeTwistedBand(double gap, int count = 5) {
    const auto getRung = [=](int i, double side, double away) {
      const double around = i * Vyr2PI / count, twist = i * VyrPI / count;
      const VyrMathVector out(std::cos(around), std::sin(around), 0), up(0, 0, 1);
      return VyrMathO + out * (30 + away) + (out * std::cos(twist) + up * std::sin(twist)) * (5 * side);
    };
    VyrListPtrVyrBody sheets;
    for (int i = 0; i < count; ++i) {
      const double away = i == 2 ? gap : 0;
      sheets.Append(
          Keep(MakeSurfaceBody(*factory_, factory_->CreateNurbsSurface(1, {0, 30}, {2, 2}, 1, {0, 10}, {2, 2},
                                                                       {getRung(i, -1, away), getRung(i + 1, -1, 0),
                                                                        getRung(i, 1, away), getRung(i + 1, 1, 0)}))));
    }
    return sheets;
  }
};

using Texts = std::vector<std::string>;

// Another sheet on one of its edges does not give it two sides.
TEST_F(JoinFindings, ABandWithHalfATwistIsRefused) {
  for (const bool hasSheet : {false, true}) {
    VyrListPtrVyrBody sheets = MakeTwistedBand(0);
    if (hasSheet) sheets.Append(MakeRectangle({25, 0, 0}, {10, 0, 0}, {0, 0, 40}));
    try {
      Join(sheets);
      ADD_FAILURE() << "the band was joined";
    } catch (const VyrTopOpInError& error) {
      EXPECT_STREQ(error.GetMsgId(), "TopOpIntJoinUnoriSkin_ERR_6622");
      EXPECT_EQ(ReadError(&error), Texts{"TopOpIntJoinUnoriSkin_ERR_6622 2 2"});
    }
  }
}

TEST_F(JoinFindings, ABandOpensWhereItsSheetsStandApart) {
  const VyrListPtrVyrBody band = MakeTwistedBand(0.005);
  EXPECT_EQ(JoinAndReadWarnings(band, 0.01), Texts{"TopOpIntJoinWngOnRBE_ERR_6620 2 1"});
  EXPECT_EQ(Count(Join(band, 0.01)), (Counts{1, 5, 16, 12}));
}

TEST_F(JoinFindings, FacesTooManyGoIntoABodyOfTheirOwnWhenAllowed) {
  const VyrListPtrVyrBody band = MakeTwistedBand(0);
  const auto suppressing = MakeJoin(band, 0.001, [](VyrHybAssemble& join) { join.SetSuppressMode(1); });
  EXPECT_EQ(Count(RunJoin(*suppressing, band)), (Counts{1, 3, 10, 8}));
  EXPECT_EQ(Keep(suppressing->GetSuppressBody())->GetNbCells(2), 2);

  const auto failsafe = MakeJoin(band, 0.001, [](VyrHybAssemble& join) { join.SetFailsafeMode(1); });
  failsafe->Run();
  std::vector<int> faces;
  while (failsafe->NextResult()) faces.push_back(Keep(failsafe->GetResult())->GetNbCells(2));
  EXPECT_EQ(faces, (std::vector<int>{3, 2}));
  VyrListPtrVyrKroDiagnosis diagnoses;
  failsafe->GetFailsafeDiagnosis(diagnoses);
  EXPECT_EQ(Read(diagnoses), Texts{"TopOpIntJoinUnoriSkin_ERR_6622 2 2"});
  for (VyrKroDiagnosis* diagnosis : diagnoses) diagnosis->Release();

  // Of two sheets both are too many.
  const auto none = MakeJoin(MakeTwistedBand(0, 2), 0.001, [](VyrHybAssemble& join) { join.SetSuppressMode(1); });
  EXPECT_THROW(none->Run(), VyrTopOpInError);
}

// The two lie closer to each other than to their neighbour, which stays open.
TEST_F(JoinFindings, ADoubleFaceThatIsJoinedWithItselfIsTold) {
  const VyrMathVector x(10, 0, 0), y(0, 10, 0);
  VyrBody* const left = MakeRectangle({-0.005, 0, 0}, -x, y);
  const VyrListPtrVyrBody sheets{left, MakeRectangle(VyrMathO, x, y), MakeRectangle(VyrMathO, x, y)};
  EXPECT_EQ(JoinAndReadWarnings(sheets, 0.01), Texts{"TopOpIntJoinWngOnRBE_ERR_6620 8 4"});
  EXPECT_EQ(JoinAndReadWarnings({left, sheets[2]}, 0.01), Texts{});
}

TEST_F(JoinFindings, DoubtfulResultsAreToldWhenAsked) {
  const VyrMathVector x(10, 0, 0), y(0, 10, 0), z(0, 0, 10);
  VyrBody* const left = MakeRectangle(VyrMathO, -x, y);
  VyrBody* const right = MakeRectangle(VyrMathO, x, y);
  EXPECT_EQ(JoinAndReadWarnings({left, right}), Texts{});
  EXPECT_EQ(JoinAndReadWarnings({left, right, MakeRectangle(VyrMathO, z, y)}),
            Texts{"TopOpIntJoinNonManifold_ERR_6624 3 3"});
  // Solids let the third sheet join over a gap.
  EXPECT_EQ(JoinAndReadWarnings({left, right, MakeRectangle({0, 0, 0.005}, z, y)}, 0.01, true),
            Texts{"TopOpIntJoinNonManifold_ERR_6624 3 3"});
  // The third sheet has both ends of the edge, but bends away from it between them and stays by itself.
  VyrBody* const bent = Keep(MakeSurfaceBody(
      *factory_,
      factory_->CreateNurbsSurface(2, {0, 10}, {3, 3}, 1, {0, 10}, {2, 2},
                                   {{0, 0, 0}, {0, 5, 0.012}, {0, 10, 0}, {0, 0, 10}, {0, 5, 10}, {0, 10, 10}})));
  EXPECT_EQ(JoinAndReadWarnings({left, right, bent}, 0.01), Texts{"TopOpIntJoinNonManifold_ERR_6624 3 2"});

  // Two bodies with a face in common; its border needs no word of its own.
  VyrBody* const both =
      Keep(MakeSurfaceBody(*factory_,
                           factory_->CreateNurbsSurface(1, {0, 20}, {2, 2}, 1, {0, 10}, {2, 2},
                                                        {{0, 0, 0}, {20, 0, 0}, {0, 10, 0}, {20, 10, 0}}),
                           2));
  EXPECT_EQ(JoinAndReadWarnings({both, MakePartsWithSharedEdges(both)[1]}),
            Texts{"TopOpInJoinSharedFaces_ERR_6614 1 0"});

  // Four sheets whose edges were joined over gaps. These edges branch, and no single wire shows them.
  VyrBody* const joined = Join(KeepAll(MakeGridOfSheets(*factory_, 2, 10, 0.005)), 0.01);
  EXPECT_EQ(JoinAndReadWarnings(MakePartsWithSharedEdges(joined), 0.002), Texts{"TopOpInJoinSharedCells_ERR_6613 0 4"});
}

}  // namespace
