/*
 * Finds the cells on which the supports of a nuplet may go on in one direction, and stores them as
 * new supports in its candidate sets. The search over a whole nuplet skips sets that are up to
 * date, takes a contact for each remaining support and hands both to a CandidateSearch. That one
 * collects the edges and faces around the link cell, then tries edges to roll on, faces and
 * finally the other edges; the order matters, because the steps share the last face, the
 * orientation and the working contact. Face supports in confusion may be searched a second time
 * under looser tests.
 */
#include <algorithm>
#include <memory>
#include <vector>

#include "NupletLinks.h"
#include "RibCodes.h"
#include "RibDebugDisplay.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCurve.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrKroOutput.h"
#include "VyrShell.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"
#include "VyrVertex.h"

namespace {

constexpr int kRollingCell = 1;  // bit of the macro tool's cell and support types
// Puts a face that is absent from the turning order behind the ranked ones when the smallest rank
// is sought.
constexpr int kUnrankedFace = 99;

// Bits of a contact type, beside VyrSupContact::kOnLink and kOnCutLink.
constexpr int kOutOfBorder = 32;

// A null cell gives -1, so that comparisons with 0, 1 or 2 fail without a separate null test.
int GetDimension(const VyrCell* cell) {
  return cell ? cell->GetDimension() : -1;
}

// Sense in which the domain holds the cell, 0 when it does not.
int GetSense(const VyrDomain* domain, const VyrCell* cell) {
  short sense = 0;
  return domain && cell && domain->GetPosition(cell, &sense) ? sense : 0;
}

// Neither curve may be null unless both are; FreezeAlongEdge checks this before the call.
bool AreSameCurves(const VyrCurve* a, const VyrCurve* b) {
  return a == b || a->IsSameCurve(b);
}

// Null entries and the face itself add nothing, so a face that is listed among four
// others-and-itself can reach three at most.
int CountNeighbours(const VyrFace* face, const VyrListPtrVyrFace& others) {
  return static_cast<int>(std::count_if(others.begin(), others.end(), [face](const VyrFace* other) {
    VyrListPtrVyrCell common;
    if (other && other != face) face->GetCommonCells(other, common);
    return common.Size() > 0;
  }));
}

}  // namespace

// The search for the cells on which one support of a nuplet may go on: from the cell through which the rib leaves the
// support, around that cell, to faces and edges that pass the tests.
struct VyrTopRib::CandidateSearch {
  // The nuplet must have a support at this index, as it is dereferenced here. The contact is kept
  // by reference and also copied twice, so that the walk can move its own copies while edges are
  // still tested from the starting one.
  CandidateSearch(VyrTopRib& searchingRib, int way, VyrTopRibPropagation mode, VyrTopRibNuplet& endNuplet,
                  VyrSupContact& startContact, int supportIndex, VyrTopRibSupCand& found, bool withConfused)
      : rib(searchingRib),
        macroTool(*searchingRib.macroTool_),
        configuration(searchingRib.GetSoftwareConfiguration()),
        direction(way),
        propagation(mode),
        nuplet(endNuplet),
        contact(startContact),
        index(supportIndex),
        candidates(found),
        confusedToo(withConfused),
        support(*endNuplet.GetSupp(supportIndex)),
        base(startContact.GetBaseCell()),
        link(startContact.GetLinkCell()),
        linkVertex(VyrAs<VyrVertex>(startContact.GetLinkCell())),
        working(startContact),
        initial(startContact),
        keepEdgeOrder(IsAtLevel(VyrKroVersionLevel_Fillet_KeepEdgePropagation)),
        traces(GetTopRibDebug(17) != nullptr),
        workingOrientation(support.GetOrientation()),
        referenceOrientation(support.GetOrientation()) {}

  void Run() {
    // Without a link or a base nothing around the contact is examined, and only OfferSupportAgain
    // can still add a candidate.
    if (link && base) {
      // The set is frozen when the track bounds the base cell and the rib permits it on this
      // support and direction.
      if (contact.GetTrackCell() && contact.GetTrackCell()->IsBounding(base) && rib.FreezePossible(index, direction)) {
        candidates.Freeze();
      }
      const int type = contact.GetContactType();
      // A vertex needs a contact on the link, while an edge also serves when the contact is on a
      // cut link. In other cases both lists stay empty and the steps below find nothing.
      if (linkVertex && type & VyrSupContact::kOnLink) {
        Trace("VyrTopRib:GetSupportCandidates : Link Vertex et Bord Topo ");
        LookAroundVertex();
      } else if (GetDimension(link) == 1 && type & (kOnCutLink | VyrSupContact::kOnLink)) {
        LookAcrossEdge(static_cast<VyrEdge*>(link));
      }
      TakeRollingEdges();
      Trace("VyrTopRib::GetSupportCandidates : DEBUT VALIDATION DES CANDIDATS");
      Trace("VyrTopRib:GetSupportCandidates : Analyse des faces cand trouvees. NbFaces voisines = ", faces.Size());
      // Drops what the rolling edges did to the orientation, so that the faces start from the one
      // noted at the beginning of the walk.
      if (IsAtLevel(VyrKroVersionLevel_Fillet_R22SP1)) workingOrientation = referenceOrientation;
      TakeFaces();
      TakeEdges();
      AddQueued();
    }
    OfferSupportAgain();
    if (link) candidates.Lock(propagation);
    Trace("VyrTopRib::GetSupportCandidates : FIN VALIDATION DES CANDIDATS");
  }

  template <class... Items>
  void Trace(const Items&... items) const {
    // Only the output depends on the debug switch; the arguments are evaluated in either case, so
    // a cell that may be null has to go through TraceCell.
    if (traces) (VyrKroOutput::GetOut() << ... << items) << '\n';
  }

private:
  // Holds a support until AddQueued hands it over. The ranks are places in faces and edges,
  // counted from 1, and 0 stands for no place.
  struct Queued {
    std::unique_ptr<VyrTopRibSupport> support;
    int faceRank, edgeRank;
  };

  bool IsAtLevel(int level) const { return VyrIsAtLevel(configuration, level); }

  void Add(std::unique_ptr<VyrTopRibSupport> found, int faceRank, int edgeRank) {
    // Queued supports reach the set only through AddQueued, which puts them in order; otherwise
    // ownership passes to the set at once.
    if (keepEdgeOrder) {
      queue.push_back({std::move(found), faceRank, edgeRank});
    } else {
      candidates.AddIfNew(found.release(), false);
    }
  }

  void SetLastFace(VyrCell* face) {
    lastFace = VyrAs<VyrFace>(face);
    TraceCell("oLastFace = ", lastFace);
  }
  void TraceCell(const char* text, const VyrCell* cell) const {
    if (cell) {
      Trace(text, cell->GetTag());
    } else {
      Trace(text, "NULL");
    }
  }

  // ---- Where the rib leaves the support through a vertex
  void LookAroundVertex() {
    VyrEdge* lastEdge = nullptr;
    // A guide on an edge, for which the rib gives no GetCandid result, is walked around without a
    // starting edge or last face.
    if (!(support.GetSupportType() & kGuideSupport) || GetDimension(base) != 1 || rib.GetCandid(&nuplet)) {
      lastEdge = FindStartOfWalk();
    }
    nuplet.GetTool()->GetAdjacentCells(macroTool.GetSupportBody(index), linkVertex, true, lastEdge, lastFace,
                                       lastEdge != nullptr, index, edges, faces, support.GetLoopExtension());
    if (faces.Size() && IsAtLevel(VyrKroVersionLevel_RibRelim_BadFacesComeLast)) macroTool.SetBadFacesAtEnd();
    Trace("            Faces adjacentes :");
    for (const VyrFace* const face : faces) TraceCell("", face);
    Trace("            Edges adjacentes :");
    for (const VyrEdge* const edge : edges) TraceCell("", edge);

    // scanIndex is a member because TakeRollingEdges resumes from the edge after the one chosen
    // here.
    for (scanIndex = 1; scanIndex <= edges.Size(); ++scanIndex) {
      VyrEdge* const edge = edges[scanIndex];
      unsigned char confused = false;
      if (!edge || edge == base || !rib.CanAcceptCandidate(edge, index)) continue;
      // edgeAsLink must have been settled by FindStartOfWalk by now, since the test on the track
      // depends on it.
      if (IsAtLevel(VyrKroVersionLevel_Fillet_ShortExportOnSynchronousStop) &&
          !rib.IsValidAsNext(index, &support, &contact, edge, &candidates, edgeAsLink, confused, confusedToo)) {
        continue;
      }
      rollingEdge = edge;
      return;
    }
  }

  // The last face, and the edge by which the walk around the vertex leaves it.
  VyrEdge* FindStartOfWalk() {
    int orientation = 1;
    const short side = static_cast<short>(macroTool.GetSideToKeep(index));
    // When a side is to be kept, the walk may start from another edge than the contact tells;
    // working, orientation and edgeAsLink are handed over for that.
    if (side != kAnySide) FindEdgeAsLink(direction, &nuplet, index, side, working, orientation, &edgeAsLink);
    FreezeAlongEdge();
    // working began with the link vertex, so an edge here means that FindEdgeAsLink moved it and
    // FreezeAlongEdge did not put it back.
    if (VyrEdge* const linkEdge = VyrAs<VyrEdge>(working.GetLinkCell())) {
      SetLastFace(working.GetBaseCell());
      // From a face the orientation is relative and multiplies the current one, so -1 on -1 gives
      // 1; from an edge it replaces it.
      workingOrientation = GetDimension(base) == 2 ? orientation * workingOrientation : orientation;
      initial.SetBaseCell(working.GetBaseCell());
      // Kept with the initial contact, so that ReturnToStart can restore both together.
      referenceOrientation = workingOrientation;
      return linkEdge;
    }
    // A face support gives the last face but no edge to start from.
    if (GetDimension(base) == 2) return SetLastFace(base), nullptr;
    if (GetDimension(base) != 1) return nullptr;

    VyrEdge* const baseEdge = static_cast<VyrEdge*>(base);
    TakeFaceBehind(baseEdge);
    // In the order of edges to keep, the walk starts from the neighbour of the base edge on the
    // last face at this vertex, or from the base edge itself when there is none. Without a last
    // face it has no starting edge.
    if (!keepEdgeOrder) return baseEdge;
    if (!lastFace) return nullptr;
    VyrEdge* const onFace = GetAdjEdge(baseEdge, linkVertex, lastFace, false);
    return onFace ? onFace : baseEdge;
  }

  // A rib in confusion with an edge stays on it while the edge goes on along one curve.
  void FreezeAlongEdge() {
    VyrEdge* const linkEdge = VyrAs<VyrEdge>(working.GetLinkCell());
    if (!(support.GetSolType() & VyrTopRibSupport::kConfused) || !edgeAsLink || !linkEdge) return;
    const VyrCurve *const curve = linkEdge->GetCurve(), *const other = edgeAsLink->GetCurve();
    if (!curve || !other) return;
    if (IsAtLevel(VyrKroVersionLevel_FDT_W8R7SP5_RelimPartingEnhancement_1) &&
        !macroTool.IsRollingAuthorised(linkVertex, edgeAsLink, base, linkEdge, working.GetBaseCell())) {
      // Going back to the contact also undoes the link edge, which makes FindStartOfWalk start
      // from the base cell instead.
      if (IsAtLevel(VyrKroVersionLevel_Draft_SideToKeepImplement)) working = contact;
    } else if (AreSameCurves(curve, other)) {
      candidates.Freeze();
    }
  }

  // On an edge support: the face on which the same support lay one nuplet before.
  void TakeFaceBehind(VyrEdge* baseEdge) {
    // An index of 0 means that the nuplet is not in the rib. Behind is against the direction: from
    // nuplet 4 in direction 1 it is 3, in direction -1 it is 5.
    const int own = rib.GetNupletIndex(&nuplet), behind = own - direction;
    if (own && behind >= 1 && behind <= rib.GetSize()) {
      const VyrTopRibSupport* const before = rib.GetNuplet(behind)->GetSupp(index);
      VyrFace* const face = before->HasSuppCell() ? VyrAs<VyrFace>(before->GetSuppCell()) : nullptr;
      if (face && rib.CanAcceptCandidate(baseEdge, index) &&
          (!IsAtLevel(VyrKroVersionLevel_Fillet_KeepEdgePropagationBis) || linkVertex->IsBounding(face))) {
        lastFace = face;
        // With both ranks 0 this candidate is not reached by the alternation in AddQueued and
        // follows the ranked ones there; without a queue it goes in first.
        Add(std::make_unique<VyrTopRibSupport>(face, before->GetOrientation(), before->GetSupportType(),
                                               before->GetSolType()),
            0, 0);
      }
    }
    TraceCell("Support edge et oLastFace = ", lastFace);
    if (lastFace) Trace("DONC oLastFace ajoutee comme candidate");
  }

  // ---- Through an edge
  void LookAcrossEdge(VyrEdge* edge) {
    if (GetDimension(base) == 2) SetLastFace(base);
    nuplet.GetTool()->GetAdjacentCells(macroTool.GetSupportBody(index), edge, lastFace, edges, faces,
                                       support.GetLoopExtension());
    // The link edge can itself be rolled on only when the rib arrives from a face; from an edge
    // support just its neighbours count.
    if (GetDimension(base) == 2 && rib.CanAcceptCandidate(edge, index)) rollingEdge = edge;
  }

  // ---- Edges on which the rib may roll, each between two faces
  void TakeRollingEdges() {
    while (rollingEdge) {
      // Set as soon as an edge is tried, even if it is then refused; AddQueued alternates faces
      // and edges on this flag.
      rollingEdgeSeen = true;
      Trace("Candidat rolling edge   = ", rollingEdge->GetTag());
      const bool isRolling = rib.IsNextRolling(direction, &nuplet, index, &contact, rollingEdge, true, faceOrientation);
      Trace("IsNextRolling = ", isRolling);
      if (isRolling) TakeRollingEdge(rollingEdge);
      rollingEdge = nullptr;
      // Only a vertex has further edges to offer, so for an edge as link the outer loop runs once.
      while (linkVertex && !rollingEdge && ++scanIndex <= edges.Size()) {
        if (edges[scanIndex] && rib.CanAcceptCandidate(edges[scanIndex], index)) rollingEdge = edges[scanIndex];
      }
    }
  }

  void TakeRollingEdge(VyrEdge* edge) {
    VyrDomain* const domain = macroTool.GetSupportDomain(index);
    VyrListPtrVyrFace beside(faces);
    // For an edge as link, faces already holds its neighbours. Around a vertex it holds the whole
    // ring, of which only the faces bounded by this edge are wanted.
    if (!faces.Size() || linkVertex) {
      beside.RemoveAll();
      TopologicalBasic::GetBnddFaces(edge, macroTool.GetSupportBody(index), beside);
    }
    // The first bumper has to be a face beside this edge, so lastFace moves when it is not one of
    // them.
    if (beside.Size() && !beside.Locate(lastFace)) MoveToFaceOf(beside, domain);
    // Zero means that no orientation could be carried over, which happens when there was no last
    // face before the move.
    if (!workingOrientation && lastFace) TakeOrientationOfBumper(domain);
    const auto second = std::find_if(beside.begin(), beside.end(), [&](const VyrFace* face) {
      return face && face != lastFace && GetSense(domain, face);
    });
    if (second == beside.end()) return Trace("Pas de face adj possible");

    // The senses in the domain carry the orientation across the edge: senses 1 and -1 with a
    // working orientation of 1 give -1 for the second face.
    const int secondOrientation = GetSense(domain, *second) * GetSense(domain, lastFace) * workingOrientation;
    auto found = std::make_unique<VyrTopRibSupport>(edge, lastFace, workingOrientation, *second, secondOrientation);
    if (macroTool.IsVariable() || IsAtLevel(VyrKroVersionLevel_Fillet_R19SP6))
      ChooseCoveredBumper(*found, edge, domain);
    Add(std::move(found), 0, edges.Locate(edge));
    Trace("Face adj trouvee, DONC Ajoute comme candidat");
  }

  // In the order of edges to keep, the face that is met first around the vertex.
  void MoveToFaceOf(const VyrListPtrVyrFace& beside, const VyrDomain* domain) {
    VyrFace* const old = lastFace;
    const auto getRank = [this](const VyrFace* face) {
      const int rank = faces.Locate(face);
      return rank ? rank : kUnrankedFace;
    };
    // beside must not be empty, which the caller checks. Among ranks 5, 3 and 99 the face of rank
    // 3 is taken; without the order to keep, simply the first.
    lastFace = !keepEdgeOrder
                   ? beside[1]
                   : *std::min_element(beside.begin(), beside.end(),
                                       [&](const VyrFace* a, const VyrFace* b) { return getRank(a) < getRank(b); });
    // Expresses the same side on the new face: orientation 1, with senses 1 for the old face and
    // -1 for the new one, becomes -1. A face outside the domain makes it 0.
    workingOrientation = old ? workingOrientation * GetSense(domain, old) * GetSense(domain, lastFace) : 0;
    TraceCell("oLastFace = ", lastFace);
    Trace("     ori = ", workingOrientation);
  }

  void TakeOrientationOfBumper(const VyrDomain* domain) {
    // The index is capped, so support 2 with a single bumper reads bumper 1. The call writes the
    // bumper's orientation, which is then turned into that of lastFace if the domain holds both
    // faces.
    const VyrCell* const bumper = support.GetBumper(std::min(index, support.GetNumberOfBumpers()), &workingOrientation);
    if (bumper && GetSense(domain, lastFace) && GetSense(domain, bumper)) {
      workingOrientation *= GetSense(domain, lastFace) * GetSense(domain, bumper);
    }
  }

  // The rib stays over the same side when it passes from one edge to another.
  void ChooseCoveredBumper(VyrTopRibSupport& found, const VyrEdge* edge, const VyrDomain* domain) const {
    // Bumper 1 is lastFace, the first face given to the new support in TakeRollingEdge.
    if (GetDimension(base) == 2) return found.SetCoveredBumper(1);
    const VyrFace* const bumper =
        support.GetCoveredBumper() ? VyrAs<VyrFace>(support.GetBumper(support.GetCoveredBumper())) : nullptr;
    if (GetDimension(base) != 1 || !linkVertex || !bumper) return;
    const auto* const baseEdge = static_cast<const VyrEdge*>(base);
    const bool isLeft = baseEdge->GetSideInFace(bumper) == 1;
    // True when both edges run head to tail through the vertex; when they meet head to head or
    // tail to tail, left and right swap from one to the other.
    const bool goesOn =
        edge->GetStartVertex() == baseEdge->GetEndVertex() || edge->GetEndVertex() == baseEdge->GetStartVertex();
    // Example: the covered bumper is left of the base edge and lastFace left of the new one. Head
    // to tail the sides agree, and with equal senses in the domain bumper 1 is covered; head to
    // head they differ and it is bumper 2.
    const bool isSameSide = (edge->GetSideInFace(lastFace) == 1) == (isLeft == goesOn);
    const bool areOpposed = GetSense(domain, bumper) * GetSense(domain, lastFace) == -1;
    // Opposite senses in the domain reverse the choice.
    found.SetCoveredBumper(isSameSide != areOpposed ? 1 : 2);
  }

  // ---- Faces around the link cell, in turning order
  void TakeFaces() {
    const bool stopsOnFreeEdge = linkVertex && macroTool.IsStoppedByFreeEdge(index);
    VyrCell* const supportCell = support.GetSuppCell();
    const auto* const startFace = VyrAs<VyrFace>(initial.GetBaseCell());
    // This can only forbid the jump over a barrier, which is otherwise allowed. It applies when
    // the start face touches the rest of the ring, for instance three others in a list of four,
    // and the support is exactly inside and in confusion.
    if (linkVertex && startFace && GetDimension(supportCell) == 2 && supportCell != startFace &&
        IsAtLevel(VyrKroVersionLevel_Fillet_Propagation_SupCandFix) &&
        CountNeighbours(startFace, faces) == faces.Size() - 1) {
      mayJump = support.GetSolType() != (VyrTopRibSupport::kInside | VyrTopRibSupport::kConfused);
    }
    for (int k = 1; k <= faces.Size(); ++k) {
      VyrFace* const face = faces[k];
      faceOrientation = 0;
      if (!face) {
        // A hole in the ring breaks the walk; without a base cell, TurnTo begins again from the
        // initial contact at the next face.
        working.SetBaseCell(nullptr);
        continue;
      }
      // Has to come before the tests, since it moves working onto the edge that leads into this
      // face.
      const bool isAdjacent = !linkVertex || TurnTo(face, edges[k]);
      TraceCell("  Face voisine = ", face);
      // Faces are judged from the start of the walk, except the one right after a barrier that
      // could not be jumped, which is judged from the working contact.
      VyrSupContact& tested = testsWorking ? working : initial;
      testsWorking = false;
      unsigned char goodSide = true, isComplementary = false, confused = false;
      const bool isInDomain = macroTool.IsInGoodDomain(index, face, tested.GetBaseCell(), tested.GetLinkCell(),
                                                       goodSide, support.GetLoopExtension(), &isComplementary);
      const bool isValid =
          isAdjacent && isInDomain &&
          rib.IsValidAsNext(index, &support, &tested, face, &candidates, edgeAsLink, confused, confusedToo);
      Trace("    ValidAsNext et IsInGoodDomain = ", isValid);
      // RollsOnto also sets faceOrientation; for a face refused earlier it stays 0 and StepOver
      // works it out.
      const bool isRolling = isValid && RollsOnto(face, goodSide);
      if (isRolling) TakeFace(face, k, isComplementary && goodSide, confused);
      // Across an edge there is no ring to follow, so the faces are independent of each other.
      if (!linkVertex) continue;

      const bool isOldFace = face == support.GetOldSuppCell() && lastFace == supportCell;
      // A face in the domain that the rib cannot roll onto blocks the walk when a free edge stops
      // this support, unless it is the last face or the one the support came from.
      const bool isBarrier = !isRolling && isInDomain && stopsOnFreeEdge && face != lastFace && !isOldFace &&
                             macroTool.SkipCandidateFacesAroundVertex(&support);
      if (!isBarrier) {
        StepOver(face, isOldFace, isInDomain && goodSide);
      } else if (mayJump) {
        // Nothing behind it counts, up to the face from which the rib comes.
        k = lastFace ? faces.Locate(lastFace, k + 1) : 0;
        // Zero means that lastFace does not come later in the list, which ends the scan. With a
        // barrier at 2 and lastFace at 5, the loop goes on at 6.
        if (!k) return;
        ReturnToStart();
      } else {
        StepOver(face, false, goodSide);
        // The barrier is stepped over this time, but the next one may be jumped.
        mayJump = testsWorking = true;
      }
    }
  }

  void ReturnToStart() {
    working = initial;
    workingOrientation = referenceOrientation;
  }

  // Moves the working contact to the edge between the last cell and this face; false when they do not touch.
  bool TurnTo(const VyrFace* face, VyrEdge* edge) {
    const VyrCell* const before = working.GetBaseCell();
    // After a break the contact is unknown, so the walk restarts and the face counts as adjacent.
    if (!before) return ReturnToStart(), true;
    if (edge) {
      working.SetLinkCell(edge);
      working.SetTrackCell(edge);
      working.SetEndVertex(linkVertex);
      return true;
    }
    const VyrCell* const between = working.GetLinkCell();
    // Without an edge of its own the face must share the current link edge with the cell before
    // it. A link that is not an edge cannot disprove contact, so the face passes.
    if (GetDimension(between) != 1) return true;
    return between->IsBounding(face) && (GetDimension(before) != 2 || between->IsBounding(before));
  }

  bool RollsOnto(VyrFace* face, bool goodSide) {
    bool isRolling = rib.IsNextRolling(direction, &nuplet, index, &working, face, goodSide, faceOrientation);
    Trace("IsNextRolling = ", isRolling);
    if (!isRolling) return false;
    if (macroTool.IsVariable() && GetDimension(base) == 1) {
      // The covered bumper is 1 or 2, so 3 minus it names the other: a variable rib on an edge
      // does not go on to the face that it leaves uncovered.
      const int covered = support.GetCoveredBumper();
      if (covered && face == support.GetBumper(3 - covered)) return false;
    }
    // When the tracks are all vertices, a further check from the starting contact has the last
    // word.
    if (IsAtLevel(VyrKroVersionLevel_IntersectionSurSurWithInits_FilletSupport) && nuplet.AreAllTracksVertices()) {
      isRolling = rib.CheckCandidateForVtxTrack(direction, &nuplet, &contact, face, index, propagation);
    }
    return isRolling;
  }

  void TakeFace(VyrFace* face, int rank, bool isOnExtension, bool confused) {
    // From a face, faceOrientation is relative to the orientation carried around the ring, so -1
    // and -1 give 1; from an edge it is taken as it is.
    const int orientation = GetDimension(base) == 2 ? faceOrientation * workingOrientation : faceOrientation;
    auto found = std::make_unique<VyrTopRibSupport>(face, orientation, support.GetSupportType(), support.GetSolType());
    // The extension is passed on only to a face found on its complementary part and on the good
    // side.
    if (isOnExtension && support.HasLoopExtension()) found->SetLoopExtension(support.GetLoopExtension());
    MarkIfConfused(*found, confused);
    Add(std::move(found), rank, 0);
    Trace("DONC ajoute comme candidat");
  }

  void MarkIfConfused(VyrTopRibSupport& found, bool confused) const {
    if (!confused) return;
    found.SetInvalidIfSingleNewCandidate();
    Trace("Ce support ne pourra etre pris comme seul nouveau car en confusion");
  }

  // The face becomes the cell from which the next one is judged, unless the sense is lost on the way.
  void StepOver(VyrFace* face, bool isOldFace, bool isOnGoodSide) {
    // No earlier step set the orientation, so it is derived from the shared edge; the old face is
    // taken as reversed.
    if (!faceOrientation && GetDimension(working.GetLinkCell()) == 1) {
      faceOrientation =
          isOldFace ? -1 : TopologicalBasic::GetGoodOrientation(working.GetBaseCell(), face, working.GetLinkCell());
    }
    if (faceOrientation) {
      workingOrientation *= isOnGoodSide ? faceOrientation : 1;
    } else if (face == lastFace) {
      // Back on the face from which the rib comes, the orientation is known again, even if it was
      // lost on the way.
      workingOrientation = referenceOrientation;
      faceOrientation = 1;
    }
    // A null base makes TurnTo restart at the next face instead of going on from a cell of unknown
    // sense.
    working.SetBaseCell(faceOrientation && isOnGoodSide ? face : nullptr);
  }

  // ---- Edges around the link cell
  void TakeEdges() {
    // The walk over the faces has altered the orientation, while edges are judged from the support
    // itself.
    workingOrientation = support.GetOrientation();
    Trace("VyrTopRib:GetSupportCandidates : Analyse des edges cand trouvees");
    Trace("NbEdge voisines = ", edges.Size());
    for (int k = 1; k <= edges.Size(); ++k) {
      VyrEdge* const edge = edges[k];
      if (!edge) continue;
      TraceCell("  Edge voisine = ", edge);
      unsigned char goodSide = true, confused = false;
      // The last argument has no effect on an edge, because LeavesTrack settles edges before it
      // considers faces beside the track.
      const bool isValid =
          rib.IsValidAsNext(index, &support, &contact, edge, &candidates, edgeAsLink, confused, false) &&
          macroTool.IsInGoodDomain(index, edge, base, link, goodSide, nullptr, nullptr);
      Trace("    ValidAsNext et InGoodDomain = ", isValid);
      if (!isValid || !IsGuideOrRolling(edge)) continue;
      // Needed for faceOrientation, which TakeEdge multiplies in; the result itself is only
      // traced.
      const bool isRolling = rib.IsNextRolling(direction, &nuplet, index, &contact, edge, goodSide, faceOrientation);
      Trace("IsNextRolling = ", isRolling);
      TakeEdge(edge, k, confused);
    }
  }

  bool IsGuideOrRolling(VyrEdge* edge) const {
    const bool isGuide = support.GetSupportType() == kGuideSupport && GetDimension(base) == 1;
    Trace("(Est-ce un Guide) GoodCandidate = ", isGuide);
    if (isGuide) return true;
    const VyrDomain* const domain = macroTool.GetSupportDomain(index);
    // Either the edge carries the rolling bit itself, or the support does and its domain is made
    // of edges.
    const bool isRolling = macroTool.GetCellType(edge) & kRollingCell ||
                           (domain && macroTool.GetSupportType(index) & kRollingCell && domain->GetDimension() == 1);
    Trace("(Est-ce un Rolling) GoodCandidate = ", isRolling);
    return isRolling;
  }

  void TakeEdge(VyrEdge* edge, int rank, bool confused) {
    auto found = std::make_unique<VyrTopRibSupport>(edge, faceOrientation * workingOrientation,
                                                    support.GetSupportType(), support.GetSolType());
    VyrCell* bumpers[2] = {};
    short sides[2] = {};
    int covered[2] = {};
    // A bumper is added only where the support has exactly one and exactly one is found for the
    // edge.
    if (support.GetNumberOfBumpers() == 1 && rib.ComputeBumpers(index, edge, bumpers, sides, covered) == 1) {
      found->AddBumper(bumpers[0], sides[0]);
    }
    MarkIfConfused(*found, confused);
    Add(std::move(found), 0, rank);
    Trace("DONC Ajoute comme candidat");
  }

  // ---- After all
  // Faces and edges take turns when there are edges to roll on.
  void AddQueued() {
    // The member pointer selects which rank is compared. Entries already handed over have a null
    // support and are passed by, so none is added twice.
    const auto add = [this](int Queued::*rank, int value) {
      const auto place = std::find_if(queue.begin(), queue.end(),
                                      [&](const Queued& entry) { return entry.support && entry.*rank == value; });
      if (place != queue.end()) candidates.AddIfNew(place->support.release(), false);
    };
    int last = 0;
    for (const Queued& entry : queue) last = std::max({last, entry.faceRank, entry.edgeRank});
    // With faces at ranks 1 and 2 and an edge at rank 2, the order is face 1, face 2, edge 2. Rank
    // 0 is not looked for.
    for (int rank = 1; rollingEdgeSeen && rank <= last; ++rank) {
      add(&Queued::faceRank, rank);
      add(&Queued::edgeRank, rank);
    }
    // Takes what is left in order of arrival: rank 0, a second entry of the same rank, or the
    // whole queue when no rolling edge was tried.
    for (Queued& entry : queue) {
      if (entry.support) candidates.AddIfNew(entry.support.release(), false);
    }
    queue.clear();
  }

  // A coarse propagation may also stay on the support, beyond its border.
  void OfferSupportAgain() {
    const bool isCoarse = propagation == VyrTopRibPropagationCoarse ||
                          (macroTool.ShouldBeLongPropagated() && rib.IsLongPropagationSet(direction));
    // The support is not offered again when its solution is inside and the contact is neither on a
    // link nor out of the border.
    if (!isCoarse || (!(contact.GetContactType() & (VyrSupContact::kOnLink | kOutOfBorder)) &&
                      support.GetSolType() & VyrTopRibSupport::kInside)) {
      return;
    }
    // Create may yield nothing; otherwise the set receives the new support.
    if (VyrTopRibSupport* const again = VyrTopRibSupport::Create(&support, &contact, configuration)) {
      candidates.AddIfNew(again, false);
      Trace("Mode Coarse : Nouveau support ajoute comme candidat");
    }
  }

  VyrTopRib& rib;
  VyrTopRibMacroTool& macroTool;
  VyrSoftwareConfiguration* const configuration;
  const int direction;
  const VyrTopRibPropagation propagation;
  VyrTopRibNuplet& nuplet;
  VyrSupContact& contact;
  const int index;
  VyrTopRibSupCand& candidates;
  const bool confusedToo;
  VyrTopRibSupport& support;
  VyrCell *const base, *const link;
  VyrVertex* const linkVertex;  // null for another link

  // TurnTo moves its link and track to the edge being crossed, and StepOver sets its base to the
  // face just passed, or to null when the sense is lost.
  VyrSupContact working;  // moves over the cells around the link vertex
  // The start of the walk, whose base cell may be replaced once by FindStartOfWalk; from then on
  // it is only read.
  VyrSupContact initial;
  // Its initialiser reads configuration, which therefore has to stay declared above it.
  const bool keepEdgeOrder;
  const bool traces;
  // In turning order: edge k is crossed to enter face k. Either may be null.
  VyrListPtrVyrFace faces;
  VyrListPtrVyrEdge edges;
  VyrFace* lastFace = nullptr;  // from which the rib comes
  VyrEdge* edgeAsLink = nullptr;
  VyrEdge* rollingEdge = nullptr;
  int scanIndex = 0;
  // The first is the orientation accumulated around the ring, the second its value at the start of
  // the walk, the third that of the cell under test, where 0 means not known.
  int workingOrientation, referenceOrientation, faceOrientation = 0;
  bool mayJump = true, testsWorking = false;
  bool rollingEdgeSeen = false;
  std::vector<Queued> queue;  // only in the order of edges to keep
};

void VyrTopRib::GetSupportCandidates(int direction, VyrTopRibPropagation propagation, VyrTopRibNuplet* nuplet,
                                     VyrSupContact* contact, int support, VyrTopRibSupCand* candidates,
                                     bool confusedToo) {
  if (VyrIsMissing({nuplet, contact, candidates, macroTool_})) return;
  if (GetTopRibDebug(17)) {
    VyrListPtrVyrGeometry shown;
    for (int i = 1; i <= nuplet->GetDimension(); ++i) {
      ShowNuplet(GetFactory(), nuplet, i, 0, 0, i == support ? 1 : 2, std::to_string(i).c_str(), &shown, nullptr);
    }
    VyrKroActivateDebug::CheckPoint(direction == 1 ? "Search Cand Dir 1" : "Search Cand Dir -1");
    ClearDebugGeometry(shown);
  }
  // Building the search leaves the set untouched, so the early return below adds and locks
  // nothing.
  CandidateSearch search(*this, direction, propagation, *nuplet, *contact, support, *candidates, confusedToo);
  if (!macroTool_->HasToPropag(support)) {
    search.Trace("VyrTopRib:GetSupportCandidates : dir ", direction, " : HasToPropag = NO, donc termine ! ");
    if (GetTopRibDebug(17)) VyrKroActivateDebug::CheckPoint("HasToPropag=NO donc fin");
    return;
  }
  search.Trace("VyrTopRib:GetSupportCandidates : dir ", direction, " : Contact servant de point de depart : ");
  if (GetTopRibDebug(17)) contact->Dump(VyrKroOutput::GetOut());
  search.Run();
}

VyrTopRibNupletCand* VyrTopRib::GetSupportCandidates(int direction, VyrTopRibPropagation propagation,
                                                     VyrTopRibNuplet* nuplet, bool confusedToo) {
  if (VyrIsMissing({nuplet, macroTool_})) return nullptr;
  VyrTopRibNupletCand* const candidates = nuplet->GetNupletCand(direction);
  // confusedToo is not considered here: a set that is up to date is returned as it is, which is
  // why a second search has to unlock sets first.
  if (candidates->IsUpToDate(propagation)) return candidates;
  const bool isLong = propagation == VyrTopRibPropagationCoarse || macroTool_->ShouldBeLongPropagated();
  const int count = nuplet->GetDimension();
  for (int i = 1; i <= count; ++i) {
    VyrSupContact contact;
    nuplet->GetSupContact(direction, propagation, i, &contact);
    VyrTopRibSupCand* const onSupport = nuplet->GetSupCand(direction, i);
    // A contact type of 0 gives nothing to start from, except in a long propagation, where the
    // support may be offered again.
    if (!onSupport->IsUpToDate(propagation) && (contact.GetContactType() || isLong) &&
        !nuplet->IsSigmaNuplet(direction)) {
      GetSupportCandidates(direction, propagation, nuplet, &contact, i, onSupport, confusedToo);
    }
    // Supports that were not searched are locked too, so an empty set counts as an answer and is
    // not computed again.
    onSupport->Lock(propagation);
  }

  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Rib_ClearUnknownCandOnAllSupports)) {
    int toClear = 0, asking = 1;
    while (asking <= count && !nuplet->GetSupCand(direction, asking)->HasClearCand(toClear)) ++asking;
    // asking exceeds count when no support wants another one cleared. Otherwise toClear names the
    // support whose candidates are dropped.
    if (asking <= count && macroTool_->GetDefaultTypeSol() == VyrTopRibSupport::kOnBorder) {
      VyrTopRibSupCand* const cleared = nuplet->GetSupCand(direction, toClear);
      cleared->ClearSupportCandidates(1, cleared->GetNbSupportCandidates());
      // The request is withdrawn once served, so that the next call does not clear the set again.
      nuplet->GetSupCand(direction, asking)->ClearCand(false, 0);
    }
  }

  unsigned char withConfused = confusedToo;
  // The caller's flag goes in, and the value that is there afterwards decides whether a second
  // search is considered.
  ConfusedCandidateIsValidAsNext(withConfused);
  if (!withConfused) return candidates;
  const bool onlyEmptySets = VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Rib_PropagSingleConfCandidate);
  // Below that level one combined candidate is enough to stop; from it on, each support with an
  // empty set gets its second search even if others have candidates.
  if (!onlyEmptySets && candidates->HasCandidate()) return candidates;
  bool searchAgain = false;
  for (int i = 1; i <= count; ++i) {
    const VyrTopRibSupport* const support = nuplet->GetSupp(i);
    VyrTopRibSupCand* const onSupport = nuplet->GetSupCand(direction, i);
    // Only face supports in confusion qualify, as the looser test in IsValidAsNext makes no
    // difference to the others.
    if (!support->HasSuppCell() || support->GetDimension() != 2 ||
        !(support->GetSolType() & VyrTopRibSupport::kConfused) ||
        (onlyEmptySets && onSupport->GetNbSupportCandidates())) {
      continue;
    }
    onSupport->UnLock();
    searchAgain = true;
  }
  // The second pass searches the unlocked sets with confused candidates allowed; those still
  // locked for this propagation are skipped there.
  return searchAgain ? GetSupportCandidates(direction, propagation, nuplet, true) : candidates;
}
