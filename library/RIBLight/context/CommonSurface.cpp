/*
 * Looks for the surface that two faces have in common when at least one of them is a fillet or
 * chamfer. The search class reads both faces into ribbons, tries a fillet that lies between them,
 * lends a plain face the supports of a smooth neighbour, and at last compares the two sets of
 * supports. Each step reads what the earlier ones filled in, so their order matters. A second
 * function serves fillets that roll on a curve and looks for a surface that carries this curve.
 * Null means that nothing was found or, when supports are compared, that two sides matched.
 */
#include "CommonSurface.h"

#include "LocalAngles.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrChamferSurface.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFilletSurface.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrPCurve.h"
#include "VyrShell.h"
#include "VyrTopTools.h"
#include "VyrTopologicalOperator.h"

namespace {
constexpr double kSmoothAngle = 0.0087266463;  // half a degree

// A curve lies on a surface when it has a parameter curve there; no distance is measured. Null on
// either side gives false, so the result of a failed cast may be passed in.
bool LiesOn(const VyrEdgeCurve* curve, const VyrSurface* surface) {
  return curve && surface && curve->GetPCurve(surface);
}

// Fillet surfaces of a kind other than 2 give null and are then treated as plain, unless they pass
// for a chamfer.
const VyrBlendSurface* AsFillet(const VyrSurface* surface) {
  const auto* const fillet = VyrAs<VyrFilletSurface>(surface);
  return fillet && fillet->GetKind() == 2 ? fillet : nullptr;
}

const VyrBlendSurface* AsBlend(const VyrSurface* surface) {
  const VyrBlendSurface* const fillet = AsFillet(surface);
  return fillet ? fillet : VyrAs<VyrChamferSurface>(surface);
}

// What the two sides of a ribbon roll on: a surface, or an edge curve where there is none.
struct RollingSupports {
  VyrSurface* surfaces[2] = {nullptr, nullptr};
  // Tells apart two uses of the same surface. 0 leaves the use open, and Matches is then less
  // strict.
  int codes[2] = {0, 0};
  const VyrEdgeCurve* rolling[2] = {nullptr, nullptr};

  // Without withRolling, a side that has no surface stays empty altogether and can match no
  // surface.
  static RollingSupports Read(const VyrBlendSurface& blend, bool withRolling) {
    RollingSupports read;
    for (int side = 0; side < 2; ++side) {
      read.surfaces[side] = blend.GetSupportSurface(side, read.codes[side]);
      if (!read.surfaces[side] && withRolling) {
        read.rolling[side] = VyrAs<VyrEdgeCurve>(blend.GetSupportGeometry(side));
      }
    }
    return read;
  }
};

// Promote may clear isPlain. isPromoted then tells GetCompared that the supports come from a
// neighbour and not from the face's own surface.
struct Ribbon {
  VyrFace* face;
  VyrSurface* surface;
  bool isPlain;
  bool isPromoted = false;
  RollingSupports supports;
};

class CommonSurfaceSearch {
public:
  CommonSurfaceSearch(VyrBody* body, VyrSoftwareConfiguration* configuration)
      : body_(body),
        configuration_(configuration),
        knowsChamfers_(VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_Relim_CommonSurfaceForChamfer)),
        holdsChamferCurves_(VyrIsAtLevel(configuration, VyrKroVersionLevel_HoldCurveChamfer)),
        knowsRollingEdges_(VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_RelimCommonSurfaceWithEdgeSupport)) {}

  VyrSurface* Find(VyrFace** faces, VyrFace** replacements, bool isExtended) {
    for (int i = 0; i < 2; ++i) {
      if (VyrIsMissing({faces[i]}) || VyrIsMissing({faces[i]->GetSurface()})) return nullptr;
      Classify(ribbons_[i], faces[i]);
    }
    // Has to run before Promote, which clears isPlain: the search for a nested fillet depends on
    // it to choose between the other face's surface and its supports.
    if (VyrSurface* const nested = FindNested()) return nested;
    if (ribbons_[0].isPlain != ribbons_[1].isPlain && hasSupports_) {
      if (VyrIsMissing({body_})) return nullptr;
      // Only a ribbon that is not plain can have set hasSupports_, so the supports handed over
      // here are filled. The replacement serves just for the walk around the edges; the ribbon
      // keeps the surface of the original face.
      const int plain = ribbons_[0].isPlain ? 0 : 1;
      VyrFace* const replacement = replacements ? replacements[plain] : nullptr;
      Promote(ribbons_[plain], replacement ? *replacement : *faces[plain], ribbons_[1 - plain].supports);
    }
    if (ribbons_[0].isPlain && ribbons_[1].isPlain) return nullptr;
    // A face that is still plain found no smooth neighbour. Only the extended search goes on with
    // it, comparing its own surface.
    if (!isExtended && (ribbons_[0].isPlain || ribbons_[1].isPlain)) return nullptr;
    return FindAmongSupports(isExtended);
  }

private:
  void Classify(Ribbon& ribbon, VyrFace* face) {
    ribbon.face = face;
    ribbon.surface = face->GetSurface();
    const VyrBlendSurface* const blend = AsBlend(ribbon.surface);
    ribbon.isPlain = !blend;
    const bool isFillet = AsFillet(ribbon.surface) != nullptr;
    // A chamfer below the level that knows chamfers ends up neither plain nor with supports. As
    // hasSupports_ stays false, a plain face beside it is not promoted.
    if (!blend || (!isFillet && !knowsChamfers_)) return;
    ribbon.supports = RollingSupports::Read(*blend, isFillet || holdsChamferCurves_);
    hasSupports_ = true;
  }

  // A ribbon may roll on a fillet that has the other face's surface among its own supports.
  VyrSurface* FindNested() const {
    // Say ribbon 0 rolls on A and on fillet F, and F rolls on P and Q. If face 1 is plain with
    // surface P, or itself rolls on P, the answer is F, not P.
    for (int i = 0; i < 2; ++i) {
      const Ribbon &ribbon = ribbons_[i], &other = ribbons_[1 - i];
      if (ribbon.isPlain) continue;
      for (VyrSurface* support : ribbon.supports.surfaces) {
        const VyrBlendSurface* const fillet = AsFillet(support);
        if (!fillet) continue;
        const RollingSupports below = RollingSupports::Read(*fillet, false);
        for (const VyrSurface* surface : below.surfaces) {
          const bool isShared = other.isPlain
                                    ? surface == other.surface
                                    : surface == other.supports.surfaces[0] || surface == other.supports.surfaces[1];
          // The null test keeps an empty side of the fillet from matching an empty side of the
          // other ribbon.
          if (surface && isShared) return support;
        }
      }
    }
    return nullptr;
  }

  bool IsSupport(const VyrSurface* surface, const RollingSupports& supports) const {
    for (int side = 0; side < 2; ++side) {
      if (supports.surfaces[side] == surface) return true;
      if (knowsRollingEdges_ && !supports.surfaces[side] && LiesOn(supports.rolling[side], surface)) return true;
    }
    return false;
  }

  // Looks around a plain face for a smooth neighbour on which the other ribbon rolls.
  void Promote(Ribbon& plain, VyrFace& face, const RollingSupports& supports) const {
    VyrListPtrVyrEdge edges;
    VyrTopTools::GetAllEdges(&face, edges);
    for (VyrEdge* edge : edges) {
      // The adjacent face goes in first even when it is null. Position 1 thus stands for the
      // neighbour across the edge and later positions for faces that carry the edge, which need
      // another test of smoothness.
      VyrListPtrVyrFace candidates{GetAdjFace(edge, &face, body_, nullptr)};
      VyrListPtrVyrCell carriers;
      VyrTopologicalOperator::GetAllCellSupports(edge, carriers);
      for (VyrCell* carrier : carriers) {
        if (auto* const carrying = VyrAs<VyrFace>(carrier)) candidates.Append(carrying);
      }
      for (int i = 1; i <= candidates.Size(); ++i) {
        VyrFace* const candidate = candidates[i];
        if (!candidate || !IsSupport(candidate->GetSurface(), supports)) continue;
        const int sense =
            i == 1 ? GetSenseOfNeighbour(*edge, face, *candidate) : GetSenseOfCarrier(*edge, face, *candidate);
        if (!sense) continue;
        const int code = CompareCurvaturesAlong(*edge, face, *candidate, sense);
        // The first candidate that passes ends the walk, so the order of the edges decides between
        // several. Both sides get the same surface and code, which FindAmongSupports recognises
        // and checks once.
        plain.isPlain = false;
        plain.isPromoted = true;
        plain.supports = {{candidate->GetSurface(), candidate->GetSurface()}, {code, code}, {}};
        return;
      }
    }
  }

  // 1 or -1 where the second face goes on smoothly with the same or the other side up; 0 for a sharp edge.
  int GetSenseOfNeighbour(VyrEdge& edge, VyrFace& face, VyrFace& neighbour) const {
    VyrTopSharpness sharpness;
    TopologicalBasic::GetGlobalSharpness(configuration_, &edge, &face, &neighbour, sharpness);
    return sharpness.sharpness == 2 ? sharpness.orientation : 0;
  }

  int GetSenseOfCarrier(VyrEdge& edge, VyrFace& face, VyrFace& carrier) const {
    short sense1 = 1, sense2 = 1;
    VyrShell* const shell1 = VyrTopTools::GetShell(body_, &face, &sense1);
    VyrShell* const shell2 = VyrTopTools::GetShell(body_, &carrier, &sense2);
    VyrListPtrVyrFace faces1{&face}, faces2{&carrier};
    double angle = 0;
    if (!shell1 || !shell2 ||
        !EvalSharpnessAngle(configuration_, &edge, faces1, faces2, shell1, shell2, body_, 1, angle, 2, nullptr)) {
      return 0;
    }
    // The angle is measured between the faces as their shells orient them, so the product of these
    // orientations leads back to the faces themselves. With orientations 1 and -1, an angle of
    // 0.003 gives -1 and one of 3.14 gives 1.
    if (std::abs(angle) < kSmoothAngle) return sense1 * sense2;
    return std::abs(VyrPI - angle) < kSmoothAngle ? -sense1 * sense2 : 0;
  }

  // Which of the two faces curves more across the edge, 0 when that is not the same at both ends.
  int CompareCurvaturesAlong(VyrEdge& edge, VyrFace& face, VyrFace& neighbour, int sense) const {
    VyrGeoFactory* const factory = neighbour.GetFactory();
    if (!factory) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
    VyrCrvParam ends[2];
    edge.GetEndParams(ends[0], ends[1]);
    int codes[2];
    for (int i = 0; i < 2; ++i) {
      bool isKnown1 = false, isKnown2 = false;
      const double curvature1 = VyrTopTools::EvalTransversalCurvature(configuration_, ends[i], &edge, &face, isKnown1);
      const double curvature2 =
          VyrTopTools::EvalTransversalCurvature(configuration_, ends[i], &edge, &neighbour, isKnown2);
      if (!isKnown1 || !isKnown2) return 0;
      // The orientations, and the sense for the first face, count both curvatures towards the same
      // side; without them a flipped face would compare with the wrong sign.
      const int greater = CompareCurvaturesWithDefaultTol(curvature1 * face.GetGeometryOrientation() * sense,
                                                          curvature2 * neighbour.GetGeometryOrientation(), factory);
      // A 2 becomes -1, so that the codes are signed. Results of 1 at the start and 2 at the end
      // give 1 and -1, which differ, and the edge gets 0.
      codes[i] = greater == 2 ? -1 : greater;
    }
    return codes[0] == codes[1] ? codes[0] : 0;
  }

  // What a surface is compared by: its supports, or itself when it is plain.
  RollingSupports GetCompared(const Ribbon& ribbon, const VyrSurface* surface) const {
    // The surface is passed apart from the ribbon because the later passes put a support in its
    // place. A chamfer read without its curves counts only when both sides have a surface;
    // otherwise it is compared like a plain one.
    const VyrBlendSurface* const blend = AsBlend(surface);
    if (blend) {
      const bool isFillet = AsFillet(surface) != nullptr;
      const RollingSupports read = RollingSupports::Read(*blend, isFillet || holdsChamferCurves_);
      if (isFillet || holdsChamferCurves_ || (read.surfaces[0] && read.surfaces[1])) return read;
    }
    const RollingSupports& promoted = ribbon.supports;
    // A promotion with code 0 is not used: the face is then compared by its own surface.
    if (ribbon.isPromoted && promoted.codes[0] && promoted.codes[1]) return promoted;
    auto* const own = const_cast<VyrSurface*>(surface);
    return {{own, own}, {0, 0}, {}};
  }

  bool Matches(VyrSurface* support, int code, const RollingSupports& other) const {
    if (!support) return false;
    // An open code on either side is enough here. Plain and promoted faces hold the same entry on
    // both sides, so this test alone settles them.
    if (support == other.surfaces[0] && (code == other.codes[0] || !code || !other.codes[0])) return true;
    if (support == other.surfaces[1] && code == other.codes[1]) return true;
    for (int side = 0; side < 2; ++side) {
      if (knowsRollingEdges_ && !other.surfaces[side] && LiesOn(other.rolling[side], support)) return true;
    }
    return false;
  }

  // The extended search goes on with the supports of one ribbon in its place, first one, then the other.
  VyrSurface* FindAmongSupports(bool isExtended) const {
    const VyrSurface* surfaces[2] = {ribbons_[0].surface, ribbons_[1].surface};
    // Find has ruled out two plain ribbons, so the one chosen here is not plain.
    const int descended = ribbons_[0].isPlain ? 1 : 0;
    const RollingSupports below = GetCompared(ribbons_[descended], surfaces[descended]);
    const int last = isExtended ? 2 : 0;
    for (int pass = 0; pass <= last; ++pass) {
      if (pass > 0) {
        surfaces[descended] = below.surfaces[pass - 1];
        if (VyrIsMissing({surfaces[descended]})) return nullptr;
        // A support that is no blend has no supports of its own with which to go on.
        if (!AsBlend(surfaces[descended])) continue;
      }
      const RollingSupports first = GetCompared(ribbons_[0], surfaces[0]),
                            second = GetCompared(ribbons_[1], surfaces[1]);
      VyrSurface* found = nullptr;
      // With the same surface on both sides a second round would find it again and take it for an
      // ambiguity.
      for (int side = 0; side < (first.surfaces[0] == first.surfaces[1] ? 1 : 2); ++side) {
        if (!Matches(first.surfaces[side], first.codes[side], second)) continue;
        // Two sides that match leave no single answer, and the later passes are not tried either.
        if (found) return nullptr;
        found = first.surfaces[side];
      }
      if (found) return found;
    }
    return nullptr;
  }

  VyrBody* body_;
  VyrSoftwareConfiguration* configuration_;
  const bool knowsChamfers_, holdsChamferCurves_, knowsRollingEdges_;
  Ribbon ribbons_[2];
  bool hasSupports_ = false;
};
}  // namespace

VyrSurface* GetCommonSurface(VyrFace** faces, VyrFace** replacements, VyrBody* body,
                             VyrSoftwareConfiguration* configuration, bool extended) {
  return CommonSurfaceSearch(body, configuration).Find(faces, replacements, extended);
}

// Gathers for each face its own surface and what it rolls on, then looks for an edge curve of one
// face that lies on a surface of the other. Unlike the search above, it takes fillets of every
// kind.
VyrSurface* GetCommonSurfaceWithRollingSupport(VyrFace** faces, VyrSoftwareConfiguration* configuration) {
  const bool holdsChamferCurves = VyrIsAtLevel(configuration, VyrKroVersionLevel_HoldCurveChamfer);
  VyrListPtrVyrGeometry geometries[2];
  bool rollsOnCurve = false;
  for (int i = 0; i < 2; ++i) {
    if (VyrIsMissing({faces[i]}) || VyrIsMissing({faces[i]->GetSurface()})) return nullptr;
    VyrSurface* const surface = faces[i]->GetSurface();
    geometries[i].Append(surface);
    const auto* const fillet = VyrAs<VyrFilletSurface>(surface);
    const auto* const chamfer = VyrAs<VyrChamferSurface>(surface);
    for (int side = 0; side < 2; ++side) {
      int code = 0;
      if (fillet) geometries[i].Append(fillet->GetSupportGeometry(side));
      if (chamfer && holdsChamferCurves) geometries[i].Append(chamfer->GetSupportGeometry(side));
      if (chamfer && !holdsChamferCurves) geometries[i].Append(chamfer->GetSupportSurface(side, code));
      // Only a fillet's curve opens the search; a chamfer's curve is gathered but does not count
      // here.
      rollsOnCurve = rollsOnCurve || (fillet && VyrAs<VyrCurve>(fillet->GetSupportGeometry(side)));
    }
  }
  if (!rollsOnCurve) return nullptr;
  for (VyrGeometry* a : geometries[0]) {
    for (VyrGeometry* b : geometries[1]) {
      auto* const surfaceA = VyrAs<VyrSurface>(a);
      auto* const surfaceB = VyrAs<VyrSurface>(b);
      // The first pair that fits wins, so the face's own surface, gathered first, goes before its
      // supports.
      if (LiesOn(VyrAs<VyrEdgeCurve>(a), surfaceB)) return surfaceB;
      if (LiesOn(VyrAs<VyrEdgeCurve>(b), surfaceA)) return surfaceA;
    }
  }
  return nullptr;
}
