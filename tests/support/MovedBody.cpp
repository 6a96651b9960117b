/*
 * Runs a transformation over a body in its own factory and returns the image.
 */
#include "MovedBody.h"

#include "VyrBody.h"
#include "VyrTransfoManager.h"

VyrBody* MakeMoved(VyrBody* body, const VyrMathTransformation& motion) {
  VyrTransfoManager mover(motion, body->GetFactory());
  mover.Add(body);
  mover.Run();
  return static_cast<VyrBody*>(mover.ReadImage(body));
}
