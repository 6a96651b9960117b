/*
 * Writes the inputs of a flexible operator to a stream and rebuilds the operator from such a
 * record. Objects and values travel apart: RequireDefinitionOfInputAndOutputObjects declares the
 * geometry, WriteInput streams counts, flags and numbers, and the reader pairs them again by
 * position. LoadFlexiblePlus first fills PlusOptions and PlusInputs and checks the counts against
 * the objects, and only then creates the operator and feeds it through its setters. The order of
 * the lists must therefore agree in the declaring, writing and reading code, and a change to one
 * needs the same change in the others.
 */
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
#include "VyrSurface.h"
#include "VyrTopFlexiblePlus.h"
#include "VyrTopFlexiblePlusImp.h"
#include "VyrTopFlexiblePlusLoc.h"
#include "VyrTransfoManager.h"
#include "VyrVertex.h"

// Record and replay.

namespace {
// Given to both the reader and the writer. ReadModes also asks the reader for the version of the
// record, since older records hold fewer values.
constexpr short kPlusVersion = 18;

// Adds the list lengths to the operator's own options, so that one kind of table can describe
// both. The lengths exist only while a record is read or written.
struct PlusOptions : VyrFlexiblePlusOptions {
  int nbFaces = 0, nbFaceTransfos = 0, nbFaceNumbers = 0, nbEdges = 0, nbEdgeTransfos = 0, nbEdgeNumbers = 0;
  int nbSurfaceFaces = 0, nbSurfaces = 0, nbDomains = 0, nbOrientations = 0, nbTangentEdges = 0;
  int nbVertices = 0, nbVertexTransfos = 0, nbPoints = 0;
  int nbCurveEdges = 0, nbCurves = 0, nbStarts = 0, nbEnds = 0, nbBorderEdges = 0;
  int nbLaydownEdges = 0, nbLaydownCurves = 0, nbLaydownLimits = 0, nbVanishingFaces = 0, nbVanishingEdges = 0;
  int nbAdjFaceChanges = 0, nbEdgeFolds = 0, nbVertexFolds = 0, nbFoldOrientations = 0;
};

// The values of single cells stand between the tables.
constexpr VyrOption<PlusOptions> kMovedFaces[] = {{"InputFacesSize", &PlusOptions::nbFaces},
                                                  {"InputTransFacSize", &PlusOptions::nbFaceTransfos},
                                                  {"InputNumTrFacSize", &PlusOptions::nbFaceNumbers}};
// InputNumTrEdgSize does double duty: zero means that the edges were given one by one, anything
// else that they came in sets and that a set number follows for each edge.
constexpr VyrOption<PlusOptions> kMovedEdges[] = {{"FreezeBody", &PlusOptions::freezeBody},
                                                  {"InputEdgesSize", &PlusOptions::nbEdges, 2},
                                                  {"InputTransEdgSize", &PlusOptions::nbEdgeTransfos, 2},
                                                  {"InputNumTrEdgSize", &PlusOptions::nbEdgeNumbers, 17}};
// The same tables serve reading and writing, so their entries and the order of these entries fix
// the layout of the stream on both sides.
constexpr VyrOption<PlusOptions> kNewSurfaces[] = {{"CheckResultMode", &PlusOptions::checkResultMode, 3},
                                                   {"OldFacesSize", &PlusOptions::nbSurfaceFaces, 4},
                                                   {"FacSurfsSize", &PlusOptions::nbSurfaces, 4},
                                                   {"SurDomSize", &PlusOptions::nbDomains, 4},
                                                   {"SurOriSize", &PlusOptions::nbOrientations, 4}};
constexpr VyrOption<PlusOptions> kTangentEdges[] = {{"CanoTgtEdgsSize", &PlusOptions::nbTangentEdges, 5}};
constexpr VyrOption<PlusOptions> kVertices[] = {{"InputVtxsSize", &PlusOptions::nbVertices, 8},
                                                {"InputTransVtxSize", &PlusOptions::nbVertexTransfos, 8}};
constexpr VyrOption<PlusOptions> kPoints[] = {{"MPointVtxsSize", &PlusOptions::nbPoints, 9}};
// The counts of start and end points equal the count of curves even where a curve has no such
// point; flags after this table tell which points exist.
constexpr VyrOption<PlusOptions> kCurves[] = {{"CreateErrorBody", &PlusOptions::createErrorBody, 10},
                                              {"AATICR", &PlusOptions::keepsRejectedResult, 18},
                                              {"MeanDim", &PlusOptions::meanDim, 18},
                                              {"", VyrLength<PlusOptions>{&PlusOptions::gapCreationTolerance}, 11},
                                              {"LevelCRT", &PlusOptions::levelCRT, 12},
                                              {"EdgWithECrvsSize", &PlusOptions::nbCurveEdges, 12},
                                              {"InputECrvsSize", &PlusOptions::nbCurves, 12},
                                              {"StPoecsSize", &PlusOptions::nbStarts, 12},
                                              {"EnPoecsSize", &PlusOptions::nbEnds, 12}};
constexpr VyrOption<PlusOptions> kLaydowns[] = {{"LayTrBrdrEdgsSize", &PlusOptions::nbBorderEdges, 12},
                                                {"LaydownEdgsSize", &PlusOptions::nbLaydownEdges, 12},
                                                {"LaydownCrvsSize", &PlusOptions::nbLaydownCurves, 12},
                                                {"LaydownLimsSize", &PlusOptions::nbLaydownLimits, 12}};
constexpr VyrOption<PlusOptions> kTopologyChanges[] = {
    {"VanishFacsSize", &PlusOptions::nbVanishingFaces, 13}, {"VanishEdgsSize", &PlusOptions::nbVanishingEdges, 13},
    {"AdjChgEdgsSize", &PlusOptions::nbAdjFaceChanges, 13}, {"ToInflEdgsSize", &PlusOptions::nbEdgeFolds, 14},
    {"ToInflVtxsSize", &PlusOptions::nbVertexFolds, 14},    {"InflatOrisSize", &PlusOptions::nbFoldOrientations, 15}};

// Holds the decoded input until the whole record has been checked, so a broken record never
// reaches an operator half applied.
struct PlusInputs : VyrTopHealInputs {
  std::vector<VyrFlexibleSet<VyrFace>> faceSets;
  std::vector<VyrFlexibleSet<VyrEdge>> edgeSets;
  std::vector<VyrFlexibleVertexTransfo> vertexTransfos;
  std::vector<VyrFlexibleVertexPoint> newPoints;
  std::vector<short> foldOrientations;
  VyrListPtrVyrEdge borderEdges;
};

// Cells with the numbers of their sets, which never fall; without numbers each cell is a set.
template <class Cell>
void ReadSets(VyrRecordReader& record, int nbCells, int nbSets, int nbNumbers,
              std::vector<VyrFlexibleSet<Cell>>& sets) {
  VyrCellValues values(record);
  const VyrListPtr<Cell> cells = record.TakeAllConsulted<Cell>(nbCells);
  // The number of sets is bounded by the number of cells before it is used as a size, so a damaged
  // count cannot ask for a huge vector. Without numbers there must be as many sets as cells.
  if (!record.Expect(nbSets >= 0 && nbSets <= cells.Size() && (nbNumbers ? nbNumbers : nbSets) == cells.Size())) return;
  sets.resize(nbSets);
  // All transformations stand before the first set number, so the sets are created first and
  // filled with cells afterwards.
  for (VyrFlexibleSet<Cell>& set : sets) set.transfo = values.ReadTransformation();
  int last = 0;
  for (int i = 1; i <= cells.Size(); ++i) {
    const int number = nbNumbers ? values.ReadLong() : i;
    // Numbers start at 1 and stay or rise by one. For five cells 1 1 2 3 3 gives sets of two, one
    // and two cells, while 1 1 3 is refused because set 2 would be empty. The lower bound catches
    // a leading 0, which would otherwise equal the starting value of last.
    if (!record.Expect((number == last || number == last + 1) && number >= 1 && number <= nbSets)) return;
    sets[number - 1].cells.Append(cells[i]);
    last = number;
  }
  // Catches sets left without cells at the end, such as numbers 1 1 2 with three sets announced.
  record.Expect(last == nbSets);
}

// Runs after ReadSets, because the cells of each set tell how many modes to read. Records before
// version 7 hold no modes; zeros are filled in, so modes and cells still have equal length, as
// TakeModes demands.
template <class Cell>
void ReadModes(VyrRecordReader& record, std::vector<VyrFlexibleSet<Cell>>& sets) {
  VyrCellValues values(record);
  for (VyrFlexibleSet<Cell>& set : sets) {
    for (int i = 0; i < set.cells.Size(); ++i) set.modes.Append(record.GetVersion() >= 7 ? values.ReadLong() : 0);
  }
}

// Reads in the order in which WriteInput writes. Objects come from the record's list of consulted
// objects and values from the stream, so the two kinds advance independently, but each must keep
// its own order.
void ReadMovedCells(VyrRecordReader& record, PlusOptions& options, PlusInputs& inputs) {
  VyrCellValues values(record);
  record.Read(options, kMovedFaces);
  // Faces, unlike edges, are always written with set numbers, so the two counts must agree.
  record.Expect(options.nbFaceNumbers == options.nbFaces);
  ReadSets(record, options.nbFaces, options.nbFaceTransfos, options.nbFaceNumbers, inputs.faceSets);
  record.Read(options, kMovedEdges);
  ReadSets(record, options.nbEdges, options.nbEdgeTransfos, options.nbEdgeNumbers, inputs.edgeSets);
  record.Read(options, kNewSurfaces);
  record.Expect(options.nbSurfaceFaces == options.nbSurfaces && options.nbSurfaces == options.nbDomains &&
                options.nbSurfaces == options.nbOrientations);
  const auto faces = record.TakeAllConsulted<VyrFace>(options.nbSurfaceFaces);
  const auto surfaces = record.TakeAllConsulted<VyrSurface>(options.nbSurfaces);
  // The surfaces are taken before this loop because reading limits needs the surface they belong
  // to. The soundness test comes first in the condition, so lists of unequal length are not
  // indexed.
  for (int i = 1; record.IsSound() && i <= faces.Size(); ++i) {
    inputs.newSurfaces.push_back({faces[i], surfaces[i], values.ReadLimits(surfaces[i])});
  }
  // Orientations follow as a block after all the limits, hence a second pass over the same
  // entries.
  for (VyrTopHealNewSurface& given : inputs.newSurfaces) {
    given.orientation = values.ReadShort();
    record.Expect(given.orientation == 1 || given.orientation == -1);
  }
  record.Read(options, kTangentEdges);
  inputs.tangentEdges = record.TakeAllConsulted<VyrEdge>(options.nbTangentEdges);
  // The modes of faces and edges stand here, well after their cells, and not beside the set
  // numbers.
  ReadModes(record, inputs.faceSets);
  ReadModes(record, inputs.edgeSets);
  record.Read(options, kVertices);
  record.Expect(options.nbVertices == options.nbVertexTransfos);
  for (VyrVertex* const vertex : record.TakeAllConsulted<VyrVertex>(options.nbVertices)) {
    inputs.vertexTransfos.push_back({vertex, values.ReadTransformation()});
  }
  // All transformations come first and then all modes, so the two cannot be read in one loop. The
  // points below follow the same pattern.
  for (VyrFlexibleVertexTransfo& given : inputs.vertexTransfos) given.mode = values.ReadLong();
  record.Read(options, kPoints);
  for (VyrVertex* const vertex : record.TakeAllConsulted<VyrVertex>(options.nbPoints)) {
    VyrFlexibleVertexPoint& given = inputs.newPoints.emplace_back();
    given.vertex = vertex;
    given.point = values.ReadPoint();
  }
  for (VyrFlexibleVertexPoint& given : inputs.newPoints) given.mode = values.ReadLong();
}

// Curves come with optional end points. The flags are read first, since they decide how many point
// objects may be taken from the consulted list.
void ReadCurves(VyrRecordReader& record, PlusOptions& options, PlusInputs& inputs) {
  VyrCellValues values(record);
  record.Read(options, kCurves);
  record.Expect(options.nbCurveEdges == options.nbCurves && options.nbCurves == options.nbStarts &&
                options.nbCurves == options.nbEnds);
  const auto edges = record.TakeAllConsulted<VyrEdge>(options.nbCurveEdges);
  const auto curves = record.TakeAllConsulted<VyrEdgeCurve>(options.nbCurves);
  // From here on edges and curves are indexed side by side, which needs the equal counts checked
  // above.
  if (!record.IsSound()) return;
  // The flags for all starts come before those for all ends. With two curves, places 0 and 1 are
  // the starts and places 2 and 3 the ends.
  std::vector<bool> hasPoint(2 * edges.Size());
  for (std::size_t i = 0; i < hasPoint.size(); ++i) hasPoint[i] = values.ReadFlag();
  for (int i = 1; i <= edges.Size(); ++i) {
    VyrTopHealResCurve& given = inputs.resCurves.emplace_back();
    given.edge = edges[i];
    given.curve = curves[i];
    if (hasPoint[i - 1]) given.start = record.TakeConsulted<VyrPointOnEdgeCurve>();
  }
  // The end points need their own loop because they were declared after all the start points.
  // Taking both in one loop would swap points between curves.
  for (int i = 0; i < edges.Size(); ++i) {
    if (hasPoint[edges.Size() + i]) inputs.resCurves[i].end = record.TakeConsulted<VyrPointOnEdgeCurve>();
  }
  record.Read(options, kLaydowns);
  record.Expect(options.nbLaydownEdges == options.nbLaydownCurves && options.nbLaydownEdges == options.nbLaydownLimits);
  inputs.borderEdges = record.TakeAllConsulted<VyrEdge>(options.nbBorderEdges);
  const auto laydownEdges = record.TakeAllConsulted<VyrEdge>(options.nbLaydownEdges);
  const auto laydownCurves = record.TakeAllConsulted<VyrCurve>(options.nbLaydownCurves);
  // As with the surfaces, the curve must be at hand before its limits can be read.
  for (int i = 1; record.IsSound() && i <= laydownEdges.Size(); ++i) {
    inputs.laydowns.push_back({laydownEdges[i], laydownCurves[i], values.ReadLimits(laydownCurves[i])});
  }
}

// Feeds the values through the operator's public setters, so the checks and the layout bookkeeping
// run as they did for the first caller. The edge calls must be of the same kind as then, because
// edgeLayout_ depends on which setter was used.
void Apply(PlusInputs& inputs, VyrTopFlexiblePlusImp& flexible, bool edgesComeInSets) {
  for (auto& set : inputs.faceSets) flexible.SetFacesTransfo(set.cells, set.transfo, &set.modes);
  for (auto& set : inputs.edgeSets) {
    if (edgesComeInSets) {
      flexible.SetEdgesTransfo(set.cells, set.transfo, &set.modes);
    } else {
      // ReadSets gave each edge a set of its own when there were no numbers, so the first cell and
      // mode are the whole set.
      flexible.SetEdgeTransfo(set.cells[1], set.transfo, set.modes[1]);
    }
  }
  for (const VyrTopHealNewSurface& given : inputs.newSurfaces) {
    flexible.SetFaceSurface(given.face, given.surface, &*given.limits, static_cast<short>(given.orientation));
  }
  for (VyrEdge* const edge : inputs.tangentEdges) flexible.SetCanoTgtEdge(edge);
  for (const auto& given : inputs.vertexTransfos) flexible.SetVertexTransfo(given.vertex, given.transfo, given.mode);
  for (const auto& given : inputs.newPoints) flexible.SetVertexPoint(given.vertex, given.point, given.mode);
  for (const auto& given : inputs.resCurves) flexible.SetResCurve(given.edge, given.curve, given.start, given.end);
  for (VyrEdge* const edge : inputs.borderEdges) flexible.SetLayTrBrdrEdge(edge);
  for (const auto& given : inputs.laydowns) flexible.SetLaydownEdge(given.edge, given.curve, given.limits);
}

// The setters without an argument can only switch something, so each is called just when the
// recorded value asks for it. A level of -1 means that none was set and is passed over.
void Apply(const PlusOptions& options, VyrTopFlexiblePlusImp& flexible) {
  if (options.levelCRT != -1) flexible.SetCRTLevel(options.levelCRT);
  if (!options.freezeBody) flexible.SetFreezeOff();
  flexible.SetCheckResultMode(options.checkResultMode);
  if (options.createErrorBody) flexible.SetCreateErrorBody();
  if (options.keepsRejectedResult) flexible.SetAATICR();
  if (options.meanDim) flexible.SetMeanDimension();
  if (options.gapCreationTolerance > 0) flexible.SetGapCreationTol(options.gapCreationTolerance);
}

// Vanishing and opening cells, the last of the recorded objects, list by list.
void GiveTopologyChanges(VyrRecordReader& record, const PlusOptions& options, const std::vector<short>& orientations,
                         VyrTopFlexiblePlusImp& flexible) {
  const auto takeEdges = [&](int count) { return record.TakeAllConsulted<VyrEdge>(count); };
  const auto takeFaces = [&](int count) { return record.TakeAllConsulted<VyrFace>(count); };
  for (VyrFace* const face : takeFaces(options.nbVanishingFaces)) flexible.VanishFace(face);
  for (VyrEdge* const edge : takeEdges(options.nbVanishingEdges)) flexible.VanishEdge(edge);
  const auto changedEdges = takeEdges(options.nbAdjFaceChanges);
  // Objects are taken list by list: all edges, then all old faces, then all new faces. The order
  // of these calls is the order of declaration and must not change.
  const auto oldFaces = takeFaces(options.nbAdjFaceChanges), newFaces = takeFaces(options.nbAdjFaceChanges);
  const int nbFolds = options.nbEdgeFolds;
  const auto edges = takeEdges(nbFolds);
  const auto faces = takeFaces(nbFolds);
  const auto edges1 = takeEdges(nbFolds);
  const auto faces1 = takeFaces(nbFolds);
  const auto edges2 = takeEdges(nbFolds);
  const auto faces2 = takeFaces(nbFolds);
  // The loops below index several lists with one counter, so they run only if every list could be
  // taken in full.
  if (!record.IsSound()) return;
  for (int i = 1; i <= changedEdges.Size(); ++i) flexible.ChangeAdjFace(changedEdges[i], oldFaces[i], newFaces[i]);
  for (int i = 1; i <= nbFolds; ++i) {
    // Orientations exist for all edge folds or for none, which LoadFlexiblePlus has checked, so an
    // empty list selects the call without one.
    if (orientations.empty()) {
      flexible.InflateEdge(edges[i], faces[i], edges1[i], faces1[i], edges2[i], faces2[i]);
    } else {
      flexible.InflateEdge(edges[i], faces[i], orientations[i - 1], edges1[i], faces1[i], edges2[i], faces2[i]);
    }
  }
  // The second edge and face of a vertex may be null.
  const VyrListPtrVyrGeometry& objects = record.GetConsulted();
  const int nbVertices = options.nbVertexFolds;
  // These folds are found by counting back from the end, as five lists of equal length. With 40
  // objects and two folds, the vertices are at 31 and 32, their first edges at 33 and 34, first
  // faces at 35 and 36, second edges at 37 and 38, second faces at 39 and 40.
  for (int i = objects.Size() - 5 * nbVertices + 1; i <= objects.Size() - 4 * nbVertices; ++i) {
    flexible.InflateVertex(VyrAs<VyrVertex>(objects[i]), VyrAs<VyrEdge>(objects[i + nbVertices]),
                           VyrAs<VyrFace>(objects[i + 2 * nbVertices]), VyrAs<VyrEdge>(objects[i + 3 * nbVertices]),
                           VyrAs<VyrFace>(objects[i + 4 * nbVertices]));
  }
}

// Decodes and checks first, builds afterwards: the operator does not exist until the record has
// proved sound.
VyrKroOperator* LoadFlexiblePlus(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, kPlusVersion);
  VyrCellValues values(record);
  PlusOptions options;
  PlusInputs inputs;
  VyrBody* const body = record.TakeInput<VyrBody>();
  ReadMovedCells(record, options, inputs);
  ReadCurves(record, options, inputs);
  record.Read(options, kTopologyChanges);
  record.Expect(options.nbFoldOrientations == 0 || options.nbFoldOrientations == options.nbEdgeFolds);
  for (int i = 0; record.IsSound() && i < options.nbFoldOrientations; ++i) {
    inputs.foldOrientations.push_back(values.ReadShort());
  }
  // A wide sum, because the counts come from the stream and could overflow an int when added or
  // multiplied.
  long long nbObjects = 0;
  for (const int count :
       {options.nbFaces, options.nbEdges, options.nbSurfaceFaces, options.nbSurfaces, options.nbTangentEdges,
        options.nbVertices, options.nbPoints, options.nbCurveEdges, options.nbCurves, options.nbBorderEdges,
        options.nbLaydownEdges, options.nbLaydownCurves, options.nbVanishingFaces, options.nbVanishingEdges}) {
    nbObjects += count;
  }
  // Only points that are present were declared as objects, so they are counted from the curves and
  // not from the recorded counts.
  for (const VyrTopHealResCurve& given : inputs.resCurves) {
    nbObjects += (given.start != nullptr) + (given.end != nullptr);
  }
  // An adjacency change brings three objects, an edge fold six and a vertex fold five, where null
  // ones count too.
  nbObjects += 3LL * options.nbAdjFaceChanges + 6LL * options.nbEdgeFolds + 5LL * options.nbVertexFolds;
  // GiveTopologyChanges finds the vertex folds from the end of the list, so one object too many or
  // too few would shift them all. The exact match rules this out.
  record.Expect(options.nbVertexFolds >= 0 && record.GetInputs().Size() == 1 &&
                record.GetConsulted().Size() == nbObjects);
  if (!record.IsSound()) return record.GiveUp();
  // Having nothing to move only prints a message; the replay goes on.
  if (options.nbFaces + options.nbEdges + options.nbVertices + options.nbPoints == 0 && options.levelCRT < 0) {
    VyrKroOutput::GetOut() << "\n\n\nPAS D ENTREE: PAS NORMAL!!!\n\n\n";
  }
  std::unique_ptr<VyrTopFlexiblePlus> flexible(
      VyrCreateFlexiblePlusOperator(record.GetFactory(), record.GetTopData(), body));
  VyrTopFlexiblePlusImp& implementation = *flexible->GetImplementation();
  Apply(inputs, implementation, options.nbEdgeNumbers != 0);
  // Takes the remaining consulted objects, so it has to follow ReadMovedCells and ReadCurves,
  // which took the earlier ones.
  GiveTopologyChanges(record, options, inputs.foldOrientations, implementation);
  Apply(options, implementation);
  return record.Finish(std::move(flexible));
}

// The loader has internal linkage, so code elsewhere cannot name it directly; this entry ties it
// to a string name.
const VyrEntryPoint loadFlexiblePlus(kVyrLibraryName, "VyrLoadFlexiblePlus", &LoadFlexiblePlus);

template <class Set>
int CountCells(const std::vector<Set>& sets) {
  int count = 0;
  for (const Set& set : sets) count += set.cells.Size();
  return count;
}

// Writes the number of its set for each cell, counted from 1, so sets of two, one and two cells
// give 1 1 2 3 3. A set without cells would leave a gap that ReadSets refuses.
template <class Set>
void WriteNumbers(VyrKroStream& stream, const std::vector<Set>& sets) {
  for (std::size_t i = 0; i < sets.size(); ++i) {
    for (int k = 0; k < sets[i].cells.Size(); ++k) stream.WriteLong(static_cast<int>(i) + 1);
  }
}

// One mode per cell with no count of its own, so each set must hold as many modes as cells or the
// reader loses its place.
template <class Set>
void WriteModes(VyrKroStream& stream, const std::vector<Set>& sets) {
  for (const Set& set : sets) {
    for (const int mode : set.modes) stream.WriteLong(mode);
  }
}
}  // namespace

// Each call creates a new factory object, and no pointer to it is kept here.
VyrExtKroReplay* VyrTopFlexiblePlusImp::IsRecordable(short& major, short& minor) {
  major = minor = 1;
  return new VyrQuillonLightFactory;
}

// Declares the geometry in the order in which the reader takes it. The order of the calls is part
// of the record format.
void VyrTopFlexiblePlusImp::RequireDefinitionOfInputAndOutputObjects() {
  const auto declareAll = [this](const auto& objects) {
    for (VyrGeometry* const object : objects) AddInputObject(object, VyrTopCheckJournalInputObject);
  };
  // Goes member by member, not record by record: all the faces, then all the surfaces. The comma
  // fold runs from left to right, so the members keep the order of the arguments. Null pointers
  // are passed on as well.
  const auto declareFrom = [this](const auto& records, auto... members) {
    const auto declare = [&](auto member) {
      for (const auto& record : records) AddInputObject(record.*member, VyrTopCheckJournalInputObject);
    };
    (declare(members), ...);
  };
  // Leaves out null pointers, which is possible only because WriteInput writes a flag for each
  // point. The vertex folds have no such flags and must keep their empty places, so they go
  // through declareFrom.
  const auto declareGiven = [this](const auto& records, auto member) {
    for (const auto& record : records) {
      if (record.*member) AddInputObject(record.*member, VyrTopCheckJournalInputObject);
    }
  };
  using EdgeFold = VyrTopHealEdgeFold;
  using VertexFold = VyrTopHealVertexFold;
  AddInputBody(body_, VyrTopCheckJournalInputBody);
  for (const VyrFlexibleSet<VyrFace>& set : faceSets_) declareAll(set.cells);
  for (const VyrFlexibleSet<VyrEdge>& set : edgeSets_) declareAll(set.cells);
  declareFrom(given_.newSurfaces, &VyrTopHealNewSurface::face, &VyrTopHealNewSurface::surface);
  declareAll(given_.tangentEdges);
  declareFrom(vertexTransfos_, &VyrFlexibleVertexTransfo::vertex);
  declareFrom(newPoints_, &VyrFlexibleVertexPoint::vertex);
  declareFrom(given_.resCurves, &VyrTopHealResCurve::edge, &VyrTopHealResCurve::curve);
  declareGiven(given_.resCurves, &VyrTopHealResCurve::start);
  declareGiven(given_.resCurves, &VyrTopHealResCurve::end);
  declareAll(borderBlocEdges_);
  declareFrom(given_.laydowns, &VyrTopHealLaydown::edge, &VyrTopHealLaydown::curve);
  declareAll(given_.vanishingFaces);
  declareAll(given_.vanishingEdges);
  declareFrom(given_.adjFaceChanges, &VyrTopHealAdjFaceChange::edge, &VyrTopHealAdjFaceChange::oldFace,
              &VyrTopHealAdjFaceChange::newFace);
  declareFrom(given_.edgeFolds, &EdgeFold::edge, &EdgeFold::face, &EdgeFold::edge1, &EdgeFold::face1, &EdgeFold::edge2,
              &EdgeFold::face2);
  declareFrom(given_.vertexFolds, &VertexFold::vertex, &VertexFold::edge1, &VertexFold::face1, &VertexFold::edge2,
              &VertexFold::face2);
  VyrExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

void VyrTopFlexiblePlusImp::WriteInput(VyrKroStream& stream) {
  VyrExtTopOperator::WriteInput(stream);
  const auto count = [](const auto& records) { return static_cast<int>(records.size()); };
  // Edges that were given one by one are replayed so.
  const bool writesEdgeSets = edgesComeInSets_ && edgeLayout_ != kSingleEdges;
  PlusOptions options{options_};
  options.nbFaces = options.nbFaceNumbers = CountCells(faceSets_);
  options.nbFaceTransfos = count(faceSets_);
  options.nbEdges = CountCells(edgeSets_);
  options.nbEdgeTransfos = count(edgeSets_);
  // With zero here ReadSets expects one transformation per edge, so the sets must then hold a
  // single edge each.
  options.nbEdgeNumbers = writesEdgeSets ? options.nbEdges : 0;
  options.nbSurfaceFaces = options.nbSurfaces = options.nbDomains = options.nbOrientations = count(given_.newSurfaces);
  options.nbTangentEdges = given_.tangentEdges.Size();
  options.nbVertices = options.nbVertexTransfos = count(vertexTransfos_);
  options.nbPoints = count(newPoints_);
  options.nbCurveEdges = options.nbCurves = options.nbStarts = options.nbEnds = count(given_.resCurves);
  options.nbBorderEdges = borderBlocEdges_.Size();
  options.nbLaydownEdges = options.nbLaydownCurves = options.nbLaydownLimits = count(given_.laydowns);
  options.nbVanishingFaces = given_.vanishingFaces.Size();
  options.nbVanishingEdges = given_.vanishingEdges.Size();
  options.nbAdjFaceChanges = count(given_.adjFaceChanges);
  options.nbEdgeFolds = count(given_.edgeFolds);
  options.nbVertexFolds = count(given_.vertexFolds);
  options.nbFoldOrientations = foldOrientations_.Size();

  VyrRecordWriter record(stream, kPlusVersion);
  record.Write(options, kMovedFaces);
  for (const auto& set : faceSets_) stream.WriteTransformation(set.transfo);
  WriteNumbers(stream, faceSets_);
  record.Write(options, kMovedEdges);
  for (const auto& set : edgeSets_) stream.WriteTransformation(set.transfo);
  if (writesEdgeSets) WriteNumbers(stream, edgeSets_);
  record.Write(options, kNewSurfaces);
  // The limits are dereferenced without a test, so each new surface must have them by now.
  for (const VyrTopHealNewSurface& given : given_.newSurfaces) stream.WriteSurLimits(*given.limits);
  for (const VyrTopHealNewSurface& given : given_.newSurfaces) stream.WriteShort(static_cast<short>(given.orientation));
  record.Write(options, kTangentEdges);
  WriteModes(stream, faceSets_);
  WriteModes(stream, edgeSets_);
  record.Write(options, kVertices);
  for (const VyrFlexibleVertexTransfo& given : vertexTransfos_) stream.WriteTransformation(given.transfo);
  for (const VyrFlexibleVertexTransfo& given : vertexTransfos_) stream.WriteLong(given.mode);
  record.Write(options, kPoints);
  for (const VyrFlexibleVertexPoint& given : newPoints_) stream.WritePoint(given.point);
  for (const VyrFlexibleVertexPoint& given : newPoints_) stream.WriteLong(given.mode);
  record.Write(options, kCurves);
  // Only the presence of the points is streamed; the points themselves are among the declared
  // objects. The starts come first as a block, as ReadCurves expects.
  for (const VyrTopHealResCurve& given : given_.resCurves) stream.WriteBoolean(given.start != nullptr);
  for (const VyrTopHealResCurve& given : given_.resCurves) stream.WriteBoolean(given.end != nullptr);
  record.Write(options, kLaydowns);
  for (const VyrTopHealLaydown& given : given_.laydowns) stream.WriteCrvLimits(given.limits);
  record.Write(options, kTopologyChanges);
  // Closes the record. The count written in the table above is zero if the edge folds were given
  // without orientations.
  for (const int orientation : foldOrientations_) stream.WriteShort(static_cast<short>(orientation));
}
