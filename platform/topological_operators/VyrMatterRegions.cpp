/*
 * Parts space along the faces of the cut bodies and builds volumes from the regions that hold
 * matter. A point beside each skin is tested against the solids of the originals, and a skin that
 * passes becomes a shell. Shells that enclose their region start volumes; the others join one as
 * voids. Faces that no shell has used are sorted out only after that, and wires and vertices are
 * taken over last.
 */
#include "VyrMatterRegions.h"

#include <set>
#include <unordered_set>

#include "VyrBody.h"
#include "VyrErrors.h"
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
  // Lies in the region beside the skin, so it serves both the test for matter and the search for
  // the shell round a void.
  VyrMathPoint inside;
  bool isOuter;
  int around = -1;  // of a void: the outer shell of its region
};

// A point on a face gives 0 and does not count: it has to be strictly inside at least one solid.
bool IsInMatter(const VyrMathPoint& point, const std::vector<VyrMatterLocator>& matter) {
  return std::any_of(matter.begin(), matter.end(),
                     [&](const VyrMatterLocator& locator) { return locator.Locate(point) == -1; });
}

// One locator for each volume, not for each body: where solids overlap, the faces of one cannot
// mislead about the other.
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
    // Of nested shells the smaller box wins: with volumes of 1000 and 64 round the void, that of
    // 64 stays in either order.
    if (hollow.around >= 0 && outer.box.Volume() >= shells[hollow.around].box.Volume()) continue;
    if (VyrMatterLocator({outer.shell}).Locate(hollow.inside) == -1) hollow.around = static_cast<int>(i);
  }
}

// The faces that bound the solids, each with the sense in which it looks into one.
std::set<std::pair<const VyrCell*, short>> GetSidesOfMatter(const std::vector<VyrBody*>& bodies) {
  constexpr short kImmersed = 2;
  // A face between two solids can stand here twice, with 1 and with -1, so a lookup asks about one
  // side only.
  std::set<std::pair<const VyrCell*, short>> sides;
  for (const VyrBody* const body : bodies) {
    VyrListPtrVyrCell volumes;
    body->GetAllCells(volumes, 3);
    for (const VyrCell* const volume : volumes) {
      for (int i = 1; const VyrShell* const shell = static_cast<const VyrVolume*>(volume)->GetDomain(i); ++i) {
        for (int k = 1; shell->GetLocation() != kImmersed && k <= shell->GetNbCells(); ++k) {
          short sense = 1;
          const VyrCell* const face = shell->GetCell(k, &sense);
          sides.emplace(face, sense);
        }
      }
    }
  }
  return sides;
}

// Whether the region lies inside its skin.
bool Encloses(const VyrSpaceRegions::Skin& skin) {
  std::vector<VyrMatterLocator::Skin> faces;
  VyrMathBox box;
  for (const VyrSpaceRegions::Side& side : skin) {
    faces.push_back({side.face, side.sense});
    VyrMathBox own;
    side.face->GetBoundingBox(own);
    box.AddInside(own);
  }
  VyrMathPoint low, high;
  box.GetExtremities(low, high);
  // The place is beyond the box: for 0 to 2 on each axis it is at 4. Normals that look into an
  // enclosed region give 1 there, those round a void give -1.
  return VyrMatterLocator(std::move(faces)).LookFrom(high + (high - low)) == 1;
}

}  // namespace

VyrBody* VyrMakeMatterRegions(const std::vector<VyrBody*>& bodies, const VyrListPtrVyrBody& originals) {
  const auto remove = [](VyrBody* body) { body->GetFactory()->Remove(body); };
  // When something below throws, the half-made body is removed from its factory; the release at
  // the end hands it to the caller.
  std::unique_ptr<VyrBody, decltype(remove)> result(originals[1]->GetFactory()->CreateBody(), remove);
  VyrListPtrVyrFace faces;
  std::unordered_set<const VyrCell*> known;
  for (const VyrBody* const body : bodies) {
    VyrListPtrVyrCell cells;
    body->GetAllCells(cells, 2);
    for (VyrCell* const cell : cells) {
      // Bodies share faces where they meet; each goes in once, in the order first seen.
      if (known.insert(cell).second) faces.Append(static_cast<VyrFace*>(cell));
    }
  }
  const std::vector<VyrMatterLocator> matter = GetMatter(originals);
  const auto sides = GetSidesOfMatter(bodies);
  std::vector<Shell> shells;
  std::unordered_set<const VyrCell*> used;
  // Without solids no region can be matter, so no faces are given and all of them end up among the
  // others.
  const VyrSpaceRegions regions(matter.empty() ? VyrListPtrVyrFace() : faces);
  for (const VyrSpaceRegions::Skin& skin : regions.GetSkins()) {
    VyrMathPoint inside;
    if (!regions.GetPointBeside(skin, inside)) continue;
    // A sliver has no room for that point.
    const auto looksIntoMatter = [&](const VyrSpaceRegions::Side& side) {
      return sides.contains({side.face, side.sense});
    };
    // Such a skin still passes when one of its sides looks into a solid and it encloses its
    // region.
    if (!IsInMatter(inside, matter) && !(std::ranges::any_of(skin, looksIntoMatter) && Encloses(skin))) continue;
    Shell& shell = shells.emplace_back(Shell{result->CreateShell(1), {}, inside, Encloses(skin)});
    for (const VyrSpaceRegions::Side& side : skin) {
      shell.shell->AddCell(side.face, side.sense);
      used.insert(side.face);
    }
    shell.shell->GetBoundingBox(shell.box);
  }
  // Where two solids stay within the resolution of each other, the regions on both sides of a face may be taken for
  // one.
  if (!std::ranges::all_of(sides, [&](const auto& side) { return used.contains(side.first); })) {
    throw VyrSubdPropagatePositionIntError(0x20008);
  }
  // A void may come before its outer shell, so the search waits until all shells are there.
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
      // Shells and lumps are left out, since their faces have been dealt with above.
      if (domain->GetDimension() < 2) result->AddDomain(domain);
    }
  }
  return result.release();
}
