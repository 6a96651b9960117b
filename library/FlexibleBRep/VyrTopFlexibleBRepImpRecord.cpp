/*
 * Writes the operator's input to a stream, reads it back to replay the run, and prints it as text.
 * A record holds cells and geometry, which RequireDefinitionOfInputAndOutputObjects declares in a
 * fixed order, and values, which WriteInput sends out as tables of options with the values of
 * single cells between them. LoadFlexibleBRep takes both back in the same order into Inputs and
 * Options, tests the counts, and then feeds a new operator through its setters. Declaring, writing
 * and reading have to change together, and a new value needs a new version so that older records
 * can still be read.
 */
#include "FlexibleUtilities.h"
#include "VyrBody.h"
#include "VyrCellValues.h"
#include "VyrCreateFlexibleOperators.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEntryPoint.h"
#include "VyrFace.h"
#include "VyrKroOutput.h"
#include "VyrLibraryName.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrQuillonLightFactory.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"
#include "VyrSurface.h"
#include "VyrTopFlexibleBRep.h"
#include "VyrTopFlexibleBRepImp.h"
#include "VyrTopOpDump.h"
#include "VyrVertex.h"

// Record, replay and dump.

namespace {
// Matches the highest version in the tables. A new field takes the next number here and in its
// row, so that older records are read without it.
constexpr short kFlexibleVersion = 26;

// The counts exist for the record alone: WriteInput derives them from the lists, and the reader
// uses them to know how many cells to take. The defaults of 0 matter for older records, which lack
// some of the rows: the lists belonging to those have to stay empty.
struct Options : VyrFlexibleBRepOptions {
  int nbOldSurfs = 0, nbNewSurfs = 0, nbTargetVertices = 0, nbTargetPoints = 0, nbFaces = 0, nbFaceSurfs = 0;
  int nbEdges = 0, nbCurves = 0, nbStarts = 0, nbEnds = 0;
  int nbFaceLimits = 0, nbFaceOrientations = 0, nbCurveLimits = 0, nbCurveOrientations = 0;
  int nbTangentEdges = 0, nbIsoParametricEdges = 0, nbEdgesMoveOnly = 0;
  int nbLaydownEdges = 0, nbLaydownCurves = 0, nbLaydownLimits = 0;
  int nbTransfoVertices = 0, nbTransfoPoints = 0, nbBorderVertices = 0;
  bool hasWorkingBody = false;
  short formerIsoLevel = -1;
};

// The values of single cells stand between the tables.
constexpr VyrOption<Options> kSurfaces[] = {
    {"OldSurfsSize", &Options::nbOldSurfs},         {"NewSurfsSize", &Options::nbNewSurfs},
    {"FreezeBody", &Options::freezeBody},           {"3DSketcherMode", &Options::sketcherMode},
    {"LTarVtxSize", &Options::nbTargetVertices, 2}, {"LTarPtsSize", &Options::nbTargetPoints, 2}};
// The number after the member is the version from which the value is in a record, as the test of
// GetVersion for 6 below shows. Writer and reader share these tables, so a row that moves changes
// both, and records already written no longer fit.
constexpr VyrOption<Options> kFacesAndEdges[] = {{"OldFacesSize", &Options::nbFaces, 3},
                                                 {"FacSurfsSize", &Options::nbFaceSurfs, 3},
                                                 {"CheckResultMode", &Options::checkResultMode, 4},
                                                 {"EdgWithECrvsSize", &Options::nbEdges, 5},
                                                 {"InputECrvsSize", &Options::nbCurves, 5},
                                                 {"StPoecsSize", &Options::nbStarts, 5},
                                                 {"EnPoecsSize", &Options::nbEnds, 5}};
constexpr VyrOption<Options> kFaceLimits[] = {{"SurDomSize", &Options::nbFaceLimits, 6},
                                              {"SurOriSize", &Options::nbFaceOrientations, 6}};
constexpr VyrOption<Options> kCurveLimits[] = {{"CrvDomSize", &Options::nbCurveLimits, 6},
                                               {"CrvOriSize", &Options::nbCurveOrientations, 6}};
// IsoLevel occurs twice. A record of version 10 carries it too, but that value goes to
// formerIsoLevel, which Apply does not hand on; from 13 it sets isoParametricLevel.
constexpr VyrOption<Options> kModes[] = {
    {"SimplifEdgeMode", &Options::simplifEdgeMode, 7},     {"CanoTgtEdgs", &Options::nbTangentEdges, 8},
    {"AccessCheckedRes", &Options::accessCheckedRes, 9},   {"IsoLevel", &Options::formerIsoLevel, 10, 10},
    {"IsoparCrvEdgs", &Options::nbIsoParametricEdges, 11}, {"SimplifFaceMode", &Options::simplifFaceMode, 12},
    {"IsoLevel", &Options::isoParametricLevel, 13},        {"", VyrLength<Options>{&Options::gapCreationTolerance}, 14},
    {"EdgesMoveOnly", &Options::nbEdgesMoveOnly, 15},      {"", &Options::hasWorkingBody, 16},
    {"JFollowEdges", &Options::followsEdges, 17},          {"ReplaceFrontier", &Options::replaceFrontier, 17},
    {"LaydownEdgsSize", &Options::nbLaydownEdges, 18},     {"LaydownCrvsSize", &Options::nbLaydownCurves, 18},
    {"LaydownLimsSize", &Options::nbLaydownLimits, 18}};
constexpr VyrOption<Options> kTransfoPoints[] = {{"", &Options::errorDiagnosisLevel, 19},
                                                 {"LaydownSmooth", &Options::laydownSmooth, 20},
                                                 {"LTfoVtxSize", &Options::nbTransfoVertices, 21},
                                                 {"LTfoPtsSize", &Options::nbTransfoPoints, 21}};
constexpr VyrOption<Options> kBorderPoints[] = {{"LBdrVtxSize", &Options::nbBorderVertices, 22}};
constexpr VyrOption<Options> kLastModes[] = {{"WireMode", &Options::wireMode, 23},
                                             {"CreateErrorBody", &Options::createErrorBody, 24},
                                             {"LevelCRT", &Options::crt, 25},
                                             {"ConfusionCase", &Options::confusionCase, 26}};

// What the record gives for single cells, before there is an operator for it.
struct Inputs : VyrTopHealInputs {
  // The bodies and edgesMoveOnly are kept beside the base, as the operator too holds them outside
  // its own VyrTopHealInputs.
  VyrBody *body = nullptr, *workingBody = nullptr;
  VyrListPtrVyrEdge edgesMoveOnly;
};

// Faces and edges with their new geometry; up to the curve limits.
void ReadNewGeometry(VyrRecordReader& record, Options& options, Inputs& inputs) {
  // values reads from the same record, so its reads and those of the tables share one position in
  // the stream; their order has to be that of WriteInput.
  VyrCellValues values(record);
  // A cell with new geometry takes up consulted objects, so a count above their number cannot be
  // true: with 3 objects, 5000 edges are refused before the loops start.
  const auto isCount = [&](int count) { return count >= 0 && count <= record.GetConsulted().Size(); };
  record.Read(options, kSurfaces);
  record.Expect(options.nbOldSurfs == options.nbNewSurfs && options.nbTargetVertices == options.nbTargetPoints);
  inputs.oldSurfaces = record.TakeAllConsulted<VyrSurface>(options.nbOldSurfs);
  inputs.flexibleSurfaces = record.TakeAllConsulted<VyrSurface>(options.nbNewSurfs);
  for (VyrVertex* const vertex : record.TakeAllConsulted<VyrVertex>(options.nbTargetVertices)) {
    // The second point stays empty, as SetTargetPoint fills it when the inputs are applied.
    inputs.targetPoints.push_back({{vertex, values.ReadPoint()}, {}});
  }
  record.Read(options, kFacesAndEdges);
  record.Expect(options.nbFaces == options.nbFaceSurfs && options.nbEdges == options.nbCurves &&
                options.nbEdges == options.nbStarts && options.nbEdges == options.nbEnds);
  const auto faces = record.TakeAllConsulted<VyrFace>(options.nbFaces);
  const auto surfaces = record.TakeAllConsulted<VyrSurface>(options.nbFaceSurfs);
  const auto edges = record.TakeAllConsulted<VyrEdge>(options.nbEdges);
  const auto curves = record.TakeAllConsulted<VyrEdgeCurve>(options.nbCurves);
  if (!record.Expect(isCount(options.nbFaces) && isCount(options.nbEdges))) return;
  std::vector<bool> hasStart(edges.Size()), hasEnd(edges.Size());
  // The start flags of the whole list come before the end flags. The vectors count from 0, the
  // lists of cells from 1, hence i - 1 below.
  for (int i = 0; i < edges.Size(); ++i) hasStart[i] = values.ReadFlag();
  for (int i = 0; i < edges.Size(); ++i) hasEnd[i] = values.ReadFlag();
  for (int i = 1; i <= edges.Size(); ++i) {
    VyrTopHealResCurve& given = inputs.resCurves.emplace_back();
    given.edge = edges[i];
    given.curve = curves[i];
    if (hasStart[i - 1]) given.start = record.TakeConsulted<VyrPointOnEdgeCurve>();
  }
  // End points are taken in a loop of their own since they were declared after the start points.
  // With both points on the first edge and just an end on the second, the objects come as S1, E1,
  // E2: the first loop takes S1, this one E1 and E2.
  for (int i = 0; i < edges.Size(); ++i) {
    if (hasEnd[i]) inputs.resCurves[i].end = record.TakeConsulted<VyrPointOnEdgeCurve>();
  }
  for (int i = 1; i <= faces.Size(); ++i) {
    VyrTopHealNewSurface& given = inputs.newSurfaces.emplace_back();
    given.face = faces[i];
    given.surface = surfaces[i];
  }
  // Older records stop here: faces then have no limits or orientation, and edges just their
  // points.
  if (record.GetVersion() < 6) return;
  record.Read(options, kFaceLimits);
  // The values that follow are read one for each face, so differing counts would shift what is
  // read after them; hence the return.
  if (!record.Expect(options.nbFaceLimits == faces.Size() && options.nbFaceOrientations == faces.Size())) return;
  for (VyrTopHealNewSurface& given : inputs.newSurfaces) {
    // The flag says whether limits follow; where it is false, no limits stand in the stream for
    // that face. They are read with the surface on which they lie.
    if (values.ReadFlag()) given.limits = values.ReadLimits(given.surface);
  }
  for (VyrTopHealNewSurface& given : inputs.newSurfaces) given.orientation = values.ReadShort();
  record.Read(options, kCurveLimits);
  if (!record.Expect(options.nbCurveLimits == edges.Size() && options.nbCurveOrientations == edges.Size())) return;
  for (VyrTopHealResCurve& given : inputs.resCurves) {
    if (values.ReadFlag()) given.limits = values.ReadLimits(given.curve);
  }
  for (VyrTopHealResCurve& given : inputs.resCurves) {
    given.level = values.ReadShort();
    // The two forms of SetResCurve leave either limits with 1 or -1, or no limits with 0. Limits
    // with 0 would make the setter throw, and 1 without limits would be lost in Apply, so both
    // make the record unsound.
    record.Expect(given.limits.has_value() == (given.level != 0));
  }
}

// Further edges and vertices, with the modes among them.
void ReadFurtherCells(VyrRecordReader& record, Options& options, Inputs& inputs) {
  VyrCellValues values(record);
  record.Read(options, kModes);
  record.Expect(options.nbLaydownEdges == options.nbLaydownCurves && options.nbLaydownEdges == options.nbLaydownLimits);
  inputs.tangentEdges = record.TakeAllConsulted<VyrEdge>(options.nbTangentEdges);
  inputs.isoParametricEdges = record.TakeAllConsulted<VyrEdge>(options.nbIsoParametricEdges);
  inputs.edgesMoveOnly = record.TakeAllConsulted<VyrEdge>(options.nbEdgesMoveOnly);
  const auto laydownEdges = record.TakeAllConsulted<VyrEdge>(options.nbLaydownEdges);
  const auto laydownCurves = record.TakeAllConsulted<VyrCurve>(options.nbLaydownCurves);
  // Stops once the record is unsound, since edges, curves and limits are sure to fit together just
  // in a sound one.
  for (int i = 1; record.IsSound() && i <= laydownEdges.Size(); ++i) {
    inputs.laydowns.push_back({laydownEdges[i], laydownCurves[i], values.ReadLimits(laydownCurves[i])});
  }
  record.Read(options, kTransfoPoints);
  record.Expect(options.nbTransfoVertices == options.nbTransfoPoints);
  for (VyrVertex* const vertex : record.TakeAllConsulted<VyrVertex>(options.nbTransfoVertices)) {
    inputs.transfoPoints.push_back({vertex, values.ReadPoint()});
  }
  record.Read(options, kBorderPoints);
  for (VyrVertex* const vertex : record.TakeAllConsulted<VyrVertex>(options.nbBorderVertices)) {
    VyrTopHealBorderPoint& given = inputs.borderPoints.emplace_back();
    given.vertex = vertex;
    given.point = values.ReadPoint();
  }
  // Levels come after the points of the whole list, and transformations after the levels;
  // WriteInput uses the same three passes.
  for (VyrTopHealBorderPoint& given : inputs.borderPoints) given.level = values.ReadLong();
  // Border points are in records from 22, their transformations from 23; in a record of 22 the
  // flag is not there to be read.
  if (record.GetVersion() >= 23) {
    for (VyrTopHealBorderPoint& given : inputs.borderPoints) {
      if (values.ReadFlag()) given.transfo = values.ReadTransformation();
    }
  }
  record.Read(options, kLastModes);
}

void Apply(const Inputs& inputs, VyrTopFlexibleBRepImp& flexible) {
  // Goes through the setters and not straight into the operator's lists, so recorded input meets
  // the same tests as a caller's: a repeated face throws, a repeated surface pair is passed over.
  for (int i = 1; i <= inputs.oldSurfaces.Size(); ++i)
    flexible.ReplaceSurface(inputs.oldSurfaces[i], inputs.flexibleSurfaces[i]);
  for (const VyrTopHealNewSurface& given : inputs.newSurfaces) {
    const short orientation = static_cast<short>(given.orientation);
    // 0 means that no orientation was given; the setter would throw on it, so it becomes a null
    // pointer.
    flexible.SetNewSurface(given.face, given.surface, given.limits ? &*given.limits : nullptr,
                           orientation != 0 ? &orientation : nullptr);
  }
  for (const VyrTopHealResCurve& given : inputs.resCurves) {
    if (given.limits) {
      flexible.SetResCurve(given.edge, given.curve, &*given.limits, given.level);
    } else {
      flexible.SetResCurve(given.edge, given.curve, given.start, given.end);
    }
  }
  for (const VyrTopHealVertexPoint& given : inputs.targetPoints) flexible.SetTargetPoint(given.vertex, given.point);
  for (VyrEdge* const edge : inputs.tangentEdges) flexible.SetCanonicalTangentEdge(edge);
  for (VyrEdge* const edge : inputs.isoParametricEdges) flexible.SetIsoParametricCurve(edge);
  for (VyrEdge* const edge : inputs.edgesMoveOnly) flexible.SetEdgeMoveOnly(edge);
  for (const VyrTopHealLaydown& given : inputs.laydowns) {
    flexible.SetLaydownEdge(given.edge, given.curve, given.limits);
  }
  for (const VyrTopHealVertexPoint& given : inputs.transfoPoints) flexible.SetTransfoPoint(given.vertex, given.point);
  for (const VyrTopHealBorderPoint& given : inputs.borderPoints) {
    // A negative level becomes a large unsigned number, which the setter marks as invalid like 2
    // and above.
    flexible.SetBorderPoint(given.vertex, given.point, static_cast<unsigned int>(given.level),
                            given.transfo ? &*given.transfo : nullptr);
  }
  // The setter marks a null as invalid, so a record without a working body must not call it.
  if (inputs.workingBody) flexible.SetWorkingBody(inputs.workingBody);
}

void Apply(const Options& options, VyrTopFlexibleBRepImp& flexible) {
  // The replay notes that freezing was off instead of calling SetFreezeOff, which would also
  // change the freeze mode of the new operator.
  if (!options.freezeBody) flexible.NoteFreezeOffOfRecord();
  if (options.sketcherMode) flexible.Set3DSketcherMode();
  if (options.checkResultMode > 0) {
    flexible.SetCheckResultMode(static_cast<unsigned short>(options.checkResultMode));
  }
  flexible.SetSimplifEdgeMode(options.simplifEdgeMode);
  if (options.accessCheckedRes) flexible.SetAccessCheckedResult();
  flexible.SetSimplifFaceMode(options.simplifFaceMode);
  // Called for old records too, so the default has to be 1 or -1, the two levels the setter takes.
  flexible.SetIsoParametricLevel(options.isoParametricLevel);
  if (options.gapCreationTolerance > 0) flexible.SetGapCreationTolerance(options.gapCreationTolerance);
  if (options.followsEdges) {
    VyrKroOutput::GetOut() << "\n\nWarning: Journal for edge'following is not recorded!!";
    flexible.SetFollowEdgesJournal(nullptr);
  }
  if (options.replaceFrontier) flexible.SetReplaceFrontier();
  flexible.SetErrorDiagnosisLevel(options.errorDiagnosisLevel);
  // confusionCase has no setter of its own, so it goes along here and is handed on just when
  // laydownSmooth is on.
  if (options.laydownSmooth) flexible.LaydownAllSmoothBorderEdges(options.confusionCase);
  if (options.wireMode) flexible.SetWireMode();
  if (options.createErrorBody) flexible.SetErrorBodyRequired();
  if (options.crt != -1) flexible.SetCRT(options.crt);
}

VyrKroOperator* LoadFlexibleBRep(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, kFlexibleVersion);
  Options options;
  Inputs inputs;
  // Input bodies come in the order of their declaration: this one first, the working body after it
  // if the flag, read with kModes, says so.
  inputs.body = record.TakeInput<VyrBody>();
  ReadNewGeometry(record, options, inputs);
  ReadFurtherCells(record, options, inputs);
  if (options.hasWorkingBody) inputs.workingBody = record.TakeInput<VyrBody>();
  const int nbBodies = options.hasWorkingBody ? 2 : 1;
  // Cells with new geometry count twice, for the cell and its geometry. One face with its surface
  // and two edges with their curves give 2 * (0 + 1 + 2 + 0) = 6; if one edge has a start and an
  // end point, nbPoints is 2 and the record must hold 8.
  const int nbObjects = 2 * (options.nbOldSurfs + options.nbFaces + options.nbEdges + options.nbLaydownEdges) +
                        options.nbTargetVertices + options.nbTangentEdges + options.nbIsoParametricEdges +
                        options.nbEdgesMoveOnly + options.nbTransfoVertices + options.nbBorderVertices;
  int nbPoints = 0;
  for (const VyrTopHealResCurve& given : inputs.resCurves)
    nbPoints += (given.start != nullptr) + (given.end != nullptr);
  record.Expect(record.GetInputs().Size() == nbBodies && record.GetConsulted().Size() == nbObjects + nbPoints);
  // No operator has been built so far, so an unsound record ends here with none to clean up.
  if (!record.IsSound()) return record.GiveUp();
  // The pointer owns the operator until Finish takes it, so a setter that throws in between lets
  // it go.
  std::unique_ptr<VyrTopFlexibleBRep> flexible(
      VyrCreateFlexibleBRepOperator(record.GetFactory(), record.GetTopData(), inputs.body));
  Apply(inputs, *flexible->GetImplementation());
  Apply(options, *flexible->GetImplementation());
  return record.Finish(std::move(flexible));
}

const VyrEntryPoint loadFlexibleBRep(kVyrLibraryName, "VyrLoadFlexibleBRep", &LoadFlexibleBRep);
}  // namespace

VyrExtKroReplay* VyrTopFlexibleBRepImp::IsRecordable(short& major, short& minor) {
  major = minor = 1;
  // crt is -1 until SetCRT has set it to 100; such a run is not recorded, and null tells the
  // caller so.
  if (options_.crt < 0) return new VyrQuillonLightFactory;
  VyrKroOutput::GetOut() << "\nKroReplay not allowed for FlexibleBRep with these inputs\n"
                         << "\nPlease use KroReplay of FlexiblePlus\n";
  return nullptr;
}

void VyrTopFlexibleBRepImp::RequireDefinitionOfInputAndOutputObjects() {
  const auto declare = [this](VyrGeometry* object) {
    // Edges without a start or end point have null there. Leaving it out fits the flags that
    // WriteInput sends, which are false for the same points.
    if (object) AddInputObject(object, VyrTopCheckJournalInputObject);
  };
  const auto declareAll = [&](const auto& objects) {
    for (VyrGeometry* const object : objects) declare(object);
  };
  const auto declareFrom = [&](const auto& records, auto member) {
    for (const auto& record : records) declare(record.*member);
  };
  // The order from here on is the order in which the reader takes the objects; a line that moves
  // has to move in ReadNewGeometry or ReadFurtherCells as well.
  AddInputBody(inputBody_, VyrTopCheckJournalInputBody);
  if (workingBody_) AddInputBody(workingBody_, VyrTopCheckJournalInputBody);
  declareAll(given_.oldSurfaces);
  declareAll(given_.flexibleSurfaces);
  declareFrom(given_.targetPoints, &VyrTopHealTargetPoint::vertex);
  declareFrom(given_.newSurfaces, &VyrTopHealNewSurface::face);
  declareFrom(given_.newSurfaces, &VyrTopHealNewSurface::surface);
  declareFrom(given_.resCurves, &VyrTopHealResCurve::edge);
  declareFrom(given_.resCurves, &VyrTopHealResCurve::curve);
  declareFrom(given_.resCurves, &VyrTopHealResCurve::start);
  declareFrom(given_.resCurves, &VyrTopHealResCurve::end);
  declareAll(given_.tangentEdges);
  declareAll(given_.isoParametricEdges);
  declareAll(edgesMoveOnly_);
  declareFrom(given_.laydowns, &VyrTopHealLaydown::edge);
  declareFrom(given_.laydowns, &VyrTopHealLaydown::curve);
  declareFrom(given_.transfoPoints, &VyrTopHealVertexPoint::vertex);
  declareFrom(given_.borderPoints, &VyrTopHealBorderPoint::vertex);
  VyrExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

void VyrTopFlexibleBRepImp::WriteInput(VyrKroStream& stream) {
  VyrExtTopOperator::WriteInput(stream);
  const auto count = [](const auto& records) { return static_cast<int>(records.size()); };
  // Copies the operator's options into the base part; the counts begin at 0 and are set below.
  Options options{options_};
  // One size serves both counts, as ReplaceSurface appends to both lists together.
  options.nbOldSurfs = options.nbNewSurfs = given_.oldSurfaces.Size();
  options.nbTargetVertices = options.nbTargetPoints = count(given_.targetPoints);
  // The number of limits is that of the faces, not of the faces with limits: three faces, the
  // first of them limited, give 3 and the flags true, false, false.
  options.nbFaces = options.nbFaceSurfs = options.nbFaceLimits = options.nbFaceOrientations = count(given_.newSurfaces);
  options.nbEdges = options.nbCurves = options.nbStarts = options.nbEnds = count(given_.resCurves);
  options.nbCurveLimits = options.nbCurveOrientations = count(given_.resCurves);
  options.nbTangentEdges = given_.tangentEdges.Size();
  options.nbIsoParametricEdges = given_.isoParametricEdges.Size();
  options.nbEdgesMoveOnly = edgesMoveOnly_.Size();
  options.hasWorkingBody = workingBody_ != nullptr;
  options.nbLaydownEdges = options.nbLaydownCurves = options.nbLaydownLimits = count(given_.laydowns);
  options.nbTransfoVertices = options.nbTransfoPoints = count(given_.transfoPoints);
  options.nbBorderVertices = count(given_.borderPoints);

  VyrRecordWriter record(stream, kFlexibleVersion);
  record.Write(options, kSurfaces);
  for (const VyrTopHealTargetPoint& given : given_.targetPoints) stream.WritePoint(given.point);
  record.Write(options, kFacesAndEdges);
  for (const VyrTopHealResCurve& given : given_.resCurves) stream.WriteBoolean(given.start != nullptr);
  for (const VyrTopHealResCurve& given : given_.resCurves) stream.WriteBoolean(given.end != nullptr);
  record.Write(options, kFaceLimits);
  // A flag in front of the limits keeps the stream readable where there are none: a face with
  // limits writes true and the limits, one without just false.
  for (const VyrTopHealNewSurface& given : given_.newSurfaces) {
    stream.WriteBoolean(given.limits.has_value());
    if (given.limits) stream.WriteSurLimits(*given.limits);
  }
  for (const VyrTopHealNewSurface& given : given_.newSurfaces) stream.WriteShort(static_cast<short>(given.orientation));
  record.Write(options, kCurveLimits);
  for (const VyrTopHealResCurve& given : given_.resCurves) {
    stream.WriteBoolean(given.limits.has_value());
    if (given.limits) stream.WriteCrvLimits(*given.limits);
  }
  for (const VyrTopHealResCurve& given : given_.resCurves) stream.WriteShort(given.level);
  record.Write(options, kModes);
  // Laydown limits need no flag, as SetLaydownEdge takes them by reference and so a record cannot
  // be without them.
  for (const VyrTopHealLaydown& given : given_.laydowns) stream.WriteCrvLimits(given.limits);
  record.Write(options, kTransfoPoints);
  for (const VyrTopHealVertexPoint& given : given_.transfoPoints) stream.WritePoint(given.point);
  record.Write(options, kBorderPoints);
  for (const VyrTopHealBorderPoint& given : given_.borderPoints) stream.WritePoint(given.point);
  for (const VyrTopHealBorderPoint& given : given_.borderPoints) stream.WriteLong(given.level);
  for (const VyrTopHealBorderPoint& given : given_.borderPoints) {
    stream.WriteBoolean(given.transfo.has_value());
    if (given.transfo) stream.WriteTransformation(*given.transfo);
  }
  record.Write(options, kLastModes);
}

// ---- Dump

namespace {
void WarnOfFreezeOff(VyrKroOutput& out, const char* word) {
  out << "\n\n\n FreezeOff was once activated, but " << word << " for the replay \n"
      << " You better record the operator's caller for exact scenario reproduction\n"
      << " You may encounter crash during smartduplication for instance due to\n"
      << " invalid lifecycle management because of this 'internal' call\n\n\n\n";
}

// One line; none for an empty list.
template <class List, class Write>
void WriteLine(VyrKroOutput& out, const char* label, const List& list, Write write) {
  if (std::begin(list) == std::end(list)) return;
  out << label;
  for (const auto& entry : list) {
    // The space follows the entry, the last one too: tags 12 and 15 under the label for old
    // surfaces give "- Old Surfs : 12 15 ".
    write(entry);
    out << " ";
  }
  out << "\n";
}

void DumpBorderPoints(VyrKroOutput& out, const std::vector<VyrTopHealBorderPoint>& points) {
  if (points.empty()) return;
  out << "- Vtx avec BorderPoint : ";
  int count = 0;
  for (const VyrTopHealBorderPoint& given : points) {
    out << "\n- MathPoint associe au vertex : " << GetTagOf(given.vertex) << "  =  " << given.point.GetX() << " "
        << given.point.GetY() << " " << given.point.GetZ()
        << (given.level == 1   ? "      (Mandatory)"
            : given.level == 0 ? "      (Optional)"
                               : "      UNKNOWN             UNKNOWN");
    // Puts a rule after the 5th, the 10th and so on: 12 points get two.
    if (++count % 5 == 0) out << "\n       -  -  -  -  -  -  -  - ";
  }
  out << "\n";
}

void DumpGiven(VyrKroOutput& out, const VyrTopHealInputs& inputs, const VyrListPtrVyrEdge& edgesMoveOnly) {
  const auto writeTag = [&out](const VyrGeometry* object) { out << GetTagOf(object); };
  const auto writeVertex = [&out](const auto& given) { out << GetTagOf(given.vertex); };
  WriteLine(out, "- Old Surfs : ", inputs.oldSurfaces, writeTag);
  WriteLine(out, "- New Surfs : ", inputs.flexibleSurfaces, writeTag);
  // The faces and their surfaces are two lines in the same order, to be read by position. Face 7
  // with orientation -1 and limits is written as 7(-) _ws.
  WriteLine(out, "- Old Faces : ", inputs.newSurfaces, [&out](const VyrTopHealNewSurface& given) {
    out << GetTagOf(given.face)
        << (given.orientation == 1    ? "(+) "
            : given.orientation == -1 ? "(-) "
                                      : "")
        << (given.limits ? "_ws" : "");
  });
  WriteLine(out, "- Fac Surfs : ", inputs.newSurfaces, [&](const auto& given) { writeTag(given.surface); });
  // Words mark what was given for the curve; an edge 9 with just a start point is written as
  // E_9With StPoec.
  WriteLine(out, "- Edg avec ECrvs : ", inputs.resCurves, [&out](const VyrTopHealResCurve& given) {
    out << "E_" << GetTagOf(given.edge) << (given.start ? "With StPoec " : "") << (given.end ? "With EnPoec " : "")
        << (given.limits ? "With CrvDom " : "");
  });
  WriteLine(out, "- Edg 'MoveOnly' : ", edgesMoveOnly, writeTag);
  WriteLine(out, "- Edg avec tangence canonique : ", inputs.tangentEdges, writeTag);
  WriteLine(out, "- Edg avec report parametrage : ", inputs.isoParametricEdges, writeTag);
  if (!inputs.laydowns.empty()) {
    out << "- Edges with curve for laydown: \n";
    for (const VyrTopHealLaydown& given : inputs.laydowns) {
      out << "Edg_" << GetTagOf(given.edge) << "/LayCrv_" << GetTagOf(given.curve) << "  Limits = ["
          << given.limits.GetLow().GetParam() << " ; " << given.limits.GetHigh().GetParam() << " ]\n";
    }
    out << "\n";
  }
  WriteLine(out, "- Vtx avec TPs : ", inputs.targetPoints, writeVertex);
  WriteLine(out, "- Vtx avec Transfo : ", inputs.transfoPoints, writeVertex);
  DumpBorderPoints(out, inputs.borderPoints);
}
}  // namespace

void VyrTopFlexibleBRepImp::Dump(VyrKroOutput& out) {
  const auto writeFlag = [&out](const char* label, bool flag) { out << label << VyrGetFlagText(flag) << "\n"; };
  const auto writeIfOn = [&](const char* label, bool flag) {
    if (flag) writeFlag(label, flag);
  };
  out << "Operator VyrTopFlexibleBRep\n";
  VyrExtTopOperator::Dump(out);
  if (!options_.freezeReplayed) WarnOfFreezeOff(out, "desactivated");
  out << "- Part  : " << GetTagOf(inputBody_) << "\n";
  DumpGiven(out, given_, edgesMoveOnly_);
  writeFlag("- 3DSketcherMode  : ", options_.sketcherMode);
  out << "- CheckResultMode : " << static_cast<int>(options_.checkResultMode) << "\n";
  writeFlag("- SimplifEdgeMode : ", options_.simplifEdgeMode);
  writeFlag("- SimplifFaceMode : ", options_.simplifFaceMode);
  if (workingBody_) out << "- _ExtWorkingBody : " << GetTagOf(workingBody_) << "\n";
  writeIfOn("- JFollowEdges : ", options_.followsEdges);
  writeIfOn("- ReplaceFrontier : ", options_.replaceFrontier);
  writeIfOn("- LaydownSmooth   : ", options_.laydownSmooth);
  writeIfOn("- ConfusionCase   : ", options_.confusionCase);
  // -1 means that no level was set, so there is nothing to print.
  if (options_.crt >= 0) out << "- LevelCRT        : " << options_.crt << "\n";
  if (!options_.freezeReplayed) WarnOfFreezeOff(out, "decactivated");
}
