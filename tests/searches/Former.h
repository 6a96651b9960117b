/*
 * Runs modelling operators one at a time and hands back each body only after it has passed a
 * check. The public methods differ in the operator they build inside a lambda; Run owns that
 * operator, runs it and passes its result to Check, so a failure leaves as a Workshop::Fault that
 * names the step. A Former's operators share one data object and the workshop's factory, which is
 * held by reference and must outlive the Former. A body from one step can be fed to the next, as
 * Close does with Extract.
 */
#pragma once
#include <memory>
#include <string>
#include <type_traits>

#include "Cutting.h"
#include "QuillonCuts.h"
#include "QuillonFlexible.h"
#include "QuillonHealing.h"
#include "QuillonJoin.h"
#include "QuillonParallel.h"
#include "QuillonPersistent.h"
#include "QuillonProjection.h"
#include "QuillonSweep.h"
#include "Search.h"
#include "VyrMathConstants.h"
#include "VyrTopGeodesicDistanceTool.h"

// Runs operators on one product. Results are checked, and refusals tell their step.
class Former {
public:
  explicit Former(Workshop& shop) : factory_(*shop.GetFactory()) {}

  VyrBody* Push(VyrBody* profile, const VyrMathVector& along, double height) {
    return Sweep("push", std::make_unique<VyrPrismBasic>(&factory_, &data_, profile, along, 0, height));
  }
  VyrBody* Turn(VyrBody* profile, const VyrMathAxis& axis) {
    return Sweep("turn", std::make_unique<VyrRevolBasic>(&factory_, &data_, profile, axis, 0, Vyr2PI, 0));
  }
  VyrBody* Extract(VyrBody* body, const VyrListPtrVyrCell& faces) {
    return Run("extraction", [&] { return VyrCreateExtractCellsOpe(&factory_, &data_, body, faces); });
  }
  VyrBody* GetOutline(VyrBody* shell) {
    return Run("outline",
               [&] { return VyrCreateTopBoundary(&factory_, &data_, shell, nullptr, nullptr, NO_CONTINUITY); });
  }
  VyrBody* Project(VyrBody* wire, VyrBody* shell, VyrMathDirection along) {
    // The operator gets the address of this method's own copy of the direction, which lives until
    // Run has finished with it.
    return Run("projection", [&] { return VyrCreateTopProject(&factory_, &data_, wire, shell, &along); });
  }
  VyrBody* Split(VyrBody* shell, VyrBody* cutter, VyrHybSelectionMode side) {
    return Run("split",
               [&] { return VyrCreateTopSplitShell(&factory_, &data_, shell, cutter, side, NO_EXTRAPOLATION); });
  }
  VyrBody* Join(VyrListPtrVyrBody sheets, double tolerance) {
    // The operator is given a pointer to the by-value list, so the list must stay alive until Run
    // returns, and the settings must be made before the operator is handed over to be run.
    return Run("join", [&] {
      VyrHybAssemble* const join = VyrCreateTopAssemble(&factory_, &data_, &sheets);
      join->SetTolerance(tolerance);
      return join;
    });
  }
  // The skin of the solid that the sheets enclose.
  VyrBody* Close(VyrListPtrVyrBody sheets, double tolerance) {
    VyrBody* const solid = Run("closing", [&] {
      VyrHybAssemble* const join = VyrCreateTopAssemble(&factory_, &data_, &sheets);
      join->SetTolerance(tolerance);
      join->SetVolumeCreationMode(1);
      return join;
    });
    // All faces of the checked solid are taken out again, so what comes back is the extracted body
    // and not the solid.
    return Extract(solid, VyrCellsOf<VyrFace>(solid));
  }
  VyrBody* Trim(VyrBody* first, VyrBody* second, VyrHybSelectionMode sides) {
    return Run("trim",
               [&] { return VyrCreateTopTrimShell(&factory_, &data_, first, second, sides, NO_EXTRAPOLATION); });
  }
  VyrBody* Cross(VyrBody* first, VyrBody* second) {
    return Run("section", [&] { return VyrCreateTopIntersect(&factory_, &data_, first, second); });
  }
  VyrBody* Heal(VyrBody* body) {
    return Run("healing", [&] {
      VyrTopHealOperator* const heal = VyrCreateTopHealOperator(&factory_, &data_, body);
      heal->SetGlobalHealing(1);
      return heal;
    });
  }
  VyrBody* Move(VyrBody* body, VyrListPtrVyrFace faces, const VyrMathVector& by) {
    return Run("move", [&] {
      VyrTopFlexiblePlus* const move = VyrCreateFlexiblePlusOperator(&factory_, &data_, body);
      move->SetFacesTransfo(faces, VyrMathTransformation({}, by));
      return move;
    });
  }
  // Measured along the shell, to the left of the wires for side 1.
  VyrBody* Offset(VyrBody* wires, VyrBody* shell, double distance, short side = 1, int corners = VyrExtrapolTangency) {
    // Both ends of the law carry the same value, so the distance is constant: 2 gives 2 at place 0
    // and 2 at place 1.
    const double places[] = {0, 1}, distances[] = {distance, distance};
    VyrLaw* const law = factory_.CreateInterpolatedLaw(2, places, distances);
    const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopGeodesicDistanceTool(&factory_, &data_, side, law));
    // The joints are made from the tool and are used while the operator runs. Locals die in
    // reverse order, so the joints go before the tool.
    const std::unique_ptr<VyrExtrapolParallelTool> joints(
        CreateExtrapolParallelTool(&factory_, &data_, tool.get(), shell, corners));
    return Run("parallel", [&] { return VyrCreateTopParallel(joints.get(), wires); });
  }

  // Of an operator that `make` makes.
  template <class Make>
  static VyrBody* Run(const char* what, const Make& make) {
    // The operator is also made inside the try, so an error from its creation is told with the
    // same step name as one from its run.
    try {
      // The type is deduced from what the lambda returns, and the operator is deleted on return as
      // well as on a throw.
      const std::unique_ptr<std::remove_pointer_t<decltype(make())>> op(make());
      op->Run();
      return Check(what, op->GetResult());
    } catch (const VyrError& error) {
      // The prefix sets an error thrown by the operator apart from a fault that Check finds in a
      // finished body.
      throw Workshop::Fault(std::string("R ") + what + ": " + error.what());
    }
  }

private:
  static VyrBody* Sweep(const char* what, std::unique_ptr<VyrSweepBasic> sweep) {
    sweep->SetSurfacicResult(0);
    // Ownership passes from the parameter to the pointer in Run, so the lambda may be called just
    // once; a second call would give null.
    return Run(what, [&] { return sweep.release(); });
  }
  static VyrBody* Check(const std::string& what, VyrBody* body) {
    // The null test comes first, so that FindFaults is given a body to look at.
    if (!body) throw Workshop::Fault(what + " gives nothing");
    if (const std::string faults = FindFaults(body); !faults.empty()) throw Workshop::Fault(what + ": " + faults);
    return body;
  }

  VyrGeoFactory& factory_;
  VyrTopData data_;
};
