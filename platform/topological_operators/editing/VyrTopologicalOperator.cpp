/*
 * Holds the working body and offers the basic services of the topological operator: placing points
 * against faces and volumes, finding what cells lie on, testing bodies for contact and copying a
 * body before it is changed. Most calls take their input directly; GetBodyOf falls back on the
 * object's own body when no working body is set. ActivateBodies is the most involved: it compares
 * the sizes of both sides, narrows the search to faces that are near each other and copies the
 * first body only if something is shared.
 */
#include "VyrTopologicalOperator.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrFaceTree.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrLyingLinks.h"
#include "VyrLyingOn.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPositionPtVolOperator.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopClashOperator.h"
#include "VyrTouchMarks.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWireSolutions.h"

namespace {
// Tells large bodies from small ones without reading their cells.
int CountUses(const VyrTopology& top) {
  // Shells and wires are counted by their uses and not entered; whatever stands above them is
  // followed down. A body with two shells of 6 and 4 faces counts 10.
  if (top.GetRole() == VyrTopology::kDomain && top.GetDimension() < 3) return top.GetUses().Size();
  int count = 0;
  for (const VyrUse& use : top.GetUses()) count += CountUses(*use.held);
  return count;
}

// Those that the other one may hold too: of two shells only what lies where both are.
VyrListPtrVyrCell GetCellsNear(const VyrTopology& top, const VyrTopology& other) {
  VyrListPtrVyrCell cells;
  const VyrShell *const shell = VyrFaceTree::GetOnlyShell(top), *const otherShell = VyrFaceTree::GetOnlyShell(other);
  // The search by nearness needs exactly one shell on each side; otherwise all cells are
  // candidates.
  if (!shell || !otherShell) {
    top.GetAllCells(cells);
    return cells;
  }
  const std::shared_ptr<const VyrFaceTree> tree = VyrFaceTree::Get(*shell), otherTree = VyrFaceTree::Get(*otherShell);
  int last = -1;
  for (const auto& [i, k] : tree->GetTree().FindPairs(otherTree->GetTree())) {
    // Skips further pairs of the same face while they follow one another. Edges and vertices
    // between neighbouring faces still come more than once and are thinned out at the end.
    if (std::exchange(last, i) == i) continue;
    tree->GetFace(i)->GetAllCells(cells);
  }
  cells.RemoveDuplicates();
  return cells;
}
}  // namespace

VyrTopologicalOperator::VyrTopologicalOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                               VyrSubdContextForFastRunExt*)
    : VyrTopOperator(factory, data, VyrBodyFreezeOff), body_(body) {}

VyrTopologicalOperator::~VyrTopologicalOperator() = default;

VyrTopologicalOperator* VyrCreateTopologicalOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                                     VyrSubdContextForFastRunExt* context) {
  return new VyrTopologicalOperator(factory, data, body, context);
}

void VyrTopologicalOperator::SetWorkingBody(VyrBody* body) {
  if (body != body_.get()) wireSolutions_.reset();  // they stand in the old one
  body_ = body;
}

VyrBody* VyrTopologicalOperator::GetWorkingBody() const {
  return body_.get();
}

VyrBody* VyrTopologicalOperator::GetBodyOf(const VyrTopology* object) const {
  VyrListPtrVyrBody bodies;
  if (!body_) object->GetBodies(bodies);
  // A working body takes precedence, even if the object stands in another one. Only without it are
  // the object's bodies asked, and the first is taken.
  VyrBody* const body = body_ ? body_.get() : bodies[1];
  if (!body) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  return body;
}

void VyrTopologicalOperator::SetReporting(bool edges, bool faces) {
  reportsEdges_ = edges;
  reportsFaces_ = faces;
}

// ---- Where things lie

int VyrTopologicalOperator::CalculatePosition(VyrFace* face, const VyrSurParam& param, VyrEdge** edge,
                                              VyrCrvParam* onEdge, const double* tolerance) {
  // A missing face gives 1, a value that differs from the -1 that stands for inside.
  if (VyrIsMissing({face})) return 1;
  // Without a tolerance from the caller, -1 is passed in its place.
  const VyrFacePlace place = VyrLocateInFace(face, param, tolerance ? *tolerance : -1.0);
  // The edge is overwritten even when none was found, whereas the parameter keeps its old value in
  // that case.
  if (edge) *edge = place.edge;
  if (onEdge && place.edge) *onEdge = place.onEdge;
  return place.position;
}

short VyrTopologicalOperator::CalculatePosition(VyrFace* face, const VyrSurParam& param, double* tolerance) {
  const int position = CalculatePosition(face, param, nullptr, nullptr, tolerance);
  // This form reports a position of 0 as 2; the other values pass unchanged.
  return static_cast<short>(position == 0 ? 2 : position);
}

int VyrTopologicalOperator::CalculatePosition(VyrVolume* volume, const VyrMathPoint& point) {
  VyrPositionPtVolOperator position(GetFactory(), GetTopData(), point, volume);
  position.Run();
  return position.GetPosition();
}

void VyrTopologicalOperator::GetAllCellSupports(const VyrCell* cell, VyrListPtrVyrCell& supports, int mode) {
  if (VyrIsMissing({cell})) return;
  if (cell->IsDeleted()) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  VyrListPtrVyrCell found;
  const_cast<VyrCell*>(cell)->GetLyingOnCells(nullptr, found);
  if (mode == 0) return supports.Append(found);
  // The carriers of the carriers, each once; in mode 2 only those that lie on nothing.
  for (int i = 1; i <= found.Size(); ++i) {
    VyrListPtrVyrCell further;
    found[i]->GetLyingOnCells(nullptr, further);
    // Adding a carrier only once also ends the walk if two chains lead to the same cell.
    for (VyrCell* const next : further) found.AppendIfAbsent(next);
    if (mode == 1 || !further.Size()) supports.Append(found[i]);
  }
}

VyrCell* VyrTopologicalOperator::GetCellSupport(const VyrCell* cell, const VyrCell* reference, int* count) {
  VyrListPtrVyrCell supports;
  GetAllCellSupports(cell, supports);
  VyrListPtrVyrCell fitting;
  for (VyrCell* const support : supports) {
    if (!reference || support->IsIn(reference)) fitting.AppendIfAbsent(support);
  }
  // Tells the caller whether the returned support was the only candidate or the first of several.
  if (count) *count = fitting.Size();
  return fitting[1];
}

int VyrTopologicalOperator::IsCutting(VyrBody*, VyrShell* shell, VyrWire* wire, int) {
  return shell && wire && wire->IsLyingOn(shell) == VyrLiesWholly;
}

int VyrTopologicalOperator::IsIntersecting(VyrBody* a, VyrBody* b) {
  if (VyrIsMissing({a, b})) return 0;
  VyrTopClashOperator clash(GetFactory(), GetTopData(), a, b);
  // Only yes or no is wanted here, and this has to be said before Run.
  clash.SetQuickAnswer(true);
  clash.Run();
  return clash.IsClashing();
}

bool VyrTopologicalOperator::CheckOverlapInEdgeCurve(VyrEdgeCurve* curve) {
  if (VyrIsMissing({curve})) return false;
  // The members run on together: none of them may turn back against the reference curve.
  constexpr int kSamples = 64;
  const VyrCrvLimits limits = curve->GetLimits();
  // Starts at the second curve, as the members are compared with the edge curve's own direction.
  for (int i = 2; i <= curve->GetNbCurves(); ++i) {
    const VyrCurve* const member = curve->GetCurve(i);
    const short orientation = curve->GetOrientation(member);
    VyrMathPoint before;
    for (int k = 0; k <= kSamples; ++k) {
      VyrCrvParam at;
      at.SetParam(static_cast<double>(k) / kSamples, limits);
      const VyrMathPoint here = member->EvalPoint(curve->ConvertParam(at, member));
      const VyrMathVector along = curve->EvalFirstDerivative(at);
      // The step from the last sample is held against the derivative: a negative product means
      // that the member runs backwards there. The first sample has no step yet.
      if (k > 0 && (here - before) * along < 0 && orientation) return true;
      before = here;
    }
  }
  return false;
}

// ---- Preparing and reporting

int VyrTopologicalOperator::ActivateBodies(VyrBody*& a, VyrBody* b, VyrDomain** domainA, VyrDomain* domainB,
                                           VyrListPtrVyrCell* initial, VyrListPtrVyrCell* activated) {
  if (VyrIsMissing({a, b})) return 0;
  // The cells of the smaller one are sought in the larger one.
  const VyrTopology *few = domainA && *domainA ? static_cast<VyrTopology*>(*domainA) : a,
                    *many = domainB ? static_cast<VyrTopology*>(domainB) : b;
  // Swapping affects the search alone; it is still the first body that gets copied.
  if (CountUses(*many) < CountUses(*few)) std::swap(few, many);
  // Who holds a cell holds all below it, too: only those at the bottom are asked.
  const auto isShared = [&](const VyrCell* cell) { return cell->GetUses().Size() == 0 && cell->IsIn(many); };
  // A body activated against itself shares everything, so the search is left out. If nothing is
  // shared, the first body stays as it is and the answer is 0.
  if (a != b && std::ranges::none_of(GetCellsNear(*few, *many), isShared)) return 0;

  VyrBody* const copy = a->GetFactory()->CreateBody();
  const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(copy->CreateSmartDuplicator(a, GetTopData()));
  duplicator->SetFullDuplication(1);
  duplicator->Run();
  VyrListPtrVyrCell cells;
  a->GetAllCells(cells);
  for (VyrCell* const cell : cells) {
    VyrCell* const image = duplicator->GetImage(cell);
    // Cells without an image, or that serve as their own, are left out of both lists, so entries
    // at the same place in the two lists belong together.
    if (!image || image == cell) continue;
    if (initial) initial->Append(cell);
    if (activated) activated->Append(image);
  }
  // The caller's domain and body pointers both move to the copy, so later work does not touch the
  // original.
  if (domainA && *domainA) *domainA = duplicator->GetImage(*domainA);
  a = copy;
  return 1;
}

void VyrTopologicalOperator::ActivateBodiesInSession(VyrBody* a, VyrBody* b) {
  for (VyrBody* const body : {a, b}) {
    if (body) RecalculateTouched(body);
  }
}

void VyrTopologicalOperator::ForceActivate(VyrBody* body) {
  RecalculateTouched(body);
}

void VyrTopologicalOperator::OpenBooleanEnvironment() {}

void VyrTopologicalOperator::CloseBooleanEnvironment() {}

void VyrTopologicalOperator::ReportContents(VyrEdge* edge) {
  if (!edge || !GetJournal()) return;
  VyrListPtrVyrCell cells;
  edge->GetAllCells(cells);
  for (VyrCell* const cell : cells) GetJournal()->ReportCreation({}, cell);
}
