/*
 * Bevels edges of a solid with a small ribbon operator. BevelRibbon holds a BevelInit for each
 * edge passed to Bevel; ComputeRibbon runs them, lets their ribs grow both ways and collects them,
 * and CreateRibbon, which has to come after it, makes faces of them and sews these to the solid.
 * While a rib grows, a BevelNuplet computes each stretch: BevelShape makes the band, its
 * intersections with the two supports become the tracks, and a BevelGeoNuplet carries all three.
 * Width, convexity and the bands made so far are shared through the macro tool.
 */
#pragma once
#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <optional>
#include <vector>

#include "PlaneRib.h"
#include "SmallRib.h"
#include "VyrAs.h"
#include "VyrCone.h"
#include "VyrCurveFoot.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrIntersectionSurSur.h"
#include "VyrKroJournalList.h"
#include "VyrLoop.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrRibInit.h"
#include "VyrRibTopOp.h"
#include "VyrTopRib.h"
#include "VyrTopologicalOperator.h"

// A small ribbon operator that runs from start to end, as those of hosts do: it bevels edges of a solid. The edges lie
// between planes, or between a plane and a cylinder that stands on it; edges that go on smoothly come along.

// The band over a convex or concave edge between two surfaces: where it meets each of them it has the same distance
// from the edge.
class BevelShape {
public:
  // The normals look out of the matter. Null for surfaces between which there is no such band.
  static VyrSurface* Create(VyrGeoFactory& factory, VyrSurface* surfaces[2], const short outward[2], bool isConvex,
                            double width) {
    // The directions away1 and away2 below lead out of the other plane's matter. At a convex edge
    // the faces lie on the opposite side, at a concave one on that side, so the signed width leads
    // from the edge into the faces in both cases.
    const double inwards = isConvex ? -width : width;
    auto *const plane1 = VyrAs<VyrPlane>(surfaces[0]), *const plane2 = VyrAs<VyrPlane>(surfaces[1]);
    if (plane1 && plane2) {
      const VyrMathVector n1 = plane1->GetNormal() * outward[0], n2 = plane2->GetNormal() * outward[1];
      // Takes from each normal its part along the other one. What is left of n2 lies in the first
      // plane at right angles to the edge, and what is left of n1 does the same in the second.
      VyrMathVector away1 = n2 - n1 * (n1 * n2), away2 = n1 - n2 * (n1 * n2);
      // For unit normals this length is the sine of the angle between them, and the same for both
      // vectors. Planes that are nearly parallel have no edge in common, and normalising would
      // divide by almost nothing.
      if (away1.Norm() < 1e-6) return nullptr;
      away1.Normalize(), away2.Normalize();
      const VyrMathPoint& origin = plane1->GetOrigin();
      // Walks within the first plane until it meets the second. With normals (0, 0, 1) and (1, 0,
      // 0) and origins (0, 0, 0) and (5, 0, 0), away1 is (1, 0, 0), the step is 5 / 1, and the
      // point is (5, 0, 0).
      const VyrMathPoint onEdge = origin + away1 * (((plane2->GetOrigin() - origin) * n2) / (away1 * n2));
      // The vector across joins the places where the band meets the two planes. In the same
      // example, with a convex edge and a width of 1, these are (5, 0, -1) and (4, 0, 0), and
      // across is (-1, 0, 1).
      const VyrMathVector along = n1 ^ n2, across = (away1 - away2) * inwards;
      return factory.CreatePlane(VyrMathPlane(onEdge + away1 * inwards, along, across));
    }
    // From here on exactly one surface is a plane; flat is its index, and 1 - flat that of the
    // other.
    if (!plane1 && !plane2) return nullptr;
    const int flat = plane1 ? 0 : 1;
    auto* const cylinder = VyrAs<VyrCylinder>(surfaces[1 - flat]);
    VyrPlane* const plane = plane1 ? plane1 : plane2;
    const VyrMathVector up = plane->GetNormal() * outward[flat];
    // The cross product vanishes whether the axis points up or down, so both senses pass; the
    // frame of the cone makes up for the difference below.
    if (!cylinder || (cylinder->GetAxis().GetThirdDirection() ^ up).Norm() > 1e-6) return nullptr;
    const VyrMathAxis& axis = cylinder->GetAxis();
    // The point of the axis at the height of the plane.
    const VyrMathPoint centre = axis.GetOrigin() + up * ((plane->GetOrigin() - axis.GetOrigin()) * up);
    // The cone gets wider along its axis, and begins where it meets the cylinder.
    const bool growsOnPlane = (outward[1 - flat] > 0) != isConvex;
    // Four cases: on top of a pin the cone widens downwards and meets the plane at radius - width;
    // at the foot of a pin, also downwards, at radius + width; at the rim of a hole upwards, at
    // radius + width; and on the floor of a blind hole upwards, at radius - width.
    const VyrMathVector third = up * (growsOnPlane == isConvex ? 1 : -1);
    const VyrMathAxis down(centre + up * inwards, axis.GetFirstDirection(),
                           third ^ VyrMathVector(axis.GetFirstDirection()), third);
    // At 45 degrees a height of width takes width * sqrt(2) along the slope, about 1.41 for a
    // width of 1. The rest makes the band reach a little beyond both supports, so that its
    // intersections with them lie inside it and not on its border.
    const double length = width * std::sqrt(2), rest = 0.1 * width, radius = cylinder->GetRadius();
    // It begins at the same angle as the cylinder.
    double lowU, lowV, highU, highV;
    cylinder->GetLimits().GetExtremities(lowU, lowV, highU, highV);
    // When the cone points against the axis of the cylinder, its angle runs the other way round,
    // and the range has to be mirrored: 0.2 to 1 becomes -1 to -0.2.
    if (third * axis.GetThirdDirection() < 0) std::swap(lowU = -lowU, highU = -highU);
    return factory.CreateCone(down, radius, VyrPI / 4, lowU / radius, highU / radius,
                              growsOnPlane ? -rest : -length - rest, growsOnPlane ? length + rest : rest);
  }
};

// Made by BevelInit::Init, which fixes width and convexity for the whole rib. The nuplets read
// them from here and register each band that they finish, so that faces on it can be recognised
// later.
class BevelMacroTool : public LineMacroTool {
public:
  VYR_META_CLASS(BevelMacroTool, LineMacroTool)
  BevelMacroTool(VyrSoftwareConfiguration* configuration, double width, bool isConvex)
      : LineMacroTool(configuration), width_(width), isConvex_(isConvex) {}
  double GetWidth() const { return width_; }
  bool IsConvex() const { return isConvex_; }
  VyrTopRibTool* GetTool(VyrTopRibSupport** = nullptr, int = 0) override;
  void AddBand(VyrSurface* band) { bands_.Append(band); }
  // 1 where the band takes matter away, -1 where it adds some.
  int ComputeSkinFaceOrientation(VyrFace* face) override {
    // The answer 2 marks a face whose surface is none of the registered bands.
    return !bands_.Locate(face->GetSurface()) ? 2 : isConvex_ ? 1 : -1;
  }

private:
  double width_;
  bool isConvex_;
  // Refers to surfaces that the factory made. A band is added only once both of its tracks exist,
  // so one that was removed after a failure does not get in here.
  VyrListPtrVyrSurface bands_;
};

// Places belong together that are nearest to each other.
class BevelGeoNuplet : public LineGeoNuplet {
public:
  VYR_META_CLASS(BevelGeoNuplet, LineGeoNuplet)
  BevelGeoNuplet(std::vector<VyrGeometry*> tracks, int side, VyrSurface* band)
      : LineGeoNuplet(std::move(tracks), side), band_(band) {}
  VyrSurface* GetBand() const { return band_; }
  // Compares the directions at the middle of the first track and at the nearest place on the other
  // one; -1 means that they run against each other. The first track itself, and tracks that are
  // not curves, count as 1.
  short GetTrackOrientation(int track) override {
    if (!track || GetTrackDimension(0) != 1 || GetTrackDimension(track) != 1) return 1;
    auto *const first = static_cast<VyrCurve*>(GetTrack(0)), *const other = static_cast<VyrCurve*>(GetTrack(track));
    VyrCrvParam middle;
    middle.SetParam(0.5, first->GetLimits());
    return first->EvalFirstDerivative(middle) *
                       other->EvalFirstDerivative(FindPlace(*other, first->EvalPoint(middle))) <
                   0
               ? -1
               : 1;
  }
  // Leaves result as it was if the target is not a curve. The track it starts from is not checked,
  // so the caller has to name a curve there.
  void GetPointOnTrack(int from, VyrCrvParam& param, int to, VyrCrvParam& result) override {
    if (GetTrackDimension(to) != 1) return;
    result = FindPlace(*static_cast<VyrCurve*>(GetTrack(to)), static_cast<VyrCurve*>(GetTrack(from))->EvalPoint(param));
  }
  // Searches within the limits of the curve only, so a point beyond an end still gets a place on
  // the curve.
  static VyrCrvParam FindPlace(VyrCurve& curve, const VyrMathPoint& point) {
    return {VyrFindNearest(curve, point, curve.GetLimits()), &curve};
  }

private:
  VyrSurface* band_;
};

// One stretch of the band between two supports. It offers itself as its only solution, or none if
// the band or one of the tracks cannot be made.
class BevelNuplet : public LineNuplet {
public:
  VYR_META_CLASS(BevelNuplet, LineNuplet)
  using LineNuplet::LineNuplet;

  void ComputeSolutions(int direction, VyrListPtrVyrTopRibNuplet& solutions, int& usedInit, int&) override {
    VyrSurface* surfaces[2];
    short outward[2];
    for (const int i : {0, 1}) {
      auto* const face = static_cast<VyrFace*>(GetSupp(i + 1)->GetSuppCell());
      surfaces[i] = face->GetSurface();
      // The orientation of the face in its surface times that of the support tells whether the
      // normal looks out of the matter, as BevelShape expects. Supports count from 1, the arrays
      // here from 0.
      outward[i] = static_cast<short>(face->GetGeometryOrientation() * GetSupp(i + 1)->GetOrientation());
    }
    VyrSupContact starts[2];
    // If this stretch goes on from a neighbour, starts holds the vertices where its tracks have to
    // join on.
    const bool goesOn = PlaceStart(*this, direction, starts);
    usedInit = -1;
    auto& macroTool = *static_cast<BevelMacroTool*>(GetMacroTool());
    VyrSurface* const band =
        BevelShape::Create(*GetFactory(), surfaces, outward, macroTool.IsConvex(), macroTool.GetWidth());
    if (!band) return;
    VyrEdgeCurve* tracks[2];
    for (const int i : {0, 1}) {
      std::optional<VyrMathPoint> start;
      // Two surfaces may meet in several curves; the vertex picks the one that continues the
      // neighbour's track. Without it the first curve is taken.
      if (goesOn) start = starts[i].GetEndVertex()->GetMathPoint();
      tracks[i] = Intersect(surfaces[i], band, start);
    }
    // One track alone is of no use, so everything made so far goes back to the factory, the curves
    // before the surface on which they lie.
    if (!tracks[0] || !tracks[1]) {
      for (VyrEdgeCurve* const track : tracks) {
        if (track) GetFactory()->Remove(track);
      }
      GetFactory()->Remove(band);
      return;
    }
    // Rings begin at one place.
    const int flat = VyrAs<VyrPlane>(surfaces[0]) ? 0 : 1;
    // The ring on the plane sets the starting place, and the other one is rebuilt to begin beside
    // it. Between two planes the tracks are straight, and nothing happens here.
    if (tracks[flat]->IsClosed()) {
      StartAt(tracks[1 - flat], tracks[flat]->EvalPoint(tracks[flat]->GetLimits().GetLow()));
    }
    // What is left of the first support lies to the left.
    VyrCrvParam middle;
    middle.SetParam(0.5, tracks[0]->GetLimits());
    const VyrMathPoint point = tracks[0]->EvalPoint(middle);
    const VyrMathVector away = point - tracks[1]->EvalPoint(BevelGeoNuplet::FindPlace(*tracks[1], point));
    // The vector away leads from the band into what remains of the first support. With the normal
    // as up, it lies to the left of way: away (1, 0, 0) and normal (0, 0, 1) give way (0, -1, 0),
    // whose left is (1, 0, 0) again.
    const VyrMathVector way = away ^ (GetNormal(surfaces[0], point) * outward[0]);
    // Is 1 where the first track already runs along way, and -1 where it runs against it.
    const int sense = way * tracks[0]->EvalFirstDerivative(middle) > 0 ? 1 : -1;
    SetGeoNuplet(new BevelGeoNuplet({tracks[0], tracks[1]}, -sense, band));
    macroTool.AddBand(band);
    solutions.Append(this);
  }

private:
  // The normal of the surface alone; the caller still has to turn it by the orientation of the
  // support.
  static VyrMathVector GetNormal(VyrSurface* surface, const VyrMathPoint& point) {
    VyrSurParam at;
    VyrMathVector normal;
    surface->GetParam(point, at);
    surface->EvalNormal(at, normal);
    return normal;
  }
  // The ring is a line on both of its surfaces.
  void StartAt(VyrEdgeCurve*& ring, const VyrMathPoint& place) {
    const VyrCrvParam start = BevelGeoNuplet::FindPlace(*ring, place);
    VyrListPtrVyrCurve lines;
    for (int i = 1; i <= ring->GetNbCurves(); ++i) {
      auto* const line = static_cast<VyrPLine*>(ring->GetCurve(i));
      // The parameter of the line has to begin at 0, as its upper limit is used as its length.
      const double at = ring->ConvertParam(start, line).GetParam(), length = line->GetLimits().GetHigh().GetParam();
      VyrPCrvEvalLocal from, to;
      // The new line runs past the old end, which works because a straight line simply goes on
      // there: with a length of 6.28 and a start at 1 it covers 1 to 7.28.
      line->EvalUVAt(at, 0, from), line->EvalUVAt(at + length, 0, to);
      lines.Append(GetFactory()->CreatePLine(line->GetSurface(), {from.uv.GetX(), from.uv.GetY(), line->GetSurface()},
                                             {to.uv.GetX(), to.uv.GetY(), line->GetSurface()}));
    }
    // The old ring may go only now that the new lines have been derived from it. The reference
    // hands the new one to the caller.
    GetFactory()->Remove(ring);
    ring = GetFactory()->CreateEdgeCurve(lines);
  }
  // Returns the first curve that passes through the wanted point, within ten times the resolution,
  // or null if none does. The curves that are not returned are removed from the factory.
  VyrEdgeCurve* Intersect(VyrSurface* surface, VyrSurface* band, const std::optional<VyrMathPoint>& through) {
    const std::unique_ptr<VyrIntersectionSurSur> section(
        VyrCreateIntersection(GetFactory(), GetSoftwareConfiguration(), surface, band));
    section->Run();
    VyrEdgeCurve* found = nullptr;
    for (section->BeginningCurve(); section->NextCurve();) {
      VyrEdgeCurve* const curve = section->GetEdgeCurve();
      VyrCrvParam at;
      const bool fits = !through || (curve->GetParam(*through, at) &&
                                     curve->EvalPoint(at).DistanceTo(*through) < 10 * GetFactory()->GetResolution());
      if (fits && !found) {
        found = curve;
      } else {
        GetFactory()->Remove(curve);
      }
    }
    return found;
  }
};

// Makes the empty nuplets with which a rib grows. Cloning has to give a BevelGeoNuplet again,
// because BevelRibbon casts to that type to get at the band.
class BevelRibTool : public LineRibTool {
public:
  VYR_META_CLASS(BevelRibTool, LineRibTool)
  using LineRibTool::LineRibTool;
  VyrTopRibNuplet* CreateEmptyNuplet() override { return new BevelNuplet(2); }
  VyrTopRibGeoNuplet* CloneGeoNuplet(VyrTopRibGeoNuplet* geo) override {
    return new BevelGeoNuplet(static_cast<const BevelGeoNuplet&>(*geo));
  }
};

// Stands down here because it needs the complete BevelRibTool, whose nuplets in turn use the macro
// tool.
inline VyrTopRibTool* BevelMacroTool::GetTool(VyrTopRibSupport**, int) {
  return GetOnlyTool<BevelRibTool>();
}

// One edge of the shell, from which a rib starts.
class BevelInit : public VyrRibInit {
public:
  VYR_META_CLASS(BevelInit, VyrRibInit)
  BevelInit(VyrKroJournalList* journal, VyrBody* workingBody, VyrSoftwareConfiguration* configuration, VyrBody* solid,
            VyrEdge* edge, double width)
      : VyrRibInit(journal, workingBody, configuration),
        solid_(solid),
        shell_(ShellOf(solid)),
        edge_(edge),
        width_(width) {
    AppendOriginalBody(solid);
  }

  // Looks up the two faces beside the edge, sets up the macro tool for them and asks a new rib for
  // its first nuplet. The edge has to lie between two faces of the shell, as both lists are read
  // without a further check. If no solution has a start, the answer is false, and ComputeRibbon
  // gives up.
  bool Init() override {
    VyrListPtrVyrCell faces[2];
    short inward[2];
    for (VyrFace* const face : VyrCellsOf<VyrFace>(shell_)) {
      const short side = edge_->GetSideInFace(face);
      // Keeps only the faces that have the edge on one definite side.
      if (side != 1 && side != -1) continue;
      const int i = faces[0].Size() ? 1 : 0;
      faces[i].Append(face);
      shell_->GetPosition(face, &inward[i]);
    }
    VyrListPtrVyrBody bodies{solid_, solid_};
    VyrListPtrVyrDomain shells{shell_, shell_};
    // The position found above is turned round, since IsConvex wants to know whether the normal
    // looks outwards.
    const bool isConvex = IsConvex(*static_cast<VyrFace*>(faces[0][1]), *static_cast<VyrFace*>(faces[1][1]),
                                   static_cast<short>(-inward[0]));
    auto macroTool = std::make_unique<BevelMacroTool>(GetSoftwareConfiguration(), width_, isConvex);
    macroTool->Set(body_, 2, &bodies, &shells, nullptr, nullptr, registers_);
    macroTool->SetRibInit(this);
    if (parting_) macroTool->SetPartingElement(parting_, 0, 0);
    macroTool_ = std::move(macroTool);
    std::unique_ptr<VyrTopRib> rib = CreateRib();
    rib->SetMacroTool(macroTool_.get());
    VyrArrayOfNupletsLists solutions;
    VyrRawCollint firsts, lasts;
    rib->FindInitialNuplet({&faces[0], &faces[1]}, {-1, -1}, nullptr, 0, solutions, firsts, lasts, 0, VyrTopRib::kCells,
                           nullptr);
    bool isFound = false;
    for (int i = 1; i <= solutions.GetNbLists() && !isFound; ++i) {
      // A 0 marks a list without a usable first nuplet; the first list that has one is taken.
      if (!firsts[i]) continue;
      rib->SetList(solutions.GetList(i), firsts[i], lasts[i], 1);
      // The rib has these nuplets now. Emptying the list keeps them out of the cleaning below,
      // which is meant for the solutions that were not chosen.
      solutions.GetList(i).RemoveAll();
      isFound = true;
    }
    solutions.CleanNuplets(0, false);
    // Taken before the move, after which the local pointer is null.
    firstRib_ = rib.get();
    ribs_.push_back(std::move(rib));
    return isFound;
  }
  // The first initialisation has the solid copied into the working body, where the others find it then.
  void UpdateSupports(VyrListPtrVyrBody*, VyrBody* creationBody, VyrListPtrVyrDomain* given,
                      VyrListPtrVyrDomain* copied) override {
    // Both lists run in parallel, so the place of the old shell in the one leads to its copy in
    // the other. A place of 0 means that this shell was not copied, and nothing changes.
    const int place = given->Locate(shell_);
    if (!place) return;
    shell_ = static_cast<VyrShell*>((*copied)[place]);
    solid_ = creationBody;
  }
  void GetListOfInitCells(VyrListPtrVyrCell& cells) override { cells.Append(edge_); }
  int IsInitCell(VyrCell* cell) override { return cell == edge_; }
  VyrShell* GetInitialShell() override { return shell_; }
  VyrBody* GetInitialBody() override { return solid_; }
  void GetAllInitialBodies(VyrListPtrVyrBody& bodies) override { bodies.Append(solid_); }  // of older models

protected:
  // Called by Init, so that a derived initialisation can start another kind of rib.
  virtual std::unique_ptr<VyrTopRib> CreateRib() { return std::make_unique<VyrTopRib>(); }
  // Whether the second face goes down from the first one.
  bool IsConvex(VyrFace& first, VyrFace& second, short outward) const {
    VyrCrvParam start, end, middle;
    edge_->GetEndParams(start, end);
    middle.SetParam(0.5, start, end);
    const VyrMathPoint point = edge_->GetCurve()->EvalPoint(middle);
    // Turned to run with the edge, because the side of a face is counted in that direction.
    const VyrMathVector along = edge_->GetCurve()->EvalFirstDerivative(middle) * edge_->GetGeometryOrientation();
    const auto getNormal = [&](VyrFace& face) {
      VyrSurParam at;
      VyrMathVector normal;
      face.GetSurface()->GetParam(point, at);
      face.GetSurface()->EvalNormal(at, normal);
      return normal * face.GetGeometryOrientation();
    };
    // Lies in the second face and leads from the edge into it: normal times direction gives the
    // left, and the side turns it round for a face on the right.
    const VyrMathVector inside = (getNormal(second) ^ along) * edge_->GetSideInFace(&second);
    // On top of a box the outward normal is (0, 0, 1), and a side wall leads down along (0, 0,
    // -1): the product is -1, and the edge is convex. A wall that rises from the top gives 1, and
    // the edge is concave.
    return inside * getNormal(first) * outward < 0;
  }

  VyrBody* solid_;
  VyrShell* shell_;
  VyrEdge* edge_;
  double width_;
};

// Its initialisations are its own.
class BevelRibbon : public VyrRibTopOp {
public:
  VYR_META_CLASS(BevelRibbon, VyrRibTopOp)
  // The working body is empty, and holds the result at the end.
  BevelRibbon(VyrSoftwareConfiguration* configuration, VyrKroJournalList* journal, VyrBody* workingBody)
      : VyrRibTopOp(configuration, journal, workingBody) {}
  ~BevelRibbon() override {
    // The list ribInits_ refers to objects that inits_ owns. They are cleaned up while they still
    // exist, and the list is emptied so that the destructor of the base, which runs after they are
    // gone, does not meet them.
    for (const auto& init : inits_) init->CleanUp();
    ribInits_.RemoveAll();
  }
  // Init may be a derived initialisation whose constructor takes the same arguments. Call this
  // once for each edge, before ComputeRibbon.
  template <class Init = BevelInit>
  void Bevel(VyrBody* solid, VyrEdge* edge, double width) {
    inits_.push_back(std::make_unique<Init>(journal_, body_, GetSoftwareConfiguration(), solid, edge, width));
    Append(inits_.back().get());
  }

  // Handles one initialisation after the other. Each rib grows in both directions from its first
  // nuplet, loses the nuplets that it does not need, and is then kept for CreateRibbon.
  void ComputeRibbon() override {
    for (VyrRibInit* const init : ribInits_) {
      // One edge that cannot be started ends the whole operation, even if others would work.
      if (!init->Run()) throw VyrTopOpIntError(28, "TopOpIntRibbonInitialization");
      while (VyrTopRib* const rib = init->GetNextRib()) {
        for (const int direction : {1, -1}) {
          rib->SetDirection(direction, false);
          rib->ContinueRibbon(direction, VyrTopRibPropagationNormal);
        }
        rib->RemoveUnusedNuplets(0, true, true);
        for (const int direction : {1, -1}) rib->RemoveLastSolNuplet(direction);
        Append(rib);
      }
      init->SetDone(true);
    }
    AddDomainsToKeep();
  }
  // Sews to the shell of the first initialisation alone, so the edges of all of them have to lie
  // on that shell.
  void CreateRibbon() override {
    VyrShell* const skin = CreateSkin();
    Sewing(skin, GetRibInit(1)->GetInitialShell(), 1, nullptr, nullptr, nullptr, nullptr, false, false, false, false,
           false, false, false, false, false, nullptr, nullptr, nullptr, nullptr, nullptr);
  }

protected:
  // The bands of all ribs.
  VyrShell* CreateSkin() {
    VyrShell* const skin = body_->CreateShell();
    AddShellToDelete(skin);  // until it is sewn
    for (VyrTopRib* const rib : ribs_) {
      AddBand(*rib, skin);
      StoreSkinFaces(skin, rib->GetMacroTool());
    }
    body_->AddDomain(skin);
    return skin;
  }

  // An edge of the band from the first track to the second one, with its curves on the faces beside it.
  struct Link {
    VyrVertex *from, *to;
    // One line on the band of each nuplet that meets here, and one on endFace if there is one. All
    // of them run from the first track to the second.
    VyrListPtrVyrCurve curves;
    VyrFace* endFace = nullptr;  // in which the rib ends
    VyrEdge* edge = nullptr;
  };

  void AddBand(VyrTopRib& rib, VyrShell* skin) {
    std::vector<VyrTopRibNuplet*> nuplets;
    for (int i = rib.GetStartOfRib(); i <= rib.GetEndOfRib(); ++i) nuplets.push_back(rib.GetNuplet(i));
    const std::size_t count = nuplets.size();
    // Three nuplets in an open rib have four links, the first and the last being its ends. In a
    // closed rib they have three, and the last nuplet leads back to link 0.
    std::vector<Link> links(rib.IsClosed() == VyrTopRib::kClosed ? count : count + 1);
    const bool isOpen = links.size() > count;
    // Has to come before MakeEdge, which reads the end face from the link.
    if (isOpen) PrepareEnd(*nuplets.front(), -1, links.front()), PrepareEnd(*nuplets.back(), 1, links.back());
    std::vector<std::array<VyrPLine*, 2>> sides(count);
    for (std::size_t i = 0; i < count; ++i) {
      for (const int end : {0, 1}) {
        Link& link = links[(i + end) % links.size()];
        const int side = end ? 1 : -1;
        // A link between two nuplets is filled twice, so this relies on neighbours ending in the
        // same vertices.
        link.from = nuplets[i]->GetEndVertex(side, 1), link.to = nuplets[i]->GetEndVertex(side, 2);
        sides[i][end] = CreateSide(*nuplets[i], side);
        link.curves.Append(sides[i][end]);
      }
    }
    // An edge needs the lines from both sides of its link, so the edges are made only after all
    // nuplets have added theirs; the faces then need the edges at both of their ends.
    for (Link& link : links) MakeEdge(link);
    if (isOpen) CloseEnd(*nuplets.front(), -1, links.front(), skin), CloseEnd(*nuplets.back(), 1, links.back(), skin);
    for (std::size_t i = 0; i < count; ++i) {
      AddFace(*nuplets[i], {links[i].edge, links[(i + 1) % links.size()].edge}, sides[i], skin);
    }
  }
  // One side of a face, which lies to its left when seen from outside.
  struct Side {
    VyrEdge* edge;
    int sense;
    VyrPCurve* curve;
  };

  void AddFace(VyrTopRibNuplet& nuplet, const std::array<VyrEdge*, 2>& links, const std::array<VyrPLine*, 2>& sides,
               VyrShell* skin) {
    VyrSurface* const band = GetBand(nuplet);
    int sense = 1;
    VyrEdge* tracks[2];
    for (const int t : {0, 1}) tracks[t] = static_cast<VyrEdge*>(nuplet.GetTrack(t + 1, &sense));
    // Goes round the band: along the second track, over the far link to the first track, back
    // along that, and over the near link to the beginning. Links run from the first track to the
    // second, hence -1 at the far end and 1 at the near one.
    VyrFace* const face = AddFace(band,
                                  {{tracks[1], sense, tracks[1]->GetCurve()->GetPCurve(band)},
                                   {links[1], -1, sides[1]},
                                   {tracks[0], -sense, tracks[0]->GetCurve()->GetPCurve(band)},
                                   {links[0], 1, sides[0]}},
                                  {GetPlace(nuplet, 2, -1), GetPlace(nuplet, 2, 1), GetPlace(nuplet, 1, 1)}, skin);
    if (journal_) journal_->ReportCreation({nuplet.GetSupp(1)->GetSuppCell(), nuplet.GetSupp(2)->GetSuppCell()}, face);
  }
  // The first corners tell whether the surface looks outwards.
  VyrFace* AddFace(VyrSurface* surface, std::vector<Side> sides, const std::array<VyrSurParam, 3>& corners,
                   VyrShell* skin) {
    const auto& [from, to, across] = corners;
    // Compares directions in the parameters of the surface. Corners at (0, 0), (2, 0) and (2, 1)
    // give 2 * 1 > 0 * 2, so the loop runs counter-clockwise and the surface looks outwards.
    const short outward = (to.GetU() - from.GetU()) * (across.GetV() - from.GetV()) >
                                  (to.GetV() - from.GetV()) * (across.GetU() - from.GetU())
                              ? 1
                              : -1;
    // On a surface that looks inwards the loop has to run the other way: the order is turned here,
    // and the sense of each side where it is added below.
    if (outward < 0) std::reverse(sides.begin(), sides.end());
    VyrFace* const face = body_->CreateFace(surface);
    VyrLoop* const loop = body_->CreateLoop(1);
    face->AddDomain(loop);
    for (const Side& side : sides) loop->AddCell(side.edge, static_cast<short>(side.sense * outward), 0, side.curve);
    skin->AddCell(face, outward);
    return face;
  }
  static VyrSurface* GetBand(VyrTopRibNuplet& nuplet) {
    return static_cast<BevelGeoNuplet*>(nuplet.GetGeoNuplet())->GetBand();
  }
  // Of an end of a track, on the band.
  static VyrSurParam GetPlace(VyrTopRibNuplet& nuplet, int support, int side) {
    int sense = 1;
    auto* const track = static_cast<VyrEdge*>(nuplet.GetTrack(support, &sense));
    VyrCrvParam ends[2];
    track->GetEndParams(ends[0], ends[1]);
    VyrEdgeCurve* const curve = track->GetCurve();
    VyrPCurve* const pcurve = curve->GetPCurve(GetBand(nuplet));
    // The sense tells whether the edge runs along the rib: for side 1 and sense -1 the place is
    // the start of the edge, not its end. The parameter then has to be carried over from the edge
    // curve to its curve on the band.
    return pcurve->EvalSurParam(curve->ConvertParam(ends[side * sense > 0 ? 1 : 0], pcurve));
  }
  // From track to track on the band. Its places may lie whole turns apart.
  VyrPLine* CreateSide(VyrTopRibNuplet& nuplet, int side) {
    VyrSurface* const band = GetBand(nuplet);
    const VyrSurParam from = GetPlace(nuplet, 1, side);
    VyrSurParam to = GetPlace(nuplet, 2, side);
    if (band->IsClosedU()) {
      // Takes the shorter way round. With a period of 6.28, going from 0.1 to 6.2 ends at 0.1 -
      // 0.18 = -0.08, and the line does not cross nearly the whole cone.
      to.SetParams(from.GetU() + std::remainder(to.GetU() - from.GetU(), band->GetPeriod(1)), to.GetV());
    }
    return GetFactory()->CreatePLine(band, from, to);
  }
  // Declares that the edge cuts the face in which the rib ends; the rib itself has declared its tracks.
  void MakeEdge(Link& link) {
    VyrPLine* cut = nullptr;
    if (link.endFace) {
      VyrSurface* const surface = link.endFace->GetSurface();
      VyrSurParam from, to;
      surface->GetParam(link.from->GetMathPoint(), from);
      surface->GetParam(link.to->GetMathPoint(), to);
      // The cut is straight in the parameters of the end face, which fits where that face and the
      // band are both planes.
      link.curves.Append(cut = GetFactory()->CreatePLine(surface, from, to));
    }
    VyrEdgeCurve* const curve = GetFactory()->CreateEdgeCurve(link.curves);
    link.edge = body_->CreateEdge(curve);
    const VyrCrvLimits limits = curve->GetLimits();
    // The low limit belongs to the vertex on the first track, because all curves of the link start
    // there.
    link.edge->AddBoundingCell(link.from, 1, GetFactory()->CreatePointOnEdgeCurve(curve, curve, limits.GetLow()));
    link.edge->AddBoundingCell(link.to, -1, GetFactory()->CreatePointOnEdgeCurve(curve, curve, limits.GetHigh()));
    if (cut) GetVyrTopologicalOperator()->SetCutting(link.endFace, link.edge, cut);
  }
  // Finds the face beyond the borders at which both tracks end.
  virtual void PrepareEnd(VyrTopRibNuplet& nuplet, int side, Link& link) {
    for (VyrFace* const face : VyrCellsOf<VyrFace>(GetRibInit(1)->GetInitialShell())) {
      const auto liesBeyond = [&](int support) {
        // The edge over which the track of this support leaves its face. If it ends at something
        // else, no face lies beyond.
        auto* const border = VyrAs<VyrEdge>(nuplet.GetContactLinkCell(side, support, VyrTopRibPropagationNormal));
        return border && border->GetSideInFace(face) && face != nuplet.GetSupp(support)->GetSuppCell();
      };
      // Both tracks have to end at the same face. Where they run into different ones, none is
      // found, and the operation stops with an error.
      if (liesBeyond(1) && liesBeyond(2)) link.endFace = face;
    }
    if (!link.endFace) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  }
  // The edge of the link is made by then.
  virtual void CloseEnd(VyrTopRibNuplet&, int, Link&, VyrShell*) {}

  // Owns the initialisations, to which the base class refers by plain pointers.
  std::vector<std::unique_ptr<BevelInit>> inits_;
};
