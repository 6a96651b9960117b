#pragma once
#include <array>
#include <functional>
#include <map>
#include <memory>
#include <tuple>

#include "VyrError.h"
#include "VyrSketchBaseResultCx2.h"

// Geodesics from frozen faces that the present run has traced. The parallel of an edge is searched face by face, and
// each search asks for the same lines.
class GeodesicLines {
public:
  // Shell, number of its faces, as it may still grow, and start face; place, direction, length and tolerance.
  using Start = std::tuple<const VyrShell*, int, const VyrFace*, std::array<double, 7>>;
  using Trace = std::function<VyrSketchBaseResultCx2()>;

  // What the trace answers or throws, which is asked once for each start.
  VyrSketchBaseResultCx2 Get(const Start& start, const Trace& trace);

private:
  struct Line {
    std::unique_ptr<VyrSketchBaseResultCx2> result;
    std::unique_ptr<VyrError> error;
  };

  std::map<Start, Line> lines_;
  int run_ = 0;
};
