#pragma once
#include <functional>
#include <optional>
#include <vector>

#include "VyrCutOperands.h"
#include "VyrEdgeOnSurface.h"
#include "VyrFewList.h"
#include "VyrForward.h"
#include "VyrMathPoint.h"
#include "VyrMathVector.h"
#include "VyrSurParam.h"

class VyrMatterLayers;
class VyrMatterLocator;

// On which side of what has cut a shell one of its packs lies: -1 where the oriented normal of the cutting shell points
// and to the left of a wire, 1 on the other side, 0 where pack and reference coincide, 10 when there is no answer.
// Where the barrier edges disagree, a closed shell still has one. Without a reference it is placed against all that the
// barrier edges lie on.
class VyrPackSide {
public:
  VyrPackSide(VyrShell* shell, const VyrListPtrVyrCell& barriers, VyrTopology* reference,
              const VyrCutOperands& operands);

  struct Place {
    short side;
    // A face behind the first barrier, when a pack behind the same barriers surely lies on the other side, unless this
    // face coincides with another one. Else null.
    VyrFace* behind = nullptr;
    bool isDoubtful = false;  // some barriers tell the other side, and no place is clear
  };
  // Only faces beside the barriers are asked about.
  Place Find(const std::function<bool(const VyrCell*)>& isInPack, short* confusedSense = nullptr) const;
  // The face with which this one coincides, with the relative sense of the shells there; null when there is none. Asked
  // of a face with a barrier on its border.
  VyrFace* FindConfusedFace(VyrFace* face, short* sense = nullptr) const;
  // In resolutions: a place farther from a face is surely beside it.
  static constexpr double kClear = 10;
  // Of faces or edges that do not cross closed shells, by a place that is so many resolutions clear of these.
  static short FindAgainst(const VyrMatterLocator& matter, const VyrListPtrVyrCell& cells, double clear = kClear);
  // The same, by nearer places where none is clear.
  static short FindNearby(const VyrMatterLocator& matter, const VyrListPtrVyrCell& cells);

private:
  // The middle of a barrier edge, seen from the face of the pack that it bounds.
  struct Look {
    VyrEdge* edge;
    VyrFace* face;
    VyrMathPoint at;
    VyrMathVector along, normal, inwards;  // the edge's own sense; the face's normal; into the face
    VyrSurParam param;
    VyrFace* behind;  // where just one other face goes on there, on the same surface; else null
  };
  struct Side {
    short side;
    bool turnsBehind = false;  // to its opposite, where the same surface goes on behind the edge
  };
  // A face of the reference that carries the edge, or has it on its border.
  struct Carrier {
    VyrMathVector normal;   // oriented as in its shell
    VyrMathVector inwards;  // null for an edge inside the face
    VyrSurface* surface;
    short sense;  // of the oriented normal against the surface's own
  };

  bool IsReference(const VyrCell* cell) const;
  void GetReferenceFaces(const VyrCell* edge, VyrListPtrVyrCell& faces) const;
  // Those on which edges of the face's border lie, and these edges.
  void FindReferencesAtRim(const VyrFace* face, VyrListPtrVyrCell& rim, VyrListPtrVyrCell& faces) const;
  // At a place inside the face: 1 where both coincide and look the same way, -1 the opposite way, else 0.
  short CompareAt(VyrFace* face, const VyrSurParam& inner, const VyrListPtrVyrCell& rim, VyrFace* other) const;
  short GetSenseInShell(const VyrFace* face) const;
  // Faces that share their surface are told apart by what the contact has noted on them.
  bool IsNotedOn(VyrCell* face, VyrCell* other, const VyrMathPoint& point) const;
  // One look from each side on which the pack lies.
  using Looks = VyrFewList<Look, 2>;
  Looks LookAt(VyrEdge* edge, const std::function<bool(const VyrCell*)>& isInPack) const;
  std::optional<Side> FindSideAtEdge(const Look& look) const;
  std::optional<Side> FindSideOfWire(const Look& look, const VyrMathVector& along) const;
  std::optional<Carrier> MakeCarrier(const Look& look, VyrFace* face, VyrEdge* border) const;
  using Carriers = VyrFewList<Carrier, 2>;
  // None of an edge that the cut body itself has there.
  void AddCarriers(const Look& look, VyrCell* support, Carriers& carriers) const;
  static VyrMathVector GetWay(const Look& look, const Carrier& carrier);
  static std::optional<double> MeasureWayThrough(const Look& look, const Carrier& carrier);
  static const Carrier* FindNearerWall(const Look& look, const Carriers& carriers);
  static const Carrier* FindNearest(const Look& look, const Carriers& carriers);
  std::optional<Side> CompareWithFaces(const Look& look, const Carriers& carriers) const;
  // On the oriented normal.
  static std::optional<double> MeasureHeight(const Carrier& carrier, const VyrMathPoint& point);
  // Whether the face leaves the edge so flat that its slope tells nothing: what has met within the resolution may lie
  // on one side of the other one there, and cross it far away.
  static bool RunsBeside(const Look& look, const Carrier& carrier);
  std::optional<Side> StepInside(const Look& look, const Carriers& tangent) const;
  // Of a pack with a face that coincides. Mostly all do. Where bodies nearly lie in each other, and in the gaps of
  // joints, no edge may part such a face from others that lie clear of the reference: these tell the side.
  short FindSideBesideCommon(const std::function<bool(const VyrCell*)>& isInPack) const;
  // Hardly wider than the resolution: between closed shells and faces that lie on these they tell no side.
  bool AreStripsBesideShells(const std::vector<Look>& looks) const;
  bool CrossesAtRim(VyrFace* face, VyrFace* other) const;
  // Of faces that cross the reference at the cut and are too narrow to get clear of it: by what is behind them. 0 where
  // that lies on the reference, too.
  short FindSideBehindStrips(const std::vector<Look>& strips,
                             const std::function<bool(const VyrCell*)>& isInPack) const;
  // By the next faces of the pack, beside closed shells.
  short FindSideOfFacesBehind(const std::vector<Look>& strips,
                              const std::function<bool(const VyrCell*)>& isInPack) const;
  // The same beside open sheets, which have no inside: by how it leaves the far edges of the strips.
  short FindWayFromStrips(const std::vector<Look>& strips, const std::function<bool(const VyrCell*)>& isInPack) const;
  // In one of the reference, not only on an edge.
  bool LiesInFace(VyrEdge* edge) const;
  // Of a pack beside closed shells, by a place that is clear of them; 10 when there are none.
  short FindSideOfClosedShells(const std::vector<Look>& looks) const;
  // Of a face between joints that stays beside the reference within their gap: by its middle; 10 for others.
  short FindSideOfStrip(const std::vector<Look>& looks) const;
  void AddClosedShells(const Look& look, VyrListPtrVyrShell& shells) const;
  // All closed shells of the body that cuts the pack; null unless there are several.
  const VyrMatterLayers* FindLayers(const std::vector<Look>& looks) const;

  VyrShell* shell_;
  const VyrListPtrVyrCell& barriers_;
  VyrTopology* reference_;
  VyrCutOperands operands_;
};
