// The distance tool that a parallel works with, and the dump of its inputs.
#include "PlanarSupports.h"
#include "VyrBody.h"
#include "VyrCompositeLaw.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrMathDirection.h"
#include "VyrTopDirectionalDistanceTool.h"
#include "VyrTopParallelCx2.h"

// Gives the parallel a distance tool of its own: a euclidean one in place of a geodesic one on a
// planar support, otherwise a duplicate of the given one.
void VyrTopParallelCx2::DuplicateDistTool() {
  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(distanceTool_);
  const bool isGeodesic = tool && !tool->MeasuresInSpace();
  // On a plane both distances are the same but behind windows and notches, and the euclidean one is quicker.
  if (isGeodesic && support_ && VyrIsPlanarSupportCase(support_) &&
      VyrIsAtLevel(configuration, VyrKroVersionLevel_PlanarSupportSwitchGeodesicToEuclidean)) {
    // Stays null if no equivalent is found; the given tool is then duplicated after all.
    VyrTopDistanceTool* euclidean = nullptr;
    if (VyrIsAtLevel(configuration, VyrKroVersionLevel_SmoothingModeSwitchGeodesicToEuclidean)) {
      tool->GetEquivalentEuclideanTool(euclidean);
    } else {  // older models are not smoothed there
      euclidean = VyrTopDistanceTool::CastToTopDistanceTool(
          VyrCreateTopEuclidianDistanceTool(GetFactory(), GetTopData(), tool->GetSide(), tool->GetGivenLaw()));
    }
    // Records that the tool was really exchanged, not merely that the support is planar.
    isAlongPlane_ = euclidean != nullptr;
    if (euclidean) return TakeDistanceTool(euclidean);
  }
  DuplicateDistanceTool();
}

// Prints only what is set. Bodies appear by their tags, with 0 for none.
void VyrTopParallelCx2::Dump(VyrKroOutput& out) {
  const auto getTag = [](const VyrBody* body) { return body ? body->GetTag() : 0; };
  out << "Operator VyrTopParallel\n";
  VyrTopParallelImp::Dump(out);
  out << "- Curve : " << getTag(wire_) << "\n- Support : " << getTag(support_) << "\n";
  if (distanceTool_) {
    const short type = distanceTool_->GetType(), side = distanceTool_->GetSide();
    if (type == 3) out << "- Distance Type : Euclidian\n";
    if (type == 4) out << "- Distance Type : Geodesic\n";
    // A directional tool is known by its class, not by its type number, unlike the two kinds
    // above.
    if (const auto* const tool = VyrTopDirectionalDistanceTool::CastToDirectionalDistanceTool(distanceTool_)) {
      VyrMathDirection direction;
      tool->GetDirection(direction);
      out << "- Distance Type : Directional\n- Distance Direction : " << direction << "\n";
    }
    if (side == 1 || side == -1)
      out << "- Orientation : " << (side == 1 ? "Positive" : "Negative") << "(GetSide=" << side << ")\n";
    const VyrLaw* const law = distanceTool_->GetLaw();
    if (!VyrIsMissing({law})) {
      double least, greatest;
      law->GetExtrema(least, greatest);
      out << "- Loi variant entre : " << least << " & " << greatest << "\n";
    }
    int smoothing = 0, in3D = 0;
    // The factory's resolution stands in until a tool that can be cast gives its own tolerance.
    // Without such a tool smoothing stays 0 and no tolerance is printed.
    double tolerance = GetFactory() ? GetFactory()->GetResolution() : 0;
    if (const auto* const tool = VyrTopDistanceTool::CastToTopDistanceTool(distanceTool_)) {
      tool->GetNewSmoothing(smoothing);
      tool->GetTolerance(tolerance);
      tool->GetOutputWireCleaning3DMode(in3D);
    }
    if (smoothing == 0) out << "No Smoothing \n";
    // Modes 1 and 2 print as G1 and G2; another nonzero mode prints only its tolerance.
    if (smoothing == 1 || smoothing == 2) out << "SmoothingMode : G" << smoothing << "\n";
    if (smoothing) out << "Tolerance de deviation : " << tolerance << "\n";
    if (smoothing && in3D) out << "Smoothing 3D on Output\n";
  }
  if (extrapolationTool_) {
    const int kind = extrapolationTool_->GetExtrapInfo();
    if (kind == VyrExtrapolTangency) out << "- Parallel Corner Type : Sharp\n";
    if (kind == VyrExtrapolCorner) out << "- Parallel Corner Type : Round\n";
  }
  static constexpr const char* kModes[] = {"Default", "Tangency", "Curvature"};
  // The range check also guards the table: a value outside it prints nothing.
  if (options_.extrapolationMode >= 0 && options_.extrapolationMode <= 2)
    out << "- Extrapolation Mode : " << kModes[options_.extrapolationMode] << "\n";
  static constexpr const char* kDirections[] = {"Backward", "Default", "Forward", "Both Directions"};
  // Values start at -1, hence the shift by one: -1 reads entry 0, Backward, and 2 reads entry 3,
  // Both Directions.
  if (options_.extrapolationDirection >= -1 && options_.extrapolationDirection <= 2)
    out << "- Extrapolation Direction : " << kDirections[options_.extrapolationDirection + 1] << "\n";
}
