/*
 * Base behaviour of a geometric solution: a set of tracks, counted from 0, each a curve or a
 * point, with optional end parameters. It carries parameters from one track to another, decides
 * whether places coincide and reports broken tracks. AnalyzeParams builds on both IsEqual methods,
 * which in turn rely on GetPointOnTrack, so a change in that conversion reaches all of them.
 * Solutions also point at their neighbours at both ends, and the destructor cuts those links from
 * the other side. Users are counted, and Release deletes the object when none is left.
 */
#include "VyrTopRibGeoNuplet.h"

#include "CellSupports.h"
#include "VyrAs.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoTools.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrVertex.h"

namespace {
// The curve of a curve track; a missing one is reported.
VyrCurve* GetCurve(VyrTopRibGeoNuplet& solution, int track) {
  // Callers test the result for null again and do not count on VyrKronull to leave the method.
  auto* const curve = VyrAs<VyrCurve>(solution.GetTrack(track));
  if (!curve) VyrKronull();
  return curve;
}

void DumpParam(VyrKroOutput& out, const VyrCrvParam* param) {
  if (param) {
    out << param->GetParam();
  } else {
    out << "undefined";
  }
}
}  // namespace

// Copies the describing values only. Neighbour links and the number of users stay with the other
// solution, since its neighbours point back at it and not at the copy. A missing original leaves a
// default object.
VyrTopRibGeoNuplet::VyrTopRibGeoNuplet(const VyrTopRibGeoNuplet* other) {
  if (VyrIsMissing({other})) return;
  VyrTopRibObject::operator=(*other);
  commonTrackOrientation_ = other->commonTrackOrientation_;
  type_ = other->type_;
  indexOfUsedInit_ = other->indexOfUsedInit_;
  indexOfUsedExit_ = other->indexOfUsedExit_;
  foldAtStart_ = other->foldAtStart_;
  foldAtEnd_ = other->foldAtEnd_;
}

VyrTopRibGeoNuplet::~VyrTopRibGeoNuplet() {
  if (nbOfUsers_ != 0) CheckKO("GeoNuplet is deleted while nuplets use it", 1);
  // The neighbour's pointer back must be cleared, or it would lead to a deleted object. An odd
  // side means that both solutions meet with the same kind of end, an even one with opposite ends:
  // startLinkSide_ 1 clears the neighbour's start link, 2 clears its end link.
  if (startLink_) {
    (startLinkSide_ % 2 ? startLink_->startLink_ : startLink_->endLink_) = nullptr;
    (startLinkSide_ % 2 ? startLink_->startLinkSide_ : startLink_->endLinkSide_) = 0;
  }
  // Same rule from the end: odd clears the neighbour's end link, even its start link.
  if (endLink_) {
    (endLinkSide_ % 2 ? endLink_->endLink_ : endLink_->startLink_) = nullptr;
    (endLinkSide_ % 2 ? endLink_->endLinkSide_ : endLink_->startLinkSide_) = 0;
  }
}

// May delete the object itself, so it has to live on the heap and must not be touched by the
// caller afterwards.
void VyrTopRibGeoNuplet::Release() {
  RemoveUser();
  if (nbOfUsers_ <= 0) delete this;
}

// ---- Neighbours and folds

VyrTopRibGeoNuplet* VyrTopRibGeoNuplet::GetStartLink(int& side) {
  side = startLinkSide_;
  return startLink_;
}

VyrTopRibGeoNuplet* VyrTopRibGeoNuplet::GetEndLink(int& side) {
  side = endLinkSide_;
  return endLink_;
}

// Sets one direction only; the neighbour needs its own call to point back, with a matching side,
// because the destructor relies on the pair. A link to itself is reported and not stored.
void VyrTopRibGeoNuplet::SetStartLink(VyrTopRibGeoNuplet* link, int side) {
  if (link == this) return CheckKO("Self-chaining GeoNuplet\n", true);
  startLink_ = link;
  startLinkSide_ = side;
}

void VyrTopRibGeoNuplet::SetEndLink(VyrTopRibGeoNuplet* link, int side) {
  if (link == this) return CheckKO("Self-chaining GeoNuplet\n", true);
  endLink_ = link;
  endLinkSide_ = side;
}

bool VyrTopRibGeoNuplet::HasFold(int side) {
  return side == -1 ? foldAtStart_ : side == 1 && foldAtEnd_;
}

// Only turns folds on. A side other than -1 or 1 changes nothing here, and HasFold answers false
// for it.
void VyrTopRibGeoNuplet::SetFold(int side) {
  if (side == -1) foldAtStart_ = true;
  if (side == 1) foldAtEnd_ = true;
}

// ---- Places on the tracks

void VyrTopRibGeoNuplet::GetPointOnTrack(int, VyrCrvParam& from, int toTrack, VyrCrvParam& to) {
  // The parameter value is kept and only its curve changes: 0.3 on one curve track becomes 0.3 on
  // the other. This presumes that the curve tracks share their parametrisation. On a point track
  // the parameter is copied as it is.
  const VyrCurve* const curve = GetTrackDimension(toTrack) == 1 ? GetCurve(*this, toTrack) : nullptr;
  to = curve ? VyrCrvParam(from.GetParam(), curve) : from;
}

bool VyrTopRibGeoNuplet::IsEqual(VyrCrvParam& param1, int track1, VyrCrvParam& param2, int track2) {
  // Compares on the track of the first parameter; a point track tells nothing apart.
  const auto isSameOn = [this](VyrCrvParam& param, int track, VyrCrvParam& other, int otherTrack) {
    if (GetTrackDimension(track) != 1) return true;
    const VyrCurve* const curve = GetCurve(*this, track);
    if (!curve) return false;
    VyrCrvParam converted;
    GetPointOnTrack(otherTrack, other, track, converted);
    // Any result but 2 counts as the same place, so an undecided comparison does not separate the
    // parameters.
    return curve->CompareParams(param, converted) != 2;
  };
  const bool isSameOn1 = isSameOn(param1, track1, param2, track2);
  if (GetTrackDimension(track2) != 1) return isSameOn1;
  const bool isSameOn2 = isSameOn(param2, track2, param1, track1);
  const bool isOneCurve = GetTrackDimension(track1) == 1 && GetTrack(track1) == GetTrack(track2);
  // On one shared curve a match in either direction is enough. On two different curves both must
  // agree, as places may fall together on one track and be apart on the other. If the second track
  // is a point, only the first track decides.
  return isOneCurve ? isSameOn1 || isSameOn2 : isSameOn1 && isSameOn2;
}

bool VyrTopRibGeoNuplet::IsEqual(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrVertex* vertex1,
                                 VyrVertex* vertex2) {
  // Two different vertices still count as equal if each leads back to exactly one last support
  // cell and it is the same one. Several cells, or none, are not accepted as proof. These lists
  // are counted from 1.
  if (!vertex1 || !vertex2) return false;
  if (vertex1 == vertex2) return true;
  VyrListPtrVyrVertex last1, last2;
  GetAllLastSupportCells(body, configuration, vertex1, nullptr, &last1, nullptr, nullptr);
  GetAllLastSupportCells(body, configuration, vertex2, nullptr, &last2, nullptr, nullptr);
  return last1.Size() == 1 && last2.Size() == 1 && last1[1] == last2[1];
}

std::vector<VyrTopRibGeoNuplet::SamePoint> VyrTopRibGeoNuplet::AnalyzeParams(VyrBody* body,
                                                                             VyrSoftwareConfiguration* configuration,
                                                                             std::vector<VyrCrvParam>& params,
                                                                             const VyrListPtrVyrVertex& vertices,
                                                                             const std::vector<int>& tracks) {
  std::vector<SamePoint> runs;
  int reference = -1;
  bool isOpen = false;
  // Joins neighbouring entries that lie on different tracks at the same place. If entries 1, 2 and
  // 3 of five coincide on three tracks, entry 2 opens the run {1, 2}, entry 3 is compared with 1
  // and extends it to {1, 3}, and entry 4 becomes the new reference. Entries with a negative track
  // are skipped. Equal entries with a different one between them are not joined, so the order of
  // the list matters.
  for (int k = 0; k < static_cast<int>(params.size()); ++k) {
    if (tracks[k] < 0) continue;
    // Parameters are counted from 0 but vertices from 1, hence the k + 1.
    const bool isSame = reference >= 0 && tracks[k] != tracks[reference] &&
                        (IsEqual(params[k], tracks[k], params[reference], tracks[reference]) ||
                         IsEqual(body, configuration, vertices[k + 1], vertices[reference + 1]));
    if (isSame && !isOpen) {
      runs.push_back({reference, k, {}});  // the reference stays the run's first entry for one more comparison
    } else {
      if (isSame) runs.back().last = k;
      reference = k;
    }
    isOpen = isSame;
  }
  // The last entry is brought onto the track of the first before taking the middle, since
  // parameters of two curves cannot be mixed.
  for (SamePoint& run : runs) {
    VyrCrvParam last;
    GetPointOnTrack(tracks[run.last], params[run.last], tracks[run.first], last);
    run.middle.SetParam(0.5, params[run.first], last);
  }
  return runs;
}

// low and high follow the track's direction, not the size of the values. With limits 0 to 10,
// orientation -1 and no end parameters, low is 10 and high is 0. For a point track or a missing
// curve both stay untouched.
void VyrTopRibGeoNuplet::GetParamsForInclusionTest(int track, VyrCrvParam& low, VyrCrvParam& high) {
  if (GetTrackDimension(track) != 1) return;
  const VyrCurve* const curve = GetCurve(*this, track);
  if (!curve) return;
  const VyrCrvLimits limits = curve->GetLimits();
  const bool isForward = GetTrackOrientation(track) != -1;
  const VyrCrvParam* const start = GetEndParam(track, -1);
  const VyrCrvParam* const end = GetEndParam(track, 1);
  low = start ? *start : isForward ? limits.GetLow() : limits.GetHigh();
  high = end ? *end : isForward ? limits.GetHigh() : limits.GetLow();
}

bool VyrTopRibGeoNuplet::IsDegenerate(VyrSoftwareConfiguration* configuration, int track, VyrCrvParam& param1,
                                      VyrCrvParam& param2, double tolerance) {
  // A point track has no length and is degenerate at once; any dimension other than 0 and 1 is
  // not.
  if (GetTrackDimension(track) != 1) return GetTrackDimension(track) == 0;
  VyrCurve* const curve = GetCurve(*this, track);
  if (!curve) return false;
  if (VyrAs<VyrEdgeCurve>(curve)) {
    return VyrGeoTools::VyrGetConfusion(curve->GetFactory(), configuration, param1, param2, curve, tolerance, 0);
  }
  VyrCrvParam middle;
  middle.SetParam(0.5, param1, param2);
  const VyrMathVector speed = curve->EvalFirstDerivative(middle);
  const double difference = param2.GetParam() - param1.GetParam();
  // Estimates the length as speed in the middle times parameter difference, squared to avoid the
  // root. With speed 2, difference 0.004 and tolerance 0.01 the length is 0.008: 0.0001 is greater
  // than 0.000064, so the piece is degenerate.
  return tolerance * tolerance > difference * difference * (speed * speed);
}

// Fallback for solutions without a deformation of their own: it writes a message and always
// throws.
int VyrTopRibGeoNuplet::Deform(VyrCrvParam**, VyrSurParam**, VyrCrvParam**, VyrSurParam**, VyrCrvParam**, VyrCrvParam**,
                               VyrMathVector2D**, VyrMathVector2D**) {
  VyrKroOutput::GetOut() << "SetDeformationData: Not implemented yet for that type of Ribbon.\n";
  throw QuillonInternalError(QuillonFault::NotImplemented);
}

// ---- To look at

void VyrTopRibGeoNuplet::Check() {
  for (int i = 0; i < GetDimension(); ++i) {
    const VyrGeometry* const track = GetTrack(i);
    if (!track) continue;
    // Deletion is tested first, so that CheckValidity is not asked of a deleted curve. Empty
    // tracks are allowed and skipped.
    if (track->IsDeleted()) {
      CheckKO("Deleted Geometric Track", false);
    } else if (const auto* const edgeCurve = VyrAs<VyrEdgeCurve>(track); edgeCurve && !edgeCurve->CheckValidity()) {
      CheckKO("Wrong Geometric Track", true);
    }
  }
}

void VyrTopRibGeoNuplet::Dump(VyrKroOutput& out) {
  out << " GeoNuplet: Tag " << GetTag() << " Dimension=" << GetDimension() << " Type=" << type_
      << " CommonTrackOrientation=" << commonTrackOrientation_ << " NbOfUsers=" << nbOfUsers_
      << " IndexOfUsedExit=" << indexOfUsedExit_ << "\n";
  for (int i = 0; i < GetDimension(); ++i) {
    const VyrGeometry* const track = GetTrack(i);
    out << " Track " << i << " = ";
    if (!track) {
      out << "NULL";
    } else if (track->IsDeleted()) {
      out << "Deleted";
    } else {
      out << track->GetTypeName() << " " << track->GetTag();
      // End parameters and member curves are written for edge curves only; other tracks show just
      // type and tag.
      if (const auto* const edgeCurve = VyrAs<VyrEdgeCurve>(track)) {
        out << " from ";
        DumpParam(out, GetEndParam(i, -1));
        out << " to ";
        DumpParam(out, GetEndParam(i, 1));
        out << " Containing Curves: ";
        for (int k = 1; k <= edgeCurve->GetNbCurves(); ++k) {
          out << edgeCurve->GetCurve(k)->GetTypeName() << " " << edgeCurve->GetCurve(k)->GetTag() << " ";
        }
      }
    }
    out << "\n";
  }
}
