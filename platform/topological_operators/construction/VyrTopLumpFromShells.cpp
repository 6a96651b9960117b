/*
 * Builds a body with one lump from the closed skins found among the shells of a given body. Shells
 * are searched one by one: a plain one is a skin as a whole or stays open, while one with edges
 * where more than two faces meet loses its loose faces and is split by the regions of space
 * between the rest. The skins are then nested, which tells outer ones from cavities and has to
 * come before the volumes are made. Throughout, look says which way a skin faces, 1 or -1, and 0
 * marks one that bounds no solid. Faces left over go into open shells beside the lump.
 */
#include "VyrTopLumpFromShells.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <unordered_map>

#include "VyrAllDomainsOf.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellGroups.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrLump.h"
#include "VyrPCurve.h"
#include "VyrShell.h"
#include "VyrSpaceRegions.h"
#include "VyrSurface.h"
#include "VyrTagTable.h"
#include "VyrTolerance.h"
#include "VyrVolume.h"

namespace {
using Faces = std::vector<VyrMatterLocator::Skin>;

// Cells of a shell count from 1 and the vector from 0, so cell i ends up at i - 1.
Faces GetFaces(const VyrShell* shell) {
  Faces faces;
  for (int i = 1; i <= shell->GetNbCells(); ++i) {
    short sense = 1;
    auto* const face = static_cast<VyrFace*>(shell->GetCell(i, &sense));
    faces.push_back({face, sense});
  }
  return faces;
}

// The numbers of the faces at each edge. One inside which the edge lies comes twice, as one that has a seam there.
class FacesAround {
public:
  // The faces are held by reference and must outlive this object.
  explicit FacesAround(const Faces& faces) : faces_(faces) {
    for (int i = 0; i < static_cast<int>(faces.size()); ++i) {
      VyrCellGroups::WalkBorder(faces[i].face, [&](const VyrCell* border, short side) {
        // Both entries of such a face count, so its edge is not taken for a free one.
        if (border->GetDimension() == 1) around_[border].insert(around_[border].end(), side == 2 ? 2 : 1, i);
      });
    }
  }

  // Three walls that meet at an edge, as where two solids share a wall, make the count odd and the
  // answer false.
  bool AreEven() const {
    return std::ranges::all_of(faces_, [this](const VyrMatterLocator::Skin& own) {
      bool areEven = true;
      VyrCellGroups::WalkBorder(own.face, [&](const VyrCell* border, short) {
        const std::vector<int>* const around = around_.Find(border);
        areEven = areEven && (!around || around->size() % 2 == 0);
      });
      return areEven;
    });
  }

  // Faces with a free edge, and those that have one when they are gone.
  std::vector<bool> FindLoose() {
    // Uses up around_: the numbers of loose faces are taken out on the way, so the counts are no
    // longer those of all faces afterwards.
    std::vector<bool> areLoose(faces_.size());
    std::vector<int> waiting;
    const auto look = [&](const VyrCell* border, short) {
      const std::vector<int>& around = around_[border];
      // A face already marked is not queued again, which ends the search. A fin on a box is marked
      // by its outer edge; once it is gone, the edge at the box has two faces left and the box
      // stays.
      if (around.size() != 1 || areLoose[around.front()]) return;
      areLoose[around.front()] = true;
      waiting.push_back(around.front());
    };
    for (const VyrMatterLocator::Skin& own : faces_) VyrCellGroups::WalkBorder(own.face, look);
    while (!waiting.empty()) {
      const int next = waiting.back();
      waiting.pop_back();
      VyrCellGroups::WalkBorder(faces_[next].face, [&](const VyrCell* border, short side) {
        // Takes out both entries where the face was there twice, then looks again at what the edge
        // has left.
        std::erase(around_[border], next);
        look(border, side);
      });
    }
    return areLoose;
  }

private:
  const Faces& faces_;
  VyrObjectTable<std::vector<int>> around_;
};

// Between the faces at their common edges. What else was joined there does not count.
double MeasureGapBetween(const Faces& faces) {
  constexpr int kPlaces = 5;
  // The first face gives the resolution, so the list must not be empty.
  const double resolution = faces.front().face->GetTolerance().GetResolution();
  VyrObjectTable<std::vector<VyrMathPoint>> known;  // on the first face of each edge
  double gap = 0;
  for (const VyrMatterLocator::Skin& own : faces) {
    VyrCellGroups::WalkBorder(own.face, [&](const VyrCell* border, short side) {
      if (border->GetDimension() != 1) return;
      const auto& edge = static_cast<const VyrEdge&>(*border);
      // An edge this tight needs no sampling, as its own gap is small enough to stand for the
      // distance.
      if (edge.GetGap() <= resolution) {
        gap = std::max(gap, edge.GetGap());
        return;
      }
      const VyrPCurve* const pcurve = edge.GetPCurve(own.face, side);
      std::vector<VyrMathPoint>& places = known[border];
      const bool isFirst = places.empty();
      for (int i = 0; i < kPlaces; ++i) {
        VyrCrvParam at;
        // The places lie at 0, 0.25, 0.5, 0.75 and 1 of the edge's limits. Each is converted to
        // the pcurve at hand, so equal numbers belong together on different faces.
        at.SetParam(i / (kPlaces - 1.0), edge.GetLimits());
        const VyrMathPoint place = pcurve->EvalPoint(edge.GetCurve()->ConvertParam(at, pcurve));
        if (isFirst) {
          places.push_back(place);
        } else {
          gap = std::max(gap, place.DistanceTo(places[i]));
        }
      }
    });
  }
  return gap;
}

// Each face lies on others, both within the gap beside their common edges: they are one wall that is there twice.
bool EnclosesNothing(const Faces& faces) {
  // One inner point stands for each face, and the face itself is left out of the search, as it
  // would always be near. With a gap of 0.01 and a resolution of 0.001 another face has to be
  // within 0.021.
  const double gap = MeasureGapBetween(faces), resolution = faces.front().face->GetTolerance().GetResolution();
  const VyrMatterLocator locator(faces);
  return std::ranges::all_of(faces, [&](const VyrMatterLocator::Skin& own) {
    VyrSurParam at;
    // A face for which no inner point is found makes the answer no, so in doubt the faces are
    // taken to enclose something.
    return own.face->GetInnerParam(at) &&
           locator.IsNearSkin(own.face->GetSurface()->EvalPoint(at), 2 * gap + resolution, own.face);
  });
}

int LookFromAfar(const Faces& faces) {
  const int look = VyrMatterLocator(faces).TryToLookFromAfar();
  // The costlier test for double sheets runs just where a side was found.
  return look != 0 && EnclosesNothing(faces) ? 0 : look;
}

// Walls that are there twice, told by what lies between their sheets.
class DoubleWalls {
public:
  explicit DoubleWalls(const std::vector<VyrSpaceRegions::Skin>& regions) {
    // Around two that hang together there is nothing either: single ones come first.
    std::vector<const VyrSpaceRegions::Skin*> sorted;
    for (const VyrSpaceRegions::Skin& region : regions) sorted.push_back(&region);
    // The stable sort keeps regions of equal size in their given order, so the numbering of walls
    // does not vary.
    std::ranges::stable_sort(sorted, {}, [](const auto* region) { return region->size(); });
    for (const VyrSpaceRegions::Skin* const region : sorted) {
      Faces faces;
      for (const auto& [face, sense] : *region) faces.push_back({face, sense});
      const auto isKnown = [this](const VyrMatterLocator::Skin& own) { return numbers_.Get(own.face->GetTag()) != 0; };
      // A face belongs to one wall at most. A larger region that contains sheets of a known wall
      // is therefore passed over.
      if (std::ranges::any_of(faces, isKnown) || !EnclosesNothing(faces)) continue;
      walls_.push_back(faces);
      for (const VyrMatterLocator::Skin& own : faces) numbers_[own.face->GetTag()] = static_cast<int>(walls_.size());
    }
  }

  // A skin on both sides of a wall does not end there, and from afar either sheet may come first.
  Faces TakeOff(const Faces& skin) const {
    std::vector<std::size_t> counts(walls_.size() + 1);
    // Place 0 collects the faces that belong to no wall.
    for (const VyrMatterLocator::Skin& own : skin) ++counts[numbers_.Get(own.face->GetTag())];
    Faces others;
    std::ranges::copy_if(skin, std::back_inserter(others), [&](const VyrMatterLocator::Skin& own) {
      const int number = numbers_.Get(own.face->GetTag());
      // For a wall of two sheets, a skin that has both loses both, while a skin that has one keeps
      // it, since the wall does bound it.
      return number == 0 || counts[number] < walls_[number - 1].size();
    });
    return others;
  }
  // One sheet of each wall that bounds no solid, by the faces that do so.
  void AppendOthers(const VyrTagSet& bounding, Faces& faces) const {
    for (const Faces& wall : walls_) {
      const auto isBounding = [&](const VyrMatterLocator::Skin& own) { return bounding.Contains(own.face->GetTag()); };
      // One sheet is enough, as the others lie on it.
      if (std::ranges::none_of(wall, isBounding)) faces.push_back(wall.front());
    }
  }

private:
  std::vector<Faces> walls_;
  VyrTagMap<int> numbers_;  // from 1
};

// Two that are left of more at an edge may look opposite ways.
void FitSenses(Faces& faces) {
  VyrListPtrVyrCell cells;
  VyrRawCollint senses;
  for (const auto& [face, sense] : faces) {
    cells.Append(face);
    senses.Append(sense);
  }
  VyrCellGroups::TurnWhereMoreMet(cells, senses);
  // The senses come back in the order of the faces, counted from 1.
  for (int i = 1; i <= senses.Size(); ++i) faces[i - 1].sense = static_cast<short>(senses[i]);
}

std::vector<Faces> GroupFaces(const Faces& faces) {
  VyrListPtrVyrCell cells;
  for (const VyrMatterLocator::Skin& own : faces) cells.Append(own.face);
  const VyrCellGroups groups(cells);
  std::vector<Faces> grouped(groups.Size());
  for (int group = 0; group < groups.Size(); ++group) {
    // The groups hold numbers from 1 into the cells; faces take their senses along into the group.
    for (const int i : groups[group]) grouped[group].push_back(faces[i - 1]);
  }
  return grouped;
}
}  // namespace

VyrTopLumpFromShells::VyrTopLumpFromShells(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body)
    : VyrTopOperator(factory, data, 0), body_(body) {}

int VyrTopLumpFromShells::RunOperator() {
  std::vector<Skin> skins;
  std::vector<Faces> open;
  for (VyrShell* const shell : VyrAllDomainsOf<VyrShell>(body_)) {
    Faces loose;
    const std::vector<Skin> found = GetSkins(shell, loose);
    // A shell without a closed skin stays whole, in its own senses, and what was gathered as loose
    // is ignored. Otherwise the loose faces are grouped anew, because they may hang together no
    // longer.
    if (found.empty()) {
      open.push_back(GetFaces(shell));
    } else if (!loose.empty()) {
      FitSenses(loose);
      std::ranges::move(GroupFaces(loose), std::back_inserter(open));
    }
    skins.insert(skins.end(), found.begin(), found.end());
  }
  // Open sheets alone give no body: the result is null even if some were found.
  if (skins.empty()) {
    SetResult(nullptr);
    return 0;
  }
  const std::vector<std::vector<int>> cavities = Nest(skins);

  VyrBody* const result = GetFactory()->CreateBody();
  if (body_->IsPolyhedral()) result->MarkPolyhedral();
  VyrLump* const lump = result->CreateLump();
  for (std::size_t i = 0; i < skins.size(); ++i) {
    // Cavities are skipped here, as they are added to the volume of the skin around them.
    if (!skins[i].isOuter) continue;
    VyrVolume* const volume = result->CreateVolume();
    // Matter lies inside an outer skin but around a cavity, so skins of the same look need
    // opposite treatment: the outer one is turned at -1, the cavity at 1.
    volume->AddDomain(MakeShell(result, skins[i].faces, 1, skins[i].look == -1));
    for (const int cavity : cavities[i]) {
      volume->AddDomain(MakeShell(result, skins[cavity].faces, -1, skins[cavity].look == 1));
    }
    lump->AddCell(volume);
  }
  result->AddDomain(lump);
  for (const Faces& sheet : open) result->AddDomain(MakeShell(result, sheet, 3, false));
  SetResult(result);
  return 0;
}

std::vector<VyrTopLumpFromShells::Skin> VyrTopLumpFromShells::GetSkins(const VyrShell* shell, Faces& loose) {
  const Faces faces = GetFaces(shell);
  VyrListPtrVyrCell edges;
  shell->GetAllCells(edges, 1);
  // Where no edge has more than two faces, the shell is a single sheet and needs no search for
  // regions.
  const auto isBetweenTwo = [&](const VyrCell* edge) { return edge->GetNbBoundedCells(shell) <= 2; };
  if (std::all_of(edges.begin(), edges.end(), isBetweenTwo)) {
    const int outside = shell->IsClosed() ? LookFromAfar(faces) : 0;
    if (outside == 0) return {};  // open, or sheets that lie on one another
    VyrMathBox box;
    shell->GetBoundingBox(box);
    return {{faces, box, outside}};
  }
  const std::vector<bool> areLoose = FacesAround(faces).FindLoose();
  Faces closed;
  // Peeling loose faces off first leaves groups in which each edge has two faces or more.
  for (std::size_t i = 0; i < faces.size(); ++i) (areLoose[i] ? loose : closed).push_back(faces[i]);
  std::vector<Skin> skins;
  for (const Faces& group : GroupFaces(closed)) {
    std::ranges::move(GetSkinsBetweenRegions(group, loose), std::back_inserter(skins));
  }
  return skins;
}

std::vector<VyrTopLumpFromShells::Skin> VyrTopLumpFromShells::GetSkinsBetweenRegions(const Faces& closed,
                                                                                     Faces& loose) {
  VyrListPtrVyrFace all;
  for (const auto& [face, sense] : closed) all.Append(face);
  const VyrSpaceRegions regions(all, true);
  const DoubleWalls walls(regions.GetSkins());
  std::vector<Skin> skins;
  VyrTagSet parting, bounding;
  for (const VyrSpaceRegions::Skin& region : regions.GetSkins()) {
    Skin& skin = skins.emplace_back();
    for (const VyrSpaceRegions::Side& side : region) {
      // Records the faces that border some region; those that border none are handed back as loose
      // further down.
      parting.Insert(side.face->GetTag());
      skin.faces.push_back({side.face, side.sense});
      VyrMathBox part;
      if (side.face->GetBoundingBox(part)) skin.box.AddInside(part);
    }
    // The normals look into the region: those of the one around all look outwards. Between faces that lie on each other
    // there is none.
    const Faces seen = walls.TakeOff(skin.faces);
    skin.look = seen.empty() ? 0 : VyrMatterLocator(seen).TryToLookFromAfar();
  }
  // Matter and void take turns where no wall parts two solids. A void may touch what is around the shell.
  if (FacesAround(closed).AreEven()) DropVoids(skins);
  // This removes the region around all along with those marked 0, be it as void or because no side
  // was found.
  std::erase_if(skins, [](const Skin& skin) { return skin.look != 1; });
  for (const Skin& skin : skins) {
    for (const VyrMatterLocator::Skin& own : skin.faces) bounding.Insert(own.face->GetTag());
  }
  // The return matters here: every face is already handed back, and the steps below would add some
  // of them again.
  if (skins.empty()) {
    std::ranges::copy(closed, std::back_inserter(loose));
    return {};
  }
  std::ranges::copy_if(closed, std::back_inserter(loose),
                       [&](const VyrMatterLocator::Skin& own) { return !parting.Contains(own.face->GetTag()); });
  // Runs on the skins that are left, so a wall between two dropped regions counts as bounding
  // nothing and gives one sheet.
  walls.AppendOthers(bounding, loose);
  return skins;
}

// Starts from the largest region that looks outwards, which is void, and changes between void and
// matter across each face: the next region is matter, the one behind it void again. Pointers into
// skins are held throughout, so the vector must not grow or shrink meanwhile.
void VyrTopLumpFromShells::DropVoids(std::vector<Skin>& skins) {
  std::unordered_map<const VyrFace*, std::vector<Skin*>> beside;
  Skin* outside = nullptr;
  for (Skin& skin : skins) {
    for (const VyrMatterLocator::Skin& side : skin.faces) beside[side.face].push_back(&skin);
    // Between faces that lie on each other it may look like the one around all, too.
    if (skin.look == -1 && (!outside || skin.box.Volume() > outside->box.Volume())) outside = &skin;
  }
  // Without a region around all there is no start, and the skins keep their looks.
  if (!outside) return;
  std::unordered_map<const Skin*, bool> areVoid{{outside, true}};
  std::vector<Skin*> known{outside};
  for (std::size_t i = 0; i < known.size(); ++i) {
    for (const VyrMatterLocator::Skin& side : known[i]->faces) {
      for (Skin* const next : beside[side.face]) {
        // The first answer for a region stands, as emplace does not overwrite, and a region enters
        // the list once. The list grows during the walk, which is why it is walked by index.
        if (areVoid.emplace(next, !areVoid[known[i]]).second) known.push_back(next);
      }
    }
  }
  // Regions that the walk did not reach keep their looks.
  for (Skin* const skin : known) {
    if (areVoid[skin]) skin->look = 0;
  }
}

// Counts how many skins lie around each one: an even depth is an outer skin, an odd depth a
// cavity. Of three boxes one inside the other, the largest has depth 0, the middle one 1 and
// becomes its cavity, and the smallest 2, which makes it a solid of its own.
std::vector<std::vector<int>> VyrTopLumpFromShells::Nest(std::vector<Skin>& skins) {
  std::vector<VyrMathBox> boxes;
  for (const Skin& skin : skins) boxes.push_back(skin.box);
  const VyrBoxTree tree(boxes);
  std::vector<std::optional<VyrMatterLocator>> locators(skins.size());
  const auto isAround = [&](int outer, const Skin& inner) {
    // A locator is built at the first question about its skin and then kept, so skins without
    // candidates cost nothing.
    if (!locators[outer]) {
      std::vector<VyrMatterLocator::Skin> faces = skins[outer].faces;
      // Multiplying by the look, which is 1 or -1 for the skins that get here, makes them all face
      // alike, so that -1 from Locate means inside for each.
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
    // Sorting makes the outcome independent of the walk through the tree: of two boxes of equal
    // volume the lower number wins.
    std::sort(candidates.begin(), candidates.end());
    int depth = 0, around = -1;
    for (const int outer : candidates) {
      if (outer == i || !isAround(outer, skins[i])) continue;
      ++depth;
      // The container with the smallest box is the one directly around, and it gets the cavity.
      if (around < 0 || boxes[outer].Volume() < boxes[around].Volume()) around = outer;
    }
    skins[i].isOuter = depth % 2 == 0;
    // An odd depth means that at least one container was found, so around is a valid number here.
    if (!skins[i].isOuter) cavities[around].push_back(i);
  }
  return cavities;
}

VyrShell* VyrTopLumpFromShells::MakeShell(VyrBody* into, const std::vector<VyrMatterLocator::Skin>& faces, int location,
                                          bool turned) const {
  VyrShell* const shell = into->CreateShell(location);
  // The shell is new but takes the same face objects; turning changes just the senses with which
  // it uses them.
  for (const auto& [face, sense] : faces) shell->AddCell(face, static_cast<short>(turned ? -sense : sense));
  return shell;
}

VyrTopLumpFromShells* VyrCreateTopLumpFromShells(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body) {
  // Gives null if the factory or the body is missing; data is passed on untested.
  if (VyrIsMissing({factory, body})) return nullptr;
  return new VyrTopLumpFromShells(factory, data, body);
}
