/*
 * Shows working vertices and edges in colour while merges are being debugged. The first request
 * for a copy makes a point or a curve and keeps it in a map under the address of that copy; later
 * requests recolour the same object, and clearing merely hides it. The objects are removed through
 * the owner's factory at destruction, so the owner has to outlive this helper.
 */
#include "VyrHybAssembleShellDebug.h"

#include "VyrCartesianPoint.h"
#include "VyrCurve.h"
#include "VyrExtHybAssemble.h"
#include "VyrGeoFactory.h"
#include "VyrHybNewEdge.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewVertex.h"
#include "VyrKroActivateDebug.h"
#include "VyrKroDebug.h"
#include "VyrKroOutput.h"
#include "VyrMathTransformation.h"
#include "VyrTransfoManager.h"

namespace {

template <class Shown, class Copy>
void Hide(const Shown& shown, const Copy* copy) {
  // Searching with find adds no entry for a copy that was not shown.
  const auto found = shown.find(copy);
  if (found != shown.end()) VyrKroDebug::Show(found->second, VyrKroDebug::kHidden);
}

void Show(VyrGeometry* object, int red, int green, int blue) {
  VyrKroDebug::Show(object);
  VyrKroDebug::PutColor(object, red, green, blue);
}

}  // namespace

VyrHybAssembleShellDebug::~VyrHybAssembleShellDebug() {
  for (const auto& [vertex, point] : points_) owner_->GetFactory()->Remove(point);
  for (const auto& [edge, curve] : curves_) owner_->GetFactory()->Remove(curve);
}

void VyrHybAssembleShellDebug::CreateVisuHVertex(const VyrHybNewVertex* vertex, int red, int green, int blue) {
  if (!vertex) return;
  // The reference leads into the map: a new entry starts as null, and the assignment below stores
  // the point there.
  VyrGeometry*& point = points_[vertex];
  if (!point) point = owner_->GetFactory()->CreateCartesianPoint(vertex->GetBarycenter());
  Show(point, red, green, blue);
}

void VyrHybAssembleShellDebug::ClearVisuHVertex(const VyrHybNewVertex* vertex) {
  Hide(points_, vertex);
}

void VyrHybAssembleShellDebug::CreateVisuHEdge(const VyrHybNewEdge* edge, int red, int green, int blue) {
  if (!edge || edge->GetFaceBorders().empty()) return;
  VyrGeometry*& shown = curves_[edge];
  if (!shown) {
    const VyrHybNewFaceBounding* const border = edge->GetFaceBorders().front();
    VyrCrvLimits limits;
    VyrCurve* const curve = border->GetCurveAndLimits(nullptr, nullptr, nullptr, &limits);
    // The limits are set on a copy, so the curve of the border itself keeps its own.
    VyrTransfoManager copier(VyrMathTransformation(), owner_->GetFactory());
    copier.Add(curve);
    copier.Run();
    auto* const copy = static_cast<VyrCurve*>(copier.ReadImage(curve));
    copy->SetLimits({{limits.GetLow().GetParam(), copy}, {limits.GetHigh().GetParam(), copy}});
    shown = copy;
    VyrKroOutput::GetOut() << " CreateVisuHEdge : ";
    border->GetOrigin()->DumpTags(VyrKroOutput::GetOut());
    VyrKroOutput::GetOut() << "\n";
  }
  Show(shown, red, green, blue);
}

void VyrHybAssembleShellDebug::ClearVisuHEdge(const VyrHybNewEdge* edge) {
  Hide(curves_, edge);
}

void VyrHybAssembleShellDebug::MergeCheckPoint(const char* name) {
  if (!name) return;
  // Debug mode is on just for the check point; the former mode is put back afterwards.
  const int mode = VyrKroActivateDebug::GetDebugMode();
  VyrKroActivateDebug::SetDebugMode(1);
  VyrKroActivateDebug::CheckPoint(name);
  VyrKroActivateDebug::SetDebugMode(mode);
}
