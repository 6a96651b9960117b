/*
 * Declares how clients set up hybrid operations and step through what they produce. Both families
 * build up in the same layers: a tolerance at the operator level, an Imp level derived from it,
 * then one interface per operation, with disconnect, split and trim extending the Boolean one. The
 * root is a multi-result operator, so a client gives domains, cells and modes, calls Run and walks
 * the results. The protected family has more settings and also hands out extension objects.
 */
#pragma once
#include "OperatorInterfaces.h"

// Interfaces of hybrid operators: joins, cuts, intersections, projections and borders. An operation does what the one
// of the same name does on the object behind it.

class VyrExtHybAssemble;
// Names are enough here because the getters below handle these types by pointer; code that uses
// the members of an extension needs its full definition.
class VyrExtHybBoolean;
class VyrExtHybBoundary;
class VyrExtHybDisconnect;
class VyrExtHybIntersect;
class VyrExtHybOperator;
class VyrExtHybOperatorImp;
class VyrExtHybProject;
class VyrExtHybSplit;
class VyrExtHybTrim;
enum VyrHybProjectionContext : int;

class VyrIKroHybOperator : public VyrIKroTopMultiResult {
public:
  virtual void SetTolerance(double tolerance) = 0;
  virtual double GetTolerance() const = 0;
};
inline constexpr GUID IID_VyrIKroHybOperator("VyrIKroHybOperator");

// Adds no operation, but keeps the layer that the protected family has too, so the interface of a
// given operation sits at the same depth in both.
class VyrIKroHybOperatorImp : public VyrIKroHybOperator {};
inline constexpr GUID IID_VyrIKroHybOperatorImp("VyrIKroHybOperatorImp");

// The modes set with an int can be read back; those set with a bool, such as volume creation and
// the journal switch, have no getter, so a caller who needs them later must remember them.
class VyrIKroHybAssemble : public VyrIKroHybOperatorImp {
public:
  virtual void SetSimplifyMode(int on) = 0;
  virtual int GetSimplifyMode() const = 0;
  virtual void SetSuppressMode(int on) = 0;
  virtual int GetSuppressMode() const = 0;
  virtual VyrBody* GetSuppressBody() = 0;
  virtual VyrBody* GetAllMergedEdges() = 0;
  // The list is a non-const reference, so a const list or a temporary cannot be passed, whereas
  // SetMatchingCells accepts both.
  virtual void SetCellsToMerge(VyrListPtrVyrCell& cells) = 0;
  virtual void SetMatchingCells(const VyrListPtrVyrCell& cells) = 0;
  virtual void SetVolumeCreationMode(bool on) = 0;
  virtual void SetReturnSeparateBodies(bool on) = 0;
  virtual void SetConvexitySplitter(bool on) = 0;
  virtual void SetJournalsRequired(bool on) = 0;
  virtual void SetAllMergedEdgesRequired(bool on) = 0;
};
inline constexpr GUID IID_VyrIKroHybAssemble("VyrIKroHybAssemble");

// Also the base of the disconnect, split and trim interfaces, so a change to an operation here
// reaches those three as well.
class VyrIKroHybBoolean : public VyrIKroHybOperatorImp {
public:
  virtual int GetNbAmbiguousCells() const = 0;
  virtual int GetAmbiguousCells(VyrListPtrVyrCell& cells) const = 0;
  virtual int GetNbConfusionCells() const = 0;
  virtual int GetConfusionCells(VyrListPtrVyrCell& cells) const = 0;
  virtual void SetWarningOnTangentDesign(int on) = 0;
  virtual int GetTangentDesignMode() const = 0;
  virtual int IsResultTangentDesign() const = 0;
  virtual int GetTangentDesignCells(VyrListPtrVyrCell& cells) const = 0;
  // Both selections go in one call, the cells to remove first. The parameters have the same type,
  // so swapped arguments would still compile and reverse the choice.
  virtual void SetSelectedCells(VyrListPtrVyrCell& cellsToRemove, VyrListPtrVyrCell& cellsToKeep) = 0;
  virtual void SetSelectedCellsByLayDownMode(int on) = 0;
  virtual int GetSelectedCellsByLayDownMode() const = 0;
};
inline constexpr GUID IID_VyrIKroHybBoolean("VyrIKroHybBoolean");

// Adds nothing to the operator level: its own type and identifier are what tell it from the other
// operations.
class VyrIKroHybBoundary : public VyrIKroHybOperatorImp {};
inline constexpr GUID IID_VyrIKroHybBoundary("VyrIKroHybBoundary");

class VyrIKroHybDisconnect : public VyrIKroHybBoolean {
public:
  virtual void SetQueryMode(int mode) = 0;
  virtual int GetQueryMode() const = 0;
  virtual int GetCorrespondingSide(VyrCell* cell) = 0;
  virtual int GetCorrespondingPackNumber(VyrCell* cell) = 0;
  virtual void SetTrackDisconnectingCells(bool on) = 0;
  virtual void GetDisconnectingCells(VyrCell* cell, VyrListPtrVyrCell& cells) = 0;
};
inline constexpr GUID IID_VyrIKroHybDisconnect("VyrIKroHybDisconnect");

// Derives from the operator level and not from the Boolean one, so the tangent-design calls are
// declared again here, and a VyrIKroHybBoolean pointer cannot refer to an intersection.
class VyrIKroHybIntersect : public VyrIKroHybOperatorImp {
public:
  virtual void SetFirstDomainToIntersect(VyrDomain* domain) = 0;
  virtual void SetSecondDomainToIntersect(VyrDomain* domain) = 0;
  virtual void SetWarningOnTangentDesign(int on) = 0;
  virtual int GetTangentDesignMode() const = 0;
  virtual int IsResultTangentDesign() const = 0;
  virtual int GetTangentDesignCells(VyrListPtrVyrCell& cells) const = 0;
};
inline constexpr GUID IID_VyrIKroHybIntersect("VyrIKroHybIntersect");

class VyrIKroHybProject : public VyrIKroHybOperatorImp {
public:
  virtual void SetDomainToProject(VyrDomain* domain) = 0;
  virtual void SetDomainSupport(VyrDomain* domain) = 0;
  // Projection is the only public hybrid interface with this call; the protected family declares
  // it on VyrIPGMHybOperator, the root of its hybrid interfaces.
  virtual double GetDistance(VyrDomain* domain) = 0;
  virtual void SetCoveredFaces(VyrListPtrVyrFace& faces) = 0;
  virtual void SetMaxDistanceValue(double distance) = 0;
};
inline constexpr GUID IID_VyrIKroHybProject("VyrIKroHybProject");

class VyrIKroHybSplit : public VyrIKroHybBoolean {
public:
  virtual void SetKeepHalfSpaceMode(bool on) = 0;
  // The setter takes a bool but the getter writes an unsigned char, so the caller's variable must
  // be an unsigned char: a bool does not bind to this reference.
  virtual void GetKeepHalfSpaceMode(unsigned char& on) = 0;
  virtual void SetSingleExtrapolMode(bool on) = 0;
  virtual void GetSingleExtrapolMode(unsigned char& on) = 0;
};
inline constexpr GUID IID_VyrIKroHybSplit("VyrIKroHybSplit");

// Simplification is declared here and on VyrIKroHybAssemble separately, with no shared base for
// it, so code that sets it must know which of the two it holds.
class VyrIKroHybTrim : public VyrIKroHybBoolean {
public:
  virtual void SetSimplifyMode(int on) = 0;
  virtual int GetSimplifyMode() const = 0;
};
inline constexpr GUID IID_VyrIKroHybTrim("VyrIKroHybTrim");

class VyrIPGMHybOperator : public VyrIPGMTopMultiResult {
public:
  virtual void SetTolerance(double tolerance) = 0;
  virtual double GetTolerance() const = 0;
  // The extension getters of this family have a new name at each level instead of overriding one
  // another. A split thus offers GetHybOperatorExtensible, GetHybOperatorImpExtensible,
  // GetHybBooleanExtensible and GetHybSplitExtensible side by side, each with its own return type.
  virtual VyrExtHybOperator* GetHybOperatorExtensible() const = 0;
  virtual double GetDistance(VyrDomain* domain) = 0;
};
inline constexpr GUID IID_VyrIPGMHybOperator("VyrIPGMHybOperator");

class VyrIPGMHybOperatorImp : public VyrIPGMHybOperator {
public:
  // An implementing class must repeat the short exactly; with an int parameter it would declare
  // another function and leave this one abstract.
  virtual void SetCheckReport(short on) = 0;
  virtual short GetCheckReport() const = 0;
  virtual VyrExtHybOperatorImp* GetHybOperatorImpExtensible() const = 0;
};
inline constexpr GUID IID_VyrIPGMHybOperatorImp("VyrIPGMHybOperatorImp");

class VyrIPGMHybAssemble : public VyrIPGMHybOperatorImp {
public:
  virtual void SetBorderMode(int on) = 0;
  virtual int GetBorderMode() const = 0;
  virtual void SetFirstPassMode(int on) = 0;
  virtual int GetFirstPassMode() const = 0;
  virtual void SetSimplifyMode(int on) = 0;
  virtual int GetSimplifyMode() const = 0;
  virtual void SetSuppressMode(int on) = 0;
  virtual int GetSuppressMode() const = 0;
  virtual VyrBody* GetSuppressBody() = 0;
  virtual void SetAngleMode(int on) = 0;
  virtual int GetAngleMode() const = 0;
  virtual void SetAngleValue(double degrees) = 0;
  virtual double GetAngleValue() const = 0;
  virtual void SetAllAngleErrorInOneShot(int on) = 0;
  virtual int GetAllAngleErrorInOneShotMode() const = 0;
  // Has no getter, unlike the border, first-pass and angle modes above, so a caller who needs the
  // value later must keep it.
  virtual void SetQuickMode(int on) = 0;
  virtual VyrBody* GetAllMergedEdges() = 0;
  virtual void SetCellsToMerge(VyrListPtrVyrCell& cells) = 0;
  // One setting in two forms. A pointer, or a literal nullptr, picks this overload; a list object
  // itself goes to the const reference below.
  virtual void SetMatchingCells(VyrListPtrVyrCell* cells) = 0;
  virtual void SetMatchingCells(const VyrListPtrVyrCell& cells) = 0;
  virtual void SetVolumeCreationMode(bool on) = 0;
  virtual void SetKeepSmallEdges(int on) = 0;
  virtual int GetKeepSmallEdgesMode() const = 0;
  virtual VyrExtHybAssemble* GetHybAssembleExtensible() const = 0;
  virtual void SetReturnSeparateBodies(bool on) = 0;
  virtual void SetMergeEdgesFromSameShell(short on) = 0;
  virtual void SetUseEdgeCurveForMerge(short on) = 0;
  virtual void SetConvexitySplitter(bool on) = 0;
  virtual void SetJournalsRequired(bool on) = 0;
  virtual void SetAllMergedEdgesRequired(bool on) = 0;
  virtual void SetSimplifyModeForNoChange(int mode) = 0;
  virtual int GetSimplifyModeForNoChange() const = 0;
};
inline constexpr GUID IID_VyrIPGMHybAssemble("VyrIPGMHybAssemble");

class VyrIPGMHybBoolean : public VyrIPGMHybOperatorImp {
public:
  // This body and the one of SetErrorBody cannot be read back, and the public Boolean interface
  // offers neither call.
  virtual void SetRemoveBody(VyrBody* body) = 0;
  virtual void SetErrorBody(VyrBody* body) = 0;
  virtual void SetExtrapolMode(int on) = 0;
  virtual int GetExtrapolMode() const = 0;
  virtual int GetNbAmbiguousCells() const = 0;
  virtual int GetAmbiguousCells(VyrListPtrVyrCell& cells) const = 0;
  virtual int GetNbConfusionCells() const = 0;
  virtual int GetConfusionCells(VyrListPtrVyrCell& cells) const = 0;
  virtual void SetWarningOnTangentDesign(int on) = 0;
  virtual int GetTangentDesignMode() const = 0;
  virtual int IsResultTangentDesign() const = 0;
  virtual int GetTangentDesignCells(VyrListPtrVyrCell& cells) const = 0;
  virtual void SetSelectedCells(VyrListPtrVyrCell& cellsToRemove, VyrListPtrVyrCell& cellsToKeep) = 0;
  virtual void SetSelectedCellsByLayDownMode(int on) = 0;
  virtual int GetSelectedCellsByLayDownMode() const = 0;
  virtual void SetWirePositionningMode(int on) = 0;
  virtual int GetWirePositionningMode() const = 0;
  virtual VyrExtHybBoolean* GetHybBooleanExtensible() const = 0;
};
inline constexpr GUID IID_VyrIPGMHybBoolean("VyrIPGMHybBoolean");

class VyrIPGMHybBoundary : public VyrIPGMHybOperatorImp {
public:
  virtual VyrExtHybBoundary* GetHybBoundaryExtensible() const = 0;
};
inline constexpr GUID IID_VyrIPGMHybBoundary("VyrIPGMHybBoundary");

class VyrIPGMHybDisconnect : public VyrIPGMHybBoolean {
public:
  virtual void SetQueryMode(int mode) = 0;
  virtual int GetQueryMode() const = 0;
  virtual int GetCorrespondingSide(VyrCell* cell) = 0;
  virtual int GetCorrespondingPackNumber(VyrCell* cell) = 0;
  virtual VyrCell* GetCorrespondingCell(VyrCell* cell) = 0;
  virtual void ReportInternalEdges() = 0;
  // The switch and its tolerance travel together, so turning the cleaning off still takes a
  // tolerance argument. It is passed apart from the SetTolerance of the operator level.
  virtual void SetResultCleaning(bool on, double tolerance) = 0;
  virtual void SetImprintFollowUpMode(bool on) = 0;
  virtual bool GetImprintFollowUpMode() const = 0;
  virtual VyrExtHybDisconnect* GetHybDisconnectExtensible() const = 0;
  virtual void SetTrackDisconnectingCells(bool on) = 0;
  virtual void GetDisconnectingCells(VyrCell* cell, VyrListPtrVyrCell& cells) = 0;
};
inline constexpr GUID IID_VyrIPGMHybDisconnect("VyrIPGMHybDisconnect");

class VyrIPGMHybIntersect : public VyrIPGMHybOperatorImp {
public:
  virtual void SetFirstDomainToIntersect(VyrDomain* domain) = 0;
  virtual void SetSecondDomainToIntersect(VyrDomain* domain) = 0;
  virtual void SetBoundaryResultMode(int on) = 0;
  virtual int GetBoundaryResultMode() const = 0;
  // Shell and flag are set together, but GetOnShellMode returns just an int, so the shell cannot
  // be read back here.
  virtual void SetOnShellMode(VyrShell* shell, int on) = 0;
  virtual int GetOnShellMode() const = 0;
  virtual void SetWarningOnTangentDesign(int on) = 0;
  virtual int GetTangentDesignMode() const = 0;
  virtual int IsResultTangentDesign() const = 0;
  virtual int GetTangentDesignCells(VyrListPtrVyrCell& cells) const = 0;
  virtual void SetBooleanOperationWillFollow(int mode) = 0;
  virtual int IsBooleanOperationWillFollow() const = 0;
  virtual void SetSingleSupportMode(int mode, VyrBody* reference) = 0;
  // Gives two answers: the mode as the return value and a body through reference, for which the
  // caller must supply a pointer variable.
  virtual int GetSingleSupportMode(VyrBody*& reference) const = 0;
  virtual VyrExtHybIntersect* GetHybIntersectExtensible() const = 0;
};
inline constexpr GUID IID_VyrIPGMHybIntersect("VyrIPGMHybIntersect");

class VyrIPGMHybProject : public VyrIPGMHybOperatorImp {
public:
  virtual void SetDomainToProject(VyrDomain* domain) = 0;
  virtual void SetDomainSupport(VyrDomain* domain) = 0;
  virtual void SetSuppressFlattenDomainMode(int on) = 0;
  virtual int GetSuppressFlattenDomainMode() const = 0;
  virtual void SetCoveredFaces(VyrListPtrVyrFace& faces) = 0;
  virtual int IsCoveredFacesActive() const = 0;
  virtual void SetMaxDistanceValue(double distance) = 0;
  virtual double GetMaxDistanceValue() const = 0;
  // The limit and its being active are two queries, so GetMaxDistanceValue alone does not say
  // whether a limit is in use.
  virtual int IsMaxDistanceActive() const = 0;
  virtual VyrHybProjectionContext GetContext() = 0;
  virtual void SetContext(VyrHybProjectionContext context) = 0;
  virtual void SetSimplificationMode(bool on) = 0;
  virtual bool GetSimplificationMode() const = 0;
  virtual bool IsCompletelyLaidDown() = 0;
  virtual VyrExtHybProject* GetHybProjectExtensible() const = 0;
  virtual void SetNewSmoothing(int mode) = 0;
  // The mode comes back through an int reference, while the extrapolation getter below writes a
  // short; the caller's variable must have exactly that type.
  virtual void GetNewSmoothing(int& mode) = 0;
  virtual void SetOutputWireCleaning3DMode(int mode) = 0;
  virtual void GetOutputWireCleaning3DMode(int& mode) = 0;
  virtual void SetExtrapolationMode(short mode) = 0;
  virtual void GetExtrapolationMode(short& mode) = 0;
};
inline constexpr GUID IID_VyrIPGMHybProject("VyrIPGMHybProject");

class VyrIPGMHybSplit : public VyrIPGMHybBoolean {
public:
  virtual void SetThrowErrorForClosedWireWithSingleVertex(int on) = 0;
  virtual int GetErrorForClosedWireWithSingleVertexMode() const = 0;
  // Present on the protected split but not on VyrIKroHybSplit, so a client that holds the public
  // interface cannot change it.
  virtual void SetSimplifyMode(int on) = 0;
  virtual int GetSimplifyMode() const = 0;
  virtual void SetKeepHalfSpaceMode(bool on) = 0;
  virtual void GetKeepHalfSpaceMode(unsigned char& on) = 0;
  virtual void SetSingleExtrapolMode(bool on) = 0;
  virtual void GetSingleExtrapolMode(unsigned char& on) = 0;
  virtual void SetLyingOnLinksKept(int on) = 0;
  virtual VyrExtHybSplit* GetHybSplitExtensible() const = 0;
};
inline constexpr GUID IID_VyrIPGMHybSplit("VyrIPGMHybSplit");

class VyrIPGMHybTrim : public VyrIPGMHybBoolean {
public:
  virtual void SetSimplifyMode(int on) = 0;
  virtual int GetSimplifyMode() const = 0;
  virtual VyrExtHybTrim* GetHybTrimExtensible() const = 0;
  // Has its own name and return type beside the inherited GetContextForFastRun, so it does not
  // override that one; both take create.
  virtual VyrHybTrimContextForFastRun* GetHybTrimContextForFastRun(bool create) = 0;
};
inline constexpr GUID IID_VyrIPGMHybTrim("VyrIPGMHybTrim");
