/*
 * Builds the cells of the swept body and their borders, and gathers them into domains. Center
 * domains are combined with profile domains: cells of wires and points are multiplied directly,
 * while for faces the skin is collected from lateral faces and caps. Both ways go through
 * TopoExtrude on two cells, which looks up the pair, returns its cell when there is one, and
 * otherwise creates it and bounds it by calling itself on lower cells. Uses carries the cells with
 * their senses to AddDomains. CloseLoops works on finished faces, so it has to follow.
 */
#include <algorithm>

#include "VyrBody.h"
#include "VyrBorderIterator.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrPGMExtruder.h"
#include "VyrSweepBasic.h"
#include "VyrTolerance.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWithReason.h"

// The cells of a sweep before they have geometry. The border of a product is made of the products with the borders, and
// all products are made once, so neighbours share them.

// ---- Domains

void VyrSweepBasic::TopoExtrude() {
  for (VyrDomain* const domain : VyrDomainsOf(center_)) {
    for (int j = 1; j <= profile_->GetNbDomains(); ++j) TopoExtrude(*domain, *profile_->GetDomain(j));
  }
}

void VyrSweepBasic::TopoExtrude(const VyrDomain& center, VyrDomain& profile) {
  if (IsDegenerate(&profile)) return AddStandingPoint(profile);
  Uses uses;
  if (profile.GetDimension() < 2) {
    for (int i = 1; i <= center.GetNbCells(); ++i) {
      for (int j = 1; j <= profile.GetNbCells(); ++j) {
        short ofCenter = 1, ofProfile = 1;
        VyrCell* const path = center.GetCell(i, &ofCenter);
        if (VyrCell* const cell = TopoExtrude(path, profile.GetCell(j, &ofProfile))) {
          uses.Add(cell, ofCenter * ofProfile);
        }
      }
    }
  } else if (profile.GetDimension() == 2) {
    RequireOneSide(center, profile);
    TopoMerge(center, profile, uses);
  }
  AddDomains(uses);
}

// The result has the caller's own vertex.
void VyrSweepBasic::AddStandingPoint(VyrDomain& point) {
  VyrCell *const vertex = point.GetCell(1), *const own = GetGiven(vertex);
  // When the caller's vertex is the profile's own, the domain can be used as it is; otherwise a
  // new one is made round the caller's vertex.
  if (own == vertex) return GetWorkingBody()->AddDomain(&point);
  VyrDomain* const domain = GetWorkingBody()->CreateVertexDomain();
  domain->AddCell(own);
  GetWorkingBody()->AddDomain(domain);
}

// A shell that turns one side to the sweep here and the other one there would pass through itself.
void VyrSweepBasic::RequireOneSide(const VyrDomain& center, const VyrDomain& shell) const {
  int first = 0;
  for (int i = 1; i <= center.GetNbCells(); ++i) {
    short along = 1;
    const auto& path = static_cast<const VyrEdge&>(*center.GetCell(i, &along));
    for (int j = 1; j <= shell.GetNbCells(); ++j) {
      short sense = 1;
      const VyrCell* const face = shell.GetCell(j, &sense);
      // A path edge and a face that are both used backwards cancel out: -1 * -1 * 1 = 1. A first
      // of 0 means that no side was seen yet.
      const int side = along * sense * GetOrientation(path, static_cast<const VyrFace&>(*face));
      if (first != 0 && side != first)
        throw VyrWithReason(
            VyrTopOpInError(10, "TopOpInInvalidGeometry"),
            "the profile turns both sides to the sweep, so the result would pass through itself: sweep its "
            "parts by themselves");
      first = side;
    }
  }
}

void VyrSweepBasic::AddDomains(const Uses& uses) {
  VyrListPtrVyrDomain made;
  // Made from the configuration alone, so that building the domains writes to no journal of the
  // caller.
  VyrTopData withoutJournal(GetSoftwareConfiguration());
  if (uses.cells.Size())
    VyrTopToolsCreateDomains(GetWorkingBody(), uses.cells, uses.senses, made, &withoutJournal).Run();
}

// ---- Around swept faces

void VyrSweepBasic::TopoMerge(const VyrDomain& center, const VyrDomain& profile, Uses& skin) {
  for (int i = 1; i <= profile.GetNbCells(); ++i) {
    AddLateralFaces(center, static_cast<const VyrFace&>(*profile.GetCell(i)), skin);
  }
  for (int i = 1; i <= center.GetNbCells(); ++i) {
    AddCaps(static_cast<const VyrEdge&>(*center.GetCell(i)), profile, skin);
  }
}

void VyrSweepBasic::AddLateralFaces(const VyrDomain& center, const VyrFace& face, Uses& uses) {
  for (int i = 1; i <= center.GetNbCells(); ++i) {
    auto& path = static_cast<VyrEdge&>(*center.GetCell(i));
    const short orientation = GetOrientation(path, face);
    VyrBorderIterator border(&face);
    short side = 1;
    while (VyrCell* const edge = border.Next(&side)) {
      VyrCell* const lateral = edge->GetDimension() == 1 ? TopoExtrude(&path, edge) : nullptr;
      // Null for an edge that stands still or lies between faces. The sign is minus where AddCaps
      // has plus, so that lateral faces and caps turn the same side to the swept matter.
      if (lateral) uses.Add(lateral, -side * orientation);
    }
  }
  // A vertex inside the face sweeps a wire of its own.
  for (VyrLoop* const loop : VyrDomainsOf(&face)) {
    // This call adds the wire to the body itself, so nothing goes into uses.
    if (loop->GetDimension() == 0) TopoExtrude(center, *loop);
  }
}

void VyrSweepBasic::AddCaps(const VyrEdge& center, const VyrDomain& profile, Uses& uses) {
  for (const short side : {1, -1}) {
    VyrVertex* const end = side == 1 ? center.GetStartVertex() : center.GetEndVertex();
    if (!end || IsLeftOut(end)) continue;
    for (int i = 1; i <= profile.GetNbCells(); ++i) {
      VyrCell* const face = profile.GetCell(i);
      if (VyrCell* const cap = TopoExtrude(end, face)) {
        // For a face that looks along the path, the start cap gets 1 and the end cap -1: both look
        // into the swept matter.
        uses.Add(cap, side * GetOrientation(center, static_cast<const VyrFace&>(*face)));
      }
    }
  }
}

bool VyrSweepBasic::IsLeftOut(const VyrCell* centerVertex) const {
  if (GetSection().leavesCapsOut) return true;
  // The bits refer to the first edge of the center: 1 leaves out its start, 2 its end, 3 both.
  const auto& first = static_cast<const VyrEdge&>(*center_->GetDomain(1)->GetCell(1));
  return ((capsLeftOut_ & 1) && centerVertex == first.GetStartVertex()) ||
         ((capsLeftOut_ & 2) && centerVertex == first.GetEndVertex());
}

// 1 when the face's oriented normal looks along the path, -1 when against it. Where the face runs along the sweep the
// normal tells nothing, so the clearest place decides. A face that turns both sides to the sweep would pass through
// itself.
short VyrSweepBasic::GetOrientation(const VyrEdge& center, const VyrFace& profile) const {
  short ofCenter = 1;
  const VyrEdgeCurve* const path = center.GetCurve(&ofCenter);
  // Both start at 0, so most is never negative and least never positive. Values of -0.8 and -0.3
  // leave most at 0 and least at -0.8: no side is mixed, and the result is -ofCenter.
  double most = 0, least = 0;
  const auto look = [&](const VyrSurParam& at) {
    VyrMathVector normal;
    VyrMathDirection way;
    if (!profile.EvalNormal(at, normal)) return;
    definition_->GetExtruder()->GetDeriv(profile.GetSurface(), at, path, way);
    most = std::max(most, normal * way);
    least = std::min(least, normal * way);
  };
  VyrSurParam inside;
  if (profile.GetInnerParam(inside)) look(inside);
  VyrBorderIterator border(&profile);
  while (VyrCell* const edge = border.Next()) {
    VyrCrvParam start, end, at;
    const auto* const pcurve = dynamic_cast<const VyrPCurve*>(border.GetLink(nullptr, &start, &end));
    if (!pcurve || FindStanding(edge)) continue;
    // A corner alone may look the other way. Its vertex may stand still and tells nothing.
    for (const double ratio : {0.01, 0.25, 0.5, 0.75, 0.99}) {
      at.SetParam(ratio, start, end);
      look(pcurve->EvalSurParam(at));
    }
  }
  const VyrTolerance& tolerance = GetFactory()->GetTolerance();
  if (std::max(most, -least) < tolerance.GetThreshold()) {
    throw type_ == VyrSweepInternalRevolution
        ? VyrTopOpInError(24, "TopOpInProfilePerpendicularToAxis")
        : VyrWithReason(VyrTopOpInError(10, "TopOpInInvalidGeometry"), "a part of the profile runs along the sweep");
  }
  // It takes clear values on both sides to fail; a small one within the angular tolerance is let
  // through.
  if (std::min(most, -least) > tolerance.GetAngularTolerance())
    throw VyrWithReason(VyrTopOpInError(10, "TopOpInInvalidGeometry"),
                        "a face of the profile turns both sides to the sweep, so the result would pass through itself");
  // The derivative follows the curve, so ofCenter turns the answer to the way of the edge: with a
  // reversed curve, -ofCenter is 1.
  return most < -least ? -ofCenter : ofCenter;
}

// ---- Products

// Null for what sweeps nothing: cells that stand still, and cells inside the swept matter.
VyrCell* VyrSweepBasic::TopoExtrude(VyrCell* center, VyrCell* profile) {
  const int ofCenter = center->GetDimension(), ofProfile = profile->GetDimension();
  VyrSweepSpecCell *centerSpec = GetCenter(center), *profileSpec = GetProfile(profile);
  if (VyrCell* const standing = FindStanding(profile)) {
    if (ofCenter == 1) return nullptr;
    // Center vertices all lead to the pair with center vertex 0 here, so a standing cell is made
    // once and shared along the path.
    centerSpec = GetSection().centerSpec->GetSpecCell(0, 0);
    profileSpec = GetProfile(standing);
  }
  // An edge between two profile faces would sweep a wall inside the matter. An edge of a plain
  // wire bounds no face, counts as free and is swept.
  if (ofCenter == 1 && ofProfile == 1 && !profileSpec->IsFree(profileSpec_.get())) return nullptr;
  // A cap belongs at an end of the path: a vertex between two center edges counts 2 and gets none.
  if (ofCenter == 0 && ofProfile == 2 && !centerSpec->IsFree(GetSection().centerSpec.get())) return nullptr;
  VyrSweepBRepCell* const pair = GetBrepCell(centerSpec, profileSpec);
  if (pair->GetBCell()) return pair->GetBCell();
  VyrCell* const cell = GetWorkingBody()->CreateCell(ofCenter + ofProfile);
  pair->SetBCell(cell);
  if (ofCenter + ofProfile == 1) {
    BoundEdge(*cell, center, profile);
  } else if (ofCenter == 1 && ofProfile == 1) {
    BoundLateralFace(*cell, static_cast<VyrEdge&>(*center), static_cast<VyrEdge&>(*profile));
  } else if (ofProfile == 2) {
    BoundCap(*cell, center, static_cast<const VyrFace&>(*profile));
  }
  return cell;
}

void VyrSweepBasic::BoundEdge(VyrCell& edge, VyrCell* center, VyrCell* profile) {
  const bool isAlongCenter = center->GetDimension() == 1;
  // One of the two cells has dimension 1, and its ends, paired with the other cell, are the ends
  // of the new edge.
  VyrBorderIterator ends(isAlongCenter ? center : profile);
  short side = 1;
  while (VyrCell* const end = ends.Next(&side)) {
    edge.AddBoundingCell(isAlongCenter ? TopoExtrude(end, profile) : TopoExtrude(center, end), side);
  }
}

// Along the way of the first end, then back; a side that stands still is only a point.
void VyrSweepBasic::BoundLateralFace(VyrCell& face, VyrEdge& center, VyrEdge& profile) {
  VyrLoop* const loop = GetWorkingBody()->CreateLoop();
  face.AddDomain(loop);
  const auto add = [&](VyrCell* side, short sense) {
    if (side) loop->AddCell(side, sense);
  };
  // With path c0 to c1 and profile v0 to v1, the loop runs (c1,v0), (c0,v0), (c0,v1), (c1,v1) and
  // back. Another order or sense would break this chain.
  add(TopoExtrude(&center, profile.GetStartVertex()), -1);
  add(TopoExtrude(center.GetStartVertex(), &profile), 1);
  add(TopoExtrude(&center, profile.GetEndVertex()), 1);
  add(TopoExtrude(center.GetEndVertex(), &profile), -1);
}

void VyrSweepBasic::BoundCap(VyrCell& cap, VyrCell* center, const VyrFace& profile) {
  VyrBorderIterator border(&profile);
  VyrDomain *source = nullptr, *loop = nullptr;
  short side = 1;
  bool isNew = false;
  while (VyrCell* const cell = border.Next(&side, &source, &isNew)) {
    // The flag marks the first cell of a border domain, so loop is set before a cell goes in.
    if (isNew) {
      loop = GetWorkingBody()->CreateDomain(source->GetDimension(), 2, source->GetLocation());
      cap.AddDomain(loop);
    }
    loop->AddCell(TopoExtrude(center, cell), side);
  }
}

void VyrSweepBasic::CloseLoops() const {
  VyrListPtrVyrCell faces;
  GetWorkingBody()->GetAllCells(faces, 2);
  try {
    for (const VyrCell* face : faces) {
      for (VyrDomain* const domain : VyrDomainsOf(face)) domain->Completed();
    }
  } catch (const VyrSubdInternalError&) {
    // An internal error while completing a domain reaches the caller as an input error of the
    // sweep.
    throw VyrTopOpInError("TopOpInSweepEmptyResult_ERR_7064");
  }
}
