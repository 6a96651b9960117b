// Record, replay and dumps of the selection of edges.
#include "VyrBody.h"
#include "VyrEntryPoint.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKroDebug.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrLibraryName.h"
#include "VyrQuillonLightFactory.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"
#include "VyrSelectEdgeImpl.h"
#include "VyrSelectEdgeOpe.h"
#include "VyrqmoBodyUtil.h"

// The options as they stand in a record: one before the tables of cells, the others behind them.
struct VyrSelectEdgeImpl::Record {
  // A short, as in the stream; ReadInput checks the range before it turns the number back into the
  // enum.
  short mode = CSE_CHAIN_EDGE;
  bool isAngleGiven = false;
  double angle = 0;
  bool isTest = false;

  // WriteInput and ReadInput both go through these two tables, so a changed entry shifts writing
  // and reading together, while records already written keep their layout.
  static constexpr VyrOption<Record> kMode[] = {{"", &Record::mode}};
  static constexpr VyrOption<Record> kOthers[] = {
      {"", &Record::isAngleGiven}, {"", &Record::angle}, {"", &Record::isTest}};
};

namespace {

constexpr short kSelectVersion = 2;

// ---- The own part of a record. Version 1 kept lists, which look the same.

VyrSelectEdgeOpe* LoadSelectEdge(VyrKroStream& stream, short, short) {
  VyrRecordReader reader(stream, kSelectVersion);
  auto* const body = reader.TakeConsulted<VyrBody>();
  reader.Expect(reader.GetInputs().Size() == 0);
  // Has to come before the operator is made, since VyrCreateSelectEdgeOpe throws for a null body.
  if (!reader.IsSound()) return reader.GiveUp();
  VyrKroDebug::PutColor(body, 6, 6, 15);
  VyrKroDebug::Show(body, VyrKroDebug::kShown, "InputBody");
  // The empty edge list and the chain mode only fill the places; ReadInput brings the recorded
  // ones.
  std::unique_ptr<VyrSelectEdgeOpe> op(
      VyrCreateSelectEdgeOpe(reader.GetTopData(), body, VyrListPtrVyrEdge(), CSE_CHAIN_EDGE, nullptr, nullptr));
  reader.Expect(op->ReadInput(stream, reader.GetVersion(), 1));
  return reader.Finish(std::move(op));
}

const VyrEntryPoint loadVyrSelectEdge(kVyrLibraryName, "VyrLoadVyrSelectEdge", &VyrLoadAs<LoadSelectEdge>);

}  // namespace

VyrExtKroReplay* VyrSelectEdgeImpl::IsRecordable(short& major, short& minor) {
  major = 1;
  // The same constant is the highest version that ReadInput and GetReference accept, so raising it
  // moves writer and readers together.
  minor = kSelectVersion;
  return new VyrQuillonLightFactory;
}

void VyrSelectEdgeImpl::WriteInput(VyrKroStream& stream) {
  VyrAdvancedExtTopOperator::WriteInput(stream);
  // Without an angle the record gets false and 0, and ReadInput then sets none. An angle of 0 that
  // was set gets true and 0, so the two cases stay apart.
  const Record record{static_cast<short>(mode_), tangencyAngle_.has_value(), tangencyAngle_.value_or(0), isTest_};
  VyrRecordWriter writer(stream, kSelectVersion);
  writer.Write(record, Record::kMode);
  // The order of the four tables belongs to the format: ReadInput takes them back in the same
  // order, between the mode and the other options.
  for (const VyrCellHashTable* const cells :
       std::initializer_list<const VyrCellHashTable*>{&inputs_, &guides_, &stops_, &faces_}) {
    VyrqmoBodyUtil::StreamCellHashTable(stream, *cells);
  }
  writer.Write(record, Record::kOthers);
}

bool VyrSelectEdgeImpl::ReadInput(VyrKroStream& stream, int version, short) {
  VyrGeoFactory* const container = GetMonoInputBody() ? GetMonoInputBody()->GetFactory() : nullptr;
  if (!container || version < 0 || version > kSelectVersion) {
    VyrKronull();
    return false;
  }
  SetReadKroReplayMode();
  // Nothing more is read for version 0; the operator keeps the edges and options it was made with.
  if (version == 0) return true;
  Record record;
  // A failure here is reported only after the tables, so the input edges are still read and
  // coloured.
  const bool hasMode = VyrReadOptions(stream, record, Record::kMode, kSelectVersion);
  guides_.RemoveAll();
  stops_.RemoveAll();
  for (VyrCellHashTableKro* const cells :
       std::initializer_list<VyrCellHashTableKro*>{&inputs_, &guides_, &stops_, &faces_}) {
    VyrqmoBodyUtil::UnStreamCellHashTable(stream, container, *cells);
  }
  VyrqmoUtilDebug::PutColor(inputs_, 15, 15, 15);
  // Only 0 and 1 pass as a mode. A recorded 2 ends the reading here, before mode_, the angle or
  // the test flag change.
  if (!hasMode || record.mode < CSE_CHAIN_EDGE || record.mode > CSE_FILLET_LIKE_EDGE) return false;
  if (!VyrReadOptions(stream, record, Record::kOthers, kSelectVersion)) return false;
  mode_ = static_cast<VyrSelectEdgePropagateMode>(record.mode);
  if (record.isAngleGiven) tangencyAngle_ = record.angle;
  isTest_ = record.isTest;
  return true;
}

// ---- Output

void VyrSelectEdgeImpl::WriteOutput(VyrKroStream& stream) {
  // Throws before anything is written when there is no result.
  const VyrCellHashTable& selected = RequireSelectedEdges();
  // Has to stand before the table: GetReference expects a header and a version in front of it.
  const VyrRecordWriter writer(stream, kSelectVersion);
  VyrqmoBodyUtil::StreamCellHashTable(stream, selected);
}

const VyrEdgeHashTable& VyrSelectEdgeImpl::GetReference(VyrKroStream& recorded) {
  // Validation and dump may both ask for the reference, but the stream moves on with reading, so
  // the first call keeps the table for later ones.
  if (reference_) return *reference_;
  long position = 0;
  short header = 0, version = -1;
  recorded.OpenReadStreamHeader(position, header);
  if (!recorded.ReadShort(version, "iVersion") || version < 0 || version > kSelectVersion) {
    throw VyrqmoCreateInvalidInternalDataError();
  }
  // Comes after the version check, so a refused version leaves reference_ unset. For version 0 the
  // table exists but stays empty.
  reference_.emplace();
  if (version > 0) VyrqmoBodyUtil::UnStreamCellHashTable(recorded, GetFactory(), *reference_);
  recorded.CloseReadStreamHeader(position, header);
  return *reference_;
}

bool VyrSelectEdgeImpl::ValidateOutputExt(VyrKroStream& recorded, VyrKroOutput&, int) {
  return RequireSelectedEdges().IsSameAs(GetReference(recorded));
}

// ---- Dumps

namespace {
constexpr char kBullet[] = "\x95";
}

void VyrSelectEdgeImpl::Dump(VyrKroOutput& out) {
  const char* const mode = mode_ == CSE_CHAIN_EDGE         ? "CSE_CHAIN_EDGE"
                           : mode_ == CSE_FILLET_LIKE_EDGE ? "CSE_FILLET_LIKE_EDGE"
                                                           : "UnknownPropagation";
  out << "\n# --------------------------------------------\n#             VyrSelectEdgeOpe                \n"
      << "# --------------------------------------------\n"
      << kBullet << " PropagationMode = " << mode << "\n\n";
  if (isTest_) out << kBullet << " TestTypeMode = TRUE\n\n";
  VyrqmoUtilDebug::DumpHashTable(out, inputs_, "InputEdgeHT");
  VyrqmoUtilDebug::DumpHashTable(out, guides_, "GuideEdgeList");
  VyrqmoUtilDebug::DumpHashTable(out, stops_, "stoppingEdgeList");
  VyrAdvancedExtTopOperator::Dump(out);
}

void VyrSelectEdgeImpl::DumpOutput(VyrKroOutput& out) {
  VyrAdvancedExtTopOperator::DumpOutput(out);
  if (selected_ && selected_->Size()) {
    VyrqmoUtilDebug::PutColor(*selected_, 15, 1, 15);
    // A chain's result contains the input edges, so their own colour has to come after that of the
    // result.
    VyrqmoUtilDebug::PutColor(inputs_, 15, 15, 15);
    VyrqmoUtilDebug::DumpHashTable(out, *selected_, "_ResultEdgeList");
  }
  VyrKroDebug::Show(GetMonoInputBody());
}

void VyrSelectEdgeImpl::DumpOutputExt(VyrKroStream& recorded, VyrKroOutput& out, int version) {
  if (version < 1) return;
  if (!reference_) {
    // GetReference fills reference_ or throws, so the dump below has a table to show. Input edges
    // that are also in the reference get their own colour afterwards.
    VyrqmoUtilDebug::PutColor(GetReference(recorded), 2, 15, 2);
    VyrqmoUtilDebug::PutColor(inputs_, 15, 15, 15);
    VyrqmoUtilDebug::PutColor(guides_, 5, 15, 15);
    VyrqmoUtilDebug::PutColor(stops_, 15, 0, 0);
  }
  VyrqmoUtilDebug::DumpHashTable(out, *reference_, "ReferenceResultFaceList");
}
