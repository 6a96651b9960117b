#pragma once
#include "VyrBoxTree.h"
#include "VyrFlatBorder.h"

class VyrCone;

// A face on a cone laid out flat about the apex, which is the origin: lengths and angles stay, and straight ways over
// the cone are straight. Beside the apex nothing is special.
class UnrolledCone {
public:
  UnrolledCone(const VyrCone& cone, const VyrFlatBorder& border);

  // A place, and a change of the parameters there, as laid out; and back.
  VyrMathPoint2D Unroll(const VyrMathPoint2D& param) const;
  VyrMathVector2D Unroll(const VyrMathPoint2D& param, const VyrMathVector2D& change) const;
  VyrMathPoint2D Roll(const VyrMathPoint2D& at) const;
  VyrMathVector2D Roll(const VyrMathPoint2D& at, const VyrMathVector2D& change) const;

  // Part of the border that hardly bends as laid out, from one parameter of its piece to another.
  struct Span {
    int chain, piece;
    double from, to;
  };
  // Calls `visit` with those near a straight way.
  template <class Visit>
  void VisitSpans(const VyrMathPoint2D& from, const VyrMathPoint2D& to, Visit visit) const {
    const VyrMathPoint start(from.GetX(), from.GetY(), 0), end(to.GetX(), to.GetY(), 0);
    tree_.Walk([&](const VyrMathBox& box) { return box.IsIntersecting(start, end); },
               [&](int number) { visit(spans_[number]); });
  }

private:
  void AddSpans(const VyrFlatChain::Piece& piece, const Span& span, std::vector<VyrMathBox>& boxes);

  double apex_, middle_;  // parameters: where V reaches it, and of U between the face's ends
  double turn_;           // as laid out, for each unit of U
  std::vector<Span> spans_;
  VyrBoxTree tree_;
};
