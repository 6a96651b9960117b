/*
 * Finds where the edges of a smooth group of faces have to end around a vertex. One normal is
 * averaged from the face normals and laid as a line through the target point of the vertex. Each
 * surface beside an edge is then met with that line, and the parameters found are handed to the
 * edge as its end record. The normal therefore comes first, once per sector, and the vertex needs
 * its target point by then. Surfaces may be extrapolated on the way, while an end beside a pole
 * keeps its parameters.
 */
#include "VyrTopHealSmoothSector.h"

#include <algorithm>
#include <memory>
#include <string>

#include "VyrExtrapolAndReconvergeSharpCrvSur.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrMathConstants.h"
#include "VyrMoveToPole.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"
#include "VyrTopOpDump.h"

VyrTopHealSmoothSector::VyrTopHealSmoothSector(VyrTopHealContainer* container, VyrTopHealVertex* vertex,
                                               const VyrListPtrVyrTopOpEdge& edges, const VyrListPtrVyrTopOpFace& faces)
    : VyrTopOpSmoothSector(container, vertex, edges, faces),
      healVertex_(vertex),
      shell_(vertex ? vertex->GetShell() : nullptr),
      context_(container ? container->GetContext() : nullptr) {
  SetVariant(VyrTopOpStandard);
  if (!context_) VyrKronull();
}

VyrTopHealSmoothSector::~VyrTopHealSmoothSector() = default;

VyrShell* VyrTopHealSmoothSector::GetShell() {
  // The shell of the container takes precedence. The one read from the vertex at construction
  // serves only while the container has none.
  const VyrTopHealContainer* const container = VyrGetHealContainer(this);
  VyrShell* const shell = container && container->HasShell() ? container->GetShell() : shell_;
  if (!shell) VyrKronull();
  return shell;
}

void VyrTopHealSmoothSector::ComputeSmoothGuidePoints() {
  // The vertex must be ordered, because faces and edges are paired by position: face i lies
  // between edges i and i + 1.
  if (!healVertex_ || nbFaces_ < 1 || nbEdges_ < nbFaces_ || !healVertex_->IsOrdered()) ThrowBadTopology();
  const bool isAllSmooth = healVertex_->IsLocallyFullSmooth();
  if (!isAllSmooth && !healVertex_->IsMixed()) ThrowBadTopology();
  ComputeNormal();
  for (int i = 1; i <= nbEdges_; ++i) {
    VyrTopHealEdge* const edge = VyrCastToHealObject(edges_[i]);
    if (!edge || edge->IsFrozen()) continue;
    const bool isSmooth = edge->IsLocallySmoothAt(healVertex_);
    // An inner edge gets a guide point only where it is smooth itself, so at a mixed vertex its
    // sharp neighbours are passed over. A free border also needs healing of free borders to be
    // switched on, but at a fully smooth vertex its own smoothness is not asked for.
    if (!edge->IsFreeBorder()) {
      if (isSmooth) ComputeGuidePoint(edge);
    } else if (edge->GetHealFreeBorders() && (isAllSmooth || isSmooth)) {
      ComputeBorderGuidePoint(edge);
    }
  }
}

// ---- Normal

// Between the normals where the two edges beside the face reach the vertex: on a face with a pole there they differ.
std::optional<VyrMathVector> VyrTopHealSmoothSector::GetFaceNormal(int position) {
  VyrTopOpFace* const face = faces_[position];
  VyrShell* const shell = GetShell();
  if (VyrIsMissing({face, shell})) return {};
  short orientation = 2;
  if (shell->GetPosition(face->GetFace(), &orientation) == 0) ThrowBadTopology();
  VyrMathVector sum;
  int count = 0;
  for (VyrTopOpEdge* const edge : {edges_[position], edges_[position + 1]}) {
    if (VyrIsMissing({edge})) return {};
    VyrSurParam at;
    edge->GetParamOnFaceAt(healVertex_, face, at);
    VyrMathVector normal;
    // A normal of practically no length, as in an apex, has no direction to normalize. It is left
    // out, and the other edge alone then decides.
    if (!face->GetFace()->EvalNormal(at, normal) || normal.Norm() <= GetDefaultTolerance() * 1e-15) continue;
    normal.Normalize();
    sum += normal;
    ++count;
  }
  if (count == 0) return {};
  // The mean also takes the orientation of the face in the shell: two unit normals a and b with
  // orientation -1 give -(a + b) / 2. It is not normalized again, so it is shorter than 1 where a
  // and b differ.
  return sum * (orientation == -1 ? -1.0 / count : 1.0 / count);
}

void VyrTopHealSmoothSector::ComputeNormal() {
  // There must be one more edge than faces, or GetFaceNormal would find no edge at position + 1
  // for the last face. A second call on the same sector throws.
  if (normalIsComputed_ || edges_.Size() != faces_.Size() + 1) ThrowBadTopology();
  if (VyrIsMissing({healVertex_})) return;
  VyrMathVector sum;
  int count = 0;
  for (int i = 1; i <= nbFaces_; ++i) {
    std::optional<VyrMathVector> normal = GetFaceNormal(i);
    if (!normal) continue;
    ++count;
    // Two opposite normals would cancel out. With (0, 0, 1) and (0, 0, -1) the second is turned
    // round and the mean is (0, 0, 1) instead of zero. The test holds for two faces only, when sum
    // is still just the first normal.
    if (nbFaces_ == 2 && count == 2 && VyrPI - sum.GetAngleTo(*normal) < 2 * GetTolerance()) {
      *normal = -*normal;
      VyrKroOutput::GetOut() << "\n\nVyrTopHealSmoothSector : Inversion du second vecteur pour vtx "
                             << healVertex_->GetVertex()->GetTag() << "\n";
    }
    sum += *normal;
  }
  // None in the apex of all faces, where none is needed.
  normal_ = sum / std::max(count, 1);
  // Set even when no face gave a normal. normal_ is then the zero vector, which MeetSurface
  // refuses unless the end lies beside a pole.
  normalIsComputed_ = true;
}

void VyrTopHealSmoothSector::GetNormal(VyrMathVector& normal) {
  if (!normalIsComputed_) ThrowBadTopology();
  normal = normal_;
}

// ---- Guide points

// How far from the vertex a pole may lie that is meant by it: short edges may end beside one.
double VyrTopHealSmoothSector::GetReachOfPole(double length) {
  constexpr double kShare = 0.1;
  // Every edge of the sector limits the reach, not only the one being worked on. For a length of
  // 0.05 and a shortest vertex distance of 0.2, the reach is 0.02.
  for (VyrTopOpEdge* const edge : edges_) length = std::min(length, kShare * edge->GetVertexDistance());
  return length;
}

// Beside a pole there are other places: both edges of the face have to end in it.
std::optional<VyrMathPoint> VyrTopHealSmoothSector::FindPole() {
  VyrMathVector sum;
  int count = 0;
  for (int i = 1; i <= nbFaces_; ++i) {
    const VyrSurface& surface = *faces_[i]->GetSurface();
    VyrSurParam at;
    const auto endsInPole = [&](VyrTopOpEdge* edge) {
      edge->GetParamOnFaceAt(healVertex_, faces_[i], at);
      double place[2];
      at.GetParams(place[0], place[1]);
      return VyrMoveToPole(surface, GetResolution(), place) >= 0;
    };
    // Once both tests have passed, the shared parameter holds the end of edge i + 1, and that is
    // the point evaluated below. The pole position that VyrMoveToPole writes into the local array
    // is not used.
    if (!endsInPole(edges_[i]) || !endsInPole(edges_[i + 1])) continue;
    sum += surface.EvalPoint(at) - VyrMathO;
    ++count;
  }
  if (count == 0) return {};
  return VyrMathO + sum / count;
}

VyrMathLine VyrTopHealSmoothSector::GetGuideLine() {
  VyrMathPoint target;
  healVertex_->GetTargetPoint(target);
  return {target, normal_};
}

namespace {
void PrintLimits(const char* title, const VyrSurface& surface) {
  double lowU, lowV, highU, highV;
  surface.GetMaxLimits().GetExtremities(lowU, lowV, highU, highV);
  VyrKroOutput::GetOut() << "\n " << title << "[" << surface.GetTag() << "] Umin = " << lowU << " Vmin = " << lowV
                         << " Umax = " << highU << " Vmax = " << highV;
}
}  // namespace

void VyrTopHealSmoothSector::MeetSurface(VyrTopHealFace* face, double length, VyrSurParam& param) {
  VyrSurface* const surface = face->GetFace()->GetSurface();
  // At a pole or an apex the edges end where they did: anywhere else beside it they would run round it.
  double place[2];
  param.GetParams(place[0], place[1]);
  // The moved position is dropped and param stays as it came in, so the caller records the end
  // that the edge already had. This return precedes the check of the normal, because an apex may
  // have none.
  if (VyrMoveToPole(*surface, GetReachOfPole(length), place) >= 0) return;
  if (normal_.SquareNorm() == 0) ThrowBadTopology();
  // On entry param is the place to start from; after the run it is replaced by the place where the
  // surface meets the guide line.
  const std::unique_ptr<VyrExtrapolAndReconvergeSharpCrvSur> meeting(VyrCreateExtrapolAndReconvergeSharpCrvSur(
      GetContainer()->GetFactory(), GetSoftwareConfiguration(), surface, param, GetGuideLine(), length));
  if (VyrIsMissing({meeting.get(), context_})) ThrowBadTopology();
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_TopHeal_R22SP1))
    meeting->AvoidExtrapolatationOnSingularity();
  const bool isTold = context_->GetDbgMode() && dumpLevel_ > 1;
  if (isTold) PrintLimits("Surface     ", *surface);
  meeting->Run();
  const bool isMet = meeting->GetReconvergedSurParam(param);
  if (isTold) {
    const bool hasGrown = meeting->SurfaceHasBeenExtrapolated();
    // Noted before the result is tested, so Dump also lists a face whose meeting failed. Without
    // debug mode and a dump level above 1 the list stays empty.
    metFaces_.emplace_back(face->GetFace()->GetTag(), hasGrown);
    PrintLimits("ApresExtrap ", *surface);
    VyrKroOutput::GetOut() << "\nSurfaceHasBeenExtrapolated =" << VyrGetFlagText(hasGrown) << "\n";
  }
  if (!isMet) ThrowBadTopology();
}

void VyrTopHealSmoothSector::ComputeGuidePoint(VyrTopHealEdge* edge) {
  VyrTopHealFace* faces[2] = {};
  edge->GetStdHealFaces(faces[0], faces[1]);
  if (VyrIsMissing({faces[0], faces[1]})) return;

  int count = 0;
  VyrMathPoint ends[2];
  edge->GetEndPointsAt(healVertex_, count, ends[0], ends[1]);
  if (count != 1 && count != 2) ThrowBadTopology();
  const VyrMathPoint target = GetGuideLine().GetOrigin();
  // The length follows the farthest end from the target, held between 50 and 500 resolutions. With
  // a resolution of 0.001, an end 0.2 away gives 0.2, one 0.01 away gives 0.05 and one 2 away
  // gives 0.5.
  double length = 50 * GetResolution();
  for (int i = 0; i < count; ++i) length = std::max(length, ends[i].DistanceTo(target));
  length = std::min(length, 500 * GetResolution());

  VyrSurParam params[2];
  for (int i : {0, 1}) {
    edge->GetParamOnFaceAt(healVertex_, faces[i], params[i]);
    MeetSurface(faces[i], length, params[i]);
  }
  // Surfaces and parameters are stored in the order of the two faces of the edge, and the edge
  // receives ownership of the record.
  edge->SetEndSurParams(
      healVertex_, std::make_unique<VyrTopHealEndRecord>(VyrTopHealEndRecord{
                       faces[0]->GetFace()->GetSurface(), faces[1]->GetFace()->GetSurface(), params[0], params[1]}));
}

void VyrTopHealSmoothSector::ComputeBorderGuidePoint(VyrTopHealEdge* edge) {
  VyrTopHealFace* const face = VyrCastToStdHealObject(edge->GetFace1());
  if (!face) return;
  VyrSurParam param;
  edge->GetParamOnFaceAt(healVertex_, face, param);
  // A border has no second face whose end could lie apart, so a small fixed length is used. The
  // record still has two places, and both take the same surface and parameter.
  MeetSurface(face, 0.05 * GetDefaultTolerance(), param);
  VyrSurface* const surface = face->GetFace()->GetSurface();
  edge->SetEndSurParams(healVertex_,
                        std::make_unique<VyrTopHealEndRecord>(VyrTopHealEndRecord{surface, surface, param, param}));
}

void VyrTopHealSmoothSector::Dump() {
  VyrTopOpSmoothSector::Dump();
  VyrTopOpDump out(dumpLevel_, GetDumpStream());
  if (!out) return;
  out << "\n"
      << std::string(47, ' ') << "-- HealSector --"
      << "\n  _NormalIsComputed  : " << VyrGetFlagText(normalIsComputed_);
  for (const auto& [tag, isExtrapolated] : metFaces_) {
    out << "\n  Face : " << tag << (isExtrapolated ? " a ete extrapolee" : " n'a pas ete extrapolee");
  }
}
