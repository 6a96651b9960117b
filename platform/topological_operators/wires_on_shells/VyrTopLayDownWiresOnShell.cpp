/*
 * Lays wires down on a support shell within a tolerance. RunOperator of the base class calls Lay,
 * which sets up the images and lets LayWires put them into the target. What found no place is
 * copied out as losses, which GetEdgesWithParams hands over once the operator has run.
 */
#include "VyrTopLayDownWiresOnShell.h"

#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrTolerance.h"

VyrTopLayDownWiresOnShell::VyrTopLayDownWiresOnShell(VyrGeoFactory* factory, VyrTopData* data, VyrBody* target,
                                                     VyrBody* wires, VyrBody* support)
    : VyrTopLayOnShell(factory, data, wires, support), tolerance_(factory->GetResolution()) {
  SetTargetBody(target);
}

void VyrTopLayDownWiresOnShell::SetTolerance(double tolerance) {
  // Written as a negation so that NaN is refused along with zero and negative values.
  if (!(tolerance > 0)) throw VyrKroInputError("LayDownToleranceNotPositive");
  tolerance_ = tolerance;
}

void VyrTopLayDownWiresOnShell::Lay(VyrBody* target) {
  VyrWireImages images(target, GetSoftwareConfiguration(), GetFaces());
  images.SetLayDown(tolerance_);
  if (isForCut_) images.SetForCut();
  LayWires(images, target);
  losses_ = images.GetLosses();
}

unsigned char VyrTopLayDownWiresOnShell::GetEdgesWithParams(VyrListPtrVyrEdge& edges, VyrRawColl<VyrCrvParam>& params) {
  edges.RemoveAll();
  params.RemoveAll();
  for (const VyrWireImages::Loss& loss : losses_) {
    edges.Append(loss.source);
    params.Append(loss.at);
  }
  // Gives 1 when nothing was lost and 0 otherwise; both lists are then of equal length.
  return losses_.empty();
}

VyrTopLayDownWiresOnShell* VyrCreateLayDownWiresOnShell(VyrGeoFactory* factory, VyrTopData* data, VyrBody* target,
                                                        VyrBody* wires, VyrBody* support) {
  // A null target passes, since RunOperator can also build a body of its own.
  if (VyrIsMissing({factory, wires, support})) return nullptr;
  return new VyrTopLayDownWiresOnShell(factory, data, target, wires, support);
}
