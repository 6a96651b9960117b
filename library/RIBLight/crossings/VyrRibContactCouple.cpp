/*
 * Holds one contact on each of two ribs and compares such couples by ribs, nuplets, vertices and
 * distance. The comparisons of ribs and nuplets accept the two contacts in either order. When the
 * nuplets differ, confused circular tracks may still make two couples equal. A chosen couple is
 * finally inserted into parallel lists of contacts, ribs and indices, and registered as an exit
 * with the macro tool.
 */
#include "VyrRibContactCouple.h"

#include "VyrAs.h"
#include "VyrConfusionCrvCrv.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeCurveIterator.h"
#include "VyrErrors.h"
#include "VyrFilletSurface.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrMathCircle.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrVertex.h"

namespace {
VyrSoftwareConfiguration* GetConfiguration(const VyrRibContact& contact) {
  const VyrTopRibNuplet* const nuplet = contact.GetNuplet();
  const VyrTopRibMacroTool* const macroTool = nuplet ? nuplet->GetMacroTool() : nullptr;
  return macroTool ? macroTool->GetSoftwareConfiguration() : nullptr;
}

// A missing rib or contact gives a null contact, which the methods of the couple test for later.
// The support is fixed at 1.
std::unique_ptr<VyrRibContact> MakeContact(VyrTopRib* rib, const VyrSupContact* contact, int nupletIndex) {
  if (VyrIsMissing({rib, contact})) return nullptr;
  return std::make_unique<VyrRibContact>(rib, nupletIndex, *contact, 1);
}

std::unique_ptr<VyrRibContact> Copy(const std::unique_ptr<VyrRibContact>& contact) {
  return contact ? std::make_unique<VyrRibContact>(*contact) : nullptr;
}
}  // namespace

// The couple takes ownership of both pointers, so they have to come from new and belong to nobody
// else.
VyrRibContactCouple::VyrRibContactCouple(VyrRibContact* contact1, VyrRibContact* contact2)
    : contact1_(contact1), contact2_(contact2) {}

// contacts points to a pair, the first for rib1 and the second for rib2. If it is null both
// contacts stay null, with no arithmetic on the null pointer.
VyrRibContactCouple::VyrRibContactCouple(VyrTopRib* rib1, VyrTopRib* rib2, const VyrSupContact* contacts,
                                         int nupletIndex1, int nupletIndex2)
    : contact1_(MakeContact(rib1, contacts, nupletIndex1)),
      contact2_(MakeContact(rib2, contacts ? contacts + 1 : nullptr, nupletIndex2)) {}

// Both contacts are duplicated, so each couple frees its own.
VyrRibContactCouple::VyrRibContactCouple(const VyrRibContactCouple& other)
    : VyrTopRibObject(other), contact1_(Copy(other.contact1_)), contact2_(Copy(other.contact2_)) {}

VyrRibContactCouple::~VyrRibContactCouple() = default;

VyrRibContact* VyrRibContactCouple::GetContact(int i) const {
  // Contacts are numbered 1 and 2; another number is handled like a missing contact and gives
  // null.
  VyrRibContact* const contact = i == 1 ? contact1_.get() : i == 2 ? contact2_.get() : nullptr;
  if (!contact) VyrKronull();
  return contact;
}

// Only the first contacts are measured. A result of 0 can also mean that something is missing, not
// just that the points coincide.
double VyrRibContactCouple::DistanceTo(const VyrRibContactCouple* other) const {
  if (!other || !contact1_ || !other->contact1_) {
    VyrKronull();
    return 0;
  }
  const VyrVertex *const own = contact1_->GetVertex(), *const its = other->contact1_->GetVertex();
  return VyrIsMissing({own, its}) ? 0 : own->GetMathPoint().DistanceTo(its->GetMathPoint());
}

bool VyrRibContactCouple::HasBoth(const VyrRibContactCouple* other) const {
  if (other) return !VyrIsMissing({contact1_.get(), contact2_.get(), other->contact1_.get(), other->contact2_.get()});
  VyrKronull();
  return false;
}

bool VyrRibContactCouple::HasSameRibs(const VyrRibContactCouple* other) const {
  if (!HasBoth(other)) return false;
  const VyrTopRib *const a1 = contact1_->GetRib(), *const a2 = contact2_->GetRib();
  const VyrTopRib *const b1 = other->contact1_->GetRib(), *const b2 = other->contact2_->GetRib();
  return (a1 == b1 && a2 == b2) || (a1 == b2 && a2 == b1);
}

bool VyrRibContactCouple::IsUsingVertex(const VyrVertex* vertex) const {
  if (VyrIsMissing({vertex, contact1_.get(), contact2_.get()})) return false;
  return contact1_->GetVertex() == vertex || contact2_->GetVertex() == vertex;
}

// ---- Same nuplets

namespace {
using Nuplets = std::array<VyrTopRibNuplet*, 2>;

bool AreSame(const Nuplets& a, const Nuplets& b) {
  return a == b || (a[0] == b[1] && a[1] == b[0]);
}

// A contact at the start of a nuplet is also the end of the one before it.
VyrTopRibNuplet* GetNupletUpTo(const VyrRibContact& contact) {
  VyrTopRibNuplet* const nuplet = contact.GetNuplet();
  const int index = contact.GetNupletIndex();
  // For a contact in nuplet 4 whose vertex is that nuplet's backward end, this gives nuplet 3.
  // Nuplet 1 has no lower index, so it stands for itself.
  if (!nuplet || index <= 1 || nuplet->GetEndVertex(-1, contact.GetSupport()) != contact.GetVertex()) return nuplet;
  return contact.GetRib()->GetNuplet(index - 1);
}

VyrCurve* FindCircle(const VyrTopRibNuplet* nuplet) {
  VyrCurve* curve = nullptr;
  auto* const track = nuplet ? VyrAs<VyrEdge>(nuplet->GetTrack(1)) : nullptr;
  if (track) VyrRibContactCouple::GetCurveIfPCircle(track, curve);
  return curve;
}
}  // namespace

// Tries three tests, from strict to loose: the same nuplets, then the same after moving contacts
// at a start to the nuplet before, then confused circular tracks. The last two depend on the
// configuration level.
bool VyrRibContactCouple::HasSameNuplets(const VyrRibContactCouple* other) const {
  if (!HasBoth(other)) return false;
  const Nuplets own{contact1_->GetNuplet(), contact2_->GetNuplet()};
  const Nuplets its{other->contact1_->GetNuplet(), other->contact2_->GetNuplet()};
  if (AreSame(own, its)) return true;
  VyrSoftwareConfiguration* const configuration = GetConfiguration(*contact1_);
  // Both couples are moved in the same way, so a vertex shared by two neighbouring nuplets no
  // longer makes them differ.
  if (VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_LocalSelection_MaxGap) &&
      AreSame({GetNupletUpTo(*contact1_), GetNupletUpTo(*contact2_)},
              {GetNupletUpTo(*other->contact1_), GetNupletUpTo(*other->contact2_)})) {
    return true;
  }
  // The first nuplet supplies the factory for the confusion test, so it has to exist.
  if (!own[0] || !VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_SelfIntersect_ContactsOnConfusedRibs)) {
    return false;
  }

  VyrGeoFactory* const factory = own[0]->GetFactory();
  const auto areConfused = [&](VyrCurve* a, VyrCurve* b) {
    return a && b && CheckIfConfused(factory, configuration, a, b);
  };
  const std::array<VyrCurve*, 2> ownCircles{FindCircle(own[0]), FindCircle(own[1])};
  const bool isFirstShared = own[0] == its[0] || own[0] == its[1],
             isSecondShared = own[1] == its[0] || own[1] == its[1];
  // If one nuplet is shared and isn't a circle, the other one decides. With own {A, B} and its {A,
  // C}, A straight, the circle of B is compared with those of A and C; A has none, so C settles
  // it.
  VyrCurve* circle = ownCircles[1];
  if (!isFirstShared || ownCircles[0]) {
    // If neither nuplet is shared without being a circle, this couple's own two circles are
    // compared with each other instead.
    if (!isSecondShared || ownCircles[1]) return areConfused(ownCircles[0], ownCircles[1]);
    circle = ownCircles[0];
  }
  return areConfused(circle, FindCircle(its[0])) || areConfused(circle, FindCircle(its[1]));
}

// Gives the first member of the edge curve that is a circle or a fillet section, and null when
// there is none. The curve still belongs to the model.
void VyrRibContactCouple::GetCurveIfPCircle(VyrEdge* edge, VyrCurve*& curve) {
  curve = nullptr;
  VyrEdgeCurve* const edgeCurve = edge ? edge->GetCurve() : nullptr;
  if (VyrIsMissing({edgeCurve})) return;
  VyrEdgeCurveIterator members(edgeCurve);
  while (VyrCurve* const member = members.Next()) {
    // A line on a fillet surface counts when V stays constant within the length tolerance: V from
    // 0.25 to 0.25 passes, V from 0 to 1 doesn't.
    const auto* const line = VyrAs<VyrPLine>(member);
    // The sections of a fillet are circles.
    const bool isSection =
        line && line->GetSurface()->IsATypeOf(VyrFilletSurface::kTypeId) &&
        std::abs(line->GetStart().GetV() - line->GetEnd().GetV()) < line->GetTolerance().GetLengthTolerance();
    if (!isSection && !VyrAs<VyrPCircle>(member)) continue;
    curve = member;
    return;
  }
}

// Asks the confusion operator first, then compares the two curves as circles when it fails or says
// no. Missing input, or an operator that can't be created, gives false without that second test.
bool VyrRibContactCouple::CheckIfConfused(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                          VyrCurve* curve1, VyrCurve* curve2) {
  if (VyrIsMissing({factory, configuration, curve1, curve2})) return false;
  const double resolution = factory->GetResolution();
  const VyrCrvLimits limits1 = curve1->GetLimits(), limits2 = curve2->GetLimits();
  // A full circle would end where it starts.
  VyrCrvParam end1, end2;
  end1.SetParam(0.99, limits1.GetLow(), limits1.GetHigh());
  end2.SetParam(0.99, limits2.GetLow(), limits2.GetHigh());
  bool areConfused = false;
  try {
    const std::unique_ptr<VyrConfusionCrvCrv> confusion(VyrCreateConfusion(
        factory, configuration, curve1, curve2, resolution, limits1.GetLow(), end1, limits2.GetLow(), end2));
    if (VyrIsMissing({confusion.get()})) return false;
    confusion->Run();
    areConfused = confusion->IsConfused() != 0;
  } catch (const VyrError&) {
    // Two circles may still be the same.
  }
  if (areConfused) {
    VyrKroOutput::GetOut() << "IR437735 ConfusionCrvCrv OK " << curve1->GetTag() << " " << curve2->GetTag() << "\n";
    return true;
  }
  // The mathematical forms belong to the caller, so they are held here and freed on each way out.
  const std::unique_ptr<VyrMathCurve> form1(curve1->GetMathCurve()), form2(curve2->GetMathCurve());
  const auto* const circle1 = dynamic_cast<const VyrMathCircle*>(form1.get());
  const auto* const circle2 = dynamic_cast<const VyrMathCircle*>(form2.get());
  // Radii, centres and planes all have to agree within the resolution. The cross product is scaled
  // by the radius to turn the tilt into a distance at the rim: a tilt of 0.0001 on radius 100
  // gives about 0.01. Opposite normals give 0, so the sense of the circles doesn't matter.
  if (!circle1 || !circle2 || std::abs(circle1->GetRadius() - circle2->GetRadius()) > resolution ||
      circle1->GetCenter().DistanceTo(circle2->GetCenter()) > resolution ||
      (circle1->GetPlane().GetNormal() ^ circle2->GetPlane().GetNormal()).Norm() * circle1->GetRadius() > resolution) {
    return false;
  }
  VyrKroOutput::GetOut() << "IR437735 ConfusionCrvCrv KO - Workaround OK \n";
  return true;
}

// ---- Exits

int VyrRibContactCouple::FillInContactArrays(VyrListPtrVyrSupContact& contacts, VyrListPtrVyrTopRib& ribs1,
                                             VyrListPtrVyrTopRib& ribs2, VyrRawCollint& indices1,
                                             VyrRawCollint& indices2, VyrTopRibMacroTool* macroTool) const {
  if (VyrIsMissing({macroTool, contact1_.get(), contact2_.get()})) return 0;
  VyrTopRib *const rib1 = contact1_->GetRib(), *const rib2 = contact2_->GetRib();
  int position = 1;
  // Running downward leaves the lowest match: with the same ribs at 3 and 5, position ends at 3.
  // Without a match it stays 1 and the exit goes to the front.
  for (int i = ribs1.Size(); i >= 1; --i) {
    if ((ribs1[i] == rib1 && ribs2[i] == rib2) || (ribs1[i] == rib2 && ribs2[i] == rib1)) position = i;
  }
  auto exit = std::make_unique<VyrSupContact[]>(2);
  contact1_->GetSupContact(exit[0]);
  contact2_->GetSupContact(exit[1]);
  // The pair is still owned here during the call, so it is freed if the macro tool throws. After
  // release the tool and the contact list share the same address.
  macroTool->SetExitContact(exit.get());
  VyrSupContact* const kept = exit.release();
  // The five lists are read in parallel, so each one gets its entry at the same position.
  ribs1.Insert(position, rib1);
  ribs2.Insert(position, rib2);
  indices1.Insert(position, contact1_->GetNupletIndex());
  indices2.Insert(position, contact2_->GetNupletIndex());
  contacts.Insert(position, kept);
  return position;
}
