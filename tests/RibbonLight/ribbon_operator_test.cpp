// The base of ribbon operators: what it keeps for its ribs, and what it leaves in the body.
#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrKroJournalList.h"
#include "VyrPlane.h"
#include "VyrRibInit.h"
#include "VyrRibTopOp.h"
#include "VyrSurface.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopologicalOperator.h"

namespace {
// Makes a ribbon shell of the first face of its body, and an intermediate one of the second.
class ShellRibbon : public VyrRibTopOp {
public:
  using VyrRibTopOp::VyrRibTopOp;
  // Raises the planned failure, if there is one, before it touches the body. Otherwise it makes
  // two shells that differ only in what the ribbon is told: the first is to be kept, the second is
  // to be deleted.
  void ComputeRibbon() override {
    if (failure) failure->Raise();
    const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(body_);
    for (int i = 1; i <= 2; ++i) {
      VyrShell* const shell = body_->CreateShell();
      shell->AddCell(faces[i]);
      body_->AddDomain(shell, 3);
      i == 1 ? AddDomainsToKeep(result = shell) : AddShellToDelete(shell);
    }
  }
  // Empty, but needed: the one of the base throws, as RefuseWhatOnlyTheirOwnersKnow shows.
  void CreateRibbon() override {}
  using VyrRibTopOp::facesToSimplify_;
  using VyrRibTopOp::Simplify;
  using VyrRibTopOp::trackedEdges_;

  // Belongs to the body; set by ComputeRibbon, so null until the ribbon has run.
  VyrShell* result = nullptr;
  std::unique_ptr<VyrError> failure;
};

// Supplies two ribs and nothing else, so the questions it does not override still reach the base
// and its errors.
class TwoRibs : public VyrRibInit {
public:
  using VyrRibInit::VyrRibInit;
  bool Init() override {
    for (int i = 0; i < 2; ++i) ribs_.push_back(std::make_unique<VyrTopRib>());
    // Points into ribs_, which owns the ribs. They are held by pointer, so their addresses survive
    // growth of the vector.
    firstRib_ = ribs_.front().get();
    return true;
  }
};
}  // namespace

using RibbonOperators = CellsTest;

TEST_F(RibbonOperators, LeaveOnlyWhatIsToBeKept) {
  for (const bool noTrim : {true, false}) {
    VyrBody* const body = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
    ShellRibbon ribbon(level_, nullptr, body);
    ribbon.SetNoTrim(noTrim);
    // The flag also serves as the mode: true runs mode 1, which freezes the body, false runs mode
    // 0.
    ribbon.Run(noTrim);
    EXPECT_EQ(body->IsFrozen(), noTrim) << "mode 0 leaves the body open";
    // The intermediate shell always goes, the initial one only when nothing is to be trimmed.
    EXPECT_EQ(body->GetNbDomains(), noTrim ? 1 : 2);
    EXPECT_TRUE(ribbon.result->IsIn(body));
    EXPECT_EQ(ribbon.result->GetNbCells(), 1);
  }
}

// Two things are divided and merged again: a plane made as two faces, then one edge cut at its
// middle. The ribbon merges only what it has been given, in facesToSimplify_ or in trackedEdges_.
TEST_F(RibbonOperators, MergeWhatTheyHaveDivided) {
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}));
  plane->SetLimits({{0, 0, plane}, {10, 10, plane}});
  VyrBody* const body = Keep(MakeSurfaceBody(*factory_, plane, 2, 1));
  ShellRibbon ribbon(level_, journal.get(), body);
  ribbon.AddDomainsToKeep();
  ribbon.facesToSimplify_ = CellsOf<VyrFace>(body);
  ribbon.Simplify(ShellOf(body), nullptr, false);
  EXPECT_EQ(body->GetNbCells(2), 1);

  VyrEdge* const side = CellsOf<VyrEdge>(body)[1];
  VyrCrvParam start, end, middle;
  side->GetEndParams(start, end);
  middle.SetParam(0.5, start, end);
  int count = 0;
  // The returned memory is the caller's and is released with free; the pieces are not needed, only
  // their number below.
  std::free(VyrTopologicalOperator(factory_, &data_, body).SplitEdge(side, middle, count));
  EXPECT_EQ(body->GetNbCells(1), 7);
  for (VyrEdge* edge : CellsOf<VyrEdge>(body)) ribbon.trackedEdges_.emplace_back(edge);
  ribbon.Simplify(ShellOf(body), nullptr, false);
  // The cut made 7 edges out of 6, and merging brings back 6.
  EXPECT_EQ(body->GetNbCells(1), 6);
}

TEST_F(RibbonOperators, HideInternalErrorsOnly) {
  VyrBody* const body = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  ShellRibbon ribbon(level_, nullptr, body);
  ribbon.AddDomainsToKeep();
  // Runs the ribbon with a copy of the failure, which ComputeRibbon raises, and returns the key of
  // the error that comes out. An internal error comes out under one general key, an error of the
  // input under its own.
  const auto getKey = [&](const VyrError& failure) {
    ribbon.failure = failure.Clone();
    try {
      ribbon.Run(1);
    } catch (const VyrError& error) {
      return std::string(error.GetMsgId());
    }
    return std::string();
  };
  EXPECT_EQ(getKey(QuillonInternalError(QuillonFault::Inconsistent)), "TopOpIntRibbonInternalError");
  EXPECT_EQ(getKey(VyrTopOpInError("TopOpInNotPlanar_ERR_5001")), "TopOpInNotPlanar_ERR_5001");
}

// The bases stand for no ribbon by themselves.
TEST_F(RibbonOperators, RefuseWhatOnlyTheirOwnersKnow) {
  VyrBody* const body = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrRibTopOp ribbon(&data_, body);
  ribbon.AddDomainsToKeep();
  EXPECT_EQ(GetErrorOf([&] { ribbon.Run(1); }), "TopOpIntRibbonInitialization");
  EXPECT_EQ(GetErrorOf([&] { ribbon.CreateRibbon(); }), "TopOpIntRibbonInitialization");
  EXPECT_EQ(GetErrorOf([&] { ribbon.AdvSewing(nullptr, nullptr, nullptr, 1); }), "TopOpIntNotImplemented");
  EXPECT_EQ(GetErrorOf([&] { ribbon.SetReLaunchValue(1); }), "TopOpIntInvalidInput");
  TwoRibs init(nullptr, body, level_);
  VyrListPtrVyrBody bodies;
  // Each question is wrapped on its own, so that one throwing does not keep the rest from being
  // asked.
  const std::function<void()> questions[] = {
      [&] { init.GetInitialShell(); },
      [&] { init.GetInitialBody(); },
      [&] { init.GetAllInitialBodies(bodies); },
      [&] { init.UpdateSupports(nullptr, nullptr, nullptr, nullptr); },
      [&] { init.IsMatching(nullptr, 1); },
      [&] { init.IsMatching(nullptr, nullptr, nullptr); },
      [&] { init.GetNumberOfLimitingElements(); },
      [&] { init.GetFirstAndLastTwisted(); },
  };
  for (const auto& ask : questions) EXPECT_THROW(ask(), QuillonInternalError);
}

TEST_F(RibbonOperators, HoldInitialisationsAndTheirRibs) {
  VyrBody* const body = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  // Made without a configuration; Append hands it the one of the ribbon.
  TwoRibs init(nullptr, body, nullptr);
  VyrRibTopOp ribbon(level_, nullptr, body);
  ribbon.AddDomainsToKeep();
  ribbon.Append(&init);
  EXPECT_EQ(ribbon.GetRibInit(1), &init);
  EXPECT_EQ(ribbon.GetRibInit(2), nullptr);
  EXPECT_EQ(init.GetSoftwareConfiguration(), level_);
  ASSERT_TRUE(init.Run());
  EXPECT_EQ(init.GetNextRib(), init.GetRib(1));
  // There are two ribs, yet the walk ends after one: Init sets only firstRib_ and joins no rib to
  // the next. GetRib and LocateRib go by number and reach both.
  EXPECT_EQ(init.GetNextRib(), nullptr);
  EXPECT_EQ(init.LocateRib(init.GetRib(2)), 2);
  // A number past the end is an error here, while GetRibInit above gives null for it.
  EXPECT_THROW(init.GetRib(3), QuillonInternalError);
  // No longer done, it counts as empty and hands out no ribs, though they were made.
  init.SetDone(false);
  EXPECT_TRUE(init.IsEmpty());
  EXPECT_EQ(init.GetNextRib(), nullptr);
}

TEST_F(RibbonOperators, RememberGrownSurfacesAndSkinFaces) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrFace* const face = VyrCellsOf<VyrFace>(sheet)[1];
  VyrRibTopOp ribbon(level_, nullptr, nullptr);
  // The smaller limits run from the low corner to the middle. Measured against them the surface
  // has grown, measured against its present ones it has not.
  VyrSurLimits present = face->GetSurface()->GetLimits(), smaller(present.GetLow(), present.GetParam(0.5, 0.5));
  EXPECT_EQ(ribbon.AddExtrSurfAndLimits(face->GetSurface(), present), 0) << "it has not grown";
  EXPECT_EQ(ribbon.AddExtrSurfAndLimits(face->GetSurface(), smaller), 1);
  // A surface is recorded once; the second time gives 0.
  EXPECT_EQ(ribbon.AddExtrSurfAndLimits(face->GetSurface(), smaller), 0);
  EXPECT_TRUE(smaller.IsContaining(*ribbon.GetOldMaxLim(1)));

  ribbon.AddSkinFace(face, -1, 1);
  // The face is already stored for this side, so the first orientation, -1, stays.
  ribbon.AddSkinFace(face, 1, 1);
  VyrListPtrVyrFace faces;
  VyrRawCollint orientations;
  ribbon.GetStoredSkinFaces(faces, orientations, 1);
  EXPECT_EQ(faces.Size(), 1);
  EXPECT_EQ(orientations, VyrRawCollint{-1});
  // Nothing was stored for side -1, and the lists are emptied before they are filled.
  ribbon.GetStoredSkinFaces(faces, orientations, -1);
  EXPECT_EQ(faces.Size(), 0);
}
