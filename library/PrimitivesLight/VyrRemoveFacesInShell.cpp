/*
 * Sorts the faces of the body into kept and removed ones, makes shells from the kept ones and,
 * when there is a journal, reports what went and which edges have become border. IsOn chooses
 * between older and newer behaviour by the level of the configuration. Build passes over unfit
 * faces while CheckFaces throws on them, so the same list may be accepted or refused depending on
 * whether the check runs. WriteInput and ReadInput must keep the same order of values.
 */
#include "VyrRemoveFacesInShell.h"

#include <map>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellGroups.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroDebug.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"
#include "VyrKroVersionLevels.h"
#include "VyrKroYrkScaleManager.h"
#include "VyrNeededInputs.h"
#include "VyrQuillonLightFactory.h"
#include "VyrRecordWriter.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrUnfinishedBody.h"

namespace {

// A debug switch of this name, read once, goes before the level.
bool IsOn(const char* name, short level, VyrSoftwareConfiguration* configuration) {
  constexpr int kUnset = std::numeric_limits<int>::min();
  static std::map<std::string, int> switches;
  // Only the first call for a name looks at the environment; later calls find the stored value, so
  // changing the switch while the program runs has no effect.
  const auto [known, isNew] = switches.try_emplace(name, kUnset);
  if (isNew && VyrKroDebugAvailable()) known->second = VyrMathDebug::_integerGetEnv(name, kUnset);
  // A switch of 0 turns the behaviour off at any level and another number turns it on. Without a
  // switch the level is asked at each call, since configurations may differ between operators.
  return known->second == kUnset ? VyrIsAtLevel(configuration, level) : known->second != 0;
}

VyrTopOpInError InvalidDimension() {
  VyrTopOpInError error(7, "TopOpInInvalidDimension");
  error.SetNLSParameters(1, "2");
  return error;
}

}  // namespace

VyrRemoveFacesInShell::VyrRemoveFacesInShell(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                             const VyrListPtrVyrCell* faces)
    : VyrTopOperator(factory, data), body_(body) {
  // Without a list nothing is removed, and the run makes shells from all the faces of the body.
  if (faces) SetFacesToRemove(*faces);
}

void VyrRemoveFacesInShell::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(body_, VyrTopCheckJournalInputBody);
  for (VyrCell* const face : faces_) VyrDeclareNeeded(*this, face);
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

// ---- Check

bool VyrRemoveFacesInShell::ChecksInRun(VyrSoftwareConfiguration* configuration) {
  return IsOn("VyrRemoveFacesInShell_CheckDimensions", VyrKroVersionLevel_RemoveFacesInShell_CheckDimensions,
              configuration);
}

int VyrRemoveFacesInShell::CheckFaces(const VyrBody* body, const VyrListPtrVyrCell& cells, bool isStrict) {
  if (!body) return 0;
  int lowest = 3;
  // One domain of a lower dimension is enough to refuse the body: with a shell (2) and a wire (1),
  // lowest ends at 1. A body without domains leaves it at 3, and then the dimension of the body
  // itself decides.
  for (VyrDomain* const domain : VyrDomainsOf(body)) lowest = std::min(lowest, domain->GetDimension());
  if (lowest < 2 || body->GetDimension() < 2 || !body->IsHomogeneous() || (isStrict && !body->IsManifold())) {
    throw InvalidDimension();
  }
  for (const VyrCell* const cell : cells) {
    // A null entry is an error here, whereas Build ignores it.
    if (!cell || cell->GetDimension() != 2) throw InvalidDimension();
    if (!cell->IsIn(body)) throw VyrTopOpInError(34, "TopOpInBoundaryImmersedCell");
  }
  return 1;
}

// ---- Run

int VyrRemoveFacesInShell::RunOperator() {
  // Without a factory or a body the run ends quietly, with no result set.
  if (VyrIsMissing({GetFactory(), body_})) return 0;
  if (ChecksInRun(GetSoftwareConfiguration())) CheckFaces(body_, faces_, checksManifold_ == 1);
  // The result is kept only once Build has come to its end; when Build throws, SetResult is not
  // reached.
  VyrUnfinishedBody result(GetFactory());
  Build(result.Get());
  SetResult(result.Keep());
  return 0;
}

void VyrRemoveFacesInShell::Build(VyrBody* result) {
  VyrListPtrVyrCell all, kept, border;
  body_->GetAllCells(all, 2);
  // The border is taken from all the faces, before any is removed, so that Report can tell old
  // border edges from those that the removal lays open.
  body_->GetBorderOfCells(all, border);
  VyrCellHashTable removed;
  for (VyrCell* const face : faces_) {
    if (face && face->GetDimension() == 2 && face->IsIn(body_)) removed.Insert(face);
  }
  for (VyrCell* const face : all) {
    // Going through the faces of the body, not through the list, keeps their order and makes
    // duplicates harmless: with one face of a box listed twice, five of the six are kept.
    if (!removed.Contains(face)) kept.Append(face);
  }
  VyrRawCollint senses;
  if (keepsOrientation_) {
    // One sense for each kept face, in the same order. When the orientation is not kept, the list
    // stays empty.
    senses = GetOrientations(kept);
    VyrCellGroups::TurnWhereMoreMet(kept, senses);
  }
  VyrListPtrVyrDomain domains;
  VyrTopToolsCreateDomains(result, kept, senses, domains, GetTopData()).Run();
  // Report counts the faces around an edge in the result, so the shells must have been made by
  // now.
  if (GetJournal()) Report(result, removed, border);
  result->Completed();
}

// One for each face: that of the first shell that holds it. Older levels do not look for the shells of solids, whose
// faces are then turned afresh.
VyrRawCollint VyrRemoveFacesInShell::GetOrientations(const VyrListPtrVyrCell& faces) const {
  VyrListPtrVyrDomain shells;
  if (IsOn("VyrRemoveFacesInShell_NewOrientation", VyrKroVersionLevel_ThickSurface_OneStepVolumeLevel14,
           GetSoftwareConfiguration())) {
    body_->GetAllDomains(shells, 2, 2);
  } else {
    // For a solid these domains are lumps, whose cells are volumes, so no face gets into the map
    // below.
    for (VyrDomain* const domain : VyrDomainsOf(body_)) shells.Append(domain);
  }
  std::unordered_map<const VyrCell*, short> known;
  for (const VyrDomain* const shell : shells) {
    for (int i = 1; i <= shell->GetNbCells(); ++i) {
      short orientation = 1;
      const VyrCell* const face = shell->GetCell(i, &orientation);
      // The first shell wins: a face met again in a later shell keeps the orientation it already
      // has.
      known.try_emplace(face, orientation);
    }
  }
  VyrRawCollint orientations;
  // A face found in no shell gets 0 here, as the map makes a zero entry for it; the list thus
  // stays as long as that of the faces.
  for (const VyrCell* const face : faces) orientations.Append(known[face]);
  return orientations;
}

void VyrRemoveFacesInShell::Report(const VyrBody* result, const VyrCellHashTable& removed,
                                   const VyrListPtrVyrCell& oldBorder) {
  VyrCellHashTable isOldBorder, newBorder;
  isOldBorder.Insert(oldBorder);
  VyrListPtrVyrGeometry deleted;
  for (VyrCell* const face : removed) {
    deleted.Append(face);
    VyrListPtrVyrCell edges;
    face->GetAllCells(edges, 1);
    for (VyrCell* const edge : edges) {
      // An edge of the old border goes with its removed face, so it is reported as deleted.
      if (isOldBorder.Contains(edge)) {
        deleted.Append(edge);
      } else if (edge->GetNbBoundedCells(result) == 1) {
        newBorder.Insert(edge);
      }
    }
  }
  GetJournal()->ReportDeletion(deleted);
  const bool namesOldFaces =
      IsOn("VyrRemoveFacesInShell_NewBorderEdgeJournal", VyrKroVersionLevel_RemoveFacesInShell_NewBorderEdgeJournal,
           GetSoftwareConfiguration());
  for (VyrCell* const edge : newBorder) {
    VyrListPtrVyrCell faces;
    // The journal names the faces from which the border edge comes. For a box, the old body gives
    // two, the removed face and its kept neighbour, while the result gives only the neighbour.
    edge->GetBoundedCells(namesOldFaces ? body_ : result, faces);
    GetJournal()->ReportCreation(faces, edge);
  }
}

// ---- Record

VyrExtKroReplay* VyrRemoveFacesInShell::IsRecordable(short& major, short& minor) {
  major = 1, minor = 2;
  return new VyrQuillonLightFactory;
}

void VyrRemoveFacesInShell::WriteInput(VyrKroStream& stream) {
  VyrTopOperator::WriteInput(stream);
  const VyrRecordWriter record(stream, kRecordVersion);
  // Tag 0 stands for a null object, so a null face still takes its place in the count.
  const auto tag = [](const VyrGeometry* object) { return object ? object->GetPersistentTag() : 0; };
  stream.WriteUnsignedLong(tag(body_));
  stream.WriteLong(faces_.Size());
  for (const VyrCell* const face : faces_) stream.WriteUnsignedLong(tag(face));
  stream.WriteShort(checksManifold_);
}

bool VyrRemoveFacesInShell::ReadInput(VyrKroStream& stream, short version) {
  VyrKroYrkScaleManager recorded;
  if (const VyrKroReplayContext* const context = stream.GetReplayContext()) recorded.SetReplayContext(*context);
  recorded.SetReadingContainer(GetFactory());
  unsigned int tag = 0;
  int count = 0;
  if (!stream.ReadUnsignedLong(tag)) return false;
  if (auto* const body = VyrAs<VyrBody>(recorded.FindObjectFromTag(tag))) {
    SetInitialBody(body);
    VyrKroDebug::PutColor(body, 0, 0, 15);
    VyrKroDebug::Show(body, VyrKroDebug::kShown, "InitialBody");
  }
  // A damaged count is refused before the loop: each face needs at least one value, so there
  // cannot be more faces than values left.
  if (!stream.ReadLong(count) || count < 0 || count > stream.GetNbValuesLeft()) return false;
  for (int i = 0; i < count; ++i) {
    if (!stream.ReadUnsignedLong(tag)) return false;
    auto* const face = VyrAs<VyrFace>(recorded.FindObjectFromTag(tag));
    // A tag that leads to no face is passed over, not treated as damage; the list may end up
    // shorter than the recorded count.
    if (!face) continue;
    faces_.Append(face);
    VyrKroDebug::PutColor(face, 15, 15, 0);
  }
  // Records before version 3 end with the faces, and checksManifold_ then keeps the value it had.
  return version < 3 || stream.ReadShort(checksManifold_);
}

void VyrRemoveFacesInShell::Dump(VyrKroOutput& out) {
  VyrTopOperator::Dump(out);
  const char* const rule = "-------------------------------------------\n";
  out << rule << "     Remove Faces in Shell\n" << rule << "\n";
  if (body_) out << "  _InitialBody = tag" << body_->GetTag() << "\n";
  out << "\n";
  if (checksManifold_) out << "  _CheckManifold = " << checksManifold_ << "\n\n";
  // The list counts from 1. Null faces are left out but keep their number, so a gap in the output
  // shows where one stands.
  for (int i = 1; i <= faces_.Size(); ++i) {
    if (faces_[i]) out << "  _FacesToRemove[" << i << "] =" << faces_[i]->GetTag() << "\n";
  }
  out << "\n";
}
