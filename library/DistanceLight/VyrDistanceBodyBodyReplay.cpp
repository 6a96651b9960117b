// Checks, dumps, record and replay of the distance of two bodies.
#include <cmath>
#include <cstdio>

#include "DistanceTraces.h"
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDistanceBodyBodyImpl.h"
#include "VyrDistanceComputationData.h"
#include "VyrDistanceInputCheck.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrEntryPoint.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroOutput.h"
#include "VyrLibraryName.h"
#include "VyrPoint.h"
#include "VyrQuillonLightFactory.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"
#include "VyrStatus.h"

// The options as they stand in a record.
struct VyrDistanceBodyBodyImpl::Record {
  // WriteInput fills a fresh Record from the operator and Load fills one from the stream, so these
  // defaults stand for any field that reading leaves untouched. They describe a plain
  // perpendicular deviation between two present bodies, with volume containment on and no
  // reference point. Enumerations and several flags are held as short, so both directions convert
  // them explicitly or by comparison.
  short type = Deviation, mode = Perpendicular;
  double x = 0, y = 0, z = 0;
  bool useReferencePoint = false;
  double upperBound = -1.0;
  short isCalledFromOldOpe = 0, signedDistance = 0, volumeContainment = 1;
  bool hasBody1 = true, hasBody2 = true;
  bool withNormalProjection = false;

  // IsRecordable reports this number, and the writer and the reader are both built with it, so the
  // three stay in step from one place.
  static constexpr short kVersion = 9;
  // Writing and reading both go through this one table, so the order and the keys can't drift
  // apart between them. An entry ties a key to a Record member, except for the two WithDomain
  // keys, which carry a constant false and have no member to land in. Changing a key or the order
  // changes the layout of the records.
  static constexpr VyrOption<Record> kOptions[] = {{"VyrDistanceType", &Record::type},
                                                   {"VyrDistanceMode", &Record::mode},
                                                   {"_RefPoint.X", &Record::x, 2},
                                                   {"_RefPoint.Y", &Record::y, 2},
                                                   {"_RefPoint.Z", &Record::z, 2},
                                                   {"_UseRefPoint", &Record::useReferencePoint, 4},
                                                   {"_DistanceUpperBound", VyrLength{&Record::upperBound}, 7},
                                                   {"_IsCalledFromOldOpe", &Record::isCalledFromOldOpe, 7},
                                                   {"_ActivateSignedDistance", &Record::signedDistance, 5},
                                                   {"_ActivateVolumeContainmentCheck", &Record::volumeContainment, 6},
                                                   {"WithBody1", &Record::hasBody1, 8},
                                                   {"WithBody2", &Record::hasBody2, 8},
                                                   {"WithDomain1", false, 8},
                                                   {"WithDomain2", false, 8}};
  // A separate table because this flag stands after the target cells in the stream, while kOptions
  // stands before them.
  static constexpr VyrOption<Record> kLastOptions[] = {
      {"_EnableNormalProjectionInfo", &Record::withNormalProjection, 9}};
};

// A common form for the live result, built by GetOutput, and the recorded one, built by
// ReadOutput, so that dumps and comparison treat both alike. The defaults describe no answer:
// distance -1 and a failed normal status.
struct VyrDistanceBodyBodyImpl::Output {
  VyrMathPoint points[2];
  double distance = -1.0;
  bool hasPoints = true;
  bool isNormal[2] = {false, false};
  int normalStatus = E_FAIL;
};

namespace {

// Indexed by side, 0 or 1, and used by both WriteInput and Load, which keeps the keys of the two
// directions equal.
constexpr const char* kCountKeys[] = {"NbTgtCells1", "NbTgtCells2"};
constexpr const char* kCellKeys[] = {"TargetCells1", "TargetCells2"};

const char* GetText(bool value) {
  return value ? "TRUE" : "FALSE";
}
// Keeps the order of the remaining cells. WriteInput needs this list before it writes the count,
// since the count must equal the number of tags that follow, and a null cell has no tag to give.
VyrListPtrVyrCell WithoutNulls(const VyrListPtrVyrCell& cells) {
  VyrListPtrVyrCell present;
  for (VyrCell* const cell : cells) {
    if (cell) present.Append(cell);
  }
  return present;
}

// Of a distance that may be signed, between its points; true when both agree.
bool IsConsistent(double distance, const VyrMathPoint (&points)[2], double resolution, VyrKroOutput& out) {
  // The sign of the claimed distance is dropped first, because two points can only be a
  // non-negative distance apart. A claim of -5 with points 5 apart gives a difference of 0 and
  // passes. With a resolution of 0.001, a claim of 5.002 for the same points differs by 0.002 and
  // is reported. A claim that is not a number fails the comparison below and is reported too.
  const double actual = points[0].DistanceTo(points[1]), difference = std::abs(std::abs(distance) - actual);
  if (difference <= resolution) return true;
  out << "_Distance claimed (" << distance << ") != Actual Distance between ResultPoints (" << actual << "),\nDiff ("
      << difference << ") >  Resolution (" << resolution << ")\n";
  return false;
}

void Print(VyrKroOutput& out, const VyrMathPoint& point) {
  out << "             X : " << point.GetX() << "\n             Y : " << point.GetY()
      << "\n             Z : " << point.GetZ() << "\n";
}

// The side is counted from 0 but printed from 1. It is used only when there is no point, since a
// point is named by its own tag.
void PrintObject(VyrKroOutput& out, const VyrPoint* point, int side) {
  if (point) {
    out << "             le point " << point->GetTag() << " est rendu\n";
  } else {
    out << "             le point " << side + 1 << " est NULL (en dehors du modele?)\n";
  }
}

// Of a record.
void PrintNormalProjection(VyrKroOutput& out, const std::string& caller, const bool (&isNormal)[2], int status) {
  // The caller's name goes into the text so that the same three lines can be told apart in the
  // output of DumpOutput and of ValidateOutput.
  const std::string start = "VyrDistanceBodyBodyImpl::" + caller + " _NormalProjection";
  out << start << "Info1 ref " << GetText(isNormal[0]) << "\n"
      << start << "Info2 ref " << GetText(isNormal[1]) << "\n"
      << start << "Hres  ref " << GetStatusText(status) << "\n";
}

}  // namespace

// ---- Inputs

VyrExtKroReplay* VyrDistanceBodyBodyImpl::IsRecordable(short& major, short& minor) {
  // Both arguments are outputs: the minor number is the layout version that WriteInput uses. Each
  // call allocates a new factory and hands it over as a raw pointer, of which nothing is kept
  // here.
  major = 1;
  minor = Record::kVersion;
  return new VyrQuillonLightFactory;
}

int VyrDistanceBodyBodyImpl::CheckInput(VyrKroOutput& out) {
  const int diagnosis = VyrDistanceBodyBody::CheckInput(out);
  // A diagnosis of 0 from the base class passes straight through; any other value is first
  // reported under this operator's name, and the result of that report is returned.
  return diagnosis == 0 ? 0 : VyrReportFailedInputs("VyrDistanceBodyBodyImpl", diagnosis);
}

void VyrDistanceBodyBodyImpl::WriteInput(VyrKroStream& stream) {
  // The base class writes its part first. What follows is the order that Load relies on: the
  // options, then for each side a count and its tags, then the last options.
  VyrDistanceBodyBody::WriteInput(stream);
  Record record;
  record.type = static_cast<short>(options_.type);
  record.mode = static_cast<short>(options_.mode);
  // The point is written even when it is not in use, with the flag beside it telling whether it
  // counts. Load restores both parts separately.
  options_.referencePoint.GetCoord(record.x, record.y, record.z);
  record.useReferencePoint = options_.useReferencePoint;
  record.upperBound = GetDistanceUpperBound();
  record.isCalledFromOldOpe = isCalledFromOldOpe_;
  record.signedDistance = options_.signedDistance;
  record.volumeContainment = options_.volumeContainment;
  // Only the presence of a body is stored here, as a null pointer turns into false. Load needs the
  // two flags to know which bodies to take.
  record.hasBody1 = bodies_[0];
  record.hasBody2 = bodies_[1];
  record.withNormalProjection = withNormalProjection_;
  VyrRecordWriter writer(stream, Record::kVersion);
  writer.Write(record, Record::kOptions);
  for (int side : {0, 1}) {
    // Size and loop both work on the filtered list. For a side holding a cell, a null and another
    // cell, the count written is 2, followed by two tags.
    const VyrListPtrVyrCell cells = WithoutNulls(targetCells_[side]);
    stream.WriteLong(cells.Size(), kCountKeys[side]);
    for (const VyrCell* const cell : cells) stream.WriteUnsignedLong(cell->GetTag(), kCellKeys[side]);
  }
  writer.Write(record, Record::kLastOptions);
}

VyrDistanceBodyBodyImpl* VyrDistanceBodyBodyImpl::Load(VyrKroStream& stream, short, short) {
  VyrRecordReader reader(stream, Record::kVersion);
  // Starts from the defaults of Record, so reading only has to overwrite them.
  Record record;
  reader.Read(record, Record::kOptions);
  VyrListPtrVyrCell cells[2];
  for (int side : {0, 1}) {
    // The count read steers how many tags are taken from the stream; zero or a negative count
    // takes none and leaves the list empty.
    for (int count = reader.ReadCount(kCountKeys[side]); count > 0; --count) {
      cells[side].Append(reader.ReadTag<VyrCell>(kCellKeys[side]));
    }
  }
  reader.Read(record, Record::kLastOptions);
  // A body is taken only if its flag says that it was there, and body 1 comes before body 2. If
  // only the second body was recorded, the first one taken must go to body2, so dropping a flag or
  // swapping these lines would pair bodies with the wrong sides.
  VyrBody* const body1 = record.hasBody1 ? reader.TakeConsulted<VyrBody>() : nullptr;
  VyrBody* const body2 = record.hasBody2 ? reader.TakeConsulted<VyrBody>() : nullptr;
  // One check covers all the reads above, and it comes before the operator is built, so a broken
  // record never yields a half-filled operator.
  if (!reader.IsSound()) return reader.GiveUp();
  // Held by a unique_ptr until Finish takes it over, so an exception in one of the setters below
  // doesn't leak it.
  auto op = std::make_unique<VyrDistanceBodyBodyImpl>(reader.GetFactory(), reader.GetTopData(), body1, body2,
                                                      static_cast<VyrDistanceType>(record.type),
                                                      static_cast<VyrDistanceMode>(record.mode));
  // The recorded coordinates are brought through the transformation of the replay context before
  // use, so that the point follows the model when the replay places or scales it differently.
  const VyrMathPoint reference =
      stream.GetReplayContext()->GetTransformation() * VyrMathPoint(record.x, record.y, record.z);
  // Stored directly even when unused, so that a dump or a new record of the replayed operator
  // still shows the recorded point. Only the setter on the next line is tied to the flag.
  op->options_.referencePoint = reference;
  if (record.useReferencePoint) op->SetReferencePoint(reference);
  op->SetDistanceUpperBound(record.upperBound);
  // The flags held as short count as set only when they equal 1; any other number reads as false.
  op->isCalledFromOldOpe_ = record.isCalledFromOldOpe == 1;
  op->options_.signedDistance = record.signedDistance == 1;
  op->options_.volumeContainment = record.volumeContainment == 1;
  op->SetTargetCells(cells[0], cells[1]);
  if (record.withNormalProjection) op->EnableNormalProjectionInfo();
  VyrDistanceComputationData::BeginReplayOutput();
  return reader.Finish(std::move(op));
}

void VyrDistanceBodyBodyImpl::Dump(VyrKroOutput& out) {
  // The names are picked by the numeric value of the options, so their order must follow that of
  // the enumerations. HasKnownKind is asked before the arrays are indexed, which keeps other
  // values from reaching past their ends.
  constexpr const char* kTypes[] = {"Deviation", "Maximum", "Minimum"};
  constexpr const char* kModes[] = {"Perpendicular", "Directional", "General"};
  VyrDistanceBodyBody::Dump(out);
  out << "\nVyrDistanceBodyBody Operation Options: \n"
      << "----------------------------------------------------------------------\n";
  for (int side : {0, 1}) {
    out << " _Body" << side + 1 << " : ";
    if (const VyrBody* const body = bodies_[side]) {
      out << body->GetTag() << (body->IsPolyhedral() ? " Polyhedral" : " Exact") << " Body\n";
    } else {
      out << "NULL Unknown Body\n";
    }
  }
  if (options_.HasKnownKind()) {
    out << " Distance Type : " << kTypes[options_.type] << "\n Distance Mode : " << kModes[options_.mode] << "\n";
  }
  out << " _ActivateSignedDistance : " << GetText(options_.signedDistance)
      << "\n _DistanceUpperBound : " << GetDistanceUpperBound() << "\n RefPoint : " << options_.referencePoint.GetX()
      << " " << options_.referencePoint.GetY() << " " << options_.referencePoint.GetZ()
      << "\n UseRefPoint : " << GetText(options_.useReferencePoint) << "\n";
  for (int side : {0, 1}) {
    out << " _TargetCells" << side + 1 << " : ";
    // Null entries are left out here as in the record, so the dump lists the same cells that
    // WriteInput would write.
    for (const VyrCell* const cell : WithoutNulls(targetCells_[side])) {
      out << (cell->IsPolyhedral() ? "PH " : "CX ") << cell->GetTypeName() << "(T" << cell->GetTag() << ") ; ";
    }
    out << "\n";
  }
  out << "VyrDistanceBodyBodyImpl::Dump _EnableNormalProjectionInfo " << GetText(withNormalProjection_) << "\n";
}

// ---- Outputs

VyrDistanceBodyBodyImpl::Output VyrDistanceBodyBodyImpl::GetOutput() const {
  Output output;
  for (int side : {0, 1}) {
    // A side without a result point keeps the default point of Output instead of being
    // dereferenced.
    if (const VyrPoint* const point = result_.points[side].Get()) output.points[side] = point->GetMathPoint();
    // A projection answer that was not computed is flattened to false here. The status below keeps
    // the difference: with side 1 true and side 2 not computed, the flags are true and false, but
    // the status stays E_FAIL, because S_OK needs both answers.
    output.isNormal[side] = isNormalProjection_[side].value_or(false);
  }
  output.distance = result_.distance;
  output.hasPoints = result_.hasPoints;
  if (isNormalProjection_[0] && isNormalProjection_[1]) output.normalStatus = S_OK;
  return output;
}

void VyrDistanceBodyBodyImpl::WriteOutput(VyrKroStream& stream) {
  VyrDistanceBodyBody::WriteOutput(stream);
  // The values are written in the order and under the keys that ReadOutput expects, after the base
  // class's part. A change here needs the same change there.
  const Output output = GetOutput();
  stream.WritePoint(output.points[0], "_ResultPoint1");
  stream.WritePoint(output.points[1], "_ResultPoint2");
  stream.WriteDouble(output.distance, "DistanceBodyBody");
  stream.WriteBoolean(output.hasPoints, "_SolnIsWithinModelSizeBox");
  stream.WriteBoolean(output.isNormal[0], "_NormalProjectionInfo1");
  stream.WriteBoolean(output.isNormal[1], "_NormalProjectionInfo2");
  stream.WriteLong(output.normalStatus, "_NormalProjectionHres");
}

VyrDistanceBodyBodyImpl::Output VyrDistanceBodyBodyImpl::ReadOutput(VyrKroStream& recorded) const {
  Output output;
  recorded.ReadPoint(output.points[0], "_ResultPoint1");
  recorded.ReadPoint(output.points[1], "_ResultPoint2");
  recorded.ReadDouble(output.distance, "DistanceBodyBody");
  recorded.ReadBoolean(output.hasPoints, "_SolnIsWithinModelSizeBox");
  recorded.ReadBoolean(output.isNormal[0], "_NormalProjectionInfo1");
  recorded.ReadBoolean(output.isNormal[1], "_NormalProjectionInfo2");
  recorded.ReadLong(output.normalStatus, "_NormalProjectionHres");
  const auto* const manager = GetRecord().scaleManager.get();
  // Without a scale manager the recorded values are already comparable and are returned as read.
  if (!manager) return output;
  // The distance takes only the ratio, since moving or turning the model doesn't change a length,
  // while the points need the whole transformation. With a ratio of 1000, a recorded distance of
  // 0.005 becomes 5.
  output.distance *= manager->GetScaleRatio();
  for (VyrMathPoint& point : output.points) point = manager->GetTransformation() * point;
  return output;
}

bool VyrDistanceBodyBodyImpl::AgreesWithClassicOne(VyrKroOutput& out) {
  VyrBody *const body1 = GetWorkingBody(VyrDistanceSide1), *const body2 = GetWorkingBody(VyrDistanceSide2);
  // True also stands for "not compared": a missing body, a polyhedral body, or a classic operator
  // that could not be created below. CheckOutput therefore raises no diagnosis in these cases.
  if (!body1 || !body2 || body1->IsPolyhedral() || body2->IsPolyhedral()) return true;
  VyrKroOutput::GetOut() << "VyrDistanceBodyBodyImpl::CheckOutput WARNING ! Running old R16 operator for comparison, "
                            "can be VERYYYY LONG\nVyrDistanceBodyBodyImpl::CheckOutput export/set "
                            "DWQ_KroReplayNoR16Check=whatever to disable it\n";
  const std::unique_ptr<VyrDistanceMinBodyBody> classic(
      VyrCreateDistanceMinBodyBodyImpl(GetFactory(), &ownTopData_, body1, body2, VyrSkillAdvanced));
  if (!classic) return true;
  // Both operators must search under the same bound, or one could find a distance that the other
  // leaves out. It has to be set before Run.
  classic->SetDistanceMax(GetDistanceUpperBound());
  classic->Run();
  // That operator answers 0 within a volume, and -1 beyond the bound.
  const double expected = !HasResult() ? -1.0 : result_.enclosingVolume ? 0.0 : result_.distance;
  // The comparison uses the expected value, not the raw distance of this operator. With a signed
  // distance of -2 inside an enclosing volume, the expected value is 0, so a classic answer of 0
  // agrees.
  const double difference = std::abs(classic->GetDistance() - expected);
  out << "R16 Distance: " << classic->GetDistance() << "\nActual/R17 Distance: " << result_.distance << "\n";
  if (difference <= GetFactory()->GetResolution()) return true;
  out << "HYX: Checking against R16 distance is KO; Diff=" << difference
      << "\nNote: If this is an improvement over R16 operator, authorise it in Yrk shell using \"export "
         "ListCheckOutputKO=CaseName\"\n";
  return false;
}

int VyrDistanceBodyBodyImpl::CheckOutput(VyrKroOutput& out) {
  out << "No topological Result No CheckOutput define\n";
  // Read once, at the first check; changing the variable later in the same process has no effect.
  static const bool isComparing = !VyrGetEnv("DWQ_KroReplayNoR16Check");
  const double resolution = GetFactory()->GetResolution();
  // The comparison with the classic operator is limited to general minimum distances with the
  // containment check on; other kinds skip it.
  const bool isMinimum = options_.type == Minimum && options_.mode == General && options_.volumeContainment;
  // The order of the conditions matters for time: the cheap flags are tested first, and the slow
  // classic operator runs only if all of them allow it. From here the diagnosis is 0 or 2, and the
  // later tests can raise it but never lower it.
  int diagnosis = isComparing && isMinimum && !isCalledFromOldOpe_ && !AgreesWithClassicOne(out) ? 2 : 0;
  const Output output = GetOutput();
  // The points are held against the distance only if the result has points and lies in the model,
  // as they mean nothing otherwise.
  if (output.hasPoints && IsInModel() && !IsConsistent(output.distance, output.points, resolution, out)) diagnosis = 2;
  const bool isRounded =
      !isCalledFromOldOpe_ && VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_DistanceBodyBody_RoundOff);
  // Catches tiny distances that should have come out as exactly 0. With a resolution of 0.001,
  // both 0.0004 and -0.0004 fail, while 0.0 and 0.001 itself pass.
  if (isRounded && output.distance != 0.0 && std::abs(output.distance) < resolution) {
    diagnosis = 2;
    out << "_Distance (" << output.distance << ")  <  Resolution (" << resolution << "), not rounded off to 0.0\n";
  }
  return diagnosis;
}

void VyrDistanceBodyBodyImpl::DumpOutput(VyrKroOutput& out) {
  VyrDistanceBodyBody::DumpOutput(out);
  const Output output = GetOutput();
  out << "\n\n _Distance : " << output.distance << "\n\n\n";
  if (output.hasPoints) {
    // Called for the message it prints on a mismatch; the answer is ignored, because a dump does
    // not judge.
    IsConsistent(output.distance, output.points, GetFactory()->GetResolution(), out);
  } else {
    out << "Solution is outside ModelSizeBox; ignore the result points\n";
  }
  for (int side : {0, 1}) {
    out << " _ResultPoint" << side + 1 << " : \n";
    Print(out, output.points[side]);
    out << "\n";
    PrintObject(out, result_.points[side].Get(), side);
    if (const VyrCell* const cell = result_.cells[side]) {
      out << "             Support Cell" << side + 1 << " (" << cell->GetTypeName() << ") Tag: " << cell->GetTag()
          << "\n\n\n";
    } else {
      out << "             No Support Cell" << side + 1 << "\n\n\n";
    }
  }
  // The warning is fetched only when warnings are switched on, and the unique_ptr deletes it at
  // the end of this method. The texts are printed while it is still alive.
  const std::unique_ptr<VyrTopOpInError> warning(GetWarningMode() == VyrKroWarningOn ? GetWarning() : nullptr);
  if (warning) {
    VyrListPtr<VyrKroDiagnosis> diagnoses;
    warning->GetDiagnosisList(diagnoses, 1);
    for (const VyrKroDiagnosis* const diagnosis : diagnoses) out << " Warning :" << diagnosis->GetText() << "\n";
  }
  // The InfoComputed lines look at the optional values themselves, so a reader can tell a computed
  // "FALSE" from one that GetOutput filled in.
  const std::string start = "VyrDistanceBodyBodyImpl::DumpOutput _NormalProjection";
  out << start << "Info1     res " << GetText(output.isNormal[0]) << "\n"
      << start << "Info2     res " << GetText(output.isNormal[1]) << "\n"
      << start << "Hres      res " << GetStatusText(output.normalStatus) << "\n"
      << start << "InfoComputed1 " << GetText(isNormalProjection_[0].has_value()) << "\n"
      << start << "InfoComputed2 " << GetText(isNormalProjection_[1].has_value()) << "\n";
}

void VyrDistanceBodyBodyImpl::DumpOutput(VyrKroStream& recorded, VyrKroOutput& out, int version) {
  // The base class must read its part of the record first, so that the stream stands at this
  // class's values when ReadOutput begins.
  VyrDistanceBodyBody::DumpOutput(recorded, out, version);
  const Output output = ReadOutput(recorded);
  out << "\n\n Distance : " << output.distance << "\n\n\n";
  if (output.hasPoints) {
    IsConsistent(output.distance, output.points, GetFactory()->GetResolution(), out);
  } else {
    out << "Solution is outside ModelSizeBox; ignore the result points\n";
  }
  for (int side : {0, 1}) {
    out << " ResultPoint" << side + 1 << " : \n";
    Print(out, output.points[side]);
    out << "\n";
    // The coordinates above come from the record, but this line describes the point object of the
    // current result, as the record holds only coordinates.
    PrintObject(out, result_.points[side].Get(), side);
    out << "\n\n";
  }
  PrintNormalProjection(out, "DumpOutput", output.isNormal, output.normalStatus);
}

// ---- Comparison with a record

unsigned char VyrDistanceBodyBodyImpl::ValidateTopOutput(VyrTopCheckJournal*, VyrKroOutput& out) {
  out << "No Journal CheckOutput define\n";
  return 1;
}

bool VyrDistanceBodyBodyImpl::ValidateOutput(VyrKroStream& recorded, VyrKroOutput& out, int version) {
  // This both starts the verdict and moves the stream past the base class's part, so it has to
  // come before ReadOutput. Later tests can only turn the verdict to false, and they go on after a
  // failure so that all the differences get printed.
  bool isSame = VyrDistanceBodyBody::ValidateOutput(recorded, out, version);
  const Output reference = ReadOutput(recorded), actual = GetOutput();
  const double tolerance = GetFactory()->GetResolution();
  out << "Reference Distance: " << reference.distance << "\nActual Distance: " << actual.distance << "\n";
  // Signs count here, unlike in IsConsistent: a reference of 5 against an actual -5 differs by 10
  // and fails as "Actual < Reference".
  const double difference = std::abs(reference.distance - actual.distance);
  if (difference > tolerance) {
    isSame = false;
    out << "Distance Mapping KO!!: " << difference
        << (reference.distance > actual.distance ? " (Actual < Reference)\n" : " (Actual > Reference)\n");
  }
  if (reference.hasPoints != actual.hasPoints) {
    isSame = false;
    out << "ResultPoint Mapping KO!!: Reference Solution is "
        << (reference.hasPoints ? "within ModelSizeBox, but actual solution is outside ModelSizeBox\n"
                                : "outside ModelSizeBox, but actual solution is within ModelSizeBox\n");
  }
  // For cases with several places that are equally near.
  static const bool mayPointsDiffer =
      VyrKroDebugAvailable() && VyrMathDebug::_integerGetEnv("YQK_NOPOINTMAPPING_DISTANCEMINGEN_YrkS") == 1;
  for (int side : {0, 1}) {
    const double apart = reference.points[side].DistanceTo(actual.points[side]);
    // Points are compared only when both solutions have valid ones. If just one has, the mismatch
    // was already reported above.
    if (!reference.hasPoints || !actual.hasPoints || apart <= tolerance) continue;
    // With the debug setting on, a moved point is reported but leaves the verdict as it was;
    // without it, the verdict becomes false. An earlier failure is never undone.
    isSame = isSame && mayPointsDiffer;
    out << "ResultPoint" << side + 1 << " Mapping KO!!: " << apart << "\n";
    if (mayPointsDiffer) {
      out << "*** *** WARNING: BEWARE, the Point mapping is not propagated to make the case KO *** ***\n";
    }
  }
  PrintNormalProjection(out, "ValidateOutput", reference.isNormal, reference.normalStatus);
  // The normal projection must match exactly, in status and on both sides. Returning here also
  // skips the success message below, even if everything before it agreed.
  if (reference.normalStatus != actual.normalStatus || reference.isNormal[0] != actual.isNormal[0] ||
      reference.isNormal[1] != actual.isNormal[1]) {
    return false;
  }
  if (isSame) out << "Quick tests completed successfully.\n";
  return isSame;
}

namespace {

// Ties the entry name to Load, wrapped by VyrLoadAs. Nothing else in this file uses the object, so
// it is there for what its construction does, and the name string must stay as it is for lookups
// by that name to succeed.
const VyrEntryPoint loadDistanceBodyBody(kVyrLibraryName, "VyrLoadDistanceBodyBody",
                                         &VyrLoadAs<VyrDistanceBodyBodyImpl::Load>);

}  // namespace
