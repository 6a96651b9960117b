#include "VyrClosedTrim.h"

#include <algorithm>
#include <utility>

#include "VyrBody.h"
#include "VyrCellGroups.h"
#include "VyrDomainCuts.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeOnSurface.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrFaceTree.h"
#include "VyrJointSides.h"
#include "VyrPCurve.h"
#include "VyrPackSide.h"
#include "VyrSheetSide.h"
#include "VyrShell.h"
#include "VyrSide.h"
#include "VyrSurface.h"
#include "VyrTagTable.h"
#include "VyrTolerance.h"

namespace {
VyrListPtrVyrShell GetShells(const VyrBody& body) {
  VyrListPtrVyrShell shells;
  for (VyrDomain* const domain : VyrDomainsOf(&body)) {
    if (domain->GetTypeId() == VyrShell::kTypeId) shells.Append(static_cast<VyrShell*>(domain));
  }
  return shells;
}

bool IsClosed(const VyrBody& body) {
  const VyrListPtrVyrShell shells = GetShells(body);
  return shells.Size() > 0 && shells.Size() == body.GetNbDomains() &&
         std::ranges::all_of(shells, [](VyrShell* shell) { return !VyrFaceTree::GetFreeBorder(*shell).Size(); });
}

// Edges at which more than two faces meet, in the order of the faces.
VyrListPtrVyrCell FindCrowdedEdges(const VyrListPtrVyrCell& faces) {
  struct Count {
    int faces = 0, last = 0;  // the last one by its place
  };
  VyrListPtrVyrCell crowded;
  VyrTagMap<Count> counts;
  for (int i = 1; i <= faces.Size(); ++i) {
    for (const VyrUse& loop : faces[i]->GetUses()) {
      for (const VyrUse& use : loop.held->GetUses()) {
        if (use.held->GetDimension() != 1) continue;
        Count& count = counts[use.held->GetTag()];
        if (std::exchange(count.last, i) != i && ++count.faces == 3) crowded.Append(static_cast<VyrCell*>(use.held));
      }
    }
  }
  return crowded;
}

// From the middle of an edge into a face: to both sides of what lies inside it, from its border to one.
struct WayAcross {
  VyrFace* face;
  VyrSurParam from;
  VyrMathVector across;
};

void AddWays(VyrFace* face, VyrEdge* edge, std::vector<WayAcross>& ways) {
  VyrPCurve* const pcurve = edge->GetCurve()->GetPCurve(face->GetSurface());
  if (!pcurve) return;
  const VyrEdgeOnSurface there(edge, pcurve);
  const VyrMathPoint2D uv = there.EvalUV(0.5);
  const VyrSurParam at(uv.GetX(), uv.GetY(), face->GetSurface());
  if (edge->IsBounding(face)) {
    const auto into = VyrJointSides::FindWayInto(*face, *edge, face->GetSurface()->EvalPoint(at));
    if (into) ways.push_back({face, at, *into});
    return;
  }
  VyrMathVector normal;
  VyrCrvEvalLocal local;
  if (VyrLocateInFace(face, at).position != -1 || !face->EvalNormal(at, normal)) return;
  pcurve->EvalAt(there.GetParam(0.5), 1, local);
  for (const double sense : {1.0, -1.0}) ways.push_back({face, at, (normal ^ local.d1) * sense});
}

// Whether the faces lie on one side of another shell before an edge that lies on them, and on the other side behind it.
// `getSide` answers 0 for places that are not clear of the shell.
template <class GetSide>
bool IsCrossed(const VyrListPtrVyrCell& faces, VyrEdge* edge, GetSide getSide) {
  std::vector<WayAcross> ways;
  for (VyrCell* const face : faces) AddWays(static_cast<VyrFace*>(face), edge, ways);
  const double clear = VyrPackSide::kClear * edge->GetTolerance().GetResolution(), farthest = edge->GetLength() / 2;
  for (double step = 2 * clear; step < farthest; step *= 2) {
    int before = 0, behind = 0;
    for (WayAcross& way : ways) {
      if (way.across.Normalize() == 0) continue;
      const VyrSurParam at = VyrStepOnSurface(way.face->GetSurface(), way.from, way.across * step);
      const VyrMathPoint beside = way.face->GetSurface()->EvalPoint(at);
      if (VyrLocateInFace(way.face, at).position == 1) continue;
      const int side = getSide(beside, clear);
      if (side != 0) ++(side < 0 ? before : behind);
    }
    if (before && behind) return true;
    if (before + behind > 1) return false;
  }
  return false;
}

short FindSide(const VyrMatterLocator& matter, const VyrListPtrVyrCell& faces, const VyrListPtrVyrCell& idleEdges) {
  const auto getSide = [&](const VyrMathPoint& at, double clear) {
    return matter.IsNearSkin(at, clear) ? 0 : matter.TryToLookFrom(at);
  };
  const auto isCrossed = [&](VyrCell* edge) { return IsCrossed(faces, static_cast<VyrEdge*>(edge), getSide); };
  if (std::ranges::any_of(idleEdges, isCrossed)) return VyrSideUnknown;
  return VyrPackSide::FindAgainst(matter, faces);
}

// What passes through a window of a sheet may be cut beside that, and lies on both sides.
short FindSide(const VyrListPtrVyrShell& sheets, const VyrListPtrVyrCell& faces, const VyrListPtrVyrCell& idleEdges) {
  const auto isCrossed = [&](VyrCell* edge) {
    return std::ranges::any_of(sheets, [&](const VyrShell* sheet) {
      const auto getSide = [&](const VyrMathPoint& at, double) { return VyrFindSideOfSheet(*sheet, at); };
      return IsCrossed(faces, static_cast<VyrEdge*>(edge), getSide);
    });
  };
  return std::ranges::any_of(idleEdges, isCrossed) ? VyrSideUnknown : VyrFindSideOfSheets(sheets, faces);
}
}  // namespace

VyrClosedTrim::VyrClosedTrim(const VyrBody* first, const VyrBody* second, int side1, int side2, bool keepsCommon)
    : bodies_{first, second}, sides_{static_cast<short>(side1), static_cast<short>(side2)}, keepsCommon_(keepsCommon) {}

bool VyrClosedTrim::IsClosed(int operand) {
  std::optional<bool>& isClosed = isClosed_[operand - 1];
  if (!isClosed) isClosed = ::IsClosed(*bodies_[operand - 1]);
  return *isClosed;
}

bool VyrClosedTrim::AreClosed(const VyrBody& first, const VyrBody& second) {
  return ::IsClosed(first) && ::IsClosed(second);
}

bool VyrClosedTrim::KeepsCommon(short sense) {
  return std::abs(sense) == 1 && IsAnyClosed() ? (sense == 1) == (sides_[0] == sides_[1]) : keepsCommon_;
}

short VyrClosedTrim::FindSide(const VyrListPtrVyrCell& faces, const VyrListPtrVyrCell& idleEdges, int operand,
                              bool isPartedOff) {
  if (isPartedOff && !AreClosed()) return VyrSideUnknown;
  return FindSideAgainst(2 - operand, faces, idleEdges);
}

short VyrClosedTrim::FindSideNearby(const VyrListPtrVyrCell& faces, int operand, int& doubt) {
  short side = FindSideAgainst(2 - operand, faces, {});
  double clear = VyrPackSide::kClear;
  for (doubt = 0; side == VyrSideUnknown && clear > 1; ++doubt) {
    clear /= 2;
    side = VyrPackSide::FindAgainst(*matter_[2 - operand], faces, clear);
  }
  return side;
}

const VyrMatterLocator& VyrClosedTrim::GetMatter(int body) {
  if (!matter_[body]) {
    const VyrListPtrVyrShell shells = GetShells(*bodies_[body]);
    matter_[body].emplace(shells);
    if (shells.Size() > 1) layers_[body].emplace(shells);
  }
  return *matter_[body];
}

bool VyrClosedTrim::IsClearInMiddle(const VyrFace& face, int operand) {
  VyrSurParam inner;
  return face.GetInnerParam(inner) &&
         !GetMatter(2 - operand)
              .IsNearSkin(face.GetRepresentativePoint(), VyrPackSide::kClear * face.GetTolerance().GetResolution());
}

short VyrClosedTrim::FindSideAgainst(int body, const VyrListPtrVyrCell& cells, const VyrListPtrVyrCell& idleEdges) {
  if (!IsClosed(body + 1)) return ::FindSide(GetShells(*bodies_[body]), cells, idleEdges);
  const short side = ::FindSide(GetMatter(body), cells, idleEdges);
  const short among = side != VyrSideUnknown && layers_[body] ? layers_[body]->FindSide(cells) : VyrSideUnknown;
  return among != VyrSideUnknown ? among : side;
}

// The disconnected shells of both bodies, on the way to a closed result.
class VyrClosedTrim::CutShells {
public:
  CutShells(VyrClosedTrim& trim, const VyrListPtrVyrShell& first, const VyrListPtrVyrShell& second) : trim_(trim) {
    for (const int operand : {1, 2}) {
      for (const VyrShell* const shell : operand == 1 ? first : second) {
        if (VyrDomainCuts* const cuts = VyrDomainCuts::Get(shell)) all_.push_back({cuts, shell, operand});
      }
    }
    for (const Cuts& cuts : all_) ofShell_[cuts.shell] = &cuts;
  }

  void PlaceRest() {
    std::vector<std::pair<VyrDomainCuts::Pack*, const Cuts*>> narrow;
    for (const Cuts& cuts : all_) {
      for (VyrDomainCuts::Pack& pack : cuts.ofShell->GetPacks()) {
        const bool isTold = pack.position != VyrSideUnknown && !(pack.isDoubtful && trim_.AreClosed());
        if (!isTold && !FindSide(cuts, pack)) narrow.emplace_back(&pack, &cuts);
      }
    }
    for (const auto& [pack, cuts] : narrow) PlaceByBorder(*pack, *cuts);
  }
  // Whether the cut ends inside a pack that passes from one side of the other body to the other one.
  bool IsAnyCrossed() const {
    return std::ranges::any_of(all_, [&](const Cuts& cuts) {
      return std::ranges::any_of(cuts.ofShell->GetPacks(), [&](const VyrDomainCuts::Pack& pack) {
        return pack.position != 0 && HasBorder(pack, cuts) && !cuts.ofShell->IsPartedOff(pack) &&
               LiesOnBothSides(pack, cuts);
      });
    });
  }
  // Along edges where the other body runs out to nothing, the angle between its faces is 0 or a whole turn by rounding.
  void PlaceApartByMatter() {
    for (const Cuts& cuts : all_) {
      for (VyrDomainCuts::Pack& pack : cuts.ofShell->GetPacks()) {
        if (pack.position == 0 || pack.position == VyrSideUnknown) continue;
        const short side = trim_.FindSide(pack.cells, {}, cuts.operand, cuts.ofShell->IsPartedOff(pack));
        if (side != VyrSideUnknown) pack.position = side;
      }
    }
  }
  // A region may lie on the other body where that has more in one piece, which lies beside this one as a whole. Those
  // come first at which the result is open all round: others may be right already, and look wrong because of them.
  void PlaceCommonByBorder() {
    for (const int doubt : {0, 1, 2}) {
      for (const Cuts& cuts : all_) {
        for (VyrDomainCuts::Pack& pack : cuts.ofShell->GetPacks()) {
          if (pack.position == 0 && HasBorder(pack, cuts) && GetDoubt(pack, cuts) <= doubt) PlaceByBorder(pack, cuts);
        }
      }
    }
  }
  bool IsResultClosed() const {
    return std::ranges::none_of(all_, [&](const Cuts& cuts) {
      return std::ranges::any_of(cuts.ofShell->GetBarriers(), [&](const VyrCell* cell) { return IsOpenAt(cell); });
    });
  }

private:
  struct Cuts {
    VyrDomainCuts* ofShell;
    const VyrShell* shell;
    int operand;
  };

  // False for a pack too narrow for a place of its own.
  bool FindSide(const Cuts& cuts, VyrDomainCuts::Pack& pack) {
    const bool isPartedOff = cuts.ofShell->IsPartedOff(pack);
    const short told = pack.position;
    pack.position = trim_.FindSide(pack.cells, VyrDomainCuts::GetIdleEdges(*cuts.shell), cuts.operand, isPartedOff);
    if (pack.position != VyrSideUnknown) return true;
    if (trim_.AreClosed() && HasBorder(pack, cuts)) {
      // What is hardly clear of the other body lies on one side of it all the same.
      constexpr int kBeyondResolution = 3;
      int doubt = 0;
      pack.position = trim_.FindSideNearby(pack.cells, cuts.operand, doubt);
      if (doubt > kBeyondResolution) pack.position = VyrSideUnknown;
      return pack.position != VyrSideUnknown;
    }
    pack.position = told;
    // Of a closed body that a sheet parts each piece is on one side, too.
    return told != VyrSideUnknown || !trim_.IsClosed(cuts.operand) || !HasBorder(pack, cuts);
  }
  bool LiesOnBothSides(const VyrDomainCuts::Pack& pack, const Cuts& cuts) const {
    bool isBefore = false, isBehind = false;
    for (VyrCell* const face : pack.cells) {
      // Those whose middle lies along the other body are left out: to look for a clear place all over them takes long.
      if (!trim_.IsClearInMiddle(*static_cast<VyrFace*>(face), cuts.operand)) continue;
      const short side = trim_.FindSide({face}, {}, cuts.operand, true);
      isBefore = isBefore || side == -1;
      isBehind = isBehind || side == 1;
      if (isBefore && isBehind) return true;
    }
    return false;
  }
  // A spur of the cut has the pack on both sides.
  static bool IsBorder(const VyrCell* barrier, const VyrDomainCuts::Pack& pack, const Cuts& cuts) {
    VyrListPtrVyrCell faces;
    if (barrier->GetDimension() == 1) barrier->GetBoundedCells(nullptr, faces);
    return std::ranges::count_if(faces, [&](const VyrCell* face) { return cuts.ofShell->FindPack(face) == &pack; }) ==
           1;
  }
  static bool HasBorder(const VyrDomainCuts::Pack& pack, const Cuts& cuts) {
    return std::ranges::any_of(pack.barriers, [&](const VyrCell* cell) { return IsBorder(cell, pack, cuts); });
  }
  // Whether a common region may be the one that leaves the result open: 2 where that is not open all round. Of two that
  // lie on each other the one stays, 0, beyond which its own shell stays: it is turned as that is.
  int GetDoubt(const VyrDomainCuts::Pack& pack, const Cuts& cuts) const {
    int balance = 0;
    for (const VyrCell* const barrier : pack.barriers) {
      if (!IsBorder(barrier, pack, cuts)) continue;
      if (!IsOpenAt(barrier)) return 2;
      balance += GoesOn(barrier, pack, cuts) ? 1 : -1;
    }
    return balance > 0 ? 0 : 1;
  }
  // Whether more of the pack's own shell stays there.
  bool GoesOn(const VyrCell* barrier, const VyrDomainCuts::Pack& own, const Cuts& cuts) const {
    VyrListPtrVyrCell faces;
    barrier->GetBoundedCells(nullptr, faces);
    return std::ranges::any_of(faces, [&](const VyrCell* face) {
      const VyrDomainCuts::Pack* const pack = cuts.ofShell->FindPack(face);
      return pack && pack != &own && Stays(face);
    });
  }
  void PlaceByBorder(VyrDomainCuts::Pack& pack, const Cuts& cuts) const {
    pack.position = VyrSideUnknown;  // the border is judged without it
    int balance = 0;
    for (const VyrCell* const barrier : pack.barriers) {
      if (IsBorder(barrier, pack, cuts) && !IsOpenQuestion(barrier, pack, cuts)) balance += IsOpenAt(barrier) ? 1 : -1;
    }
    const short side = trim_.GetSide(cuts.operand);
    pack.position = balance > 0 ? side : static_cast<short>(-side);
  }
  // Whether the shell goes on there to a pack that has no place yet, either.
  bool IsOpenQuestion(const VyrCell* barrier, const VyrDomainCuts::Pack& own, const Cuts& cuts) const {
    VyrListPtrVyrCell faces;
    barrier->GetBoundedCells(nullptr, faces);
    return std::ranges::any_of(faces, [&](const VyrCell* face) {
      const VyrDomainCuts::Pack* const pack = cuts.ofShell->FindPack(face);
      return pack && pack != &own && pack->position == VyrSideUnknown;
    });
  }
  bool IsOpenAt(const VyrCell* barrier) const {
    VyrListPtrVyrCell faces;
    if (barrier->GetDimension() == 1) barrier->GetBoundedCells(nullptr, faces);
    return std::ranges::count_if(faces, [&](const VyrCell* face) { return Stays(face); }) % 2 != 0;
  }
  bool Stays(const VyrCell* face) const {
    for (const VyrUse& use : face->GetHolders()) {
      const Cuts* const cuts = ofShell_.Get(use.holder);
      const VyrDomainCuts::Pack* const pack = cuts ? cuts->ofShell->FindPack(face) : nullptr;
      if (pack && trim_.Stays(pack->position, pack->confusedSense, cuts->operand)) return true;
    }
    return false;
  }

  VyrClosedTrim& trim_;
  std::vector<Cuts> all_;
  VyrObjectTable<const Cuts*> ofShell_;
};

bool VyrClosedTrim::PlaceRest(const VyrListPtrVyrShell& first, const VyrListPtrVyrShell& second) {
  CutShells shells(*this, first, second);
  shells.PlaceRest();
  if (!AreClosed()) return true;
  if (shells.IsAnyCrossed()) return false;
  if (shells.IsResultClosed()) return true;
  shells.PlaceApartByMatter();
  if (shells.IsResultClosed()) return true;
  shells.PlaceCommonByBorder();
  hasPlacedCommon_ = true;
  return shells.IsResultClosed();
}

bool VyrClosedTrim::TurnsRound(const VyrListPtrVyrCell& ofSecond, const VyrListPtrVyrCell& ofFirst) {
  const bool isOneSide = sides_[0] != 0 && sides_[0] == sides_[1];
  if (isOneSide || !KnowsSides()) return false;
  if (!ofFirst.Size()) return sides_[0] > 0 && sides_[1] < 0;
  const short side1 = sides_[0] ? sides_[0] : FindSide(ofFirst, {}, 1, true);
  const short side2 = sides_[1] ? sides_[1] : FindSide(ofSecond, {}, 2, true);
  return side1 != side2 && side1 != VyrSideUnknown && side2 != VyrSideUnknown;
}

void VyrClosedTrim::Orient(const VyrListPtrVyrCell& cells, int ofFirst, const VyrCellGroups& groups,
                           VyrRawCollint& senses) {
  constexpr int kFree = 2;
  VyrListPtrVyrCell first;
  for (int i = 1; i <= ofFirst; ++i) first.Append(cells[i]);
  for (int group = 0; group < groups.Size(); ++group) {
    const std::vector<int>& places = groups[group];
    const bool followsFirst = places.front() <= ofFirst;
    VyrListPtrVyrCell all, ofSecond;
    for (const int i : places) {
      all.Append(cells[i]);
      if (i > ofFirst) ofSecond.Append(cells[i]);
    }
    if (!ofSecond.Size()) continue;
    if (!followsFirst) {
      if (!TurnsRound(ofSecond, first)) continue;
      for (const int i : places) {
        if (senses[i] != kFree) senses[i] = -senses[i];
      }
      continue;
    }
    // Where closed bodies only touch, or walls of one meet in the cut, their faces leave both senses open: one face of
    // each such part keeps its own.
    std::vector<std::pair<int, int>> kept;
    if (const VyrListPtrVyrCell crowded = KnowsSides() ? FindCrowdedEdges(all) : VyrListPtrVyrCell(); crowded.Size()) {
      const VyrCellGroups parts(all, crowded);
      for (int part = 0; part < parts.Size(); ++part) {
        const int front = places[parts[part].front() - 1];
        if (front > ofFirst && senses[front] != kFree) kept.emplace_back(front, senses[front]);
      }
    }
    for (const int i : places) {
      if (i > ofFirst) senses[i] = kFree;
    }
    const int turn = !kept.empty() && TurnsRound(ofSecond, first) ? -1 : 1;
    for (const auto& [face, sense] : kept) senses[face] = turn * sense;
  }
}
