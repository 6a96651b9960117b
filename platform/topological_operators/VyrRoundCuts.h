#pragma once
#include "VyrCurvePart.h"
#include "VyrFlatBorder.h"
#include "VyrSurParam.h"

// Lines of constant parameter that part a region reaching all round a closed surface, so that no piece closes on
// itself. The borders have the region on their left; their parts are split where a line ends.
class VyrRoundCuts {
public:
  using Border = std::vector<VyrCurvePart>;

  VyrRoundCuts(VyrSurface* surface, std::vector<Border>& borders, double tolerance);

  // Two lines across a direction (1 or 2), at the place and half a turn on; only the second where a seam stands at the
  // place. The first one becomes a border with two sides, a turn apart. They move a little when a border runs along
  // them.
  void CutRound(int direction, const VyrSurParam& from, bool hasSeam);
  const Border& GetLines() const { return lines_; }

  static VyrFlatBorder Flatten(const VyrSurface* surface, const std::vector<Border>& borders);
  // To ask what lies inside: the same without seams.
  static VyrFlatBorder FlattenRegion(const VyrSurface* surface, const std::vector<Border>& borders, double tolerance);

private:
  VyrPLine* DrawAcross(int direction, const VyrSurParam& from) const;
  bool AddLine(int direction, const VyrSurParam& from, bool isSeam);
  void AddPieces(const VyrPLine& line, int direction, bool isSeam, std::vector<double> stops);
  void AddSeam(int direction, VyrCurvePart low, VyrCurvePart high);
  VyrCurvePart Draw(const VyrSurParam& from, const VyrSurParam& to) const;
  VyrSurParam Move(const VyrSurParam& at, int direction, double way) const;
  bool IsPole(int direction, const VyrSurParam& at) const;
  bool Cross(VyrPCurve* line, Border& parts, std::vector<double>& stops) const;

  VyrSurface* surface_;
  std::vector<Border>& borders_;
  double tolerance_;
  VyrFlatBorder region_;
  Border lines_;
};
