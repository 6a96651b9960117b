/*
 * Builds a polyhedral copy of a body, with triangles for faces and chains of straight edges for
 * wires, and records which new cells come from which exact cell. PolyCopier first meshes and
 * cleans the triangles, then makes faces from them in a helper body, and last rebuilds the domains
 * out of these pieces. Points are shared by a key of cell and cut, so that faces and edges meet in
 * the same numbers. If a face cannot be meshed or a wire has no line, Copy duplicates the exact
 * body instead.
 */
#include "VyrCreatePolyBody.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrFaceMesher.h"
#include "VyrFlatTriangles.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrLoop.h"
#include "VyrLump.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTolerance.h"
#include "VyrTopData.h"
#include "VyrVertex.h"
#include "VyrVolume.h"

namespace {
class PolyCopier {
public:
  PolyCopier(VyrGeoFactory& factory, VyrBody& exact, const VyrTessSettings& settings, const VyrFittingSides* fitting)
      : factory_(factory), exact_(exact), settings_(settings), cuts_(&exact, settings, fitting) {}

  // Null for a body with unbounded cells.
  VyrBody* Run() {
    // Nothing has been created in the factory yet, so a failure here needs no cleaning up.
    if (!MeshFaces()) return nullptr;
    if (!triangles_.empty()) MakeFaces();
    result_ = factory_.CreateBody();
    result_->MarkPolyhedral();
    bool isDone = true;
    for (int i = 1; i <= exact_.GetNbDomains() && isDone; ++i) isDone = CopyDomain(*exact_.GetDomain(i));
    // The helper body can go only after the shells have taken its faces.
    if (faceMaker_) factory_.Remove(faceMaker_);
    if (isDone) return result_;
    // A wire may fail after other domains were copied; the partial result must not stay in the
    // factory.
    factory_.Remove(result_);
    return nullptr;
  }

  void Report(VyrKroJournalList& journal) const {
    VyrListPtrVyrCell cells;
    // Walks the cells of the exact body rather than the map, whose order depends on addresses.
    exact_.GetAllCells(cells);
    for (VyrCell* cell : cells) {
      const auto found = pieces_.find(cell);
      if (found != pieces_.end()) journal.ReportModification({cell}, found->second);
    }
  }

private:
  int GetPoint(const void* cell, int cut, const VyrMathPoint& place) {
    // The first place given for a key is kept, and later calls with that key only get its number.
    const auto [found, isNew] = shared_.try_emplace({cell, cut}, static_cast<int>(points_.size()));
    if (isNew) points_.push_back(place);
    return found->second;
  }

  bool MeshFaces() {
    VyrListPtrVyrCell faces;
    exact_.GetAllCells(faces, 2);
    for (VyrCell* cell : faces) {
      auto* face = static_cast<VyrFace*>(cell);
      VyrFaceMesher mesher(face, cuts_, settings_);
      if (!mesher.Run()) return false;
      std::vector<int> numbers;
      for (const VyrFaceMesher::Node& node : mesher.GetNodes()) {
        const void* owner = node.vertex ? static_cast<const void*>(node.vertex) : node.edge;
        // A node inside the face has no owner and gets a new point each time.
        numbers.push_back(owner ? GetPoint(owner, node.cut, node.point) : static_cast<int>(points_.size()));
        if (!owner) points_.push_back(node.point);
      }
      for (const auto& [a, b, c] : mesher.GetTriangles()) {
        const std::vector<int> corners = {numbers[a], numbers[b], numbers[c]};
        if (corners[0] == corners[1] || corners[1] == corners[2] || corners[2] == corners[0]) continue;
        triangles_.push_back(corners);
        // Kept in step with the triangles: owner i is the face that triangle i came from.
        owners_.push_back(face);
      }
    }
    // Uniting goes first, so that the flat triangles are looked for among the final corner
    // numbers.
    UniteNearCorners();
    flats_.Drop();
    return true;
  }

  // Beside a pole corners of a triangle may lie nearer to each other than the resolution: they are one then.
  void UniteNearCorners() {
    const double resolution = exact_.GetTolerance().GetResolution();
    std::map<int, int> united;  // the higher number first
    const auto lead = [&](int corner) {
      // Follows the chain to its end: with 7 united to 4 and 4 to 2, corner 7 leads to 2. It ends
      // because each step goes to a lower number.
      for (auto found = united.find(corner); found != united.end(); found = united.find(corner)) corner = found->second;
      return corner;
    };
    for (const std::vector<int>& triangle : triangles_) {
      for (int k = 0; k < 3; ++k) {
        // Called with a list, minmax returns values; with two temporaries as arguments it would
        // return references that dangle.
        const auto [low, high] = std::minmax({lead(triangle[k]), lead(triangle[(k + 1) % 3])});
        // Both numbers are leads, so the higher one has no entry yet and no earlier union is
        // overwritten.
        if (low != high && points_[low].DistanceTo(points_[high]) < resolution) united[high] = low;
      }
    }
    if (united.empty()) return;
    // Lines along edges are looked up later through this map and must give the same numbers as the
    // triangle corners.
    for (auto& [place, number] : shared_) number = lead(number);
    std::size_t kept = 0;
    for (std::size_t i = 0; i < triangles_.size(); ++i) {
      std::vector<int> corners = triangles_[i];
      for (int& corner : corners) corner = lead(corner);
      if (corners[0] == corners[1] || corners[1] == corners[2] || corners[2] == corners[0]) continue;
      // Moves the remaining triangles forward in place, each with its owner; kept never runs ahead
      // of i.
      triangles_[kept] = corners;
      owners_[kept++] = owners_[i];
    }
    triangles_.resize(kept);
    owners_.resize(kept);
  }

  // The faces of the new body were made in the order of the triangles.
  void MakeFaces() {
    faceMaker_ = factory_.CreatePolyBody(points_, triangles_, 2);
    VyrListPtrVyrCell faces;
    faceMaker_->GetAllCells(faces, 2);
    // Sorting by tag restores the order of making, on which the pairing of face i with triangle i
    // - 1 rests.
    faces.QuickSort([](const VyrCell* a, const VyrCell* b) { return a->GetTag() < b->GetTag() ? -1 : 1; });
    std::map<std::pair<int, int>, VyrEdge*> edges;
    for (int i = 1; i <= faces.Size(); ++i) {
      pieces_[owners_[i - 1]].Append(faces[i]);
      const std::vector<int>& corners = triangles_[i - 1];
      VyrLoop* loop = static_cast<VyrFace*>(faces[i])->GetDomain(1);
      for (int k = 0; k < 3; ++k) {
        // The loop is taken to begin at the first corner, its edge k + 1 running from corner k to
        // the next. The ordered pair lets both triangles at a side name the same edge.
        edges[std::minmax(corners[k], corners[(k + 1) % 3])] = static_cast<VyrEdge*>(loop->GetCell(k + 1));
      }
    }
    FindBorderPieces(edges);
  }

  void FindBorderPieces(const std::map<std::pair<int, int>, VyrEdge*>& edges) {
    VyrListPtrVyrCell exactEdges;
    exact_.GetAllCells(exactEdges, 1);
    for (VyrCell* cell : exactEdges) {
      auto* edge = static_cast<VyrEdge*>(cell);
      const std::vector<int> line = flats_.Refine(GetLine(edge));
      for (std::size_t i = 1; i < line.size(); ++i) {
        const auto found = edges.find(std::minmax(line[i - 1], line[i]));
        // Edges of wires bound no triangle and are not found here; CopyWire gives them their
        // pieces. Two points united into one make no side either.
        if (found == edges.end()) continue;
        // An edge can meet the same piece again, and it is to be listed once.
        pieces_[edge].AppendIfAbsent(found->second);
        AddVertexPieces(*edge, i == 1, i + 1 == line.size(), *found->second);
      }
    }
  }

  // The ends of the first and the last segment are the vertices of the edge.
  void AddVertexPieces(const VyrEdge& edge, bool isFirst, bool isLast, const VyrEdge& segment) {
    // The segment may run against the edge, so the nearer end is chosen by distance, and the start
    // when both are equally far.
    const auto nearest = [&](const VyrVertex& vertex) {
      const VyrMathPoint place = vertex.GetMathPoint();
      VyrVertex *a = segment.GetStartVertex(), *b = segment.GetEndVertex();
      return place.DistanceTo(a->GetMathPoint()) <= place.DistanceTo(b->GetMathPoint()) ? a : b;
    };
    if (isFirst) pieces_[edge.GetStartVertex()].AppendIfAbsent(nearest(*edge.GetStartVertex()));
    if (isLast) pieces_[edge.GetEndVertex()].AppendIfAbsent(nearest(*edge.GetEndVertex()));
  }

  // Numbers of the points along an edge; empty for one without end.
  std::vector<int> GetLine(VyrEdge* edge) {
    const VyrKroEdgeTess* tess = cuts_.Get(edge);
    std::vector<int> line;
    for (int i = 0; tess && i < tess->GetNbPoints(); ++i) {
      const bool isFirst = i == 0, isLast = i + 1 == tess->GetNbPoints();
      // The keys must match those of the mesh nodes, or borders would get second points. Four
      // points on an edge give start vertex with 0, edge with 1, edge with 2 and end vertex with
      // 0.
      const void* owner = isFirst ? edge->GetStartVertex() : isLast ? edge->GetEndVertex() : static_cast<void*>(edge);
      line.push_back(GetPoint(owner, isFirst || isLast ? 0 : i, tess->GetPoint(i)));
    }
    return line;
  }

  // False for an unbounded wire.
  bool CopyDomain(const VyrDomain& domain) {
    switch (domain.GetDimension()) {
      case 3:
        result_->AddDomain(CopyLump(domain));
        return true;
      case 2:
        result_->AddDomain(CopyShell(domain));
        return true;
      case 1:
        return CopyWire(domain);
      default:
        return CopyVertexDomain(domain);
    }
  }

  VyrLump* CopyLump(const VyrDomain& lump) {
    VyrLump* copy = result_->CreateLump();
    for (int i = 1; i <= lump.GetNbCells(); ++i) {
      VyrCell* volume = lump.GetCell(i);
      VyrVolume* image = result_->CreateVolume();
      // The shells find their face pieces ready, since MakeFaces ran before any domain is copied.
      for (int k = 1; k <= volume->GetNbDomains(); ++k) image->AddDomain(CopyShell(*volume->GetDomain(k)));
      copy->AddCell(image);
      pieces_[volume].Append(image);
    }
    return copy;
  }

  VyrShell* CopyShell(const VyrDomain& shell) {
    VyrShell* copy = result_->CreateShell(shell.GetLocation());
    for (int i = 1; i <= shell.GetNbCells(); ++i) {
      short sense = 1;
      VyrCell* face = shell.GetCell(i, &sense);
      // The pieces are turned the way of the surface.
      for (VyrGeometry* piece : pieces_[face]) {
        // Two reversals cancel: sense -1 on a face with orientation -1 adds the piece with 1.
        copy->AddCell(static_cast<VyrFace*>(piece), sense * face->GetGeometryOrientation());
      }
    }
    return copy;
  }

  bool CopyWire(const VyrDomain& wire) {
    std::vector<int> line;
    std::vector<std::pair<VyrEdge*, std::size_t>> ends;  // of each edge in the line
    for (int i = 1; i <= wire.GetNbCells(); ++i) {
      short sense = 1;
      auto* edge = static_cast<VyrEdge*>(wire.GetCell(i, &sense));
      std::vector<int> next = GetLine(edge);
      // An edge without a line makes the whole copy fail, and Copy then falls back to duplication.
      if (next.empty()) return false;
      if (sense == -1) std::reverse(next.begin(), next.end());
      // Leaves out the first point of each later edge, which is the last one of the edge before:
      // 0, 1, 2 and 2, 3 join to 0, 1, 2, 3, with the ends at 2 and 3.
      line.insert(line.end(), next.begin() + !line.empty(), next.end());
      ends.push_back({edge, line.size() - 1});
    }
    VyrDomain* copy = TakeDomain(factory_.CreatePolyBody(points_, {line}, 1));
    std::size_t segment = 0;
    for (const auto& [edge, end] : ends) {
      // Segments count from 0 and run up to the end of each edge: with the ends 2 and 3, segments
      // 0 and 1 belong to the first edge and segment 2 to the second.
      for (const std::size_t first = segment; segment < end; ++segment) {
        auto* piece = static_cast<VyrEdge*>(copy->GetCell(static_cast<int>(segment) + 1));
        pieces_[edge].Append(piece);
        AddVertexPieces(*edge, segment == first, segment + 1 == end, *piece);
      }
    }
    return true;
  }

  bool CopyVertexDomain(const VyrDomain& domain) {
    auto* vertex = static_cast<VyrVertex*>(domain.GetCell(1));
    pieces_[vertex].Append(TakeDomain(factory_.CreatePolyBody({vertex->GetMathPoint()}, {{0}}, 0))->GetCell(1));
    return true;
  }

  // Moves the only domain of a body into the result.
  VyrDomain* TakeDomain(VyrBody* maker) {
    VyrDomain* domain = maker->GetDomain(1);
    // The domain must change over before its maker is removed, since it is used afterwards.
    result_->AddDomain(domain);
    factory_.Remove(maker);
    return domain;
  }

  VyrGeoFactory& factory_;
  VyrBody& exact_;
  // A copy, because the constructor is handed the temporary that Limit returns.
  const VyrTessSettings settings_;
  VyrEdgeCuts cuts_;
  std::vector<VyrMathPoint> points_;
  std::map<std::pair<const void*, int>, int> shared_;  // in an order that differs from run to run
  std::vector<std::vector<int>> triangles_;
  std::vector<VyrFace*> owners_;
  VyrFlatTriangles flats_{points_, triangles_, owners_, exact_.GetTolerance().GetResolution()};
  VyrBody *faceMaker_ = nullptr, *result_ = nullptr;
  // From a cell of the exact body to its new cells. Shells read the pieces of faces from it, and
  // Report hands it to the journal.
  std::unordered_map<const VyrCell*, VyrListPtrVyrGeometry> pieces_;
};

// Facets so near to the body are as good as finer ones, whose corners would be one place.
VyrTessSettings Limit(const VyrTessSettings& asked, const VyrBody& exact) {
  constexpr double kFinest = 0.01;
  // With a resolution of 0.001 the least sag is 1e-5: an asked sag of 1e-7 is raised to that, and
  // 0.1 stays. Step and angle pass unchanged.
  const double least = kFinest * exact.GetTolerance().GetResolution();
  VyrTessSettings settings(std::max(asked.GetSag(), least), asked.GetStep(), asked.GetMaxAngle());
  settings.SetSag1D(std::max(asked.GetSag1D(), least));
  return settings;
}

VyrBody* Copy(VyrGeoFactory* factory, VyrTopData* data, VyrBody* exact, const VyrTessSettings& settings,
              const VyrFittingSides* fitting) {
  PolyCopier copier(*factory, *exact, Limit(settings, *exact), fitting);
  if (VyrBody* made = copier.Run()) {
    // Reported only after success, so that the journal has no cells of a result that was given up.
    if (data && data->GetJournal()) copier.Report(*data->GetJournal());
    return made;
  }
  // Unbounded cells come over whole.
  VyrBody* copy = factory->CreateBody();
  const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(copy->CreateSmartDuplicator(exact, data));
  duplicator->SetFullDuplication(1);
  duplicator->Run();
  copy->MarkPolyhedral();
  return copy;
}
}  // namespace

VyrBody* VyrCreatePolyBody(VyrGeoFactory* factory, VyrTopData* data, VyrBody* exact, const VyrTessSettings& settings) {
  if (!factory || !exact) return nullptr;
  const VyrFittingSides fitting(*exact, settings.GetSag());
  // The fitting sides live until Copy returns, as the copier works with their address; when there
  // are none, null is passed.
  return Copy(factory, data, exact, settings, fitting.IsEmpty() ? nullptr : &fitting);
}

VyrBody* VyrCreateFittingPolyBody(VyrGeoFactory* factory, VyrTopData* data, VyrBody* exact,
                                  const VyrTessSettings& settings, const VyrBody& polyhedral) {
  if (!factory || !exact) return nullptr;
  // Here the sides come from comparing with the given polyhedral body, and they are passed on even
  // if empty.
  const VyrFittingSides fitting(*exact, polyhedral, settings.GetSag());
  return Copy(factory, data, exact, settings, &fitting);
}
