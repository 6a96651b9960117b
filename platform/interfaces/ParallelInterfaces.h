/*
 * Lets callers drive parallels, geodesics, circles and the tools that measure and extend them
 * through abstract types alone. The types fall in a VyrIKro and a VyrIPGM family; twins in the two
 * families share names and many signatures, but neither derives from the other, so a pointer to
 * one does not convert to the other. An extrapolation tool ties a distance tool, a factory, a
 * support and a data object together and hands them back on request. Every operation is pure
 * virtual, so a new one obliges each concrete implementer to define it, and a change in the
 * declarations calls for rebuilding callers and implementers together.
 */
#pragma once
#include "OperatorInterfaces.h"

// Interfaces of parallels, geodesics and their tools. An operation does what the one of the same name does on the
// object behind it.

class CleanCurveEdgeMap;

class VyrIKroExtrapolParallelTool : public VyrIKroVirtual {
public:
  // The answer is written into the caller's pointer variable, which must have exactly this pointer
  // type. The VyrIPGM twin also answers with the VyrIKro distance tool, so the same variable
  // serves both.
  virtual void GetDistanceTool(VyrIKroDistanceTool*& tool) = 0;
  virtual void GetFactory(VyrGeoFactory*& factory) = 0;
  virtual void GetSupport(VyrBody*& support) = 0;
  virtual void GetData(VyrTopData*& topData) = 0;
  virtual int GetExtrapInfo() = 0;
};
// Being inline, the constant is one object for all sources that include this header; being
// constexpr, it is ready before dynamic initialisation starts. A changed text would give the
// interface another id than the one already built callers ask for.
inline constexpr GUID IID_VyrIKroExtrapolParallelTool("VyrIKroExtrapolParallelTool");

class VyrIKroSketchOperators : public VyrIKroTopOperator {
public:
  using VyrIKroTopOperator::GetResult;
  // Declaring GetResult here would hide every inherited GetResult, whatever its parameters,
  // because name lookup stops at the first class that has the name. The using declaration above
  // keeps the inherited ones callable.
  virtual void GetResult(VyrBody*& body) = 0;
  virtual void GetWire(VyrWire*& wire) const = 0;
};
inline constexpr GUID IID_VyrIKroSketchOperators("VyrIKroSketchOperators");

class VyrIKroSketchGeodesic : public VyrIKroSketchOperators {
public:
  virtual void ChangeSupport(VyrGeometry* support) = 0;
  // Carrier and parameter arrive in one call, so the pair can be replaced together. The overload
  // below takes a single geometry instead; the number of arguments decides between them.
  virtual void ChangePoint(VyrGeometry* carrier, VyrSurParam* parameter) = 0;
  virtual void ChangePoint(VyrGeometry* point) = 0;
  virtual void ChangeTangent(VyrMathVector* tangent) = 0;
  virtual void ChangeLength(double length) = 0;
};
inline constexpr GUID IID_VyrIKroSketchGeodesic("VyrIKroSketchGeodesic");

class VyrIKroTopGeodesicPtPt : public VyrIKroTopOperator {
public:
  // The direction is a non-const reference even in this setter, so a temporary or a const vector
  // does not bind to it and the caller needs a named object.
  virtual int SetParam(VyrMathVector& direction, double length, int fromEnd) = 0;
  virtual int GetParam(VyrMathVector& direction, double& length, int& fromEnd) = 0;
  virtual int SetLength(double first, double second) = 0;
  virtual void SetTolerance(double tolerance) = 0;
};
inline constexpr GUID IID_VyrIKroTopGeodesicPtPt("VyrIKroTopGeodesicPtPt");

// Adds no operation to VyrIKroTopOperator; what it gives is a type and an id of its own. The
// settings for side and extrapolation are declared on the VyrIPGM twin only.
class VyrIKroTopParallel : public VyrIKroTopOperator {};
inline constexpr GUID IID_VyrIKroTopParallel("VyrIKroTopParallel");

class VyrIPGMEuclidianDistanceTool : public VyrIPGMDistanceTool {
public:
  // The geodesic tool and VyrIPGMTopDistanceTool declare the same operation separately. Code that
  // wants the sign must therefore hold one of these three types and cannot treat them alike
  // through this declaration.
  virtual int GetSign() = 0;
};
inline constexpr GUID IID_VyrIPGMEuclidianDistanceTool("VyrIPGMEuclidianDistanceTool");

class VyrIPGMGeodesicDistanceTool : public VyrIPGMDistanceTool {
public:
  virtual int GetSign() = 0;
};
inline constexpr GUID IID_VyrIPGMGeodesicDistanceTool("VyrIPGMGeodesicDistanceTool");

class VyrIPGMExtrapolParallelTool : public VyrIPGMVirtual {
public:
  // Nothing in the signature tells how many entries lie behind the double pointers and twists.
  // Caller and implementer must agree on the lengths by other means, or the call reads or writes
  // past an array.
  virtual int ComputeExtrapolationPar(VyrBody** guides, VyrLaw** mappings0, VyrLaw** mappings1, VyrBody** pieces,
                                      VyrBody** results, VyrKroJournalList* journal, int* twists) = 0;
  // Two doubles come back through the references beside the int that is returned, so the caller
  // must pass two double variables.
  virtual int ComputeInMatter(VyrBody* wire, VyrLaw** mappings, VyrBody* target, double& offset, double& distance) = 0;
  virtual void GetDistanceTool(VyrIKroDistanceTool*& tool) = 0;
  virtual void GetFactory(VyrGeoFactory*& factory) = 0;
  virtual void GetSupport(VyrBody*& support) = 0;
  virtual void GetData(VyrTopData*& topData) = 0;
  virtual int GetExtrapInfo() = 0;
  // No getter for the journal is added here, so a caller that wants to read it later keeps its own
  // pointer. ComputeExtrapolationPar takes a journal of the same type as an argument.
  virtual void SetReport(VyrKroJournalList* journal) = 0;
};
inline constexpr GUID IID_VyrIPGMExtrapolParallelTool("VyrIPGMExtrapolParallelTool");

class VyrIPGMExtrapolParallelTool2 : public VyrIPGMExtrapolParallelTool {
public:
  // Put in a derived interface, this leaves VyrIPGMExtrapolParallelTool as it was: code that knows
  // only the base can use such a tool unchanged, while a plain base tool need not provide it.
  virtual int GetConnexionInfo() = 0;
};
inline constexpr GUID IID_VyrIPGMExtrapolParallelTool2("VyrIPGMExtrapolParallelTool2");

class VyrIPGMExtrapParCornerTool : public VyrIPGMExtrapolParallelTool2 {
public:
  // Only wire is a reference to a pointer, so it alone can come back pointing to another body. A
  // caller that needs the first body afterwards must keep a second pointer to it.
  virtual void DeleteOverlap(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* end, VyrBody*& wire,
                             VyrVertex* vertex) = 0;
};
inline constexpr GUID IID_VyrIPGMExtrapParCornerTool("VyrIPGMExtrapParCornerTool");

class VyrIPGMExtrapParTangencyTool : public VyrIPGMExtrapolParallelTool2 {};
inline constexpr GUID IID_VyrIPGMExtrapParTangencyTool("VyrIPGMExtrapParTangencyTool");

class VyrIPGMSketchOperators : public VyrIPGMTopOperator {
public:
  using VyrIPGMTopOperator::GetResult;
  virtual void GetResult(VyrBody*& body) = 0;
  virtual int GetNumberOfResults() const = 0;
  virtual void BeginningResult() = 0;
  // The walk over several results changes the operator, as this operation and BeginningResult are
  // not const; the count and GetWire are const and can be asked through a pointer to const. The
  // answer is an unsigned char, to be tested against zero.
  virtual unsigned char NextResult() = 0;
  virtual void GetWire(VyrWire*& wire) const = 0;
};
inline constexpr GUID IID_VyrIPGMSketchOperators("VyrIPGMSketchOperators");

class VyrIPGMSketchGeodesic : public VyrIPGMSketchOperators {
public:
  virtual void ChangeSupport(VyrGeometry* support) = 0;
  virtual void ChangePoint(VyrGeometry* carrier, VyrSurParam* parameter) = 0;
  virtual void ChangePoint(VyrGeometry* point) = 0;
  virtual void ChangeTangent(VyrMathVector* tangent) = 0;
  virtual void ChangeLength(double length) = 0;
  // Has no counterpart on VyrIKroSketchGeodesic, so code that holds only the public interface
  // cannot ask for it.
  virtual void RemoveWire() = 0;
};
inline constexpr GUID IID_VyrIPGMSketchGeodesic("VyrIPGMSketchGeodesic");

class VyrIPGMTopCircle : public VyrIPGMTopOperator {
public:
  virtual int CheckInputs() = 0;
  virtual void SetStartingPoint(VyrBody* point, VyrListPtrVyrBody* bodies) = 0;
  virtual VyrBody* GetStartingPoint() = 0;
  virtual void SetEndingPoint(VyrBody* point, VyrListPtrVyrBody* bodies) = 0;
  virtual VyrBody* GetEndingPoint() = 0;
  virtual void SetStartingDirection(VyrMathVector* direction) = 0;
  virtual void SetEndingDirection(VyrMathVector* direction) = 0;
  virtual void SetStartingAngle(double angle) = 0;
  // Not the plain reverse of SetStartingAngle: the question needs a body, while the setter takes
  // the angle alone. The ending angle is built the same way.
  virtual double GetStartingAngle(VyrBody* body) = 0;
  virtual void SetEndingAngle(double angle) = 0;
  virtual double GetEndingAngle(VyrBody* body) = 0;
  virtual void SetAxis(VyrMathPoint* origin, VyrMathVector* first, VyrMathVector* second) = 0;
};
inline constexpr GUID IID_VyrIPGMTopCircle("VyrIPGMTopCircle");

class VyrIPGMTopDistanceTool : public VyrIPGMEnhancedDistanceTool {
public:
  // Both parameters are non-const references and may be changed by the call. Copy them first if
  // the starting values are needed again.
  virtual int ValidateInitSide(VyrCurve* guide, VyrCrvParam& onGuide, VyrSurface* surface, VyrSurParam& onSurface,
                               double distance, double* unused, double* measure) = 0;
  virtual int ProjectOnOriginalSurface(VyrCurve* curve, VyrCrvParam& parameter, VyrSurface*& surface,
                                       VyrPCurve*& pCurve, VyrCrvParam& onPCurve, VyrSurParam& onSurface) = 0;
  virtual VyrEdgeCurve* GetMaps2DCurve(VyrCurve* curve, VyrCrvParam& parameter) = 0;
  virtual void GetNewSmoothing(int& mode) = 0;
  virtual int GetSign() = 0;
  // Takes the same shell, wire, mappings and vertex as ComputeParallelImage. Here the candidate is
  // passed by value, so the caller's pointer cannot change; there the image is a reference and
  // receives the answer.
  virtual int IsParallelImage(VyrGeoFactory* factory, VyrTopData* topData, VyrGeometry* shell, VyrGeometry* wire,
                              VyrLaw** mappings, VyrGeometry* candidate, VyrGeometry* vertex) = 0;
  virtual void ComputeParallelImage(VyrGeoFactory* factory, VyrTopData* topData, VyrGeometry* shell, VyrGeometry* wire,
                                    VyrLaw** mappings, VyrGeometry*& image, VyrGeometry* vertex) = 0;
  virtual void ComputeParallelImageFromTangent(VyrGeoFactory* factory, VyrTopData* topData, VyrGeometry* shell,
                                               VyrGeometry* wire, VyrLaw** mappings, VyrGeometry*& image,
                                               VyrGeometry* centre, VyrVertex* wireVertex, VyrMathVector& tangent) = 0;
  virtual void DuplicateTool(VyrIPGMTopDistanceTool*& copy) = 0;
  virtual void SetTolerance(double tolerance) = 0;
  virtual int GetTolerance(double& tolerance) = 0;
  virtual void SetSmoothing(int mode) = 0;
  virtual void GetSmoothing(int& mode) = 0;
  virtual void SetNewSmoothing(int mode) = 0;
  virtual void SetOutputWireCleaning3DMode(int on) = 0;
  virtual void GetOutputWireCleaning3DMode(int& on) = 0;
  // This and the two tolerances after it can be read, but no setter of the same name exists here.
  // SetTolerance and SetToleranceDistribution are the operations that take a tolerance.
  virtual int GetCleanInputWireTolerance(double& tolerance) = 0;
  virtual int GetComputeParallelTolerance(double& tolerance) = 0;
  virtual int GetCleanOutputWireTolerance(double& tolerance) = 0;
  // Only pointers to CleanCurveEdgeMap cross this call, so the forward declaration at the top is
  // enough. The count must describe the array passed with it, as the pointer carries no length.
  virtual void SetEdgeMaps(const int& count, CleanCurveEdgeMap** const& maps) = 0;
  virtual void ExpandMaps(VyrEdge* edge, const VyrCrvLimits& limits) = 0;
  // Only this form starts from a point on a curve and offers a list of surface parameters. The
  // form below takes an edge, and AdvancedFindSupportFaces an edge with a shell.
  virtual void FindSupportFaces(VyrCurve* curve, const VyrCrvParam& parameter, VyrListPtrVyrCell& faces,
                                VyrRawCollint& orientations, VyrListPtrVyrSurParam* onSurfaces) = 0;
  virtual void FindSupportFaces(VyrEdge* edge, VyrListPtrVyrCell& faces, VyrRawCollint& orientations) = 0;
  virtual void AdvancedFindSupportFaces(VyrEdge* edge, VyrBody* shell, VyrListPtrVyrCell& faces,
                                        VyrRawCollint& orientations) = 0;
  virtual void SearchInitSupportFromAdjacentFace(VyrEdge* edge, VyrBody* body, VyrListPtrVyrCell& cells,
                                                 VyrRawCollint& rawCollint) = 0;
  virtual short GetCurve3DOrientation(VyrCurve* curve, const VyrCrvParam& parameter) = 0;
  virtual void SetBody3D(VyrBody* body, unsigned char on) = 0;
  virtual void SetBody2D(VyrBody* wire) = 0;
  virtual VyrSoftwareConfiguration* GetSoftwareConfiguration() const = 0;
  virtual void SetAngleTolerance(const double& angle) = 0;
  virtual int GetAngleTolerance(double& angle) = 0;
  virtual int SetCurvatureRatio(const double& first, const double& second) = 0;
  virtual int GetCurvatureRatio(double& first, double& second) = 0;
  virtual int SetToleranceDistribution(const short& mode, double tolerance) = 0;
  virtual int RetrieveRoughGap(VyrVertex* vertex, double& value) = 0;
  virtual int IsInGap(VyrEdgeCurve* curve, const VyrCrvParam& parameter, VyrSurParam& before, VyrSurParam& after,
                      VyrListPtrVyrCell& facesBefore, VyrListPtrVyrCell& facesAfter, int& side) = 0;
  virtual double FindFalseGap(VyrGeoFactory* factory, VyrTopData* topData, VyrEdgeCurve* curve, VyrCrvParam& parameter,
                              VyrCrvParam& towards) = 0;
  virtual void SetShellBody(VyrBody* shell) = 0;
  virtual unsigned char IsConstantLaw() = 0;
  virtual unsigned char IsVariableLaw() = 0;
  virtual void SetNonApproxLaw(VyrCompositeLaw* law) = 0;
  virtual void SetApproxDiagnostic(VyrApproxDiagnostic diagnostic) = 0;
  virtual VyrApproxDiagnostic GetApproxDiagnostic() = 0;
  virtual void SetApproxDeviation(double deviation) = 0;
  virtual double GetApproxDeviation() = 0;
  virtual void SetNumberOfAutoParallels(int number) = 0;
};
inline constexpr GUID IID_VyrIPGMTopDistanceTool("VyrIPGMTopDistanceTool");

class VyrIPGMTopGeodesicPtPt : public VyrIPGMTopOperator {
public:
  virtual int SetParam(VyrMathVector& direction, double length, int fromEnd) = 0;
  virtual int GetParam(VyrMathVector& direction, double& length, int& fromEnd) = 0;
  virtual int SetLength(double first, double second) = 0;
  virtual void SetTolerance(double tolerance) = 0;
};
inline constexpr GUID IID_VyrIPGMTopGeodesicPtPt("VyrIPGMTopGeodesicPtPt");

class VyrIPGMTopParallel : public VyrIPGMTopOperator {
public:
  virtual void GetSide(short& side) = 0;
  virtual void SetSide(short side) = 0;
  virtual void SetPLineSimplif(int on) = 0;
  virtual void GetPLineSimplif(int& on) = 0;
  virtual void SetExtrapolationMode(short mode) = 0;
  virtual void GetExtrapolationMode(short& mode) = 0;
};
inline constexpr GUID IID_VyrIPGMTopParallel("VyrIPGMTopParallel");

// Adds its switches on top of VyrIPGMTopParallel, so an object of this type can be handed to code
// that expects the plain parallel. The switches are ints rather than bools.
class VyrIPGMTopParallelFreeze : public VyrIPGMTopParallel {
public:
  virtual void SetNoTrim(int on) = 0;
  virtual void TwistedAuthorized(int on) = 0;
  virtual void UseG0LawAuthorized(int on) = 0;
  virtual int GetUseG0LawAuthorized() = 0;
  virtual int SetSimplifyTool(VyrSimplifyParallelTool* tool) = 0;
  virtual void Freeze(int on) = 0;
  virtual void SetLayDownTolerance(double tolerance) = 0;
  virtual void GetLayDownTolerance(double& tolerance) = 0;
  virtual void SetSimplifOn(int on) = 0;
};
inline constexpr GUID IID_VyrIPGMTopParallelFreeze("VyrIPGMTopParallelFreeze");
