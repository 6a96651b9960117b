/*
 * Checks skins and shells for gaps, twisted faces, crossings and loose parts. CheckValidSkin joins
 * several of these steps: it counts the domains, has gaps split open in a copy, then lets
 * SkinInspection drop twisted faces, rebuild the shells and test them for crossings. The split
 * must come first, because the inspection works on the copy when there is one. Shells that pass,
 * and usable parts of those that do not, go back to the caller as draft shells in bodies of their
 * own.
 */
#include "SkinChecks.h"

#include <memory>

#include "FaceChecks.h"
#include "TopoErrors.h"
#include "Unmerging.h"
#include "VertexGaps.h"
#include "VyrBody.h"
#include "VyrCheckDiagnosis.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceBoundaryIntersectionChecker.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrScratch.h"
#include "VyrShell.h"
#include "VyrShellIntersectionChecker.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopComputeGap.h"
#include "VyrTopData.h"
#include "VyrTopTools.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrVertex.h"

namespace {

// Whether a faulty edge lies between two faces of the shell.
bool HasFaultInside(const VyrListPtrVyrEdge& edges, VyrShell* shell, VyrBody* body) {
  // An edge on the free border has a face of the shell on one side only, so its second slot stays
  // null and its gap does not count.
  return std::any_of(edges.begin(), edges.end(), [&](VyrEdge* edge) {
    VyrFace* beside[2] = {nullptr, nullptr};
    VyrTopTools::GetBnddFacesOnShell(edge, shell, body, beside, 2);
    return beside[0] && beside[1];
  });
}

void TellGaps(VyrTopComputeGap& gaps, double tolerance, int edges, int vertices) {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << " ---> Tolerance admissible      : " << tolerance << "\n"
      << " ---> MaxEdgeGap                : " << gaps.GetMaxEdgeGap() << "\n"
      << " ---> MaxVertexGap              : " << gaps.GetMaxVertexGap() << "\n";
  if (edges) out << " ---> Nombre d'edges en erreur  : " << edges << "\n";
  if (vertices) out << " ---> Nombre de vertex en erreur : " << vertices << "\n";
}

// A copy of the body in which the faulty cells no longer join their faces.
VyrBody* SplitFaultyCells(VyrSoftwareConfiguration* configuration, VyrTopData& data, VyrBody* body,
                          const VyrListPtrVyrEdge& edges, const VyrListPtrVyrVertex& vertices) {
  VyrListPtrVyrCell faulty(edges);
  faulty.Append(vertices);
  // The marks are set on the given body before the duplicator runs, as TransferTouch is to carry
  // them over to the copy.
  for (VyrCell* cell : faulty) cell->Touch(body);
  VyrScratch<VyrBody> split(body->GetFactory(), body->GetFactory()->CreateBody());
  const std::unique_ptr<VyrSmartBodyDuplicator> copies(split.Get()->CreateSmartDuplicator(body, &data));
  copies->TransferTouch(1);
  copies->SetFullDuplication(1);
  copies->Run();
  VyrListPtrVyrDomain changed;
  // The lists name cells of the old body, so GetImage must lead to their copies. Edges are parted
  // before vertices.
  for (VyrEdge* edge : edges) {
    UnMergeEdge(configuration, split.Get(), static_cast<VyrEdge*>(copies->GetImage(edge)), &changed, nullptr, nullptr);
  }
  // Any number of faces may meet at a corner: they part fan by fan.
  for (VyrVertex* vertex : vertices) {
    UnMergeVertex2(configuration, split.Get(), static_cast<VyrVertex*>(copies->GetImage(vertex)), nullptr);
  }
  // Domains are completed once at the end, after all edges and vertices have been parted, and not
  // while their cells still change.
  for (VyrDomain* domain : changed) domain->Completed();
  // Keep takes the body out of its scratch holder, so it passes to the caller. If a step above
  // throws, it is not kept.
  return split.Keep();
}

// Rebuilds the shells of a skin from its sound faces and looks at each.
class SkinInspection {
public:
  SkinInspection(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, VyrListPtrVyrBody& draftShells)
      : configuration_(configuration), factory_(factory), data_(configuration), draftShells_(draftShells) {}

  // Answers the status bits that it adds.
  int Inspect(VyrBody* skin, int shells) {
    // Twisted faces are noted and left out, so the shells are rebuilt from the others. When none
    // is left, the answer comes early and the number of shells is not compared.
    int status = 0;
    VyrListPtrVyrCell faces, sound;
    skin->GetAllCells(faces, 2);
    for (VyrCell* face : faces) {
      if (IsTwistedFace(static_cast<VyrFace*>(face), true, configuration_, false)) {
        status |= VyrSkinTwisted;
      } else {
        sound.Append(face);
      }
    }
    if (!sound.Size()) return status;
    const VyrScratch<VyrBody> scratch(factory_, factory_->CreateBody());
    const VyrListPtrVyrDomain built = Build(scratch.Get(), sound);
    // A dropped face may have joined two parts: one shell before and two after the rebuilding set
    // this bit.
    if (built.Size() != shells) status |= VyrSkinShellsChanged;
    std::unique_ptr<VyrError> kept;
    for (VyrDomain* shell : built) {
      try {
        if (!InspectShell(static_cast<VyrShell*>(shell))) status |= VyrSkinIntersecting;
      } catch (const VyrError& error) {
        // The first error is cloned because the caught one ends with its handler. The remaining
        // shells are still inspected and handed back before it is raised, and the status is then
        // lost.
        if (!kept) kept = error.Clone();
      }
    }
    if (kept) kept->Raise();
    return status;
  }

private:
  // The builder fills the list through the reference it is given, so the list is empty until Run.
  // The new shells belong to the body passed in, which must live as long as they are used.
  VyrListPtrVyrDomain Build(VyrBody* into, const VyrListPtrVyrCell& faces) {
    VyrListPtrVyrDomain made;
    const std::unique_ptr<VyrTopToolsCreateDomains> builder(VyrCreateTopCreateDomains(into, faces, {}, made, &data_));
    builder->Run();
    return made;
  }

  void HandBack(VyrBody* body) {
    body->Completed(1, "Draft Shell");
    draftShells_.Append(body);
  }

  // False when the shell crosses itself; its faces are then handed back apart.
  bool InspectShell(VyrShell* shell) {
    VyrScratch<VyrBody> body(factory_, factory_->CreateBody());
    body.Get()->AddDomain(shell, 3);
    // Fat edges are simplified before the checker is made, so that it sees the simplified shell.
    if (VyrFatEdgeFixed(configuration_, 1)) SimplifyFatEdge(configuration_, shell, body.Get(), 0, nullptr, 1);
    const std::unique_ptr<VyrShellIntersectionChecker> checker(
        VyrCreateShellIntersectionChecker(factory_, &data_, body.Get()));
    checker->SetDiagnosisMode(1);
    checker->SetOnlyDisjointFaces(0);
    checker->Run();
    VyrListPtrVyrCell crossing;
    for (int i = 0; i < checker->GetNbDiagnoses(); ++i) {
      const VyrCheckDiagnosis* diagnosis = checker->GetDiagnosis(i);
      if (!diagnosis->IsKind(VyrCheckDiagnosis::kCrossingCells)) continue;
      VyrCell *first = nullptr, *second = nullptr;
      diagnosis->GetCells(first, second);
      // A face can cross several others and so turn up in more than one diagnosis, but it is
      // listed once.
      crossing.AppendIfAbsent(first);
      crossing.AppendIfAbsent(second);
    }
    if (!crossing.Size()) {
      // Keep is called only for a shell without crossings. Otherwise the body stays scratch, and
      // HandBackApart makes new ones.
      HandBack(body.Keep());
      return true;
    }
    HandBackApart(*shell, crossing);
    return false;
  }

  // Each crossing face gets a body of its own, and the rest is rebuilt, perhaps into several
  // shells. Of five faces with two crossing, two come back singly and three go through Build.
  void HandBackApart(const VyrShell& shell, const VyrListPtrVyrCell& crossing) {
    VyrListPtrVyrCell left;
    // Cells count from 1, so the last index is the number of cells itself.
    for (int i = 1; i <= shell.GetNbCells(); ++i) {
      short orientation = 1;
      VyrCell* face = shell.GetCell(i, &orientation);
      if (!crossing.Locate(face)) {
        left.Append(face);
        continue;
      }
      VyrBody* alone = factory_->CreateBody();
      VyrShell* own = alone->CreateShell();
      // The orientation read from the old shell goes along, so the face keeps its side.
      own->AddCell(face, orientation);
      alone->AddDomain(own, 3);
      HandBack(alone);
    }
    if (!left.Size()) return;
    const VyrScratch<VyrBody> scratch(factory_, factory_->CreateBody());
    for (VyrDomain* domain : Build(scratch.Get(), left)) {
      auto* own = static_cast<VyrShell*>(domain);
      // A rebuilt shell with crossing borders is passed over, so its faces do not reach the draft
      // shells.
      if (!HasSoundBorders(scratch.Get(), own)) continue;
      VyrBody* draft = factory_->CreateBody();
      draft->AddDomain(own, 3);
      HandBack(draft);
    }
  }

  // The borders of its faces do not cross.
  bool HasSoundBorders(VyrBody* body, VyrShell* shell) {
    // A check that throws counts as a failed one. The error stops here, and the other shells are
    // still handled.
    try {
      VyrFaceBoundaryIntersectionChecker checker(factory_, &data_, body);
      checker.SetShellToCheck(shell);
      checker.Run();
      return !checker.GetLogicalResult();
    } catch (const VyrError&) {
      return false;
    }
  }

  VyrSoftwareConfiguration* configuration_;
  VyrGeoFactory* factory_;
  // Shared by the builder and the checkers of one inspection.
  VyrTopData data_;
  // The caller's list, which must outlive this object. Results are appended and earlier entries
  // stay.
  VyrListPtrVyrBody& draftShells_;
};

}  // namespace

// The dimension serves as the index: two shells and one wire give the counts 0, 1, 2, 0. Domains
// of other dimensions are not counted.
void GetNbDomainsPerDimension(VyrBody* body, int& volumes, int& shells, int& wires, int& vertexDomains) {
  int counts[4] = {0, 0, 0, 0};
  if (!body) VyrKronull();
  for (VyrDomain* const domain : VyrDomainsOf(body)) {
    const int dimension = domain->GetDimension();
    if (dimension >= 0 && dimension <= 3) ++counts[dimension];
  }
  vertexDomains = counts[0];
  wires = counts[1];
  shells = counts[2];
  volumes = counts[3];
}

// Gaps are measured against the resolution of the factory, and one equal to it still passes. With
// a shell, only faulty edges between two of its faces count, so a gap at a vertex alone does not.
// Without bodyOut no copy is made.
bool CheckUnhermeticSkin(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrShell* shell, VyrBody** bodyOut) {
  if (!body) return false;
  if (!body->GetFactory()) return Missing();
  const double tolerance = body->GetFactory()->GetResolution();
  VyrTopData data(configuration);
  VyrTopComputeGap gaps(body->GetFactory(), &data, body);
  gaps.SetTolerance(tolerance);
  gaps.Run();
  bool isUnhermetic = gaps.GetMaxVertexGap() > tolerance || gaps.GetMaxEdgeGap() > tolerance;
  VyrListPtrVyrEdge edges;
  if (isUnhermetic) gaps.GetFaultyEdges(edges);
  if (isUnhermetic && shell) isUnhermetic = HasFaultInside(edges, shell, body);
  if (!bodyOut) return isUnhermetic;
  if (!isUnhermetic) {
    *bodyOut = body;
    return false;
  }
  VyrListPtrVyrVertex vertices;
  gaps.GetFaultyVertices(vertices);
  TellGaps(gaps, tolerance, edges.Size(), vertices.Size());
  // A gap above the tolerance without a faulty cell to blame contradicts itself, and there would
  // be nothing to split.
  if (!edges.Size() && !vertices.Size()) throw QuillonInternalError(QuillonFault::Inconsistent);
  *bodyOut = SplitFaultyCells(configuration, data, body, edges, vertices);
  return true;
}

bool CheckMaxGapOnShell(VyrBody* body, VyrShell* shell, VyrKroDiagnosis*& diagnosis, GapCheckMode mode,
                        VyrListPtrVyrEdge* gapEdges, const VyrListPtrVyrEdge& skipped,
                        VyrSoftwareConfiguration* configuration) {
  diagnosis = nullptr;
  if (!body) return Missing();
  VyrListPtrVyrEdge own;
  // Without a list from the caller the faulty edges go into a local one and are dropped.
  VyrListPtrVyrEdge& faulty = gapEdges ? *gapEdges : own;
  VyrListPtrVyrBody location;
  if (!VyrTopTools::ComputeMaxGapOnBody(body, shell, faulty, location, mode, skipped, configuration)) return false;
  if (mode < GapCheckPosition || mode > GapCheckTangencyEverywhere) return Missing();
  // The two tangency modes share one message. The diagnosis is made with new and passed out, and
  // nothing here keeps or deletes it.
  diagnosis = new VyrKroDiagnosis(mode == GapCheckPosition ? "TopOpInMaxGapDetection_ERR_5012"
                                                           : "TopOpInTangencyMaxGapDetection_ERR_5013");
  diagnosis->SetLocation(location);
  return true;
}

bool CheckMaxGapOnShell(VyrBody* body, VyrShell* shell, VyrKroDiagnosis*& diagnosis, GapCheckMode mode,
                        VyrListPtrVyrEdge* gapEdges) {
  return CheckMaxGapOnShell(body, shell, diagnosis, mode, gapEdges, {}, nullptr);
}

// A shell passes when its faces form one connected group. Domains of other dimensions and empty
// shells are skipped, and the loop goes on after a failure. Below the version level a split shell
// passes as well.
bool CheckBodyShellConnexity(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, VyrBody* body) {
  if (!body || !factory) return Missing();
  bool isConnected = true;
  for (const VyrDomain* const shell : VyrDomainsOf(body)) {
    if (!shell) return Missing();
    if (shell->GetDimension() != 2 || !shell->GetNbCells()) continue;
    VyrListPtrVyrCell faces, ordered;
    VyrRawCollint sizes;
    shell->GetAllCells(faces, 2);
    const int groups = body->GroupConnectedCells(faces, ordered, sizes);
    if (groups == 0) return Missing();
    if (groups > 1) isConnected = false;
  }
  return isConnected || !VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_Draft_CheckConnexity);
}

int CheckValidSkin(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, VyrBody* body,
                   VyrListPtrVyrBody& draftShells) {
  if (!body) return VyrSkinNoBody;
  int volumes = 0, shells = 0, wires = 0, vertexDomains = 0;
  GetNbDomainsPerDimension(body, volumes, shells, wires, vertexDomains);
  // Only shells are allowed, and at least one: two shells and a wire are refused.
  if (volumes || wires || vertexDomains || !shells) return VyrSkinNotASkin;
  if (VyrIsMissing({factory})) return 0;
  VyrBody* skin = body;
  int status = CheckUnhermeticSkin(configuration, body, nullptr, &skin) ? VyrSkinUnhermetic : 0;
  // Only a split copy goes into the scratch holder. When skin is still the caller's body, null
  // goes in, so that body is left alone.
  const VyrScratch<VyrBody> copy(factory, skin == body ? nullptr : skin);
  status |= SkinInspection(configuration, factory, draftShells).Inspect(skin, shells);
  // Valid is answered only when no bit was set; otherwise the bits of the gap check and the
  // inspection come back together.
  return status ? status : VyrSkinValid;
}
