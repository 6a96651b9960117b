#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrMathVector.h"

class JoinCells;
class VyrHybNewEdge;
class VyrHybNewFace;
class VyrHybNewFaceBounding;
class VyrHybNewVertex;
class VyrSideBySide;

// Where a closed shell touches itself along an edge, four faces meet. Merges within the tolerance know two faces at a
// time and like those best that go straight on: such pairs pass through each other there. This phase pairs the faces
// anew, so that each pair has matter between its faces. Open shells don't tell where matter is and stay as they are.
class JoinTouches {
public:
  explicit JoinTouches(JoinCells& cells) : cells_(cells) {}

  void Run();

private:
  struct Way {
    VyrHybNewEdge* edge;
    bool isTurned;
    VyrHybNewVertex* GetFrom() const;
    VyrHybNewVertex* GetTo() const;
  };
  // Edges that run together, and all borders there in their order round them.
  struct Place {
    struct Use {
      VyrHybNewFaceBounding* border;
      short side;             // of the face along the first edge
      VyrMathVector inwards;  // square to the edge
      int GetFace() const;
    };
    std::vector<Way> ways;
    std::vector<Use> around;
    // The faces have a common edge, which is well. It only helps to tell where matter is.
    bool isShared = false;
    const Use& GetNext(std::size_t i) const { return around[(i + 1) % around.size()]; }
  };

  // Vertices where more than one round of faces may meet, each with those beside it: merges that crossed may have left
  // several there.
  std::vector<std::vector<VyrHybNewVertex*>> FindSpots() const;
  std::vector<Place> FindPlaces() const;
  bool RunTogether(const Way& a, const Way& b) const;
  static void SortAround(Place& place);
  // The senses of all faces, by their tags, in which their normals look into matter; 0 where nothing tells.
  std::vector<int> FindMatter(const std::vector<Place>& places) const;
  // Side by side: a wall that a round one only touches goes its own way.
  bool LeaveTogether(const Place::Use& a, const Place::Use& b) const;
  // Puts faces that lie on each other in order.
  void SortLayers(std::vector<Place>& places) const;
  void PairAnew(const Place& place, const std::vector<int>& senses);

  // Edges of two closed skins that run together, each still between its own faces.
  struct Touch {
    Way a, b;
  };
  // Solids that touch may have slipped into each other, deeper than their gaps. There they get one edge for all their
  // faces, as exact ones have.
  void KeepSunkSolidsTogether();
  // Appends the vertices between which the two are one now.
  void HoldTogether(const Touch& touch, std::vector<VyrHybNewVertex*>& held);
  std::vector<Touch> FindTouches() const;
  // False where two faces lie on each other: round a common edge nothing would tell which one comes first, and solids
  // would be lost.
  bool HaveOrder(const Touch& touch) const;
  bool HaveSunk(const Touch& touch, VyrSideBySide& views) const;

  // Where the caller allows that more than two faces meet within the tolerance, or wants internal edges merged, or
  // solids would cross without, what they share stays one.
  bool MayShareWithGap() const;
  bool HasGap(const VyrHybNewVertex& vertex) const;
  // One vertex for each round of faces that hang together there.
  void PartVertex(VyrHybNewVertex& vertex);

  JoinCells& cells_;
};
