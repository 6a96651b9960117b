// On which side of the partings nuplets and the edges of wires lie. Along a rib or wire the side stays until an element
// touches a parting: that one tells its own side, and those before it lie on the side from which the parting was
// reached.
#include <optional>

#include "PartingErrors.h"
#include "RibDebugDisplay.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrLimitingInfoForEdge.h"
#include "VyrMatterLocator.h"
#include "VyrParting.h"
#include "VyrShell.h"
#include "VyrSupContact.h"
#include "VyrTopPropagationEdge.h"
#include "VyrTopRib.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"

namespace {
// Only the kSide2 bit counts: every type without it, be it kSide1 or another, gives kSide2.
int GetOpposite(int type) {
  return type & VyrParting::kSide2 ? VyrParting::kSide1 : VyrParting::kSide2;
}

// Exact comparison, so a type that is not purely one side comes back unchanged.
int Turned(int type) {
  return type == VyrParting::kSide1 || type == VyrParting::kSide2 ? GetOpposite(type) : type;
}

// One common edge is enough. An info that has no ribbon edges yet shares none.
bool SharesEdge(const VyrLimitingInfoForEdge& info, const VyrTopPropagationEdge& edge) {
  const VyrListPtrVyrEdge& edges = info.GetRibbonEdges();
  return std::any_of(edges.begin(), edges.end(), [&](const VyrEdge* own) { return edge.GetEdges().Locate(own) != 0; });
}

int GetColourOf(int type) {
  return type == VyrParting::kSide1 ? 1 : type == VyrParting::kSide2 ? 2 : type == VyrParting::kOn ? 3 : 4;
}

// Empties the display on every way out.
class ShownGeometry {
public:
  ~ShownGeometry() {
    if (list.Size()) ClearDebugGeometry(list);
  }
  VyrListPtrVyrGeometry list;
};
}  // namespace

// ---- Limiting infos

VyrRawCollPV VyrParting::SelectLimitingInfos(VyrTopPropagationEdge* edge, void* spec, bool forNuplets,
                                             bool takesAll) const {
  // Below this level dead locks get no special treatment, and spec has no influence on the choice.
  const bool heedsDeadLocks = VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Fillet_RibbonsReorderDeadlock);
  const auto isSelected = [&](const VyrLimitingInfoForEdge& info) {
    const bool isDeadLock = info.GetType() == VyrLimitingDeadLock, isOwn = isDeadLock && info.GetSpecForDL() == spec;
    // Without a propagation edge there is nothing to share. Nuplets then get no infos; a wire gets
    // the dead locks of its own spec or, below the level or without a spec, everything or nothing
    // as takesAll says.
    if (!edge) return !forNuplets && (heedsDeadLocks && spec ? isOwn : takesAll);
    if (forNuplets) {
      // A dead lock of the same spec counts even if it shares no edge. At the level the others
      // must be blend vertex infos and share an edge; below it sharing alone decides.
      if (heedsDeadLocks && spec && isOwn) return true;
      return !(heedsDeadLocks && info.GetType() != VyrLimitingBlendVertex) && SharesEdge(info, *edge);
    }
    // For wires only the dead locks of other specs are shut out, and even the own one has to share
    // an edge.
    return !(heedsDeadLocks && spec && isDeadLock && !isOwn) && SharesEdge(info, *edge);
  };
  VyrRawCollPV selected;
  for (VyrLimitingInfoForEdge* const info : limitingInfos_) {
    if (isSelected(*info)) selected.Append(info);
  }
  return selected;
}

// ---- Nuplets

void VyrParting::UpdatePartingTypesOfNuplets(VyrTopRib* rib, int support, unsigned char* error,
                                             VyrTopPropagationEdge* edge, bool vertexMode, void* spec) {
  if (!rib) throw QuillonInternalError(QuillonFault::Inconsistent);
  // Cleared first, so that the flag tells of this run alone.
  if (error) *error = false;
  VyrListPtrVyrTopRibNuplet nuplets;
  for (int i = 1; i <= rib->GetSize(); ++i) nuplets.Append(rib->GetNuplet(i));
  TypeNuplets(nuplets, support, error, edge, vertexMode, spec);
}

// Without an error flag a contradiction between nuplet and running side throws
// PartingCannotBeUsed.
void VyrParting::UpdatePartingTypesOfNuplets(VyrListPtrVyrTopRibNuplet& nuplets, int support,
                                             VyrTopPropagationEdge* edge, bool vertexMode, void* spec) {
  TypeNuplets(nuplets, support, nullptr, edge, vertexMode, spec);
}

void VyrParting::TypeNuplets(VyrListPtrVyrTopRibNuplet& nuplets, int support, unsigned char* error,
                             VyrTopPropagationEdge* edge, bool vertexMode, void* spec) {
  VyrRawCollPV infos = SelectLimitingInfos(edge, spec, true, false);
  ShownGeometry shown;
  // Both are carried from nuplet to nuplet by reference. While runningType is unknown, nuplets are
  // left untyped, and firstUntyped marks where the first one that touches must begin to fill back.
  int runningType = kUnknown, firstUntyped = 1;
  for (int i = 1; i <= nuplets.Size(); ++i) {
    UpdatePartingTypesOfNuplets(nuplets[i], support, runningType, nuplets, firstUntyped, i, error, &infos, vertexMode,
                                GetTopRibDebug(16), &shown.list);
  }
}

// Takes one step of the walk. Say nuplet 3 is the first to touch, at its end, and tells kSide1:
// nuplets 1 and 2 are filled back with kSide1. If nuplet 4 touches at its start and tells kSide2,
// the running side becomes kSide2, and an untouched nuplet 5 inherits it.
void VyrParting::UpdatePartingTypesOfNuplets(VyrTopRibNuplet* nuplet, int support, int& runningType,
                                             VyrListPtrVyrTopRibNuplet& nuplets, int& firstUntyped, int& position,
                                             unsigned char* error, VyrRawCollPV* limitingInfos, bool vertexMode,
                                             VyrKroActivateDebug* debug, VyrListPtrVyrGeometry* shown) {
  int sense = 2, type = kUnknown;
  auto* const track = VyrAs<VyrEdge>(nuplet->GetTrack(support, &sense));
  // A nuplet whose track is no edge keeps its type and leaves the running side as it is.
  if (!track) return;
  VyrVertex *const start = nuplet->GetEndVertex(-1, support), *const end = nuplet->GetEndVertex(1, support);
  VyrListPtrVyrVertex refused;
  const int touched =
      IsLyingOnParting(track, start, end, type, limitingInfos, nullptr, vertexMode ? &refused : nullptr);
  // A touch that tells no side counts only for a nuplet whose solution is inside; otherwise the
  // nuplet is treated as if it did not touch.
  if (!touched || (type == kUnknown && !(nuplet->GetSolType(0, nullptr) & VyrTopRibSupport::kInside))) {
    if (runningType == kUnknown) return;
    nuplet->SetTypeVsParting(runningType, support);
    // This nuplet has its type now, so a later fill back need not begin with it.
    ++firstUntyped;
    return;
  }

  // Bit 1 stands for a touch at the start. It wins if both ends touch.
  const bool isAtStart = touched & 1;
  // A nuplet that starts on the parting has just passed it and must differ from the running side.
  // One that ends there has not passed it yet and must agree with that side, unless none is known.
  // With kSide1 running, a start that tells kSide1 is thus a contradiction.
  const bool changesSide = isAtStart ? type != kUnknown && type != runningType
                                     : type != kUnknown && (runningType == kUnknown || type == runningType);
  if (!changesSide) {
    // Only where partings cross each other a rib may touch one and stay on its side.
    VyrListPtrVyrFace faces;
    VyrEdge* supportEdge = nullptr;
    VyrVertex* supportVertex = nullptr;
    const int parting =
        IsLyingOnParting(isAtStart ? start : end, faces, supportEdge, supportVertex, nullptr, nullptr, nullptr);
    if (IsSmartCrossParting(0) && parting && IsSmartCrossParting(parting)) {
      // The parting at the touched end is a cross one, so the nuplet goes on along the side it
      // came from, whatever it told.
      type = runningType;
    } else if (IsSmartCrossParting(0) && (isAtStart ? type == kSide1 : (type & kSide2) != 0)) {
      // The nuplet is believed rather than the running side: a start on kSide1 means that kSide2
      // came before, and an end on kSide2 means that the nuplets before it lie there as well.
      runningType = kSide2;
    } else if (!isAtStart || !IsSmartCrossParting(0)) {
      // With a flag the walk goes on and the nuplet still gets the type it told; the caller
      // decides whether the result is of use.
      if (!error) {
        if (debug) VyrKroActivateDebug::CheckPoint("Error Nuplet Vs Parting ");
        throw PartingCannotBeUsed();
      }
      *error = true;
    }
  }
  // The first touch fixes the side for all nuplets before it: the opposite one if this nuplet
  // begins at the parting, its own if it ends there.
  if (runningType == kUnknown && type != kUnknown) runningType = isAtStart ? GetOpposite(type) : type;
  nuplet->SetTypeVsParting(type, support);
  const bool stopsOutside =
      IsSmartCrossParting(0) && VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Fillet_R20SP5);
  for (int i = position - 1; i >= firstUntyped; --i) {
    // Leaves the loop instead of skipping one nuplet. Those before the outside one stay as they
    // are for good, since firstUntyped moves past them below.
    if (stopsOutside && (nuplets[i]->GetSolTypeOnSupport(support) & VyrTopRibSupport::kOutside)) break;
    nuplets[i]->SetTypeVsParting(runningType, support);
  }
  firstUntyped = position + 1;
  // After a touch at the end the old side goes on running, because the next nuplet starts on the
  // parting and tells the new side itself.
  if (isAtStart) runningType = type;
  if (debug && shown) {
    ShowNuplet(initialBody_->GetFactory(), nuplet, support, 0, 0, GetColourOf(type), nullptr, shown, nullptr);
    VyrKroActivateDebug::CheckPoint("Nuplet Vs Parting ");
  }
}

namespace {
// Types of edges from several faces. Those against one parting must agree; of several partings some may know only that
// an edge is before them, while it lies beyond another one.
class EdgeTypes {
public:
  explicit EdgeTypes(bool ofSeveralPartings) : ofSeveralPartings_(ofSeveralPartings) {}
  void Add(VyrEdge* edge, int type) {
    int& known = types_[edge];
    // Zero marks an entry without a type, and Merge expects kUnknown for that.
    if (!known) known = VyrParting::kUnknown;
    Merge(known, type);
  }
  int Get(const VyrEdge* edge) const {
    const int* const type = types_.Find(edge);
    return type ? *type : int(VyrParting::kUnknown);
  }
  // Unknown never overwrites anything. With several partings kSide2 wins in either order: kSide1
  // then kSide2 gives kSide2, and so does kSide2 then kSide1, since being beyond one parting is
  // enough. With a single parting such a pair throws.
  void Merge(int& known, int type) const {
    if (type == VyrParting::kUnknown || type == known) return;
    const bool isNew = known == VyrParting::kUnknown;
    if (!isNew && !ofSeveralPartings_) throw QuillonInternalError(QuillonFault::Inconsistent);
    if (isNew || type == VyrParting::kSide2) known = type;
  }

private:
  bool ofSeveralPartings_;
  VyrAssocTable<int, VyrEdge> types_;
};
}  // namespace

// Tries up to three ways: the walk along the rib, then the edges of the support faces, then the
// place of the tracks. On return types has end entries, unknown before start and never plain
// kUnknown from start on.
void VyrParting::GetPartingTypesOfNuplets(int start, int end, int support, VyrTopRib* rib, VyrRawCollint& types) {
  types.RemoveAll();
  if (start > end || !rib || start < 1 || end > rib->GetSize()) throw QuillonInternalError(QuillonFault::Inconsistent);
  unsigned char error = false;
  // The flag keeps a contradiction from throwing at once. It matters only if some nuplet in the
  // range is left without a type.
  UpdatePartingTypesOfNuplets(rib, support, &error, nullptr, false, nullptr);
  for (int i = 1; i <= end; ++i) {
    types.Append(i < start ? int(kUnknown) : rib->GetNuplet(i)->GetTypeVsParting(support));
  }
  // The search begins at start because the entries before it are unknown on purpose.
  if (types.Locate(kUnknown, start)) {
    if (error) throw QuillonInternalError(QuillonFault::Inconsistent);
    FindTypesFromFaces(start, end, support, *rib, types);
  }
  // With several partings even complete types are checked by place, which may still turn a kSide1
  // into kSide2.
  if (GetNbPartings() > 1 || types.Locate(kUnknown, start)) FindTypesByPlace(start, end, support, *rib, types);
  // Two neighbours on different sides together hold both bits, which means that the rib crosses a
  // parting between them. The flag is only ever raised here, so earlier findings last.
  for (int i = start; i < end; ++i) cutsOneRib_ |= (types[i] | types[i + 1]) == (kSide1 | kSide2);
}

// The ends of the nuplets on typed edges tell the side, and cutting edges tell where it changes.
void VyrParting::FindTypesFromFaces(int start, int end, int support, VyrTopRib& rib, VyrRawCollint& types) {
  EdgeTypes edgeTypes(GetNbPartings() > 1);
  VyrListPtrVyrFace done;
  const auto readFace = [&](VyrFace* face) {
    // Nuplets often share a support face; each face is read once.
    if (!face || !done.AppendIfAbsent(face)) return;
    unsigned char noCut = false, confusedOuter = false;
    VyrListPtrVyrEdge edges;
    VyrRawCollint positions;
    GetEdgesPositionVsParting(face, noCut, confusedOuter, edges, positions, nullptr, nullptr);
    for (int i = 1; !noCut && i <= edges.Size(); ++i) edgeTypes.Add(edges[i], positions[i]);
  };
  for (int i = start; i <= end; ++i) {
    VyrCell* const cell = rib.GetNuplet(i)->GetSupp(support)->GetSuppCell();
    VyrFace* faces[2] = {VyrAs<VyrFace>(cell), nullptr};
    // A nuplet that rests on an edge has no face of its own, so the faces next to that edge in the
    // initial shell are read.
    if (auto* const edge = VyrAs<VyrEdge>(cell)) {
      VyrTopTools::GetBnddFacesOnShell(edge, initialShell_, initialBody_, faces, 2);
    }
    for (VyrFace* const face : faces) readFace(face);
  }

  // What the walk along the rib found is dropped, so that types from two methods do not mix.
  for (int i = start; i <= end; ++i) types[i] = kUnknown;
  // One entry more than needed, so that the nuplet numbers, which begin at 1, serve as indices.
  std::vector<bool> crossesAtEnd(end + 1), crossesAtStart(end + 1);
  for (int i = start; i <= end; ++i) {
    VyrTopRibNuplet* const nuplet = rib.GetNuplet(i);
    // An outside nuplet tells nothing itself and gets its type from its neighbours below.
    if (nuplet->GetSolType(0, nullptr) & VyrTopRibSupport::kOutside) continue;
    if (auto* const edge = VyrAs<VyrEdge>(nuplet->GetSupp(support)->GetSuppCell())) {
      edgeTypes.Merge(types[i], edgeTypes.Get(edge));
      continue;
    }
    // The contact at each end leads to the edge there. A typed edge gives the side of the nuplet;
    // a cutting one without a side notes that the rib changes side at that end.
    for (const int side : {1, -1}) {
      VyrSupContact contact;
      nuplet->GetSupContact(side, VyrTopRibPropagationNormal, support, &contact);
      auto* const link = VyrAs<VyrEdge>(contact.GetLinkCell());
      const int type = link ? edgeTypes.Get(link) : int(kUnknown);
      if (type == kSide1 || type == kSide2) {
        edgeTypes.Merge(types[i], type);
      } else if (link && IsCuttingEdge(link)) {
        (side == 1 ? crossesAtEnd : crossesAtStart)[i] = true;
      }
    }
  }

  int known = start;
  while (known <= end && types[known] == kUnknown) ++known;
  // Nothing to spread from; the types stay unknown and the caller goes on with the places of the
  // tracks.
  if (known > end) return;
  // Goes from the first known nuplet to one end of the range. If nuplet 2 is kSide1 and crosses at
  // its end, an unknown nuplet 3 becomes kSide2. A nuplet with its own type keeps it and sets the
  // side that runs on.
  const auto spread = [&](int last, int step, const std::vector<bool>& crosses) {
    int running = types[known];
    // Comparing with last + step ends the loop in both directions, and the known nuplet itself is
    // visited so that its own crossing counts.
    for (int i = known; i != last + step; i += step) {
      if (types[i] == kUnknown) types[i] = running;
      running = crosses[i] ? Turned(types[i]) : types[i];
      cutsOneRib_ |= crosses[i];
    }
  };
  spread(end, 1, crossesAtEnd);
  // Backwards a nuplet is left through its start, so the crossings there count.
  spread(start, -1, crossesAtStart);
}

namespace {
// None on a track that runs on the parting. Another one may touch it in its very middle. Places that all but lie there
// are seen on either side.
std::optional<VyrMathPoint> FindPlaceBeside(const VyrMatterLocator& parting, const VyrCell& track, double resolution) {
  const auto* const edge = track.GetDimension() == 1 ? static_cast<const VyrEdge*>(&track) : nullptr;
  constexpr double kNear = 10;  // in resolutions
  // The middle comes first, the other two ratios only if it lies too near. A track that is no edge
  // has one place, which is then tried each time.
  for (const double ratio : {0.5, 0.3, 0.8}) {
    VyrMathPoint place = track.GetRepresentativePoint();
    if (edge) {
      VyrCrvParam at;
      at.SetParam(ratio, edge->GetLimits());
      place = edge->GetCurve()->EvalPoint(at);
    }
    // With a resolution of 0.001 a place within 0.01 of the parting is refused.
    if (!parting.IsNearSkin(place, kNear * resolution)) return place;
  }
  return std::nullopt;
}
}  // namespace

// A parting that cuts no edge near the rib, or another one than those that typed it, is seen from the tracks. Cross
// partings do not count: a rib may pass one and stay on its side.
void VyrParting::FindTypesByPlace(int start, int end, int support, VyrTopRib& rib, VyrRawCollint& types) const {
  const double resolution = initialBody_->GetFactory()->GetResolution();
  // One skin for each parting, since a nuplet has to be looked at against each of them separately;
  // parting 1 has index 0.
  std::vector<std::vector<VyrMatterLocator::Skin>> skins(partings_.size());
  for (const auto [face, record] : partingFaces_) {
    const Element& parting = partings_[record.parting - 1];
    if (parting.cutState == 1 && !parting.crossMode) {
      skins[record.parting - 1].push_back({face, static_cast<short>(GetSenseOfPartingFace(face))});
    }
  }
  for (std::vector<VyrMatterLocator::Skin>& skin : skins) {
    if (skin.empty()) continue;
    const VyrMatterLocator parting(std::move(skin));
    for (int i = start; i <= end; ++i) {
      // A nuplet on kSide2 is settled: no further parting can bring it back, so only the others
      // are looked at.
      const VyrCell* const track = types[i] & (kSide1 | kUnknown) ? rib.GetNuplet(i)->GetTrack(support) : nullptr;
      if (!track) continue;
      const std::optional<VyrMathPoint> place = FindPlaceBeside(parting, *track, resolution);
      if (place && parting.TryToLookFrom(*place) == 1) types[i] = kSide2;
    }
  }
  // No parting was found to have the nuplet beyond it, so it counts as kSide1.
  for (int i = start; i <= end; ++i) {
    if (types[i] == kUnknown) types[i] = kSide1;
  }
}

// ---- Wires

void VyrParting::GetPartingTypesForWire(VyrListPtrVyrEdge* edges, VyrRawCollint* orientations, VyrRawCollint& types,
                                        VyrTopPropagationEdge* edge, unsigned char* exclude, void* spec) {
  // types must already have one entry for each edge, because entries are assigned and not
  // appended. An entry stays as the caller set it if no edge of the wire touches a parting.
  if (VyrIsMissing({edges, orientations})) return;
  VyrRawCollPV infos = SelectLimitingInfos(edge, spec, false, exclude && *exclude == 1);
  ShownGeometry shown;
  int running = kUnknown, firstUntyped = 1;
  for (int i = 1; i <= edges->Size(); ++i) {
    VyrVertex *start = (*edges)[i]->GetStartVertex(), *end = (*edges)[i]->GetEndVertex();
    // Start and end are meant along the wire, so an edge that runs against it swaps them;
    // otherwise a touch would be taken for one at the wrong end.
    if ((*orientations)[i] == -1) std::swap(start, end);
    int type = kUnknown;
    const int touched = IsLyingOnParting((*edges)[i], start, end, type, infos.Size() ? &infos : nullptr,
                                         infos.Size() ? exclude : nullptr, nullptr);
    if (touched) {
      // The same rule as for nuplets: if edge 3 touches first, at its start, and tells kSide2,
      // edges 1 and 2 become kSide1. Later touches just set a new running side without being
      // compared with the old one.
      if (running == kUnknown) running = touched & 1 ? GetOpposite(type) : type;
      for (int k = firstUntyped; k < i; ++k) types[k] = running;
      types[i] = running = type;
      firstUntyped = i + 1;
    } else if (running != kUnknown) {
      types[i] = running;
      ++firstUntyped;
    }
    if (!GetTopRibDebug(16) || !initialBody_) continue;
    ShowEdgeOnFace(configuration_.get(), initialBody_->GetFactory(), (*edges)[i], nullptr, 0, 0, GetColourOf(types[i]),
                   nullptr, nullptr, &shown.list, nullptr, 0, nullptr, 1, 2);
    VyrKroActivateDebug::CheckPoint("Edge Vs Parting ");
  }
}

void VyrParting::UpdateSA(VyrTopPropagationEdge* edge, VyrListPtrVyrEdge* removed, void* spec) {
  if (VyrIsMissing({edge})) return;
  // A copy, because RemoveEdge below changes the list of the propagation edge while this one is
  // walked.
  VyrListPtrVyrEdge edges = edge->GetEdges();
  VyrRawCollint orientations = edge->GetOrientations(), types;
  if (!edges.Size()) throw PartingCannotBeUsed();
  for (int i = 1; i <= edges.Size(); ++i) types.Append(kUnknown);
  GetPartingTypesForWire(&edges, &orientations, types, edge, nullptr, spec);
  const bool keeps = spec && VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Fillet_RibbonsReorderDeadlock);
  for (int i = 1; i <= edges.Size(); ++i) {
    // Only plain kSide2 goes. Edges on the parting and those of unknown side stay.
    if (types[i] == kSide2) {
      edge->RemoveEdge(edges[i]);
      if (removed) removed->Append(edges[i]);
    }
    for (VyrLimitingInfoForEdge* const info : limitingInfos_) {
      const bool isOwn = info->GetType() == VyrLimitingDeadLock && info->GetSpecForDL() == spec;
      // The dead lock of this spec remembers which of its edges lie on kSide1.
      if (keeps && types[i] == kSide1 && isOwn) info->SetKeptEdges(edges[i]);
    }
  }
}

// Treats the edge as a wire of its own, run through forwards. With no propagation edge the infos
// are chosen by spec or by exclude alone.
bool VyrParting::EdgeIsInOrUnknown(VyrEdge* edge, unsigned char* exclude, void* spec) {
  if (VyrIsMissing({edge})) return false;
  VyrListPtrVyrEdge edges{edge};
  VyrRawCollint orientations{1}, types{kUnknown};
  GetPartingTypesForWire(&edges, &orientations, types, nullptr, exclude, spec);
  // Unknown normally passes. It is refused only with a spec and only at levels from the first of
  // these up to, but not including, the second.
  const bool refusesUnknown =
      spec && VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Fillet_RibbonsReorderDeadlock) &&
      !VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Fillet_DeadlockAssessmentWithLimit);
  return !(types[1] & kSide2) && !(refusesUnknown && (types[1] & kUnknown));
}
