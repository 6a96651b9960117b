/*
 * Defines just the destructor, which leaves a trace when it runs.
 */
#include "VyrStartPointCx2.h"

#include "SketchTrace.h"

VyrStartPointCx2::~VyrStartPointCx2() {
  const SketchTraceScope trace("VyrStartPointCx2::Destructeur");
}
