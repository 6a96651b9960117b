/*
 * Works out how one nuplet of a rib passes to the next: over which cell, onto which face and at
 * what sharpness. Link cells are compared through the contacts at the nuplet ends, where side 1 is
 * the end and -1 the start, and supports count from 1. When a rib stops at a vertex,
 * FindEdgeAsLink looks for the edge that leads on and rewrites the contact to it. Ambiguity is
 * treated as failure in these link searches, so several equally good cells give no link instead of
 * an arbitrary one.
 */
#include "NupletLinks.h"

#include <cmath>

#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrMathConstants.h"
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

// ---- Common link

VyrCell* FindCommonLinkCell(VyrTopRibNuplet* nuplet1, const VyrSupContact& contact1, VyrTopRibNuplet* nuplet2,
                            const VyrSupContact& contact2) {
  // When both contacts name a link cell there is nothing to search: they agree or there is no
  // common link.
  if (contact1.GetLinkCell() && contact2.GetLinkCell()) {
    return contact1.GetLinkCell() == contact2.GetLinkCell() ? contact1.GetLinkCell() : nullptr;
  }
  // A contact that names its link offers just that cell; one that does not offers all link cells
  // on the border at its end vertex.
  const auto getCandidates = [](VyrTopRibNuplet* nuplet, const VyrSupContact& contact) {
    VyrListPtrVyrCell cells;
    if (contact.GetLinkCell()) {
      cells.Append(contact.GetLinkCell());
    } else {
      nuplet->GetAllLinkCellsOnBorder(contact.GetEndVertex(), VyrAs<VyrFace>(contact.GetBaseCell()), cells);
    }
    return cells;
  };
  VyrListPtrVyrCell common;
  getCandidates(nuplet1, contact1).Intersection(getCandidates(nuplet2, contact2), common);
  // Two or more shared cells are as useless as none, because nothing here could choose between
  // them. The list counts from 1.
  return common.Size() == 1 ? common[1] : nullptr;
}

VyrCell* GetBestLinkCell(VyrTopRibNuplet* nuplet1, int direction1, VyrTopRibNuplet* nuplet2, int direction2,
                         int support) {
  if (VyrIsMissing({nuplet1, nuplet2})) return nullptr;
  VyrSupContact contact1, contact2;
  nuplet1->GetSupContact(direction1, VyrTopRibPropagationNormal, support, &contact1);
  nuplet2->GetSupContact(direction2, VyrTopRibPropagationNormal, support, &contact2);
  VyrCell* const link = contact1.GetLinkCell();
  if (link && link == contact2.GetLinkCell()) return link;
  // With the same base cell on both sides no border is crossed, so no link is searched for. Two
  // absent base cells compare equal too.
  if (contact1.GetBaseCell() == contact2.GetBaseCell()) return nullptr;
  return FindCommonLinkCell(nuplet1, contact1, nuplet2, contact2);
}

// ---- From a vertex to an edge

bool RunsAlong(const VyrEdge& track, const VyrEdge& edge) {
  // The track must be clearly longer than the gap of the edge curve to count as following it. With
  // a gap of 0.1 the limit is about 0.141, so a track of 0.15 passes and one of 0.14 does not.
  return track.GetLength() > std::sqrt(2) * edge.GetCurve()->GetGap();
}

namespace {
// Looks among the edges of faces at a vertex for the one that leads on to the side to keep.
class LinkEdgeSearch {
public:
  LinkEdgeSearch(int direction, VyrVertex* vertex, int wanted)
      : direction_(direction), vertex_(vertex), wanted_(wanted) {}

  // Returns the edges of the face at the vertex whose sense fits. A factor of -1 asks for the
  // opposite sense, for a face oriented against the reference; a null exception leaves no edge
  // out.
  VyrListPtrVyrEdge GetMatches(VyrFace* face, int factor, const VyrEdge* except) const {
    VyrListPtrVyrEdge edges, matches;
    VyrTopTools::GetBnddEdgesOnFace(vertex_, face, edges);
    for (VyrEdge* const edge : edges) {
      if (edge != except && GetSense(edge, face) == wanted_ * factor) matches.Append(edge);
    }
    return matches;
  }

private:
  // Of the edge in the face, as the rib would run along it from the vertex.
  int GetSense(const VyrEdge* edge, const VyrFace* face) const {
    const int sense = edge->GetSideInFace(face);
    // An edge starting at the vertex is run forwards in direction 1, and one ending there in
    // direction -1. In the other two cases it is run backwards and its side in the face changes
    // sign.
    const bool leaves = edge->GetStartVertex() == vertex_ ? direction_ == 1 : direction_ == -1;
    return leaves ? sense : -sense;
  }

  int direction_;
  VyrVertex* vertex_;
  int wanted_;
};

// An edge support of a parallel has its face from the gapped edge that it reached.
VyrFace* GetFaceOfParallel(VyrTopRibNuplet& nuplet) {
  if (!VyrIsAtLevel(nuplet.GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_MissingSolTask)) {
    return nullptr;
  }
  // Only a nuplet of two edge supports qualifies; otherwise the caller goes on without a face.
  if (nuplet.GetDimension() != 2 || !VyrAs<VyrEdge>(nuplet.GetSupp(1)->GetSuppCell()) ||
      !VyrAs<VyrEdge>(nuplet.GetSupp(2)->GetSuppCell())) {
    return nullptr;
  }
  const auto* const track = VyrAs<VyrEdge>(nuplet.GetTrack(2));
  return track && track->GetClosingMark() == 1 ? nuplet.GetTool()->GetCoupledFace() : nullptr;
}

// The edge along which the track has arrived at the vertex.
VyrEdge* FindEdgeOfArrival(const VyrSupContact& contact, VyrFace* face, VyrVertex* vertex, const LinkEdgeSearch& search,
                           VyrEdge** found) {
  // Without a face the contact's base cell is itself the edge of arrival, and found is not
  // written.
  if (!face) return VyrAs<VyrEdge>(contact.GetBaseCell());
  const auto* const track = VyrAs<VyrEdge>(contact.GetTrackCell());
  VyrListPtrVyrCell carriers;
  VyrTopologicalOperator::GetAllCellSupports(track, carriers);
  VyrListPtrVyrEdge edges;
  for (VyrCell* const cell : carriers) {
    auto* const edge = VyrAs<VyrEdge>(cell);
    // Of the carriers of the track, only edges that touch the vertex and that the track really
    // follows can be the arrival.
    if (edge && RunsAlong(*track, *edge) && (edge->GetStartVertex() == vertex || edge->GetEndVertex() == vertex))
      edges.Append(edge);
  }
  VyrEdge* arrival = edges.Size() == 1 ? edges[1] : nullptr;
  if (edges.Size() == 2) {
    for (VyrEdge* const edge : edges) {
      // Of two candidates, the arrival is the one whose exclusion leaves exactly one way on. If
      // only B matches in the face, leaving out A still finds B, so A is the arrival; leaving out
      // B finds nothing.
      if (search.GetMatches(face, 1, edge).Size() == 1) arrival = edge;
    }
  }
  if (found) *found = arrival;
  return arrival;
}
}  // namespace

// Replaces a contact at a vertex by one on the edge that leads on, provided exactly one edge fits.
// In all other cases the contact stays as it was, so callers must look at it to see whether a link
// was found; orientation and edge may have been written even then.
void FindEdgeAsLink(int direction, VyrTopRibNuplet* nuplet, int support, short side, VyrSupContact& contact,
                    int& orientation, VyrEdge** edge, VyrListPtrVyrEdge* excludedEdges) {
  if (!nuplet) VyrTopRibObject::ThrowInternalError();
  if (edge) *edge = nullptr;
  auto* const vertex = VyrAs<VyrVertex>(contact.GetLinkCell());
  if (!(contact.GetContactType() & VyrSupContact::kOnLink) || !vertex || !VyrAs<VyrEdge>(contact.GetTrackCell())) {
    return;
  }
  VyrTopRibTool* const tool = nuplet->GetTool();
  if (VyrIsMissing({tool->GetCreationBody()})) return;
  const VyrTopRibSupport* const supp = nuplet->GetSupp(support);
  auto* face = VyrAs<VyrFace>(contact.GetBaseCell());
  if (!face) face = GetFaceOfParallel(*nuplet);
  // The wanted sense is opposite to the given side, corrected by the support's orientation: side 1
  // with orientation 1 looks for sense -1.
  const LinkEdgeSearch search(direction, vertex, -side * supp->GetOrientation());

  VyrEdge* arrival = nullptr;
  // Only a track confused with its support can have arrived along an edge.
  if (supp->GetSolType() & VyrTopRibSupport::kConfused) {
    arrival = FindEdgeOfArrival(contact, face, vertex, search, edge);
  }

  // The faces on which the rib may go on
  VyrFace* faces[2] = {};
  VyrFace* const oldFace = supp->GetOldSuppCell();
  auto* const shell = VyrAs<VyrShell>(tool->GetSupportDomain(support));
  VyrBody* const body = nuplet->GetSupportBody(support);
  int initialFactor = 1;
  if (arrival && shell && body) {
    VyrTopTools::GetBnddFacesOnShell(arrival, shell, body, faces, 2);
    if (oldFace && (faces[0] == oldFace || faces[1] == oldFace)) {
      // The old face is dropped and the other one moved to the front, because the loop below stops
      // at the first null entry.
      faces[0] = faces[0] == oldFace ? faces[1] : faces[0];
      faces[1] = nullptr;
    }
  } else if (face) {
    if (oldFace) {
      // Without an edge of arrival the search goes back to the old face, which is taken with the
      // opposite sense.
      face = oldFace;
      initialFactor = -1;
    }
    faces[0] = face;
  }

  VyrEdge* link = nullptr;
  VyrFace* linkFace = nullptr;
  int matches = 0;
  for (VyrFace* const candidate : faces) {
    // Matches are counted over both faces together, so one edge in each face is already ambiguous.
    if (!candidate) break;
    int factor = initialFactor;
    if (!face) {
      if (arrival && arrival->GetSideInFace(candidate) == side) factor = -1;
    } else if (candidate != face) {
      // Here an arrival exists, since without one the only candidate is face itself. The
      // orientation is carried across that edge to the neighbouring face.
      factor = TopologicalBasic::GetGoodOrientation(face, candidate, arrival);
    }
    for (VyrEdge* const match : search.GetMatches(candidate, factor, arrival)) {
      if (++matches > 1) return;
      link = match;
      linkFace = candidate;
      orientation = factor;
    }
  }
  // An arrival along an excluded edge discards the link although it was found.
  if (!link || (excludedEdges && arrival && excludedEdges->Locate(arrival))) return;
  // Base, link and end vertex are set together and only now, so the contact never holds half of
  // the new link.
  contact.SetBaseCell(linkFace);
  contact.SetLinkCell(link);
  contact.SetEndVertex(vertex);
}

// ---- Supports

int FindSuppFromLinkCell(VyrTopRib* rib, int index, VyrCell* cell) {
  // Returns the first support with this link cell at either end. 0 means none, which is also the
  // answer for a null cell.
  if (VyrIsMissing({rib})) return 0;
  VyrTopRibNuplet* const nuplet = rib->GetNuplet(index);
  for (int i = 1; i <= nuplet->GetDimension(); ++i) {
    for (const int side : {-1, 1}) {
      if (cell && nuplet->GetContactLinkCell(side, i, VyrTopRibPropagationNormal) == cell) return i;
    }
  }
  return 0;
}

void GetAdjFacesOfEdgeSupport(VyrTopRibMacroTool* macroTool, VyrTopRibNuplet* nuplet, int support, VyrFace*& keptFace,
                              VyrFace*& otherFace, int* keptOrientation, int* otherOrientation) {
  // The outputs are cleared before any check, so an early return leaves null faces and zero
  // orientations.
  keptFace = otherFace = nullptr;
  if (keptOrientation) *keptOrientation = 0;
  if (otherOrientation) *otherOrientation = 0;
  if (VyrIsMissing({macroTool, nuplet})) return;
  const VyrTopRibSupport* const supp = nuplet->GetSupp(support);
  const auto* const edge = VyrAs<VyrEdge>(supp->GetSuppCell());
  if (!edge) throw QuillonInternalError(QuillonFault::BadState);
  int trackOrientation = 1;
  const auto* const track = VyrAs<VyrEdge>(nuplet->GetTrack(support, &trackOrientation));
  if (!track) {
    // From this level on a missing track just leaves the faces null; below it, it is an internal
    // error.
    if (VyrIsAtLevel(macroTool->GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_R20SP6)) return;
    throw QuillonInternalError(QuillonFault::BadState);
  }
  // Tells whether the rib runs along the edge or against it. With a sense of -1, a bumper of
  // orientation 1 on side 1 gives -1 and is the kept face if the side to keep is -1.
  const int sense = edge->GetGeometryOrientation() * track->GetGeometryOrientation() * trackOrientation;
  for (int k = 1; k <= supp->GetNumberOfBumpers(); ++k) {
    int orientation = 0;
    auto* const bumper = VyrAs<VyrFace>(supp->GetBumper(k, &orientation));
    // Bumpers that the edge does not bound are no neighbours and are left out.
    if (!bumper || !edge->IsBounding(bumper)) continue;
    const bool isKept = orientation * edge->GetSideInFace(bumper) * sense == macroTool->GetSideToKeep(support);
    (isKept ? keptFace : otherFace) = bumper;
    if (int* const place = isKept ? keptOrientation : otherOrientation) *place = orientation;
  }
}

// ---- Sharpness

namespace {
// What the rib goes over between two nuplets: the edge separating the two faces and the vertex at
// which the sharpness is evaluated.
struct Passage {
  VyrVertex* vertex = nullptr;
  VyrEdge* edge = nullptr;
  VyrFace* faces[2] = {};
  VyrMathVector tangent;  // of the rib, when it crosses the edge
};

// False when it cannot be told across what the rib passes.
bool FindPassage(VyrTopRibNuplet& nuplet1, VyrTopRibNuplet& nuplet2, int support1, int support2, VyrCell* link,
                 Passage& passage) {
  const VyrTopRibSupport* const supports[] = {nuplet1.GetSupp(support1), nuplet2.GetSupp(support2)};
  VyrCell* const cells[] = {supports[0]->GetSuppCell(), supports[1]->GetSuppCell()};
  if (VyrIsMissing({cells[0], cells[1]})) return false;
  for (int i = 0; i < 2; ++i) passage.faces[i] = VyrAs<VyrFace>(cells[i]);
  // Over an edge, that edge separates the supports directly. The tangent is needed only here, to
  // tell how aslant the rib crosses it.
  if (link->GetDimension() == 1) {
    passage.edge = VyrAs<VyrEdge>(link);
    passage.vertex = nuplet1.GetEndVertex(1, support1);
    nuplet1.EvalTangentOnNuplet(1, support1, passage.tangent);
  } else {
    passage.vertex = VyrAs<VyrVertex>(link);
    if (cells[0]->GetDimension() != cells[1]->GetDimension()) return VyrKronull(), false;
    // Edge supports have no face of their own, so the bumper that each of them covers stands in.
    for (int i = 0; i < 2 && cells[0]->GetDimension() == 1; ++i) {
      passage.faces[i] = VyrAs<VyrFace>(supports[i]->GetBumper(supports[i]->GetCoveredBumper()));
    }
    if (VyrIsMissing({passage.vertex, passage.faces[0], passage.faces[1]})) return false;
    VyrListPtrVyrCell common;
    passage.faces[0]->GetCommonCells(passage.faces[1], common);
    for (VyrCell* const cell : common) {
      auto* const edge = VyrAs<VyrEdge>(cell);
      if (!edge || !passage.vertex->IsBounding(edge)) continue;
      // A second common edge at the vertex makes it unclear which one is passed.
      if (passage.edge) return false;
      passage.edge = edge;
    }
  }
  return !VyrIsMissing({passage.vertex, passage.edge, passage.faces[0], passage.faces[1]});
}

// Angle between the faces as a rib meets it that crosses their edge aslant.
double RectifyAngle(const Passage& passage, const VyrCrvParam& at, double angle) {
  double incidence = passage.tangent.GetAngleTo(passage.edge->GetCurve()->EvalFirstDerivative(at));
  // Folds the angle to at most pi/2, so the direction of the edge curve does not matter.
  if (incidence > VyrPI / 2) incidence = VyrPI - incidence;
  const double along = std::tan(VyrPI / 2 - incidence), up = std::tan(angle);
  // A square crossing makes along 0 and leaves the angle unchanged. Crossing at 45 degrees makes
  // along 1, so 30 degrees between the faces become acos(sqrt(2 / 2.333)), about 22.2 degrees.
  const double ratio = std::sqrt((along * along + 1) / (up * up + along * along + 1));
  // The clamp keeps a rounding excess from taking acos out of its domain.
  const double rectified = std::acos(std::clamp(ratio, -1.0, 1.0));
  constexpr double kDegrees = 180 / VyrPI;
  VyrKroOutput::GetOut() << "RECTIFIED SHARPNESS ANGLE : " << angle * kDegrees << " degree becomes "
                         << rectified * kDegrees << " degree\n";
  return rectified;
}
}  // namespace

// The order of the nuplets matters: the first must end and the second start on the same link cell.
// False means that the sharpness could not be evaluated, not that the passage is smooth.
bool ComputeSharpnessBetweenNupletWithCommonLinkCell(VyrTopRibNuplet* nuplet1, VyrTopRibNuplet* nuplet2, int support1,
                                                     int support2, VyrTopSharpness& sharpness, double tolerance,
                                                     double* angle) {
  if (VyrIsMissing({nuplet1, nuplet2})) return false;
  VyrCell* const link = nuplet1->GetContactLinkCell(1, support1, VyrTopRibPropagationNormal);
  if (!link || link != nuplet2->GetContactLinkCell(-1, support2, VyrTopRibPropagationNormal)) return false;
  Passage passage;
  if (!FindPassage(*nuplet1, *nuplet2, support1, support2, link, passage)) return false;
  VyrCrvParam at;
  try {
    // The parameter of the vertex on the edge may not be found, and the error is then reported as
    // a plain false.
    TopologicalBasic::GetGeometryOn(passage.vertex, passage.edge, at);
  } catch (const VyrError&) {
    return false;
  }
  const VyrTopRibTool* const tool = nuplet1->GetTool();
  VyrTopRibMacroTool* const macroTool = tool->GetMacroTool();
  if (!macroTool || !VyrAs<VyrShell>(tool->GetSupportDomain(support1))) return false;

  VyrSoftwareConfiguration* const configuration = macroTool->GetSoftwareConfiguration();
  VyrTopData data(configuration);
  double measured = passage.edge->EvalSharpness(&data, at, passage.faces[0], passage.faces[1], &sharpness);
  if (angle) {
    // Rectifying makes sense only for a rib crossing an edge with a known tangent, and only below
    // 45 degrees; at a vertex the measured angle is kept.
    const bool isAslant = link->GetDimension() == 1 && passage.tangent.SquareNorm() > 0 && measured < VyrPI / 4;
    if (isAslant && VyrIsAtLevel(configuration, VyrKroVersionLevel_Filllet_IgnoreSharpEdgeEnhancedSwitch)) {
      measured = RectifyAngle(passage, at, measured);
    }
    *angle = measured;
  }
  // Only a value of 1 is changed. With a tolerance of 0.01, an angle of 0.008 turns it into 2 and
  // 0.02 leaves it.
  if (sharpness.sharpness == 1 && std::abs(measured) <= tolerance) sharpness.sharpness = 2;
  return true;
}
