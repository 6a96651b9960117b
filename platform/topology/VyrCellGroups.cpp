/*
 * Sorts a list of cells into groups that hang together across common borders, barriers excepted,
 * and gives the faces of a group senses of 1 or -1 that fit each other. The constructor does the
 * grouping and leaves tables by position in the list, counted from 1, on which the rest relies.
 * Orient hands a group to Fitting, which spreads known senses over shared edges. TurnAcross and
 * TurnWhereMoreMet correct senses afterwards by turning whole parts. A cell named twice counts by
 * its first place.
 */
#include "VyrCellGroups.h"

#include <deque>

#include "VyrBoundedWalk.h"
#include "VyrCrvLimits.h"
#include "VyrCutErrors.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrMathConstants.h"
#include "VyrMathPoint.h"
#include "VyrMathVector.h"
#include "VyrSurface.h"
#include "VyrUnitedSets.h"

// Each border remembers the first cell that reached it, and later cells there are united with that
// one, so no pairs of cells are compared. Null entries stay outside the groups, with -1 in
// groupOf_.
VyrCellGroups::VyrCellGroups(const VyrListPtrVyrCell& cells, const VyrListPtrVyrCell& barriers)
    : cells_(cells), barriers_(barriers) {
  constexpr int kJoinsNothing = -1;
  FindKnownFaces();
  const VyrFaceNeighbours* const known = known_ ? &known_->GetNeighbours() : nullptr;
  const int count = cells.Size();
  VyrUnitedSets connected(count + 1);  // told by their first cells
  std::vector<int> knownJoints(known ? known->GetNbBorders() + 1 : 0);
  VyrObjectTable<int> joints;  // the first cell at each border
  // Borders numbered by the known shell sit in a plain array, the others, whose number is 0, in a
  // table. An entry of 0 means that no cell has reached the border yet.
  const auto getJoint = [&](const VyrCell* border) -> int& {
    const int number = known ? known->FindBorder(border) : 0;
    return number ? knownJoints[number] : joints[border];
  };
  int present = 0;  // what tells the set of the cell that is looked at
  const auto join = [&](int& joint, int cell) {
    if (joint == kJoinsNothing) return;
    if (joint == 0) {
      joint = cell;
      return;
    }
    // The lower position is handed over as the first of the set. The braces matter: given a list,
    // std::minmax returns copies, while two plain arguments would give references, one of them to
    // a temporary.
    const auto [first, other] = std::minmax({present, connected.Find(joint)});
    connected.Unite(first, other);
    present = first;
  };
  // Marked before the cells are walked, so that join never stores a cell there.
  for (const VyrCell* const barrier : barriers) getJoint(barrier) = kJoinsNothing;
  first_.resize(count + 1);
  for (int i = 1, face = 0; i <= count; ++i) {
    if (!cells[i]) continue;
    if (known) face = known->FindFace(cells[i], face + 1);
    int& place = face ? knownPlaces_[face] : places_[cells[i]];
    if (place == 0) place = i;
    first_[i] = place;
    // A cell named again joins its first place without another walk over its border. For the list
    // A, B, A first_ holds 1, 2, 1.
    if (place != i) {
      connected.Unite(place, i);
      continue;
    }
    // The cell starts as its own set, and join moves present along as sets merge, which spares
    // looking up its set again at each border.
    present = i;
    if (face) {
      for (const int border : known->GetBordersOf(face)) join(knownJoints[border], i);
    } else {
      WalkBorder(cells[i], [&](const VyrCell* border, short) { join(getJoint(border), i); });
    }
  }

  groupOf_.assign(count + 1, -1);
  rank_.resize(count + 1);
  std::vector<int> sizes;
  for (int i = 1; i <= count; ++i) {
    if (!cells[i]) continue;
    // Relies on Find giving the lowest position of a set, so that groupOf_[first] is filled before
    // the later members read it. With 1 and 3 of four cells joined, the groups are 0, 1, 0, 2 and
    // the ranks 0, 0, 1, 0.
    const int first = connected.Find(i);
    if (first == i) sizes.push_back(0);
    groupOf_[i] = first == i ? static_cast<int>(sizes.size()) - 1 : groupOf_[first];
    rank_[i] = sizes[groupOf_[i]]++;
  }
  groups_.resize(sizes.size());
  for (int group = 0; group < Size(); ++group) groups_[group].reserve(sizes[group]);
  for (int i = 1; i <= count; ++i) {
    if (cells[i]) groups_[groupOf_[i]].push_back(i);
  }
}

// Some of the faces tell the shell from which most of them come.
void VyrCellGroups::FindKnownFaces() {
  constexpr int kMany = 256, kAsked = 8, kRoom = 8;
  const int count = cells_.Size();
  if (count < kMany) return;
  for (int k = 0; k < kAsked; ++k) {
    // The samples are spread evenly: for 1000 cells the step is 999 / 7 = 142, so places 1, 143
    // and so on up to 995 are asked.
    const VyrCell* const cell = cells_[1 + (count - 1) / (kAsked - 1) * k];
    if (!cell || !cell->IsFrozen() || cell->GetDimension() != 2) continue;
    const std::shared_ptr<const VyrFaceTree> tree = VyrFaceTree::FindLargest(*cell);
    // The array of places is as long as the shell is large, so one of eight times the list or more
    // is refused. For 300 cells, 2399 faces still pass and 2400 do not.
    const bool isWorthIt = tree && tree->GetNbFaces() / kRoom < count;
    if (isWorthIt && (!known_ || tree->GetNbFaces() > known_->GetNbFaces())) known_ = tree;
  }
  if (known_) knownPlaces_.resize(known_->GetNbFaces() + 1);
}

// Gives the first position in the list. A face of the known shell that the list does not name
// gives 0.
int VyrCellGroups::FindPlace(const VyrCell* cell) const {
  const int face = known_ ? known_->GetNeighbours().FindFace(cell) : 0;
  return face ? knownPlaces_[face] : places_.Get(cell);
}

// ---- Orientation

// The faces of one group that have no sense yet, with those beside them. What is given on both sides sets no condition.
class VyrCellGroups::Fitting {
public:
  Fitting(const VyrCellGroups& groups, int group, const std::vector<int>& free, VyrRawCollint& senses,
          const VyrRawCollint& looks);
  void Run();

private:
  // One use that a face makes of a border cell, in a list of all uses of that one.
  struct Use {
    int cell, border;
    int next;  // -1 for the last
    short side;
  };
  struct Border {
    const VyrCell* cell;
    int first = -1, last = -1, count = 0;
  };
  void ReadBorder(int cell, VyrTagMap<int>& numbers);
  std::vector<Use> SortAround(const Border& edge) const;
  std::vector<Use> SortAround(const Border& edge, double away) const;
  // 1 or -1 where two faces had senses together before, else 0.
  int GetFormerTurn(int face, int other) const;
  bool IsGiven(int cell) const { return given_[groups_.rank_[cell]]; }

  void SpreadAll();
  // Over the edges of one face.
  void Spread(int cell);
  void Place(int cell, int sense);
  void Fit(const Use& from, const Use& to);
  // At an edge of three or more faces. False when all there have their places.
  bool PlaceNextAt(const Border& border);

  const VyrCellGroups& groups_;
  VyrRawCollint& senses_;
  const VyrRawCollint& looks_;
  std::vector<int> members_;
  // Kept apart from the senses, which fill up during the run: only two faces given by the caller
  // may disagree across an edge.
  std::vector<bool> given_;  // by rank in the group
  std::vector<Use> uses_;    // face after face
  // Begin and end in uses_ for each face, by rank in the group.
  std::vector<std::pair<int, int>> usesOf_;
  std::vector<Border> borders_;
  std::deque<int> open_;            // placed, but not those beside them
  // These point into borders_, which grows only in the constructor, so they stay valid during the
  // run.
  std::deque<const Border*> ties_;  // edges of three or more faces, for what is left
};

VyrCellGroups::Fitting::Fitting(const VyrCellGroups& groups, int group, const std::vector<int>& free,
                                VyrRawCollint& senses, const VyrRawCollint& looks)
    : groups_(groups),
      senses_(senses),
      looks_(looks),
      members_(free),
      given_(groups[group].size()),
      usesOf_(groups[group].size()) {
  // When more than half are free, as with 6 of 10, the whole group is taken and the search for
  // neighbours is saved.
  if (2 * free.size() > groups[group].size()) {
    members_ = groups[group];
    std::erase_if(members_, [&](int i) { return groups.IsNamedAgain(i); });
  } else {
    for (const int i : free) {
      // Goes up from each border to the cells above it. FindPlace leaves out those not in the
      // list, and the comparison of groups those that only a barrier separates from this one.
      WalkBorder(groups.cells_[i], [&](const VyrCell* border, short) {
        for (const VyrUse& use : border->GetHolders()) {
          for (const VyrUse& upper : use.holder->GetHolders()) {
            if (upper.holder->GetRole() != VyrTopology::kCell) continue;
            const int beside = groups.FindPlace(static_cast<const VyrCell*>(upper.holder));
            if (beside && groups.groupOf_[beside] == group) members_.push_back(beside);
          }
        }
      });
    }
    std::sort(members_.begin(), members_.end());
    members_.erase(std::unique(members_.begin(), members_.end()), members_.end());
  }
  VyrTagMap<int> numbers;  // of borders, from 1: what hangs together is of one factory
  constexpr int kJoinsNothing = -1;
  for (const VyrCell* const barrier : groups.barriers_) {
    // Tags tell borders apart only within one factory. A barrier from another one could otherwise
    // shut out a border that has the same tag.
    if (barrier->GetFactory() == groups.cells_[free.front()]->GetFactory()) numbers[barrier->GetTag()] = kJoinsNothing;
  }
  constexpr std::size_t kMostlySides = 3;
  uses_.reserve(kMostlySides * members_.size());
  borders_.reserve(kMostlySides * members_.size() / 2 + 1);
  for (const int i : members_) {
    // Noted before Run, which writes into the same senses.
    given_[groups.rank_[i]] = senses[i] != 0;
    std::pair<int, int>& uses = usesOf_[groups.rank_[i]];
    uses.first = static_cast<int>(uses_.size());
    ReadBorder(i, numbers);
    uses.second = static_cast<int>(uses_.size());
  }
}

void VyrCellGroups::Fitting::ReadBorder(int cell, VyrTagMap<int>& numbers) {
  WalkBorder(groups_.cells_[cell], [&](const VyrCell* border, short side) {
    // A new border has 0 here and gets its number, counted from 1. A barrier is negative and its
    // uses are left out, so no sense is carried across it.
    int& number = numbers[border->GetTag()];
    if (number < 0) return;
    if (number == 0) {
      borders_.push_back({border});
      number = static_cast<int>(borders_.size());
    }
    // Looked up after push_back, which may move the borders.
    Border& joint = borders_[number - 1];
    const int use = static_cast<int>(uses_.size());
    uses_.push_back({cell, number - 1, -1, side});
    (joint.count++ == 0 ? joint.first : uses_[joint.last].next) = use;
    joint.last = use;
  });
}

// Faces that leave the edge with one tangent are told apart farther away. Empty where nothing tells them.
std::vector<VyrCellGroups::Fitting::Use> VyrCellGroups::Fitting::SortAround(const Border& border) const {
  const double length = static_cast<const VyrEdge*>(border.cell)->GetLength();
  // Starts with the directions at the edge itself, then steps 0.1, 1 and 10 percent of its length
  // into the faces until one distance tells them all apart.
  for (const double ratio : {0.0, 0.001, 0.01, 0.1}) {
    const std::vector<Use> sorted = SortAround(border, ratio * length);
    if (!sorted.empty()) return sorted;
  }
  return {};
}

// By the angles at which the middle of the edge sees the faces at a distance, or they leave it.
std::vector<VyrCellGroups::Fitting::Use> VyrCellGroups::Fitting::SortAround(const Border& border, double away) const {
  const auto* const edge = static_cast<const VyrEdge*>(border.cell);
  const VyrEdgeCurve* const curve = edge->GetCurve();
  if (!curve) return {};
  VyrCrvParam middle;
  middle.SetParam(0.5, edge->GetLimits());
  VyrMathVector along, first, second;
  if (!edge->GetTangent(middle, along)) return {};
  const VyrMathPoint place = curve->EvalPoint(middle);
  std::vector<std::pair<double, Use>> around;
  for (int k = border.first; k >= 0; k = uses_[k].next) {
    const Use& use = uses_[k];
    const auto* const face = static_cast<const VyrFace*>(groups_.cells_[use.cell]);
    VyrSurParam at;
    VyrMathVector normal;
    // A single face that cannot be placed spoils the ring, so the result is empty and not a
    // partial order.
    if (std::abs(use.side) != 1 || !face->GetSurface() || !face->GetSurface()->GetParam(place, at)) return {};
    if (!face->EvalNormal(at, normal)) return {};
    // The product lies in the face and square to the edge, and the side makes it point into the
    // face. A normal along z, an edge along x and side 1 give y.
    VyrMathVector inwards = (normal ^ along) * use.side;
    if (away > 0) {
      // The edge lies within the resolution of each surface, which may be farther than that.
      const VyrMathPoint start = face->GetSurface()->EvalPoint(at);
      if (!face->GetSurface()->GetParam(start + inwards * away, at)) return {};
      inwards = face->GetSurface()->EvalPoint(at) - start;
    }
    // The first face sets the zero direction, and the angles are counted about the tangent of the
    // edge.
    if (around.empty()) first = inwards, second = along ^ first;
    around.emplace_back(std::atan2(inwards * second, inwards * first), use);
  }
  std::ranges::stable_sort(around, {}, &std::pair<double, Use>::first);
  constexpr double kTangent = 1e-4;
  std::vector<Use> sorted;
  for (std::size_t i = 0; i < around.size(); ++i) {
    // The ring closes, so the last face is compared with the first one a full turn on. Faces at 0,
    // 90, 180 and -90 degrees are sorted as -90, 0, 90, 180, and the last gap is 270 - 180 = 90.
    const double next = i + 1 < around.size() ? around[i + 1].first : around[0].first + Vyr2PI;
    if (next - around[i].first < kTangent) return {};
    sorted.push_back(around[i].second);
  }
  return sorted;
}

// Equal absolute values in looks mean that the faces belonged together, and the signs how they
// were turned: 3 and 3 give 1, 3 and -3 give -1, 3 and 4 give 0.
int VyrCellGroups::Fitting::GetFormerTurn(int face, int other) const {
  if (!looks_.Size() || looks_[face] == 0 || std::abs(looks_[face]) != std::abs(looks_[other])) return 0;
  return looks_[face] == looks_[other] ? 1 : -1;
}

void VyrCellGroups::Fitting::Run() {
  for (const int i : members_) {
    if (IsGiven(i)) open_.push_back(i);
  }
  // Given senses spread first, so that free faces follow them. A face not reached this way starts
  // with 1 and spreads in its turn.
  SpreadAll();
  for (const int i : members_) {
    if (senses_[i]) continue;
    Place(i, 1);
    SpreadAll();
  }
}

// One face at a time: what hangs together with it comes first.
void VyrCellGroups::Fitting::SpreadAll() {
  while (!open_.empty() || !ties_.empty()) {
    // Edges of three or more faces wait until no ordinary edge is left to follow, since a pair of
    // faces leaves no choice. Such an edge stays in front until PlaceNextAt finds nothing more to
    // place there.
    if (!open_.empty()) {
      const int next = open_.front();
      open_.pop_front();
      Spread(next);
    } else if (!PlaceNextAt(*ties_.front())) {
      ties_.pop_front();
    }
  }
}

void VyrCellGroups::Fitting::Spread(int cell) {
  const auto [begin, end] = usesOf_[groups_.rank_[cell]];
  for (int k = begin; k < end; ++k) {
    const Border& border = borders_[uses_[k].border];
    if (border.count > 2) ties_.push_back(&border);
    if (border.count != 2) continue;
    const Use &first = uses_[border.first], &last = uses_[border.last];
    first.cell == cell ? Fit(first, last) : Fit(last, first);
  }
}

// Called only for a face without a sense, so each one is queued once for its new sense and the
// spreading ends.
void VyrCellGroups::Fitting::Place(int cell, int sense) {
  senses_[cell] = sense;
  open_.push_back(cell);
}

// The products of sense and side are opposite on the two sides of an edge.
void VyrCellGroups::Fitting::Fit(const Use& from, const Use& to) {
  const bool isSeam = from.cell == to.cell, isInner = std::abs(from.side) != 1 || std::abs(to.side) != 1;
  if (isSeam || isInner) return;
  // From sense 1 and side 1, a neighbour that uses the edge with side 1 gets -1, and one with side
  // -1 gets 1.
  const int sense = -senses_[from.cell] * from.side * to.side;
  if (!senses_[to.cell]) {
    Place(to.cell, sense);
  } else if (senses_[to.cell] != sense && !(IsGiven(from.cell) && IsGiven(to.cell))) {
    throw VyrCannotBeOriented();
  }
}

bool VyrCellGroups::Fitting::PlaceNextAt(const Border& border) {
  const auto isPlaced = [&](const Use& use) { return senses_[use.cell] != 0; };
  std::vector<Use> uses;
  for (int k = border.first; k >= 0; k = uses_[k].next) uses.push_back(uses_[k]);
  // Several faces may have queued the same edge, so it can be finished already.
  if (std::ranges::all_of(uses, isPlaced)) return false;
  // Matter and void take turns round an edge.
  const std::vector<Use> around = uses.size() % 2 == 0 ? SortAround(border) : std::vector<Use>();
  for (std::size_t i = 0; i < around.size(); ++i) {
    // Neighbours in the ring are fitted like the two faces of an ordinary edge, so the products of
    // sense and side run 1, -1, 1, -1 for four faces. An odd number cannot alternate and is not
    // sorted.
    const Use &one = around[i], &next = around[(i + 1) % around.size()];
    if (isPlaced(one) != isPlaced(next)) Fit(isPlaced(one) ? one : next, isPlaced(one) ? next : one);
    // Returns after one placement, so that SpreadAll follows the ordinary edges of that face
    // before more is decided here.
    if (!open_.empty()) return true;
  }
  // There always is one, as Spread queues an edge only for a face that has its sense.
  const auto placed = std::ranges::find_if(uses, isPlaced);
  for (const Use& use : uses) {
    if (senses_[use.cell]) continue;
    // Bodies that touch within the resolution stay as they were.
    if (const int turn = GetFormerTurn(placed->cell, use.cell); turn && uses.size() % 2 == 0) {
      Place(use.cell, turn * senses_[placed->cell]);
    } else {
      Fit(*placed, use);
    }
    if (!open_.empty()) return true;
  }
  // Seams and uses without a clear side place nothing. Faces left over here are reached from other
  // edges or started anew by Run.
  return false;
}

// Senses of 1 and -1 are kept as given, and any other value is to be found.
void VyrCellGroups::Orient(int group, VyrRawCollint& senses, const VyrRawCollint& looks) const {
  senses.Size(cells_.Size());
  std::vector<int> free;
  for (const int i : groups_[group]) {
    if (first_[i] != i || senses[i] == 1 || senses[i] == -1) continue;
    senses[i] = 0;
    free.push_back(i);
  }
  // Fitting reads the first free face, so it must not be made without one.
  if (!free.empty()) Fitting(*this, group, free, senses, looks).Run();
  // A repeated face takes the sense of its first place, whatever the caller had given it.
  for (const int i : groups_[group]) senses[i] = senses[first_[i]];
}

void VyrCellGroups::TurnAcross(const VyrListPtrVyrCell& edges, VyrRawCollint& senses) const {
  struct Joint {
    int first, second;
    int turn;  // -1 when the faces look opposite ways
  };
  std::vector<Joint> joints;
  for (const VyrCell* const edge : edges) {
    std::vector<std::pair<int, int>> around;
    VyrWalkBounded(*edge, nullptr, [&](const VyrBoundedUse& use) {
      if (const int face = FindPlace(use.cell)) around.emplace_back(face, senses[face] * use.side);
      return true;
    });
    if (around.size() != 2 || std::abs(around[0].second * around[1].second) != 1) continue;
    // Two faces fit when their products are opposite: 1 and -1 give a turn of 1, while 1 and 1
    // give -1.
    joints.push_back({around[0].first, around[1].first, -around[0].second * around[1].second});
  }
  if (std::ranges::none_of(joints, [](const Joint& joint) { return joint.turn < 0; })) return;

  // Neither do three or more faces at an edge tie each other.
  VyrListPtrVyrCell barriers = edges;
  VyrObjectTable<int> uses;
  for (int i = 1; i <= cells_.Size(); ++i) {
    if (first_[i] != i) continue;
    WalkBorder(cells_[i], [&](VyrCell* border, short) {
      // Testing for exactly 3 adds the edge once, however many more uses follow.
      if (++uses[border] == 3) barriers.Append(border);
    });
  }
  // Made from the same list, so the positions in the joints hold for these groups too.
  const VyrCellGroups parts(cells_, barriers);
  std::vector<std::vector<std::pair<int, int>>> beside(parts.Size());
  for (const Joint& joint : joints) {
    const int first = parts.groupOf_[joint.first], second = parts.groupOf_[joint.second];
    beside[first].emplace_back(second, joint.turn);
    beside[second].emplace_back(first, joint.turn);
  }
  std::vector<int> turns(parts.Size(), 0), open;
  for (int part = 0; part < parts.Size(); ++part) {
    if (turns[part]) continue;
    // The first part of each connected set stays as it is and the others turn relative to it.
    // Joints of -1 from A to B and from B to C give 1, -1, 1. A part once settled is not changed
    // by a later joint.
    turns[part] = 1;
    open.push_back(part);
    while (!open.empty()) {
      const int from = open.back();
      open.pop_back();
      for (const auto& [to, turn] : beside[from]) {
        if (turns[to]) continue;
        turns[to] = turn * turns[from];
        open.push_back(to);
      }
    }
  }
  for (int part = 0; part < parts.Size(); ++part) {
    for (const int cell : parts[part]) senses[cell] *= turns[part];
  }
}

void VyrCellGroups::TurnWhereMoreMet(const VyrListPtrVyrCell& faces, VyrRawCollint& senses) {
  VyrObjectTable<int> looks;  // of the first face at each edge
  VyrListPtrVyrCell misfits;
  for (int i = 1; i <= faces.Size(); ++i) {
    WalkBorder(faces[i], [&](VyrCell* edge, short side) {
      const int look = senses[i] * side;
      int& first = looks[edge];
      // A face with the same product as the first one at the edge is a misfit, but only where more
      // than two uses meet in the whole model. The test comes before the first look is stored, so
      // a face does not match itself.
      if (first == look && std::abs(look) == 1 && edge->GetNbBoundedCells(nullptr) > 2) misfits.Append(edge);
      if (first == 0) first = look;
    });
  }
  if (misfits.Size()) VyrCellGroups(faces).TurnAcross(misfits, senses);
}
