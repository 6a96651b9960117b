#include "VyrMatterRegions.h"

#include <unordered_set>

#include "VyrBody.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrLump.h"
#include "VyrMathBox.h"
#include "VyrMatterLocator.h"
#include "VyrShell.h"
#include "VyrSpaceRegions.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrVolume.h"

namespace {

// A skin as a shell whose normals look into its region.
struct Shell {
  VyrShell* shell;
  VyrMathBox box;
  VyrMathPoint inside;
  bool isOuter;
  int around = -1;  // of a void: the outer shell of its region
};

bool IsInMatter(const VyrMathPoint& point, const std::vector<VyrMatterLocator>& matter) {
  return std::any_of(matter.begin(), matter.end(),
                     [&](const VyrMatterLocator& locator) { return locator.Locate(point) == -1; });
}

std::vector<VyrMatterLocator> GetMatter(const VyrListPtrVyrBody& originals) {
  std::vector<VyrMatterLocator> matter;
  for (const VyrBody* const original : originals) {
    VyrListPtrVyrCell volumes;
    original->GetAllCells(volumes, 3);
    for (const VyrCell* const volume : volumes) {
      VyrListPtrVyrShell shells;
      for (int i = 1; VyrShell* const shell = static_cast<const VyrVolume*>(volume)->GetDomain(i); ++i) {
        shells.Append(shell);
      }
      matter.emplace_back(shells);
    }
  }
  return matter;
}

// The smallest outer shell with the void inside; the region of a void is matter, so there is one.
void FindOuterShell(Shell& hollow, const std::vector<Shell>& shells) {
  for (std::size_t i = 0; i < shells.size(); ++i) {
    const Shell& outer = shells[i];
    if (!outer.isOuter || !outer.box.IsContaining(hollow.inside)) continue;
    if (hollow.around >= 0 && outer.box.Volume() >= shells[hollow.around].box.Volume()) continue;
    if (VyrMatterLocator({outer.shell}).Locate(hollow.inside) == -1) hollow.around = static_cast<int>(i);
  }
}

}  // namespace

VyrBody* VyrMakeMatterRegions(const std::vector<VyrBody*>& bodies, const VyrListPtrVyrBody& originals) {
  const auto remove = [](VyrBody* body) { body->GetFactory()->Remove(body); };
  std::unique_ptr<VyrBody, decltype(remove)> result(originals[1]->GetFactory()->CreateBody(), remove);
  VyrListPtrVyrFace faces;
  std::unordered_set<const VyrCell*> known;
  for (const VyrBody* const body : bodies) {
    VyrListPtrVyrCell cells;
    body->GetAllCells(cells, 2);
    for (VyrCell* const cell : cells) {
      if (known.insert(cell).second) faces.Append(static_cast<VyrFace*>(cell));
    }
  }
  const std::vector<VyrMatterLocator> matter = GetMatter(originals);
  std::vector<Shell> shells;
  std::unordered_set<const VyrCell*> used;
  const VyrSpaceRegions regions(matter.empty() ? VyrListPtrVyrFace() : faces);
  for (const VyrSpaceRegions::Skin& skin : regions.GetSkins()) {
    VyrMathPoint inside;
    if (!regions.GetPointBeside(skin, inside) || !IsInMatter(inside, matter)) continue;
    Shell& shell = shells.emplace_back(Shell{result->CreateShell(1), {}, inside, true});
    for (const VyrSpaceRegions::Side& side : skin) {
      shell.shell->AddCell(side.face, side.sense);
      used.insert(side.face);
    }
    shell.shell->GetBoundingBox(shell.box);
    VyrMathPoint low, high;
    shell.box.GetExtremities(low, high);
    shell.isOuter = VyrMatterLocator({shell.shell}).LookFrom(high + (high - low)) == 1;
  }
  for (Shell& shell : shells) {
    if (!shell.isOuter) FindOuterShell(shell, shells);
  }
  if (!shells.empty()) {
    VyrLump* const lump = result->CreateLump();
    for (std::size_t i = 0; i < shells.size(); ++i) {
      if (!shells[i].isOuter) continue;
      VyrVolume* const volume = result->CreateVolume();
      volume->AddDomain(shells[i].shell);
      for (const Shell& hollow : shells) {
        if (hollow.isOuter || hollow.around != static_cast<int>(i)) continue;
        hollow.shell->SetLocation(-1);
        volume->AddDomain(hollow.shell);
      }
      lump->AddCell(volume);
    }
    result->AddDomain(lump);
  }

  VyrListPtrVyrCell others;
  for (VyrFace* const face : faces) {
    if (!used.contains(face)) others.Append(face);
  }
  VyrListPtrVyrDomain made;
  if (others.Size()) {
    const std::unique_ptr<VyrTopToolsCreateDomains> maker(
        VyrCreateTopCreateDomains(result.get(), others, {}, made, nullptr));
    maker->Run();
  }
  for (const VyrBody* const body : bodies) {
    for (int i = 1; VyrDomain* const domain = body->GetDomain(i); ++i) {
      if (domain->GetDimension() < 2) result->AddDomain(domain);
    }
  }
  return result.release();
}
