/*
 * Repeats an operator, with the stop moved on by one question after every two runs, until a run
 * gets through.
 */
#include "StoppedRuns.h"

#include <new>

#include "FactoryGuard.h"
#include "VyrErrors.h"
#include "VyrKroOperator.h"

int RunWithStops(VyrGeoFactory* factory, const std::function<std::unique_ptr<VyrKroOperator>()>& make) {
  // Static, so that the callback can reach them without a capture.
  static int stepsLeft;
  static bool throws;
  int runs = 0;
  for (bool wasStopped = true; wasStopped; ++runs) {
    SCOPED_TRACE(runs);
    const FactoryGuard guard(factory);
    // Runs 4 and 5 both let two questions pass and stop at the third, run 4 by its answer and run
    // 5 by an exception.
    stepsLeft = runs / 2;
    throws = runs % 2;
    const std::unique_ptr<VyrKroOperator> op = make();
    op->EnableInterrupt([](int, int) -> unsigned char {
      if (stepsLeft-- != 0) return 0;
      return throws ? throw std::bad_alloc() : 1;
    });
    wasStopped = false;
    try {
      op->Run();
    } catch (const VyrKroInputError& error) {
      EXPECT_STREQ(error.GetMsgId(), "MathInteruptedOperator_ERR_110");
      wasStopped = true;
    } catch (const std::bad_alloc&) {
      wasStopped = true;
    }
  }
  return runs;
}
