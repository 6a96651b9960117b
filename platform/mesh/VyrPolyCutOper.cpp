#include "VyrPolyCutOper.h"

#include "VyrBody.h"
#include "VyrCellGroups.h"
#include "VyrDomain.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrKroJournalList.h"
#include "VyrPlane.h"
#include "VyrPolyCuttingBody.h"
#include "VyrTopBodyTools.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrWholeCut.h"

namespace {
constexpr short kNoSide = 10;

// Whether a piece holds or touches one of the cells, or what one of them has become.
class Selection {
public:
  Selection(const VyrListPtrVyrCell& cells, const VyrKroJournalList& journal) : journal_(journal) {
    table_.Insert(cells);
  }

  bool IsEmpty() const { return table_.Size() == 0; }
  bool Meets(const VyrWholeCut::Pack& pack) const {
    return std::any_of(pack.cells.begin(), pack.cells.end(), [this](const VyrCell* cell) {
      VyrListPtrVyrCell all;
      cell->GetAllCells(all);
      return std::any_of(all.begin(), all.end(), [this](VyrCell* one) { return IsSelected(one); });
    });
  }

private:
  bool IsSelected(VyrCell* cell) const {
    if (table_.Contains(cell)) return true;
    VyrListPtrVyrGeometry origins;
    journal_.FindFirsts(cell, origins);
    // What a cut has made on a face is no piece of the face.
    return std::any_of(origins.begin(), origins.end(), [&](VyrGeometry* origin) {
      return table_.Contains(origin) && origin->GetDimension() == cell->GetDimension();
    });
  }

  const VyrKroJournalList& journal_;
  VyrCellHashTable table_;
};

// Pieces that the cut has not reached are on a side of an unbounded plane all the same.
void JudgeByPlane(VyrBody* splitting, std::vector<VyrWholeCut::Pack>& packs) {
  short sense = 1;
  const VyrPlane* plane = VyrTopBodyTools::GetInfinitePlanarBodySurface(splitting, &sense);
  if (!plane) throw VyrTopOpInError("TopOpInHybOpSplitHalfSpace_ERR_7565");
  VyrMathVector normal;
  plane->EvalNormal(plane->GetDefaultParam(), normal);
  const VyrMathPoint origin = plane->EvalPoint(plane->GetDefaultParam());
  for (VyrWholeCut::Pack& pack : packs) {
    if (pack.position != kNoSide) continue;
    const double height = (pack.cells[1]->GetRepresentativePoint() - origin) * normal * sense;
    pack.position = height > 0 ? -1 : 1;
  }
}

// What hangs together with cells of the first body takes its sense from them.
void FollowFirst(const VyrCellGroups& groups, int ofFirst, VyrRawCollint& senses) {
  constexpr int kFree = 2;
  for (int group = 0; group < groups.Size(); ++group) {
    if (groups[group].front() > ofFirst) continue;
    for (const int i : groups[group]) {
      if (i > ofFirst) senses[i] = kFree;
    }
  }
}
}  // namespace

VyrPolyCutOper::VyrPolyCutOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* first, VyrBody* second, int side1,
                               int side2, int dimension)
    : VyrPolyTopOper(factory, data, {first, second}), sides_{side1, side2}, dimension_(dimension) {}

void VyrPolyCutOper::SetSelectedCells(const VyrListPtrVyrCell& remove, const VyrListPtrVyrCell& keep) {
  remove_ = VyrListPtrVyrCell(remove);
  keep_ = VyrListPtrVyrCell(keep);
}

// The cells of what is cut come into the result.
bool VyrPolyCutOper::NeedsPolyhedralCopy(int input) const {
  return VyrPolyTopOper::NeedsPolyhedralCopy(input) || input == 1 || sides_[1] != 0;
}

VyrBody* VyrPolyCutOper::Work(const VyrListPtrVyrBody& inputs, VyrTopData& data) {
  VyrPolyCuttingBody cutting(GetFactory(), data, inputs[1], inputs[2], tolerance_, extrapolation_);
  if (dimension_ == 1 && !stopAtClosure_ && cutting.IsSingleVertex() && inputs[1]->GetDomain(1)->IsClosed()) {
    throw VyrTopOpInError("TopOpInHybOpInvalidPropagate_ERR_6603");
  }
  VyrWholeCut cut(GetFactory(), data, cutting.GetBody());
  const Selection keep(keep_, *data.GetJournal()), remove(remove_, *data.GetJournal());
  VyrListPtrVyrCell cells;
  VyrRawCollint senses;
  VyrListPtrVyrBody copies;
  int ofFirst = 0;
  for (const int i : {0, 1}) {
    if (sides_[i] == 0) continue;
    std::vector<VyrWholeCut::Pack> packs;
    const bool isAlongWires = inputs[i + 1]->GetDimension() >= 2 && inputs[2 - i]->GetDimension() == 1;
    copies.Append(cut.Cut(inputs[i + 1], isAlongWires ? nullptr : inputs[2 - i], packs, stopAtClosure_));
    if (halfSpace_) JudgeByPlane(inputs[2 - i], packs);
    for (const VyrWholeCut::Pack& pack : packs) {
      const bool stays = sides_[i] == 2             ? (keep.IsEmpty() ? !remove.Meets(pack) : keep.Meets(pack))
                         : pack.position == 0       ? keepsCommon_ && i == 0
                         : pack.position == kNoSide ? true
                                                    : pack.position == -sides_[i];
      if (!stays) continue;
      cells.Append(pack.cells);
      senses.Append(pack.senses);
    }
    if (i == 0) ofFirst = cells.Size();
  }
  VyrBody* const result = GetFactory()->CreateBody();
  if (cells.Size() > 0) {
    const VyrCellGroups groups(cells);
    FollowFirst(groups, ofFirst, senses);
    VyrListPtrVyrDomain made;
    const std::unique_ptr<VyrTopToolsCreateDomains> builder(
        VyrCreateTopCreateDomains(result, cells, senses, made, &data));
    builder->UseGroups(&groups);
    builder->Run();
  }
  for (VyrBody* copy : copies) GetFactory()->Remove(copy);
  return result;
}

namespace {
VyrPolyCutOper* MakeCut(VyrGeoFactory* factory, VyrTopData* data, VyrBody* first, VyrBody* second, int side1, int side2,
                        int dimension) {
  if (!factory || !first || !second) return nullptr;
  return new VyrPolyCutOper(factory, data, first, second, side1, side2, dimension);
}
}  // namespace

VyrPolyCutOper* VyrCreatePolySplitShellTopOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* shell,
                                               VyrBody* splitting, int side) {
  return MakeCut(factory, data, shell, splitting, side, 0, 2);
}

VyrPolyCutOper* VyrCreatePolySplitWireTopOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wire,
                                              VyrBody* splitting, int side) {
  return MakeCut(factory, data, wire, splitting, side, 0, 1);
}

VyrPolyCutOper* VyrCreatePolyTrimShellsTopOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* first,
                                               VyrBody* second, int side1, int side2) {
  return MakeCut(factory, data, first, second, side1, side2, 2);
}

VyrPolyCutOper* VyrCreatePolyTrimWiresTopOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* first, VyrBody* second,
                                              int side1, int side2) {
  return MakeCut(factory, data, first, second, side1, side2, 1);
}
