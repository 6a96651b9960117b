/*
 * Keeps an ordered list of edges with a tag for each, explicit edges first and implicit ones
 * behind them. edges_ and tags_ run in parallel, and firstImplicit_ is the position, counted from
 * 1, where the implicit edges begin, or 0 without them. While it is set, explicit edges are
 * refused, which keeps the two groups apart.
 */
#include "VyrListOfKeepEdges.h"

#include "VyrEdge.h"
#include "VyrErrors.h"

int VyrListOfKeepEdges::AppendExplicit(VyrEdge* edge) {
  VyrListPtrVyrEdge edges{edge};
  return AppendExplicit(&edges);
}

int VyrListOfKeepEdges::AppendExplicit(VyrListPtrVyrEdge* edges) {
  if (!edges || firstImplicit_) return 0;
  int position = 0;
  for (VyrEdge* const edge : *edges) {
    if (!edge || !edges_.AppendIfAbsent(edge)) continue;
    // New edges of one call share a tag, and lastTag_ moves on only if one was added. With
    // lastTag_ at 4, two new edges both get 5.
    tags_.Append(lastTag_ + 1);
    position = Size();
  }
  if (position) ++lastTag_;
  return position;
}

int VyrListOfKeepEdges::AppendImplicit(VyrEdge* edge) {
  if (!edge || !edges_.AppendIfAbsent(edge)) return 0;
  tags_.Append(++lastTag_);
  if (!firstImplicit_) firstImplicit_ = Size();
  return Size();
}

bool VyrListOfKeepEdges::Check() const {
  if (tags_.Size() != edges_.Size()) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  return true;
}

void VyrListOfKeepEdges::CleanUp() {
  tags_.RemoveAll();
  edges_.RemoveAll();
  copy_.RemoveAll();
  firstImplicit_ = 0;
}

VyrListPtrVyrEdge* VyrListOfKeepEdges::GetCopyOfEdgeList() {
  Check();
  copy_ = edges_;
  return &copy_;
}

VyrEdge* VyrListOfKeepEdges::Read(int i, bool* implicit, int* tag) const {
  if (i < 1 || i > Size()) return nullptr;
  if (implicit) *implicit = firstImplicit_ && i >= firstImplicit_;
  if (tag && Check()) *tag = tags_[i];
  return edges_[i];
}

void VyrListOfKeepEdges::RemoveAnyImplicit() {
  Check();
  if (!firstImplicit_) return;
  edges_.Size(firstImplicit_ - 1);
  tags_.Size(firstImplicit_ - 1);
  firstImplicit_ = 0;
}

void VyrListOfKeepEdges::RemoveNulls() {
  Check();
  const int firstImplicit = firstImplicit_;
  // Backwards, so that a removal does not shift positions still to be visited. With implicit edges
  // from 3 on and nulls at 1 and 4, firstImplicit_ ends at 2.
  for (int i = Size(); i >= 1; --i) {
    if (edges_[i]) continue;
    edges_.RemovePosition(i);
    tags_.RemovePosition(i);
    if (i < firstImplicit) --firstImplicit_;
  }
  if (firstImplicit_ > Size()) firstImplicit_ = 0;
}

int VyrListOfKeepEdges::Replace(VyrEdge* oldEdge, VyrEdge* newEdge, int* position) {
  // A given position wins over the search, but it must hold oldEdge if that is given too.
  int at = position ? *position : oldEdge ? Locate(oldEdge) : 0;
  if (at < 1 || at > Size() || (position && oldEdge && edges_[at] != oldEdge)) return 0;
  edges_[at] = newEdge;
  return at;
}
