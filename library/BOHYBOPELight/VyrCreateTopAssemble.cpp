/*
 * Builds the operators that join wires or shells. A maker checks its arguments, takes a dimension
 * from the domains of the bodies, creates the extension for that dimension and wraps it in a
 * front, which is returned. The plain and the regularizing maker share MakeJoin and differ in the
 * version level and one flag; the other two do their own checks and accept no mixture of
 * dimensions. The software configuration in the data decides which shell extension MakeJoin takes
 * and how VyrCreateNewTopAssemble answers a bad list.
 */
#include "VyrCreateTopAssemble.h"

#include <memory>

#include "SaveForDebug.h"
#include "VyrBody.h"
#include "VyrDevelopmentStage.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrHybAssembleShell.h"
#include "VyrHybAssembleWire.h"
#include "VyrHybErrors.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrTopData.h"
#include "VyrTrace.h"

namespace {

// Both are negative, so neither can be taken for the dimension of a real domain.
constexpr int kNoDomain = -1, kMixed = -2;

// Cells of two factories can share nothing. Null bodies are told in another way.
void RefuseForeign(const VyrGeoFactory* factory, const VyrListPtrVyrBody& bodies) {
  for (const VyrBody* body : bodies) {
    if (body && body->GetFactory() != factory) throw VyrUnexpectedHybInput("a body belongs to another factory");
  }
}

bool HasNull(const VyrListPtrVyrBody& bodies) {
  return bodies.Locate(nullptr) != 0;
}

int LargestDimension(const VyrListPtrVyrBody& bodies) {
  // Starting below 0 keeps a list without domains (-1) apart from one with points only (0).
  int largest = kNoDomain;
  for (const VyrBody* body : bodies) {
    for (VyrDomain* const domain : VyrDomainsOf(body)) largest = std::max(largest, domain->GetDimension());
  }
  return largest;
}

// The dimension of all domains, kMixed when they differ.
int CommonDimension(const VyrListPtrVyrBody& bodies) {
  int common = kNoDomain;
  for (const VyrBody* body : bodies) {
    for (VyrDomain* const domain : VyrDomainsOf(body)) {
      const int dimension = domain->GetDimension();
      // The first difference ends the search: domains of dimensions 2, 2 and 1 give kMixed here,
      // where LargestDimension gives 2.
      if (common != kNoDomain && common != dimension) return kMixed;
      common = dimension;
    }
  }
  return common;
}

bool IsNewJoinForced() {
  // The environment and the trace are asked only where debugging is available; elsewhere the
  // answer is false at once.
  return VyrKroDebugAvailable() && (VyrMathDebug::_integerGetEnv("NewMergeVertices") != 0 ||
                                    VyrTrace("NewMergeVertices", "Join : new merge vertices").IsActive());
}

VyrHybAssemble* MakeFront(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* bodies,
                          std::unique_ptr<VyrExtHybAssemble> extension) {
  // The unique_ptr lets go of the extension here, since it must live on in the front after this
  // function returns.
  return new VyrHybAssemble(factory, topData, extension.release(), bodies);
}

// The join of the largest dimension. Shells of models below the level get the join of their time.
VyrHybAssemble* MakeJoin(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* bodies, int newJoinFrom,
                         bool regularizes) {
  if (!factory || !topData || !bodies) throw VyrUnexpectedHybInput("factory, data or bodies are missing");
  // Nulls are sorted out first, because RefuseForeign passes over them without a word.
  if (HasNull(*bodies)) {
    VyrKronull();
    return nullptr;
  }
  RefuseForeign(factory, *bodies);
  if (!regularizes) SaveForDebug("VyrCreateTopAssemble", *bodies);
  // A mixed list is accepted: a shell and a wire give 2 and go to the shell join.
  const int dimension = LargestDimension(*bodies);
  if (dimension == 1) {
    return MakeFront(factory, topData, bodies, std::make_unique<VyrHybAssembleWire>(factory, topData, bodies));
  }
  if (dimension != 2) throw VyrUnexpectedHybInput("only wires and shells are joined");
  // Below the level, a regularization gets the old extension in every case, a plain join only when
  // the new one is not forced. From the level on, both get the new one.
  if (!VyrIsAtLevel(topData->GetSoftwareConfiguration(), newJoinFrom) && (regularizes || !IsNewJoinForced())) {
    return MakeFront(factory, topData, bodies, std::make_unique<VyrHybAssembleShell>(factory, topData, bodies));
  }
  auto extension = std::make_unique<VyrHybNewAssembleShell>(factory, topData, bodies, 0);
  // VyrCreateNewTopAssemble creates the same extension without this option, so the two makers are
  // not interchangeable.
  extension->SetUseEdgeCurveForMerge(1);
  if (regularizes) extension->SetDoRegularization(1);
  return MakeFront(factory, topData, bodies, std::move(extension));
}

}  // namespace

VyrHybAssemble* VyrCreateTopAssemble(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* bodies) {
  return MakeJoin(factory, topData, bodies, VyrKroVersionLevel_TopAssemble_GoodbyeOldJoin, false);
}

VyrHybAssemble* VyrCreateTopAssembleForRegularize(VyrGeoFactory* factory, VyrTopData* topData,
                                                  VyrListPtrVyrBody* bodies) {
  return MakeJoin(factory, topData, bodies, VyrKroVersionLevel_Regularize_SeparateConstruction, true);
}

VyrHybAssemble* VyrCreateNewTopAssemble(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* bodies) {
  // The data are tested alone and first, because refuse reads the software configuration from
  // them.
  if (VyrIsMissing({topData})) return nullptr;
  // Older models were told of a bad input by a null operator.
  const auto refuse = [topData]() -> VyrHybAssemble* {
    if (VyrIsAtLevel(topData->GetSoftwareConfiguration(), VyrKroVersionLevel_Join_CheckInputExplicitError)) {
      throw VyrUnexpectedHybInput("the bodies are missing or not all wires or all shells");
    }
    VyrKronull();
    return nullptr;
  };
  if (!factory || !bodies) return refuse();
  // This throws at every level, also for older models, because it does not go through refuse.
  RefuseForeign(factory, *bodies);
  // Saved before the test for nulls, so that a refused list can be looked at too.
  SaveForDebug("VyrCreateTopAssemble", *bodies);
  if (HasNull(*bodies)) return refuse();
  const int dimension = CommonDimension(*bodies);
  if (dimension == 2) {
    return MakeFront(factory, topData, bodies, std::make_unique<VyrHybNewAssembleShell>(factory, topData, bodies, 0));
  }
  // Below this level wires fall through to refuse, just like a mixed list or one without domains.
  if (dimension == 1 &&
      VyrIsAtLevel(topData->GetSoftwareConfiguration(), VyrKroVersionLevel_Join_UniqueCreationMethod)) {
    return MakeFront(factory, topData, bodies, std::make_unique<VyrHybAssembleWire>(factory, topData, bodies));
  }
  return refuse();
}

VyrHybAssemble* VyrCreateNewTopAssembleForCVM(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* bodies) {
  if (VyrIsMissing({factory, topData, bodies})) return nullptr;
  RefuseForeign(factory, *bodies);
  SaveForDebug("VyrCreateTopAssemble", *bodies);
  // A null body is counted as a mixture, so that one test below refuses both. A list without
  // domains gives kNoDomain and still gets an operator, unlike in the other makers.
  const int dimension = HasNull(*bodies) ? kMixed : CommonDimension(*bodies);
  if (dimension != 2 && dimension != kNoDomain) {
    VyrKronull();
    return nullptr;
  }
  auto extension = std::make_unique<VyrHybNewAssembleShell>(factory, topData, bodies, 1);
  extension->SetAllCellsReport(1);
  return MakeFront(factory, topData, bodies, std::move(extension));
}
