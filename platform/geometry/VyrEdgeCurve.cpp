/*
 * Ties curves that run along one another, so that a place on one can be read on the others by
 * arithmetic alone. Each member has a map from the reference parameter to its own; a conversion
 * inverts one map and evaluates another. Assemble builds members from parts, keeps maps for curves
 * that drop out, and leaves it to Adopt to swap the children and measure the gap. Grow and
 * SetRange then widen the range, and the optional history remembers what the members alone do not
 * tell.
 */
#include "VyrEdgeCurve.h"

#include <cmath>
#include <memory>
#include <span>

#include "VyrCurveMatch.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGeoInput.h"
#include "VyrGrownShapes.h"
#include "VyrMathBox.h"
#include "VyrMathCircle.h"
#include "VyrMathLine.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrTolerance.h"

namespace {

// MeasureGap takes the greater of 24 samples and four for each arc of a member: 10 arcs give 40
// samples, 6 or fewer stay at 24.
constexpr int kGapSamples = 24, kGapSamplesPerArc = 4;

// How plainly a curve shows its shape: 0 line, 1 circle, 2 and 3 the same in a plane, 4 an iso-parametric line, 5
// others.
int GetPlainness(const VyrCurve& curve) {
  const std::unique_ptr<VyrMathCurve> shape(curve.GetMathCurve());
  // GetUnderlyingCurve starts from 5 and wants less, so a curve without a shape is never preferred
  // to the reference curve.
  if (!shape) return 5;
  const auto* pcurve = dynamic_cast<const VyrPCurve*>(&curve);
  const bool isLine = dynamic_cast<const VyrMathLine*>(shape.get());
  if (!pcurve) return isLine ? 0 : 1;
  return dynamic_cast<const VyrPlane*>(pcurve->GetSurface()) ? (isLine ? 2 : 3) : 4;
}

// Coordinate 0 belongs to the first curve and coordinate 1 to the second. An empty set passes if
// its dimension is at least 2; AssembleCommonPart then searches for the common part as if no pairs
// were given.
bool AreParamPairs(const VyrMathSetOfPointsND& pairs) {
  if (pairs.GetDimension() < 2) return false;
  for (int i = 0; i < pairs.GetNumberOfPoints(); ++i) {
    if (!VyrIsFinite(pairs.GetPoint(i)[0]) || !VyrIsFinite(pairs.GetPoint(i)[1])) return false;
  }
  return true;
}

}  // namespace

// ---- What it keeps

VyrEdgeCurve::History& VyrEdgeCurve::NeedHistory() {
  // Only writers come here. The readers below answer without a history, so asking a plain edge
  // curve something does not allocate one.
  if (!history_) history_ = std::make_unique<History>();
  return *history_;
}

// Empty also means that the parts follow from the members; GetParts rebuilds them in that case.
std::span<const VyrEdgeCurve::Part> VyrEdgeCurve::GetNotedParts() const {
  return history_ ? std::span<const Part>(history_->parts) : std::span<const Part>();
}

std::span<const VyrEdgeCurve::Former> VyrEdgeCurve::GetFormers() const {
  return history_ ? std::span<const Former>(history_->formers) : std::span<const Former>();
}

// Without a stored record the present range and gap are those of the last tying. SetRange must
// therefore read this before it changes either.
VyrEdgeCurve::Made VyrEdgeCurve::GetMade() const {
  return history_ && history_->made ? *history_->made : Made{low_, high_, gap_};
}

// Compares with the present members and range, so both must be the new ones already when Adopt
// asks. The order counts as well: part i has to be member i.
bool VyrEdgeCurve::ArePlain(const std::vector<Part>& parts) const {
  if (parts.size() != members_.size() || parts.front().start.GetParam() != low_ ||
      parts.front().end.GetParam() != high_) {
    return false;
  }
  return std::equal(parts.begin(), parts.end(), members_.begin(), [](const Part& part, const Member& member) {
    const bool isReversed = part.end < part.start;
    return part.curve == member.curve && part.followsLow && part.followsHigh && isReversed == member.map.IsReversed();
  });
}

// Returns a copy that may be changed freely. Rebuilt parts run over the present limits of their
// curves and follow them at both ends.
std::vector<VyrEdgeCurve::Part> VyrEdgeCurve::GetParts() const {
  const std::span<const Part> noted = GetNotedParts();
  std::vector<Part> parts(noted.begin(), noted.end());
  if (!parts.empty()) return parts;
  for (const Member& member : members_) {
    const VyrCrvLimits own = member.curve->GetLimits();
    const bool isReversed = member.map.IsReversed();
    parts.push_back({member.curve, isReversed ? own.GetHigh() : own.GetLow(), isReversed ? own.GetLow() : own.GetHigh(),
                     true, true});
  }
  // The first part takes the range at the last tying and not the curve's own limits, so that
  // Update can tell from it how far this edge curve has grown since.
  if (!parts.empty()) SetStretch(parts.front(), {members_.front().curve, GetMade().low, GetMade().high});
  return parts;
}

// ---- Its curves

VyrCurve* VyrEdgeCurve::GetCurve(int index) const {
  return index >= 1 && index <= GetNbCurves() ? members_[index - 1].curve : nullptr;
}

VyrPCurve* VyrEdgeCurve::GetPCurve(const VyrSurface* surface, VyrPCurve* previous) const {
  bool isPast = previous == nullptr;
  for (const Member& member : members_) {
    if (!member.curve->IsATypeOf(VyrPCurve::kTypeId)) continue;
    auto* const pcurve = static_cast<VyrPCurve*>(member.curve);
    // The test comes before `isPast` is set, so `previous` itself is not returned again. With the
    // sides P and Q of a seam, passing P skips P, marks it as passed and returns Q. A `previous`
    // that is no member gives null.
    if (isPast && (!surface || pcurve->GetSurface() == surface)) return pcurve;
    isPast = isPast || pcurve == previous;
  }
  return nullptr;
}

const VyrEdgeCurve::Member* VyrEdgeCurve::Find(const Members& members, const VyrCurve* curve) {
  for (const Member& member : members) {
    if (member.curve == curve) return &member;
  }
  return nullptr;
}

// Present members are searched before former ones, and null means a foreign curve. The pointer
// leads into the member or former list and must not be kept across a change of them.
const VyrParamMap* VyrEdgeCurve::FindMap(const VyrCurve* owner) const {
  if (const Member* member = Find(members_, owner)) return &member->map;
  for (const Former& former : GetFormers()) {
    if (former.curve.get() == owner) return &former.map;
  }
  return nullptr;
}

bool VyrEdgeCurve::IsContaining(const VyrCurve* curve, short* orientation) const {
  if (!curve) return false;
  // Being a former curve is not enough here, although FindMap would find its map: parameters on it
  // can still be converted, but it is no longer contained.
  bool isInside = curve == this || Find(members_, curve);
  for (const Part& part : GetNotedParts())
    isInside = isInside || (part.curve != this && part.curve->IsContaining(curve));
  // A contained edge curve has no map under its own name. Its parameters belong to its reference
  // curve, whose map is taken instead.
  const VyrParamMap* const map = isInside ? FindMap(curve->GetParamOwner()) : nullptr;
  if (!map) return false;
  if (orientation) *orientation = map->IsReversed() ? -1 : 1;
  return true;
}

short VyrEdgeCurve::GetOrientation(const VyrCurve* curve) const {
  // IsContaining leaves the orientation alone when it fails, which makes this 0 the answer for a
  // foreign curve.
  short orientation = 0;
  IsContaining(curve, &orientation);
  return orientation;
}

VyrEdgeCurve* VyrEdgeCurve::GetContainingCurve() const {
  const VyrGeoFactory* const factory = GetFactory();
  // Only a tag is kept, not a pointer, so the merged curve may be gone or may have been made anew
  // from others. The lookup and the question back to it settle both cases.
  auto* const found = dynamic_cast<VyrEdgeCurve*>(factory ? factory->FindObjectFromTag(containingTag_) : nullptr);
  return found && found->IsContaining(this) ? found : nullptr;
}

VyrCurve* VyrEdgeCurve::GetOtherPart(const VyrCurve* curve) const {
  const auto contains = [curve](const Part& part) { return part.curve->IsContaining(curve); };
  const std::vector<Part> parts = GetParts();
  // Null when no part contains the curve, and below also when every part does.
  if (std::none_of(parts.begin(), parts.end(), contains)) return nullptr;
  const auto other = std::find_if_not(parts.begin(), parts.end(), contains);
  return other == parts.end() ? nullptr : other->curve;
}

void VyrEdgeCurve::GetChildren(VyrListPtrVyrGeometry& children, int) const {
  for (const Member& member : members_) children.Append(member.curve);
  for (const Part& part : GetNotedParts()) {
    // A part that is itself a member is already listed. Adopt adds and ends uses by these lists,
    // so a second entry would count it twice.
    if (!Find(members_, part.curve)) children.Append(part.curve);
  }
}

// ---- Parameters

const VyrCurve* VyrEdgeCurve::GetParamOwner() const {
  return members_.empty() ? this : members_.front().curve;
}

// Accepts parameters on former curves too, since FindMap knows them. The result is in the
// reference parameter and is not checked against the range.
double VyrEdgeCurve::ReadParam(const VyrCrvParam& at) const {
  if (at.IsUnset()) throw VyrKroInputError("CurveInUnsetParam");
  const VyrParamMap* const map = FindMap(at.GetCurve());
  if (!map) throw VyrKroInputError("CurveInForeignParam");
  return map->Invert(at.GetParam());
}

VyrCrvParam VyrEdgeCurve::ConvertParam(const VyrCrvParam& param, const VyrCurve* to) const {
  if (param.IsUnset() || !to) return {};
  const VyrParamMap *const from = FindMap(param.GetCurve()), *const onto = FindMap(to->GetParamOwner());
  if (!from || !onto) return {};
  // Back to the reference parameter, then on to the target. With a linear map from 0..10 to
  // 20..40, 25 on that member goes back to 2.5. Under one and the same map the number is returned
  // untouched, which spares it the rounding.
  return from == onto ? param : VyrCrvParam(onto->Eval(from->Invert(param.GetParam())), to);
}

VyrCrvLimits VyrEdgeCurve::ConvertLimits(const VyrCrvLimits& limits, const VyrCurve* to) const {
  return {ConvertParam(limits.GetLow(), to), ConvertParam(limits.GetHigh(), to)};
}

int VyrEdgeCurve::GetMappingKind(const VyrCurve* a, const VyrCurve* b) const {
  const VyrParamMap *const mapA = a ? FindMap(a->GetParamOwner()) : nullptr, *const mapB =
                                                                                 b ? FindMap(b->GetParamOwner())
                                                                                   : nullptr;
  if (!mapA || !mapB) return 0;
  if (mapA == mapB) return VyrParamMap::kSame;
  // The kinds rise from same numbers over linear to table, so the less simple of the two maps
  // decides.
  const int kind = std::max(mapA->GetKind(), mapB->GetKind());
  // Two points fix a linear map, so agreement at both ends means agreement throughout. Two members
  // that both map 0..10 to 5..15 have the same numbers, though each differs from the reference.
  const bool isSame = mapA->Eval(low_) == mapB->Eval(low_) && mapA->Eval(high_) == mapB->Eval(high_);
  return kind == VyrParamMap::kLinear && isSame ? VyrParamMap::kSame : kind;
}

// ---- Making

std::optional<VyrEdgeCurve::Tie> VyrEdgeCurve::TieEnds(const VyrGeoFactory* factory, const VyrListPtrVyrCurve& curves) {
  struct Ends {
    VyrMathPoint low, high;
  };
  VyrFewList<Ends, 3> ends;
  std::optional<Tie> tie(std::in_place);
  double squareGap = 0;
  VyrCrvEvalLocal at;
  for (VyrCurve* const curve : curves) {
    // An edge curve is refused because its members would have to be taken over, which AppendPart
    // does. A curve given twice would become two members.
    if (!VyrIsIn(factory, curve) || curve->IsATypeOf(kTypeId) || Find(tie->members, curve)) return std::nullopt;
    const VyrCrvLimits limits = curve->GetLimits();
    const double low = limits.GetLow().GetParam(), high = limits.GetHigh().GetParam();
    // Written as a negation so that limits that are not numbers are refused as well.
    if (limits.GetState() != 0 || !(low < high)) return std::nullopt;
    const bool isFirst = tie->members.empty();
    if (isFirst) tie->low = low, tie->high = high;
    if (curves.Size() > 1) {
      if (!curve->IsStraight()) return std::nullopt;
      curve->EvalAt(low, 0, at);
      const VyrMathPoint start = at.point;
      curve->EvalAt(high, 0, at);
      for (const Ends& other : ends) {
        const double apart = std::max(start.SquareDistanceTo(other.low), at.point.SquareDistanceTo(other.high));
        // Only the distance to the first curve must be within the resolution. Two later ones may
        // lie up to twice that apart, and the gap records it. Starts are compared with starts, so
        // a longer line running the opposite way is refused.
        if (&other == ends.begin() && !(std::sqrt(apart) <= factory->GetResolution())) return std::nullopt;
        squareGap = std::max(squareGap, apart);
      }
      ends.push_back({start, at.point});
    }
    // The first curve gives the parameter and keeps the default map. For the others the ends
    // suffice: with a first range of 0..10 and a second of 5..25, 4 on the first is 13 on the
    // second.
    tie->members.push_back({curve, isFirst ? VyrParamMap() : VyrParamMap(tie->low, tie->high, low, high)});
  }
  if (tie->members.empty()) return std::nullopt;
  tie->gap = std::sqrt(squareGap);
  return tie;
}

VyrEdgeCurve::VyrEdgeCurve(VyrGeoFactory* factory, Tie tie)
    : VyrCurve(factory), members_(std::move(tie.members)), gap_(tie.gap) {
  low_ = tie.low;
  high_ = tie.high;
  // The list in `tie` has been moved from by now, so the uses are taken over the stored members.
  for (const Member& member : members_) AddUse(member.curve);
}

// The stretch of the part answers to the range of the reference curve.
void VyrEdgeCurve::AppendPart(Members& members, double low, double high, const Part& part,
                              const VyrMathSetOfPointsND* pairs) {
  const auto* const edgeCurve = dynamic_cast<const VyrEdgeCurve*>(part.curve);
  // The members of an edge curve come with maps from its own reference curve, which `back` and the
  // chain below must allow for. A plain curve is its own reference.
  const Members own = edgeCurve ? edgeCurve->members_ : Members{{part.curve, {}}};
  // The first part's members are taken as they stand, so its reference curve becomes that of the
  // whole.
  if (members.empty()) {
    members = own;
    return;
  }
  const auto isNew = [&members](const Member& member) { return !Find(members, member.curve); };
  if (std::none_of(own.begin(), own.end(), isNew)) return;

  // A curve that both have ties them; without one the feet do.
  const VyrTolerance& tolerance = part.curve->GetTolerance();
  const auto shared = std::find_if_not(own.begin(), own.end(), isNew);
  VyrParamMap link, back;
  if (shared != own.end()) {
    // `link` leads from our reference to the shared curve, `back` from the part's reference to the
    // same curve.
    link = Find(members, shared->curve)->map;
    back = shared->map;
  } else {
    // Where the ends do not face each other, only what the two have in common tells which places belong together.
    // Pairs have told that already, also of ends that lie askew.
    const VyrCurveStretch whole{members.front().curve, low, high}, other = GetStretch(part);
    VyrCurveStretch first = whole, second = other;
    const double resolution = tolerance.GetResolution();
    // If the cut finds nothing, the uncut stretches are matched. `back` keeps its default here,
    // because `link` already ends in the part's own parameter.
    const bool isCut = !(pairs && pairs->GetNumberOfPoints() >= 2) && VyrCutToCommonPart(first, second, resolution);
    link = isCut ? VyrMatchCurves(first, second, resolution, pairs) : VyrMatchCurves(whole, other, resolution, pairs);
  }
  for (const Member& member : own) {
    if (!isNew(member)) continue;
    // The chain goes through `link`, back through `back`, then through the member's map. If `link`
    // doubles, `back` adds 3 and the map multiplies by 10, then 4 becomes 8, 5 and at last 50.
    members.push_back(
        {member.curve, VyrParamMap::Chain(link, back, member.map, low, high, tolerance.GetLengthTolerance() / 10)});
  }
}

// Former curves hang on the new ones through a curve that was there before and still is, else through their feet.
std::vector<VyrEdgeCurve::Former> VyrEdgeCurve::FindFormers(const Members& members, double low, double high) const {
  // Reads the old members, range and formers, so it must run before Assemble replaces them.
  std::vector<Former> gone;
  for (const Member& member : members_) gone.push_back({member.curve, member.map});
  gone.insert(gone.end(), GetFormers().begin(), GetFormers().end());
  std::erase_if(gone, [&members](const Former& former) { return Find(members, former.curve.get()); });
  // An edge curve being made for the first time leaves here, before the old members are asked for
  // a first one.
  if (gone.empty()) return gone;

  const VyrTolerance& tolerance = GetTolerance();
  VyrParamMap link, back;
  // A new member will do as the bridge if the old state has a map for it, be it as a member or as
  // a former curve.
  const auto kept = std::find_if(members.begin(), members.end(), [this](const Member& m) { return FindMap(m.curve); });
  if (kept != members.end()) {
    link = kept->map;
    back = *FindMap(kept->curve);
  } else {
    VyrCurveStretch now{members.front().curve, low, high}, before{members_.front().curve, low_, high_};
    // With nothing in common no place can be carried over. The former curves are dropped, and
    // parameters on them become foreign.
    if (!VyrFindCommonPart(now, before, tolerance.GetResolution())) return {};
    link = VyrMatchCurves(now, before, tolerance.GetResolution());
  }
  std::vector<Former> formers;
  for (const Former& former : gone) {
    formers.push_back(
        {former.curve, VyrParamMap::Chain(link, back, former.map, low, high, tolerance.GetLengthTolerance() / 10)});
  }
  return formers;
}

void VyrEdgeCurve::Assemble(std::vector<Part> parts, const VyrMathSetOfPointsND* pairs) {
  // Members and formers are collected aside, so a throw while parts are matched leaves the edge
  // curve as it was. There must be at least one part.
  Members members;
  const double low = parts.front().start.GetParam(), high = parts.front().end.GetParam();
  for (const Part& part : parts) AppendPart(members, low, high, part, pairs);
  std::vector<Former> formers = FindFormers(members, low, high);
  // An existing history is written even with an empty list, else outdated formers would stay in
  // it.
  if (history_ || !formers.empty()) NeedHistory().formers = std::move(formers);
  low_ = low;
  high_ = high;
  Adopt(std::move(parts), std::move(members));
}

void VyrEdgeCurve::AddPart(const Part& part) {
  Members members = members_;
  AppendPart(members, low_, high_, part, nullptr);
  // Taken before Adopt changes the members, because the parts may have to be rebuilt from them.
  // The range and the reference curve stay.
  std::vector<Part> parts = GetParts();
  parts.push_back(part);
  Adopt(std::move(parts), std::move(members));
}

void VyrEdgeCurve::Adopt(std::vector<Part> parts, Members members) {
  VyrListPtrVyrGeometry before, now;
  // The old children are listed before members and parts change; their uses are ended from this
  // list.
  GetChildren(before);
  for (const Part& part : GetNotedParts()) {
    auto* const edgeCurve = dynamic_cast<VyrEdgeCurve*>(part.curve);
    // Another merged curve may have claimed the part since, and its tag must stay.
    if (edgeCurve && edgeCurve->containingTag_ == GetTag()) edgeCurve->containingTag_ = 0;
  }
  members_ = std::move(members);
  // Has to follow the change of members, with which the parts are compared.
  if (ArePlain(parts)) parts.clear();
  if (history_ || !parts.empty()) NeedHistory().parts = std::move(parts);
  for (const Part& part : GetNotedParts()) {
    if (auto* edgeCurve = dynamic_cast<VyrEdgeCurve*>(part.curve)) edgeCurve->containingTag_ = GetTag();
  }
  GetChildren(now);
  // A new curve that fails here is gone, and its members are as free as before.
  const bool isNew = before.Size() == 0;
  if (isNew) gap_ = MeasureGap();
  // New uses are added before old ones end, so a child in both lists is never without a use in
  // between.
  for (VyrGeometry* child : now) AddUse(child);
  for (VyrGeometry* child : before) EndUse(child);
  // On an existing edge curve the uses already agree with the new members when the measuring
  // starts.
  if (!isNew) gap_ = MeasureGap();
  // The present range and gap are now the tied ones, which GetMade reads from an empty record.
  if (history_) history_->made.reset();
}

VyrEdgeCurve::Part VyrEdgeCurve::MakePart(VyrCurve* curve, const VyrCrvLimits& limits, int sense) const {
  // A curve that contains this one would make the two rest on each other.
  if (!VyrIsIn(GetFactory(), curve) || curve->IsContaining(this)) throw VyrKroInputError("EdgeCurveInCurve");
  if (limits.GetState() != 0) throw VyrKroInputError("CurveInLimitsState");
  if (std::abs(sense) != 1) throw VyrKroInputError("EdgeCurveInOrientation");
  // The limits may be given on any curve that `curve` can read; here they become its own numbers.
  const VyrCrvParam low(curve->ReadParam(limits.GetLow()), curve), high(curve->ReadParam(limits.GetHigh()), curve);
  const VyrCrvLimits own = curve->GetLimits();
  // Limits of 2 to 7 with sense -1 give start 7 and end 2. The two flags still speak of the
  // curve's low and high end, not of start and end, and they need exact equality with its limits.
  return {curve, sense < 0 ? high : low, sense < 0 ? low : high, low == own.GetLow(), high == own.GetHigh()};
}

VyrCurveStretch VyrEdgeCurve::GetStretch(const Part& part) {
  return {part.curve, part.start.GetParam(), part.end.GetParam()};
}

void VyrEdgeCurve::SetStretch(Part& part, const VyrCurveStretch& stretch) {
  part.start = {stretch.start, part.curve};
  part.end = {stretch.end, part.curve};
}

void VyrEdgeCurve::AssembleCommonPart(VyrCurve* first, const VyrCrvLimits& firstLimits, VyrCurve* second,
                                      const VyrCrvLimits& secondLimits, const VyrMathSetOfPointsND* pairs) {
  if (pairs && !AreParamPairs(*pairs)) throw VyrKroInputError("EdgeCurveInPairs");
  const double resolution = GetTolerance().GetResolution();
  std::vector<Part> parts{MakePart(first, firstLimits), MakePart(second, secondLimits)};
  for (const Part& part : parts) {
    // Checked before any search, so that limits off their curve are reported as such and not as a
    // missing common part.
    if (!VyrIsDefinedAt(*part.curve, part.start) || !VyrIsDefinedAt(*part.curve, part.end)) {
      throw VyrKroInputError("CurveInLimits");
    }
  }
  VyrCurveStretch a = GetStretch(parts[0]), b = GetStretch(parts[1]);
  const int count = pairs ? pairs->GetNumberOfPoints() : 0;
  if (count >= 2) {
    // The ends of the pairs are those of the common part; limits within the resolution of them are meant.
    const auto snap = [resolution](double value, const VyrCurveStretch& stretch) {
      // Only the nearer end can attract a value. On a stretch from 0 to 10 with resolution 0.001,
      // 9.9995 becomes 10 while 4 stays 4.
      const bool isAtStart = std::abs(value - stretch.start) <= std::abs(value - stretch.end);
      const double nearest = isAtStart ? stretch.start : stretch.end;
      return std::abs(value - nearest) <= resolution ? nearest : value;
    };
    const double *from = pairs->GetPoint(0), *to = pairs->GetPoint(count - 1);
    // The uncut stretches are kept, since the second call for each curve must still see both old
    // ends after the first has moved one.
    const VyrCurveStretch wholeA = a, wholeB = b;
    a.start = snap(from[0], wholeA);
    a.end = snap(to[0], wholeA);
    b.start = snap(from[1], wholeB);
    b.end = snap(to[1], wholeB);
    // The pairs must run upward on the first curve, which gives the parameter. On the second they
    // may run downward, which means opposite ways, but they may not stand still.
    if (!(a.end > a.start) || b.start == b.end) throw VyrKroInputError("EdgeCurveInPairs");
  } else if (!VyrFindCommonPart(a, b, resolution)) {
    throw VyrKroInputError("EdgeCurveInNoCommonPart");
  }
  SetStretch(parts[0], a);
  SetStretch(parts[1], b);
  Assemble(std::move(parts), pairs);
}

void VyrEdgeCurve::Update() {
  std::vector<Part> parts = GetParts();
  // Kept as it was at the last tying, to tell further down what was grown beyond it.
  const Part former = parts.front();
  for (Part& part : parts) {
    const VyrCrvLimits own = part.curve->GetLimits();
    const VyrCrvLimits last(VyrCrvParam(part.curve->ReadParam(part.start), part.curve),
                            VyrCrvParam(part.curve->ReadParam(part.end), part.curve));
    // An end that lay on the curve's own end moves with it when the curve gets longer or shorter.
    // Another end stays at its last place.
    const double low = (part.followsLow ? own : last).GetLow().GetParam(),
                 high = (part.followsHigh ? own : last).GetHigh().GetParam();
    const bool isReversed = part.end < part.start;
    SetStretch(part, {part.curve, isReversed ? high : low, isReversed ? low : high});
  }
  const auto cut = [this](Part& first, Part& second, Part& cutOne) {
    VyrCurveStretch a = GetStretch(first), b = GetStretch(second);
    if (!VyrCutToCommonPart(a, b, GetTolerance().GetResolution())) throw VyrKroInputError("EdgeCurveInNoCommonPart");
    // Both stretches are cut on copies and only the chosen one is written back, so each pass
    // changes one side.
    SetStretch(cutOne, &cutOne == &first ? a : b);
  };
  // The first part to all others, then each of these to it.
  for (std::size_t i = 1; i < parts.size(); ++i) cut(parts.front(), parts[i], parts.front());
  // By now the first part is as short as all others demand. If one of them leaves it 0..8 and
  // another 3..10, it is 3..8 here, and each other part is cut to what answers to that.
  for (std::size_t i = 1; i < parts.size(); ++i) cut(parts.front(), parts[i], parts[i]);

  // What it has grown by itself, beyond its parts, it keeps as far as its curves still reach.
  std::vector<VyrCrvParam> grownEnds;
  const double equal = GetTolerance().GetParametricTolerance();
  // Noted before Assemble resets the range, and as parameters on a curve: if that curve is
  // replaced, the map kept for it still finds the place.
  if (low_ < former.start.GetParam() - equal) grownEnds.emplace_back(low_, this);
  if (high_ > former.end.GetParam() + equal) grownEnds.emplace_back(high_, this);
  Assemble(std::move(parts));
  VyrCrvLimits range = GetLimits();
  for (const VyrCrvParam& end : grownEnds) range.AddInside(ConvertParam(end, this));
  // The curves may have become shorter, so a grown end is kept no farther than all of them reach.
  range.SetToIntersection(GetMaxLimits());
  SetRange(range.GetLow().GetParam(), range.GetHigh().GetParam());
}

// ---- Quality

double VyrEdgeCurve::GetGapAt(const VyrCrvParam& at) const {
  return MeasureGapAt(ReadParam(at));
}

double VyrEdgeCurve::MeasureGapAt(double t) const {
  // Squares are compared over all pairs, not just against the reference, and one root is taken at
  // the end. Squares of 1, 4 and 9 among three curves give a gap of 3.
  double greatest = 0;
  std::vector<VyrMathPoint> points;
  points.reserve(members_.size());
  for (const Member& member : members_) {
    VyrCrvEvalLocal at;
    member.curve->EvalAt(member.map.Eval(t), 0, at);
    for (const VyrMathPoint& other : points) greatest = std::max(greatest, at.point.SquareDistanceTo(other));
    points.push_back(at.point);
  }
  return std::sqrt(greatest);
}

double VyrEdgeCurve::MeasureGap() const {
  if (members_.size() < 2) return 0;
  double gap = std::max(MeasureGapAt(low_), MeasureGapAt(high_));
  const auto isStraight = [](const Member& member) {
    // A table map may run unevenly even between straight curves, so those have to be sampled as
    // well.
    return member.map.GetKind() < VyrParamMap::kTable && member.curve->IsStraight();
  };
  if (std::all_of(members_.begin(), members_.end(), isStraight)) return gap;  // lines are farthest apart at an end
  int samples = kGapSamples;
  for (const Member& member : members_) samples = std::max(samples, kGapSamplesPerArc * member.curve->GetNbArcs());
  // Splines that were made through common points meet at their knots: the samples keep off them.
  for (int k = 0; k < samples; ++k) {
    // The samples lie 0.38 into each step: a range of 0 to 24 with 24 samples is measured at 0.38,
    // 1.38 and so on to 23.38. The two ends were measured above.
    gap = std::max(gap, MeasureGapAt(std::lerp(low_, high_, (k + 0.38) / samples)));
  }
  return gap;
}

bool VyrEdgeCurve::CheckValidity() const {
  const auto isDead = [](const Member& member) { return member.curve->IsDeleted(); };
  // Asked before the gap, which has to evaluate every member.
  if (members_.empty() || std::any_of(members_.begin(), members_.end(), isDead)) return false;
  return MeasureGap() <= gap_ + GetTolerance().GetLengthTolerance();
}

// ---- As a curve

void VyrEdgeCurve::EvalAt(double t, int order, VyrCrvEvalLocal& result) const {
  // The edge curve's parameter is that of its first member, so `t` goes there without a map. The
  // same holds for breaks and knots below, which leave out those of the other members.
  members_.front().curve->EvalAt(t, order, result);
}

void VyrEdgeCurve::GetBreaks(double low, double high, std::vector<double>& breaks) const {
  members_.front().curve->GetBreaks(low, high, breaks);
}

void VyrEdgeCurve::GetKnots(double low, double high, std::vector<double>& knots) const {
  members_.front().curve->GetKnots(low, high, knots);
}

void VyrEdgeCurve::GetMaxRange(double& low, double& high) const {
  high = VyrMathInfinite;
  low = -high;
  for (const Member& member : members_) {
    const VyrCrvLimits widest = member.curve->GetMaxLimits();
    // A reversed map swaps the ends, hence the minimum and maximum. If t maps to 10 - t and the
    // member reaches from 0 to 12, the inverted ends are 10 and -2, and the range is -2 to 10.
    const double a = member.map.Invert(widest.GetLow().GetParam()), b = member.map.Invert(widest.GetHigh().GetParam());
    low = std::max(low, std::min(a, b));
    high = std::min(high, std::max(a, b));
  }
}

// Every curve grows over the wanted range; what all of them reached is the new one.
void VyrEdgeCurve::Grow(double& low, double& high) {
  const double margin = (high - low) * 0.01;
  for (Member& member : members_) {
    const VyrParamMap& map = member.map;
    // Members with a table map are asked for one hundredth of the wanted length more, and only at
    // an end that grows. For a wanted range of 0 to 200 that is 2, so a growing high end asks for
    // 202.
    const double room = map.GetKind() == VyrParamMap::kTable ? margin : 0;
    const VyrCrvLimits wanted(VyrCrvParam(map.Eval(low < low_ ? low - room : low_), member.curve),
                              VyrCrvParam(map.Eval(high > high_ ? high + room : high_), member.curve));
    member.curve->Extend(wanted);
  }
  double widestLow = low, widestHigh = high;
  GetMaxRange(widestLow, widestHigh);
  // The result lies between the wanted and the present end, so growing never shortens. For a
  // wanted -5 and a present 0, curves that reach -3 give -3, and curves that stop at 2 leave 0.
  // The wanted range must therefore enclose the present one.
  low = std::clamp(widestLow, low, low_);
  high = std::clamp(widestHigh, high_, high);
}

// Maps and gap follow a range that reaches beyond what was tied.
void VyrEdgeCurve::SetRange(double low, double high) {
  if (VyrGrownShapes::IsWanted(*this, &members_)) {
    // The copies are captured before anything below changes, so that running the note brings back
    // the maps, the gap and the record of the last tying.
    VyrGrownShapes::Note(*this, &members_,
                         [this, members = members_, gap = gap_, before = history_ ? history_->made : std::nullopt] {
                           // Curves that it has got since stay.
                           for (Member& member : members_) {
                             if (const Member* const former = Find(members, member.curve)) member.map = former->map;
                           }
                           gap_ = gap;
                           if (history_) history_->made = before;
                         });
  }
  const VyrTolerance& tolerance = GetTolerance();
  const auto isInside = [&](double from, double to) {
    return low >= from - tolerance.GetParametricTolerance() && high <= to + tolerance.GetParametricTolerance();
  };
  const Made made = GetMade();
  // The maps hold over the present range and the tied one together, so a range that only shrinks,
  // or returns to that of the tying, needs no new matching.
  const VyrCurveStretch known{members_.front().curve, std::min(low_, made.low), std::max(high_, made.high)};
  if (!isInside(known.start, known.end)) {
    // The first member is left out: its curve gives the parameter, so its map has nothing to
    // follow.
    for (Member& member : std::span(members_.begin() + 1, members_.end())) {
      member.map = VyrExtendMatch(member.map, known, *member.curve, low, high, tolerance.GetResolution());
    }
  }
  VyrCurve::SetRange(low, high);
  // MeasureGap samples the present range, so the base class must have set it first. Tied over
  // 0..10 with gap 0.01 and grown to 0..12 with 0.03 measured, the gap is 0.03; back at 0..10 it
  // is 0.01 again.
  gap_ = isInside(made.low, made.high) ? made.gap : std::max(made.gap, MeasureGap());
  const bool isAsMade = low_ == made.low && high_ == made.high && gap_ == made.gap;
  if (history_ || !isAsMade) NeedHistory().made = isAsMade ? std::nullopt : std::optional(made);
}

void VyrEdgeCurve::RaiseGap(double gap) {
  gap_ = std::max(gap_, gap);
  // Raised in the record too, else SetRange would return to the smaller gap when the range comes
  // back.
  if (history_ && history_->made) history_->made->gap = gap_;
}

void VyrEdgeCurve::AddPieceTo(VyrMathBox& box, double low, double high) const {
  VyrCurve* const reference = members_.front().curve;
  const VyrCrvLimits limits(VyrCrvParam(low, reference), VyrCrvParam(high, reference));
  VyrMathBox piece;
  // A reference curve that gives no box for this stretch leaves the caller's box as it was.
  if (!reference->GetBoundingBox(piece, &limits)) return;
  piece.Inflate(gap_);  // the other curves stay this near
  box.AddInside(piece);
}

VyrCurve* VyrEdgeCurve::GetUnderlyingCurve(VyrCrvLimits& limits, short* orientation) const {
  const Member* plainest = &members_.front();
  int least = 5;
  for (const Member& member : members_) {
    const int plainness = GetPlainness(*member.curve);
    // Only a strictly lower value wins, so among equals the earlier member is taken and the
    // reference curve before all others.
    if (plainness < least) least = plainness, plainest = &member;
  }
  limits = ConvertLimits(GetLimits(), plainest->curve);
  if (orientation) *orientation = plainest->map.IsReversed() ? -1 : 1;
  return plainest->curve;
}

// The reference curve's own, else the shape of the plainest curve with the parameters of this one.
VyrMathCurve* VyrEdgeCurve::GetMathCurve(VyrCrvLimits* limits, int* sameOrientation) const {
  std::unique_ptr<VyrMathCurve> shape(members_.front().curve->GetMathCurve());
  if (!shape) {
    VyrCrvLimits range;
    const VyrCurve* const underlying = GetUnderlyingCurve(range);
    shape.reset(underlying->GetMathCurve());
    if (!shape) return nullptr;
    const VyrParamMap& map = *FindMap(underlying);
    // Makes a linear rule from the two ends of the map. For a range of 2 to 6 mapped to 10 to 18
    // the slope is 2, and parameter 0 falls on 10 - 2 * 2 = 6 of the underlying curve, where the
    // origin is evaluated.
    const double start = map.Eval(low_), slope = (map.Eval(high_) - start) / (high_ - low_);
    VyrCrvEvalLocal origin;
    underlying->EvalAt(start - low_ * slope, 1, origin);
    // By the chain rule the derivative is multiplied by the slope, which also turns it round for a
    // reversed map. The placed shape therefore runs with this curve.
    shape.reset(PlaceShape(*shape, origin.point, origin.d1 * slope));
  }
  // Limits that are already set are the caller's own and stay; only those with another state than
  // 0 are filled in.
  if (limits && limits->GetState() != 0) *limits = GetLimits();
  if (sameOrientation) *sameOrientation = 1;
  return shape.release();
}
