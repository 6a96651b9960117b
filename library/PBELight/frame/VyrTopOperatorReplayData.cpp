/*
 * Keeps reference bodies for a replay and compares new results with them. WriteResults stores the
 * bodies, and ReadResults has to fill the list again before IsSame goes through both lists pair by
 * pair, in order. ReplaceTolerance lets an environment variable override a tolerance.
 */
#include "VyrTopOperatorReplayData.h"

#include <cmath>
#include <cstdlib>

#include "NewTopoProtectedUtilities.h"
#include "TopoDebugTools.h"
#include "VyrBody.h"
#include "VyrEnvironment.h"
#include "VyrGeoFactory.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"

bool VyrTopOperatorReplayData::ReplaceTolerance(const char* variable, double& tolerance) {
  const char* text = nullptr;
  if (!TopoDebugTools::StringContainsField(VyrGetEnv(variable), "Tol=", ',', &text)) return true;
  char* end = nullptr;
  // Without the field the tolerance stays and the answer is true. "Tol=0.01,x" gives 0.01, as a
  // comma may follow the number; "Tol=0.01mm" gives false, with the tolerance already overwritten.
  tolerance = std::strtod(text, &end);
  return end != text && (*end == 0 || *end == ',') && std::isfinite(tolerance) && tolerance >= 0;
}

void VyrTopOperatorReplayData::WriteResults(VyrKroStream& stream, const VyrListPtrVyrBody& results) {
  // An empty list writes nothing, so the reader must pass count 0 to skip the read.
  if (results.Size()) stream.WriteGeometry(results, "RefBodies");
}

void VyrTopOperatorReplayData::ReadResults(VyrKroStream& stream, int count) {
  bodies.RemoveAll();
  if (count > 0) stream.ReadGeometry(count, bodies, "RefBodies");
}

bool VyrTopOperatorReplayData::IsSame(const VyrListPtrVyrBody& results, VyrKroOutput& out) const {
  bool isSame = results.Size() == bodies.Size();
  if (!isSame) VyrKroOutput::GetStatus() << "   BodyMapping : (NbResult != NbReferenceResult)\n";
  for (int i = 1; isSame && i <= results.Size(); ++i) {
    isSame = results[i] && bodies[i] &&
             NewTopoProtectedUtilities::BodyMapping(results[i], bodies[i], results[i]->GetFactory()->GetResolution(),
                                                    out, false);
  }
  out << "CheckBodiesMapping    : " << (isSame ? "succeeded" : "failed") << "\n";
  VyrKroOutput::GetStatus() << "   BodyMapping : " << (isSame ? "OK" : "KO") << "\n";
  return isSame;
}
