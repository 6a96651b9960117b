#include "VyrBody.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrEdge.h"
#include "VyrEntryPoint.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroOutput.h"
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
constexpr short kVersion = 13;

struct Options {
  int nbScarEdges = 0, nbFrozenEdges = 0, nbScarVertices = 0, nbFlexSurfs = 0;
  int nbPointVertices = 0, nbTargetPoints = 0, nbInitialPoints = 0;
  int nbOldSurfs = 0, nbOldFaces = 0, nbFaceSurfs = 0;
  bool globalHealing = false, fullJournal = true, freezeBody = true, keepFPC = false;
  bool healFreeBorders = true, healEdgesOnly = false, stepMode = false, sasMode = false;
  bool flexibleMode = false, sketcherMode = false, shellIsGiven = true, genHealMode = false, allShells = false;
  double vertexTriggerGap = -1, edgeTriggerGap = -1;
  short surfaceExtrapolationLevel = 0, frsLevel = 0;
};

// Pairs of target and initial points stand between the two tables.
constexpr VyrOption<Options> kOptions[] = {{"ScarEdgesSize", &Options::nbScarEdges},
                                           {"FrozEdgesSize", &Options::nbFrozenEdges},
                                           {"ScarVerticesSize", &Options::nbScarVertices},
                                           {"GlobalHealing", &Options::globalHealing},
                                           {"FullJournal", &Options::fullJournal, 11},
                                           {"FreezeBody", &Options::freezeBody, 2},
                                           {"KeepFPC", &Options::keepFPC, 3},
                                           {"HealFreeBorders", &Options::healFreeBorders, 4},
                                           {"HealEdgesOnly", &Options::healEdgesOnly, 4},
                                           {"STEPMode", &Options::stepMode, 4},
                                           {"SASMode", &Options::sasMode, 4},
                                           {"FlexibleMode", &Options::flexibleMode, 5},
                                           {"3DSketcherMode", &Options::sketcherMode, 4},
                                           {"ShellIsGiven", &Options::shellIsGiven, 6},
                                           {"FlexSurfsSize", &Options::nbFlexSurfs, 6},
                                           {"VtxWithTPsSize", &Options::nbPointVertices, 6},
                                           {"InputTPsSize", &Options::nbTargetPoints, 6},
                                           {"OrigMPsSize", &Options::nbInitialPoints, 6}};
constexpr VyrOption<Options> kFurtherOptions[] = {{"OldSurfsSize", &Options::nbOldSurfs, 7},
                                                  {"OldFacesSize", &Options::nbOldFaces, 7},
                                                  {"FacSurfsSize", &Options::nbFaceSurfs, 7},
                                                  {"GenHealMode", &Options::genHealMode, 8},
                                                  {"VtxTriggerGap", VyrLength<Options>{&Options::vertexTriggerGap}, 9},
                                                  {"EdgTriggerGap", VyrLength<Options>{&Options::edgeTriggerGap}, 9},
                                                  {"AllShells", &Options::allShells, 10},
                                                  {"SurfExtrLevel", &Options::surfaceExtrapolationLevel, 12},
                                                  {"FrsLevel", &Options::frsLevel, 13}};

void Refuse(const char* what) {
  VyrKroOutput::GetOut() << "\nKroReplay not allowed for VyrTopHealOperator with these " << what
                         << "\n\nPlease use KroReplay of one of the higher level caller\n";
}

void Apply(const Options& options, double resolution, VyrTopHealOpeImp& healing) {
  if (options.globalHealing) healing.SetGlobalHealing(options.fullJournal);
  if (!options.freezeBody) healing.SetFreezeOff();
  if (options.keepFPC) healing.KeepForeignPCurvesOfBorderEdges();
  if (!options.healFreeBorders) healing.SetNoHealForFreeBorders();
  if (options.healEdgesOnly) healing.SetHealEdgesOnly();
  if (options.stepMode) healing.SetExternalDataMode();
  if (options.sasMode) healing.SetSharpAndSmoothMode();
  if (options.sketcherMode) healing.Set3DSketcherMode();
  if (options.flexibleMode) healing.SetFlexibleMode();
  if (options.genHealMode) healing.SetGenHealMode();
  if (options.surfaceExtrapolationLevel > 0) healing.SetSurfaceExtrapolationLevel(options.surfaceExtrapolationLevel);
  if (options.frsLevel > 0) healing.SetFrsLevel(options.frsLevel);
  // The resolution itself is the default.
  if (options.vertexTriggerGap > 1.01 * resolution) healing.SetVertexGapTriggerValue(options.vertexTriggerGap);
  if (options.edgeTriggerGap > 1.01 * resolution) healing.SetEdgeGapTriggerValue(options.edgeTriggerGap);
}

VyrKroOperator* LoadHealing(VyrKroStream& stream, short, short) {
  VyrRecordReader record(stream, kVersion);
  Options options;
  record.Read(options, kOptions);
  const int nbPoints = options.nbPointVertices;
  record.Expect(nbPoints == options.nbTargetPoints && nbPoints == options.nbInitialPoints && nbPoints >= 0 &&
                nbPoints <= record.GetConsulted().Size());
  std::vector<VyrMathPoint> targets(record.IsSound() ? nbPoints : 0), initials(targets.size());
  for (std::size_t i = 0; i < targets.size(); ++i) {
    record.Expect(stream.ReadPoint(targets[i]) && stream.ReadPoint(initials[i]));
  }
  record.Read(options, kFurtherOptions);

  auto* const body = record.TakeInput<VyrBody>();
  VyrShell* const shell = options.shellIsGiven ? record.TakeConsulted<VyrShell>() : nullptr;
  record.Expect(shell || options.allShells || options.sketcherMode);
  const auto scarEdges = record.TakeAllConsulted<VyrEdge>(options.nbScarEdges);
  const auto frozenEdges = record.TakeAllConsulted<VyrEdge>(options.nbFrozenEdges);
  const auto scarVertices = record.TakeAllConsulted<VyrVertex>(options.nbScarVertices);
  const auto flexSurfs = record.TakeAllConsulted<VyrSurface>(options.nbFlexSurfs);
  const auto pointVertices = record.TakeAllConsulted<VyrVertex>(nbPoints);
  const auto oldSurfs = record.TakeAllConsulted<VyrSurface>(options.nbOldSurfs);
  const auto oldFaces = record.TakeAllConsulted<VyrFace>(options.nbOldFaces);
  const auto faceSurfs = record.TakeAllConsulted<VyrSurface>(options.nbFaceSurfs);
  const int nbObjects = (shell != nullptr) + scarEdges.Size() + frozenEdges.Size() + scarVertices.Size() +
                        flexSurfs.Size() + pointVertices.Size() + oldSurfs.Size() + oldFaces.Size() + faceSurfs.Size();
  if (!record.Expect(nbObjects == record.GetConsulted().Size())) return record.GiveUp();

  VyrTopData* const topData = record.GetTopData();
  std::unique_ptr<VyrTopHealOperator> op(options.allShells
                                             ? VyrCreateTopHealOperator(record.GetFactory(), topData, body)
                                             : VyrCreateTopHealOperator(record.GetFactory(), topData, body, shell));
  VyrTopHealOpeImp& healing = *op->GetImplementation();
  Apply(options, record.GetFactory()->GetTolerance().GetResolution(), healing);
  for (VyrEdge* const edge : scarEdges) healing.AddScarEdge(edge);
  for (VyrEdge* const edge : frozenEdges) healing.AddFrozenEdge(edge);
  for (VyrVertex* const vertex : scarVertices) healing.AddScarVertex(vertex);
  for (std::size_t i = 0; i < targets.size(); ++i) {
    healing.SetTargetPoint(pointVertices[static_cast<int>(i) + 1], targets[i], initials[i]);
  }
  if (flexSurfs.Size() && oldSurfs.Size()) {
    healing.SetFlexibleSurfaces(flexSurfs, oldSurfs);
  } else if (flexSurfs.Size()) {
    healing.SetFlexibleSurfaces(flexSurfs);
  }
  if (faceSurfs.Size()) {
    VyrListPtrVyrSurLimits limits;
    VyrRawCollint orientations;
    limits.Size(oldFaces.Size());
    orientations.Size(oldFaces.Size());
    healing.SetNewSurfsOfFaces(oldFaces, faceSurfs, limits, orientations);
  }
  return record.Finish(std::move(op));
}

const VyrEntryPoint load("VyrQuillonLight", "VyrLoadTopHeal", &LoadHealing);
}  // namespace

// The callers of a flexible run record themselves.
VyrExtKroReplay* VyrTopHealOpeImp::IsRecordable(short& major, short& minor) {
  major = minor = 1;
  const bool hasOptions = flexibleMode_ || sketcherMode_ || simplifEdgeMode_ || simplifFaceMode_ || replaceFrontier_ ||
                          simplifInputFaceMode_ || laydownSmoothBordersCalled_ || xSimplifMode_ != 0 || allowGapReport_;
  const bool hasInputs = !resCurves_.empty() || canonicalTangentEdges_.Size() || isoParametricEdges_.Size() ||
                         fixedCanonicalTangentEdges_.Size() || gapCreationTolerance_ > 0 || errorDiagnosisLevel_ != 0 ||
                         crt_ != -1;
  if (!hasOptions && !hasInputs) return new VyrQuillonLightFactory;
  Refuse(hasOptions ? "options" : "inputs");
  return nullptr;
}

void VyrTopHealOpeImp::RequireDefinitionOfInputAndOutputObjects() {
  const auto declare = [this](const auto& cells) {
    for (VyrGeometry* const cell : cells) AddInputObject(cell, VyrTopCheckJournalInputObject);
  };
  AddInputBody(body_, VyrTopCheckJournalInputBody);
  if (shell_) AddInputObject(shell_, VyrTopCheckJournalInputObject);
  declare(scarEdges_);
  declare(frozenEdges_);
  declare(scarVertices_);
  declare(flexSurfs_);
  for (const VyrTopHealTargetPoint& point : targetPoints_) AddInputObject(point.vertex, VyrTopCheckJournalInputObject);
  declare(oldSurfs_);
  for (const VyrTopHealNewSurface& given : newSurfaces_) AddInputObject(given.face, VyrTopCheckJournalInputObject);
  for (const VyrTopHealNewSurface& given : newSurfaces_) AddInputObject(given.surface, VyrTopCheckJournalInputObject);
  VyrExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

void VyrTopHealOpeImp::WriteInput(VyrKroStream& stream) {
  VyrExtTopOperator::WriteInput(stream);
  Options options;
  options.nbScarEdges = scarEdges_.Size();
  options.nbFrozenEdges = frozenEdges_.Size();
  options.nbScarVertices = scarVertices_.Size();
  options.nbFlexSurfs = flexSurfs_.Size();
  options.nbPointVertices = options.nbTargetPoints = options.nbInitialPoints = static_cast<int>(targetPoints_.size());
  options.nbOldSurfs = oldSurfs_.Size();
  options.nbOldFaces = options.nbFaceSurfs = static_cast<int>(newSurfaces_.size());
  options.globalHealing = globalHealing_;
  options.fullJournal = fullJournal_;
  options.freezeBody = freezeBody_;
  options.keepFPC = keepFPC_;
  options.healFreeBorders = healFreeBorders_;
  options.healEdgesOnly = healEdgesOnly_;
  options.stepMode = stepMode_;
  options.sasMode = sasMode_;
  options.flexibleMode = flexibleMode_;
  options.sketcherMode = sketcherMode_;
  options.shellIsGiven = shell_ != nullptr;
  options.genHealMode = genHealMode_;
  options.allShells = allShells_;
  options.vertexTriggerGap = vertexGapTriggerValue_;
  options.edgeTriggerGap = edgeGapTriggerValue_;
  options.surfaceExtrapolationLevel = surfaceExtrapolationLevel_;
  options.frsLevel = frsLevel_;

  VyrRecordWriter record(stream, kVersion);
  record.Write(options, kOptions);
  for (const VyrTopHealTargetPoint& point : targetPoints_) {
    stream.WritePoint(point.point);
    stream.WritePoint(point.initialPoint);
  }
  record.Write(options, kFurtherOptions);
}

void VyrTopHealOpeImp::Dump(VyrKroOutput& out) {
  const auto writeTags = [&out](const char* label, const auto& objects) {
    out << label;
    for (const VyrGeometry* const object : objects) out << (object ? object->GetTag() : 0) << " ";
    out << "\n";
  };
  const auto writeCells = [&](const char* label, const auto& cells) {
    out << label << cells.Size();
    writeTags("): ", cells);
  };
  const auto writeFlag = [&out](const char* label, bool flag) { out << label << VyrGetFlagText(flag) << "\n"; };
  out << "Operator VyrTopHeal\n";
  VyrExtTopOperator::Dump(out);
  out << "- Shell : " << (shell_ ? shell_->GetTag() : 0) << "\n- Part  : " << (body_ ? body_->GetTag() : 0) << "\n";
  writeCells("- Scar Edges (", scarEdges_);
  writeCells("- Frozen Edges (", frozenEdges_);
  writeCells("- Scar Vertices (", scarVertices_);
  writeFlag("- GlobalHealing   : ", globalHealing_);
  if (globalHealing_) {
    writeFlag("- FullJournal     : ", fullJournal_);
    writeFlag("- AllShells       : ", allShells_);
  }
  writeFlag("- FreezeBody      : ", freezeBody_);
  writeFlag("- KeepFPC         : ", keepFPC_);
  writeFlag("- HealFreeBorders : ", healFreeBorders_);
  writeFlag("- HealEdgesOnly   : ", healEdgesOnly_);
  writeFlag("- STEPMode        : ", stepMode_);
  writeFlag("- SASMode         : ", sasMode_);
  writeFlag("- 3DSketcherMode  : ", sketcherMode_);
  writeFlag("- FlexibleMode    : ", flexibleMode_);
  writeTags("- Flexible Surfs : ", flexSurfs_);
  writeTags("- Old Surfs : ", oldSurfs_);
  out << "- Vtx avec TPs : ";
  for (const VyrTopHealTargetPoint& point : targetPoints_) out << point.vertex->GetTag() << " ";
  out << "\n- _EdgTriggerGap = " << edgeGapTriggerValue_ << "\n- _VtxTriggerGap = " << vertexGapTriggerValue_ << "\n";
  if (gapCreationTolerance_ > 1.01 * resolution_) out << "- _GapCreationTol = " << gapCreationTolerance_ << "\n";
  if (surfaceExtrapolationLevel_ > 0) out << "- SurfExtrLevel   = " << surfaceExtrapolationLevel_ << "\n";
}
