#include "VyrMatterRegions.h"

#include <unordered_map>

#include "VyrBody.h"
#include "VyrCellWalk.h"
#include "VyrCutErrors.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrLump.h"
#include "VyrMathBox.h"
#include "VyrMatterLocator.h"
#include "VyrShell.h"
#include "VyrSpaceRegions.h"
#include "VyrTagTable.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrUnfinishedBody.h"
#include "VyrVolume.h"

namespace {

// A skin as a shell whose normals look into its region.
struct Shell {
  VyrShell* shell;
  bool isOuter;
  VyrMathPoint inside = {};  // of a void
  VyrMathBox box = {};       // when there are voids
  int around = -1;           // of a void: the outer shell of its region
};

// The faces that bound the solids now, each with the sense in which it looks into one.
class SidesOfMatter {
public:
  explicit SidesOfMatter(const std::vector<VyrBody*>& bodies) {
    for (const VyrBody* const body : bodies) {
      VyrListPtrVyrCell volumes;
      body->GetAllCells(volumes, 3);
      for (VyrCell* const volume : volumes) AddSides(static_cast<VyrVolume&>(*volume));
    }
  }

  // Whether a region lies on each side from which a face looks into a solid.
  template <class IsUsed>
  bool HaveRegions(IsUsed isUsed) const {
    return std::ranges::all_of(sides_, [&](const Side& side) {
      return std::abs(side.sense) == 1 ? isUsed(side.face, side.sense) : isUsed(side.face, 1) || isUsed(side.face, -1);
    });
  }

  // 1 when the region of a skin is matter, -1 when it is none; 0 when the skin knows nothing of some solid, or its
  // faces contradict each other.
  int LooksIntoMatter(const VyrSpaceRegions::Skin& skin) const {
    std::unordered_map<int, int> looks;  // by solids
    bool isMatter = false;
    for (const VyrSpaceRegions::Side& side : skin) {
      for (int at = last_.Get(side.face->GetTag()); at; at = sides_[at - 1].next) {
        const Side& own = sides_[at - 1];
        const int look = own.sense == side.sense ? 1 : -1;
        if (looks.try_emplace(own.solid, look).first->second != look) return 0;
        isMatter |= look == 1;
      }
    }
    if (isMatter) return 1;
    return looks.size() == solids_.size() ? -1 : 0;
  }
  // Calls `visit` with the number of each solid that the face bounds, and whether the face looks into it in this sense.
  template <class Visit>
  void VisitSolidsAt(const VyrSpaceRegions::Side& side, Visit visit) const {
    for (int at = last_.Get(side.face->GetTag()); at; at = sides_[at - 1].next) {
      visit(sides_[at - 1].solid, sides_[at - 1].sense == side.sense);
    }
  }
  const std::vector<VyrVolume*>& GetSolids() const { return solids_; }
  // Whether the skin has a face of the outer shell of a solid, and looks into that solid: then it goes round its
  // region.
  bool LooksInFromOutside(const VyrSpaceRegions::Skin& skin) const {
    return std::ranges::any_of(skin, [&](const VyrSpaceRegions::Side& side) {
      for (int at = last_.Get(side.face->GetTag()); at; at = sides_[at - 1].next) {
        if (sides_[at - 1].isOuter && sides_[at - 1].sense == side.sense) return true;
      }
      return false;
    });
  }
  bool DoesAnyLookIntoMatter(const VyrSpaceRegions::Skin& skin) const {
    return std::ranges::any_of(skin, [&](const VyrSpaceRegions::Side& side) {
      for (int at = last_.Get(side.face->GetTag()); at; at = sides_[at - 1].next) {
        if (sides_[at - 1].sense == side.sense) return true;
      }
      return false;
    });
  }

private:
  struct Side {
    const VyrCell* face;
    int solid;
    bool isOuter;  // of a solid without voids
    short sense;
    int next;  // of the same face in another solid, counted from 1
  };

  void AddSides(VyrVolume& volume) {
    constexpr short kImmersed = 2;
    const int solid = static_cast<int>(solids_.size());
    for (int i = 1; const VyrShell* const shell = volume.GetDomain(i); ++i) {
      if (shell->GetLocation() == kImmersed) continue;
      for (const VyrUse& use : shell->GetUses()) {
        int& last = last_[use.held->GetTag()];
        sides_.push_back({static_cast<const VyrCell*>(use.held), solid, volume.GetNbDomains() == 1, use.sense, last});
        last = static_cast<int>(sides_.size());
      }
    }
    solids_.push_back(&volume);
  }

  std::vector<VyrVolume*> solids_;
  std::vector<Side> sides_;
  VyrTagMap<int> last_;
};

class Matter {
public:
  explicit Matter(const VyrListPtrVyrBody& originals) {
    for (const VyrBody* const original : originals) original->GetAllCells(volumes_, 3);
  }

  bool IsAny() const { return volumes_.Size() > 0; }
  bool Holds(const VyrMathPoint& point) {
    if (locators_.empty()) {
      for (const VyrCell* const volume : volumes_) {
        VyrListPtrVyrShell shells;
        for (int i = 1; VyrShell* const shell = static_cast<const VyrVolume*>(volume)->GetDomain(i); ++i) {
          shells.Append(shell);
        }
        locators_.emplace_back(shells);
      }
    }
    return std::ranges::any_of(locators_, [&](const VyrMatterLocator& one) { return one.Locate(point) == -1; });
  }

private:
  VyrListPtrVyrCell volumes_;
  std::vector<VyrMatterLocator> locators_;  // once they are asked
};

// The smallest outer shell with the void inside; the region of a void is matter, so there is one.
void FindOuterShell(Shell& hollow, const std::vector<Shell>& shells) {
  for (std::size_t i = 0; i < shells.size(); ++i) {
    const Shell& outer = shells[i];
    if (!outer.isOuter || !outer.box.IsContaining(hollow.inside)) continue;
    if (hollow.around >= 0 && outer.box.Volume() >= shells[hollow.around].box.Volume()) continue;
    if (VyrMatterLocator({outer.shell}).Locate(hollow.inside) == -1) hollow.around = static_cast<int>(i);
  }
}

// Whether the region lies inside its skin.
bool Encloses(const VyrSpaceRegions::Skin& skin) {
  std::vector<VyrMatterLocator::Skin> faces;
  faces.reserve(skin.size());
  for (const VyrSpaceRegions::Side& side : skin) faces.push_back({side.face, side.sense});
  return VyrMatterLocator(std::move(faces)).LookFromAfar() == 1;
}

struct Region {
  VyrVolume* volume;
  std::vector<const VyrSpaceRegions::Skin*> skins;  // that of its outer shell first

  template <class Visit>
  void VisitSides(Visit visit) const {
    for (const VyrSpaceRegions::Skin* const skin : skins) std::ranges::for_each(*skin, visit);
  }
};

// The solids between faces, each of one region.
class RegionsOfMatter {
public:
  RegionsOfMatter(const std::vector<VyrBody*>& bodies, const VyrListPtrVyrBody& originals)
      : matter_(originals),
        sides_(bodies),
        faces_(FindFaces(bodies)),
        regions_(matter_.IsAny() ? faces_ : VyrListPtrVyrFace()) {
    for (const VyrSpaceRegions::Skin& skin : regions_.GetSkins()) {
      if (!IsMatter(skin)) continue;
      skins_.push_back(&skin);
      for (const VyrSpaceRegions::Side& side : skin) usedSides_[side.sense > 0].Insert(side.face->GetTag());
    }
    // Where two solids stay within the resolution of each other, the regions on both sides of a face may be taken for
    // one, or for none.
    const auto isUsed = [&](const VyrCell* face, short sense) { return IsUsed(face, sense); };
    if (!sides_.HaveRegions(isUsed)) throw VyrSubdPropagatePositionIntError(kVyrWiresDoNotMeet);
  }

  void AddVolumes(VyrBody* result, VyrKroJournalList& journal) const {
    const std::vector<Shell> shells = MakeShells(result);
    if (shells.empty()) return;
    VyrLump* const lump = result->CreateLump();
    std::vector<Region> made;
    for (std::size_t i = 0; i < shells.size(); ++i) {
      if (!shells[i].isOuter) continue;
      VyrVolume* const volume = result->CreateVolume();
      volume->AddDomain(shells[i].shell);
      Region& region = made.emplace_back(Region{volume, {skins_[i]}});
      for (std::size_t j = 0; j < shells.size(); ++j) {
        const Shell& hollow = shells[j];
        if (hollow.isOuter || hollow.around != static_cast<int>(i)) continue;
        hollow.shell->SetLocation(-1);
        volume->AddDomain(hollow.shell);
        region.skins.push_back(skins_[j]);
      }
      lump->AddCell(volume);
    }
    result->AddDomain(lump);
    Report(made, journal);
  }

  // Faces that bound none of the solids.
  void AddSheets(VyrBody* result) const {
    VyrListPtrVyrCell others;
    for (VyrFace* const face : faces_) {
      if (!IsUsed(face, 1) && !IsUsed(face, -1)) others.Append(face);
    }
    if (!others.Size()) return;
    VyrListPtrVyrDomain made;
    const std::unique_ptr<VyrTopToolsCreateDomains> maker(VyrCreateTopCreateDomains(result, others, {}, made, nullptr));
    maker->Run();
  }

private:
  static VyrListPtrVyrFace FindFaces(const std::vector<VyrBody*>& bodies) {
    VyrListPtrVyrFace faces;
    VyrTagSet known;
    for (const VyrBody* const body : bodies) {
      VyrWalkCells(*body, 2, [&](VyrCell* cell) {
        if (known.Insert(cell->GetTag())) faces.Append(static_cast<VyrFace*>(cell));
      });
    }
    return faces;
  }

  bool IsMatter(const VyrSpaceRegions::Skin& skin) {
    const int looks = sides_.LooksIntoMatter(skin);
    if (looks != 0) return looks == 1;
    VyrMathPoint inside;
    if (!regions_.GetPointBeside(skin, inside)) return false;
    // A sliver has no room for that point.
    return matter_.Holds(inside) || (sides_.DoesAnyLookIntoMatter(skin) && Encloses(skin));
  }

  // A solid falls into the regions that its faces look into, and into all that are reached from these through faces of
  // others.
  void Report(const std::vector<Region>& regions, VyrKroJournalList& journal) const {
    const int nbSolids = static_cast<int>(sides_.GetSolids().size());
    VyrTagMap<int> behind[2];  // by the senses of the faces that look into the region, counted from 1
    std::vector<std::vector<int>> pieces(nbSolids);
    for (int i = 0; i < static_cast<int>(regions.size()); ++i) {
      regions[i].VisitSides([&](const VyrSpaceRegions::Side& side) {
        behind[side.sense > 0][side.face->GetTag()] = i + 1;
        sides_.VisitSolidsAt(side, [&](int solid, bool looksIn) {
          if (looksIn && (pieces[solid].empty() || pieces[solid].back() != i)) pieces[solid].push_back(i);
        });
      });
    }
    std::vector<int> lastSolid(regions.size(), -1);
    for (int solid = 0; solid < nbSolids; ++solid) {
      std::vector<int>& own = pieces[solid];
      for (const int i : own) lastSolid[i] = solid;
      VyrListPtrVyrGeometry volumes;
      for (std::size_t at = 0; at < own.size(); ++at) {
        volumes.Append(regions[own[at]].volume);
        regions[own[at]].VisitSides([&](const VyrSpaceRegions::Side& side) {
          bool isOwn = false;
          sides_.VisitSolidsAt(side, [&](int other, bool) { isOwn |= other == solid; });
          const int next = behind[side.sense < 0].Get(side.face->GetTag()) - 1;
          if (isOwn || next < 0 || lastSolid[next] == solid) return;
          lastSolid[next] = solid;
          own.push_back(next);
        });
      }
      if (volumes.Size()) journal.ReportModification({sides_.GetSolids()[solid]}, volumes);
    }
  }

  bool IsUsed(const VyrCell* face, short sense) const { return usedSides_[sense > 0].Contains(face->GetTag()); }

  std::vector<Shell> MakeShells(VyrBody* result) const {
    std::vector<Shell> shells;
    for (const VyrSpaceRegions::Skin* const skin : skins_) {
      Shell& shell =
          shells.emplace_back(Shell{result->CreateShell(1), sides_.LooksInFromOutside(*skin) || Encloses(*skin)});
      if (!shell.isOuter) regions_.GetPointBeside(*skin, shell.inside);
      for (const VyrSpaceRegions::Side& side : *skin) shell.shell->AddCell(side.face, side.sense);
    }
    if (std::ranges::all_of(shells, &Shell::isOuter)) return shells;
    for (Shell& shell : shells) shell.shell->GetBoundingBox(shell.box);
    for (Shell& shell : shells) {
      if (!shell.isOuter) FindOuterShell(shell, shells);
    }
    return shells;
  }

  Matter matter_;
  const SidesOfMatter sides_;
  const VyrListPtrVyrFace faces_;
  const VyrSpaceRegions regions_;
  std::vector<const VyrSpaceRegions::Skin*> skins_;  // of matter
  VyrTagSet usedSides_[2];
};

}  // namespace

VyrBody* VyrMakeMatterRegions(const std::vector<VyrBody*>& bodies, const VyrListPtrVyrBody& originals,
                              VyrKroJournalList& journal) {
  VyrUnfinishedBody result(originals[1]->GetFactory());
  const RegionsOfMatter regions(bodies, originals);
  regions.AddVolumes(result.Get(), journal);
  regions.AddSheets(result.Get());
  for (const VyrBody* const body : bodies) {
    for (int i = 1; VyrDomain* const domain = body->GetDomain(i); ++i) {
      if (domain->GetDimension() < 2) result.Get()->AddDomain(domain);
    }
  }
  return result.Keep();
}
