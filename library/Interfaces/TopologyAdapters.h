#pragma once
#include "OperatorAdapters.h"
#include "TopologyInterfaces.h"
#include "VyrExtrapolTool.h"
#include "VyrGMMorphantManifoldTrackerOpe.h"
#include "VyrGMMorphantSelectFaceBasicOpe.h"
#include "VyrKroItfProtectedServices.h"
#include "VyrRecomposeShells.h"
#include "VyrSmartifyBody.h"
#include "VyrTopClashOperator.h"
#include "VyrTopCompatible.h"
#include "VyrTopGeoSimplify.h"
#include "VyrTopJuxCompliantJournalChecker.h"
#include "VyrTopPositionPtFaceOperator.h"
#include "VyrTopSewSkin.h"
#include "VyrTopSplitShellByWires.h"
#include "VyrTopVoBOperator.h"

// Adapters of the interfaces of the platform's own topological operators.

// ---- What both families have in common

template <class Base>
class VyrItfRecomposeShellsForwards : public Base {
public:
  using Base::Base;
  void SetShellsToKeep(VyrListPtrVyrFace& faces) override VYR_FORWARD_TO(VyrRecomposeShells, SetShellsToKeep(faces));
  void SetShellsToKeep(VyrListPtrVyrShell& shells) override VYR_FORWARD_TO(VyrRecomposeShells, SetShellsToKeep(shells));
  void SetShellsToRemove(VyrListPtrVyrFace& faces) override
      VYR_FORWARD_TO(VyrRecomposeShells, SetShellsToRemove(faces));
  void SetShellsToRemove(VyrListPtrVyrShell& shells) override
      VYR_FORWARD_TO(VyrRecomposeShells, SetShellsToRemove(shells));
  void SetCellsToKeep(VyrListPtrVyrCell& cells) override VYR_FORWARD_TO(VyrRecomposeShells, SetCellsToKeep(cells));
  void SetCellsToRemove(VyrListPtrVyrCell& cells) override VYR_FORWARD_TO(VyrRecomposeShells, SetCellsToRemove(cells));
  void RemoveInternalShells() override VYR_FORWARD_TO(VyrRecomposeShells, RemoveInternalShells());
  int GetConflictingShells(VyrShell*& first, VyrShell*& second) const override
      VYR_FORWARD_TO(VyrRecomposeShells, GetConflictingShells(first, second));
};

template <class Base>
class VyrItfTopClashOperatorForwards : public Base {
public:
  using Base::Base;
  void SetQuickAnswer(bool on) override VYR_FORWARD_TO(VyrTopClashOperator, SetQuickAnswer(on));
  void SetOption(bool on) override VYR_FORWARD_TO(VyrTopClashOperator, SetOption(on));
  bool IsClashing() override VYR_FORWARD_TO(VyrTopClashOperator, IsClashing());
};

template <class Base>
class VyrItfTopPositionPtFaceOperatorForwards : public Base {
public:
  using Base::Base;
  void SetPoints(int count, VyrSurParam* params) override
      VYR_FORWARD_TO(VyrTopPositionPtFaceOperator, SetPoints(count, params));
  void SetTolerance(double tolerance) override VYR_FORWARD_TO(VyrTopPositionPtFaceOperator, SetTolerance(tolerance));
  int GetNbPositions() override VYR_FORWARD_TO(VyrTopPositionPtFaceOperator, GetNbPositions());
  const short* GetPositions() override VYR_FORWARD_TO(VyrTopPositionPtFaceOperator, GetPositions());
};

template <class Base>
class VyrItfTopSewSkinForwards : public Base {
public:
  using Base::Base;
  void SetTolerance(double tolerance) override VYR_FORWARD_TO(VyrTopSewSkin, SetTolerance(tolerance));
};

// ---- Public family

template <class Interface, class Implementation>
using VyrIKroRecomposeShellsForwards =
    VyrItfRecomposeShellsForwards<VyrIKroTopOperatorForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIKroRecomposeShells, VyrRecomposeShells);

template <class Interface, class Implementation>
class VyrIKroTopJuxCompliantJournalCheckerForwards : public VyrKroItfAdapter<Interface, Implementation> {
public:
  using VyrKroItfAdapter<Interface, Implementation>::VyrKroItfAdapter;
  int JuxAddInputBody(VyrBody* body, JuxTopCheckForPartType type) override VYR_FORWARD(JuxAddInputBody(body, type));
  int JuxCheck() override VYR_FORWARD(JuxCheck());
};
VYR_ITF_ADAPTER(VyrIKroTopJuxCompliantJournalChecker, VyrTopJuxCompliantJournalChecker);

template <class Interface, class Implementation>
using VyrIKroTopClashOperatorForwards =
    VyrItfTopClashOperatorForwards<VyrIKroTopOperatorForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIKroTopClashOperator, VyrTopClashOperator);

template <class Interface, class Implementation>
using VyrIKroTopCompatibleForwards = VyrIKroTopMultiResultForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIKroTopCompatible, VyrTopCompatible);

template <class Interface, class Implementation>
using VyrIKroTopPositionPtFaceOperatorForwards =
    VyrItfTopPositionPtFaceOperatorForwards<VyrIKroTopOperatorForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIKroTopPositionPtFaceOperator, VyrTopPositionPtFaceOperator);

template <class Interface, class Implementation>
using VyrIKroTopSewSkinForwards = VyrItfTopSewSkinForwards<VyrIKroTopOperatorForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIKroTopSewSkin, VyrTopSewSkin);

// ---- Protected family

template <class Interface, class Implementation>
class VyrIPGMExtrapolToolForwards : public VyrIPGMTopOperatorForwards<Interface, Implementation> {
public:
  using VyrIPGMTopOperatorForwards<Interface, Implementation>::VyrIPGMTopOperatorForwards;
  VyrBody* ExtrapolateWires(VyrBody* wires, VyrKroJournalList* journal, int mode) override
      VYR_FORWARD_TO(VyrExtrapolTool, ExtrapolateWires(wires, journal, mode));
  VyrBody* GetShell(VyrBody*& shell) override VYR_FORWARD_TO(VyrExtrapolTool, GetShell(shell));
  VyrIPGMExtrapolTool* Clone() override {
    VyrExtrapolTool* const implementation = this->GetImplementation();
    VyrExtrapolTool* const tool = implementation ? implementation->Clone() : nullptr;
    if (!tool) return nullptr;
    return static_cast<VyrIPGMExtrapolTool*>(
        VyrKroItfProtectedServices::QueryInterface(tool, IID_VyrIPGMExtrapolTool, VyrKroItfDeletesObject));
  }
  int SetShell(VyrBody* shell) override VYR_FORWARD_TO(VyrExtrapolTool, SetShell(shell));
};
VYR_ITF_ADAPTER(VyrIPGMExtrapolTool, VyrExtrapolTool);

template <class Interface, class Implementation>
using VyrIPGMMorphantManifoldTrackerOpeForwards = VyrIPGMTopOperatorForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIPGMMorphantManifoldTrackerOpe, VyrGMMorphantManifoldTrackerOpe);

template <class Interface, class Implementation>
using VyrIPGMMorphantSelectFaceBasicOpeForwards = VyrIPGMTopOperatorForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIPGMMorphantSelectFaceBasicOpe, VyrGMMorphantSelectFaceBasicOpe);

template <class Interface, class Implementation>
using VyrIPGMRecomposeShellsForwards =
    VyrItfRecomposeShellsForwards<VyrIPGMTopOperatorForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIPGMRecomposeShells, VyrRecomposeShells);

template <class Interface, class Implementation>
class VyrIPGMSmartifyBodyForwards : public VyrIPGMTopOperatorForwards<Interface, Implementation> {
public:
  using VyrIPGMTopOperatorForwards<Interface, Implementation>::VyrIPGMTopOperatorForwards;
  unsigned char CheckAfterRun(VyrListValVyrUnicodeString& faults, VyrListValVyrUnicodeString& shared) override
      VYR_FORWARD_TO(VyrSmartifyBody, CheckAfterRun(faults, shared));
};
VYR_ITF_ADAPTER(VyrIPGMSmartifyBody, VyrSmartifyBody);

template <class Interface, class Implementation>
using VyrIPGMTopClashOperatorForwards =
    VyrItfTopClashOperatorForwards<VyrIPGMTopOperatorForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIPGMTopClashOperator, VyrTopClashOperator);

template <class Interface, class Implementation>
using VyrIPGMTopCompatibleForwards = VyrIPGMTopMultiResultForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIPGMTopCompatible, VyrTopCompatible);

template <class Interface, class Implementation>
using VyrIPGMTopGeoSimplifyForwards = VyrIPGMTopOperatorForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIPGMTopGeoSimplify, VyrTopGeoSimplify);

template <class Interface, class Implementation>
using VyrIPGMTopPositionPtFaceOperatorForwards =
    VyrItfTopPositionPtFaceOperatorForwards<VyrIPGMTopOperatorForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIPGMTopPositionPtFaceOperator, VyrTopPositionPtFaceOperator);

template <class Interface, class Implementation>
using VyrIPGMTopSewSkinForwards = VyrItfTopSewSkinForwards<VyrIPGMTopOperatorForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIPGMTopSewSkin, VyrTopSewSkin);

template <class Interface, class Implementation>
using VyrIPGMTopSplitShellByWiresForwards = VyrIPGMTopOperatorForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIPGMTopSplitShellByWires, VyrTopSplitShellByWires);

template <class Interface, class Implementation>
class VyrIPGMTopVoBOperatorForwards : public VyrIPGMTopOperatorForwards<Interface, Implementation> {
public:
  using VyrIPGMTopOperatorForwards<Interface, Implementation>::VyrIPGMTopOperatorForwards;
  void SetCellsToCheck(VyrListPtrVyrCell* cells) override VYR_FORWARD_TO(VyrTopVoBOperator, SetCellsToCheck(cells));
  void SetPreviousValidBody(VyrBody* body) override VYR_FORWARD_TO(VyrTopVoBOperator, SetPreviousValidBody(body));
  void GetFaultyCells(VyrListPtrVyrCell* cells) override VYR_FORWARD_TO(VyrTopVoBOperator, GetFaultyCells(cells));
  bool IsSound() override VYR_FORWARD_TO(VyrTopVoBOperator, IsSound());
};
VYR_ITF_ADAPTER(VyrIPGMTopVoBOperator, VyrTopVoBOperator);
