#include "VyrPolyTopOper.h"

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCreatePolyBody.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFlushFaces.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrKroJournalList.h"
#include "VyrMathCircle.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrPlane.h"
#include "VyrSimplifyOperator.h"
#include "VyrSphere.h"
#include "VyrTessSettings.h"
#include "VyrTolerance.h"
#include "VyrTopCutting.h"
#include "VyrTopJournalTools.h"

namespace {
void RequireAlways(int value, int always) {
  if ((value != 0) != (always != 0)) VyrThrowNotImplemented();
}

// The least radius in a body of canonical faces with straight and round edges; 0 for others.
double FindLeastRadius(const VyrBody& body) {
  double least = VyrMathInfinite;
  VyrListPtrVyrCell faces, edges;
  body.GetAllCells(faces, 2);
  body.GetAllCells(edges, 1);
  for (const VyrCell* const face : faces) {
    const VyrSurface* const surface = static_cast<const VyrFace*>(face)->GetSurface();
    if (VyrAs<VyrPlane>(surface)) continue;
    const auto* const sphere = VyrAs<VyrSphere>(surface);
    const auto* const cylinder = VyrAs<VyrCylinder>(surface);
    if (!sphere && !cylinder) return 0;
    least = std::min(least, sphere ? sphere->GetRadius() : cylinder->GetRadius());
  }
  for (const VyrCell* const edge : edges) {
    const VyrEdgeCurve* const curve = static_cast<const VyrEdge*>(edge)->GetCurve();
    const std::unique_ptr<VyrMathCurve> shape(curve ? curve->GetMathCurve() : nullptr);
    const auto* const circle = dynamic_cast<const VyrMathCircle*>(shape.get());
    if (!circle && !dynamic_cast<const VyrMathLine*>(shape.get())) return 0;
    if (circle) least = std::min(least, circle->GetRadius());
  }
  return least;
}

// How far the facets of an exact body may lie beside it. With the resolution alone some of them would be no higher than
// that, and they would be as many as it goes into the radius: hundreds of thousands for a ball of the size of a hand,
// where a hundred along each great circle are as fine as polyhedral bodies are.
double FindSag(const VyrBody& body) {
  constexpr double kShareOfRadius = 5e-4, kLeast = 3;
  const double resolution = body.GetTolerance().GetResolution(), radius = FindLeastRadius(body);
  return radius < VyrMathInfinite ? std::max(kLeast * resolution, kShareOfRadius * radius) : resolution;
}
}  // namespace

VyrPolyTopOper::VyrPolyTopOper(VyrGeoFactory* factory, VyrTopData* data, const VyrListPtrVyrBody& inputs)
    : VyrTopOperator(factory, data), tolerance_(factory->GetResolution()), inputs_(inputs) {}

VyrPolyTopOper::~VyrPolyTopOper() = default;

VyrPolyTopOper::TemporaryBodies::~TemporaryBodies() {
  for (VyrBody* const body : bodies_) body->GetFactory()->Remove(body);
}

void VyrPolyTopOper::SetTolerance(double tolerance) {
  if (!(tolerance > 0 && std::isfinite(tolerance))) throw VyrTopOpInError("TopOpInInvalidTolerance");
  tolerance_ = std::max(tolerance, GetFactory()->GetResolution());
}

void VyrPolyTopOper::SetConversionToExactResult(int off) {
  RequireAlways(off, 0);
}
void VyrPolyTopOper::SetDuplication(int on) {
  RequireAlways(on, 1);
}
void VyrPolyTopOper::SetDuplicationMode(int on) {
  RequireAlways(on, 1);
}
void VyrPolyTopOper::SetOriginalOriMode(int on) {
  RequireAlways(on, 1);
}
void VyrPolyTopOper::SetDistComputation(int on) {
  RequireAlways(on, 1);
}

namespace {

// Edges between two triangles of one exact face come from that face, and so do the vertices in it.
void ReportInnerCells(const VyrBody& copy, VyrKroJournalList& journal) {
  VyrListPtrVyrCell cells, vertices;
  copy.GetAllCells(cells, 1);
  copy.GetAllCells(vertices, 0);
  cells.Append(vertices);
  for (VyrCell* const cell : cells) {
    VyrListPtrVyrCell around;
    cell->GetBoundedCells(&copy, around);
    VyrListPtrVyrGeometry origins;
    journal.FindFirsts(cell, origins, 1);
    if (origins.Size() || !around.Size()) continue;
    journal.FindFirsts(around[1], origins, 1);
    if (origins.Size()) journal.ReportCreation(origins, cell);
  }
}

}  // namespace

// Exact wires take part as polylines.
bool VyrPolyTopOper::NeedsPolyhedralCopy(int input) const {
  return inputs_[input]->GetDimension() == 1;
}

// To whose triangles the copy of an exact input is fitted.
const VyrBody* VyrPolyTopOper::FindPolyhedralPartner(int input) const {
  if (inputs_.Size() != 2 || inputs_[input]->GetDimension() < 2) return nullptr;
  const VyrBody* const other = inputs_[3 - input];
  return other->IsPolyhedral() && other->GetDimension() >= 2 ? other : nullptr;
}

int VyrPolyTopOper::RunOperator() {
  const VyrRef<VyrKroJournalList> journal =
      VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  VyrTopData data(GetSoftwareConfiguration(), journal.get());
  TemporaryBodies prepared;
  VyrListPtrVyrBody inputs;
  for (int i = 1; i <= inputs_.Size(); ++i) {
    inputs.Append(inputs_[i]);
    if (inputs_[i]->IsPolyhedral() || !NeedsPolyhedralCopy(i)) continue;
    const VyrTessSettings settings(FindSag(*inputs_[i]), VyrMathInfinite, VyrPI);
    const VyrBody* const partner = FindPolyhedralPartner(i);
    inputs[i] = partner ? VyrCreateFittingPolyBody(GetFactory(), &data, inputs_[i], settings, *partner)
                        : VyrCreatePolyBody(GetFactory(), &data, inputs_[i], settings);
    prepared.Add(inputs[i]);
    if (!inputs[i]) continue;
    ReportInnerCells(*inputs[i], *journal);
  }
  if (MergesFlushFaces()) {
    const VyrFlushFaces flush(inputs[1], inputs[2], GetNamedCells());
    for (const int i : {0, 1}) {
      VyrBody* const merged = flush.MakeMergedCopy(i, data);
      if (!merged) continue;
      prepared.Add(merged);
      inputs[i + 1] = merged;
    }
  }

  VyrBody* const result = Work(inputs, data);
  // An input may be the answer as it stands.
  if (result && !inputs_.Locate(result)) {
    if (planarModeling_) MergeFlatCells(result, data);
    result->MarkPolyhedral();
    VyrTopCutting::DesactivateCutting(result);
    if (!lyingOn_) VyrTopCutting::DestroyCutting(result, inputs);
  }
  if (GetJournal()) Report(result, *journal);
  SetResult(result);
  return 0;
}

void VyrPolyTopOper::MergeFlatCells(VyrBody* result, VyrTopData& data) {
  VyrListPtrVyrCell cells;
  result->GetAllCells(cells);
  VyrCellHashTable table;
  table.Insert(cells);
  VyrSimplifyOperator simplify(result->GetFactory(), &data, result);
  simplify.SetSpecialMode(2);
  simplify.SimplifyCells(table);
  simplify.Run();
}

void VyrPolyTopOper::Report(VyrBody* result, VyrKroJournalList& journal) const {
  VyrTopJournalTools tools(&journal, result, GetSoftwareConfiguration());
  const int cut = GetNbCutInputs();
  for (int i = 1; i <= inputs_.Size(); ++i) {
    cut == 0 || i <= cut ? tools.AddInputCopyBody(inputs_[i]) : tools.AddInputNoCopyBody(inputs_[i]);
  }
  tools.CorrectOutputs({.reportsKept = true, .reportsLost = cut > 0});
  GetJournal()->InsertJournal(&journal);
}
