// Record, replay and dump of the point-direction geodesic.
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEntryPoint.h"
#include "VyrFace.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"
#include "VyrLibraryName.h"
#include "VyrPointOnSurface.h"
#include "VyrQuillonLightFactory.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"
#include "VyrShell.h"
#include "VyrSketchGeodesicCx2.h"
#include "VyrSketchOperatorsCx2.h"
#include "VyrSurface.h"
#include "VyrVertex.h"
#include "VyrVertexInFace.h"

namespace {

constexpr short kVersion = 2;

// The numbers go into records as ModePoint, from 0 for kNone to 5 for kSurface. Reordering them or
// inserting one in the middle would make existing records load with the wrong kind of start.
enum StartKind : short { kNone, kVertexInFace, kVertex, kPointOnSurface, kFace, kSurface };

struct GivenStart {
  StartKind kind;
  VyrGeometry* object;
  const char* label;
};

// A start that was completed for the run is still known by what was given.
GivenStart GetStart(const VyrSketchGeodesicInput& input) {
  // The order matters, as several members can be set at once. A vertex in a face also sets the
  // vertex and the face, a point on a surface also sets the surface, and ValidGeometry adds the
  // surface to a start on a face.
  if (input.startVertexInFace) return {kVertexInFace, input.startVertexInFace, "- VtxInFace : "};
  if (input.startVertex) return {kVertex, input.startVertex, "- Vtx : "};
  if (input.startPointOnSurface) return {kPointOnSurface, input.startPointOnSurface, "- PtOnSurface : "};
  if (input.startFace) return {kFace, input.startFace, "- FaceSupportPoint : "};
  if (input.startSurface) return {kSurface, input.startSurface, "- SurfaceSupportPoint : "};
  return {kNone, nullptr, ""};
}

// Rebuilds the operator from what WriteInput and RequireDefinitionOfInputAndOutputObjects have put
// down. Objects 1, 2 and 3 are the support, the start and the given body.
VyrSketchGeodesic* Load(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, kVersion);
  VyrMathVector direction;
  double length = 0;
  short kind = kNone;
  // The oldest records name the direction otherwise.
  record.Expect(stream.ReadVector(direction, "Tangent") || stream.ReadVector(direction, "iTangent"));
  record.Expect(stream.ReadDouble(length, "Length") && stream.ReadShort(kind, "ModePoint"));
  const VyrListPtrVyrGeometry& objects = record.GetConsulted();
  VyrGeometry* const start = objects[2];
  // Only these two kinds have a parameter in the record; for the others the start object itself
  // gives the place.
  const bool hasPlace = kind == kFace || kind == kSurface;
  VyrSurParam place;
  if (hasPlace) {
    const auto* const face = VyrAs<VyrFace>(start);
    VyrSurface* const surface = face ? face->GetSurface() : VyrAs<VyrSurface>(start);
    record.Expect(surface && stream.ReadSurParam(place, surface, "SurParam"));
  }
  // Tested before anything is built, since a failed read leaves default values in the variables
  // above.
  if (!record.IsSound()) return record.GiveUp();
  // A face or surface is no valid start point for the constructor, so null is passed and
  // ChangePoint sets the place afterwards. The length follows the scale of the record: 10 at a
  // ratio of 2 becomes 20. Report mode 1 is chosen for a start on a face of a body, as
  // VyrCreateGeodesicPointDir does.
  auto geodesic = std::make_unique<VyrSketchGeodesicCx2>(
      record.GetFactory(), record.GetTopData(), objects[1], hasPlace ? nullptr : start, &direction,
      length * record.GetScaleRatio(), VyrAs<VyrBody>(objects[3]), kind == kFace && VyrAs<VyrBody>(objects[1]) ? 1 : 0);
  if (hasPlace) geodesic->ChangePoint(start, &place);
  return record.Finish(std::move(geodesic));
}

const VyrEntryPoint load(kVyrLibraryName, "VyrLoadSketchGeodesic", &VyrLoadAs<Load>);

}  // namespace

VyrExtKroReplay* VyrSketchGeodesicCx2::IsRecordable(short& major, short& minor) {
  major = 1;
  minor = 2;
  return new VyrQuillonLightFactory;
}

void VyrSketchGeodesicCx2::RequireDefinitionOfInputAndOutputObjects() {
  // The loader takes them in this order.
  if (input_.supportBody) {
    AddInputBody(input_.supportBody, VyrTopCheckJournalInputObject);
  } else {
    VyrGeometry* support = input_.supportShell;
    if (!support) support = input_.supportFace;
    if (!support) support = input_.supportSurface;
    AddInputObject(support, VyrTopCheckJournalInputObject);
  }
  AddInputObject(GetStart(input_).object, VyrTopCheckJournalInputObject);
  // Added even when null, as is the start, so that the positions stay the ones the loader reads.
  AddInputBody(givenBody_, VyrTopCheckJournalInputObject);
  VyrSketchGeodesic::RequireDefinitionOfInputAndOutputObjects();
}

void VyrSketchGeodesicCx2::WriteInput(VyrKroStream& stream) {
  VyrTopOperator::WriteInput(stream);
  const VyrRecordWriter record(stream, kVersion);
  const StartKind kind = GetStart(input_).kind;
  // A missing direction is written as a default vector, so the entry the loader insists on is
  // there.
  stream.WriteVector(input_.direction.value_or(VyrMathVector()), "Tangent");
  stream.WriteDouble(input_.length, "Length");
  stream.WriteShort(kind, "ModePoint");
  // These kinds come only from a start given as carrier and parameter, which sets both together,
  // so the parameter is present.
  if (kind == kFace || kind == kSurface) stream.WriteSurParam(*input_.startParameter, "SurParam");
}

void VyrSketchGeodesicCx2::Dump(VyrKroOutput& out) {
  VyrTopOperator::Dump(out);
  out << "Operator VyrSketchGeodesic\n";
  const auto print = [&out](const char* label, const VyrGeometry* object) {
    if (object) out << label << static_cast<int>(object->GetTag()) << "\n";
    return object != nullptr;
  };
  // Stops at the first support that is set: for a body, its shell is not printed as well.
  print("- BodySupport : ", input_.supportBody) || print("- ShellSupport : ", input_.supportShell) ||
      print("- FaceSupport : ", input_.supportFace) || print("- SurfaceSupport : ", input_.supportSurface);
  const GivenStart start = GetStart(input_);
  print(start.label, start.object);
  if ((start.kind == kFace || start.kind == kSurface) && input_.startParameter) {
    out << "- ParamOnSurface : " << input_.startParameter->GetU() << "," << input_.startParameter->GetV() << "\n";
  }
  const VyrMathVector direction = input_.direction.value_or(VyrMathVector());
  out << "- Length : " << input_.length << "\n- Tangent : " << direction.GetX() << "," << direction.GetY() << ","
      << direction.GetZ() << "\n";
}
