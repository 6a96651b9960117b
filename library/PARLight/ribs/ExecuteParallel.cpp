/*
 * Builds the parallel of a wire on a shell as a new body, and heals the wires of such a body.
 * ExecuteParallel picks an initialisation from the kind of guide, runs the wire operator with it
 * and hands both back beside the body. HealParallelWire heals the raw wires one by one and
 * replaces the body, keeping one start code and one end code per wire in step with its domains.
 * Both build into an unfinished body that is kept only on success, and both record a VyrError on a
 * body instead of passing it on.
 */
#include "ExecuteParallel.h"

#include "AddErrInList.h"
#include "PlanarSupports.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCompositeLaw.h"
#include "VyrCornerInit.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrExtremityCode.h"
#include "VyrHealerOperator.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrParallelInit.h"
#include "VyrScratch.h"
#include "VyrShell.h"
#include "VyrTopDistanceTool.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"
#include "VyrWireTopOp.h"

namespace {

// A wire as guide gives a parallel init. A vertex in volume gives a corner init, which takes a
// single distance, the middle of the law's extrema: a law between 4 and 6 gives 5. Any other
// guide, or a vertex without a law, gives null, and the caller then runs the operator with nothing
// appended.
std::unique_ptr<VyrParallelInitBase> MakeInit(VyrKroJournalList* journal, VyrBody* into, VyrBody* wire, VyrBody* shell,
                                              int twistCheck, VyrDistanceTool* distanceTool, VyrLaw** mappings) {
  VyrDomain* const guide = wire->GetDomain(1);
  auto* const support = VyrAs<VyrShell>(shell->GetDomain(1));
  if (auto* const edges = VyrAs<VyrWire>(guide)) {
    auto init = std::make_unique<VyrParallelInit>(journal, into, wire, edges, shell, support,
                                                  VyrTopDistanceTool::CastToTopDistanceTool(distanceTool), mappings,
                                                  VyrIsPlanarSupportCase(shell));
    init->SetMacroToolOption(twistCheck);
    return init;
  }
  auto* const vertex = VyrAs<VyrVertexInVolume>(guide);
  const VyrCompositeLaw* const law = distanceTool ? distanceTool->GetLaw() : nullptr;
  if (!vertex || VyrIsMissing({law})) return nullptr;
  double least, greatest;
  law->GetExtrema(least, greatest);
  return std::make_unique<VyrCornerInit>(journal, into, wire, vertex, shell, support, (least + greatest) / 2);
}

// Wires with the codes of their ends.
struct CodedBody {
  VyrBody* body;
  std::vector<int> startCodes, endCodes;
};

// The healed wires of one raw wire join the result. The raw codes stay with the ends that they belong to.
void HealWire(VyrGeoFactory* factory, VyrTopData& topData, VyrWire* raw, int startCode, int endCode,
              CodedBody& result) {
  const VyrScratch<VyrBody> into(factory, factory->CreateBody()), carrier(factory, factory->CreateBody());
  carrier.Get()->AddDomain(raw, 3);
  VyrBody* healed = nullptr;
  VyrHealerOperator(factory, &topData, into.Get()).WireHealer(raw, carrier.Get(), &healed);

  const bool isNew = VyrIsAtLevel(topData.GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_KeepTwistForLaw) ||
                     VyrGetEnv("TarsenGI01");
  const int newEnd = isNew ? VyrExtremityCut : VyrExtremityImage;
  VyrVertex *start = nullptr, *end = nullptr;
  raw->GetExtremities(start, end);
  const int count = healed ? healed->GetNbDomains() : 0;
  for (int i = 1; i <= count; ++i) {
    VyrDomain* const wire = healed->GetDomain(i);
    VyrVertex *first = nullptr, *last = nullptr;
    wire->GetExtremities(first, last);
    result.body->AddDomain(wire, 3);
    // A single healed wire keeps both raw codes, even if its end vertices are new. Among several,
    // a piece keeps a raw code only at the raw wire's own vertex: a wire from A to C split at B
    // gives the codes startCode, newEnd and then newEnd, endCode.
    result.startCodes.push_back(count == 1 || (start && first == start) ? startCode : newEnd);
    result.endCodes.push_back(count == 1 || (end && last == end) ? endCode : newEnd);
  }
}

}  // namespace

void ExecuteParallel(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire, VyrBody* shell, int twistCheck,
                     int freeze, VyrDistanceTool* distanceTool, VyrLaw** mappings,
                     std::unique_ptr<VyrWireTopOp>& wireOperator, std::unique_ptr<VyrParallelInitBase>& init,
                     VyrBody*& parallel) {
  // The outputs are emptied first, so missing input leaves nulls and not the results of an earlier
  // call.
  wireOperator.reset();
  init.reset();
  parallel = nullptr;
  if (VyrIsMissing({factory, topData, shell, wire, wire ? wire->GetDomain(1) : nullptr})) return;
  try {
    VyrUnfinishedBody into(factory);
    std::unique_ptr<VyrParallelInitBase> newInit =
        MakeInit(topData->GetJournal(), into.Get(), wire, shell, twistCheck, distanceTool, mappings);
    auto newOperator =
        std::make_unique<VyrWireTopOp>(topData->GetSoftwareConfiguration(), factory, topData->GetJournal(), into.Get());
    if (newInit) newOperator->Append(newInit.get());
    newOperator->Run(freeze);
    // The outputs are set only after the run, so an error leaves all three null. The operator was
    // given a bare pointer to the init, whose ownership passes to the caller here.
    init = std::move(newInit);
    wireOperator = std::move(newOperator);
    parallel = into.Keep();
  } catch (const VyrError& error) {
    AddErrInList(error, wire);
  }
  VyrTopOperator::CleanNewerUnused(parallel);
}

void HealParallelWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* named, VyrBody*& wires,
                      std::vector<int>& startCodes, std::vector<int>& endCodes) {
  if (VyrIsMissing({factory})) return;
  // Without wires there are no ends, so the codes are emptied to match.
  if (!wires) {
    startCodes.clear();
    endCodes.clear();
    return;
  }
  VyrSoftwareConfiguration* const configuration = topData ? topData->GetSoftwareConfiguration() : nullptr;
  VyrKroJournalList* const journal = topData ? topData->GetJournal() : nullptr;
  const auto healing = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration));
  VyrTopData data(configuration, journal ? healing.get() : nullptr);
  try {
    VyrUnfinishedBody into(factory);
    CodedBody result{into.Get(), {}, {}};
    for (int i = 1; i <= wires->GetNbDomains(); ++i) {
      auto* const raw = VyrAs<VyrWire>(wires->GetDomain(i));
      const auto at = static_cast<std::size_t>(i) - 1;
      // Domains count from 1 and codes from 0: domain 3 uses entry 2. A raw wire without cells, or
      // without a code for both ends, does not reach the result.
      if (raw && raw->GetNbCells() && at < startCodes.size() && at < endCodes.size())
        HealWire(factory, data, raw, startCodes[at], endCodes[at], result);
    }
    if (journal) {
      healing->Tass();
      journal->InsertJournal(healing.get());
    }
    // If nothing was healed, the raw wires and their codes stay as they were. Otherwise body and
    // codes change together, so that they still match by position.
    if (!result.body->GetNbDomains()) return;
    factory->Remove(wires);
    wires = into.Keep();
    startCodes = std::move(result.startCodes);
    endCodes = std::move(result.endCodes);
  } catch (const VyrError& error) {
    AddErrInList(error, named);
  }
}
