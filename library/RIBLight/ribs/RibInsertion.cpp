#include <algorithm>
#include <cmath>
#include <utility>

#include "EvalAndDebug.h"
#include "NupletComparisons.h"
#include "NupletContacts.h"
#include "NupletContinuity.h"
#include "RibCodes.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrBoxedBlendUtilities.h"
#include "VyrCurve.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrSurParam.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibSupCand.h"
#include "VyrTopRibTool.h"
#include "VyrVertex.h"

// How new nuplets are weighed against what a rib holds, and how they get into it.

namespace {

bool AreSameSolution(VyrTopRibNuplet& nuplet1, VyrTopRibNuplet& nuplet2, bool compareSupports) {
  return nuplet1.IsSolOk(nuplet2, compareSupports, VyrTopRibPropagationNormal) ||
         nuplet2.IsSolOk(nuplet1, compareSupports, VyrTopRibPropagationNormal);
}

int GetSolutionType(const VyrTopRibNuplet& nuplet) {
  return nuplet.GetSolType(0, nullptr);
}

// Supports on different cells must at least come near each other.
bool DoSupportsMeet(VyrSoftwareConfiguration* configuration, const VyrTopRibNuplet& nuplet,
                    const VyrTopRibNuplet& own) {
  const VyrBody* const body = nuplet.GetTool()->GetCreationBody();
  const double tolerance = (body ? body->GetTolerance() : VyrGetDefaultTolerance()).GetResolution();
  for (int s = own.GetDimension(); s >= 1; --s) {
    VyrTopRibSupport* const supports[2] = {nuplet.GetSupp(s), own.GetSupp(s)};
    if (supports[0]->GetSuppCell() != supports[1]->GetSuppCell() &&
        !VyrBoxedBlendUtilities::DoBoxesIntersect(configuration, 2, supports, tolerance)) {
      return false;
    }
  }
  return true;
}

// Both lie on two faces, and on other ones.
bool AreOnOtherFaces(const VyrTopRibNuplet& nuplet1, const VyrTopRibNuplet& nuplet2) {
  if (nuplet1.GetDimension() != 2 || nuplet2.GetDimension() != 2) return false;
  for (int s = 1; s <= 2; ++s) {
    const auto* const face1 = VyrAs<VyrFace>(nuplet1.GetSupp(s)->GetSuppCell());
    const auto* const face2 = VyrAs<VyrFace>(nuplet2.GetSupp(s)->GetSuppCell());
    if (!face1 || !face2 || face1 == face2) return false;
  }
  return true;
}

bool HasLoopExtension(const VyrTopRibNuplet& nuplet) {
  for (int s = 1; s <= nuplet.GetDimension(); ++s) {
    if (nuplet.GetSupp(s)->HasLoopExtension()) return true;
  }
  return false;
}

bool IsDegenerateAtGap(VyrTopRibNuplet& nuplet, int side) {
  double gap = 0;
  nuplet.GetGapMax(side, gap);
  return nuplet.IsDegenerate(gap, 0);
}

// How far apart a vertex lies on a face, seen from the track and from the cell that it ends on. False when one of the
// places is not known.
bool GetGapOnFace(VyrSoftwareConfiguration* configuration, VyrFace* face, const VyrSupContact& contact, double& gap) {
  VyrMathPoint points[2];
  VyrCell* const cells[2] = {contact.GetTrackCell(), contact.GetLinkCell()};
  for (int i = 0; i < 2; ++i) {
    VyrSurParam param;
    if (!GetGeometryOn(configuration, face, cells[i], contact.GetEndVertex(), param)) return false;
    if (!EvalOnFace(param, face, kEvalPoint, &points[i], nullptr, 0, nullptr, nullptr)) return false;
  }
  gap = points[0].DistanceTo(points[1]);
  return true;
}

// Middle of a track, with its curve; false for a track that is no edge.
bool GetMiddle(const VyrTopRibNuplet& nuplet, VyrCrvParam& middle, VyrMathPoint& point) {
  const auto* const edge = VyrAs<VyrEdge>(nuplet.GetTrack(1));
  if (!edge) return false;
  const VyrCrvLimits limits = edge->GetLimits();
  middle.SetParam(0.5, limits);
  point = edge->GetCurve()->EvalPoint(middle);
  return true;
}

}  // namespace

void VyrTopRib::CheckNupletForInsertion(VyrTopRibPropagation propagation, VyrTopRibNuplet& previous,
                                        VyrListPtrVyrTopRibNuplet& list, int endIndex, int direction, int& location,
                                        int& position, VyrTopRibNupletConnexion*& connexion) {
  constexpr int kEverywhere = kConfusedPart | kNuplet | kDegenerateNext;
  location = 0;
  for (int k = 1; k <= list.Size(); ++k) {
    VyrTopRibNuplet* const candidate = list[k];
    if (!candidate) {
      VyrKronull();
      continue;
    }
    const auto stop = [](const char* name) {
      if (GetTopRibDebug(17)) VyrKroActivateDebug::CheckPoint(name);
    };
    stop("CheckInsert");
    if (!candidate->IsSolOk(previous, false, propagation)) {
      stop("KONupletInsert");
      continue;
    }
    VyrNewConnexion made;
    location = AdvCheckContinuity(endIndex, direction, kEverywhere, candidate, made.Renew(), nullptr, propagation,
                                  false, false);
    if (location == 0 &&
        VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_Prop_AllowIfTwoDegeneratesFound)) {
      VyrTopRibNuplet* const neighbour = list[direction == 1 ? k - 1 : k + 1];
      if (neighbour && AreOnOtherFaces(*neighbour, *GetNuplet(endIndex)) && IsDegenerateAtGap(*neighbour, -direction)) {
        location = AdvCheckContinuity(endIndex, direction, kEverywhere, candidate, made.Renew(), nullptr, propagation,
                                      false, true);
      }
    }
    stop(location ? "OKNupletInsert" : "KONupletInsert");
    if (location == 0) continue;
    if (CheckIfNupletConfusedWithRibbon(propagation, list, k, location, direction)) location = -location;
    position = k;
    if (made.Get()) made.MoveTo(connexion);
    return;
  }
}

bool VyrTopRib::CheckIfNupletConfusedWithRibbon(VyrTopRibPropagation propagation, VyrListPtrVyrTopRibNuplet& list,
                                                int position, int /*location*/, int direction) {
  VyrTopRibNuplet* const candidate = list[position];
  if (VyrIsMissing({candidate})) return false;
  try {
    if (propagation != VyrTopRibPropagationCoarse && !HasLoopExtension(*candidate)) return false;
    if (candidate->IsTransition()) return false;
    VyrTopRibNuplet* const end = GetEndNuplet(direction);
    for (int s = 1; s <= end->GetDimension(); ++s) {
      if (end->QueryEdgeExtrapolationDone(direction, s, nullptr, 0, 0)) return false;
    }
    VyrTopRibNuplet* found = nullptr;
    if (!Contains(candidate, nullptr, 0, startOfRib_, endOfRib_, &found, false) || found == end) return false;
    end->SetSigmaNuplet(direction);
    return true;
  } catch (const VyrError& error) {
    if (!FilteredFlush(error)) throw;
    return false;
  }
}

namespace {

// The other nuplet's end lies inside this one.
bool IncludesEnd(VyrSoftwareConfiguration* configuration, VyrTopRibNuplet& own, VyrTopRibNuplet& other, int side) {
  const bool sameSupports = VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_MultiSolutionsWithConfusedTraces)
                                ? NupletSupportsAreAlmostIdentical(&own, &other, false, 0)
                                : NupletSupportsAreIdentical(&own, &other, false, 0);
  if (!sameSupports) return false;
  if (VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_CorrectionsForClosedRibbon)) {
    return own.Contains(side, &other);
  }
  return own.IncludeEndNuplet(side, &other, 0, nullptr, nullptr, nullptr, nullptr, true, -1);
}

// On every support both run along a cell, which is one cell or lies with the other, or neither does.
bool AreConfusedAlike(VyrTopRib& rib, VyrTopRibNuplet& own, VyrTopRibNuplet& other) {
  constexpr int kInsideConfused = VyrTopRibSupport::kInside | VyrTopRibSupport::kConfused;
  if (own.GetDimension() != other.GetDimension()) throw QuillonInternalError(QuillonFault::Inconsistent);
  const bool canCompare = VyrIsAtLevel(rib.GetSoftwareConfiguration(), VyrKroVersionLevel_ReflectLine_Robustness) &&
                          GetSolutionType(own) == kInsideConfused && GetSolutionType(other) == kInsideConfused &&
                          other.GetDimension() == 1;
  for (int s = 1; s <= other.GetDimension(); ++s) {
    VyrCell *cell = nullptr, *ownCell = nullptr;
    const bool isConfused = other.IsConfused(s, &cell);
    if (own.IsConfused(s, &ownCell) != isConfused) return false;
    if (!isConfused || cell == ownCell) continue;
    if (!canCompare || !rib.ContainsConfusedNuplet(&own, &other)) return false;
  }
  return true;
}

}  // namespace

bool VyrTopRib::Contains(VyrTopRibNuplet* nuplet, VyrListPtrVyrTopRibNuplet* nuplets, int withConfusion, int from,
                         int to, VyrTopRibNuplet** found, bool continuityOnly) {
  if (VyrIsMissing({nuplet})) return false;
  VyrKroActivateDebug* const debug = GetTopRibDebug(17);
  if (debug) {
    VyrKroOutput& out = VyrKroOutput::GetOut();
    out << "VyrTopRib::Contains: Does Ribbon ";
    Dump(out);
    out << " Contains Nuplet ";
    nuplet->Dump(out);
    out << " ?\n";
  }
  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  const bool hasFreeEdges = VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_ConfusionsOnFreeEdges);
  const bool passesTransitions = VyrIsAtLevel(configuration, VyrKroVersionLevel_Ribbon_ContainsWithTransition);
  from = std::max(from, 1);
  if (to > GetSize() || to < from) to = GetSize();

  const auto meets = [&](int side, VyrTopRibNuplet* own, int ownSide) {
    return AreContinuous(*this, nuplet, side, own, ownSide);
  };
  const auto includes = [&](VyrTopRibNuplet* own, int side) { return IncludesEnd(configuration, *own, *nuplet, side); };

  VyrTopRibNuplet* holder = nullptr;
  VyrTopRibNuplet* previous = nullptr;
  bool metPrevious = false;  // by the forward end
  bool isCrossing = false;
  for (int i = from; i <= to && !holder; ++i) {
    VyrTopRibNuplet* const own = GetNuplet(i);
    const bool compareSupports = GetSolutionType(*own) == VyrTopRibSupport::kInside && CheckSupportForInclusion() &&
                                 GetSolutionType(*nuplet) == VyrTopRibSupport::kInside;
    bool isSame = AreSameSolution(*own, *nuplet, compareSupports);
    if (isSame && VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R20SP3) &&
        GetSolutionType(*nuplet) == VyrTopRibSupport::kInside && GetSolutionType(*own) == VyrTopRibSupport::kInside) {
      isSame = DoSupportsMeet(configuration, *nuplet, *own);
    }

    bool forward = false;
    if (isSame) {
      forward = meets(1, own, 1);
      if (!forward && i < to && passesTransitions && GetNuplet(i + 1)->IsTransition()) {
        VyrTopRibNuplet* const next = GetNuplet(i + 1);
        forward = meets(1, next, 1) && AreSameSolution(*nuplet, *next, compareSupports);
      }
    }
    const bool meetsThis = forward;
    if (forward && hasFreeEdges && CheckIfAlreadyConnected(own, 1, nuplet, -1)) forward = false;
    if (!continuityOnly && !forward) {
      if (metPrevious && previous && nuplet->CheckSupportCrossing(previous, own)) isCrossing = true;
      if (!isCrossing && isSame) forward = includes(own, 1);
    }

    bool backward = false;
    if (forward || isCrossing) {
      backward = meets(-1, own, -1);
      if (!backward && i > from && passesTransitions && GetNuplet(i - 1)->IsTransition()) {
        VyrTopRibNuplet* const before = GetNuplet(i - 1);
        backward = meets(-1, before, 1) && AreSameSolution(*nuplet, *before, compareSupports);
      }
    }
    if (backward && !isCrossing && hasFreeEdges && CheckIfAlreadyConnected(own, -1, nuplet, 1)) backward = false;
    if (!backward) isCrossing = false;
    if (!continuityOnly && !isCrossing && !backward && forward) backward = includes(own, -1);
    if (!backward && nuplets && nuplets->Locate(nuplet)) backward = meets(1, own, 1) || meets(-1, own, -1);

    if (backward) holder = own;
    previous = own;
    metPrevious = meetsThis;
  }
  if (!holder) return false;

  if (withConfusion >= 1 && !isCrossing && !AreConfusedAlike(*this, *holder, *nuplet)) return false;
  if (found) *found = holder;
  if (debug) {
    nuplet->ShowTrack(GetFactory(), debug, nullptr, nullptr);
    debug->CheckPoint("VyrTopRib::Contains");
  }
  return true;
}

bool VyrTopRib::ContainsConfusedNuplet(VyrTopRibNuplet* own, VyrTopRibNuplet* other) {
  const VyrGeoFactory* const factory = GetFactory();
  if (VyrIsMissing({factory, own, other})) return false;
  if (own->GetSupp(1)->GetSuppCell() != other->GetSupp(1)->GetSuppCell()) return true;
  if (own->IsVertexTrack(1) || other->IsVertexTrack(1)) return true;
  const double resolution = factory->GetResolution();
  const VyrSupContact ownContact = GetContact(*own, 1, 1);
  const VyrSupContact otherContact = GetContact(*other, 1, 1);
  const VyrVertex* const ownEnd = ownContact.GetEndVertex();
  const VyrVertex* const otherEnd = otherContact.GetEndVertex();
  if (!ownEnd || !otherEnd || ownEnd == otherEnd ||
      ownEnd->GetMathPoint().DistanceTo(otherEnd->GetMathPoint()) >= resolution) {
    return true;
  }
  // Same end, same parameter in the middle, and yet apart there: two different tracks.
  VyrCrvParam ownMiddle, otherMiddle;
  VyrMathPoint ownPoint, otherPoint;
  if (!GetMiddle(*own, ownMiddle, ownPoint) || !GetMiddle(*other, otherMiddle, otherPoint)) return true;
  const double apart = std::abs(ownMiddle.GetParam() - otherMiddle.GetParam());  // each on its own curve
  return apart > factory->GetTolerance().GetParametricTolerance() || ownPoint.DistanceTo(otherPoint) <= resolution;
}

int VyrTopRib::InsertAt(int& position, int direction, VyrTopRibNupletConnexion*& connexion,
                        VyrListPtrVyrTopRibNuplet& list, int& first, int& last, bool /*flag*/,
                        VyrTopRibNupletConnexion* second) {
  if (direction != 1 && direction != -1 && direction != kInsideRib) return 0;
  if (VyrIsMissing({list[first]})) return 0;
  TransferComplementData(direction, GetNuplet(position), list[first]);
  const bool isOwnList = &list == &nupletList_;
  if (direction != kInsideRib) {
    const VyrTopRibNuplet* const ends[2] = {list[first], list[last]};
    RemoveFrom(position, direction, true);
    if (isOwnList) first = list.Locate(ends[0]), last = list.Locate(ends[1]);
  }

  const int step = first <= last ? 1 : -1;
  VyrListPtrVyrTopRibNuplet inserted;
  for (int k = first; k != last + step; k += step) {
    inserted.Append(list[k]);
    list[k] = nullptr;
  }
  if (!inserted[1]) return 0;
  // The junction that is opened loses its data; one end of a closed rib stands in entry 1.
  SetConnexion(direction == kInsideRib ? position + 1 : 1, nullptr);
  int index = PlaceNuplets(inserted, position, direction);
  UpdateLocation(direction == kInsideRib ? 1 : direction, index);
  if (direction != kInsideRib) {
    ribType_ = kOpen;
    SplitTrackOnNuplet(direction, index - direction, false, false, nullptr);
    SplitTrackOnNuplet(-direction, index, false, false, nullptr);
  }
  ConnectInserted(index, direction, connexion);
  if (direction == kInsideRib) ConnectNextOf(index + inserted.Size() - 1, second);
  if (isOwnList) {
    RemovePlacesLeft();
    index = nupletList_.Locate(inserted[1]);
  }
  if (GetTopRibDebug(1)) VyrKroActivateDebug::CheckPoint("Inserted Tracks");
  return index;
}

void VyrTopRib::SetConnexion(int i, VyrTopRibNupletConnexion* connexion) {
  if (connexionList_[i] != connexion) delete connexionList_[i];
  connexionList_[i] = connexion;
}

int VyrTopRib::PlaceNuplets(const VyrListPtrVyrTopRibNuplet& inserted, int position, int direction) {
  const int count = inserted.Size();
  const int begins = GetSolutionType(*inserted[1]) & (VyrTopRibSupport::kInside | VyrTopRibSupport::kOutside);
  const bool isMarked = begins == VyrTopRibSupport::kInside || begins == VyrTopRibSupport::kOutside;
  if (direction == -1) {
    for (VyrTopRibNuplet* nuplet : inserted) {
      nupletList_.Insert(1, nuplet);
      connexionList_.Insert(1, nullptr);
    }
    if (endOfRib_ || isMarked) endOfRib_ += count;
    if (isMarked) {
      startOfRib_ = count;
    } else if (startOfRib_) {
      startOfRib_ += count;
    }
    return count;
  }
  const int index = position + 1;
  for (int k = 1; k <= count; ++k) {
    nupletList_.Insert(position + k, inserted[k]);
    connexionList_.Insert(position + k, nullptr);
  }
  if (direction == 1 && isMarked) {
    endOfRib_ = index;
    if (!startOfRib_) startOfRib_ = index;
  }
  if (direction == kInsideRib && position < startOfRib_) startOfRib_ += count;
  if (direction == kInsideRib && position < endOfRib_) endOfRib_ += count;
  return index;
}

void VyrTopRib::ConnectInserted(int index, int direction, VyrTopRibNupletConnexion*& connexion) {
  const int junction = direction == -1 ? index + 1 : index;
  if (!connexion || !connexion->HasDefGeo()) {
    int before = junction - 1, after = junction;
    ConnectNuplet(nupletList_, 1, before, nupletList_, -1, after, connexion);
    if ((direction == -1 ? before : after) != index) ++endOfRib_;
    delete std::exchange(connexion, nullptr);
  }
  SetConnexion(junction, connexion);
}

void VyrTopRib::ConnectNextOf(int index, VyrTopRibNupletConnexion* connexion) {
  int before = index, after = index + 1;
  const bool hasNext = after <= GetSize();
  const bool isToJoin = !connexion || !connexion->HasDefGeo();
  if (isToJoin && hasNext) ConnectNuplet(nupletList_, 1, before, nupletList_, -1, after, connexion);
  if (!hasNext || isToJoin) delete std::exchange(connexion, nullptr);
  if (connexion) SetConnexion(index + 1, connexion);
}

void VyrTopRib::RemovePlacesLeft() {
  for (int k = GetSize(); k >= 1; --k) {
    if (nupletList_[k]) continue;
    SetConnexion(k, nullptr);
    nupletList_.RemovePosition(k);
    connexionList_.RemovePosition(k);
    if (k <= startOfRib_) --startOfRib_;
    if (k <= endOfRib_) --endOfRib_;
  }
}

bool VyrTopRib::AddConfusedNuplet(int direction, VyrTopRibPropagation propagation) {
  if (direction != 1 && direction != -1) return false;
  const int endIndex = GetEndNupletIndex(direction);
  int first, last;
  GetConfusedPart(direction, endIndex, first, last);
  if (last == endIndex) return false;

  VyrTopRibNuplet& next = *GetNuplet(first);
  int confused = 0, nbConfused = 0;
  for (int s = 1; s <= next.GetDimension(); ++s) {
    if (next.IsConfused(s)) {
      confused = s, ++nbConfused;
    } else if (next.GetSolTypeOnSupport(s) & VyrTopRibSupport::kOutside) {
      return false;
    }
  }
  if (nbConfused != 1) return false;
  VyrTopRibNuplet* const end = nupletList_[endIndex];
  if (VyrIsMissing({end})) return false;

  // On the face both run to the same border, and the gap to it does not grow.
  auto* const face = VyrAs<VyrFace>(next.GetSupp(confused)->GetSuppCell());
  if (!face || end->GetSupp(confused)->GetSuppCell() != face) return false;
  if (!VyrAs<VyrEdge>(GetContact(*end, direction, confused, propagation).GetLinkCell())) return false;
  double gaps[2];
  for (const int side : {-1, 1}) {
    const VyrSupContact contact = GetContact(next, side * direction, confused, propagation);
    if (!contact.GetLinkCell() || !contact.GetTrackCell()) return false;
    if (!GetGapOnFace(GetSoftwareConfiguration(), face, contact, gaps[side == 1])) return false;
  }
  if (gaps[1] > gaps[0]) return false;

  VyrTopRibNupletCand* const candidates = GetSupportCandidates(direction, propagation, end, false);
  if (VyrIsMissing({candidates})) return false;
  bool hasOthers = false;
  for (int s = 1; s <= end->GetDimension(); ++s) {
    if (s != confused && candidates->GetNbSupportCandidates(s) > 0) hasOthers = true;
    if (VyrTopRibSupCand* const ofSupport = candidates->ReadSupCandidate(s - 1)) ofSupport->UnLock();
  }
  if (hasOthers) return false;
  // What only lies along the border would go on with any solution, also with one outside.
  next.SetSolType(end);
  SetEndOfRib(first, direction);
  return true;
}

void VyrTopRib::GetConfusedPart(int direction, int index, int& first, int& last) {
  first = index + direction;
  last = index;
  for (int j = first; direction && j >= 1 && j <= GetSize(); j += direction) {
    VyrTopRibNuplet& nuplet = *GetNuplet(j);
    if (!(GetSolutionType(nuplet) & VyrTopRibSupport::kOnBorder)) return;
    if (!nuplet.IsSolOk(*GetNuplet(first), false, VyrTopRibPropagationNormal)) return;
    last = j;
  }
}

void VyrTopRib::UpdateLocation(int direction, int index) {
  const bool isConfused = GetSolutionType(*GetNuplet(index)) & VyrTopRibSupport::kOnBorder;
  int first, last;
  GetConfusedPart(-direction, index, first, last);
  if (last == index && !isConfused) return;
  const int start = last;
  const int end = last == index || isConfused ? index : first;
  const int reference = start - direction;
  if (reference < 1 || reference > GetSize()) return;

  VyrTopRibNuplet* const model = GetNuplet(reference);
  for (int i = start; i != end + direction; i += direction) GetNuplet(i)->SetSolType(model);
  if (!(GetSolutionType(*model) & VyrTopRibSupport::kInside)) return;
  if (direction == 1 && reference <= endOfRib_ && endOfRib_ < end) SetEndOfRib(end, 1);
  if (direction == -1 && reference >= startOfRib_ && startOfRib_ > end) SetStartOfRib(end);
}

bool VyrTopRib::Contains(VyrVertex* vertex) {
  for (const VyrTopRibNuplet* nuplet : nupletList_) {
    for (int s = 1; nuplet && s <= nuplet->GetDimension(); ++s) {
      if (nuplet->GetEndVertex(-1, s) == vertex || nuplet->GetEndVertex(1, s) == vertex) return true;
    }
  }
  return false;
}

bool VyrTopRib::IsVertexIn(int index, int support, int direction) {
  if (GetNuplet(index)->GetSupp(support)->GetSolType() & VyrTopRibSupport::kInside) return true;
  const int next = index + direction;
  return next >= 1 && next <= GetSize() && GetNuplet(next)->GetSupp(support)->GetSolType() & VyrTopRibSupport::kInside;
}

bool VyrTopRib::LocateNuplet(VyrCell* cell, VyrCell* supportCell, int& support, int& index, int start) {
  if (!cell) return false;
  const bool isVertex = cell->GetDimension() == 0;
  for (int i = start + 1; i <= GetSize(); ++i) {
    const VyrTopRibNuplet& nuplet = *GetNuplet(i);
    for (int s = 1; s <= nuplet.GetDimension(); ++s) {
      const VyrCell* const track = nuplet.GetTrack(s);
      if (supportCell && nuplet.GetSupp(s)->GetSuppCell() != supportCell && track != supportCell) continue;
      if (track == cell || (isVertex && (nuplet.GetEndVertex(-1, s) == cell || nuplet.GetEndVertex(1, s) == cell))) {
        support = s;
        index = i;
        return true;
      }
    }
  }
  return false;
}

bool VyrTopRib::NupletsAreIdentical(int index1, int index2) const {
  return index1 == index2 || NupletSupportsAreIdentical(GetNuplet(index1), GetNuplet(index2), true, 0);
}
