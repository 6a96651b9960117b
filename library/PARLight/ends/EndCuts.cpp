/*
 * Shapes the ends of an offset wire around the two end points of its guide. One function builds an
 * arc around each guide end, from one side of the guide to the other; the other function cuts the
 * offset wires with half balls centred at the guide ends. Both take the radius from the offset
 * distance at that end, number the start 0 and the end 1, and make nothing for a closed guide. For
 * the cutting, wires and their end codes travel together through CodedWires from one ball to the
 * next.
 */
#include "EndCuts.h"

#include <algorithm>
#include <cmath>

#include "GeodesicArc.h"
#include "GeodesicFan.h"
#include "ParallelImages.h"
#include "ParallelJunction.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCompositeLaw.h"
#include "VyrCreateTopCircle.h"
#include "VyrDomainsOf.h"
#include "VyrExtremityCode.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrParallelRun.h"
#include "VyrRelimitWireBySphere.h"
#include "VyrScratch.h"
#include "VyrTopCircle.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopToolsDuplicateDomains.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "WireEnds.h"

void BuildArcsAroundEnds(const ParallelTask& task, VyrBody* wires, VyrLaw** mappings, const int* skip, VyrBody** arcs,
                         VyrBody** vertexBodies) {
  VyrGeoFactory* const factory = task.factory;
  if (VyrIsMissing({arcs, vertexBodies})) return;
  // Both outputs are cleared first, so the caller finds a null arc for an end that was skipped or
  // failed.
  std::fill_n(arcs, 2, nullptr);
  std::fill_n(vertexBodies, 2, nullptr);
  VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(task.distanceTool);
  const VyrDomain* const guide = wires ? wires->GetDomain(1) : nullptr;
  if (VyrIsMissing({factory, tool, task.support, guide})) return;
  const WireEnds ends(guide);
  const VyrLaw* const law = tool->GetLaw();
  if (!ends.vertices[0] || ends.vertices[0] == ends.vertices[1] || VyrIsMissing({law})) return;

  const short side = tool->GetSide();
  for (int end = 0; end < 2; ++end) {
    if (skip && skip[end] > 0) continue;
    vertexBodies[end] = MakeVertexBody(factory, ends.vertices[end]);
    VyrTopData silent(task.configuration);
    // Each end has its own try, so a failure at the start does not cost the arc at the other end.
    try {
      // EvalDistanceAtEnd is asked with 1 for the start and 0 for the end, the reverse of the
      // numbering used here.
      const double distance = EvalDistanceAtEnd(*law, mappings, guide, 1 - end);
      if (!tool->MeasuresInSpace()) {
        // Along the shell the arc may run over folds, and the border may part it.
        const GeodesicFan fan(factory, task.support, ends.vertices[end], ends.tangents[end] * (end == 0 ? 1 : -1),
                              side * distance > 0 ? -1 : 1);
        arcs[end] = MakeGeodesicArcsAroundEnd(factory, task.configuration, task.support, fan, std::abs(distance));
        continue;
      }
      const auto findImage = [&](short onSide) {
        VyrGeometry* image = nullptr;
        // The tool comes from the task and outlives this call, so its side is put back after each
        // image. The handler below does the same when the computation throws.
        tool->SetSide(onSide);
        tool->ComputeParallelImage(factory, &silent, task.support, wires, mappings, image, vertexBodies[end]);
        tool->SetSide(side);
        return VyrAs<VyrBody>(image);
      };
      // A negative distance has turned the images round already.
      const bool isLeft = side * distance > 0;
      // With side 1 and distance 5 at the start, isLeft holds, here is the image on side 1 and
      // there the one on side -1, and the circle runs from here to there. At the other end first
      // is -1, so the two images change places.
      const short first = end == 0 ? side : -side;
      const VyrScratch<VyrBody> here(factory, findImage(first)), there(factory, findImage(-first));
      if (!here.Get() || !there.Get()) continue;
      const std::unique_ptr<VyrTopCircle> circle(
          VyrCreateTopCircle(factory, &silent, vertexBodies[end], task.support, std::abs(distance)));
      circle->SetStartingPoint(isLeft ? here.Get() : there.Get());
      circle->SetEndingPoint(isLeft ? there.Get() : here.Get());
      const bool isDone = circle->Run() == VyrTopCircleDone;
      VyrScratch<VyrBody> arc(factory, circle->GetResult(nullptr));
      if (!isDone || !arc.Get()) continue;
      if (isLeft) {
        VyrUnfinishedBody turned(factory);
        const std::unique_ptr<VyrTopToolsDuplicateDomains> turning(
            VyrCreateTopToolsDuplicateDomains(arc.Get(), 1, 3, {}, &silent, turned.Get(), 1));
        turning->Run();
        arc.Replace(turned.Keep());
      }
      arc.Get()->Freeze(task.op);
      arcs[end] = arc.Keep();
    } catch (const VyrError&) {
      tool->SetSide(side);
    }
  }
}

namespace {

// Wires with a start code and an end code each.
struct CodedWires {
  VyrUnfinishedBody body;
  // Start codes are in codes[0] and end codes in codes[1]. Entry k belongs to domain k + 1 of
  // body, so all three must be filled together, as Add does.
  std::vector<int> codes[2];

  explicit CodedWires(VyrGeoFactory* factory) : body(factory) {}
  void Add(VyrDomain* wire, int start, int end) {
    body.Get()->AddDomain(wire, 3);
    codes[0].push_back(start);
    codes[1].push_back(end);
  }
};

// The half ball beyond one end of the offset wire.
struct EndBall {
  VyrVertex* centre;
  VyrBody* body;
  double radius;
  int end;  // 0 start, 1 end
  VyrMathVector outwards;
};

// Adds what the ball leaves of one wire; the ends keep their codes where they are still the old ones.
bool CutByBall(VyrGeoFactory* factory, VyrTopData* topData, const EndBall& ball, VyrDomain* wire, const int (&codes)[2],
               CodedWires& kept) {
  const double resolution = factory->GetResolution();
  const VyrScratch<VyrBody> whole(factory, factory->CreateBody());
  whole.Get()->AddDomain(wire, 3);
  int status = 0;
  VyrBody* const cut =
      RelimitWireBySemiSphere(factory, topData, ball.body, whole.Get(), ball.radius, 0, &ball.outwards, status);
  // The operator may return the given body itself, which whole already holds, so pieces must not
  // hold it too. Then, or with no body at all, the wire goes on unchanged with both codes.
  const VyrScratch<VyrBody> pieces(factory, cut == whole.Get() ? nullptr : cut);
  if (!pieces.Get()) {
    kept.Add(wire, codes[0], codes[1]);
    return status != 0;
  }
  const WireEnds old(wire);
  if (cut->GetNbDomains() == 1) {
    const WireEnds ends(static_cast<VyrWire*>(cut->GetDomain(1)));
    // One piece with both old ends in place means that nothing was cut off. The original wire is
    // kept rather than the new piece, and no entry is added to the journal here.
    if (WireEnds::AreNear(ends.vertices[0], old.vertices[0], resolution) &&
        WireEnds::AreNear(ends.vertices[1], old.vertices[1], resolution)) {
      kept.Add(wire, codes[0], codes[1]);
      return false;
    }
  }
  VyrKroJournalList* const journal = topData->GetJournal();
  bool isOldKept[2] = {false, false};
  VyrListPtrVyrGeometry parents;
  for (VyrDomain* const domain : VyrDomainsOf(cut)) {
    auto* const piece = VyrAs<VyrWire>(domain);
    if (!piece) continue;
    const WireEnds ends(piece);
    int found[2] = {VyrExtremityCut, VyrExtremityCut};
    for (int end = 0; end < 2; ++end) {
      VyrVertex* const vertex = ends.vertices[end];
      if (!vertex) continue;
      const bool isOld = WireEnds::AreNear(vertex, old.vertices[end], resolution);
      const double distance = vertex->GetMathPoint().DistanceTo(ball.centre->GetMathPoint());
      // With radius 10 and resolution 0.001, a distance of 10.0005 counts as on the ball and
      // 10.002 does not.
      const bool isOnBall = std::abs(distance - ball.radius) <= resolution;
      // An old end that happens to lie on the ball still counts as kept, unless its code is
      // VyrExtremityCut. With that code it is treated as a new point made by the ball.
      const bool isKept = isOld && (!isOnBall || codes[end] != VyrExtremityCut);
      if (isKept) isOldKept[end] = true;
      if (!isOnBall) {
        if (isOld) found[end] = codes[end];
        continue;
      }
      found[end] = end == 0 ? VyrExtremityImage : VyrExtremityFree;
      if (isKept) continue;
      if (end == ball.end)
        parents = {ball.centre};
      else
        parents.RemoveAll();
      if (journal) journal->ReportCreation(parents, vertex);
    }
    kept.Add(piece, found[0], found[1]);
  }
  VyrListPtrVyrGeometry lost;
  for (int end = 0; end < 2; ++end) {
    // The flags gather over all pieces, so an old end is lost only if no piece still has it.
    if (!isOldKept[end] && old.vertices[end]) lost.Append(old.vertices[end]);
  }
  if (journal) {
    for (VyrGeometry* const vertex : lost) journal->ReportCreation(parents, vertex);
    journal->ReportDeletion(lost);
  }
  return true;
}

}  // namespace

bool CornerOffsetAtExtremities(VyrParallelRun& run, VyrG1Parallel& parallel) {
  VyrGeoFactory* const factory = run.factory;
  const VyrDomain* const guide = run.working.GetWire();
  VyrVertex* ends[2] = {nullptr, nullptr};
  VyrMathVector tangents[2];
  guide->GetExtremities(ends[0], ends[1], &tangents[0], &tangents[1]);
  if (!ends[0] || ends[0] == ends[1]) return false;
  bool isRelimited = false;
  try {
    VyrTopData data(run.configuration, run.journal.get());
    std::unique_ptr<CodedWires> present = std::make_unique<CodedWires>(factory);
    const auto getCode = [](const std::vector<int>& codes, int i) {
      return static_cast<std::size_t>(i) <= codes.size() ? codes[i - 1] : static_cast<int>(VyrExtremityFree);
    };
    for (int i = 1; i <= parallel.raw->GetNbDomains(); ++i)
      present->Add(parallel.raw->GetDomain(i), getCode(parallel.startCodes, i), getCode(parallel.endCodes, i));
    for (int end = 0; end < 2; ++end) {
      const double radius = std::abs(EvalDistanceAtEnd(*run.law, run.working.GetMappings(), guide, 1 - end));
      if (radius < run.resolution) continue;
      const VyrScratch<VyrBody> centre(factory, MakeVertexBody(factory, ends[end]));
      // The factor 2 * end - 1 is -1 at the start and 1 at the end, so both vectors point away
      // from the guide.
      const EndBall ball{ends[end], centre.Get(), radius, end, tangents[end] * (2 * end - 1)};
      // The second ball works on what the first one left, so a wire split at the start may be
      // split again at the end.
      auto next = std::make_unique<CodedWires>(factory);
      for (int i = 1; i <= present->body.Get()->GetNbDomains(); ++i) {
        const int codes[2] = {present->codes[0][i - 1], present->codes[1][i - 1]};
        if (CutByBall(factory, &data, ball, present->body.Get()->GetDomain(i), codes, *next)) isRelimited = true;
      }
      present = std::move(next);
    }
    // The parallel is changed only after both balls are done. An error before this point leaves it
    // as it was, and the function returns false.
    factory->Remove(parallel.raw);
    parallel.raw = present->body.Keep();
    parallel.startCodes = std::move(present->codes[0]);
    parallel.endCodes = std::move(present->codes[1]);
  } catch (const VyrError&) {
    return false;
  }
  return isRelimited;
}
