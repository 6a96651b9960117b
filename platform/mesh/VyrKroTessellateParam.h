/*
 * Carries the sag and the choice of layers for a tessellated body, both on by default, and has no
 * setters to change them later.
 */
#pragma once

// What a tessellated body is to hold.
class VyrKroTessellateParam {
public:
  explicit VyrKroTessellateParam(double sag, bool surfaceParams = true, bool neighbourhood = true)
      : sag_(sag), surfaceParams_(surfaceParams), neighbourhood_(neighbourhood) {}
  double GetSag() const { return sag_; }
  bool HasSurfaceParams() const { return surfaceParams_; }
  bool HasNeighbourhood() const { return neighbourhood_; }

private:
  double sag_;
  bool surfaceParams_, neighbourhood_;
};
