/*
 * Offers shell recomposition, clash tests, point positions, sewing, wire extrapolation and body
 * checks through abstract types only. Many operators appear twice, as a public VyrIKro interface
 * and a protected VyrIPGM one with the same operations; the twins are separate types, so a change
 * to one has to be repeated in the other by hand. The journal checker stands apart: it derives
 * from VyrIKroVirtual and offers just its own two operations. Several types are empty and serve to
 * name an operator and carry its id, while running and reading it go through the base.
 */
#pragma once
#include "OperatorInterfaces.h"
#include "VyrString.h"

// Interfaces of the topological operators that the platform itself brings. An operation does what the one of the same
// name does on the object behind it.

using JuxTopCheckForPartType = VyrTopCheckJournalType;

// ---- Public family

class VyrIKroRecomposeShells : public VyrIKroTopOperator {
public:
  // Faces or shells can be named, and the list type picks the overload. The lists are non-const
  // references, so the caller passes a named list and should not count on it being protected from
  // change.
  virtual void SetShellsToKeep(VyrListPtrVyrFace& faces) = 0;
  virtual void SetShellsToKeep(VyrListPtrVyrShell& shells) = 0;
  virtual void SetShellsToRemove(VyrListPtrVyrFace& faces) = 0;
  virtual void SetShellsToRemove(VyrListPtrVyrShell& shells) = 0;
  virtual void SetCellsToKeep(VyrListPtrVyrCell& cells) = 0;
  virtual void SetCellsToRemove(VyrListPtrVyrCell& cells) = 0;
  virtual void RemoveInternalShells() = 0;
  // The pair comes back through the two pointer references and the int separately. The operation
  // is const, so it can be asked through a pointer to const.
  virtual int GetConflictingShells(VyrShell*& first, VyrShell*& second) const = 0;
};
inline constexpr GUID IID_VyrIKroRecomposeShells("VyrIKroRecomposeShells");

// No operator: it has none of their services.
class VyrIKroTopJuxCompliantJournalChecker : public VyrIKroVirtual {
public:
  // The type is an alias of VyrTopCheckJournalType, so values of either name pass without a cast.
  // JuxCheck takes no body, so bodies have to be added, one per call, before it.
  virtual int JuxAddInputBody(VyrBody* body, JuxTopCheckForPartType type) = 0;
  virtual int JuxCheck() = 0;
};
inline constexpr GUID IID_VyrIKroTopJuxCompliantJournalChecker("VyrIKroTopJuxCompliantJournalChecker");

class VyrIKroTopClashOperator : public VyrIKroTopOperator {
public:
  virtual void SetQuickAnswer(bool on) = 0;
  virtual void SetOption(bool on) = 0;
  virtual bool IsClashing() = 0;
};
inline constexpr GUID IID_VyrIKroTopClashOperator("VyrIKroTopClashOperator");

class VyrIKroTopCompatible : public VyrIKroTopMultiResult {};
inline constexpr GUID IID_VyrIKroTopCompatible("VyrIKroTopCompatible");

class VyrIKroTopPositionPtFaceOperator : public VyrIKroTopOperator {
public:
  // The pointer carries no length, so count must not exceed the number of parameters behind it.
  virtual void SetPoints(int count, VyrSurParam* params) = 0;
  virtual void SetTolerance(double tolerance) = 0;
  virtual int GetNbPositions() = 0;
  // Gives a bare pointer to const shorts: the number to read comes from GetNbPositions, and the
  // values cannot be written through it.
  virtual const short* GetPositions() = 0;
};
inline constexpr GUID IID_VyrIKroTopPositionPtFaceOperator("VyrIKroTopPositionPtFaceOperator");

class VyrIKroTopSewSkin : public VyrIKroTopOperator {
public:
  virtual void SetTolerance(double tolerance) = 0;
};
inline constexpr GUID IID_VyrIKroTopSewSkin("VyrIKroTopSewSkin");

// ---- Protected family

class VyrIPGMExtrapolTool : public VyrIPGMTopOperator {
public:
  // The journal is handed over with this call, and the answer is the body itself rather than
  // something fetched later with GetResult.
  virtual VyrBody* ExtrapolateWires(VyrBody* wires, VyrKroJournalList* journal, int mode) = 0;
  // Gives the shell twice, as the return value and through the reference, so a pointer variable is
  // needed even when only the return value is used.
  virtual VyrBody* GetShell(VyrBody*& shell) = 0;
  // A new interface, which owns the new tool.
  virtual VyrIPGMExtrapolTool* Clone() = 0;
  virtual int SetShell(VyrBody* shell) = 0;
};
inline constexpr GUID IID_VyrIPGMExtrapolTool("VyrIPGMExtrapolTool");

class VyrIPGMMorphantManifoldTrackerOpe : public VyrIPGMTopOperator {};
inline constexpr GUID IID_VyrIPGMMorphantManifoldTrackerOpe("VyrIPGMMorphantManifoldTrackerOpe");

class VyrIPGMMorphantSelectFaceBasicOpe : public VyrIPGMAdvancedOperator {};
inline constexpr GUID IID_VyrIPGMMorphantSelectFaceBasicOpe("VyrIPGMMorphantSelectFaceBasicOpe");

// Repeats the operations of VyrIKroRecomposeShells with the same signatures. Neither type derives
// from the other, so code written for one does not accept the other.
class VyrIPGMRecomposeShells : public VyrIPGMTopOperator {
public:
  virtual void SetShellsToKeep(VyrListPtrVyrFace& faces) = 0;
  virtual void SetShellsToKeep(VyrListPtrVyrShell& shells) = 0;
  virtual void SetShellsToRemove(VyrListPtrVyrFace& faces) = 0;
  virtual void SetShellsToRemove(VyrListPtrVyrShell& shells) = 0;
  virtual void SetCellsToKeep(VyrListPtrVyrCell& cells) = 0;
  virtual void SetCellsToRemove(VyrListPtrVyrCell& cells) = 0;
  virtual void RemoveInternalShells() = 0;
  virtual int GetConflictingShells(VyrShell*& first, VyrShell*& second) const = 0;
};
inline constexpr GUID IID_VyrIPGMRecomposeShells("VyrIPGMRecomposeShells");

class VyrIPGMSmartifyBody : public VyrIPGMTopOperator {
public:
  // Two lists of the same type are filled, faults first and shared second; the compiler cannot
  // notice them being swapped.
  virtual unsigned char CheckAfterRun(VyrListValVyrUnicodeString& faults, VyrListValVyrUnicodeString& shared) = 0;
};
inline constexpr GUID IID_VyrIPGMSmartifyBody("VyrIPGMSmartifyBody");

class VyrIPGMTopClashOperator : public VyrIPGMTopOperator {
public:
  virtual void SetQuickAnswer(bool on) = 0;
  virtual void SetOption(bool on) = 0;
  virtual bool IsClashing() = 0;
};
inline constexpr GUID IID_VyrIPGMTopClashOperator("VyrIPGMTopClashOperator");

class VyrIPGMTopCompatible : public VyrIPGMTopMultiResult {};
inline constexpr GUID IID_VyrIPGMTopCompatible("VyrIPGMTopCompatible");

class VyrIPGMTopGeoSimplify : public VyrIPGMTopOperator {};
inline constexpr GUID IID_VyrIPGMTopGeoSimplify("VyrIPGMTopGeoSimplify");

class VyrIPGMTopPositionPtFaceOperator : public VyrIPGMTopOperator {
public:
  virtual void SetPoints(int count, VyrSurParam* params) = 0;
  virtual void SetTolerance(double tolerance) = 0;
  virtual int GetNbPositions() = 0;
  virtual const short* GetPositions() = 0;
};
inline constexpr GUID IID_VyrIPGMTopPositionPtFaceOperator("VyrIPGMTopPositionPtFaceOperator");

class VyrIPGMTopSewSkin : public VyrIPGMTopOperator {
public:
  virtual void SetTolerance(double tolerance) = 0;
};
inline constexpr GUID IID_VyrIPGMTopSewSkin("VyrIPGMTopSewSkin");

class VyrIPGMTopSplitShellByWires : public VyrIPGMTopOperator {};
inline constexpr GUID IID_VyrIPGMTopSplitShellByWires("VyrIPGMTopSplitShellByWires");

class VyrIPGMTopVoBOperator : public VyrIPGMTopOperator {
public:
  // Has the same parameter type as GetFaultyCells but the opposite direction: here the list is
  // input, there it receives cells. Use separate lists if the input is still needed.
  virtual void SetCellsToCheck(VyrListPtrVyrCell* cells) = 0;
  virtual void SetPreviousValidBody(VyrBody* body) = 0;
  virtual void GetFaultyCells(VyrListPtrVyrCell* cells) = 0;
  virtual bool IsSound() = 0;
};
inline constexpr GUID IID_VyrIPGMTopVoBOperator("VyrIPGMTopVoBOperator");
