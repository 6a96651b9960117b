#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "VyrBoxTree.h"
#include "VyrCrvParam.h"
#include "VyrFlatBorder.h"
#include "VyrForward.h"

// One use of an edge on the border of a face, or a lone vertex inside it.
struct VyrBorderUse {
  VyrEdge* edge = nullptr;
  VyrVertex* vertex = nullptr;  // only when there is no edge
  VyrLoop* loop = nullptr;
  short side = 0;  // the edge's side in the face, 2 inside it
  VyrPCurve* pcurve = nullptr;
  VyrCrvParam start, end;  // on the p-curve, as the loop runs
  VyrMathVector2D shift;   // whole periods that join the p-curve to the one before it

  // The middle of an edge's use, and the unit way from there into a face of that orientation: zero where the p-curve
  // stands still.
  std::pair<VyrMathPoint2D, VyrMathVector2D> FindWayInward(int orientation) const;
};

// The border of a face along one loop. Faces on one surface whose loops have the same edges share it, as a face does
// with the one that a cut elsewhere has left of it.
class VyrLoopBorder {
public:
  // Adds its chain to the flat border of the face, unless the loop lies inside. Throws for an edge that has no place on
  // the face.
  VyrLoopBorder(const VyrFace* face, const VyrLoop* loop, short location, VyrFlatBorder& flat);
  VyrLoopBorder(const VyrLoopBorder&) = delete;
  VyrLoopBorder& operator=(const VyrLoopBorder&) = delete;

  // The loop has the same edges on the same p-curves. Says nothing of what has changed in these.
  bool IsOf(const VyrLoop& loop, short location) const;
  // Number that differs when anything has changed on which the border along a loop depends.
  static std::uint64_t Sign(const VyrLoop& loop);
  // That number as it was when the border was made.
  std::uint64_t GetSignature() const { return signature_; }
  // Null for a loop inside the face.
  const std::shared_ptr<const VyrFlatChain>& GetChain() const { return chain_; }
  std::size_t GetNbUses() const { return uses_.size(); }
  // In walking order, from 0; without the loop.
  VyrBorderUse GetUse(std::size_t number) const;
  // Appends the numbers, counted from the first one, of the uses that come near a box in space.
  void AddUsesNear(const VyrMathBox& box, double tolerance, int first, std::vector<int>& near) const;
  const VyrMathBox& GetBox() const { return GetBoxes().whole; }
  // Largest gap of its edges.
  double GetGap() const { return gap_; }

private:
  struct Use {
    VyrCell* cell;
    VyrPCurve* pcurve;  // none for a vertex
    int piece;
    short side;
  };
  // Made when they are asked for: curves on surfaces take long, and many borders only tell what is inside.
  struct Boxes {
    VyrMathBox whole;
    std::vector<VyrMathBox> uses;  // a few
    VyrBoxTree tree;               // over many
  };
  const Boxes& GetBoxes() const;

  std::uint64_t signature_;
  std::vector<Use> uses_;
  std::shared_ptr<const VyrFlatChain> chain_;
  std::vector<VyrFlatBorder::Piece> inner_;
  double gap_ = 0;
  mutable std::unique_ptr<const Boxes> boxes_;
};
