/*
 * Keeps what is needed to carry a rib from one nuplet to the next: the previous nuplet, the
 * contacts at the start and at the exits, and quality flags for each contact. Contact number 0
 * stands for the start and numbers from 1 for the exits, and this numbering is shared by the
 * contacts, the qualities and the parameter table. GetContacts takes stored contacts first and
 * otherwise asks a neighbouring nuplet, through BuildContacts and FitContact. Exits stored here
 * hide those of the macro tool. Clear drops the stored contacts and qualities before another start
 * is set. Questions about supports and cutting edges go to the macro tool, with a neutral answer
 * when there is none.
 */
#include "VyrTopRibTool.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrMacroPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSupContact.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrVertexIterator.h"
#include "VyrXParam.h"

VyrTopRibTool::VyrTopRibTool(VyrTopRibMacroTool* macroTool, VyrBody* creationBody, VyrListPtrVyrBody& supportBodies,
                             const VyrListPtrVyrDomain& supportDomains)
    : creationBody_(creationBody),
      supportBodies_(supportBodies),
      supportDomains_(supportDomains),
      macroTool_(macroTool) {
  if (!macroTool_) return;
  SetMasterOperator(macroTool_);
  // Two flags for each support, so 2 rolling and 1 guide support give 6. Without a macro tool the
  // list is left alone by the return above.
  supportFlags_.Size(2 * (macroTool_->GetNbRollingSupp() + macroTool_->GetNbGuideSupp()));
}

VyrTopRibTool::~VyrTopRibTool() = default;

// Forgets the previous nuplet, the contacts and their qualities, after which SetInitContact may be
// called again. The support flags and the table of contact parameters are not reset here.
void VyrTopRibTool::Clear() {
  prevNuplet_ = nullptr;
  initContacts_.reset();
  initDirections_.reset();
  exitContacts_.clear();
  qualities_.RemoveAll();
  // -1 marks the count as unknown, so that GetNbExitContact works it out anew.
  exitContactCount_ = -1;
  ClearVertexIterator();
  // Only the entries in use are emptied, so the count must be reset after the loop and not before.
  for (std::size_t i = 0; i < commonCellsCount_; ++i) commonCells_[i].cell1 = commonCells_[i].cell2 = nullptr;
  commonCellsCount_ = 0;
}

// ---- Bodies and supports

VyrBody* VyrTopRibTool::GetCreationBody() const {
  // The result of the check is not used, so a missing body still comes back as null and the caller
  // has to expect it. The next two getters do the same.
  VyrIsMissing({creationBody_});
  return creationBody_;
}

VyrTopRibMacroTool* VyrTopRibTool::GetMacroTool() const {
  VyrIsMissing({macroTool_});
  return macroTool_;
}

VyrDomain* VyrTopRibTool::GetSupportDomain(int i) const {
  VyrDomain* const domain = supportDomains_[i];
  VyrIsMissing({domain});
  return domain;
}

void VyrTopRibTool::UpdateWithNewBody(VyrBody* oldBody, VyrBody* newBody) {
  // A tool that works in some other body is left as it is.
  if (creationBody_ == oldBody) creationBody_ = newBody;
}

// Without a macro tool the counts and positions here are 0, so loops over the supports simply do
// not run.
int VyrTopRibTool::GetNbRollingSupp() {
  return macroTool_ ? macroTool_->GetNbRollingSupp() : 0;
}
int VyrTopRibTool::GetNbGuideSupp() {
  return macroTool_ ? macroTool_->GetNbGuideSupp() : 0;
}
int VyrTopRibTool::GetNbSupports() {
  return GetNbGuideSupp() + GetNbRollingSupp();
}
int VyrTopRibTool::GetPosRolling(int i) {
  return macroTool_ ? macroTool_->GetPosRolling(i) : 0;
}
int VyrTopRibTool::GetPosGuide(int i) {
  return macroTool_ ? macroTool_->GetPosGuide(i) : 0;
}

// ---- Nuplets

VyrTopRibNuplet* VyrTopRibTool::CreateNuplet(VyrTopRibSupport** supports, int count) {
  VyrTopRibNuplet* const nuplet = CreateEmptyNuplet();
  if (VyrIsMissing({nuplet})) return nullptr;
  nuplet->SetMasterOperator(this);
  // The array counts from 0 and the nuplet from 1. Every entry up to the count is dereferenced and
  // must not be null.
  for (int i = 1; i <= count; ++i) nuplet->SetSupport(i, *supports[i - 1]);
  return nuplet;
}

VyrTopRibNuplet* VyrTopRibTool::CloneNuplet(VyrTopRibNuplet* nuplet) {
  VyrTopRibNuplet* const clone = CreateEmptyNuplet();
  if (VyrIsMissing({clone})) return nullptr;
  // The clone starts empty, so both the contents and the outputs have to be carried over.
  clone->DuplicateContents(nuplet);
  clone->DuplicateOutputs(nuplet);
  return clone;
}

VyrTopRibNupletCand* VyrTopRibTool::CreateNupletCand(int direction, VyrTopRibNuplet* nuplet) {
  return new VyrTopRibNupletCand(direction, nuplet);
}

void VyrTopRibTool::SetPrevNuplet(VyrTopRibNuplet* nuplet) {
  prevNuplet_ = nuplet;
}

VyrTopRibNupletCand* VyrTopRibTool::GetCandidates(int direction) {
  return prevNuplet_ ? prevNuplet_->GetNupletCand(direction) : nullptr;
}

namespace {
// Two supports match on the same cell with the same orientation, or on different cells that share
// one geometry and face the same way on it. For the latter, orientation is multiplied by the
// cell's sense: 1 with sense 1 and -1 with sense -1 both give 1 and match. A missing cell or
// geometry never matches.
bool AreSameForSolution(const VyrTopRibSupport& a, const VyrTopRibSupport& b) {
  VyrCell* const cellA = a.GetSuppCell();
  VyrCell* const cellB = b.GetSuppCell();
  if (!cellA || !cellB) return false;
  if (cellA == cellB) return a.GetOrientation() == b.GetOrientation();
  short senseA = 1, senseB = 1;
  const VyrGeometry* const geometry = cellA->GetGeometry(&senseA);
  return geometry && geometry == cellB->GetGeometry(&senseB) &&
         a.GetOrientation() * senseA == b.GetOrientation() * senseB;
}
}  // namespace

// Offers the previous solution again if it is not locked and every support of the previous nuplet
// matches the one at the same place. A null nuplet skips the comparison. The loop runs to the
// previous nuplet's dimension, so the given one needs at least as many supports.
VyrTopRibGeoNuplet* VyrTopRibTool::ReUsePrevSol(VyrTopRibNuplet* nuplet) {
  if (!prevNuplet_ || prevNuplet_->IsSolLocked()) return nullptr;
  VyrTopRibGeoNuplet* const solution = prevNuplet_->GetGeoNuplet();
  for (int i = 1; nuplet && i <= prevNuplet_->GetDimension(); ++i) {
    if (!AreSameForSolution(*prevNuplet_->GetSupp(i), *nuplet->GetSupp(i))) return nullptr;
  }
  return solution;
}

// ---- Contacts

int VyrTopRibTool::SetInitContact(std::unique_ptr<VyrSupContact[]> contacts,
                                  std::unique_ptr<VyrMathDirection[]> directions) {
  if (!contacts) ThrowInternalError();
  // The start can be set once only; Clear has to come before another one. The directions may be
  // null, the contacts may not.
  if (initContacts_) throw QuillonInternalError(QuillonFault::Inconsistent);
  initContacts_ = std::move(contacts);
  initDirections_ = std::move(directions);
  // 0 is the number by which GetContacts knows the initial contact.
  return 0;
}

// The tool keeps ownership of both arrays, so the pointers hold only until Clear.
VyrSupContact* VyrTopRibTool::GetInitContact(VyrMathDirection** directions) const {
  if (directions) *directions = initDirections_.get();
  return initContacts_.get();
}

int* VyrTopRibTool::GetSupportFlag(int support, int which) {
  // Supports count from 1, and so does the list. For support 2, flag 0 is at 2 * 2 - 1 + 0 = 3 and
  // flag 1 at 4. With 4 flags in all, support 3 is refused because 6 exceeds 4.
  if (support >= 1 && 2 * support <= supportFlags_.Size()) return &supportFlags_[2 * support - 1 + which];
  VyrKronull();
  return nullptr;
}

void VyrTopRibTool::SetInitContactIsOut(int support, bool out) {
  if (int* const flag = GetSupportFlag(support, 0)) {
    *flag = out;
    // Any new statement about the contact withdraws the UV switch, so SetNeedUVSwitch has to be
    // called after this method to last.
    SetNeedUVSwitch(support, false);
  }
}
bool VyrTopRibTool::GetInitContactIsOut(int support) const {
  // The cast lets reading and writing share one lookup; nothing is changed here. An unknown
  // support reads as false.
  const int* const flag = const_cast<VyrTopRibTool*>(this)->GetSupportFlag(support, 0);
  return flag && *flag;
}
void VyrTopRibTool::SetNeedUVSwitch(int support, bool need) {
  if (int* const flag = GetSupportFlag(support, 1)) *flag = need;
}
bool VyrTopRibTool::GetNeedUVSwitch(int support) const {
  const int* const flag = const_cast<VyrTopRibTool*>(this)->GetSupportFlag(support, 1);
  return flag && *flag;
}

int VyrTopRibTool::SetExitContact(std::unique_ptr<VyrSupContact[]> contacts, bool valid) {
  if (!contacts) ThrowInternalError();
  // The first exit stored here also changes the meaning of the numbers from 1 on, as the macro
  // tool's exits are no longer consulted.
  exitContacts_.push_back(std::move(contacts));
  // The count may have been kept before this exit was added.
  exitContactCount_ = -1;
  // The size after adding is the new exit's number, since exits count from 1.
  const int exit = static_cast<int>(exitContacts_.size());
  if (!valid) UpdateQuality(exit, kBadStatus);
  return exit;
}

int VyrTopRibTool::GetNbExitContact() {
  // A count once taken is kept until SetExitContact or Clear, so exits that the macro tool gains
  // in between are not seen.
  if (exitContactCount_ != -1) return exitContactCount_;
  if (!exitContacts_.empty()) {
    exitContactCount_ = static_cast<int>(exitContacts_.size());
  } else {
    // Exit nuplets are numbered first and exit contacts after them: 2 nuplets and 1 contact make
    // 3, with the contact as number 3.
    exitContactCount_ = macroTool_ ? macroTool_->GetNbExitNuplet() + macroTool_->GetNbExitContact() : 0;
  }
  return exitContactCount_;
}

void VyrTopRibTool::CopyContacts(const VyrSupContact* from, VyrTopRibNuplet* nuplet, VyrSupContact* contacts) const {
  // Both arrays must hold as many contacts as the nuplet has supports.
  std::copy_n(from, nuplet->GetDimension(), contacts);
}

// Fills one contact for each support of the nuplet, for the start if the number is below 1 and for
// an exit otherwise. The flag tells whether they came from a neighbouring nuplet; it is already
// set when fitting them then fails.
bool VyrTopRibTool::GetContacts(int contact, int direction, VyrTopRibNuplet* nuplet, VyrSupContact* contacts,
                                unsigned char* fromNuplet) {
  if (fromNuplet) *fromNuplet = false;
  if (VyrIsMissing({nuplet})) return false;
  VyrTopRibNuplet* neighbour = nullptr;
  if (contact >= 1) {
    if (!exitContacts_.empty()) {
      if (contact > static_cast<int>(exitContacts_.size())) return VyrKronull(), false;
      // The tool's own exits are handed out as stored, without being fitted to the supports.
      CopyContacts(exitContacts_[contact - 1].get(), nuplet, contacts);
      return true;
    }
    if (!macroTool_) return false;
    const int exitNuplets = macroTool_->GetNbExitNuplet();
    if (contact > exitNuplets) {
      // Takes off the exit nuplets, which are numbered first: with 2 of them, contact 3 is the
      // macro tool's exit contact 1.
      const VyrSupContact* const exit = macroTool_->GetExitContact(contact - exitNuplets);
      if (VyrIsMissing({exit})) return false;
      CopyContacts(exit, nuplet, contacts);
      // With no neighbour given, BuildContacts only fits the contacts just copied, and the side
      // has no effect.
      return BuildContacts(nullptr, nuplet, -direction, contacts);
    }
    neighbour = macroTool_->GetExitNuplet(contact);
    // An exit nuplet is met from its other side, so it is asked for its contacts in the opposite
    // direction.
    direction = -direction;
  } else {
    // Contacts set for the start take precedence over those of the previous nuplet.
    if (initContacts_) {
      CopyContacts(initContacts_.get(), nuplet, contacts);
      return BuildContacts(nullptr, nuplet, 1, contacts);
    }
    if (!prevNuplet_) return false;
    neighbour = prevNuplet_;
  }
  if (fromNuplet) *fromNuplet = true;
  return BuildContacts(neighbour, nuplet, direction, contacts);
}

bool VyrTopRibTool::BuildContacts(VyrTopRibNuplet* prevNuplet, VyrTopRibNuplet* nuplet, int side,
                                  VyrSupContact* contacts) {
  if (VyrIsMissing({nuplet})) return false;
  const int count = nuplet->GetDimension();
  // Contacts are matched support by support, which makes sense only between nuplets of equal
  // dimension.
  if (prevNuplet && prevNuplet->GetDimension() != count) throw QuillonInternalError(QuillonFault::Inconsistent);
  for (int i = 1; i <= count; ++i) {
    VyrSupContact& contact = contacts[i - 1];
    if (prevNuplet) prevNuplet->GetSupContact(side, VyrTopRibPropagationNormal, i, &contact);
    // Stops at the first support that does not fit. The contacts before it have been changed
    // already, so the array is of no use after false.
    if (!FitContact(nuplet->GetSupp(i), contact)) return false;
  }
  return true;
}

// A contact with a neighbour of the support cell goes over to what both have in common.
bool VyrTopRibTool::FitContact(VyrTopRibSupport* support, VyrSupContact& contact) const {
  VyrCell* const cell = support->GetSuppCell();
  if (!cell) return false;
  if (contact.GetBaseCell() == cell) return true;
  // Only a contact of these types has a link through which it could reach the support cell; others
  // on a foreign cell do not fit.
  if (!(contact.GetContactType() & (8 | VyrSupContact::kOnLink))) return false;
  VyrCell* link = contact.GetLinkCell();
  // Nothing needs changing if there is no link, or if the link is the support cell or bounds it.
  if (!link || link == cell || link->IsBounding(cell)) return true;
  if (VyrIsMissing({creationBody_})) return false;

  VyrListPtrVyrCell carriers;
  VyrTopologicalOperator::GetAllCellSupports(link, carriers);
  // A vertex has no curve on which PutOnEdge could look up a place, so the track cell takes over
  // as the link if there is one.
  if (link->GetDimension() == 0 && contact.GetTrackCell()) {
    link = contact.GetTrackCell();
    VyrTopologicalOperator::GetAllCellSupports(link, carriers);
  }
  VyrCell* const equivalent = support->ReadEquivalentSuppCell();
  // If the support cell or its equivalent itself carries the link, the contact fits as it stands.
  if (carriers.Locate(cell) || (equivalent && carriers.Locate(equivalent))) return true;
  const auto found = std::find_if(carriers.begin(), carriers.end(),
                                  [&](const VyrCell* carrier) { return carrier && carrier->IsBounding(cell); });
  if (found == carriers.end()) return false;
  VyrEdge* const edge = ConvertToEdge(*found);
  // The link cell is replaced only after the vertex has its point, so a failure leaves the contact
  // on its old link.
  if (edge && !PutOnEdge(contact, link, edge)) return false;
  contact.SetLinkCell(*found);
  return true;
}

// Gives the end vertex a point on the edge's curve, at the place that it has on the link's.
bool VyrTopRibTool::PutOnEdge(VyrSupContact& contact, VyrCell* link, VyrEdge* edge) const {
  VyrVertex* const vertex = contact.GetEndVertex();
  VyrEdgeCurve* const curve = edge->GetCurve();
  if (VyrIsMissing({vertex, curve})) return false;
  const VyrMacroPoint* const places = ConvertToMacroPoint(vertex->GetPoint());
  if (VyrIsMissing({places})) return false;
  // The vertex may already have its place on this curve, and a second point would add nothing.
  if (places->GetPointOn(curve)) return true;
  const VyrEdge* const linkEdge = ConvertToEdge(link);
  if (!linkEdge || !linkEdge->GetCurve()) return false;
  // The place is known on the link's curve and is expressed as a parameter on the edge's curve. If
  // either step fails, the vertex is left untouched.
  const VyrPoint* const known = places->GetPointOn(linkEdge->GetCurve());
  VyrCrvParam at;
  if (!known || !known->GetCrvParamOn(curve, at)) return false;
  // The creation body is used without a test, as FitContact has made sure of it before calling.
  vertex->JoinPoint(creationBody_->GetFactory()->CreatePointOnEdgeCurve(curve, curve, at));
  return true;
}

VyrXParam* VyrTopRibTool::GetContactXParam(int contact, int support) {
  if (VyrIsMissing({macroTool_})) return nullptr;
  // One row for the start and one for each exit, so 2 exits need rows 0 to 2. Rows are added when
  // the number of exits grows and not taken away when it falls.
  const std::size_t needed = GetNbExitContact() + 1;
  if (needed > contactParams_.size()) {
    // Older models forget what they knew when the table grows.
    if (!VyrIsAtLevel(macroTool_->GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_R20SP2)) {
      for (std::vector<VyrXParam>& row : contactParams_) std::fill(row.begin(), row.end(), VyrXParam());
    }
    while (contactParams_.size() < needed) contactParams_.emplace_back(macroTool_->GetNbSupports());
  }
  // Contacts count from 0 and supports from 1, hence the different bounds and the - 1 on the
  // support alone.
  const bool isKnown = contact >= 0 && contact < static_cast<int>(contactParams_.size()) && support >= 1 &&
                       support <= static_cast<int>(contactParams_[contact].size());
  if (isKnown) return &contactParams_[contact][support - 1];
  VyrKronull();
  return nullptr;
}

// Replaces a vertex wherever this tool can reach it: in the macro tool's exit nuplets, the
// previous nuplet and the stored contacts. Leaving one out would let later contacts refer to the
// old vertex.
void VyrTopRibTool::UpdateExit(VyrVertex* oldVertex, VyrVertex* newVertex, int supportCount) {
  if (oldVertex == newVertex) return;
  for (int i = 1; macroTool_ && i <= macroTool_->GetNbExitNuplet(); ++i) {
    if (VyrTopRibNuplet* const exit = macroTool_->GetExitNuplet(i)) exit->UpdateEndVertex(oldVertex, newVertex);
  }
  if (prevNuplet_) prevNuplet_->UpdateEndVertex(oldVertex, newVertex);
  const auto swap = [&](VyrSupContact* contacts) {
    // The count comes from the caller and must not exceed the length of any stored array.
    for (int i = 0; contacts && i < supportCount; ++i) contacts[i].SwapCell(oldVertex, newVertex);
  };
  for (const auto& contacts : exitContacts_) swap(contacts.get());
  swap(initContacts_.get());
}

// ---- Quality

int VyrTopRibTool::GetQuality(int contact) const {
  // The list counts from 1 and contacts from 0, so the start is at position 1.
  return qualities_[contact + 1];
}

void VyrTopRibTool::UpdateQuality(int contact, int bits) {
  if (contact < 0) return VyrKronull();
  // Contact 3 is at position 4, so the list must have at least 4 entries.
  if (qualities_.Size() <= contact) qualities_.Size(contact + 1);
  // Bits are only ever added. To take one back, the qualities have to be dropped through Clear.
  qualities_[contact + 1] |= bits;
}

// False does not withdraw an earlier true; it just records nothing. The same holds for the next
// two setters.
void VyrTopRibTool::SetTopQuality(int contact, bool ok) {
  if (ok) UpdateQuality(contact, kTopological);
}
void VyrTopRibTool::SetMathQuality(int contact, bool ok) {
  if (ok) UpdateQuality(contact, kMathematical);
}
void VyrTopRibTool::SetSingular(int contact, bool yes) {
  if (yes) UpdateQuality(contact, kSingular);
}
void VyrTopRibTool::SetStatus(int contact, bool ok) {
  // Stored the other way round: a good status leaves no trace, so a contact counts as good until
  // something marks it bad.
  if (!ok) UpdateQuality(contact, kBadStatus);
}

void VyrTopRibTool::GetQuality(int contact, unsigned char& top, unsigned char& math, unsigned char& singular,
                               unsigned char& status) const {
  const int bits = GetQuality(contact);
  // The first three outputs hold the masked bit itself, so test them for nonzero and not for 1.
  // The status is inverted and is 0 or 1.
  top = bits & kTopological;
  math = bits & kMathematical;
  singular = bits & kSingular;
  status = !(bits & kBadStatus);
}

int VyrTopRibTool::GetNbNotValidMathContact() {
  const int exits = GetNbExitContact();
  int count = 0;
  // Counts the start along with the exits, but only if there is an exit at all. With 2 exits it
  // looks at contacts 0 to 2; if one is topological only, one is both and one is neither, the
  // result is 1.
  for (int i = 0; exits > 0 && i <= exits; ++i) {
    count += (GetQuality(i) & (kTopological | kMathematical)) == kTopological;
  }
  return count;
}

// ---- Asked of the macro tool

int VyrTopRibTool::AddExtrSurfAndLimits(VyrSurface* surface, VyrSurLimits& limits) {
  // 0 is also what the macro tool answers when saving is off, so callers cannot tell the two cases
  // apart.
  return VyrIsMissing({macroTool_}) ? 0 : macroTool_->AddExtrSurfAndLimits(surface, limits);
}
int VyrTopRibTool::GetCurrentRibDepthLevel() const {
  return VyrIsMissing({macroTool_}) ? 0 : macroTool_->GetCurrentRibDepthLevel();
}
void VyrTopRibTool::SetCurrentRibDepthLevel(int level) {
  if (!VyrIsMissing({macroTool_})) macroTool_->SetCurrentRibDepthLevel(level);
}
void VyrTopRibTool::SetNeedForUpdateTouchOnShells(bool needed) {
  // The macro tool passes this on to its operator and throws if it has none, so a macro tool alone
  // is not enough here.
  if (!VyrIsMissing({macroTool_})) macroTool_->SetNeedForUpdateTouchOnShells(needed);
}
bool VyrTopRibTool::IsUpdateTouchOnShellsNeeded() const {
  return !VyrIsMissing({macroTool_}) && macroTool_->IsUpdateTouchOnShellsNeeded();
}
bool VyrTopRibTool::QueryDoTouch() const {
  return !VyrIsMissing({macroTool_}) && macroTool_->QueryDoTouch();
}
int VyrTopRibTool::GetSideToKeep(int support) const {
  return macroTool_ ? macroTool_->GetSideToKeep(support) : 2;
}
int VyrTopRibTool::GetNbCuttingEdges(VyrFace* face) const {
  return macroTool_ ? macroTool_->GetNbCuttingEdges(face) : 0;
}
VyrEdge* VyrTopRibTool::GetCuttingEdge(VyrFace* face, int i, short* side, unsigned char* flag) const {
  // Both outputs are set beforehand, so they are defined even without a macro tool. The side 2 is
  // the same as GetSideToKeep gives in that case.
  if (side) *side = 2;
  if (flag) *flag = false;
  return macroTool_ ? macroTool_->GetCuttingEdge(face, i, side, flag) : nullptr;
}
bool VyrTopRibTool::IsACuttingEdge(VyrFace* face, VyrEdge* edge, short& side) const {
  // Without a macro tool the side is left as the caller set it, so read it only after true.
  return macroTool_ && macroTool_->IsACuttingEdge(face, edge, side);
}
bool VyrTopRibTool::IsGoodLinkCell(VyrCell* cell) const {
  // A null cell is an error of the caller, whereas a missing macro tool merely gives false.
  if (!cell) ThrowInternalError();
  return !VyrIsMissing({macroTool_}) && macroTool_->IsJunctionLinkCell(cell);
}
