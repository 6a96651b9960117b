/*
 * Measures the distance between inputs of two factories by copying both, transformed, into one
 * working factory and running an ordinary operator there. A Side holds one input, its copies and
 * the result found on it; GetOperator makes the factory, the copies and the operator when first
 * needed, and later runs use them again. Results are kept in the common space and led back to the
 * cells of the input on request. distance_ has a value only after a complete run, and the result
 * getters depend on that. ReplaceBody exchanges one Side and drops the distance.
 */
#include "VyrDistanceBodyBody2Impl.h"

#include <algorithm>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrDistanceComputationData.h"
#include "VyrDistanceResultPoint.h"
#include "VyrDistanceUtilities.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrExactText.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrIsMissing.h"
#include "VyrKroContainer.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrMathConstants.h"
#include "VyrPoint.h"
#include "VyrTimer.h"
#include "VyrTransfoManager.h"

namespace {

void ReportProblem(const std::string& problem) {
  VyrKroOutput::GetOut() << "Error in VyrDistanceBodyBody2Impl::" << problem << "\n";
  VyrKronull();
}

constexpr int kSameScale = 6;

// The same factory on both sides is refused before Compare is asked.
bool FitTogether(const VyrGeoFactory* factory1, const VyrGeoFactory* factory2) {
  return factory1 != factory2 && factory2->Compare(factory1) == kSameScale;
}

}  // namespace

// One input, its copy in the common space, and what the last run has found on it.
class VyrDistanceBodyBody2Impl::Side {
public:
  // The body is kept twice: input_.body is cleared when target cells take over, while body_ goes
  // on naming the body for ReplaceBody.
  explicit Side(const Input& input) : input_(input), body_(input.body) {}
  // The copy is removed through its own factory, so the working factory must still be open when a
  // side is destroyed.
  ~Side() {
    // Copies of single cells go with the factory.
    if (VyrBody* const copy = GetBodyCopy()) copy->GetFactory()->Remove(copy);
  }
  Side(const Side&) = delete;
  Side& operator=(const Side&) = delete;

  VyrGeoFactory* GetFactory() const { return input_.factory; }
  // Also when only some of its cells are measured.
  VyrBody* GetBody() const { return body_; }
  // A body is the first of the originals, so its copy is at place 1. A side measured by cells
  // gives null instead.
  VyrBody* GetBodyCopy() const { return input_.body ? static_cast<VyrBody*>(copies_[1]) : nullptr; }
  // Empty for a side measured as a whole body, so that GetOperator sets target cells only where
  // there are some.
  VyrListPtrVyrCell GetCellCopies() const {
    VyrListPtrVyrCell cells;
    for (VyrGeometry* const copy : copies_) {
      if (!input_.body) cells.Append(static_cast<VyrCell*>(copy));
    }
    return cells;
  }

  // Cells from an earlier call are kept and merged with the new ones. Nulls and repeats are
  // dropped: a, null, a, b leaves a and b.
  void AddTargetCells(const VyrListPtrVyrCell& cells) {
    if (targetCells_.Size() > 0) ReportProblem("DataForOneBody::SetTargetCells(): Non-Empty _TargetCells");
    VyrCellHashTable distinct;
    targetCells_.Append(cells);
    for (VyrCell* const cell : targetCells_) {
      if (cell) distinct.Insert(cell);
    }
    targetCells_.RemoveAll();
    for (VyrCell* const cell : distinct) targetCells_.Append(cell);
    // From now on only the cells are copied and measured. An empty list leaves the body as the
    // input.
    if (targetCells_.Size() > 0) input_.body = nullptr;
  }

  // Once for the life of a side; false when there is nothing that can be copied.
  bool Copy(VyrGeoFactory* target) {
    // Failures below leave copies_ empty, so the next call tries again with a new copier.
    if (copies_.Size() > 0) return true;
    // The copier is a member because GetSupportCell needs its images long after the copying.
    copier_ = std::make_unique<VyrTransfoManager>(input_.transformation, target);
    const VyrListPtrVyrGeometry originals = GetOriginals();
    if (originals.Size() == 0) return false;
    const auto isStrange = [this](const VyrGeometry* original) { return original->GetFactory() != input_.factory; };
    // All originals are checked before the first is added, so a strange one stops the copying as a
    // whole.
    if (std::ranges::any_of(originals, isStrange)) {
      ReportProblem("DataForOneBody::GetTransformedGeometry(): An input was removed, or belongs to another factory");
      return false;
    }
    try {
      for (VyrGeometry* const original : originals) copier_->Add(original);
      copier_->Run();
    } catch (const VyrError&) {
      ReportProblem("DataForOneBody::GetTransformedGeometry(): Failed to transform bodies");
      return false;
    }
    // Keeps the order of the originals, on which GetBodyCopy relies.
    for (VyrGeometry* const original : originals) copies_.Append(copier_->ReadImage(original));
    return true;
  }

  void SetResult(const VyrMathPoint& point, VyrCell* cell) {
    point_ = point;
    cell_ = cell;
  }
  const VyrMathPoint& GetPoint() const { return point_; }

  // The cell of the input whose copy carries the result.
  VyrCell* GetSupportCell() const {
    for (VyrGeometry* const original : GetOriginals()) {
      // A target cell can itself be the support. For a body this test fails and its cells decide.
      if (copier_->ReadImage(original) == cell_) return static_cast<VyrCell*>(original);
      VyrListPtrVyrCell cells;
      // Only cells of the same dimension can match. For a result on a face, a body is asked for
      // its cells of dimension 2 only.
      static_cast<VyrTopology*>(original)->GetAllCells(cells, cell_->GetDimension());
      for (VyrCell* const cell : cells) {
        if (copier_->ReadImage(cell) == cell_) return cell;
      }
    }
    return nullptr;
  }

  // On the support cell, in the space of the input.
  VyrPoint* MakeLinkPoint(VyrSoftwareConfiguration* configuration) const {
    VyrMathTransformation back;
    // Without an inverse there is no way back into the space of the input, and the caller gets
    // null.
    if (input_.transformation.ComputeInverse(back) != 0) return nullptr;
    const VyrMathPoint at = back * point_;
    VyrCell* const support = GetSupportCell();
    VyrPoint* point = nullptr;
    // The projection ties the point to the edge or face that carries it, instead of leaving a free
    // point in space.
    if (auto* const edge = VyrAs<VyrEdge>(support)) {
      point = VyrDistanceUtilities::NearestProjectionOnEdge(edge, at, configuration, input_.factory);
    } else if (auto* const face = VyrAs<VyrFace>(support)) {
      point = VyrDistanceUtilities::NearestProjectionOnFace(face, at, configuration, input_.factory);
    }
    // A support that is neither edge nor face, or a projection that gave nothing, ends in a plain
    // point. It is created in the input's factory, not in the working one.
    if (!point) point = input_.factory->CreateCartesianPoint(at);
    return point;
  }

private:
  // The body, if there is one, comes first; GetBodyCopy counts on this place.
  VyrListPtrVyrGeometry GetOriginals() const {
    VyrListPtrVyrGeometry originals;
    if (input_.body) originals.Append(input_.body);
    for (VyrCell* const cell : targetCells_) originals.Append(cell);
    return originals;
  }

  Input input_;
  VyrBody* body_;
  VyrListPtrVyrCell targetCells_;
  std::unique_ptr<VyrTransfoManager> copier_;
  VyrListPtrVyrGeometry copies_;
  VyrMathPoint point_;  // in the common space
  // A cell of the working factory, which callers get to see only after GetSupportCell has led it
  // back to the input.
  VyrCell* cell_ = nullptr;
};

// The factory is made as a container and must be closed as one, so the owning pointer needs this
// in place of delete.
void VyrDistanceBodyBody2Impl::FactoryCloser::operator()(VyrGeoFactory* factory) const {
  VyrCloseKroContainer(factory);
}

// Only the software configuration is taken over from the caller's topData, which must not be null.
VyrDistanceBodyBody2Impl::VyrDistanceBodyBody2Impl(VyrTopData* topData, const Input& first, const Input& second,
                                                   VyrDistanceBodyBody::VyrDistanceType type,
                                                   VyrDistanceBodyBody::VyrDistanceMode mode)
    : topData_(topData->GetSoftwareConfiguration()),
      type_(type),
      mode_(mode),
      sides_{std::make_unique<Side>(first), std::make_unique<Side>(second)} {}

// Defined here because Side is complete only in this file, and destroying the sides needs its
// definition.
VyrDistanceBodyBody2Impl::~VyrDistanceBodyBody2Impl() = default;

// ---- Options

void VyrDistanceBodyBody2Impl::WarnAfterRun(const char* setter) const {
  // This only reports. Type and mode are stored all the same, but they reach the operator when it
  // is made, so a late change takes effect only once a new one is built.
  if (hasRun_) ReportProblem(std::string(setter) + "(): Operator is already run before");
}

void VyrDistanceBodyBody2Impl::SetReferencePoint(const VyrMathPoint& point) {
  // No warning is needed after a run, since Run hands the reference point and the upper bound to
  // the operator each time.
  referencePoint_ = point;
}
void VyrDistanceBodyBody2Impl::GetReferencePoint(VyrMathPoint& point) {
  point = referencePoint_;
}
void VyrDistanceBodyBody2Impl::SetDistanceUpperBound(double distance) {
  upperBound_ = distance;
}
void VyrDistanceBodyBody2Impl::SetDistanceType(VyrDistanceBodyBody::VyrDistanceType type) {
  WarnAfterRun("SetDistanceType");
  type_ = type;
}
VyrDistanceBodyBody::VyrDistanceType VyrDistanceBodyBody2Impl::GetDistanceType() {
  return type_;
}
void VyrDistanceBodyBody2Impl::SetDistanceMode(VyrDistanceBodyBody::VyrDistanceMode mode) {
  WarnAfterRun("SetDistanceMode");
  mode_ = mode;
}
VyrDistanceBodyBody::VyrDistanceMode VyrDistanceBodyBody2Impl::GetDistanceMode() {
  return mode_;
}

void VyrDistanceBodyBody2Impl::SetTargetCells(const VyrListPtrVyrCell& first, const VyrListPtrVyrCell& second) {
  WarnAfterRun("SetTargetCells");
  // Unlike type and mode, late target cells are dropped: the sides are already copied and would
  // not copy again.
  if (hasRun_) return;
  sides_[0]->AddTargetCells(first);
  sides_[1]->AddTargetCells(second);
}

// ---- Run

VyrGeoFactory* VyrDistanceBodyBody2Impl::GetWorkingFactory() {
  // One factory serves all runs, so copies made earlier stay valid.
  if (workingFactory_) return workingFactory_.get();
  if (!FitTogether(sides_[0]->GetFactory(), sides_[1]->GetFactory())) {
    ReportProblem("GetWorkingFactory(): Incompatible factories");
    return nullptr;
  }
  // Scale and resolution come from the first input alone, which is enough because FitTogether has
  // accepted the second.
  const VyrTolerance& tolerance = sides_[0]->GetFactory()->GetTolerance();
  workingFactory_.reset(VyrCreateKroContainer(tolerance.GetScaleCategory(), tolerance.GetResolution()));
  if (!workingFactory_) ReportProblem("GetWorkingFactory(): Could not create new working factory");
  return workingFactory_.get();
}

VyrDistanceBodyBody* VyrDistanceBodyBody2Impl::GetOperator() {
  if (operator_) return operator_.get();
  VyrGeoFactory* const factory = GetWorkingFactory();
  // The copies have to exist before the operator is made, as it is built on them and not on the
  // inputs.
  if (!factory || !sides_[0]->Copy(factory) || !sides_[1]->Copy(factory)) return nullptr;
  // The advanced skill keeps the operator from running at once and lets it accept null bodies,
  // which is what sides measured by cells deliver. Their cells follow below.
  operator_.reset(VyrCreateDistanceBodyBodyLight(factory, &topData_, sides_[0]->GetBodyCopy(), sides_[1]->GetBodyCopy(),
                                                 type_, mode_, VyrSkillAdvanced));
  const VyrListPtrVyrCell cells[2] = {sides_[0]->GetCellCopies(), sides_[1]->GetCellCopies()};
  if (operator_ && (cells[0].Size() > 0 || cells[1].Size() > 0)) operator_->SetTargetCells(cells[0], cells[1]);
  return operator_.get();
}

int VyrDistanceBodyBody2Impl::Run() {
  const VyrTimer timer;
  // Cleared first, so that a failed run leaves no distance of an earlier one to be read.
  distance_ = std::nullopt;
  VyrDistanceBodyBody* const distance = GetOperator();
  if (!distance) {
    ReportProblem("CommonData::RunSingleFactoryDistanceOperator(): Failed to create SingleFactoryDistanceOperator");
    return 1;
  }
  // Set before the operator runs, so a failed run counts too. If no operator could be made, the
  // options stay open.
  hasRun_ = true;
  distance->SetReferencePoint(referencePoint_);
  distance->SetDistanceUpperBound(upperBound_);
  if (distance->Run() != 0) {
    ReportProblem("CommonData::RunSingleFactoryDistanceOperator(): SingleFactoryDistanceOperator failed");
    return 1;
  }
  VyrPoint* points[2] = {};
  VyrCell* cells[2] = {};
  distance->GetPoints(points[0], points[1]);
  distance->GetSupportCells(cells[0], cells[1]);
  // Both points and both cells are needed; a result for one side alone is not stored.
  const bool isComplete = points[0] && points[1] && cells[0] && cells[1];
  for (const int side : {0, 1}) {
    // The coordinates must be taken before the next line removes the point. The points serve only
    // this transfer and would pile up in the working factory over several runs.
    if (isComplete) sides_[side]->SetResult(points[side]->GetMathPoint(), cells[side]);
    workingFactory_->Remove(points[side]);
  }
  if (!isComplete) {
    ReportProblem("SetResultIntoBodyData(): Failed to get VyrPoints and support cells");
    return 1;
  }
  // Set only after both sides have their results, so a value here means that the other getters can
  // answer as well.
  distance_ = distance->GetDistance();
  if (VyrDistanceComputationData::IsOutputEnabled(1)) {
    VyrKroOutput::GetOut() << "DistanceBodyBody2 returned Distance=" << VyrToExactText(*distance_)
                           << "\n  CPU CPU CPU > Total DistanceBodyBody2  computation is iCPU : "
                           << timer.GetCPUTime() / 1000.0 << " s \t, Elapsed : " << timer.GetElapsedTime() / 1000.0
                           << " s \n";
  }
  return 0;
}

// ---- Results

bool VyrDistanceBodyBody2Impl::HasResult(const char* getter) const {
  if (!distance_) ReportProblem(std::string(getter) + "(): Either _BodyData[0] or _BodyData[1] is not calculated");
  return distance_.has_value();
}

double VyrDistanceBodyBody2Impl::GetDistance() {
  // Without a result the largest double is returned, which no comparison will take for a near
  // distance.
  return HasResult("GetDistance") ? *distance_ : VyrdoubleMax;
}

// Both points are in the common space, after the transformations; GetLinkPoints gives them in the
// space of each input. Without a result the arguments stay as they were.
void VyrDistanceBodyBody2Impl::GetResultPoints(VyrMathPoint& first, VyrMathPoint& second) {
  if (!HasResult("GetResultPoints")) return;
  first = sides_[0]->GetPoint();
  second = sides_[1]->GetPoint();
}

// Each point is made in the factory of its own input, so calling this adds geometry to the
// caller's data.
void VyrDistanceBodyBody2Impl::GetLinkPoints(VyrPoint*& first, VyrPoint*& second) {
  if (!HasResult("GetLinkPoints")) return;
  first = sides_[0]->MakeLinkPoint(topData_.GetSoftwareConfiguration());
  second = sides_[1]->MakeLinkPoint(topData_.GetSoftwareConfiguration());
}

void VyrDistanceBodyBody2Impl::GetSupportCells(VyrCell*& first, VyrCell*& second) {
  if (!HasResult("GetSupportCells")) return;
  // The operator knows only copies; each side looks up the cell of the input behind its copy.
  first = sides_[0]->GetSupportCell();
  second = sides_[1]->GetSupportCell();
}

void VyrDistanceBodyBody2Impl::ReplaceBody(VyrBody* old, VyrGeoFactory* factory, VyrBody* now,
                                           const VyrMathTransformation& transformation) {
  if (VyrIsMissing({old, factory, now})) return;
  // A body that is not the first is taken for the second, and the test below catches one that is
  // neither.
  const int place = old == sides_[0]->GetBody() ? 0 : 1;
  std::unique_ptr<Side>& side = sides_[place];
  const Side& other = *sides_[1 - place];
  if (old != side->GetBody()) return ReportProblem("ReplaceBody(): iBodyToReplace does not match any earlier body");
  if (now == other.GetBody()) return ReportProblem("ReplaceBody(): The two bodies would be same after replace");
  // Only the new factory and that of the other side have to fit; the factory that leaves no longer
  // matters.
  if (!FitTogether(factory, other.GetFactory())) return ReportProblem("GetWorkingFactory(): Incompatible factories");
  // The new side starts without target cells, so the whole new body is measured even if the old
  // side was limited to cells.
  auto replacement = std::make_unique<Side>(Input{factory, now, transformation});
  if (operator_) {
    // An operator keeps its target cells: the next run makes a new one, or fails when the new body can't be copied.
    VyrBody* const copy = side->GetBodyCopy();
    // An old side measured by cells has no body copy to exchange. Otherwise the new copy must be
    // made first, so that the operator can move from the old one to the new.
    if (copy && replacement->Copy(workingFactory_.get())) {
      operator_->ReplaceBody(copy, replacement->GetBodyCopy());
    } else {
      operator_ = nullptr;
    }
  }
  // This destroys the old side and removes its copy from the working factory, so it must come
  // after the operator has let go of that copy.
  side = std::move(replacement);
  // The stored distance belongs to the old pair. Until the next run the getters report a missing
  // result.
  distance_ = std::nullopt;
}
