#pragma once
#include "VyrForward.h"

// Maker and editor of laws in one factory. What it makes stays until the caller removes it.
class VyrLawUtilities {
public:
  explicit VyrLawUtilities(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration = nullptr);

  // Steps between the parameters; two infinite ones make a constant law.
  VyrLaw* CreatePiecewiseConstantLaw(int count, const double* parameters, const double* values);
  // Copies the pieces, so it outlives them. Makes the composite form of a plain law too.
  VyrCompositeLaw* CreateCompositeLaw(const VyrRawCollPV& laws);
  // Two new laws, below and above the parameter, with the same values; the given one stays.
  void SplitALaw(VyrLaw* law, double parameter, double tolerance, VyrLaw*& first, VyrLaw*& second);
  // A form that can be written: the law itself.
  VyrLaw* Stream(VyrLaw* law, VyrKroStream& stream, double tolerance = 1e-6, int mode = 0);
  // Keeps with the law which of its value and parameter are lengths; its values do not change.
  void SetScaleOption(VyrLaw* law, int value, int parameter, int third);

private:
  VyrGeoFactory* factory_;
};
