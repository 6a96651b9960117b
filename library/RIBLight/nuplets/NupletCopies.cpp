/*
 * Copies supports, tracks, ends and flags from one nuplet to another and brings a nuplet up to
 * date after a journal has replaced its cells. Input (supports, tool, transition) and results
 * (tracks, end vertices, contacts) are copied by separate methods, and a third copies the contacts
 * of one support only. Tracks are counted references, so each replacement takes the new one before
 * it gives up the old. Supports count from 1, while the track array behind them counts from 0.
 */
#include "RibDebugDisplay.h"
#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKronull.h"
#include "VyrShell.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"

// What one nuplet takes over from another, and what a journal changes in it.

namespace {

// An empty list gives null and more than one image throws, so an ambiguous list has to be narrowed
// down before.
VyrCell* GetOnlyImage(const VyrListPtrVyrGeometry& images) {
  if (images.Size() > 1) throw QuillonInternalError(QuillonFault::Inconsistent);
  return images.Size() == 1 ? VyrTopRibObject::ConvertToCell(images[1]) : nullptr;
}

// Of several images, those that can be a track: edges of others and edges outside the shell cannot.
void KeepTrackImages(VyrListPtrVyrGeometry& images, const VyrListPtrVyrEdge& others, const VyrShell* shell) {
  VyrListPtrVyrGeometry kept;
  for (VyrGeometry* const image : images) {
    const auto* const edge = VyrAs<VyrEdge>(image);
    // An image that is no edge stays in any case, and without a shell ownership is not asked.
    if (!edge || (!others.Locate(edge) && (!shell || shell->Owns(edge)))) kept.Append(image);
  }
  images = kept;
}
}  // namespace

void VyrTopRibNuplet::DuplicateContents(VyrTopRibNuplet* other) {
  if (VyrIsMissing({other})) return;
  for (int i = 1; i <= GetDimension(); ++i) SetSupport(i, *other->GetSupp(i));
  SetTool(other->tool_);
  transition_ = other->transition_;
  // A source without states leaves the states here as they were.
  if (!other->relimStates_.empty()) {
    relimStates_ = other->relimStates_;
    // The states run parallel to the ends of this nuplet: six states copied to four ends lose the
    // last two, and four copied to six gain two unknown ones.
    relimStates_.resize(ends_.size(), kStateUnknown);
  }
  orientation_ = other->orientation_;
  sigmaNuplet_ = other->sigmaNuplet_;
}

void VyrTopRibNuplet::DuplicateOutputs(VyrTopRibNuplet* other) {
  if (VyrIsMissing({other})) return;
  if (other == this) return;
  // A source with more supports is accepted and its surplus ignored; one with fewer is refused
  // before anything has changed.
  if (other->GetDimension() < GetDimension()) throw QuillonInternalError(QuillonFault::BadSupport);
  SetGeoNuplet(other->geoNuplet_.get());
  VyrTopRibMacroTool* const macroTool = tool_ ? GetMacroTool() : nullptr;
  for (int i = 1; i <= GetDimension(); ++i) {
    Track& track = tracks_[i - 1];
    const Track& source = other->tracks_[i - 1];
    // Taken before the release below, so that a cell that is both old and new track never loses
    // its last reference in between.
    AddReference(source.cell);
    ReleaseReference(track.cell, macroTool, track.isVertex);
    track.cell = source.cell;
    track.isVertex = source.isVertex;
    for (const int side : {-1, 1}) {
      unsigned char isBounding = 0;
      VyrVertex* const vertex = other->GetEndVertex(side, i, &isBounding);
      AddEndVertex(side, isBounding ? nullptr : vertex, i);
      // Comes after AddEndVertex, so that contact type and link cell are those of the source
      // whatever that call did to them.
      GetEnd(side, i) = other->GetEnd(side, i);
    }
  }
  vertexOnExactInterpol_ = other->vertexOnExactInterpol_;
  orientation_ = other->orientation_;
  solLocked_ = other->solLocked_;
  splitEnd_ = other->splitEnd_;
}

// Tracks and end vertices stay as they are. Orientation and lock belong to the whole nuplet, so
// copying one support changes them for the others too.
void VyrTopRibNuplet::DuplicateOutputsOnSupport(VyrTopRibNuplet* other, int otherSupport, int support) {
  if (!other || otherSupport < 1 || otherSupport > other->GetDimension() || support < 1 || support > GetDimension()) {
    return VyrKronull();
  }
  for (const int side : {-1, 1}) GetEnd(side, support) = other->GetEnd(side, otherSupport);
  orientation_ = other->orientation_;
  solLocked_ = other->solLocked_;
}

void VyrTopRibNuplet::ClearOutputs() {
  for (int i = 1; i <= GetDimension(); ++i) {
    AddTrack(nullptr, i, false);
    for (const int side : {-1, 1}) {
      // Has to be called here, since SwapEndVertex returns early when the vertex is already null
      // and would leave the contact standing.
      ClearContact(side, i);
      SwapEndVertex(nullptr, i, side);
    }
  }
  if (debugGeometries_.Size() > 0) ClearDebugGeometry(debugGeometries_);
}

// ---- Journals

void VyrTopRibNuplet::UpdateWithJournal(VyrKroJournalList*, VyrSewingCompl&) {
  throw QuillonInternalError(QuillonFault::NoGeometry);
}

void VyrTopRibNuplet::UpdateWithJournal(VyrKroJournalList* journal, VyrListPtrVyrEdge& edges, VyrShell* shell) {
  if (VyrIsMissing({journal})) return;
  for (int i = 1; i <= GetDimension(); ++i) {
    VyrTopRibSupport* const support = GetSupp(i);
    VyrListPtrVyrGeometry images;
    if (VyrCell* const cell = support->GetSuppCell()) {
      journal->FindLasts(cell, images);
      VyrCell* const image = GetOnlyImage(images);
      // A support without an image keeps its cell, whereas a track without one is taken away
      // below.
      if (image && image != cell) support->SetSuppCell(image);
    }

    VyrCell* const track = GetTrack(i);
    images.RemoveAll();
    if (track) journal->FindLasts(track, images);
    // A single image is not filtered: it is taken even if it is among the edges or outside the
    // shell.
    if (images.Size() > 1) KeepTrackImages(images, edges, shell);
    VyrCell* const image = GetOnlyImage(images);
    if (!image || image != track) SwapTrack(i, image, nullptr, false);
  }
}

// ---- Locked supports

void VyrTopRibNuplet::LockSupportsInFormol() {
  VyrTopRibMacroTool* const macroTool = GetMacroTool();
  if (!macroTool) return;
  for (int i = 1; i <= GetDimension(); ++i) {
    const VyrCell* const cell = GetSupp(i)->GetSuppCell();
    // Supports without a cell or without geometry are passed over.
    if (cell && cell->GetGeometry()) macroTool->LockSupportsInFormol(cell->GetGeometry());
  }
}

void VyrTopRibNuplet::DeleteFormol() {
  if (VyrTopRibMacroTool* const macroTool = GetMacroTool()) macroTool->DeleteFormol();
}
