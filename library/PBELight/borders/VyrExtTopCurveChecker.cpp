/*
 * Collects the edges whose curve has one certain kind of error between the ends of the edge, and
 * returns them in one body. RunOperator walks the edges of the given topologies, asks IsWrong
 * about each and builds the body from those that failed. The remaining functions record the
 * topologies, and register a loader and a creator under fixed names.
 */
#include "VyrExtTopCurveChecker.h"

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCheckCurve.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEntryPoint.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrIsMissing.h"
#include "VyrLibraryName.h"
#include "VyrOperatorIds.h"
#include "VyrQuillonLightFactory.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"
#include "VyrTopCurveChecker.h"
#include "VyrWire.h"

namespace {
constexpr short kCheckerVersion = 1;
constexpr int kCurveTurnsBack = 17;
}  // namespace

VyrExtTopCurveChecker::VyrExtTopCurveChecker(const VyrListPtrVyrTopology& topologies) : topologies_(topologies) {
  SetOperatorId(VyrOperatorId_TopCurveChecker.c_str());
  // The loops over topologies_ use the entries without a null test, so nulls have to go here.
  topologies_.RemoveNulls();
}

// Each wrong edge is a wire of its own: they may meet in any way.
int VyrExtTopCurveChecker::RunOperator() {
  // Edges are gathered before anything is built, so that one shared by two topologies gets one
  // wire, not two.
  VyrHashTable<VyrEdge> wrongEdges;
  for (const VyrTopology* const topology : topologies_) {
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(topology)) {
      if (IsWrong(edge)) wrongEdges.Insert(edge);
    }
  }
  // With no wrong edge the result is null, not an empty body, and the loop below has nothing to
  // do.
  VyrBody* const body = wrongEdges.Size() ? GetFactory()->CreateBody() : nullptr;
  for (VyrEdge* const edge : wrongEdges) {
    VyrWire* const wire = body->CreateWire();
    wire->AddCell(edge);
    body->AddDomain(wire);
  }
  SetResult(body);
  return 0;
}

bool VyrExtTopCurveChecker::IsWrong(VyrEdge* edge) const {
  VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
  edge->GetEndPoints(start, end);
  // An edge without a curve or an end point cannot be checked and counts as not wrong.
  if (VyrIsMissing({edge->GetCurve(), start, end})) return false;
  const std::unique_ptr<VyrCheckCurve> check(
      VyrCreateCheckCurve(GetFactory(), GetSoftwareConfiguration(), edge->GetCurve()));
  check->SetOnlyErrors();
  check->SetCheckEdgeGap(false);
  // Limits the check to the part of the curve that the edge uses. The settings have to be made
  // before Run, and the errors are fetched after it.
  check->SetEdgeCurveLimits(start, end);
  check->Run();
  VyrListPtr<VyrError> errors;
  check->GetCheckResult(errors);
  // Number and class must both match: an error 17 of another class does not count.
  return std::any_of(errors.begin(), errors.end(), [](const VyrError* error) {
    return error->GetIdentifier() == kCurveTurnsBack && dynamic_cast<const VyrGeoObIntError*>(error);
  });
}

// ---- Record, replay

VyrExtKroReplay* VyrExtTopCurveChecker::IsRecordableExt(short& major, short& minor) {
  major = minor = 1;
  return new VyrQuillonLightFactory;
}

void VyrExtTopCurveChecker::RequireDefinitionOfInputAndOutputObjects() {
  for (VyrTopology* const topology : topologies_) AddInputObject(topology, VyrTopCheckJournalInputObject);
  VyrExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

void VyrExtTopCurveChecker::WriteInputExt(VyrKroStream& stream) {
  VyrExtTopOperator::WriteInputExt(stream);
  VyrRecordWriter(stream, kCheckerVersion);
}

namespace {

VyrKroOperator* LoadChecker(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, kCheckerVersion);
  const auto topologies = record.TakeAllConsulted<VyrTopology>(record.GetConsulted().Size());
  if (!record.IsSound()) return record.GiveUp();
  return record.Finish(std::unique_ptr<VyrTopCurveChecker>(
      VyrTopCurveChecker::Create(record.GetFactory(), record.GetTopData(), topologies)));
}

// Gives the entry point a function that returns the base type, where Create returns the checker
// type.
VyrTopOperator* MakeChecker(VyrGeoFactory* factory, VyrTopData* topData, const VyrListPtrVyrTopology& topologies) {
  return VyrTopCurveChecker::Create(factory, topData, topologies);
}

const VyrEntryPoint loadTopCurveChecker(kVyrLibraryName, "VyrLoadTopCurveChecker", &LoadChecker);
const VyrEntryPoint createTopCurveChecker(kVyrLibraryName, "VyrPGMCreateTopCurveChecker", &MakeChecker);

}  // namespace
