#include "GeodesicArc.h"

#include "GeodesicFan.h"
#include "PrimitiveFactories.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCircle.h"
#include "VyrConnectSolution.h"
#include "VyrEdgeCurve.h"
#include "VyrEndPointGeodesicCx2.h"
#include "VyrError.h"
#include "VyrFace.h"
#include "VyrGeodesicParallelComputer.h"
#include "VyrLayDownOperator.h"
#include "VyrMathBox.h"
#include "VyrMathPlane.h"
#include "VyrMathQuickDiscretizeFunctionX.h"
#include "VyrRef.h"
#include "VyrScratch.h"
#include "VyrShell.h"
#include "VyrSketchBaseCx2.h"
#include "VyrSketchBaseResultCx2.h"
#include "VyrStartPointCx2.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrVertex.h"

namespace {

// Lines from the centre of a fan, which all go on as far as a circle.
class Spokes : public VyrStartPointCx2 {
public:
  Spokes(const GeodesicFan& fan, double from, double radius) : fan_(fan), from_(from), radius_(radius) {}

  void Eval(double t, VyrFace*& face, VyrSurParam& surParam, VyrMathVector& direction, double& distance) override {
    const GeodesicFan::Ray ray = fan_.GetRay(from_ + t / radius_);
    face = ray.face;
    surParam = ray.at;
    direction = ray.direction;
    distance = face ? radius_ : -1;
  }
  // Nobody asks: the arc is drawn through its places.
  void ComputeEndTangency(VyrFace*, VyrSurParam&, VyrMathVector&, double tangency[2]) override {
    tangency[0] = tangency[1] = 0;
  }

private:
  const GeodesicFan& fan_;
  double from_, radius_;
};

// The ends of the lines on one face.
class EndsOnFace : public VyrMathQuickDiscretizeFunctionX {
public:
  EndsOnFace(VyrSoftwareConfiguration* configuration, VyrSketchBaseCx2& lines, VyrFace* face)
      : VyrMathQuickDiscretizeFunctionX(configuration, 2, face->GetTolerance()), lines_(lines) {
    lines.SetFace(face);
  }

  void Eval(double t, double* f) override { EvalPoint(t, f, nullptr); }
  unsigned char EvalPoint(double t, double* f, VyrPointLocation* location) override {
    std::unique_ptr<VyrError> error;
    const bool isFound = lines_.ComputePoint(t, f, nullptr, &error) != 0;
    if (location) *location = isFound ? VyrPointElsewhere : VyrNoValidPoint;
    return isFound;
  }

private:
  VyrSketchBaseCx2& lines_;
};

using Piece = VyrRef<VyrConnectSolution>;

// From one end of the circle to the other, each from where the one before it ends; none when there is a hole.
std::vector<Piece> Chain(std::vector<Piece> pieces, const VyrCrvLimits& range, double resolution) {
  std::ranges::sort(pieces, {}, [](const Piece& piece) { return piece->GetNodes().front().x[0]; });
  std::vector<Piece> chain;
  double reached = range.GetLow().GetParam();
  for (const Piece& piece : pieces) {
    const double end = piece->GetNodes().back().x[0];
    if (end <= reached + resolution) continue;
    if (piece->GetNodes().front().x[0] > reached + resolution) return {};
    chain.push_back(piece);
    reached = end;
  }
  if (reached < range.GetHigh().GetParam() - resolution) return {};
  return chain;
}

}  // namespace

std::optional<VyrMathPoint> FindGeodesicEnd(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                            VyrBody* shell, const GeodesicFan& fan, double radius, double angle) {
  GeodesicFan::Ray ray = fan.GetRay(angle);
  if (!ray.face) return std::nullopt;
  VyrEndPointGeodesicCx2 ends(factory, configuration, shell, VyrAs<VyrShell>(shell->GetDomain(1)));
  ends.SetEnhancement(true);
  ends.SetStart(ray.face, ray.at, ray.direction, radius);
  const std::unique_ptr<VyrSketchBaseResultCx2> line = ends.Compute(radius);
  VyrSurParam end;
  VyrMathVector direction;
  double length = 0;
  VyrSurface* surface = nullptr;
  std::unique_ptr<VyrError> error;
  if (line) line->GetParameter(ray.face, end, direction, nullptr, 1, &length, &surface, &error);
  if (!surface || length < radius - factory->GetResolution()) return std::nullopt;
  return surface->EvalPoint(end);
}

VyrBody* MakeGeodesicArc(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* shell,
                         const GeodesicFan& fan, double radius, double from, double turn) {
  const GeodesicFan::Ray first = fan.GetRay(from);
  if (!first.face) return nullptr;
  VyrTopData silent(configuration);
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(shell);
  const VyrMathPoint middle = first.face->GetSurface()->EvalPoint(first.at);
  VyrMathVector normal;
  first.face->EvalNormal(first.at, normal);
  const VyrScratch<VyrCircle> circle(
      factory, factory->CreateCircle({middle, first.direction, normal ^ first.direction}, radius, 0, turn));
  Spokes spokes(fan, from, radius);
  VyrEndPointGeodesicCx2 ends(factory, configuration, shell, VyrAs<VyrShell>(shell->GetDomain(1)));
  ends.SetEnhancement(true);
  VyrSketchBaseCx2 lines(factory, configuration, &spokes, &ends);

  std::vector<Piece> pieces;
  VyrCrvLimits range = circle.Get()->GetLimits();
  const double resolution = factory->GetResolution();
  for (VyrFace* const face : faces) {
    if (face->GetLooseBox().DistanceTo(middle) > radius + resolution) continue;
    VyrSurLimits limits = face->GetSurface()->GetLimits();
    VyrGeodesicParallelComputer computer(configuration, factory, circle.Get(), range, 1, 0, face->GetSurface(), limits,
                                         1, 0, nullptr, new EndsOnFace(configuration, lines, face), 0);
    VyrListPtr<VyrConnectSolution> found;
    computer.Compute(found);
    for (VyrConnectSolution* const piece : found) pieces.push_back(Piece::Adopt(piece));
  }
  pieces = Chain(pieces, range, resolution);
  if (pieces.empty()) return nullptr;

  // On both sides of a border the pieces go on a little beyond it: they part in the middle.
  std::vector<VyrCurve*> curves;
  std::vector<VyrCrvLimits> parts;
  VyrCrvParam start = range.GetLow();
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    VyrCrvParam end = range.GetHigh(), low, high;
    if (i + 1 < pieces.size()) {
      end.SetParam((pieces[i]->GetNodes().back().x[0] + pieces[i + 1]->GetNodes().front().x[0]) / 2);
    }
    pieces[i]->ReportParam(0, start, 1, low);
    pieces[i]->ReportParam(0, end, 1, high);
    curves.push_back(VyrAs<VyrCurve>(pieces[i]->GetTrack(1)));
    parts.emplace_back(low, high);
    start = end;
  }
  VyrScratch<VyrBody> wire(
      factory, VyrCreateWire(factory, &silent, static_cast<int>(curves.size()), curves.data(), parts.data(), nullptr));
  const std::unique_ptr<VyrLayDownOperator> layDown(VyrCreateTopLayDown(factory, &silent, wire.Get(), shell));
  layDown->Run();
  VyrBody* const laid = layDown->GetResult();
  return laid == wire.Get() ? wire.Keep() : laid;
}
