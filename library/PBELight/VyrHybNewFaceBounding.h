#pragma once
#include <array>
#include <memory>
#include <optional>

#include "VyrBlockPool.h"
#include "VyrCrvLimits.h"
#include "VyrCrvParam.h"
#include "VyrForward.h"
#include "VyrMathPoint.h"

class VyrExtHybAssemble;
class VyrHybNewEdge;
class VyrHybNewFace;
class VyrHybNewVertex;

// One use of an edge by a face of the join: a piece of the face's border. Merging moves it from edge to edge; it
// remembers the edge on which it began. The join owns it, also after it was detached.
class VyrHybNewFaceBounding {
public:
  VYR_IN_BLOCK_POOL()
  // How the border lies in the face. Senses are 1 and -1.
  struct Place {
    int loopIndex;
    short loopKind;  // 1 outer loop, -1 inner loop, 2 inside the face
    short side;      // of the face along the edge
    short orientationInLoop;
  };
  // Stands in the lists of the edge and of the face, there at a position from 1 or, without one, last.
  static VyrHybNewFaceBounding* Create(VyrHybNewEdge* edge, VyrHybNewFace* face, VyrHybNewEdge* origin,
                                       const Place& place, VyrCurve* curve, const VyrCrvParam& start,
                                       const VyrCrvParam& end, int position = 0);
  ~VyrHybNewFaceBounding();
  VyrHybNewFaceBounding(const VyrHybNewFaceBounding&) = delete;
  VyrHybNewFaceBounding& operator=(const VyrHybNewFaceBounding&) = delete;

  VyrHybNewEdge* GetEdge() const { return edge_; }
  VyrHybNewFace* GetFace() const { return face_; }
  VyrHybNewEdge* GetOrigin() const { return origin_; }
  const Place& GetPlace() const { return place_; }
  void SetLoop(int index, short kind) { place_.loopIndex = index, place_.loopKind = kind; }
  short GetSide() const { return place_.side; }
  short GetOrientationInLoop() const { return place_.orientationInLoop; }
  short GetLoopKind() const { return place_.loopKind; }
  bool IsDetached() const { return detached_; }

  // Vertices of the edge in the order in which the loop runs.
  VyrHybNewVertex* GetFirstVertex() const;
  VyrHybNewVertex* GetLastVertex() const;

  // The curve under the border, with its sense along the edge and the parameters of the edge's ends.
  VyrCurve* GetCurveAndLimits(short* sense = nullptr, VyrCrvParam* start = nullptr, VyrCrvParam* end = nullptr,
                              VyrCrvLimits* limits = nullptr) const;
  // 1 start, 2 end.
  VyrMathPoint GetPoint(int end) const;
  // Finds places on the border's curve; made once.
  VyrInclusionPtCrv* GetInclusion(VyrExtHybAssemble* join);
  void ForgetInclusion();
  // Spread over the way between its ends.
  std::array<VyrMathPoint, 3> GetInnerPlaces() const;
  // Runs past the place within the tolerance of the join.
  bool Passes(const VyrMathPoint& place, VyrExtHybAssemble* join);
  double GetRoughLength() const;
  VyrEdge* GetOriginInputEdge(VyrEdgeCurve** curve = nullptr) const;

  // Both began on one input edge.
  bool HasOriginOf(const VyrHybNewFaceBounding& other) const;
  // The border that goes on in the face's loop at the start (1) or the end (2) of the edge; null when there is none. It
  // can be asked to come from another input edge.
  VyrHybNewFaceBounding* FindNeighbourBorder(int end, bool differentOrigin = false) const;

  void MoveToFace(VyrHybNewFace* face);
  void MoveToEdge(VyrHybNewEdge* edge);
  // Leaves its edge and its face; a face without a border goes, an edge unless it is to be kept.
  void Detach(bool keepEdge = false);

private:
  VyrHybNewFaceBounding() = default;
  bool IsOnlyOfOrigin() const;

  VyrHybNewEdge* edge_ = nullptr;
  VyrHybNewFace* face_ = nullptr;
  VyrCurve* curve_ = nullptr;
  VyrCrvParam start_, end_;
  mutable std::optional<VyrMathPoint> startPoint_, endPoint_;
  std::unique_ptr<VyrInclusionPtCrv> inclusion_;
  VyrHybNewEdge* origin_ = nullptr;
  Place place_{};
  bool detached_ = false;
};
