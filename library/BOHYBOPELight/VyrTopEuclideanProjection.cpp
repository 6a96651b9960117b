/*
 * Projects a body onto a support by running an inner VyrHybProject, then drops the solution
 * domains that are not wanted. A run writes to a journal of its own, and the inner operator is
 * kept afterwards because GetDistance asks it about single domains. GetResult inserts that journal
 * into the caller's once per run. GetLine needs a finished run too: it traces a projected vertex
 * back through the journal and builds the segment between the two points.
 */
#include "VyrTopEuclideanProjection.h"

#include "VyrAs.h"
#include "VyrCreateTopProject.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrHybProject.h"
#include "VyrIsMissing.h"
#include "VyrLine.h"
#include "VyrOperatorIds.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopCheckJournal.h"
#include "VyrTopCheckType.h"
#include "VyrTopJournalTools.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"

VyrTopProjection* VyrCreateTopEuclideanProjection(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                  VyrBody* support, VyrMathDirection* direction) {
  return new VyrTopEuclideanProjection(factory, topData, body, support, direction);
}

VyrTopEuclideanProjection::VyrTopEuclideanProjection(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                     VyrBody* support, const VyrMathDirection* direction)
    : VyrTopProjection(factory, topData), body_(body), support_(support) {
  // The direction is copied, so the caller's object need not outlive the constructor. Without one,
  // direction_ stays unset and MakeProjection passes null on.
  if (direction) direction_ = *direction;
}

const VyrString* VyrTopEuclideanProjection::GetOperatorId() {
  return &VyrOperatorId_TopProjectionEuclidean;
}

void VyrTopEuclideanProjection::RequireDefinitionOfInputAndOutputObjects() {
  for (VyrBody* const body : {body_, support_}) {
    if (body) AddInputBody(body, VyrTopCheckJournalInputObject);
  }
  for (VyrDomain* const domain : {domainToProject_, domainSupport_}) {
    if (domain) AddInputObject(domain, VyrTopCheckJournalInputObject);
  }
  VyrTopProjection::RequireDefinitionOfInputAndOutputObjects();
}

void VyrTopEuclideanProjection::SetMaxDistance(double distance) {
  // Zero or a negative distance leaves the earlier limit as it is. In Choose a maxDistance_ of 0
  // stands for no limit.
  if (distance > 0) maxDistance_ = distance;
}

// ---- Run

int VyrTopEuclideanProjection::RunOperator() {
  // Returned when no projection was run, either for want of a factory or because no inner operator
  // could be made.
  constexpr int kNothingDone = 999;
  if (VyrIsMissing({GetFactory()})) return kNothingDone;
  // The old state goes first, and the new journal has to exist before MakeProjection, which passes
  // it to the inner operator.
  ForgetRun();
  journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  MakeProjection();
  if (!hybridProjection_) {
    RefuseBody();
    VyrKronull();
    return kNothingDone;
  }
  hybridProjection_->Run();
  SetResult(Choose(hybridProjection_->GetResult()));
  return 0;
}

void VyrTopEuclideanProjection::ForgetRun() {
  SetResult(nullptr);
  // Without this reset GetResult would take the new run's journal for one already inserted and
  // leave it out.
  journalIsHandedOver_ = false;
  hybridProjection_.reset();
  distance_ = 0;
}

void VyrTopEuclideanProjection::MakeProjection() {
  VyrTopData data(GetSoftwareConfiguration(), journal_.get());
  try {
    hybridProjection_.reset(
        VyrCreateTopProject(GetFactory(), &data, body_, support_, direction_ ? &*direction_ : nullptr));
  } catch (const VyrError&) {
    // The error ends here and hybridProjection_ stays null, which sends RunOperator to RefuseBody
    // to look for the reason in the body.
    return;
  }
  if (!hybridProjection_) return;
  hybridProjection_->SetDomainToProject(domainToProject_);
  hybridProjection_->SetDomainSupport(domainSupport_);
  hybridProjection_->SetFreezeMode(0);
}

// The throw mode is a static setting of the checker. It is saved, switched off so that the check
// returns its error instead of throwing it, and restored before Raise can leave the method.
void VyrTopEuclideanProjection::RefuseBody() {
  int mode = 1;
  VyrTopCheckType::GetThrowMode(mode);
  VyrTopCheckType::SetThrowMode(0);
  const std::unique_ptr<VyrError> reason(VyrTopCheckType::IsBodyVIVValid(body_));
  VyrTopCheckType::SetThrowMode(mode);
  if (reason) reason->Raise();
}

// Takes the raw solutions and returns them without the unwanted domains, or null if there were
// none to begin with. distance_ becomes the smallest distance found, even where a limit then
// rejects that domain.
VyrBody* VyrTopEuclideanProjection::Choose(VyrBody* solutions) {
  if (!solutions) return nullptr;
  if (!solutions->GetNbDomains()) {  // what a triangle body gives when no place is found
    GetFactory()->Remove(solutions);
    return nullptr;
  }
  std::vector<double> distances;
  for (VyrDomain* const domain : VyrDomainsOf(solutions)) {
    distances.push_back(hybridProjection_->GetDistance(domain));
  }
  distance_ = *std::min_element(distances.begin(), distances.end());
  // Solutions this close to the nearest count as equally near. With a resolution of 0.001 the
  // margin is 0.00001, so distances of 2 and 2.000005 are both kept.
  const double sameLength = GetFactory()->GetResolution() / 100;
  VyrListPtrVyrDomain others;
  for (std::size_t i = 0; i < distances.size(); ++i) {
    // The limit plays no part when the nearest is asked for. Otherwise it is exclusive: with
    // maxDistance_ at 5, distances of 3, 5 and 7 leave just the first.
    const bool isWanted =
        onlyNearest_ ? distances[i] <= distance_ + sameLength : maxDistance_ == 0 || distances[i] < maxDistance_;
    // Distances count from 0 and domains from 1. Removal waits for a second loop so that the
    // numbers keep matching while this one runs.
    if (!isWanted) others.Append(solutions->GetDomain(static_cast<int>(i) + 1));
  }
  // With nothing dropped the journal already fits the result, so the rework below is skipped.
  if (!others.Size()) return solutions;
  for (VyrDomain* const other : others) solutions->RemoveDomain(other, 1);
  VyrTopJournalTools tools(journal_.get(), solutions, GetSoftwareConfiguration());
  tools.AddInputBodies({body_, support_});
  tools.ReplaceOperandes();
  return solutions;
}

// ---- Result

VyrBody* VyrTopEuclideanProjection::GetResult(VyrKroJournalList* journal) {
  VyrKroJournalList* const into = journal ? journal : GetJournal();
  // The flag keeps a second call from inserting the same entries again; a different journal passed
  // later in the same run therefore receives nothing.
  if (into && journal_ && !journalIsHandedOver_) {
    into->InsertJournal(journal_.get());
    journalIsHandedOver_ = true;
  }
  return VyrTopProjection::GetResult();
}

double VyrTopEuclideanProjection::GetDistance(VyrDomain* domain) {
  // Without a domain the answer is the smallest distance of the run, which is 0 if it gave no
  // solutions.
  return domain && hybridProjection_ ? hybridProjection_->GetDistance(domain) : distance_;
}

// Reads journal_ without a test, so a run must have made it; GetLine ensures this by asking for a
// stored result first.
VyrVertex* VyrTopEuclideanProjection::FindSource(VyrVertex* projected) const {
  VyrListPtrVyrGeometry origins;
  journal_->FindFirsts(projected, origins, 1);
  for (VyrGeometry* const origin : origins) {
    auto* const vertex = VyrAs<VyrVertex>(origin);
    // The origins may hold cells that are not of the projected body, so a vertex counts as the
    // source only if it lies in body_.
    if (vertex && vertex->IsIn(body_)) return vertex;
  }
  return nullptr;
}

VyrBody* VyrTopEuclideanProjection::GetLine(VyrDomain* domain) {
  const VyrBody* const result = GetStoredResult();
  if (VyrIsMissing({GetFactory(), result, body_})) return nullptr;
  // The line of the previous call is removed, so a pointer from an earlier call must not be used
  // after this one. IsDeleted covers a line that somebody else has removed already.
  if (line_ && !line_->IsDeleted()) GetFactory()->Remove(line_.get());
  line_ = nullptr;
  if (!domain && result->GetNbDomains()) domain = result->GetDomain(1);
  // A line is made for a vertex solution of this result only; wires and other domains give null.
  if (!domain || !domain->IsIn(result) || domain->GetDimension() != 0) return nullptr;
  auto* const projected = static_cast<VyrVertex*>(domain->GetCell(1));
  VyrVertex* const source = FindSource(projected);
  // Two points that coincide give no direction for a line.
  if (!source || !GetFactory()->AreDistinct(source->GetMathPoint(), projected->GetMathPoint())) return nullptr;

  VyrUnfinishedBody body(GetFactory());
  VyrLine* const line = GetFactory()->CreateLine(source->GetMathPoint(), projected->GetMathPoint());
  VyrEdgeCurve* const curve = GetFactory()->CreateEdgeCurve({line});
  VyrEdge* const edge = body.Get()->CreateEdge(curve);
  const VyrCrvLimits range = curve->GetLimits();
  // The line runs from source to projection, so the source vertex bounds the low end with side 1
  // and the projected vertex the high end with side -1. Both are the existing vertices, not
  // copies.
  edge->AddBoundingCell(source, 1, GetFactory()->CreatePointOnEdgeCurve(curve, curve, range.GetLow()));
  edge->AddBoundingCell(projected, -1, GetFactory()->CreatePointOnEdgeCurve(curve, curve, range.GetHigh()));
  VyrWire* const wire = body.Get()->CreateWire();
  wire->AddCell(edge);
  body.Get()->AddDomain(wire);
  line_ = body.Keep();
  return line_.get();
}
