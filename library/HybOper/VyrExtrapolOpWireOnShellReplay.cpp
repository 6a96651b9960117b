// Record, replay and dump of the extrapolation on a shell.
#include "VyrEntryPoint.h"
#include "VyrExtrapolOpWireOnShell.h"
#include "VyrExtrapolWireOnShellContext.h"
#include "VyrExtrapolationAttributes.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"
#include "VyrLibraryName.h"
#include "VyrQuillonLightFactory.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"
#include "VyrVertex.h"

namespace {

// Load passes this to its reader as the newest version, but WriteInput stamps a record with it
// only if one of the further options is set.
constexpr short kVersion = 3;

// WriteInput and Load both go through this table, so a changed entry affects what is written and
// what is expected at once.
constexpr VyrOption<VyrExtrapolWireOnShellOptions> kOptions[] = {
    {"CheckSelfIntersection", &VyrExtrapolWireOnShellOptions::checkSelfIntersection},
    {"UseExistingGeometry", &VyrExtrapolWireOnShellOptions::useExistingGeometry, 2},
    {"JournalFromEdges", &VyrExtrapolWireOnShellOptions::journalFromEdges, 2},
    {"DefaultBehaviour", &VyrExtrapolWireOnShellOptions::defaultBehaviour, 2},
};

// At the end of the record. Without any of them it is of version 2, which all hosts read.
constexpr VyrOption<VyrExtrapolWireOnShellOptions> kFurtherOptions[] = {
    {"PartialExtrapol", &VyrExtrapolWireOnShellOptions::partialExtrapol, 3},
    {"AllowExtrapolTangentBorder", &VyrExtrapolWireOnShellOptions::allowExtrapolTangentBorder, 3},
};

// A missing object goes into the record as tag 0.
unsigned int GetTag(const VyrGeometry* object) {
  return object ? object->GetPersistentTag() : 0;
}

}  // namespace

// WriteInput stores no ways, so an operator that draws a new wire from ways is refused with null;
// major and minor then stay as the caller had them.
VyrExtKroReplay* VyrExtrapolOpWireOnShell::IsRecordable(short& major, short& minor) {
  if (!ways_.empty()) return nullptr;
  major = 1;
  minor = 2;
  return new VyrQuillonLightFactory;
}

// The order of the fields is the format: Load reads wires, shell, options, number of marks, marks
// and further options in just this sequence.
void VyrExtrapolOpWireOnShell::WriteInput(VyrKroStream& stream) {
  VyrTopOperator::WriteInput(stream);
  const VyrExtrapolWireOnShellOptions& options = context_->GetOptions();
  const bool hasFurther = options.partialExtrapol || options.allowExtrapolTangentBorder;
  VyrRecordWriter record(stream, hasFurther ? kVersion : 2);
  stream.WriteUnsignedLong(GetTag(wireBody_.get()));
  stream.WriteUnsignedLong(GetTag(shellBody_));
  record.Write(options, kOptions);
  // With the default behaviour 0 is written even if marks_ is filled, and Load then skips the
  // lists. Otherwise this number only tells that lists follow: three marks, two of them on one
  // vertex, give 3 here but two vertices in the lists.
  const int nbMarks = options.defaultBehaviour ? 0 : static_cast<int>(marks_.size());
  stream.WriteLong(nbMarks, "NbAttributes");
  if (nbMarks > 0) WriteMarks(stream);
  if (hasFurther) record.Write(options, kFurtherOptions);
}

// Sorts the marked vertices into those that go on to a border and those with a length. FindMark
// decides for each vertex, and a repeated vertex is written once.
void VyrExtrapolOpWireOnShell::WriteMarks(VyrKroStream& stream) const {
  VyrListPtrVyrVertex toBorder, byLength;
  std::vector<double> lengths;
  for (const Mark& mark : marks_) {
    const auto* const attribute = dynamic_cast<const VyrWireOnShellExtrSpecLengthAttr*>(FindMark(mark.vertex));
    if (!attribute) {
      toBorder.AppendIfAbsent(mark.vertex);
    } else if (byLength.AppendIfAbsent(mark.vertex)) {
      // Pushed only when the vertex is new in byLength, so that both lists keep the same order and
      // size. Load pairs them by position.
      lengths.push_back(attribute->GetLength());
    }
  }
  stream.WriteLong(toBorder.Size(), "NbBorderToExtrapol");
  stream.WriteLong(byLength.Size(), "NbBorderWithLengthToExtrapol");
  for (const VyrVertex* const vertex : toBorder) stream.WriteUnsignedLong(GetTag(vertex), "BorderToExtrapol");
  for (const VyrVertex* const vertex : byLength) stream.WriteUnsignedLong(GetTag(vertex), "BorderWithLengthToExtrapol");
  for (const double length : lengths) stream.WriteDouble(length, "LengthToExtrapol");
}

// The version that counts is the one in the record; the two numbers passed in are not used.
VyrExtrapolOpWireOnShell* VyrExtrapolOpWireOnShell::Load(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, kVersion, 0);
  auto* const wire = record.ReadTag<VyrBody>();
  auto* const shell = record.ReadTag<VyrBody>();
  VyrExtrapolWireOnShellOptions options;
  record.Read(options, kOptions);
  int nbMarks = 0;
  // Records before version 2 have no such number, so nbMarks stays 0 and no lists are read.
  if (record.GetVersion() >= 2) record.Expect(stream.ReadLong(nbMarks, "NbAttributes"));
  VyrListPtrVyrVertex toBorder, byLength;
  std::vector<double> lengths;
  if (nbMarks > 0) {
    const int nbToBorder = record.ReadCount("NbBorderToExtrapol");
    const int nbByLength = record.ReadCount("NbBorderWithLengthToExtrapol");
    for (int i = 0; i < nbToBorder; ++i) toBorder.Append(record.ReadTag<VyrVertex>("BorderToExtrapol"));
    for (int i = 0; i < nbByLength; ++i) byLength.Append(record.ReadTag<VyrVertex>("BorderWithLengthToExtrapol"));
    lengths.resize(nbByLength);
    for (double& length : lengths) {
      record.Expect(stream.ReadDouble(length, "LengthToExtrapol"));
      // Lengths follow the scale of the model: 10 with a ratio of 0.5 becomes 5.
      length *= record.GetScaleRatio();
    }
  }
  record.Read(options, kFurtherOptions);
  // One check after all reads is enough, since the operator is built only from here on.
  if (!record.IsSound()) return record.GiveUp();

  auto op = std::make_unique<VyrExtrapolOpWireOnShell>(record.GetFactory(), record.GetTopData(), wire, shell);
  op->context_->GetOptions() = options;
  // The list counts from 1 and the vector from 0, so vertex i belongs to length i - 1.
  for (int i = 1; i <= byLength.Size(); ++i) op->Append(byLength[i], lengths[i - 1]);
  // The negative length marks a vertex that goes on to the border instead of a set distance.
  for (VyrVertex* const vertex : toBorder) op->Append(vertex, -1.0);
  return record.Finish(std::move(op));
}

void VyrExtrapolOpWireOnShell::Dump(VyrKroOutput& out) {
  out << "Operator VyrExtrapolOpWireOnShell\n";
  VyrTopOperator::Dump(out);
  out << "CheckSelfIntersection: " << static_cast<int>(context_->GetOptions().checkSelfIntersection) << "\n"
      << "-> Wire Body : " << GetTag(wireBody_.get()) << "\n"
      << "-> Shell Body : " << GetTag(shellBody_) << "\n";
}

namespace {
const VyrEntryPoint load(kVyrLibraryName, "VyrLoadExtrapolOpWireOnShell", &VyrLoadAs<VyrExtrapolOpWireOnShell::Load>);
}
