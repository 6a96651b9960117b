/*
 * Records, prints and checks the minimum distance operator between two bodies, and rebuilds it
 * from a record for replay. WriteInput and LoadDistance form one pair that must agree on version
 * and options; WriteOutput and ReadOutput form another that must agree on the order of fields. An
 * Output is filled either from the engine by GetOutput or from a record by ReadOutput, so Print
 * and ValidateOutput handle both alike. The base class reads or writes its own part of the stream
 * first, and lengths read from a recorded output are scaled to the present model.
 */
#include "VyrDistanceMinBodyBodyImpl.h"

#include <limits>

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDistanceInputCheck.h"
#include "VyrEntryPoint.h"
#include "VyrErrors.h"
#include "VyrExactText.h"
#include "VyrGeoFactory.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"
#include "VyrKroYrkScaleManager.h"
#include "VyrKronull.h"
#include "VyrLibraryName.h"
#include "VyrQuillonLightFactory.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"

namespace {

// The values hold for options that a record does not set; LoadDistance passes them on to the
// engine.
struct Options {
  double distanceMax = -1.0;
  bool computesPoints = false;
  int maxNumberOfTests = 1;
};
// Written by WriteInput and compared by LoadDistance, so a change of the recorded layout concerns
// both.
constexpr short kMinDistanceVersion = 1;
// Names and order match the writes in WriteInput. DistanceMax is wrapped as a length, the other
// two are plain values.
constexpr VyrOption<Options> kOptions[] = {{"DistanceMax", VyrLength{&Options::distanceMax}},
                                           {"PointComputationMode", &Options::computesPoints},
                                           {"MaxNumberOfTests", &Options::maxNumberOfTests}};

// Null gives 0, which ValidateOutput takes as a tag that was not recorded.
unsigned int GetTag(const VyrGeometry* object) {
  return object ? object->GetPersistentTag() : 0;
}

// Without a factory the default tolerance stands in, so checks still have a resolution to compare
// with.
double GetResolution(const VyrGeoFactory* factory) {
  return (factory ? factory->GetTolerance() : VyrGetDefaultTolerance()).GetResolution();
}

}  // namespace

// ---- Inputs

VyrExtKroReplay* VyrDistanceMinBodyBodyImpl::IsRecordable(short& major, short& minor) {
  // Each call hands out a new object that is not kept here.
  major = minor = 1;
  return new VyrQuillonLightFactory;
}

void VyrDistanceMinBodyBodyImpl::WriteInput(VyrKroStream& stream) {
  VyrDistanceMinBodyBody::WriteInput(stream);
  // Lives until the end of the method, so the three options are written while the record is open.
  const VyrRecordWriter record(stream, kMinDistanceVersion);
  stream.WriteDouble(GetEngine()->GetDistanceMax(), "DistanceMax");
  // The engine holds the mode as a number, and anything but 0 is recorded as true.
  stream.WriteBoolean(GetEngine()->GetPointComputationMode() != 0, "PointComputationMode");
  stream.WriteLong(GetEngine()->GetMaxNumberOfTests(), "MaxNumberOfTests");
}

// Without a scale manager the ratio is 1, which leaves recorded lengths as they are.
double VyrDistanceMinBodyBodyImpl::GetScale() const {
  const VyrKroYrkScaleManager* const manager = GetEngine()->GetKroYrkScaleManager();
  return manager ? manager->GetScaleRatio() : 1.0;
}

// A base diagnosis of 0 means sound input; other values go through the common report, whose answer
// is returned.
int VyrDistanceMinBodyBodyImpl::CheckInput(VyrKroOutput& out) {
  const int diagnosis = VyrDistanceMinBodyBody::CheckInput(out);
  return diagnosis == 0 ? 0 : VyrReportFailedInputs("VyrDistanceMinBodyBodyImpl", diagnosis);
}

void VyrDistanceMinBodyBodyImpl::Dump(VyrKroOutput& out) {
  VyrDistanceMinBodyBody::Dump(out);
  VyrDistanceMinImpl& engine = *GetEngine();
  out << "\nVyrDistanceMinBodyBody Input: \n------------------------------\n"
      << " _Body1 : " << GetTag(engine.GetBody1()) << "\n _Body2 : " << GetTag(engine.GetBody2()) << "\n"
      << "DistanceMax: " << VyrToExactText(engine.GetDistanceMax()) << "\n"
      << "PointComputationMode: " << (engine.GetPointComputationMode() ? "TRUE" : "FALSE") << "\n"
      << "MaxNumberOfTests: " << engine.GetMaxNumberOfTests() << "\n";
}

// ---- Outputs

VyrDistanceMinBodyBodyImpl::Output VyrDistanceMinBodyBodyImpl::GetOutput() {
  Output output;
  output.distance = GetDistance();
  output.hasPoints = GetEngine()->GetMathPoints(output.points[0], output.points[1]) != 0;
  // Both start as null, so a support cell that is not set ends up as tag 0.
  VyrCell *first = nullptr, *second = nullptr;
  GetSupportCells(first, second);
  output.supportTags[0] = GetTag(first);
  output.supportTags[1] = GetTag(second);
  return output;
}

void VyrDistanceMinBodyBodyImpl::WriteOutput(VyrKroStream& stream) {
  VyrDistanceMinBodyBody::WriteOutput(stream);
  const Output output = GetOutput();
  stream.WriteDouble(output.distance);
  stream.WriteBoolean(output.hasPoints);
  // The points are in the stream only if the flag before them is true; ReadOutput relies on the
  // same rule, and breaking it would shift the tags behind them.
  if (output.hasPoints) {
    stream.WritePoint(output.points[0], "ResultMathPoint1");
    stream.WritePoint(output.points[1], "ResultMathPoint2");
  }
  for (const unsigned int tag : output.supportTags) stream.WriteUnsignedLong(tag);
}

// The stream must already stand behind the base class's part, so callers run the base method
// first. Fields are read in the order of WriteOutput.
VyrDistanceMinBodyBodyImpl::Output VyrDistanceMinBodyBodyImpl::ReadOutput(VyrKroStream& recorded) {
  Output output;
  recorded.ReadDouble(output.distance);
  recorded.ReadBoolean(output.hasPoints);
  if (output.hasPoints) {
    recorded.ReadPoint(output.points[0], "ResultMathPoint1");
    recorded.ReadPoint(output.points[1], "ResultMathPoint2");
  }
  const VyrKroYrkScaleManager* const manager = GetEngine()->GetKroYrkScaleManager();
  for (unsigned int& tag : output.supportTags) {
    recorded.ReadUnsignedLong(tag);
    // The cell of the reloaded model has a tag of its own.
    if (const VyrGeometry* const cell = manager ? manager->FindObjectFromTag(tag) : nullptr) tag = GetTag(cell);
  }
  // A recorded distance of 250 with a ratio of 0.001 becomes 0.25. The points are scaled too, and
  // if none were recorded, hasPoints keeps them from being used.
  output.distance *= GetScale();
  for (VyrMathPoint& point : output.points) point = point * GetScale();
  return output;
}

void VyrDistanceMinBodyBodyImpl::Print(const char* title, const Output& output, VyrKroOutput& out) {
  out << "\n"
      << title << "\n\n"
      << "Distance: " << VyrToExactText(output.distance) << "\n";
  if (output.hasPoints) {
    out << "Point1: " << VyrToExactText(output.points[0]) << "\nPoint2: " << VyrToExactText(output.points[1]) << "\n";
    const double actual = output.points[0].DistanceTo(output.points[1]);
    // The distance may be negative, hence the inner absolute value: -5 with points 5 apart gives a
    // difference of 0. A larger gap than the resolution is printed but changes no result.
    const double difference = std::abs(std::abs(output.distance) - actual), resolution = GetResolution(GetFactory());
    if (difference > resolution) {
      out << "\nDistance claimed (" << VyrToExactText(output.distance) << ") != Actual Distance ("
          << VyrToExactText(actual) << "),\n"
          << "Diff (" << VyrToExactText(difference) << ") >  Resolution (" << resolution << ")\n";
    }
  } else {
    out << "Points not available.\n";
  }
  out << "Support Cell 1 Tag: " << output.supportTags[0] << "\nSupport Cell 2 Tag: " << output.supportTags[1] << "\n";
}

void VyrDistanceMinBodyBodyImpl::DumpOutput(VyrKroOutput& out) {
  VyrDistanceMinBodyBody::DumpOutput(out);
  Print("VyrDistanceMinBodyBody Output: \n------------------------------", GetOutput(), out);
  if (GetWarningMode() != VyrKroWarningOn) return;
  // The pointer takes ownership of the warning and releases it on each return below.
  const std::unique_ptr<VyrTopOpInError> warning(GetWarning());
  if (!warning) return;
  VyrListPtr<VyrKroDiagnosis> diagnoses;
  warning->GetDiagnosisList(diagnoses, 1);
  for (VyrKroDiagnosis* diagnosis : diagnoses) out << " Warning :" << diagnosis->GetText() << "\n";
}

// The base call has to come first, as it moves the stream on to the part that ReadOutput expects.
void VyrDistanceMinBodyBodyImpl::DumpOutput(VyrKroStream& recorded, VyrKroOutput& out, int version) {
  VyrDistanceMinBodyBody::DumpOutput(recorded, out, version);
  Print("VyrDistanceMinBodyBody Reference: \n---------------------------------", ReadOutput(recorded), out);
}

// Runs the newer implementation on the same bodies and prints how far the two distances differ.
// This is for information: the answer is 0 on each path, however large the difference.
int VyrDistanceMinBodyBodyImpl::CheckOutput(VyrKroOutput& out) {
  out << "\nVyrDistanceMinBodyBody CheckOutput: \n-----------------------------------\n"
         "No topological Result No CheckOutput define\n";
  VyrBody *const body1 = GetEngine()->GetBody1(), *const body2 = GetEngine()->GetBody2();
  if (!body1 || !body2) return 0;
  // The second run works on a copy of the top data, not on the operator's own object.
  VyrTopData data(*GetTopData());
  const std::unique_ptr<VyrDistanceMinImpl> newer(CreateNewerDistanceMinImpl(GetFactory(), &data, body1, body2));
  newer->Run();
  out << "R19 Distance Ope returned distance = " << VyrToExactText(newer->GetDistance()) << "\n"
      << "Diff (R16 - R19) = " << VyrToExactText(GetDistance() - newer->GetDistance()) << "\n";
  return 0;
}

unsigned char VyrDistanceMinBodyBodyImpl::ValidateTopOutput(VyrTopCheckJournal*, VyrKroOutput& out) {
  out << "No Journal CheckOutput define\n";
  return 1;
}

// The version argument is ignored and the base gets 1. The base verdict is the starting value, so
// a failure there stands whatever follows.
bool VyrDistanceMinBodyBodyImpl::ValidateOutput(VyrKroStream& recorded, VyrKroOutput& out, int) {
  bool isSame = VyrDistanceMinBodyBody::ValidateOutput(recorded, out, 1);
  out << "\nVyrDistanceMinBodyBody ValidateOutput: \n--------------------------------------\n";
  const Output reference = ReadOutput(recorded), actual = GetOutput();
  const double tolerance = GetResolution(GetFactory());
  out << "Reference Distance: " << VyrToExactText(reference.distance) << "\n"
      << "Actual Distance: " << VyrToExactText(actual.distance) << "\n";
  const double difference = std::abs(actual.distance - reference.distance);
  // With a tolerance of 0.001, 5.002 against a reference of 5 fails and is reported as Actual >
  // Reference.
  if (difference > tolerance) {
    isSame = false;
    out << "Distance Mapping KO!!: " << difference
        << (reference.distance > actual.distance ? " (Actual < Reference)" : " (Actual > Reference)") << "\n";
  }

  const unsigned int *const now = actual.supportTags, *const then = reference.supportTags;
  if (now[0] != then[0] || now[1] != then[1]) {
    // A reference with both tags 0 has nothing to compare with, so a difference is then printed
    // without failing the check.
    const bool hadTags = then[0] != 0 || then[1] != 0;
    out << (hadTags ? "Support cell tags KO! : Actual (" : "Support cell tags: Actual (") << now[0] << ", " << now[1]
        << "),  Reference (" << then[0] << ", " << then[1] << ")\n";
    if (hadTags) {
      isSame = false;
    } else {
      out << "Support cell tags unavailable in reference, but available in actual results. (improvement?)\n";
    }
  }

  // Points that only the actual run has are not compared. Missing ones end the check at once,
  // whereas points that lie apart are merely printed and leave isSame unchanged.
  if (reference.hasPoints) {
    if (!actual.hasPoints) {
      out << "KO: Actual Points Unavailable, but Reference Points are available!";
      return false;
    }
    for (int i : {0, 1}) {
      const double apart = actual.points[i].DistanceTo(reference.points[i]);
      if (apart <= tolerance) continue;
      out << "Actual Point" << i + 1 << " not matching with Reference, difference = " << VyrToExactText(apart) << "\n";
    }
  }
  if (isSame) out << "Quick tests completed successfully.\n";
  return isSame;
}

// ---- Replay

namespace {

VyrKroOperator* LoadDistance(VyrKroStream& stream, short, short) {
  // Records of other versions are read as far as this one knows them.
  VyrRecordReader record(stream, std::numeric_limits<short>::max());
  if (record.GetVersion() != kMinDistanceVersion) VyrKronull();
  Options options;
  record.Read(options, kOptions);
  // The declarators are evaluated from left to right, so the first body is read before the second;
  // splitting or reordering them would exchange the bodies.
  VyrBody *const body1 = record.TakeConsulted<VyrBody>(), *const body2 = record.TakeConsulted<VyrBody>();
  // Checked once after the reads and before the bodies are used to build the operator.
  if (!record.IsSound()) return record.GiveUp();
  auto op = std::make_unique<VyrDistanceMinBodyBodyImpl>(record.GetFactory(), record.GetTopData(), body1, body2);
  auto& engine = static_cast<VyrDistanceMinImpl&>(*op->GetExtensible());
  // The options go to the engine after construction because the constructor takes just the
  // factory, the data and the bodies.
  engine.SetDistanceMax(options.distanceMax);
  engine.SetPointComputationMode(options.computesPoints);
  engine.SetMaxNumberOfTests(options.maxNumberOfTests);
  return record.Finish(std::move(op));
}

// Ties the loader to the name by which a replay asks for it, so the string must stay as it is.
const VyrEntryPoint loadDistance(kVyrLibraryName, "VyrLoadDistanceMinBodyBody", &LoadDistance);

}  // namespace
