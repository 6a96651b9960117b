// Where the ribs of one operation may go: support domains, parting, faces beside an edge, senses.
#include "RequirePosition.h"
#include "RibTopology.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroFormol.h"
#include "VyrLoopExtension.h"
#include "VyrParting.h"
#include "VyrShell.h"
#include "VyrSupContact.h"
#include "VyrTopData.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"
#include "VyrTopTools.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {
// Gives the sense of the face in the shell. A missing shell, or one that does not hold the face,
// is an error here, so callers can multiply the result without testing it.
int GetSenseInShell(const VyrShell* shell, const VyrFace* face) {
  short sense = 2;
  if (!shell || !shell->GetPosition(face, &sense)) throw QuillonInternalError(QuillonFault::Inconsistent);
  return sense;
}
}  // namespace

void VyrTopRibMacroTool::SetPartingElement(VyrParting* parting, int mask, int value) {
  parting_ = parting;
  partingTypeMask_ = mask;
  // The value is only tested and not stored: a mask other than zero must come with a value other
  // than zero.
  if (mask && !value) throw QuillonInternalError(QuillonFault::Inconsistent);
}

// ---- Domains

bool VyrTopRibMacroTool::IsInGoodDomain(int support, VyrCell* cell, VyrCell* other, VyrCell* link,
                                        unsigned char& inDomain, VyrLoopExtension* loopExtension,
                                        unsigned char* complementary) {
  // Both outputs are set first so that an early return leaves them defined. The tests then go from
  // the special to the general: complementary faces, the parting, the support domain and last the
  // additional domain. The return value accepts or refuses the cell, while inDomain is a separate
  // answer that can stay false for an accepted cell.
  inDomain = false;
  if (complementary) *complementary = false;
  auto* const face = VyrAs<VyrFace>(cell);
  auto* const otherFace = VyrAs<VyrFace>(other);
  if (face && otherFace && otherFace != face && loopExtension) {
    // Two complementary faces of the same loop extension are accepted without looking at any
    // domain. If they are not both complementary, the tests below decide.
    if (loopExtension->AreBothComplementaryFaces(otherFace, face)) {
      inDomain = true;
      if (complementary) *complementary = true;
      return true;
    }
  } else if (face) {
    VyrLoopExtension* extension = nullptr;
    // Reached when there is no pair of different faces with a loop extension to compare. A face
    // that turns out to belong to some extension is then refused.
    if (LocateLoopExtension(face, extension, false)) return false;
  }

  if (parting_ && partingTypeMask_ && face && otherFace) {
    // An empty answer means that the parting has no say about this pair, and the domain tests go
    // on.
    const std::optional<bool> answer = IsOnGoodSideOfParting(*face, *otherFace, link, inDomain);
    if (answer) return *answer;
  }

  RequirePosition(support, supports_.GetDomains().Size());
  VyrDomain* const domain = supports_.GetDomains()[support];
  if (domain && domain->Owns(cell)) {
    inDomain = true;
    return true;
  }
  VyrDomain* const additional = supports_.GetAdditionalDomain(support);
  // With neither a domain nor an additional one there is no restriction and the cell is accepted,
  // though inDomain stays false. A cell outside an existing domain is refused.
  if (!additional) return !domain;
  if (!additional->Owns(cell)) return false;
  // The cell is accepted through the additional domain; whether the step stays inside depends on
  // the other cell being there too.
  inDomain = additional->Owns(other) != 0;
  return true;
}

// Empty when neither face belongs to the parting.
std::optional<bool> VyrTopRibMacroTool::IsOnGoodSideOfParting(VyrFace& face, VyrFace& other, VyrCell* link,
                                                              unsigned char& inDomain) const {
  int type = 0, otherType = 0;
  const bool isParting = parting_->IsPartingFace(&face, &type);
  const bool isOtherParting = parting_->IsPartingFace(&other, &otherType);
  // When only the other face is a parting face, the step leaves the parting and is accepted, with
  // inDomain still false.
  if (!isParting) return isOtherParting ? std::optional(true) : std::nullopt;
  // A parting face must share at least one type bit with the mask chosen in SetPartingElement.
  if (!(type & partingTypeMask_)) return false;

  int parting = 0;
  VyrShell* const shell = parting_->GetPartingShell(&face, parting);
  if (!(type & VyrParting::kOn)) {
    if (!isOtherParting) return true;
    int otherParting = 0;
    // Two parting faces go together only if they share a type bit and lie in the same parting
    // shell.
    if (!(type & otherType) || parting_->GetPartingShell(&other, otherParting) != shell) return false;
    // Set before the link is examined, so inDomain is true even when the link leads to a refusal
    // below.
    inDomain = true;
    if (VyrIsMissing({link})) return false;
    // An edge as link is enough. A vertex is looked up in the creation body: one carried by an
    // edge or by another vertex refuses the step, while one carried by a cell of dimension 2 or
    // more, or by nothing, allows it.
    if (link->GetDimension() != 0) return true;
    VyrTopData data(configuration_.get());
    VyrTopologicalOperator op(GetCreationBody()->GetFactory(), &data, GetCreationBody());
    const VyrCell* const carrier = op.GetCellSupport(link);
    return !carrier || carrier->GetDimension() >= 2;
  }
  // A face lying on the initial shell is refused unless it belongs to a numbered parting that
  // crosses on the boundary and its type has the first side.
  if (!parting || !parting_->IsCrossPartingOnBoundary(parting) ||
      !(parting_->GetPartingFaceType(&face) & VyrParting::kSide1)) {
    return false;
  }
  if (isOtherParting) {
    inDomain = true;
  } else if (const VyrShell* const otherShell = VyrTopTools::GetShell(GetCreationBody(), &other)) {
    // The other face is no parting face here, so its own shell in the creation body tells whether
    // both lie in the same domain.
    inDomain = otherShell->Owns(&face) != 0;
  }
  return true;
}

// The value 2 stands for a side that is not settled. The support domain is asked first, and only
// if it leaves 2 does a face get its side from its parting shell. If that fails as well, 2 is
// returned.
short VyrTopRibMacroTool::GetSideInOwningDomain(int support, VyrCell* cell) {
  RequirePosition(support, supports_.GetDomains().Size());
  short side = 2;
  if (const VyrDomain* const domain = supports_.GetDomains()[support]) domain->Owns(cell, &side);
  auto* const face = VyrAs<VyrFace>(cell);
  if (side != 2 || !parting_ || !face) return side;
  int parting = 0;
  if (const VyrShell* const shell = parting_->GetPartingShell(face, parting)) shell->GetPosition(face, &side);
  return side;
}

// Finds the one or two faces of the support shell that meet at the edge. The outputs are cleared
// first, so a return of 0 leaves null pointers and zero orientations. The bumpers array, and the
// orientations array if given, need room for two entries.
int VyrTopRibMacroTool::ComputeBumpers(int support, VyrCell* edge, int depth, VyrCell** bumpers, int* orientations,
                                       VyrBody** body, VyrDomain** domain) {
  if (!VyrAs<VyrEdge>(edge)) throw QuillonInternalError(QuillonFault::BadState);
  bumpers[0] = bumpers[1] = nullptr;
  if (orientations) orientations[0] = orientations[1] = 0;
  if (body) *body = nullptr;
  if (domain) *domain = nullptr;
  // The depth is inclusive, so 0 still searches one level. The first level with faces ends the
  // search, and body and domain then tell which level it was.
  for (int level = 0; level <= depth; ++level) {
    VyrBody* const supportBody = GetRecursiveSupportBody(support, level);
    auto* const shell = VyrAs<VyrShell>(GetRecursiveSupportDomain(support, nullptr, level));
    VyrFace* faces[2];
    const int count = VyrTopTools::GetBnddFacesOnShell(static_cast<VyrEdge*>(edge), shell, supportBody, faces, 2);
    // The array has two places while the count can be higher, so this test must come before the
    // faces are read.
    if (count > 2) throw VyrTopOpInError("TopOpInNonManifold");
    if (!count) continue;
    for (int i = 0; i < count; ++i) {
      bumpers[i] = faces[i];
      if (!orientations) continue;
      short sense = 2;
      shell->GetPosition(faces[i], &sense);
      // A sense of 2 counts as 1 before the support orientation is applied: sense -1 on a support
      // with orientation -1 gives 1, and sense 2 on the same support gives -1.
      orientations[i] = (sense == 2 ? 1 : sense) * GetSupportOrientation(support, level);
    }
    if (body) *body = supportBody;
    if (domain) *domain = shell;
    return count;
  }
  return 0;
}

// ---- Orientation

int VyrTopRibMacroTool::CalculateGoodOrientation(int support, VyrTopRibNuplet* nuplet, VyrCell* cell1, VyrCell* cell2,
                                                 VyrCell* link, bool check) {
  // Tries three sources in turn: the parting, the cells around a vertex, and the edge between the
  // two cells. The link is required only once the parting has not answered.
  auto* const face1 = VyrAs<VyrFace>(cell1);
  auto* const face2 = VyrAs<VyrFace>(cell2);
  if (parting_ && face1 && face2) {
    const bool isParting1 = parting_->IsPartingFace(face1), isParting2 = parting_->IsPartingFace(face2);
    // With check set, both faces must be parting faces and the version level must be reached;
    // without it, one parting face is enough.
    const bool applies =
        check ? isParting1 && isParting2 && VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Fillet_R19SP5)
              : isParting1 || isParting2;
    if (applies) return GetOrientationAcrossParting(support, nuplet, *face1, *face2);
  }

  if (!link) throw QuillonInternalError(QuillonFault::Inconsistent);
  // The number must fit the shorter of the two lists, because the vertex case reads both the body
  // and the domain at this position.
  RequirePosition(support, std::min(supports_.GetBodies().Size(), supports_.GetDomains().Size()));
  if (link->GetDimension() == 0) return GetOrientationAroundVertex(support, cell1, cell2);
  auto* const edge = VyrAs<VyrEdge>(link);
  short side1 = 2, side2 = 2;
  // The sides are used only if the edge cuts both faces. Otherwise the general rule at the end
  // applies.
  if (VyrIsAtLevel(configuration_.get(), VyrNewestKroLevel) && face1 && face2 && IsACuttingEdge(face1, edge, side1) &&
      IsACuttingEdge(face2, edge, side2)) {
    // Two sides of 2 give 1, and a single one gives 2, an open answer. With both sides known,
    // equal ones such as 1 and 1 give -1, and different ones such as 1 and -1 give 1.
    if (side1 == 2 || side2 == 2) return side1 == side2 ? 1 : 2;
    return side1 == side2 ? -1 : 1;
  }
  return TopologicalBasic::GetGoodOrientation(cell1, cell2, link);
}

// Multiplies three signs: the relative orientation given by the parting, the sense of the start
// face in its shell and the sense of the second face in its own. For example, a relative value of
// -1 with senses 1 and -1 gives 1. CalculateGoodOrientation calls this only when at least one of
// the faces is a parting face.
int VyrTopRibMacroTool::GetOrientationAcrossParting(int support, VyrTopRibNuplet* nuplet, VyrFace& face1,
                                                    VyrFace& face2) {
  int type1 = 0, type2 = 0;
  const bool isParting1 = parting_->IsPartingFace(&face1, &type1);
  const bool isParting2 = parting_->IsPartingFace(&face2, &type2);
  const auto getRelative = [&](VyrFace& face, int type) {
    return parting_->GetRelativeOrientation(type & VyrParting::kSide2 ? 2 : 1, &face);
  };
  int relative = 1;
  // The relative orientation matters only when the pair joins a parting face with an ordinary one;
  // it is then read from the parting face. For two parting faces it stays 1.
  if (!isParting2) relative = getRelative(face1, type1);
  if (!isParting1) relative = getRelative(face2, type2);
  if (VyrIsMissing({nuplet})) return 0;

  // If the support has kept an earlier cell, the sense is taken from that cell instead of the
  // first face.
  VyrFace* const extended = nuplet->GetSupp(support)->GetOldSuppCell();
  VyrFace& start = extended ? *extended : face1;
  if (&start != &face1) {
    VyrLoopExtension* extension = nullptr;
    // The first face may be a complementary face that continues the start face. It is seen from
    // the other side, hence the change of sign.
    if (LocateLoopExtension(&face1, extension, true) && extension->GetInitialFace() == &start) relative = -relative;
  }
  VyrBody* const body = GetCreationBody();
  const int orientation = relative * GetSenseInShell(VyrTopTools::GetShell(body, &start), &start) *
                          GetSenseInShell(VyrTopTools::GetShell(body, &face2), &face2);
  const bool areOpposite = isParting1 && isParting2 &&
                           (((type1 & VyrParting::kSide1) && (type2 & VyrParting::kSide2)) ||
                            ((type1 & VyrParting::kSide2) && (type2 & VyrParting::kSide1)));
  // From this version level on, faces on opposite sides of the parting turn the result round: 1
  // becomes -1.
  const bool isTurned =
      areOpposite && VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_FDT_W8R7SP5_RelimPartingEnhancement_1);
  return isTurned ? -orientation : orientation;
}

int VyrTopRibMacroTool::GetOrientationAroundVertex(int support, VyrCell* cell1, VyrCell* cell2) {
  VyrDomain* const domain = supports_.GetDomains()[support];
  int sense = 1;
  // A complementary face counts as the face that it continues, seen from the other side.
  const auto isInDomain = [&](VyrCell*& cell) {
    // With a domain, one missing cell is enough to skip the ownership test for both.
    if (domain && (!cell1 || !cell2 || domain->Owns(cell))) return true;
    VyrLoopExtension* extension = nullptr;
    auto* const face = VyrAs<VyrFace>(cell);
    // A cell that continues no initial face is acceptable only where there is no domain to belong
    // to.
    if (!face || !LocateLoopExtension(face, extension, true) || !extension->GetInitialFace()) return !domain;
    // The cell is a reference, so this replaces cell1 or cell2 of the enclosing method and the
    // orientation calls below work on the initial face. If both cells are replaced, the two
    // changes of sign cancel out.
    cell = extension->GetInitialFace();
    sense = -sense;
    return !domain || domain->Owns(cell);
  };
  const bool isIn1 = isInDomain(cell1), isIn2 = isInDomain(cell2);
  if (!isIn1 || !isIn2) throw QuillonInternalError(QuillonFault::Inconsistent);
  short orientation1 = 2, orientation2 = 2;
  // The first call is made for orientation1 alone, which the second call needs as its reference;
  // its return value is not used.
  GetGoodOrientation(cell1, supports_.GetBodies()[support], domain, 1, orientation1);
  return sense * GetGoodOrientation(cell2, supports_.GetBodies()[support], domain, orientation1, orientation2);
}

// Gives a copy of the nuplet's own support, marked as inside, when the neighbour at the end of the
// rib rests on the same one-sided parting face. In other cases the result is null. The copy is
// newly allocated and passes to the caller.
VyrTopRibSupport* VyrTopRibMacroTool::GetPrioritySupportFromNextNuplet(int direction, VyrTopRib* rib,
                                                                       VyrTopRibNuplet* nuplet, int support) {
  if (VyrIsMissing({rib, nuplet})) return nullptr;
  const int index = rib->GetNupletIndex(nuplet), next = index + direction;
  const bool isEnd = index == rib->GetStartOfRib() || index == rib->GetEndOfRib();
  // Only the first or last nuplet of the rib proper qualifies, and a neighbour must exist beyond
  // it. In a rib of size 5 that ends at 4, direction 1 leads to nuplet 5; if it ends at 5 there is
  // none.
  if (next < 1 || next > rib->GetSize() || !isEnd) return nullptr;
  VyrTopRibNuplet* const nextNuplet = rib->GetNuplet(next);
  if (!nextNuplet->IsSolOk(*nuplet, false, VyrTopRibPropagationNormal)) return nullptr;

  const VyrTopRibSupport* const own = nuplet->GetSupp(support);
  const VyrTopRibSupport* const following = nextNuplet->GetSupp(support);
  if (!completionAllowed_ && (following->GetSolType() & VyrTopRibSupport::kConfused)) return nullptr;
  if (!parting_ || own->GetSuppCell() != following->GetSuppCell()) return nullptr;
  int type = 0;
  auto* const face = VyrAs<VyrFace>(own->GetSuppCell());
  // The type must equal one side exactly; a face with further type bits is refused.
  if (!face || !parting_->IsPartingFace(face, &type) || (type != VyrParting::kSide1 && type != VyrParting::kSide2)) {
    return nullptr;
  }
  return new VyrTopRibSupport(own, VyrTopRibSupport::kInside);
}

// ---- Parting

bool VyrTopRibMacroTool::IsRollingAuthorised(VyrVertex* vertex, VyrEdge* edge, VyrCell*, VyrEdge* otherEdge, VyrCell*) {
  if (VyrIsMissing({vertex, edge, otherEdge})) return false;
  if (!parting_) return true;
  VyrListPtrVyrCell around;
  vertex->GetBoundedCells(GetCreationBody(), around);
  // Rolling is refused as soon as one of the edges that meet at the vertex in the creation body is
  // a cutting edge of the parting. The two edges passed in are only checked for being present.
  return std::none_of(around.begin(), around.end(),
                      [&](VyrCell* cell) { return parting_->IsCuttingEdge(static_cast<VyrEdge*>(cell)); });
}

bool VyrTopRibMacroTool::IsEdgeCuttingOnInitialBody(VyrEdge* edge, VyrFace* face) {
  if (!edge || !face || !parting_ || !parting_->IsPartingFace(face)) return false;
  if (parting_->IsCuttingEdge(edge)) return true;
  VyrListPtrVyrCell faces;
  edge->GetBoundedCells(GetCreationBody(), faces);
  // An edge that is not registered as cutting still counts when, in the creation body, it also
  // borders another face that does not belong to the parting.
  return std::any_of(faces.begin(), faces.end(), [&](VyrCell* cell) {
    return cell != face && !parting_->IsPartingFace(static_cast<VyrFace*>(cell));
  });
}

void VyrTopRibMacroTool::GetPartingTypesOfNuplets(int first, int last, int support, VyrTopRib* rib,
                                                  VyrRawCollint& types) {
  // The parting decides only if it really meets the initial shell; otherwise the plain filling
  // below is used.
  if (parting_ && parting_->IntersectWithInitialShell(false)) {
    return parting_->GetPartingTypesOfNuplets(first, last, support, rib, types);
  }
  types.RemoveAll();
  if (first > last || !rib) throw QuillonInternalError(QuillonFault::Inconsistent);
  // The list starts at nuplet 1 so that a position equals a nuplet number. With first 3 and last 5
  // it holds two unknown entries followed by three of the first side.
  for (int i = 1; i <= last; ++i) types.Append(i < first ? VyrParting::kUnknown : VyrParting::kSide1);
}

void VyrTopRibMacroTool::UpdatePartingTypesOfNuplets(VyrTopRib* rib, unsigned char* error, VyrTopPropagationEdge* edge,
                                                     bool vertexMode, void* spec) {
  if (!parting_) return;
  for (int i = 1; i <= supports_.GetCount(); ++i) {
    parting_->UpdatePartingTypesOfNuplets(rib, i, error, edge, vertexMode, spec);
  }
}

void VyrTopRibMacroTool::GetEdgesPositionVsParting(VyrFace* face, unsigned char& noCut, unsigned char& confusedOuter,
                                                   VyrListPtrVyrEdge& edges, VyrRawCollint& positions,
                                                   VyrRawCollint* loops, int* nbLoops) {
  if (!face) throw QuillonInternalError(QuillonFault::Inconsistent);
  // Defaults are set before the parting is asked, so they also hold when there is none.
  noCut = true;
  confusedOuter = false;
  if (parting_) {
    return parting_->GetEdgesPositionVsParting(face, noCut, confusedOuter, edges, positions, loops, nbLoops);
  }
  // Without a parting the edges come from the loops of the face, and each gets an unknown position
  // so that both lists have the same length. The loop results go through local variables because
  // the caller may pass null for either.
  VyrRawCollint loopNumbers;
  int loopCount = 0;
  GetPseudoLoop(face, edges, &loopNumbers, &loopCount, nullptr);
  positions.RemoveAll();
  for (int i = 1; i <= edges.Size(); ++i) positions.Append(VyrParting::kUnknown);
  if (loops) *loops = loopNumbers;
  if (nbLoops) *nbLoops = loopCount;
}

VyrFace* VyrTopRibMacroTool::GetOutFace(VyrFace* face, VyrEdge* edge, VyrShell** shell, bool reverse) {
  if (parting_) return parting_->GetOutPartingFace(face, edge, shell, reverse);
  // Clears the caller's shell, so that no earlier value is taken for a result.
  if (shell) *shell = nullptr;
  return nullptr;
}

void VyrTopRibMacroTool::GetSupportCandidatesOfInitialShell(VyrCell* cell, VyrFace* face, VyrListPtrVyrEdge& edges,
                                                            VyrListPtrVyrFace& faces) {
  // If the face does not belong to the parting, the caller's lists are left as they are.
  if (parting_ && face && parting_->IsPartingFace(face)) {
    parting_->GetSupportCandidatesOfInitialShell(cell, edges, faces);
  }
}
