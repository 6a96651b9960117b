// Checks, dumps, record and replay of the distance of a point.
#include <cmath>

#include "DistanceTraces.h"
#include "VyrBody.h"
#include "VyrDistancePointBodyImpl.h"
#include "VyrEdge.h"
#include "VyrEntryPoint.h"
#include "VyrErrors.h"
#include "VyrExactText.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroOutput.h"
#include "VyrLibraryName.h"
#include "VyrPoint.h"
#include "VyrQuillonLightFactory.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"

// One result as plain values, taken from the last run by GetOutput or from a record by ReadOutput,
// so that both can be printed and compared by the same code. The defaults describe a run without a
// result, as ClearResults does.
struct VyrDistancePointBodyImpl::Output {
  double distance = VyrMathInfinite;
  bool hasResult = false;
  unsigned int cellTag = 0;
  VyrMathPoint point;
  bool isNormal = false;
  int normalStatus = E_FAIL;
};

namespace {

// Written into each record and compared on reading: the client bound is read from version 2 on,
// the normal projection from version 4 on. A new field needs a higher number and a check of its
// own in the readers.
constexpr short kPointBodyVersion = 4;
// Records count the sign modes from there.
constexpr unsigned short kFirstSignMode = 1;
// Dump indexes this array with signMode_ itself, so the names must stand in the order of the
// enum's values.
constexpr const char* kSignModeNames[] = {"VyrDistanceSignModeDefault", "VyrDistanceSignModeZero",
                                          "VyrDistanceSignModeSigned", "VyrDistanceSignModeUnsigned"};

void PrintObject(VyrKroOutput& out, const VyrGeometry& object) {
  out << object.GetTypeName() << "#" << object.GetPersistentTag() << "\n";
}

}  // namespace

// ---- Inputs

VyrExtKroReplay* VyrDistancePointBodyImpl::IsRecordable(short& major, short& minor) {
  major = 1;
  minor = kPointBodyVersion;
  return new VyrQuillonLightFactory;
}

// Order and keys must match ReadOptions. Each optional value follows a boolean that tells whether
// it is there. The previous distance and point are recorded too, because they shape the upper
// bound and thereby the run to be replayed.
void VyrDistancePointBodyImpl::WriteInput(VyrKroStream& stream) {
  VyrDistancePointBody::WriteInput(stream);
  const VyrRecordWriter record(stream, kPointBodyVersion);
  stream.WritePoint(givenPoint_, "_GivenMathPoint");
  // A mode of value 2 is written as 3, and ReadOptions takes the one off again.
  stream.WriteUnsignedShort(static_cast<unsigned short>(signMode_ + kFirstSignMode), "_SignMode");
  stream.WriteBoolean(multipleUse_, "_ActivateMultipleUse");
  stream.WriteBoolean(clientUpperBound_.has_value(), "_WithClientDistUpperBound");
  if (clientUpperBound_) stream.WriteDouble(*clientUpperBound_, "_ClientDistUpperBound");
  stream.WriteBoolean(previous_.has_value(), "_IsPreviousDistanceAvailable");
  if (previous_) {
    stream.WriteDouble(previous_->distance, "_PreviousDistance");
    stream.WritePoint(previous_->point, "_PreviousPoint");
  }
  stream.WriteBoolean(withNormalProjection_, "_EnableNormalProjectionInfo");
}

// Reads the fields in the order of WriteInput and stops with false at the first one that fails.
// Fields read before that have already been changed, so the operator should not be used after a
// failure.
bool VyrDistancePointBodyImpl::ReadOptions(VyrKroStream& stream, short version) {
  const VyrKroReplayContext* const context = stream.GetReplayContext();
  const auto readPoint = [&](VyrMathPoint& point, const char* key) {
    if (!stream.ReadPoint(point, key)) return false;
    // With a replay context the model may be moved or scaled, so points go through its
    // transformation, while lengths take only its ratio. A recorded length of 4 at a ratio of 2.5
    // becomes 10.
    if (context) point = context->GetTransformation() * point;
    return true;
  };
  const auto readLength = [&](double& length, const char* key) {
    if (!stream.ReadDouble(length, key)) return false;
    if (context) length *= context->GetScaleRatio();
    return true;
  };
  unsigned short signMode = 0;
  if (!readPoint(givenPoint_, "_GivenMathPoint") || !stream.ReadUnsignedShort(signMode, "_SignMode") ||
      !stream.ReadBoolean(multipleUse_, "_ActivateMultipleUse")) {
    return false;
  }
  // Goes through SetSignMode so that its range check also covers a number that comes from a
  // record.
  SetSignMode(static_cast<VyrDistanceSignMode>(signMode - kFirstSignMode));
  bool isThere = false;
  // Older records hold no client bound. Trying to read one would take the next field in its place.
  if (version >= 2) {
    if (!stream.ReadBoolean(isThere, "_WithClientDistUpperBound")) return false;
    // The emplace gives the optional a value first, and readLength then fills that value in place.
    if (isThere && !readLength(clientUpperBound_.emplace(), "_ClientDistUpperBound")) return false;
  }
  if (!stream.ReadBoolean(isThere, "_IsPreviousDistanceAvailable")) return false;
  if (isThere) {
    Previous& previous = previous_.emplace();
    if (!readLength(previous.distance, "_PreviousDistance") || !readPoint(previous.point, "_PreviousPoint")) {
      return false;
    }
  }
  if (version < 4) return true;
  if (!stream.ReadBoolean(isThere, "_EnableNormalProjectionInfo")) return false;
  // Only adds to the setting: if the load-time switch already forced the normal projection on, a
  // recorded false does not turn it off.
  withNormalProjection_ = withNormalProjection_ || isThere;
  return true;
}

// Rebuilds the operator from the consulted objects of the record, then lets ReadOptions fill in
// the rest. Bodies and cells are told apart by type; if a body is there, it is used and the cells
// are left aside.
VyrDistancePointBodyImpl* VyrDistancePointBodyImpl::Load(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, kPointBodyVersion);
  VyrBody* body = nullptr;
  VyrListPtrVyrCell cells;
  for (VyrGeometry* const object : record.GetConsulted()) {
    if (auto* const found = VyrAs<VyrBody>(object)) {
      // A second body breaks the record, as the operator takes one only.
      record.Expect(!body);
      body = found;
    } else if (auto* const cell = VyrAs<VyrCell>(object)) {
      cells.Append(cell);
    } else {
      record.Expect(false);
    }
  }
  record.Expect(body || cells.Size() > 0);
  // Has to come before the operator is made, because the constructor for a body reads its factory
  // and the other one needs an input to work on.
  if (!record.IsSound()) return record.GiveUp();
  auto op = body ? std::make_unique<VyrDistancePointBodyImpl>(body, record.GetTopData())
                 : std::make_unique<VyrDistancePointBodyImpl>(cells, record.GetFactory(), record.GetTopData());
  // The options can be read only once the operator exists, since they go straight into its fields.
  // A failure is noted in the record before Finish takes the operator over.
  record.Expect(op->ReadOptions(stream, record.GetVersion()));
  return record.Finish(std::move(op));
}

void VyrDistancePointBodyImpl::Dump(VyrKroOutput& out) {
  VyrDistancePointBody::Dump(out);
  out << "VyrDistancePointBody Input: \n----------------------------\n _Body : ";
  if (body_) {
    PrintObject(out, *body_);
  } else {
    out << " Null _Body !\n";
  }
  if (cells_.Size() > 0) out << "  InputBody defined by a list of " << cells_.Size() << " high cells: \n";
  // This list counts from 1. The padding below brings the numbers to three places, so 7 is printed
  // after two blanks and 42 after one.
  for (int i = 1; i <= cells_.Size(); ++i) {
    out << " _BodyCell[" << (i < 10 ? "  " : i < 100 ? " " : "") << i << "] : ";
    if (cells_[i]) {
      PrintObject(out, *cells_[i]);
    } else {
      out << " NULL !\n";
    }
  }
  out << "_GivenMathPoint: " << VyrToExactText(givenPoint_) << "\n_SignMode: " << kSignModeNames[signMode_]
      << "\n_ActivateMultipleUse: " << (multipleUse_ ? "Yes" : "No") << "\n_WithClientDistUpperBound: ";
  if (clientUpperBound_) {
    out << "Yes -> _ClientDistUpperBound = " << *clientUpperBound_ << "\n";
  } else {
    out << "No\n";
  }
  if (previous_) {
    out << "_IsPreviousDistanceAvailable: Yes\n_PreviousDistance: " << VyrToExactText(previous_->distance)
        << "\n_PreviousPoint: " << VyrToExactText(previous_->point) << "\n";
  } else {
    out << "_IsPreviousDistanceAvailable: No\n";
  }
  out << "VyrDistancePointBodyImpl::Dump _EnableNormalProjectionInfo " << (withNormalProjection_ ? "TRUE" : "FALSE")
      << "\n";
}

// ---- Outputs

VyrDistancePointBodyImpl::Output VyrDistancePointBodyImpl::GetOutput() const {
  Output output;
  output.distance = distance_;
  output.hasResult = resultCell_ && resultPoint_.Get();
  if (output.hasResult) {
    output.cellTag = resultCell_->GetPersistentTag();
    output.point = resultPoint_.Get()->GetMathPoint();
  }
  output.isNormal = isNormalProjection_ != 0;
  output.normalStatus = normalProjectionStatus_;
  return output;
}

// Writes the fields in the order in which ReadOutput takes them. Tag and point are left out when
// there is no result, so the boolean before them decides how many fields follow.
void VyrDistancePointBodyImpl::WriteOutput(VyrKroStream& stream) {
  VyrDistancePointBody::WriteOutput(stream);
  const Output output = GetOutput();
  stream.WriteDouble(output.distance);
  stream.WriteBoolean(output.hasResult);
  if (output.hasResult) {
    stream.WriteUnsignedLong(output.cellTag, "ResultCellTag");
    stream.WritePoint(output.point, "ResultMathPoint");
  }
  stream.WriteBoolean(output.isNormal, "_NormalProjectionInfo");
  stream.WriteLong(output.normalStatus, "_NormalProjectionHres");
}

// Brings a recorded result into the terms of the present model. With a scale manager, the distance
// is multiplied by the ratio, the point is transformed and the cell's tag is looked up; without
// one, the values stay as recorded.
VyrDistancePointBodyImpl::Output VyrDistancePointBodyImpl::ReadOutput(VyrKroStream& recorded, int version) const {
  const VyrKroYrkScaleManager* const manager = GetRecord().scaleManager.get();
  Output output;
  if (recorded.ReadDouble(output.distance) && manager) output.distance *= manager->GetScaleRatio();
  recorded.ReadBoolean(output.hasResult);
  if (output.hasResult) {
    recorded.ReadUnsignedLong(output.cellTag, "ResultCellTag");
    recorded.ReadPoint(output.point, "ResultMathPoint");
    if (manager) {
      output.point = manager->GetTransformation() * output.point;
      // The cell of the reloaded model has a tag of its own.
      const VyrGeometry* const cell = manager->FindObjectFromTag(output.cellTag);
      // If the manager finds no object, the recorded tag stays.
      if (cell) output.cellTag = cell->GetPersistentTag();
    }
  }
  // Below version 4 the two fields are not read, and the output keeps false and E_FAIL.
  if (version >= 4) {
    recorded.ReadBoolean(output.isNormal, "_NormalProjectionInfo");
    recorded.ReadLong(output.normalStatus, "_NormalProjectionHres");
  }
  return output;
}

// Checks the claimed distance against the way from the given point to the result point. The sign
// is dropped first: a claim of -5 with the points 5 apart gives a difference of 0. It may be
// called for a recorded output as well, which is then measured from the current given point.
bool VyrDistancePointBodyImpl::IsConsistent(const Output& output, VyrKroOutput& out) const {
  const double resolution = GetFactory()->GetResolution(), actual = output.point.DistanceTo(givenPoint_);
  const double difference = std::abs(std::abs(output.distance) - actual);
  if (difference <= resolution) return true;
  out << "Distance claimed (" << VyrToExactText(output.distance) << ") != Actual Distance (" << VyrToExactText(actual)
      << "),\nDiff (" << VyrToExactText(difference) << ") >  Resolution (" << resolution << ")\n";
  return false;
}

void VyrDistancePointBodyImpl::Print(const Output& output, VyrKroOutput& out) const {
  out << "ResultDistance: " << VyrToExactText(output.distance) << "\n";
  if (output.hasResult) {
    out << "ResultCellTag: " << output.cellTag << "\nResultMathPoint: " << VyrToExactText(output.point) << "\n";
    // Called for its message alone; printing goes on whatever it answers.
    IsConsistent(output, out);
  } else {
    out << "Result Cell and point not available!\n";
  }
  out << "VyrDistancePointBodyImpl::DumpOutput iNormalProjInfo " << (output.isNormal ? "TRUE" : "FALSE")
      << "\nVyrDistancePointBodyImpl::DumpOutput iNormalProjHres " << GetStatusText(output.normalStatus) << "\n";
}

void VyrDistancePointBodyImpl::DumpOutput(VyrKroOutput& out) {
  VyrDistancePointBody::DumpOutput(out);
  out << "VyrDistancePointBody Output: \n----------------------------\n";
  Print(GetOutput(), out);
  // The pointer takes ownership of the warning, so each way out below frees it. Nothing is asked
  // for unless warnings are switched on.
  const std::unique_ptr<VyrTopOpInError> warning(GetWarningMode() == VyrKroWarningOn ? GetWarning() : nullptr);
  if (!warning) return;
  VyrListPtr<VyrKroDiagnosis> diagnoses;
  warning->GetDiagnosisList(diagnoses, 1);
  for (const VyrKroDiagnosis* const diagnosis : diagnoses) out << " Warning :" << diagnosis->GetText() << "\n";
}

void VyrDistancePointBodyImpl::DumpOutput(VyrKroStream& recorded, VyrKroOutput& out, int version) {
  VyrDistancePointBody::DumpOutput(recorded, out, version);
  out << "VyrDistancePointBody Reference: \n-------------------------------\n";
  Print(ReadOutput(recorded, version), out);
}

// Returns 0 if there is a cell and a point and the distance agrees with them, otherwise 2. The
// missing parts are reported one by one before that.
int VyrDistancePointBodyImpl::CheckOutput(VyrKroOutput& out) {
  out << "VyrDistancePointBody CheckOutput: \n----------------------------------\n"
         "No topological Result No CheckOutput define\n";
  if (!resultCell_) out << "KO: No Result Cell!\n";
  if (!resultPoint_.Get()) out << "KO: No Result Point!\n";
  const Output output = GetOutput();
  return output.hasResult && IsConsistent(output, out) ? 0 : 2;
}

// ---- Comparison with a record

bool VyrDistancePointBodyImpl::ValidateOutput(VyrKroStream& recorded, VyrKroOutput& out, int version) {
  bool isSame = VyrDistancePointBody::ValidateOutput(recorded, out, version);
  out << "VyrDistancePointBody ValidateOutput: \n-------------------------------------\n";
  const Output reference = ReadOutput(recorded, version), actual = GetOutput();
  const double tolerance = GetFactory()->GetTolerance().GetResolution();
  // Marks the comparison as failed and hands back the stream, so that a message written through it
  // cannot be forgotten in the verdict.
  const auto fail = [&]() -> VyrKroOutput& { return isSame = false, out; };
  out << "Reference Distance: " << VyrToExactText(reference.distance)
      << "\nActual Distance: " << VyrToExactText(actual.distance) << "\n";
  if (const double difference = std::abs(actual.distance - reference.distance); difference > tolerance) {
    fail() << "Distance Mapping KO!!: " << difference
           << (actual.distance < reference.distance ? " (Actual < Reference)\n" : " (Actual > Reference)\n");
  }
  if (reference.hasResult && actual.hasResult) {
    const double apart = actual.point.DistanceTo(reference.point);
    if (apart > tolerance) fail() << "ResultPoint Mapping KO!!: " << apart << "\n";
    if (actual.cellTag != reference.cellTag) {
      fail() << "KO: Reference ResultCellTag (" << reference.cellTag << ") != Actual ResultCellTag (" << actual.cellTag
             << ")\n";
    }
  } else if (actual.hasResult) {
    // A result where the record has none also counts as a difference. If neither side has one,
    // only the distance and, from version 4 on, the normal projection are compared here.
    fail() << "KO: Reference Result Cell/Point unavailable, actual is available. May be an improvement.\n";
  } else if (reference.hasResult) {
    if (!resultPoint_.Get()) fail() << "KO: _ResultPoint unavailable!\n";
    if (!resultCell_) fail() << "KO: _ResultCell unavailable!\n";
  }
  if (isSame) out << "Quick tests completed successfully.\n";
  if (version >= 4) {
    // This part writes no message of its own; it shows only in the result line and the return
    // value.
    isSame = isSame && reference.isNormal == actual.isNormal && reference.normalStatus == actual.normalStatus;
  }
  out << " result       " << (isSame ? "TRUE" : "FALSE") << "\n";
  return isSame;
}

namespace {

// Pairs the loader's name with Load, so the string has to stay the same for whoever looks the
// function up by it.
const VyrEntryPoint loadDistancePointBody(kVyrLibraryName, "VyrLoadDistancePointBody",
                                          &VyrLoadAs<VyrDistancePointBodyImpl::Load>);

}  // namespace
