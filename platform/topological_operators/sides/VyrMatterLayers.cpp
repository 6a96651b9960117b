/*
 * Finds out whether cells lie in matter when several shells may overlap or enclose each other.
 * Boxes pick the shells near the place, and each of these adds or removes a layer.
 */
#include "VyrMatterLayers.h"

#include "VyrFace.h"
#include "VyrPackSide.h"
#include "VyrShell.h"
#include "VyrSide.h"
#include "VyrTolerance.h"

VyrMatterLayers::VyrMatterLayers(const VyrListPtrVyrShell& shells) {
  std::vector<VyrMathBox> boxes;
  for (VyrShell* const shell : shells) {
    VyrMathBox& box = boxes.emplace_back();
    for (int i = 1; i <= shell->GetNbCells(); ++i)
      box.AddInside(static_cast<VyrFace*>(shell->GetCell(i))->GetLooseBox());
    // Boxes and layers grow together, so an index found in the tree fits both.
    layers_.push_back({shell, {}});
  }
  tree_ = VyrBoxTree(boxes);
}

// Counts the layers of matter there. Seen from afar that of a hollow is everywhere, and ends in it.
short VyrMatterLayers::FindSide(const VyrListPtrVyrCell& cells) const {
  if (!afar_) {
    VyrListPtrVyrShell shells;
    for (const Layer& layer : layers_) shells.Append(layer.shell);
    afar_ = VyrMatterLocator(shells).TryToLookFromAfar();
  }
  if (*afar_ == 0 || !cells.Size()) return VyrSideUnknown;
  int count = *afar_ == -1 ? 1 : 0;
  const VyrMathPoint place = cells[1]->GetRepresentativePoint();
  for (const int i : tree_.Find({place, place}, cells[1]->GetTolerance().GetResolution())) {
    Layer& layer = layers_[i];
    // A locator is built when a place first falls into the box of its shell, and kept for later
    // calls.
    if (!layer.matter) {
      layer.matter.emplace(VyrListPtrVyrShell{layer.shell});
      layer.afar = layer.matter->TryToLookFromAfar();
    }
    const short side = VyrPackSide::FindNearby(*layer.matter, cells);
    if (side == VyrSideUnknown || layer.afar == 0) return VyrSideUnknown;
    // Outside from afar and inside here gives (1 - -1) / 2 = 1; entering a hollow gives -1; no
    // change gives 0.
    count += (layer.afar - side) / 2;
  }
  return count > 0 ? -1 : 1;
}
