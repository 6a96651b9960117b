/*
 * Takes a given profile and a center to one swept body. Run guards Sweep, which settles the
 * profile, cuts and sews its edges in a copy where needed, takes the center from the derived class
 * and then works section by section: pairs get their topology first and their geometry after. The
 * report reads the finished pairs. The pair queries share section_ and so answer for the present
 * section only. SetSurfacicResult and a definition_ have to come before Run; Clear drops the
 * definition, so each further run needs a new one.
 */
#include "VyrSweepBasic.h"

#include <cstdlib>

#include "VyrBody.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrHostedRun.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroRunScope.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrMathLine.h"
#include "VyrPGMExtruder.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSimCurve.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSubstitution.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTopologicalOperator.h"
#include "VyrTransfoManager.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWithReason.h"

VyrSweepBasic::VyrSweepBasic(VyrGeoFactory* factory, VyrTopData* data, VyrBody* profile, VyrBody* center,
                             VyrSweepBasicInternalType type)
    : VyrTopOperator(factory, data),
      center_(center),
      type_(type),
      journal_(std::make_unique<VyrSweepJournal>(GetTopData())),
      givenProfile_(profile),
      givenCenter_(center),
      profile_(profile) {
  const VyrTopData withoutJournal(GetSoftwareConfiguration());
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Sweep_SeparatePreproJournal)) {
    preparationJournal_ = std::make_unique<VyrSweepJournal>(&withoutJournal);
  }
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Sweep_IsolateExtrusionJournal)) {
    extrusionJournal_ = std::make_unique<VyrSweepJournal>(&withoutJournal);
  }
}

VyrSweepBasic::VyrSweepBasic(VyrGeoFactory* factory, VyrBody* profile, VyrBody* center, VyrKroJournalList* journal,
                             VyrSweepBasicInternalType type)
    : VyrSweepBasic(factory, std::make_unique<VyrTopData>(nullptr, journal).get(), profile, center, type) {}

VyrSweepBasic::~VyrSweepBasic() = default;

// ---- Settings

void VyrSweepBasic::SetSurfacicResult(int mode) {
  isRequested_ = true;
  capsLeftOut_ = mode;
}

void VyrSweepBasic::SetBooleanForSurface(VyrBody* body) {
  if (VyrIsMissing({body})) return;
  VyrListPtrVyrCell faces;
  body->GetAllCells(faces, 2);
  for (const VyrCell* face : faces) {
    VyrSurface* const surface = static_cast<const VyrFace*>(face)->GetSurface();
    // Only the surface appended last is compared. Faces on A, A, B, A give the list A, B, A, so a
    // surface can stand in it more than once.
    if (surface != existingSurfaces_[existingSurfaces_.Size()]) existingSurfaces_.Append(surface);
  }
}

void VyrSweepBasic::SetJournal(VyrKroJournalList* journal) {
  VyrTopOperator::SetJournal(journal);
  // The sweep journal is built on the top data, so it has to be made again once the base class has
  // taken the new journal.
  journal_ = std::make_unique<VyrSweepJournal>(GetTopData());
}

// ---- Run and result

int VyrSweepBasic::Run() {
  const VyrKroRunScope run;
  hasFailed_ = false;
  if (!isRequested_ || !definition_) return VyrKronull(), 0;
  // This stands before the try block: nothing has been made yet, so there is nothing to clean up
  // when it throws.
  RefuseRemovedInputs();
  const VyrHostedRun hosted(GetRecord().interrupt);
  try {
    Sweep();
    // Inside the try block, so that a stopped run is cleaned up like a failed one.
    hosted.ThrowIfStopped();
  } catch (...) {
    hasFailed_ = true;
    // Clear2 has to run while result_ is still set. It knows by that pointer which target is the
    // result itself; with result_ already null it would remove the body of a single section, and
    // the removal below would then hit it a second time.
    Clear2();
    Clear();
    journal_->GetReport()->SetActiveMode(0);
    GetFactory()->Remove(std::exchange(result_, nullptr));
    CleanNewerUnused(givenProfile_);
    // A stop goes before the error that was caught: if the run was stopped, this throws and the
    // rethrow below is not reached.
    hosted.ThrowIfStopped();
    throw;
  }
  Clear2();
  Clear();
  NoteMade(result_);
  return 0;
}

VyrListPtrVyrGeometry VyrSweepBasic::GetInputs() const {
  VyrListPtrVyrGeometry inputs{givenProfile_};
  if (givenCenter_) inputs.Append(givenCenter_);
  for (VyrSurface* const surface : existingSurfaces_) inputs.Append(surface);
  return inputs;
}

void VyrSweepBasic::RequireDefinitionOfInputAndOutputObjects() {
  for (VyrGeometry* const input : GetInputs()) {
    // The profile is announced as the input body, the center and the surfaces to be shared as
    // plain input objects.
    AddInputObject(input, input == givenProfile_ ? VyrTopCheckJournalInputBody : VyrTopCheckJournalInputObject);
  }
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

void VyrSweepBasic::RefuseRemovedInputs() const {
  for (const VyrGeometry* const input : GetInputs()) {
    if (input && input->IsDeleted()) {
      throw VyrWithReason(VyrTopOpIntError("TopOpIntInvalidInput"), "an input was removed");
    }
  }
}

void VyrSweepBasic::Sweep() {
  definition_->GetExtruder()->SetExistingSurfaces(&existingSurfaces_);
  profile_ = SweepProf(GetFactory());
  // Edges are cut and sewn before the spec of the profile is made, because the spec numbers the
  // cells of profile_ and the grids take their sizes from it. A later change of profile_ would
  // leave pairs for cells that are no longer swept.
  PrepareEdges();
  MakeSelfSafe();
  center_ = SweepCnt(GetFactory());
  // Without a center result_ is not made. Run still answers 0, and the missing result shows only
  // in GetResult.
  if (VyrIsMissing({center_})) return;
  profileSpec_ = std::make_unique<VyrSweepSpec>(profile_, 1, 0);
  result_ = GetFactory()->CreateBody();
  // A derived class that has called AddSection has filled the list by now. Otherwise the center
  // makes up one section that builds straight into result_, which is why its target needs no
  // merging at the end of the loop.
  if (sections_.empty()) sections_.push_back({center_, result_, false, nullptr, {}});
  ForSections([&](Section& section) {
    section.centerSpec = std::make_unique<VyrSweepSpec>(center_, 1, 0);
    for (int c = 0; c <= 1; ++c) {
      for (int p = 0; p <= 2; ++p) {
        section.grids[c][p] =
            std::make_unique<VyrSweepBRep>(section.centerSpec->GetNbOfCell(c), profileSpec_->GetNbOfCell(p));
      }
    }
    // The order matters: degenerate cells are settled while the result has cells but no geometry,
    // the folds are looked for once there is geometry, and the cells of a reused profile take the
    // place of their images only after that.
    TopoExtrude();
    FixDegenerateCells();
    GeoExtrude();
    RequireNoFolds();
    if (reused_) ReuseProfile();
    PostGeoExtrude();
    CloseLoops();
    if (section.target == result_) return;
    // Sections with a target of their own hand their domains over to the result. Clear2 removes
    // the emptied targets later.
    for (VyrDomain* const domain : VyrDomainsOf(section.target)) result_->AddDomain(domain);
  });
  // The reports wait until all sections are merged, since Report counts neighbours in result_: an
  // edge that is free in one section may have a second face from another.
  ForSections([&](Section&) { Report(0, 0); });
  CleanFatEdges();
  if (GetFreezeMode() == VyrBodyFreezeOn) {
    result_->Freeze(this);
  } else {
    result_->Completed(0, "VyrSweep", GetTopData());
  }
}

template <typename Action>
void VyrSweepBasic::ForSections(const Action& act) {
  // Moves section_ and center_ together, so that GetSection, the pair queries and center_ agree
  // during the action. The action gets a reference into the vector and must not add sections. If
  // it throws, section_ stays where it is until Clear2 sets it back to 0.
  for (section_ = 0; section_ < sections_.size(); ++section_) {
    center_ = sections_[section_].center;
    act(sections_[section_]);
  }
  section_ = 0;
}

void VyrSweepBasic::AddSection(VyrBody* center, bool leavesCapsOut) {
  if (center) sections_.push_back({center, GetFactory()->CreateBody(), leavesCapsOut, nullptr, {}});
}

// Puts the cells of the profile in the place of their images at the reused vertex, faces first.
void VyrSweepBasic::ReuseProfile() {
  // Of several sections, only one whose center holds the reused vertex gets the profile's own
  // cells.
  if (!reused_->IsIn(center_)) return;
  VyrSubstitution substitution(GetWorkingBody());
  for (const int dimension : {2, 1, 0}) {
    for (int i = 0; i < profileSpec_->GetNbOfCell(dimension); ++i) {
      VyrCell* const cell = profileSpec_->GetSpecCell(dimension, i)->GetCell();
      VyrSweepBRepCell* const pair = GetBrepCell(GetCenter(reused_), GetProfile(cell));
      VyrCell* const image = pair->GetBCell();
      // Profile cells that stand still are passed over, as are pairs that have made no cell.
      if (!image || FindStanding(cell)) continue;
      // From here on the pair leads to the profile's own cell. Report knows it by that and does
      // not tell of it as something new.
      pair->SetBCell(cell);
      if (dimension == 2) {
        substitution.ReplaceFace(static_cast<VyrFace*>(image), {static_cast<VyrFace*>(cell)});
      } else if (dimension == 1) {
        substitution.ReplaceEdge(static_cast<VyrEdge*>(image), {{static_cast<VyrEdge*>(cell)}, {1}});
      } else {
        auto *const old = static_cast<VyrVertex*>(image), *const own = static_cast<VyrVertex*>(cell);
        // Vertices may only be exchanged where they coincide. An image farther away than the
        // resolution shows that the profile does not stand where the reused vertex puts it.
        if (old->GetMathPoint().DistanceTo(own->GetMathPoint()) > GetFactory()->GetResolution()) ThrowIntBadGeometry();
        substitution.ReplaceVertex(old, own);
      }
    }
  }
}

VyrBody* VyrSweepBasic::SweepProf(VyrGeoFactory*) {
  if (!profile_) throw VyrWithReason(VyrTopOpInError(2, "TopOpInInvalidProfileBody"), "there is no profile");
  return profile_;
}

VyrBody* VyrSweepBasic::MoveProfile(const VyrMathTransformation& motion) {
  VyrTransfoManager mover(motion, GetFactory());
  mover.Add(profile_);
  mover.Run();
  movedProfile_ = static_cast<VyrBody*>(mover.ReadImage(profile_));
  VyrListPtrVyrCell cells;
  profile_->GetAllCells(cells);
  // Keeps the way back from each moved cell to the caller's. PrepareEdges reads it through
  // GetGiven, so pieces of a moved edge lead straight to the caller's edge and not to the moved
  // copy.
  for (VyrCell* const cell : cells) given_[static_cast<VyrCell*>(mover.ReadImage(cell))] = cell;
  return movedProfile_;
}

std::vector<VyrCrvParam> VyrSweepBasic::FindCuts(const VyrEdge& edge) const {
  // Edges without vertices are left whole as well: two null ends are equal, but there is no vertex
  // on which the edge closes.
  if (!edge.GetStartVertex() || edge.GetStartVertex() != edge.GetEndVertex()) return {};
  VyrCrvParam middle;
  middle.SetParam(0.5, edge.GetLimits());
  return {middle};
}

// A copy of the profile has the edges in pieces, and those that are to be one as one. The caller is told of his own
// cells only.
void VyrSweepBasic::PrepareEdges() {
  VyrListPtrVyrCell edges;
  std::vector<std::pair<VyrEdge*, std::vector<VyrCrvParam>>> cuts;
  profile_->GetAllCells(edges, 1);
  for (VyrCell* const cell : edges) {
    auto* const edge = static_cast<VyrEdge*>(cell);
    if (std::vector<VyrCrvParam> places = FindCuts(*edge); !places.empty()) cuts.emplace_back(edge, std::move(places));
  }
  const std::vector<std::pair<VyrEdge*, VyrEdge*>> doubles = FindDoubles();
  if (cuts.empty() && doubles.empty()) return;
  for (const auto& [edge, places] : cuts) edge->Touch(profile_);
  for (const auto& [kept, gone] : doubles) kept->Touch(profile_), gone->Touch(profile_);
  // These data carry no journal, so copying, splitting and sewing do not show up in the caller's.
  VyrTopData data(GetSoftwareConfiguration());
  VyrBody *const copy = GetFactory()->CreateBody(), *const source = std::exchange(profile_, copy);
  // Noted before the copier runs, so that Clear can remove the copy even if a later step throws.
  splitProfile_ = copy;
  const std::unique_ptr<VyrSmartBodyDuplicator> copier(copy->CreateSmartDuplicator(source, &data));
  copier->Run();
  VyrListPtrVyrCell cells;
  source->GetAllCells(cells);
  // GetGiven keeps the map one step deep: if the source is itself a moved copy, the new entry
  // points at the caller's cell behind it.
  for (VyrCell* const cell : cells) given_[static_cast<VyrCell*>(copier->GetImage(cell))] = GetGiven(cell);
  VyrTopologicalOperator splitter(GetFactory(), &data, copy);
  for (const auto& [edge, places] : cuts) {
    auto* rest = static_cast<VyrEdge*>(copier->GetImage(edge));
    for (const VyrCrvParam& place : places) {
      int count = 0;
      // The array of pieces belongs to this code and is released with free, not with delete.
      const std::unique_ptr<VyrEdge*[], decltype(&std::free)> pieces(splitter.SplitEdge(rest, place, count),
                                                                     &std::free);
      for (int i = 0; i < count; ++i) {
        given_[pieces[i]] = GetGiven(edge);
        // Goes on with the piece beyond the cut, which is why the places have to ascend. An edge
        // from 0 to 10 with places 3 and 7 becomes 0 to 3 and 3 to 10; the latter is then cut into
        // 3 to 7 and 7 to 10.
        if (pieces[i]->GetLimits().GetLow() >= place) rest = pieces[i];
      }
    }
  }
  VyrSubstitution sewing(copy);
  for (const auto& [kept, gone] : doubles) {
    auto* const by = static_cast<VyrEdge*>(copier->GetImage(kept));
    auto* const old = static_cast<VyrEdge*>(copier->GetImage(gone));
    // Tells whether the two edges run the same way. If the kept one runs from A to B and the other
    // against it, the other's start is replaced by B and its end by A, and the edge itself goes
    // over with the sense -1. Ends that are already shared are left alone.
    const bool runsAlong = by->GetGeometryOrientation() == old->GetGeometryOrientation();
    VyrVertex *const start = by->GetStartVertex(), *const end = by->GetEndVertex();
    if (old->GetStartVertex() != (runsAlong ? start : end))
      sewing.ReplaceVertex(old->GetStartVertex(), runsAlong ? start : end);
    if (old->GetEndVertex() != (runsAlong ? end : start))
      sewing.ReplaceVertex(old->GetEndVertex(), runsAlong ? end : start);
    sewing.ReplaceEdge(old, {{by}, {runsAlong ? 1 : -1}});
  }
  copy->Freeze(this);
}

VyrCell* VyrSweepBasic::GetGiven(VyrCell* profile) const {
  // A cell that is not in the map belongs to the caller's own profile and stands for itself.
  const auto found = given_.find(profile);
  return found == given_.end() ? profile : found->second;
}

void VyrSweepBasic::Clear2() {
  for (const Section& section : std::exchange(sections_, {})) {
    // The single section that builds into result_ is passed over. Its center is still in center_,
    // and Clear deals with it.
    if (section.target == result_) continue;
    GetFactory()->Remove(section.target);
    // Forgets a center that is removed here, so that Clear does not remove it again.
    if (section.center == center_) center_ = nullptr;
    if (section.center != givenCenter_) GetFactory()->Remove(section.center, 1, journal_->GetReport());
  }
  section_ = 0;
}

void VyrSweepBasic::Clear() {
  profileSpec_.reset();
  definition_.reset();
  // A center given by the caller stays in the factory; one made for the run goes, and the journal
  // is told.
  if (center_ != givenCenter_) GetFactory()->Remove(center_, 1, journal_->GetReport());
  center_ = nullptr;
  for (VyrBody** const copy : {&splitProfile_, &movedProfile_}) GetFactory()->Remove(std::exchange(*copy, nullptr));
  // Back to the caller's profile, as profile_ may point at one of the copies just removed.
  profile_ = givenProfile_;
  given_.clear();
  twins_.clear();
}

VyrBody* VyrSweepBasic::MakeCenter(VyrCurve* path, const std::vector<VyrCrvParam>& places, bool isClosed) {
  VyrSimCurve* const curve = GetFactory()->CreateSimCurve(path);
  VyrBody* const center = GetFactory()->CreateBody();
  VyrWire* const wire = center->CreateWire();
  center->AddDomain(wire);
  std::vector<VyrVertex*> vertices(places.size());
  for (std::size_t i = 0; i < places.size(); ++i) {
    // The last place of a closed path takes the first vertex again. Places 0, 5 and 10 give two
    // vertices and two edges, the second of which ends where the first begins.
    if (isClosed && i + 1 == places.size()) {
      vertices[i] = vertices[0];
      continue;
    }
    vertices[i] = center->CreateVertex();
    journal_->AddCenterVertex(isClosed ? 1 : static_cast<int>(i) + 1, vertices[i]);
  }
  for (std::size_t i = 1; i < places.size(); ++i) {
    VyrEdge* const edge = center->CreateEdge(curve);
    // Sense 1 marks the start of the edge and -1 its end. Each end gets a point on the curve of
    // its own, so a closing vertex has one at either end of the path.
    edge->SetVertex(vertices[i - 1], 1, GetFactory()->CreatePointOnEdgeCurve(curve, curve, places[i - 1]));
    edge->SetVertex(vertices[i], -1, GetFactory()->CreatePointOnEdgeCurve(curve, curve, places[i]));
    wire->AddCell(edge);
    journal_->AddCenterEdge(0, edge);
  }
  center->Freeze(this);
  return center;
}

VyrBody* VyrSweepBasic::GetResult() {
  // A body of negative dimension counts as no result. hasFailed_ starts out true, so asking before
  // the first run throws as well. The text depends on whether SetSurfacicResult was called.
  if (hasFailed_ || !result_ || result_->IsDeleted() || result_->GetDimension() < 0)
    throw VyrWithReason(VyrTopOpInError(10, "TopOpInInvalidGeometry"),
                        isRequested_
                            ? "nothing came out: the sweep was not run, has failed or cannot sweep such a profile"
                            : "nothing is swept without SetSurfacicResult before the run: call it with 0");
  NoteTaken(result_);
  return result_;
}

void VyrSweepBasic::ThrowIntBadGeometry(std::source_location place) {
  throw VyrTopOpIntError(16, "TopOpIntBadGeometry", "VyrQuillon", place);
}

// ---- Queries

VyrSweepType VyrSweepBasic::GetSweepType() const {
  // Turns the internal number into the public one by its place in the table: 0 (along a body)
  // gives 4, while 1 and 2 stay as they are. Numbers outside the table give VyrSweepNone.
  constexpr int kTypes[] = {VyrSweepAlongBody, VyrSweepPrism, VyrSweepRevolution, 3, VyrSweepNone, 5};
  const int type = type_;
  return type >= 0 && type < static_cast<int>(std::size(kTypes)) ? static_cast<VyrSweepType>(kTypes[type])
                                                                 : VyrSweepNone;
}

const VyrMathAxis& VyrSweepBasic::GetAxis() const {
  if (type_ != VyrSweepInternalRevolution) VyrKronull();
  return axis_;
}

VyrKroJournalList* VyrSweepBasic::GetExtrusionJournal() const {
  return extrusionJournal_ ? extrusionJournal_->GetReport() : nullptr;
}

void VyrSweepBasic::GetAllExtrudedCellsInError(VyrListPtrVyrCell& centers, VyrListPtrVyrCell& profiles) const {
  for (const auto& [center, profile] : failedPairs_) {
    centers.Append(center.get());
    profiles.Append(profile.get());
  }
}

void VyrSweepBasic::GetExtrudedCellsInError(VyrCell*& center, VyrCell*& profile) const {
  center = failedPairs_.empty() ? nullptr : failedPairs_.front().first.get();
  profile = failedPairs_.empty() ? nullptr : failedPairs_.front().second.get();
}

bool VyrSweepBasic::IsVertexOnRevolAxis(const VyrVertex* vertex) const {
  if (!vertex || !GetFactory()) return VyrKronull(), false;
  return type_ == VyrSweepInternalRevolution && IsVertexOnRevolAxis(vertex, axis_, GetFactory()->GetResolution());
}

bool VyrSweepBasic::IsVertexOnRevolAxis(const VyrVertex* vertex, const VyrMathAxis& axis, double tolerance) {
  if (VyrIsMissing({vertex})) return false;
  const VyrMathLine line(axis.GetOrigin(), axis.GetThirdDirection());
  const VyrPoint* const places = vertex->GetPoint();  // as far apart as the gap of a joint
  for (int i = 1; places && i <= places->GetNbPoints(); ++i) {
    // One point within the tolerance is enough, and a vertex without points is never on the axis.
    // Squares are compared, so a tolerance of 0.001 lets squared distances up to 0.000001 pass.
    if (line.SquareDistanceTo(places->GetPoint(i)->GetMathPoint()) <= tolerance * tolerance) return true;
  }
  return false;
}

// ---- Pairs

VyrSweepSpecCell* VyrSweepBasic::GetCenter(const VyrCell* cell) const {
  if (sections_.empty()) return VyrKronull(), nullptr;
  if (VyrSweepSpecCell* const found = GetSection().centerSpec->GetSpecCell(cell)) return found;
  VyrKroOutput::GetOut() << "erreur Get SpecCell sur la center curve\n";
  ThrowIntBadGeometry();
}

VyrSweepSpecCell* VyrSweepBasic::GetProfile(const VyrCell* cell) const {
  if (VyrIsMissing({profileSpec_.get()})) return nullptr;
  if (VyrSweepSpecCell* const found = profileSpec_->GetSpecCell(cell)) return found;
  VyrKroOutput::GetOut() << "erreur Get SpecCell sur le profile body\n";
  ThrowIntBadGeometry();
}

VyrSweepBRepCell* VyrSweepBasic::GetBrepCell(VyrSweepSpecCell* center, VyrSweepSpecCell* profile) const {
  if (VyrIsMissing({center, profile})) return nullptr;
  VyrSweepBRep* const grid = GetGrid(center->GetCell()->GetDimension(), profile->GetCell()->GetDimension());
  return grid ? grid->GetBCell(center, profile) : nullptr;
}

VyrSweepBRepCell* VyrSweepBasic::GetBrepCell(const VyrCell* resultCell) const {
  if (VyrIsMissing({resultCell})) return nullptr;
  const int dimension = resultCell->GetDimension();
  // The dimensions of the two parts add up to that of the cell. A face is looked for first as edge
  // by edge (1 + 1), then as vertex by face (0 + 2). A profile dimension above 2 has no grid and
  // is skipped.
  for (int c = std::min(dimension, 1); c >= 0; --c) {
    const int p = dimension - c;
    const VyrSweepBRep* const grid = p > 2 ? nullptr : GetGrid(c, p);
    if (VyrSweepBRepCell* const found = grid ? grid->SearchBrepCell(resultCell) : nullptr) return found;
  }
  VyrKroOutput::GetOut() << "erreur GetBRepCell \n";
  ThrowIntBadGeometry();
}

VyrCell* VyrSweepBasic::FindStanding(VyrCell* profile) const {
  if (!IsDegenerate(profile)) return nullptr;
  const auto twin = twins_.find(profile);
  // Several degenerate cells at one place share the image of one; a cell without an entry in
  // twins_ serves itself.
  return twin == twins_.end() ? profile : twin->second;
}

VyrCell* VyrSweepBasic::GetImage(const VyrCell* center, const VyrCell* profile) const {
  return GetBrepCell(GetCenter(center), GetProfile(profile))->GetBCell();
}

// ---- Report

void VyrSweepBasic::Report(unsigned char isExtended, short limitMode) {
  const auto hasPoints = [](const VyrBody* body) {
    for (VyrDomain* const domain : VyrDomainsOf(body)) {
      if (domain->GetDimension() == 0) return true;
    }
    return false;
  };
  const bool reportsVertices = hasPoints(givenProfile_) || hasPoints(givenCenter_);
  const auto isClosed = [](const VyrBody* body) {
    // A body without domains does not count as closed, and a single open wire or other domain is
    // enough to rule it out.
    bool isWhole = body && body->GetNbDomains() > 0;
    for (int i = 1; isWhole && i <= body->GetNbDomains(); ++i) {
      const VyrDomain* const wire = body->GetDomain(i);
      isWhole = wire->GetDimension() == 1 && wire->IsClosed();
    }
    return isWhole;
  };
  VyrSoftwareConfiguration* const level = GetSoftwareConfiguration();
  const bool tellsClosed = isExtended && profile_->GetNbDomains() < 2 &&
                           (isClosed(givenCenter_) || isClosed(center_)) &&
                           VyrIsAtLevel(level, VyrKroVersionLevel_Extrude_ConvertUntilLimitsJournal);
  const bool hidesFaces = isExtended && profile_ != givenProfile_ &&
                          (limitMode || VyrIsAtLevel(level, VyrKroVersionLevel_Extrude_AddLimitJournalInfo));
  VyrSweepJournal& journal = currentJournal_ ? *currentJournal_ : *journal_;
  VyrCellHashTable reported;
  for (int c = 0; c <= 1; ++c) {
    for (int p = 0; p <= 2; ++p) {
      const VyrSweepBRep& grid = *GetSection().grids[c][p];
      for (int i = 0; i < grid.GetNbOfCell(); ++i) {
        const VyrSweepBRepCell* const pair = grid.GetBCell(i);
        VyrCell* const cell = pair ? pair->GetBCell() : nullptr;
        // Passes over pairs without a cell, cells that are not in the result, the profile's own
        // reused cells, and the images of vertices at vertices unless one of the given bodies
        // holds single points.
        if (!cell || !cell->IsIn(result_) || cell == pair->GetProfSpec()->GetCell() || (c + p == 0 && !reportsVertices))
          continue;
        // Edges and vertices that bound two or more cells of the result lie inside it and are left
        // out: an edge between two faces is not told, one with a single face is. Along a closed
        // center, what profile edges give is told all the same.
        if (c + p < 2 && cell->GetNbBoundedCells(result_) >= 2 && !(tellsClosed && p > 0)) continue;
        VyrCell* const profile = p == 2 && hidesFaces ? nullptr : GetGiven(pair->GetProfSpec()->GetCell());
        // A cell that serves several pairs is told once, for the first pair met; pairs at center
        // vertices come before those along center edges.
        if (reported.Insert(cell)) journal.AddItem(pair->GetCntSpec()->GetCell(), profile, cell);
      }
    }
  }
}

// An edge curve needs one curve for each surface of its faces.
void VyrSweepBasic::CleanFatEdges() {
  VyrListPtrVyrCell cells;
  result_->GetAllCells(cells, 1);
  VyrListPtrVyrEdge edges;
  for (VyrCell* cell : cells) edges.Append(static_cast<VyrEdge*>(cell));
  // Runs after the reports and without a journal, so that the simplified curves add nothing to
  // what the caller is told.
  VyrTopData withoutJournal(GetSoftwareConfiguration());
  VyrTopologicalOperator(GetFactory(), &withoutJournal, result_).SimplifyECrvs(edges, result_, 0);
}
