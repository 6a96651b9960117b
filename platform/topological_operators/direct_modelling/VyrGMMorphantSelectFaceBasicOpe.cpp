/*
 * Grows a selection of faces over a body, from given faces to their neighbours, as far as a mode,
 * barriers or an angle allow. One template does the walk and takes the rule for crossing an edge
 * as an argument. The operator turns the selected faces into a new body and throws if the
 * selection fails. The free functions at the end use the same walk without building a body and
 * return its code.
 */
#include "VyrGMMorphantSelectFaceBasicOpe.h"

#include "VyrBody.h"
#include "VyrCellGroups.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrIsMissing.h"
#include "VyrStatus.h"
#include "VyrTopData.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrUnfinishedBody.h"

namespace {

// Goes on from face to face across the edges that let it.
template <typename Crosses>
long SelectFaces(const VyrBody* body, const VyrListPtrVyrFace& faces, const Crosses& crosses,
                 VyrListPtrVyrFace& selected, VyrListPtrVyrFace* around) {
  if (!body) return E_FAIL;
  // Both the queue of the walk and its result. Faces in known have been queued; beside holds those
  // refused at some edge.
  VyrListPtrVyrFace reached;
  VyrCellHashTable known, beside;
  for (VyrFace* const face : faces) {
    // A null face or one outside the body fails the whole call before the caller's lists are
    // touched. A face given twice is queued once.
    if (!face || !face->IsIn(body)) return E_FAIL;
    if (known.Insert(face)) reached.Append(face);
  }
  // The list grows inside the loop, so its size is read anew at each turn and faces are fetched by
  // index, counted from 1.
  for (int i = 1; i <= reached.Size(); ++i) {
    VyrFace* const face = reached[i];
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(face)) {
      VyrListPtrVyrCell neighbours;
      edge->GetBoundedCells(body, neighbours);
      for (VyrCell* const cell : neighbours) {
        auto* const other = static_cast<VyrFace*>(cell);
        // This also passes over the face itself, which is among the cells its own edge bounds.
        if (known.Contains(other)) continue;
        if (!crosses(*edge, face, other)) {
          // Refused across this edge only. The face stays out of known, so another edge may still
          // let the walk in.
          beside.Insert(other);
          continue;
        }
        known.Insert(other);
        reached.Append(other);
      }
    }
  }
  // Appended, so what the caller's list already held remains.
  selected.Append(reached);
  for (VyrCell* const face : beside) {
    // The test waits for the end of the walk: a face refused at a sharp edge but later reached
    // through a smooth one is selected and must not also be listed as around.
    if (around && !known.Contains(face)) around->Append(static_cast<VyrFace*>(face));
  }
  return S_OK;
}

// Whether faces meet at no more than an angle.
auto MeetAt(double angle, VyrTopData& data) {
  constexpr short kSmooth = 2;
  // The data is held by reference, so it must outlive the returned function; the callers keep it
  // as a local during the walk.
  return [angle, &data](const VyrEdge& edge, VyrFace* face, VyrFace* other) {
    return edge.GetSharpness(&data, face, other, nullptr, angle).sharpness == kSmooth;
  };
}

long SelectFaces(const VyrBody* body, const VyrListPtrVyrFace& faces, VyrGMMorphantSelectFacePropagateMode mode,
                 const VyrCellHashTable& barriers, VyrListPtrVyrFace& selected, VyrListPtrVyrFace* around,
                 VyrSoftwareConfiguration* configuration) {
  VyrTopData data(configuration);
  // A null body gets a harmless angle here and is turned down with E_FAIL by the walk itself.
  const auto areTangent = MeetAt(body ? body->GetTolerance().GetSharpnessAngle() : 0, data);
  const auto crosses = [&](const VyrEdge& edge, VyrFace* face, VyrFace* other) {
    // With VyrGMMorphantSelectGivenFaces no edge is crossed, so the given faces are the selection
    // and their neighbours end up around it. A barrier may be an edge or a face; a barrier face is
    // not entered from any side, but one among the given faces is still selected.
    if (mode == VyrGMMorphantSelectGivenFaces || barriers.Contains(&edge) || barriers.Contains(other)) return false;
    // Connected faces need no sharpness, so it is computed only for the remaining modes.
    return mode == VyrGMMorphantSelectConnectedFaces || areTangent(edge, face, other);
  };
  return SelectFaces(body, faces, crosses, selected, around);
}

}  // namespace

// The body is dereferenced for its factory before the members are set, so it must not be null; the
// creation functions below check this.
VyrGMMorphantSelectFaceBasicOpe::VyrGMMorphantSelectFaceBasicOpe(VyrTopData* data, VyrBody* body,
                                                                 const VyrListPtrVyrFace& faces,
                                                                 VyrGMMorphantSelectFacePropagateMode mode,
                                                                 const VyrListPtrVyrCell& barriers,
                                                                 VyrListPtrVyrFace* selected)
    : VyrAdvancedOperator(body->GetFactory(), data, nullptr),
      body_(body),
      faces_(faces),
      mode_(mode),
      barriers_(barriers),
      selected_(selected) {}

void VyrGMMorphantSelectFaceBasicOpe::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(body_, VyrTopCheckJournalInputBody);
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

int VyrGMMorphantSelectFaceBasicOpe::RunOperator() {
  SetResult(nullptr);
  VyrCellHashTable barriers;
  barriers.Insert(barriers_);
  VyrListPtrVyrFace selected;
  if (SelectFaces(body_, faces_, mode_, barriers, selected, nullptr, GetSoftwareConfiguration()) != S_OK) {
    // Reached when the body is null, or a given face is null or not in the body.
    throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  }
  // The caller's list is filled before the body is built, so it keeps the faces even if building
  // throws.
  if (selected_) selected_->Append(selected);
  VyrListPtrVyrCell cells;
  VyrRawCollint senses;
  for (VyrFace* const face : selected) {
    short sense = 1;
    // The sense of each face in the source body, kept in step with cells; it stays 1 if the call
    // does not set it.
    body_->Owns(face, &sense);
    cells.Append(face);
    senses.Append(sense);
  }
  // This works on the senses and must come before the domains are made from them.
  VyrCellGroups::TurnWhereMoreMet(cells, senses);
  VyrUnfinishedBody result(GetFactory());
  VyrListPtrVyrDomain made;
  // With no faces selected the step is skipped, and the result is an empty body, not null. If the
  // run throws, Keep is not reached and the result stays null.
  if (cells.Size()) VyrTopToolsCreateDomains(result.Get(), cells, senses, made, GetTopData()).Run();
  SetResult(result.Keep());
  return 0;
}

// Takes barriers and gives the faces only through the result body. The two overloads differ in the
// last pointer's type alone, so a bare nullptr there is ambiguous.
VyrGMMorphantSelectFaceBasicOpe* VyrCreateLiveSelectFaceBasicOpe(VyrTopData* data, VyrBody* body,
                                                                 const VyrListPtrVyrFace& faces,
                                                                 VyrGMMorphantSelectFacePropagateMode mode,
                                                                 const VyrListPtrVyrCell* barriers) {
  if (VyrIsMissing({data, body})) return nullptr;
  return new VyrGMMorphantSelectFaceBasicOpe(data, body, faces, mode, barriers ? *barriers : VyrListPtrVyrCell());
}

// Takes no barriers but fills the caller's list. The pointer is stored and written to during the
// run, so the list must live until then.
VyrGMMorphantSelectFaceBasicOpe* VyrCreateLiveSelectFaceBasicOpe(VyrTopData* data, VyrBody* body,
                                                                 const VyrListPtrVyrFace& faces,
                                                                 VyrGMMorphantSelectFacePropagateMode mode,
                                                                 VyrListPtrVyrFace* selected) {
  return VyrIsMissing({data, body}) ? nullptr
                                    : new VyrGMMorphantSelectFaceBasicOpe(data, body, faces, mode, {}, selected);
}

long VyrGMMorphantSelectFacesBasic(VyrBody* body, const VyrListPtrVyrFace& faces,
                                   VyrGMMorphantSelectFacePropagateMode mode, VyrListPtrVyrFace& selected,
                                   VyrListPtrVyrFace& around, unsigned char, VyrSoftwareConfiguration* configuration) {
  return SelectFaces(body, faces, mode, VyrCellHashTable(), selected, &around, configuration);
}

// Unlike the overload above, this one accepts a null list for the faces around.
long VyrGMMorphantSelectFacesBasic(VyrBody* body, const VyrListPtrVyrFace& faces,
                                   VyrGMMorphantSelectFacePropagateMode mode, VyrListPtrVyrFace& selected,
                                   VyrListPtrVyrFace* around, unsigned char, VyrSoftwareConfiguration* configuration,
                                   unsigned char) {
  return SelectFaces(body, faces, mode, VyrCellHashTable(), selected, around, configuration);
}

// Faces are joined where they meet smoothly within the given angle, in place of the body's own
// sharpness angle, and there is neither mode nor barrier.
long VyrGMMorphantSelectFacesWithAnglePropagationBasic(VyrBody* body, const VyrListPtrVyrFace& faces, double angle,
                                                       VyrListPtrVyrFace& selected,
                                                       VyrSoftwareConfiguration* configuration, unsigned char,
                                                       VyrListPtrVyrFace* around) {
  VyrTopData data(configuration);
  return SelectFaces(body, faces, MeetAt(angle, data), selected, around);
}
