/*
 * Cuts the shells of a body along another body and keeps apart the cells on either side of the
 * cut. The base class holds the bodies and the general run, while the overrides here decide which
 * dimensions are accepted, how the lay-down is prepared and checked, how one shell is cut and how
 * the result is refined. The options are shared by the exact and the polyhedral way. On the
 * polyhedral one a separate operator makes the cut, and its cells are stored afterwards.
 */
#include "VyrHybDisconnectShell.h"

#include <cmath>

#include "VyrAllDomainsOf.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrExtHybProject.h"
#include "VyrFace.h"
#include "VyrFeatureLevel.h"
#include "VyrHashTable.h"
#include "VyrHybProject.h"
#include "VyrIsAtLevel.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrOperatorIds.h"
#include "VyrPolyDisconnectShellOper.h"
#include "VyrShell.h"
#include "VyrSide.h"
#include "VyrTopBodyTools.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopJournalTools.h"
#include "VyrTopResultNotes.h"
#include "VyrTopTools.h"
#include "VyrUnexpectedHybInput.h"
#include "VyrWire.h"

VyrHybDisconnectShell::VyrHybDisconnectShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* bodyToDisconnect,
                                             VyrBody* disconnectingBody, VyrBody* cuttingBody, VyrHybDisconnect* front)
    : VyrExtHybDisconnect(factory, topData, bodyToDisconnect, disconnectingBody, cuttingBody, front) {
  SetOperatorId("DisconnectShell");
}

const VyrString* VyrHybDisconnectShell::GetOperatorId() {
  return &VyrOperatorId_TopDisconnectShell;
}

void VyrHybDisconnectShell::AdaptVoBOptions() {
  constexpr unsigned int kDisconnection = 0x400;
  // Adds the bit to those already set. Without options there is nothing to mark.
  if (unsigned int* const bits = GetVoBOptions()) *bits |= kDisconnection;
}

// Can be asked for once: a second call throws, although it would leave the flag as it is.
void VyrHybDisconnectShell::ReportInternalEdges() {
  RefuseAfterRun();
  if (options_.reportInternalEdges) throw VyrTopOpIntError("TopOpIntHybOpInvalidRunManagement_ERR_7551");
  options_.reportInternalEdges = true;
}

void VyrHybDisconnectShell::SetResultCleaning(unsigned char on, double tolerance) {
  // A NaN would make the length test in FindEdgesToNeighbour false for each neighbour, so that
  // none would be ruled out.
  if (std::isnan(tolerance)) throw VyrUnexpectedHybInput("the tolerance is not a number");
  options_.cleanResult = on != 0;
  options_.cleaningTolerance = tolerance;
}

// ---- Lay-down

bool VyrHybDisconnectShell::CanBeCut(int dimension, int disconnectingDimension) const {
  // Dimension 3 passes as well, because GetDomainsToCut takes the shells of the body, not its top
  // domains.
  return (dimension == 2 || dimension == 3) && (disconnectingDimension == 0 || disconnectingDimension == 1);
}

void VyrHybDisconnectShell::PrepareLayDown(VyrHybProject& layDown) {
  auto& extension = static_cast<VyrExtHybProject&>(*layDown.GetExtensible());
  extension.SetForCut();
  layDown.SetSuppressFlattenDomainMode(1);
  // Both conditions must hold for artefacts to be removed: a query mode of at least 1 and a
  // configuration at this level. Otherwise the mode is left untouched.
  if (GetQueryMode() < 1 ||
      !VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_DisconnectShell_LayDownWithArtefact)) {
    return;
  }
  extension.SetRemoveArtefacts(1);
}

namespace {

// Different counts decide alone: more wires than before means opened, fewer means not. With equal
// counts the wires are compared by position, so both lists must come in the same order. Two closed
// wires that become one closed and one open give true.
bool HasOpened(const VyrListPtrVyrWire& before, const VyrListPtrVyrWire& after) {
  if (before.Size() != after.Size()) return after.Size() > before.Size();
  for (int i = 1; i <= before.Size(); ++i) {
    if (before[i]->IsClosed() && !after[i]->IsClosed()) return true;
  }
  return false;
}

// First or last edges of the open ones.
VyrListPtrVyrCell GetEndEdges(const VyrListPtrVyrWire& wires, bool atStart) {
  VyrListPtrVyrCell edges;
  for (const VyrWire* const wire : wires) {
    if (!wire->IsClosed()) edges.Append(wire->GetCell(atStart ? 1 : wire->GetNbCells()));
  }
  return edges;
}

}  // namespace

void VyrHybDisconnectShell::CheckLayDown(const VyrKroJournalList& journal) {
  const bool isWanted =
      GetWarningMode() == VyrKroWarningOn &&
      VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_DisconnectShell_WarningOpeningLayDown);
  const VyrListPtrVyrWire before = GetWires(disconnectingBody_), after = GetWires(cuttingBody_);
  if (!isWanted || !HasOpened(before, after)) return;
  // Ends that were none before.
  VyrCellHashTable opened;
  for (const bool atStart : {true, false}) {
    // Starts and ends are compared separately, so an edge that was the last of an open wire and is
    // now the first of one still counts as a new end.
    const VyrListPtrVyrCell known = GetEndEdges(before, atStart);
    for (VyrCell* const end : GetEndEdges(after, atStart)) {
      VyrListPtrVyrGeometry origins;
      // The end edges belong to the laid-down wires. The journal leads back to the edges they came
      // from, and just those of the disconnecting body are shown to the user. The hash table holds
      // an edge once even if it turns up at both ends.
      journal.FindFirsts(end, origins, 1);
      for (VyrGeometry* const origin : origins) {
        auto* const edge = VyrAs<VyrEdge>(origin);
        if (edge && edge->IsIn(disconnectingBody_) && !known.Locate(edge)) opened.Insert(edge);
      }
    }
  }
  VyrListPtrVyrCell place;
  for (VyrCell* const edge : opened) place.Append(edge);
  const auto warning = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis("TopOpInDisconnectOpeningLayDown_WNG_6625"));
  // The warning goes out even if no body could be made to show the place.
  if (VyrBody* const shown = CreateDiagnosisBody(place)) warning->SetLocation({shown});
  AppendWarning(warning.get());
}

// ---- Run

int VyrHybDisconnectShell::RunOperator() {
  // Being static, the level is looked up at the first run and kept for later ones. The mode has to
  // be set before the base class runs, since RefineResult tests it.
  static const int imprintLevel = VyrGetFeatureLevel("DisconnectShell_Journal_Imprint", 32000);
  if (VyrIsAtLevel(GetSoftwareConfiguration(), imprintLevel)) SetImprintFollowUpMode(1);
  const int code = VyrExtHybDisconnect::RunOperator();
  if (GetWarningMode() == VyrKroWarningOn &&
      VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_DisconnectShell_WarningNonManifold)) {
    CreateVoBForNonManifoldWarning(this, {disconnectingBody_});
  }
  return code;
}

VyrListPtrVyrDomain VyrHybDisconnectShell::GetDomainsToCut() const {
  return VyrAllDomainsOf<VyrShell>(bodyToCut_);
}

void VyrHybDisconnectShell::Cut(VyrDomain* domain) {
  // The cast holds because GetDomainsToCut hands out shells only. The shell is disconnected first,
  // and what that returns tells Separate how to sort its cells.
  auto* const shell = static_cast<VyrShell*>(domain);
  Separate(shell, MakeDisconnection(bodyToCut_, shell));
}

void VyrHybDisconnectShell::RefineResult() {
  // Below this level neither cleaning nor follow-up takes place, whatever the options say.
  // Cleaning comes first because it merges faces of the target body, which the follow-up then
  // works on.
  if (!VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_HybOperator_GetResultGetSlim)) return;
  if (options_.cleanResult) CleanResult();
  if (GetInternalReport() && options_.imprintFollowUpMode) FollowUpImprint();
}

void VyrHybDisconnectShell::FollowUpImprint() {
  VyrTopJournalTools tools(GetInternalReport(), GetTargetBody());
  tools.AddInputCopyBody(bodyToDisconnect_);
  tools.AddInputNoCopyBody(disconnectingBody_);
  if (inputCuttingBody_) tools.AddInputNoCopyBody(inputCuttingBody_);
  tools.ImprintNewInternalEdges(nullptr);
}

// ---- Polyhedral bodies

unsigned char VyrHybDisconnectShell::Is_MixedPolyExactInputs_Allowed() {
  // The body to disconnect must be polyhedral in any case. An exact disconnecting body is accepted
  // if it passes the linear test.
  return VyrTopTools::IsAKroPolyhedralTopology(bodyToDisconnect_) &&
         (VyrTopTools::IsAKroPolyhedralTopology(disconnectingBody_) ||
          VyrTopBodyTools::IsBodyPolyLinearCompliant(GetSoftwareConfiguration(), disconnectingBody_));
}

int VyrHybDisconnectShell::RunPolyOperator() {
  // Refused before an operator is made, so that the caller learns of it instead of getting a
  // result that was not cleaned.
  if (CountsForPolyhedral(options_.cleanResult)) {
    return Refuse("the result of a polyhedral body cannot be cleaned: leave SetResultCleaning out");
  }
  constexpr int kNotAsked = 2;
  // Borrowed pointer: the first lambda sets it and gives the ownership away through the
  // unique_ptr, the second still reads through it. The operator must therefore live until the
  // second lambda has finished.
  VyrPolyDisconnectShellOper* poly = nullptr;
  return RunPolyCut(
      [&](VyrTopData& data) {
        std::unique_ptr<VyrPolyTopOper> made(
            poly = VyrCreatePolyDisconnectShellTopOper(GetFactory(), &data, bodyToDisconnect_, disconnectingBody_));
        if (!poly) return made;
        if (GetQueryMode()) poly->ActivateCellPacks(GetQueryMode() == 1);
        // Query mode needs the mapping as well, not just the tracking of disconnecting cells.
        if (GetQueryMode() || options_.trackDisconnectingCells) poly->ActivateMapping();
        if (options_.reportInternalEdges) poly->ReportInternalEdges();
        return made;
      },
      [&] {
        VyrListPtrVyrCell cells;
        VyrRawCollint senses, packs, sides;
        if (GetQueryMode()) poly->GetSeparateLists(cells, senses, packs, &sides);
        // The lists count from 1 and run in parallel: cell i belongs to pack i and side i. If no
        // sides were filled in, 2 is stored instead. Without a query mode the list of cells stays
        // empty and nothing is stored here.
        for (int i = 1; i <= cells.Size(); ++i) {
          if (cells[i]) StoreCell(cells[i], sides.Size() ? sides[i] : kNotAsked, packs[i]);
        }
        StoreMadeCells(poly->GetBackwardMapOfDisconnectingEdges());
      });
}

// ---- Dump

void VyrHybDisconnectShell::Dump(VyrKroOutput& out) {
  constexpr char kLine[] = "***********************************************\n";
  VyrExtHybDisconnect::Dump(out);
  out << "\n"
      << kLine << "*        VyrHybDisconnectShell Data:          \n"
      << kLine << " - ReportInternalEdges: " << static_cast<int>(options_.reportInternalEdges)
      << "\n - ImprintFolowUpMode: " << (options_.imprintFollowUpMode ? "TRUE" : "FALSE") << "\n";
}

void VyrHybDisconnectShell::DumpOutput(VyrKroOutput& out) {
  VyrExtHybDisconnect::DumpOutput(out);
  const VyrBody* const result = GetStoredResult();
  if (!result) return;
  // Modes 0 and 2 end the dump here, so the imprint mode is not printed for them either.
  if (GetQueryMode() == 0 || GetQueryMode() == 2) {
    out << "Query mode not set for getting the corresponding sides.\n";
    return;
  }
  VyrListPtrVyrCell negative, positive, unknown;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(result)) {
    // Whatever is neither before nor behind goes to the unknown faces, so each face of the result
    // is listed exactly once.
    const int side = GetCorrespondingSide(face);
    (side == VyrSideBefore ? negative : side == VyrSideBehind ? positive : unknown).Append(face);
  }
  const auto list = [&](const VyrListPtrVyrCell& faces) {
    // Puts 15 tags on a row: 17 faces give one full row and two tags on the next.
    for (int i = 1; i <= faces.Size(); ++i) out << faces[i]->GetPersistentTag() << "\t" << (i % 15 == 0 ? "\n" : "");
  };
  out << "Negative side has " << negative.Size() << " faces:\n";
  list(negative);
  out << "\nPositive side has " << positive.Size() << " faces:\n";
  list(positive);
  if (unknown.Size()) {
    out << "\nFaces with unknown side: " << unknown.Size() << "\n";
    list(unknown);
  }
  out << "\nImprint Follow up mode: " << (options_.imprintFollowUpMode ? " TRUE" : " FALSE") << "\n";
}
