// What is prolonged, and how.
#include "VyrExtrapolOpWireOnShell.h"

#include <algorithm>

#include "LaidWires.h"
#include "VyrAllDomainsOf.h"
#include "VyrAs.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrExtrapolWireOnShellContext.h"
#include "VyrExtrapolationAttributes.h"
#include "VyrFeatureLevel.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrIsOnFreeBorder.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrKroVersionLevels.h"
#include "VyrOperatorIds.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopCutting.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"

VyrExtrapolOpWireOnShell::VyrExtrapolOpWireOnShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                   VyrBody* shell)
    : VyrTopOperator(factory, topData), wireBody_(wire), shellBody_(shell) {
  // The shell is not asked for here; Append checks for it before using it.
  VyrIsMissing({factory, wire});
  // It edits cells that are still to be reported, so it has no journal.
  VyrTopData silent(GetSoftwareConfiguration());
  topologicalOperator_.reset(VyrCreateTopologicalOperator(factory, &silent));
  // Created second, because it receives a plain pointer to the topological operator.
  context_ = std::make_unique<VyrExtrapolWireOnShellContext>(factory, topologicalOperator_.get());
}

VyrExtrapolOpWireOnShell::~VyrExtrapolOpWireOnShell() = default;

VyrExtrapolOpWireOnShell* VyrCreateExtrapolOpWireOnShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                         VyrBody* shell) {
  return new VyrExtrapolOpWireOnShell(factory, topData, wire, shell);
}

const VyrString* VyrExtrapolOpWireOnShell::GetDefaultOperatorId() {
  return &VyrOperatorId_ExtrapolOpWireOnShell;
}

void VyrExtrapolOpWireOnShell::RequireDefinitionOfInputAndOutputObjects() {
  if (wireBody_) AddInputBody(wireBody_.get(), VyrTopCheckJournalInputBody);
  if (shellBody_) AddInputBody(shellBody_, VyrTopCheckJournalInputObject);
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

void VyrExtrapolOpWireOnShell::SetJournalFromEdges() {
  context_->GetOptions().journalFromEdges = 1;
}

void VyrExtrapolOpWireOnShell::SetNoSelfIntersectionCheck() {
  context_->GetOptions().checkSelfIntersection = false;
}

void VyrExtrapolOpWireOnShell::SetPartialExtrapol(short on) {
  context_->GetOptions().partialExtrapol = on != 0;
}

// To affect a named end this has to be set before Append, which reads the option while making its
// marks and also asks for a software level.
void VyrExtrapolOpWireOnShell::SetAllowExtrapolTangentBorder(short on) {
  context_->GetOptions().allowExtrapolTangentBorder = on != 0;
}

void VyrExtrapolOpWireOnShell::SetUseExistingGeometry(short on) {
  context_->GetOptions().useExistingGeometry = on;
}

// ---- Marks

void VyrExtrapolOpWireOnShell::RequireLaidWires() {
  // The journal doubles as the sign that this was done. It is set even when nothing had to be laid
  // down, so the wires are examined once, and only after LayWiresDown has returned, so a throw
  // does not count as done.
  if (layDownJournal_) return;
  auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  VyrTopData data(GetSoftwareConfiguration(), journal.get());
  VyrBody* const laid = LayWiresDown(GetFactory(), &data, wireBody_.get(), shellBody_, GetFactory()->GetResolution());
  layDownJournal_ = std::move(journal);
  if (laid) laidWires_ = std::make_unique<VyrScratch<VyrBody>>(GetFactory(), laid);
}

template <class Visit>
void VyrExtrapolOpWireOnShell::ForAllWiresOnShells(Visit visit) const {
  // The two lists are paired by index, which relies on LayWiresDown keeping the number and order
  // of the wires.
  const auto given = VyrAllDomainsOf<VyrWire>(wireBody_.get()), wires = VyrAllDomainsOf<VyrWire>(GetLaidWires());
  const VyrListPtrVyrShell shells = VyrAllDomainsOf<VyrShell>(shellBody_);
  for (int i = 1; i <= wires.Size(); ++i) {
    VyrWire* const wire = wires[i];
    // Vertices holds the ends of the given wire, by which callers and marks name them. Laid and
    // tangents come from the wire on the shell, where the geometry is tested.
    Ends ends;
    given[i]->GetExtremities(ends.vertices[0], ends.vertices[1]);
    wire->GetExtremities(ends.laid[0], ends.laid[1], &ends.tangents[0], &ends.tangents[1]);
    // A wire without two ends, such as a closed one, has nothing to prolong.
    if (!ends.laid[0] || !ends.laid[1]) continue;
    for (VyrShell* const shell : shells) {
      // A wire that cuts several shells is visited once for each of them, so one end can receive
      // several marks.
      if (topologicalOperator_->IsCutting(shellBody_, shell, wire)) visit(wire, shell, ends);
    }
  }
}

void VyrExtrapolOpWireOnShell::Append(VyrVertex* vertex, double length) {
  if (VyrIsMissing({vertex, shellBody_, wireBody_.get()})) return;
  // Only a free end of the wires can be prolonged. An inner vertex, where two edges meet, bounds
  // two cells and is refused.
  if (vertex->GetNbBoundedCells(wireBody_.get()) != 1) throw MakeError(kInvalidWire, nullptr);
  static const int level = VyrGetFeatureLevel("AllowExtrapWireOnShellForBordTangent",
                                              VyrKroVersionLevel_AllowExtrapWireOnShellForBordTangent);
  const bool mayFollowBorder =
      context_->GetOptions().allowExtrapolTangentBorder && VyrIsAtLevel(GetSoftwareConfiguration(), level);
  // From the first named end on, only named ends are prolonged: SetDefaultBehaviour returns at
  // once when this is 0.
  context_->GetOptions().defaultBehaviour = 0;
  RequireLaidWires();
  ForAllWiresOnShells([&](VyrWire* wire, VyrShell* shell, const Ends& ends) {
    for (const int end : {0, 1}) {
      if (ends.vertices[end] != vertex) continue;
      AddMark(wire, shell, vertex, length, mayFollowBorder && GoesOnAlongBorder(ends.laid[end], ends.GetWayOut(end)));
    }
  });
}

std::unique_ptr<VyrWireOnShellExtrSpecAttr> VyrExtrapolOpWireOnShell::MakeAttribute(VyrWire* wire, VyrShell* shell,
                                                                                    double length) {
  // Zero and negative lengths mean up to the border, so the 0 from SetDefaultBehaviour gives a
  // border mark, while 5.0 gives a length mark.
  if (length > 0) return std::make_unique<VyrWireOnShellExtrSpecLengthAttr>(wire, shell, length);
  return std::make_unique<VyrWireOnShellExtrSpecBorderAttr>(wire, shell);
}

void VyrExtrapolOpWireOnShell::AddMark(VyrWire* wire, VyrShell* shell, VyrVertex* vertex, double length,
                                       bool onBorder) {
  auto attribute = MakeAttribute(wire, shell, length);
  attribute->SetExtrapolateOnBorder(onBorder);
  marks_.push_back({vertex, std::move(attribute)});
}

void VyrExtrapolOpWireOnShell::SetWays(const std::vector<VyrUnfoldedWay>& ways, double length) {
  ways_ = ways;
  lengthOfWays_ = length;
}

// All ends go on that do not reach the border. Of a wire that joins two places of the border, those do that touch it
// smoothly.
void VyrExtrapolOpWireOnShell::SetDefaultBehaviour() {
  if (!context_->GetOptions().defaultBehaviour) return;
  // Marks are built afresh, so a second call does not double them. Marks from Append are not lost,
  // as Append has switched this behaviour off.
  marks_.clear();
  ForAllWiresOnShells([&](VyrWire* wire, VyrShell* shell, const Ends& ends) {
    bool isOnBorder[2], isTangent[2] = {false, false};
    for (const int end : {0, 1}) isOnBorder[end] = VyrIsOnFreeBorder(ends.laid[end], shell);
    // Tangency is looked at only when both ends touch the border, and only from this level on.
    // Otherwise isTangent stays false and an end on the border is left as it is.
    if (isOnBorder[0] && isOnBorder[1] &&
        VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_ExtrapolWire_R18SP5)) {
      for (const int end : {0, 1}) {
        isTangent[end] = GoesOnAlongBorder(ends.laid[end], ends.GetWayOut(end));
      }
    }
    for (const int end : {0, 1}) {
      VyrVertex* const vertex = ends.vertices[end];
      // With end 0 on the border and end 1 inside the shell, only end 1 gets a mark. An end inside
      // needs no tangency.
      if (isOnBorder[end] && !isTangent[end]) continue;
      // Where wires of the body meet, the vertex bounds more than one cell and is not a free end.
      if (vertex->GetNbBoundedCells(wireBody_.get()) == 1) AddMark(wire, shell, vertex, 0, isTangent[end]);
    }
  });
}

bool VyrExtrapolOpWireOnShell::GoesOnAlongBorder(VyrVertex* vertex, const VyrMathVector& wayOut) const {
  const auto isAlong = [&](const VyrEdge* edge, const VyrVertex* place, int sense) {
    VyrCrvParam at;
    VyrMathVector along;
    // Parallel alone accepts both directions. With a sense given, the edge must also lead the way
    // the wire goes: a dot product of -1 with sense -1 gives 1 and passes, with sense 1 it fails.
    return place->GetParamOnEdge(edge, at) && edge->GetTangent(at, along) && along.IsParallel(wayOut) &&
           (sense == 0 || along * wayOut * sense > 0);
  };
  VyrListPtrVyrCell supports;
  VyrTopologicalOperator::GetAllCellSupports(vertex, supports, 0);
  for (VyrCell* const support : supports) {
    // Inside an edge one can go on either way, hence sense 0. The first edge found decides, even
    // when the answer is false.
    if (const auto* const edge = VyrAs<VyrEdge>(support)) return isAlong(edge, vertex, 0);
    const auto* const corner = VyrAs<VyrVertex>(support);
    // A support that is neither an edge nor a vertex of the shell body says nothing about its
    // border, so the search goes on.
    if (!corner || !corner->IsIn(shellBody_)) continue;
    VyrListPtrVyrCell edges;
    corner->GetBoundedCells(shellBody_, edges);
    return std::ranges::any_of(edges, [&](const VyrCell* cell) {
      const auto* const edge = static_cast<const VyrEdge*>(cell);
      // At a corner only border edges count, those that bound a single face, and the side tells
      // which way each leaves the corner.
      return edge->GetNbBoundedCells(shellBody_) == 1 && isAlong(edge, corner, corner->GetSide(edge));
    });
  }
  return false;
}

// The border goes before a length.
const VyrWireOnShellExtrSpecAttr* VyrExtrapolOpWireOnShell::FindMark(const VyrVertex* vertex) const {
  const VyrWireOnShellExtrSpecAttr* found = nullptr;
  for (const Mark& mark : marks_) {
    if (mark.vertex != vertex) continue;
    // Any mark without a length is a border mark and ends the search. Of several lengths the first
    // is kept: marks of 5, border, 8 give the border, while 5, 8 give 5. The mark stays owned by
    // marks_.
    if (!dynamic_cast<const VyrWireOnShellExtrSpecLengthAttr*>(mark.attribute.get())) return mark.attribute.get();
    if (!found) found = mark.attribute.get();
  }
  return found;
}

// ---- Errors

// Its cells lie on the shell without cutting it.
VyrBody* VyrExtrapolOpWireOnShell::CopyForDiagnosis(VyrBody* body) const {
  // The duplication gets top data without a journal, as the copy serves only to show an error and
  // is no result to report.
  VyrTopData silent(GetSoftwareConfiguration());
  VyrBody* const copy = GetFactory()->CreateBody();
  const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(copy->CreateSmartDuplicator(body, &silent));
  if (!duplicator) return copy;  // of another factory
  duplicator->SetFullDuplication(1);
  duplicator->Run();
  VyrTopCutting::DesactivateCutting(copy);
  return copy;
}

VyrTopOpInError VyrExtrapolOpWireOnShell::MakeError(const char* key, VyrBody* extended,
                                                    std::source_location place) const {
  const auto diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(key));
  VyrListPtrVyrBody others;
  // The extended wire is optional; Append passes null because nothing has been prolonged yet.
  if (extended) others.Append(CopyForDiagnosis(extended));
  // The diagnosis points to copies, so what is shown does not depend on the working bodies.
  diagnosis->SetLocation({CopyForDiagnosis(wireBody_.get())}, others);
  VyrTopOpInError error(key, "VyrQuillon", place);
  error.AppendDiagnosis(diagnosis.get());
  return error;
}
