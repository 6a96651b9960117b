/*
 * Accounts for the ends of a parallel's wires and throws when they make no sense.
 * ClassifyWireExtremities gives the ends their codes and tells whether a free one is left;
 * EnsureExtremityCoherence takes such an answer and keeps the codes, evens them out or throws.
 * Both work on VyrG1Parallel, where wires count from 1 and the codes of wire i lie at i - 1.
 * CheckEuclParallelExtremities judges a parallel by the distances between end points alone.
 * FindImagesOfEnds looks for the wires that hold the images of the guide's ends, with the help of
 * ComputeInMatterAtVertex, whose answers stay in the run.
 */
#include "ParallelEnds.h"

#include <algorithm>
#include <cmath>

#include "ParallelChecks.h"
#include "ParallelJunction.h"
#include "PrimitiveFactories.h"
#include "SaveForDebug.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDomainBorders.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrExtremityCode.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrMathBox.h"
#include "VyrParallelRun.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrScratch.h"
#include "VyrShellGaps.h"
#include "VyrTopDistanceTool.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWireTopOp.h"
#include "VyrWithReason.h"
#include "WireEnds.h"

namespace {

// Of all places that a free end may have, that from which the rib tells it came.
void ShowOrigin(const ParallelTask& task, VyrWireTopOp* wireOperator, VyrVertex* end, VyrScratch<VyrBody>& shown) {
  // Without an operator, a curve or a parameter there is nothing to show, and shown keeps what it
  // held.
  if (!wireOperator) return;
  try {
    int domain = 0, edge = 0;
    VyrCrvParam at;
    VyrEdgeCurve* curve = nullptr;
    wireOperator->ReportVertex(end, domain, edge, at, &curve);
    if (!curve || at.IsUnset()) return;
    VyrTopData silent(task.configuration);
    shown.Replace(VyrCreateVertex(task.factory, &silent, task.factory->CreatePointOnEdgeCurve(curve, curve, at)));
  } catch (const VyrError&) {
    // Only the hint is lost.
  }
}

}  // namespace

// An end is explained when it is the image of a guide's end or meets the opposite end of another
// wire k, which gives it the code -k. If wire 1 ends where wire 2 starts, endCodes[0] becomes -2
// and startCodes[1] becomes -1. The first wire with an end left over stops the loop, so the wires
// behind it keep the codes they came with. Both code vectors must already have a place for each
// wire.
FreeEnds ClassifyWireExtremities(const ParallelTask& task, VyrG1Parallel& parallel, bool isAlone,
                                 VyrWireTopOp* wireOperator, VyrScratch<VyrBody>& origin) {
  const VyrBody* const wires = parallel.raw;
  const int nbWires = wires->GetNbDomains();
  FreeEnds found = FreeEnds::Explained;
  for (int i = 1; i <= nbWires && found == FreeEnds::Explained; ++i) {
    int* const codes[2] = {&parallel.startCodes[i - 1], &parallel.endCodes[i - 1]};
    *codes[0] = *codes[1] = VyrExtremityFree;
    const auto* const wire = VyrAs<VyrWire>(wires->GetDomain(i));
    WireEnds open(wire);
    // A wire without end vertices keeps the free codes and cannot make the answer Forbidden.
    if (!wire || !open.vertices[0]) continue;
    const auto settle = [&](int end, int code) {
      *codes[end] = code;
      // Emptied, a settled end is passed over by the search for free ends below, and the search
      // over k stops once both are empty.
      open.vertices[end] = nullptr;
    };
    // Start and end are matched with their sign: a negative one, as a twisted edge at the image
    // gives, fits no wire here.
    if (i == parallel.start) settle(0, VyrExtremityImage);
    if (i == parallel.end) settle(1, VyrExtremityImage);
    for (int k = 1; k <= nbWires && (open.vertices[0] || open.vertices[1]); ++k) {
      const auto* const other = k == i ? nullptr : VyrAs<VyrWire>(wires->GetDomain(k));
      if (!other) continue;
      const WireEnds ends(other);
      if (WireEnds::AreNear(open.vertices[1], ends.vertices[0], task.resolution)) settle(1, -k);
      if (WireEnds::AreNear(open.vertices[0], ends.vertices[1], task.resolution)) settle(0, -k);
    }
    // A parallel that is alone may keep free ends, and the answer stays Explained.
    if (isAlone) continue;
    for (VyrVertex* const end : open.vertices) {
      if (!end) continue;
      ShowOrigin(task, wireOperator, end, origin);
      found = FreeEnds::Forbidden;
    }
  }
  // Where the distance is not measured in space, an end that joins the wire with the image passes
  // for the image itself. With start at 2, a start code of -2 becomes VyrExtremityImage.
  if (isAlone && !task.distanceTool->MeasuresInSpace()) {
    std::ranges::replace(parallel.startCodes, -parallel.start, static_cast<int>(VyrExtremityImage));
    std::ranges::replace(parallel.endCodes, -parallel.end, static_cast<int>(VyrExtremityImage));
  }
  return found;
}

// True means that nothing speaks against the parallel, also where the test does not apply: a
// varying or vanishing distance, a support of several domains, a closed guide. Otherwise the start
// of each open wire is measured against the guide's start and its end against the guide's end. An
// end at a wrong distance is excused when it lies on the border of the support.
bool CheckEuclParallelExtremities(const ParallelTask& task, VyrBody* wires, VyrBody* parallel) {
  VyrBody* const support = task.support;
  // The mean of both bounds without its sign: -5 and -5 give 5.
  const double resolution = task.resolution, distance = std::abs(task.leastDistance + task.greatestDistance) / 2;
  if (task.Varies() || distance < resolution || support->GetNbDomains() != 1) return true;
  VyrMathBox box;
  support->GetDomain(1)->GetBoundingBox(box);
  const VyrMathVector size = box.GetSize();
  const bool isTiny =
      std::max({size.GetX(), size.GetY(), size.GetZ()}) < 2 * task.factory->GetTolerance().GetLengthTolerance();
  // A tiny support, whose longest box side is under twice the length tolerance, is tested at older
  // levels too.
  if (!isTiny && !VyrIsAtLevel(task.configuration, VyrKroVersionLevel_ParallelMaintenance_R26)) return true;
  const VyrDomain* const guide = wires->GetDomain(1);
  if (!guide || guide->IsClosed()) return true;
  SaveForDebug("EuclidParRelimit_Debug", {support, wires, parallel});

  const WireEnds from(guide);
  VyrListPtrVyrCell border;
  VyrTopDomainBoundingCells(support, border, 1, support->GetDomain(1));
  const bool checksEach = VyrIsAtLevel(task.configuration, VyrKroVersionLevel_ParallelRibbonMaintenance_R23SP2);
  for (int i = 1; i <= parallel->GetNbDomains(); ++i) {
    const auto* const wire = VyrAs<VyrWire>(parallel->GetDomain(i));
    if (!wire || wire->IsClosed()) continue;
    const WireEnds to(wire);
    int wrong = 0, onBorder = 0;
    for (int end = 0; end < 2; ++end) {
      VyrVertex *const origin = from.vertices[end], *const image = to.vertices[end];
      const auto isAsFar = [&] {
        // In a gap either vertex may lie off its edge.
        const double slack = resolution + VyrGetGapUnder(origin, support) + VyrGetGapUnder(image, support);
        // The gaps at both vertices widen the slack, so that a loose vertex is not taken for a
        // wrong end.
        return std::abs(origin->GetMathPoint().DistanceTo(image->GetMathPoint()) - distance) < slack;
      };
      if (origin && image && isAsFar()) continue;
      // A missing vertex counts as wrong too, and without an image it cannot be excused by the
      // border.
      ++wrong;
      if (image && VyrIsOnBorder(image, support, border)) ++onBorder;
    }
    // Newer levels want an excuse for each wrong end, older ones are content with one. With two
    // wrong ends and one of them on the border, the wire fails at the newer level and passes at
    // the older.
    if (checksEach ? wrong == onBorder : wrong == 0 || onBorder > 0) continue;
    return false;
  }
  return true;
}

// The answer is worked out once for each vertex tag and kept in run.working.inMatter. Later calls
// return the stored place without a new body or a new computation, so a change of the working body
// or its mappings does not reach the vertices already asked for.
const PlaceInMatter& ComputeInMatterAtVertex(VyrParallelRun& run, VyrVertex* vertex) {
  const auto [found, isNew] = run.working.inMatter.try_emplace(vertex->GetTag());
  PlaceInMatter& place = found->second;
  if (isNew) {
    const VyrScratch<VyrBody> body(run.factory, MakeVertexBody(run.factory, vertex));
    place.isInMatter = run.extrapolationTool->ComputeInMatter(run.working.body, run.working.GetMappings(), body.Get(),
                                                              place.offset, place.distance) >= 1;
  }
  return place;
}

// On return wires holds, for the guide's start and end, the number of the wire with its image, or
// -1 when there are several. The caller must pass zeros, since an entry that is not 0 counts as an
// image already found. A closed guide leaves both as they are.
void FindImagesOfEnds(VyrParallelRun& run, const VyrBody* lines, int (&wires)[2]) {
  VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(run.distanceTool);
  if (!lines || !tool || run.working.GetWire()->IsClosed()) return;
  VyrTopData silent(run.configuration);
  VyrVertex* guideEnds[2] = {nullptr, nullptr};
  run.working.GetWire()->GetExtremities(guideEnds[0], guideEnds[1]);
  try {
    for (int i = 1; i <= lines->GetNbDomains(); ++i) {
      VyrVertex* ends[2] = {nullptr, nullptr};
      lines->GetDomain(i)->GetExtremities(ends[0], ends[1]);
      for (const int side : {0, 1}) {
        if (!ends[side] || tool->IsParallelImage(run.factory, &silent, run.support, run.working.body,
                                                 run.working.GetMappings(), ends[side], guideEnds[side]) != 1) {
          continue;
        }
        const bool isInMatter = run.IsForcedOrAtLevel(VyrKroVersionLevel_Parallel_DistanceOfExtremTwist) &&
                                ComputeInMatterAtVertex(run, ends[side]).isInMatter;
        // With images in wires 2 and 4 the entry goes from 0 to 2 and then to -1; a third one
        // leaves it at -1.
        if (!isInMatter) wires[side] = wires[side] ? -1 : i;
      }
    }
  } catch (const VyrError&) {
    // A search that broke off may have missed a second image, so its half answer is dropped for
    // both sides.
    wires[0] = wires[1] = 0;
  }
}

// Either returns with codes fit for use or throws the error that suits the kind of failure. Being
// wrong is not enough to throw: the number of wires, the way the distance is measured and the
// model's level decide too.
void EnsureExtremityCoherence(const ParallelTask& task, VyrG1Parallel& parallel, bool isAlone, FreeEnds found,
                              VyrScratch<VyrBody>& origins) {
  // Gives both images to wire 1 and makes the codes images, except that border codes may be
  // spared.
  const auto settle = [&](bool keepsBorder) {
    parallel.start = parallel.end = 1;
    for (std::vector<int>* const codes : {&parallel.startCodes, &parallel.endCodes}) {
      for (int& code : *codes) {
        if (!keepsBorder || code != VyrExtremityOnBorder) code = VyrExtremityImage;
      }
    }
  };
  const int nbWires = parallel.raw->GetNbDomains();
  if (found == FreeEnds::Explained) {
    if (nbWires == 1 || (isAlone && !task.IsAtLevel(VyrKroVersionLevel_Parallel_CasDeLaMarche)))
      settle(task.IsAtLevel(VyrKroVersionLevel_Parallel_MultiDomainResult));
    // With several wires the codes found so far stand as they are, unless the parallel is alone at
    // an older level.
    return;
  }

  const bool isEuclidean = task.distanceTool->MeasuresInSpace();
  bool isWrong = !isAlone && nbWires > 1 && (isEuclidean || task.IsAtLevel(VyrKroVersionLevel_Fillet_R19SP3));
  if (isAlone && isEuclidean && task.IsAtLevel(VyrKroVersionLevel_Parallel_ThrowWhenInvalidBody)) {
    const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(task.support);
    // For a lone parallel measured in space the failure counts only on a support of one single
    // plane face; on other supports the codes stay untouched.
    isWrong = task.support->GetNbDomains() == 1 && faces.Size() == 1 && VyrAs<VyrPlane>(faces[1]->GetSurface());
    if (!isWrong) return;
  }
  // Tolerated: the codes become images, those on the border included.
  if (!isWrong) return settle(false);

  SaveForDebug("ParallelPbCoherence", {task.support, parallel.guide, parallel.raw});
  const auto* const tool = VyrTopDistanceTool::CastToTopDistanceTool(task.distanceTool);
  VyrTopOpInError error("TopOpInParallelInvalidSol_ERR_6308");
  if (found == FreeEnds::Forbidden) {
    error =
        VyrWithReason(VyrTopOpInError("TopOpInParallelSolToBoundary_ERR_6307"),
                      "between two corners of the wire its parallel ends inside the shell: take a smaller distance");
  }
  // The & binds before the &&, so this tests the lowest bit of the diagnostic.
  if (found == FreeEnds::Unexplained && tool && tool->GetApproxDiagnostic() & 1)
    error = VyrTopOpInError("TopOpInParallelNewSearchEquivExt_ERR_6348");
  // The error shows them.
  VyrListPtrVyrBody located{std::exchange(parallel.raw, nullptr)};
  if (VyrBody* const shown = origins.Keep()) located.Append(shown);
  // parallel.raw was emptied before the throw, so the body that the error shows is no longer
  // reached through the parallel.
  ThrowLocated(error, located);
}
