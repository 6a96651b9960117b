/*
 * Checks the inputs of a parallel and then makes the operator that will compute it; nothing is
 * computed here. One way takes wire, shell and distance tool and makes a VyrTopParallelCx2 for a
 * single wire. The other takes an extrapolation tool, asks it for support, distance tool, factory
 * and data, and allows several wires. Unfit bodies and distances throw, while a missing factory or
 * extrapolation tool gives null. The overloads on interfaces look up the tool behind, call their
 * typed counterpart and let the new operator hold the interface.
 */
#include "VyrCreateTopParallel.h"

#include <string>

#include "ParallelInterfaces.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCompositeLaw.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrErrors.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrToolBehind.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopParallelCx11.h"
#include "VyrTopParallelCx2.h"
#include "VyrWire.h"
#include "VyrWireAnalysis.h"
#include "VyrWithReason.h"

namespace {

// The reason is for several domains; null allows them.
void RequireDomains(const VyrBody* body, const char* whyOne) {
  // An empty body fails in both cases; whyOne decides just about two domains or more.
  if (body->GetNbDomains() == 1 || (body->GetNbDomains() > 1 && !whyOne)) return;
  throw VyrWithReason(VyrTopOpInError(12, "TopOpInNonConnectedBody"),
                      body->GetNbDomains() ? whyOne : "a body is empty");
}
constexpr char kOneWire[] =
    "several wires: make the parallel with a tool by CreateExtrapolParallelTool, which takes them";
constexpr char kOneShell[] = "the support comes in several pieces: join them, or run on each by itself";

[[noreturn]] void ThrowInvalidDimension(int dimension) {
  VyrTopOpInError error(7, "TopOpInInvalidDimension");
  error.SetNLSParameters(1, std::to_string(dimension).c_str());
  throw error;
}

void RequireShell(const VyrBody* body) {
  // Reads the first domain unasked, so RequireDomains has to come before.
  if (body->GetDomain(1)->GetDimension() != 2) ThrowInvalidDimension(2);
}

void CheckParallelInputs(const VyrBody* wire, const VyrBody* shell) {
  if (!wire || !shell) throw VyrTopOpInError("TopOpInNull");
  RequireDomains(wire, kOneWire);
  RequireDomains(shell, kOneShell);
  if (wire->GetDomain(1)->GetDimension() != 1) ThrowInvalidDimension(1);
  RequireShell(shell);
}

// Lone vertices are wires too.
void CheckMultiWireParallelInputs(const VyrBody* wires, const VyrBody* support) {
  if (!wires || !support) throw VyrTopOpInError("TopOpInNull");
  RequireDomains(wires, nullptr);
  RequireDomains(support, kOneShell);
  for (VyrDomain* const domain : VyrDomainsOf(wires)) {
    const int dimension = domain->GetDimension();
    // Dimensions 0 and 1 pass, so vertices and wires may stand side by side in one body.
    if (dimension > 1) ThrowInvalidDimension(dimension);
  }
  RequireShell(support);
}

struct Range {
  double least = -1, greatest = -1;
};

Range GetRange(const VyrDistanceTool* tool) {
  // Without a law both ends stay at -1: a negative distance with no spread.
  Range range;
  const VyrCompositeLaw* const law = tool ? tool->GetCompositeLaw() : nullptr;
  if (law) law->GetExtrema(range.least, range.greatest);
  return range;
}

// A negative distance leaves no sense at a corner.
void RequireSmoothWire(const VyrBody* wires, VyrDistanceTool* tool, VyrTopData* topData) {
  // Several wires are refused with the error for corners, as the analysis below takes one.
  if (wires->GetNbDomains() != 1) throw VyrTopOpInError("TopOpInParallelNegativeValuesForG1_ERR_6314");
  auto* const wire = VyrAs<VyrWire>(wires->GetDomain(1));
  if (!wire) return;
  // Half a degree in radians: 0.5 * pi / 180 = 0.00872665. Tangents that turn by more make a
  // corner.
  constexpr double kHalfDegree = 0.0087266463;
  VyrWireAnalysis analysis(wire, tool->GetCompositeLaw(),
                           VyrIsAtLevel(topData->GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_MappingLaw),
                           nullptr);
  if (!analysis.IsG1(kHalfDegree)) throw VyrTopOpInError("TopOpInParallelNegativeValuesForG1_ERR_6314");
}

template <class Parallel>
Parallel* CreateParallelWithExtrapolTool(VyrExtrapolParallelTool* tool, VyrBody* wires) {
  if (VyrIsMissing({tool})) return nullptr;
  VyrBody* support = nullptr;
  VyrDistanceTool* distanceTool = nullptr;
  VyrGeoFactory* factory = nullptr;
  VyrTopData* topData = nullptr;
  tool->GetSupport(support);
  // Runs before the check for missing tools, so unfit bodies throw even where null would be
  // returned otherwise. It also refuses a tool that gave no support.
  CheckMultiWireParallelInputs(wires, support);
  tool->GetDistanceTool(distanceTool);
  tool->GetFactory(factory);
  tool->GetData(topData);
  if (VyrIsMissing({distanceTool, factory})) return nullptr;
  // Unlike the single-wire way, a constant negative distance is checked here, too: -5 needs one
  // smooth wire, while -0.0005 at a resolution of 0.001 does not count as negative.
  if (GetRange(distanceTool).least < -factory->GetResolution()) RequireSmoothWire(wires, distanceTool, topData);
  return new Parallel(factory, topData, tool, wires);
}

// The operator holds the interface through which it got its tool.
template <class Parallel>
Parallel* Hold(VyrKroVirtualItf* tool, Parallel* made) {
  if (made) made->HoldTool(tool);
  return made;
}

}  // namespace

VyrTopParallel* VyrCreateTopParallel(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire, VyrBody* shell,
                                     VyrDistanceTool* distanceTool) {
  CheckParallelInputs(wire, shell);
  if (VyrIsMissing({factory})) return nullptr;
  const Range range = GetRange(distanceTool);
  // With a resolution of 0.001, a law constant at -5 has spread 0 and passes, one from -5 to 5
  // throws, and one from 2 to 5 passes, as its least is not negative.
  const double resolution = factory->GetResolution();
  // A constant negative distance only means the other side.
  if (range.least < -resolution && range.greatest - range.least > resolution)
    throw VyrTopOpInError("TopOpInParallelNegativeValues_ERR_6302");
  return new VyrTopParallelCx2(factory, topData, wire, shell, distanceTool);
}

VyrTopParallel* VyrCreateTopParallel(VyrExtrapolParallelTool* tool, VyrBody* wires) {
  return CreateNONL1Parallel(tool, wires);
}

VyrTopParallelFreeze* CreateNONL1Parallel(VyrExtrapolParallelTool* tool, VyrBody* wires) {
  return CreateParallelWithExtrapolTool<VyrTopParallelCx11>(tool, wires);
}

VyrTopParallelFreeze* CreateNONL1ParallelLight(VyrExtrapolParallelTool* tool, VyrBody* wires) {
  return CreateParallelWithExtrapolTool<VyrTopParallelCx11Light>(tool, wires);
}

VyrTopParallel* VyrCreateTopParallel(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire, VyrBody* shell,
                                     VyrIKroDistanceTool* distanceTool) {
  // VyrToolBehind gives the typed tool, which selects the overload above and not this one again.
  // When its checks throw, nothing is held.
  return Hold(distanceTool,
              VyrCreateTopParallel(factory, topData, wire, shell, VyrToolBehind<VyrDistanceTool>(distanceTool)));
}

VyrTopParallel* VyrCreateTopParallel(VyrIKroExtrapolParallelTool* tool, VyrBody* wires) {
  return Hold(tool, VyrCreateTopParallel(VyrToolBehind<VyrExtrapolParallelTool>(tool), wires));
}

VyrTopParallelFreeze* CreateNONL1Parallel(VyrIKroExtrapolParallelTool* tool, VyrBody* wires) {
  return Hold(tool, CreateNONL1Parallel(VyrToolBehind<VyrExtrapolParallelTool>(tool), wires));
}

VyrTopParallelFreeze* CreateNONL1ParallelLight(VyrIKroExtrapolParallelTool* tool, VyrBody* wires) {
  return Hold(tool, CreateNONL1ParallelLight(VyrToolBehind<VyrExtrapolParallelTool>(tool), wires));
}
