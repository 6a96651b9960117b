/*
 * Makes a shell from curves on a surface, or from a surface with limits and holes. The
 * constructors and the loop methods just store these inputs and register their geometry with the
 * base class. Build hands them to a new VyrSkinMaker, which does the geometry, and can then check
 * the finished shell for borders that cross. The maker is kept afterwards, because FindSource asks
 * it for the curve behind an edge. WriteBlock puts the stored inputs, not the result, into a
 * stream.
 */
#include "VyrSkinOperatorExt.h"

#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrFaceBoundaryIntersectionChecker.h"
#include "VyrGeoFactory.h"
#include "VyrKroStream.h"
#include "VyrLoop.h"
#include "VyrMathBox.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrRecordWriter.h"
#include "VyrShell.h"
#include "VyrWithReason.h"

// The curves given to a constructor become the first entry of borders_, which Build takes as the
// outer border when there is no surface. Limits and orientations that a constructor lacks are
// handed on as null.
VyrSkinOperatorExt::VyrSkinOperatorExt(VyrGeoFactory* factory, int n, VyrPCurve** pcurves, short* orientations,
                                       VyrBody* body, VyrBodyFreezeMode mode, VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {
  AddBorder(n, pcurves, nullptr, orientations);
}

VyrSkinOperatorExt::VyrSkinOperatorExt(VyrGeoFactory* factory, int n, VyrPCurve** pcurves, VyrBody* body,
                                       VyrBodyFreezeMode mode, VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {
  AddBorder(n, pcurves, nullptr, nullptr);
}

VyrSkinOperatorExt::VyrSkinOperatorExt(VyrGeoFactory* factory, int n, VyrPCurve** pcurves, VyrCrvLimits* limits,
                                       short* orientations, VyrBody* body, VyrBodyFreezeMode mode,
                                       VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {
  AddBorder(n, pcurves, limits, orientations);
}

VyrSkinOperatorExt::VyrSkinOperatorExt(VyrGeoFactory* factory, int n, VyrPCurve** pcurves, VyrCrvLimits* limits,
                                       VyrBody* body, VyrBodyFreezeMode mode, VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {
  AddBorder(n, pcurves, limits, nullptr);
}

VyrSkinOperatorExt::VyrSkinOperatorExt(VyrGeoFactory* factory, VyrPlane* plane, VyrMathBox& box, VyrBody* body,
                                       VyrBodyFreezeMode mode, VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {
  LimitByBox(plane, box);
}

// No limits are set here, so GetLimits falls back on those of the surface.
VyrSkinOperatorExt::VyrSkinOperatorExt(VyrGeoFactory* factory, VyrSurface* surface, VyrBody* body,
                                       VyrBodyFreezeMode mode, VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {
  SetSurface(surface);
}

VyrSkinOperatorExt::VyrSkinOperatorExt(VyrGeoFactory* factory, VyrTopData* data, int n, VyrPCurve** pcurves,
                                       VyrCrvLimits* limits)
    : VyrGeoToTopOperatorExt(factory, data, nullptr) {
  AddBorder(n, pcurves, limits, nullptr);
}

VyrSkinOperatorExt::VyrSkinOperatorExt(VyrGeoFactory* factory, VyrTopData* data, int n, VyrPCurve** pcurves,
                                       VyrCrvLimits* limits, short* orientations)
    : VyrGeoToTopOperatorExt(factory, data, nullptr) {
  AddBorder(n, pcurves, limits, orientations);
}

VyrSkinOperatorExt::VyrSkinOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrPlane* plane, VyrMathBox& box)
    : VyrGeoToTopOperatorExt(factory, data, nullptr) {
  LimitByBox(plane, box);
}

VyrSkinOperatorExt::VyrSkinOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrSurface* surface)
    : VyrGeoToTopOperatorExt(factory, data, nullptr) {
  SetSurface(surface);
}

VyrSkinOperatorExt::~VyrSkinOperatorExt() = default;

// ---- Inputs

void VyrSkinOperatorExt::SetSurface(VyrSurface* surface) {
  surface_ = surface;
  // A null surface is stored but not registered; Build then looks for a border instead.
  if (surface) AddGeometry(surface);
}

// The rectangle of the plane that lies under the box.
void VyrSkinOperatorExt::LimitByBox(VyrPlane* plane, const VyrMathBox& box) {
  SetSurface(plane);
  VyrMathPoint corners[8];
  // The limits are set before the inputs are tested. If the plane is null or the box has no
  // corners, GetLimits thus returns limits without content and not those of the whole plane.
  limits_.emplace();
  if (!plane || !box.GetExtremities(corners)) return;
  // All eight corners are needed, as the plane may lie at any angle to the box. For a plane along
  // x and y, a box of 10 by 20 by 5 gives a rectangle of 10 by 20.
  for (const VyrMathPoint& corner : corners) {
    VyrSurParam at;
    plane->GetParam(corner, at);
    limits_->AddInside(at);
  }
}

void VyrSkinOperatorExt::AddBorder(int n, VyrPCurve** pcurves, const VyrCrvLimits* limits, const short* orientations) {
  // The order of the calls counts: without a surface the first border is the outer one, while with
  // a surface all of them are holes.
  borders_.push_back(VyrMakeCurveParts(n, pcurves, limits, orientations));
  for (const VyrCurvePart& part : borders_.back()) AddGeometry(part.curve);
}

// This adds a loop just as AddInternalLoop does, so loops given before remain.
void VyrSkinOperatorExt::SetInternalLoop(int n, VyrPCurve** pcurves, VyrCrvLimits* limits, short* orientations) {
  AddBorder(n, pcurves, limits, orientations);
}

void VyrSkinOperatorExt::AddInternalLoop(int n, VyrPCurve** pcurves, VyrCrvLimits* limits, short* orientations) {
  AddBorder(n, pcurves, limits, orientations);
}

void VyrSkinOperatorExt::GetLimits(VyrSurLimits& limits) {
  // Limits set for this operator go first, then those of the surface, and without either the
  // caller gets default ones.
  limits = limits_ ? *limits_ : surface_ ? surface_->GetLimits() : VyrSurLimits();
}

// ---- Run

VyrShell* VyrSkinOperatorExt::GetShell() const {
  // The downward cast holds because Build returns nothing but a VyrShell.
  return static_cast<VyrShell*>(const_cast<VyrDomain*>(GetBuilt()));
}

VyrDomain* VyrSkinOperatorExt::Build(VyrBody* into) {
  // A new maker for each run, so that no sides or faces of an earlier run get into this shell.
  maker_ = std::make_unique<VyrSkinMaker>(into, GetTolerance());
  // The limits are changed on a copy, as WriteBlock has to write the borders as they were given.
  std::vector<VyrSkinMaker::Border> borders = borders_;
  // Unless limits are to be used, each curve counts over its whole length, even if limits were
  // passed with it.
  if (!usesLimits_) {
    for (VyrSkinMaker::Border& border : borders) {
      for (VyrCurvePart& part : border) part.limits = part.curve->GetLimits();
    }
  }
  if (surface_) {
    VyrSurLimits limits;
    GetLimits(limits);
    double low[2], high[2], lowest[2], highest[2];
    limits.GetExtremities(low[0], low[1], high[0], high[1]);
    surface_->GetMaxLimits().GetExtremities(lowest[0], lowest[1], highest[0], highest[1]);
    for (const int k : {0, 1}) {
      // Closing widens the limits to the outermost ones of the surface, and only where it is
      // periodic. With u limited to 0 to 90 and outermost limits 0 to 360, closes_[0] gives 0 to
      // 360. In a direction without a period the flag has no effect.
      if (!closes_[k] || surface_->GetPeriod(k + 1) == 0) continue;
      low[k] = lowest[k];
      high[k] = highest[k];
    }
    limits.SetExtremities(low[0], low[1], high[0], high[1], surface_);
    maker_->AddSurface(surface_, limits, borders);
  } else if (!borders.empty() && !borders.front().empty()) {
    // The first curve decides the surface. The maker refuses curves that lie on another one.
    maker_->AddFace(static_cast<VyrPCurve*>(borders.front().front().curve)->GetSurface(), borders);
  } else {
    // There is neither a surface nor a first border with a curve in it.
    throw VyrTopOpInError("TopOpInNull");
  }
  VyrShell* const shell = maker_->MakeShell();
  // The check works on the edges and faces of the shell, so it can't come earlier.
  if (checks_) CheckBorders(shell);
  return shell;
}

void VyrSkinOperatorExt::CheckBorders(VyrShell* shell) const {
  VyrFaceBoundaryIntersectionChecker checker(shell->GetFactory(), nullptr, nullptr);
  checker.SetShellToCheck(shell);
  checker.Run();
  // Zero means that no crossing was found. Otherwise the first diagnosis alone is reported.
  if (!checker.GetLogicalResult()) return;
  VyrEdge *first = nullptr, *second = nullptr;
  checker.GetDiagnosis(0)->GetEdges(first, second);
  bool isOneBorder = false;
  for (const VyrFace* const face : VyrCellsOf<VyrFace>(shell)) {
    for (int i = 1; i <= face->GetNbDomains(); ++i) {
      // If one loop owns both edges, a border crosses itself; if no loop does, two different
      // borders cross. This just chooses the message, as both cases are refused.
      isOneBorder |= face->GetDomain(i)->Owns(first) && face->GetDomain(i)->Owns(second);
    }
  }
  // The shell is taken back before the throw, and after the loop above, which still reads its
  // faces.
  shell->GetFactory()->Remove(shell);
  throw VyrWithReason(VyrTopOpInError("TopOpInBorderCrossesItself"),
                      isOneBorder
                          ? "a border crosses itself, as where the radius of a corner is too large for its sides"
                          : "two borders cross: draw holes that overlap as one");
}

VyrGeometry* VyrSkinOperatorExt::FindSource(const VyrCell* cell) const {
  // With a surface each cell is traced to it, edges included. Without one the maker must exist, so
  // Build has to run first.
  return surface_ ? static_cast<VyrGeometry*>(surface_) : maker_->GetSource(cell);
}

void VyrSkinOperatorExt::WriteBlock(VyrKroStream& stream) const {
  VyrRecordWriter record(stream, 2);
  record.Write(GetOptions(), kGeoToTopOptions);
  stream.WriteShort(constructorType_);
  // Each optional value follows a flag that tells whether it is there, so a reader must take the
  // fields in exactly this order.
  stream.WriteShort(surface_ != nullptr);
  if (surface_) stream.WriteLong(static_cast<int>(surface_->GetPersistentTag()), "iSurface");
  stream.WriteShort(limits_.has_value());
  if (limits_) stream.WriteSurLimits(*limits_);
  // With a surface all borders are holes and an empty outer border is written. Three borders give
  // the first as outer and a count of 2 without a surface, but an empty one and a count of 3 with
  // it.
  const std::size_t firstHole = surface_ || borders_.empty() ? 0 : 1;
  VyrWriteCurveParts(stream, firstHole ? borders_.front() : VyrSkinMaker::Border());
  for (const bool closes : closes_) stream.WriteLong(closes);
  stream.WriteLong(static_cast<int>(borders_.size() - firstHole));
  for (std::size_t i = firstHole; i < borders_.size(); ++i) VyrWriteCurveParts(stream, borders_[i]);
}

// ---- Arrays

void VyrSkinOperatorExt::CreateArraysForSkinOperator(const VyrListPtrVyrPCurve& list,
                                                     const VyrRawColl<VyrCrvLimits>& limitList,
                                                     const VyrRawCollint& orientationList, VyrPCurve**& pcurves,
                                                     VyrCrvLimits*& limits, short*& orientations) {
  const int count = list.Size();
  // The arrays belong to the caller, who gives them back through DeleteArraysForSkinOperator. The
  // lists count from 1 and the arrays from 0.
  pcurves = new VyrPCurve*[count];
  limits = new VyrCrvLimits[count];
  orientations = new short[count];
  for (int i = 0; i < count; ++i) {
    pcurves[i] = list[i + 1];
    // The lists of limits and orientations may be shorter than that of the curves. With three
    // curves and one entry in each, curves 2 and 3 get their own full limits and orientation 1.
    limits[i] = i < limitList.Size() ? limitList[i + 1] : list[i + 1]->GetLimits();
    orientations[i] = i < orientationList.Size() ? static_cast<short>(orientationList[i + 1]) : 1;
  }
}

// Takes arrays made with new[]; null is allowed and does nothing. The caller's pointers are not
// reset and must not be used again.
void VyrSkinOperatorExt::DeleteArraysForSkinOperator(VyrPCurve** pcurves, VyrCrvLimits* limits, short* orientations) {
  delete[] pcurves;
  delete[] limits;
  delete[] orientations;
}
