#pragma once
#include <vector>

#include "VyrMathBox.h"
#include "VyrMatterLocator.h"
#include "VyrTopOperator.h"

// Makes a new body with one lump and one volume for each outer closed shell of a body, with its cavities. Solids that
// touch in an edge or a wall, as one shell, become a volume each. The shells are new and hold the very faces, turned so
// that their normals look into the matter; open shells come along, and so do sheets that hang on solids. The input
// stays as it is. No result when nothing bounds a volume.
class VyrTopLumpFromShells : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopLumpFromShells, VyrTopOperator)
  VyrTopLumpFromShells(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body);
  int RunOperator() override;

private:
  struct Skin {
    std::vector<VyrMatterLocator::Skin> faces;
    VyrMathBox box;
    int look = 0;         // of the normals: 1 inside, -1 outside, 0 where they enclose nothing
    bool isOuter = true;  // matter lies inside
  };
  using Faces = std::vector<VyrMatterLocator::Skin>;
  // The skins in a shell: one in a closed one, but for faces that meet more than two at an edge. What else hangs on
  // these, as fins do, is loose.
  static std::vector<Skin> GetSkins(const VyrShell* shell, Faces& loose);
  // Of connected faces without a free edge.
  static std::vector<Skin> GetSkinsBetweenRegions(const Faces& closed, Faces& loose);
  // Those that matter does not fill: an even number of faces parts them from what is around all.
  static void DropVoids(std::vector<Skin>& skins);
  // Tells which skins are outer ones, and answers for each the cavities in its matter.
  static std::vector<std::vector<int>> Nest(std::vector<Skin>& skins);
  VyrShell* MakeShell(VyrBody* into, const std::vector<VyrMatterLocator::Skin>& faces, int location, bool turned) const;

  VyrBody* body_;
};

VyrTopLumpFromShells* VyrCreateTopLumpFromShells(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body);
