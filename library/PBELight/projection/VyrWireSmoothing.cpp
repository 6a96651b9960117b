/*
 * Simplifies wires one by one with a shared tool, in an input pass and an output pass that draw on
 * one tolerance. CleanInput must run first, as the deformation it reaches is taken off what
 * CleanOutput may spend. Both go through Clean, which returns null whenever the wire is to stay as
 * it was, and which calls LayDown if a simplified wire has left its support. CleanOutput then
 * mends the contacts between wires and joins open ones that run on. Each pass has its own journal
 * and its own record of the largest move.
 */
#include "VyrWireSmoothing.h"

#include "SaveForDebug.h"
#include "VyrAllDomainsOf.h"
#include "VyrAssocTable.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCreateTopProject.h"
#include "VyrEdge.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrHybProject.h"
#include "VyrKroContainer.h"
#include "VyrKroOutput.h"
#include "VyrLyingOn.h"
#include "VyrMathConstants.h"
#include "VyrScratch.h"
#include "VyrShell.h"
#include "VyrSimplifyParallelTool.h"
#include "VyrTolerance.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

VyrRef<VyrKroJournalList> MakeJournal(VyrSoftwareConfiguration* configuration) {
  return VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration));
}

VyrVertex* GetEnd(const VyrDomain* wire, int end) {
  // Vertices count from 0 and edges from 1, so a wire of 3 edges has its last vertex at 3. The
  // domain must be a wire, as the cast does not test it.
  return static_cast<const VyrWire*>(wire)->GetVertex(end == 0 ? 0 : wire->GetNbCells());
}

// Cells that lie on the support or belong to it.
VyrListPtrVyrCell FindCellsToFix(const VyrDomain* wire, VyrBody* support) {
  VyrListPtrVyrCell cells, fixed;
  wire->GetAllCells(cells);
  for (VyrCell* const cell : cells) {
    if (cell->IsIn(support) || cell->IsLyingOn(support)) fixed.Append(cell);
  }
  return fixed;
}

// Vertices that a closed wire shares with another wire.
VyrListPtrVyrCell FindVerticesToFix(const VyrListPtrVyrDomain& wires) {
  VyrAssocTable<int> uses;
  VyrListPtrVyrCell onClosed, fixed;
  for (const VyrDomain* const wire : wires) {
    for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(wire)) {
      if (wire->IsClosed()) onClosed.Append(vertex);
      // Inner vertices of open wires are not counted. A vertex of a closed wire where an open one
      // ends counts 2 and gets fixed; one that an open wire merely passes through counts 1 and
      // stays free.
      if (!wire->IsClosed() && vertex != GetEnd(wire, 0) && vertex != GetEnd(wire, 1)) continue;
      if (int* const count = uses.Find(vertex)) {
        ++*count;
      } else {
        uses.Insert(vertex, 1);
      }
    }
  }
  // A vertex on two closed wires was appended twice and would be fixed twice.
  onClosed.RemoveDuplicates();
  for (VyrCell* const vertex : onClosed) {
    // Find cannot fail here, since the vertices of closed wires are all counted above.
    if (*uses.Find(vertex) > 1) fixed.Append(vertex);
  }
  return fixed;
}

// Fills the body with the faces of the shell on which the wire lies.
void FindShell(VyrDomain* wire, const VyrBody* support, VyrBody* into) {
  for (VyrShell* const shell : VyrAllDomainsOf<VyrShell>(support)) {
    if (wire->IsLyingOn(shell) != VyrLiesWholly) continue;
    // The new shell takes the same faces in the same order and sense. Only the first shell that
    // carries the wire is used; if none does, the body stays empty.
    VyrShell* const same = into->CreateShell();
    for (int i = 1; i <= shell->GetNbCells(); ++i) {
      short sense = 1;
      VyrCell* const face = shell->GetCell(i, &sense);
      same->AddCell(face, sense);
    }
    into->AddDomain(same);
    return;
  }
}

// Puts one wire in the place of some that run on from each other. The first one keeps its sense.
void Unite(const VyrListPtrVyrDomain& wires, VyrBody* body) {
  VyrListPtrVyrCell edges;
  VyrRawCollint senses;
  for (const VyrDomain* const wire : wires) {
    for (int i = 1; i <= wire->GetNbCells(); ++i) {
      short sense = 1;
      edges.Append(wire->GetCell(i, &sense));
      senses.Append(sense);
    }
  }
  VyrListPtrVyrDomain made;
  VyrTopToolsCreateDomains builder(body, edges, senses, made, nullptr);
  builder.PartAtBranches();
  builder.Run();
  // The old wires leave the body only after the builder has run on their edges.
  for (VyrDomain* const wire : wires) body->RemoveDomain(wire, 1);
}

// Open wires that meet end to end become one, unless a third one ends there.
void JoinWires(VyrBody* body) {
  VyrListPtrVyrDomain wires;
  body->GetAllDomains(wires, 1, 1);
  // Maps an end vertex to the open wires that end there.
  VyrAssocTable<VyrListPtrVyrDomain> ending;
  for (VyrDomain* const wire : wires) {
    for (const int end : {0, 1}) {
      if (!wire->IsClosed()) ending[GetEnd(wire, end)].Append(wire);
    }
  }
  VyrHashTable<VyrDomain> met;
  for (VyrDomain* const wire : wires) {
    // Skips wires that an earlier chain has already taken in.
    if (wire->IsClosed() || !met.Insert(wire)) continue;
    VyrListPtrVyrDomain chain{wire};
    // The chain grows while it is walked, so neighbours of neighbours are found too. If A, B and C
    // meet in a row and B is listed first, the chain becomes B, A, C.
    for (int i = 1; i <= chain.Size(); ++i) {
      for (const int end : {0, 1}) {
        const VyrListPtrVyrDomain& here = ending[GetEnd(chain[i], end)];
        for (VyrDomain* const next : here) {
          // A size of 2 means that just these two wire ends meet here; with 3 it would be open
          // which of them go together.
          if (here.Size() == 2 && met.Insert(next)) chain.Append(next);
        }
      }
    }
    if (chain.Size() > 1) Unite(chain, body);
  }
}

}  // namespace

VyrWireSmoothing::VyrWireSmoothing(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                   VyrSimplifyParallelTool& tool, int mode, double tolerance)
    : factory_(factory),
      configuration_(configuration),
      tool_(tool),
      tolerance_(tolerance),
      inputJournal_(MakeJournal(configuration)),
      outputJournal_(MakeJournal(configuration)) {
  // Modes 1 and 2 set the angle, turned from radians into degrees. Only mode 2 sets the curvature
  // ratios as well.
  if (mode == 1 || mode == 2) angle_ = VyrGetKroInternalTol(factory)->GetSharpnessAngle() * VyrRadianToDegree;
  constexpr double kCurvatureRatios[] = {0.55, 0.001};
  if (mode == 2) std::copy_n(kCurvatureRatios, 2, curvatureRatios_);
}

double VyrWireSmoothing::GetInputTolerance() const {
  // Holds back one resolution for the output pass, but does not go below the resolution. A
  // tolerance of 0.1 with a resolution of 0.001 gives 0.099.
  return std::max(tolerance_ - factory_->GetResolution(), factory_->GetResolution());
}

double VyrWireSmoothing::GetOutputTolerance() const {
  // What the input pass has left over: 0.1 less a deformation of 0.03 gives 0.07. Before
  // CleanInput has run, this is still the whole tolerance unless the resolution is larger.
  return std::max(tolerance_ - inputDeformation_, factory_->GetResolution());
}

void VyrWireSmoothing::Dump(VyrKroOutput& out) const {
  out << "======================= Journal : Input Cleaning ==================\n"
      << *inputJournal_ << "======================= Journal : Output Cleaning =================\n"
      << *outputJournal_ << " TOLERANCE AND DEFORMATION : \n"
      << "Input Cleaning Tolerance = " << GetInputTolerance() << "\n"
      << "Input Maximum Reached Deformation = " << inputDeformation_ << "\n"
      << "Output Cleaning Tolerance = " << GetOutputTolerance() << "\n"
      << "Output Maximum Reached Deformation = " << outputDeformation_ << "\n";
}

void VyrWireSmoothing::CleanInput(const VyrListPtrVyrDomain& wires, VyrBody* support, VyrBody* into) {
  for (VyrDomain* const wire : wires) {
    // The cells on the support are listed for the tool as fixed. No support is passed to Clean, so
    // nothing is laid down in this pass.
    VyrListPtrVyrCell fixed = FindCellsToFix(wire, support);
    VyrBody* const cleaned = Clean(wire, nullptr, fixed, GetInputTolerance(), inputDeformation_, *inputJournal_);
    // A wire that could not be cleaned goes on unchanged, so the target gets one domain for each
    // input wire.
    into->AddDomain(cleaned ? cleaned->GetDomain(1) : wire);
    if (cleaned) factory_->Remove(cleaned);
  }
}

void VyrWireSmoothing::CleanOutput(VyrBody* body, VyrBody* support) {
  VyrListPtrVyrDomain wires;
  body->GetAllDomains(wires, 1, 1);
  // Has to be found before the loop, which replaces wires and their vertices.
  const VyrListPtrVyrCell shared = FindVerticesToFix(wires);
  VyrAssocTable<VyrVertex*> images;
  for (VyrDomain* const wire : wires) {
    VyrListPtrVyrCell fixed;
    for (VyrCell* const vertex : shared) {
      if (vertex->IsIn(wire)) fixed.Append(vertex);
    }
    const VyrScratch<VyrBody> shell(factory_, support ? factory_->CreateBody() : nullptr);
    if (support) FindShell(wire, support, shell.Get());
    if (support) SaveForDebug("XJW_Current_Wire_To_Clean", {shell.Get(), wire});
    VyrBody* const cleaned = Clean(wire, shell.Get(), fixed, GetOutputTolerance(), outputDeformation_, *outputJournal_);
    SaveForDebug("XJW_Cleaned_Current_Wire_Output", {support, cleaned});
    VyrDomain* const image = cleaned ? cleaned->GetDomain(1) : wire;
    // Wires that met still do.
    for (const int end : {0, 1}) {
      VyrVertex *const before = GetEnd(wire, end), *const after = GetEnd(image, end);
      // The first wire at a vertex records its image; later ones are compared with it. If A and B
      // met at v and now end at v1 and v2, these are merged, provided they are still within the
      // resolution of each other.
      VyrVertex** const known = images.Find(before);
      if (!known) {
        images.Insert(before, after);
      } else if (*known != after && !factory_->AreDistinct((*known)->GetMathPoint(), after->GetMathPoint())) {
        if (*known == before) outputJournal_->ForgetObjects({before});  // it has not changed
        VyrTopologicalOperator(factory_, nullptr).MergeVertices(*known, after);
      }
    }
    // Comes after the ends are handled, because an unchanged wire may still meet one that has
    // changed.
    if (!cleaned) continue;
    body->AddDomain(image);
    body->RemoveDomain(wire, 1);
    factory_->Remove(cleaned);
  }
  // Joining looks for shared vertices, so it has to wait until the images are merged.
  JoinWires(body);
  SaveForDebug("XJW_BodyResult", {support, body});
}

VyrBody* VyrWireSmoothing::Clean(VyrDomain* wire, VyrBody* support, VyrListPtrVyrCell& fixed, double tolerance,
                                 double& deformation, VyrKroJournalList& journal) {
  const VyrScratch<VyrBody> own(factory_, factory_->CreateBody());
  own.Get()->AddDomain(wire);
  const auto told = MakeJournal(configuration_);
  tool_.SetReport(told.get());
  double moved = 0;
  VyrBody* cleaned = tool_.Simplify(own.Get(), support, &fixed, tolerance, angle_, curvatureRatios_, moved);
  VyrKroJournalList* report = told.get();
  tool_.GetReport(report);
  // The tool lives on after this call while the local journal does not, so it must let go of it.
  tool_.SetReport(nullptr);
  // The tool may hand back the very body it was given, which counts as no change.
  if (!cleaned || cleaned == own.Get()) return nullptr;
  // A result that moved too far or fell into several wires is dropped before it can touch the
  // deformation or the journal.
  if (moved > tolerance || cleaned->GetNbDomains() != 1) {
    factory_->Remove(cleaned);
    return nullptr;
  }
  const VyrRef<VyrKroJournalList> kept(report);
  for (const int end : {0, 1}) {
    VyrVertex* const vertex = GetEnd(cleaned->GetDomain(1), end);
    VyrListPtrVyrGeometry origins;
    report->FindFirsts(vertex, origins, 1);
    // An end that is new but has no origin in the report is tied to the old end on the same side,
    // so that the journal can follow it.
    if (!origins.Size() && !vertex->IsIn(wire)) report->ReportModification({GetEnd(wire, end)}, {vertex});
  }
  if (support && cleaned->IsLyingOn(support) != VyrLiesWholly) cleaned = LayDown(cleaned, support, *report);
  if (!cleaned) return nullptr;
  // Only accepted results count: a failed LayDown has already returned and uses up none of the
  // tolerance.
  deformation = std::max(deformation, moved);
  journal.InsertJournal(report);
  return cleaned;
}

VyrBody* VyrWireSmoothing::LayDown(VyrBody* wire, VyrBody* shell, VyrKroJournalList& journal) {
  // Takes charge of the simplified wire, so the caller goes on with the returned body alone.
  const VyrScratch<VyrBody> free(factory_, wire);
  VyrTopData data(configuration_, &journal);
  const std::unique_ptr<VyrHybProject> op(VyrCreateTopPoseSur(factory_, &data, wire, shell));
  op->SetFreezeMode(0);
  op->SetTolerance(factory_->GetResolution());  // the tool has used up what may be moved
  op->Run();
  VyrBody* const laid = op->GetResult();
  // Takes the working bodies of this step out of the journal.
  journal.ForgetObjects({wire, shell, laid});
  // A wire laid down in part or in several pieces is no substitute for the original; it is removed
  // and the caller gets null.
  if (laid && op->IsCompletelyLaidDown() && laid->GetNbDomains() == 1) return laid;
  if (laid) factory_->Remove(laid);
  return nullptr;
}
