/*
 * Keeps traced lines, or the errors thrown in their place, for the length of one run. Outside a
 * run, or from a null or unfrozen face, the trace is asked afresh.
 */
#include "GeodesicLines.h"

#include "VyrFace.h"
#include "VyrKroRunScope.h"

VyrSketchBaseResultCx2 GeodesicLines::Get(const Start& start, const Trace& trace) {
  // Behind a run another shell or face may stand at the same address.
  if (run_ == 0 || !VyrKroRunScope::IsOpen(run_)) lines_.clear(), run_ = VyrKroRunScope::GetCurrent();
  const VyrFace* const face = std::get<const VyrFace*>(start);
  if (run_ == 0 || !face || !face->IsFrozen()) return trace();
  auto found = lines_.find(start);
  if (found == lines_.end()) {
    Line line;
    try {
      line.result = std::make_unique<VyrSketchBaseResultCx2>(trace());
    } catch (const VyrError& error) {
      // The clone outlives this handler and is raised on each repeat.
      line.error = error.Clone();
    }
    found = lines_.emplace(start, std::move(line)).first;
  }
  const Line& line = found->second;
  if (line.error) line.error->Raise();
  return *line.result;
}
