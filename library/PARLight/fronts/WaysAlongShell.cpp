/*
 * Spreads fronts from a wire over a shell once, in the constructor, and then answers whether a
 * place lies nearer to the wire along the shell than a given length.
 */
#include "WaysAlongShell.h"

#include <algorithm>

#include "NearFaces.h"
#include "VyrBody.h"
#include "VyrGeoFactory.h"
#include "VyrWire.h"

WaysAlongShell::WaysAlongShell(VyrBody* shell, const VyrWire& wire, double reach)
    : rays_(std::make_unique<const ShellRays>(
          shell, NearFaces(shell, reach + shell->GetFactory()->GetResolution()).Find(&wire))),
      front_(*rays_, shell, &wire, 1, reach, false, true) {
  front_.GoRoundHoles(wire);
  band_ = std::make_unique<const FrontWires>(shell, front_, reach);
}

bool WaysAlongShell::HasShorter(const VyrMathPoint& place, double length) const {
  // A place on a border belongs to several faces; one face with a smaller depth is enough.
  return std::ranges::any_of(rays_->FindFacesAt(place), [&](int face) {
    return band_->MeasureDepth(face, rays_->FindParam(face, place)) < length;
  });
}
