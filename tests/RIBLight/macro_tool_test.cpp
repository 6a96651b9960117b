// The context that the ribs of one operation share: supports, exits, cutting edges, and where a rib may go.
#include <sstream>

#include "PlaneRib.h"
#include "TestBodies.h"
#include "VyrCartesianPoint.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrMacroPoint.h"
#include "VyrRibTopOp.h"
#include "VyrTopRib.h"
#include "VyrTopologicalOperator.h"

class MacroTool : public PlaneRibTest {
protected:
  // The pair is one array from new[], so it has to be deleted as an array. The macro tool keeps
  // the very pointer it is given.
  VyrSupContact* CreateContacts(const VyrMathPoint& first, const VyrMathPoint& second) {
    auto* const contacts = new VyrSupContact[2];
    for (int i = 0; i < 2; ++i) {
      VyrPoint* const point = factory_->CreateCartesianPoint(i ? second : first);
      contacts[i].SetEndVertex(Keep(body_->CreateVertex(factory_->CreateMacroPoint({point}))));
    }
    return contacts;
  }
};

TEST_F(MacroTool, CopiesSupportsOfOtherBodiesOnce) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  box->Freeze();
  VyrShell* const shell = ShellOf(box);
  // The box is given twice. Its shell is not in the creation body, so it is copied there, once for
  // both supports 2 and 3.
  SetSupports({Keep(MakeSheet(*factory_, {0, 0, 20}, {5, 0, 0}, {0, 5, 0})), box, box});

  EXPECT_EQ(macroTool_->GetSupportBody(2), body_);
  VyrDomain* const copy = macroTool_->GetSupportDomain(2);
  EXPECT_EQ(macroTool_->GetSupportDomain(3), copy);
  EXPECT_NE(copy, shell);
  EXPECT_TRUE(copy->IsIn(body_));
  EXPECT_EQ(copy->GetCell(1), shell->GetCell(1)) << "cells are shared as long as nobody changes them";
  // The side to keep belongs to the support, not to the domain: 2 and 3 share a copy and still
  // have 2 and -1.
  EXPECT_EQ(macroTool_->GetSideToKeep(1), 1);
  EXPECT_EQ(macroTool_->GetSideToKeep(2), 2);
  EXPECT_EQ(macroTool_->GetSideToKeep(3), -1);
  EXPECT_EQ(macroTool_->GetSupportRelimMode(3), 1);
  EXPECT_THROW(macroTool_->GetSupportBody(4), QuillonInternalError);
}

TEST_F(MacroTool, RefusesASupportThatTheCallerHasTouched) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {5, 0, 0}, {0, 5, 0}));
  VyrCellsOf<VyrFace>(sheet)[1]->Touch(sheet);
  std::ostringstream trace;
  // The message goes to a common output, which is turned to a string for the call. It has to be
  // turned back before trace is destroyed; EXPECT_THROW catches the exception, so the line that
  // does this is reached.
  std::ostream* const before = VyrKroOutput::GetOut().ChangeOstream(&trace);
  EXPECT_THROW(SetSupports({sheet}), QuillonInputError);
  VyrKroOutput::GetOut().ChangeOstream(before);
  EXPECT_NE(trace.str().find("Fillet Severe Input Error: Cell "), std::string::npos);
  EXPECT_FALSE(macroTool_->QueryIsSet());
}

TEST_F(MacroTool, LeavesSupportsInTheCreationBodyWhereTheyAre) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {5, 0, 0}, {0, 5, 0}));
  VyrListPtrVyrBody bodies{sheet};
  VyrListPtrVyrDomain shells{ShellOf(sheet)};
  VyrRawCollint flags{0};
  LineMacroTool tool(level_);
  // The sheet is the creation body itself, so there is nothing to copy: its shell is used as it
  // is, has no initial domain that it came from, and the body still has one domain.
  tool.Set(sheet, 1, &bodies, &shells, nullptr, &flags, nullptr);
  EXPECT_EQ(tool.GetSupportDomain(1), shells[1]);
  EXPECT_EQ(tool.GetInitialDomain(shells[1]), nullptr);
  EXPECT_EQ(sheet->GetNbDomains(), 1);
}

TEST_F(MacroTool, BringsASupportIntoTheBodyOfAnother) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {5, 0, 0}, {0, 5, 0}));
  VyrBody* const wall = Keep(MakeSheet(*factory_, {0, 0, 0}, {5, 0, 0}, {0, 0, 5}));
  VyrListPtrVyrBody bodies{wall, sheet};
  VyrListPtrVyrDomain shells{ShellOf(wall), ShellOf(sheet)};
  LineMacroTool tool(level_);
  // The second support's body is the creation body. Only the wall, though it comes first, has to
  // be brought over, and it becomes a domain of its own there.
  tool.Set(sheet, 2, &bodies, &shells, nullptr, nullptr, nullptr);
  for (const int i : {1, 2}) EXPECT_TRUE(tool.GetSupportDomain(i)->IsIn(sheet));
  EXPECT_NE(tool.GetSupportDomain(1), tool.GetSupportDomain(2));
}

TEST_F(MacroTool, KeepsExitsInStep) {
  SetSupports({Keep(MakeSheet(*factory_, {0, 0, 0}, {5, 0, 0}, {0, 5, 0}))});
  LineNuplet nuplets[3] = {LineNuplet(1), LineNuplet(1), LineNuplet(1)};
  VyrTopRib ribs[3];
  for (int i = 0; i < 3; ++i) EXPECT_EQ(macroTool_->SetExitNuplet(&nuplets[i], 10 + i, &ribs[i]), i + 1);
  // Nuplet, rib and number leave together. The third exit moves up to index 2 and keeps its rib
  // and its number 12, while the rib that has gone answers 0.
  macroTool_->ClearExitNupletsFromRibbon(11);
  VyrTopRib* rib = nullptr;
  EXPECT_EQ(macroTool_->GetExitNuplet(2, &rib), &nuplets[2]);
  EXPECT_EQ(rib, &ribs[2]);
  EXPECT_EQ(macroTool_->GetNumRibOfExit(&ribs[2]), 12);
  EXPECT_EQ(macroTool_->GetNumRibOfExit(&ribs[1]), 0);
  // Puts nuplets[1] in place of nuplets[2] at the exit with number 12. Once the first exit is
  // removed, that one is at index 1.
  macroTool_->SwapExitNuplet(&nuplets[1], 12);
  macroTool_->RemoveExitNuplet(&nuplets[0]);
  EXPECT_EQ(macroTool_->GetExitNuplet(1), &nuplets[1]);
  macroTool_->ClearExitNuplet();
  EXPECT_EQ(macroTool_->GetNbExitNuplet(), 0);
  // The same rib with two sides is one switch ribbon, and the side that was set first, -1, is the
  // one told.
  for (const int side : {-1, 1}) macroTool_->SetSwitchRibbon(&ribs[1], side);
  int firstSide = 0;
  EXPECT_EQ(macroTool_->GetSwitchRibbon(1, &firstSide), &ribs[1]);
  EXPECT_EQ(firstSide, -1);
  EXPECT_EQ(macroTool_->GetNbSwitchRibbons(), 1);

  for (int i = 1; i <= 4; ++i) {
    int triple[] = {i, i * 10, i * 100};
    // Numbers 2 and 3 are nuplets on the stack, 1 and 4 are allocated and left to the tool. The
    // former have to be taken out before the test ends, as the tool outlives them.
    macroTool_->SetSpecialNuplet(i == 2 || i == 3 ? &nuplets[i - 2] : new LineNuplet(1), triple, -i);
  }
  // Takes out the range from 2 to 3. The fourth moves to 2 with its data, the triple 4, 40, 400
  // and the value -4.
  macroTool_->RemoveSpecialNuplet(2, 3);
  int triple[3], value = 0;
  EXPECT_NE(macroTool_->GetSpecialNuplet(2, triple, &value), nullptr);
  EXPECT_EQ(triple[2], 400);
  EXPECT_EQ(value, -4);
}

TEST_F(MacroTool, TellsOfExitsWhoseContactsLieApart) {
  level_->SetLevel(VyrKroVersionLevel_Fillet_R16SP5);
  SetSupports({Keep(MakeSheet(*factory_, {0, 0, 0}, {5, 0, 0}, {0, 5, 0}))});
  const struct {
    double resolutions;
    const char* told;
  } cases[] = {{50, ""}, {150, "exit foireuse avec dist = "}, {3000, " refusee"}};
  for (const auto& apart : cases) {
    std::ostringstream trace;
    std::ostream* const before = VyrKroOutput::GetOut().ChangeOstream(&trace);
    const double distance = apart.resolutions * factory_->GetResolution();
    VyrSupContact* const contacts = CreateContacts({1, 1, 0}, {1 + distance, 1, 0});
    macroTool_->SetExitContact(contacts);
    VyrKroOutput::GetOut().ChangeOstream(before);
    EXPECT_NE(trace.str().find(apart.told), std::string::npos) << trace.str();
    EXPECT_EQ(trace.str().empty(), !*apart.told);
    // The pair is stored as the last one whatever the message says, even when that speaks of a
    // refusal.
    EXPECT_EQ(macroTool_->GetExitContact(macroTool_->GetNbExitContact()), contacts);
  }
  // Fetched before the release, which takes the entry out of the list and leaves the deletion to
  // the caller.
  std::unique_ptr<VyrSupContact[]> released(macroTool_->GetExitContact(1));
  macroTool_->ReleaseExitContact(1);
  EXPECT_EQ(macroTool_->GetNbExitContact(), 2);
}

TEST_F(MacroTool, KeepsCuttingEdgesByFace) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  SetSupports({box});
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(box);
  const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(box);
  LineMacroTool& tool = *macroTool_;
  // The same edge for the same face counts once, and the first entry stands: further down the side
  // is 1 and the flag 1, not the -1 and false of the second call.
  tool.AddSplittingEdge(faces[1], edges[1], 1, true);
  tool.AddSplittingEdge(faces[1], edges[1], -1, false);
  tool.AddSplittingEdge(faces[2], edges[1], -1, false);
  EXPECT_EQ(tool.GetNbCuttingEdges(faces[1]), 1);
  VyrListPtrVyrFace across;
  tool.GetAdjacentCellsThroughSplittingEdges(faces[1], edges[1], across);
  EXPECT_EQ(across, VyrListPtrVyrFace{faces[2]});

  // Another macro tool takes a copy, then the containers themselves.
  VyrListPtrVyrFace* cutFaces;
  VyrRawCollPV *edgeLists, *sideLists, *flagLists;
  // The four lists belong together and are the caller's from here on; the tool is left without
  // cutting edges.
  tool.ReleaseSplittingEdge(cutFaces, edgeLists, sideLists, flagLists);
  EXPECT_EQ(tool.GetNbCuttingEdges(faces[1]), 0);
  LineMacroTool other(level_);
  other.AddSplittingEdge(faces[3], edges[3], 1, true);
  // With true the other tool copies the lists and drops what it had, so faces[3] has no cutting
  // edge any more. The caller still has the originals.
  other.SetSplittingEdge(true, cutFaces, edgeLists, sideLists, flagLists);
  EXPECT_EQ(other.GetNbCuttingEdges(faces[3]), 0);
  short side = 0;
  unsigned char flag = 0;
  EXPECT_EQ(other.GetCuttingEdge(faces[1], 1, &side, &flag), edges[1]);
  EXPECT_EQ(side, 1);
  EXPECT_EQ(flag, 1);
  // With false the tool takes the lists over and sets cutFaces to null, so that the caller does
  // not use them again.
  tool.SetSplittingEdge(false, cutFaces, edgeLists, sideLists, flagLists);
  EXPECT_EQ(cutFaces, nullptr);
  EXPECT_TRUE(tool.IsACuttingEdge(faces[2], edges[1], side));
  EXPECT_EQ(side, -1);
}

TEST_F(MacroTool, SaysWhereARibMayGo) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  SetSupports({bend});
  VyrShell* const shell = static_cast<VyrShell*>(macroTool_->GetSupportDomain(1));
  VyrFace* const floor = CellAt<VyrFace>(shell, {5, 4, 0});
  VyrFace* const roof = CellAt<VyrFace>(shell, {10, 4, 15});
  VyrFace* const wall = CellAt<VyrFace>(shell, {15, 4, 10});
  VyrEdge* const corner = CellAt<VyrEdge>(shell, {15, 4, 15});
  VyrEdge* const free = CellAt<VyrEdge>(shell, {0, 4, 0});
  unsigned char inDomain = false;
  // The answer says whether the rib may go there, inDomain whether the first face is in the
  // support's own domain. A face of an additional domain gives true for the one and false for the
  // other.
  EXPECT_TRUE(macroTool_->IsInGoodDomain(1, roof, wall, corner, inDomain, nullptr));
  EXPECT_TRUE(inDomain);
  VyrBody* const other = Keep(MakeSheet(*factory_, {0, 0, 30}, {5, 0, 0}, {0, 5, 0}));
  VyrFace* const stranger = VyrCellsOf<VyrFace>(other)[1];
  EXPECT_FALSE(macroTool_->IsInGoodDomain(1, stranger, wall, corner, inDomain, nullptr));
  EXPECT_FALSE(inDomain);
  macroTool_->SetAdditionalDomain(1, ShellOf(other));
  EXPECT_TRUE(macroTool_->IsInGoodDomain(1, stranger, wall, corner, inDomain, nullptr));
  EXPECT_FALSE(inDomain);

  // Turns the support round, so the orientations of the bumpers come out opposite to the sides of
  // their faces.
  macroTool_->GetSupportOrientation() = {-1};
  VyrCell* bumpers[2];
  int orientations[2];
  EXPECT_EQ(macroTool_->ComputeBumpers(1, corner, 0, bumpers, orientations), 2);
  for (int i = 0; i < 2; ++i) {
    EXPECT_TRUE(bumpers[i] == wall || bumpers[i] == roof);
    EXPECT_EQ(orientations[i], -macroTool_->GetSideInOwningDomain(1, bumpers[i]));
  }
  EXPECT_EQ(macroTool_->ComputeBumpers(1, free, 0, bumpers), 1);
  // 2 stands for neither side: the face is in the additional domain, not in the support's own.
  EXPECT_EQ(macroTool_->GetSideInOwningDomain(1, stranger), 2);

  // All faces look out of the bend.
  EXPECT_EQ(macroTool_->CalculateGoodOrientation(1, nullptr, wall, roof, corner, false), 1);
  EXPECT_EQ(macroTool_->CalculateGoodOrientation(1, nullptr, wall, floor, corner->GetStartVertex(), false), 1);
}

TEST_F(MacroTool, AsksItsRibbonOperator) {
  SetSupports({Keep(MakeSheet(*factory_, {0, 0, 0}, {5, 0, 0}, {0, 5, 0}))});
  VyrSurface* const surface = GetFace(1)->GetSurface();
  VyrSurLimits none;
  EXPECT_EQ(macroTool_->GetCompletionDepth(), 0);
  EXPECT_THROW(macroTool_->NotifyCompleteStarted(), QuillonInternalError);
  EXPECT_FALSE(macroTool_->ComplementairesFix_2());

  VyrRibTopOp ribbon(level_, nullptr, nullptr);
  macroTool_->SetRibTopOp(&ribbon);
  VyrRibTopOp* const read = macroTool_->ReadRibTopOp();
  EXPECT_EQ(read, &ribbon);
  EXPECT_FALSE(macroTool_->ComplementairesFix_2()) << "asked once for all";
  // Four completions under way reach the limit; one that finishes takes the depth down to 3, which
  // is allowed again.
  for (int i = 0; i < 4; ++i) macroTool_->NotifyCompleteStarted();
  EXPECT_THROW(macroTool_->ThrowIfMaxCompletionDepthReached(), QuillonInternalError);
  macroTool_->NotifyCompleteFinished();
  EXPECT_NO_THROW(macroTool_->ThrowIfMaxCompletionDepthReached());
  for (const int mode : {1, -1, 1}) {  // -1 is final
    macroTool_->SetRecursiveCompletionAllowed(mode);
    EXPECT_EQ(macroTool_->GetRecursiveCompletionAllowed(), ribbon.GetRecursiveCompletionAllowed());
  }
  EXPECT_FALSE(ribbon.GetRecursiveCompletionAllowed());
  macroTool_->SetUseFullDuplication(true);
  macroTool_->SetNeedForUpdateTouchOnShells(true);
  macroTool_->SetSkinHasBeenClosed();
  EXPECT_TRUE(ribbon.UseFullDuplication() && ribbon.IsUpdateTouchOnShellsNeeded() && ribbon.SkinHasBeenClosed());
  ribbon.SetHoleCreationAllowed(true);
  ribbon.SetUnconditionalSplitEdge();
  ribbon.SetNbSupplementaryFacesAllowed(2);
  EXPECT_TRUE(macroTool_->GetHoleCreationAllowed() && macroTool_->GetUnconditionalSplitEdge());
  EXPECT_EQ(macroTool_->GetNbSupplementaryFacesAllowed(), 2);
  // Returns 0 until saving is switched on, then 1 for a new surface and 0 for one that is already
  // there, so the size stays 1.
  EXPECT_EQ(macroTool_->AddExtrSurfAndLimits(surface, none), 0);
  macroTool_->SetSaveExtrSurf(1);
  EXPECT_EQ(macroTool_->AddExtrSurfAndLimits(surface, none), 1);
  EXPECT_EQ(macroTool_->AddExtrSurfAndLimits(surface, none), 0);
  EXPECT_EQ(macroTool_->GetExtrSurfSize(), 1);
  VyrRawCollPV surfaces, limits;
  macroTool_->GetCandSurfsAndLimits(surfaces, limits);
  EXPECT_EQ(surfaces, VyrRawCollPV{surface});
  EXPECT_EQ(limits, VyrRawCollPV{macroTool_->GetOldMaxLim(surface)});
  EXPECT_TRUE(macroTool_->IsCandToDesextrapol(macroTool_->GetExtrSurf(1)));
}

// All macro tools of an operator know them, but for the vertices that one keeps to itself.
TEST_F(MacroTool, SharesTheBoundsOfExtrapolation) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  SetSupports({box});
  VyrRibTopOp ribbon(level_, nullptr, nullptr);
  LineMacroTool other(level_);
  macroTool_->SetRibTopOp(&ribbon);
  // The other tool gets the operator that macroTool_ has, so what the one adds there the other
  // sees.
  other.SetRibTopOpFromOtherMacroTool(macroTool_.get());
  const VyrListPtrVyrVertex vertices = CellsOf<VyrVertex>(box);
  const auto getBounds = [](const LineMacroTool& tool) {
    VyrListPtrVyrVertex found;
    tool.GetNonExtrVertices(&found);
    return found;
  };
  // vertices[1] is given twice but kept once. vertices[3] goes to macroTool_ alone, and the other
  // tool does not see it.
  VyrListPtrVyrVertex shared{vertices[1], vertices[2], vertices[1]}, own{vertices[3]};
  macroTool_->AddNonExtrVertices(&shared);
  macroTool_->AddNonSharedNonExtrVertices(&own);
  EXPECT_EQ(getBounds(*macroTool_), (VyrListPtrVyrVertex{vertices[1], vertices[2], vertices[3]}));
  EXPECT_EQ(getBounds(other), (VyrListPtrVyrVertex{vertices[1], vertices[2]}));
  // Resets the shared vertices for both tools; what macroTool_ has for itself stays.
  other.ResetNonExtrVertices();
  EXPECT_EQ(getBounds(*macroTool_), own);

  macroTool_->AddStopExtrapolVertex(vertices[1]);
  EXPECT_TRUE(other.IsStopExtrapolVertex(vertices[1]) && !other.IsStopExtrapolVertex(vertices[2]));
  VyrListPtrVyrFace faces = CellsOf<VyrFace>(box);
  macroTool_->AddFacesToAvoidForExtrRib(&faces);
  other.RemoveFaceToAvoidForExtrRib(faces[1]);
  // A box has six faces, and the removal through the other tool leaves five.
  EXPECT_EQ(macroTool_->GetFacesToAvoidForExtrRib()->Size(), 5);
  VyrTopRib ribs[2];
  VyrEdge* const edge = CellsOf<VyrEdge>(box)[1];
  macroTool_->SetCommonEdgeForExtrRib(edge, &ribs[0]);
  EXPECT_EQ(other.GetCommonEdgeForExtrRib(&ribs[0]), edge);
  EXPECT_EQ(other.GetCommonEdgeForExtrRib(&ribs[1]), nullptr);
  // The edge is stored under its rib, so a null rib is refused.
  EXPECT_THROW(other.SetCommonEdgeForExtrRib(edge, nullptr), VyrTopOpIntError);
}
