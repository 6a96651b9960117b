/*
 * Supplies the connect tools and nuplets from which a parallel is computed. Each cell of the guide
 * domain gets one connect tool, in cell order: a corner tool if the domain consists of vertices, a
 * parallel tool if it consists of edges. The distance comes from a distance tool or from a plain
 * law, depending on the constructor. Nuplets fetch their starting points from the macro tool,
 * which also receives the connection operators registered here.
 */
#include "VyrParallelTool.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrCompositeLaw.h"
#include "VyrConnect.h"
#include "VyrDomain.h"
#include "VyrEuclidianCornerTool.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrParallelConnectTool.h"
#include "VyrParallelGeoNuplet.h"
#include "VyrParallelMacroTool.h"
#include "VyrParallelNuplet.h"
#include "VyrTopDistanceTool.h"

namespace {
constexpr int kDefaultTwistCheck = 1;

// The exact law stands for its approximation, unless that has no range to speak of.
void GiveLaws(VyrParallelConnectTool& tool, const VyrTopDistanceTool& distanceTool, const VyrGeoFactory* factory) {
  double start = 0, end = 0;
  const VyrCompositeLaw* const law = distanceTool.GetCompositeLaw();
  if (law) law->GetParameterRange(start, end);
  // Without a composite law or a factory the length cannot be judged, and an available exact law
  // is passed on. The approximation's diagnostic and deviation are set in either case.
  const bool isShort = law && factory && end - start < factory->GetResolution();
  if (!isShort && distanceTool.GetNonApproxLaw()) tool.SetNonApproxLaw(distanceTool.GetNonApproxLaw());
  tool.SetApproxDiagnostic(distanceTool.GetApproxDiagnostic());
  tool.SetApproxDeviation(distanceTool.GetApproxDeviation());
}

double GetMeanOfEnds(const VyrLaw* law) {
  if (VyrIsMissing({law})) return 0;
  double start = 0, end = 0;
  law->GetParameterRange(start, end);
  // A corner tool takes one distance, not a law: end values of 2 and 4 give 3, and a constant law
  // gives its own value. A missing law gives 0.
  return (law->Eval(start) + law->Eval(end)) / 2;
}
}  // namespace

VyrParallelTool::VyrParallelTool(VyrGeoFactory* factory, VyrTopDistanceTool* distanceTool, VyrLaw** laws,
                                 VyrParallelMacroTool* macroTool, VyrBody* creationBody,
                                 VyrListPtrVyrBody& supportBodies, VyrListPtrVyrDomain& supportDomains, bool flag)
    : VyrTopRibTool(macroTool, creationBody, supportBodies, supportDomains),
      factory_(factory),
      side_(distanceTool ? distanceTool->GetSide() : 0) {
  const VyrDomain* const wire = supportDomains[1];
  // No connect tools exist after this return, so GetConnectTool answers null for every index.
  if (VyrIsMissing({wire, macroTool})) return;
  VyrSoftwareConfiguration* const configuration = macroTool->GetSoftwareConfiguration();
  for (int i = 1; i <= wire->GetNbCells(); ++i) {
    if (wire->GetDimension() == 0) {
      connectTools_.push_back(std::make_unique<VyrEuclidianCornerTool>(
          configuration, side_, GetMeanOfEnds(distanceTool ? distanceTool->GetLaw() : nullptr)));
      continue;
    }
    auto tool =
        std::make_unique<VyrParallelConnectTool>(configuration, distanceTool, laws ? laws[i - 1] : nullptr, flag);
    if (distanceTool) GiveLaws(*tool, *distanceTool, factory);
    // The order is fixed: rolling body, rolling domain, guide domain, then the cell of this tool.
    // The casts bring these different types to one common pointer type.
    VyrRawCollPV attributes;
    attributes.Append(static_cast<VyrGeometry*>(supportBodies[2]));
    attributes.Append(static_cast<VyrGeometry*>(supportDomains[2]));
    attributes.Append(static_cast<VyrGeometry*>(supportDomains[1]));
    attributes.Append(static_cast<VyrGeometry*>(wire->GetCell(i)));
    tool->SetAttributes(attributes);
    connectTools_.push_back(std::move(tool));
  }
}

VyrParallelTool::VyrParallelTool(VyrGeoFactory* factory, VyrLaw* law, VyrLaw** laws, int cornerOption,
                                 VyrParallelMacroTool* macroTool, VyrBody* creationBody,
                                 VyrListPtrVyrBody& supportBodies, VyrListPtrVyrDomain& supportDomains, bool flag)
    : VyrTopRibTool(macroTool, creationBody, supportBodies, supportDomains),
      factory_(factory),
      side_(cornerOption == -1 ? -1 : 1) {
  const VyrDomain* const wire = supportDomains[1];
  if (VyrIsMissing({wire, macroTool})) return;
  VyrSoftwareConfiguration* const configuration = macroTool->GetSoftwareConfiguration();
  for (int i = 1; i <= wire->GetNbCells(); ++i) {
    if (wire->GetDimension() == 0) {
      connectTools_.push_back(std::make_unique<VyrEuclidianCornerTool>(configuration, side_, GetMeanOfEnds(law)));
    } else {
      // Without a distance tool there is no exact law or approximation data to pass on, so the
      // side and the law go directly to the constructor.
      connectTools_.push_back(
          std::make_unique<VyrParallelConnectTool>(configuration, side_, law, laws ? laws[i - 1] : nullptr, flag, 0));
    }
  }
}

VyrParallelTool::~VyrParallelTool() = default;

VyrTopRibNuplet* VyrParallelTool::CreateEmptyNuplet() {
  VyrTopRibMacroTool* const macroTool = GetMacroTool();
  if (!macroTool) return nullptr;
  auto* const nuplet = new VyrParallelNuplet;
  // Taking the points empties them in the macro tool, so only the first nuplet created after they
  // were set receives them.
  VyrMathSetOfPointsND* const points = macroTool->GetAsParallelMacroTool()->TakeStartingPoints();
  if (points) nuplet->SetPointsForConnect(points);
  return nuplet;
}

VyrTopRibGeoNuplet* VyrParallelTool::CloneGeoNuplet(VyrTopRibGeoNuplet* geoNuplet) {
  if (geoNuplet) return new VyrParallelGeoNuplet(static_cast<const VyrParallelGeoNuplet&>(*geoNuplet));
  // With nothing to clone, a new solution without a curve is returned, so the caller gets an
  // object in both cases and has to tell them apart itself.
  return new VyrParallelGeoNuplet(nullptr, factory_, static_cast<VyrCurve*>(nullptr), 1);
}

VyrIPGMConnectTool* VyrParallelTool::GetConnectTool(int i) const {
  // Indices count from 1, so 3 reads entry 2. Zero and negative values fall back to the first
  // tool, and an index past the end gives null.
  const int index = i > 0 ? i - 1 : 0;
  return index < static_cast<int>(connectTools_.size()) ? connectTools_[index].get() : nullptr;
}

void VyrParallelTool::RegisterTool(VyrConnect* connect) {
  if (VyrTopRibMacroTool* const macroTool = GetMacroTool()) macroTool->GetAsParallelMacroTool()->RegisterTool(connect);
}

void VyrParallelTool::SetCheckTwist(int mode) {
  // The default mode leaves the connect tools as they were built.
  if (mode == kDefaultTwistCheck) return;
  for (const auto& tool : connectTools_) {
    // The type test makes the downcast valid, as the list may also hold corner tools, which have
    // no twist check to set here.
    if (tool->GetType() == VyrIPGMConnectTool::kParallel)
      static_cast<VyrParallelConnectTool&>(*tool).SetCheckTwist(mode);
  }
}
