/*
 * Offers helpers that tidy and check bodies, compare them, build new ones from loose cells, and
 * pass journal reports and warnings along. Apart from DuplicateOnlyBody, the makers of bodies
 * reduce their input to a flat list of cells and hand it to CallTopToolsCreateDomains. The methods
 * use no member data: results travel through return values, through lists that are appended to and
 * not cleared, and through changes to the bodies, edges and vertices passed in.
 */
#include "NewTopoProtectedUtilities.h"

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrDomainCuts.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtTopOperator.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrLoop.h"
#include "VyrLyingLinks.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrRecordedBody.h"
#include "VyrReportedCells.h"
#include "VyrSimCurve.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSurface.h"
#include "VyrTopCutting.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrTopologicalOperator.h"
#include "VyrTouchMarks.h"
#include "VyrVertex.h"

namespace {

// The cells of the highest dimension in each domain.
void AppendOwnCells(VyrTopology* topology, VyrListPtrVyrCell& cells) {
  // A cell stands for itself; a body is first opened into its domains, and whatever is left is
  // taken to be a domain.
  if (topology->GetRole() == VyrTopology::kCell) return cells.Append(static_cast<VyrCell*>(topology));
  VyrListPtrVyrDomain domains;
  if (topology->IsATypeOf(VyrBody::kTypeId)) {
    static_cast<VyrBody*>(topology)->GetAllDomains(domains, 0, 2);
  } else {
    domains.Append(static_cast<VyrDomain*>(topology));
  }
  for (const VyrDomain* const domain : domains) {
    for (int i = 1; i <= domain->GetNbCells(); ++i) cells.Append(domain->GetCell(i));
  }
}

bool HoldsAny(const VyrBody* body, const VyrCellHashTable* cells) {
  // A null table counts as empty, which lets CreateBodiesForError pass its optional edges straight
  // in.
  if (!cells) return false;
  return std::any_of(cells->begin(), cells->end(), [&](const VyrCell* cell) { return cell->IsIn(body); });
}

}  // namespace

// ---- Cleaning and checking

void NewTopoProtectedUtilities::CleanTemporaryBoolean(VyrBody* body) {
  if (!body || body->IsDeleted()) return;
  VyrTopCutting::DesactivateCutting(body);
  VyrTopologicalOperator cleaner(body->GetFactory(), nullptr);
  VyrListPtrVyrDomain domains;
  body->GetAllDomains(domains);
  for (VyrDomain* const domain : domains) cleaner.CleanDisconnectInfo(domain);
  cleaner.RecalculateTouched(body);
}

// Returns 2 as soon as one touch mark is found and 0 otherwise, also when there is no factory or
// it has no marks. The list of carriers is asked first because the second test has to walk through
// every object of the factory.
int NewTopoProtectedUtilities::CheckResidualTouchedInFactory(VyrGeoFactory* factory) {
  constexpr int kFailed = 2;
  const VyrTouchMarks* const marks = factory ? VyrTouchMarks::Get(factory) : nullptr;
  if (!marks) return 0;
  if (marks->GetCarriers().begin() != marks->GetCarriers().end()) return kFailed;
  // Next(nullptr) gives the first object, and a null result ends the walk.
  for (const VyrGeometry* object = factory->Next(nullptr); object; object = factory->Next(object)) {
    if (object->IsATypeOf(VyrCell::kTypeId) && marks->IsMarked(static_cast<const VyrCell*>(object), nullptr)) {
      return kFailed;
    }
  }
  return 0;
}

// Leaves one lying link per support, the one with the lowest index. With links on A, B, A, i = 3
// finds first = 1 and goes on to the removal, while i = 2 finds itself and is kept.
void NewTopoProtectedUtilities::EliminateCuttingRedondancies(VyrVertex* vertex) {
  if (VyrIsMissing({vertex})) return;
  if (!vertex->HasLyingLinks()) return;
  VyrLyingLinks& links = vertex->GetLyingLinks();
  // Going down from the last link means that a removal does not shift the indices still to be
  // visited. Link 1 has nothing before it, so the loop stops at 2.
  for (int i = links.GetNbLinks(); i > 1; --i) {
    const VyrLyingLink* const link = links.GetLink(i);
    // This search needs no bound, since it stops at link i itself at the latest.
    int first = 1;
    while (links.GetLink(first)->support != link->support) ++first;
    if (first == i) continue;
    // The active state has to move to the link that stays before this one goes, or the support
    // would lose it.
    if (link->active) links.SetActive(links.GetLink(first), true);
    links.Remove(link->support, link->seenFrom);
  }
}

void NewTopoProtectedUtilities::RetrieveContainersFromCuttingVertex(VyrVertex* vertex, VyrListPtrVyrCell& containers) {
  RetrieveContainers(vertex, containers);
}

// Keeps the nearest supports of the cell: one is dropped when another support lies in it. For a
// vertex lying on edge E and on face F, with E in F, the result is E alone. Supports already in
// the list are not added again.
void NewTopoProtectedUtilities::RetrieveContainers(VyrCell* cell, VyrListPtrVyrCell& containers) {
  if (VyrIsMissing({cell})) return;
  VyrListPtrVyrCell supports;
  cell->GetLyingOnCells(nullptr, supports);
  for (VyrCell* const support : supports) {
    const auto isNearer = [&](const VyrCell* other) { return other != support && other->IsIn(support); };
    if (std::none_of(supports.begin(), supports.end(), isNearer)) containers.AppendIfAbsent(support);
  }
}

// The reference goes first in the comparison, the reverse of the order here, and the last argument
// has no effect.
bool NewTopoProtectedUtilities::BodyMapping(VyrBody* result, VyrBody* reference, double tolerance, VyrKroOutput& output,
                                            bool) {
  return VyrAreSameBodies(reference, result, tolerance, output);
}

bool NewTopoProtectedUtilities::FacesHaveCommonBorderAndAreCoincident(VyrGeoFactory*, VyrSoftwareConfiguration*,
                                                                      VyrBody* joined, double tolerance) {
  VyrListPtrVyrCell faces;
  if (joined) joined->GetAllCells(faces, 2);
  // The answer is defined for exactly two faces; a null body gives an empty list and so false.
  if (faces.Size() != 2) return false;
  auto *const first = static_cast<VyrFace*>(faces[1]), *const second = static_cast<VyrFace*>(faces[2]);
  VyrListPtrVyrCell edges[2], common;
  first->GetAllCells(edges[0], 1);
  second->GetAllCells(edges[1], 1);
  first->GetCommonCells(second, common, 1);
  // Equal counts on both sides mean that neither face has an edge which the other lacks.
  if (common.Size() != edges[0].Size() || common.Size() != edges[1].Size()) return false;
  // Between the common borders they can part by their shape, or be the two sides of a closed surface.
  constexpr int kSteps = 8;
  VyrSurLimits limits;
  first->GetParamLimits(limits);
  // Samples sit at 1/8 to 7/8 of the parameter range in both directions, 49 at most, so the limits
  // themselves are not sampled.
  for (int i = 1; i < kSteps; ++i) {
    for (int j = 1; j < kSteps; ++j) {
      const VyrSurParam at = limits.GetParam(1.0 * i / kSteps, 1.0 * j / kSteps);
      // The parameter box can be larger than the face, so samples that do not fall inside the
      // first face are skipped.
      if (VyrLocateInFace(first, at).position != -1) continue;
      const VyrMathPoint point = first->GetSurface()->EvalPoint(at);
      VyrSurParam foot;
      // A zero result means that the point has no foot on the second surface, which already rules
      // out coincidence.
      if (second->GetSurface()->GetParam(point, foot) == 0) return false;
      if (second->GetSurface()->EvalPoint(foot).DistanceTo(point) > tolerance) return false;
      // On the two halves of a sphere the foot is at distance 0, as both lie on the same surface.
      // Only its place outside the second face tells the halves apart.
      if (VyrLocateInFace(second, foot).position == 1) return false;
    }
  }
  return true;
}

// ---- Making bodies

VyrBody* NewTopoProtectedUtilities::CallCreateTopDomains(VyrGeoFactory* factory, VyrTopData* data,
                                                         const VyrListPtrVyrCell& cells) {
  // The data may be null; the bodies are then created with a null configuration.
  return CallTopToolsCreateDomains(factory, data ? data->GetSoftwareConfiguration() : nullptr, cells, {}, 0, nullptr);
}

VyrBody* NewTopoProtectedUtilities::CreateBodyFromTopologies(VyrGeoFactory* factory,
                                                             VyrSoftwareConfiguration* configuration,
                                                             const VyrListPtrVyrTopology& topologies) {
  VyrListPtrVyrCell cells;
  for (VyrTopology* const topology : topologies) {
    if (topology) AppendOwnCells(topology, cells);
  }
  // A cell can arrive both by itself and through a domain or body that holds it, and must be
  // handed on once.
  cells.RemoveDuplicates();
  // With nothing to build from, the result is null and not an empty body.
  return cells.Size() ? CallTopToolsCreateDomains(factory, configuration, cells, {}, 0, nullptr) : nullptr;
}

VyrBody* NewTopoProtectedUtilities::CreateBodyFromTopology(VyrGeoFactory* factory,
                                                           VyrSoftwareConfiguration* configuration,
                                                           VyrTopology* topology) {
  // A null topology is skipped by the list version, so it gives null here too.
  return CreateBodyFromTopologies(factory, configuration, {topology});
}

// Makes a new body in the factory of the source and lets a duplicator fill it. The last argument
// is ignored, and a missing body gives null.
VyrBody* NewTopoProtectedUtilities::DuplicateOnlyBody(VyrBody* body, VyrSoftwareConfiguration* configuration,
                                                      VyrKroJournalList* journal, int type, int) {
  if (VyrIsMissing({body})) return nullptr;
  VyrBody* const copy = body->GetFactory()->CreateBody();
  VyrTopData data(configuration);
  const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(copy->CreateSmartDuplicator(body, &data));
  // The mode has to be set before Run, which does the copying.
  duplicator->SetFullDuplication(1);
  duplicator->Run();
  // The report names source and copy, so it comes after the duplication; without a journal the
  // copy goes unreported.
  if (journal) journal->ReportCopy(static_cast<VyrKroJournal::Type>(type), body, copy);
  return copy;
}

// Does two jobs for an error display: it collects the inputs that hold at least one of the given
// faces or edges, each input once, and it builds bodies that contain just those cells.
void NewTopoProtectedUtilities::CreateBodiesForError(const VyrListPtrVyrBody& inputs, VyrGeoFactory* factory,
                                                     VyrSoftwareConfiguration* configuration,
                                                     VyrListPtrVyrBody& inputsConcerned, VyrCellHashTable& faces,
                                                     VyrListPtrVyrBody& shown, VyrCellHashTable* edges,
                                                     VyrListPtrVyrBody* shownEdges) {
  for (VyrBody* const input : inputs) {
    if (input && (HoldsAny(input, &faces) || HoldsAny(input, edges))) inputsConcerned.AppendIfAbsent(input);
  }
  // The table is dereferenced unchecked, so callers of this lambda must pass one that exists. An
  // empty table, or a creation that yields no body, adds nothing to the list.
  const auto show = [&](const VyrCellHashTable* table, VyrListPtrVyrBody* list) {
    VyrListPtrVyrCell cells;
    for (VyrCell* const cell : *table) cells.Append(cell);
    if (!cells.Size()) return;
    if (VyrBody* const body = CallTopToolsCreateDomains(factory, configuration, cells, {}, 0, nullptr, true)) {
      list->Append(body);
    }
  };
  show(&faces, &shown);
  // Edges given without shownEdges still help to pick the concerned inputs, but get no body of
  // their own.
  if (edges && shownEdges) show(edges, shownEdges);
}

// ---- Others

// The elementary curves stay, each as far as the edge goes.
void NewTopoProtectedUtilities::MergedCurvesSimplification(VyrBody*, const VyrListPtrVyrEdge& edges, VyrKroJournalList*,
                                                           VyrSoftwareConfiguration*) {
  for (VyrEdge* const edge : edges) {
    short orientation = 1;
    VyrEdgeCurve* const curve = edge ? edge->GetCurve(&orientation) : nullptr;
    // Edges without a curve, and those on a VyrSimCurve, stay as they are.
    if (!curve || VyrAs<VyrSimCurve>(curve)) continue;
    VyrGeoFactory* const factory = edge->GetFactory();
    const VyrCrvLimits own = edge->GetLimits();
    VyrListPtrVyrCurve members;
    std::vector<VyrCrvLimits> limits;
    std::vector<short> senses;
    // Senses are taken relative to the first member, so that one gets 1. Orientations -1 and 1
    // become senses 1 and -1, and the edge's own orientation is multiplied by the same -1 below,
    // which keeps its direction.
    const short first = curve->GetOrientation(curve->GetCurve(1));
    for (int i = 1; i <= curve->GetNbCurves(); ++i) {
      VyrCurve* const member = curve->GetCurve(i);
      members.Append(member);
      limits.push_back(curve->ConvertLimits(own, member));
      if (i > 1) limits.back().SetToIntersection(member->GetMaxLimits());  // it may end before the edge does
      senses.push_back(static_cast<short>(first * curve->GetOrientation(member)));
    }
    VyrCrvParam start, end;
    // The ends must be read while the edge still has its old curve, because the conversion in
    // place starts from parameters on that curve.
    edge->GetEndParams(start, end);
    VyrEdgeCurve* const simple = factory->CreateEdgeCurve(members, limits.data(), senses.data());
    // If no curve can be made, the edge has not been changed yet and keeps the old one.
    if (!simple) continue;
    // Both ends are expressed on the first member, the one whose limits were not cut down above.
    const auto place = [&](const VyrCrvParam& at) {
      return factory->CreatePointOnEdgeCurve(simple, members[1], curve->ConvertParam(at, members[1]));
    };
    edge->SetCurve(simple, static_cast<short>(orientation * first), place(start), place(end));
  }
}

void NewTopoProtectedUtilities::DismantleLoop(VyrLoop* loop, VyrListPtrVyrEdge& edges, VyrListPtrVyrPCurve& pcurves,
                                              VyrRawColl<VyrCrvLimits>& limits, VyrRawCollint& orientations) {
  // The loop is reached through the face it bounds; a null loop or one without a face leaves all
  // four lists alone.
  const VyrCell* const face = loop ? loop->GetBoundedCell(nullptr) : nullptr;
  if (VyrIsMissing({face})) return;
  for (const auto border = VyrFaceBorder::Get(static_cast<const VyrFace*>(face));
       const VyrBorderUse& use : border->GetUses()) {
    // The border covers every loop of the face, so uses by other loops are passed over. The four
    // lists grow together: entry k of each describes the same use.
    if (use.loop != loop || !use.edge) continue;
    edges.Append(use.edge);
    pcurves.Append(use.pcurve);
    limits.Append(VyrCrvLimits(use.start, use.end));
    // The direction follows from the parameters: a use from 2 to 5 gives 1, from 5 to 2 gives -1,
    // and equal ends give 1.
    orientations.Append(use.start.GetParam() <= use.end.GetParam() ? 1 : -1);
  }
}

void NewTopoProtectedUtilities::CreateOrdersFromCuttingBody(VyrSoftwareConfiguration*, VyrBody* a, VyrBody* b,
                                                            VyrBody* cutting, VyrKroJournalList* journal, int) {
  if (VyrIsMissing({cutting, journal})) return;
  // Also vertices inside a wire, which an intersection does not name: the parts get them.
  VyrListPtrVyrCell cells;
  cutting->GetAllCells(cells);
  for (VyrCell* const cell : cells) {
    VyrListPtrVyrKroJournal reports;
    // A cell the journal already knows keeps its reports and gets no second origin.
    if (journal->SearchReportsAbout(cell, reports)) continue;
    VyrListPtrVyrCell supports;
    for (VyrBody* const body : {a, b}) {
      if (body) cell->GetLyingOnCells(body, supports);
    }
    VyrListPtrVyrGeometry parents;
    for (VyrCell* const support : supports) {
      // The cell can turn up among its own supports and must not become its own parent; a support
      // found through both bodies counts once.
      if (support != cell) parents.AppendIfAbsent(support);
    }
    // Cells that lie on neither input have no parent to name and stay unreported.
    if (parents.Size()) journal->ReportCreation(parents, cell);
  }
}

void NewTopoProtectedUtilities::TransferWarning(VyrTopOperator* from, VyrExtTopOperator* to) {
  if (VyrIsMissing({from, to})) return;
  // The warning is owned here and destroyed on return, so its diagnoses are handed over one by
  // one.
  const std::unique_ptr<VyrTopOpInError> warning(from->GetWarning());
  if (!warning) return;
  VyrListPtrVyrKroDiagnosis diagnoses;
  warning->GetDiagnosisList(diagnoses, 1);
  for (VyrKroDiagnosis* const diagnosis : diagnoses) to->AppendWarning(diagnosis);
}

// Writes one line per domain with the tags of its cells, a minus marking sense -1. Domain 12 with
// cell 5 and reversed cell 7 ends in "12 : 5 -7".
void NewTopoProtectedUtilities::HomeMadeDump(VyrBody* body) {
  if (!body) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << "Body " << static_cast<int>(body->GetTag()) << "\n";
  // The count is not asked for: GetDomain returning null ends the loop.
  for (int i = 1; const VyrDomain* const domain = body->GetDomain(i); ++i) {
    out << "  " << domain->GetTypeName() << " " << static_cast<int>(domain->GetTag()) << " :";
    for (int k = 1; k <= domain->GetNbCells(); ++k) {
      short sense = 1;
      const VyrCell* const cell = domain->GetCell(k, &sense);
      out << (sense == -1 ? " -" : " ") << static_cast<int>(cell->GetTag());
    }
    out << "\n";
  }
}
