// Inputs, record, replay, dump and polyhedral run of the projections.
#include "VyrBody.h"
#include "VyrCreateTopProject.h"
#include "VyrDomain.h"
#include "VyrEntryPoint.h"
#include "VyrExtHybProject.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybProject.h"
#include "VyrIsAtLevel.h"
#include "VyrKroOutput.h"
#include "VyrLibraryName.h"
#include "VyrOperatorIds.h"
#include "VyrPolyProjectOper.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"
#include "VyrSimplifyToolSetters.h"
#include "VyrTopBodyTools.h"
#include "VyrTopCheckJournal.h"
#include "VyrTopTools.h"

namespace {

// WriteInput hands this version to the writer. Load asks the reader for the version of the record
// at hand, because records before version 4 are read without opening the factory and without
// covered faces.
constexpr short kProjectVersion = 7;
// Bits that are joined in ProjectRecord::flags: a body, a support and a direction give 1 + 2 + 32
// = 35. The values are part of written records, so a changed one would make Load misread them.
enum Flag : short {
  kHasBody = 1,
  kHasSupport = 2,
  kHasDomainToProject = 4,
  kHasDomainSupport = 8,
  kHasFaces = 16,
  kHasDirection = 32
};

// What a record holds beside the declared objects, in the order of its parts.
struct ProjectRecord {
  // The defaults stand in for parts that Load does not read. For a record that is not of a wire on
  // a shell, newSmoothing stays 0, and FindMaker then picks the plain projection.
  double tolerance = 0;
  short flags = 0;
  short context = PROJECTION;
  int suppressFlattenDomain = 0;
  short hasMaxDistance = 0;
  double maxDistance = 0;
  bool isWireOnShell = true;
  short smartContext = 0;
  int newSmoothing = 0;
  int outputWireCleaning3D = 0;
  double cleanTolerance = 0;
  short nbFaces = 0;
  short removeArtefacts = 0;
  short extrapolation = 0;
  bool simplifies = false;
};
// The options are split into several tables because other data or a condition comes between them:
// the direction follows kHead, and kMaxDistance is read only if MaxDistMode in the table before it
// says so.
constexpr VyrOption<ProjectRecord> kHead[] = {{"Tolerance", VyrLength{&ProjectRecord::tolerance}},
                                              {"Flags", &ProjectRecord::flags}};
constexpr VyrOption<ProjectRecord> kProjectOptions[] = {
    {"ProjectionContext", &ProjectRecord::context},
    {"SuppressFlattenDomainMode", &ProjectRecord::suppressFlattenDomain},
    {"MaxDistMode", &ProjectRecord::hasMaxDistance, 2}};
constexpr VyrOption<ProjectRecord> kMaxDistance[] = {{"MaxDist", VyrLength{&ProjectRecord::maxDistance}, 2}};
constexpr VyrOption<ProjectRecord> kKind[] = {{"ProjectWireOnShell", &ProjectRecord::isWireOnShell, 5}};
constexpr VyrOption<ProjectRecord> kWires[] = {{"SmartContext", &ProjectRecord::smartContext, 3},
                                               {"NewSmoothing", &ProjectRecord::newSmoothing, 3}};
constexpr VyrOption<ProjectRecord> kSmoothing[] = {
    {"OutputWireCleaning3DMode", &ProjectRecord::outputWireCleaning3D, 3},
    {"CleanTolerance", VyrLength{&ProjectRecord::cleanTolerance}, 3}};
constexpr VyrOption<ProjectRecord> kFaces[] = {{"NbCoveredFaces", &ProjectRecord::nbFaces, 4}};
constexpr VyrOption<ProjectRecord> kTail[] = {{"RemoveArtefacts", &ProjectRecord::removeArtefacts, 6},
                                              {"ExtrapolationMode", &ProjectRecord::extrapolation, 7},
                                              {"SimplificationMode", &ProjectRecord::simplifies, 7}};

// The parts of the table that a record has, by what the earlier ones say.
template <class Part>
void ForOptionsOfWires(const ProjectRecord& record, Part part) {
  // Load fills the record while it goes through the parts, so each condition must come after the
  // part that sets its field. WriteInput uses the same function, which keeps both orders equal.
  part(kKind);
  if (!record.isWireOnShell) return;
  part(kWires);
  if (record.newSmoothing) part(kSmoothing);
}

VyrMathDirection GetDirection(const VyrMathVector& vector) {
  // A zero vector cannot give a direction, so the x axis takes its place. Load calls this even for
  // a record without a direction, but then passes null to the maker.
  return vector.SquareNorm() == 0 ? VyrMathDirection(1, 0, 0) : VyrMathDirection(vector);
}

using Maker = VyrHybProject*(VyrGeoFactory*, VyrTopData*, VyrBody*, VyrBody*, VyrMathDirection*);

// Smoothed wires need a tool that only another library has.
Maker* FindMaker(const ProjectRecord& record) {
  // The looked-up address can be null, and Load then gives up.
  return record.newSmoothing ? VyrGetFunctionAddress<Maker>(nullptr, "CreateTopProjectSimplif") : &VyrCreateTopProject;
}

}  // namespace

void VyrExtHybProject::RequireDefinitionOfInputAndOutputObjects() {
  // Body, support, domain to project and support domain are declared in the order in which Load
  // takes them back. The domains are declared only if chosen, and the flags tell Load which ones
  // to expect.
  for (VyrBody* const body : {bodyToProject_, support_}) AddInputBody(body, VyrTopCheckJournalInputObject);
  for (VyrDomain* const domain : {domainToProject_, domainSupport_}) {
    if (domain) AddInputObject(domain, VyrTopCheckJournalInputObject);
  }
  VyrExtHybOperatorImp::RequireDefinitionOfInputAndOutputObjects();
}

void VyrExtHybProject::SetInputsToReportChecker() {
  for (VyrBody* const body : {bodyToProject_, support_}) {
    GetReportChecker()->AddInputBody(body, VyrTopCheckJournalInputObject);
    // The checker gets both bodies in any case. The copy into the target body is reported only if
    // there is an external report and a target body to name in it.
    if (!GetExternalReport() || !GetTargetBody()) continue;
    GetExternalReport()->ReportCopy(VyrKroJournal::CopyOfOtherBody, body, GetTargetBody());
  }
}

void VyrExtHybProject::WriteInput(VyrKroStream& stream) {
  Redefinition();
  VyrExtTopOperator::WriteInput(stream);
  VyrRecordWriter writer(stream, kProjectVersion);
  stream.OpenFactoryForWrite(GetFactory());

  ProjectRecord record;
  // Both fields get the same value. Load gives one to SetTolerance and the other to the smoothing
  // parameters.
  record.tolerance = record.cleanTolerance = GetTolerance();
  record.flags = (bodyToProject_ ? kHasBody : 0) | (support_ ? kHasSupport : 0) |
                 (domainToProject_ ? kHasDomainToProject : 0) | (domainSupport_ ? kHasDomainSupport : 0) |
                 (coveredFaces_.Size() ? kHasFaces : 0) | (direction_ ? kHasDirection : 0);
  // Any context other than PROJECTION and POSAGE is written as 0.
  record.context = context_ == PROJECTION || context_ == POSAGE ? static_cast<short>(context_) : 0;
  record.suppressFlattenDomain = suppressFlattenDomainMode_;
  // Tells a missing limit from a set one. The 0 put into maxDistance for a missing limit does not
  // reach the stream, since kMaxDistance is left out then.
  record.hasMaxDistance = maxDistance_.has_value();
  record.maxDistance = maxDistance_.value_or(0);
  // The operator id decides here whether the options of wires are written at all.
  record.isWireOnShell = *GetOperatorId() == VyrOperatorId_ProjectWireOnShell;
  record.smartContext = static_cast<short>(smartContext_);
  record.newSmoothing = newSmoothing_;
  record.outputWireCleaning3D = outputWireCleaning3DMode_;
  record.nbFaces = static_cast<short>(coveredFaces_.Size());
  record.removeArtefacts = static_cast<short>(removeArtefacts_);
  record.extrapolation = extrapolationMode_;
  record.simplifies = simplificationMode_ != 0;

  // From here on the order must match Load: head, direction, options, maximum distance, options of
  // wires, faces, tail. A part moved on one side only would make the later ones misread.
  writer.Write(record, kHead);
  if (direction_) stream.WriteVector(*direction_, "Direction");
  writer.Write(record, kProjectOptions);
  if (maxDistance_) writer.Write(record, kMaxDistance);
  ForOptionsOfWires(record, [&](const auto& part) { writer.Write(record, part); });
  if (coveredFaces_.Size()) {
    writer.Write(record, kFaces);
    VyrListPtrVyrGeometry faces;
    for (VyrFace* const face : coveredFaces_) faces.Append(face);
    stream.WriteLinkedObjects(faces, "CoveredFaces");
  }
  writer.Write(record, kTail);
  stream.CloseFactoryForWrite(GetFactory());
}

VyrHybProject* VyrExtHybProject::Load(VyrKroStream& stream, short, short) {
  VyrRecordReader reader(stream, kProjectVersion);
  ProjectRecord record;
  // The same version test guards the closing call further down, so opening and closing stay
  // paired.
  if (reader.GetVersion() >= 4) stream.OpenFactoryForRead(reader.GetFactory());
  reader.Read(record, kHead);
  VyrMathVector vector;
  const bool hasDirection = record.flags & kHasDirection;
  if (hasDirection) reader.Expect(stream.ReadVector(vector, "Direction"));
  reader.Read(record, kProjectOptions);
  if (record.hasMaxDistance) reader.Read(record, kMaxDistance);
  ForOptionsOfWires(record, [&](const auto& part) { reader.Read(record, part); });
  VyrListPtrVyrFace faces;
  if (reader.GetVersion() >= 4 && record.flags & kHasFaces) {
    reader.Read(record, kFaces);
    VyrListPtrVyrGeometry objects;
    // The loop below indexes the objects up to nbFaces, so there must be at least that many. More
    // are accepted, and the surplus is ignored.
    reader.Expect(stream.ReadLinkedObjects(objects, "CoveredFaces") && objects.Size() >= record.nbFaces);
    for (int i = 1; reader.IsSound() && i <= record.nbFaces; ++i) {
      faces.Append(VyrAs<VyrFace>(objects[i]));
      // An object that is not a face fails here, and the loop ends through IsSound.
      reader.Expect(faces[i]);
    }
  }
  reader.Read(record, kTail);
  if (reader.GetVersion() >= 4) stream.CloseFactoryForRead(reader.GetFactory());

  // The objects are handed out one after the other, so these calls must keep their order. Asking
  // for a domain whose flag is not set would take an object that is not there or belongs to a
  // later call.
  auto* const body = reader.TakeConsulted<VyrBody>();
  auto* const support = reader.TakeConsulted<VyrBody>();
  VyrDomain* const domain = record.flags & kHasDomainToProject ? reader.TakeConsulted<VyrDomain>() : nullptr;
  VyrDomain* const domainSupport = record.flags & kHasDomainSupport ? reader.TakeConsulted<VyrDomain>() : nullptr;
  Maker* const make = FindMaker(record);
  // The checks made while reading are only evaluated here, before any value is used to make an
  // operator.
  if (!reader.IsSound() || !make) return reader.GiveUp();

  VyrMathDirection direction = GetDirection(vector);
  // The pointer owns the new operator until Finish takes it over, so an error thrown by one of the
  // setters below also destroys it.
  std::unique_ptr<VyrHybProject> front(
      make(reader.GetFactory(), reader.GetTopData(), body, support, hasDirection ? &direction : nullptr));
  if (!front) return reader.GiveUp();
  // The cast is not checked at run time: each maker has to give a front whose extension is of this
  // class.
  auto& extension = static_cast<VyrExtHybProject&>(*front->GetExtensible());
  if (record.newSmoothing) {
    SetSimplifyToolParameters(front.get(), record.cleanTolerance, record.newSmoothing, record.outputWireCleaning3D);
  }
  extension.SetContext(static_cast<VyrHybProjectionContext>(record.context));
  extension.SetTolerance(record.tolerance);
  extension.SetSuppressFlattenDomainMode(record.suppressFlattenDomain);
  // Throws for a value outside 0 to 2, so a record with a 3 ends here with an error.
  extension.SetSmartContext(record.smartContext);
  extension.SetRemoveArtefacts(record.removeArtefacts);
  extension.SetExtrapolationMode(record.extrapolation);
  extension.SetSimplificationMode(record.simplifies);
  extension.SetDomainToProject(domain);
  extension.SetDomainSupport(domainSupport);
  // Called only for a recorded limit, because any call sets one: a distance of 0 would be raised
  // to the resolution and restrict the projection. The faces need their own test, since
  // SetCoveredFaces throws on an empty list.
  if (record.hasMaxDistance) extension.SetMaxDistanceValue(record.maxDistance);
  if (faces.Size()) extension.SetCoveredFaces(faces);
  return reader.Finish(std::move(front));
}

// ---- Dump

namespace {

auto GetTag(const VyrGeometry* object) {
  return object ? object->GetPersistentTag() : 0;
}

}  // namespace

// A scenario that makes and runs the same projection.
void VyrExtHybProject::Dump(VyrKroOutput& out) {
  VyrExtTopOperator::Dump(out);
  // Stays empty for an unknown context, and the scenario then has no function name after the
  // equals sign. The smart variant exists only for PROJECTION.
  const char* maker = "";
  out << " ProjectContext = ";
  if (context_ == PROJECTION) {
    out << "PROJECTION\n";
    maker = smartContext_ ? "CreateSmartProjectOp" : "CreateProjection";
  } else if (context_ == POSAGE) {
    out << "POSAGE, Tol = " << GetTolerance() << "\n";
    maker = "CreatePose";
  } else {
    out << "UNKNOWNCONTEXT\n";
  }

  out << R"(
//--------------------------------------------------
if ( S = Manager->CreateRqlScenario( "XXX", "XXX.NKro" ) )
//--------------------------------------------------
{
  START_Yrk;

)"
      << "  VyrBody *Wire = S->GetBodyFromTag(" << GetTag(bodyToProject_) << ");\n"
      << "  VyrBody *Shell = S->GetBodyFromTag(" << GetTag(support_) << ");\n\n"
      << "  VyrBody *Result = S->GetBodyFromTag(" << GetTag(GetTargetBody()) << ");\n"
      << R"(
  // ------------
  // Result attendu
  YrkRqlResultBody aResult;
  aResult.SetExpectedResult(Result);
  // aResult.SetResolution(0.01); //factory resolution is too low
  S->SetExpectedResult(&aResult);

  // ------------
  // Projection
)";
  if (direction_) {
    out << "  VyrMathDirection iDir(" << direction_->GetX() << "," << direction_->GetY() << "," << direction_->GetZ()
        << ");\n";
  }
  out << "  Operator = " << maker << "(Manager, Wire, Shell, " << (direction_ ? " &iDir);" : " NULL);") << "\n\n"
      << "  if (Operator != NULL)\n  {\n";
  DumpOptions(out);
  out << R"(  }

  // -----------------------

  S->SetYrkRqlOperator(Operator);
  Manager->Run(S);
  delete Operator;
  END_Yrk;
}
)";
}

void VyrExtHybProject::DumpOptions(VyrKroOutput& out) {
  // Options that are not set are left out of the scenario, which then relies on the defaults of
  // the operator it makes.
  if (domainToProject_) {
    out << "  \tVyrDomain* DomainToProject = (VyrDomain*) S->GetFromTag(" << GetTag(domainToProject_) << ");\n"
        << "  \tOperator->SetFirstDomain(DomainToProject);\n\n";
  }
  if (domainSupport_) {
    out << "  \tVyrDomain* DomainSupport = (VyrDomain*) S->GetFromTag(" << GetTag(domainSupport_) << ");\n"
        << "  \tOperator->SetSecondDomain(DomainSupport);\n\n";
  }
  if (maxDistance_) {
    // The scenario needs two calls here, one to switch the limit on and one for its value.
    out << "  \tOperator->SetMaxDistanceMode( 1 );\n  \tOperator->SetMaxDistanceValue( " << *maxDistance_ << " );\n\n";
  }
  if (coveredFaces_.Size()) {
    out << "  \tVyrLISTP(VyrFace) FacesList; \n  \tVyrFace * CurFace = (VyrFace*) 0;\n";
    for (const VyrFace* const face : coveredFaces_) {
      out << "  \tCurFace = (VyrFace*) S->GetFromTag(" << GetTag(face) << ");\n  \tFacesList.Append(CurFace);\n";
    }
    out << "  \tOperator->SetCoveredFacMode(1);\n  \tOperator->SetCoveredFaces(FacesList);\n\n";
  }
  const auto writeSetter = [&](const char* setter, auto value) {
    out << "  \tOperator->" << setter << "(" << value << ");\n";
  };
  if (removeArtefacts_) writeSetter("SetRemoveArtefacts", removeArtefacts_);
  if (suppressFlattenDomainMode_) writeSetter("SetSuppressFlattenDomainMode", suppressFlattenDomainMode_);
  if (newSmoothing_) {
    writeSetter("SetNewSmoothing", newSmoothing_);
    writeSetter("SetOutputWire3DCleaning", outputWireCleaning3DMode_);
    writeSetter("SetTolerance", GetTolerance());
  }
  // A tolerance that does not exceed the resolution is left out, except with smoothing, where it
  // has already been written above.
  if (GetTolerance() > GetFactory()->GetResolution()) writeSetter("SetTolerance", GetTolerance());
  const short level = GetKroLevel(GetSoftwareConfiguration(), "");
  // Without a configuration no level is written, and with one only a level below GetHqtKroLevel.
  if (GetSoftwareConfiguration() && level < GetHqtKroLevel()) writeSetter("SetLevelToReplay", level);
  if (context_ == PROJECTION && smartContext_) writeSetter("SetNear", smartContext_);
}

// ---- Polyhedral inputs

unsigned char VyrExtHybProject::Is_PolyInputs_Allowed() {
  // A chosen domain rules out polyhedral inputs, as the polyhedral operators are given whole
  // bodies. Points are allowed without a further condition, wires need a direction or an infinite
  // planar support, and higher dimensions are refused.
  if (domainToProject_ || domainSupport_ || !bodyToProject_) return 0;
  const int dimension = bodyToProject_->GetDimension();
  if (dimension != 1) return dimension == 0;
  return direction_ || VyrTopBodyTools::GetInfinitePlanarBodySurface(support_);
}

unsigned char VyrExtHybProject::Is_MixedPolyExactInputs_Allowed() {
  if (domainToProject_ || domainSupport_ || !bodyToProject_ || !support_) return 0;
  const auto isLinear = [this](VyrBody* body) {
    return VyrTopBodyTools::IsBodyPolyLinearCompliant(GetSoftwareConfiguration(), body);
  };
  // With a polyhedral support and an exact body to project, points pass and wires pass only if
  // they are linear.
  if (VyrTopTools::IsAKroPolyhedralTopology(support_) && VyrTopTools::IsAKroExactTopology(bodyToProject_)) {
    const int dimension = bodyToProject_->GetDimension();
    return dimension == 0 || (dimension == 1 && isLinear(bodyToProject_));
  }
  // The opposite case looks at the exact support instead: a surface must be an infinite plane, a
  // wire must be linear, and other dimensions are refused.
  if (VyrTopTools::IsAKroExactTopology(support_) && VyrTopTools::IsAKroPolyhedralTopology(bodyToProject_)) {
    const int dimension = support_->GetDimension();
    if (dimension == 2) return VyrTopBodyTools::GetInfinitePlanarBodySurface(support_) != nullptr;
    return dimension == 1 && isLinear(support_);
  }
  return 0;
}

int VyrExtHybProject::RunPolyOperator() {
  RefuseAfterRun();
  // Missing inputs give 1 here, while RunSteps returns 0 for them.
  if (!GetTopOperator() || !GetFactory() || !bodyToProject_ || !support_) return 1;
  // Covered faces and the suppress mode are not passed to the polyhedral operator below, so a run
  // with them may go to the exact one instead.
  if (CountsForPolyhedral(IsCoveredFacesActive() || GetSuppressFlattenDomainMode())) return RunAsExact();
  // Declared outside the functions because the first one sets it and the last one reads the
  // results through it. It does not own the operator; the returned unique_ptr does. The domains
  // and distances read at the end are what GetDistance looks up first.
  VyrPolyProjectOper* poly = nullptr;
  return RunDelegate(
      [&](VyrTopData& data) -> std::unique_ptr<VyrTopOperator> {
        poly = direction_ ? VyrCreatePolyDirectionalProjectionTopOper(GetFactory(), &data, bodyToProject_, support_,
                                                                      direction_.get())
                          : VyrCreatePolyNormalProjectionTopOper(GetFactory(), &data, bodyToProject_, support_);
        if (!poly) return nullptr;
        poly->SetLyingOnMode(1);
        poly->SetDistComputation(1);
        poly->EnablePlanarModeling();
        // With polyhedral bodies it holds at all levels.
        poly->SetMaxDistanceValue(context_ != POSAGE && maxDistance_ ? *maxDistance_ : GetReach());
        // These three options are passed on only for a directional projection; for a normal one
        // extrapolationMode_ and smartContext_ have no effect here.
        if (direction_) {
          poly->SetOriginalOriMode(1);
          poly->SetExtrapolationMode(extrapolationMode_ != 0);
          poly->SetNearestMode(smartContext_ != 0);
        }
        poly->SetConversionToExactResult(0);
        return std::unique_ptr<VyrTopOperator>(poly);
      },
      IsJournalRequested(), [&] { poly->GetResultDomainsAndDistances(resultDomains_, domainDistances_); });
}

namespace {
// All three names lead to the same loader. Whether a record is of a wire on a shell is read from
// the record itself and not taken from the name that was called.
constexpr auto* kLoadProject = &VyrLoadAs<VyrExtHybProject::Load>;
const VyrEntryPoint loadProjectVxOnShell(kVyrLibraryName, "VyrLoadProjectVxOnShell", kLoadProject);
const VyrEntryPoint loadProjectVxOnWire(kVyrLibraryName, "VyrLoadProjectVxOnWire", kLoadProject);
const VyrEntryPoint loadProjectWireOnShell(kVyrLibraryName, "VyrLoadProjectWireOnShell", kLoadProject);
}  // namespace
