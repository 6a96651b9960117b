#pragma once
#include "HybridInterfaces.h"
#include "OperatorAdapters.h"
#include "VyrExtHybAssemble.h"
#include "VyrExtHybBoolean.h"
#include "VyrExtHybBoundary.h"
#include "VyrExtHybDisconnect.h"
#include "VyrExtHybIntersect.h"
#include "VyrExtHybOperator.h"
#include "VyrExtHybOperatorImp.h"
#include "VyrExtHybProject.h"
#include "VyrExtHybSplit.h"
#include "VyrExtHybTrim.h"
#include "VyrHybAssemble.h"
#include "VyrHybBoolean.h"
#include "VyrHybBoundary.h"
#include "VyrHybDisconnect.h"
#include "VyrHybIntersect.h"
#include "VyrHybOperator.h"
#include "VyrHybOperatorImp.h"
#include "VyrHybProject.h"
#include "VyrHybSplit.h"
#include "VyrHybTrim.h"

// Adapters of the interfaces of hybrid operators: joins, cuts, intersections, projections and borders.

// The extension that the operator was made with; null after a report.
template <class Extension>
Extension* VyrExtensionOf(const VyrTopOperator* implementation) {
  if (!implementation) return nullptr;
  if (!implementation->GetExtensible()) VyrKronull();
  return static_cast<Extension*>(implementation->GetExtensible());
}

// In both families.
template <class Base>
class VyrItfHybOperatorForwards : public Base {
public:
  using Base::Base;
  void SetTolerance(double tolerance) override VYR_FORWARD_TO(VyrHybOperator, SetTolerance(tolerance));
  double GetTolerance() const override VYR_FORWARD_TO(VyrHybOperator, GetTolerance());
};

template <class Interface, class Implementation>
using VyrIKroHybOperatorForwards = VyrItfHybOperatorForwards<
    VyrItfShortFreezeForwards<VyrIKroTopMultiResultForwards<Interface, Implementation>, VyrHybOperator>>;
VYR_ITF_ADAPTER(VyrIKroHybOperator, VyrHybOperator);

template <class Interface, class Implementation>
using VyrIKroHybOperatorImpForwards = VyrIKroHybOperatorForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIKroHybOperatorImp, VyrHybOperatorImp);

// In both families.
template <class Base>
class VyrItfHybAssembleForwards : public Base {
public:
  using Base::Base;
  void SetSimplifyMode(int on) override VYR_FORWARD_TO(VyrHybAssemble, SetSimplifyMode(on));
  int GetSimplifyMode() const override VYR_FORWARD_TO(VyrHybAssemble, GetSimplifyMode());
  void SetSuppressMode(int on) override VYR_FORWARD_TO(VyrHybAssemble, SetSuppressMode(on));
  int GetSuppressMode() const override VYR_FORWARD_TO(VyrHybAssemble, GetSuppressMode());
  VyrBody* GetSuppressBody() override VYR_FORWARD_TO(VyrHybAssemble, GetSuppressBody());
  VyrBody* GetAllMergedEdges() override VYR_FORWARD_TO(VyrHybAssemble, GetAllMergedEdges());
  void SetCellsToMerge(VyrListPtrVyrCell& cells) override VYR_FORWARD_TO(VyrHybAssemble, SetCellsToMerge(cells));
  void SetMatchingCells(const VyrListPtrVyrCell& cells) override
      VYR_FORWARD_TO(VyrHybAssemble, SetMatchingCells(cells));
  void SetVolumeCreationMode(bool on) override VYR_FORWARD_TO(VyrHybAssemble, SetVolumeCreationMode(on));
  void SetReturnSeparateBodies(bool on) override VYR_FORWARD_TO(VyrHybAssemble, SetReturnSeparateBodies(on));
  void SetConvexitySplitter(bool on) override VYR_FORWARD_TO(VyrHybAssemble, SetConvexitySplitter(on));
  void SetJournalsRequired(bool on) override VYR_FORWARD_TO(VyrHybAssemble, SetJournalsRequired(on));
  void SetAllMergedEdgesRequired(bool on) override VYR_FORWARD_TO(VyrHybAssemble, SetAllMergedEdgesRequired(on));
};

template <class Interface, class Implementation>
using VyrIKroHybAssembleForwards = VyrItfHybAssembleForwards<VyrIKroHybOperatorImpForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIKroHybAssemble, VyrHybAssemble);

// In both families.
template <class Base>
class VyrItfHybBooleanForwards : public Base {
public:
  using Base::Base;
  int GetNbAmbiguousCells() const override VYR_FORWARD_TO(VyrHybBoolean, GetNbAmbiguousCells());
  int GetAmbiguousCells(VyrListPtrVyrCell& cells) const override
      VYR_FORWARD_TO(VyrHybBoolean, GetAmbiguousCells(cells));
  int GetNbConfusionCells() const override VYR_FORWARD_TO(VyrHybBoolean, GetNbConfusionCells());
  int GetConfusionCells(VyrListPtrVyrCell& cells) const override
      VYR_FORWARD_TO(VyrHybBoolean, GetConfusionCells(cells));
  void SetWarningOnTangentDesign(int on) override VYR_FORWARD_TO(VyrHybBoolean, SetWarningOnTangentDesign(on));
  int GetTangentDesignMode() const override VYR_FORWARD_TO(VyrHybBoolean, GetTangentDesignMode());
  int IsResultTangentDesign() const override VYR_FORWARD_TO(VyrHybBoolean, IsResultTangentDesign());
  int GetTangentDesignCells(VyrListPtrVyrCell& cells) const override
      VYR_FORWARD_TO(VyrHybBoolean, GetTangentDesignCells(cells));
  void SetSelectedCells(VyrListPtrVyrCell& cellsToRemove, VyrListPtrVyrCell& cellsToKeep) override
      VYR_FORWARD_TO(VyrHybBoolean, SetSelectedCells(cellsToRemove, cellsToKeep));
  void SetSelectedCellsByLayDownMode(int on) override VYR_FORWARD_TO(VyrHybBoolean, SetSelectedCellsByLayDownMode(on));
  int GetSelectedCellsByLayDownMode() const override VYR_FORWARD_TO(VyrHybBoolean, GetSelectedCellsByLayDownMode());
};

template <class Interface, class Implementation>
using VyrIKroHybBooleanForwards = VyrItfHybBooleanForwards<VyrIKroHybOperatorImpForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIKroHybBoolean, VyrHybBoolean);

template <class Interface, class Implementation>
using VyrIKroHybBoundaryForwards = VyrIKroHybOperatorImpForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIKroHybBoundary, VyrHybBoundary);

// In both families.
template <class Base>
class VyrItfHybDisconnectForwards : public Base {
public:
  using Base::Base;
  void SetQueryMode(int mode) override VYR_FORWARD_TO(VyrHybDisconnect, SetQueryMode(mode));
  int GetQueryMode() const override VYR_FORWARD_TO(VyrHybDisconnect, GetQueryMode());
  int GetCorrespondingSide(VyrCell* cell) override VYR_FORWARD_TO(VyrHybDisconnect, GetCorrespondingSide(cell));
  int GetCorrespondingPackNumber(VyrCell* cell) override
      VYR_FORWARD_TO(VyrHybDisconnect, GetCorrespondingPackNumber(cell));
  void SetTrackDisconnectingCells(bool on) override VYR_FORWARD_TO(VyrHybDisconnect, SetTrackDisconnectingCells(on));
  void GetDisconnectingCells(VyrCell* cell, VyrListPtrVyrCell& cells) override
      VYR_FORWARD_TO(VyrHybDisconnect, GetDisconnectingCells(cell, cells));
};

template <class Interface, class Implementation>
using VyrIKroHybDisconnectForwards = VyrItfHybDisconnectForwards<VyrIKroHybBooleanForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIKroHybDisconnect, VyrHybDisconnect);

// In both families.
template <class Base>
class VyrItfHybIntersectForwards : public Base {
public:
  using Base::Base;
  void SetFirstDomainToIntersect(VyrDomain* domain) override
      VYR_FORWARD_TO(VyrHybIntersect, SetFirstDomainToIntersect(domain));
  void SetSecondDomainToIntersect(VyrDomain* domain) override
      VYR_FORWARD_TO(VyrHybIntersect, SetSecondDomainToIntersect(domain));
  void SetWarningOnTangentDesign(int on) override VYR_FORWARD_TO(VyrHybIntersect, SetWarningOnTangentDesign(on));
  int GetTangentDesignMode() const override VYR_FORWARD_TO(VyrHybIntersect, GetTangentDesignMode());
  int IsResultTangentDesign() const override VYR_FORWARD_TO(VyrHybIntersect, IsResultTangentDesign());
  int GetTangentDesignCells(VyrListPtrVyrCell& cells) const override
      VYR_FORWARD_TO(VyrHybIntersect, GetTangentDesignCells(cells));
};

template <class Interface, class Implementation>
using VyrIKroHybIntersectForwards =
    VyrItfHybIntersectForwards<VyrIKroHybOperatorImpForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIKroHybIntersect, VyrHybIntersect);

// In both families.
template <class Base>
class VyrItfHybProjectForwards : public Base {
public:
  using Base::Base;
  void SetDomainToProject(VyrDomain* domain) override VYR_FORWARD_TO(VyrHybProject, SetDomainToProject(domain));
  void SetDomainSupport(VyrDomain* domain) override VYR_FORWARD_TO(VyrHybProject, SetDomainSupport(domain));
  void SetCoveredFaces(VyrListPtrVyrFace& faces) override VYR_FORWARD_TO(VyrHybProject, SetCoveredFaces(faces));
  void SetMaxDistanceValue(double distance) override VYR_FORWARD_TO(VyrHybProject, SetMaxDistanceValue(distance));
};

template <class Interface, class Implementation>
class VyrIKroHybProjectForwards
    : public VyrItfHybProjectForwards<VyrIKroHybOperatorImpForwards<Interface, Implementation>> {
public:
  using VyrItfHybProjectForwards<VyrIKroHybOperatorImpForwards<Interface, Implementation>>::VyrItfHybProjectForwards;
  double GetDistance(VyrDomain* domain) override VYR_FORWARD_TO(VyrHybProject, GetDistance(domain));
};
VYR_ITF_ADAPTER(VyrIKroHybProject, VyrHybProject);

// In both families.
template <class Base>
class VyrItfHybSplitForwards : public Base {
public:
  using Base::Base;
  void SetKeepHalfSpaceMode(bool on) override VYR_FORWARD_TO(VyrHybSplit, SetKeepHalfSpaceMode(on));
  void GetKeepHalfSpaceMode(unsigned char& on) override VYR_FORWARD_TO(VyrHybSplit, GetKeepHalfSpaceMode(on));
  void SetSingleExtrapolMode(bool on) override VYR_FORWARD_TO(VyrHybSplit, SetSingleExtrapolMode(on));
  void GetSingleExtrapolMode(unsigned char& on) override VYR_FORWARD_TO(VyrHybSplit, GetSingleExtrapolMode(on));
};

template <class Interface, class Implementation>
using VyrIKroHybSplitForwards = VyrItfHybSplitForwards<VyrIKroHybBooleanForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIKroHybSplit, VyrHybSplit);

// In both families.
template <class Base>
class VyrItfHybTrimForwards : public Base {
public:
  using Base::Base;
  void SetSimplifyMode(int on) override VYR_FORWARD_TO(VyrHybTrim, SetSimplifyMode(on));
  int GetSimplifyMode() const override VYR_FORWARD_TO(VyrHybTrim, GetSimplifyMode());
};

template <class Interface, class Implementation>
using VyrIKroHybTrimForwards = VyrItfHybTrimForwards<VyrIKroHybBooleanForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIKroHybTrim, VyrHybTrim);

template <class Interface, class Implementation>
class VyrIPGMHybOperatorForwards
    : public VyrItfHybOperatorForwards<
          VyrItfShortFreezeForwards<VyrIPGMTopMultiResultForwards<Interface, Implementation>, VyrHybOperator>> {
public:
  using VyrItfHybOperatorForwards<VyrItfShortFreezeForwards<VyrIPGMTopMultiResultForwards<Interface, Implementation>,
                                                            VyrHybOperator>>::VyrItfHybOperatorForwards;
  VyrExtHybOperator* GetHybOperatorExtensible() const override {
    return VyrExtensionOf<VyrExtHybOperator>(this->GetImplementation());
  }
  double GetDistance(VyrDomain* domain) override VYR_FORWARD_TO(VyrHybOperator, GetDistance(domain));
};
VYR_ITF_ADAPTER(VyrIPGMHybOperator, VyrHybOperator);

template <class Interface, class Implementation>
class VyrIPGMHybOperatorImpForwards : public VyrIPGMHybOperatorForwards<Interface, Implementation> {
public:
  using VyrIPGMHybOperatorForwards<Interface, Implementation>::VyrIPGMHybOperatorForwards;
  void SetCheckReport(short on) override VYR_FORWARD_TO(VyrHybOperatorImp, SetCheckReport(on));
  short GetCheckReport() const override VYR_FORWARD_TO(VyrHybOperatorImp, GetCheckReport());
  VyrExtHybOperatorImp* GetHybOperatorImpExtensible() const override {
    return VyrExtensionOf<VyrExtHybOperatorImp>(this->GetImplementation());
  }
};
VYR_ITF_ADAPTER(VyrIPGMHybOperatorImp, VyrHybOperatorImp);

template <class Interface, class Implementation>
class VyrIPGMHybAssembleForwards
    : public VyrItfHybAssembleForwards<VyrIPGMHybOperatorImpForwards<Interface, Implementation>> {
public:
  using VyrItfHybAssembleForwards<VyrIPGMHybOperatorImpForwards<Interface, Implementation>>::VyrItfHybAssembleForwards;
  void SetBorderMode(int on) override VYR_FORWARD_TO(VyrHybAssemble, SetBorderMode(on));
  int GetBorderMode() const override VYR_FORWARD_TO(VyrHybAssemble, GetBorderMode());
  void SetFirstPassMode(int on) override VYR_FORWARD_TO(VyrHybAssemble, SetFirstPassMode(on));
  int GetFirstPassMode() const override VYR_FORWARD_TO(VyrHybAssemble, GetFirstPassMode());
  void SetAngleMode(int on) override VYR_FORWARD_TO(VyrHybAssemble, SetAngleMode(on));
  int GetAngleMode() const override VYR_FORWARD_TO(VyrHybAssemble, GetAngleMode());
  void SetAngleValue(double degrees) override VYR_FORWARD_TO(VyrHybAssemble, SetAngleValue(degrees));
  double GetAngleValue() const override VYR_FORWARD_TO(VyrHybAssemble, GetAngleValue());
  void SetAllAngleErrorInOneShot(int on) override VYR_FORWARD_TO(VyrHybAssemble, SetAllAngleErrorInOneShot(on));
  int GetAllAngleErrorInOneShotMode() const override VYR_FORWARD_TO(VyrHybAssemble, GetAllAngleErrorInOneShotMode());
  void SetQuickMode(int on) override VYR_FORWARD_TO(VyrHybAssemble, SetQuickMode(on));
  void SetMatchingCells(VyrListPtrVyrCell* cells) override VYR_FORWARD_TO(VyrHybAssemble, SetMatchingCells(cells));
  void SetKeepSmallEdges(int on) override VYR_FORWARD_TO(VyrHybAssemble, SetKeepSmallEdges(on));
  int GetKeepSmallEdgesMode() const override VYR_FORWARD_TO(VyrHybAssemble, GetKeepSmallEdgesMode());
  VyrExtHybAssemble* GetHybAssembleExtensible() const override {
    return VyrExtensionOf<VyrExtHybAssemble>(this->GetImplementation());
  }
  void SetMergeEdgesFromSameShell(short on) override VYR_FORWARD_TO(VyrHybAssemble, SetMergeEdgesFromSameShell(on));
  void SetUseEdgeCurveForMerge(short on) override VYR_FORWARD_TO(VyrHybAssemble, SetUseEdgeCurveForMerge(on));
  void SetSimplifyModeForNoChange(int mode) override VYR_FORWARD_TO(VyrHybAssemble, SetSimplifyModeForNoChange(mode));
  int GetSimplifyModeForNoChange() const override VYR_FORWARD_TO(VyrHybAssemble, GetSimplifyModeForNoChange());
};
VYR_ITF_ADAPTER(VyrIPGMHybAssemble, VyrHybAssemble);

template <class Interface, class Implementation>
class VyrIPGMHybBooleanForwards
    : public VyrItfHybBooleanForwards<VyrIPGMHybOperatorImpForwards<Interface, Implementation>> {
public:
  using VyrItfHybBooleanForwards<VyrIPGMHybOperatorImpForwards<Interface, Implementation>>::VyrItfHybBooleanForwards;
  void SetRemoveBody(VyrBody* body) override VYR_FORWARD_TO(VyrHybBoolean, SetRemoveBody(body));
  void SetErrorBody(VyrBody* body) override VYR_FORWARD_TO(VyrHybBoolean, SetErrorBody(body));
  void SetExtrapolMode(int on) override VYR_FORWARD_TO(VyrHybBoolean, SetExtrapolMode(on));
  int GetExtrapolMode() const override VYR_FORWARD_TO(VyrHybBoolean, GetExtrapolMode());
  void SetWirePositionningMode(int on) override VYR_FORWARD_TO(VyrHybBoolean, SetWirePositionningMode(on));
  int GetWirePositionningMode() const override VYR_FORWARD_TO(VyrHybBoolean, GetWirePositionningMode());
  VyrExtHybBoolean* GetHybBooleanExtensible() const override {
    return VyrExtensionOf<VyrExtHybBoolean>(this->GetImplementation());
  }
};
VYR_ITF_ADAPTER(VyrIPGMHybBoolean, VyrHybBoolean);

template <class Interface, class Implementation>
class VyrIPGMHybBoundaryForwards : public VyrIPGMHybOperatorImpForwards<Interface, Implementation> {
public:
  using VyrIPGMHybOperatorImpForwards<Interface, Implementation>::VyrIPGMHybOperatorImpForwards;
  VyrExtHybBoundary* GetHybBoundaryExtensible() const override {
    return VyrExtensionOf<VyrExtHybBoundary>(this->GetImplementation());
  }
};
VYR_ITF_ADAPTER(VyrIPGMHybBoundary, VyrHybBoundary);

template <class Interface, class Implementation>
class VyrIPGMHybDisconnectForwards
    : public VyrItfHybDisconnectForwards<VyrIPGMHybBooleanForwards<Interface, Implementation>> {
public:
  using VyrItfHybDisconnectForwards<VyrIPGMHybBooleanForwards<Interface, Implementation>>::VyrItfHybDisconnectForwards;
  VyrCell* GetCorrespondingCell(VyrCell* cell) override VYR_FORWARD_TO(VyrHybDisconnect, GetCorrespondingCell(cell));
  void ReportInternalEdges() override VYR_FORWARD_TO(VyrHybDisconnect, ReportInternalEdges());
  void SetResultCleaning(bool on, double tolerance) override
      VYR_FORWARD_TO(VyrHybDisconnect, SetResultCleaning(on, tolerance));
  void SetImprintFollowUpMode(bool on) override VYR_FORWARD_TO(VyrHybDisconnect, SetImprintFollowUpMode(on));
  bool GetImprintFollowUpMode() const override VYR_FORWARD_TO(VyrHybDisconnect, GetImprintFollowUpMode());
  VyrExtHybDisconnect* GetHybDisconnectExtensible() const override {
    return VyrExtensionOf<VyrExtHybDisconnect>(this->GetImplementation());
  }
};
VYR_ITF_ADAPTER(VyrIPGMHybDisconnect, VyrHybDisconnect);

template <class Interface, class Implementation>
class VyrIPGMHybIntersectForwards
    : public VyrItfHybIntersectForwards<VyrIPGMHybOperatorImpForwards<Interface, Implementation>> {
public:
  using VyrItfHybIntersectForwards<
      VyrIPGMHybOperatorImpForwards<Interface, Implementation>>::VyrItfHybIntersectForwards;
  void SetBoundaryResultMode(int on) override VYR_FORWARD_TO(VyrHybIntersect, SetBoundaryResultMode(on));
  int GetBoundaryResultMode() const override VYR_FORWARD_TO(VyrHybIntersect, GetBoundaryResultMode());
  void SetOnShellMode(VyrShell* shell, int on) override VYR_FORWARD_TO(VyrHybIntersect, SetOnShellMode(shell, on));
  int GetOnShellMode() const override VYR_FORWARD_TO(VyrHybIntersect, GetOnShellMode());
  void SetBooleanOperationWillFollow(int mode) override
      VYR_FORWARD_TO(VyrHybIntersect, SetBooleanOperationWillFollow(mode));
  int IsBooleanOperationWillFollow() const override VYR_FORWARD_TO(VyrHybIntersect, IsBooleanOperationWillFollow());
  void SetSingleSupportMode(int mode, VyrBody* reference) override
      VYR_FORWARD_TO(VyrHybIntersect, SetSingleSupportMode(mode, reference));
  int GetSingleSupportMode(VyrBody*& reference) const override
      VYR_FORWARD_TO(VyrHybIntersect, GetSingleSupportMode(reference));
  VyrExtHybIntersect* GetHybIntersectExtensible() const override {
    return VyrExtensionOf<VyrExtHybIntersect>(this->GetImplementation());
  }
};
VYR_ITF_ADAPTER(VyrIPGMHybIntersect, VyrHybIntersect);

template <class Interface, class Implementation>
class VyrIPGMHybProjectForwards
    : public VyrItfHybProjectForwards<VyrIPGMHybOperatorImpForwards<Interface, Implementation>> {
public:
  using VyrItfHybProjectForwards<VyrIPGMHybOperatorImpForwards<Interface, Implementation>>::VyrItfHybProjectForwards;
  void SetSuppressFlattenDomainMode(int on) override VYR_FORWARD_TO(VyrHybProject, SetSuppressFlattenDomainMode(on));
  int GetSuppressFlattenDomainMode() const override VYR_FORWARD_TO(VyrHybProject, GetSuppressFlattenDomainMode());
  int IsCoveredFacesActive() const override VYR_FORWARD_TO(VyrHybProject, IsCoveredFacesActive());
  double GetMaxDistanceValue() const override VYR_FORWARD_TO(VyrHybProject, GetMaxDistanceValue());
  int IsMaxDistanceActive() const override VYR_FORWARD_TO(VyrHybProject, IsMaxDistanceActive());
  VyrHybProjectionContext GetContext() override VYR_FORWARD_TO(VyrHybProject, GetContext());
  void SetContext(VyrHybProjectionContext context) override VYR_FORWARD_TO(VyrHybProject, SetContext(context));
  void SetSimplificationMode(bool on) override VYR_FORWARD_TO(VyrHybProject, SetSimplificationMode(on));
  bool GetSimplificationMode() const override VYR_FORWARD_TO(VyrHybProject, GetSimplificationMode());
  bool IsCompletelyLaidDown() override VYR_FORWARD_TO(VyrHybProject, IsCompletelyLaidDown());
  VyrExtHybProject* GetHybProjectExtensible() const override {
    return VyrExtensionOf<VyrExtHybProject>(this->GetImplementation());
  }
  void SetNewSmoothing(int mode) override VYR_FORWARD_TO(VyrHybProject, SetNewSmoothing(mode));
  void GetNewSmoothing(int& mode) override VYR_FORWARD_TO(VyrHybProject, GetNewSmoothing(mode));
  void SetOutputWireCleaning3DMode(int mode) override VYR_FORWARD_TO(VyrHybProject, SetOutputWireCleaning3DMode(mode));
  void GetOutputWireCleaning3DMode(int& mode) override VYR_FORWARD_TO(VyrHybProject, GetOutputWireCleaning3DMode(mode));
  void SetExtrapolationMode(short mode) override VYR_FORWARD_TO(VyrHybProject, SetExtrapolationMode(mode));
  void GetExtrapolationMode(short& mode) override VYR_FORWARD_TO(VyrHybProject, GetExtrapolationMode(mode));
};
VYR_ITF_ADAPTER(VyrIPGMHybProject, VyrHybProject);

template <class Interface, class Implementation>
class VyrIPGMHybSplitForwards : public VyrItfHybSplitForwards<VyrIPGMHybBooleanForwards<Interface, Implementation>> {
public:
  using VyrItfHybSplitForwards<VyrIPGMHybBooleanForwards<Interface, Implementation>>::VyrItfHybSplitForwards;
  void SetThrowErrorForClosedWireWithSingleVertex(int on) override
      VYR_FORWARD_TO(VyrHybSplit, SetThrowErrorForClosedWireWithSingleVertex(on));
  int GetErrorForClosedWireWithSingleVertexMode() const override
      VYR_FORWARD_TO(VyrHybSplit, GetErrorForClosedWireWithSingleVertexMode());
  void SetSimplifyMode(int on) override VYR_FORWARD_TO(VyrHybSplit, SetSimplifyMode(on));
  int GetSimplifyMode() const override VYR_FORWARD_TO(VyrHybSplit, GetSimplifyMode());
  void SetLyingOnLinksKept(int on) override VYR_FORWARD_TO(VyrHybSplit, SetLyingOnLinksKept(on));
  VyrExtHybSplit* GetHybSplitExtensible() const override {
    return VyrExtensionOf<VyrExtHybSplit>(this->GetImplementation());
  }
};
VYR_ITF_ADAPTER(VyrIPGMHybSplit, VyrHybSplit);

template <class Interface, class Implementation>
class VyrIPGMHybTrimForwards : public VyrItfHybTrimForwards<VyrIPGMHybBooleanForwards<Interface, Implementation>> {
public:
  using VyrItfHybTrimForwards<VyrIPGMHybBooleanForwards<Interface, Implementation>>::VyrItfHybTrimForwards;
  VyrExtHybTrim* GetHybTrimExtensible() const override {
    return VyrExtensionOf<VyrExtHybTrim>(this->GetImplementation());
  }
  VyrHybTrimContextForFastRun* GetHybTrimContextForFastRun(bool create) override
      VYR_FORWARD_TO(VyrHybTrim, GetHybTrimContextForFastRun(create));
};
VYR_ITF_ADAPTER(VyrIPGMHybTrim, VyrHybTrim);
