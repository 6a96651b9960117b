/*
 * Measures the length of an edge, as a whole or between two parameters, and makes the objects that
 * do so. The whole length is handed on as a length between the end parameters, except for
 * polyhedral edges, which know their own. Whether an edge is polyhedral is settled in the
 * constructor and picks the branch in both methods.
 */
#include "VyrDynMassProperties1DOnEdgeKro.h"

#include <cmath>

#include "VyrCrvParam.h"
#include "VyrEdgeCurve.h"
#include "VyrEntryPoint.h"
#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrLibraryName.h"
#include "VyrLoadTimeSwitches.h"
#include "VyrMassProperties1D.h"
#include "VyrTopData.h"
#include "VyrTopTools.h"

// topData may be null; the configuration is then null too and is passed on like that to the
// calculation.
VyrDynMassProperties1DOnEdgeKro::VyrDynMassProperties1DOnEdgeKro(VyrTopData* topData, VyrEdge* edge)
    : edge_(edge),
      configuration_(topData ? topData->GetSoftwareConfiguration() : nullptr),
      isPolyhedral_(VyrTopTools::IsAKroPolyhedralTopology(edge)) {
  if (configuration_)
    VyrKroUpdateConfiguration(configuration_.get(), "Initialisation Kro - Constructor VyrDynMassProperties1DOnEdgeKro");
}

VyrDynMassProperties1DOnEdgeKro::VyrDynMassProperties1DOnEdgeKro(VyrEdge* edge)
    : VyrDynMassProperties1DOnEdgeKro(nullptr, edge) {}

double VyrDynMassProperties1DOnEdgeKro::GetLength() {
  if (VyrIsMissing({edge_.get()})) return 0.0;
  if (isPolyhedral_) return edge_->GetLength();
  VyrVertex *first = nullptr, *last = nullptr;
  edge_->GetVertices(first, last);
  if (VyrIsMissing({first, last})) return 0.0;
  short orientation = 1;
  edge_->GetCurve(&orientation);
  VyrCrvParam start, end;
  edge_->GetEndParams(start, end);
  // The end parameters are swapped unless the orientation is 1: with start 8, end 3 and
  // orientation -1 the length is taken from 3 to 8.
  return orientation == 1 ? GetLengthFromParams(start, end) : GetLengthFromParams(end, start);
}

double VyrDynMassProperties1DOnEdgeKro::GetLengthFromParams(const VyrCrvParam& from, const VyrCrvParam& to) {
  if (VyrIsMissing({edge_.get()})) return 0.0;
  if (isPolyhedral_) {
    // Parameters of polyhedral edges are lengths.
    VyrCrvParam start, end;
    edge_->GetEndParams(start, end);
    // A difference of parameters is a length only when both count along the edge's own curve.
    if (from.GetCurve() != start.GetCurve() || to.GetCurve() != start.GetCurve())
      throw VyrGeometricObjectsInternalError(QuillonFault::NoGeometry);
    // From 7 to 2.5 gives 4.5, as from 2.5 to 7.
    return std::abs(to.GetParam() - from.GetParam());
  }
  VyrMassProperties1D lengths(configuration_.get(), edge_->GetCurve());
  if (isFixed_) lengths.SetPrecision(-1.0);
  return lengths.GetLengthFromParams(from, to);
}

VyrDynMassProperties1DOnEdge* CreateMassProperties1DOnEdge(VyrTopData* topData, VyrEdge* edge) {
  if (!edge) throw QuillonInputError(QuillonFault::Inconsistent);
  return new VyrDynMassProperties1DOnEdgeKro(topData, edge);
}

VyrDynMassProperties1DOnEdge* CreateMassProperties1DOnEdgeDorvu(VyrEdge* edge) {
  return CreateMassProperties1DOnEdge(nullptr, edge);
}

void VyrDynMassProperties1DOnEdgeFixed(VyrDynMassProperties1DOnEdge* properties) {
  // The cast gives null for a null pointer and for any other implementation, and both are left as
  // they are.
  auto* const own = dynamic_cast<VyrDynMassProperties1DOnEdgeKro*>(properties);
  if (own && VyrGetLoadTimeSwitches().massPropFixed) own->SetFixed();
}

namespace {
const VyrEntryPoint creators[] = {
    {kVyrLibraryName, "CreateMassProperties1DOnEdge", &CreateMassProperties1DOnEdge},
    {kVyrLibraryName, "CreateMassProperties1DOnEdgeDorvu", &CreateMassProperties1DOnEdgeDorvu}};
}  // namespace
