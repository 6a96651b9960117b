/*
 * Turns points and lists of point numbers into a body of loose vertices, polylines or flat
 * polygons, for dimension 0, 1 or 2. The input is first checked and reduced to index arrays of
 * corners, edges, pieces at edges and planes, so input refused there throws before a body exists.
 * Cells are then made from the arrays and gathered into domains, while their shapes are left to a
 * VyrFlatShapes that takes the arrays over. The steps share sides_, which has one edge number per
 * side in the order of VisitSides, and therefore depend on their order.
 */
#include <algorithm>
#include <cmath>
#include <span>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFlatShapes.h"
#include "VyrGeoFactory.h"
#include "VyrLoop.h"
#include "VyrObjectRegistry.h"
#include "VyrShell.h"
#include "VyrTolerance.h"
#include "VyrUnitedSets.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

namespace {
using Pieces = std::vector<std::vector<int>>;

// Makes the cells of a polyhedral body, each vertex and edge once for the points that it names.
class PolyBodyMaker {
public:
  PolyBodyMaker(VyrGeoFactory& factory, const std::vector<VyrMathPoint>& points, const Pieces& pieces, int dimension)
      : factory_(factory), points_(points), pieces_(pieces), dimension_(dimension) {}

  VyrBody* Make() {
    CheckPoints();
    NumberCorners();
    NumberEdges();
    FindPiecesAtEdges();
    if (dimension_ == 2) FindPlanes();
    body_ = factory_.CreateBody();
    try {
      body_->MarkPolyhedral();
      MakeCells();
      // Has to come after MakeCells, whose edges it counts, and before PromiseShapes, which moves
      // net_ away. Wires, vertex domains and coherent shells read net_ or sides_ numbering too;
      // MakeShells works from the cells alone.
      const bool isCoherent = LookOneWay();
      if (dimension_ == 0) MakeVertexDomains();
      if (dimension_ == 1) MakeWires();
      if (dimension_ == 2 && isCoherent) MakeCoherentShells();
      PromiseShapes();
      if (!isCoherent) MakeShells();  // the shapes tell what belongs together where many faces meet
    } catch (...) {
      RemoveAllMade();
      throw;
    }
    return body_;
  }

private:
  void RemoveAllMade() {
    VyrListPtrVyrGeometry made;
    const VyrObjectRegistry& registry = factory_.GetRegistry();
    // The body is the first object that Make creates, so the walk from it reaches what followed.
    // The objects are listed before the first is removed, because each step needs the tag of one
    // that still exists.
    for (VyrGeometry* next = body_; next; next = registry.FindAfter(next->GetTag())) made.Append(next);
    for (VyrGeometry* object : made) factory_.Remove(object);
  }

  // Pieces and points by the caller's numbers.
  void CheckPoints() const {
    const auto isPoint = [&](int i) {
      // The distance from the origin is finite only if no coordinate is infinite or NaN, so one
      // test covers all three.
      return i >= 0 && i < static_cast<int>(points_.size()) && std::isfinite(points_[i].DistanceTo(VyrMathO));
    };
    const std::size_t least = dimension_ == 2 ? 3 : dimension_ + 1;
    for (std::size_t number = 0; number < pieces_.size(); ++number) {
      const std::vector<int>& piece = pieces_[number];
      if (dimension_ < 0 || dimension_ > 2 || piece.size() < least || (dimension_ == 0 && piece.size() > 1)) {
        Refuse(number, "does not fit the dimension");
      }
      for (const int point : piece) {
        if (!isPoint(point)) Refuse(number, "has no point " + std::to_string(point));
      }
      // Only successive points are compared. A polygon starts at 0 to include its closing side:
      // with four points, i = 0 compares the last, 3, with 0. A polyline starts at 1, so it may
      // end at the point where it began.
      for (std::size_t i = dimension_ == 2 ? 0 : 1; i < piece.size(); ++i) {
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

  // ---- The net

  void NumberCorners() {
    // Points get new numbers in the order of first use, and those that no piece names get no
    // vertex. Pieces {5, 2, 7} and {7, 2, 9} give the points 5, 2, 7, 9, the items 0, 1, 2, 2, 1,
    // 3 and the ends 0, 3, 6; piece p has the items from ends[p] up to ends[p + 1]. Numbers
    // decide, not places: two numbers for one place give two vertices.
    std::size_t count = 0;
    for (const std::vector<int>& piece : pieces_) count += piece.size();
    net_.corners.items.reserve(count);
    net_.corners.ends.reserve(pieces_.size() + 1);
    net_.corners.ends.push_back(0);
    net_.points.reserve(points_.size());
    std::vector<int> numbers(points_.size(), -1);
    for (const std::vector<int>& piece : pieces_) {
      for (const int point : piece) {
        if (numbers[point] < 0) {
          numbers[point] = static_cast<int>(net_.points.size());
          net_.points.push_back(points_[point]);
        }
        net_.corners.items.push_back(numbers[point]);
      }
      net_.corners.ends.push_back(static_cast<int>(net_.corners.items.size()));
    }
  }

  // Polygons have a side from the last corner to the first one, too.
  template <class Visit>
  void VisitSides(const Visit& visit) const {
    // This order is what sides_ is built on. A visitor that reads sides_ alongside must advance
    // exactly once per visit, or it takes the edges of other sides.
    for (int piece = 0; piece < net_.corners.Size(); ++piece) {
      const std::span<const int> corners = net_.corners[piece];
      for (std::size_t i = 1; i < corners.size(); ++i) visit(piece, corners[i - 1], corners[i]);
      if (dimension_ == 2) visit(piece, corners.back(), corners.front());
    }
  }

  // The same number for the same two points. Each edge is sought at the end where fewer corners meet: there are few
  // even where thousands meet at the other one.
  void NumberEdges() {
    const std::size_t count = net_.corners.items.size();
    std::vector<int> nbMeeting(net_.points.size()), firstAt(net_.points.size(), -1), next;
    for (const int corner : net_.corners.items) ++nbMeeting[corner];
    sides_.reserve(count);
    net_.edges.reserve(count / 2 + 1);
    next.reserve(count / 2 + 1);
    VisitSides([&](int, int from, int to) {
      // Edges form linked lists, headed by firstAt and continued by next, each edge in the list of
      // just one of its ends. The point number breaks ties, so that both directions search the
      // same list. With the triangles 0, 1, 2 and 0, 2, 3, two corners meet at 0 and at 2; the
      // sides 2 to 0 and 0 to 2 both look at 0 and find edge 2, and sides_ becomes 0, 1, 2, 2, 3,
      // 4.
      const bool isAtStart = std::pair(nbMeeting[from], from) < std::pair(nbMeeting[to], to);
      const int at = isAtStart ? from : to, other = isAtStart ? to : from;
      int edge = firstAt[at];
      while (edge >= 0 && net_.edges[edge].start != other && net_.edges[edge].end != other) edge = next[edge];
      if (edge < 0) {
        edge = static_cast<int>(net_.edges.size());
        net_.edges.push_back({from, to});
        next.push_back(std::exchange(firstAt[at], edge));
      }
      sides_.push_back(edge);
    });
  }

  void FindPiecesAtEdges() {
    std::vector<int>&ends = net_.piecesAt.ends, &pieces = net_.piecesAt.items;
    // A counting sort with counts shifted by two places: after the sum, ends[e + 1] is where edge
    // e starts, and filling moves it to where e stops, which is where e + 1 starts. For those two
    // triangles the sums are 0, 0, 1, 2, 4, 5, 6; filling and dropping the last leaves 0, 1, 2, 4,
    // 5, 6, so edge 2 has items 2 and 3, the pieces 0 and 1. Below dimension 2 each edge gets an
    // empty range.
    ends.resize(net_.edges.size() + 2);
    if (dimension_ == 2) {
      for (const int edge : sides_) ++ends[edge + 2];
      std::partial_sum(ends.begin(), ends.end(), ends.begin());
      pieces.resize(sides_.size());
      auto side = sides_.begin();
      VisitSides([&](int piece, int, int) { pieces[ends[*side++ + 1]++] = piece; });
    }
    ends.pop_back();
  }

  // Neighbours in one plane share it.
  void FindPlanes() {
    const int count = net_.corners.Size();
    std::vector<VyrMathDirection> normals;
    normals.reserve(count);
    net_.planes.reserve(count);
    senses_.reserve(count);
    const auto isInPlane = [&](int piece, int of, double tolerance) {
      const VyrMathPoint& origin = net_.points[net_.corners[of].front()];
      return std::ranges::all_of(net_.corners[piece], [&](int corner) {
        return std::abs((net_.points[corner] - origin) * normals[of]) <= tolerance;
      });
    };
    auto side = sides_.begin();
    for (int piece = 0; piece < count; ++piece) {
      if (net_.FindNormal(piece).Norm() <= factory_.GetTolerance().GetSquareSmallLength()) ThrowNotPlanar();
      // Stored before the test that follows, since isInPlane reads the normal by piece number.
      normals.push_back(net_.FindPlane(piece).GetNormal());
      if (!isInPlane(piece, piece, factory_.GetResolution())) ThrowNotPlanar();
      int plane = piece;
      for (std::size_t i = 0; i < net_.corners[piece].size(); ++i) {
        // The side advances at each corner, even once a plane is found, to stay in step for the
        // next piece. Pieces at an edge are in ascending order, so the loop can stop at the first
        // one that has no plane yet. The entry in planes is the piece that founded the plane, so a
        // chain of neighbours cannot drift: if piece 1 took plane 0, piece 2 beside it is measured
        // against 0, not against 1.
        for (const int other : net_.piecesAt[*side++]) {
          if (plane < piece || other >= piece) break;
          const int near = net_.planes[other];
          if (isInPlane(piece, near, factory_.GetTolerance().GetLengthTolerance())) plane = near;
        }
      }
      net_.planes.push_back(plane);
      senses_.push_back(plane < piece && normals[piece] * normals[plane] < 0 ? -1 : 1);
    }
  }

  [[noreturn]] static void ThrowNotPlanar() { throw VyrTopOpInError("TopOpInNotPlanar_ERR_5001"); }

  // ---- The cells

  template <class Cell>
  std::vector<Cell*> CreateCells(int dimension, std::size_t count) {
    // The cast is unchecked: the caller must name the class that belongs to the dimension.
    std::vector<Cell*> cells;
    cells.reserve(count);
    while (cells.size() < count) cells.push_back(static_cast<Cell*>(body_->CreateCell(dimension)));
    return cells;
  }

  void MakeCells() {
    // Each kind is made in one unbroken run, of which PromiseShapes passes on only the first tag.
    vertices_ = CreateCells<VyrVertex>(0, net_.points.size());
    edges_ = CreateCells<VyrEdge>(1, net_.edges.size());
    faces_ = CreateCells<VyrFace>(2, net_.planes.size());
    for (std::size_t i = 0; i < edges_.size(); ++i) {
      edges_[i]->SetVertex(vertices_[net_.edges[i].start], 1);
      edges_[i]->SetVertex(vertices_[net_.edges[i].end], -1);
    }
    for (VyrFace* const face : faces_) face->AddDomain(body_->CreateLoop());
    auto side = sides_.begin();
    if (dimension_ == 2) {
      VisitSides([&](int piece, int from, int) { AddEdge(*faces_[piece]->GetDomain(1), *side++, from); });
    }
    for (std::size_t i = 0; i < faces_.size(); ++i) {
      // The polygon runs against the normal of the plane it shares, so the face is turned instead
      // of the plane.
      if (senses_[i] < 0) faces_[i]->SetGeometryOrientation(-1);
    }
  }

  void AddEdge(VyrDomain& domain, int edge, int from) const {
    domain.AddCell(edges_[edge], net_.edges[edge].start == from ? 1 : -1);
  }

  // ---- The domains

  // Two pieces at most meet at each edge, and run through it opposite ways.
  bool LookOneWay() const {
    std::vector<signed char> senses(edges_.size());
    bool isCoherent = true;
    if (dimension_ < 2) return isCoherent;
    auto side = sides_.begin();
    VisitSides([&](int, int from, int to) {
      const signed char sense = from < to ? 1 : -1;
      // An edge starts with sense 0, which differs from both directions, so the first pass is
      // accepted. In the triangles 0, 1, 2 and 0, 2, 3 the common edge is run as 2 to 0 (-1), then
      // as 0 to 2 (1), which is coherent. With 0, 3, 2 as the second, it is run as 2 to 0 twice,
      // and the body goes to MakeShells.
      isCoherent = isCoherent && net_.piecesAt[*side].size() <= 2 && senses[*side] != sense;
      senses[*side++] = sense;
    });
    return isCoherent;
  }

  // One for each connected set, in the order of the first pieces.
  void MakeCoherentShells() {
    VyrUnitedSets connected(faces_.size());
    for (int edge = 0; edge < net_.piecesAt.Size(); ++edge) {
      // Front and back are all there is, as a coherent net has at most two pieces at an edge. At
      // an open border both are the same piece, and nothing changes.
      connected.Unite(net_.piecesAt[edge].front(), net_.piecesAt[edge].back());
    }
    std::vector<VyrShell*> shells(faces_.size());
    for (int piece = 0; piece < static_cast<int>(faces_.size()); ++piece) {
      VyrShell*& shell = shells[connected.Find(piece)];
      if (!shell) body_->AddDomain(shell = body_->CreateShell());
      shell->AddCell(faces_[piece], 1);
    }
  }

  void MakeShells() {
    VyrListPtrVyrCell faces, ordered;
    for (VyrFace* const face : faces_) faces.Append(face);
    VyrRawCollint sizes, senses;
    body_->GroupConnectedCells(faces, ordered, sizes, &senses);
    // Lists count from 1, and the groups follow one another in ordered: sizes 4 and 6 put cells 1
    // to 4 into the first shell and 5 to 10 into the second.
    int next = 1;
    for (int size : sizes) {
      VyrShell* const shell = body_->CreateShell();
      body_->AddDomain(shell);
      for (const int end = next + size; next < end; ++next) shell->AddCell(ordered[next], senses[next]);
    }
  }

  void MakeWires() {
    VyrWire* wire = nullptr;
    int last = -1;
    auto side = sides_.begin();
    VisitSides([&](int piece, int from, int) {
      // The initial -1 matches no piece, so the first side opens a wire as well. Pieces that share
      // a point still get separate wires.
      if (std::exchange(last, piece) != piece) body_->AddDomain(wire = body_->CreateWire());
      AddEdge(*wire, *side++, from);
    });
  }

  void MakeVertexDomains() {
    // One domain per corner, not per vertex: a point named by two pieces gives two domains that
    // hold the same vertex.
    for (const int vertex : net_.corners.items) {
      VyrVertexInVolume* const domain = body_->CreateVertexDomain();
      body_->AddDomain(domain);
      domain->AddCell(vertices_[vertex]);
    }
  }

  // Who walks through the objects of the factory comes to the cells before what makes their shapes.
  void PromiseShapes() {
    const auto getTag = [](const auto& cells) { return cells.empty() ? 0 : cells.front()->GetTag(); };
    auto* const shapes =
        new VyrFlatShapes(&factory_, std::move(net_), {getTag(vertices_), getTag(edges_), getTag(faces_)});
    for (VyrCell* const cell : vertices_) cell->AwaitShape(shapes);
    for (VyrCell* const cell : edges_) cell->AwaitShape(shapes);
    for (VyrCell* const cell : faces_) cell->AwaitShape(shapes);
  }

  VyrGeoFactory& factory_;
  const std::vector<VyrMathPoint>& points_;
  const Pieces& pieces_;
  const int dimension_;
  VyrFlatNet net_;
  std::vector<int> sides_;           // edges, piece after piece
  std::vector<signed char> senses_;  // of the pieces on their planes
  VyrBody* body_ = nullptr;
  std::vector<VyrVertex*> vertices_;
  std::vector<VyrEdge*> edges_;
  std::vector<VyrFace*> faces_;
};
}  // namespace

// The arguments only tell where a body comes from.
VyrBody* VyrGeoFactory::CreateBody(int, const char*, const char*, int) {
  return new VyrBody(this);
}

VyrBody* VyrGeoFactory::CreatePolyBody(const std::vector<VyrMathPoint>& points,
                                       const std::vector<std::vector<int>>& pieces, int dimension) {
  return PolyBodyMaker(*this, points, pieces, dimension).Make();
}
