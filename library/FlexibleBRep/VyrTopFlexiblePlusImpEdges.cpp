/*
 * Collects the edges to move, each with a transformation and a mode, and brings them into the form
 * the run needs. The setters append to edgeSets_ and note in edgeLayout_ whether edges came
 * singly, in sets or mixed; bad input there only raises hasInvalidInput_. PrepareEdgeSets comes
 * after the setters, reads that layout and gathers, splits or expands the sets, keeping edgeSets_,
 * edgesComeInSets_ and edgeLayout_ in step. Throughout, the cells and modes of a set are parallel
 * lists counted from 1.
 */
#include <algorithm>

#include "FlexiblePlusSupport.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrTopFlexiblePlusImp.h"
#include "VyrTopFlexiblePlusLoc.h"
#include "VyrTopTools.h"
#include "VyrTransfoManager.h"

// Moved edges come one by one or in sets. Before the run those that touch and move alike are brought together.

VyrRawCollint VyrTopFlexiblePlusImp::TakeModes(const VyrRawCollint* modes, int count) {
  // A null list is valid and means mode 0 throughout. A list of the wrong length, or with a value
  // other than 0 and 1, raises the flag and is replaced by zeros, so the result has count entries
  // either way.
  const bool fits = !modes || (modes->Size() == count &&
                               std::ranges::all_of(*modes, [](int mode) { return mode == 0 || mode == 1; }));
  if (!fits) hasInvalidInput_ = true;
  if (modes && fits) return *modes;
  VyrRawCollint none;
  for (int i = 0; i < count; ++i) none.Append(0);
  return none;
}

bool VyrTopFlexiblePlusImp::IsTangentOrMoved(const VyrEdge* edge) const {
  return given_.tangentEdges.Locate(edge) ||
         std::ranges::any_of(edgeSets_, [&](const auto& set) { return set.cells.Locate(edge) != 0; });
}

void VyrTopFlexiblePlusImp::SetEdgeTransfo(VyrEdge* edge, const VyrMathTransformation& transfo, int mode) {
  if (!edge || IsTangentOrMoved(edge) || (mode != 0 && mode != 1)) {
    hasInvalidInput_ = true;
  } else {
    VyrFlexibleSet<VyrEdge>& set = edgeSets_.emplace_back();
    set.cells = {edge};
    set.transfo = transfo;
    set.modes.Append(mode);
    edgesComeInSets_ = takesEdgeSets_;
  }
  // The layout moves on even when the edge was refused, so PrepareEdgeSets can tell refused input
  // from no input.
  if (edgeLayout_ == kNothingGiven) {
    edgeLayout_ = kSingleEdges;
  } else if (edgeLayout_ == kEdgeSets &&
             !VyrIsAtLevel(configuration_, VyrKroVersionLevel_FlexiblePlus_R30SP1_ListesMixtes)) {
    edgeLayout_ = kMixed;
  }
}

void VyrTopFlexiblePlusImp::SetEdgesTransfo(VyrListPtrVyrEdge& edges, const VyrMathTransformation& transfo,
                                            const VyrRawCollint* modes) {
  takesEdgeSets_ ? RecordEdgeSet(edges, transfo, modes) : RecordEdgesOneByOne(edges, transfo, modes);
}

void VyrTopFlexiblePlusImp::RecordEdgesOneByOne(VyrListPtrVyrEdge& edges, const VyrMathTransformation& transfo,
                                                const VyrRawCollint* modes) {
  if (!edges.Size()) hasInvalidInput_ = true;
  const VyrRawCollint taken = TakeModes(modes, edges.Size());
  for (int i = 1; i <= edges.Size(); ++i) SetEdgeTransfo(edges[i], transfo, taken[i]);
}

void VyrTopFlexiblePlusImp::RecordEdgeSet(VyrListPtrVyrEdge& edges, const VyrMathTransformation& transfo,
                                          const VyrRawCollint* modes) {
  const int given = edges.Size();
  // The caller's own list is shortened here. Three edges with one given twice leave two, so three
  // modes no longer fit and TakeModes falls back to zeros.
  edges.RemoveDuplicates();
  edges.RemoveNulls();
  if (!given || edges.Size() < given ||
      std::ranges::any_of(edges, [&](auto* edge) { return IsTangentOrMoved(edge); })) {
    hasInvalidInput_ = true;
  }
  // Appended only after the check above, or each edge would be found in its own set and count as
  // already moved.
  edgeSets_.push_back({edges, transfo, TakeModes(modes, edges.Size())});
  edgesComeInSets_ = true;
  if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_FlexiblePlus_R30SP1_ListesMixtes) ||
      edgeLayout_ == kNothingGiven) {
    edgeLayout_ = kEdgeSets;
  } else if (edgeLayout_ == kSingleEdges) {
    edgeLayout_ = kMixed;
  }
}

void VyrTopFlexiblePlusImp::PrepareEdgeSets() {
  if (edgeSets_.empty()) {
    // Edges were given but none was recorded, so the input is refused instead of running as if
    // nothing had been asked.
    if (edgeLayout_ != kNoEdges && edgeLayout_ != kNothingGiven) ThrowInvalidInput();
    edgeLayout_ = kNoEdges;
  } else if (options_.levelCRT >= 1 || edgeLayout_ == kMixed) {
    ExpandEdgeSets();
  } else if (edgeLayout_ == kEdgeSets) {
    SplitEdgeSets();
  } else if (edgeLayout_ == kSingleEdges) {
    GatherSingleEdges();
  } else if (edgeLayout_ != kOneTransfoPerEdge && edgeLayout_ != kSetsKept) {
    ThrowInvalidInput();
  }
}

void VyrTopFlexiblePlusImp::GatherSingleEdges() {
  edgeLayout_ = kNothingToDo;
  edgesComeInSets_ = false;
  // In this layout each set holds exactly one edge, so cells[1] and modes[1] stand for the whole
  // set.
  const auto isLoose = [this](const auto& set) { return !VyrTopTools::GetShell(body_, set.cells[1]); };
  if (edgeSets_.size() == 1 || !faceSets_.empty() || std::ranges::any_of(edgeSets_, isLoose)) return;
  edgeLayout_ = kSetsKept;
  const double tolerance = factory_->GetResolution() * 0.001;
  std::vector<VyrFlexibleSet<VyrEdge>> groups;
  for (const VyrFlexibleSet<VyrEdge>& single : edgeSets_) {
    VyrMathTransformation inverse;
    if (single.transfo.ComputeInverse(inverse) != 0) ThrowInvalidInput();
    // Two moves agree when one times the inverse of the other has almost no rotation or shift
    // left. Each edge is compared with the first edge of a group, so small differences cannot add
    // up along a group.
    const auto group = std::ranges::find_if(groups, [&](const VyrFlexibleSet<VyrEdge>& other) {
      const VyrMathTransformation difference = other.transfo * inverse;
      return (difference.GetMatrix() - VyrMath3x3Matrix()).InfiniteNorm() < tolerance &&
             difference.GetVector().Norm() < tolerance;
    });
    if (group == groups.end()) {
      groups.push_back(single);
    } else {
      group->cells.Append(single.cells[1]);
      group->modes.Append(single.modes[1]);
    }
  }
  if (groups.size() == edgeSets_.size()) return;
  edgeSets_.clear();
  // Equal moves are not enough, the edges must also touch. If a, b and c move alike and only a and
  // b touch, the parts are {a, b} and {c}.
  for (const VyrFlexibleSet<VyrEdge>& group : groups) AppendParts(group, edgeSets_);
  edgesComeInSets_ = true;
  if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_FlexiblePlus_R30SP1_ListesMixtes)) edgeLayout_ = kEdgeSets;
}

void VyrTopFlexiblePlusImp::AppendParts(const VyrFlexibleSet<VyrEdge>& set,
                                        std::vector<VyrFlexibleSet<VyrEdge>>& parts) const {
  VyrListPtrVyrCell ordered;
  VyrRawCollint sizes;
  body_->GroupConnectedCells(set.cells, ordered, sizes);
  if (ordered.Size() != set.cells.Size()) ThrowBadTopology();
  int next = 1;
  for (const int size : sizes) {
    VyrFlexibleSet<VyrEdge>& part = parts.emplace_back();
    part.transfo = set.transfo;
    for (const int end = next + size; next < end; ++next) {
      // Grouping changes the order of the cells, so the place in the old set is looked up to give
      // each edge its own mode again.
      const int place = set.cells.Locate(static_cast<VyrEdge*>(ordered[next]));
      if (!place) ThrowBadTopology();
      part.cells.Append(set.cells[place]);
      part.modes.Append(set.modes[place]);
    }
  }
}

void VyrTopFlexiblePlusImp::SplitEdgeSets() {
  // This must come before the layout changes, because ExpandEdgeSets accepts levelCRT -1 only
  // while the layout is still kEdgeSets.
  if (!faceSets_.empty()) return ExpandEdgeSets();
  edgeLayout_ = kSetsKept;
  std::vector<VyrFlexibleSet<VyrEdge>> parts;
  for (const VyrFlexibleSet<VyrEdge>& set : edgeSets_) AppendParts(set, parts);
  // Each set yields at least one part, so equal counts mean that no set fell apart and the old
  // sets can stay.
  if (parts.size() == edgeSets_.size()) return;
  edgeSets_ = std::move(parts);
  if (std::ranges::any_of(edgeSets_, [](const auto& set) { return set.cells.Size() > 1; })) return;
  edgesComeInSets_ = false;
  edgeLayout_ = kOneTransfoPerEdge;
}

void VyrTopFlexiblePlusImp::ExpandEdgeSets() {
  if ((options_.levelCRT == -1 && edgeLayout_ != kEdgeSets) || !edgesComeInSets_) ThrowInvalidInput();
  std::vector<VyrFlexibleSet<VyrEdge>> singles;
  for (const VyrFlexibleSet<VyrEdge>& set : edgeSets_) {
    // A set of three edges becomes three sets with the same transformation, each with the mode of
    // its edge.
    for (int i = 1; i <= set.cells.Size(); ++i) {
      VyrFlexibleSet<VyrEdge>& single = singles.emplace_back();
      single.cells = {set.cells[i]};
      single.transfo = set.transfo;
      single.modes.Append(set.modes[i]);
    }
  }
  edgeSets_ = std::move(singles);
  edgesComeInSets_ = false;
  edgeLayout_ = kOneTransfoPerEdge;
}
