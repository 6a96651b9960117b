#include <algorithm>
#include <cmath>
#include <cstdint>
#include <unordered_map>

#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrCellGroups.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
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

// Makes the cells of a polyhedral body, each vertex and edge once for the points that it names.
class PolyBodyMaker {
public:
  PolyBodyMaker(VyrGeoFactory& factory, const std::vector<VyrMathPoint>& points, const Pieces& pieces)
      : factory_(factory), points_(points), pieces_(pieces), vertices_(points.size()) {}

  VyrBody* Make(int dimension) {
    CheckPoints(dimension);
    if (dimension > 0) NumberSides();
    if (dimension == 2) FindPlanes();
    body_ = factory_.CreateBody();
    try {
      body_->MarkPolyhedral();
      if (dimension == 2) MakeFaces();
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

  void CheckPoints(int dimension) const {
    const std::size_t least = dimension == 2 ? 3 : dimension + 1;
    for (const std::vector<int>& piece : pieces_) {
      bool fits = dimension >= 0 && dimension <= 2 && piece.size() >= least && (dimension > 0 || piece.size() == 1);
      for (std::size_t i = 0; fits && i < piece.size(); ++i) {
        fits = piece[i] >= 0 && piece[i] < static_cast<int>(points_.size()) &&
               std::isfinite(points_[piece[i]].DistanceTo(VyrMathO));
        const int next = piece[(i + 1) % piece.size()];
        const bool isEdge = fits && (dimension == 2 || (dimension == 1 && i + 1 < piece.size()));
        if (isEdge && next >= 0 && next < static_cast<int>(points_.size())) {
          fits = factory_.AreDistinct(points_[piece[i]], points_[next]);
        }
      }
      if (!fits) throw VyrTopOpInError(51, "TopOpIntInvalidInput");
    }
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
    std::unordered_map<std::uint64_t, int> numbers;
    numbers.reserve(2 * pieces_.size());
    for (const std::vector<int>& corners : pieces_) {
      for (std::size_t i = 0; i < corners.size(); ++i) {
        const auto [low, high] = std::minmax({corners[i], corners[(i + 1) % corners.size()]});
        const std::uint64_t points = static_cast<std::uint64_t>(high) << 32 | static_cast<std::uint32_t>(low);
        sides_.push_back(numbers.try_emplace(points, static_cast<int>(numbers.size())).first->second);
      }
    }
    edges_.resize(numbers.size());
  }

  // Neighbours in one plane share it.
  void FindPlanes() {
    std::vector<std::vector<int>> besides(edges_.size());
    auto side = sides_.begin();
    for (std::size_t piece = 0; piece < pieces_.size(); ++piece) {
      const std::vector<int>& corners = pieces_[piece];
      const VyrMathPlane plane = FindPlane(corners);
      int shared = -1;
      for (std::size_t i = 0; i < corners.size(); ++i) {
        std::vector<int>& beside = besides[*side++];
        for (int other : beside) {
          if (shared < 0 && IsInPlane(corners, planes_[other], factory_.GetTolerance().GetLengthTolerance())) {
            shared = other;
          }
        }
        beside.push_back(static_cast<int>(piece));
      }
      planes_.push_back(shared < 0 ? plane : planes_[shared]);
      owners_.push_back(shared < 0 ? static_cast<int>(piece) : owners_[shared]);
      senses_.push_back(plane.GetNormal() * planes_.back().GetNormal() < 0 ? -1 : 1);
    }
  }

  void MakeFaces() {
    std::vector<VyrSurface*> surfaces;
    std::vector<VyrListPtrVyrSurface> beside(edges_.size());
    auto side = sides_.begin();
    for (std::size_t piece = 0; piece < pieces_.size(); ++piece) {
      const int owner = owners_[piece];
      surfaces.push_back(owner == static_cast<int>(piece) ? factory_.CreatePlane(planes_[piece]) : surfaces[owner]);
      for (std::size_t i = 0; i < pieces_[piece].size(); ++i) beside[*side++].AppendIfAbsent(surfaces.back());
    }
    side = sides_.begin();
    VyrListPtrVyrCell faces;
    for (std::size_t piece = 0; piece < pieces_.size(); ++piece) {
      VyrFace* const face = body_->CreateFace(surfaces[piece], senses_[piece]);
      VyrLoop* const loop = body_->CreateLoop();
      face->AddDomain(loop);
      const std::vector<int>& corners = pieces_[piece];
      for (std::size_t i = 0; i < corners.size(); ++i) {
        const int next = corners[(i + 1) % corners.size()];
        VyrEdge* const edge = GetEdge(*side, corners[i], next, beside[*side]);
        ++side;
        loop->AddCell(edge, edge->GetStartVertex() == vertices_[corners[i]] ? 1 : -1);
      }
      faces.Append(face);
    }
    MakeShells(faces);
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
        VyrEdge* const edge = GetEdge(*side++, piece[i - 1], piece[i], {});
        wire->AddCell(edge, edge->GetStartVertex() == vertices_[piece[i - 1]] ? 1 : -1);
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

  VyrEdge* GetEdge(int side, int from, int to, const VyrListPtrVyrSurface& surfaces) {
    VyrEdge*& edge = edges_[side];
    if (edge) return edge;
    VyrLine* const line = factory_.CreateLine(points_[from], points_[to]);
    VyrListPtrVyrCurve curves{line};
    for (VyrSurface* surface : surfaces) {
      VyrSurParam start, end;
      surface->GetParam(points_[from], start);
      surface->GetParam(points_[to], end);
      curves.Append(factory_.CreatePLine(surface, start, end));
    }
    VyrEdgeCurve* const curve = factory_.CreateEdgeCurve(curves);
    edge = body_->CreateEdge(curve);
    const VyrCrvLimits limits = line->GetLimits();
    edge->SetVertex(GetVertex(from), 1, factory_.CreatePointOnEdgeCurve(curve, line, limits.GetLow()));
    edge->SetVertex(GetVertex(to), -1, factory_.CreatePointOnEdgeCurve(curve, line, limits.GetHigh()));
    return edge;
  }

  VyrGeoFactory& factory_;
  const std::vector<VyrMathPoint>& points_;
  const Pieces& pieces_;
  VyrBody* body_ = nullptr;
  std::vector<VyrMathPlane> planes_;
  std::vector<int> owners_;    // first piece of the plane
  std::vector<short> senses_;  // of the piece's normal on it
  std::vector<VyrVertex*> vertices_;
  std::vector<int> sides_;       // number of each side, piece after piece
  std::vector<VyrEdge*> edges_;  // by number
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
