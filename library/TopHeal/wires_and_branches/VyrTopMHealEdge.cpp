/*
 * Heals an edge with three or more faces by treating it for a while as an ordinary edge between
 * two of them. SetNonManifoldFaces fills lists that run in step by position, and both ends must
 * receive a guide point before ComputeHealedCurve may run. GetMainFaces picks two planes that
 * cross, the base class computes the curve from them, and the curve is then laid down on the other
 * surfaces and merged into one. ComputeHealedPoec and SwitchToHealedPCurves read that result, so
 * they come last.
 */
#include "VyrTopMHealEdge.h"

#include <algorithm>
#include <cmath>

#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrLayDownCrvSur.h"
#include "VyrMathConstants.h"
#include "VyrMergedCurve.h"
#include "VyrMultiTabDouble.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealLoopCorner.h"
#include "VyrTopMHealVertex.h"
#include "VyrTopOpDump.h"

namespace {
// Marks an angle table cell as not yet computed. It lies far above pi, so it can be neither a real
// angle nor the one closest to a right angle.
constexpr double kNoAngle = 100;
}

// ---- Guide point

VyrTopMHealGuidePoint::VyrTopMHealGuidePoint(int capacity) : capacity_(capacity) {
  if (capacity < 1) VyrKronull();
}

VyrTopMHealGuidePoint::~VyrTopMHealGuidePoint() = default;

// The parameter is stored in step with its face: the face at one-based position 2 has params_[1].
// A missing face is ignored, but a repeated face or one beyond the capacity throws.
void VyrTopMHealGuidePoint::AddFacePoint(VyrTopOpFace* face, const VyrSurParam& param) {
  if (VyrIsMissing({face})) return;
  if (faces_.Size() >= capacity_ || faces_.Locate(face)) throw VyrTopOpIntError("TopOpIntBadTopology");
  faces_.Append(face);
  params_.push_back(param);
}

void VyrTopMHealGuidePoint::GetFacePoint(VyrTopOpFace* face, VyrSurface*& surface, VyrSurParam& param) {
  const int position = faces_.Locate(face);
  if (position == 0) throw VyrTopOpIntError("TopOpIntBadTopology");
  surface = face->GetSurface();
  param = params_[static_cast<std::size_t>(position - 1)];
}

// ---- Faces

VyrTopMHealEdge::VyrTopMHealEdge(VyrEdge* edge, VyrTopHealContainer* container, VyrTopHealState state)
    : VyrTopHealSidelessEdge(edge, container, state) {
  SetVariant(VyrTopOpNonManifold);
}

VyrTopMHealEdge::~VyrTopMHealEdge() = default;

void VyrTopMHealEdge::Dump() {
  VyrTopHealEdge::Dump();
  VyrTopOpDump out(dumpLevel_, GetDumpStream());
  if (out) out << "\n" << std::string(47, ' ') << "--- MHealEdge ---";
}

// Takes effect once; later calls return at the first test. The two lists must have equal length,
// with the shell of each face at the same position, so a shell may occur more than once.
void VyrTopMHealEdge::SetNonManifoldFaces(const VyrListPtrVyrTopOpFace& faces, const VyrListPtrVyrShell& shells) {
  if (HasFaces()) return;
  if (faces.Size() < 3 || faces_.Size() != 0 || shells.Size() != faces.Size()) ThrowBadTopology();
  faces_ = faces;
  shells_ = shells;
  for (VyrTopOpFace* const face : faces_) {
    surfaces_.Append(face->GetSurface());
    orientations_.push_back(GetEdge()->GetSideInFace(face->GetFace()));
  }
  UpdateInitialized();
}

int VyrTopMHealEdge::GetNbFaces() {
  return faces_.Size();
}

bool VyrTopMHealEdge::HasFaces() {
  return faces_.Size() >= 3;
}

void VyrTopMHealEdge::UpdateInitialized() {
  isInitialized_ = ends_[0].vertex && ends_[1].vertex && HasFaces();
}

VyrTopOpFace* VyrTopMHealEdge::GetFace(int i) {
  return i >= 1 && i <= faces_.Size() ? faces_[i] : VyrRefuse<VyrTopOpFace*>();
}

VyrTopHealFace* VyrTopMHealEdge::GetFaceAt(int i) {
  VyrTopOpFace* const face = GetFace(i);
  return face ? VyrCastToHealObject(face) : nullptr;
}

short VyrTopMHealEdge::GetSideInFace(VyrTopOpFace* face) {
  const int position = faces_.Locate(face);
  return position ? orientations_[static_cast<std::size_t>(position - 1)] : VyrRefuse<short>(1);
}

// Counts, by going through the other edge's faces, those that also bound this one. Either both
// edges are initialized or both have their faces; otherwise it throws.
int VyrTopMHealEdge::GetNbCommonFaces(VyrTopOpEdge* edge) {
  if (VyrIsMissing({edge})) return 0;
  if (!(IsInitialized() && edge->IsInitialized()) && !(HasFaces() && edge->HasFaces())) ThrowBadTopology();
  int count = 0;
  for (int i = 1; i <= edge->GetNbFaces(); ++i) count += IsFaceOf(edge->GetFace(i));
  return count;
}

VyrTopOpFace* VyrTopMHealEdge::GetCommonFace(VyrTopOpEdge* edge) {
  const int count = GetNbCommonFaces(edge);
  if (count > 1) ThrowBadTopology();
  for (int i = 1; count && i <= edge->GetNbFaces(); ++i) {
    if (IsFaceOf(edge->GetFace(i))) return edge->GetFace(i);
  }
  return nullptr;
}

// Changes the edge's own list alone; guide points and the choice of main faces go on reading the
// surface from the face.
void VyrTopMHealEdge::SetSurfaceOfFace(VyrTopOpFace* face, VyrSurface* surface) {
  const int position = faces_.Locate(face);
  if (position == 0) ThrowBadTopology();
  surfaces_[position] = surface;
}

bool VyrTopMHealEdge::IsLocallySmoothAt(VyrTopOpVertex*) {
  ThrowBadTopology();
  return false;
}

double VyrTopMHealEdge::GetAngleAt(VyrTopOpVertex*) {
  return VyrRefuse(1.0);
}

VyrShell* VyrTopMHealEdge::ReadShellFromInfo() {
  ThrowInvalidInput();
  return nullptr;
}

// ---- P-curves of the input

VyrPCurve* VyrTopMHealEdge::NextPCurve() {
  // The list is filled on the first call, in the order of faces_. The position then moves on by
  // one, a negative start counting as 0, and null is returned past the end.
  if (inputPCurves_.Size() == 0) {
    for (int i = 1; i <= faces_.Size(); ++i) inputPCurves_.Append(GetPCurveAtSide(i));
  }
  pcurvePosition_ = std::max(pcurvePosition_, 0) + 1;
  return pcurvePosition_ <= inputPCurves_.Size() ? inputPCurves_[pcurvePosition_] : nullptr;
}

VyrPCurve* VyrTopMHealEdge::GetPCurveOfFace(VyrTopOpFace* face) {
  const int position = faces_.Locate(face);
  return position ? GetPCurveAtSide(position) : VyrRefuse<VyrPCurve*>();
}

// Here side is a place in faces_ from 1 up, not the orientation of the edge in the face; that is
// asked from the input edge for the face found there.
VyrPCurve* VyrTopMHealEdge::GetPCurveAtSide(int side, short* sense, VyrCrvParam* start, VyrCrvParam* end) {
  if (side < 1 || side > faces_.Size()) ThrowBadTopology();
  const VyrFace* const face = faces_[side]->GetFace();
  VyrPCurve* const pcurve = GetEdge()->GetPCurve(face, GetEdge()->GetSideInFace(face), sense, start, end);
  if (!pcurve) VyrKronull();
  return pcurve;
}

void VyrTopMHealEdge::GetParamOnFaceAt(VyrTopOpVertex* vertex, VyrTopOpFace* face, VyrSurParam& param) {
  if (!IsInitialized() || !IsBoundedBy(vertex) || !IsFaceOf(face)) ThrowBadTopology();
  VyrCrvParam start, end;
  const VyrPCurve* const pcurve = GetPCurveAtSide(faces_.Locate(face), nullptr, &start, &end);
  if (pcurve) param = pcurve->EvalSurParam(IsAtEnd(vertex) ? end : start);
}

// ---- Gaps

void VyrTopMHealEdge::ComputeGaps() {
  ReadStoredGaps();
  if (gaps_.distance) return;
  if (!run_.sketcherMode) return VyrKronull();
  ComputePlanarGaps();
  if (!gaps_.distance) VyrKronull();
}

void VyrTopMHealEdge::ComputePlanarGaps() {
  if (gaps_.distance) ThrowBadTopology();
  // Leaves gaps_.distance unset when a face is not a plane or an end fails the cast, and
  // ComputeGaps tests for that. Otherwise the larger end gap counts: 0.001 and 0.003 give 0.003.
  if (!std::ranges::all_of(faces_, [](VyrTopOpFace* face) { return face->IsPlane(); })) return;
  double gap = 0;
  for (VyrTopOpVertex* const end : GetVertices()) {
    VyrTopMHealVertex* const vertex = VyrCastToMHealObject(end);
    if (!vertex) return;
    vertex->ComputeGap(true, false);
    gap = std::max(gap, vertex->GetGap());
  }
  gaps_.distance = gaps_.leastTangent = gaps_.greatestNormal = gap;
  gaps_.greatestTangent = 0;
  gaps_.areOfPlanes = true;
}

// ---- The two faces that make the curve

void VyrTopMHealEdge::SetGuidePoint(VyrTopOpVertex* vertex, std::unique_ptr<VyrTopMHealGuidePoint> guidePoint) {
  if (!vertex || !guidePoint || !HasFaces()) ThrowBadTopology();
  // Index 0 holds the guide of the start vertex and 1 that of the end vertex. Each slot is filled
  // once, and the edge owns the guide from then on.
  std::unique_ptr<VyrTopMHealGuidePoint>& kept = guidePoints_[IsAtEnd(vertex)];
  if (kept) ThrowBadTopology();
  kept = std::move(guidePoint);
}

double VyrTopMHealEdge::GetFaceAngleAtEnd(VyrTopOpVertex* vertex, VyrTopOpFace* first, VyrTopOpFace* second) {
  if (VyrIsMissing({vertex, first, second})) return 1.0;
  Require(IsBoundedBy(vertex));
  if (!IsFaceOf(first) || !IsFaceOf(second) || first == second) ThrowBadTopology();
  // The pair is put in ascending order so that both ways of asking share one table cell: faces at
  // positions 4 and 2 use row 2, column 4.
  const auto [row, column] = std::minmax({faces_.Locate(first), faces_.Locate(second)});
  const bool isEnd = IsAtEnd(vertex);
  std::unique_ptr<VyrMultiTabDouble>& angles = angles_[isEnd];
  if (!angles) {
    angles = std::make_unique<VyrMultiTabDouble>(faces_.Size(), faces_.Size());
    angles->SetAll(kNoAngle);
  }
  if (angles->GetValue(row, column) < kNoAngle - 1) return angles->GetValue(row, column);
  VyrTopMHealGuidePoint* const guide = guidePoints_[isEnd].get();
  // Without a guide nothing is stored, so the angle can still be computed once SetGuidePoint has
  // run.
  if (VyrIsMissing({guide})) return 1.0;
  VyrMathVector normals[2] = {{1, 0, 0}, {1, 0, 0}};
  for (int i : {0, 1}) {
    VyrSurface* surface = nullptr;
    VyrSurParam at;
    guide->GetFacePoint(i == 0 ? first : second, surface, at);
    surface->EvalNormal(at, normals[i]);
  }
  const double angle = normals[0].GetAngleTo(normals[1]);
  angles->SetValue(row, column, angle);
  return angle;
}

void VyrTopMHealEdge::GetMainFaces(VyrTopOpFace*& first, VyrTopOpFace*& second) {
  // A failed choice is not remembered: null faces lead to a new attempt on the next call.
  if (!mainFaces_[0]) ChooseMainFaces();
  first = mainFaces_[0];
  second = mainFaces_[1];
}

void VyrTopMHealEdge::ChooseMainFaces() {
  VyrListPtrVyrSurface planes;
  VyrListPtrVyrTopOpFace onPlanes;
  for (VyrTopOpFace* const face : faces_) {
    if (!face->IsPlane()) ThrowBadTopology();
    // Faces on the same surface count once, and the first of them stands for the plane, since a
    // plane cannot be intersected with itself to give a curve.
    if (planes.AppendIfAbsent(face->GetSurface())) onPlanes.Append(face);
  }
  if (planes.Size() < 2) ThrowBadTopology();
  if (planes.Size() > 2) {
    for (int i = 1; i <= faces_.Size(); ++i) {
      // Fills the table of the start vertex for LocateClosest. With angles 0.5, 1.5 and 2.0 the
      // distances from pi/2 are about 1.07, 0.07 and 0.43, so the pair at 1.5 is taken; unset
      // cells lie too far off to win.
      for (int j = i + 1; j <= faces_.Size(); ++j) GetFaceAngleAtEnd(ends_[0].vertex, faces_[i], faces_[j]);
    }
    int row = 0, column = 0;
    angles_[0]->LocateClosest(VyrPIBY2, row, column);
    onPlanes = {faces_[row], faces_[column]};
  }
  // Normals that point the same way or opposite ways both mean parallel planes: an angle of 3.14
  // leaves about 0.0016 to compare with the tolerance. Parallel planes at either end leave
  // mainFaces_ null.
  const auto areParallelAt = [&](VyrTopOpVertex* end) {
    const double angle = GetFaceAngleAtEnd(end, onPlanes[1], onPlanes[2]);
    return std::min(angle, VyrPI - angle) < GetTolerance();
  };
  if (areParallelAt(ends_[0].vertex) || areParallelAt(ends_[1].vertex)) return;
  mainFaces_[0] = onPlanes[1];
  mainFaces_[1] = onPlanes[2];
}

// ---- Healed curve

void VyrTopMHealEdge::ComputeHealedCurve() {
  if (healed_.isDone || !IsInitialized() || !guidePoints_[0] || !guidePoints_[1]) ThrowBadTopology();
  if (given_.curve) return VyrKronull();
  if (!run_.flexibleMode) ThrowBadTopology();
  ComputeFlexibleHealedCurve();
}

bool VyrTopMHealEdge::ComputeFlexibleHealedCurve() {
  VyrTopOpFace *first = nullptr, *second = nullptr;
  GetMainFaces(first, second);
  if (!first || !second) return healed_.curve != nullptr;
  // guides_ stay filled after a run, so a second run ends here.
  if (guides_[0] || guides_[1]) return VyrRefuse(false);
  // For the time of the healing the edge has two sides like any other.
  sides_[0].face = first;
  sides_[1].face = second;
  sides_[0].surface = first->GetSurface();
  sides_[1].surface = second->GetSurface();
  // The guide points, which cover all the faces, are cut down to records for the two main faces,
  // the form used for two-sided edges.
  for (const bool isEnd : {false, true}) {
    auto record = std::make_unique<VyrTopHealEndRecord>();
    VyrTopMHealGuidePoint& guide = *guidePoints_[isEnd];
    guide.GetFacePoint(first, record->surfaces[0], record->params[0]);
    guide.GetFacePoint(second, record->surfaces[1], record->params[1]);
    guides_[isEnd] = std::move(record);
  }
  // Opens GetUpdatedHealedCurve for the length of HealSharp; at other times this class refuses it.
  allowsUpdatedCurve_ = true;
  VyrTopHealEdge::HealSharp();
  allowsUpdatedCurve_ = false;
  ComputeOtherFacesPCurves(first, second);
  // Emptied only after the other p-curves are made, so that outside the healing the faces are
  // found in faces_ alone.
  sides_[0].face = sides_[1].face = nullptr;
  sides_[0].surface = sides_[1].surface = nullptr;
  return healed_.curve != nullptr;
}

VyrEdgeCurve* VyrTopMHealEdge::GetUpdatedHealedCurve() {
  return allowsUpdatedCurve_ ? VyrTopHealEdge::GetUpdatedHealedCurve() : VyrRefuse<VyrEdgeCurve*>();
}

void VyrTopMHealEdge::ComputeOtherFacesPCurves(VyrTopOpFace* first, VyrTopOpFace* second) {
  if (VyrIsMissing({first, second, healed_.curve})) return;
  if (healedPCurves_.Size() != 0) return VyrKronull();
  // Null entries come first so that each p-curve can be stored at the position of its face.
  for (int i = 1; i <= faces_.Size(); ++i) healedPCurves_.Append(nullptr);
  healedPCurveLimits_.resize(static_cast<std::size_t>(faces_.Size()));
  bool isAnyLaidDown = false;
  for (int i = 1; i <= faces_.Size(); ++i) {
    VyrSurface* const surface = faces_[i]->GetSurface();
    // The test is on surfaces, so a third face lying on a main surface also takes its p-curve
    // straight from the curve and needs no laying down.
    if (surface == first->GetSurface() || surface == second->GetSurface()) {
      healedPCurves_[i] = healed_.curve->GetPCurve(surface);
      if (!healedPCurves_[i]) VyrKronull();
      continue;
    }
    if (!RunLayDownOnFace(faces_[i])) ThrowBadTopology();
    isAnyLaidDown = true;
  }
  if (isAnyLaidDown && !MergeLaidDownCurves()) ThrowBadTopology();
}

// Turns a VyrError from the operator into false, which the caller reports as bad topology.
bool VyrTopMHealEdge::RunLayDownOnFace(VyrTopOpFace* face) {
  try {
    return LayDownOnFace(face);
  } catch (const VyrError&) {
    return false;
  }
}

bool VyrTopMHealEdge::LayDownOnFace(VyrTopOpFace* face) {
  // Taken once, from the curve before merging; MergeLaidDownCurves relies on the same limits.
  if (!healedCurveLimits_) healedCurveLimits_ = healed_.curve->GetLimits();
  VyrSurface* const surface = face->GetSurface();
  const std::unique_ptr<VyrLayDownCrvSur> layDown(
      VyrCreateLayDownCrvSur(GetContainer()->GetFactory(), GetSoftwareConfiguration(), healed_.curve,
                             *healedCurveLimits_, surface, surface->GetLimits()));
  layDown->Run();
  if (layDown->GetNumberOfCurves() > 1) ThrowBadTopology();
  layDown->BeginningCurve();
  if (!layDown->NextCurve()) return false;
  VyrPCurve* const pcurve = layDown->GetPCurve();
  if (!pcurve) ThrowBadTopology();
  const int position = faces_.Locate(face);
  healedPCurves_[position] = pcurve;
  healedPCurveLimits_[static_cast<std::size_t>(position - 1)] = pcurve->GetLimits();
  return true;
}

bool VyrTopMHealEdge::MergeLaidDownCurves() {
  if (VyrIsMissing({healed_.curve, mainFaces_[0], mainFaces_[1]}) || !healedCurveLimits_) return false;
  VyrCurve* current = healed_.curve;
  for (int i = 1; i <= faces_.Size(); ++i) {
    // Limits are stored for laid-down faces alone, so they select what to merge. If faces 1 and 3
    // of five lie on the main surfaces, three merges run, for 2, 4 and 5, each starting from the
    // curve made by the one before.
    const std::optional<VyrCrvLimits>& limits = healedPCurveLimits_[static_cast<std::size_t>(i - 1)];
    if (!limits) continue;
    current = GetContainer()->GetFactory()->CreateMergedCurve(current, *healedCurveLimits_, healedPCurves_[i], *limits);
    if (VyrIsMissing({current})) return false;
  }
  healed_.curve = VyrAs<VyrEdgeCurve>(current);
  if (!healed_.curve) ThrowBadTopology();
  return true;
}

VyrPCurve* VyrTopMHealEdge::GetHealedPCurve(VyrTopOpFace* face) {
  if (!healed_.isDone) return nullptr;
  const int position = faces_.Locate(face);
  Require(position != 0);
  if (position > healedPCurves_.Size()) ThrowBadTopology();
  return healedPCurves_[position] ? healedPCurves_[position] : VyrRefuse<VyrPCurve*>();
}

const VyrCrvLimits* VyrTopMHealEdge::GetHealedPCurveLimits(VyrTopOpFace* face) {
  if (!face) VyrKronull();
  return nullptr;
}

// ---- Result

void VyrTopMHealEdge::ComputeHealedPoec(VyrTopOpVertex* vertex) {
  if (!IsInitialized() || !vertex || !IsBoundedBy(vertex)) ThrowBadTopology();
  // A reference to the slot of this end, so the assignment below stores the point in the edge and
  // a later call finds it and returns.
  VyrPointOnEdgeCurve*& healed = healed_.poecs[IsAtEnd(vertex)];
  if (healed) return;
  VyrTopOpFace* mains[2] = {};
  GetMainFaces(mains[0], mains[1]);
  if (!healed_.isDone || !mains[0] || !mains[1] || !healed_.curve || healedPCurves_.Size() != faces_.Size()) {
    ThrowBadTopology();
  }
  VyrTopHealLoopCorner* corners[2];
  for (int i : {0, 1}) corners[i] = FindCorner(vertex, mains[i]);
  // Both corners must exist, although the first alone supplies the parameter; with one missing,
  // TraceCornerOfUnhealedEdge takes over.
  if (!corners[0] || !corners[1]) return TraceCornerOfUnhealedEdge(vertex, corners[0], corners[1]);
  if (!run_.sketcherMode) ThrowBadTopology();
  VyrCrvParam at;
  corners[0]->GetCornerPoint(GetHealedPCurve(mains[0]), at);
  healed = GetContainer()->GetFactory()->CreatePointOnEdgeCurve(healed_.curve, GetHealedPCurve(mains[0]), at);
}

// Asks the healed curve for its p-curve on the surface of each new face, so it must run after the
// merge has put all the p-curves into that curve.
void VyrTopMHealEdge::SwitchToHealedPCurves() {
  if (!healed_.isDone || VyrIsMissing({resultEdge_, healed_.curve})) return;
  for (int i = 1; i <= faces_.Size(); ++i) {
    VyrFace* const face = GetFaceAt(i)->GetNewFace();
    resultEdge_->SetPCurve(face, healed_.curve->GetPCurve(face->GetSurface()), GetSideInFace(faces_[i]));
  }
}
