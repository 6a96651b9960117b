/*
 * Creates operators that measure between two bodies, cells, domains or lists of them within one
 * factory. Most of the functions check their own inputs, bring them into the form of Inputs and
 * leave the rest to Make, which builds the operator, hands over target cells and runs it at once
 * for VyrSkillBasic. Inputs that are refused give null. The caller owns the operator returned.
 */
#include "VyrDistanceBodyBody.h"

#include "DistanceCells.h"
#include "VyrBody.h"
#include "VyrDistanceBodyBodyImpl.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrErrors.h"
#include "VyrHashTable.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"

VyrDistanceBodyBody::VyrDistanceBodyBody(VyrGeoFactory* factory, VyrTopData* topData)
    : VyrTopOperator(factory, topData, VyrBodyFreezeOn) {}

namespace {

// The callers fill either the bodies or the cells; the other pair stays null or empty.
struct Inputs {
  VyrBody* bodies[2] = {};
  VyrListPtrVyrCell cells[2];
};

// An error is told under the number of its maker and goes on.
VyrDistanceBodyBody* Make(int maker, VyrGeoFactory* factory, VyrTopData* topData, const Inputs& inputs,
                          VyrDistanceBodyBody::VyrDistanceType type, VyrDistanceBodyBody::VyrDistanceMode mode,
                          VyrSkillValue skill) {
  // The makers that end here leave factory and topData to this test and check only what they
  // measure.
  if (VyrIsMissing({factory, topData})) return nullptr;
  try {
    // Held by a unique_ptr until the end, so that an error in SetTargetCells or Run also frees the
    // operator.
    auto made =
        std::make_unique<VyrDistanceBodyBodyImpl>(factory, topData, inputs.bodies[0], inputs.bodies[1], type, mode);
    // Cells must be known before the run below. Lists that are both empty mean that the bodies
    // themselves are the input.
    if (inputs.cells[0].Size() > 0 || inputs.cells[1].Size() > 0)
      made->SetTargetCells(inputs.cells[0], inputs.cells[1]);
    // With another skill the operator is returned without a run, so options can still be set
    // before the caller starts it.
    if (skill == VyrSkillBasic) made->Run();
    return made.release();
  } catch (const VyrError&) {
    VyrKroOutput::GetOut() << "DistOpe: Exception occurred in (" << maker << ") VyrDistanceBodyBodyImpl::Run()\n";
    throw;
  }
}

// The table keeps a cell once even if several domains or bodies share it. The order of the result
// is that of the table and not of the bodies.
VyrListPtrVyrCell GetCells(const VyrListPtrVyrBody& bodies) {
  VyrCellHashTable found;
  for (const VyrBody* const body : bodies) {
    for (VyrDomain* const domain : VyrDomainsOf(body)) found.Insert(GetCells(domain));
  }
  VyrListPtrVyrCell cells;
  for (VyrCell* const cell : found) cells.Append(cell);
  return cells;
}

}  // namespace

VyrDistanceBodyBody* VyrCreateDistanceBodyBodyLight(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                                    VyrBody* body2) {
  // This form does not go through Make: it fixes deviation and perpendicular mode, does not run
  // the operator, and logs no error of its construction.
  if (VyrIsMissing({factory, topData, body1, body2}) || body1 == body2) return nullptr;
  return new VyrDistanceBodyBodyImpl(factory, topData, body1, body2, VyrDistanceBodyBody::Deviation,
                                     VyrDistanceBodyBody::Perpendicular);
}

VyrDistanceBodyBody* VyrCreateDistanceBodyBodyLight(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                                    VyrBody* body2, VyrDistanceBodyBody::VyrDistanceType type,
                                                    VyrDistanceBodyBody::VyrDistanceMode mode, VyrSkillValue skill) {
  // Without a run the bodies may follow later.
  if (body1 == body2 && (body1 || skill == VyrSkillBasic)) return nullptr;
  // A basic operator runs before it is returned and so needs both bodies now. Two null bodies with
  // another skill pass both tests and give an operator still without inputs.
  if (skill == VyrSkillBasic && VyrIsMissing({body1, body2})) return nullptr;
  return Make(1, factory, topData, {{body1, body2}, {}}, type, mode, skill);
}

VyrDistanceBodyBody* VyrCreateDistanceBodyBodyLight(VyrGeoFactory* factory, VyrTopData* topData, VyrCell* cell1,
                                                    VyrCell* cell2, VyrDistanceBodyBody::VyrDistanceType type,
                                                    VyrDistanceBodyBody::VyrDistanceMode mode, VyrSkillValue skill) {
  // Each cell becomes a list of one, so that Make sees cells and no bodies.
  if (VyrIsMissing({cell1, cell2}) || cell1 == cell2) return nullptr;
  return Make(2, factory, topData, {{}, {{cell1}, {cell2}}}, type, mode, skill);
}

VyrDistanceBodyBody* VyrCreateDistanceBodyBodyLight(VyrGeoFactory* factory, VyrTopData* topData, VyrDomain* domain1,
                                                    VyrDomain* domain2, VyrDistanceBodyBody::VyrDistanceType type,
                                                    VyrDistanceBodyBody::VyrDistanceMode mode, VyrSkillValue skill) {
  if (VyrIsMissing({domain1, domain2}) || domain1 == domain2) return nullptr;
  // The operator is not told of the domains, only of their cells.
  return Make(3, factory, topData, {{}, {GetCells(domain1), GetCells(domain2)}}, type, mode, skill);
}

VyrDistanceBodyBody* VyrCreateDistanceBodyBodyOp(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                                 VyrBody* body2) {
  if (VyrIsMissing({body1, body2}) || body1 == body2) return nullptr;
  // The advanced skill means that nothing is computed yet; the caller has to run the operator.
  return Make(4, factory, topData, {{body1, body2}, {}}, VyrDistanceBodyBody::Minimum, VyrDistanceBodyBody::General,
              VyrSkillAdvanced);
}

VyrDistanceBodyBody* VyrCreateDistanceBodyBodyOp(VyrGeoFactory* factory, VyrTopData* topData,
                                                 const VyrListPtrVyrCell& cells1, const VyrListPtrVyrCell& cells2) {
  // One empty list is enough to refuse, since there would be nothing to measure on that side.
  // Cells that occur in both lists are not looked for.
  if (cells1.Size() == 0 || cells2.Size() == 0) return nullptr;
  return Make(5, factory, topData, {{}, {cells1, cells2}}, VyrDistanceBodyBody::Minimum, VyrDistanceBodyBody::General,
              VyrSkillAdvanced);
}

VyrDistanceBodyBody* VyrCreateDistanceBodyBodyOp(VyrGeoFactory* factory, VyrTopData* topData,
                                                 const VyrListPtrVyrBody& bodies1, const VyrListPtrVyrBody& bodies2) {
  if (bodies1.Size() == 0 || bodies2.Size() == 0) return nullptr;
  // Several bodies can't be passed as the one body of a side, so they are broken down into cells
  // and both body pointers stay null.
  return Make(6, factory, topData, {{}, {GetCells(bodies1), GetCells(bodies2)}}, VyrDistanceBodyBody::Minimum,
              VyrDistanceBodyBody::General, VyrSkillAdvanced);
}
