/*
 * Tells whether a part of a curve comes within a margin of a box, by halving the curve and
 * dropping the pieces whose own boxes stay clear.
 */
#include "VyrIsBoxIntersecting.h"

#include "VyrCrvLimits.h"
#include "VyrCurve.h"
#include "VyrCurveConfusion.h"
#include "VyrMathBox.h"
#include "VyrPieceTree.h"

bool VyrIsBoxIntersecting(VyrCurve* curve, const VyrCrvLimits& limits, const VyrMathBox& box, double margin) {
  const VyrMathPoint start = curve->EvalPoint(limits.GetLow());
  // A start already near the box answers without building a tree.
  if (VyrMathBox(start, start).IsIntersecting(box, margin)) return true;
  VyrPieceTree tree(VyrMakePartView(curve, limits.GetLow(), limits.GetHigh()));
  // Halving a few times sharpens the answer; what is still near then counts as meeting.
  constexpr int kMostDepth = 5;
  std::vector<std::pair<int, int>> open{{VyrPieceTree::kWhole, 0}};
  while (!open.empty()) {
    const auto [piece, depth] = open.back();
    open.pop_back();
    if (!tree[piece].box.IsIntersecting(box, margin)) continue;
    if (depth == kMostDepth || !tree.Split(piece)) return true;
    open.push_back({tree[piece].secondHalf, depth + 1});
    // Pushed last, so the first half is looked at first.
    open.push_back({tree[piece].firstHalf, depth + 1});
  }
  return false;
}
