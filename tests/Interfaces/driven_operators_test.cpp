/*
 * Drives the joining, splitting, trimming, disconnecting, intersecting, projecting and border
 * operators over simple sheets, boxes and tubes. As a rule a test builds its bodies in the factory
 * of the HostRun, lets With create the operator in two ways through BOTH, sets options, runs it
 * and returns a number for Compare to hold against the expected one. This is an area or a length,
 * or for a stopped run the count of questions. run.Run leaves the body in run.result, so what is
 * asked about the result comes after it. Tests of failures call op.Run themselves and catch the
 * error.
 */
#include "HostRuns.h"
#include "QuillonCuts.h"
#include "QuillonJoin.h"
#include "QuillonProjection.h"
#include "TestBodies.h"
#include "VyrContextForFastRunExt.h"
#include "VyrErrors.h"
#include "VyrPlane.h"
#include "VyrRemoveFacesInShell.h"

namespace {

// Doubtful places of a cut.
void TellDoubts(HostRun& run, auto& op) {
  // The getters fill the lists, and beside each list goes the operator's own count or flag, so
  // that a mismatch shows in the notes. The callers ask only after the run, when the operator has
  // met these places.
  VyrListPtrVyrCell ambiguous, common, tangent;
  run.Tell("ambiguous", op.GetAmbiguousCells(ambiguous), op.GetNbAmbiguousCells(), ambiguous);
  run.Tell("common", op.GetConfusionCells(common), op.GetNbConfusionCells(), common);
  run.Tell("tangent", op.GetTangentDesignCells(tangent), op.IsResultTangentDesign(), tangent);
}

}  // namespace

using DrivenOperatorsTest = HostRunsTest;

TEST_F(DrivenOperatorsTest, Joins) {
  // Two sheets of 10 by 6 and 7 by 6 share the border at x = 10, so the joined area is 60 + 42 =
  // 102.
  Compare(102, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrListPtrVyrBody sheets{MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0}),
                             MakeSheet(f, {10, 0, 0}, {7, 0, 0}, {0, 6, 0})};
    return run.With(BOTH(TopAssemble, &f, &run.data, &sheets), [&](auto& op) {
      // Every option is told again after a change, which also notes a setter that touches an
      // option other than its own.
      const auto tellOptions = [&] {
        run.Tell("options", op.GetTolerance(), op.GetFreezeMode(), op.GetCheckReport(), op.GetBorderMode(),
                 op.GetFirstPassMode(), op.GetSimplifyMode(), op.GetSimplifyModeForNoChange(), op.GetSuppressMode(),
                 op.GetAngleMode(), op.GetAngleValue(), op.GetAllAngleErrorInOneShotMode(), op.GetKeepSmallEdgesMode());
      };
      tellOptions();
      op.SetTolerance(0.01), tellOptions();
      op.SetFreezeMode(VyrBodyFreezeOff), tellOptions();
      op.SetCheckReport(0), tellOptions();
      op.SetBorderMode(0), tellOptions();
      op.SetFirstPassMode(0), tellOptions();
      op.SetSimplifyModeForNoChange(2), tellOptions();
      op.SetSimplifyMode(1), tellOptions();
      op.SetSuppressMode(1), tellOptions();
      op.SetAngleMode(1), tellOptions();
      op.SetAngleValue(170), tellOptions();
      op.SetAllAngleErrorInOneShot(1), tellOptions();
      op.SetKeepSmallEdges(1), tellOptions();
      // tellOptions asks for none of these last three, so only the run can show what they do.
      op.SetQuickMode(1);
      op.SetMergeEdgesFromSameShell(1);
      op.SetUseEdgeCurveForMerge(1);
      return run.Run(op);
    });
  });
}

// Three sheets in a row, the last one beyond a gap of 0.05.
TEST_F(DrivenOperatorsTest, JoinsThatActOnTheirOptions) {
  // The areas are 60, 42 and 6, hence the 108 of the calls below: no option may lose or double a
  // sheet. The sheets are built anew in each pass, and setOptions gets them too, because some
  // options need cells of just these bodies.
  const auto join = [&](double size, const auto& setOptions, bool hasJournal = true) {
    Compare(size, [&](HostRun& run) {
      VyrGeoFactory& f = *run.factory;
      VyrListPtrVyrBody sheets{MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0}),
                               MakeSheet(f, {10, 0, 0}, {7, 0, 0}, {0, 6, 0}),
                               MakeSheet(f, {17.05, 0, 0}, {1, 0, 0}, {0, 6, 0})};
      return run.With(BOTH(TopAssemble, &f, &run.data, &sheets), [&](auto& op) {
        setOptions(op, sheets);
        const double area = run.Run(op, hasJournal);
        // Some of the options may leave the operator without merged edges to give. The id of the
        // error is then told in place of the edges, so a refusal is noted like an answer, and the
        // area is still returned.
        try {
          const VyrBody* const merged = op.GetAllMergedEdges();
          run.Tell("merged", merged, MeasureLength(merged));
        } catch (const VyrError& error) {
          run.Tell(error.GetMsgId());
        }
        return area;
      });
    });
  };
  join(108, [](auto& op, const auto&) { op.SetReturnSeparateBodies(true); });
  join(108, [](auto& op, const auto&) { op.SetAllMergedEdgesRequired(false); });
  // Here the operator is told to do without journals, so run.Run gets false for hasJournal to
  // match.
  join(
      108, [](auto& op, const auto&) { op.SetReturnSeparateBodies(true), op.SetJournalsRequired(false); }, false);
  join(108, [](auto& op, const auto& sheets) {
    // Both sheets have an edge with its middle at (10, 3, 0). They are two separate cells until
    // the join, so each is looked up in its own body.
    VyrListPtrVyrCell edges{CellAt<VyrEdge>(sheets[1], {10, 3, 0}), CellAt<VyrEdge>(sheets[2], {10, 3, 0})};
    op.SetCellsToMerge(edges);
    // From here on the operator has only what it took from the list when it was set. If it had
    // kept a mere pointer to the list, it would find it empty in the run.
    edges.RemoveAll();
  });
  join(108, [](auto& op, const auto& sheets) {
    for (const double y : {0, 6}) {
      // The gap between x = 17 and x = 17.05 has two ends, at y = 0 and y = 6. Each pass pairs the
      // two vertices that face each other there, one from either sheet.
      const VyrListPtrVyrCell ends{CellAt<VyrVertex>(sheets[2], {17, y, 0}),
                                   CellAt<VyrVertex>(sheets[3], {17.05, y, 0})};
      op.SetMatchingCells(ends);
    }
  });
}

// A wall stands on the floor at x = 4.
TEST_F(DrivenOperatorsTest, Splits) {
  // The wall reaches from z = -1 to z = 2 and so passes through the floor, along all of its width.
  // What stays is the piece from x = 0 to x = 4, which is 4 * 6 = 24; the other one would be 36.
  Compare(24, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const floor = MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0});
    VyrBody* const wall = MakeSheet(f, {4, 0, -1}, {0, 6, 0}, {0, 0, 3});
    VyrBody* const scrap = MakePointBody(f, {1, 1, 1});
    return run.With(
        BOTH(TopSplitShell, &f, &run.data, floor, wall, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION), [&](auto& op) {
          const auto tellOptions = [&] {
            // The 2 is neither off nor on, so it would show in the notes if a getter did not write
            // its answer.
            unsigned char halfSpace = 2, singly = 2;
            op.GetKeepHalfSpaceMode(halfSpace), op.GetSingleExtrapolMode(singly);
            run.Tell("options", op.GetExtrapolMode(), op.GetWirePositionningMode(), op.GetTangentDesignMode(),
                     op.GetSelectedCellsByLayDownMode(), op.GetErrorForClosedWireWithSingleVertexMode(),
                     op.GetSimplifyMode(), halfSpace, singly);
          };
          tellOptions();
          op.SetExtrapolMode(1), tellOptions();
          op.SetWirePositionningMode(1), tellOptions();
          op.SetWarningOnTangentDesign(1), tellOptions();
          op.SetThrowErrorForClosedWireWithSingleVertex(0), tellOptions();
          op.SetSimplifyMode(1), tellOptions();
          op.SetKeepHalfSpaceMode(true), tellOptions();
          op.SetKeepHalfSpaceMode(false);  // the wall is no unbounded plane
          op.SetSingleExtrapolMode(true), tellOptions();
          op.SetLyingOnLinksKept(1);
          op.SetRemoveBody(scrap);
          const double area = run.Run(op);
          TellDoubts(run, op);
          return area;
        });
  });
}

// Of a floor that a wall parts at x = 4, and that a tube only touches at x = 8.
TEST_F(DrivenOperatorsTest, ChosenPieces) {
  // The wall parts the floor into 24 on the left and 36 on the right. The chosen point (1, 1, 0)
  // lies on the left, and 36 is expected, so the first list of SetSelectedCells names what goes
  // and not what stays.
  Compare(36, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const floor = MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0});
    VyrBody* const wall = MakeSheet(f, {4, 0, -1}, {0, 6, 0}, {0, 0, 3});
    VyrListPtrVyrCell small{CellsOf<VyrVertex>(MakePointBody(f, {1, 1, 0}))}, none;
    return run.With(BOTH(TopSplitShellWithKeepRemove, &f, &run.data, floor, wall), [&](auto& op) {
      // The chosen vertex belongs to a body of its own and is no cell of the floor or the wall. It
      // can only point to a piece by the place where it lies, which is what this mode is for.
      op.SetSelectedCellsByLayDownMode(1);
      run.Tell("by places", op.GetSelectedCellsByLayDownMode());
      op.SetSelectedCells(small, none);
      const double area = run.Run(op);
      TellDoubts(run, op);
      return area;
    });
  });
}

// A piece cannot both stay and go. The error shows it, and the copy of another body, which the host has named for it,
// goes.
TEST_F(DrivenOperatorsTest, RefusedChoices) {
  // The 24 is the area of the piece shown by the error, from x = 0 to x = 4, in which the corner
  // (0, 0, 0) lies. The wall has 6 * 3 = 18, so its area would give another sum if it were among
  // the bodies located.
  Compare(24, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const floor = MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0});
    VyrBody* const wall = MakeSheet(f, {4, 0, -1}, {0, 6, 0}, {0, 0, 3});
    VyrListPtrVyrCell corner{CellAt<VyrVertex>(floor, {0, 0, 0})};
    return run.With(BOTH(TopSplitShellWithKeepRemove, &f, &run.data, floor, wall), [&](auto& op) {
      op.SetErrorBody(wall);
      // The same vertex stands in both lists, which is the contradiction that makes the run fail.
      op.SetSelectedCells(corner, corner);
      // The area stays 0 if no error comes, so a run that passes quietly does not meet the
      // expected 24.
      double area = 0;
      try {
        op.Run();
      } catch (const VyrError& error) {
        VyrListPtrVyrKroDiagnosis diagnoses;
        error.GetDiagnosisList(diagnoses, 1);
        VyrListPtrVyrBody located, others;
        for (const VyrKroDiagnosis* const diagnosis : diagnoses) diagnosis->GetLocation(located, others);
        run.Tell(error.GetMsgId(), located, others);
        for (const VyrBody* const body : located) area += MeasureArea(body);
      }
      return area;
    });
  });
}

// Two walls of 6 by 4 cross in the middle; on one side of the first there is a shelf, on which the second one stands.
TEST_F(DrivenOperatorsTest, Trims) {
  // Each wall loses the half beyond the other one, so 3 * 4 = 12 of either is left, 24 together.
  Compare(24, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const first = MakeSheet(f, {0, 0, 0}, {6, 0, 0}, {0, 0, 4});
    VyrBody* const second = MakeSheet(f, {3, -3, 0}, {0, 6, 0}, {0, 0, 4});
    return run.With(BOTH(TopTrimShell, &f, &run.data, first, second, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION),
                    [&](auto& op) {
                      op.SetSimplifyMode(1);
                      // Only whether there is a context is told, since its address would differ
                      // from run to run.
                      run.Tell("simplifies", op.GetSimplifyMode(), op.GetHybTrimContextForFastRun(false) != nullptr);
                      const double area = run.Run(op);
                      TellDoubts(run, op);
                      return area;
                    });
  });
}

// A floor of 36 faces has lost one since it was trimmed with a wall: the second run starts from the first result.
TEST_F(DrivenOperatorsTest, TrimsFromAnEarlierRun) {
  // The faces are 10 by 10. Left of the wall at x = 25 the floor keeps 25 * 60 = 1500, less 100
  // for the lost face around (5, 55), which lies on that side. The wall keeps one half of its
  // height, 60 * 20 = 1200, so the sum is 2600.
  Compare(25 * 60 - 100 + 60 * 20, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrPlane* const plane = f.CreatePlane(VyrMathPlane(VyrMathO));
    plane->SetLimits({{0, 0, plane}, {60, 60, plane}});
    VyrBody* const floor = MakeSurfaceBody(f, plane, 6, 6);
    VyrBody* const wall = MakeSheet(f, {25, 0, -20}, {0, 60, 0}, {0, 0, 40});
    // The first trim writes into a journal of its own, apart from the one in run.data, because it
    // is handed over below as the record of just that run.
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(run.data.GetSoftwareConfiguration()));
    VyrTopData data(run.data.GetSoftwareConfiguration(), journal.get());
    const std::unique_ptr<VyrHybTrim> first(
        VyrCreateTopTrimShell(&f, &data, floor, wall, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    // It notes what the next one needs.
    VyrRef<VyrHybTrimContextForFastRun>::Adopt(first->GetHybTrimContextForFastRun(1));
    // The context has to be asked for before this run, or nothing would be noted for the next one.
    first->Run();
    VyrBody* const trimmed = first->GetResult();
    const VyrListPtrVyrCell lost{CellAt<VyrFace>(floor, {5, 55, 0})};
    VyrRemoveFacesInShell edit(&f, &run.data, floor, &lost);
    edit.Run();
    VyrBody* const now = edit.GetResult();
    return run.With(
        BOTH(TopTrimShell, &f, &run.data, now, wall, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION), [&](auto& op) {
          // held keeps the context alive past the run, because its status is read afterwards.
          const auto held = VyrRef<VyrHybTrimContextForFastRun>::Adopt(op.GetHybTrimContextForFastRun(true));
          VyrContextForFastRunExt* const context = held->GetExtensible();
          // The earlier inputs and the new ones stand in the same order: floor has become now,
          // while the wall is the same in both. After them come the earlier result and the journal
          // that leads to it.
          context->SetRuns({floor, wall}, {now, wall}, {trimmed}, {journal.get()});
          const double area = run.Run(op);
          // The area alone would not tell a fast run from a full one, as both should give 2600.
          // The status shows that the earlier result could really be used.
          EXPECT_EQ(context->GetStatus(), VyrFastRunPossible) << context->GetReasonOfImpossibility();
          return area;
        });
  });
}

TEST_F(DrivenOperatorsTest, Disconnections) {
  // Disconnecting takes nothing away, so the whole 10 * 6 = 60 remains. The line at x = 4 parts it
  // into pieces of 24 and 36, which are told one by one below.
  Compare(60, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const floor = MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0});
    VyrBody* const line = MakePolyline(f, {{4, 0, 0}, {4, 6, 0}});
    return run.With(BOTH(TopDisconnectShell, &f, &run.data, floor, line), [&](auto& op) {
      const auto tellOptions = [&] { run.Tell("options", op.GetQueryMode(), op.GetImprintFollowUpMode()); };
      tellOptions();
      op.SetQueryMode(2), tellOptions();
      op.SetQueryMode(1), tellOptions();
      op.SetImprintFollowUpMode(true), tellOptions();
      // Tracking is turned on before the run because the links between drawn and made cells are
      // asked for after it.
      op.SetTrackDisconnectingCells(true);
      op.SetResultCleaning(true, 0.01);
      op.ReportInternalEdges();
      const double area = run.Run(op);
      VyrCell* const drawn = CellsOf<VyrEdge>(line)[1];
      // The way is followed in both directions: from the drawn edge to the one made for it in the
      // result, and from there back to what caused it, which should be the drawn edge again.
      VyrCell* const made = op.GetCorrespondingCell(drawn);
      VyrListPtrVyrCell disconnecting;
      op.GetDisconnectingCells(made, disconnecting);
      run.Tell("made", made, disconnecting, disconnecting[1] == drawn);
      for (VyrFace* const face : CellsOf<VyrFace>(run.result)) {
        run.Tell("piece", MeasureArea(face), op.GetCorrespondingPackNumber(face), op.GetCorrespondingSide(face));
      }
      return area;
    });
  });
}

// A tube with its axis along z and two upright plates, of which one crosses it and one touches it.
TEST_F(DrivenOperatorsTest, Intersections) {
  // The tube has radius 3 and height 5. The plate at x = 0 crosses it, the one at x = 3 touches it
  // along a single line as long as the tube is high, and that line is the expected 5.
  Compare(5, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const tube = MakeFreeShells(MakeCylinder(f, VyrMathAxis(), 3, 5));
    VyrBody* const plates = MakeSheet(f, {0, -9, 1}, {0, 18, 0}, {0, 0, 3});
    // The second plate becomes domain 2 of the same body, which is how it is picked out below.
    plates->AddDomain(MakeSheet(f, {3, -9, -1}, {0, 18, 0}, {0, 0, 10})->GetDomain(1));
    return run.With(BOTH(TopIntersect, &f, &run.data, tube, plates), [&](auto& op) {
      const auto tellOptions = [&] {
        VyrBody* reference = nullptr;
        const int mode = op.GetSingleSupportMode(reference);
        run.Tell("options", op.GetBoundaryResultMode(), op.GetOnShellMode(), op.GetTangentDesignMode(),
                 op.IsBooleanOperationWillFollow(), mode, reference);
      };
      tellOptions();
      op.SetBoundaryResultMode(1), tellOptions();
      op.SetBoundaryResultMode(0), tellOptions();
      op.SetOnShellMode(nullptr, 1), tellOptions();
      op.SetOnShellMode(nullptr, 0), tellOptions();
      op.SetWarningOnTangentDesign(1), tellOptions();
      op.SetBooleanOperationWillFollow(1), tellOptions();
      op.SetSingleSupportMode(1, plates), tellOptions();
      // With the choice of domain 2 only the touching plate counts. The crossing one is 3 high and
      // would give two lines of 3.
      op.SetFirstDomainToIntersect(tube->GetDomain(1));
      op.SetSecondDomainToIntersect(plates->GetDomain(2));
      const double length = run.Run(op);
      VyrListPtrVyrCell tangent;
      run.Tell("tangent", op.GetTangentDesignCells(tangent), op.IsResultTangentDesign(), tangent);
      return length;
    });
  });
}

// Of two lines above a box the second one, onto its lid.
TEST_F(DrivenOperatorsTest, Projections) {
  // The second line runs from x = 1 to x = 9, so its image on the lid is 8 long. The first would
  // give only 2.
  Compare(8, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const box = MakeFreeShells(MakeBox(f, {0, 0, 0}, 10, 10, 10));
    VyrBody* const lines = MakePolyline(f, {{1, 2, 20}, {3, 2, 20}});
    lines->AddDomain(MakePolyline(f, {{1, 5, 13}, {9, 5, 13}})->GetDomain(1));
    VyrMathDirection down(0, 0, -1);
    VyrListPtrVyrFace lid{CellAt<VyrFace>(box, {5, 5, 10})};
    return run.With(BOTH(TopProject, &f, &run.data, lines, box, &down), [&](auto& op) {
      const auto tellOptions = [&] {
        int smoothing = -1, cleaning = -1;
        short extrapolation = -1;
        op.GetNewSmoothing(smoothing), op.GetOutputWireCleaning3DMode(cleaning), op.GetExtrapolationMode(extrapolation);
        run.Tell("options", op.GetContext(), op.GetSuppressFlattenDomainMode(), op.IsCoveredFacesActive(),
                 op.IsMaxDistanceActive(), op.GetSimplificationMode(), smoothing, cleaning, extrapolation);
      };
      tellOptions();
      op.SetContext(POSAGE), tellOptions();
      // The context is set back here, so the run works as a projection.
      op.SetContext(PROJECTION), tellOptions();
      op.SetSuppressFlattenDomainMode(1), tellOptions();
      op.SetCoveredFaces(lid), tellOptions();
      op.SetMaxDistanceValue(5), tellOptions();
      op.SetSimplificationMode(true), tellOptions();
      op.SetNewSmoothing(1), tellOptions();
      op.SetNewSmoothing(0);  // the tool for it is missing
      op.SetOutputWireCleaning3DMode(1), tellOptions();
      op.SetExtrapolationMode(1), tellOptions();
      op.SetDomainToProject(lines->GetDomain(2));
      op.SetDomainSupport(box->GetDomain(1));
      const double length = run.Run(op);
      run.Tell("reach", op.GetMaxDistanceValue(), op.IsCompletelyLaidDown(), op.GetDistance(run.result->GetDomain(1)));
      return length;
    });
  });
}

TEST_F(DrivenOperatorsTest, Borders) {
  // The border is followed from the edge at x = 0, which is 6 long. At both ends the next edge
  // turns off at a right angle, so with tangent continuity it stops there; the whole border would
  // be 32.
  Compare(6, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const floor = MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0});
    VyrCell* const side = CellAt<VyrEdge>(floor, {0, 3, 0});
    return run.With(BOTH(TopBoundary, &f, &run.data, floor, nullptr, side, TANGENT_CONTINUITY),
                    [&](auto& op) { return run.Run(op); });
  });
}

// A sheet that touches a tube: the host hears of it, has its own word in the warnings, and takes them all away.
TEST_F(DrivenOperatorsTest, WarningsAndAnswersOfAllOperators) {
  // The tube only touches the sheet and cuts nothing off, so the whole 10 * 10 = 100 stays.
  Compare(100, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const sheet = MakeSheet(f, VyrMathO, {10, 0, 0}, {0, 10, 0});
    // The third direction, the axis of the tube, is y. It runs at x = 5 and z = 3, and with radius
    // 3 the tube just reaches down to z = 0 and meets the sheet in one line.
    const VyrMathAxis along({5, -5, 3}, VyrMathVector(0, 0, 1), VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0));
    VyrBody* const tube = MakeFreeShells(MakeCylinder(f, along, 3, 20));
    return run.With(BOTH(TopSplitShell, &f, &run.data, sheet, tube, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION),
                    [&](auto& op) {
                      // The callback captures nothing, so the count it raises has to be static. A
                      // static keeps its value from one pass to the next, hence the reset to 0
                      // before use.
                      static int nbQuestions;
                      nbQuestions = 0;
                      // The comma counts the question and then answers 0, which lets the run go
                      // on.
                      op.EnableInterrupt([](int, int) -> unsigned char { return ++nbQuestions, 0; });
                      op.SetWarningMode(VyrKroWarningOn);
                      op.SetResultStatus(3, 4);
                      op.SetOperatorId("Mine");
                      short first = 0, second = 0;
                      op.GetResultStatus(first, second);
                      VyrTopData data;
                      op.GetTopData(data);
                      run.Tell("modes", op.GetWarningMode(), first, second, data.GetJournal() == run.data.GetJournal(),
                               op.GetJournal() == run.data.GetJournal(), op.GetFactory() == &f,
                               op.GetSoftwareConfiguration() == data.GetSoftwareConfiguration());
                      run.told << *op.GetOperatorId() << "\n";
                      const double area = run.Run(op);
                      run.Tell("questions", nbQuestions);

                      const auto tellWarnings = [&] {
                        // The caller owns what GetWarning returns, so unique_ptr deletes it. It
                        // may be null when there are no warnings, and then nothing is told.
                        const std::unique_ptr<VyrTopOpInError> warnings(op.GetWarning());
                        VyrListPtrVyrKroDiagnosis diagnoses;
                        if (warnings) warnings->GetDiagnosisList(diagnoses, 1);
                        for (const VyrKroDiagnosis* const diagnosis : diagnoses) {
                          VyrListPtrVyrBody located, others;
                          diagnosis->GetLocation(located, others);
                          run.Tell(diagnosis->GetMsgId(), located, others);
                        }
                      };
                      const auto mine = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis("MyOwnWord"));
                      op.AppendWarning(mine.get());
                      tellWarnings();
                      // The same diagnosis is added once more, so there is surely something to
                      // remove. The second telling then shows whether anything was left behind.
                      op.AppendWarning(mine.get());
                      op.RemoveAllWarning();
                      tellWarnings();
                      VyrListPtrVyrBody cut, others, inputs{sheet};
                      op.ReadInputBodies(cut, others);
                      run.Tell("inputs", cut, others);
                      // Calls the given function and tells the id of the error, if one comes. The
                      // test thus goes on after a refusal, and a call that passes leaves no note.
                      const auto tellError = [&](const auto& ask) {
                        try {
                          ask();
                        } catch (const VyrError& error) {
                          run.Tell(error.GetMsgId());
                        }
                      };
                      tellError([&] { op.CreateManifolds(inputs, run.result, run.data.GetJournal(), nullptr); });
                      VyrDeclarativeManifoldAgent* agent = nullptr;
                      tellError([&] { op.AppendDeclarativeManifoldAgent(agent); });
                      op.EnableCellTracker(true);
                      run.Tell("tracks cells", op.IsCellTrackerEnable(), op.CreateCellTracker() != nullptr);
                      return area;
                    });
  });
}

// The host ends the run at its third question.
TEST_F(DrivenOperatorsTest, StoppedRuns) {
  // The 3 is the number of questions asked, not a size. It holds only if the run stops at once:
  // with fewer questions it would never be stopped, and if it asked again after the third the
  // count would be higher.
  Compare(3, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const floor = MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0});
    VyrBody* const wall = MakeSheet(f, {4, 0, -1}, {0, 6, 0}, {0, 0, 3});
    static int nbQuestions;
    // The count must start at 0 in each pass, or the third question of a later one would never be
    // seen as such.
    nbQuestions = 0;
    return run.With(BOTH(TopTrimShell, &f, &run.data, floor, wall, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION),
                    [&](auto& op) {
                      op.EnableInterrupt([](int, int) -> unsigned char { return ++nbQuestions == 3; });
                      // op.Run is called directly because the stop is expected to arrive as an
                      // error. There is no result to measure, only the id of the error to tell.
                      try {
                        op.Run();
                      } catch (const VyrError& error) {
                        run.Tell(error.GetMsgId());
                      }
                      return double(nbQuestions);
                    });
  });
}
