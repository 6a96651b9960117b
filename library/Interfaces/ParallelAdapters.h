#pragma once
#include "OperatorAdapters.h"
#include "ParallelInterfaces.h"
#include "TangencyJunction.h"
#include "VyrEuclidianDistanceTool.h"
#include "VyrExtrapParCornerTool.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrExtrapolParallelTool2.h"
#include "VyrGeodesicDistanceTool.h"
#include "VyrKroItfProtectedServices.h"
#include "VyrSketchGeodesic.h"
#include "VyrSketchOperators.h"
#include "VyrTopCircle.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopGeodesicPtPt.h"
#include "VyrTopParallel.h"
#include "VyrTopParallelFreeze.h"

// Adapters of the interfaces of parallels, geodesics and their tools.

template <>
inline void VyrDeleteImplementation(VyrSketchGeodesic* implementation) {
  Remove(implementation);
}

// In both families.
template <class Base>
class VyrItfExtrapolParallelToolForwards : public Base {
public:
  using Base::Base;
  void GetDistanceTool(VyrIKroDistanceTool*& tool) override {
    tool = nullptr;
    VyrExtrapolParallelTool* const implementation = this->GetImplementation();
    if (implementation) implementation->GetDistanceTool(tool);
  }
  void GetFactory(VyrGeoFactory*& factory) override VYR_FORWARD_TO(VyrExtrapolParallelTool, GetFactory(factory));
  void GetSupport(VyrBody*& support) override VYR_FORWARD_TO(VyrExtrapolParallelTool, GetSupport(support));
  void GetData(VyrTopData*& topData) override VYR_FORWARD_TO(VyrExtrapolParallelTool, GetData(topData));
  int GetExtrapInfo() override VYR_FORWARD_TO(VyrExtrapolParallelTool, GetExtrapInfo());
};

template <class Interface, class Implementation>
using VyrIKroExtrapolParallelToolForwards =
    VyrItfExtrapolParallelToolForwards<VyrIKroVirtualForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIKroExtrapolParallelTool, VyrExtrapolParallelTool);

// In both families.
template <class Base>
class VyrItfSketchOperatorsForwards : public Base {
public:
  using Base::Base;
  void GetResult(VyrBody*& body) override VYR_FORWARD_TO(VyrSketchOperators, GetResult(body));
  void GetWire(VyrWire*& wire) const override VYR_FORWARD_TO(VyrSketchOperators, GetWire(wire));
};

template <class Interface, class Implementation>
using VyrIKroSketchOperatorsForwards =
    VyrItfSketchOperatorsForwards<VyrIKroTopOperatorForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIKroSketchOperators, VyrSketchOperators);

// In both families.
template <class Base>
class VyrItfSketchGeodesicForwards : public Base {
public:
  using Base::Base;
  void ChangeSupport(VyrGeometry* support) override VYR_FORWARD_TO(VyrSketchGeodesic, ChangeSupport(support));
  void ChangePoint(VyrGeometry* carrier, VyrSurParam* parameter) override
      VYR_FORWARD_TO(VyrSketchGeodesic, ChangePoint(carrier, parameter));
  void ChangePoint(VyrGeometry* point) override VYR_FORWARD_TO(VyrSketchGeodesic, ChangePoint(point));
  void ChangeTangent(VyrMathVector* tangent) override VYR_FORWARD_TO(VyrSketchGeodesic, ChangeTangent(tangent));
  void ChangeLength(double length) override VYR_FORWARD_TO(VyrSketchGeodesic, ChangeLength(length));
};

template <class Interface, class Implementation>
using VyrIKroSketchGeodesicForwards =
    VyrItfSketchGeodesicForwards<VyrIKroSketchOperatorsForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIKroSketchGeodesic, VyrSketchGeodesic);

// In both families.
template <class Base>
class VyrItfTopGeodesicPtPtForwards : public Base {
public:
  using Base::Base;
  int SetParam(VyrMathVector& direction, double length, int fromEnd) override
      VYR_FORWARD_TO(VyrTopGeodesicPtPt, SetParam(direction, length, fromEnd));
  int GetParam(VyrMathVector& direction, double& length, int& fromEnd) override
      VYR_FORWARD_TO(VyrTopGeodesicPtPt, GetParam(direction, length, fromEnd));
  int SetLength(double first, double second) override VYR_FORWARD_TO(VyrTopGeodesicPtPt, SetLength(first, second));
  void SetTolerance(double tolerance) override VYR_FORWARD_TO(VyrTopGeodesicPtPt, SetTolerance(tolerance));
};

template <class Interface, class Implementation>
using VyrIKroTopGeodesicPtPtForwards =
    VyrItfTopGeodesicPtPtForwards<VyrIKroTopOperatorForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIKroTopGeodesicPtPt, VyrTopGeodesicPtPt);

template <class Interface, class Implementation>
using VyrIKroTopParallelForwards = VyrIKroTopOperatorForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIKroTopParallel, VyrTopParallel);

template <class Interface, class Implementation>
class VyrIPGMEuclidianDistanceToolForwards : public VyrIPGMDistanceToolForwards<Interface, Implementation> {
public:
  using VyrIPGMDistanceToolForwards<Interface, Implementation>::VyrIPGMDistanceToolForwards;
  int GetSign() override VYR_FORWARD_TO(VyrEuclidianDistanceTool, GetSign());
};
VYR_ITF_ADAPTER(VyrIPGMEuclidianDistanceTool, VyrEuclidianDistanceTool);

template <class Interface, class Implementation>
class VyrIPGMGeodesicDistanceToolForwards : public VyrIPGMDistanceToolForwards<Interface, Implementation> {
public:
  using VyrIPGMDistanceToolForwards<Interface, Implementation>::VyrIPGMDistanceToolForwards;
  int GetSign() override VYR_FORWARD_TO(VyrGeodesicDistanceTool, GetSign());
};
VYR_ITF_ADAPTER(VyrIPGMGeodesicDistanceTool, VyrGeodesicDistanceTool);

template <class Interface, class Implementation>
class VyrIPGMExtrapolParallelToolForwards
    : public VyrItfExtrapolParallelToolForwards<VyrIPGMVirtualForwards<Interface, Implementation>> {
public:
  using VyrItfExtrapolParallelToolForwards<
      VyrIPGMVirtualForwards<Interface, Implementation>>::VyrItfExtrapolParallelToolForwards;
  int ComputeExtrapolationPar(VyrBody** guides, VyrLaw** mappings0, VyrLaw** mappings1, VyrBody** pieces,
                              VyrBody** results, VyrKroJournalList* journal, int* twists) override
      VYR_FORWARD_TO(VyrExtrapolParallelTool,
                     ComputeExtrapolationPar(guides, mappings0, mappings1, pieces, results, journal, twists));
  int ComputeInMatter(VyrBody* wire, VyrLaw** mappings, VyrBody* target, double& offset, double& distance) override
      VYR_FORWARD_TO(VyrExtrapolParallelTool, ComputeInMatter(wire, mappings, target, offset, distance));
  void SetReport(VyrKroJournalList* journal) override VYR_FORWARD_TO(VyrExtrapolParallelTool, SetReport(journal));
};
VYR_ITF_ADAPTER(VyrIPGMExtrapolParallelTool, VyrExtrapolParallelTool);

template <class Interface, class Implementation>
class VyrIPGMExtrapolParallelTool2Forwards : public VyrIPGMExtrapolParallelToolForwards<Interface, Implementation> {
public:
  using VyrIPGMExtrapolParallelToolForwards<Interface, Implementation>::VyrIPGMExtrapolParallelToolForwards;
  int GetConnexionInfo() override VYR_FORWARD_TO(VyrExtrapolParallelTool2, GetConnexionInfo());
};
VYR_ITF_ADAPTER(VyrIPGMExtrapolParallelTool2, VyrExtrapolParallelTool2);

template <class Interface, class Implementation>
class VyrIPGMExtrapParCornerToolForwards : public VyrIPGMExtrapolParallelTool2Forwards<Interface, Implementation> {
public:
  using VyrIPGMExtrapolParallelTool2Forwards<Interface, Implementation>::VyrIPGMExtrapolParallelTool2Forwards;
  void DeleteOverlap(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* end, VyrBody*& wire,
                     VyrVertex* vertex) override
      VYR_FORWARD_TO(VyrExtrapParCornerTool, DeleteOverlap(factory, topData, end, wire, vertex));
};
VYR_ITF_ADAPTER(VyrIPGMExtrapParCornerTool, VyrExtrapParCornerTool);

template <class Interface, class Implementation>
using VyrIPGMExtrapParTangencyToolForwards = VyrIPGMExtrapolParallelTool2Forwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIPGMExtrapParTangencyTool, VyrExtrapParTangencyTool);

template <class Interface, class Implementation>
class VyrIPGMSketchOperatorsForwards
    : public VyrItfSketchOperatorsForwards<VyrIPGMTopOperatorForwards<Interface, Implementation>> {
public:
  using VyrItfSketchOperatorsForwards<
      VyrIPGMTopOperatorForwards<Interface, Implementation>>::VyrItfSketchOperatorsForwards;
  int GetNumberOfResults() const override VYR_FORWARD_TO(VyrSketchOperators, GetNumberOfResults());
  void BeginningResult() override VYR_FORWARD_TO(VyrSketchOperators, BeginningResult());
  unsigned char NextResult() override VYR_FORWARD_TO(VyrSketchOperators, NextResult());
};
VYR_ITF_ADAPTER(VyrIPGMSketchOperators, VyrSketchOperators);

template <class Interface, class Implementation>
class VyrIPGMSketchGeodesicForwards
    : public VyrItfSketchGeodesicForwards<VyrIPGMSketchOperatorsForwards<Interface, Implementation>> {
public:
  using VyrItfSketchGeodesicForwards<
      VyrIPGMSketchOperatorsForwards<Interface, Implementation>>::VyrItfSketchGeodesicForwards;
  void RemoveWire() override VYR_FORWARD_TO(VyrSketchGeodesic, RemoveWire());
};
VYR_ITF_ADAPTER(VyrIPGMSketchGeodesic, VyrSketchGeodesic);

template <class Interface, class Implementation>
class VyrIPGMTopCircleForwards : public VyrIPGMTopOperatorForwards<Interface, Implementation> {
public:
  using VyrIPGMTopOperatorForwards<Interface, Implementation>::VyrIPGMTopOperatorForwards;
  int CheckInputs() override VYR_FORWARD_TO(VyrTopCircle, CheckInputs());
  void SetStartingPoint(VyrBody* point, VyrListPtrVyrBody* bodies) override
      VYR_FORWARD_TO(VyrTopCircle, SetStartingPoint(point, bodies));
  VyrBody* GetStartingPoint() override VYR_FORWARD_TO(VyrTopCircle, GetStartingPoint());
  void SetEndingPoint(VyrBody* point, VyrListPtrVyrBody* bodies) override
      VYR_FORWARD_TO(VyrTopCircle, SetEndingPoint(point, bodies));
  VyrBody* GetEndingPoint() override VYR_FORWARD_TO(VyrTopCircle, GetEndingPoint());
  void SetStartingDirection(VyrMathVector* direction) override
      VYR_FORWARD_TO(VyrTopCircle, SetStartingDirection(direction));
  void SetEndingDirection(VyrMathVector* direction) override
      VYR_FORWARD_TO(VyrTopCircle, SetEndingDirection(direction));
  void SetStartingAngle(double angle) override VYR_FORWARD_TO(VyrTopCircle, SetStartingAngle(angle));
  double GetStartingAngle(VyrBody* body) override VYR_FORWARD_TO(VyrTopCircle, GetStartingAngle(body));
  void SetEndingAngle(double angle) override VYR_FORWARD_TO(VyrTopCircle, SetEndingAngle(angle));
  double GetEndingAngle(VyrBody* body) override VYR_FORWARD_TO(VyrTopCircle, GetEndingAngle(body));
  void SetAxis(VyrMathPoint* origin, VyrMathVector* first, VyrMathVector* second) override
      VYR_FORWARD_TO(VyrTopCircle, SetAxis(origin, first, second));
};
VYR_ITF_ADAPTER(VyrIPGMTopCircle, VyrTopCircle);

template <class Interface, class Implementation>
class VyrIPGMTopDistanceToolForwards : public VyrIPGMEnhancedDistanceToolForwards<Interface, Implementation> {
public:
  using VyrIPGMEnhancedDistanceToolForwards<Interface, Implementation>::VyrIPGMEnhancedDistanceToolForwards;
  int ValidateInitSide(VyrCurve* guide, VyrCrvParam& onGuide, VyrSurface* surface, VyrSurParam& onSurface,
                       double distance, double* unused, double* measure) override
      VYR_FORWARD_TO(VyrTopDistanceTool,
                     ValidateInitSide(guide, onGuide, surface, onSurface, distance, unused, measure));
  int ProjectOnOriginalSurface(VyrCurve* curve, VyrCrvParam& parameter, VyrSurface*& surface, VyrPCurve*& pCurve,
                               VyrCrvParam& onPCurve, VyrSurParam& onSurface) override
      VYR_FORWARD_TO(VyrTopDistanceTool,
                     ProjectOnOriginalSurface(curve, parameter, surface, pCurve, onPCurve, onSurface));
  VyrEdgeCurve* GetMaps2DCurve(VyrCurve* curve, VyrCrvParam& parameter) override
      VYR_FORWARD_TO(VyrTopDistanceTool, GetMaps2DCurve(curve, parameter));
  void GetNewSmoothing(int& mode) override VYR_FORWARD_TO(VyrTopDistanceTool, GetNewSmoothing(mode));
  int GetSign() override VYR_FORWARD_TO(VyrTopDistanceTool, GetSign());
  int IsParallelImage(VyrGeoFactory* factory, VyrTopData* topData, VyrGeometry* shell, VyrGeometry* wire,
                      VyrLaw** mappings, VyrGeometry* candidate, VyrGeometry* vertex) override
      VYR_FORWARD_TO(VyrTopDistanceTool, IsParallelImage(factory, topData, shell, wire, mappings, candidate, vertex));
  void ComputeParallelImage(VyrGeoFactory* factory, VyrTopData* topData, VyrGeometry* shell, VyrGeometry* wire,
                            VyrLaw** mappings, VyrGeometry*& image, VyrGeometry* vertex) override
      VYR_FORWARD_TO(VyrTopDistanceTool, ComputeParallelImage(factory, topData, shell, wire, mappings, image, vertex));
  void ComputeParallelImageFromTangent(VyrGeoFactory* factory, VyrTopData* topData, VyrGeometry* shell,
                                       VyrGeometry* wire, VyrLaw** mappings, VyrGeometry*& image, VyrGeometry* centre,
                                       VyrVertex* wireVertex, VyrMathVector& tangent) override
      VYR_FORWARD_TO(VyrTopDistanceTool, ComputeParallelImageFromTangent(factory, topData, shell, wire, mappings, image,
                                                                         centre, wireVertex, tangent));
  void DuplicateTool(VyrIPGMTopDistanceTool*& copy) override {
    VyrTopDistanceTool* tool = nullptr;
    if (Implementation* const implementation = this->GetImplementation()) implementation->DuplicateTool(tool);
    copy = static_cast<VyrIPGMTopDistanceTool*>(
        VyrKroItfProtectedServices::QueryInterface(tool, IID_VyrIPGMTopDistanceTool, 1));
  }
  void SetTolerance(double tolerance) override VYR_FORWARD_TO(VyrTopDistanceTool, SetTolerance(tolerance));
  int GetTolerance(double& tolerance) override VYR_FORWARD_TO(VyrTopDistanceTool, GetTolerance(tolerance));
  void SetSmoothing(int mode) override VYR_FORWARD_TO(VyrTopDistanceTool, SetSmoothing(mode));
  void GetSmoothing(int& mode) override VYR_FORWARD_TO(VyrTopDistanceTool, GetSmoothing(mode));
  void SetNewSmoothing(int mode) override VYR_FORWARD_TO(VyrTopDistanceTool, SetNewSmoothing(mode));
  void SetOutputWireCleaning3DMode(int on) override VYR_FORWARD_TO(VyrTopDistanceTool, SetOutputWireCleaning3DMode(on));
  void GetOutputWireCleaning3DMode(int& on) override
      VYR_FORWARD_TO(VyrTopDistanceTool, GetOutputWireCleaning3DMode(on));
  int GetCleanInputWireTolerance(double& tolerance) override
      VYR_FORWARD_TO(VyrTopDistanceTool, GetCleanInputWireTolerance(tolerance));
  int GetComputeParallelTolerance(double& tolerance) override
      VYR_FORWARD_TO(VyrTopDistanceTool, GetComputeParallelTolerance(tolerance));
  int GetCleanOutputWireTolerance(double& tolerance) override
      VYR_FORWARD_TO(VyrTopDistanceTool, GetCleanOutputWireTolerance(tolerance));
  void SetEdgeMaps(const int& count, CleanCurveEdgeMap** const& maps) override
      VYR_FORWARD_TO(VyrTopDistanceTool, SetEdgeMaps(count, maps));
  void ExpandMaps(VyrEdge* edge, const VyrCrvLimits& limits) override
      VYR_FORWARD_TO(VyrTopDistanceTool, ExpandMaps(edge, limits));
  void FindSupportFaces(VyrCurve* curve, const VyrCrvParam& parameter, VyrListPtrVyrCell& faces,
                        VyrRawCollint& orientations, VyrListPtrVyrSurParam* onSurfaces) override
      VYR_FORWARD_TO(VyrTopDistanceTool, FindSupportFaces(curve, parameter, faces, orientations, onSurfaces));
  void FindSupportFaces(VyrEdge* edge, VyrListPtrVyrCell& faces, VyrRawCollint& orientations) override
      VYR_FORWARD_TO(VyrTopDistanceTool, FindSupportFaces(edge, faces, orientations));
  void AdvancedFindSupportFaces(VyrEdge* edge, VyrBody* shell, VyrListPtrVyrCell& faces,
                                VyrRawCollint& orientations) override
      VYR_FORWARD_TO(VyrTopDistanceTool, AdvancedFindSupportFaces(edge, shell, faces, orientations));
  void SearchInitSupportFromAdjacentFace(VyrEdge* edge, VyrBody* body, VyrListPtrVyrCell& cells,
                                         VyrRawCollint& rawCollint) override
      VYR_FORWARD_TO(VyrTopDistanceTool, SearchInitSupportFromAdjacentFace(edge, body, cells, rawCollint));
  short GetCurve3DOrientation(VyrCurve* curve, const VyrCrvParam& parameter) override
      VYR_FORWARD_TO(VyrTopDistanceTool, GetCurve3DOrientation(curve, parameter));
  void SetBody3D(VyrBody* body, unsigned char on) override VYR_FORWARD_TO(VyrTopDistanceTool, SetBody3D(body, on));
  void SetBody2D(VyrBody* wire) override VYR_FORWARD_TO(VyrTopDistanceTool, SetBody2D(wire));
  VyrSoftwareConfiguration* GetSoftwareConfiguration() const override
      VYR_FORWARD_TO(VyrTopDistanceTool, GetSoftwareConfiguration());
  void SetAngleTolerance(const double& angle) override VYR_FORWARD_TO(VyrTopDistanceTool, SetAngleTolerance(angle));
  int GetAngleTolerance(double& angle) override VYR_FORWARD_TO(VyrTopDistanceTool, GetAngleTolerance(angle));
  int SetCurvatureRatio(const double& first, const double& second) override
      VYR_FORWARD_TO(VyrTopDistanceTool, SetCurvatureRatio(first, second));
  int GetCurvatureRatio(double& first, double& second) override
      VYR_FORWARD_TO(VyrTopDistanceTool, GetCurvatureRatio(first, second));
  int SetToleranceDistribution(const short& mode, double tolerance) override
      VYR_FORWARD_TO(VyrTopDistanceTool, SetToleranceDistribution(mode, tolerance));
  int RetrieveRoughGap(VyrVertex* vertex, double& value) override
      VYR_FORWARD_TO(VyrTopDistanceTool, RetrieveRoughGap(vertex, value));
  int IsInGap(VyrEdgeCurve* curve, const VyrCrvParam& parameter, VyrSurParam& before, VyrSurParam& after,
              VyrListPtrVyrCell& facesBefore, VyrListPtrVyrCell& facesAfter, int& side) override
      VYR_FORWARD_TO(VyrTopDistanceTool, IsInGap(curve, parameter, before, after, facesBefore, facesAfter, side));
  double FindFalseGap(VyrGeoFactory* factory, VyrTopData* topData, VyrEdgeCurve* curve, VyrCrvParam& parameter,
                      VyrCrvParam& towards) override
      VYR_FORWARD_TO(VyrTopDistanceTool, FindFalseGap(factory, topData, curve, parameter, towards));
  void SetShellBody(VyrBody* shell) override VYR_FORWARD_TO(VyrTopDistanceTool, SetShellBody(shell));
  unsigned char IsConstantLaw() override VYR_FORWARD_TO(VyrTopDistanceTool, IsConstantLaw());
  unsigned char IsVariableLaw() override VYR_FORWARD_TO(VyrTopDistanceTool, IsVariableLaw());
  void SetNonApproxLaw(VyrCompositeLaw* law) override VYR_FORWARD_TO(VyrTopDistanceTool, SetNonApproxLaw(law));
  void SetApproxDiagnostic(VyrApproxDiagnostic diagnostic) override
      VYR_FORWARD_TO(VyrTopDistanceTool, SetApproxDiagnostic(diagnostic));
  VyrApproxDiagnostic GetApproxDiagnostic() override VYR_FORWARD_TO(VyrTopDistanceTool, GetApproxDiagnostic());
  void SetApproxDeviation(double deviation) override VYR_FORWARD_TO(VyrTopDistanceTool, SetApproxDeviation(deviation));
  double GetApproxDeviation() override VYR_FORWARD_TO(VyrTopDistanceTool, GetApproxDeviation());
  void SetNumberOfAutoParallels(int number) override
      VYR_FORWARD_TO(VyrTopDistanceTool, SetNumberOfAutoParallels(number));
};
VYR_ITF_ADAPTER(VyrIPGMTopDistanceTool, VyrTopDistanceTool);

template <class Interface, class Implementation>
using VyrIPGMTopGeodesicPtPtForwards =
    VyrItfTopGeodesicPtPtForwards<VyrIPGMTopOperatorForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIPGMTopGeodesicPtPt, VyrTopGeodesicPtPt);

template <class Interface, class Implementation>
class VyrIPGMTopParallelForwards : public VyrIPGMTopOperatorForwards<Interface, Implementation> {
public:
  using VyrIPGMTopOperatorForwards<Interface, Implementation>::VyrIPGMTopOperatorForwards;
  void GetSide(short& side) override VYR_FORWARD_TO(VyrTopParallel, GetSide(side));
  void SetSide(short side) override VYR_FORWARD_TO(VyrTopParallel, SetSide(side));
  void SetPLineSimplif(int on) override VYR_FORWARD_TO(VyrTopParallel, SetPLineSimplif(on));
  void GetPLineSimplif(int& on) override VYR_FORWARD_TO(VyrTopParallel, GetPLineSimplif(on));
  void SetExtrapolationMode(short mode) override VYR_FORWARD_TO(VyrTopParallel, SetExtrapolationMode(mode));
  void GetExtrapolationMode(short& mode) override VYR_FORWARD_TO(VyrTopParallel, GetExtrapolationMode(mode));
};
VYR_ITF_ADAPTER(VyrIPGMTopParallel, VyrTopParallel);

template <class Interface, class Implementation>
class VyrIPGMTopParallelFreezeForwards : public VyrIPGMTopParallelForwards<Interface, Implementation> {
public:
  using VyrIPGMTopParallelForwards<Interface, Implementation>::VyrIPGMTopParallelForwards;
  void SetNoTrim(int on) override VYR_FORWARD_TO(VyrTopParallelFreeze, SetNoTrim(on));
  void TwistedAuthorized(int on) override VYR_FORWARD_TO(VyrTopParallelFreeze, TwistedAuthorized(on));
  void UseG0LawAuthorized(int on) override VYR_FORWARD_TO(VyrTopParallelFreeze, UseG0LawAuthorized(on));
  int GetUseG0LawAuthorized() override VYR_FORWARD_TO(VyrTopParallelFreeze, GetUseG0LawAuthorized());
  int SetSimplifyTool(VyrSimplifyParallelTool* tool) override
      VYR_FORWARD_TO(VyrTopParallelFreeze, SetSimplifyTool(tool));
  void Freeze(int on) override VYR_FORWARD_TO(VyrTopParallelFreeze, Freeze(on));
  void SetLayDownTolerance(double tolerance) override
      VYR_FORWARD_TO(VyrTopParallelFreeze, SetLayDownTolerance(tolerance));
  void GetLayDownTolerance(double& tolerance) override
      VYR_FORWARD_TO(VyrTopParallelFreeze, GetLayDownTolerance(tolerance));
  void SetSimplifOn(int on) override VYR_FORWARD_TO(VyrTopParallelFreeze, SetSimplifOn(on));
};
VYR_ITF_ADAPTER(VyrIPGMTopParallelFreeze, VyrTopParallelFreeze);
