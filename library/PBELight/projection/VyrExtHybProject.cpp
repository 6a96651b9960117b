/*
 * Holds the state and the shared steps of projecting one body onto another: options, the loop over
 * domains, the solutions found, their assembly into domains, and distance queries. Once the
 * options are set, RunSteps checks the inputs, runs the steps it is handed and rolls back if they
 * throw. ProjectDomains calls a given function for pairs of domains and, after each support
 * domain, has the new solutions assembled into the target body. Solutions sit in parallel lists
 * filled by StoreCell, and the queries find cells and distances through positions in these lists
 * and through the report.
 */
#include "VyrExtHybProject.h"

#include "NewTopoProtectedUtilities.h"
#include "RequireDomainOf.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrCellsOf.h"
#include "VyrCreateTopProject.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybErrors.h"
#include "VyrHybProject.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathConstants.h"
#include "VyrShell.h"
#include "VyrSubdBooleanCleaner.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

// The direction is copied, so the caller's object need not outlive the call. Without one
// direction_ stays null, which makes RunPolyOperator choose the normal projection.
VyrExtHybProject::VyrExtHybProject(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* bodyToProject,
                                   VyrBody* support, const VyrMathDirection* direction, VyrHybProject* front)
    : VyrExtHybOperatorImp(factory, topData, front),
      bodyToProject_(bodyToProject),
      support_(support),
      direction_(direction ? std::make_unique<VyrMathDirection>(*direction) : nullptr),
      stockBody_(factory ? factory->CreateBody() : nullptr),
      tmMaxDeviation_(GetTolerance()) {}

VyrExtHybProject::~VyrExtHybProject() {
  if (stockBody_) GetFactory()->Remove(stockBody_);
}

int VyrExtHybProject::Run() {
  VyrKronull();
  return 0;
}

bool VyrExtHybProject::IsAtLevel(int level) const {
  return VyrIsAtLevel(GetSoftwareConfiguration(), level);
}

// ---- Options

void VyrExtHybProject::SetContext(VyrHybProjectionContext context) {
  RefuseAfterRun();
  context_ = context;
}

void VyrExtHybProject::SetDomainToProject(VyrDomain* domain) {
  RefuseAfterRun();
  domainToProject_ = domain;
}

void VyrExtHybProject::SetDomainSupport(VyrDomain* domain) {
  RefuseAfterRun();
  domainSupport_ = domain;
}

void VyrExtHybProject::SetCoveredFaces(const VyrListPtrVyrFace& faces) {
  // The faces can be set once and must lie in the support body. An empty list is refused, because
  // GetFaces reads an empty coveredFaces_ as no restriction.
  RefuseAfterRun();
  if (coveredFaces_.Size()) throw VyrTopOpIntError("TopOpIntHybOpInvalidRunManagement_ERR_7551");
  if (!faces.Size()) throw VyrUnexpectedHybInput("no faces are given");
  for (VyrFace* const face : faces) {
    if (!face || !face->IsIn(support_)) {
      VyrComputeAndThrowErrorForCoveredFaces(GetFactory(), GetSoftwareConfiguration(), face);
    }
    coveredFaces_.Append(face);
  }
}

void VyrExtHybProject::SetMaxDistanceValue(double distance) {
  RefuseAfterRun();
  if (maxDistance_) throw VyrTopOpIntError("TopOpIntHybOpInvalidRunManagement_ERR_7551");
  const double resolution = GetFactory()->GetResolution();
  // The negated test also catches NaN, which compares false with any number, and the assignment
  // below then takes the resolution as well. With a resolution of 0.001, 0.0005 becomes 0.001 and
  // 0.5 stays.
  if (!(distance > resolution)) {
    VyrKroOutput::GetErr() << "SetMaxDistanceValue(" << distance << ") --> Forcage a la resolution =" << resolution
                           << "\n";
  }
  maxDistance_ = distance > resolution ? distance : resolution;
}

double VyrExtHybProject::GetMaxDistanceValue() const {
  // Throws while no limit is set, whereas GetReach takes a missing limit as an infinite reach.
  if (!maxDistance_) throw VyrTopOpIntError("TopOpIntHybOpInvalidRunManagement_ERR_7551");
  return *maxDistance_;
}

void VyrExtHybProject::SetSimplificationMode(unsigned char on) {
  RefuseAfterRun();
  simplificationMode_ = on;
}

void VyrExtHybProject::SetSuppressFlattenDomainMode(int on) {
  RefuseAfterRun();
  suppressFlattenDomainMode_ = on != 0;
}

void VyrExtHybProject::SetSmartContext(int context) {
  if (context < 0 || context > 2) throw VyrTopOpIntError("TopOpIntHybOpInvalidRunManagement_ERR_7551");
  smartContext_ = context;
}

void VyrExtHybProject::SetRemoveArtefacts(int on) {
  if (on != 0 && on != 1) VyrKronull();
  removeArtefacts_ = on;
}

// ---- Run

int VyrExtHybProject::RunSteps(const std::function<void()>& steps) {
  RefuseAfterRun();
  // A missing input ends the run with 0, the same value as a finished run, before the steps are
  // called or a target body is made.
  if (VyrIsMissing({GetFactory(), bodyToProject_, support_})) return 0;
  RequireDomainOf(bodyToProject_, domainToProject_);
  RequireDomainOf(support_, domainSupport_);
  if (IsDumpInputActive()) {
    VyrKroOutput::GetOut() << " --- Dump Input Bodies --- " << GetOperatorId()->c_str() << "\n";
    for (VyrBody* const body : {bodyToProject_, support_}) NewTopoProtectedUtilities::HomeMadeDump(body);
  }
  if (!GetTargetBody()) SetTargetBody(GetFactory()->CreateBody(), 0);
  try {
    steps();
  } catch (...) {
    // The rollback empties the target body and the solution lists, so that a further run does not
    // start with leftovers, and then passes the error on.
    for (VyrBody* const body : {bodyToProject_, support_}) NewTopoProtectedUtilities::CleanTemporaryBoolean(body);
    while (GetTargetBody()->GetNbDomains()) GetTargetBody()->RemoveDomain(GetTargetBody()->GetDomain(1), 1);
    // The journal would keep the solutions found so far, and a further run tell of them.
    if (GetInternalReport()) VyrKroJournalList().TakeEntries(*GetInternalReport());
    for (VyrListPtrVyrCell* const cells : {&resultCells_, &referenceCells_, &supportCells_}) cells->RemoveAll();
    distances_.RemoveAll();
    projectedVertices_.RemoveAll();
    // Has to go back together with the lists: a larger value would make the next assembly skip the
    // first new cells.
    firstUnassembled_ = 1;
    VyrTopOperator::CleanNewerUnused(GetTargetBody());
    throw;
  }
  if (IsDumpLongActive()) DumpList();
  FinishRun();
  return 0;
}

void VyrExtHybProject::ProjectDomains(int dimension, int supportDimension,
                                      const std::function<void(VyrDomain*, VyrDomain*)>& project) {
  // The assembly asks for the present ones.
  struct Present {
    // The caller's choice is saved when given is built and put back by the destructor, also when
    // project throws.
    VyrExtHybProject& run;
    VyrDomain *projected = run.domainToProject_, *support = run.domainSupport_;
    ~Present() { run.domainToProject_ = projected, run.domainSupport_ = support; }
  } const given{*this};
  const auto getDomains = [](VyrBody* body, VyrDomain* only, int wanted) {
    VyrListPtrVyrDomain domains;
    if (!only) body->GetAllDomains(domains, wanted, wanted);
    // Both bodies go through this check before the loops start, so a wrong choice fails before
    // anything is projected.
    if (only && only->GetDimension() != wanted) throw VyrUnexpectedHybInput("the chosen domain has another dimension");
    if (only) domains.Append(only);
    return domains;
  };
  const VyrListPtrVyrDomain projected = getDomains(bodyToProject_, domainToProject_, dimension);
  const VyrListPtrVyrDomain supports = getDomains(support_, domainSupport_, supportDimension);
  // With two support domains and three projected ones, project is called six times and the results
  // are stored twice.
  for (VyrDomain* const support : supports) {
    domainSupport_ = support;
    for (VyrDomain* const domain : projected) {
      domainToProject_ = domain;
      project(domain, support);
    }
    // The assembly covers all projected domains at once, so the member must not stay at the last
    // one of the loop.
    domainToProject_ = given.projected;
    StoreResultInBody(GetTargetBody());
  }
}

VyrListPtrVyrFace VyrExtHybProject::GetFaces(const VyrDomain* shell) const {
  // Without covered faces the shell gives all of its own. With them, a shell that has none of them
  // gives an empty list.
  if (!coveredFaces_.Size()) return VyrCellsOf<VyrFace>(shell);
  VyrListPtrVyrFace faces;
  for (VyrFace* const face : coveredFaces_) {
    if (face->IsIn(shell)) faces.Append(face);
  }
  return faces;
}

double VyrExtHybProject::GetReach() {
  // In POSAGE the tolerance is the limit and a maximum distance has no effect. Otherwise the
  // maximum distance counts if it is set and the level allows it, and the reach is infinite if
  // not.
  if (context_ == POSAGE) return GetTolerance();
  return maxDistance_ && IsAtLevel(VyrKroVersionLevel_ProjectVertex_MaxDistance) ? *maxDistance_ : VyrMathInfinite;
}

bool VyrExtHybProject::IsInReach(double distance) {
  const double reach = GetReach();
  if (reach == VyrMathInfinite) return true;
  DumpStep("            ---  tolerance = ", reach);
  DumpStep("            ---  distance  = ", distance);
  DumpStep("            ---> SolutionToKeep = ", distance <= reach ? 1 : 0);
  // The limit itself is still in reach: with 0.1, a distance of 0.1 is kept and one of 0.11 is
  // not.
  return distance <= reach;
}

// ---- Solutions

void VyrExtHybProject::StoreCell(VyrCell* result, VyrCell* reference, VyrCell* support, double distance) {
  // The four lists grow together, so one position, counted from 1, stands for one solution in all
  // of them. An append to only some of them would give later cells the wrong distance.
  resultCells_.Append(result);
  referenceCells_.Append(reference);
  supportCells_.Append(support);
  distances_.Append(distance);
}

void VyrExtHybProject::StoreAndReport(VyrCell* result, VyrCell* reference, VyrCell* support, double distance) {
  StoreCell(result, reference, support, distance);
  for (VyrCell* const parent : {reference, support}) ReportCreationOnElem(parent, result, nullptr);
}

void VyrExtHybProject::StoreResultInBody(VyrBody* result) {
  VyrBody* const working = GetWorkingBodyOp();
  AssembleListInBody(working);
  VyrTopCutting::DesactivateCutting(working);
  StabilizeOrientation(working, result);
  if (domainSupport_) GetTopoOperator()->RecalculateTouched(domainSupport_);
  // The next support domain starts with an empty working body. In the old one its assembly would
  // hand over the earlier domains again.
  VyrBody* const next = GetFactory()->CreateBody();
  SetWorkingBodyOp(next, 1);
  GetTopoOperator()->SetWorkingBody(next);
}

int VyrExtHybProject::StabilizeOrientation(VyrBody* from, VyrBody* to) {
  if (!from || !to) return 0;
  // Adds the domains to the other body and changes no orientation itself.
  for (VyrDomain* const domain : VyrDomainsOf(from)) to->AddDomain(domain);
  return 0;
}

void VyrExtHybProject::AssembleListInBody(VyrBody* body) {
  const int count = resultCells_.Size();
  // Wires on a shell are built by the topological operator from the projected body and
  // projectedVertices_. In the other cases the stored cells are used: each vertex becomes a domain
  // of its own, and the edges go to AssembleWires.
  if (bodyToProject_->GetDimension() > 0 && domainSupport_ && domainSupport_->GetDimension() == 2) {
    GetTopoOperator()->CreateWiresFromWiresProjection(support_, static_cast<VyrShell*>(domainSupport_), bodyToProject_,
                                                      &projectedVertices_, context_ == POSAGE,
                                                      suppressFlattenDomainMode_ != 0, smartContext_ != 0, 1, body);
    projectedVertices_.RemoveAll();
  } else {
    for (int i = firstUnassembled_; i <= count; ++i) {
      if (resultCells_[i]->GetDimension() != 0) continue;
      VyrVertexInVolume* const domain = body->CreateVertexDomain();
      domain->AddCell(resultCells_[i]);
      body->AddDomain(domain);
    }
    AssembleWires(body);
  }
  // Set last, because AssembleWires still reads the old value. If the first support domain gave 3
  // cells, this becomes 4, and with 2 more cells the next assembly handles only positions 4 and 5.
  firstUnassembled_ = count + 1;
}

// Edges that meet end to end form one wire.
void VyrExtHybProject::AssembleWires(VyrBody* body) {
  VyrListPtrVyrCell edges;
  for (int i = firstUnassembled_; i <= resultCells_.Size(); ++i) {
    if (resultCells_[i]->GetDimension() != 1) continue;
    auto* const edge = static_cast<VyrEdge*>(resultCells_[i]);
    // Each end is tried against the earlier edges until one merge succeeds. The edge joins the
    // list only afterwards, so it is not compared with itself.
    for (VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      for (VyrCell* const earlier : edges) {
        if (TryToMergeVertices(end, earlier)) break;
      }
    }
    edges.Append(edge);
  }
  if (!edges.Size()) return;
  VyrListPtrVyrDomain wires;
  VyrTopData data(GetSoftwareConfiguration());
  const std::unique_ptr<VyrTopToolsCreateDomains> builder(VyrCreateTopCreateDomains(body, edges, {}, wires, &data));
  builder->Run();
}

// ---- Questions

int VyrExtHybProject::FindCorrespondingCell(VyrCell* cell, const VyrListPtrVyrCell& cells,
                                            const VyrListPtrVyrCell& ofOrigins) {
  // The cell itself is looked up first, then the origins that the report knows for it. Positions
  // start at 1, which leaves 0 for not found.
  if (const int position = cells.Locate(cell)) return position;
  VyrListPtrVyrGeometry origins;
  if (GetReport()) GetReport()->FindFirsts(cell, origins, 1);
  for (VyrGeometry* const origin : origins) {
    if (const int position = ofOrigins.Locate(static_cast<VyrCell*>(origin))) return position;
  }
  return 0;
}

int VyrExtHybProject::FindCorrespondingCellInResultList(VyrCell* cell) {
  // The level decides whether origins are sought among the references or among the results. Either
  // way the position also fits distances_, since the lists are parallel.
  const bool isNew = IsAtLevel(VyrKroVersionLevel_Project_WireShellOrientationMultiDomain);
  return FindCorrespondingCell(cell, resultCells_, isNew ? referenceCells_ : resultCells_);
}
int VyrExtHybProject::FindCorrespondingCellInReferenceList(VyrCell* cell) {
  return FindCorrespondingCell(cell, referenceCells_, referenceCells_);
}

VyrCell* VyrExtHybProject::FindCorrespondingCellInDomain(VyrDomain* domain, VyrCell* projected) {
  VyrCell* candidate = nullptr;
  for (int i = 1; i <= referenceCells_.Size(); ++i) {
    if (referenceCells_[i] != projected) continue;
    // A stored result in the domain wins at once, even over a candidate from an earlier solution.
    // Descendants from the report serve as a fallback, the first one found being kept. A null
    // domain gives null.
    if (domain && resultCells_[i]->IsIn(domain)) return resultCells_[i];
    VyrListPtrVyrGeometry lasts;
    if (GetReport()) GetReport()->FindLasts(resultCells_[i], lasts, 1);
    for (VyrGeometry* const last : lasts) {
      auto* const cell = VyrAs<VyrCell>(last);
      if (!candidate && cell && domain && cell->IsIn(domain)) candidate = cell;
    }
  }
  return candidate;
}

double VyrExtHybProject::GetDistance(VyrDomain* domain) {
  if (!domain) return 0;
  // A polyhedral run fills resultDomains_ with a distance for each domain. Other domains take the
  // largest distance of their cells: 0.2, 0.5 and 0.1 give 0.5, and no cells give 0.
  if (const int position = resultDomains_.Locate(domain)) return domainDistances_[position];
  double largest = 0;
  for (int i = 1; i <= domain->GetNbCells(); ++i) largest = std::max(largest, GetDistance(domain->GetCell(i)));
  return largest;
}

double VyrExtHybProject::GetDistance(VyrCell* cell) {
  if (IsAtLevel(VyrKroVersionLevel_Project_NewDistanceComputation)) return FindCorrespondingCellDistance(cell);
  if (const int position = FindCorrespondingCellInResultList(cell)) return distances_[position];
  const int position = FindCorrespondingCellInReferenceList(cell);
  // A cell known only through its reference has no stored distance that fits, so it is measured
  // anew. A cell without any solution gives 0.
  return position ? ComputeDistance(cell, referenceCells_[position]) : 0;
}

// A cell that a later step has made is measured by the solutions with the same origins.
double VyrExtHybProject::FindCorrespondingCellDistance(VyrCell* cell) {
  if (const int position = resultCells_.Locate(cell)) return distances_[position];
  VyrListPtrVyrGeometry origins;
  if (GetReport()) GetReport()->FindFirsts(cell, origins, 1);
  VyrListPtrVyrCell cells;
  for (VyrGeometry* const origin : origins) {
    if (auto* const known = VyrAs<VyrCell>(origin)) cells.Append(known);
  }
  if (cells.Size() == 2) {
    VyrCell *reference = cells[1], *support = cells[2];
    // The order of the two origins in the report is not relied on: the one of lower dimension
    // counts as the reference, so a face and a vertex become vertex and face.
    if (support->GetDimension() < reference->GetDimension()) std::swap(reference, support);
    // The search runs backwards, so the latest solution of the pair counts.
    for (int i = resultCells_.Size(); i > 0; --i) {
      if (referenceCells_[i] == reference && supportCells_[i] == support) return distances_[i];
    }
  }
  // Reached when no pair fits: of the origins that were projected themselves, the largest stored
  // distance is taken.
  double largest = 0;
  for (VyrCell* const origin : cells) {
    if (const int position = referenceCells_.Locate(origin)) largest = std::max(largest, distances_[position]);
  }
  return largest;
}

double VyrExtHybProject::ComputeDistance(VyrCell* from, VyrCell* to) {
  if (VyrIsMissing({from, to, GetFactory()})) return 0;
  const VyrMathPoint start = from->GetRepresentativePoint(), end = to->GetRepresentativePoint();
  if (from->GetDimension() == 0 && to->GetDimension() == 0) return start.DistanceTo(end);
  const auto place = [](VyrUnfinishedBody& body, VyrCell* cell) {
    VyrDomain* const domain = body.Get()->CreateDomain(cell->GetDimension());
    domain->AddCell(cell);
    body.Get()->AddDomain(domain);
  };
  // Only the representative point of the first cell is projected, with the same direction and
  // context, so the result is the distance of one point and not of the whole cell. If the nested
  // run gives no body, the distance between both representative points is used.
  VyrUnfinishedBody point(GetFactory()), support(GetFactory());
  place(point, MakeIsolateVertex(point.Get(), GetFactory()->CreateCartesianPoint(start)));
  place(support, to);
  VyrTopData data(GetSoftwareConfiguration());
  const std::unique_ptr<VyrHybProject> nested(
      VyrCreateTopProject(GetFactory(), &data, point.Get(), support.Get(), direction_.get()));
  nested->SetContext(context_);
  nested->Run();
  VyrBody* const result = nested->GetResult();
  if (!result) return start.DistanceTo(end);
  const double distance = nested->GetDistance(result->GetDomain(1));
  // The distance had to be read first, since the query needs a domain of this body.
  GetFactory()->Remove(result);
  return distance;
}

void VyrExtHybProject::DumpList() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  const auto getTag = [](const VyrCell* cell) { return cell ? cell->GetPersistentTag() : 0; };
  out << " --- DumpList ---\n";
  for (int i = 1; i <= resultCells_.Size(); ++i) {
    out << "Projection de [" << getTag(referenceCells_[i]) << "] sur [" << getTag(supportCells_[i]) << "] a donne ["
        << getTag(resultCells_[i]) << "] a une distance de : " << distances_[i] << "\n";
  }
}
