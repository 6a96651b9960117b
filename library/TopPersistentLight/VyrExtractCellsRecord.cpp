// Record, replay and dump of the extraction of cells.
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrEntryPoint.h"
#include "VyrErrors.h"
#include "VyrExtractCellsImpl.h"
#include "VyrExtractCellsInputData.h"
#include "VyrKroOutput.h"
#include "VyrLibraryName.h"
#include "VyrQuillonLightFactory.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"
#include "VyrqmoBodyUtil.h"
#include "VyrqmoPersistentContext.h"

namespace {

// Stands before the input and the output alike. Records of version 1 lack the mode, the volumic
// flag and the chain of inputs, so the readers ask for the version before they read these.
constexpr short kExtractVersion = 2;

}  // namespace

VyrExtKroReplay* VyrExtractCellsImpl::IsRecordable(short& major, short& minor) {
  major = 1;
  minor = kExtractVersion;
  return new VyrQuillonLightFactory;
}

// The order of the writes is the format. Load reads the cells and the mode, and ReadInput the
// rest: priority domains, complementary flag, volumic flag, chain.
void VyrExtractCellsImpl::WriteInput(VyrKroStream& stream) {
  VyrPersistentExtTopOperator::WriteInput(stream);
  const VyrRecordWriter record(stream, kExtractVersion);
  const VyrCellHashTable none;
  // The fast mode has no cells of its own, and GetInputCells would throw. An empty table keeps the
  // layout the same in both modes, while the real cells follow with the chain.
  VyrqmoBodyUtil::StreamCellHashTable(stream, mode_ == BASIC_EXTRACT ? GetInputCells() : none);
  stream.WriteShort(mode_, "EfficiencyMode");
  VyrqmoBodyUtil::StreamDomainList(stream, priorityDomains_);
  stream.WriteBoolean(complementary_, "ComplementaryMode");
  stream.WriteBoolean(volumicResult_, "VolumResult");
  WriteMultiInputData(stream, *inputs_);
}

// Goes on where Load stopped, so it must be called after the cells and the mode were read. A
// record of version 1 ends with the complementary flag.
bool VyrExtractCellsImpl::ReadInput(VyrKroStream& stream, short version) {
  SetReadKroReplayMode();
  VyrqmoBodyUtil::UnStreamDomainList(stream, GetFactory(), priorityDomains_);
  if (!stream.ReadBoolean(complementary_, "ComplementaryMode")) return false;
  return version < 2 || (stream.ReadBoolean(volumicResult_, "VolumResult") && ReadMultiInputData(stream));
}

// The element is a mere reader: its Read appends the real input to the operator.
std::unique_ptr<VyrqmoStreamableAlgoElt> VyrExtractCellsImpl::CreateEmptyInputData() {
  return std::make_unique<VyrExtractCellsInputData>();
}

// The cells and the mode come first because they decide which operator is made; its options can be
// read into it only afterwards.
VyrExtractCellsOpe* VyrExtractCellsImpl::Load(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, kExtractVersion);
  if (!record.GetFactory() || !record.GetInputs().Size()) return record.GiveUp();
  if (!record.IsSound()) throw VyrqmoCreateInvalidInternalDataError();
  VyrListPtrVyrCell cells;
  VyrqmoBodyUtil::UnStreamCellList(stream, record.GetFactory(), cells);
  // Stays as it is for version 1, which has no mode in its records.
  short mode = BASIC_EXTRACT;
  record.Expect(record.GetVersion() < 2 || stream.ReadShort(mode, "EfficiencyMode"));
  VyrBody* const body = record.TakeInput<VyrBody>();
  if (!record.IsSound()) return record.GiveUp();
  // The fast operator starts without inputs and gets them from the chain in ReadInput. The basic
  // one copies the list, so the local cells may go at the end.
  std::unique_ptr<VyrExtractCellsOpe> op(
      mode ? VyrCreateExtractCellsOpe(record.GetFactory(), record.GetTopData(), FAST_EXTRACT, nullptr)
           : VyrCreateExtractCellsOpe(record.GetFactory(), record.GetTopData(), body, cells));
  auto& implementation = static_cast<VyrExtractCellsImpl&>(*op->GetPersistentOperatorImpl());
  record.Expect(implementation.ReadInput(stream, record.GetVersion()));
  return record.Finish(std::move(op));
}

void VyrExtractCellsImpl::Dump(VyrKroOutput& out) {
  const char* const rule = "---------------------------------------------------\n";
  out << rule << "      VyrExtractCellsOpe \n" << rule << "\x95 Options \n";
  // In the fast mode each input has a complementary flag of its own, which the dump of the chain
  // shows.
  if (mode_ == BASIC_EXTRACT) {
    out << "    - EfficiencyMode = BASIC_EXTRACT\n    - ComplementaryMode = " << (complementary_ ? "TRUE" : "FALSE")
        << "\n";
  } else {
    out << "    - EfficiencyMode = FAST_EXTRACT\n";
  }
  out << "    - VolumResult = " << (volumicResult_ ? "TRUE" : "FALSE ") << "\n\n";
  if (mode_ == BASIC_EXTRACT) {
    // A dump may come before the cells are given, so their absence is passed over here, where
    // GetInputCells would throw.
    if (cells_) VyrqmoUtilDebug::DumpHashTable(out, *cells_, "InputCellHT");
    VyrqmoUtilDebug::DumpList(out, priorityDomains_, "PriorityDomains");
  }
  GetPersistentContext()->DumpChain(out);
  VyrPersistentExtTopOperator::Dump(out);
}

// ---- Output: the result body and the cells that it inverts

void VyrExtractCellsImpl::WriteOutput(VyrKroStream& stream) {
  VyrPersistentExtTopOperator::WriteOutput(stream);
  VyrListPtrVyrCell inverted;
  // The status is not needed: on failure the list is empty, and an empty list is what gets
  // recorded.
  GetInvertedCells(inverted);
  const VyrRecordWriter record(stream, kExtractVersion);
  VyrqmoBodyUtil::StreamCellList(stream, inverted);
}

// Read once: the stream may stand elsewhere later.
const VyrListPtrVyrCell& VyrExtractCellsImpl::ReadReferenceOutput(VyrKroStream& recorded) {
  // Both the validation and the dump ask for the reference; whichever comes first reads it, and
  // the other gets the kept list.
  if (referenceInverted_) return *referenceInverted_;
  long position = 0;
  short version = 0;
  recorded.OpenReadStreamHeader(position, version);
  // A record newer than this code is refused, since its layout is unknown here.
  if (!recorded.ReadShort(version, "iVersion") || version > kExtractVersion) throw VyrqmoCreateInternalOperatorError();
  VyrqmoBodyUtil::UnStreamCellList(recorded, GetFactory(), referenceInverted_.emplace());
  recorded.CloseReadStreamHeader(position, version);
  return *referenceInverted_;
}

bool VyrExtractCellsImpl::ValidateOutputExt(VyrKroStream& recorded, VyrKroOutput& out, int version) {
  // The base class goes first because WriteOutput put its part first in the stream. Its answer is
  // kept rather than returned at once, so that a mismatch of the inverted cells is reported even
  // when the bodies differ.
  const bool isSameBody = VyrPersistentExtTopOperator::ValidateOutputExt(recorded, out, version);
  VyrCellHashTable reference, inverted;
  // Compared as tables, so the order of the cells in the two lists does not matter.
  reference.Insert(ReadReferenceOutput(recorded));
  VyrListPtrVyrCell cells;
  GetInvertedCells(cells);
  inverted.Insert(cells);
  const bool isSame = inverted.IsSameAs(reference);
  if (!isSame) out << "\n Mismatch Mapping InvertedCells !\n";
  return isSame && isSameBody;
}

void VyrExtractCellsImpl::DumpOutput(VyrKroOutput& out) {
  VyrListPtrVyrCell inverted;
  // Where the question has no answer, for example after a fast run, an empty list is shown.
  GetInvertedCells(inverted);
  out << "\n\x95 Inverted Cells : \n";
  VyrqmoUtilDebug::DumpList(out, inverted, "InvertedCells");
  VyrPersistentExtTopOperator::DumpOutput(out);
}

void VyrExtractCellsImpl::DumpOutputExt(VyrKroStream& recorded, VyrKroOutput& out, int version) {
  // The part of the base class has to be read from the stream before the reference cells, as in
  // ValidateOutputExt.
  VyrPersistentExtTopOperator::DumpOutputExt(recorded, out, version);
  out << "\n\x95 Reference InvertedCells : \n";
  VyrqmoUtilDebug::DumpList(out, ReadReferenceOutput(recorded), "ReferenceInverted");
}

namespace {

// Ties Load to a name given as text, so the two must be kept together when either changes.
const VyrEntryPoint loadVyrExtractCells(kVyrLibraryName, "VyrLoadVyrExtractCells",
                                        &VyrLoadAs<VyrExtractCellsImpl::Load>);

}  // namespace
