/*
 * Finds shells of a body that are nested wrongly. A hollow must lie right inside a skin that is no
 * hollow and bounds the same cell; any other skin must lie in nothing or right inside a hollow.
 * Boxes narrow down the pairs, a matter locator built from one skin then tells which others lie in
 * it, and from these lists the nearest holder of each skin is chosen and judged.
 */
#include "VyrSkinNesting.h"

#include <algorithm>
#include <optional>

#include "VyrAllDomainsOf.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrFace.h"
#include "VyrMatterLocator.h"
#include "VyrShell.h"
#include "VyrTolerance.h"

namespace {

bool IsHollow(const VyrShell& shell) {
  return shell.GetLocation() == -1;
}

// As if each skin were that of a solid.
std::vector<VyrMatterLocator::Skin> GetFaces(const VyrShell& shell) {
  std::vector<VyrMatterLocator::Skin> faces;
  for (int i = 1; i <= shell.GetNbCells(); ++i) {
    short sense = 1;
    auto* const face = static_cast<VyrFace*>(shell.GetCell(i, &sense));
    // A hollow's faces are turned round, so that -1 from the locator means enclosed by the skin,
    // whichever side its matter is on.
    faces.push_back({face, static_cast<short>(IsHollow(shell) ? -sense : sense)});
  }
  return faces;
}

}  // namespace

std::vector<std::pair<VyrShell*, VyrShell*>> VyrFindMisplacedSkins(VyrBody& body) {
  struct Skin {
    VyrShell* shell;
    std::vector<int> around;  // the skins in which it lies
    bool isKnown = true;
  };
  std::vector<Skin> skins;
  std::vector<VyrMathBox> boxes;
  for (VyrShell* const shell : VyrAllDomainsOf<VyrShell>(&body)) {
    if (!shell->GetBoundedCell(&body)) continue;
    skins.push_back({shell, {}});
    // Skins and boxes grow together, so one index serves both and also the answers of the tree.
    shell->GetBoundingBox(boxes.emplace_back());
  }
  std::vector<std::pair<VyrShell*, VyrShell*>> misplaced;
  if (skins.size() < 2) return misplaced;

  const VyrBoxTree tree(boxes);
  for (int i = 0; i < static_cast<int>(skins.size()); ++i) {
    const double play = VyrMatterLocator::kWidestGap * skins[i].shell->GetTolerance().GetResolution();
    std::optional<VyrMatterLocator> locator;
    for (const int k : tree.Find(boxes[i])) {
      if (k == i || !boxes[i].IsContaining(boxes[k], play)) continue;
      if (!locator) locator.emplace(GetFaces(*skins[i].shell));
      const int position = locator->Locate(GetFaces(*skins[k].shell));
      // Position 0 tells no side. One such answer is enough to leave the skin unjudged, whatever
      // the other skins say.
      if (position == 0) skins[k].isKnown = false;
      if (position == -1) skins[k].around.push_back(i);
    }
  }
  for (const Skin& skin : skins) {
    if (!skin.isKnown) continue;
    // Right around it is the one that lies in most others itself. A solid may fill a hollow.
    const auto nearest = std::ranges::max_element(skin.around, {}, [&skins](int other) {
      return std::pair(skins[other].around.size(), !IsHollow(*skins[other].shell));
    });
    VyrShell* const holder = nearest == skin.around.end() ? nullptr : skins[*nearest].shell;
    const bool isSound =
        IsHollow(*skin.shell)
            ? holder && holder->GetBoundedCell(&body) == skin.shell->GetBoundedCell(&body) && !IsHollow(*holder)
            : !holder || IsHollow(*holder);
    // A misplaced skin that lies in nothing is paired with itself, so the second pointer is not
    // null.
    if (!isSound) misplaced.emplace_back(skin.shell, holder ? holder : skin.shell);
  }
  return misplaced;
}
