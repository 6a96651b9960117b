#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numeric>
#include <span>

#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrCellGroups.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKeyIndex.h"
#include "VyrLine.h"
#include "VyrLoop.h"
#include "VyrMathPlane.h"
#include "VyrMathPoint.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

namespace {
using Pieces = std::vector<std::vector<int>>;

struct SideRule {
  unsigned Hash(std::uint64_t points) const { return VyrMixedHash(points); }
  bool AreSame(std::uint64_t a, std::uint64_t b) const { return a == b; }
};

// Makes the cells of a polyhedral body, each vertex and edge once for the points that it names.
class PolyBodyMaker {
public:
  PolyBodyMaker(VyrGeoFactory& factory, const std::vector<VyrMathPoint>& points, const Pieces& pieces)
      : factory_(factory), points_(points), pieces_(pieces), vertices_(points.size()) {}

  VyrBody* Make(int dimension) {
    CheckPoints(dimension);
    if (dimension > 0) NumberSides();
    if (dimension == 2) FindPiecesAtSides();
    body_ = factory_.CreateBody();
    try {
      body_->MarkPolyhedral();
      if (dimension == 2) {
        MakePlanes();
        MakeFaces();
      }
      if (dimension == 1) MakeWires();
      if (dimension == 0) MakeVertexDomains();
    } catch (...) {
      RemoveAllMade();
      throw;
    }
    return body_;
  }

private:
  void RemoveAllMade() {
    VyrListPtrVyrGeometry made{body_};
    for (VyrGeometry* next = factory_.Next(body_); next; next = factory_.Next(next)) made.Append(next);
    for (VyrGeometry* object : made) factory_.Remove(object);
  }

  // Pieces and points by the caller's numbers.
  void CheckPoints(int dimension) const {
    const auto isPoint = [&](int i) {
      return i >= 0 && i < static_cast<int>(points_.size()) && std::isfinite(points_[i].DistanceTo(VyrMathO));
    };
    const std::size_t least = dimension == 2 ? 3 : dimension + 1;
    for (std::size_t number = 0; number < pieces_.size(); ++number) {
      const std::vector<int>& piece = pieces_[number];
      if (dimension < 0 || dimension > 2 || piece.size() < least || (dimension == 0 && piece.size() > 1)) {
        Refuse(number, "does not fit the dimension");
      }
      for (const int point : piece) {
        if (!isPoint(point)) Refuse(number, "has no point " + std::to_string(point));
      }
      for (std::size_t i = dimension == 2 ? 0 : 1; i < piece.size(); ++i) {
        const int from = piece[(i + piece.size() - 1) % piece.size()], to = piece[i];
        if (factory_.AreDistinct(points_[from], points_[to])) continue;
        Refuse(number, "has the points " + std::to_string(from) + " and " + std::to_string(to) + " in one place");
      }
    }
  }

  [[noreturn]] static void Refuse(std::size_t piece, const std::string& reason) {
    VyrTopOpInError error(51, "TopOpIntInvalidInput");
    error.SetNLSParameters(1, ("piece " + std::to_string(piece) + " " + reason).c_str());
    throw error;
  }

  // The normal that the corners run round counter-clockwise.
  VyrMathPlane FindPlane(const std::vector<int>& corners) const {
    const VyrMathPoint& origin = points_[corners[0]];
    VyrMathVector normal;
    for (std::size_t i = 1; i + 1 < corners.size(); ++i) {
      normal += (points_[corners[i]] - origin) ^ (points_[corners[i + 1]] - origin);
    }
    if (normal.Norm() <= factory_.GetTolerance().GetSquareSmallLength()) ThrowNotPlanar();
    const VyrMathPlane plane(origin, points_[corners[1]] - origin, normal ^ (points_[corners[1]] - origin));
    if (!IsInPlane(corners, plane, factory_.GetResolution())) ThrowNotPlanar();
    return plane;
  }

  [[noreturn]] static void ThrowNotPlanar() { throw VyrTopOpInError("TopOpInNotPlanar_ERR_5001"); }

  bool IsInPlane(const std::vector<int>& corners, const VyrMathPlane& plane, double tolerance) const {
    return std::all_of(corners.begin(), corners.end(),
                       [&](int corner) { return plane.DistanceTo(points_[corner]) <= tolerance; });
  }

  // The same number for the same two points.
  void NumberSides() {
    std::size_t count = 0;
    for (const std::vector<int>& corners : pieces_) count += corners.size();
    sides_.reserve(count);
    VyrKeyIndex<std::uint64_t, int, SideRule> numbers(static_cast<int>(count / 2 + 1));
    for (const std::vector<int>& corners : pieces_) {
      for (std::size_t i = 0; i < corners.size(); ++i) {
        const auto [low, high] = std::minmax({corners[i], corners[(i + 1) % corners.size()]});
        const auto [side, isNew] =
            numbers.Add(static_cast<std::uint64_t>(high) << 32 | static_cast<std::uint32_t>(low));
        if (isNew) side->value = numbers.Size() - 1;
        sides_.push_back(side->value);
      }
    }
    edges_.resize(numbers.Size());
    starts_.resize(numbers.Size());
  }

  void FindPiecesAtSides() {
    ends_.resize(edges_.size() + 2);
    for (const int side : sides_) ++ends_[side + 2];
    std::partial_sum(ends_.begin(), ends_.end(), ends_.begin());
    atSides_.resize(sides_.size());
    auto side = sides_.begin();
    for (std::size_t piece = 0; piece < pieces_.size(); ++piece) {
      for (std::size_t i = 0; i < pieces_[piece].size(); ++i) {
        atSides_[ends_[*side++ + 1]++] = static_cast<int>(piece);
      }
    }
  }

  // In their order; none for wires.
  std::span<const int> GetPiecesAt(int side) const {
    if (atSides_.empty()) return {};
    return {atSides_.data() + ends_[side], atSides_.data() + ends_[side + 1]};
  }

  // Neighbours in one plane share it.
  void MakePlanes() {
    planes_.reserve(pieces_.size());
    senses_.reserve(pieces_.size());
    auto side = sides_.begin();
    for (int piece = 0; piece < static_cast<int>(pieces_.size()); ++piece) {
      const std::vector<int>& corners = pieces_[piece];
      const VyrMathPlane plane = FindPlane(corners);
      VyrPlane* shared = nullptr;
      for (std::size_t i = 0; i < corners.size(); ++i) {
        for (const int other : GetPiecesAt(*side++)) {
          if (shared || other >= piece) break;
          VyrPlane* const near = planes_[other];
          if (IsInPlane(corners, near->GetMathPlane(), factory_.GetTolerance().GetLengthTolerance())) shared = near;
        }
      }
      planes_.push_back(shared ? shared : factory_.CreatePlane(plane));
      senses_.push_back(shared && plane.GetNormal() * shared->GetNormal() < 0 ? -1 : 1);
    }
  }

  void MakeFaces() {
    auto side = sides_.begin();
    VyrListPtrVyrCell faces(static_cast<int>(pieces_.size()));
    for (std::size_t piece = 0; piece < pieces_.size(); ++piece) {
      VyrFace* const face = body_->CreateFace(planes_[piece], senses_[piece]);
      VyrLoop* const loop = body_->CreateLoop();
      face->AddDomain(loop);
      const std::vector<int>& corners = pieces_[piece];
      for (std::size_t i = 0; i < corners.size(); ++i) {
        VyrEdge* const edge = GetEdge(*side, corners[i], corners[(i + 1) % corners.size()]);
        loop->AddCell(edge, starts_[*side++] == corners[i] ? 1 : -1);
      }
      faces.Append(face);
    }
    if (LookOneWay()) {
      MakeCoherentShells(faces);
    } else {
      MakeShells(faces);
    }
  }

  // Two pieces at most meet at each side, and run through it opposite ways.
  bool LookOneWay() const {
    std::vector<signed char> senses(edges_.size());
    auto side = sides_.begin();
    for (const std::vector<int>& corners : pieces_) {
      for (std::size_t i = 0; i < corners.size(); ++i, ++side) {
        const signed char sense = corners[i] < corners[(i + 1) % corners.size()] ? 1 : -1;
        if (GetPiecesAt(*side).size() > 2 || senses[*side] == sense) return false;
        senses[*side] = sense;
      }
    }
    return true;
  }

  // One for each connected set, in the order of the first pieces.
  void MakeCoherentShells(const VyrListPtrVyrCell& faces) {
    std::vector<int> parents(pieces_.size());
    std::iota(parents.begin(), parents.end(), 0);
    const auto findFirst = [&](int piece) {
      while (parents[piece] != piece) piece = parents[piece] = parents[parents[piece]];
      return piece;
    };
    for (int side = 0; side < static_cast<int>(edges_.size()); ++side) {
      const int one = findFirst(GetPiecesAt(side).front()), other = findFirst(GetPiecesAt(side).back());
      parents[std::max(one, other)] = std::min(one, other);
    }
    std::vector<VyrShell*> shells(pieces_.size());
    for (int piece = 0; piece < static_cast<int>(pieces_.size()); ++piece) {
      VyrShell*& shell = shells[findFirst(piece)];
      if (!shell) body_->AddDomain(shell = body_->CreateShell());
      shell->AddCell(faces[piece + 1], 1);
    }
  }

  void MakeShells(const VyrListPtrVyrCell& faces) {
    VyrListPtrVyrCell ordered;
    VyrRawCollint sizes, senses;
    body_->GroupConnectedCells(faces, ordered, sizes, &senses);
    int next = 1;
    for (int size : sizes) {
      VyrShell* const shell = body_->CreateShell();
      body_->AddDomain(shell);
      for (const int end = next + size; next < end; ++next) shell->AddCell(ordered[next], senses[next]);
    }
  }

  void MakeWires() {
    auto side = sides_.begin();
    for (const std::vector<int>& piece : pieces_) {
      VyrWire* const wire = body_->CreateWire();
      body_->AddDomain(wire);
      for (std::size_t i = 1; i < piece.size(); ++i) {
        VyrEdge* const edge = GetEdge(*side, piece[i - 1], piece[i]);
        wire->AddCell(edge, starts_[*side++] == piece[i - 1] ? 1 : -1);
      }
      ++side;  // from the end to the start
    }
  }

  void MakeVertexDomains() {
    for (const std::vector<int>& piece : pieces_) {
      VyrVertexInVolume* const domain = body_->CreateVertexDomain();
      body_->AddDomain(domain);
      VyrVertex* const vertex = GetVertex(piece[0]);
      if (!vertex->GetPoint()) vertex->JoinPoint(factory_.CreateCartesianPoint(points_[piece[0]]));
      domain->AddCell(vertex);
    }
  }

  VyrVertex* GetVertex(int point) {
    if (!vertices_[point]) vertices_[point] = body_->CreateVertex();
    return vertices_[point];
  }

  VyrEdge* GetEdge(int side, int from, int to) {
    VyrEdge*& edge = edges_[side];
    if (edge) return edge;
    VyrLine* const line = factory_.CreateLine(points_[from], points_[to]);
    curves_.RemoveAll();
    curves_.Append(line);
    VyrFewList<VyrPlane*, 2> known;
    for (const int piece : GetPiecesAt(side)) {
      VyrPlane* const surface = planes_[piece];
      if (std::find(known.begin(), known.end(), surface) != known.end()) continue;
      known.push_back(surface);
      VyrSurParam start, end;
      surface->GetParam(points_[from], start);
      surface->GetParam(points_[to], end);
      curves_.Append(factory_.CreatePLine(surface, start, end));
    }
    VyrEdgeCurve* const curve = factory_.CreateEdgeCurve(curves_);
    edge = body_->CreateEdge(curve);
    starts_[side] = from;
    const VyrCrvLimits limits = line->GetLimits();
    edge->SetVertex(GetVertex(from), 1, factory_.CreatePointOnEdgeCurve(curve, line, limits.GetLow()));
    edge->SetVertex(GetVertex(to), -1, factory_.CreatePointOnEdgeCurve(curve, line, limits.GetHigh()));
    return edge;
  }

  VyrGeoFactory& factory_;
  const std::vector<VyrMathPoint>& points_;
  const Pieces& pieces_;
  VyrBody* body_ = nullptr;
  std::vector<VyrPlane*> planes_;    // of the pieces
  std::vector<signed char> senses_;  // of their normals on these
  std::vector<VyrVertex*> vertices_;
  std::vector<int> sides_;       // number of each side, piece after piece
  std::vector<VyrEdge*> edges_;  // by number
  std::vector<int> starts_;      // points at which these begin
  // Pieces at the sides, side after side, and where those of each end; the first entry is 0.
  std::vector<int> atSides_, ends_;
  VyrListPtrVyrCurve curves_;  // of the edge that is being made
};
}  // namespace

// The arguments only tell where a body comes from.
VyrBody* VyrGeoFactory::CreateBody(int, const char*, const char*, int) {
  return new VyrBody(this);
}

VyrBody* VyrGeoFactory::CreatePolyBody(const std::vector<VyrMathPoint>& points,
                                       const std::vector<std::vector<int>>& pieces, int dimension) {
  return PolyBodyMaker(*this, points, pieces).Make(dimension);
}
