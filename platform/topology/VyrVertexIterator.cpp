#include "VyrVertexIterator.h"

#include <algorithm>
#include <set>
#include <unordered_map>
#include <vector>

#include "VyrBody.h"
#include "VyrBoundedWalk.h"
#include "VyrCrvParam.h"
#include "VyrFace.h"
#include "VyrLoop.h"
#include "VyrMathConstants.h"
#include "VyrMathVector.h"
#include "VyrPCurve.h"
#include "VyrVertex.h"

namespace {
// One end of an edge at the vertex, with the corners of faces beside it.
struct End {
  VyrEdge* edge;
  short side;
  std::vector<int> corners;
};

// Two uses that follow each other in a loop meet at the vertex in a corner of the face.
struct Corner {
  VyrFace* face;
  int ends[2];
  bool isWalked = false;
  int GetOther(int end) const { return ends[0] == end ? ends[1] : ends[0]; }
};

// The edge ends around a vertex as nodes, the corners as arcs between them.
class Surroundings {
public:
  Surroundings(const VyrVertex& vertex, const VyrTopology* within) {
    std::vector<FaceThere> faces;
    std::unordered_map<const VyrFace*, std::size_t> numbers;  // only looked up
    VyrWalkBounded(vertex, within, [&](const VyrBoundedUse& use) {
      const int end = static_cast<int>(ends_.size());
      ends_.push_back({static_cast<VyrEdge*>(use.cell), use.side, {}});
      VyrWalkBounded(*use.cell, within, [&](const VyrBoundedUse& above) {
        auto* const face = static_cast<VyrFace*>(above.cell);
        const auto [known, isNew] = numbers.try_emplace(face, faces.size());
        if (isNew) faces.push_back({face, {}});
        faces[known->second].ends.push_back(end);
        return true;
      });
      return true;
    });
    for (const FaceThere& face : faces) AddCorners(face);
    isMet_.resize(ends_.size());
  }

  // Takes the next fan, from a free border if there is one; false when all is walked.
  bool TakeFan(std::vector<VyrVertexIterator::Step>& steps, bool& isClosed) {
    const int start = FindStart();
    if (start < 0) return false;
    region_ = 1;
    isClosed = true;
    for (int end = start, last = -1;;) {
      isMet_[end] = true;
      steps.push_back({ends_[end].edge, ends_[end].side});
      const int corner = FindWayOn(ends_[end], last);
      if (corner < 0) {
        isClosed = false;
        return true;
      }
      corners_[corner].isWalked = true;
      steps.push_back({corners_[corner].face, 0});
      end = corners_[corner].GetOther(end);
      last = corner;
      if (end == start) return true;
    }
  }

private:
  // A face at the vertex with those ends that bound it: a vertex may have thousands of both.
  struct FaceThere {
    VyrFace* face;
    std::vector<int> ends;
  };

  int FindEnd(const FaceThere& there, const VyrCell* edge, short side) const {
    for (const int i : there.ends) {
      if (ends_[i].edge == edge && ends_[i].side == side) return i;
    }
    return -1;
  }

  // A face may have thousands of loops: only the uses of the edges at the vertex are looked at, in the face's order.
  void AddCorners(const FaceThere& there) {
    VyrFace* const face = there.face;
    std::set<std::pair<int, int>> places;  // loops, and in them the edges that may arrive at the vertex
    for (const int end : there.ends) {
      for (const VyrUse& use : ends_[end].edge->GetHolders()) {
        for (const VyrUse* const loop : use.holder->GetHolders().Find(face)) {
          const int number = face->GetUses().GetPosition(loop), count = use.holder->GetUses().Size();
          const int position = use.holder->GetUses().GetPosition(&use);
          places.insert({number, position});
          places.insert({number, position > 1 ? position - 1 : count});
        }
      }
    }
    for (const auto& [number, position] : places) {
      const VyrLoop* const loop = face->GetDomain(number);
      short before = 1, after = 1;
      const VyrCell* const arriving = loop->GetCell(position, &before);
      const VyrCell* const leaving = loop->GetCell(position % loop->GetNbCells() + 1, &after);
      const int from = FindEnd(there, arriving, -before), to = FindEnd(there, leaving, after);
      if (from < 0 || to < 0) continue;
      const int corner = static_cast<int>(corners_.size());
      corners_.push_back({face, {from, to}});
      ends_[from].corners.push_back(corner);
      if (to != from) ends_[to].corners.push_back(corner);
    }
  }

  int CountRest(const End& end) const {
    const auto isLeft = [&](int corner) { return !corners_[corner].isWalked; };
    return static_cast<int>(std::count_if(end.corners.begin(), end.corners.end(), isLeft));
  }

  int FindStart() const {
    int start = -1;
    for (std::size_t i = 0; i < ends_.size(); ++i) {
      const int rest = CountRest(ends_[i]);
      if (rest == 1) return static_cast<int>(i);
      if (start < 0 && (rest > 0 || !isMet_[i])) start = static_cast<int>(i);
    }
    return start;
  }

  int FindWayOn(const End& end, int last) {
    int found = -1;
    double least = 0;
    const bool byAngle = last >= 0 && end.corners.size() > 2;
    for (int corner : end.corners) {
      if (corners_[corner].isWalked) continue;
      const double turn = byAngle ? GetTurn(end, *corners_[last].face, *corners_[corner].face) : 0;
      if (found >= 0 && turn >= least) continue;
      found = corner;
      least = turn;
    }
    if (found >= 0 && last >= 0) {
      const short side = end.edge->GetSideInFace(corners_[last].face);
      if (side != 2 && side == end.edge->GetSideInFace(corners_[found].face)) region_ = -region_;
    }
    return found;
  }

  // Turn about the edge from one face to another, through the region in which the walk stays.
  double GetTurn(const End& end, const VyrFace& from, const VyrFace& to) const {
    VyrMathVector intoFrom, intoTo, normal, unused;
    if (!FindWayIn(end, from, intoFrom, normal) || !FindWayIn(end, to, intoTo, unused)) return 0;
    const double turn = intoFrom.GetAngleTo(intoTo, intoFrom ^ (normal * region_));
    return turn > 0 ? turn : Vyr2PI;
  }

  // Direction that leads from the edge into the face near the vertex.
  bool FindWayIn(const End& end, const VyrFace& face, VyrMathVector& into, VyrMathVector& normal) const {
    VyrCrvParam start, stop, onCurve[2];
    short sense = 1;
    const VyrPCurve* const pcurve = end.edge->GetPCurve(&face, 2, &sense, &start, &stop);
    if (!pcurve) return false;
    end.edge->GetEndParams(onCurve[0], onCurve[1]);
    VyrMathVector tangent;
    if (!face.EvalNormal(pcurve->EvalSurParam(end.side == 1 ? start : stop), normal)) return false;
    if (!end.edge->GetTangent(onCurve[end.side == 1 ? 0 : 1], tangent)) return false;
    into = (normal ^ tangent) * (end.edge->GetSideInFace(&face) == -1 ? -1 : 1);
    return true;
  }

  std::vector<End> ends_;
  std::vector<Corner> corners_;
  std::vector<bool> isMet_;
  int region_ = 1;  // side of the present face's normal on which the region lies
};

// Turns a fan so that it starts at the edge and goes on through the face; false when they are not in it side by side.
// With the face alone it stands last.
bool TurnTo(std::vector<VyrVertexIterator::Step>& steps, bool isClosed, const VyrEdge* edge, const VyrFace* face) {
  const auto turn = [&] {
    for (auto step = steps.begin(); step != steps.end(); ++step) {
      const auto next = step + 1;
      const bool isAhead = next == steps.end() ? !face && steps.size() == 1 : !face || next->cell == face;
      if (edge ? step->cell != edge || !isAhead : step->cell != face) continue;
      std::rotate(steps.begin(), edge ? step : next, steps.end());
      return true;
    }
    return false;
  };
  if (turn()) return true;
  std::reverse(steps.begin(), steps.end());
  if (isClosed) std::rotate(steps.begin(), steps.begin() + 1, steps.end());
  return turn();
}
}  // namespace

VyrVertexIterator::VyrVertexIterator(VyrVertex* vertex, VyrTopology* within, VyrTopData*)
    : vertex_(vertex), within_(within) {
  Reset(vertex, within);
}

void VyrVertexIterator::Reset(VyrVertex* vertex, VyrTopology* within) {
  next_ = 0;
  if (vertex) vertex_ = vertex;
  if (within) within_ = within;
  if (vertex_ && (vertex || within)) {
    fans_.clear();
    Surroundings surroundings(*vertex_, within_);
    for (Fan fan; surroundings.TakeFan(fan.steps, fan.isClosed); fan.steps.clear()) fans_.push_back(fan);
  }
  steps_.clear();
  for (const Fan& fan : fans_) steps_.insert(steps_.end(), fan.steps.begin(), fan.steps.end());
}

void VyrVertexIterator::StartAt(const VyrEdge* edge, const VyrFace* face) {
  Reset();
  for (std::size_t i = 0; i < fans_.size(); ++i) {
    std::vector<Step> steps = fans_[i].steps;
    if (!TurnTo(steps, fans_[i].isClosed, edge, face)) continue;
    steps_ = steps;
    for (std::size_t j = 0; j < fans_.size(); ++j) {
      if (j != i) steps_.insert(steps_.end(), fans_[j].steps.begin(), fans_[j].steps.end());
    }
    return;
  }
}

VyrCell* VyrVertexIterator::Next(VyrDomain** domain, short* side) {
  if (next_ == steps_.size()) return nullptr;
  const auto [cell, end] = steps_[next_++];
  short sense = 2;
  VyrDomain* const holder = domain || cell->GetDimension() == 2 ? FindDomain(*cell, &sense) : nullptr;
  if (domain) *domain = holder;
  if (side) *side = cell->GetDimension() == 1 ? end : sense;
  return cell;
}

// The wire or shell that holds the cell, for an edge also through a face.
VyrDomain* VyrVertexIterator::FindDomain(const VyrCell& cell, short* sense) const {
  for (const VyrUse& use : cell.GetHolders()) {
    auto* const domain = static_cast<VyrDomain*>(use.holder);
    if (domain->GetSpaceDimension() != 3 || !domain->IsIn(within_)) continue;
    if (sense) *sense = use.sense == -1 ? -1 : 1;
    return domain;
  }
  VyrDomain* found = nullptr;
  if (cell.GetDimension() == 1) {
    VyrWalkBounded(cell, within_, [&](const VyrBoundedUse& use) { return !(found = FindDomain(*use.cell, nullptr)); });
  }
  return found;
}
