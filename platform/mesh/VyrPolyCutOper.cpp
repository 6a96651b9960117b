#include "VyrPolyCutOper.h"

#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellCrossings.h"
#include "VyrCellGroups.h"
#include "VyrClosedTrim.h"
#include "VyrCutErrors.h"
#include "VyrCutSlivers.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrPackJoints.h"
#include "VyrPackShells.h"
#include "VyrPlane.h"
#include "VyrPolyCuttingBody.h"
#include "VyrSide.h"
#include "VyrSimplifyOperator.h"
#include "VyrTagTable.h"
#include "VyrTolerance.h"
#include "VyrTopBodyTools.h"
#include "VyrTopJournalTools.h"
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
      return VyrGetDistanceFrom(*static_cast<VyrEdge*>(cell), place) <= tolerance_;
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

// An unbounded plane with the normal of its shell.
struct CuttingPlane {
  VyrMathPoint origin;
  VyrMathVector normal;

  static std::optional<CuttingPlane> Find(VyrBody* splitting) {
    short sense = 1;
    const VyrPlane* const plane = VyrTopBodyTools::GetInfinitePlanarBodySurface(splitting, &sense);
    if (!plane) return std::nullopt;
    VyrMathVector normal;
    plane->EvalNormal(plane->GetDefaultParam(), normal);
    return CuttingPlane{plane->EvalPoint(plane->GetDefaultParam()), normal * sense};
  }
  // The position of what lies on one side; 0 on the plane.
  short Place(const VyrListPtrVyrCell& cells) const {
    return static_cast<short>(-VyrTopBodyTools::FindSideOfPlane(cells, origin, normal));
  }
};

// Pieces that the cut has not reached are on a side of an unbounded plane all the same.
void JudgeByPlane(VyrBody* splitting, std::vector<VyrWholeCut::Pack>& packs) {
  const std::optional<CuttingPlane> plane = CuttingPlane::Find(splitting);
  if (!plane) throw VyrTopOpInError("TopOpInHybOpSplitHalfSpace_ERR_7565");
  for (VyrWholeCut::Pack& pack : packs) {
    if (pack.position == VyrSideUnknown) pack.position = plane->Place(pack.cells);
  }
}

// Unknown for what reaches across, and beside anything but an unbounded plane.
short FindSideOfAll(const VyrListPtrVyrCell& cells, VyrBody* splitting) {
  const std::optional<CuttingPlane> plane = CuttingPlane::Find(splitting);
  if (!plane) return VyrSideUnknown;
  short position = 0;
  for (VyrCell* const cell : cells) {
    const short here = plane->Place({cell});
    if (here * position < 0) return VyrSideUnknown;
    if (here != 0) position = here;
  }
  return position;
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

// The pieces of both bodies, and which of them stay.
class VyrPolyCutOper::Pieces {
public:
  Pieces(VyrPolyCutOper& op, const VyrListPtrVyrBody& inputs, VyrTopData& data, VyrPolyCuttingBody& cutting)
      : op_(op),
        inputs_(inputs),
        data_(data),
        cutting_(cutting),
        cut_(op.GetFactory(), data, cutting.GetBody()),
        keep_(op.keep_, op.GetInputs(), *data.GetJournal(), op.tolerance_),
        remove_(op.remove_, op.GetInputs(), *data.GetJournal(), op.tolerance_),
        isByCells_(op.sides_[0] == 2 || op.sides_[1] == 2),
        isTrim_(op.dimension_ == 2 && op.sides_[0] * op.sides_[1] != 0 && !isByCells_),
        isSplit_(op.sides_[1] == 0 && !isByCells_),
        closed_(inputs[1], inputs[2], isByCells_ ? 0 : -op.sides_[0], isByCells_ ? 0 : -op.sides_[1], op.keepsCommon_) {
  }

  // Of the first body (0) or the second one (1).
  void Cut(int i) {
    VyrBody *const body = inputs_[i + 1], *const other = inputs_[2 - i];
    const bool isAlongWires = body->GetDimension() >= 2 && other->GetDimension() == 1;
    copies_.Add(cut_.Cut(body, isAlongWires ? nullptr : other, packs_[i], op_.stopAtClosure_));
    if (op_.halfSpace_) JudgeByPlane(other, packs_[i]);
    for (Pack& pack : packs_[i]) {
      FindSide(pack, i);
      RequireSide(pack, i);
    }
    if (op_.sides_[i] == 2) DropUnchosen(i);
  }

  void Build(VyrBody* result) {
    if (isTrim_ && closed_.IsAnyClosed()) VyrPackJoints(packs_[0], packs_[1], closed_).Close();
    int ofFirst = 0;
    const std::vector<Pack> staying = TakeStaying(ofFirst);
    VyrPackShells shells(staying, ofFirst);
    // Between bodies that nearly lie in each other, sides may have been told wrong.
    if (isTrim_ && !shells.AreClosedAtCut() && closed_.AreClosed()) ThrowOpenSide();
    if (IsSingleShell(*inputs_[1]) && IsSingleShell(*inputs_[2]) && shells.Orient()) {
      shells.Build(*result);
    } else {
      BuildDomains(result, staying, ofFirst, cutting_.GetBody(), closed_, data_);
    }
    if (op_.dimension_ == 2 && cutting_.GetBody()) VyrDropCutSlivers(result, *cutting_.GetBody(), data_);
  }

  // The section of open shells does so unless it was carried on: what it does not part stays whole.
  bool EndInside() const { return endInside_; }

private:
  using Pack = VyrWholeCut::Pack;

  [[noreturn]] void ThrowOpenSide() { ThrowWithPlaces(VyrInvalidPosition(kVyrOpenSide), {cutting_.Release()}); }

  // Where the cut tells none, the other body does.
  void FindSide(Pack& pack, int i) {
    if (pack.position != VyrSideUnknown) return;
    if (isTrim_) {
      pack.position = closed_.FindSide(pack.cells, pack.idle, i + 1, pack.isPartedOff);
    } else if (isSplit_ && !pack.isReached) {
      pack.position = closed_.FindSideOfSplit(pack.cells, {});
    } else if (isSplit_ && pack.isPart && !CanEndInside(i)) {
      // Beside a fine tip the edges of the cut may be too short to tell it.
      pack.position = FindSideOfAll(pack.cells, inputs_[2 - i]);
    }
  }

  void RequireSide(const Pack& pack, int i) {
    if (pack.position != VyrSideUnknown) return;
    if (pack.comesRound) throw VyrSubdPropagatePositionIntError(kVyrWireCameRound);
    // Chosen cells need no side, but a split must part the shell.
    const bool needsNoSide = op_.dimension_ == 1 || (op_.sides_[i] == 2 && (pack.isPart || op_.sides_[1] != 0));
    const bool isFoundLater = isTrim_ && (closed_.AreClosed() || (closed_.IsAnyClosed() && pack.isPartedOff));
    if (!pack.isReached || needsNoSide || isFoundLater) return;
    const auto isShell = [](const VyrBody* body) { return body->GetDimension() == 2; };
    if (op_.extrapolation_ || isByCells_ || !std::ranges::all_of(inputs_, isShell) || !CanEndInside(i)) ThrowOpenSide();
    endInside_ = true;
  }

  // What has no border itself, or is an unbounded plane, ends nowhere in a closed shell: there the cut has a gap.
  bool CanEndInside(int i) {
    return !closed_.IsClosed(i + 1) ||
           !(closed_.AreClosed() || VyrTopBodyTools::GetInfinitePlanarBodySurface(inputs_[2 - i]));
  }

  // What nobody has named follows from what was named on the same body. What is common comes once at most.
  void DropUnchosen(int i) {
    const bool isKept = std::ranges::any_of(packs_[i], [&](const Pack& pack) { return keep_.Meets(pack); });
    std::erase_if(packs_[i], [&](const Pack& pack) {
      const bool isChosen = isKept ? keep_.Meets(pack) : pack.position != 0 && !remove_.Meets(pack);
      return !isChosen || (pack.position == 0 && i == 1);
    });
  }

  bool Stays(const Pack& pack, int i) {
    if (pack.position != 0) return pack.position == VyrSideUnknown || pack.position == -op_.sides_[i];
    return i == 0 && (isTrim_ ? closed_.KeepsCommon(pack.commonSense) : op_.keepsCommon_ && !op_.halfSpace_);
  }

  // Those of the first body come first.
  std::vector<Pack> TakeStaying(int& ofFirst) {
    std::vector<Pack> staying;
    for (const int i : {0, 1}) {
      for (Pack& pack : packs_[i]) {
        if (op_.sides_[i] == 2 || Stays(pack, i)) staying.push_back(std::move(pack));
      }
      if (i == 0) ofFirst = static_cast<int>(staying.size());
    }
    return staying;
  }

  VyrPolyCutOper& op_;
  const VyrListPtrVyrBody& inputs_;
  VyrTopData& data_;
  VyrPolyCuttingBody& cutting_;
  VyrWholeCut cut_;
  const Selection keep_, remove_;
  const bool isByCells_, isTrim_, isSplit_;
  TemporaryBodies copies_;
  VyrClosedTrim closed_;
  std::vector<Pack> packs_[2];
  bool endInside_ = false;
};

void VyrPolyCutOper::PrepareCut(VyrPolyCuttingBody& cutting, const VyrListPtrVyrBody& inputs) const {
  if (!cutting.GetBody() && !halfSpace_) {
    if (extrapolation_ || (dimension_ != 2 && sides_[1] == 0)) {
      throw VyrTopOpInError("TopOpIntHybOpInvalidSplitTrimInput_ERR_7560");
    }
    throw VyrUnexpectedHybInput<VyrTopOpInError>(kVyrNoCut);
  }
  for (const int i : {0, 1}) {
    if (extrapolation_ && sides_[i] != 0 && inputs[i + 1]->GetDimension() >= 2) cutting.CarryOn(inputs[i + 1]);
  }
  // A point lies once on each wire that it touches.
  const auto isPoint = [](const VyrBody* body) { return body && !body->GetDimension() && body->GetNbDomains() == 1; };
  const bool isCutOnce = isPoint(cutting.GetBody()) || isPoint(inputs[2]);
  if (dimension_ == 1 && !stopAtClosure_ && isCutOnce && inputs[1]->GetDomain(1)->IsClosed()) {
    throw VyrInvalidPropagate(kVyrClosedWireCutOnce);
  }
}

void VyrPolyCutOper::Simplify(VyrBody* result, const VyrBody* cut, VyrTopData& data) const {
  VyrCellHashTable separators;
  if (dimension_ == 2 && sides_[1] != 0) {
    separators = VyrTopJournalTools(data.GetJournal(), result).GetChangedEdges();
  } else if (cut) {
    VyrListPtrVyrCell cells;
    cut->GetAllCells(cells, dimension_ - 1);
    separators.Insert(cells);
  }
  if (separators.Size() == 0) return;
  // Cells that no cut has changed are still the inputs' own: what is frozen gives way to copies.
  for (VyrBody* const input : GetInputs()) {
    if (!input->IsFrozen()) input->Freeze();
  }
  VyrSimplifyOperator simplify(GetFactory(), &data, result);
  simplify.SimplifyByCells(separators);
  simplify.Run();
}

VyrBody* VyrPolyCutOper::Work(const VyrListPtrVyrBody& inputs, VyrTopData& data) {
  VyrPolyCuttingBody cutting(GetFactory(), data, inputs[1], inputs[2], tolerance_);
  PrepareCut(cutting, inputs);
  Pieces pieces(*this, inputs, data, cutting);
  for (const int i : {0, 1}) {
    if (sides_[i] != 0) pieces.Cut(i);
  }
  VyrUnfinishedBody result(GetFactory());
  pieces.Build(result.Get());
  if (simplifies_) Simplify(result.Get(), cutting.GetBody(), data);
  if (pieces.EndInside() && GetWarningMode() == VyrKroWarningOn) {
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
