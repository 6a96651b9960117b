/*
 * Checks a nuplet for consistency, writes it out as text and turns its tracks into bodies or
 * labelled debug geometry. The check compares the topological tracks with the geometric solution
 * in range, curve and sense, and reports differences through CheckKO. Bodies are built from clones
 * of the track's geometry. What is shown through ShowTrack goes with debugGeometries_, which
 * CleanDebug clears and DisplayAsExtra reduces to grey leftovers.
 */
#include <cmath>
#include <string>

#include "BodiesFromCells.h"
#include "RibDebugDisplay.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCloneManager.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKroActivateDebug.h"
#include "VyrKroDebug.h"
#include "VyrKroOutput.h"
#include "VyrPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopRib.h"
#include "VyrTopRibNuplet.h"
#include "VyrVertex.h"

// Self-check of a nuplet, its dump, and its tracks to look at.

namespace {

std::string GetName(const VyrTopRibSupport& support) {
  char name[64];
  // The length comes from GetString, so the buffer needs no initial value.
  return {name, static_cast<std::size_t>(support.GetString(name))};
}

// Puts a slash between the names but not before the first: supports named A, B and C give A/B/C.
std::string GetNames(const VyrTopRibNuplet& nuplet) {
  std::string names;
  for (int i = 1; i <= nuplet.GetDimension(); ++i) names += (i > 1 ? "/" : "") + GetName(*nuplet.GetSupp(i));
  return names;
}
}  // namespace

// ---- Check and dump

void VyrTopRibNuplet::Check() {
  if (geoNuplet_) {
    CheckSolution();
  } else {
    CheckKO("_GeoNuplet is NULL", 1);
  }
  const VyrGeoFactory* const factory = GetFactory();
  // The limits test needs the factory's resolution, so without a factory only the solution is
  // checked.
  if (!factory) return;
  for (int i = 1; i <= GetDimension(); ++i) {
    auto* const edge = VyrAs<VyrEdge>(GetTrack(i));
    for (const int side : {-1, 1}) {
      VyrCrvParam param;
      VyrCurve* curve = nullptr;
      // An end for which no parameter can be given isn't reported; the test covers only those that
      // have one.
      if (GetEndParam(side, i, param, &curve)) {
        if (!curve) {
          CheckKO("Geometric Track is Null", 1);
        } else if (!curve->GetMaxLimits().IsContaining(param, factory->GetResolution())) {
          CheckKO(side == -1 ? "Backward End param is not inside track max limits"
                             : "Forward End param is not inside track max limits",
                  1);
        }
      }
      // Only an edge can carry an end point on a curve, so the vertices of other tracks are passed
      // over.
      VyrVertex* const vertex = edge ? GetEndVertex(side, i) : nullptr;
      if (vertex && !TopologicalBasic::GetGeometryOn(vertex, edge)) CheckKO("End Poec is NULL", 1);
    }
    GetSupp(i)->Check();
  }
}

// Each track runs along its geometric one, in the common sense as soon as there is one.
void VyrTopRibNuplet::CheckSolution() {
  // The caller has to make sure that geoNuplet_ exists, as Check does. Its tracks count from 0 and
  // those of the nuplet from 1, hence the k + 1 below.
  geoNuplet_->Check();
  const short common = geoNuplet_->GetCommonTrackOrientation();
  for (int k = 0; k < GetDimension(); ++k) {
    // Only tracks that are curves in the solution have a sense to compare.
    if (geoNuplet_->GetTrackDimension(k) != 1) continue;
    const auto* const geometric = VyrAs<VyrEdgeCurve>(geoNuplet_->GetTrack(k));
    if (!geometric) throw QuillonInternalError(QuillonFault::NoGeometry);
    const auto* const edge = VyrAs<VyrEdge>(GetTrack(k + 1));
    if (!edge) {
      // A transition is a point of the solution.
      if (!transition_) CheckKO("Nuplet Track Dimension # GeoNuplet Track Dimension", 0);
      continue;
    }
    // The edge's sense on its curve times the curve's sense along the geometric track has to equal
    // the expected product. With -1 * 1 on one side and track 1, nuplet -1 and common 1 on the
    // other, both give -1 and agree. A common sense other than 1 or -1 skips this test.
    short onCurve = 1, alongGeometric = 1;
    const VyrEdgeCurve* const curve = edge->GetCurve(&onCurve);
    if (!curve || !curve->IsContaining(geometric, &alongGeometric)) {
      CheckKO("Wrong EdgeCurves", 1);
    } else if (std::abs(common) == 1 &&
               onCurve * alongGeometric != geoNuplet_->GetTrackOrientation(k) * orientation_ * common) {
      CheckKO("Wrong orientations", 1);
    }
  }
}

void VyrTopRibNuplet::Dump(VyrKroOutput& out) {
  out << " Tag=" << GetTag() << " Orientation=" << orientation_ << " Dimension=" << GetDimension();
  if (transition_) out << " Transition";
  out << "\n";
  for (int i = 1; i <= GetDimension(); ++i) {
    const VyrCell* const track = GetTrack(i);
    out << " Track " << i << " = ";
    if (track) {
      out << (track->GetDimension() == 1 ? "Edge " : "Vertex ") << track->GetTag();
    } else {
      out << "NULL";
    }
    for (const int side : {-1, 1}) {
      // It starts at 0, so an end not marked as bounding is written as Cutting; a missing vertex
      // is written with tag 0.
      unsigned char isBounding = 0;
      const VyrVertex* const vertex = GetEndVertex(side, i, &isBounding);
      VyrCrvParam param;
      GetEndParam(side, i, param);
      out << (side == -1 ? " from" : " to") << " Vertex " << (vertex ? vertex->GetTag() : 0)
          << (isBounding ? " Bounding" : " Cutting") << " Param=[" << param.GetParam() << "]";
    }
    out << "\n";
    if (supports_[i - 1]) supports_[i - 1]->Dump(out, 0);
    out << "\n";
  }
  if (geoNuplet_) geoNuplet_->Dump(out);
}

// ---- Bodies

VyrBody* VyrTopRibNuplet::CreateBodyWithTrackOnSupport(int i) {
  // Copies the track on support i into a body of its own. The result is null for a support out of
  // range or when a part of the track is missing.
  VyrBody* const working = GetCreationBody();
  if (!working || i < 1 || i > GetDimension()) return nullptr;
  VyrGeoFactory* const factory = working->GetFactory();
  VyrCell* const track = GetTrack(i);
  // A track reduced to a vertex gets a body with just that vertex and needs none of the curve data
  // below.
  if (auto* const vertex = VyrAs<VyrVertex>(track)) return CreateBodyMonoVertex(vertex, factory, nullptr, 1);
  const auto* const edge = VyrAs<VyrEdge>(track);
  if (!edge) return nullptr;
  short orientation = 1;
  VyrEdgeCurve* const curve = edge->GetCurve(&orientation);
  VyrVertex* const start = GetEndVertex(-1, i);
  VyrVertex* const end = GetEndVertex(1, i);
  VyrPointOnEdgeCurve* const startPoint = GetEndPointOnEdgeCurve(-1, i);
  VyrPointOnEdgeCurve* const endPoint = GetEndPointOnEdgeCurve(1, i);
  if (!curve || !start || !end || !startPoint || !endPoint) return nullptr;

  // All five objects go through one run, so that the cloned points and vertices refer to the
  // cloned curve and not to the original one.
  VyrCloneManager clones(factory);
  for (VyrGeometry* const object : VyrListPtrVyrGeometry{start, end, startPoint, endPoint, curve}) clones.Add(object);
  clones.Run();
  const auto imageOf = [&clones]<class T>(T* object) { return static_cast<T*>(clones.ReadImage(object)); };
  // The copy runs along the nuplet, so both senses are multiplied: a curve sense of -1 on a nuplet
  // of orientation -1 gives 1.
  VyrEdge* const copy = working->CreateEdge(imageOf(curve), static_cast<short>(orientation * orientation_));
  copy->SetVertex(imageOf(start), 1, imageOf(startPoint));
  copy->SetVertex(imageOf(end), -1, imageOf(endPoint));
  VyrBody* const body = CreateBodyMonoWireMonoEdge(copy, factory, nullptr, 1);
  // The edge only served as a model for the body, so it can go only after the body has been
  // created.
  factory->Remove(copy);
  return body;
}

void VyrTopRibNuplet::CreateBodiesWithTracks(VyrListPtrVyrBody& bodies) {
  for (int i = 1; i <= GetDimension(); ++i) {
    // Solutions outside their support are left out, as they have no track there worth a body.
    if (GetSolTypeOnSupport(i) & VyrTopRibSupport::kOutside) continue;
    const VyrTopRibSupport* const support = GetSupp(i);
    const VyrCell* const cell = support->GetSuppCell();
    const int type = support->GetSupportType();
    // A support of type 1 is taken with whatever cell it has, one of type 2 only when its cell is
    // a face.
    if (!cell || (type != 1 && !(type == 2 && cell->GetDimension() == 2))) continue;
    try {
      if (VyrBody* const body = CreateBodyWithTrackOnSupport(i)) bodies.Append(body);
    } catch (const VyrError&) {
      // The other tracks are worth seeing all the same.
    }
  }
}

// ---- Display

void VyrTopRibNuplet::ShowTrack(VyrGeoFactory* factory, VyrKroActivateDebug* debug, VyrTopDbgAttribut* attributes,
                                VyrTopRib* rib) {
  // The label names the owner: nuplet 34 of rib 12 gives r12 n34, and without a rib just n34.
  std::string owner = "n" + std::to_string(GetTag());
  if (rib) owner = "r" + std::to_string(rib->GetTag()) + " " + owner;
  ShowTracks(factory, debug, attributes, " " + owner, &debugGeometries_);
}

void VyrTopRibNuplet::ShowTrackWithTag(VyrGeoFactory* factory, VyrKroActivateDebug* debug,
                                       VyrTopDbgAttribut* attributes, VyrTopRib*) {
  // No owner text and no list are handed over, and the rib isn't used.
  ShowTracks(factory, debug, attributes, "", nullptr);
}

void VyrTopRibNuplet::ShowTracks(VyrGeoFactory* factory, VyrKroActivateDebug* debug, VyrTopDbgAttribut* attributes,
                                 const std::string& owner, VyrListPtrVyrGeometry* shown) {
  constexpr int kRemoveMode = 3;
  try {
    if (!factory) factory = GetFactory();
    if (!factory) return;
    // The size is kept to see later whether debugGeometries_ has changed; if it hasn't, the
    // breakpoint is skipped.
    const int before = debugGeometries_.Size();
    const auto show = [&](int support, const std::string& label) {
      ShowNuplet(factory, this, support, 0, kRemoveMode, GetStandardDisplay(), (label + owner).c_str(), shown,
                 attributes);
    };
    // One track shared by the supports is drawn once, under all their names; otherwise each
    // support gets its own drawing and name.
    if (IsSingleTrack()) {
      VyrKroOutput::GetOut() << "\n----- Nuplet_" << GetTag() << GetNames(*this) << "\n";
      show(1, GetNames(*this));
    } else {
      for (int i = 1; i <= GetDimension(); ++i) show(i, GetName(*GetSupp(i)));
    }
    if (debug && debugGeometries_.Size() != before) debug->BreakPoint("Track Cells");
  } catch (const VyrError&) {
    // A display changes nothing, also when it fails.
  }
}

void VyrTopRibNuplet::CleanDebug(VyrListPtrVyrGeometry* list) {
  // A null list stands for the nuplet's own debug geometry.
  ClearDebugGeometry(list ? *list : debugGeometries_);
}

void VyrTopRibNuplet::DisplayAsExtra() {
  if (debugGeometries_.Size() == 0) return;
  constexpr int kGrey = 15;
  VyrGeoFactory* const factory = GetFactory();
  // The survivors are gathered in a second list, so the one being walked isn't changed inside the
  // loop.
  VyrListPtrVyrGeometry kept;
  for (VyrGeometry* const geometry : debugGeometries_) {
    // Curves and other geometry stay, in grey, when debug option 5 is on. Points go in either
    // case, and with the option off everything does.
    if (GetTopRibDebug(5) && !VyrAs<VyrPoint>(geometry)) {
      VyrKroDebug::PutColor(geometry, kGrey, kGrey, kGrey);
      kept.Append(geometry);
    } else if (factory) {
      factory->Remove(geometry);
    }
  }
  debugGeometries_ = kept;
}
