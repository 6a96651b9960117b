/*
 * Makes the sphere from four faces, two above the equator and two below, on two equal spherical
 * surfaces. The tables give the topology, and SphereBody turns them into geometry in a fixed
 * order: lines on the surfaces, then edges on the curves that gather these lines, then faces
 * bounded by those edges. Build checks the numbers first, wraps the shell in a volume and a lump,
 * and writes the journal at the end. isDone_ lets the work happen once.
 */
#include "VyrSolidSphereImpl.h"

#include <map>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroStream.h"
#include "VyrLoop.h"
#include "VyrLump.h"
#include "VyrMacroPoint.h"
#include "VyrMathAxis.h"
#include "VyrPLine.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrQuillonLightFactory.h"
#include "VyrRecordWriter.h"
#include "VyrShell.h"
#include "VyrSimCurve.h"
#include "VyrSphere.h"
#include "VyrTolerance.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrVolume.h"
#include "VyrWithReason.h"

VyrSolidSphereImpl::VyrSolidSphereImpl(VyrGeoFactory* factory, const VyrMathPoint& centre, double radius,
                                       VyrKroJournalList* journal)
    : VyrSolidSphere(factory, journal), centre_(centre), radius_(radius), hasTopData_(false) {}

VyrSolidSphereImpl::VyrSolidSphereImpl(VyrGeoFactory* factory, VyrTopData* data, const VyrMathPoint& centre,
                                       double radius)
    : VyrSolidSphere(factory, data), centre_(centre), radius_(radius), hasTopData_(true) {}

int VyrSolidSphereImpl::Run() {
  return isDone_ ? 0 : VyrSolidSphere::Run();
}

int VyrSolidSphereImpl::RunOperator() {
  // RunOperator can be called without Run, so it tests this as well. The flag is set only after
  // the result: a run that threw or lacked a factory can be repeated.
  if (isDone_) return 0;
  if (VyrIsMissing({GetFactory()})) return 0;
  VyrUnfinishedBody body(GetFactory());
  Build(body.Get());
  SetResult(body.Keep());
  isDone_ = true;
  return 0;
}

// ---- The body

namespace {

// Places on a surface in quarter turns: u from 0 to 4, v from -1 at one pole to 1 at the other.
struct Corner {
  // u = 0 and u = 4 are the same place on the sphere but different parameters, so they must stay
  // distinct corners. The comparison below lets corners be part of a map key.
  int u, v;
  auto operator<=>(const Corner&) const = default;
};

struct Side {
  int edge;
  short sense;
};

// Two corners on the equator and two at a pole, where the side between them has no edge.
struct Patch {
  // At a pole every u gives the same point, so the side from the third corner to the fourth has no
  // length. That is why four corners have only three sides.
  int surface;
  Corner corners[4];
  Side sides[3];  // from the first corner to the second, on to the third, and from the last one back
};

// Vertices 0 and 1 lie on the equator, 2 and 3 are the poles.
constexpr int kEdges[6][2] = {{0, 2}, {1, 2}, {0, 3}, {1, 3}, {0, 1}, {1, 0}};
// The corners of each patch run counterclockwise in u and v. Each edge occurs in two patches, once
// with sense 1 and once with -1, which closes the shell; a change to one entry needs its
// counterpart changed too. Edge 4, for instance, is 1 in the first patch and -1 in the third.
constexpr Patch kPatches[4] = {
    {0, {{0, 0}, {2, 0}, {2, 1}, {0, 1}}, {{4, 1}, {1, 1}, {0, -1}}},
    {0, {{2, 0}, {4, 0}, {4, 1}, {2, 1}}, {{5, 1}, {0, 1}, {1, -1}}},
    {1, {{2, 0}, {0, 0}, {0, -1}, {2, -1}}, {{4, -1}, {2, 1}, {3, -1}}},
    {1, {{4, 0}, {2, 0}, {2, -1}, {4, -1}}, {{5, -1}, {3, 1}, {2, -1}}},
};

class SphereBody {
public:
  // Faces on one surface share the lines between them, or have one each.
  SphereBody(VyrBody* body, const VyrMathPoint& centre, double radius, bool sharesLines)
      : body_(body), factory_(body->GetFactory()), quarter_(VyrPIBY2 * radius), sharesLines_(sharesLines) {
    // Surface 0 carries the upper two faces and surface 1 the lower two, so the edges on the
    // equator have lines on both.
    for (VyrSurface*& surface : surfaces_) surface = factory_->CreateSphere(VyrMathAxis(centre), radius);
  }

  VyrShell* MakeShell() {
    // Each step uses what the one before has stored: the edges need their curves with all lines
    // added, and the faces need the finished edges.
    for (int i = 0; i < 4; ++i) DrawLines(i);
    for (int i = 0; i < 6; ++i) MakeEdge(i);
    VyrShell* const shell = body_->CreateShell(1);
    for (int i = 0; i < 4; ++i) shell->AddCell(MakeFace(i), -1);
    return shell;
  }

private:
  void DrawLines(int number) {
    const Patch& patch = kPatches[number];
    for (int i = 0; i < 3; ++i) {
      const Side& side = patch.sides[i];
      // Side 0 runs from corner 0 to 1, side 1 from 1 to 2, and side 2 from 3 back to 0, leaving
      // out the pole.
      Corner from = patch.corners[i == 2 ? 3 : i], to = patch.corners[(i + 1) % 4 == 3 ? 0 : i + 1];
      // Lines are drawn in the direction of the edge, not of the loop, so that all lines of one
      // edge run the same way. It also gives both neighbours the same key: edge 1 goes from (2,0)
      // to (2,1) for the first patch and for the second.
      if (side.sense == -1) std::swap(from, to);
      lines_[number][i] = DrawLine(side.edge, patch.surface, from, to);
    }
  }

  VyrPLine* DrawLine(int edge, int surface, const Corner& from, const Corner& to) {
    VyrPLine*& known = known_[{surface, from, to}];
    // A shared line is already in the curve of its edge and must not be added again. Sharing
    // leaves 10 lines instead of 12: edges 1 and 3 save one each, while edges 0 and 2 lie at u = 0
    // for one face and u = 4 for the other and keep two.
    if (sharesLines_ && known) return known;
    const auto place = [&](const Corner& at) {
      // The parameters of the surface are lengths along it: with radius 10 a quarter is about
      // 15.708, and u = 2 becomes about 31.416.
      return VyrSurParam(at.u * quarter_, at.v * quarter_, surfaces_[surface]);
    };
    known = factory_->CreatePLine(surfaces_[surface], place(from), place(to));
    if (curves_[edge]) {
      curves_[edge]->AddCurve(known);
    } else {
      curves_[edge] = factory_->CreateSimCurve(known);
    }
    return known;
  }

  void MakeEdge(int number) {
    VyrSimCurve* const curve = curves_[number];
    const VyrCrvLimits limits = curve->GetLimits();
    VyrEdge* const edge = edges_[number] = body_->CreateEdge(curve);
    for (const int end : {0, 1}) {
      VyrVertex*& vertex = vertices_[kEdges[number][end]];
      // A vertex is made by the first edge that reaches it and reused by the others, so that edges
      // really meet: edge 0 makes vertex 0, and edges 2, 4 and 5 find it.
      if (!vertex) vertex = body_->CreateVertex(factory_->CreateMacroPoint());
      // The low end belongs to the first vertex of the kEdges entry, because the lines were drawn
      // in that direction.
      const VyrCrvParam at = end == 0 ? limits.GetLow() : limits.GetHigh();
      edge->AddBoundingCell(vertex, end == 0 ? 1 : -1, factory_->CreatePointOnEdgeCurve(curve, curve, at));
    }
  }

  VyrFace* MakeFace(int number) const {
    const Patch& patch = kPatches[number];
    VyrFace* const face = body_->CreateFace(surfaces_[patch.surface]);
    VyrLoop* const loop = body_->CreateLoop();
    face->AddDomain(loop);
    for (int i = 0; i < 3; ++i) loop->AddCell(edges_[patch.sides[i].edge], patch.sides[i].sense, 0, lines_[number][i]);
    return face;
  }

  VyrBody* body_;
  VyrGeoFactory* factory_;
  double quarter_;
  bool sharesLines_;
  VyrSurface* surfaces_[2];
  std::map<std::tuple<int, Corner, Corner>, VyrPLine*> known_;
  VyrPLine* lines_[4][3] = {};
  VyrSimCurve* curves_[6] = {};
  VyrEdge* edges_[6] = {};
  VyrVertex* vertices_[4] = {};
};

}  // namespace

void VyrSolidSphereImpl::Build(VyrBody* body) {
  // One infinite or NaN term spoils the whole sum, so one test covers all four numbers. It is
  // needed besides the limits below, as comparisons with NaN are false and would let such a radius
  // through. Zero and negative radii fail against the resolution.
  const bool isFinite = std::isfinite(centre_.GetX() + centre_.GetY() + centre_.GetZ() + radius_);
  const VyrTolerance& tolerance = GetFactory()->GetTolerance();
  if (!isFinite || radius_ <= tolerance.GetResolution() || radius_ > tolerance.GetInfinite()) {
    throw VyrWithReason(VyrTopOpInError(10, "TopOpInInvalidGeometry"), "the centre or the radius is no usable number");
  }
  // Only the constructor with top data can share lines, and only when its configuration asks for
  // it; with a journal alone each face has its own.
  const bool sharesLines =
      hasTopData_ && GetSoftwareConfiguration() && VyrFatEdgeFixed(GetSoftwareConfiguration()) == 1;
  VyrShell* const shell = SphereBody(body, centre_, radius_, sharesLines).MakeShell();
  VyrVolume* const volume = body->CreateVolume();
  volume->AddDomain(shell);
  VyrLump* const lump = body->CreateLump();
  lump->AddCell(volume);
  body->AddDomain(lump);
  if (GetFreezeMode() == VyrBodyFreezeOn) body->Freeze(this);
  if (!GetReport()) return;
  for (int i = 1; i <= shell->GetNbCells(); ++i) {
    // The faces come from no earlier geometry, hence the empty list; the numbers 1 to 4 in the
    // info tell them apart.
    GetReport()->ReportCreation({}, shell->GetCell(i), new VyrKroJournalInfo(i));
  }
  // Comes last, so that a build that throws before this point has not passed its local journal on.
  GetExtensible()->InsertLocalJournalInMasterJournal();
}

// ---- Record

VyrExtKroReplay* VyrSolidSphereImpl::IsRecordable(short& major, short& minor) {
  major = minor = 1;
  return new VyrQuillonLightFactory;
}

void VyrSolidSphereImpl::WriteInput(VyrKroStream& stream) {
  VyrSolidSphere::WriteInput(stream);
  const VyrRecordWriter record(stream, 1);
  // The order of these values is part of version 1 of the record; changing it calls for a new
  // version number.
  stream.WriteDouble(radius_, "iRadius");
  stream.WritePoint(centre_, "Center");
  stream.WriteLong(hasTopData_, "TopDataConstructor");
  stream.WriteLong(isDone_, "AlreadyDone");
}
