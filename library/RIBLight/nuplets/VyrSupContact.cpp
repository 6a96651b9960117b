/*
 * Holds one contact: an end vertex with the link cell, track cell and base cell around it, and
 * measures gap, angle and sharpness at that place. The evaluations turn the vertex into a curve
 * parameter, mostly through GetCrvParam, and those wrapped in Flushed answer false on an ordinary
 * error. The single setters refuse to replace a held cell that is already deleted, so a cell has
 * to be exchanged before it is destroyed. AddRefOnEndVertex can tie the vertex to a helper edge;
 * Set, Clear, assignment and the destructor all give that edge back through ReleaseEdgeForEV.
 */
#include "VyrSupContact.h"

#include "EvalAndDebug.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeCurveIterator.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionCurve.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrKroDebug.h"
#include "VyrKroOutput.h"
#include "VyrMathConstants.h"
#include "VyrTopData.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {
// Null entries pass, because an empty slot is a normal state. Only a cell that is still held
// although it has been deleted counts as inconsistent.
void ThrowIfGone(std::initializer_list<const VyrCell*> cells) {
  for (const VyrCell* const cell : cells) {
    if (cell && cell->IsDeleted()) throw QuillonInternalError(QuillonFault::Inconsistent);
  }
}

// The check looks at the cell being let go, not at the new one, so a stale reference is noticed at
// the moment it would be silently overwritten.
template <class T>
void Replace(VyrRef<T>& held, T* cell) {
  ThrowIfGone({held.get()});
  held = cell;
}

// What fails inside is told in one line and answers false; anything but an ordinary failure goes on.
template <class Evaluation>
bool Flushed(const char* operation, Evaluation evaluate) {
  // Only VyrError is caught. Outputs that the evaluation wrote before it failed keep those values,
  // so callers must go by the returned answer.
  try {
    return evaluate();
  } catch (const VyrError&) {
    VyrKroOutput::GetOut() << "Warning: Flushed Error in VyrSupContact::" << operation << "\n";
    return false;
  }
}
}  // namespace

// ---- Life

VyrSupContact::VyrSupContact() = default;
VyrSupContact::VyrSupContact(VyrVertex* endVertex) : endVertex_(endVertex) {}
VyrSupContact::VyrSupContact(VyrVertex* endVertex, VyrCell* base) : endVertex_(endVertex), baseCell_(base) {}
VyrSupContact::VyrSupContact(VyrVertex* endVertex, VyrCell* link, VyrCell* track, VyrCell* base, int type)
    : endVertex_(endVertex), linkCell_(link), trackCell_(track), baseCell_(base), type_(type) {}

// The helper edge, its cutting flag, the creation body and the configuration are left out on
// purpose of ownership: they belong to the contact that created the edge, and two owners would
// both try to destroy it.
VyrSupContact::VyrSupContact(const VyrSupContact& other)
    : VyrTopRibObject(other),
      endVertex_(other.endVertex_),
      linkCell_(other.linkCell_),
      trackCell_(other.trackCell_),
      baseCell_(other.baseCell_),
      type_(other.type_),
      linkCellIsConfused_(other.linkCellIsConfused_),
      upperLinkCell_(other.upperLinkCell_) {}

namespace {
// The end vertex there is, or a new one inside the track.
VyrVertex* GetVertexAt(VyrTopRibNuplet& nuplet, int support, VyrEdge* track, double t) {
  // t runs from the nuplet's end -1 at 0 to its end 1 at 1. Within the tolerance of either value
  // the existing end vertex is reused, so no second vertex appears on top of it.
  VyrBody* const body = nuplet.GetCreationBody();
  const double tolerance = body->GetTolerance().GetThreshold();
  if (std::abs(t) < tolerance) return nuplet.GetEndVertex(-1, support);
  if (std::abs(t - 1) < tolerance) return nuplet.GetEndVertex(1, support);
  // Both ends follow the nuplet, also where its track runs against it.
  VyrCrvParam start, end, at;
  VyrCurve* curve = nullptr;
  nuplet.GetEndParam(-1, support, start, &curve);
  nuplet.GetEndParam(1, support, end, &curve);
  // The end parameters may lie on another curve than the one the track owns. They have to be
  // converted before interpolating, because the new vertex is created on the track's own curve.
  if (const VyrEdgeCurve* const own = track->GetCurve(); own && own != curve) {
    start = own->ConvertParam(start, own);
    end = own->ConvertParam(end, own);
  }
  at.SetParam(t, start, end);
  return TopologicalBasic::CreateVertexOnEdge(body, track, at);
}
}  // namespace

// Builds the contact at position t on the nuplet's track for this support, with the track itself
// as link cell. If the nuplet is missing, or its track is not an edge, the contact stays without
// vertex and cells; callers can tell by the empty end vertex. The track cell is not filled here,
// since the link already names that edge.
VyrSupContact::VyrSupContact(VyrTopRibNuplet* nuplet, int support, double t) {
  if (VyrIsMissing({nuplet})) return;
  creationBody_ = nuplet->GetCreationBody();
  VyrEdge* const track = ConvertToEdge(nuplet->GetTrack(support));
  if (!track || !creationBody_) return;
  VyrCell* const base = nuplet->GetSupp(support)->GetSuppCell();
  endVertex_ = GetVertexAt(*nuplet, support, track, t);
  linkCell_ = track;
  baseCell_ = base;
  type_ = kOnLink;
}

VyrSupContact& VyrSupContact::operator=(const VyrSupContact& other) {
  if (this == &other) return *this;
  // A cell that both contacts share is passed as null and so skips the check; only references that
  // are about to change are tested for deletion.
  const auto old = [](const auto& mine, const auto& its) { return mine == its ? nullptr : mine.get(); };
  ThrowIfGone({old(endVertex_, other.endVertex_), old(linkCell_, other.linkCell_), old(trackCell_, other.trackCell_),
               old(baseCell_, other.baseCell_)});
  Set(other.GetEndVertex(), other.GetLinkCell(), other.GetTrackCell(), other.GetBaseCell(), other.type_,
      other.linkCellIsConfused_);
  // Set clears the upper link cell, so it can only be copied afterwards.
  upperLinkCell_ = other.upperLinkCell_;
  return *this;
}

VyrSupContact::~VyrSupContact() {
  try {
    ReleaseEdgeForEV();
  } catch (const VyrError&) {
    // Nobody is left who could do anything about it.
  }
}

// The helper edge goes first, so it is given back even when the following check finds a deleted
// cell and throws. The contact type survives, while the cells and the confused flag are reset.
void VyrSupContact::Clear() {
  ReleaseEdgeForEV();
  ThrowIfGone({GetEndVertex(), GetLinkCell(), GetTrackCell(), GetBaseCell()});
  Set(nullptr, nullptr, nullptr, nullptr, type_, false);
}

// ---- Cells

void VyrSupContact::Set(VyrVertex* endVertex, VyrCell* link, VyrCell* track, VyrCell* base, int type, bool confused) {
  // The helper edge was built for the old vertex, link and base, so it must be gone before any of
  // them changes. Unlike the single setters, this does not check the old cells; Clear and the
  // assignment do that themselves beforehand.
  ReleaseEdgeForEV();
  endVertex_ = endVertex;
  linkCell_ = link;
  trackCell_ = track;
  baseCell_ = base;
  type_ = type;
  linkCellIsConfused_ = confused;
  upperLinkCell_ = nullptr;
}

void VyrSupContact::SetEndVertex(VyrVertex* vertex) {
  Replace(endVertex_, vertex);
}
void VyrSupContact::SetLinkCell(VyrCell* cell) {
  Replace(linkCell_, cell);
}
void VyrSupContact::SetTrackCell(VyrCell* cell) {
  Replace(trackCell_, cell);
}
void VyrSupContact::SetBaseCell(VyrCell* cell) {
  Replace(baseCell_, cell);
}

// The three tests are independent, so a cell that serves as link and end vertex at once is
// replaced in both places. Call it while the old cell still exists, because the setters throw on a
// deleted one.
void VyrSupContact::SwapCell(VyrCell* oldCell, VyrCell* newCell) {
  if (GetLinkCell() == oldCell) SetLinkCell(newCell);
  if (GetEndVertex() == oldCell) SetEndVertex(VyrAs<VyrVertex>(newCell));
  if (GetTrackCell() == oldCell) SetTrackCell(newCell);
}

// ---- Evaluations

namespace {
// Largest distance between the places that a vertex has for each point of its macro point.
double GetSpread(const VyrVertex& vertex) {
  // Distances are measured from the macro point's own position, not between each pair of members.
  // Squares are compared and the root is taken once at the end. A vertex without a point has no
  // spread.
  const VyrPoint* const point = vertex.GetPoint();
  if (!point) return 0;
  const VyrMathPoint centre = point->GetMathPoint();
  double square = 0;
  for (int i = 1; i <= point->GetNbPoints(); ++i) {
    const VyrPoint* const member = point->GetPoint(i);
    if (member) square = std::max(square, centre.SquareDistanceTo(member->GetMathPoint()));
  }
  return std::sqrt(square);
}

// Same measure for a curve: the parameter is converted to each member curve and the resulting
// points are compared with one centre. With fromFirst the centre is the first member's point
// instead of the point of the whole curve, so the first member contributes 0.
double GetSpread(VyrEdgeCurve& curve, const VyrCrvParam& at, bool fromFirst) {
  VyrMathPoint centre = curve.EvalPoint(at);
  double square = 0;
  VyrEdgeCurveIterator members(&curve);
  for (bool isFirst = true; const VyrCurve* const member = members.Next(); isFirst = false) {
    const VyrMathPoint point = member->EvalPoint(curve.ConvertParam(at, member));
    if (isFirst && fromFirst) centre = point;
    square = std::max(square, centre.SquareDistanceTo(point));
  }
  return std::sqrt(square);
}
}  // namespace

// The answer never falls below the vertex resolution, except that a contact without end vertex
// gives 0. With a resolution of 0.001, a spread of 0.0004 gives 0.001 and a spread of 0.003 gives
// 0.003. A link that is neither edge nor vertex gives the resolution alone.
double VyrSupContact::EvalGapOnLink(VyrSoftwareConfiguration* configuration) const {
  if (!endVertex_) return 0;
  const double resolution = endVertex_->GetTolerance().GetResolution();
  if (!linkCell_) return resolution;
  VyrEdge* const link = ConvertToEdge(GetLinkCell());
  if (!link) {
    const auto* const vertex = VyrAs<VyrVertex>(GetLinkCell());
    return vertex ? std::max(GetSpread(*vertex), resolution) : resolution;
  }
  VyrEdgeCurve* const curve = link->GetCurve();
  if (!curve) return resolution;
  // From this level on, a curve that is no intersection curve and whose stored gap is within the
  // resolution skips the evaluation, and the spread is centred on the first member. Below it the
  // older measure stays, so results depend on the configuration passed in.
  const bool isNew = VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R20SP3);
  if (isNew && !VyrAs<VyrIntersectionCurve>(curve) && curve->GetGap() <= resolution) return resolution;
  VyrCrvParam at;
  GetCrvParam(link, at);
  return std::max(GetSpread(*curve, at, isNew), resolution);
}

// Needs edges as both link and track, and evaluates a direction on each at the contact. The angle
// and the normal are written only once both directions are known.
bool VyrSupContact::EvalAngleOfIncidence(double& angle, VyrMathVector* normal) const {
  VyrEdge* const link = ConvertToEdge(GetLinkCell());
  VyrEdge* const track = ConvertToEdge(GetTrackCell());
  if (!link || !track) return false;
  return Flushed("EvalAngleOfIncidence.", [&] {
    VyrMathVector along[2];
    for (int i = 0; i < 2; ++i) {
      VyrEdge* const edge = i == 0 ? track : link;
      VyrCrvParam at;
      GetCrvParam(edge, at);
      if (!EvalOnEdge(at, edge, kEvalDirection, nullptr, &along[i], true)) return false;
    }
    angle = along[0].GetAngleTo(along[1]);
    // Edges have no preferred sense here, so the angle is folded into 0 to 90 degrees: 120 becomes
    // 60. The normal is the plain cross product of track and link direction, and its sign still
    // depends on how the edges run.
    if (angle > VyrPI / 2) angle = VyrPI - angle;
    if (normal) *normal = along[0] ^ along[1];
    return true;
  });
}

// Gives null unless the type carries the kOnLink bit, the link is an edge and the base is a face.
// The macro tool is used without a test, so callers check it first.
VyrFace* VyrSupContact::GetFaceBeyondLink(VyrTopRibMacroTool* macroTool) const {
  VyrEdge* const link = ConvertToEdge(GetLinkCell());
  VyrFace* const base = ConvertToFace(GetBaseCell());
  if (!(type_ & kOnLink) || !link || !base) return nullptr;
  return GetAdjFace(link, base, macroTool->GetCreationBody(), nullptr);
}

// Factor by which a length across the link grows when measured along the track: 1 at 90 degrees, 2
// at 30 degrees. Near 0 degrees the sine is held at 1/10000, so the factor stops at 10000 instead
// of dividing by zero. If no angle can be found the answer is 1.
double VyrSupContact::EvalObliqueness() const {
  constexpr double kGreatest = 10000;  // at 0.006 degrees
  double angle = 0;
  return EvalAngleOfIncidence(angle) ? 1 / std::max(std::sin(angle), 1 / kGreatest) : 1;
}

// Judges the link as a whole, between the base face and the face beyond; EvalSharpnessOnLink does
// it at the contact point only.
bool VyrSupContact::EvalGlobalSharpnessOfLink(VyrTopRibMacroTool* macroTool, VyrTopSharpness& sharpness) const {
  sharpness = {};
  if (VyrIsMissing({macroTool})) return false;
  return Flushed("EvalGlobalSharpnessOfLink", [&] {
    VyrFace* const beyond = GetFaceBeyondLink(macroTool);
    if (!beyond) return false;
    TopologicalBasic::GetGlobalSharpness(macroTool->GetSoftwareConfiguration(), ConvertToEdge(GetLinkCell()),
                                         GetBaseCell(), beyond, sharpness);
    return true;
  });
}

bool VyrSupContact::EvalSharpnessOnLink(VyrTopRibMacroTool* macroTool, VyrTopSharpness& sharpness,
                                        double& value) const {
  // Both outputs are reset before anything can fail, so an early false leaves no values from an
  // earlier call.
  value = 0;
  sharpness = {};
  if (VyrIsMissing({macroTool})) return false;
  return Flushed("EvalSharpnessOnLink", [&] {
    VyrFace* const beyond = GetFaceBeyondLink(macroTool);
    if (!beyond) return false;
    VyrEdge* const link = ConvertToEdge(GetLinkCell());
    VyrCrvParam at;
    TopologicalBasic::GetGeometryOn(GetEndVertex(), link, at);
    VyrTopData data(macroTool->GetSoftwareConfiguration());
    value = link->EvalSharpness(&data, at, ConvertToFace(GetBaseCell()), beyond, &sharpness);
    return true;
  });
}

void VyrSupContact::GetCrvParam(VyrEdge* edge, VyrCrvParam& parameter) const {
  ThrowIfGone({GetEndVertex(), GetLinkCell(), GetTrackCell()});
  // The link cell decides, then the track cell, then the edge itself. If the deciding cell is a
  // vertex, that vertex is located on the edge; otherwise the end vertex is. With no deciding cell
  // the parameter stays as the caller passed it.
  VyrCell* const reference = linkCell_ ? GetLinkCell() : trackCell_ ? GetTrackCell() : edge;
  if (VyrIsMissing({reference})) return;
  auto* const linkVertex = VyrAs<VyrVertex>(reference);
  VyrVertex* const vertex = linkVertex ? linkVertex : GetEndVertex();
  try {
    TopologicalBasic::GetGeometryOn(vertex, edge, parameter);
  } catch (const VyrError&) {
    if (GetTraceOption(0) && endVertex_) {
      VyrKroOutput& out = VyrKroOutput::GetOut();
      out << " Exception in VyrSupContact::GetCrvParam{GetGeometryOn}. this=";
      const_cast<VyrSupContact*>(this)->Dump(out);
    }
    if (GetTraceOption(1)) {
      for (VyrCell* const cell : {static_cast<VyrCell*>(GetEndVertex()), static_cast<VyrCell*>(edge)}) {
        VyrKroDebug::PutColor(cell, 13, 2, 2);
        VyrKroDebug::Show(cell);
      }
      VyrKroActivateDebug::CheckPoint("GetGeometryOn failed");
    }
    // The failure is only traced here, then passed on. Callers such as EvalAngleOfIncidence turn
    // it into a false answer through Flushed.
    throw;
  }
}

void VyrSupContact::GetSurParam(VyrSoftwareConfiguration* configuration, VyrFace* face, VyrSurParam& parameter) const {
  ThrowIfGone({GetEndVertex(), GetLinkCell(), GetTrackCell()});
  VyrCell* const reference = linkCell_ ? GetLinkCell() : trackCell_ ? GetTrackCell() : face;
  auto* const linkVertex = VyrAs<VyrVertex>(reference);
  // A link vertex off the border of the face cannot be placed on it directly, so it is located by
  // way of the track. Should that fail, the end vertex is tried with the same track; a second
  // failure reaches the caller.
  if (linkVertex && trackCell_ && !linkVertex->IsBounding(face)) {
    try {
      GetGeometryOn(configuration, face, GetTrackCell(), linkVertex, parameter);
    } catch (const VyrError&) {
      GetGeometryOn(configuration, face, GetTrackCell(), GetEndVertex(), parameter);
    }
    return;
  }
  GetGeometryOn(configuration, face, reference, GetEndVertex(), parameter);
}

// The value 2 stands for no side: it is returned when the link is no edge, the base is no face, or
// the link does not bound the base.
short VyrSupContact::GetLinkCellSideVsBaseCell() const {
  ThrowIfGone({GetLinkCell(), GetBaseCell()});
  const bool isEdgeOnFace = ConvertToEdge(GetLinkCell()) && ConvertToFace(GetBaseCell());
  short side = 2;
  return isEdgeOnFace && linkCell_->IsBounding(GetBaseCell(), &side) ? side : 2;
}

// ---- Edge for the end vertex

void VyrSupContact::AddRefOnEndVertex(VyrTopRibMacroTool* macroTool, bool cutting) {
  if (VyrIsMissing({macroTool})) return;
  VyrBody* const body = macroTool->GetCreationBody();
  // One helper edge at a time. A second call changes nothing, even if it asks for cutting and the
  // first did not.
  if (!endVertex_ || edgeForEV_ || !body) return;
  edgeForEV_ = body->CreateEdge();
  VyrEdge* const link = ConvertToEdge(GetLinkCell());
  VyrFace* const base = ConvertToFace(GetBaseCell());
  if (cutting) {
    configuration_ = macroTool->GetSoftwareConfiguration();
    creationBody_ = body;
  }
  short sense = 1, onFace = 1;
  // Only a cutting edge with a link edge and a base face gets a curve. Otherwise the helper edge
  // carries nothing but the end vertex and merely keeps it alive.
  VyrEdgeCurve* const curve = cutting && link && base ? link->GetCurve(&sense) : nullptr;
  if (curve) edgeForEV_->SetCurve(curve, 1);
  edgeForEV_->SetVertex(GetEndVertex(), 1);
  if (curve) {
    // The helper edge runs forward along the curve, from the end vertex at its start. Its other
    // end is therefore the link's end vertex when the link runs with the curve, and the link's
    // start vertex when it runs against it.
    edgeForEV_->SetVertex(sense == 1 ? link->GetEndVertex() : link->GetStartVertex(), -1);
    VyrPCurve* const pcurve = TopologicalBasic::GetGeometryOn(configuration_, link, base, onFace);
    macroTool->GetTopologicalOperator().SetCutting(base, edgeForEV_.get(), pcurve);
    edgeForEVCuts_ = true;
  }
  // From now on the vertex lives as long as the edge.
  if (VyrGeoFactory* const factory = body->GetFactory(); !VyrIsMissing({factory})) factory->Remove(GetEndVertex(), 1);
}

// Does nothing without a cutting helper edge. The mark is withdrawn from the base face held now,
// so the base cell has to stay the one that AddRefOnEndVertex marked.
void VyrSupContact::UnsetCuttingOnEdgeForEV() {
  if (!edgeForEV_ || !edgeForEVCuts_) return;
  VyrFace* const base = ConvertToFace(GetBaseCell());
  if (!creationBody_ || !configuration_ || !base) ThrowInternalError();
  VyrTopData data(configuration_);
  VyrTopologicalOperator(creationBody_->GetFactory(), &data, creationBody_).UnsetCutting(base, edgeForEV_.get());
}

// Works only while a creation body is known, from the nuplet constructor or a cutting
// AddRefOnEndVertex. ReleaseEdgeForEV forgets the body, so calling this after Set or Clear has no
// effect.
void VyrSupContact::DestroyVertex() {
  if (!creationBody_ || !endVertex_) return;
  VyrTopData data(configuration_);
  VyrTopologicalOperator(creationBody_->GetFactory(), &data, creationBody_).DestroyVertex(GetEndVertex());
}

// It goes with its cutting mark. A mark without a body to withdraw it from is told at the end.
void VyrSupContact::ReleaseEdgeForEV() {
  // The members are emptied before anything that can throw, so a failed release is not repeated by
  // the next call or the destructor. The local reference keeps the edge reachable until the end.
  const VyrRef<VyrEdge> edge = std::exchange(edgeForEV_, {});
  const bool cuts = std::exchange(edgeForEVCuts_, false);
  VyrBody* const body = std::exchange(creationBody_, nullptr);
  VyrSoftwareConfiguration* const configuration = std::exchange(configuration_, nullptr);
  if (!edge || edge->IsDeleted()) return;
  // The end vertex is detached first, so that destroying the edge does not act on a vertex the
  // contact still refers to.
  if (VyrVertex* const start = edge->GetStartVertex()) edge->RemoveVertex(start, 1);
  if (cuts && body && configuration) {
    VyrTopData data(configuration);
    VyrTopologicalOperator(body->GetFactory(), &data, body).DestroyEdge(edge.get());
    return;
  }
  if (!edge->GetFactory()) ThrowInternalError();
  edge->GetFactory()->Remove(edge.get(), 1);
  if (cuts) ThrowInternalError();
}

// ---- To look at

void VyrSupContact::Dump(VyrKroOutput& out) {
  const auto write = [&](const char* name, const VyrCell* cell) {
    out << name;
    if (cell) {
      out << cell->GetTypeName() << cell->GetTag();
    } else {
      out << "0";
    }
  };
  out << " VyrSupContact { ";
  write(" CellSup=", GetBaseCell());
  write(" LinkCell=", GetLinkCell());
  write(" TrackCell=", GetTrackCell());
  out << " _TypeContact=" << type_ << " _LinkCellIsConfused=" << int(linkCellIsConfused_)
      << " _EdgeForEVwasSetCutting=" << int(edgeForEVCuts_) << " _UpperLinkCell=" << upperLinkCell_
      << " _EdgeForEV=" << edgeForEV_.get();
  if (endVertex_) {
    out << " EndVertex = " << endVertex_->GetTag() << " Position=" << endVertex_->GetMathPoint();
  } else {
    out << "EndVertex = 0";
  }
  out << " } \n";
}

// The point is created as real geometry in the vertex's factory. Pass a list in shown to get hold
// of it, as it is not remembered here.
void VyrSupContact::Display(int color, int style, int width, VyrListPtrVyrGeometry* shown) {
  if (!endVertex_ || !endVertex_->GetFactory()) return;
  VyrGeometry* const point = endVertex_->GetFactory()->CreateCartesianPoint(endVertex_->GetMathPoint());
  if (shown) shown->Append(point);
  VyrKroDebug::PutColor(point, color, style, width);
  VyrKroDebug::Show(point);
}
