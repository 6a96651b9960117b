/*
 * Cuts a body by another one and keeps the pieces together in one result, numbered as packs. Both
 * operators leave the cut to Disconnection and then copy its lists and its map into their own
 * members, but only those that were asked for. The packs and the mapping therefore have to be
 * activated before Work runs, and the getters have something to give only after it. The shell
 * operator maps edges, the wire operator vertices.
 */
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrMeetingWires.h"
#include "VyrPolyCuttingBody.h"
#include "VyrPolyDisconnectShellOper.h"
#include "VyrPolyDisconnectWireOper.h"
#include "VyrWholeCut.h"

namespace {
// Result of a disconnection with the lists that its callers ask for.
struct Disconnection {
  // Inputs count from 1: first the body to cut, then the disconnecting one. The cutting body lives
  // only as long as this constructor, so the whole cut has to be done in here.
  Disconnection(VyrGeoFactory* factory, VyrTopData& data, const VyrListPtrVyrBody& inputs, double tolerance) {
    VyrPolyCuttingBody cutting(factory, data, inputs[1], inputs[2], tolerance);
    const bool isAlongWires = inputs[1]->GetDimension() >= 2 && inputs[2]->GetDimension() == 1;
    // This has to come before the cut, which takes the cutting body as it then stands.
    if (isAlongWires && cutting.GetBody()) VyrLetWiresMeet(cutting.GetBody(), inputs[1], &data);
    VyrWholeCut cut(factory, data, cutting.GetBody());
    // For a shell cut by wires the cut works from the cutting body alone; otherwise it is also
    // given the disconnecting body.
    result = cut.Cut(inputs[1], isAlongWires ? nullptr : inputs[2], packs);
  }

  void FillLists(VyrListPtrVyrCell& cells, VyrRawCollint& orientations, VyrRawCollint& numbers,
                 VyrRawCollint& sides) const {
    // Repeats the number and the position of a pack for each of its cells, which keeps the lists
    // parallel. Packs of two cells and one cell give the numbers 1, 1, 2. This needs as many
    // senses as cells in each pack.
    for (std::size_t i = 0; i < packs.size(); ++i) {
      const VyrWholeCut::Pack& pack = packs[i];
      cells.Append(pack.cells);
      orientations.Append(pack.senses);
      for (int k = 0; k < pack.cells.Size(); ++k) {
        numbers.Append(static_cast<int>(i) + 1);
        sides.Append(pack.position);
      }
    }
  }

  // From each cell that the cut has made to the disconnecting cell that it comes from.
  void FillMap(const VyrBody* disconnecting, int dimension, const VyrKroJournalList& journal,
               VyrMapOfPtrToPtr& map) const {
    VyrListPtrVyrCell cells;
    result->GetAllCells(cells, dimension);
    for (VyrCell* cell : cells) {
      VyrListPtrVyrGeometry origins;
      journal.FindFirsts(cell, origins);
      for (VyrGeometry* origin : origins) {
        // An origin may be any geometry, so its dimension and type are tested before the cast.
        if (origin->GetDimension() != dimension || !origin->IsATypeOf(VyrCell::kTypeId)) continue;
        // Cells of the body that was cut can be origins too; only those owned by the disconnecting
        // body go into the map.
        if (disconnecting->Owns(static_cast<VyrCell*>(origin))) map.Insert(cell, origin);
      }
    }
  }

  std::vector<VyrWholeCut::Pack> packs;
  // Not removed with this struct: Work passes it on to its caller.
  VyrBody* result;
};
}  // namespace

VyrPolyDisconnectShellOper::VyrPolyDisconnectShellOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* shell,
                                                       VyrBody* disconnecting)
    : VyrPolyTopOper(factory, data, {shell, disconnecting}) {}

VyrBody* VyrPolyDisconnectShellOper::Work(const VyrListPtrVyrBody& inputs, VyrTopData& data) {
  const Disconnection made(GetFactory(), data, inputs, tolerance_);
  if (packs_) made.FillLists(cells_, orientations_, packNumbers_, packSides_);
  // The map leads to edges of the body in GetInputs(), not of the list given to Work. The journal
  // is dereferenced, so data has to carry one when mapping is on.
  if (mapping_) made.FillMap(GetInputs()[2], 1, *data.GetJournal(), edges_);
  return made.result;
}

void VyrPolyDisconnectShellOper::GetSeparateLists(VyrListPtrVyrCell& cells, VyrRawCollint& orientations,
                                                  VyrRawCollint& packs, VyrRawCollint* sides) const {
  // Appends to what the caller's lists already hold. Without activated packs there is nothing to
  // append.
  cells.Append(cells_);
  orientations.Append(orientations_);
  packs.Append(packNumbers_);
  if (sides && sides_) sides->Append(packSides_);
}

VyrPolyDisconnectWireOper::VyrPolyDisconnectWireOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wire,
                                                     VyrBody* disconnecting)
    : VyrPolyTopOper(factory, data, {wire, disconnecting}) {}

VyrBody* VyrPolyDisconnectWireOper::Work(const VyrListPtrVyrBody& inputs, VyrTopData& data) {
  const Disconnection made(GetFactory(), data, inputs, tolerance_);
  if (packs_) made.FillLists(cells_, orientations_, packNumbers_, packSides_);
  // Dimension 0, since a wire is cut at vertices.
  if (mapping_) made.FillMap(GetInputs()[2], 0, *data.GetJournal(), vertices_);
  return made.result;
}

void VyrPolyDisconnectWireOper::GetSeparateLists(VyrRawCollint& packs, VyrRawCollint& sides, VyrListPtrVyrCell& cells,
                                                 VyrRawCollint& orientations) const {
  packs.Append(packNumbers_);
  // Without sides asked for, this list is left as it was and is not parallel to the others.
  if (sides_) sides.Append(packSides_);
  cells.Append(cells_);
  orientations.Append(orientations_);
}

VyrPolyDisconnectShellOper* VyrCreatePolyDisconnectShellTopOper(VyrGeoFactory* factory, VyrTopData* data,
                                                                VyrBody* shell, VyrBody* disconnecting) {
  if (!factory || !shell || !disconnecting) return nullptr;
  return new VyrPolyDisconnectShellOper(factory, data, shell, disconnecting);
}

VyrPolyDisconnectWireOper* VyrCreatePolyDisconnectWireByVtx(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wire,
                                                            VyrBody* disconnecting) {
  if (!factory || !wire || !disconnecting) return nullptr;
  return new VyrPolyDisconnectWireOper(factory, data, wire, disconnecting);
}
