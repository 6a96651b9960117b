/*
 * Adds to the variable law a mapping for each edge, from the parameter of its curve to the
 * fraction of the wire's length reached there. The constructor computes lengths, mappings and
 * radius law in that order, because the later steps use the lengths. The mode selects between a
 * mapping by measured curve length and an interpolation from the two ends.
 */
#include "VyrVariableParallelLaw.h"

#include <memory>

#include "VyrCrvLengths.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrInterpolatedLaw.h"
#include "VyrIsMissing.h"

VyrVariableParallelLaw::VyrVariableParallelLaw(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                               int edgeCount, VyrListPtrVyrEdge edges, const int* orientations,
                                               int closed, int pointCount, const int* pointEdges,
                                               const double* pointParameters, const double* pointValues,
                                               const int* pointTypes, const double* pointDerivatives, int mode)
    : VyrVariableLaw(factory, configuration, edgeCount, std::move(edges), orientations, closed, pointCount, pointEdges,
                     pointParameters, pointValues, pointTypes, pointDerivatives),
      mode_(mode) {
  ComputePartialLengths();
  ComputeCurveMapping();
  ComputeRadiusLaw();
}

void VyrVariableParallelLaw::ComputeCurveMapping() {
  if (VyrIsMissing({factory_})) return;
  const double total = cumulatedLengths_.back();
  // The lengths were computed before, which would have thrown on a null edge or a total of 0. One
  // law is added per edge, so indices match the wire.
  for (int i = 0; i < edges_.Size(); ++i) {
    VyrEdgeCurve* const curve = edges_[i + 1]->GetCurve();
    VyrCrvParam ends[2];
    edges_[i + 1]->GetEndParams(ends[0], ends[1]);
    // 1 when the fraction grows with the parameter. Ends at 10 and 4 on a reversed edge give 1:
    // the wire enters at 4 and leaves at 10.
    const int sign = (ends[0] < ends[1]) == (orientations_[i] > 0) ? 1 : -1;
    if (ends[1] < ends[0]) std::swap(ends[0], ends[1]);
    double values[2] = {cumulatedLengths_[i] / total, cumulatedLengths_[i + 1] / total};
    if (sign == -1) std::swap(values[0], values[1]);
    if (mode_ == 1) {
      const std::unique_ptr<VyrCrvLengths> lengths(VyrCreateVyrCrvLengths(configuration_.get(), curve));
      lengths->SetCurveInterval(ends[0], ends[1]);
      lengths->Run();
      mappingLaws_.push_back(lengths->GetLawMapping(values[0], values[1]));
      continue;
    }
    const double parameters[2] = {ends[0].GetParam(), ends[1].GetParam()};
    VyrInterpolatedLaw* const law = factory_->CreateInterpolatedLaw(2, parameters, values);
    mappingLaws_.push_back(law);
    for (int k : {0, 1}) {
      const VyrMathVector first = curve->EvalFirstDerivative(ends[k]), second = curve->EvalSecondDerivative(ends[k]);
      const double speed = first.Norm();
      if (speed == 0) continue;
      // The fraction grows by speed / total per unit of parameter, and the next line is the
      // derivative of that. With first = (3, 4, 0), second = (1, 0, 0) and total 10, the speed is
      // 5 and the two values are 0.5 and 3 / 50 = 0.06. A speed of 0 would divide by zero, so such
      // an end keeps the plain interpolation.
      law->SetFirstDerivative(k, sign * speed / total);
      law->SetSecondDerivative(k, sign * (first * second) / (speed * total));
    }
  }
}
