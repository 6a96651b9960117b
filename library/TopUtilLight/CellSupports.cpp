/*
 * Finds the cells on which a vertex, edge or face lies, from the records read through
 * VyrTopologicalOperator. AdvGetCellSupport hands the work to SupportChoice, which asks the
 * operator for one support and turns to the full support lists when that one is rejected or the
 * query throws. The reference cell steers this choice: supports that bound it are preferred to
 * supports inside it, with rules that depend on the configuration's level. The other three
 * functions read the unfiltered lists of mode 0 and share no state with the choice.
 */
#include "CellSupports.h"

#include <memory>

#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrTopData.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrVertexIterator.h"

namespace {

// Without a reference the answer is false, so no cell counts as inside.
bool LiesInside(const VyrCell* cell, const VyrCell* reference) {
  return reference && cell->GetPlaceIn(reference) == 2;
}

// Chooses the support of one cell; the rules changed with the levels.
class SupportChoice {
public:
  SupportChoice(VyrTopologicalOperator* op, VyrCell* reference, VyrBody* body, bool wantsNext)
      : op_(op), reference_(reference), body_(body), wantsNext_(wantsNext) {}

  // Null and no rejection: there is no support at all.
  VyrCell* Choose(VyrCell* cell, int& count) {
    bool isRejected = false;
    VyrCell* support = nullptr;
    // A VyrError from the query or from the rejection test counts as a rejection. A count that the
    // query has already written can survive it, since the lists replace it only when they hold
    // something.
    try {
      support = op_->GetCellSupport(cell, reference_, &count);
      if (!support) return nullptr;
      isRejected = IsRejected(support);
    } catch (const VyrError&) {
      isRejected = true;  // the full lists may still tell
    }
    return isRejected ? ChooseFromLists(cell, count) : support;
  }

private:
  bool IsRejected(VyrCell* support) const {
    const bool isVertex = support->GetDimension() == 0;
    // From this level on an edge or face support is taken as the operator gave it; only vertices
    // still go through the tests below.
    if (VyrIsAtLevel(op_->GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_RecursiveSupportCutting) && !isVertex)
      return false;
    // A support that neither bounds the reference nor lies inside it passes this test: lying
    // elsewhere is no ground for rejection.
    if (reference_ && !support->IsBounding(reference_) && LiesInside(support, reference_)) return true;
    return isVertex &&
           (wantsNext_ || !VyrIsAtLevel(op_->GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_R20SP5)) &&
           IsSurroundedByReference(support);
  }

  // Everything that meets at the vertex lies inside the reference.
  bool IsSurroundedByReference(VyrCell* vertex) const {
    // Without a body, or with a vertex outside it, there are no surroundings to judge, and the
    // vertex is not held to be surrounded.
    if (!body_ || !vertex->IsIn(body_)) return false;
    VyrListPtrVyrCell around;
    if (!VyrIsAtLevel(op_->GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_R20SP2)) {
      VyrTopData data(op_->GetSoftwareConfiguration());
      const std::unique_ptr<VyrVertexIterator> cells(
          CreateRadialIterator(static_cast<VyrVertex*>(vertex), body_, &data));
      if (!cells) return true;
      while (VyrCell* cell = cells->Next()) {
        // Below this level only the edges around the vertex are judged; the newer branch judges
        // whatever GetBoundedCells puts in the list.
        if (cell->GetDimension() == 1) around.Append(cell);
      }
    } else {
      vertex->GetBoundedCells(body_, around);
    }
    // all_of is true for an empty list, so a vertex with nothing around it counts as surrounded,
    // just as it does above without an iterator.
    return std::all_of(around.begin(), around.end(), [&](VyrCell* cell) { return LiesInside(cell, reference_); });
  }

  VyrCell* ChooseFromLists(VyrCell* cell, int& count) const {
    const bool isVertex = cell->GetDimension() == 0;
    for (const int mode : {2, 1}) {
      // A vertex is looked up with mode 1 alone. Other cells try mode 2 first and fall back to
      // mode 1 when that gives no choice.
      if (isVertex && mode == 2) continue;
      VyrListPtrVyrCell supports;
      VyrTopologicalOperator::GetAllCellSupports(cell, supports, mode);
      if (VyrCell* chosen = ChooseFrom(supports, count)) return chosen;
    }
    return nullptr;
  }

  VyrCell* ChooseFrom(const VyrListPtrVyrCell& supports, int& count) const {
    if (supports.Size() == 1) {
      VyrCell* only = supports[1];
      // The count is set before the test for an inner support, so it can be 1 although the result
      // is null.
      count = 1;
      const bool isInner = LiesInside(only, reference_) || (only->GetDimension() == 0 && IsSurroundedByReference(only));
      return isInner ? nullptr : only;
    }
    VyrCell* best = nullptr;
    int candidates = 0;
    for (VyrCell* support : supports) {
      if (reference_ && !support->IsBounding(reference_)) continue;
      ++candidates;
      // The strict comparison keeps the first of several supports of equal dimension. Without a
      // reference, the list edge, face A, face B gives face A and a count of 3.
      if (!best || support->GetDimension() > best->GetDimension()) best = support;
    }
    if (supports.Size()) count = candidates;
    return best;
  }

  VyrTopologicalOperator* op_;
  VyrCell* reference_;
  VyrBody* body_;
  bool wantsNext_;
};

}  // namespace

VyrCell* AdvGetCellSupport(VyrTopologicalOperator* op, VyrCell* cell, VyrCell* reference, int* count,
                           VyrCell** supportOfSupport, VyrBody* body) {
  if (supportOfSupport) *supportOfSupport = nullptr;
  if (VyrIsMissing({op, cell})) return nullptr;
  int candidates = 0;
  VyrCell* chosen = SupportChoice(op, reference, body, supportOfSupport != nullptr).Choose(cell, candidates);
  if (count) *count = candidates;
  // The inner call passes null for its own supportOfSupport, so the search goes one step further
  // and stops. It also passes no body, which switches off the test for surrounded vertices.
  if (supportOfSupport && chosen) {
    *supportOfSupport = AdvGetCellSupport(op, chosen, reference, nullptr, nullptr, nullptr);
  }
  return chosen;
}

unsigned char AreVertexLinked(VyrVertex* vertex1, VyrVertex* vertex2, VyrBody* body,
                              VyrSoftwareConfiguration* configuration, VyrCell** link, int* how) {
  if (VyrIsMissing({vertex1, vertex2, body, configuration})) return 0;
  // Fills the optional outputs and turns a way of 1 to 4 into the return value 1, a way of 0 into
  // 0.
  const auto answer = [&](int way, VyrCell* cell) {
    if (link) *link = cell;
    if (how) *how = way;
    return static_cast<unsigned char>(way != 0);
  };
  if (vertex1 == vertex2) return answer(1, nullptr);
  VyrListPtrVyrCell supports1, supports2;
  VyrTopologicalOperator::GetAllCellSupports(vertex1, supports1, 0);
  if (supports1.Locate(vertex2)) return answer(2, vertex2);
  VyrTopologicalOperator::GetAllCellSupports(vertex2, supports2, 0);
  if (supports2.Locate(vertex1)) return answer(3, vertex1);
  for (VyrCell* support : supports1) {
    if (supports2.Locate(support)) return answer(4, support);
  }
  return answer(0, nullptr);
}

void GetAllLastSupportCells(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrCell* cell,
                            VyrListPtrVyrCell* cells, VyrListPtrVyrVertex* vertices, VyrListPtrVyrEdge* edges,
                            VyrListPtrVyrFace* faces) {
  if (VyrIsMissing({body})) return;
  if (!cell) return;
  VyrListPtrVyrCell supports;
  VyrTopologicalOperator::GetAllCellSupports(cell, supports, 0);
  for (VyrCell* support : supports) {
    // A cell that lists itself is skipped, or the recursion would not end. Longer chains must not
    // lead back to a cell already passed.
    if (support && support != cell) {
      GetAllLastSupportCells(body, configuration, support, cells, vertices, edges, faces);
    }
  }
  // Only a cell with an empty list is an end. The output lists are appended to, not cleared, so
  // results of several calls add up.
  if (supports.Size()) return;
  if (cells) cells->Append(cell);
  if (vertices && cell->GetDimension() == 0) vertices->Append(static_cast<VyrVertex*>(cell));
  if (edges && cell->GetDimension() == 1) edges->Append(static_cast<VyrEdge*>(cell));
  if (faces && cell->GetDimension() == 2) faces->Append(static_cast<VyrFace*>(cell));
}

unsigned char IsFreeBorderEdge(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrEdge* edge, int& faceCount,
                               int& faceSupportCount) {
  if (VyrIsMissing({body, configuration, edge})) return 0;
  VyrListPtrVyrFace faces;
  TopologicalBasic::GetBnddFaces(edge, body, faces);
  faceCount = faces.Size();
  VyrListPtrVyrCell supports;
  VyrTopologicalOperator::GetAllCellSupports(edge, supports, 0);
  // These faces come from the edge's support records and are not restricted to the body, unlike
  // the faces counted above.
  faceSupportCount = static_cast<int>(
      std::count_if(supports.begin(), supports.end(), [](VyrCell* cell) { return cell->GetDimension() == 2; }));
  return faceCount == 1;
}
