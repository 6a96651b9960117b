/*
 * Builds and runs a projection of one body on another in a single call. Project gets an operator
 * from Make, lets the caller set options on it before anything runs, and leaves running it and
 * returning the result to Run.
 */
#pragma once
#include <optional>

#include "HybridFactories.h"
#include "HybridTest.h"
#include "JoinedSheets.h"
#include "TestBodies.h"
#include "VyrExtHybProject.h"
#include "VyrHybProject.h"
#include "VyrMathLine.h"

inline const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);
inline const auto kSheet = [](VyrGeoFactory& f) { return MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}); };
inline const VyrMathDirection kDown(0, 0, -1);

// Projections of bodies on others, along a direction or square to their support.
class Projections : public HybridTest {
protected:
  using Options = std::function<void(VyrHybProject&)>;
  std::unique_ptr<VyrHybProject> Make(VyrBody* body, VyrBody* support, std::optional<VyrMathDirection> direction = {}) {
    // Without a direction a null pointer is passed. A given one is passed as a pointer into the
    // parameter, which lives no longer than this call.
    return std::unique_ptr<VyrHybProject>(
        VyrCreateTopProject(factory_, NewData(), body, support, direction ? &*direction : nullptr));
  }
  static VyrExtHybProject& ExtensionOf(VyrHybProject& op) {
    return static_cast<VyrExtHybProject&>(*op.GetExtensible());
  }
  VyrBody* Join(VyrListPtrVyrBody& sheets) { return Keep(JoinSheets(sheets, 0.1)); }
  VyrBody* Project(VyrBody* body, VyrBody* support, std::optional<VyrMathDirection> direction = {},
                   const Options& setOptions = {}) {
    const std::unique_ptr<VyrHybProject> op = Make(body, support, direction);
    if (setOptions) setOptions(*op);
    return Run(*op, {body, support});
  }
};
