/*
 * Finds the wire along which a shell is split or two shells are trimmed. The wire comes from an
 * intersection of two shells, from a wire laid down on the shell, or from wires the caller gives.
 * Lone points are then dropped, and a section from an intersection is checked for breaks. With
 * TANGENT_DIRECTION the wire may be carried on to the border of a shell it does not part yet;
 * otherwise a split may test that it parts the shell. A VyrScratch holds the wire all the while,
 * and a null wire in it stands for no cut.
 */
#include "CuttingWires.h"

#include <algorithm>
#include <cstring>

#include "CutsOverGaps.h"
#include "HybridFactories.h"
#include "HybridFactoryFrame.h"
#include "NewTopoProtectedUtilities.h"
#include "PBELightLocalUtilities.h"
#include "SaveForDebug.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellsOf.h"
#include "VyrClosedTrim.h"
#include "VyrCutErrors.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrExtHybBoolean.h"
#include "VyrExtHybIntersect.h"
#include "VyrExtrapolOpWireOnShell.h"
#include "VyrFace.h"
#include "VyrHybErrors.h"
#include "VyrHybIntersect.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrIsOnFreeBorder.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrLengthOfEdges.h"
#include "VyrLyingLinks.h"
#include "VyrLyingOn.h"
#include "VyrMathBox.h"
#include "VyrOperatorRecord.h"
#include "VyrRemoveLocated.h"
#include "VyrScratch.h"
#include "VyrSurface.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"
#include "VyrVertex.h"

namespace {

constexpr char kNothingToCutWith[] = "TopOpIntHybOpInvalidSplitTrimInput_ERR_7560";

// Runs an intersection with one set of options for all callers. The former content of warnings is
// lost, also when there is no new warning; the callers take the result over in a VyrScratch and
// reckon with null.
VyrBody* Intersect(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* first, VyrBody* second, int booleanFollows,
                   std::unique_ptr<VyrTopOpInError>& warnings, double room = 1) {
  const std::unique_ptr<VyrHybIntersect> intersect(VyrCreateTopIntersect(factory, topData, first, second));
  intersect->SetFreezeMode(0);
  intersect->SetCheckReport(0);
  intersect->SetWarningMode(VyrKroWarningOn);
  intersect->SetBooleanOperationWillFollow(booleanFollows);
  static_cast<VyrExtHybIntersect&>(*intersect->GetExtensible()).SetRoom(room);
  intersect->Run();
  warnings.reset(intersect->GetWarning());
  return intersect->GetResult();
}

// Bodies that only touch in points do not cut each other.
void DropPoints(VyrScratch<VyrBody>& wire) {
  // Replaced by null, so that the callers have just one thing to test for a missing cut.
  if (wire.Get() && !VyrTopCutting::DropPoints(wire.Get())) wire.Replace(nullptr);
}

std::unique_ptr<VyrTopOpInError> MakeErrorOfPosition(VyrBody* shown) {
  auto error = std::make_unique<VyrTopOpInError>(VyrInvalidPosition(
      "the cut does not part the shell: it must close or lead from border to border. Try a larger cutting body or "
      "extrapolation, or move one body by 0.001 to 0.1"));
  const auto diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(error->GetMsgId()));
  diagnosis->SetLocation({shown});
  error->AppendDiagnosis(diagnosis.get());
  return error;
}

void RequireThatItParts(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell, VyrScratch<VyrBody>& wire) {
  if (!wire.Get()) return;
  // The check clears the pointer it is given when it fails, so it gets a copy and the wire itself
  // can still be released below.
  VyrBody* shown = wire.Get();
  const std::unique_ptr<VyrError> error = CheckCicatriceCompletude(factory, topData, shell, shown);
  if (!error) return;
  wire.Keep();  // goes with the error
  error->Raise();
}

// Whether the one face of each body in which an edge of their section lies passes through the other one there.
bool LiesWhereFacesCross(VyrEdge& edge) {
  // As an angle about 5.7 degrees. Faces that meet at 3 degrees, with a sine of 0.05, count as
  // touching.
  constexpr double kClearly = 0.1;  // sine
  std::vector<const VyrSurface*> surfaces;
  // Links count from 1 and end with null. Just two are wanted, both to faces: where the section
  // runs along an edge of a body, there is no single pair of faces to compare.
  for (int i = 1; const VyrLyingLink* const link = edge.GetLyingLinks().GetLink(i); ++i) {
    if (link->support->GetDimension() != 2) return false;
    surfaces.push_back(static_cast<const VyrFace*>(link->support)->GetSurface());
  }
  if (surfaces.size() != 2) return false;
  VyrCrvParam middle;
  middle.SetParam(0.5, edge.GetLimits());
  const VyrMathPoint point = edge.GetCurve()->EvalPoint(middle);
  VyrMathVector normals[2];
  for (const int k : {0, 1}) {
    VyrSurParam at;
    if (!surfaces[k]->GetParam(point, at) || !surfaces[k]->EvalNormal(at, normals[k])) return false;
  }
  return (normals[0] ^ normals[1]).Norm() > kClearly;
}

// Where a section ends, but for the borders of sheets, the bodies only touch. Else a part of it is missing, and what it
// should part would stay whole.
void RequireThatItCloses(VyrBody* section, VyrBody* first, VyrBody* second, VyrHybExtrapolationMode mode) {
  // What is carried on may still close beside a sheet.
  if (!section || (mode == TANGENT_DIRECTION && !VyrClosedTrim::AreClosed(*first, *second))) return;
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(section)) {
    for (VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      if (end->GetNbBoundedCells(section) != 1) continue;
      const bool isOnBorder = VyrIsOnFreeBorder(end, first) || VyrIsOnFreeBorder(end, second);
      if (!isOnBorder && LiesWhereFacesCross(*edge)) {
        throw VyrInvalidPosition(
            "the line in which the bodies cross has a gap: it may help to move one of them by 0.001 to 0.1");
      }
    }
  }
}

// Carries the wire on to the border of the shell, unless it parts the shell already. With the shell that has drawn the
// wire also over the gaps of that.
void CarryOn(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell, VyrScratch<VyrBody>& wire, bool eachByItself,
             VyrBody* drawnBy = nullptr) {
  if (VyrTopBooleanOperator(factory, topData).BodyDisconnectable(shell, wire.Get())) return;
  // The bridges are added to the wire itself. Where they do not suffice, the extrapolation below
  // starts from the wire with the bridges in it.
  if (drawnBy && VyrBridgeGaps(factory, topData, wire.Get(), shell, drawnBy) &&
      VyrTopBooleanOperator(factory, topData).BodyDisconnectable(shell, wire.Get())) {
    return;
  }
  VyrBody* longer = nullptr;
  if (eachByItself) {
    // This calls back with eachByItself false for single pieces, so it goes no deeper than one
    // level.
    longer = VyrHybExtrapolSplitTrim(factory, topData, wire.Get(), shell);
    // No piece was left, since the longer ones ran into others; the wire is released to be shown
    // by the error.
    if (longer && !longer->GetNbDomains()) {
      factory->Remove(longer);
      throw *MakeErrorOfPosition(wire.Keep());
    }
  } else {
    const std::unique_ptr<VyrExtrapolOpWireOnShell> extrapolation(
        VyrCreateExtrapolOpWireOnShell(factory, topData, wire.Get(), shell));
    extrapolation->SetFreezeMode(0);
    extrapolation->Run();
    longer = extrapolation->GetResult();
  }
  if (!longer)
    throw VyrUnexpectedHybInput("the cutting wire cannot be extrapolated to the border of the shell: make it longer");
  wire.Replace(longer);
}

// The caller's own one stays as it is, also its points.
VyrBody* TakeWires(VyrGeoFactory* factory, const VyrBody* wires) {
  VyrBody* const taken = factory->CreateBody();
  for (int i = 1; i <= wires->GetNbDomains(); ++i) {
    if (wires->GetDomain(i)->GetDimension() == 1) taken->AddDomain(wires->GetDomain(i));
  }
  return taken;
}

struct DrawnWire {
  explicit DrawnWire(const VyrDomain& drawn) : wire(drawn) {
    std::vector<VyrMathBox> boxes(wire.GetNbCells());
    // Boxes count from 0 and cells from 1, hence the shift here and where the tree is searched.
    for (std::size_t i = 0; i < boxes.size(); ++i) wire.GetCell(static_cast<int>(i) + 1)->GetBoundingBox(boxes[i]);
    edges = VyrBoxTree(boxes);
  }

  // Only referred to, so the body with the drawn wire must outlive this.
  const VyrDomain& wire;
  VyrBoxTree edges;
};

// 1 where the wire runs along a drawn one, -1 where it runs against it, 0 where they are apart or cross.
int FindWayAlong(const VyrDomain& wire, const DrawnWire& drawn, double tolerance) {
  // About 26 degrees: a wire that departs less from the drawn one still runs along it.
  constexpr double kAlong = 0.9;  // cosine
  for (int i = 1; i <= wire.GetNbCells(); ++i) {
    VyrMathBox box;
    wire.GetCell(i)->GetBoundingBox(box);
    for (const int k : drawn.edges.Find(box, tolerance)) {
      short senses[2];
      const VyrEdge* const edges[2] = {static_cast<const VyrEdge*>(wire.GetCell(i, &senses[0])),
                                       static_cast<const VyrEdge*>(drawn.wire.GetCell(k + 1, &senses[1]))};
      // Either may be longer.
      for (const int shorter : {0, 1}) {
        // Of a drawn edge from 0 to 10 and a wire edge from 0 to 2 the middle of the first, 5, is
        // 3 away from the second, but the middle of the second, 1, lies on the first.
        const VyrEdge &edge = *edges[shorter], &beside = *edges[1 - shorter];
        VyrCrvParam middle;
        middle.SetParam(0.5, edge.GetLimits());
        const VyrMathPoint place = edge.GetCurve()->EvalPoint(middle);
        const VyrCrvParam foot = VyrFindFootOn(beside, place);
        VyrMathVector ways[2];
        if (beside.GetCurve()->EvalPoint(foot).DistanceTo(place) > tolerance || !edge.GetTangent(middle, ways[0]) ||
            !beside.GetTangent(foot, ways[1])) {
          continue;
        }
        // The senses turn each tangent into the direction of its wire: parallel edges with senses
        // 1 and -1 give -1, so the wires run against each other.
        const double cosine = ways[0] * ways[1] * senses[0] * senses[1];
        // The first pair that is nearly parallel decides for the whole wire; pairs that cross are
        // passed over.
        if (std::abs(cosine) > kAlong) return cosine > 0 ? 1 : -1;
      }
    }
  }
  return 0;
}

// Drawn wires lie on neither shell, and sections of polyhedral ones do not know it: what both shells have in common
// along them takes their place. Null where there is nothing.
VyrBody* TakeSectionAlong(VyrGeoFactory* factory, const VyrBody* wires, VyrBody* first, VyrBody* second,
                          double tolerance) {
  std::vector<DrawnWire> drawn;
  for (const VyrDomain* const wire : VyrDomainsOf(wires)) {
    if (wire->GetDimension() == 1) drawn.emplace_back(*wire);
  }
  VyrScratch<VyrBody> section(
      factory, VyrTopBooleanOperator(factory).IntersectShells(first, second, nullptr, nullptr, 1, nullptr));
  // From the last down, so that a removal does not shift the domains still to come.
  for (int i = section.Get() ? section.Get()->GetNbDomains() : 0; i > 0; --i) {
    VyrDomain* const domain = section.Get()->GetDomain(i);
    int way = 0;
    for (std::size_t k = 0; way == 0 && domain->GetDimension() == 1 && k < drawn.size(); ++k) {
      way = FindWayAlong(*domain, drawn[k], tolerance);
    }
    // Turned to run the same way as the drawn wire it replaces.
    if (way < 0) domain->Reverse();
    if (way == 0) section.Get()->RemoveDomain(domain, 1);
  }
  if (!section.Get() || !section.Get()->GetNbDomains()) return nullptr;
  VyrTopCutting::DesactivateCutting(section.Get());
  return section.Keep();
}

}  // namespace

VyrBody* VyrHybSplitShellInitial(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell, VyrBody* splittingBody,
                                 short side, VyrHybExtrapolationMode mode, double tolerance,
                                 std::unique_ptr<VyrTopOpInError>& warnings, unsigned char keepHalfSpace,
                                 unsigned char singleExtrapolation) try {
  if (VyrIsMissing({factory, topData, shell, splittingBody})) return nullptr;
  SaveForDebug("VyrCreateTopSplitShellInitial", {shell, splittingBody});
  const int dimension = VyrGetFirstDimension(splittingBody);
  if (VyrGetFirstDimension(shell) != 2 || (dimension != 1 && dimension != 2)) {
    throw VyrUnexpectedHybInput<VyrTopOpInError>("a shell is split by a wire or a shell; give the shell of a volume");
  }
  // A side of 2 or -2 tells the intersection 2, every other one 1. The tolerance counts only when
  // a wire is laid down, the warnings only when a shell is intersected.
  VyrScratch<VyrBody> wire(
      factory, dimension == 2 ? Intersect(factory, topData, shell, splittingBody, std::abs(side) == 2 ? 2 : 1, warnings)
                              : VyrLayDownForCut(factory, topData, splittingBody, shell, tolerance));
  DropPoints(wire);
  if (dimension == 2) RequireThatItCloses(wire.Get(), shell, splittingBody, mode);
  // Comes while the wire is still the bare section, as CarryOn may put another body in its place.
  if (dimension == 2 && wire.Get() && topData->GetJournal()) {
    NewTopoProtectedUtilities::CreateOrdersFromCuttingBody(topData->GetSoftwareConfiguration(), shell, splittingBody,
                                                           wire.Get(), topData->GetJournal(), 1);
  }
  if (mode == TANGENT_DIRECTION) {
    if (!wire.Get()) {
      // Here a missing cut is a valid result, and null tells the caller so.
      if (keepHalfSpace) return nullptr;
      throw VyrTopOpInError(kNothingToCutWith);
    }
    const bool isEachByItself = singleExtrapolation == 1;
    SaveForDebug("BodyDisconnectableInput", {wire.Get(), shell});
    // The splitting shell is passed on only where there is one and the wire is carried on as a
    // whole; gaps in it are then bridged first.
    CarryOn(factory, topData, shell, wire, isEachByItself, dimension == 2 && !isEachByItself ? splittingBody : nullptr);
  } else if (dimension == 1 || side == 0) {
    // Without extrapolation a section by a shell with a side other than 0 is returned untested. A
    // null wire passes the test and is returned as null.
    RequireThatItParts(factory, topData, shell, wire);
  }
  SaveForDebug("VyrCreateTopSplitShellInitialResult", {shell, wire.Get()});
  return wire.Keep();
} catch (const VyrSubdPropagatePositionIntError& error) {
  VyrThrowCutError(error);
} catch (const VyrTopOpInError& error) {
  // Only the self-intersection of the extrapolated wire gets another message, with its diagnoses
  // kept. Other errors of this type go on unchanged.
  if (std::strcmp(error.GetMsgId(), "TopOpInExtrapolWireOnShellSelfIntersection_ERR_6051") != 0) throw;
  VyrTopOpInError told("TopOpInSplitShellByShellBadIntersect_ERR_6258");
  VyrListPtr<VyrKroDiagnosis> diagnoses;
  error.GetDiagnosisList(diagnoses, 1);
  told.SetDiagnosisList(diagnoses);
  throw told;
}

VyrBody* VyrExtHybBoolean::VyrHybTrimShellInitial(VyrGeoFactory* factory, VyrTopData* topData, VyrBody*& body1,
                                                  VyrBody* body2, VyrHybExtrapolationMode mode, VyrBody* cuttingBody,
                                                  std::unique_ptr<VyrTopOpInError>& warnings,
                                                  int booleanOperationWillFollow) try {
  if (VyrIsMissing({factory, topData, body1, body2})) return nullptr;
  // The weaker of both answers counts: wholly on one shell and partly on the other is partly. For
  // min to find it, the values must rise up to VyrLiesWholly. A section made here counts as lying
  // on both.
  const int liesOnBoth = !cuttingBody ? VyrLiesWholly
                                      : std::min(VyrTopCutting::IsCuttingOrLyingOn(cuttingBody, body1),
                                                 VyrTopCutting::IsCuttingOrLyingOn(cuttingBody, body2));
  ActivateBodies(topData, body1, body2);
  if (VyrGetHybridDimension(body1) != 2 || VyrGetHybridDimension(body2) != 2) {
    throw VyrUnexpectedHybInput("both bodies must be shells; give the shell of a volume");
  }
  // Has the configuration but not the caller's journal, which gets its orders further down, once
  // the points are dropped.
  VyrTopData silent(topData->GetSoftwareConfiguration());
  VyrScratch<VyrBody> wire(factory, cuttingBody ? TakeWires(factory, cuttingBody)
                                                : Intersect(factory, &silent, body1, body2, booleanOperationWillFollow,
                                                            warnings, attempt_.room));
  if (wire.Get() && wire.Get()->GetNbDomains() && liesOnBoth != VyrLiesWholly) {
    VyrScratch<VyrBody> section(factory, TakeSectionAlong(factory, cuttingBody, body1, body2, GetTolerance()));
    // A longer one was carried on by the host, over one of the shells.
    const bool isCarriedOn = liesOnBoth == VyrLiesPartly &&
                             VyrGetLengthOfEdges(wire.Get()) > VyrGetLengthOfEdges(section.Get()) + GetTolerance();
    // With a tolerance of 0.01 and a section of length 10, a wire of 12 that lies partly on the
    // shells is kept as it is, while one of 10.005 gives way to the section.
    if (!isCarriedOn && !section.Get()) {
      throw VyrUnexpectedHybInput("the shells do not cut each other along the given wire");
    }
    if (!isCarriedOn) wire.Replace(section.Keep());
  }
  DropPoints(wire);
  if (!wire.Get()) {
    if (mode == TANGENT_DIRECTION) throw VyrTopOpIntError(kNothingToCutWith);
    throw VyrUnexpectedHybInput(kVyrNoCut);
  }
  if (!cuttingBody) RequireThatItCloses(wire.Get(), body1, body2, mode);
  if (VyrKroJournalList* const journal = topData->GetJournal()) {
    NewTopoProtectedUtilities::CreateOrdersFromCuttingBody(topData->GetSoftwareConfiguration(), body1, body2,
                                                           wire.Get(), journal, 1);
  }
  // Where a section of closed bodies ends, they only touch.
  if (mode == TANGENT_DIRECTION && (cuttingBody || !VyrClosedTrim::AreClosed(*body1, *body2))) {
    // The second call goes on from the wire the first one may have replaced. Each time the other
    // shell is named as the one that has drawn the wire, unless the caller gave it.
    CarryOn(factory, topData, body1, wire, false, cuttingBody ? nullptr : body2);
    CarryOn(factory, topData, body2, wire, false, cuttingBody ? nullptr : body1);
  }
  return wire.Keep();
} catch (const VyrSubdPropagatePositionIntError& error) {
  VyrThrowCutError(error);
}

VyrBody* VyrHybExtrapolSplitTrim(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire, VyrBody* shell) {
  if (!wire || !wire->GetNbDomains()) throw VyrTopOpIntError(kNothingToCutWith);
  if (VyrIsMissing({factory})) return nullptr;
  // One domain of the wire in a body of its own, so that it can be carried on alone.
  struct Piece {
    explicit Piece(VyrGeoFactory* factory) : body(factory, factory->CreateBody()) {}
    VyrScratch<VyrBody> body;
    bool isWhole = false, meetsAnother = false;
  };
  std::vector<std::unique_ptr<Piece>> pieces;
  for (VyrDomain* const domain : VyrDomainsOf(wire)) {
    auto piece = std::make_unique<Piece>(factory);
    piece->body.Get()->AddDomain(domain);
    // A whole piece is neither made longer nor ever left out.
    piece->isWhole = (domain->GetDimension() == 1 && domain->IsClosed()) ||
                     VyrTopBooleanOperator(factory, topData).BodyDisconnectable(shell, piece->body.Get());
    if (!piece->isWhole) CarryOn(factory, topData, shell, piece->body, false);
    pieces.push_back(std::move(piece));
  }
  VyrTopData silent(topData->GetSoftwareConfiguration());
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    for (std::size_t k = i + 1; k < pieces.size(); ++k) {
      if (pieces[i]->isWhole && pieces[k]->isWhole) continue;
      std::unique_ptr<VyrTopOpInError> unused;
      const VyrScratch<VyrBody> meeting(
          factory, Intersect(factory, &silent, pieces[i]->body.Get(), pieces[k]->body.Get(), 1, unused));
      if (unused) VyrRemoveLocated(*unused);
      if (!meeting.Get()) continue;
      // Only marked, not removed: when A meets B and B meets C, all three are left out, unless
      // whole.
      for (const std::size_t which : {i, k}) pieces[which]->meetsAnother = !pieces[which]->isWhole;
    }
  }
  VyrBody* const result = factory->CreateBody();
  for (const std::unique_ptr<Piece>& piece : pieces) {
    VyrBody* const body = piece->body.Get();
    // The result may be an empty body, which CarryOn takes for a failure.
    for (int i = 1; !piece->meetsAnother && i <= body->GetNbDomains(); ++i) result->AddDomain(body->GetDomain(i));
  }
  return result;
}

std::unique_ptr<VyrError> CheckCicatriceCompletude(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                                   VyrBody*& wire) {
  // No wire is no error. When the wire does not part the shell, the pointer is set to null and the
  // error shows the body, which must then be kept alive with it.
  if (!wire || VyrTopBooleanOperator(factory, topData).BodyDisconnectable(shell, wire)) return nullptr;
  return MakeErrorOfPosition(std::exchange(wire, nullptr));
}
