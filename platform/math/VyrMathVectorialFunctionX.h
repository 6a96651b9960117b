#pragma once
#include "VyrForward.h"
#include "VyrKroVirtual.h"

// Function of one variable with several values.
class VyrMathVectorialFunctionX : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrMathVectorialFunctionX, VyrKroVirtual)
  // The configuration may be null.
  VyrMathVectorialFunctionX(VyrSoftwareConfiguration* configuration, int dimension, const VyrTolerance& tolerance)
      : configuration_(configuration), dimension_(dimension), tolerance_(&tolerance) {}

  VyrSoftwareConfiguration* GetConfiguration() const { return configuration_; }
  int GetDimension() const { return dimension_; }
  const VyrTolerance& GetTolerance() const { return *tolerance_; }

  virtual bool IsOption(int) { return false; }
  // Throws where there is no value.
  virtual void Eval(double t, double* f) = 0;
  // Central differences unless the function knows better. The caller keeps t away from the ends of the domain.
  virtual void EvalFirstDeriv(double t, double* d);

private:
  VyrSoftwareConfiguration* configuration_;
  int dimension_;
  const VyrTolerance* tolerance_;
};
