/*
 * Tests whether vertices and wire ends sit on the border of a shell, looks up switches, and
 * measures the widest gap of a body. The border is the list of cells that bound the shell's first
 * domain; both checks of ends collect it and pass it to one shared test for a single vertex. A
 * closed wire has no ends, which makes the check of two domains fail but adds nothing to the count
 * of ends inside.
 */
#include "ParallelChecks.h"

#include <algorithm>
#include <cstring>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDomain.h"
#include "VyrDomainBorders.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrShellGaps.h"
#include "VyrVertex.h"

unsigned char CheckEnvOrVersion(const char* name, int, VyrSoftwareConfiguration* configuration) {
  if (!name) return 0;
  if (std::strcmp(name, "TarsenGI01") != 0) return VyrGetEnv(name) != nullptr;
  // The variable is read once per process, so later changes to it have no effect; the
  // configuration may differ from call to call.
  static const bool isSet = VyrGetEnv("TarsenGI01") != nullptr;
  return isSet || (configuration && VyrIsAtLevel(configuration, VyrKroVersionLevel_Parallel_KeepTwistForLaw));
}

namespace {
// Of a single vertex, or both ends of a wire; a closed one has none.
VyrListPtrVyrVertex GetEndsOfDomain(const VyrDomain* domain) {
  VyrListPtrVyrVertex ends;
  if (!domain) return ends;
  if (domain->GetDimension() == 0) {
    ends.Append(VyrAs<VyrVertex>(domain->GetCell(1)));
  } else {
    VyrVertex *first = nullptr, *last = nullptr;
    domain->GetExtremities(first, last);
    if (first) ends.Append(first);
    if (last) ends.Append(last);
  }
  return ends;
}
}  // namespace

bool VyrIsOnBorder(VyrVertex* vertex, VyrBody* body, const VyrListPtrVyrCell& border) {
  // The vertex leads the list, so one that already bounds a border edge is found as well as one
  // that merely lies on it.
  VyrListPtrVyrCell places{vertex};
  vertex->GetLyingOnCells(body, places);
  return std::any_of(places.begin(), places.end(), [&](VyrCell* place) {
    if (!place) return false;
    if (border.Locate(place)) return true;
    return place->GetDimension() == 0 &&
           std::any_of(border.begin(), border.end(), [&](const VyrCell* edge) { return place->IsBounding(edge); });
  });
}

bool VyrCheckExtremitiesOnDomain(VyrDomain* domain1, VyrDomain* domain2, VyrBody* body) {
  if (VyrIsMissing({body})) return false;
  VyrListPtrVyrCell border;
  VyrTopDomainBoundingCells(body, border, 1, body->GetDomain(1));
  for (const VyrDomain* const domain : {domain1, domain2}) {
    const VyrListPtrVyrVertex ends = GetEndsOfDomain(domain);
    // A lone vertex needs one end, a wire two, so a closed wire fails here.
    if (!domain || ends.Size() < (domain->GetDimension() == 0 ? 1 : 2)) return false;
    for (VyrVertex* const end : ends) {
      if (!end || !VyrIsOnBorder(end, body, border)) return false;
    }
  }
  return true;
}

int VyrCountEndsInside(const VyrBody* wires, VyrBody* shell) {
  VyrListPtrVyrCell border;
  int count = 0;
  for (const VyrDomain* const wire : VyrDomainsOf(wires)) {
    if (wire->IsClosed()) continue;
    // Collected at the first open wire, so closed wires cost nothing. If the shell has no border
    // the list stays empty and every end counts as inside.
    if (!border.Size()) VyrTopDomainBoundingCells(shell, border, 1, shell->GetDomain(1));
    const VyrListPtrVyrVertex ends = GetEndsOfDomain(wire);
    count += static_cast<int>(
        std::ranges::count_if(ends, [&](VyrVertex* end) { return !VyrIsOnBorder(end, shell, border); }));
  }
  return count;
}

double GetWidestGap(const VyrBody* body) {
  if (!body) return 0;
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(body);
  if (faces.Size()) return VyrFaceTree::Get(faces)->GetWidestGap();
  double widest = 0;
  // Corners are measured only in a body without faces; with none of those either, the gap is 0.
  for (const VyrVertex* const corner : VyrCellsOf<VyrVertex>(body)) widest = std::max(widest, VyrGetSpreadOf(*corner));
  return widest;
}
