/*
 * Finds where edges of the given bodies coincide and returns one wire body for each coincidence. A
 * run first cuts the bodies on the EOP bodies, then lets a join detect the coincidences, then
 * leads the records back to the input bodies, sorts them and builds the results. The steps share a
 * merge filter, which the cutting fills and the detection reads, and a working list of bodies
 * whose positions match those of the input list. The remaining methods write inputs and results to
 * a stream and rebuild the operator from it for replay.
 */
#include "VyrExtTopCoincidentEdgesFinder.h"

#include "VyrAtLeastResolution.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEntryPoint.h"
#include "VyrGeoFactory.h"
#include "VyrHybMergeFilterKinds.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroProgressBar.h"
#include "VyrKroStream.h"
#include "VyrLibraryName.h"
#include "VyrOperatorIds.h"
#include "VyrQuillonLightFactory.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"
#include "VyrTopCheckJournal.h"
#include "VyrTopCoincidentEdgesFinder.h"

VyrExtTopCoincidentEdgesFinder::VyrExtTopCoincidentEdgesFinder(VyrGeoFactory* factory, const VyrListPtrVyrBody& bodies)
    : tolerance_(factory->GetResolution()), bodies_(bodies) {
  SetOperatorId(VyrOperatorId_CoincidentEdgesFinder.c_str());
}

// Removes only what the run made for its own use: the curves filled in by FindThroughJoin and the
// bodies cut by CutOnEOPBodies. Input and result bodies stay in the factory.
VyrExtTopCoincidentEdgesFinder::~VyrExtTopCoincidentEdgesFinder() {
  for (VyrEdgeCurve* const curve : curves_) GetFactory()->Remove(curve);
  for (VyrBody* const body : cutBodies_) GetFactory()->Remove(body);
}

void VyrExtTopCoincidentEdgesFinder::SetTolerance(double tolerance) {
  tolerance_ = VyrAtLeastResolution(*GetFactory(), tolerance);
}

// ---- Run

int VyrExtTopCoincidentEdgesFinder::RunOperator() {
  // Use and support must agree: a support is required for VyrCoincidentEdgesOnSupport and refused
  // for any other use. A call after a complete run also ends here, and both cases return 0 just
  // like a run that worked.
  if (hasRun_ || (use_ == VyrCoincidentEdgesOnSupport) != (support_ != nullptr)) return VyrKronull(), 0;
  // Cutting replaces entries of this copy in place, while bodies_ keeps the input bodies at the
  // same positions for BuildResults.
  workingBodies_ = bodies_;
  records_.clear();  // of a run that was stopped
  VyrHybCoincidenceMergeFilter filter(tolerance_, tolerance_, GetFactory()->GetResolution(), 1);
  CutOnEOPBodies(filter);
  VyrKroProgressBar::SetProgress(GetProgressBar(), 30);
  FindThroughJoin(filter);
  VyrKroProgressBar::Close(GetProgressBar());  // the host may still stop it
  BuildResults();
  // Set last, so a run that was left early by an exception can be started again.
  hasRun_ = true;
  return 0;
}

void VyrExtTopCoincidentEdgesFinder::CutOnEOPBodies(VyrHybMergeFilters& filter) {
  VyrTopData silent(GetSoftwareConfiguration());
  for (VyrBody* const eop : eopBodies_) {
    // The reference points into workingBodies_, so a cut body takes the place of its source and
    // the next EOP body cuts the outcome of the previous cut.
    for (VyrBody*& body : workingBodies_) {
      if (!eop || !body || body == eop) continue;
      VyrListPtrVyrBody pair{eop, body}, cut;
      VyrListPtrVyrCell sharedEdges;
      VyrHybNewAssembleShell join(GetFactory(), &silent, &pair, 0);
      join.SetCheckReport(0);
      join.SetMergeEdgesFromSameShell(0);
      join.SetTolerance(tolerance_);
      join.CutInputsOnMergedAreas_BridgeForCEF(filter, cut, sharedEdges);
      for (VyrCell* const edge : sharedEdges) filter.AddEdge(static_cast<VyrEdge*>(edge));
      cutBodies_.Append(cut);
      // Entry 2 belongs to body, the second of the pair, as lists count from 1. With any other
      // number of results the working list keeps the body it had.
      cut.Size() == 2 ? void(body = cut[2]) : VyrKronull();
    }
  }
}

void VyrExtTopCoincidentEdgesFinder::FindThroughJoin(const VyrHybMergeFilters& filter) {
  VyrTopData silent(GetSoftwareConfiguration());
  VyrHybNewAssembleShell join(GetFactory(), &silent, &workingBodies_, 0);
  join.SetCheckReport(0);
  join.SetMergeEdgesFromSameShell(0);
  join.SetTolerance(tolerance_);
  // The join gets a copy of its own, since the original filter is read again below for the shared
  // edges.
  join.SetCoincidenceDetectionMergeFilter(new VyrHybCoincidenceMergeFilter(filter));
  join.IdentifyCoincidentEdges(VyrKroProgressBar::OpenChild(GetProgressBar(), 30, 90));

  VyrListPtrVyrCEFCoincidentEdges found;
  for (const auto& merge : join.GetCoincidentEdges()) {
    const bool isWanted =
        use_ == VyrCoincidentEdgesOnSupport ? merge->IsRealCoincidence() : merge->IsCommonLengthOverResolution();
    if (isWanted) merge->FillCoincidentEdges(found, curves_);
  }
  join.FillCoincidenceForSharedEdges(filter, found);
  for (VyrCEFCoincidentEdges* const record : found) records_.emplace_back(record);
}

void VyrExtTopCoincidentEdgesFinder::BuildResults() {
  // The predicate also does work: it replaces the working body on each side by the input body at
  // the same position. If B at position 2 was cut into B2, a side on B2 gives index 2 and is set
  // to bodies_[2], which is B. A body that is not in the working list gives 0, and its record is
  // dropped.
  std::erase_if(records_, [this](const auto& record) {
    for (const int side : {1, 2}) {
      const int index = workingBodies_.Locate(record->GetSide(side).body);
      if (index == 0) return VyrKronull(), true;
      record->SetInput(side, index, bodies_[index]);
    }
    return false;
  });
  // Needs the indexes set above. Records that compare equal stay in the order in which they were
  // found.
  std::ranges::stable_sort(records_, [](const auto& a, const auto& b) {
    return VyrCEFCoincidentEdges::CompareByIndexes(a.get(), b.get()) < 0;
  });
  VyrListPtrVyrKroJournal journals;
  for (const auto& record : records_) {
    record->ComputeRelativeOrientation();
    resultBodies_.Append(record->BuildWireBody(GetFactory()));
    journals.Append(new VyrKroJournalList(GetSoftwareConfiguration()));
  }
  SetResults(resultBodies_, journals);
}

// Appends new copies that belong to the caller; the finder keeps its own records. Before a run
// nothing is appended.
void VyrExtTopCoincidentEdgesFinder::GetCoincidentEdges(VyrListPtrVyrCEFCoincidentEdges& records) const {
  for (const auto& record : records_) records.Append(new VyrCEFCoincidentEdges(*record));
}

// ---- Record, replay

namespace {

constexpr short kCoincidenceVersion = 3;
constexpr int kFurtherInput = 34;

void DumpBodies(VyrKroOutput& out, const VyrListPtrVyrBody& bodies) {
  for (const VyrBody* const body : bodies) out << " " << (body ? body->GetPersistentTag() : 0u);
  out << " }\n";
}

}  // namespace

VyrExtKroReplay* VyrExtTopCoincidentEdgesFinder::IsRecordableExt(short& major, short& minor) {
  major = minor = 1;
  return new VyrQuillonLightFactory;
}

// The support has to come before the bodies, because Load takes it from the consulted objects
// first and treats the rest as bodies.
void VyrExtTopCoincidentEdgesFinder::RequireDefinitionOfInputAndOutputObjects() {
  if (support_) AddInputBody(support_, VyrTopCheckJournalInputObject);
  for (VyrBody* const body : bodies_) AddInputBody(body, VyrTopCheckJournalInputObject);
  for (VyrBody* const body : eopBodies_) AddInputBody(body, kFurtherInput);
  VyrExtTopMultiResult::RequireDefinitionOfInputAndOutputObjects();
}

void VyrExtTopCoincidentEdgesFinder::WriteInputExt(VyrKroStream& stream) {
  VyrExtTopMultiResult::WriteInputExt(stream);
  const VyrRecordWriter record(stream, kCoincidenceVersion);
  stream.WriteDouble(tolerance_, "Tolerance");
  stream.WriteLong(use_, "TypeOfUse");
}

VyrKroOperator* VyrExtTopCoincidentEdgesFinder::Load(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, kCoincidenceVersion);
  double tolerance = -1;
  int use = VyrCoincidentEdgesOnSupport;
  record.Expect(stream.ReadDouble(tolerance, "Tolerance") && tolerance >= 0);
  record.Expect(VyrTopOperatorReplayData::ReplaceTolerance("HijackLoadCEF", tolerance));
  // Records below version 3 hold no use, so it stays VyrCoincidentEdgesOnSupport and a support is
  // expected.
  if (record.GetVersion() >= 3) record.Expect(stream.ReadLong(use, "TypeOfUse"));
  record.Expect(use == VyrCoincidentEdgesOnSupport || use == VyrCoincidentEdgesAnywhere);
  // Comes after the possible replacement, so a replaced value is scaled as well: 0.1 with a ratio
  // of 10 gives 1.
  tolerance *= record.GetScaleRatio();
  VyrBody* const support = use == VyrCoincidentEdgesOnSupport ? record.TakeConsulted<VyrBody>() : nullptr;
  // With a support, one consulted object is already taken: 5 objects leave 4 bodies.
  VyrListPtrVyrBody bodies = record.TakeAllConsulted<VyrBody>(record.GetConsulted().Size() - (support ? 1 : 0));
  record.Expect(bodies.Size() > 0);
  VyrListPtrVyrBody eopBodies;
  for (VyrGeometry* const object : record.GetFurther()) eopBodies.Append(VyrAs<VyrBody>(object));
  if (!record.IsSound()) return record.GiveUp();

  std::unique_ptr<VyrTopCoincidentEdgesFinder> finder(
      support ? VyrTopCoincidentEdgesFinder::CreateWithReport(record.GetFactory(), record.GetTopData(), support,
                                                              &bodies, &eopBodies, tolerance)
              : VyrTopCoincidentEdgesFinder::Create(record.GetFactory(), record.GetTopData(), &bodies));
  // Creation without a support takes no tolerance, so it is set here for both ways.
  finder->SetTolerance(tolerance);
  static_cast<VyrExtTopCoincidentEdgesFinder&>(*finder->GetExtensible()).CreateReplayData(record.GetVersion());
  return record.Finish(std::move(finder));
}

void VyrExtTopCoincidentEdgesFinder::WriteTopOutputExt(VyrKroStream& stream) {
  VyrExtTopMultiResult::WriteTopOutputExt(stream);
  long position = 0;
  short version = 0;
  stream.OpenWriteStreamHeader(position, version);
  stream.WriteShort(static_cast<short>(resultBodies_.Size()), "nbResults");
  VyrTopOperatorReplayData::WriteResults(stream, resultBodies_);
  stream.CloseWriteStreamHeader(position, version);
}

VyrTopCheckJournal* VyrExtTopCoincidentEdgesFinder::ReadTopOutputExt(VyrKroStream& stream) {
  VyrTopCheckJournal* const recorded = VyrExtTopMultiResult::ReadTopOutputExt(stream);
  // Results are read from level 2 on; below it only the base class part is read.
  if (VyrIsMissing({replayData_.get()}) || replayData_->level < 2) return recorded;
  long position = 0;
  short version = 0, count = 0;
  stream.OpenReadStreamHeader(position, version);
  stream.ReadShort(count, "nbResults");
  replayData_->ReadResults(stream, count);
  stream.CloseReadStreamHeader(position, version);
  return recorded;
}

// Below level 2 the answer is 1 without a comparison, as no results were read.
unsigned char VyrExtTopCoincidentEdgesFinder::ValidateTopOutputExt(VyrTopCheckJournal*, VyrKroOutput& out) {
  if (VyrIsMissing({replayData_.get()})) return 0;
  return replayData_->level < 2 || replayData_->IsSame(resultBodies_, out);
}

void VyrExtTopCoincidentEdgesFinder::DumpExt(VyrKroOutput& out) {
  VyrExtTopMultiResult::DumpExt(out);
  const auto dump = [&out](const VyrListPtrVyrBody& bodies, const char* title, const char* none) {
    if (bodies.Size() == 0) return void(out << "  -> " << none << "\n");
    out << "  -> " << bodies.Size() << title;
    DumpBodies(out, bodies);
  };
  out << "  -> Tolerance: " << tolerance_ << "\n";
  dump(bodies_, " Bodies to analyze  {", "No body to analyze");
  dump(eopBodies_, " EOPBodies {", "No EOP body");
  if (!replayData_) return;
  out << "  -> Current stream level: " << replayData_->level << "\n";
  out << "  -> Max stream level: " << replayData_->level << "\n";
}

void VyrExtTopCoincidentEdgesFinder::DumpOutputExt(VyrKroOutput& out) {
  VyrExtTopMultiResult::DumpOutputExt(out);
  out << " Tolerance: " << tolerance_ << "\n";
  if (resultBodies_.Size()) {
    out << " " << resultBodies_.Size() << " Result bodies  {";
    DumpBodies(out, resultBodies_);
  } else {
    out << " No result body\n";
  }
}

namespace {
const VyrEntryPoint loadCoincidentEdgesFinder(kVyrLibraryName, "VyrLoadCoincidentEdgesFinder",
                                              &VyrExtTopCoincidentEdgesFinder::Load);
}
