/*
 * Prepares and keeps what a distance computation needs of two bodies: their cells, boxes, meshes
 * and, where it pays, a choice of the faces that can matter. SetBodies binds the bodies, then
 * Initialize lists their cells, drops what depended on an earlier partner and selects the near
 * faces. The getters for meshes come after that, as they use slots sized along with the lists. A
 * large shell is first described by its face tree alone, which can spare the full scan. What is
 * known of a body is kept while the same body with the same tag stays bound, also when the sides
 * are swapped.
 */
#include "VyrDistanceComputationData.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "DistanceCells.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDistanceEdgeTess.h"
#include "VyrDistanceFaceMesh.h"
#include "VyrDistanceOffsetFacePairs.h"
#include "VyrDistanceUtilities.h"
#include "VyrDistanceVertexPairTess.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrKroOutput.h"
#include "VyrKroTessBody.h"
#include "VyrKroTessellateParam.h"
#include "VyrShell.h"
#include "VyrStatus.h"
#include "VyrVertex.h"

namespace {

VyrMathBox Unite(VyrMathBox a, const VyrMathBox& b) {
  a.AddInside(b);
  return a;
}

// Older models refuse mixed or branching bodies, and bodies without cells unless the other one has volumes.
bool CanBeMeasured(const VyrBody* body1, const VyrBody* body2) {
  const int dimension1 = body1->GetDimension(), dimension2 = body2->GetDimension();
  if (VyrDistanceComputationData::IsOutputEnabled(1)) {
    VyrKroOutput::GetOut() << "Body1 Dim=" << dimension1 << ", Body2 Dim=" << dimension2 << "\n";
  }
  // Dimensions -1 and 3 pass, -1 and 2 do not.
  const bool fit = (dimension1 >= 0 && dimension2 >= 0) || dimension1 == 3 || dimension2 == 3;
  return fit && body1->IsHomogeneous() && body1->IsManifold() && body2->IsHomogeneous() && body2->IsManifold();
}

// The faces of a body that is one large shell, or the volume within it; null for all others.
std::shared_ptr<const VyrFaceTree> GetFaceTree(const VyrBody& body) {
  constexpr int kManyFaces = 64;
  const VyrShell* const shell = VyrFaceTree::GetOnlyShell(body);
  // Below 64 faces there is no tree, and the body is scanned in full.
  return shell && shell->GetNbCells() >= kManyFaces ? VyrFaceTree::Get(*shell) : nullptr;
}

// No farther apart than this, squared, are a face of one body and anything of the other one.
double GetLeastReach(const VyrDistanceBodyData& own, const VyrDistanceBodyData& other) {
  double least = VyrdoubleMax;
  const auto measure = [&](const VyrCell* face) {
    // Points in the united box are at most its diagonal apart. Boxes from 0 to 1 and from 3 to 4
    // on all axes unite to 4 by 4 by 4, which gives 16 + 16 + 16 = 48.
    least = std::min(least, Unite(GetBox(face), other.box).GetSize().SquareNorm());
  };
  if (!own.faceTree) {
    for (const VyrCell* const face : own.cells[2]) measure(face);
    return least;
  }
  VyrMathPoint low, high;
  other.box.GetExtremities(low, high);
  const auto mayBeLess = [&](const VyrMathBox& group) {
    VyrMathPoint groupLow, groupHigh;
    group.GetExtremities(groupLow, groupHigh);
    // This is the smallest united box that a face somewhere in the group could give, so a group
    // that fails here holds no better face. On one axis, the other body from 0 to 2 and a group
    // from 5 to 9 give 5 - 0 = 5.
    const VyrMathVector size(std::max(high.GetX(), groupLow.GetX()) - std::min(low.GetX(), groupHigh.GetX()),
                             std::max(high.GetY(), groupLow.GetY()) - std::min(low.GetY(), groupHigh.GetY()),
                             std::max(high.GetZ(), groupLow.GetZ()) - std::min(low.GetZ(), groupHigh.GetZ()));
    return size.SquareNorm() < least;
  };
  // Exact boxes of faces that may change are made anew each time: the boxes of groups tell which ones are worth it.
  const auto narrow = [&](const VyrMathBox& group) {
    if (!mayBeLess(group)) return false;
    // The united box of the whole group holds that of each of its faces, so its diagonal is a
    // valid limit before any single face is measured.
    least = std::min(least, Unite(group, other.box).GetSize().SquareNorm());
    return true;
  };
  const VyrBoxTree& tree = own.faceTree->GetTree();
  // The first walk lowers the limit with the boxes of groups alone. The second one then measures
  // only faces in groups that can still beat it, which keeps the number of exact boxes small.
  tree.Walk(narrow, [](int) {});
  tree.Walk(mayBeLess, [&](int i) { measure(own.faceTree->GetFace(i)); });
  return least;
}

// In the order of the body.
VyrListPtrVyrFace FindNearFaces(const VyrDistanceBodyData& own, const VyrMathBox& box, double squaredReach) {
  const auto isNear = [&](const VyrMathBox& one) { return one.SquareDistanceTo(box) <= squaredReach; };
  VyrListPtrVyrFace near;
  const auto add = [&](VyrFace* face) {
    if (isNear(GetBox(face))) near.Append(face);
  };
  if (!own.faceTree) {
    for (VyrCell* const face : own.cells[2]) add(static_cast<VyrFace*>(face));
    return near;
  }
  std::vector<int> found;
  own.faceTree->GetTree().Walk(isNear, [&](int i) { found.push_back(i); });
  // The walk finds faces in the order of the tree; sorting the indices restores that of the shell.
  std::sort(found.begin(), found.end());
  // The boxes in the tree only preselect: each face is tested again with its own box.
  for (const int i : found) add(own.faceTree->GetFace(i));
  return near;
}

double GetSquaredDistance(const VyrListPtrVyrVertex& some, const VyrListPtrVyrVertex& others) {
  // If either list is empty the result stays at the largest double, which has no effect in a
  // minimum.
  double least = VyrdoubleMax;
  for (const VyrVertex* const a : some) {
    for (const VyrVertex* const b : others) {
      least = std::min(least, a->GetMathPoint().SquareDistanceTo(b->GetMathPoint()));
    }
  }
  return least;
}

// Faces of two large shells that are near faces of the other one, in the order of their shells. Facets tell the nearest
// ones, and how near they are. Otherwise some pairs tell whose boxes are nearest.
VyrDistanceRange FindNearFaces(const VyrFaceTree& first, const VyrFaceTree& second, double resolution,
                               VyrListPtrVyrFace (&near)[2]) {
  // Facets help only if both shells have them, so the second shell is not asked when the first has
  // none.
  const VyrFacetTree *const facets = first.GetFacets(), *const otherFacets = facets ? second.GetFacets() : nullptr;
  if (otherFacets) {
    constexpr double kRounding = 1e-3;  // of the resolution
    const VyrFacetTree::Nearest found = facets->FindNearest(*otherFacets, kRounding * resolution);
    for (const int i : found.here) near[0].Append(first.GetFace(i));
    for (const int i : found.there) near[1].Append(second.GetFace(i));
    return {found.distance, found.greatest + resolution};
  }
  int left = 500;
  double reach = VyrdoubleMax;
  first.GetTree().VisitNearestPairs(second.GetTree(), [&](int i, int j, double squaredDistance) {
    // Pairs come nearest first, so one beyond the reach ends the visit. The counter ends it at the
    // 500th pair; stopping early only leaves the reach wider than it could be, not wrong.
    if (squaredDistance >= reach || --left == 0) return false;
    const VyrFace *const a = first.GetFace(i), *const b = second.GetFace(j);
    // Both values are upper limits for the distance of the bodies: the diagonal around two faces,
    // and the distance between two of their vertices.
    reach = std::min({reach, Unite(a->GetLooseBox(), b->GetLooseBox()).GetSize().SquareNorm(),
                      GetSquaredDistance(VyrCellsOf<VyrVertex>(a), VyrCellsOf<VyrVertex>(b))});
    return true;
  });
  std::vector<bool> isNear[2] = {std::vector<bool>(first.GetNbFaces()), std::vector<bool>(second.GetNbFaces())};
  // The reach is squared while the search takes a plain distance. The resolution on top keeps
  // pairs that lie right at the limit.
  for (const auto& [i, j] : first.GetTree().FindPairs(second.GetTree(), std::sqrt(reach) + resolution)) {
    // A face may occur in many pairs. Marking it first lists it once, and the loop below then
    // follows the order of the shell.
    isNear[0][i] = isNear[1][j] = true;
  }
  for (const int side : {0, 1}) {
    const VyrFaceTree& faces = side ? second : first;
    for (int i = 0; i < faces.GetNbFaces(); ++i) {
      if (isNear[side][i]) near[side].Append(faces.GetFace(i));
    }
  }
  // Boxes choose the faces but give no range for the distance, so it stays at its default.
  return {};
}

int GetNbFaces(const VyrDistanceBodyData& data) {
  // A side with a face tree may not have listed its cells yet, so the tree is asked first.
  return data.faceTree ? data.faceTree->GetNbFaces() : data.cells[2].Size();
}

// The boxes of both bodies lie apart, so that only some faces can matter.
bool IsWorthSelecting(const VyrDistanceBodyData& own, const VyrDistanceBodyData& other) {
  if (GetNbFaces(own) < 2 || !own.isInModelBox || !other.isInModelBox) return false;
  VyrMathBox around = other.box;
  // The box of the other body grows by its own diagonal and by the gap: a unit cube 5 away grows
  // by 1.73 + 5 = 6.73. If this body still fits inside, choosing among its faces is not tried.
  around.Inflate(other.box.GetSize().Norm() + std::sqrt(own.box.SquareDistanceTo(other.box)));
  return !around.IsContaining(own.box);
}

}  // namespace

VyrDistanceBodyData::VyrDistanceBodyData() = default;
VyrDistanceBodyData::VyrDistanceBodyData(VyrDistanceBodyData&& other) noexcept = default;
VyrDistanceBodyData& VyrDistanceBodyData::operator=(VyrDistanceBodyData&& other) noexcept = default;
VyrDistanceBodyData::~VyrDistanceBodyData() = default;

VyrDistanceComputationData::VyrDistanceComputationData(VyrBody* body1, VyrBody* body2, bool allCells,
                                                       bool reducedEdgeBox, VyrSoftwareConfiguration* configuration,
                                                       VyrGeoFactory* factory)
    : configuration_(configuration),
      factory_(factory),
      allCells_(allCells),
      reducedEdgeBox_(reducedEdgeBox),
      vertexPairs_(std::make_unique<VyrDistanceVertexPairTess>(factory, configuration, 0.0)) {
  SetBodies(body1, body2);
}

VyrDistanceComputationData::~VyrDistanceComputationData() = default;

void VyrDistanceComputationData::Clear(VyrDistanceSide side) {
  sides_[side] = {};
  vertexPairs_->ResetSide(side);
  // This makes the next Initialize do its work again.
  isNewPair_ = true;
}

void VyrDistanceComputationData::Bind(VyrDistanceSide side, VyrBody* body) {
  // A null body leaves the side as it is. The tag is compared too, since the same address alone
  // does not prove that it is still the same body.
  if (!body || (sides_[side].body == body && sides_[side].tag == body->GetTag())) return;
  Clear(side);
  sides_[side].body = body;
  sides_[side].tag = body->GetTag();
}

void VyrDistanceComputationData::SetBodies(VyrBody* body1, VyrBody* body2) {
  // What is known of a body goes with it to the other side.
  if (body1 == sides_[1].body || body2 == sides_[0].body) SwapBodies();
  Bind(VyrDistanceSide1, body1);
  Bind(VyrDistanceSide2, body2);
}

void VyrDistanceComputationData::ResetBody(VyrBody* body) {
  for (const VyrDistanceSide side : {VyrDistanceSide1, VyrDistanceSide2}) {
    if (sides_[side].body == body) Clear(side);
  }
}

void VyrDistanceComputationData::SwapBodies() {
  std::swap(sides_[0], sides_[1]);
  // The vertex pairs keep lists per side, which have to follow their bodies.
  vertexPairs_->SwapSides();
}

int VyrDistanceComputationData::Initialize() {
  if (!sides_[0].body || !sides_[1].body) return E_FAIL;
  if (!allCells_ && !VyrIsAtLevel(configuration_, VyrKroVersionLevel_ParallelGraphSolver_NewTangencyPointCases) &&
      !CanBeMeasured(sides_[0].body, sides_[1].body)) {
    return E_FAIL;
  }
  // For the same pair all lists, meshes and selections stay valid.
  if (!isNewPair_) return S_OK;
  const bool selects = !allCells_ && VyrDistanceUtilities::DoUseNewTopoScan(configuration_);
  for (const VyrDistanceSide side : {VyrDistanceSide1, VyrDistanceSide2}) {
    // A side scanned earlier keeps its lists. Where faces may be selected, a side that Describe
    // accepts is not scanned yet, because SelectNearCells may need only a part of it.
    if (!sides_[side].isScanned && (!selects || !Describe(side))) Scan(side);
  }
  // This must come before the selection, because it clears the tables and partial lists that the
  // selection fills.
  ForgetOtherBody();
  if (selects) SelectNearCells();
  offsetFacePairs_ = VyrDistanceOffsetFacePairs::Build(*this, factory_);
  isNewPair_ = false;
  return S_OK;
}

bool VyrDistanceComputationData::Describe(VyrDistanceSide side) {
  VyrDistanceBodyData& data = sides_[side];
  if (data.faceTree) return true;
  std::shared_ptr<const VyrFaceTree> faceTree = GetFaceTree(*data.body);
  const double size = factory_->GetModelSize();
  // Only a shell within the model cube, from -size to size on each axis, is described by its tree.
  // Anything else gets the full scan, which also deals with infinite cells.
  if (!faceTree || !VyrMathBox({-size, -size, -size}, {size, size, size}).IsContaining(faceTree->GetTree().GetBox())) {
    return false;
  }
  data.box = faceTree->GetTree().GetBox();
  data.faceTree = std::move(faceTree);
  data.dimension = data.body->GetDimension();
  data.isInModelBox = true;
  return true;
}

void VyrDistanceComputationData::Scan(VyrDistanceSide side) {
  VyrDistanceBodyData& data = sides_[side];
  for (int dimension : {0, 1, 2}) {
    VyrListPtrVyrCell cells;
    data.body->GetAllCells(cells, dimension);
    data.cells[dimension].Insert(cells);
  }
  data.dimension = data.body->GetDimension();
  // A side with a face tree already got its box and its place in the model from Describe.
  if (!data.faceTree) {
    data.body->GetBoundingBox(data.box);
    data.isInModelBox = !data.body->IsInfinite();
  }
  // The edges are looked at only if the body is not within the model box. With no edges at all the
  // answer is then true, and the same goes for the vertices below.
  data.edgesAtBorder =
      !data.isInModelBox && std::all_of(data.cells[1].begin(), data.cells[1].end(), [this](auto* edge) {
        return VyrDistanceUtilities::IsInfiniteEdgeBeyondModel(static_cast<VyrEdge*>(edge), factory_);
      });
  data.verticesAtBorder = !data.isInModelBox && std::all_of(data.cells[0].begin(), data.cells[0].end(),
                                                            [](auto* vertex) { return vertex->IsInfinite(); });
  data.isScanned = true;
  FinishList(side);
}

// The side stays marked as not scanned, so ForgetOtherBody throws this partial list away before
// the next partner.
void VyrDistanceComputationData::ListCellsOf(const VyrListPtrVyrFace& faces, VyrDistanceSide side) {
  for (const VyrFace* const face : faces) {
    for (int dimension : {0, 1, 2}) {
      VyrListPtrVyrCell cells;
      face->GetAllCells(cells, dimension);
      sides_[side].cells[dimension].Insert(cells);
    }
  }
  FinishList(side);
}

void VyrDistanceComputationData::FinishList(VyrDistanceSide side) {
  VyrDistanceBodyData& data = sides_[side];
  // One slot per cell: positions in the tables start at 1, so the cell at position 5 uses slot 4.
  // The slots start out empty and are filled by the getters on demand.
  for (auto& meshes : data.faceMeshes) meshes.resize(data.cells[2].Size());
  data.edgeTessellations.resize(data.cells[1].Size());
  data.allCells = allCells_;
  if (IsOutputEnabled(1)) {
    VyrKroOutput::GetOut() << (data.isScanned ? "Full" : "Partial") << " topology scanned for Body" << side + 1 << ": "
                           << data.cells[2].Size() << " faces, " << data.cells[1].Size() << " edges, "
                           << data.cells[0].Size() << " vertices.\n";
  }
}

void VyrDistanceComputationData::ForgetOtherBody() {
  range_ = {};
  for (const VyrDistanceSide side : {VyrDistanceSide1, VyrDistanceSide2}) {
    VyrDistanceBodyData& data = sides_[side];
    for (int dimension : {0, 1, 2}) {
      // Without a table all cells of the side count as selected.
      data.selectedCells[dimension] = nullptr;
      if (data.allCells) continue;
      data.boxTrees[dimension] = nullptr;
      data.boxTreeBounds[dimension] = -1.0;
    }
    // A partial list was chosen for the former partner. Its meshes go with it, because their slots
    // follow the positions in that list, and so do the vertices handed to the pair search.
    if (!data.isScanned) {
      for (VyrCellHashTable& cells : data.cells) cells = VyrCellHashTable();
      for (auto& meshes : data.faceMeshes) meshes.clear();
      data.edgeTessellations.clear();
      vertexPairs_->ResetSide(side);
    }
    // On a side scanned in full the meshes outlive the change of partner and are only reset.
    for (auto& meshes : data.faceMeshes) {
      for (auto& mesh : meshes) {
        if (mesh) mesh->Reset();
      }
    }
    for (auto& tessellation : data.edgeTessellations) {
      if (tessellation) tessellation->Reset();
    }
  }
}

void VyrDistanceComputationData::SelectNearCells() {
  VyrListPtrVyrFace near[2];
  bool isWorth[2] = {true, true};
  if (sides_[0].faceTree && sides_[1].faceTree) {
    range_ = FindNearFaces(*sides_[0].faceTree, *sides_[1].faceTree, factory_->GetResolution(), near);
  } else {
    std::optional<double> reach;
    for (const VyrDistanceSide side : {VyrDistanceSide1, VyrDistanceSide2}) {
      const VyrDistanceBodyData &own = sides_[side], &other = sides_[1 - side];
      isWorth[side] = IsWorthSelecting(own, other);
      if (!isWorth[side]) continue;
      // The limit is the smaller one of both directions and so serves both sides; it is computed
      // at most once, and only if a side is worth selecting.
      if (!reach) {
        const double least = std::sqrt(std::min(GetLeastReach(own, other), GetLeastReach(other, own)));
        // The resolution is added to the plain distance, not to its square: 3 with a resolution of
        // 0.001 gives 3.001 squared, about 9.006.
        reach = (least + factory_->GetResolution()) * (least + factory_->GetResolution());
      }
      near[side] = FindNearFaces(own, other.box, *reach);
    }
  }
  for (const VyrDistanceSide side : {VyrDistanceSide1, VyrDistanceSide2}) {
    VyrDistanceBodyData& own = sides_[side];
    // If all faces are near, a selection would leave nothing out, so the side is used in full.
    const bool isPart = isWorth[side] && near[side].Size() < GetNbFaces(own);
    if (!own.isScanned) {
      // A side not scanned so far lists just its near cells, or everything if there is no real
      // choice. A scanned side keeps its full lists and gets a table of the chosen cells beside
      // them.
      isPart ? ListCellsOf(near[side], side) : Scan(side);
    } else if (isPart) {
      Select(near[side], own);
    }
  }
}

void VyrDistanceComputationData::Select(const VyrListPtrVyrFace& near, VyrDistanceBodyData& own) {
  for (auto& selected : own.selectedCells) selected = std::make_unique<VyrCellHashTable>(near.Size() * 4);
  const auto select = [&own](const VyrCell* cell) {
    for (int dimension : {0, 1, 2}) {
      VyrListPtrVyrCell cells;
      cell->GetAllCells(cells, dimension);
      own.selectedCells[dimension]->Insert(cells);
    }
  };
  for (const VyrFace* const face : near) select(face);
  // A body with a face tree is one shell or the volume within it, so there are no loose edges or
  // vertices to look for.
  if (own.faceTree) return;
  // What bounds no face cannot be chosen by one.
  for (const VyrCell* const edge : own.cells[1]) {
    if (edge->GetNbBoundedCells(own.body) == 0) select(edge);
  }
  for (const VyrCell* const vertex : own.cells[0]) {
    if (vertex->GetNbBoundedCells(own.body) == 0) select(vertex);
  }
}

VyrDistanceFaceMesh* VyrDistanceComputationData::GetFaceMesh(VyrFace* face, int position, VyrDistanceSide side,
                                                             double squaredDistance, VyrDistanceMeshMode mode) {
  VyrDistanceBodyData& own = sides_[side];
  std::unique_ptr<VyrDistanceFaceMesh>& mesh = own.faceMeshes[mode][position - 1];
  VyrMathBox box = sides_[1 - side].box;
  // Only the part of the face within this distance of the other body can matter, so the mesh need
  // not cover more.
  box.Inflate(std::sqrt(squaredDistance));
  if (!mesh) {
    mesh =
        VyrDistanceFaceMesh::Create(face, own.body, GetTessBody(side), mode, box, allCells_, factory_, configuration_);
  } else if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_DistanceBodyBody_CacheTessellation) &&
             !mesh->IsComplete() && !mesh->GenerateCache(box, mode)) {
    // An incomplete mesh that cannot be extended to the new box is dropped. The caller gets null,
    // and the next call creates the mesh from the start.
    mesh = nullptr;
  }
  return mesh.get();
}

VyrDistanceEdgeTess* VyrDistanceComputationData::GetEdgeTess(VyrEdge* edge, int position, VyrDistanceSide side) {
  std::unique_ptr<VyrDistanceEdgeTess>& tessellation = sides_[side].edgeTessellations[position - 1];
  // Made on first use. If none could be made the slot stays empty, and the next call tries again.
  if (!tessellation) {
    tessellation =
        VyrDistanceEdgeTess::Create(edge, sides_[side].body, allCells_, GetTessBody(side), factory_, configuration_);
  }
  return tessellation.get();
}

VyrKroTessBody* VyrDistanceComputationData::GetTessBody(VyrDistanceSide side) {
  VyrDistanceBodyData& own = sides_[side];
  if (!own.tessBody && VyrDistanceUtilities::DoUseKroTessBody(configuration_)) {
    // The sag follows the size of the body but never falls below the resolution: a diagonal of 100
    // and a factor of, say, 1000 give 0.1. The faces and edges of this side share the one
    // tessellation.
    const double sag = own.box.GetSize().Norm() / VyrDistanceUtilities::GetFaceSagBoxFactor();
    const VyrKroTessellateParam param(std::max(sag, factory_->GetResolution()));
    own.tessBody = VyrRef<VyrKroTessBody>::Adopt(VyrKroCreateTessBody(own.body, configuration_, param));
  }
  return own.tessBody.get();
}

VyrDistanceVertexPairTess* VyrDistanceComputationData::GetVertexPairTess(double squaredThreshold, bool& hasNoVertex) {
  hasNoVertex = false;
  for (const VyrDistanceSide side : {VyrDistanceSide1, VyrDistanceSide2}) {
    if (vertexPairs_->IsSideReady(side)) continue;
    VyrListPtrVyrCell vertices;
    for (VyrCell* const vertex : sides_[side].cells[0]) {
      // Infinite vertices are left out; within the model box the question is not needed.
      if (sides_[side].isInModelBox || !vertex->IsInfinite()) vertices.Append(vertex);
    }
    // One side without usable vertices is enough to give up. The flag tells the caller that this
    // is the reason for the null.
    hasNoVertex = vertices.Size() == 0;
    if (hasNoVertex) return nullptr;
    vertexPairs_->SetCells(side, vertices);
  }
  // The threshold is set at each call, also when both sides were filled before.
  vertexPairs_->SetSquaredThreshold(squaredThreshold);
  return vertexPairs_.get();
}

bool VyrDistanceComputationData::HasVertexTable(VyrDistanceSide side) const {
  return sides_[side].selectedCells[0] != nullptr;
}

bool VyrDistanceComputationData::IsCellInTable(VyrVertex* vertex, VyrDistanceSide side) const {
  // Without a table nothing was left out, so each vertex counts as contained.
  return !HasVertexTable(side) || sides_[side].selectedCells[0]->Contains(vertex);
}

bool VyrDistanceComputationData::GetOffsetFacePairs(VyrCell* cell1, VyrCell* cell2, double& offset) const {
  // Also false when no table of offset pairs was built; the offset is then left untouched.
  return offsetFacePairs_ && offsetFacePairs_->FindOffset(cell1, cell2, sides_[0].body, sides_[1].body, offset);
}
