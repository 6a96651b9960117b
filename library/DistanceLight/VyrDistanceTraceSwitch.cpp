/*
 * Decides what the distance code traces. The settings come from the environment once, on first
 * use, and hold for the process; a replay may raise the level meanwhile, and single switches keep
 * an integer read from a variable of their own.
 */
#include "VyrDistanceTraceSwitch.h"

#include <algorithm>
#include <sstream>
#include <vector>

#include "VyrDistanceComputationData.h"
#include "VyrEnvironment.h"
#include "VyrKroOutput.h"

namespace {

// Levels are compared by order. kOff lies below kNone so that a replay can raise the first but not
// a NoOutput that was asked for.
enum TraceLevel : int { kOff = -1, kNone = 0, kBrief = 1, kReplay = 2, kFullDetail = 3 };

// What the whole process traces of its distances, read on first use.
struct Trace {
  int level = kOff;
  std::vector<std::string> labels;

  Trace() {
    if (!VyrKroDebugAvailable()) return;
    const char* const detail = VyrMathDebug::_stringGetEnv("VyrDistBBOutputLevelOfDetail");
    const std::string wanted = detail ? detail : "";
    if (wanted == "NoOutput") level = kNone;
    if (wanted == "Brief") level = kBrief;
    if (wanted == "FullDetail") level = kFullDetail;
    if (const char* const listed = VyrMathDebug::_stringGetEnv("VyrDistBBOutputLabelOfDetail")) {
      // Text such as a,b;c gives three labels.
      std::string text = listed;
      std::replace_if(
          text.begin(), text.end(), [](char letter) { return letter == ',' || letter == ';'; }, ' ');
      std::istringstream words(text);
      for (std::string word; words >> word;) labels.push_back(word);
    }
  }
};

Trace& GetTrace() {
  static Trace trace;
  return trace;
}

}  // namespace

bool VyrDistanceComputationData::IsOutputEnabled(int level, const char* label) {
  if (!VyrDevelopmentStage(0)) return false;
  const Trace& trace = GetTrace();
  if (trace.level < level) return false;
  // An empty list of labels filters nothing.
  return !label || trace.labels.empty() ||
         std::find(trace.labels.begin(), trace.labels.end(), label) != trace.labels.end();
}

void VyrDistanceComputationData::BeginReplayOutput() {
  if (GetTrace().level == kOff) GetTrace().level = kReplay;
}

// The environment does not yield kReplay, so a level given there outlasts the replay. Calls are
// not counted: the first end closes nested replays.
void VyrDistanceComputationData::EndReplayOutput() {
  if (GetTrace().level == kReplay) GetTrace().level = kOff;
}

// The value is read here just to be printed; otherwise the first GetValue reads it.
VyrDistanceTraceSwitch::VyrDistanceTraceSwitch(const char* label) : label_(label) {
  if (!VyrDistanceComputationData::IsOutputEnabled(kFullDetail, nullptr)) return;
  VyrKroOutput::GetOut() << label << "=" << GetValue() << "\n";
}

int VyrDistanceTraceSwitch::GetValue() {
  if (!value_) value_ = VyrKroDebugAvailable() ? VyrMathDebug::_integerGetEnv(label_.c_str()) : 0;
  return *value_;
}

// Built during static initialisation, which works because GetTrace creates its settings on demand.
VyrDistanceTraceSwitch VyrDistanceCallBPGMethod("HYX_CallBPGMethod");
VyrDistanceTraceSwitch VyrDistanceGeomOpeWithInits("HYX_GeomOpeWithInits");
VyrDistanceTraceSwitch VyrDistanceUseConvergeGen("DWQ_UseConvergeGen");
VyrDistanceTraceSwitch VyrDistanceUseNaiveDriver("DWQ_UseNaiveDriver");
