/*
 * Finds where the first rib of a parallel to a wire on a shell can begin. Init picks the wire's
 * first cell and the faces that carry it, builds the macro tool, adds a rib, and then tries those
 * faces, further faces and at last inner edges until a search succeeds. currentCell_ and
 * currentFace_ hold the place of the search between these steps. When candidate chains are judged,
 * BelongToARib recognizes those that existing ribs already cover, with ComesNear as a cheap
 * filter. CheckBodies and FindStraightParallel stand apart: one refuses a wire with sharp bends,
 * the other tries to solve a single straight edge directly.
 */
#include "VyrParallelInit.h"

#include <algorithm>
#include <memory>
#include <ranges>

#include "ParallelNuplets.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCompositeLaw.h"
#include "VyrConnect.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceTrimmer.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrParallelConnectTool.h"
#include "VyrParallelMacroTool.h"
#include "VyrParallelRib.h"
#include "VyrPiecewiseConstantLaw.h"
#include "VyrSelectCurveParallelTool.h"
#include "VyrShell.h"
#include "VyrShellGaps.h"
#include "VyrTopData.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWireAnalysis.h"

namespace {

// Where faces overlap, a rib passes from one to the other somewhere in between, and a new nuplet reaches farther than
// the rib's own. They are one piece all the same when its middle lies on a track of the rib, or over a gap from it.
bool IsInOverlapWith(const VyrTopRib& rib, const VyrTopRibNuplet& nuplet) {
  const auto* const track = VyrAs<VyrEdge>(nuplet.GetTrack(kRolling));
  const VyrCell* const guide = nuplet.GetSupp(kGuide)->GetSuppCell();
  if (!track) return false;
  const double resolution = track->GetTolerance().GetResolution();
  // Within the resolution faces overlap without a gap, and what hardly comes out beside the rib is a rest of it.
  constexpr double kRest = 5;  // in resolutions
  // A track of up to five resolutions widens the reach by its own length. With a resolution of
  // 0.001, a track of 0.004 gets a reach of 0.005, while one of 0.006 keeps 0.001.
  const double length = track->GetLength(), reach = length <= kRest * resolution ? resolution + length : resolution;
  const auto* const face = VyrAs<VyrFace>(nuplet.GetSupp(kRolling)->GetSuppCell());
  // With the plain reach and no gap at the face's border above the resolution there is nothing to
  // bridge, so the distance searches below are spared.
  if (!face || (reach == resolution && VyrFaceBorder::Get(face)->GetGap() <= resolution)) return false;
  VyrCrvParam middle;
  middle.SetParam(0.5, track->GetLimits());
  const VyrMathPoint place = track->GetCurve()->EvalPoint(middle);
  const VyrListPtrVyrEdge gaps = VyrFindGapsBeside(face, place);
  // What the rib has left again, as beyond the corner of a hole, lies behind its ends.
  const auto kept = std::views::iota(rib.GetStartOfRib(), rib.GetEndOfRib() + 1);
  return std::ranges::any_of(kept, [&](int position) {
    const VyrTopRibNuplet* const own = rib.GetNuplet(position);
    const auto* const ownTrack = VyrAs<VyrEdge>(own->GetTrack(kRolling));
    if (!ownTrack || own->GetSupp(kGuide)->GetSuppCell() != guide) return false;
    // The search is held to the limits of the rib's track, so a near point on the curve beyond its
    // ends does not count.
    const std::unique_ptr<VyrDistanceMinPtCrv> distance(
        VyrCreateDistanceMinLim(track->GetFactory(), rib.GetSoftwareConfiguration(), place, ownTrack->GetCurve(),
                                ownTrack->GetLimits(), VyrSkillBasic));
    return distance->GetDistance() <= reach ||
           VyrIsAcrossGaps(gaps, place, ownTrack->GetCurve()->EvalPoint(distance->GetCurveParam()));
  });
}
}  // namespace

VyrParallelInit::VyrParallelInit(VyrKroJournalList* journal, VyrBody* creationBody, VyrBody* wireBody, VyrWire* wire,
                                 VyrBody* shellBody, VyrShell* shell, VyrTopDistanceTool* distanceTool, VyrLaw** laws,
                                 bool isOnePlane)
    : VyrParallelInitBase(journal, creationBody, wireBody, wire, shellBody, shell),
      laws_(laws),
      distanceTool_(distanceTool),
      isOnePlane_(isOnePlane) {}

// Throws when the wire bends too sharply and returns quietly otherwise, also when the wire, its
// body or the distance tool is missing. An angle from the distance tool can raise the limit above
// the factory's sharpness angle, but not lower it.
void VyrParallelInit::CheckBodies() {
  if (VyrIsMissing({wireBody_, wire_, distanceTool_})) return;
  VyrGeoFactory* const factory = GetFactory();
  const double sharp = factory->GetTolerance().GetSharpnessAngle();
  double angle = 0;
  const bool hasAngle = distanceTool_->IsOfLibrary() && distanceTool_->GetAngleTolerance(angle);
  angle = hasAngle ? std::max(angle, sharp) : sharp;

  // With an angle of its own a bend only counts when it opens a gap.
  std::unique_ptr<VyrLaw> law;
  // Over a length L a small bend opens a gap of about L times its angle, so resolution / angle is
  // the length at which the limiting bend opens one resolution: 0.001 / 0.5 = 0.002. Equal values
  // at both ends make the law constant.
  if (hasAngle) {
    const double range[] = {-VyrMathInfinite, VyrMathInfinite}, value = factory->GetResolution() / angle;
    const double values[] = {value, value};
    law = std::make_unique<VyrPiecewiseConstantLaw>(nullptr, 2, range, values);
  }
  VyrTopData data(GetSoftwareConfiguration(), nullptr);
  VyrSelectCurveParallelTool selector(wireBody_->GetFactory(), &data, wire_, supportBody2_, distanceTool_);
  VyrWireAnalysis analysis(static_cast<VyrWire*>(wire_), law.get(), 0, GetSoftwareConfiguration());
  if (hasAngle) analysis.AcceptSmoothVertices(true);
  analysis.SetSupport(supportBody2_);
  analysis.SetSelectTool(&selector);
  if (analysis.IsG1(angle)) return;
  VyrTopOpInError error(100, "TopOpInDiscontinuousGeometry");
  error.SetNLSParameters(4, "VyrWire", "0", "VyrParallel", "1");
  throw error;
}

// An empty result only says that this shortcut does not apply, not that there is no parallel. The
// tests that need no geometry solving come first.
StraightParallel VyrParallelInit::FindStraightParallel() {
  constexpr int kInside = -1;
  short inWire = 1, onCurve = 1, inShell = 1;
  auto* const guide = wire_->GetNbCells() == 1 ? VyrAs<VyrEdge>(wire_->GetCell(1, &inWire)) : nullptr;
  VyrEdgeCurve* const curve = guide ? guide->GetCurve(&onCurve) : nullptr;
  // A mark on the guide is for the ribs to hand on.
  if (!isOnePlane_ || !distanceTool_ || !curve || !curve->IsStraight() || guide->GetClosingMark() ||
      !distanceTool_->MeasuresInSpace() || !distanceTool_->IsConstantLaw() || distanceTool_->GetNonApproxLaw()) {
    return {};
  }
  VyrListPtrVyrCell carriers;
  guide->GetLyingOnCells(supportBody2_, carriers);
  auto* const face = carriers.Size() == 1 ? VyrAs<VyrFace>(carriers[1]) : nullptr;
  if (!face || !supportShell2_->GetPosition(face, &inShell)) return {};

  VyrParallelConnectTool tool(GetSoftwareConfiguration(), distanceTool_, laws_ ? laws_[0] : nullptr, true);
  // Each factor is a sign, so two reversals cancel out: side 1 with a reversed edge and a reversed
  // face gives 1 * -1 * 1 * 1 * -1 = 1.
  tool.SetSide(distanceTool_->GetSide() * inWire * onCurve * inShell * face->GetGeometryOrientation());
  const std::unique_ptr<VyrConnect> connect(
      CreateConnect(GetFactory(), GetSoftwareConfiguration(), curve, 1, face->GetSurface(), 1, &tool));
  VyrSurLimits faceLimits;
  face->GetParamLimits(faceLimits);
  connect->SetLimits(guide->GetLimits());
  connect->SetLimits(faceLimits);
  VyrConnectSolution* const line = connect->GetNumberOfSolutions() == 1 ? connect->GetSolution() : nullptr;
  if (!line || line->IsTwisted()) return {};
  VyrPCurve* const onFace = static_cast<VyrEdgeCurve*>(line->GetTrack(1))->GetPCurve(face->GetSurface());
  const VyrCrvLimits limits = onFace->GetLimits();
  const std::vector<VyrFaceTrimmer::Piece> pieces =
      VyrFaceTrimmer(face).Trim(onFace, limits.GetLow().GetParam(), limits.GetHigh().GetParam());
  const VyrFaceTrimmer::Piece& first = pieces.front();
  // One piece alone is not enough, since it may still end on the border: both of its ends must lie
  // inside the face as well.
  const bool isInside = pieces.size() == 1 && first.position == kInside && first.start.place.position == kInside &&
                        first.end.place.position == kInside;
  return isInside ? StraightParallel{static_cast<VyrWire*>(wire_), face, line} : StraightParallel{};
}

VyrListPtrVyrCell VyrParallelInit::FindStartFaces() {
  VyrListPtrVyrCell faces;
  auto* const edge = VyrAs<VyrEdge>(currentCell_);
  if (VyrIsMissing({edge})) return faces;
  // A tool that does not know its faces leaves the choice to the selector, which names one face at
  // most. Otherwise the list may hold several, and Init tries them in this order; an empty list
  // makes it throw.
  if (!distanceTool_->KnowsFaces()) {
    VyrTopData data(GetSoftwareConfiguration(), nullptr);
    VyrSelectCurveParallelTool selector(GetFactory(), &data, wire_, supportBody2_, distanceTool_);
    VyrCurve* curve = nullptr;
    short orientation = 2, faceOrientation = 2;
    VyrCrvLimits limits;
    VyrFace* face = nullptr;
    selector.GetCurveAndLimits(edge, curve, orientation, limits, face, faceOrientation);
    if (face) faces.Append(face);
  } else {
    VyrRawCollint orientations;
    distanceTool_->AdvancedFindSupportFaces(edge, supportBody2_, faces, orientations);
  }
  return faces;
}

// Has to run before AddRib, which passes macroTool_ to the new rib. The wire comes first and the
// shell second in both lists, the same order in which the base class passes the support cells.
void VyrParallelInit::MakeMacroTool() {
  VyrListPtrVyrBody bodies{wireBody_, supportBody2_};
  VyrListPtrVyrDomain domains{wire_, supportShell2_};
  VyrRawCollint orientations;
  for (int i = 0; i < 2; ++i) orientations.Append(1);
  VyrBody* const body = GetWorkingBody();
  auto macroTool =
      std::make_unique<VyrParallelMacroTool>(GetSoftwareConfiguration(), body->GetFactory(), distanceTool_, laws_, body,
                                             bodies, domains, orientations, nullptr, isOnePlane_);
  if (twistCheck_ != 1) macroTool->SetTwistCheck(twistCheck_);
  if (GetRegisters()) macroTool->SetRibTopOp(GetRegisters());
  macroTool_ = std::move(macroTool);
}

bool VyrParallelInit::Init() {
  if (VyrIsMissing({distanceTool_, wireBody_, wire_})) return false;
  short inWire = 1;
  currentCell_ = wire_->GetCell(1, &inWire);
  firstWireEdge_ = VyrAs<VyrEdge>(currentCell_);
  const VyrListPtrVyrCell faces = FindStartFaces();
  if (!faces.Size()) throw VyrTopOpInError(35, "TopOpInNotLyingOn");
  if (!GetWorkingBody()) return false;
  const double resolution = GetWorkingBody()->GetFactory()->GetResolution();
  MakeMacroTool();
  AddRib();

  // On a closed wire the start may first be moved, once; it returns when that was of no use.
  enum { kNotMoved, kMoved, kKept, kReverted } start = kNotMoved;
  bool isFound = false;
  // j stands still when a moved start fails or is reverted, so the same face gets a second pass
  // from the original start. With a single face that means a moved search, the revert and a plain
  // search; only when this fails too does j become 2 and end the loop.
  for (int j = 1; j <= faces.Size() && !isFound;) {
    currentFace_ = VyrAs<VyrFace>(faces[j]);
    // NewInit replaces currentFace_ only when it succeeds. The assignment above undoes that on the
    // next pass.
    if (start == kNotMoved && wire_->IsClosed() && distanceTool_->MeasuresInSpace() && NewInit(inWire, resolution)) {
      start = kMoved;
    }
    isFound = FirstFaceInit();
    unsigned char isReverted = false;
    if (isFound && start == kMoved) {
      start = NewInitValidation(isReverted, resolution) ? kReverted : kKept;
      isFound = !isReverted;
    } else if (!isFound && start == kMoved) {
      VyrKroOutput::GetOut() << "KPW_IR031483: NewInit tried, but no success, reverting back\n";
      start = kReverted;
    } else if (!isFound) {
      ++j;
    }
  }
  if (!isFound) isFound = OtherFacesInit();
  if (isFound || !VyrAs<VyrEdge>(currentCell_)) return isFound;
  auto& macroTool = static_cast<VyrParallelMacroTool&>(*macroTool_);
  // The flag must hold for the edge search alone, because later searches use the same macro tool.
  // It is therefore reset on both ways out, before an exception travels on.
  macroTool.SetEdgeInitialisation(true);
  try {
    isFound = OtherEdgesInit();
  } catch (...) {
    macroTool.SetEdgeInitialisation(false);
    throw;
  }
  macroTool.SetEdgeInitialisation(false);
  return isFound;
}

// Moves the start over the joint of a closed wire, to a neighbouring face that carries the last
// edge. currentCell_ stays on the first edge, and an error counts as no move.
bool VyrParallelInit::NewInit(short wireOrientation, double resolution) {
  if ((supportShell2_ && supportShell2_->GetNbCells() == 1) || !currentFace_) return false;
  try {
    auto* const first = VyrAs<VyrEdge>(currentCell_);
    short lastOrientation = 1;
    auto* const last = VyrAs<VyrEdge>(wire_->GetCell(wire_->GetNbCells(), &lastOrientation));
    if (VyrIsMissing({first, last})) return false;
    // A cell that runs against the wire begins at its end vertex, so the orientation decides which
    // vertex is compared.
    const VyrVertex* const start = wireOrientation == 1 ? first->GetStartVertex() : first->GetEndVertex();
    const VyrVertex* const end = lastOrientation == 1 ? last->GetEndVertex() : last->GetStartVertex();
    if (!start || !end || last == first) return false;
    if (start->GetMathPoint().DistanceTo(end->GetMathPoint()) > resolution) return false;
    VyrListPtrVyrCell faces;
    VyrRawCollint orientations;
    distanceTool_->FindSupportFaces(last, faces, orientations);
    for (VyrCell* const cell : faces) {
      auto* const face = VyrAs<VyrFace>(cell);
      if (!face || face == currentFace_) continue;
      VyrListPtrVyrCell common;
      currentFace_->GetCommonCells(face, common);
      // all_of holds for an empty list, so the size is tested first: a face that shares nothing
      // with the current one is no neighbour.
      const bool isTight = common.Size() && std::all_of(common.begin(), common.end(), [&](VyrCell* shared) {
                             const auto* const edge = VyrAs<VyrEdge>(shared);
                             return edge && edge->GetCurve() && edge->GetCurve()->GetGap() <= resolution;
                           });
      if (!isTight) continue;
      currentFace_ = face;
      return true;
    }
  } catch (const VyrError&) {
  }
  return false;
}

// The move was worth it when the rib begins with a short piece.
bool VyrParallelInit::NewInitValidation(unsigned char& reverted, double resolution) {
  try {
    // False keeps the moved start, true sends Init back. An error before the reset keeps the
    // start, since reverted is still false then; an error during the reset still counts as a
    // revert.
    const VyrTopRibNuplet& nuplet = *firstRib_->GetNuplet(1);
    const auto isShort = [&](int support) {
      const auto* const track = VyrAs<VyrEdge>(nuplet.GetTrack(support));
      return track && track->GetLength() <= 10 * resolution;
    };
    const bool areEdges = VyrAs<VyrEdge>(nuplet.GetTrack(kGuide)) && VyrAs<VyrEdge>(nuplet.GetTrack(kRolling));
    if (areEdges && (isShort(kGuide) || isShort(kRolling))) {
      VyrKroOutput::GetOut() << "KPW_IR031483: NewInit tried, success! \n";
      return false;
    }
    reverted = true;
    currentFace_ = nullptr;
    ForgetCandidates();
    // The rib itself stays, because the repeated search in Init fills it again without adding
    // another.
    firstRib_->RemoveAllNuplets();
    VyrKroOutput::GetOut() << "KPW_IR031483: NewInit tried, success, but not required, reverting back\n";
    return true;
  } catch (const VyrError&) {
    return reverted;
  }
}

// A track without a box adds nothing, and ComesNear takes an empty box as near, so missing data
// does not rule a rib out.
void VyrParallelInit::Reach::Add(const VyrTopRibNuplet& nuplet) {
  const auto add = [&](int support, VyrMathBox& to) {
    VyrMathBox box;
    const VyrCell* const track = nuplet.GetTrack(support);
    if (track && track->GetBoundingBox(box)) to.AddInside(box);
  };
  add(kGuide, onGuide);
  add(kRolling, onShell);
}

bool VyrParallelInit::ComesNear(int rib, const Reach& nuplet) {
  constexpr double kWidestGap = 1000;  // in resolutions: what belongs together may lie on both sides of one
  if (reaches_.size() < ribs_.size()) reaches_.resize(ribs_.size());
  RibReach& known = reaches_[rib];
  const VyrTopRib& own = *ribs_[rib];
  // The boxes are gathered again when another rib stands at this index or the number of its
  // nuplets has changed.
  if (known.rib != &own || known.size != own.GetSize()) {
    known = {&own, own.GetSize(), {}};
    for (const VyrTopRibNuplet* const each : own.GetNupletList()) known.reach.Add(*each);
  }
  const auto areNear = [&](const VyrMathBox& a, const VyrMathBox& b) {
    // With a resolution of 0.001 the gap allows 1; a box with sides 3 and 4 adds its norm of 5,
    // which makes 6.
    const double room = kWidestGap * body_->GetTolerance().GetResolution() + b.GetSize().Norm();
    return a.IsEmpty() || b.IsEmpty() || a.IsIntersecting(b, room);
  };
  return areNear(known.reach.onShell, nuplet.onShell) ||
         (!distanceTool_->MeasuresInSpace() && areNear(known.reach.onGuide, nuplet.onGuide));
}

// The chain counts as covered when each nuplet is, though different ribs may cover different
// nuplets. list counts from 0, the candidate lists from 1.
bool VyrParallelInit::BelongToARib(int list) {
  const bool isEuclidean = distanceTool_->MeasuresInSpace();
  // Older models export what lies behind the end of a rib, too.
  const bool endsThere = VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_OrderedNuplets);
  const VyrListPtrVyrTopRibNuplet& nuplets = candidates_.GetList(list + 1);
  return std::all_of(nuplets.begin(), nuplets.end(), [&](VyrTopRibNuplet* nuplet) {
    if (!nuplet) return true;
    if (isEuclidean && (nuplet->GetSolTypeOnSupport(kGuide) & VyrTopRibSupport::kOutside)) return true;
    Reach reach;
    reach.Add(*nuplet);
    int number = 0;
    const bool isCovered = std::any_of(ribs_.begin(), ribs_.end(), [&](const std::unique_ptr<VyrTopRib>& rib) {
      // Counted before any test can leave, or the index would fall behind ribs_ and ComesNear
      // would look at the wrong rib.
      const int own = number++;
      if (!rib || !rib->GetSize() || !ComesNear(own, reach)) return false;
      const int from = rib->GetStartOfRib(), to = endsThere ? rib->GetEndOfRib() : rib->GetSize();
      return rib->Contains(nuplet, nullptr, 0, from, to, nullptr, false) || rib->ContainsInvalidCopyOf(nuplet) ||
             IsInOverlapWith(*rib, *nuplet);
    });
    return isCovered || (nuplet->GetSolTypeOnSupport(kRolling) & VyrTopRibSupport::kOutside);
  });
}

VyrListPtrVyrFace VyrParallelInit::FindNearFaces() {
  constexpr double kMargin = 1.5;  // for guides that are extended
  const VyrCompositeLaw* const law = distanceTool_ ? distanceTool_->GetLaw() : nullptr;
  // Without a law, a current cell or a body of exactly one domain, the search is not narrowed and
  // the base class gives the faces.
  if (!law || !currentCell_ || supportBody2_->GetNbDomains() != 1) return VyrParallelInitBase::FindNearFaces();
  if (!nearFaces_) {
    double least, greatest;
    law->GetExtrema(least, greatest);
    // A law between -2 and 6 gives a distance of 1.5 * 6 = 9 plus the resolution. The finder is
    // built once and serves later cells too, so it relies on the law and the body staying as they
    // are.
    nearFaces_.emplace(supportBody2_, kMargin * std::max(std::abs(least), std::abs(greatest)) +
                                          supportBody2_->GetFactory()->GetResolution());
  }
  return nearFaces_->Find(currentCell_);
}
