#pragma once
#include <optional>
#include <vector>

#include "VyrBlade.h"
#include "VyrFaceLayers.h"
#include "VyrForward.h"
#include "VyrMathPoint.h"
#include "VyrMathVector.h"
#include "VyrMatterLocator.h"
#include "VyrSurParam.h"
#include "VyrTagTable.h"
#include "VyrUnitedSets.h"

// The regions of space that faces bound together. The faces share their edges, in any number and sense. Each connected
// skin of a region is told by the sides that look at it; a region with voids has several. A face with one region on
// both sides parts nothing.
class VyrSpaceRegions {
public:
  // Sense 1: the face's own normal looks into the region.
  struct Side {
    VyrFace* face;
    short sense;
  };
  using Skin = std::vector<Side>;

  // Faces that make up closed skins are taken as those of solids.
  explicit VyrSpaceRegions(const VyrListPtrVyrFace& faces, bool areClosed = false);

  // In the order of their first faces.
  const std::vector<Skin>& GetSkins() const { return skins_; }
  // A point of the region close to a face that looks at it; false when none has an inner place.
  bool GetPointBeside(const Skin& skin, VyrMathPoint& point) const;

private:
  struct Use {
    int face;
    const VyrPCurve* pcurve;
    short side;
  };
  // An edge round which the faces have to be put in order.
  struct Other {
    VyrEdge* edge;
    std::vector<Use> uses;
    bool isOfSolids = false;  // all faces
  };
  std::vector<VyrEdge*> JoinAcrossPlainEdges();
  void FindUsesOfOthers();
  void DropLooseTouches();
  std::vector<const Other*> ChooseSurest();
  void JoinAround(const Other& other);
  void KeepSolidsApart(std::vector<VyrBlade>& blades, const VyrEdge& edge);
  bool ChooseOrder(std::vector<VyrBlade>& blades, const std::vector<std::size_t>& places);
  std::optional<std::size_t> CountLost(const std::vector<VyrBlade>& blades);
  // The sides of a blade and of the next one that look at each other.
  static std::pair<int, int> GetJoint(const std::vector<VyrBlade>& blades, std::size_t i);
  void CollectSkins();
  static bool GetPointInThinRegion(const Skin& skin, VyrMathPoint& point);
  static int GetSide(int face, int sense) { return 2 * face + (sense == 1 ? 0 : 1); }
  static int GetBack(int side) { return side ^ 1; }

  std::vector<VyrFaceLayers::Around> GetBorder(int face) const;

  VyrUnitedSets regions_;  // of the sides
  VyrListPtrVyrFace faces_;
  VyrTagMap<int> numbers_;  // of the faces, from 1
  bool areClosed_;
  std::vector<Other> others_;
  VyrFaceLayers layers_;
  std::vector<Skin> skins_;
  mutable std::optional<VyrMatterLocator> all_;  // once a point was asked for
};
