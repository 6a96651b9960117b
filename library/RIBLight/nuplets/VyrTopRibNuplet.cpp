/*
 * Manages the topological side of a solution: supports, one track per support, end vertices,
 * completion ribbons and candidates. Supports are counted from 1, while the tracks of the
 * geometric solution start at 0. Tracks and end vertex holders are counted by hand through
 * AddReference and ReleaseReference, and the last release also removes the cell from its factory.
 * Creating cells and cleaning up tracks goes through the tool, so SetTool has to come before them.
 * The destructor follows a fixed order that lets go of the tool only after the tracks are
 * released.
 */
#include "VyrTopRibNuplet.h"

#include <utility>

#include "RibDebugDisplay.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroDebug.h"
#include "VyrKroSpecialAccess.h"
#include "VyrKronull.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibTool.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {

// The edge that carries a vertex track, or the track itself.
VyrCell* GetEffectiveTrack(VyrCell* cell, bool isVertex) {
  // For a vertex track the stored cell is a carrier edge, and what comes back is its start vertex,
  // where AddTrack placed it. The caller therefore sees the vertex and not the carrier.
  if (!isVertex) return cell;
  if (VyrIsMissing({cell})) return nullptr;
  return static_cast<VyrEdge*>(cell)->GetStartVertex();
}

VyrVertex* GetEndOf(const VyrEdge* edge, bool atStart) {
  return atStart ? edge->GetStartVertex() : edge->GetEndVertex();
}
}  // namespace

VyrTopRibNuplet::VyrTopRibNuplet(int nbSupports)
    : supports_(nbSupports), tracks_(nbSupports), ends_(2 * static_cast<std::size_t>(nbSupports)) {}

VyrTopRibNuplet::~VyrTopRibNuplet() {
  // Asked directly and not through GetMacroTool, which fails without a tool; a nuplet that never
  // had one must still be destroyable.
  VyrTopRibMacroTool* const macroTool = tool_ ? tool_->GetMacroTool() : nullptr;
  while (!extrapolEdgeRibbons_.empty()) {
    OwnedRibbon& ribbon = extrapolEdgeRibbons_.back().ribbon;
    // A switch ribbon is not this nuplet's to delete, so ownership is dropped before the entry is
    // removed.
    if (ribbon && macroTool && macroTool->IsASwitchRibbon(ribbon.get())) ribbon.release();
    extrapolEdgeRibbons_.pop_back();
  }
  extrapolContacts_.clear();
  // Tracks need the macro tool for destroying their edges, so this must come before
  // SetTool(nullptr), which also unlinks the nuplet from it.
  ReleaseTracks(macroTool, false);
  while (!supports_.empty()) supports_.pop_back();
  SetTool(nullptr);
  UnsetGeoNuplet();
  nupletCands_[1].reset();
  nupletCands_[0].reset();
  if (debugGeometries_.Size() > 0) ClearDebugGeometry(debugGeometries_);
  extraNuplets_[0].reset();
  extraNuplets_[1].reset();
}

void VyrTopRibNuplet::DeleteRibbon::operator()(VyrTopRib* ribbon) const {
  // The macro tool is fetched while the ribbon still exists, and deleted after it, so that the
  // ribbon's destructor can still use it.
  VyrTopRibMacroTool* const macroTool = ribbon->GetMacroTool();
  if (!macroTool) VyrKronull();
  delete ribbon;
  delete macroTool;
}

void VyrTopRibNuplet::CheckSupportIndex(int i) const {
  if (i < 1 || i > GetDimension()) throw QuillonInternalError(QuillonFault::BadSupport);
}

// ---- Tool

VyrTopRibNuplet* VyrTopRibNuplet::Clone() {
  return GetTool()->CloneNuplet(this);
}

void VyrTopRibNuplet::SetTool(VyrTopRibTool* tool) {
  if (tool == tool_) return;
  if (tool_) {
    // The link belongs to the old macro tool and must be given back while tool_ still points to
    // the old tool. The number is then reset, so that it cannot be used with the next one.
    if (VyrTopRibMacroTool* const macroTool = GetMacroTool()) macroTool->UnLinkNuplet(macroToolLink_);
    macroToolLink_ = 0;
  }
  tool_ = tool;
  if (tool_) {
    if (VyrTopRibMacroTool* const macroTool = GetMacroTool()) macroToolLink_ = macroTool->LinkNuplet(this);
  }
}

// Throws when no tool is set. The getters below build on it, so they need a tool as well.
VyrTopRibTool* VyrTopRibNuplet::GetTool() const {
  if (!tool_) ThrowInternalError();
  return tool_;
}

VyrTopRibMacroTool* VyrTopRibNuplet::GetMacroTool() const {
  VyrTopRibMacroTool* const macroTool = GetTool()->GetMacroTool();
  if (!macroTool) VyrKronull();
  return macroTool;
}

VyrBody* VyrTopRibNuplet::GetCreationBody() const {
  VyrBody* const body = GetTool()->GetCreationBody();
  if (!body) VyrKronull();
  return body;
}

VyrGeoFactory* VyrTopRibNuplet::GetFactory() const {
  const VyrBody* const body = GetCreationBody();
  return body ? body->GetFactory() : nullptr;
}

VyrSoftwareConfiguration* VyrTopRibNuplet::GetSoftwareConfiguration() const {
  const VyrTopRibMacroTool* const macroTool = GetMacroTool();
  return macroTool ? macroTool->GetSoftwareConfiguration() : nullptr;
}

// ---- Supports and solution

VyrTopRibSupport* VyrTopRibNuplet::GetSupp(int i) const {
  CheckSupportIndex(i);
  if (!supports_[i - 1]) ThrowInternalError();
  return supports_[i - 1].get();
}

// Compares addresses, not contents: a copy of a support is not found. Null or an unknown support
// gives 0, which is no valid index.
int VyrTopRibNuplet::GetSuppIndex(const VyrTopRibSupport* support) const {
  for (int i = 1; support && i <= GetDimension(); ++i) {
    if (supports_[i - 1].get() == support) return i;
  }
  return 0;
}

void VyrTopRibNuplet::SetSupport(int i, const VyrTopRibSupport& support) {
  CheckSupportIndex(i);
  std::unique_ptr<VyrTopRibSupport>& own = supports_[i - 1];
  // Replacing an existing support makes the solution obsolete. Filling an empty slot, or passing
  // the nuplet's own support, keeps it.
  if (geoNuplet_ && own && own.get() != &support) UnsetGeoNuplet();
  if (own) {
    *own = support;
  } else {
    own = std::make_unique<VyrTopRibSupport>(support);
  }
  // End vertices and track were made for the previous support and are reset after the new one is
  // in place.
  SwapEndVertex(nullptr, i, -1);
  SwapEndVertex(nullptr, i, 1);
  SwapTrack(i, nullptr, nullptr, false);
}

void VyrTopRibNuplet::SetGeoNuplet(VyrTopRibGeoNuplet* geoNuplet) {
  if (geoNuplet == geoNuplet_.get()) return;
  // The new solution is held before the old one is let go, so it cannot disappear in between if
  // the old one was what kept it alive.
  const VyrRef<VyrTopRibGeoNuplet> taken(geoNuplet);
  UnsetGeoNuplet();
  geoNuplet_ = taken;
}

void VyrTopRibNuplet::UnsetGeoNuplet() {
  geoNuplet_ = nullptr;
}

VyrTopRibGeoNuplet* VyrTopRibNuplet::GetGeoNuplet() const {
  if (!geoNuplet_) ThrowInternalError();
  return geoNuplet_.get();
}

// ---- Tracks

void VyrTopRibNuplet::AddTrack(VyrCell* cell, int i, bool updateGeometry) {
  CheckSupportIndex(i);
  Track& track = tracks_[i - 1];
  // The macro tool is needed only to destroy a track that is being replaced. Without one it is not
  // asked for, as the first track may be set before it matters.
  VyrTopRibMacroTool* const macroTool = track.cell && tool_ ? GetMacroTool() : nullptr;
  if (!cell) {
    ReleaseReference(std::exchange(track.cell, nullptr), macroTool, false);
    track.isVertex = false;
    return;
  }
  // Setting the same cell again is a no-op, and the geometric solution is not updated either, even
  // with updateGeometry.
  if (track.cell && cell == GetEffectiveTrack(track.cell, track.isVertex)) return;

  VyrCell* stored = cell;
  // A vertex cannot be stored like an edge, so it is put at the start of a new carrier edge. From
  // here on stored and cell differ exactly for vertex tracks, which is what isVertex records.
  if (cell->GetDimension() == 0) {
    VyrBody* const body = GetCreationBody();
    if (!body) return;
    VyrEdge* const holder = body->CreateEdge();
    stored = holder;
    try {
      holder->SetVertex(static_cast<VyrVertex*>(cell), 1);
    } catch (...) {
      // If the vertex cannot be placed, the carrier is removed again and the old track is dropped
      // too, so the slot ends up empty before the error goes on.
      holder->GetFactory()->Remove(holder);
      AddTrack(nullptr, i, false);
      throw;
    }
  }
  // The new cell is counted before the old one is released, so that topology used by both is not
  // destroyed in between.
  AddReference(stored);
  VyrCell* const old = std::exchange(track.cell, stored);
  track.isVertex = stored != cell;
  ReleaseReference(old, macroTool, false);
  // The solution receives the geometry of the given cell, not of the carrier edge, at index i - 1.
  // This throws if no solution is set.
  if (updateGeometry) GetGeoNuplet()->SetTrack(i - 1, cell->GetGeometry());
}

VyrCell* VyrTopRibNuplet::GetTrack(int i, int* orientation) const {
  CheckSupportIndex(i);
  if (orientation) *orientation = orientation_;
  return GetEffectiveTrack(tracks_[i - 1].cell, tracks_[i - 1].isVertex);
}

VyrCell* VyrTopRibNuplet::GetTrack(const VyrTopRibSupport* support, int* orientation) const {
  const int i = GetSuppIndex(support);
  return i ? GetTrack(i, orientation) : nullptr;
}

bool VyrTopRibNuplet::IsVertexTrack(int i) const {
  // Called for its checks: it throws on a bad index or an empty support.
  GetSupp(i);
  return tracks_[i - 1].isVertex;
}

bool VyrTopRibNuplet::AreAllTracksVertices() {
  // With a single track shared by the supports only the first entry is meaningful.
  if (IsSingleTrack()) return !tracks_.empty() && tracks_.front().isVertex;
  for (const Track& track : tracks_) {
    if (!track.isVertex) return false;
  }
  return true;
}

void VyrTopRibNuplet::DestroyTracks(bool keepEndVertices) {
  // The macro tool is requested only if there is a track to destroy, so a nuplet without tracks
  // needs no tool.
  for (const Track& track : tracks_) {
    if (track.cell) return ReleaseTracks(GetMacroTool(), keepEndVertices);
  }
  ReleaseTracks(nullptr, keepEndVertices);
}

void VyrTopRibNuplet::ReleaseTracks(VyrTopRibMacroTool* macroTool, bool keepEndVertices) {
  for (int i = GetDimension(); i >= 1; --i) {
    // End vertices go before the track they lie on. With keepEndVertices their holder edges stay
    // in place.
    if (!keepEndVertices) {
      AddEndVertex(-1, nullptr, i);
      AddEndVertex(1, nullptr, i);
    }
    Track& track = tracks_[i - 1];
    // For a vertex track the topology is kept: the stored edge is only a carrier, and the vertex
    // in it is not ours to destroy.
    ReleaseReference(std::exchange(track.cell, nullptr), macroTool, track.isVertex);
    track.isVertex = false;
  }
}

void VyrTopRibNuplet::AddReference(VyrCell* cell) {
  if (!cell) return;
  VyrKroSpecialAccess::IncUseCount(cell);
  VyrKroDebug::VyrTopRibNupletCell(cell, 1);
}

void VyrTopRibNuplet::ReleaseReference(VyrCell* cell, VyrTopRibMacroTool* macroTool, bool keepTopology) {
  if (!cell) return;
  if (VyrKroSpecialAccess::GetUseCount(cell) == 0) throw QuillonInternalError(QuillonFault::BadPosition);
  VyrKroDebug::VyrTopRibNupletCell(cell, 0);
  // With other users left, or a cell already deleted, only the count goes down. The removal below
  // is for the last user alone.
  if (VyrKroSpecialAccess::GetUseCount(cell) > 1 || cell->IsDeleted()) {
    VyrKroSpecialAccess::DecUseCount(cell);
    return;
  }

  // The curve of the track may serve others who only look at it: it goes when the run is over.
  const VyrRef<VyrCell> held(cell);
  // Factory and curve are read now, because the edge may be gone after DestroyEdge. The extra use
  // on the curve keeps it through that call.
  VyrGeoFactory* const factory = cell->GetFactory();
  auto* const edge = VyrAs<VyrEdge>(cell);
  VyrEdgeCurve* const curve = edge ? edge->GetCurve() : nullptr;
  VyrKroSpecialAccess::IncUseCount(curve);
  if (edge && macroTool && !keepTopology) {
    try {
      // A failure here is tolerated, since the cell is removed from the factory directly below if
      // it still exists.
      macroTool->GetTopologicalOperator().DestroyEdge(edge, 0, nullptr, false, true);
    } catch (const VyrError&) {
    }
  }
  VyrKroSpecialAccess::DecUseCount(cell);
  if (!cell->IsDeleted()) factory->Remove(cell);
  VyrKroSpecialAccess::DecUseCount(curve);
  // The curve is given up only when the extra use was the last one; otherwise it stays with its
  // other users.
  if (curve && !curve->IsUsed() && !curve->IsDeleted()) factory->GiveUp(curve);
}

// ---- End vertices

void VyrTopRibNuplet::AddEndVertex(int side, VyrVertex* vertex, int i) {
  CheckSupportIndex(i);
  // Both end vertices of a track share one holder edge: side -1 sits at its start, side 1 at its
  // end. SetVertex and RemoveVertex name these ends 1 and -1, hence the reversed sign in end.
  VyrEdge*& holder = tracks_[i - 1].endVertexHolder;
  VyrVertex* const current = holder ? GetEndOf(holder, side == -1) : nullptr;
  if (current == vertex) return;

  const short end = side == -1 ? 1 : -1;
  if (current) {
    holder->RemoveVertex(current, end);
    if (!current->IsUsed()) current->GetFactory()->GiveUp(current);
  }
  if (vertex) {
    if (!holder) {
      VyrBody* const body = GetCreationBody();
      if (!body) return;
      holder = body->CreateEdge();
      AddReference(holder);
    }
    holder->SetVertex(vertex, end);
    // A newly set vertex has not been shown to lie on the exact interpolation, so the mark for
    // this side is withdrawn.
    SetVertexIsOnExactInterpol(false, side == -1 ? -1 : 1);
  } else if (!GetEndOf(holder, side != -1)) {
    // The holder goes only when its other end is empty too. It cannot be null here, as null for a
    // side without a vertex has already returned above.
    ReleaseReference(std::exchange(holder, nullptr), nullptr, true);
  }
}

VyrVertex* VyrTopRibNuplet::GetEndVertex(int side, int i, unsigned char* isBounding) const {
  CheckSupportIndex(i);
  const Track& track = tracks_[i - 1];
  // A vertex set by AddEndVertex wins over the track's own end, and isBounding tells the two
  // apart: 0 for a set vertex, 1 otherwise, also when there is no track and null is returned.
  VyrVertex* const cutting = track.endVertexHolder ? GetEndOf(track.endVertexHolder, side == -1) : nullptr;
  if (isBounding) *isBounding = !cutting;
  if (cutting) return cutting;
  if (!track.cell) return nullptr;
  const auto* const edge = static_cast<const VyrEdge*>(track.cell);
  // Sides follow the nuplet, so a reversed track swaps them: orientation -1 and side -1 multiply
  // to 1 and give the edge's end vertex. A vertex track has only the start vertex of its carrier,
  // for both sides.
  return GetEndOf(edge, track.isVertex || orientation_ * side != 1);
}

void VyrTopRibNuplet::AddEndPointOnEdgeCurve(int side, int i, VyrPointOnEdgeCurve* point) {
  if (!point || point == GetEndPointOnEdgeCurve(side, i)) return;
  VyrVertex* const vertex = GetEndVertex(side, i);
  // A vertex that may not be changed in the creation body is left alone without a message, so the
  // point may not be attached after the call.
  if (vertex && vertex->CanBeChangedIn(GetCreationBody())) vertex->JoinPoint(point);
}

VyrPointOnEdgeCurve* VyrTopRibNuplet::GetEndPointOnEdgeCurve(int side, int i) const {
  VyrCell* const track = GetTrack(i);
  if (VyrIsMissing({track})) return nullptr;
  auto* const edge = VyrAs<VyrEdge>(track);
  if (!edge) return nullptr;
  unsigned char isBounding = 0;
  VyrVertex* const vertex = GetEndVertex(side, i, &isBounding);
  if (!vertex) return nullptr;
  if (!isBounding) return TopologicalBasic::GetGeometryOn(vertex, edge);
  // The end is named explicitly, because on a closed edge one vertex bounds both ends. The choice
  // matches GetEndVertex: orientation -1 with side -1 asks for end -1.
  return vertex->GetPointOnEdge(edge, (side == -1) == (orientation_ == 1) ? 1 : -1);
}

// ---- Completion ribbons and candidates

void VyrTopRibNuplet::SetCompletionRibbon(int direction, VyrTopRib* ribbon) {
  if (direction != -1 && direction != 1) throw QuillonInternalError(QuillonFault::NoGeometry);
  OwnedRibbon& own = completionRibbons_[direction == -1 ? 0 : 1];
  // The nuplet owns the ribbon, and a replaced one is deleted together with its macro tool.
  // Passing the ribbon already held would destroy it while it stays stored, so that throws, as
  // does null for an empty slot.
  if (own.get() == ribbon) throw QuillonInternalError(QuillonFault::NoGeometry);
  own.reset(ribbon);
}

void VyrTopRibNuplet::DeleteCompletionRibbon(int direction) {
  if (direction != -1 && direction != 1) throw QuillonInternalError(QuillonFault::NoGeometry);
  completionRibbons_[direction == -1 ? 0 : 1].reset();
}

VyrTopRibNupletCand* VyrTopRibNuplet::GetNupletCand(int direction) {
  std::unique_ptr<VyrTopRibNupletCand>& own = nupletCands_[direction == -1 ? 0 : 1];
  // Created on first use and kept until DeleteNupletCand or the destructor. Direction -1 uses slot
  // 0, any other value slot 1.
  if (!own) own.reset(GetTool()->CreateNupletCand(direction, this));
  if (!own) VyrKronull();
  return own.get();
}

void VyrTopRibNuplet::DeleteNupletCand(int which) {
  if (which != 1 && which != -1 && which != 2) throw QuillonInternalError(QuillonFault::BadDirection);
  // The value 2 passes both tests and clears both slots; 1 clears only slot 1 and -1 only slot 0.
  if (which != -1) nupletCands_[1].reset();
  if (which != 1) nupletCands_[0].reset();
}
