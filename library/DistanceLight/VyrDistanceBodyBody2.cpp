/*
 * Creates operators that measure between inputs in two different factories, each with its own
 * transformation. The full forms for bodies, cells and domains check their inputs and meet in
 * Make, which builds the operator, hands over target cells and runs it at once for VyrSkillBasic.
 * The short forms fix the type to Minimum and the mode to General and call the full ones. Refused
 * inputs give null, and the caller owns what is returned.
 */
#include "VyrDistanceBodyBody2.h"

#include "DistanceCells.h"
#include "VyrDistanceBodyBody2Impl.h"
#include "VyrDomain.h"
#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"

namespace {

using Input = VyrDistanceBodyBody2Impl::Input;

// An error is told under the number of its maker and goes on.
VyrDistanceBodyBody2* Make(int maker, VyrTopData* topData, const Input& first, const VyrListPtrVyrCell& cells1,
                           const Input& second, const VyrListPtrVyrCell& cells2,
                           VyrDistanceBodyBody::VyrDistanceType type, VyrDistanceBodyBody::VyrDistanceMode mode,
                           VyrSkillValue skill) {
  // The constructor reads topData straight away, so null has to be stopped here. Equal factories
  // are turned down as well, since the working factory is made only for two different ones.
  if (!topData || !first.factory || !second.factory || first.factory == second.factory) return nullptr;
  try {
    // The unique_ptr frees the operator if a later step throws; release gives it to the caller
    // only when all has gone well.
    auto made = std::make_unique<VyrDistanceBodyBody2Impl>(topData, first, second, type, mode);
    // This must come before Run, because SetTargetCells changes nothing once the operator has run.
    if (cells1.Size() > 0 || cells2.Size() > 0) made->SetTargetCells(cells1, cells2);
    // A run that returns an error code without throwing does not discard the operator. The caller
    // still gets it, and its getters then report that there is no result.
    if (skill == VyrSkillBasic) made->Run();
    return made.release();
  } catch (const VyrError&) {
    VyrKroOutput::GetOut() << "DistOpe: Exception occurred in (" << maker << ") VyrDistanceBodyBody2Impl::Run()\n";
    throw;
  }
}

}  // namespace

VyrDistanceBodyBody2* VyrCreateDistanceBodyBody2Light(VyrTopData* topData, VyrGeoFactory* factory1, VyrBody* body1,
                                                      const VyrMathTransformation& transformation1,
                                                      VyrGeoFactory* factory2, VyrBody* body2,
                                                      const VyrMathTransformation& transformation2,
                                                      VyrDistanceBodyBody::VyrDistanceType type,
                                                      VyrDistanceBodyBody::VyrDistanceMode mode, VyrSkillValue skill) {
  // Without a run the inputs may follow later.
  if (body1 == body2 && (body1 || skill == VyrSkillBasic)) return nullptr;
  // A basic operator runs before it is returned and so needs both bodies. With another skill one
  // or both may be null, and SetTargetCells can supply the inputs before the run.
  if (skill == VyrSkillBasic && VyrIsMissing({body1, body2})) return nullptr;
  // The empty braces are empty cell lists, so SetTargetCells is not called and the whole bodies
  // are measured.
  return Make(1, topData, {factory1, body1, transformation1}, {}, {factory2, body2, transformation2}, {}, type, mode,
              skill);
}

VyrDistanceBodyBody2* VyrCreateDistanceBodyBody2Light(VyrTopData* topData, VyrGeoFactory* factory1, VyrCell* cell1,
                                                      const VyrMathTransformation& transformation1,
                                                      VyrGeoFactory* factory2, VyrCell* cell2,
                                                      const VyrMathTransformation& transformation2,
                                                      VyrDistanceBodyBody::VyrDistanceType type,
                                                      VyrDistanceBodyBody::VyrDistanceMode mode, VyrSkillValue skill) {
  // Equal cells are not tested for: Make demands two different factories, and the copying later
  // turns away a cell that does not belong to the factory given with it.
  if (VyrIsMissing({cell1, cell2})) return nullptr;
  // The body of each input is null, which makes the operator work from the cell lists alone.
  return Make(2, topData, {factory1, nullptr, transformation1}, {cell1}, {factory2, nullptr, transformation2}, {cell2},
              type, mode, skill);
}

VyrDistanceBodyBody2* VyrCreateDistanceBodyBody2Light(VyrTopData* topData, VyrGeoFactory* factory1, VyrDomain* domain1,
                                                      const VyrMathTransformation& transformation1,
                                                      VyrGeoFactory* factory2, VyrDomain* domain2,
                                                      const VyrMathTransformation& transformation2,
                                                      VyrDistanceBodyBody::VyrDistanceType type,
                                                      VyrDistanceBodyBody::VyrDistanceMode mode, VyrSkillValue skill) {
  // Checked before the call below, because GetCells is evaluated for both domains before Make can
  // refuse anything.
  if (VyrIsMissing({domain1, domain2})) return nullptr;
  // The domains are reduced to their cells here, so cells added to a domain later are not part of
  // the measurement.
  return Make(3, topData, {factory1, nullptr, transformation1}, GetCells(domain1), {factory2, nullptr, transformation2},
              GetCells(domain2), type, mode, skill);
}

// The skill is passed on unchanged, so both bodies are still needed for a basic operator and may
// be absent otherwise. Errors appear under number 1, that of the full form.
VyrDistanceBodyBody2* VyrCreateDistanceBodyBody2Light(VyrTopData* topData, VyrGeoFactory* factory1, VyrBody* body1,
                                                      const VyrMathTransformation& transformation1,
                                                      VyrGeoFactory* factory2, VyrBody* body2,
                                                      const VyrMathTransformation& transformation2,
                                                      VyrSkillValue skill) {
  return VyrCreateDistanceBodyBody2Light(topData, factory1, body1, transformation1, factory2, body2, transformation2,
                                         VyrDistanceBodyBody::Minimum, VyrDistanceBodyBody::General, skill);
}
VyrDistanceBodyBody2* VyrCreateDistanceBodyBody2Light(VyrTopData* topData, VyrGeoFactory* factory1, VyrCell* cell1,
                                                      const VyrMathTransformation& transformation1,
                                                      VyrGeoFactory* factory2, VyrCell* cell2,
                                                      const VyrMathTransformation& transformation2,
                                                      VyrSkillValue skill) {
  // Goes through the full form for cells, so null cells give null and an error is logged under
  // number 2.
  return VyrCreateDistanceBodyBody2Light(topData, factory1, cell1, transformation1, factory2, cell2, transformation2,
                                         VyrDistanceBodyBody::Minimum, VyrDistanceBodyBody::General, skill);
}
VyrDistanceBodyBody2* VyrCreateDistanceBodyBody2Light(VyrTopData* topData, VyrGeoFactory* factory1, VyrDomain* domain1,
                                                      const VyrMathTransformation& transformation1,
                                                      VyrGeoFactory* factory2, VyrDomain* domain2,
                                                      const VyrMathTransformation& transformation2,
                                                      VyrSkillValue skill) {
  // Goes through the full form for domains, which turns them into cells and logs an error under
  // number 3.
  return VyrCreateDistanceBodyBody2Light(topData, factory1, domain1, transformation1, factory2, domain2,
                                         transformation2, VyrDistanceBodyBody::Minimum, VyrDistanceBodyBody::General,
                                         skill);
}
