/*
 * Updates the trim of two shells from its previous result where a change of the inputs leaves the
 * cut alone. RunFastUpdate first goes through the checks, each of which may refuse, and compares
 * the old inputs with the new ones. It then gathers the faces of the old result that still have an
 * origin, decides from their neighbours which new faces stay, and joins copies of these to the old
 * edges and vertices. The old journal leads from an input face to its images throughout, while a
 * copy of it takes the changes. A refusal sets the status to impossible, and a full run is needed.
 */
#include "VyrHybTrimShellContextForFastRunExt.h"

#include "NewTopoProtectedUtilities.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFastRunObstacles.h"
#include "VyrFiles.h"
#include "VyrGeoFactory.h"
#include "VyrHybTrimShell.h"
#include "VyrIsAtLevel.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"
#include "VyrKroVersionLevels.h"
#include "VyrPAD.h"
#include "VyrScratch.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSubstitution.h"
#include "VyrTopOperator.h"
#include "VyrVertex.h"

namespace {

// One domain of another dimension is enough to refuse the body; a body without domains passes.
bool IsShellBody(const VyrBody* body) {
  for (VyrDomain* const domain : VyrDomainsOf(body)) {
    if (domain->GetDimension() != 2) return false;
  }
  return true;
}

// The edge of one of the faces that runs all along another one; null without one.
VyrEdge* FindInPlace(const VyrEdge* edge, const VyrListPtrVyrCell& faces) {
  for (const VyrCell* const face : faces) {
    for (VyrEdge* const other : VyrCellsOf<VyrEdge>(face)) {
      // Both edges must lie on the very same curve, but the limits need only contain the others:
      // an edge from 0 to 10 is found for one from 2 to 5. The first match wins.
      if (other->GetCurve() == edge->GetCurve() && other->GetLimits().IsContaining(edge->GetLimits())) return other;
    }
  }
  return nullptr;
}

// Goes by position and not by identity: the first vertex within the resolution is taken, null if
// there is none.
VyrVertex* FindInPlace(const VyrVertex* vertex, const VyrListPtrVyrCell& faces, double resolution) {
  for (const VyrCell* const face : faces) {
    for (VyrVertex* const other : VyrCellsOf<VyrVertex>(face)) {
      if (other->GetMathPoint().DistanceTo(vertex->GetMathPoint()) <= resolution) return other;
    }
  }
  return nullptr;
}

// A border edge has a fate; an inner one only names its image.
void ReportEdge(VyrCell* edge, VyrEdge* image, bool isBorder, VyrKroJournalList& journal) {
  journal.Report(isBorder ? VyrKroJournal::Modification : VyrKroJournal::Creation, {edge}, {image});
}

// As source code has it.
VyrString Quote(const VyrString& text) {
  VyrString quoted = "\"";
  for (const char letter : text) {
    // A quote or a backslash gets a backslash before it, and a newline becomes a backslash and an
    // n, so that the literal stays on one line of the written code.
    if (letter == '"' || letter == '\\') quoted += '\\';
    letter == '\n' ? quoted += "\\n" : quoted += letter;
  }
  return quoted + "\"";
}

void DeclareCells(VyrKroOutput& code, const char* name, const VyrListPtrVyrCell& cells) {
  // An empty list declares nothing, so the code that uses the name must then write NULL instead,
  // as GenerateReplayTest does.
  if (cells.Size()) code << "VyrListOfInt " << name << ";\n";
  for (const VyrCell* const cell : cells) {
    if (cell) code << name << ".Append(" << cell->GetPersistentTag() << ");\n";
  }
}

}  // namespace

// Null while the context has no operator. The cast is unchecked, so the operator has to be one
// whose extensible is a trim.
VyrHybTrimShell* VyrHybTrimShellContextForFastRunExt::GetTrim() const {
  return GetOperator() ? static_cast<VyrHybTrimShell*>(GetOperator()->GetExtensible()) : nullptr;
}

// ---- Checks

void VyrHybTrimShellContextForFastRunExt::CheckPrerequisites() {
  // The first condition that fails sets the reason and ends the checks. Nothing is returned, so
  // the caller has to read the status afterwards.
  if (!GetTrim()) return SetFastRunStatusImpossible("No operator associated to context!");
  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  if (!configuration) return SetFastRunStatusImpossible("VyrSoftwareConfiguration is NULL!");
  if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_TrimShell_CorrectJournal) ||
      !VyrIsAtLevel(configuration, VyrKroVersionLevel_TrimShell_FaceOrder)) {
    return SetFastRunStatusImpossible(" Necessary prerequisites not activated (Versioning) ");
  }
  if (!GetOldJournal(1)) return SetFastRunStatusImpossible(" OldJournal is NULL ");
  CheckNoOrphanCreationInOldJournal();
  const VyrListPtrVyrBody *const now = GetNewInputList(), *const before = GetOldInputList();
  if (!now) return SetFastRunStatusImpossible(" ListOfNewInputBodies is NULL ");
  if (!before) return SetFastRunStatusImpossible(" ListOfOldInputBodies is NULL ");
  if (now->Size() != 2) return SetFastRunStatusImpossible(" ListOfNewInputBodies doesn't contain 2 bodies ");
  if (before->Size() != 2) return SetFastRunStatusImpossible(" ListOfOldInputBodies doesn't contain 2 bodies ");
  // Entries 1 and 2 of both lists are read here, which is why the sizes are checked before. A null
  // body is refused with the same reason as one of the wrong dimension.
  const std::pair<const VyrBody*, const char*> bodies[] = {{(*now)[1], " First new input is not a 2D body "},
                                                           {(*now)[2], " Second new input is not a 2D body "},
                                                           {(*before)[1], " First old input is not a 2D body "},
                                                           {(*before)[2], " Second old input is not a 2D body "}};
  for (const auto& [body, reason] : bodies) {
    if (!body || !IsShellBody(body)) return SetFastRunStatusImpossible(reason);
  }
}

// True if the options allow an update. Only the first reason found is set, and without a trim the
// answer is false with no reason at all.
bool VyrHybTrimShellContextForFastRunExt::CheckForbiddenOptions() {
  const VyrHybTrimShell* const trim = GetTrim();
  if (!trim) return false;
  const char* reason = nullptr;
  if (trim->GetUserCuttingBody()) {
    reason = " Trim Fast Run forbidden because a UserCuttingBody is present";
  } else if (trim->IsKeepRemoveActive()) {
    reason = " Trim Fast Run forbidden for keep/remove mode";
  } else if (trim->GetSimplifyMode() || trim->GetExtrapolHybMode() != NO_EXTRAPOLATION ||
             trim->GetTangentDesignMode() || trim->GetWarningMode() == VyrKroWarningOn) {
    reason = "The options need a full run.";
  }
  if (reason) SetFastRunStatusImpossible(reason);
  return !reason;
}

// HasOptionsOf reads such a stream with ReadNonBodyInputs, so what is written here has to match
// what is read there.
void VyrHybTrimShellContextForFastRunExt::FillFastRunBuffer(VyrKroStream& stream) {
  if (VyrHybTrimShell* const trim = GetTrim()) trim->WriteNonBodyInputs(stream);
}

void VyrHybTrimShellContextForFastRunExt::TransferFastRunAttributeToResult() {
  if (const VyrHybTrimShell* const trim = GetTrim()) TransferFastRunAttribute(trim->GetTargetBody());
}

// Writes two pieces of code into the directory of the dump: the call that replays the old and the
// new run, and the line that adds the test to its group. Nothing is written without a trim or when
// the dump fails.
void VyrHybTrimShellContextForFastRunExt::GenerateReplayTest(const VyrString& testName) {
  const VyrHybTrimShell* const trim = GetTrim();
  VyrFastRunDump dump;
  if (!trim || !DumpForReplayTest("TrimShell", testName, trim->GetTargetBody(), dump)) return;
  const bool choosesCells = trim->IsKeepRemoveActive();
  VyrListPtrVyrCell removed, kept;
  if (choosesCells) trim->GetSelectedCells(removed, kept);

  VyrKroOutput code(VyrMakePath(dump.directory, "FastRun_CodeForYrk1.cpp").c_str());
  DeclareCells(code, "CellsToRemove", removed);
  DeclareCells(code, "CellsToKeep", kept);
  const int extrapolation = trim->GetExtrapolHybMode();
  code << "KroTest_TrimShell_FastRun_3Run(Manager, " << Quote(dump.testName) << ", " << Quote(dump.modelFile) << ", "
       << trim->RetrieveHybSelectionMode_String() << ", "
       << (extrapolation == 0   ? "NO_EXTRAPOLATION"
           : extrapolation == 1 ? "TANGENT_DIRECTION"
                                : "");
  // The arguments go by position: both old inputs come before both new ones.
  for (const unsigned int tag : {dump.oldInputs[0], dump.oldInputs[1], dump.newInputs[0], dump.newInputs[1]}) {
    code << ", " << tag;
  }
  code << ", " << dump.status << ", " << dump.oldResult << ", " << dump.newResult
       << (trim->GetSimplifyMode() == 1 ? ", TRUE" : ", FALSE");
  // The cell lists follow only in keep/remove mode. The sizes tested here are those that
  // DeclareCells tests, so a name is passed only if it was declared.
  if (choosesCells) {
    code << ", FALSE, TRUE, TRUE, TRUE, TRUE" << (removed.Size() ? ", &CellsToRemove" : ", NULL")
         << (kept.Size() ? ", &CellsToKeep" : ", NULL");
  }
  code << ");\n";
  VyrKroOutput(VyrMakePath(dump.directory, "FastRun_CodeForYrk2.cpp").c_str())
      << "group->AddYrk(" << Quote(dump.testName) << ", YrkRqlManager::OK);\n";
}

bool VyrHybTrimShellContextForFastRunExt::HasOptionsOf(VyrKroStream& oldRun) const {
  // The options of the old run are known only as a stream. A second trim is built on the present
  // bodies just to read them, and is then compared with the present one option by option.
  VyrHybTrimShell& trim = *GetTrim();
  VyrTopData data(GetSoftwareConfiguration());
  VyrHybTrimShell old(trim.GetFactory(), &data, trim.GetBody1ToCut(), 0, trim.GetBody2ToCut(), 0, nullptr);
  old.ReadNonBodyInputs(oldRun);
  // Tolerances have to be equal exactly, and an old run in keep/remove mode never matches.
  return old.RetrieveHybSelectionMode() == trim.RetrieveHybSelectionMode() && !old.IsKeepRemoveActive() &&
         old.GetSimplifyMode() == trim.GetSimplifyMode() && old.GetTolTrim() == trim.GetTolTrim() &&
         old.GetTolerance() == trim.GetTolerance() && old.GetAllCellsReport() == trim.GetAllCellsReport() &&
         old.GetExtrapolHybMode() == trim.GetExtrapolHybMode() &&
         old.GetWirePositionningMode() == trim.GetWirePositionningMode();
}

// Returns the reason why the line of the cut may differ from that of the old run, or null if it
// can't be told to. It reads the comparison of the inputs, so ComputeMultiPAD has to come first.
const char* VyrHybTrimShellContextForFastRunExt::FindChangeOfCut() {
  const VyrListPtrVyrBody &before = *GetOldInputList(), &now = *GetNewInputList();
  const VyrHybTrimShell& trim = *GetTrim();
  // The larger of the two counts: with a resolution of 0.001 and a trim tolerance of 0.1, faces
  // within 0.1 of each other meet.
  const double reach = std::max(trim.GetFactory()->GetResolution(), trim.GetTolTrim());
  for (const int i : {1, 2}) {
    // A shell that falls apart, or two that grow together, may be kept otherwise.
    if (before[i]->GetNbDomains() != 1 || now[i]->GetNbDomains() != 1) return "An input has several shells.";
    // The senses of the shells tell the sides.
    if (IsTurned(i)) return "A shell was turned round.";
    // What has gone may have cut the other shell, too.
    VyrListPtrVyrCell changed = GetMultiPAD()->GetCells(i, VyrPAD::kDisappeared, VyrPAD::kFaces);
    changed.Append(GetMultiPAD()->GetCells(i, VyrPAD::kAppeared, VyrPAD::kFaces));
    if (changed.Size() == 0) continue;
    // The index 3 - i is the other input, 2 for 1 and 1 for 2. Its old and its new faces both
    // count, as the old cut was made with the former and a new one would be made with the latter.
    // The table holds a face that is in both bodies just once.
    VyrCellHashTable others;
    for (const VyrBody* const other : {before[3 - i], now[3 - i]}) others.Insert(VyrCellsOf<VyrFace>(other));
    VyrListPtrVyrCell faces;
    for (VyrCell* const face : others) faces.Append(face);
    VyrFastRunObstacles obstacles(trim.GetFactory(), GetSoftwareConfiguration(), faces, reach);
    const auto isMet = [&](VyrCell* face) { return obstacles.AreMetBy(face); };
    if (std::any_of(changed.begin(), changed.end(), isMet)) return "The change reaches the other shell.";
  }
  return nullptr;
}

// ---- Update

VyrListPtrVyrCell VyrHybTrimShellContextForFastRunExt::GetOldImages(VyrCell* face) const {
  // The last objects that the old journal derives from the face. A face that was cut may have
  // several; callers take an empty list to mean that it has no place in the old result.
  VyrListPtrVyrGeometry lasts;
  GetOldJournal(1)->FindLasts(face, lasts);
  VyrListPtrVyrCell images;
  for (VyrGeometry* const last : lasts) images.Append(static_cast<VyrCell*>(last));
  return images;
}

// New faces that hang together share their fate with what is beside them.
const char* VyrHybTrimShellContextForFastRunExt::PlaceNewFaces(int input, VyrListPtrVyrCell& kept,
                                                               VyrListPtrVyrCell& removed) {
  // Grows a group from each new face that is not in one yet, across shared edges. Every edge
  // between the group and a face that was there before gives a vote, and the group as a whole goes
  // into kept or removed.
  const VyrBody* const body = (*GetNewInputList())[input];
  VyrCellHashTable appeared, met;
  appeared.Insert(GetMultiPAD()->GetCells(input, VyrPAD::kAppeared, VyrPAD::kFaces));
  for (VyrCell* const first : appeared) {
    if (!met.Insert(first)) continue;
    VyrListPtrVyrCell group{first};
    bool stays = false, goes = false;
    // The size is read anew on each pass, since the loop appends the neighbours it finds to the
    // group it walks through.
    for (int i = 1; i <= group.Size(); ++i) {
      for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(group[i])) {
        VyrListPtrVyrCell faces;
        edge->GetBoundedCells(body, faces);
        for (VyrCell* const face : faces) {
          // The old face beside the edge may have been cut, so it is not enough that it has
          // images. Only if one of them has an edge all along this one was the side at this edge
          // kept.
          if (!appeared.Contains(face)) {
            (FindInPlace(edge, GetOldImages(face)) ? stays : goes) = true;
          } else if (met.Insert(face)) {
            group.Append(face);
          }
        }
      }
    }
    // Equal flags mean either votes both ways, or no vote because the group touches no face that
    // was there before. Neither tells what to do.
    if (stays == goes) return "The old result does not tell what becomes of new faces.";
    (stays ? kept : removed).Append(group);
  }
  return nullptr;
}

// Copies the new faces and puts edges and vertices of the old result in place of the copied ones
// where they border on older faces. Returns the copies in the order of newFaces, or an empty list
// if something does not fit, in which case the journal may already be changed.
VyrListPtrVyrCell VyrHybTrimShellContextForFastRunExt::JoinToOldResult(int input, const VyrListPtrVyrCell& newFaces,
                                                                       VyrKroJournalList& journal) {
  const VyrBody* const body = (*GetNewInputList())[input];
  const VyrPAD& change = *GetMultiPAD()->Get(input);
  VyrHybTrimShell& trim = *GetTrim();
  VyrGeoFactory* const factory = trim.GetFactory();
  VyrTopData data(GetSoftwareConfiguration());
  const VyrScratch<VyrBody> originals(factory,
                                      NewTopoProtectedUtilities::CallCreateTopDomains(factory, &data, newFaces));
  if (!originals.Get()) return {};
  VyrBody* const copies = factory->CreateBody();
  trim.SetRemoveBody(copies);
  const std::unique_ptr<VyrSmartBodyDuplicator> copier(copies->CreateSmartDuplicator(originals.Get(), &data));
  copier->SetFullDuplication(1);
  copier->Run();

  // What was there before has its place in the old result.
  VyrSubstitution substitution(copies);
  // Images in the old result of those faces at the edges that are not new. An empty list means
  // that only new faces are around, or that the older ones left nothing in the result.
  const auto getImagesAround = [&](const VyrListPtrVyrCell& edges) {
    VyrListPtrVyrCell images;
    for (const VyrCell* const edge : edges) {
      VyrListPtrVyrCell faces;
      edge->GetBoundedCells(body, faces);
      for (VyrCell* const face : faces) {
        if (!change.Is(face, VyrPAD::kAppeared)) images.Append(GetOldImages(face));
      }
    }
    return images;
  };
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(originals.Get())) {
    VyrListPtrVyrCell edges;
    vertex->GetBoundedCells(body, edges);
    const VyrListPtrVyrCell around = getImagesAround(edges);
    // Such a vertex has no counterpart to look for, so its copy stays and is reported as created.
    if (change.Is(vertex, VyrPAD::kAppeared) || around.Size() == 0) {
      journal.ReportCreation({vertex}, copier->GetImage(vertex));
      continue;
    }
    // A vertex that was there before, beside faces with images, must be found in one of them. If
    // it isn't, the copies can't be joined without a gap.
    VyrVertex* const old = FindInPlace(vertex, around, factory->GetResolution());
    if (!old) return {};
    substitution.ReplaceVertex(static_cast<VyrVertex*>(copier->GetImage(vertex)), old);
  }
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(originals.Get())) {
    const VyrListPtrVyrCell around = getImagesAround({edge});
    auto* const copy = static_cast<VyrEdge*>(copier->GetImage(edge));
    if (around.Size() == 0) {
      // Only new faces are around, so the copy stays. The edge counts as a border if it bounds a
      // single face of the whole new input, not just of the new faces.
      ReportEdge(edge, copy, edge->GetNbBoundedCells(body) == 1, journal);
      continue;
    }
    VyrEdge* const old = FindInPlace(edge, around);
    if (!old) return {};
    // Each sense tells how an edge runs along its curve. The product is 1 if both run alike and -1
    // if they are opposed: a copy with 1 and an old edge with -1 give -1.
    short senses[2] = {1, 1};
    copy->GetCurve(&senses[0]);
    old->GetCurve(&senses[1]);
    substitution.ReplaceEdge(copy, {{old}, {senses[0] * senses[1]}});
  }
  VyrListPtrVyrCell joined;
  for (VyrCell* const face : newFaces) {
    joined.Append(copier->GetImage(face));
    // The entry at Size() is the copy just appended, as lists count from 1.
    journal.ReportModification({face}, {joined[joined.Size()]});
  }
  return joined;
}

// A border may have become an inner edge, or the other way round.
void VyrHybTrimShellContextForFastRunExt::ReportChangedBorder(int input, VyrKroJournalList& journal) {
  // Body 1 of the comparison is the old input and body 2 the new one. An edge with two faces in
  // the old one and one in the new one has become a border.
  const VyrPAD& change = *GetMultiPAD()->Get(input);
  for (VyrCell* const cell : change.GetElements(VyrPAD::kPersistent, VyrPAD::kEdges)) {
    const bool wasBorder = cell->GetNbBoundedCells(change.GetBody(1)) == 1;
    VyrListPtrVyrCell faces;
    cell->GetBoundedCells(change.GetBody(2), faces);
    const bool isBorder = cell->GetNbBoundedCells(change.GetBody(2)) == 1;
    if (wasBorder == isBorder) continue;
    // The old report has to go first, because its kind depends on whether the edge is a border: a
    // creation for an inner edge, a modification for a border.
    journal.ForgetObjects({cell});
    VyrEdge* const image = FindInPlace(static_cast<VyrEdge*>(cell), GetOldImages(faces[1]));
    if (image) ReportEdge(cell, image, isBorder, journal);
  }
}

// Fills faces and senses side by side, one sense for each face, and returns a journal on which the
// caller holds a reference. After a null result the lists may be partly filled and must not be
// used.
VyrKroJournalList* VyrHybTrimShellContextForFastRunExt::RunFastUpdate(VyrListPtrVyrCell& faces, VyrRawCollint& senses) {
  const auto refuse = [this](const char* reason) {
    SetFastRunStatusImpossible(reason);
    return nullptr;
  };
  // The prerequisites answer through the status only. They come first because the later steps use
  // the trim, the journal and both input lists without testing them for null.
  CheckPrerequisites();
  if (GetStatus() == VyrFastRunImpossible || !CheckForbiddenOptions()) return nullptr;
  const VyrHybTrimShell& trim = *GetTrim();
  const VyrListPtrVyrBody& now = *GetNewInputList();
  // The index of an input has to mean the same body in the lists and in the trim, since the steps
  // below go by index.
  if (now[1] != trim.GetBody1ToCut() || now[2] != trim.GetBody2ToCut()) return refuse("Other bodies are trimmed.");
  if (!CheckOldRun()) return nullptr;
  ComputeMultiPAD(1, false);
  if (const char* const reason = FindChangeOfCut()) return refuse(reason);

  // Changes go into a duplicate. GetOldImages still needs the old journal as it was, and a refusal
  // further down must leave it untouched.
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(GetOldJournal(1)->Duplicate());
  // Shared by both inputs, so that a face of the result which descends from several input faces is
  // taken once.
  VyrCellHashTable taken;
  for (const int i : {1, 2}) {
    const VyrPAD& change = *GetMultiPAD()->Get(i);
    for (VyrCell* const face : change.GetElements(VyrPAD::kPersistent, VyrPAD::kFaces)) {
      for (VyrCell* const image : GetOldImages(face)) {
        short sense = 1;
        // The sense comes from the old result, so an image that it does not own exactly once can't
        // be used.
        if (GetOldResult(1)->Owns(image, &sense) != 1) return refuse("The old journal does not fit the old result.");
        if (!taken.Insert(image)) continue;
        faces.Append(image);
        senses.Append(sense);
      }
    }
    for (const int kind : {VyrPAD::kVertices, VyrPAD::kEdges, VyrPAD::kFaces}) {
      journal->ForgetObjects(VyrListPtrVyrGeometry(change.GetElements(VyrPAD::kDisappeared, kind)));
    }
    ReportChangedBorder(i, *journal);
    VyrListPtrVyrCell kept, removed;
    if (const char* const reason = PlaceNewFaces(i, kept, removed)) return refuse(reason);
    // New faces on the side that was cut away are reported as deleted and take no further part.
    journal->ReportDeletion(VyrListPtrVyrGeometry(removed));
    if (kept.Size() == 0) continue;
    const VyrListPtrVyrCell joined = JoinToOldResult(i, kept, *journal);
    if (joined.Size() == 0) return refuse("New faces do not fit the old result.");
    faces.Append(joined);
    // The copies were never in the old result and have no sense there, so they are marked as free.
    // With 5 faces gathered and 2 joined the size is 7, and entries 6 and 7 are set.
    senses.Size(faces.Size());
    for (int k = faces.Size() - joined.Size() + 1; k <= faces.Size(); ++k)
      senses[k] = VyrHybTrimShell::kFreeOrientation;
  }
  SetStatus(VyrFastRunPossible);
  // The local reference ends with this method; this one is for the caller.
  journal->AddRef();
  return journal.get();
}
