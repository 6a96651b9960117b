// Sections of two known solids that stand in special places to each other, in both orders; imprinted on either of them
// they leave faces that lie wholly inside or outside of the other. SLIP=0.002 takes joined solids.
#include <cmath>
#include <memory>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "KnownSolid.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrError.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybDisconnect.h"
#include "VyrHybIntersect.h"
#include "VyrKroTessBody.h"
#include "VyrMathConstants.h"
#include "VyrRef.h"
#include "VyrVertex.h"

namespace {
constexpr double kResolution = 1e-3;
// Widens the limits for length, points, area and faces alike; at the default of 0 just their fixed
// parts remain.
const double kSlip = GetSetting("SLIP", 0);

// Takes factory_, data_ and dice_ from its base. The checks return a text that names the first
// fault, and an empty text if they find none.
class Scene : SearchScene {
public:
  explicit Scene(int seed) : SearchScene(seed) {}

  std::string CheckSection() {
    // The first solid must be complete before the second is placed on it, and the order of these
    // draws decides what a seed yields.
    const KnownSolid first = MakeSolid(), second = MakeSolid().PutOn(first, dice_);
    VyrBody* const bodies[] = {first.MakeShells(*factory_, dice_), second.MakeShells(*factory_, dice_)};
    const KnownSolid* const solids[] = {&first, &second};
    double lengths[2] = {};
    std::string faults;
    for (const int k : {0, 1}) {
      VyrBody* const section = Intersect(bodies[k], bodies[1 - k]);
      // Without a section the length stays 0, so one that turns up in just one order still shows
      // in the comparison of lengths below.
      if (section) {
        lengths[k] = MeasureLength(section);
        faults = FindFaults(section);
        if (faults.empty()) faults = CheckPoints(section, first, second);
      }
      // Runs without a section too: then the uncut body must already have each face on one side of
      // the other solid.
      if (faults.empty()) faults = CheckImprint(bodies[k], section, *solids[1 - k]);
      if (!faults.empty()) return faults + (k ? ", turned" : "");
    }
    // 0.02 without slip; a slip of 0.002 makes it 0.02 + 0.04 = 0.06.
    const double kRoom = 0.02 + 20 * kSlip;
    if (std::abs(lengths[0] - lengths[1]) < kRoom) return "";
    return "lengths of " + std::to_string(lengths[0]) + " and " + std::to_string(lengths[1]);
  }

private:
  KnownSolid MakeSolid() { return {static_cast<KnownSolid::Kind>(dice_.Below(5)), dice_}; }

  VyrBody* Intersect(VyrBody* first, VyrBody* second) {
    const std::unique_ptr<VyrHybIntersect> op(VyrCreateTopIntersect(factory_, &data_, first, second));
    op->Run();
    // The operator is deleted on return, while callers go on using the body.
    return op->GetResult();
  }

  // A point of the section must lie on both surfaces, so the larger of its two distances counts.
  // Nine points are taken on each edge, at 0, 1/8 and so on up to 1, both ends included.
  static std::string CheckPoints(const VyrBody* section, const KnownSolid& first, const KnownSolid& second) {
    constexpr int kSteps = 8;
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(section)) {
      for (int i = 0; i <= kSteps; ++i) {
        VyrCrvParam at;
        at.SetParam(1. * i / kSteps, edge->GetLimits());
        const VyrMathPoint point = edge->GetCurve()->EvalPoint(at);
        const double off = std::max(std::abs(first.GetDistance(point)), std::abs(second.GetDistance(point)));
        if (off > 2 * kResolution + kSlip) return "a point is off by " + std::to_string(off);
      }
    }
    return "";
  }

  // Parted along the section, each face lies on one side of the other solid.
  std::string CheckImprint(VyrBody* body, VyrBody* section, const KnownSolid& other) {
    VyrBody* parted = body;
    if (section) {
      const std::unique_ptr<VyrHybDisconnect> op(VyrCreateTopDisconnectShell(factory_, &data_, body, section));
      op->Run();
      parted = op->GetResult();
      if (!parted) return "imprint: nothing";
      if (const std::string faults = FindFaults(parted); !faults.empty()) return "imprint: " + faults;
      // An imprint only divides faces, so the total area must stay, within a share of the area
      // before.
      const double before = MeasureArea(body), after = MeasureArea(parted);
      if (std::abs(before - after) > (1e-5 + kSlip) * before)
        return "imprint: area " + std::to_string(after) + ", not " + std::to_string(before);
    }
    const double sag = 1e-3 * other.GetSize();
    const auto mesh = VyrRef<VyrKroTessBody>::Adopt(VyrKroCreateTessBody(parted, nullptr, VyrKroTessellateParam(sag)));
    for (VyrFace* const face : VyrCellsOf<VyrFace>(parted)) {
      VyrKroFaceTess* tess = nullptr;
      if (mesh->GetFaceTess(face, tess) != 0) return "no mesh";
      const auto triangles = VyrRef<VyrIPolyMesh>::Adopt(tess->GetMesh());
      // Both start at 0, so a face on one side leaves the other bound near 0. From -2 to 0.01 the
      // smaller reach is 0.01 and may pass; from -2 to 1.5 it is 1.5, so the face crosses the
      // surface.
      double low = 0, high = 0;
      for (int i = 0; i <= triangles->GetMaxTriangleIndex(); ++i) {
        int corners[3];
        if (triangles->GetTriangleVertices(i, corners) != 0) continue;
        VyrMathPoint p[3];
        for (int k = 0; k < 3; ++k) triangles->GetVertexPoint(corners[k], p[k]);
        // All three corners may lie on the section, where the distance is about 0; a point within
        // the triangle still tells the side.
        const VyrMathPoint middle = VyrMathPoint::Middle(VyrMathPoint::Middle(p[0], p[1]), p[2]);
        for (const VyrMathPoint& at : {middle, p[0], p[1], p[2]}) {
          const double distance = other.GetDistance(at);
          low = std::min(low, distance), high = std::max(high, distance);
        }
      }
      // The mesh strays from the true face by about the sag, so the limit grows with it: size 10
      // gives a sag of 0.01 and, without slip, a limit of 0.033.
      if (std::min(-low, high) > 3 * sag + 3 * (kResolution + kSlip)) {
        return "a face lies from " + std::to_string(low) + " to " + std::to_string(high);
      }
    }
    return "";
  }
};
}  // namespace

int main(int argc, char** argv) {
  return SearchSeeds(argc, argv, [](int seed) -> std::string {
    Scene scene(seed);
    return scene.CheckSection();
  });
}
