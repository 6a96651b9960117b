/*
 * Removes vertices that join just two edges, by handing them to a heal operator that builds a new
 * body. The vertices come from AddVertex or, in global mode, from a walk around the faces, and
 * both kinds pass the same filter before healing. RunOperator works once, in a fixed order: check
 * the inputs, choose, heal, check the result, complete it, then publish count, journal and result.
 * A VyrError thrown on the way ends in a null result and the answer 1. Switches read at
 * construction turn on timings and traces.
 */
#include "VyrTopXSimplifImp.h"

#include <cmath>

#include "CommonEdges.h"
#include "FlexibleUtilities.h"
#include "SaveForDebug.h"
#include "TopoUtilitiesForLight.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroContainer.h"
#include "VyrKroOutput.h"
#include "VyrOperatorIds.h"
#include "VyrOperatorRecord.h"
#include "VyrShell.h"
#include "VyrTolerance.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopHealSwitch.h"
#include "VyrTopJournalTools.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"

namespace {
VyrCrvParam GetParamAt(const VyrEdge& edge, const VyrVertex* vertex) {
  VyrCrvParam start, end;
  edge.GetEndParams(start, end);
  // The start is tested first, so a closed edge with one vertex at both ends answers with its
  // start parameter. A vertex that is neither end is bad topology.
  if (vertex == edge.GetStartVertex()) return start;
  if (vertex != edge.GetEndVertex()) ThrowBadTopology();
  return end;
}

VyrEdge* ToEdge(VyrCell* cell) {
  // Bounded cells arrive as plain cells, so the dimension is checked before the static cast relies
  // on it.
  if (cell->GetDimension() != 1) ThrowBadTopology();
  return static_cast<VyrEdge*>(cell);
}

double GetAngularTolerance(VyrGeoFactory* factory) {
  return VyrGetKroInternalTol(factory)->GetAngularTolerance();
}
}  // namespace

VyrTopXSimplifImp::VyrTopXSimplifImp(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body, VyrShell* shell)
    : body_(body),
      shell_(shell),
      dbgMode_(VyrTopHealIsSwitched("VyrTopXSimplif_DbgMode")),
      timesRun_(VyrTopHealIsSwitched("VyrTopXSimplif_DbgPerf")),
      allowsSmooth_(VyrTopHealIsSwitched("VyrTopXSimplif_DbgVSmo")) {
  SetOperatorId(VyrOperatorId_TopXSimplif.c_str());
  VyrIsMissing({factory, topData, body});
  // Thrown from the constructor, so no operator comes into being for a body that is not exact.
  if (body && !VyrTopTools::IsAKroExactTopology(body)) throw VyrTopOpIntError("TopOpIntNotImplemented");
  SetFactory(factory);
  SetTopData(topData);
  // Here the switch does more than permit the smooth mode: it makes it the preset one, until
  // SetLocalMode changes it.
  if (allowsSmooth_) options_.localMode = VyrTopXSimplif::XSLocalSmooth;
  if (timesRun_) p_Total_.Start();
  if (dbgMode_) {
    VyrKroOutput::GetOut() << "\n"
                           << VyrString(91, '=') << "\nTopXSimplif : iPart = " << GetTagOf(body, 0)
                           << " iShell = " << GetTagOf(shell, -1) << "\n";
  }
}

VyrTopXSimplifImp::~VyrTopXSimplifImp() {
  // The heal operator is released by hand, not left to the members' destruction, so that it goes
  // after p_Del_ has started and before the times are written.
  if (timesRun_) p_Del_.Start();
  healOperator_.reset();
  if (timesRun_) WriteTimes();
}

const VyrString* VyrTopXSimplifImp::GetOperatorId() {
  return VyrExtTopOperator::GetOperatorId();
}

// ---- Inputs

void VyrTopXSimplifImp::AddVertex(VyrVertex* vertex) {
  // A null vertex is only noted here; CheckInputs refuses it when the operator runs. A repeated
  // vertex is dropped through known_, while the list keeps the order of arrival: A, B, A leaves A,
  // B.
  if (!vertex) {
    hasInputError_ = true;
  } else if (known_.insert(vertex).second) {
    inputVertices_.Append(vertex);
  }
}

void VyrTopXSimplifImp::SetGlobalMode(VyrTopXSimplif::XSGlobalMode mode) {
  options_.globalMode = static_cast<short>(mode);
  // The wrong mode is stored and flagged, not thrown at once. A later call with a valid mode does
  // not clear the flag, so the run still fails.
  if (mode != VyrTopXSimplif::XSGlobalSharp) hasInputError_ = true;
}

void VyrTopXSimplifImp::SetLocalMode(VyrTopXSimplif::XSLocalMode mode) {
  options_.localMode = static_cast<short>(mode);
  if (mode != VyrTopXSimplif::XSLocalSharp && mode != VyrTopXSimplif::XSLocalSmooth) hasInputError_ = true;
}

int VyrTopXSimplifImp::GetNbSimplifiedVertex() const {
  // The count is -1 until a run begins. RunOperator sets it to 0 first and again on failure, so
  // after a failed run this answers 0 and does not refuse.
  Refuse(nbSimplified_ == -1);
  return nbSimplified_;
}

// ---- The run

int VyrTopXSimplifImp::RunOperator() {
  // The operator runs once. A second call computes nothing and repeats the first answer.
  if (runDone_) {
    VyrKronull();
    return runAnswer_;
  }
  runDone_ = true;
  nbSimplified_ = 0;
  if (timesRun_) p_Run_.Start();
  try {
    CompleteNewTopo();
  } catch (const VyrError&) {
    healOperator_.reset();
    // A step after Heal may throw when result_ is already set, so the half-finished body is taken
    // out of the factory. The input body may itself be the result and must survive a failed run.
    if (result_ && result_ != body_) GetFactory()->Remove(result_);
    result_ = nullptr;
    SetResult(nullptr);
    nbSimplified_ = 0;
    runAnswer_ = 1;
  }
  p_Run_.Stop();
  if (dbgMode_) {
    const VyrString line(91, '=');
    VyrKroOutput::GetOut() << "\n\n\nVyrTopXSimplifImp Fin du Run\n" << line << "\n" << line << "\n";
  }
  return runAnswer_;
}

void VyrTopXSimplifImp::CompleteNewTopo() {
  const auto run = [this](VyrTopHealPerf& timer, auto step) {
    if (timesRun_) timer.Start();
    step();
    timer.Stop();
  };
  CheckInputs();
  const bool isSmooth = options_.localMode == VyrTopXSimplif::XSLocalSmooth;
  // The outer timer spans both choosing and healing, while p_Mdl_ and p_Hlt_ split that same span
  // between them. WriteTimes depends on this nesting when it sums the shares.
  run(options_.globalMode ? p_Glo_
      : isSmooth          ? p_Smo_
                          : p_Sha_,
      [&] {
        VyrListPtrVyrVertex vertices;
        run(p_Mdl_, [&] {
          // Fills the same list that AddVertex does. CheckInputs has made sure that it was empty,
          // so found and given vertices do not mix.
          if (options_.globalMode) FindSharpChains();
          vertices = ChooseVertices();
        });
        // Nothing to simplify is refused, not answered with an unchanged body. Heal also counts on
        // a list that is not empty, as its trace divides by the size.
        Refuse(vertices.Size() == 0);
        run(p_Hlt_, [&] { Heal(vertices); });
      });
  run(p_Chk_, [this] {
    VyrListPtrVyrVertex newVertices, vertices;
    VyrListPtrVyrFace newFaces, faces;
    // The call needs the four lists, but only its return code decides: anything other than 0 fails
    // the run.
    if (healOperator_->GetImplementation()->CheckFlexibleResults(newVertices, vertices, newFaces, faces) != 0) {
      ThrowBadTopology();
    }
  });
  run(p_Cpl_, [this] {
    // Completion gets top data of its own, built from the configuration alone, and so stays apart
    // from the operator's journal.
    VyrTopData data(GetSoftwareConfiguration());
    if (dbgMode_) VyrKroOutput::GetOut() << "\nVyrTopXSimplifImp::CompleteNewTopo - Completed lance\n";
    result_->Completed(1, "VyrTopXSimplifImp::ComputeNewTopo", &data);
  });
  // Published only after the check and the completion have passed. Until then the journal of the
  // healing stays in its local top data, so a failure leaves the master journal without it.
  nbSimplified_ = healOperator_->GetImplementation()->GetNbSimplifiedVertices();
  InsertLocalJournalInMasterJournal();
  SetResult(result_);
}

void VyrTopXSimplifImp::CheckInputs() {
  Refuse(hasInputError_ || !shell_);
  // Global mode finds its vertices itself, so it excludes both given vertices and a local mode.
  Refuse(options_.globalMode && (inputVertices_.Size() || options_.localMode));
  Refuse(options_.localMode == VyrTopXSimplif::XSLocalSmooth && !allowsSmooth_);
  // With neither mode set the run is local sharp. Both at once were refused above, so Heal can
  // take the global mode if there is one and the local mode otherwise.
  if (!options_.globalMode && !options_.localMode) options_.localMode = VyrTopXSimplif::XSLocalSharp;
  // Global mode needs either the software level or the switch; one of them is enough.
  if (options_.globalMode && !VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_XSimplif_R31SP2_GlbSharp) &&
      !VyrTopHealIsSwitched("VyrTopXSimplif_Global")) {
    throw VyrTopOpIntError("TopOpIntNotImplemented");
  }
  if (dbgMode_) SaveForDebug("XSimplif", {body_});
}

// Between two edges that follow each other around a face and have the same face behind them.
void VyrTopXSimplifImp::FindSharpChains() {
  for (VyrFace* const face : VyrCellsOf<VyrFace>(shell_)) {
    VyrListPtrVyrEdge edges;
    VyrRawCollint loops;
    GetPseudoLoop(face, edges, &loops, nullptr, nullptr);
    // Each pass takes one loop of the face. The loop numbers run parallel to the edges and count
    // from 1: with the numbers 1 1 1 2 2, the first pass covers edges 1 to 3 and the second 4 to
    // 5.
    for (int first = 1, last; first <= edges.Size(); first = last + 1) {
      for (last = first; last < edges.Size() && loops[last + 1] == loops[first];) ++last;
      // Starting from the last edge of the loop brings in the corner where the loop closes,
      // between its last and first edges.
      VyrEdge* previous = edges[last];
      const VyrFace* behind = GetAdjFace(previous, face, body_, shell_);
      for (int i = first; i <= last; ++i) {
        const VyrFace* const adjacent = GetAdjFace(edges[i], face, body_, shell_);
        VyrVertex* second = nullptr;
        VyrVertex* const shared =
            adjacent && adjacent == behind ? GetSharedVertex(previous, edges[i], 0, &second) : nullptr;
        // Two edges that share both their vertices give a second one, and then neither is taken.
        // The same vertex can turn up again from the face behind; AddVertex drops the repeat.
        if (shared && !second) AddVertex(shared);
        previous = edges[i];
        behind = adjacent;
      }
    }
  }
}

VyrListPtrVyrVertex VyrTopXSimplifImp::ChooseVertices() {
  const bool isSmooth = options_.localMode == VyrTopXSimplif::XSLocalSmooth;
  const VyrString name = isSmooth ? "Smooth" : "Sharp";
  VyrListPtrVyrVertex vertices;
  for (VyrVertex* const vertex : inputVertices_) {
    VyrListPtrVyrCell edges;
    vertex->GetBoundedCells(body_, edges);
    // Only a vertex with exactly two edges in the whole body can go by joining them. Others are
    // passed over without failing the run.
    if (edges.Size() != 2) continue;
    if (isSmooth ? IsBetweenSmoothEdges(vertex, edges) : IsBetweenSharpEdges(vertex, edges)) vertices.Append(vertex);
  }
  if (dbgMode_) {
    VyrKroOutput::GetOut() << "\nXSimplif - " << name << " _ Nb sommets en entree = " << inputVertices_.Size()
                           << "\nXSimplif - " << name << " _ Nb sommets " << (isSmooth ? "smooth" : "sharps")
                           << " a simplifier = " << vertices.Size();
  }
  return vertices;
}

// Edges at a free border are no such edges.
bool VyrTopXSimplifImp::IsBetweenSharpEdges(VyrVertex* vertex, const VyrListPtrVyrCell& edges) const {
  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  for (VyrCell* const cell : edges) {
    VyrEdge* const edge = ToEdge(cell);
    // Below this level the geometry is not looked at: each vertex with two edges passes as sharp,
    // and only the dimension check of ToEdge applies.
    if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_TopHeal_R26SP4_1)) continue;
    VyrFace* faces[2] = {nullptr, nullptr};
    VyrTopTools::GetBnddFacesOnShell(edge, shell_, body_, faces, 2);
    // The slots start as null, so an empty second one tells that the edge has fewer than two faces
    // on the shell.
    if (!faces[1] || IsSmoothEdge(configuration, edge, faces[0], body_, shell_)) return false;
    VyrTopData data(configuration);
    const double angle = edge->EvalSharpness(&data, GetParamAt(*edge, vertex), faces[0], faces[1]);
    // The angle is taken at this vertex only and its sign does not matter: with a tolerance of
    // 0.01, both 0.005 and -0.005 rule the vertex out.
    if (std::abs(angle) < GetAngularTolerance(GetFactory())) return false;
  }
  return true;
}

// Neither edge is sharp there, and one goes on where the other ends.
bool VyrTopXSimplifImp::IsBetweenSmoothEdges(VyrVertex* vertex, const VyrListPtrVyrCell& edges) const {
  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  const double tolerance = GetAngularTolerance(GetFactory());
  VyrMathVector tangents[2];
  for (int i = 0; i < 2; ++i) {
    // The list counts from 1 and the arrays from 0, hence the shift.
    VyrEdge* const edge = ToEdge(edges[i + 1]);
    const VyrCrvParam at = GetParamAt(*edge, vertex);
    VyrFace* faces[2] = {nullptr, nullptr};
    VyrTopTools::GetBnddFacesOnShell(edge, shell_, body_, faces, 2);
    // An edge without a second face is accepted here, unlike in the sharp test. An edge that is
    // smooth as a whole needs no measure at the vertex.
    if (faces[1] && !IsSmoothEdge(configuration, edge, faces[0], body_, shell_)) {
      VyrTopData data(configuration);
      if (std::abs(edge->EvalSharpness(&data, at, faces[0], faces[1])) > tolerance) return false;
    }
    if (!edge->GetTangent(at, tangents[i])) return false;
  }
  // For unit tangents the norm of the cross product is the sine of the angle between them, so the
  // tolerance goes through the sine too. Tangents at 0 and at 180 degrees both give 0, as the two
  // edges may run in opposite senses through the vertex.
  return (tangents[0] ^ tangents[1]).Norm() <= std::sin(tolerance);
}

void VyrTopXSimplifImp::Heal(const VyrListPtrVyrVertex& vertices) {
  // The healing reports to local top data, which CompleteNewTopo merges into the master journal at
  // its end.
  VyrTopData* const data = CreateLocalTopData();
  healOperator_.reset(VyrCreateTopHealOperator(GetFactory(), data, body_, shell_));
  VyrTopHealOpeImp& healing = *healOperator_->GetImplementation();
  healOperator_->SetSharpAndSmoothMode();
  healing.SetXSimplifMode(options_.globalMode ? options_.globalMode : options_.localMode);
  if (options_.allowsGapReport) healing.SetAllowGapReport();
  healing.SetSimplifEdgeMode(1);
  healOperator_->SetFreezeOff();
  healOperator_->EnableInterrupt(GetRecord().interrupt);  // its steps are all there are
  for (VyrVertex* const vertex : vertices) healOperator_->AddScarVertex(vertex);
  const bool isHealed = healOperator_->Run() == 0;
  // Stored before the test below, so that a body left by a failed run is known to RunOperator,
  // which removes it.
  result_ = healOperator_->GetResult();
  if (!isHealed || !result_) ThrowBadTopology();
  if (VyrKroJournalList* const journal = data->GetJournal()) VyrTopJournalTools(journal, result_).TrimJournal(1, 1);
  if (dbgMode_) {
    const int nbSimplified = healing.GetNbSimplifiedVertices();
    // The product comes before the integer division, or the ratio would mostly be 0: 3 of 4
    // vertices give 300 / 4 = 75.
    VyrKroOutput::GetOut() << "\nXSimplif - Nb sommets simplifies = " << nbSimplified
                           << "\nXSimplif - ratio simplifies/simplifiable = " << 100 * nbSimplified / vertices.Size();
  }
}

void VyrTopXSimplifImp::WriteTimes() {
  struct Phase {
    const char* label;
    VyrTopHealPerf& timer;
    // Set for the phases whose time already contains p_Mdl_ and p_Hlt_. Their share is printed but
    // left out of the sum, which would otherwise count that time twice.
    bool holdsOthers = false;
  };
  const Phase phases[] = {{" Perfs p_Glo   : ", p_Glo_, true}, {" Perfs p_Sha   : ", p_Sha_, true},
                          {" Perfs p_Mdl   : ", p_Mdl_},       {" Perfs p_Hlt   : ", p_Hlt_},
                          {" Perfs p_Smo   : ", p_Smo_, true}, {" Perfs p_Chk   : ", p_Chk_},
                          {" Perfs p_Cpl   : ", p_Cpl_},       {" Perfs p_Del   : ", p_Del_}};
  VyrKroOutput& out = VyrKroOutput::GetOut();
  unsigned int total = 0, elapsed = 0;
  int count = 0, shares = 0;
  out << " Perfs p_Total XSimplif  : ";
  p_Total_.WriteResults();
  out << " Perfs p_Run   : ";
  p_Run_.WriteResults();
  // Shares are relative to the run, not to p_Total_, so its total is fetched before the loop. The
  // deletion is timed after the run has stopped, so the sum can pass 100: 98 within the run and 5
  // for p_Del_ give 103.
  p_Run_.GetResults(total, elapsed, count);
  for (const Phase& phase : phases) {
    out << phase.label;
    const int share = phase.timer.WriteResults(total);
    if (!phase.holdsOthers) shares += share;
  }
  out << "\nSomme des % = " << shares << "\n\n";
}
