// Record and replay of the parallel.
#include "CreateExtrapolParallelTool.h"
#include "VyrBody.h"
#include "VyrCloneManager.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrEntryPoint.h"
#include "VyrExtKroReplay.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrGeoFactory.h"
#include "VyrKroReplayContext.h"
#include "VyrLaw.h"
#include "VyrLibraryName.h"
#include "VyrQuillonLightFactory.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"
#include "VyrScratch.h"
#include "VyrSimplifyParallelTool.h"
#include "VyrTopDirectionalDistanceTool.h"
#include "VyrTopParallelCx2.h"

namespace {

// What a record says of the tools.
struct ToolRecord {
  // The -1 stands for a missing tool; WriteInput writes it and MakeDistanceTool makes nothing of
  // it.
  short extrapolationKind = -1, distanceType = -1;
  short side = 0;
  int smoothing = 0, cleansOutput3D = 0;
  double tolerance = 0;
};
using Record = ToolRecord;

constexpr VyrOption<Record> kKinds[] = {{"ExtrapolType", &Record::extrapolationKind},
                                        {"DistanceType", &Record::distanceType}};
constexpr VyrOption<Record> kSide[] = {{"Orientation", &Record::side}};
constexpr VyrOption<Record> kSmoothing[] = {{"SmoothingMode", &Record::smoothing, 2}};
constexpr VyrOption<Record> kSmoothingOptions[] = {{"SmoothingOutput3D", &Record::cleansOutput3D, 2},
                                                   {"Tolerance", VyrLength{&Record::tolerance}, 2}};

// These are the numbers found in records. The plain tools that DuplicateDistanceTool handles use 1
// and 2 instead.
enum DistanceType : short { kEuclidean = 3, kGeodesic = 4, kDirectional = 7 };

// Builds the recorded distance tool and gives it to the caller. An unknown type yields null, upon
// which Load gives up.
std::unique_ptr<VyrDistanceTool> MakeDistanceTool(VyrRecordReader& reader, const Record& record,
                                                  const VyrMathVector& direction, VyrLaw* law) {
  VyrGeoFactory* const factory = reader.GetFactory();
  VyrTopData* const data = reader.GetTopData();
  VyrDistanceTool* tool = nullptr;
  if (record.distanceType == kEuclidean) {
    tool = VyrCreateTopEuclidianDistanceTool(factory, data, record.side, law);
  } else if (record.distanceType == kGeodesic) {
    tool = MakeTopGeodesicDistanceTool(factory, data, record.side, law);
  } else if (record.distanceType == kDirectional) {
    // A zero vector has no direction, so the X axis takes its place.
    VyrMathDirection along(direction.SquareNorm() ? direction : VyrMathVector(1, 0, 0));
    tool = VyrCreateTopDirectionalDistanceTool(factory, data, along, record.side, law);
  }
  VyrTopDistanceTool* const options = VyrTopDistanceTool::CastToTopDistanceTool(tool);
  // Records before version 2 leave the tool's own settings alone. From then on a Euclidean tool
  // gets its smoothing and tolerance even when smoothing is 0, the other types only when it is
  // not.
  if (options && reader.GetVersion() >= 2 && (record.distanceType == kEuclidean || record.smoothing)) {
    options->SetNewSmoothing(record.smoothing);
    options->SetTolerance(record.tolerance);
    if (record.smoothing) options->SetOutputWireCleaning3DMode(record.cleansOutput3D);
  }
  return std::unique_ptr<VyrDistanceTool>(tool);
}

}  // namespace

VyrExtKroReplay* VyrTopParallelCx2::IsRecordable(short& major, short& minor) {
  major = 1;
  minor = 2;
  return new VyrQuillonLightFactory;
}

// Load reads the fields in the order written here, so both must change together. Without a
// distance tool the record gets side 0 and a null law, and Load gives up on either.
void VyrTopParallelCx2::WriteInput(VyrKroStream& stream) {
  VyrTopParallelImp::WriteInput(stream);
  Record record;
  record.extrapolationKind = static_cast<short>(extrapolationTool_ ? extrapolationTool_->GetExtrapInfo() : -1);
  record.distanceType = distanceTool_ ? distanceTool_->GetType() : -1;
  // Along a plane the geodesic type is recorded, whatever type the tool tells.
  if (isAlongPlane_) record.distanceType = kGeodesic;
  record.side = distanceTool_ ? distanceTool_->GetSide() : 0;
  if (const auto* const tool = VyrTopDistanceTool::CastToTopDistanceTool(distanceTool_)) {
    // Types of a tool at work tell of its cleaned wire, too.
    if (record.distanceType == kEuclidean + 2 || record.distanceType == kGeodesic + 2) record.distanceType -= 2;
    tool->GetNewSmoothing(record.smoothing);
    tool->GetOutputWireCleaning3DMode(record.cleansOutput3D);
    // Load refuses a tolerance that is not above 0, so the factory's resolution stands in when the
    // tool has none to tell.
    if (!tool->GetTolerance(record.tolerance)) record.tolerance = GetFactory()->GetResolution();
  }

  VyrRecordWriter writer(stream, kParallelVersion);
  writer.Write(options_, kFirstParallelOptions);
  writer.Write(record, kKinds);
  if (const auto* const tool = VyrTopDirectionalDistanceTool::CastToDirectionalDistanceTool(distanceTool_)) {
    VyrMathDirection direction;
    tool->GetDirection(direction);
    stream.WriteVector(direction, "Direction");
  }
  writer.Write(record, kSide);
  VyrGeometry* law = distanceTool_ ? distanceTool_->GetGivenLaw() : nullptr;
  stream.WriteGeometryW8(&law, 1, "Law");
  writer.Write(record, kSmoothing);
  if (record.smoothing) writer.Write(record, kSmoothingOptions);
  writer.Write(options_, kParallelOptions);
}

// Reads the record, checks it and only then builds the tools and the operator. Failed expectations
// gather in the reader and take effect at the next IsSound, so values read in between must not be
// relied on before that test.
VyrTopParallelCx2* VyrTopParallelCx2::Load(VyrKroStream& stream, short, short) {
  VyrRecordReader reader(stream, kParallelVersion);
  VyrParallelOptions options;
  Record record;
  reader.Read(options, kFirstParallelOptions);
  reader.Read(record, kKinds);
  VyrMathVector direction;
  // The vector stands between the kinds and the side, and is read for type 7 alone.
  if (record.distanceType == kDirectional) reader.Expect(stream.ReadVector(direction, "Direction"));
  reader.Read(record, kSide);
  reader.Expect(record.side == 1 || record.side == -1);
  if (!reader.IsSound()) return reader.GiveUp();
  VyrGeoFactory* const factory = reader.GetFactory();
  // Set before reading, because a record without smoothing holds no tolerance and would otherwise
  // fail the test for a value above 0.
  record.tolerance = factory->GetResolution();
  VyrGeometry* recorded = nullptr;
  if (!stream.ReadGeometryW8(&recorded, 1, "Law") || !recorded) return reader.GiveUp();
  // What the record holds goes with it.
  VyrCloneManager copies(factory);
  copies.Add(recorded);
  copies.Run();
  // Holds the copied law until Keep, so that giving up on the way does not leave it in the
  // factory.
  VyrScratch<VyrGeometry> held(factory, copies.ReadImage(recorded));
  auto* const law = VyrAs<VyrLaw>(held.Get());
  reader.Expect(law);
  reader.Read(record, kSmoothing);
  if (record.smoothing) reader.Read(record, kSmoothingOptions);
  reader.Expect(record.tolerance > 0 && std::isfinite(record.tolerance));
  reader.Read(options, kParallelOptions);
  auto* const wire = reader.TakeConsulted<VyrBody>();
  auto* const support = reader.TakeConsulted<VyrBody>();
  if (!reader.IsSound()) return reader.GiveUp();
  // Comes after IsSound, which makes sure that law is not null. The scale goes to the copy and
  // leaves the recorded law as it was.
  if (reader.GetScaleRatio() != 1) law->Scale(reader.GetScaleRatio());

  std::unique_ptr<VyrDistanceTool> distanceTool = MakeDistanceTool(reader, record, direction, law);
  std::unique_ptr<VyrExtrapolParallelTool> extrapolationTool(
      distanceTool ? CreateExtrapolParallelTool(factory, reader.GetTopData(), distanceTool.get(), support,
                                                record.extrapolationKind)
                   : nullptr);
  // One test covers both tools, since a missing distance tool also leaves the extrapolation tool
  // null.
  if (!extrapolationTool) return reader.GiveUp();
  auto op = std::make_unique<VyrTopParallelCx2>(factory, reader.GetTopData(), extrapolationTool.get(), wire);
  // From here on the law is the operator's. Were the construction above to throw, held would still
  // have it.
  held.Keep();
  op->OwnLaw();
  double least, greatest;
  law->GetExtrema(least, greatest);
  // Replaces whatever the options held. Jumps need version 3, the thick straight extrapolation and
  // a law that varies: extrema 2 and 5 allow them, 2 and 2 do not.
  options.allowsJumps =
      reader.GetVersion() >= 3 && record.extrapolationKind == VyrExtrapolThickWireStraight && least != greatest;
  op->GetOptions() = options;
  if (reader.GetVersion() >= 2) {
    using Maker = VyrSimplifyParallelTool*(VyrGeoFactory*, VyrTopData*);
    // The maker is looked up by name at run time. If it is not found, the operator goes on without
    // a simplify tool.
    Maker* const make = VyrGetFunctionAddress<Maker>(nullptr, "CreateSimplifyParallelTool");
    const std::unique_ptr<VyrSimplifyParallelTool> tool(make ? make(factory, op->GetTopData()) : nullptr);
    // SetSimplifyTool takes over the content only, so tool is still deleted here.
    if (tool) op->SetSimplifyTool(tool.get());
  }
  return reader.Finish(std::move(op));
}

namespace {
// Built during static initialisation, which ties Load to its name without a call from the
// operator.
const VyrEntryPoint loader(kVyrLibraryName, "VyrLoadTopParallel", &VyrLoadAs<VyrTopParallelCx2::Load>);
}
