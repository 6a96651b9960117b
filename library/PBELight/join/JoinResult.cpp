/*
 * Turns the working copies of a join into faces and shells of the result. MakeTopology has to come
 * before MakeDomains, which takes only faces that have a cell, and tiny faces are to be removed
 * before either. A face that is dropped is marked as removed, and the later steps pass over it. In
 * suppress mode faces that cannot be built, or that keep the shells from being built, are stored
 * as suppressed and left out; otherwise the error is thrown.
 */
#include "JoinResult.h"

#include <algorithm>

#include "JoinCells.h"
#include "SaveForDebug.h"
#include "VyrBody.h"
#include "VyrDomainsOf.h"
#include "VyrErrors.h"
#include "VyrExtHybAssemble.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewShell.h"
#include "VyrIsMissing.h"
#include "VyrJoinDiagnosis.h"
#include "VyrKroOutput.h"
#include "VyrLoop.h"
#include "VyrLoopOrientation.h"
#include "VyrPCurve.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopHiddenSeamCellDecorator.h"
#include "VyrTopToolsCreateDomains.h"

namespace {

// A face that has only holes, as a ball may, is large however small its border is.
bool ClosesAllRound(VyrFace* face, VyrExtHybAssemble& join) {
  VyrMathBox box;
  face->GetBoundingBox(box);
  const VyrMathVector size = box.GetSize();
  // With a tolerance of 0.1 a face whose box measures 0.2 at most in each direction counts as
  // small, whatever its loops are like.
  if (std::max({size.GetX(), size.GetY(), size.GetZ()}) <= 2 * join.GetTolerance()) return false;
  for (VyrLoop* const loop : VyrDomainsOf(face)) {
    if (loop->GetLocation() != 1) continue;
    const std::unique_ptr<VyrLoopOrientation> turn(
        CreateLoopOrientationOperator(join.GetFactory(), join.GetSoftwareConfiguration(), face, loop));
    turn->Run();
    // One loop of this location that does not turn negatively is enough to refuse. Loops of other
    // locations are not looked at, and a face without a loop to test passes.
    if (turn->GetResult() >= 0) return false;
  }
  return true;
}

}  // namespace

JoinResult::JoinResult(JoinCells& cells, VyrShell* workingShell)
    : cells_(cells), findings_(cells.GetFindings()), join_(cells.GetJoin()), workingShell_(workingShell) {}

void JoinResult::RemoveTinyFaces(const VyrHashTable<VyrHybNewFace>& atJunctions) {
  if (join_.IsDumpActive()) VyrKroOutput::GetOut() << "\nVyrHybNewAssembleShell::CheckTopology\n";
  std::vector<VyrHybNewFace*> gone;
  for (const auto& face : cells_.GetFaces()) {
    if (face->IsRemoved() || !face->IsDetached() || atJunctions.Contains(face.get())) continue;
    if (!face->IsTiny() || !face->HasLostBorders()) continue;
    auto* const input = static_cast<VyrFace*>(face->GetOriginCell());
    // The costly test stands last: it runs an operator for each loop, and only for faces that all
    // the others would give up.
    if (!face->TurnsPositively() && !ClosesAllRound(input, join_)) gone.push_back(face.get());
  }
  // Removed after the walk, so that each face is judged while its neighbours are still there.
  for (VyrHybNewFace* face : gone) face->Remove(1);
}

void JoinResult::MakeTopology() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (join_.IsDumpActive()) out << "\nVyrHybNewAssembleShell::MakeTopology\n";
  std::vector<VyrHybNewFace*> failed;
  // All inner sides are joined before the first face is built. Size and face are fetched anew in
  // each turn, so the loop also holds if the list grows meanwhile.
  for (std::size_t i = 0; join_.GetIsFullAutorized() && i < cells_.GetFaces().size(); ++i) {
    if (!cells_.GetFaces()[i]->IsRemoved() && cells_.GetFaces()[i]->IsDetached())
      cells_.GetFaces()[i]->JoinInnerSides();
  }
  for (const auto& face : cells_.GetFaces()) {
    if (face->IsRemoved()) continue;
    // Caught face by face, so that one diagnosis can name all the faces that fail and not just the
    // first.
    try {
      face->MakeTopology(workingShell_);
      // Faces that were never detached are not listed as rebuilt.
      if (face->IsDetached() && face->GetCell()) rebuiltFaces_.Append(face->GetCell());
    } catch (const VyrError&) {
      out << "VyrHybNewAssembleShell::MakeTopology :Erreur sur HybFace = ";
      face->DumpTags(out);
      out << "\n";
      failed.push_back(face.get());
    }
  }
  if (join_.IsDumpActive()) DumpResultFaces(out);
  // The diagnosis shows the input faces, as the new ones could not be made.
  if (!failed.empty() && !join_.GetSuppressMode()) {
    constexpr const char* kKey = "TopOpIntHybOpErrorFace_ERR_6617";
    VyrListPtrVyrCell faces;
    for (const VyrHybNewFace* face : failed) faces.Append(face->GetOriginCell());
    VyrThrowDiagnosis(kKey, VyrMakeDiagnosis(kKey, {join_.MakeBodyOfCells(faces)}));
  }
  for (VyrHybNewFace* face : failed) Suppress(*face);
  join_.Advance(1);
}

void JoinResult::Suppress(VyrHybNewFace& face) {
  join_.StoreSuppressedFaces(static_cast<VyrFace*>(face.GetOriginCell()));
  face.Remove(1);
}

void JoinResult::DumpResultFaces(VyrKroOutput& out) const {
  for (const auto& face : cells_.GetFaces()) {
    if (face->IsRemoved()) continue;
    face->DumpTags(out);
    out << "(_Shl#" << (face->GetShell() ? face->GetShell()->GetTag() : -1) << ")";
    const auto write = [&out](const char* name, const VyrCell* cell) {
      if (cell) {
        out << " " << name << " = " << cell->GetTag();
      } else {
        out << " NULL == " << name << " ";
      }
    };
    write("OriginalFace", face->GetOriginCell());
    write("FinalFace", face->GetCell());
    out << "\n";
  }
}

void JoinResult::MakeDomains(VyrBody& result) {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (join_.IsDumpActive()) out << "\nVyrHybNewAssembleShell::MakeDomains\n";
  VyrListPtrVyrCell faces;
  for (const auto& face : cells_.GetFaces()) {
    if (!face->IsRemoved() && face->GetCell()) faces.Append(face->GetCell());
  }
  AddFacesToBody(faces, &result);
  for (VyrDomain* const domain : VyrDomainsOf(&result)) {
    auto* const shell = static_cast<VyrShell*>(domain);
    KeepOrientation(shell);
    if (!join_.IsDumpActive()) continue;
    out << "VyrHybNewAssembleShell::MakeDomains : shell cree, contenant " << shell->GetNbCells() << " faces.\n";
  }
  if (join_.IsDumpActive()) {
    out << "VyrHybNewAssembleShell::MakeDomains : nb de shells : " << result.GetNbDomains() << "\n";
  }
}

// Makes at most two attempts. The first may look for culprits in suppress mode; in the second
// maySuppress is false, so guilty stays empty and a failure is thrown. The list is taken by value
// because culprits are struck from it.
void JoinResult::AddFacesToBody(VyrListPtrVyrCell faces, VyrBody* body) {
  for (bool maySuppress = join_.GetSuppressMode() != 0;; maySuppress = false) {
    VyrHashTable<VyrHybNewFace> guilty;
    if (faces.Size()) SaveForDebug("AddFacesToBody", faces);
    try {
      VyrRawCollint senses, looks;
      for (VyrCell* const cell : faces) {
        const VyrHybNewFace* const face = cells_.GetHFace(static_cast<VyrFace*>(cell));
        // Senses and looks need one entry for each face, in the order of the faces. A face with
        // orientation -1 from a body with tag 7 gets the look -7, so faces from one body that were
        // turned alike have equal looks; 0 stands for no single body.
        senses.Append(2);
        const VyrBody* const from = face ? face->GetSingleBody() : nullptr;
        looks.Append(from ? face->GetOrientationInInputShell() * static_cast<int>(from->GetTag()) : 0);
      }
      VyrListPtrVyrDomain domains;
      VyrTopData data(join_.GetSoftwareConfiguration());
      const std::unique_ptr<VyrTopToolsCreateDomains> builder(
          VyrCreateTopCreateDomains(body, faces, senses, domains, &data));
      builder->SetFormerLooks(looks);
      builder->Run();
      return;
    } catch (const VyrError& caught) {
      VyrKroOutput::GetErr() << "VyrHybNewAssembleShell::MakeDomains : Erreur dans VyrTopToolsCreateDomains::Run \n";
      if (maySuppress) guilty = findings_.FindCulprits();
      if (!guilty.Size()) {
        const auto* const known = dynamic_cast<const VyrTopOpInError*>(&caught);
        // An error that already names its place is passed on as it is. Any other is replaced by
        // one that shows the culprits, provided that one can be made.
        const bool isLocated = known && !known->IsEmpty();
        if (const std::unique_ptr<VyrError> error = isLocated ? nullptr : findings_.MakeErrorOfCulprits())
          error->Raise();
        throw;
      }
    }
    // Once more without them.
    for (VyrHybNewFace* face : guilty) {
      // The cell is asked for before Suppress removes the face. What the failed attempt has put
      // into the body is cleared below, so that the second one starts without domains.
      faces.Remove(face->GetCell());
      Suppress(*face);
    }
    while (body->GetNbDomains()) body->RemoveDomain(body->GetDomain(1), 1);
  }
}

void JoinResult::KeepOrientation(VyrShell* shell) {
  // The earliest input face decides.
  const VyrHybNewFace* first = nullptr;
  short orientation = 1;
  for (int i = 1; i <= shell->GetNbCells(); ++i) {
    short sense = 1;
    const VyrHybNewFace* const face = cells_.GetHFace(static_cast<VyrFace*>(shell->GetCell(i, &sense)));
    // The lowest tag wins: of the tags 12, 5 and 9 the first is taken, then replaced by 5, and 9
    // is passed over. Faces without a working copy have no say.
    if (!face || (first && first->GetTag() < face->GetTag())) continue;
    first = face;
    orientation = sense;
  }
  if (VyrIsMissing({first})) return;
  // The builder chose the senses by itself. If the deciding face has -1 here and 1 in its working
  // shell, the whole shell is turned, which keeps its faces consistent with each other.
  if (orientation == first->GetOrientationInShell()) return;
  if (join_.IsDumpActive()) {
    VyrKroOutput::GetOut() << "VyrHybNewAssembleShell::MakeDomains : le shell doit etre inverse ... \n";
  }
  shell->Reverse();
}

void JoinResult::MarkCellsForHiddenSeam() {
  if (!VyrTopHiddenSeamCellDecorator::IsActive(join_.GetFactory())) return;
  for (const auto& edge : cells_.GetEdges()) {
    // The decorator takes one face for each side, so edges with three faces or more are left out.
    if (edge->IsRemoved() || !edge->IsShared() || edge->GetFaceBorders().size() != 2 || !edge->IsHiddenSeam()) continue;
    VyrTopHiddenSeamCellDecorator::SetHiddenSeamCell(edge->GetCell(), edge->GetHFace(1)->GetCell(),
                                                     edge->GetHFace(2)->GetCell(), join_.GetSoftwareConfiguration());
  }
}
