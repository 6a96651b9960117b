// Exits, nuplets and cutting edges that the ribs of one operation leave in their macro tool.
#include "TopoUtilitiesForLight.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroFormol.h"
#include "VyrKroOutput.h"
#include "VyrMacroPoint.h"
#include "VyrParting.h"
#include "VyrSupContact.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

// ---- Exit nuplets

VyrTopRibNuplet* VyrTopRibMacroTool::GetExitNuplet(int i, VyrTopRib** rib) const {
  const RibExits::Exit exit = exits_.Get(i);
  if (rib) *rib = exit.rib;
  if (!exit.nuplet) VyrKronull();
  return exit.nuplet;
}

void VyrTopRibMacroTool::ClearExitNuplet() {
  exits_.RemoveAll();
}

void VyrTopRibMacroTool::ClearExitNupletsFromRibbon(int ribNumber) {
  // Zero and negative rib numbers do nothing; removing all exits is left to ClearExitNuplet.
  if (ribNumber > 0) exits_.RemoveOfRib(ribNumber);
}

void VyrTopRibMacroTool::RemoveExitNuplet(VyrTopRibNuplet* nuplet) {
  if (!VyrIsMissing({nuplet})) exits_.Remove(nuplet);
}

// ---- Exit contacts

namespace {
// Gives the first point of the vertex's macro point, on which the distance check relies. A vertex
// without a macro point, or a macro point without a first point, is written to the output and then
// raised as an error.
VyrPoint& GetFirstPoint(const VyrVertex& vertex) {
  const auto* const macroPoint = dynamic_cast<const VyrMacroPoint*>(vertex.GetGeometry());
  const char* const fault = !macroPoint                ? "SetExitContact : Pas de MacroPoint associe"
                            : !macroPoint->GetPoint(1) ? "SetExitContact : pas de Point dans le MacroPoint"
                                                       : nullptr;
  if (!fault) return *macroPoint->GetPoint(1);
  VyrKroOutput::GetOut() << fault << "\n";
  throw QuillonInternalError(QuillonFault::Inconsistent);
}
}  // namespace

// Tells of an exit whose two contacts lie apart. It is kept all the same: the caller's lists hold it too.
void VyrTopRibMacroTool::CheckExitContact(const VyrSupContact* contacts) const {
  VyrVertex* const vertex1 = contacts[0].GetEndVertex();
  VyrVertex* const vertex2 = contacts[1].GetEndVertex();
  if (VyrIsMissing({vertex1, vertex2})) return;
  const double distance = GetFirstPoint(*vertex1).GetMathPoint().DistanceTo(GetFirstPoint(*vertex2).GetMathPoint());
  // If a gap cannot be computed and stays at -1, it lowers the sum, so the exit is more readily
  // reported as lying outside the gaps.
  double gap1 = -1.0, gap2 = -1.0;
  ComputeGapOnVertex(configuration_.get(), vertex1, nullptr, gap1, nullptr, nullptr);
  ComputeGapOnVertex(configuration_.get(), vertex2, nullptr, gap2, nullptr, nullptr);
  const double resolution = GetCreationBody()->GetFactory()->GetResolution();
  const bool isOutsideGaps = distance > gap1 + gap2;
  // With a resolution of 0.001, a distance up to 0.1 is not reported. Beyond that a message
  // appears, and the word for refusal is added only above 2 and when the distance also exceeds the
  // sum of the gaps. At 0.5 with gaps adding up to 0.3, the exit is reported as outside but not as
  // refused.
  const bool isRefused = isOutsideGaps && distance > 2000 * resolution;
  if (distance <= 100 * resolution) return;
  VyrKroOutput::GetOut() << (isOutsideGaps ? "SetExitContact : exit foireuse avec dist = "
                                           : "SetExitContact : exit avec dist = ")
                         << distance << (isRefused ? " refusee\n" : "\n") << "SetExitContact : dist1 = " << gap1
                         << " et dist2 = " << gap2 << "\n";
}

void VyrTopRibMacroTool::SetExitContact(VyrSupContact* contacts) {
  if (VyrIsMissing({contacts})) return;
  // The check runs from the first version level on. Once the second level is reached as well, it
  // runs only if trace option 0 is on.
  const bool isChecked = VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Fillet_R16SP5) &&
                         (!VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Fillet_R19SP4) || GetTraceOption(0));
  if (isChecked) CheckExitContact(contacts);
  // The list owns the contacts from here on, until they are cleared or released. A null pointer
  // has been turned away above and adds no entry.
  exitContacts_.emplace_back(contacts);
}

VyrSupContact* VyrTopRibMacroTool::GetExitContact(int i) const {
  if (i >= 1 && i <= GetNbExitContact()) return exitContacts_[i - 1].get();
  VyrKronull();
  return nullptr;
}

void VyrTopRibMacroTool::ClearExitContact(int i) {
  // Zero stands for all contacts. Removing a single one moves the later ones down: once contact 2
  // of 3 is gone, the former third is number 2. Numbers outside the list do nothing.
  if (i == 0) exitContacts_.clear();
  if (i >= 1 && i <= GetNbExitContact()) exitContacts_.erase(exitContacts_.begin() + (i - 1));
}

void VyrTopRibMacroTool::ReleaseExitContact(int i) {
  for (int k = 1; k <= GetNbExitContact(); ++k) {
    // Ownership is given up before the entries are erased, since ClearExitContact would otherwise
    // delete contacts that the caller goes on using. As there, 0 means all of them.
    if (i == 0 || i == k) static_cast<void>(exitContacts_[k - 1].release());
  }
  ClearExitContact(i);
}

// ---- Linked and special nuplets

int VyrTopRibMacroTool::LinkNuplet(VyrTopRibNuplet* nuplet) {
  linkedNuplets_.Append(nuplet);
  // The new size is the link number that UnLinkNuplet expects. Unlinking blanks a slot without
  // removing it, so numbers given out earlier remain valid.
  return linkedNuplets_.Size();
}

VyrTopRibNuplet* VyrTopRibMacroTool::UnLinkNuplet(int link) {
  if (link < 1 || link > linkedNuplets_.Size()) throw QuillonInternalError(QuillonFault::BadPosition);
  // The nuplet passes to the caller, who has to delete it or link it again. Unlinking the same
  // number twice gives null the second time.
  return std::exchange(linkedNuplets_[link], nullptr);
}

int VyrTopRibMacroTool::GetNbSpecialNuplet() {
  return static_cast<int>(specialNuplets_.size());
}

void VyrTopRibMacroTool::SetSpecialNuplet(VyrTopRibNuplet* nuplet, int* triple, int value) {
  // Without a triple nothing is stored and the nuplet still belongs to the caller. Otherwise this
  // tool takes ownership of it, and the three numbers are copied.
  if (VyrIsMissing({triple})) return;
  specialNuplets_.push_back({std::unique_ptr<VyrTopRibNuplet>(nuplet), {triple[0], triple[1], triple[2]}, value});
}

VyrTopRibNuplet* VyrTopRibMacroTool::GetSpecialNuplet(int i, int* triple, int* value) {
  if (i < 1 || i > GetNbSpecialNuplet() || !triple) {
    VyrKronull();
    return nullptr;
  }
  const SpecialNuplet& special = specialNuplets_[i - 1];
  std::copy(special.triple.begin(), special.triple.end(), triple);
  if (value) *value = special.value;
  // The nuplet stays owned by this tool, so the caller must not delete it. On a bad number or a
  // missing triple the outputs are not touched.
  return special.nuplet.get();
}

void VyrTopRibMacroTool::RemoveSpecialNuplet(int first, int last) {
  // The range is cut down to what exists: 0 to 99 with three entries means 1 to 3. A range that is
  // empty after that does nothing.
  first = std::max(first, 1);
  last = std::min(last, GetNbSpecialNuplet());
  if (first > last) return;
  const auto from = specialNuplets_.begin() + (first - 1), to = specialNuplets_.begin() + last;
  // The entries go but the nuplets live on, so whoever removes them must already hold the
  // pointers. This differs from the destructor, which destroys the special nuplets still listed.
  for (auto special = from; special != to; ++special) static_cast<void>(special->nuplet.release());
  specialNuplets_.erase(from, to);
}

// ---- Switch ribbons, junction link cells

void VyrTopRibMacroTool::SetSwitchRibbon(VyrTopRib* rib, int side) {
  // A rib is listed once, and the side given first stays even if the rib comes again with another.
  if (rib && !IsASwitchRibbon(rib)) switchRibbons_.push_back({rib, side});
}

VyrTopRib* VyrTopRibMacroTool::GetSwitchRibbon(int i, int* side) const {
  if (i < 1 || i > GetNbSwitchRibbons()) return nullptr;
  if (side) *side = switchRibbons_[i - 1].side;
  return switchRibbons_[i - 1].rib;
}

bool VyrTopRibMacroTool::IsASwitchRibbon(VyrTopRib* rib) const {
  return rib && std::any_of(switchRibbons_.begin(), switchRibbons_.end(),
                            [&](const SwitchRibbon& known) { return known.rib == rib; });
}

void VyrTopRibMacroTool::SetJunctionLinkCell(VyrCell* cell) {
  // A null cell never reaches the list, because IsJunctionLinkCell throws on it.
  if (!IsJunctionLinkCell(cell)) junctionLinkCells_.Append(cell);
}

bool VyrTopRibMacroTool::IsJunctionLinkCell(VyrCell* cell) const {
  if (!cell) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  return junctionLinkCells_.Locate(cell);
}

// ---- Cutting edges

void VyrTopRibMacroTool::SetSplittingEdge(bool copy, VyrListPtrVyrFace*& faces, VyrRawCollPV*& edgeLists,
                                          VyrRawCollPV*& sideLists, VyrRawCollPV*& flagLists) {
  // With copy set, the caller keeps its containers. Otherwise they are taken over, and the
  // caller's pointers are set to null so that the same containers do not end up with two owners.
  const FaceCuttings::Containers given{faces, edgeLists, sideLists, flagLists};
  if (copy) return cuttings_.Copy(given);
  cuttings_.TakeOver(given);
  faces = nullptr;
  edgeLists = sideLists = flagLists = nullptr;
}

void VyrTopRibMacroTool::ReleaseSplittingEdge(VyrListPtrVyrFace*& faces, VyrRawCollPV*& edgeLists,
                                              VyrRawCollPV*& sideLists, VyrRawCollPV*& flagLists) {
  // The reverse of taking over: the containers go back to the caller, who can dispose of them with
  // ClearSplittingEdge.
  const FaceCuttings::Containers released = cuttings_.Release();
  faces = released.faces;
  edgeLists = released.edges;
  sideLists = released.sides;
  flagLists = released.flags;
}

void VyrTopRibMacroTool::ClearSplittingEdge(VyrListPtrVyrFace* faces, VyrRawCollPV* edgeLists, VyrRawCollPV* sideLists,
                                            VyrRawCollPV* flagLists) {
  FaceCuttings::Delete({faces, edgeLists, sideLists, flagLists});
}

VyrListPtrVyrEdge VyrTopRibMacroTool::GetPartingEdges(VyrFace* face) const {
  VyrListPtrVyrEdge edges;
  if (parting_) parting_->GetCuttingEdges(face, edges);
  return edges;
}

int VyrTopRibMacroTool::GetNbCuttingEdges(VyrFace* face) const {
  VyrListPtrVyrEdge* edges = nullptr;
  // A face that has an explicit entry without an edge list counts as 0, and the parting is not
  // asked. With no entry at all, only the parting's edges count.
  if (cuttings_.Find(face, edges, nullptr, nullptr) && VyrIsMissing({edges})) return 0;
  return (edges ? edges->Size() : 0) + GetPartingEdges(face).Size();
}

// Numbers the edges of a face as GetNbCuttingEdges counts them: explicit ones first, then those of
// the parting. The number is expected to lie within that count.
VyrEdge* VyrTopRibMacroTool::GetCuttingEdge(VyrFace* face, int i, short* side, unsigned char* flag) const {
  if (side) *side = 2;
  if (flag) *flag = 0;
  VyrListPtrVyrEdge* edges = nullptr;
  VyrRawCollint *sides = nullptr, *flags = nullptr;
  if (cuttings_.Find(face, edges, &sides, &flags) && VyrIsMissing({edges, sides, flags})) return nullptr;
  const int count = edges ? edges->Size() : 0;
  if (i < 1) return nullptr;
  // With two explicit edges, number 4 is the second edge of the parting. Such an edge has no
  // stored side or flag, so the defaults 2 and 0 set above remain.
  if (i > count) return GetPartingEdges(face)[i - count];
  if (side) *side = static_cast<short>((*sides)[i]);
  if (flag) *flag = static_cast<unsigned char>((*flags)[i]);
  return (*edges)[i];
}

bool VyrTopRibMacroTool::IsACuttingEdge(VyrFace* face, VyrEdge* edge, short& side) const {
  VyrListPtrVyrEdge* edges = nullptr;
  VyrRawCollint* sides = nullptr;
  // An explicit entry for the face hides the parting: if the edge is not in it, the answer is no,
  // even for an edge that the parting cuts. The side is written only when the edge is found, so
  // callers need to set it beforehand.
  if (cuttings_.Find(face, edges, &sides, nullptr)) {
    if (VyrIsMissing({edges, sides})) return false;
    const int i = edges->Locate(edge);
    if (i) side = static_cast<short>((*sides)[i]);
    return i != 0;
  }
  if (!GetPartingEdges(face).Locate(edge)) return false;
  // The parting stores no side for its edges, hence the neutral value, which
  // CalculateGoodOrientation treats as a case of its own.
  side = 2;
  return true;
}

bool VyrTopRibMacroTool::IsTouchingParting(VyrVertex* vertex, VyrFace* face) {
  if (!vertex || !face) throw QuillonInternalError(QuillonFault::Inconsistent);
  if (!parting_) return false;
  // The parting's own edges: explicit ones, which may hide them, say nothing about it.
  const VyrListPtrVyrCell partingEdges = GetPartingEdges(face);
  VyrListPtrVyrCell bounded;
  vertex->GetBoundedCells(GetCreationBody(), bounded);
  // The vertex touches the parting when at least one of the cells it bounds in the creation body
  // is a parting edge of this face.
  return std::any_of(bounded.begin(), bounded.end(), [&](VyrCell* cell) { return partingEdges.Locate(cell) != 0; });
}
