/*
 * Sorts the shells of a body into closed skins and open sheets, then builds a new body from them.
 * Each skin is first tested for the side its normals look to, then nested among the others to tell
 * outer skins from cavities. One lump receives a volume for each outer skin, with the cavities
 * directly inside it. Open shells are added to the result beside the lump.
 */
#include "VyrTopLumpFromShells.h"

#include "VyrBody.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKronull.h"
#include "VyrLump.h"
#include "VyrMatterLocator.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrVolume.h"

VyrTopLumpFromShells::VyrTopLumpFromShells(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body)
    : VyrTopOperator(factory, data, 0), body_(body) {}

int VyrTopLumpFromShells::RunOperator() {
  VyrListPtrVyrDomain domains;
  // The static_cast in the loop relies on this call giving shells only.
  body_->GetAllDomains(domains, 2, 2);
  std::vector<Skin> skins;
  VyrListPtrVyrShell open;
  for (VyrDomain* const domain : domains) {
    auto* const shell = static_cast<VyrShell*>(domain);
    if (!IsSkin(shell)) {
      open.Append(shell);
      continue;
    }
    Skin skin{shell, {}, true};
    shell->GetBoundingBox(skin.box);
    // What lies outside the box lies outside the shell.
    VyrMathPoint low, high;
    skin.box.GetExtremities(low, high);
    // The point lies one box diagonal beyond the high corner: a box from (0,0,0) to (2,2,2) is
    // looked at from (4,4,4).
    const int outside = VyrMatterLocator({shell}).TryToLookFrom(high + (high - low));
    skin.looksInside = outside == 1;
    if (outside) {
      skins.push_back(skin);
    } else {
      open.Append(shell);  // sheets that lie on one another enclose nothing
    }
  }
  // Without a skin there is no result at all, even if open shells were found.
  if (skins.empty()) {
    SetResult(nullptr);
    return 0;
  }
  Nest(skins);

  VyrBody* const result = GetFactory()->CreateBody();
  VyrLump* const lump = result->CreateLump();
  for (std::size_t i = 0; i < skins.size(); ++i) {
    if (!skins[i].isOuter) continue;
    VyrVolume* const volume = result->CreateVolume();
    // The normals of an outer skin must look inside, those of a cavity away from its hollow, so
    // the two calls turn under opposite conditions.
    volume->AddDomain(Copy(result, skins[i].shell, 1, !skins[i].looksInside));
    for (const Skin& skin : skins) {
      if (!skin.isOuter && skin.around == static_cast<int>(i)) {
        volume->AddDomain(Copy(result, skin.shell, -1, skin.looksInside));
      }
    }
    lump->AddCell(volume);
  }
  result->AddDomain(lump);
  for (const VyrShell* const shell : open) result->AddDomain(Copy(result, shell, 3, false));
  SetResult(result);
  return 0;
}

// Closed, with two faces at each edge.
bool VyrTopLumpFromShells::IsSkin(const VyrShell* shell) {
  // A closed shell with a third face at some edge fails the test below and is copied as an open
  // one.
  if (!shell->IsClosed()) return false;
  VyrListPtrVyrCell edges;
  shell->GetAllCells(edges, 1);
  return std::all_of(edges.begin(), edges.end(),
                     [&](const VyrCell* edge) { return edge->GetNbBoundedCells(shell) <= 2; });
}

bool VyrTopLumpFromShells::IsAround(const Skin& outer, const Skin& inner) {
  if (!outer.box.IsContaining(inner.box)) return false;
  const VyrMatterLocator locator({outer.shell});
  for (int i = 1; i <= inner.shell->GetNbCells(); ++i) {
    auto* const face = static_cast<VyrFace*>(inner.shell->GetCell(i));
    VyrSurParam at;
    if (!face->GetInnerParam(at)) continue;
    // Skins may touch: another face tells then.
    if (const int position = locator.Locate(face->GetSurface()->EvalPoint(at))) {
      // Position -1 means inside only if the normals look inside; for the opposite sense the
      // answer flips. Position 0 decides nothing and moves on to the next face.
      return (position == -1) == outer.looksInside;
    }
  }
  return false;
}

// The depth counts the skins around this one, and the smallest box among them is its direct
// container. Three nested skins with boxes of 27, 8 and 1 get depths 0, 1 and 2: the middle one is
// a cavity of the first, the innermost starts a volume of its own.
void VyrTopLumpFromShells::Nest(std::vector<Skin>& skins) const {
  for (Skin& skin : skins) {
    int depth = 0;
    for (std::size_t i = 0; i < skins.size(); ++i) {
      if (&skins[i] == &skin || !IsAround(skins[i], skin)) continue;
      ++depth;
      if (skin.around < 0 || skins[i].box.Volume() < skins[skin.around].box.Volume()) skin.around = static_cast<int>(i);
    }
    skin.isOuter = depth % 2 == 0;
  }
}

// The faces are shared with the input; only the shell is new, so turning changes the sense in the
// shell and not the face.
VyrShell* VyrTopLumpFromShells::Copy(VyrBody* into, const VyrShell* shell, int location, bool turned) const {
  VyrShell* const copy = into->CreateShell(location);
  for (int i = 1; i <= shell->GetNbCells(); ++i) {
    short sense = 1;
    VyrCell* const face = shell->GetCell(i, &sense);
    copy->AddCell(face, static_cast<short>(turned ? -sense : sense));
  }
  return copy;
}

VyrTopLumpFromShells* VyrCreateTopLumpFromShells(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body) {
  if (!factory || !body) return VyrKronull(), nullptr;
  return new VyrTopLumpFromShells(factory, data, body);
}
