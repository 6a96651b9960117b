// Records of topological operators: generic part, result body, checks.
#include "VyrBody.h"
#include "VyrExtKroReplay.h"
#include "VyrGeoFactory.h"
#include "VyrKroDebug.h"
#include "VyrKroOutput.h"
#include "VyrKroReplayContext.h"
#include "VyrKroStream.h"
#include "VyrKroYrkScaleManager.h"
#include "VyrRecordedBody.h"
#include "VyrTopCheckJournal.h"
#include "VyrTopOperator.h"

namespace {
// The order of these entries is the layout of the record. WriteGenericInput writes one counted
// list for each entry, LoadInOutput reads the lists back by position, and
// DefineInputAndOutputObjects declares its three lists under entries 0, 1 and 2. Inputs declared
// with a type that is not listed here are not written.
constexpr int kInputTypes[] = {VyrTopCheckJournalInputBody, VyrTopCheckJournalInputObject, 34};
}

VyrExtKroReplay* VyrTopOperator::AskForReplay(short& major, short& minor) {
  VyrExtKroReplay* const replay = IsRecordable(major, minor);
  // The extension is asked only when the operator itself gives no replay. Without an extension the
  // null goes back to the caller.
  return replay || !GetExtensible() ? replay : GetExtensible()->IsRecordableExt(major, minor);
}

// ---- Generic part: level, freeze mode, result body, and the declared objects of each kind by their tags. A null
// object has the tag 0, so that numbers hold.

void VyrTopOperator::WriteGenericInput(VyrKroStream& stream) {
  long position = 0;
  short version = 1;
  // LoadInOutput accepts version 1 only, so a change in what is written below needs a new number
  // and a reader for it.
  stream.OpenWriteStreamHeader(position, version);
  stream.OpenFactoryForWrite(GetFactory());
  stream.WriteShort(GetKroLevel(GetSoftwareConfiguration(), ""), "Level");
  stream.WriteLong(GetFreezeMode(), "FreezeMode");
  const VyrBody* const result = GetStoredResult();
  stream.WriteUnsignedLong(result ? result->GetPersistentTag() : 0, "Result");
  for (int type : kInputTypes) {
    // The tags are collected before anything is written because their count precedes them in the
    // stream. Inputs 12, null and 15 of one type give the count 3 and then 12, 0, 15.
    std::vector<unsigned int> tags;
    for (const VyrOperatorRecord::Input& input : GetRecord().inputs) {
      if (input.type == type) tags.push_back(input.object ? input.object->GetPersistentTag() : 0);
    }
    stream.WriteLong(static_cast<int>(tags.size()), "Count");
    for (unsigned int tag : tags) stream.WriteUnsignedLong(tag, "Tag");
  }
  stream.CloseFactoryForWrite(GetFactory());
  stream.CloseWriteStreamHeader(position, version);
}

void VyrTopOperator::LoadInOutput(VyrKroStream& stream, VyrGeoFactory*& factory, VyrTopData& data,
                                  VyrBodyFreezeMode& freezeMode, VyrListPtrVyrIKroObject& first,
                                  VyrListPtrVyrIKroObject& second, VyrBody*& recordedResult,
                                  VyrListPtrVyrIKroObject* additional, VyrKroYrkScaleManager* scale,
                                  VyrContextForFastRunExt*) {
  // The factory stays null on each early return and is set only after the whole record has been
  // read, so a caller can tell from it whether the load succeeded. On failure the lists, the data
  // and the freeze mode keep what they had.
  factory = nullptr;
  recordedResult = nullptr;
  const VyrKroReplayContext* const context = stream.GetReplayContext();
  if (!context || !context->GetFactory()) return;
  if (scale) scale->SetReplayContext(*context);
  // The scale manager does the whole search when there is one. Otherwise a twin known to the
  // context goes before the object that the factory has under the same tag.
  const auto find = [&](unsigned int tag) {
    if (scale) return scale->FindObjectFromTag(tag);
    VyrGeometry* twin = nullptr;
    return context->FindTwin(tag, twin) ? twin : context->GetFactory()->FindObjectFromTag(tag);
  };

  long position = 0;
  short version = 0, level = 0;
  int mode = 1;
  unsigned int tag = 0;
  stream.OpenReadStreamHeader(position, version);
  // The chain stops at the first read that fails, and another version than 1 keeps it from reading
  // at all. The values above then keep their defaults, and the result is not looked up.
  bool isSound = version == 1 && stream.ReadShort(level, "Level") && stream.ReadLong(mode, "FreezeMode") &&
                 stream.ReadUnsignedLong(tag, "Result");
  VyrGeometry* const result = isSound ? find(tag) : nullptr;
  // The lists are gathered here first, so that a record that breaks off halfway leaves nothing in
  // the lists of the caller.
  VyrListPtrVyrIKroObject objects[std::size(kInputTypes)];
  for (VyrListPtrVyrIKroObject& list : objects) {
    int count = 0;
    // Each tag takes a value of its own in the stream, so a count above what is left cannot be
    // right. With a count of 5 and 3 values left the record is refused before the loop starts.
    isSound = isSound && stream.ReadLong(count, "Count") && count >= 0 && count <= stream.GetNbValuesLeft();
    for (int i = 0; isSound && i < count; ++i) {
      isSound = stream.ReadUnsignedLong(tag, "Tag");
      if (isSound) list.Append(find(tag));
    }
  }
  // The header is closed for a broken record too, hence before the return.
  stream.CloseReadStreamHeader(position, version);
  if (!isSound) return;

  factory = context->GetFactory();
  freezeMode = static_cast<VyrBodyFreezeMode>(mode);
  const auto configuration = VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration(level));
  data.SetSoftwareConfiguration(configuration.get());
  // An object of another kind under the recorded tag leaves the result null, yet the load still
  // counts as done.
  if (result && result->IsATypeOf(VyrBody::kTypeId)) recordedResult = static_cast<VyrBody*>(result);
  first.Append(objects[0]);
  second.Append(objects[1]);
  // The third list has been read in any case, since it is part of the layout; it is dropped when
  // the caller has no place for it.
  if (additional) additional->Append(objects[2]);
}

void VyrTopOperator::DefineInputAndOutputObjects(const VyrListPtrVyrIKroObject& first,
                                                 const VyrListPtrVyrIKroObject& second, VyrBody* recordedResult,
                                                 const VyrListPtrVyrIKroObject* additional) {
  // What an earlier run declared has to go before the new inputs are added under the same types.
  CleanDefinedInputAndOutputForMultiRun();
  AddInputObjects(first, kInputTypes[0]);
  AddInputObjects(second, kInputTypes[1]);
  if (additional) AddInputObjects(*additional, kInputTypes[2]);
  recordedResult_ = recordedResult;
  // Set last, when the inputs and the recorded result are all in place.
  SetFullyDefinedForInputAndOutputObjects(true);
}

// ---- Hooks: the extension's family does the work when there is one.

void VyrTopOperator::WriteInput(VyrKroStream& stream) {
  VyrExtTopOperator* const extension = GetExtensible();
  extension ? extension->WriteInputExt(stream) : WriteGenericInput(stream);
}

void VyrTopOperator::WriteOutput(VyrKroStream& stream) {
  VyrExtTopOperator* const extension = GetExtensible();
  extension ? extension->WriteOutputExt(stream) : WriteGenericOutput(stream);
}

bool VyrTopOperator::ValidateOutput(VyrKroStream& recorded, VyrKroOutput& out, int version) {
  VyrExtTopOperator* const extension = GetExtensible();
  // The version matters to extensions only; the generic check does without it.
  return extension ? extension->ValidateOutputExt(recorded, out, version) : ValidateGenericOutput(recorded, out);
}

void VyrTopOperator::Dump(VyrKroOutput& out) {
  VyrExtTopOperator* const extension = GetExtensible();
  extension ? extension->DumpExt(out) : DumpGenericInput(out);
}

void VyrTopOperator::DumpOutput(VyrKroOutput& out) {
  VyrExtTopOperator* const extension = GetExtensible();
  extension ? extension->DumpOutputExt(out) : DumpGenericOutput(out);
}

void VyrTopOperator::DumpOutput(VyrKroStream& recorded, VyrKroOutput& out, int version) {
  VyrExtTopOperator* const extension = GetExtensible();
  extension ? extension->DumpOutputExt(recorded, out, version) : DumpGenericOutput(recorded, out);
}

void VyrTopOperator::WriteTopOutput(VyrKroStream& stream) {
  VyrExtTopOperator* const extension = GetExtensible();
  extension ? extension->WriteTopOutputExt(stream) : VyrWriteResultBody(stream, result_);
}

VyrTopCheckJournal* VyrTopOperator::ReadTopOutput(VyrKroStream& stream) {
  VyrExtTopOperator* const extension = GetExtensible();
  return extension ? extension->ReadTopOutputExt(stream) : VyrReadResultBody(stream, this);
}

unsigned char VyrTopOperator::ValidateTopOutput(VyrTopCheckJournal* recorded, VyrKroOutput& out) {
  VyrExtTopOperator* const extension = GetExtensible();
  return extension ? extension->ValidateTopOutputExt(recorded, out) : VyrIsRecordedBody(recorded, result_, out);
}

// Reads and compares through ReadTopOutput and ValidateTopOutput, which ask the extension
// themselves. An extension that falls back on this generic check therefore still has its own
// journal read and compared. The journal belongs to this method and is deleted on return.
bool VyrTopOperator::ValidateGenericOutput(VyrKroStream& recorded, VyrKroOutput& out) {
  const std::unique_ptr<VyrTopCheckJournal> known(ReadTopOutput(recorded));
  return ValidateTopOutput(known.get(), out);
}

// Gives the highest diagnosis among the inputs, so that 0, 2 and 1 make 2, and 0 when there are no
// inputs. The loop does not stop at the first bad input, so that each one is reported to the
// output.
int VyrTopOperator::CheckInput(VyrKroOutput& out) {
  // The loop goes over the record, which has to be filled first.
  DeclareInputs();
  int diagnosis = 0;
  for (const VyrOperatorRecord::Input& input : GetRecord().inputs) {
    diagnosis = std::max(diagnosis, VyrCheckBody(input.object, out));
  }
  return diagnosis;
}

int VyrTopOperator::CheckOutput(VyrKroOutput& out) {
  VyrExtTopOperator* const extension = GetExtensible();
  return extension ? extension->CheckOutputExt(out) : VyrCheckBody(result_, out);
}

// ---- Dumps

namespace {
void DumpBody(const char* title, const VyrBody* body, VyrKroOutput& out) {
  out << title << " : ";
  if (!body) {
    out << "none\n";
    return;
  }
  int vertices, edges, faces, volumes;
  body->CountCells(vertices, edges, faces, volumes);
  // This is GetTag, while the record holds GetPersistentTag, so numbers in a dump need not match
  // those in the stream.
  out << body->GetTypeName() << "#" << body->GetTag() << ", vertices " << vertices << ", edges " << edges << ", faces "
      << faces << ", volumes " << volumes << "\n";
}
}  // namespace

void VyrTopOperator::DumpGenericInput(VyrKroOutput& out) {
  // The part of the base class comes first in the dump; the inputs are declared only after it.
  VyrKroOperator::DumpGenericInput(out);
  DeclareInputs();
  for (const VyrOperatorRecord::Input& input : GetRecord().inputs) {
    out << "Input " << input.type << " : ";
    VyrKroDebug::Dump(input.object, out);
  }
}

void VyrTopOperator::DumpGenericOutput(VyrKroOutput& out) {
  DumpBody("Result", GetStoredResult(), out);
}

void VyrTopOperator::DumpGenericOutput(VyrKroStream& recorded, VyrKroOutput& out) {
  // This takes the recorded output from the stream, so the stream stands behind it afterwards.
  // Without a journal the dump says "none", just as for a journal without a body.
  const std::unique_ptr<VyrTopCheckJournal> known(ReadTopOutput(recorded));
  DumpBody("Recorded result", known ? known->GetCheckedBody() : nullptr, out);
}
