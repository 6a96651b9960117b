#pragma once
#include "VyrExactSections.h"
#include "VyrForward.h"
#include "VyrGeoView.h"
#include "VyrSurSurBranch.h"

// The canonical shape of a surface, beneath fillets and chamfers too; Other when it has none.
VyrCanonicalShape VyrGetCanonicalShape(const VyrSurface* surface);

// A canonical surface as the sections need it: its shape, and the view whose range limits them.
struct VyrShapeInView {
  VyrCanonicalShape shape;
  const VyrGeoView* view;
};

// The parts of a whole line or circle inside both ranges, as branches with exact nodes. They are cut at poles and
// apexes, where a parameter jumps; elsewhere they run on. A closed one begins on a seam when it meets one.
void VyrCutExactCurve(const VyrExactCurve& curve, const VyrShapeInView& a, const VyrShapeInView& b, double resolution,
                      std::vector<VyrSurSurBranch>& branches);

// The place of an isolated contact, when it lies inside both ranges.
bool VyrLocateContact(const VyrMathPoint& point, const VyrShapeInView& a, const VyrShapeInView& b, double resolution,
                      VyrTraceNode& place);

// The node of an exact curve between two nodes of a branch cut from it.
void VyrFindBetweenExact(const VyrExactCurve& curve, const VyrShapeInView& a, const VyrShapeInView& b,
                         const VyrTraceNode& from, const VyrTraceNode& to, double ratio, VyrTraceNode& between);
