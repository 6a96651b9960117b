/*
 * Stores a healing in a record and builds an operator from it again.
 * RequireDefinitionOfInputAndOutputObjects declares the objects, WriteInput writes counts, options
 * and points, and LoadHealing reads them back and hands the objects to a new operator. Both
 * directions share the option tables below, and the order of tables, points and objects must be
 * the same on both sides. IsRecordable keeps runs with settings the record does not cover away
 * from this path, and Dump prints the input as text.
 */
#include "VyrBody.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrEdge.h"
#include "VyrEntryPoint.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroOutput.h"
#include "VyrLibraryName.h"
#include "VyrQuillonLightFactory.h"
#include "VyrRecordReader.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopHealOperator.h"
#include "VyrTopOpDump.h"
#include "VyrVertex.h"

// Record, replay and dump of the healing.

namespace {
// How many objects of each kind the record names.
struct Counts {
  // The record stores objects as one sequence without marks between the kinds, so these counts are
  // what tells LoadHealing where one kind ends and the next begins.
  int nbScarEdges = 0, nbFrozenEdges = 0, nbScarVertices = 0, nbFlexSurfs = 0;
  int nbPointVertices = 0, nbTargetPoints = 0, nbInitialPoints = 0;
  int nbOldSurfs = 0, nbOldFaces = 0, nbFaceSurfs = 0;
  // True unless reading changes it, in which case LoadHealing takes no shell from the objects.
  bool shellIsGiven = true;
};

// In the order of the record. Pairs of target and initial points stand before the last two.
constexpr VyrOption<Counts> kGivenCells[] = {{"ScarEdgesSize", &Counts::nbScarEdges},
                                             {"FrozEdgesSize", &Counts::nbFrozenEdges},
                                             {"ScarVerticesSize", &Counts::nbScarVertices}};
// WriteInput and LoadHealing both go through this table. The three counts for target points carry
// the same number, and LoadHealing relies on that.
constexpr VyrOption<Counts> kGivenPoints[] = {{"ShellIsGiven", &Counts::shellIsGiven, 6},
                                              {"FlexSurfsSize", &Counts::nbFlexSurfs, 6},
                                              {"VtxWithTPsSize", &Counts::nbPointVertices, 6},
                                              {"InputTPsSize", &Counts::nbTargetPoints, 6},
                                              {"OrigMPsSize", &Counts::nbInitialPoints, 6}};
constexpr VyrOption<Counts> kGivenSurfaces[] = {{"OldSurfsSize", &Counts::nbOldSurfs, 7},
                                                {"OldFacesSize", &Counts::nbOldFaces, 7},
                                                {"FacSurfsSize", &Counts::nbFaceSurfs, 7}};
// Prints the reason and no more; refusing the record is done by IsRecordable, which returns null
// after the call.
void Refuse(const char* what) {
  VyrKroOutput::GetOut() << "\nKroReplay not allowed for VyrTopHealOperator with these " << what
                         << "\n\nPlease use KroReplay of one of the higher level caller\n";
}

// Copies the options as a whole, then calls the setters for the freeze, the sketcher and the
// trigger gaps instead of relying on the copied values alone. A full journal is kept only together
// with a global healing.
void Apply(const VyrTopHealOptions& options, double resolution, VyrTopHealOpeImp& healing) {
  VyrTopHealOptions& own = healing.GetOptions();
  own = options;
  own.fullJournal = options.globalHealing && options.fullJournal;
  if (!options.freezeBody) healing.SetFreezeOff();
  if (options.sketcherMode) healing.Set3DSketcherMode();
  // The resolution itself is the default.
  own.vertexTriggerGap = own.edgeTriggerGap = resolution;
  // The gaps were reset to the resolution just above, and a recorded value counts as chosen only
  // when it is more than one per cent greater. With a resolution of 0.001, a gap of 0.002 goes
  // through the setter, while 0.001 leaves the default.
  if (options.vertexTriggerGap > 1.01 * resolution) healing.SetVertexGapTriggerValue(options.vertexTriggerGap);
  if (options.edgeTriggerGap > 1.01 * resolution) healing.SetEdgeGapTriggerValue(options.edgeTriggerGap);
}

// Reads in the very order of WriteInput, then takes the objects in the order of their declaration.
// Failed expectations are collected in the reader, and the counts are compared with the objects
// present before an operator is created.
VyrKroOperator* LoadHealing(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, kVyrTopHealRecordVersion);
  Counts counts;
  VyrTopHealOptions options;
  options.fullJournal = true;  // unless the record tells it
  record.Read(counts, kGivenCells);
  record.Read(options, kVyrTopHealOptions);
  record.Read(counts, kGivenPoints);
  const int nbPoints = counts.nbPointVertices;
  // WriteInput stores one size three times, so differing counts mean a damaged record. The number
  // is also held between 0 and the count of consulted objects, since each point needs a vertex
  // among them. Counts of 3, 3 and 3 with five objects pass; 3, 2 and 3 do not.
  record.Expect(nbPoints == counts.nbTargetPoints && nbPoints == counts.nbInitialPoints && nbPoints >= 0 &&
                nbPoints <= record.GetConsulted().Size());
  // The vectors get their size only if the record is sound so far; otherwise they stay empty and
  // the loop reads no points.
  std::vector<VyrMathPoint> targets(record.IsSound() ? nbPoints : 0), initials(targets.size());
  for (std::size_t i = 0; i < targets.size(); ++i) {
    record.Expect(stream.ReadPoint(targets[i]) && stream.ReadPoint(initials[i]));
  }
  record.Read(counts, kGivenSurfaces);
  record.Read(options, kVyrTopHealFurtherOptions);

  // The body is the one input object; everything after it is consulted. Each call goes on where
  // the last one stopped, so changing the order of these lines would give cells to the wrong list.
  auto* const body = record.TakeInput<VyrBody>();
  VyrShell* const shell = counts.shellIsGiven ? record.TakeConsulted<VyrShell>() : nullptr;
  // A healing without a shell makes sense for all shells or in sketcher mode; elsewhere it spoils
  // the record.
  record.Expect(shell || options.allShells || options.sketcherMode);
  const auto scarEdges = record.TakeAllConsulted<VyrEdge>(counts.nbScarEdges);
  const auto frozenEdges = record.TakeAllConsulted<VyrEdge>(counts.nbFrozenEdges);
  const auto scarVertices = record.TakeAllConsulted<VyrVertex>(counts.nbScarVertices);
  const auto flexSurfs = record.TakeAllConsulted<VyrSurface>(counts.nbFlexSurfs);
  const auto pointVertices = record.TakeAllConsulted<VyrVertex>(nbPoints);
  const auto oldSurfs = record.TakeAllConsulted<VyrSurface>(counts.nbOldSurfs);
  const auto oldFaces = record.TakeAllConsulted<VyrFace>(counts.nbOldFaces);
  const auto faceSurfs = record.TakeAllConsulted<VyrSurface>(counts.nbFaceSurfs);
  // Everything taken has to add up to what the record holds, so that no object is missing or left
  // over. A shell, two scar edges and one flexible surface need exactly four consulted objects.
  const int nbObjects = (shell != nullptr) + scarEdges.Size() + frozenEdges.Size() + scarVertices.Size() +
                        flexSurfs.Size() + pointVertices.Size() + oldSurfs.Size() + oldFaces.Size() + faceSurfs.Size();
  if (!record.Expect(nbObjects == record.GetConsulted().Size())) return record.GiveUp();

  VyrTopData* const topData = record.GetTopData();
  // A healing of all shells is created without a shell, which is also what CheckOptions demands of
  // it. The unique_ptr owns the operator until Finish takes it over.
  std::unique_ptr<VyrTopHealOperator> op(options.allShells
                                             ? VyrCreateTopHealOperator(record.GetFactory(), topData, body)
                                             : VyrCreateTopHealOperator(record.GetFactory(), topData, body, shell));
  VyrTopHealOpeImp& healing = *op->GetImplementation();
  Apply(options, record.GetFactory()->GetTolerance().GetResolution(), healing);
  for (VyrEdge* const edge : scarEdges) healing.AddScarEdge(edge);
  for (VyrEdge* const edge : frozenEdges) healing.AddFrozenEdge(edge);
  for (VyrVertex* const vertex : scarVertices) healing.AddScarVertex(vertex);
  for (std::size_t i = 0; i < targets.size(); ++i) {
    // The vectors count from 0 and the list of vertices from 1, hence the shift: targets[0]
    // belongs to pointVertices[1].
    healing.SetTargetPoint(pointVertices[static_cast<int>(i) + 1], targets[i], initials[i]);
  }
  // Old surfaces are passed along only as partners of flexible ones, through the form of the
  // setter that takes both lists.
  if (flexSurfs.Size() && oldSurfs.Size()) {
    healing.SetFlexibleSurfaces(flexSurfs, oldSurfs);
  } else if (flexSurfs.Size()) {
    healing.SetFlexibleSurfaces(flexSurfs);
  }
  if (faceSurfs.Size()) {
    // The record has neither limits nor orientations for the new surfaces. The setter wants a list
    // of each, so they are given one entry per face and not filled any further.
    VyrListPtrVyrSurLimits limits;
    VyrRawCollint orientations;
    limits.Size(oldFaces.Size());
    orientations.Size(oldFaces.Size());
    healing.SetNewSurfsOfFaces(oldFaces, faceSurfs, limits, orientations);
  }
  return record.Finish(std::move(op));
}

// Its construction, when the library's static objects are set up, registers LoadHealing under this
// name. Nothing in this code calls LoadHealing directly.
const VyrEntryPoint load(kVyrLibraryName, "VyrLoadTopHeal", &LoadHealing);
}  // namespace

// The callers of a flexible run record themselves.
VyrExtKroReplay* VyrTopHealOpeImp::IsRecordable(short& major, short& minor) {
  // The version numbers are set even when the answer is null. A healing without any of the options
  // and inputs below gets a new factory; otherwise a message names the group that stands in the
  // way, and options go first when both do.
  major = minor = 1;
  const bool hasOptions = options_.flexibleMode || options_.sketcherMode || modes_.simplifiesEdges ||
                          modes_.simplifiesFaces || modes_.replacesFrontier || modes_.simplifiesInputFaces ||
                          modes_.laydownIsSet || modes_.simplificationMode != 0 || modes_.reportsGaps;
  const bool hasInputs = !inputs_.resCurves.empty() || inputs_.tangentEdges.Size() ||
                         inputs_.isoParametricEdges.Size() || inputs_.fixedTangentEdges.Size() ||
                         modes_.gapCreationTolerance > 0 || modes_.errorDiagnosisLevel != 0 || modes_.crt != 0;
  if (!hasOptions && !hasInputs) return new VyrQuillonLightFactory;
  Refuse(hasOptions ? "options" : "inputs");
  return nullptr;
}

// The order of declaration is the order in which LoadHealing takes the objects: shell, scar edges,
// frozen edges, scar vertices, flexible surfaces, vertices of target points, old surfaces, faces
// and their surfaces. A new kind has to be added at the same place in both, with a count of its
// own.
void VyrTopHealOpeImp::RequireDefinitionOfInputAndOutputObjects() {
  const auto declare = [this](const auto& cells) {
    for (VyrGeometry* const cell : cells) AddInputObject(cell, VyrTopCheckJournalInputObject);
  };
  AddInputBody(body_, VyrTopCheckJournalInputBody);
  if (shell_) AddInputObject(shell_, VyrTopCheckJournalInputObject);
  declare(named_.scarEdges);
  declare(named_.frozenEdges);
  declare(named_.scarVertices);
  declare(inputs_.flexibleSurfaces);
  for (const VyrTopHealTargetPoint& point : inputs_.targetPoints)
    AddInputObject(point.vertex, VyrTopCheckJournalInputObject);
  declare(inputs_.oldSurfaces);
  for (const VyrTopHealNewSurface& given : inputs_.newSurfaces)
    AddInputObject(given.face, VyrTopCheckJournalInputObject);
  // A second loop over the same entries, because LoadHealing takes all faces before the surfaces.
  // One loop for both would mix the two kinds in the sequence.
  for (const VyrTopHealNewSurface& given : inputs_.newSurfaces)
    AddInputObject(given.surface, VyrTopCheckJournalInputObject);
  VyrExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

void VyrTopHealOpeImp::WriteInput(VyrKroStream& stream) {
  // The base class writes its part first; what follows is the part that LoadHealing reads through
  // its VyrRecordReader.
  VyrExtTopOperator::WriteInput(stream);
  Counts counts;
  counts.nbScarEdges = named_.scarEdges.Size();
  counts.nbFrozenEdges = named_.frozenEdges.Size();
  counts.nbScarVertices = named_.scarVertices.Size();
  counts.nbFlexSurfs = inputs_.flexibleSurfaces.Size();
  // Each target point has one vertex, one target and one initial point, so a single size serves
  // for the three counts.
  counts.nbPointVertices = counts.nbTargetPoints = counts.nbInitialPoints =
      static_cast<int>(inputs_.targetPoints.size());
  counts.nbOldSurfs = inputs_.oldSurfaces.Size();
  counts.nbOldFaces = counts.nbFaceSurfs = static_cast<int>(inputs_.newSurfaces.size());
  counts.shellIsGiven = shell_ != nullptr;

  VyrRecordWriter record(stream, kVyrTopHealRecordVersion);
  record.Write(counts, kGivenCells);
  record.Write(options_, kVyrTopHealOptions);
  record.Write(counts, kGivenPoints);
  // The points stand between two tables, each target directly followed by its initial point.
  // LoadHealing reads them in the same pairs, after learning their number from the table before.
  for (const VyrTopHealTargetPoint& point : inputs_.targetPoints) {
    stream.WritePoint(point.point);
    stream.WritePoint(point.initialPoint);
  }
  record.Write(counts, kGivenSurfaces);
  record.Write(options_, kVyrTopHealFurtherOptions);
}

// Writes the input for a reader, not for replay. A missing shell, body or listed object appears as
// tag 0, so an incomplete operator can be dumped too.
void VyrTopHealOpeImp::Dump(VyrKroOutput& out) {
  const auto writeTags = [&out](const char* label, const auto& objects) {
    out << label;
    for (const VyrGeometry* const object : objects) out << (object ? object->GetTag() : 0) << " ";
    out << "\n";
  };
  // Puts the number of cells before their tags by splitting the bracket between two labels: two
  // scar edges with the tags 14 and 15 give "- Scar Edges (2): 14 15".
  const auto writeCells = [&](const char* label, const auto& cells) {
    out << label << cells.Size();
    writeTags("): ", cells);
  };
  const auto writeFlag = [&out](const char* label, bool flag) { out << label << VyrGetFlagText(flag) << "\n"; };
  out << "Operator VyrTopHeal\n";
  VyrExtTopOperator::Dump(out);
  out << "- Shell : " << (shell_ ? shell_->GetTag() : 0) << "\n- Part  : " << (body_ ? body_->GetTag() : 0) << "\n";
  writeCells("- Scar Edges (", named_.scarEdges);
  writeCells("- Frozen Edges (", named_.frozenEdges);
  writeCells("- Scar Vertices (", named_.scarVertices);
  writeFlag("- GlobalHealing   : ", options_.globalHealing);
  // These two flags matter in a global healing only; Apply, too, drops the full journal without
  // one.
  if (options_.globalHealing) {
    writeFlag("- FullJournal     : ", options_.fullJournal);
    writeFlag("- AllShells       : ", options_.allShells);
  }
  writeFlag("- FreezeBody      : ", options_.freezeBody);
  writeFlag("- KeepFPC         : ", options_.keepFPC);
  writeFlag("- HealFreeBorders : ", options_.healFreeBorders);
  writeFlag("- HealEdgesOnly   : ", options_.healEdgesOnly);
  writeFlag("- STEPMode        : ", options_.stepMode);
  writeFlag("- SASMode         : ", options_.sasMode);
  writeFlag("- 3DSketcherMode  : ", options_.sketcherMode);
  writeFlag("- FlexibleMode    : ", options_.flexibleMode);
  writeTags("- Flexible Surfs : ", inputs_.flexibleSurfaces);
  writeTags("- Old Surfs : ", inputs_.oldSurfaces);
  out << "- Vtx avec TPs : ";
  for (const VyrTopHealTargetPoint& point : inputs_.targetPoints) out << point.vertex->GetTag() << " ";
  out << "\n- _EdgTriggerGap = " << options_.edgeTriggerGap << "\n- _VtxTriggerGap = " << options_.vertexTriggerGap
      << "\n";
  // Printed only when it exceeds the resolution by more than one per cent, the same margin that
  // Apply uses for the trigger gaps.
  if (modes_.gapCreationTolerance > 1.01 * resolution_)
    out << "- _GapCreationTol = " << modes_.gapCreationTolerance << "\n";
  if (options_.surfaceExtrapolationLevel > 0)
    out << "- SurfExtrLevel   = " << options_.surfaceExtrapolationLevel << "\n";
}
