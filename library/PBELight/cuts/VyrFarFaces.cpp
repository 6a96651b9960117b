/*
 * Splits a large body of one shell into the faces near a change, which go into a smaller body, and
 * the far ones, which are left out and put back later. LeaveOut marks the touched faces, then
 * their neighbours, then groups the untouched rest into connected stretches, and fills the near
 * body last, because each step reads the marks of the one before. Join uses those stretches: a far
 * face goes to the piece in which near faces of its stretch ended up.
 */
#include "VyrFarFaces.h"

#include <algorithm>
#include <unordered_map>

#include "VyrBody.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrGeoFactory.h"
#include "VyrShell.h"
#include "VyrSurParam.h"
#include "VyrTouchMarks.h"

std::unique_ptr<VyrFarFaces> VyrFarFaces::LeaveOut(VyrBody* body) {
  constexpr int kMany = 1000;
  const std::shared_ptr<const VyrFaceTree> tree = VyrFaceTree::Find(*body);
  const VyrDomain* const shell = body->GetNbDomains() == 1 ? body->GetDomain(1) : nullptr;
  const bool isLarge = tree && shell && shell->GetTypeId() == VyrShell::kTypeId && tree->GetNbFaces() >= kMany;
  if (!isLarge || !tree->GetNeighbours().KnowsFacesBeside()) return nullptr;
  std::unique_ptr<VyrFarFaces> far(new VyrFarFaces(static_cast<const VyrShell*>(shell), tree));
  far->FindTouched(body);
  far->FindFacesBeside();
  const std::size_t nearby = far->touched_.size() + far->beside_.size();
  // The work pays only if at most about half of the faces are near: of 1000 faces, 500 pass and
  // 501 do not, since places_ has 1001 entries.
  if (far->touched_.empty() || 2 * nearby > far->places_.size()) return nullptr;
  far->FindStretches();
  far->FillNearBody();
  return far;
}

// Faces are numbered from 1, so the arrays have one more entry and 0 can mean no face. All faces
// start as far, so kFar has to be the value of a new element.
VyrFarFaces::VyrFarFaces(const VyrShell* shell, std::shared_ptr<const VyrFaceTree> tree)
    : shell_(shell),
      tree_(std::move(tree)),
      places_(tree_->GetNbFaces() + 1),
      stretches_(places_.size()),
      cameFrom_(places_.size()) {}

VyrFarFaces::~VyrFarFaces() {
  if (near_ && near_->GetFactory()) near_->GetFactory()->Remove(near_);
}

// All faces that hold what is touched.
void VyrFarFaces::FindTouched(const VyrBody* body) {
  VyrListPtrVyrCell cells;
  if (const VyrTouchMarks* const marks = VyrTouchMarks::Get(body->GetFactory())) marks->GetTouchedIn(body, cells);
  std::vector<const VyrTopology*> open(cells.begin(), cells.end());
  // Climbs from touched edges and vertices through their holders until faces are met. A face may
  // be reached several times but is listed once; one that is not in the tree gives 0 and is
  // skipped.
  while (!open.empty()) {
    const VyrTopology* const object = open.back();
    open.pop_back();
    if (object->GetTypeId() != VyrFace::kTypeId) {
      for (const VyrUse& use : object->GetHolders()) open.push_back(use.holder);
    } else if (const int face = tree_->GetNeighbours().FindFace(static_cast<const VyrCell*>(object))) {
      if (places_[face] != kTouched) touched_.push_back(face);
      places_[face] = kTouched;
      stretches_[face] = kOfTouched;
    }
  }
}

void VyrFarFaces::FindFacesBeside() {
  const VyrFaceNeighbours& neighbours = tree_->GetNeighbours();
  for (const int face : touched_) {
    for (const int other : neighbours.GetFacesBeside(face)) {
      if (places_[other] != kFar) continue;
      places_[other] = kNear;
      beside_.push_back(other);
    }
  }
}

// What hangs together without a touched face between.
void VyrFarFaces::FindStretches() {
  for (const int face : beside_) {
    if (!stretches_[face]) FollowStretch(face);
  }
  // Stretches without any face beside a touched one are found here. Their first face becomes near,
  // so that Join can learn where they went.
  for (int face = 1; face <= tree_->GetNbFaces(); ++face) {
    if (!stretches_[face]) FollowStretch(face);
  }
}

void VyrFarFaces::FollowStretch(int first) {
  const VyrFaceNeighbours& neighbours = tree_->GetNeighbours();
  // Walks back to the nearest near face and marks the way as near, so near parts linked by far
  // faces stay linked. With 5 and 9 near and a way 5, 6, 7, 9, reaching 9 marks 7 and 6 and stops
  // at 5.
  const auto tieBack = [&](int face) {
    for (; places_[face] == kFar; face = cameFrom_[face]) places_[face] = kNear;
  };
  ++nbStretches_;
  stretches_[first] = nbStretches_;
  places_[first] = kNear;
  reached_.assign(1, first);
  for (std::size_t i = 0; i < reached_.size(); ++i) {
    const int face = reached_[i];
    for (const int next : neighbours.GetFacesBeside(face)) {
      if (stretches_[next]) continue;
      stretches_[next] = nbStretches_;
      cameFrom_[next] = face;
      reached_.push_back(next);
      if (places_[next] == kNear) tieBack(face);
    }
  }
  // Slivers alone would not count as a piece.
  const auto hasArea = [&](int face) {
    VyrSurParam inner;
    return tree_->GetFace(face - 1)->GetInnerParam(inner);
  };
  const auto wide = std::find_if(reached_.begin(), reached_.end(), hasArea);
  if (wide != reached_.end()) tieBack(*wide);
}

void VyrFarFaces::FillNearBody() {
  near_ = shell_->GetFactory()->CreateBody();
  VyrShell* const shell = near_->CreateShell(shell_->GetLocation());
  for (int face = 1; face <= tree_->GetNbFaces(); ++face) {
    if (places_[face] == kFar) continue;
    short sense = 1;
    VyrCell* const cell = shell_->GetCell(face, &sense);
    shell->AddCell(cell, sense);
  }
  near_->AddDomain(shell);
}

std::vector<VyrFarFaces::Piece> VyrFarFaces::Join(
    const VyrListPtrVyrCell& cells, const VyrRawCollint& senses, const VyrRawCollint& pieces,
    const std::function<const VyrCell*(const VyrCell*)>& findOrigin) const {
  const VyrFaceNeighbours& neighbours = tree_->GetNeighbours();
  std::vector<std::pair<int, int>> order;      // number of the face from which a cell comes, and its place
  std::vector<int> pieceOf(nbStretches_ + 1);  // of a stretch, 0 where it does not stay
  for (int i = 1; i <= cells.Size(); ++i) {
    // A cell made anew is traced to its origin. Without one it keeps face 0 and is sorted to the
    // front; entry 0 of pieceOf is never read for a far face, as those all have a stretch.
    int face = neighbours.FindFace(cells[i]);
    const VyrCell* const origin = face ? nullptr : findOrigin(cells[i]);
    if (origin) face = neighbours.FindFace(origin);
    order.emplace_back(face, i);
    pieceOf[stretches_[face]] = pieces[i];
  }
  std::ranges::sort(order);

  std::vector<Piece> joined;
  std::unordered_map<int, std::size_t> places;
  const auto append = [&](int number, VyrCell* cell, int sense) -> Piece& {
    const auto [place, isNew] = places.try_emplace(number, joined.size());
    if (isNew) joined.emplace_back().number = number;
    Piece& piece = joined[place->second];
    piece.cells.Append(cell);
    piece.senses.Append(sense);
    return piece;
  };
  auto next = order.begin();
  int face = 0;
  for (const VyrUse& use : shell_->GetUses()) {
    // Steps to the next face of the shell, then adds the cells that come from faces up to it, so
    // each piece follows the order of the shell.
    for (++face; next != order.end() && next->first <= face; ++next) {
      const int i = next->second;
      append(pieces[i], cells[i], senses[i]);
    }
    const int piece = places_[face] == kFar ? pieceOf[stretches_[face]] : 0;
    if (!piece) continue;
    auto* const cell = static_cast<VyrCell*>(use.held);
    append(piece, cell, use.sense).far.Append(cell);
  }
  return joined;
}
