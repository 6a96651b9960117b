#include "VyrTopLumpFromShells.h"

#include <algorithm>
#include <optional>
#include <unordered_map>

#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrLump.h"
#include "VyrShell.h"
#include "VyrSpaceRegions.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVolume.h"

namespace {
std::vector<VyrMatterLocator::Skin> GetFaces(const VyrShell* shell) {
  std::vector<VyrMatterLocator::Skin> faces;
  for (int i = 1; i <= shell->GetNbCells(); ++i) {
    short sense = 1;
    auto* const face = static_cast<VyrFace*>(shell->GetCell(i, &sense));
    faces.push_back({face, sense});
  }
  return faces;
}
}  // namespace

VyrTopLumpFromShells::VyrTopLumpFromShells(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body)
    : VyrTopOperator(factory, data, 0), body_(body) {}

int VyrTopLumpFromShells::RunOperator() {
  VyrListPtrVyrDomain domains;
  body_->GetAllDomains(domains, 2, 2);
  std::vector<Skin> skins;
  VyrListPtrVyrShell open;
  for (VyrDomain* const domain : domains) {
    auto* const shell = static_cast<VyrShell*>(domain);
    const std::vector<Skin> found = GetSkins(shell);
    if (found.empty()) open.Append(shell);
    skins.insert(skins.end(), found.begin(), found.end());
  }
  if (skins.empty()) {
    SetResult(nullptr);
    return 0;
  }
  const std::vector<std::vector<int>> cavities = Nest(skins);

  VyrBody* const result = GetFactory()->CreateBody();
  if (body_->IsPolyhedral()) result->MarkPolyhedral();
  VyrLump* const lump = result->CreateLump();
  for (std::size_t i = 0; i < skins.size(); ++i) {
    if (!skins[i].isOuter) continue;
    VyrVolume* const volume = result->CreateVolume();
    volume->AddDomain(MakeShell(result, skins[i].faces, 1, skins[i].look == -1));
    for (const int cavity : cavities[i]) {
      volume->AddDomain(MakeShell(result, skins[cavity].faces, -1, skins[cavity].look == 1));
    }
    lump->AddCell(volume);
  }
  result->AddDomain(lump);
  for (const VyrShell* const shell : open) result->AddDomain(MakeShell(result, GetFaces(shell), 3, false));
  SetResult(result);
  return 0;
}

std::vector<VyrTopLumpFromShells::Skin> VyrTopLumpFromShells::GetSkins(const VyrShell* shell) {
  if (!shell->IsClosed()) return {};
  VyrListPtrVyrCell edges;
  shell->GetAllCells(edges, 1);
  const auto isBetweenTwo = [&](const VyrCell* edge) { return edge->GetNbBoundedCells(shell) <= 2; };
  if (std::all_of(edges.begin(), edges.end(), isBetweenTwo)) {
    const std::vector<VyrMatterLocator::Skin> faces = GetFaces(shell);
    const int outside = VyrMatterLocator(faces).TryToLookFromAfar();
    if (outside == 0) return {};  // sheets that lie on one another enclose nothing
    VyrMathBox box;
    shell->GetBoundingBox(box);
    return {{faces, box, outside}};
  }

  VyrListPtrVyrFace all;
  for (const auto& [face, sense] : GetFaces(shell)) all.Append(face);
  const VyrSpaceRegions regions(all, true);
  std::vector<Skin> skins;
  for (const VyrSpaceRegions::Skin& region : regions.GetSkins()) {
    Skin& skin = skins.emplace_back();
    for (const VyrSpaceRegions::Side& side : region) {
      skin.faces.push_back({side.face, side.sense});
      VyrMathBox part;
      if (side.face->GetBoundingBox(part)) skin.box.AddInside(part);
    }
    // The normals look into the region: those of the one around all look outwards. Between faces that lie on each other
    // there is none.
    skin.look = VyrMatterLocator(skin.faces).TryToLookFromAfar();
  }
  // Matter and void take turns where no wall parts two solids. A void may touch what is around the shell.
  const auto hasSides = [&](const VyrCell* edge) {
    VyrListPtrVyrCell around;
    edge->GetBoundedCells(shell, around);
    const auto isInside = [edge](const VyrCell* face) {
      return static_cast<const VyrEdge*>(edge)->GetSideInFace(static_cast<const VyrFace*>(face)) == 2;
    };
    return (around.Size() + std::ranges::count_if(around, isInside)) % 2 == 0;
  };
  if (std::ranges::all_of(edges, hasSides)) DropVoids(skins);
  std::erase_if(skins, [](const Skin& skin) { return skin.look != 1; });
  return skins;
}

void VyrTopLumpFromShells::DropVoids(std::vector<Skin>& skins) {
  std::unordered_map<const VyrFace*, std::vector<Skin*>> beside;
  Skin* outside = nullptr;
  for (Skin& skin : skins) {
    for (const VyrMatterLocator::Skin& side : skin.faces) beside[side.face].push_back(&skin);
    // Between faces that lie on each other it may look like the one around all, too.
    if (skin.look == -1 && (!outside || skin.box.Volume() > outside->box.Volume())) outside = &skin;
  }
  if (!outside) return;
  std::unordered_map<const Skin*, bool> areVoid{{outside, true}};
  std::vector<Skin*> known{outside};
  for (std::size_t i = 0; i < known.size(); ++i) {
    for (const VyrMatterLocator::Skin& side : known[i]->faces) {
      for (Skin* const next : beside[side.face]) {
        if (areVoid.emplace(next, !areVoid[known[i]]).second) known.push_back(next);
      }
    }
  }
  for (Skin* const skin : known) {
    if (areVoid[skin]) skin->look = 0;
  }
}

std::vector<std::vector<int>> VyrTopLumpFromShells::Nest(std::vector<Skin>& skins) {
  std::vector<VyrMathBox> boxes;
  for (const Skin& skin : skins) boxes.push_back(skin.box);
  const VyrBoxTree tree(boxes);
  std::vector<std::optional<VyrMatterLocator>> locators(skins.size());
  const auto isAround = [&](int outer, const Skin& inner) {
    if (!locators[outer]) {
      std::vector<VyrMatterLocator::Skin> faces = skins[outer].faces;
      for (VyrMatterLocator::Skin& face : faces) face.sense *= skins[outer].look;
      locators[outer].emplace(std::move(faces));
    }
    return locators[outer]->Locate(inner.faces) == -1;
  };
  std::vector<std::vector<int>> cavities(skins.size());
  for (int i = 0; i < static_cast<int>(skins.size()); ++i) {
    std::vector<int> candidates;
    // A cavity may touch the wall around it, and reach out of it by a gap.
    const auto mayContain = [&](VyrMathBox box) {
      box.Inflate(VyrMatterLocator::kWidestGap * skins[i].faces.front().face->GetTolerance().GetResolution());
      return box.IsContaining(boxes[i]);
    };
    tree.Walk(mayContain, [&](int outer) { candidates.push_back(outer); });
    std::sort(candidates.begin(), candidates.end());
    int depth = 0, around = -1;
    for (const int outer : candidates) {
      if (outer == i || !isAround(outer, skins[i])) continue;
      ++depth;
      if (around < 0 || boxes[outer].Volume() < boxes[around].Volume()) around = outer;
    }
    skins[i].isOuter = depth % 2 == 0;
    if (!skins[i].isOuter) cavities[around].push_back(i);
  }
  return cavities;
}

VyrShell* VyrTopLumpFromShells::MakeShell(VyrBody* into, const std::vector<VyrMatterLocator::Skin>& faces, int location,
                                          bool turned) const {
  VyrShell* const shell = into->CreateShell(location);
  for (const auto& [face, sense] : faces) shell->AddCell(face, static_cast<short>(turned ? -sense : sense));
  return shell;
}

VyrTopLumpFromShells* VyrCreateTopLumpFromShells(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body) {
  if (VyrIsMissing({factory, body})) return nullptr;
  return new VyrTopLumpFromShells(factory, data, body);
}
