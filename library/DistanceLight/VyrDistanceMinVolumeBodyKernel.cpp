/*
 * Finds out whether part of a body lies inside a volume of another one, in which case the distance
 * is 0 although the skins are apart. Run starts from the nearest pair already found between the
 * skins, while RunOnDomains has no such pair and tries one point for each domain of the other
 * body. Both end in Enclose, which writes the zero result and lowers the bound of the kernel. A
 * failed point test is kept apart from a plain "outside" by an empty optional and becomes E_FAIL.
 */
#include "VyrDistanceMinVolumeBodyKernel.h"

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDistanceBodyData.h"
#include "VyrDistanceDriverResult.h"
#include "VyrDomainsOf.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrGeoFactory.h"
#include "VyrPositionPtVolOperator.h"
#include "VyrShell.h"
#include "VyrStatus.h"
#include "VyrTopData.h"
#include "VyrTopTools.h"
#include "VyrVolume.h"

namespace {

// The way from the first point to the second one leads into the matter behind the face; empty when the face does not
// tell.
std::optional<bool> LeadsIntoMatter(const VyrDistanceDriverResult& best, short senseInShell) {
  VyrCell* const cell = best.cells[0];
  if (cell->GetDimension() != 2 || best.onBoundary[0]) return std::nullopt;
  if (senseInShell == 0) return true;  // matter on both sides
  // The value 2 stands for "not known" and is still there if GetSurface does not set it.
  short sense = 2;
  VyrMathVector normal, way;
  if (senseInShell == 2 || !static_cast<VyrFace*>(cell)->GetSurface(&sense) || sense == 2 ||
      !best.EvalNormalAtPoint(normal, VyrDistanceSide1)) {
    return std::nullopt;
  }
  best.GetVector(way);
  // Each sense flips the sign once. With way * normal = 3, senses -1 and -1 give 3, which is into
  // the matter; -1 and 1 give -3, which is away from it. A product of 0 counts as away.
  return way * normal * senseInShell * sense > 0;
}

// Volumes have no place of their own, but their skin has.
VyrCell* GetCellWithPlace(const VyrDomain* domain) {
  VyrCell* const cell = domain ? domain->GetCell(1) : nullptr;
  // Goes down through the first domain and its first cell until the cell is no volume. A missing
  // domain or cell ends the descent with null.
  return cell && cell->GetDimension() == 3 ? GetCellWithPlace(cell->GetDomain(1)) : cell;
}

}  // namespace

int VyrDistanceMinVolumeBodyKernel::Run(const VyrDistanceDriverResult& best, VyrBody* volumeBody,
                                        std::unique_ptr<VyrDistanceMinKernelResult>& result) {
  result = nullptr;
  short senseInShell = 2;
  const VyrShell* const shell = VyrTopTools::GetShell(volumeBody, best.cells[0], &senseInShell);
  // The nearest cell must belong to a shell that bounds a volume; otherwise there is nothing to be
  // inside of and the answer is S_FALSE.
  VyrCell* const volume = shell ? shell->GetBoundedCell(volumeBody) : nullptr;
  if (!volume || volume->GetDimension() != 3) return S_FALSE;
  VyrMathPoint point;
  best.GetMathPoint2(point);
  std::optional<bool> isInside = LeadsIntoMatter(best, senseInShell);
  // The point test is the fallback for when the face cannot tell, for example when the nearest
  // place is on an edge or on the boundary of the face.
  if (!isInside) isInside = IsPointInVolume(static_cast<VyrVolume*>(volume), point);
  if (!isInside) return E_FAIL;
  if (!*isInside) return S_FALSE;
  Enclose(volume, best.cells[1], point, result);
  return S_OK;
}

int VyrDistanceMinVolumeBodyKernel::RunOnDomains(const VyrDistanceBodyData& volumes, const VyrBody* other,
                                                 std::unique_ptr<VyrDistanceMinKernelResult>& result) {
  result = nullptr;
  std::vector<std::pair<VyrCell*, VyrMathPoint>> places;
  for (const VyrDomain* const domain : VyrDomainsOf(other)) {
    VyrCell* const cell = GetCellWithPlace(domain);
    if (!cell) continue;
    // One point stands for the whole domain, so S_FALSE from this method means only that the
    // tested points are outside. A domain that crosses the skin can still have other parts inside.
    const VyrMathPoint point = cell->GetRepresentativePoint();
    if (volumes.box.IsContaining(point)) places.emplace_back(cell, point);
  }
  if (places.empty()) return S_FALSE;
  for (VyrVolume* const volume : VyrCellsOf<VyrVolume>(volumes.body)) {
    VyrMathBox box;
    volume->GetBoundingBox(box);
    for (const auto& [cell, point] : places) {
      if (!box.IsContaining(point)) continue;
      const std::optional<bool> isInside = IsPointInVolume(volume, point);
      // One failed test ends the search, even if a later place or volume could still have given an
      // answer.
      if (!isInside) return E_FAIL;
      if (!*isInside) continue;
      Enclose(volume, cell, point, result);
      return S_OK;
    }
  }
  return S_FALSE;
}

void VyrDistanceMinVolumeBodyKernel::Enclose(VyrCell* volume, VyrCell* cell, const VyrMathPoint& point,
                                             std::unique_ptr<VyrDistanceMinKernelResult>& result) {
  result = std::make_unique<VyrDistanceMinKernelResult>();
  // The bound drops together with the result, so both agree that nothing nearer can be found.
  result->squaredDistance = distanceBound_ = 0;
  result->cells[0] = volume, result->cells[1] = cell;
  result->hasParameters = result->onBoundary[0] = result->onBoundary[1] = true;
  result->places[0] = result->places[1] = point;
}

std::optional<bool> VyrDistanceMinVolumeBodyKernel::IsPointInVolume(VyrVolume* volume, const VyrMathPoint& point) {
  const std::shared_ptr<const VyrFaceTree> faces = VyrFaceTree::Find(*volume);
  // The box of the face tree spares the costly test for points that are clearly outside. A volume
  // without a tree goes straight to that test.
  if (faces && !faces->GetTree().GetBox().IsContaining(point, factory_->GetResolution())) return false;
  try {
    VyrTopData topData(configuration_.get());
    VyrPositionPtVolOperator position(factory_, &topData, point, volume);
    position.Run();
    // Only -1 is taken as inside; any other position counts as not inside.
    return position.GetPosition() == -1;
  } catch (const VyrError&) {
    return std::nullopt;
  }
}
