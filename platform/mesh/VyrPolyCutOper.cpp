#include "VyrPolyCutOper.h"

#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellCrossings.h"
#include "VyrCellGroups.h"
#include "VyrClosedTrim.h"
#include "VyrContactNodes.h"
#include "VyrCutErrors.h"
#include "VyrCutSlivers.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrPackShells.h"
#include "VyrPlane.h"
#include "VyrPolyCuttingBody.h"
#include "VyrSide.h"
#include "VyrTolerance.h"
#include "VyrTopBodyTools.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrUnexpectedHybInput.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWholeCut.h"

namespace {

// Whether a piece holds or touches one of the cells, or what one of them has become. Points from elsewhere are laid
// down.
class Selection {
public:
  Selection(const VyrListPtrVyrCell& cells, const VyrListPtrVyrBody& inputs, const VyrKroJournalList& journal,
            double tolerance)
      : journal_(journal), tolerance_(tolerance) {
    for (VyrCell* const cell : cells) {
      const auto holds = [&](const VyrBody* input) { return cell->IsIn(input); };
      if (cell->GetDimension() == 0 && std::ranges::none_of(inputs, holds)) {
        places_.push_back(static_cast<VyrVertex*>(cell)->GetMathPoint());
      } else {
        table_.Insert(cell);
      }
    }
  }

  bool Meets(const VyrWholeCut::Pack& pack) const {
    if (table_.Size() == 0 && places_.empty()) return false;
    return std::any_of(pack.cells.begin(), pack.cells.end(), [this](VyrCell* cell) {
      VyrListPtrVyrCell all;
      cell->GetAllCells(all);
      return std::any_of(all.begin(), all.end(), [this](VyrCell* one) { return IsSelected(one); }) ||
             std::ranges::any_of(places_, [&](const VyrMathPoint& place) { return LiesOn(place, cell); });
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
  bool LiesOn(const VyrMathPoint& place, VyrCell* cell) const {
    if (cell->GetDimension() == 1) {
      const auto* const edge = static_cast<VyrEdge*>(cell);
      return edge->GetCurve()->EvalPoint(VyrFindFootOn(*edge, place)).DistanceTo(place) <= tolerance_;
    }
    const auto* const face = static_cast<VyrFace*>(cell);
    VyrSurParam at;
    return face->GetSurface()->GetParam(place, at) && VyrLocateInFace(face, at).position != 1 &&
           face->GetSurface()->EvalPoint(at).DistanceTo(place) <= tolerance_;
  }

  const VyrKroJournalList& journal_;
  double tolerance_;
  VyrCellHashTable table_;
  std::vector<VyrMathPoint> places_;
};

// Pieces that the cut has not reached are on a side of an unbounded plane all the same.
void JudgeByPlane(VyrBody* splitting, std::vector<VyrWholeCut::Pack>& packs) {
  short sense = 1;
  const VyrPlane* plane = VyrTopBodyTools::GetInfinitePlanarBodySurface(splitting, &sense);
  if (!plane) throw VyrTopOpInError("TopOpInHybOpSplitHalfSpace_ERR_7565");
  VyrMathVector normal;
  plane->EvalNormal(plane->GetDefaultParam(), normal);
  const VyrMathPoint origin = plane->EvalPoint(plane->GetDefaultParam());
  const double resolution = plane->GetTolerance().GetResolution();
  for (VyrWholeCut::Pack& pack : packs) {
    if (pack.position != VyrSideUnknown) continue;
    const double height = (pack.cells[1]->GetRepresentativePoint() - origin) * normal * sense;
    pack.position = std::abs(height) < resolution ? 0 : height > 0 ? -1 : 1;
  }
}

VyrRef<VyrKroDiagnosis> MakeDiagnosis(const char* key, const VyrListPtrVyrBody& places) {
  const auto diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(key));
  diagnosis->SetLocation(places);
  return diagnosis;
}

[[noreturn]] void ThrowWithPlaces(VyrTopOpInError error, const VyrListPtrVyrBody& places) {
  error.AppendDiagnosis(MakeDiagnosis(error.GetMsgId(), places).get());
  throw error;
}

// Where edges of the body meet that share no vertex there; null when none do.
VyrBody* ShowSelfContacts(VyrBody* body) {
  VyrUnfinishedBody places(body->GetFactory());
  VyrListPtrVyrCell edges;
  body->GetAllCells(edges, 1);
  std::vector<VyrMathBox> boxes;
  for (const VyrCell* const edge : edges) edge->GetBoundingBox(boxes.emplace_back());
  const VyrBoxTree tree(boxes);
  for (const auto& [i, k] : tree.FindPairs(tree)) {
    if (i < k) VyrFindContact(edges[i + 1], edges[k + 1], places.Get());
  }
  return places.Get()->GetNbDomains() > 0 ? places.Keep() : nullptr;
}

bool IsSingleShell(const VyrBody& body) {
  return body.GetNbDomains() == 1 && body.GetDomain(1)->GetDimension() == 2;
}

// New domains of packs, of which so many, the first ones, come from the first body.
void BuildDomains(VyrBody* into, const std::vector<VyrWholeCut::Pack>& packs, int ofFirst, const VyrBody* cutting,
                  VyrClosedTrim& closed, VyrTopData& data) {
  VyrListPtrVyrCell cells, cut;
  VyrRawCollint senses;
  int cellsOfFirst = 0;
  for (const VyrWholeCut::Pack& pack : packs) {
    if (&pack - packs.data() < ofFirst) cellsOfFirst += pack.cells.Size();
    cells.Append(pack.cells);
    senses.Append(pack.senses);
  }
  if (cells.Size() == 0) return;
  const VyrCellGroups groups(cells);
  closed.Orient(cells, cellsOfFirst, groups, senses);
  if (cutting) cutting->GetAllCells(cut, 1);
  groups.TurnAcross(cut, senses);
  VyrListPtrVyrDomain made;
  const std::unique_ptr<VyrTopToolsCreateDomains> builder(VyrCreateTopCreateDomains(into, cells, senses, made, &data));
  builder->UseGroups(&groups);
  builder->PartAtBranches();
  builder->Run();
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

// Cells chosen on an exact body have many heirs, and links lead to the caller's cells.
bool VyrPolyCutOper::MergesFlushFaces() const {
  const bool isByCells = sides_[0] == 2 || sides_[1] == 2;
  return !lyingOn_ && std::ranges::all_of(GetInputs(), [&](const VyrBody* input) {
    return input->GetDimension() >= 2 && (!isByCells || input->IsPolyhedral());
  });
}

VyrListPtrVyrCell VyrPolyCutOper::GetNamedCells() const {
  VyrListPtrVyrCell named = remove_;
  named.Append(keep_);
  return named;
}

int VyrPolyCutOper::RunOperator() {
  try {
    return VyrPolyTopOper::RunOperator();
  } catch (const VyrTopOpInError&) {
    throw;
  } catch (const VyrError& error) {
    VyrListPtrVyrBody contacts;
    for (VyrBody* const input : GetInputs()) {
      if (VyrBody* const places = dimension_ == 2 ? ShowSelfContacts(input) : nullptr) contacts.Append(places);
    }
    if (contacts.Size()) ThrowWithPlaces("TopOpInNonManifold", contacts);
    if (const auto* const inCut = dynamic_cast<const VyrSubdPropagatePositionIntError*>(&error)) {
      VyrThrowCutError(*inCut);
    }
    throw;
  }
}

namespace {

// Of closed shells: pieces too narrow for a place of their own, which have no side by now, stay where that closes the
// result.
void PlaceNarrowPacks(std::vector<VyrWholeCut::Pack> (&packs)[2], const std::array<int, 2>& keptSides,
                      const std::function<bool(const VyrWholeCut::Pack&, int)>& stays) {
  const auto isNarrow = [](const VyrWholeCut::Pack& pack) { return pack.position == VyrSideUnknown && pack.isReached; };
  std::unordered_map<const VyrCell*, int> faces;  // that stay at an edge of the cut; only looked up
  for (const int i : {0, 1}) {
    for (const VyrWholeCut::Pack& pack : packs[i]) {
      if (isNarrow(pack) || !stays(pack, i)) continue;
      for (const VyrWholeCut::Pack::Rim& rim : pack.rims) faces[rim.edge] += std::abs(rim.side) == 1;
    }
  }
  for (const int i : {0, 1}) {
    for (VyrWholeCut::Pack& pack : packs[i]) {
      if (!isNarrow(pack)) continue;
      int balance = 0;
      for (const VyrWholeCut::Pack::Rim& rim : pack.rims) balance += faces[rim.edge] % 2 != 0 ? 1 : -1;
      pack.position = static_cast<short>(balance > 0 ? keptSides[i] : -keptSides[i]);
    }
  }
}

}  // namespace

VyrBody* VyrPolyCutOper::Work(const VyrListPtrVyrBody& inputs, VyrTopData& data) {
  VyrPolyCuttingBody cutting(GetFactory(), data, inputs[1], inputs[2], tolerance_);
  if (!cutting.GetBody() && !halfSpace_) {
    if (extrapolation_ || (dimension_ != 2 && sides_[1] == 0)) {
      throw VyrTopOpInError("TopOpIntHybOpInvalidSplitTrimInput_ERR_7560");
    }
    throw VyrUnexpectedHybInput<VyrTopOpInError>("the bodies do not cut each other");
  }
  for (const int i : {0, 1}) {
    if (extrapolation_ && sides_[i] != 0 && inputs[i + 1]->GetDimension() >= 2) cutting.CarryOn(inputs[i + 1]);
  }
  if (dimension_ == 1 && !stopAtClosure_ && cutting.IsSingleVertex() && inputs[1]->GetDomain(1)->IsClosed()) {
    throw VyrTopOpInError("TopOpInHybOpInvalidPropagate_ERR_6603");
  }
  VyrWholeCut cut(GetFactory(), data, cutting.GetBody());
  const Selection keep(keep_, GetInputs(), *data.GetJournal(), tolerance_),
      remove(remove_, GetInputs(), *data.GetJournal(), tolerance_);
  TemporaryBodies copies;
  const bool isByCells = sides_[0] == 2 || sides_[1] == 2;
  VyrClosedTrim closed(inputs[1], inputs[2], isByCells ? 0 : -sides_[0], isByCells ? 0 : -sides_[1], keepsCommon_);
  const bool isTrim = dimension_ == 2 && sides_[0] * sides_[1] != 0 && !isByCells;
  const bool isSplit = sides_[1] == 0 && !isByCells;
  // The section of open shells may end inside them unless it was carried on.
  const auto mustPart = [&] {
    const auto isShell = [](const VyrBody* body) { return body->GetDimension() == 2; };
    return extrapolation_ || isByCells || !std::ranges::all_of(inputs, isShell) || (isTrim && closed.AreClosed());
  };
  bool endsInside = false;
  const auto keepsCommon = [&](short sense) {
    return isTrim ? closed.KeepsCommon(sense) : keepsCommon_ && !halfSpace_;
  };
  const auto stays = [&](const VyrWholeCut::Pack& pack, int i) {
    if (pack.position == 0) return i == 0 && keepsCommon(pack.commonSense);
    return pack.position == VyrSideUnknown || pack.position == -sides_[i];
  };
  std::vector<VyrWholeCut::Pack> all[2], staying;
  for (const int i : {0, 1}) {
    if (sides_[i] == 0) continue;
    std::vector<VyrWholeCut::Pack>& packs = all[i];
    const bool isAlongWires = inputs[i + 1]->GetDimension() >= 2 && inputs[2 - i]->GetDimension() == 1;
    VyrBody* const copy = cut.Cut(inputs[i + 1], isAlongWires ? nullptr : inputs[2 - i], packs, stopAtClosure_);
    copies.Add(copy);
    if (halfSpace_) JudgeByPlane(inputs[2 - i], packs);
    // What nobody has named follows from what was named on the same body. What is common comes once at most.
    const bool isKept = std::ranges::any_of(packs, [&](const VyrWholeCut::Pack& pack) { return keep.Meets(pack); });
    const auto isChosen = [&](const VyrWholeCut::Pack& pack) {
      return isKept ? keep.Meets(pack) : pack.position != 0 && !remove.Meets(pack);
    };
    for (VyrWholeCut::Pack& pack : packs) {
      if (isTrim && pack.position == VyrSideUnknown)
        pack.position = closed.FindSide(pack.cells, pack.idle, i + 1, pack.isReached);
      const bool isBeside = isSplit && pack.position == VyrSideUnknown && !pack.isReached;
      if (isBeside) pack.position = closed.FindSideOfSplit(pack.cells, {});
      if (pack.comesRound && pack.position == VyrSideUnknown) throw VyrSubdPropagatePositionIntError(0x20006);
      // Chosen cells need no side, but a split must part the shell.
      const bool needsNoSide = dimension_ == 1 || (sides_[i] == 2 && (pack.isPart || sides_[1] != 0));
      const bool isLeftOpen = pack.position == VyrSideUnknown && pack.isReached && !needsNoSide;
      if (isLeftOpen && !(isTrim && closed.AreClosed())) {
        if (mustPart()) ThrowWithPlaces(VyrInvalidPosition(kVyrOpenSide), {cutting.Release()});
        endsInside = true;
      }
    }
    if (sides_[i] == 2) {
      std::erase_if(packs,
                    [&](const VyrWholeCut::Pack& pack) { return !isChosen(pack) || (pack.position == 0 && i == 1); });
    }
  }
  if (isTrim && closed.AreClosed()) PlaceNarrowPacks(all, {-sides_[0], -sides_[1]}, stays);
  int ofFirst = 0;
  for (const int i : {0, 1}) {
    for (VyrWholeCut::Pack& pack : all[i]) {
      if (sides_[i] == 2 || stays(pack, i)) staying.push_back(std::move(pack));
    }
    if (i == 0) ofFirst = static_cast<int>(staying.size());
  }
  VyrUnfinishedBody result(GetFactory());
  VyrPackShells shells(staying, ofFirst);
  // Between bodies that nearly lie in each other, sides may have been told wrong.
  if (isTrim && !shells.AreClosedAtCut() && closed.AreClosed()) {
    ThrowWithPlaces(VyrInvalidPosition(kVyrOpenSide), {cutting.Release()});
  }
  if (IsSingleShell(*inputs[1]) && IsSingleShell(*inputs[2]) && shells.Orient()) {
    shells.Build(*result.Get());
  } else {
    BuildDomains(result.Get(), staying, ofFirst, cutting.GetBody(), closed, data);
  }
  if (dimension_ == 2 && cutting.GetBody()) VyrDropCutSlivers(result.Get(), *cutting.GetBody(), data);
  if (endsInside && GetWarningMode() == VyrKroWarningOn) {
    AppendWarning(MakeDiagnosis("TopOpInHybOpWarningAmbiguousCells_ERR_6609", {cutting.Release()}).get());
  }
  return result.Keep();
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
