/*
 * Sets out the base contracts for running operators, reading their results and journals, and
 * handling distance tools. The two families share the root VyrKroVirtualItf but do not derive from
 * each other, so a pointer of one does not convert to the other. The public family puts running
 * and results into one interface, while the protected one splits them, with VyrIPGMTopOperator
 * extending VyrIPGMGeoOperator. A client configures an operator, calls Run and then takes the
 * result.
 */
#pragma once
#include <string>

#include "VyrKroVirtualItf.h"

// Interfaces that stand on all operators and distance tools, and that those of single operators extend. There are two
// families: public ones, whose names begin with VyrIKro, and protected ones with VyrIPGM.

enum VyrBodyFreezeMode : int;
enum VyrTopCheckJournalType : int;
enum VyrKroWarning : int;
class VyrError;
// Declared ahead because IsTopological of VyrIPGMGeoOperator returns a pointer to this interface,
// which derives from that one and can be defined only after it.
class VyrIPGMTopOperator;
class VyrTopOpInError;

class VyrIKroVirtual : public VyrKroVirtualItf {};
inline constexpr GUID IID_VyrIKroVirtual("VyrIKroVirtual");

class VyrIKroTopOperator : public VyrIKroVirtual {
public:
  // The signatures from here to SetOperatorId match those that open VyrIPGMGeoOperator, const
  // included, since one forwarding template overrides both; a change on one side alone breaks the
  // adapters of the other.
  virtual int Run() = 0;
  virtual VyrGeoFactory* GetFactory() const = 0;
  virtual const std::string* GetOperatorId() = 0;
  virtual void SetOperatorId(std::string id) = 0;
  // The result is the caller's and outlives the operator.
  virtual VyrBody* GetResult(VyrKroJournalList* journal) = 0;
  virtual VyrBody* GetResult() = 0;
  virtual void SetFreezeMode(VyrBodyFreezeMode mode) = 0;
  virtual VyrBodyFreezeMode GetFreezeMode() const = 0;
  virtual VyrKroJournalList* GetJournal() = 0;
  virtual void GetInputObjectsForJournal(unsigned char& status, VyrListPtrVyrIKroObject& objects,
                                         VyrTopCheckJournalType type, unsigned int flags) = 0;
  virtual void SetFailsafeMode(bool on) = 0;
  virtual bool GetFailsafeMode() = 0;
  virtual void GetFailsafeDiagnosis(VyrListPtrVyrKroDiagnosis& diagnoses) = 0;
};
inline constexpr GUID IID_VyrIKroTopOperator("VyrIKroTopOperator");

// Declares no operations: the type, the laws and the side are reached through VyrIPGMDistanceTool.
class VyrIKroDistanceTool : public VyrIKroVirtual {};
inline constexpr GUID IID_VyrIKroDistanceTool("VyrIKroDistanceTool");

class VyrIPGMVirtual : public VyrKroVirtualItf {};
inline constexpr GUID IID_VyrIPGMVirtual("VyrIPGMVirtual");

// Covers operators that need not be topological; body results, journals and freeze modes come with
// VyrIPGMTopOperator.
class VyrIPGMGeoOperator : public VyrIPGMVirtual {
public:
  virtual int Run() = 0;
  virtual VyrGeoFactory* GetFactory() const = 0;
  virtual const std::string* GetOperatorId() = 0;
  virtual void SetOperatorId(std::string id) = 0;
  // The callback is a plain function pointer, so a lambda fits only if it captures nothing. Its
  // input is the two ints, and state of its own must live elsewhere.
  virtual void EnableInterrupt(unsigned char (*callback)(int, int)) = 0;
  virtual VyrSoftwareConfiguration* GetSoftwareConfiguration() const = 0;
  // This interface when the operator is topological, else null.
  virtual VyrIPGMTopOperator* IsTopological() = 0;
  virtual void DefineFactory(VyrGeoFactory* factory) = 0;
  virtual unsigned int GetSessionIdentifier() = 0;
  virtual void SetWarningMode(VyrKroWarning mode) = 0;
  virtual VyrKroWarning GetWarningMode() const = 0;
  virtual void GetResultStatus(short& first, short& second) const = 0;
  virtual void SetResultStatus(short first, short second) = 0;
  virtual short GetNumberOfReplay() = 0;
  // The operator's extension; a missing one is made when it is required.
  virtual VyrExtGeoOperator* GetExtensible(bool required) const = 0;
  virtual long DumpObjects(unsigned int what, VyrechAttribute* attribute, VyrechSet* set) = 0;
};
inline constexpr GUID IID_VyrIPGMGeoOperator("VyrIPGMGeoOperator");

// The result, freeze, journal and failsafe calls repeat those of VyrIKroTopOperator with the same
// signatures, because one forwarding template overrides both sets. Keep them alike, const
// included.
class VyrIPGMTopOperator : public VyrIPGMGeoOperator {
public:
  virtual VyrBody* GetResult(VyrKroJournalList* journal) = 0;
  virtual VyrBody* GetResult() = 0;
  virtual void SetFreezeMode(VyrBodyFreezeMode mode) = 0;
  virtual VyrBodyFreezeMode GetFreezeMode() const = 0;
  virtual VyrKroJournalList* GetJournal() = 0;
  virtual void GetInputObjectsForJournal(unsigned char& status, VyrListPtrVyrIKroObject& objects,
                                         VyrTopCheckJournalType type, unsigned int flags) = 0;
  // One call gives three answers: the bool, count and the pointer errors. The const covers the
  // operator, not the arguments, which the call can write.
  virtual bool HasConsistentResult(int& count, VyrError**& errors) const = 0;
  virtual void GetTopData(VyrTopData& data) const = 0;
  virtual void SetSoftwareConfiguration(VyrSoftwareConfiguration* configuration) = 0;
  virtual VyrTopOpInError* GetWarning() = 0;
  virtual void AppendWarning(VyrKroDiagnosis* diagnosis) = 0;
  virtual void RemoveAllWarning() = 0;
  virtual int BasicCheckJournal(int level, VyrKroOutput* out) = 0;
  virtual bool GivesBodyAsResult() const = 0;
  virtual bool GivesValidJournalAsResult(VyrKroJournalList** journal) const = 0;
  // The adapters answer this through GetExtensible, so required has the same meaning in both
  // calls.
  virtual VyrExtTopOperator* GetTopExtensible(bool required) const = 0;
  virtual void CreateManifolds(VyrListPtrVyrBody& inputs, VyrBody* result, VyrKroJournalList* journal,
                               VyrKroJournalList* secondJournal) = 0;
  // The parameter is a reference to a pointer, so the call can change which object the caller's
  // variable points to.
  virtual long AppendDeclarativeManifoldAgent(VyrDeclarativeManifoldAgent*& agent) = 0;
  virtual VyrBody* GetLiveResult(VyrKroJournalList* journal) = 0;
  virtual VyrBody* GetLiveResult() = 0;
  virtual VyrContextForFastRun* GetContextForFastRun(bool create) = 0;
  virtual void EnableCellTracker(bool on) = 0;
  virtual bool IsCellTrackerEnable() = 0;
  virtual VyrKroCellTracker* CreateCellTracker() = 0;
  virtual void SetVoBTool(VyrKroVoBTool* tool) = 0;
  virtual void GetVoBResults(VyrListPtrVyrKroVoBResult& results, bool option, unsigned char& status) = 0;
  virtual void SetDRepBehavior(VyrPGMDRepBehavior* behavior) = 0;
  virtual void SetFailsafeMode(bool on) = 0;
  virtual bool GetFailsafeMode() = 0;
  virtual void GetFailsafeDiagnosis(VyrListPtrVyrKroDiagnosis& diagnoses) = 0;
  virtual void ReadInputBodies(VyrListPtrVyrBody& first, VyrListPtrVyrBody& second) = 0;
};
inline constexpr GUID IID_VyrIPGMTopOperator("VyrIPGMTopOperator");

class VyrIPGMDistanceTool : public VyrIPGMVirtual {
public:
  virtual short GetType() const = 0;
  virtual VyrCompositeLaw* GetCompositeLaw() = 0;
  virtual VyrCompositeLaw* GetLaw() = 0;
  virtual short GetSide() = 0;
  virtual void SetSide(short side) = 0;
};
inline constexpr GUID IID_VyrIPGMDistanceTool("VyrIPGMDistanceTool");

// Adds no operation to VyrIPGMDistanceTool; a type and an identifier of its own let a client tell
// it from its parent.
class VyrIPGMEnhancedDistanceTool : public VyrIPGMDistanceTool {};
inline constexpr GUID IID_VyrIPGMEnhancedDistanceTool("VyrIPGMEnhancedDistanceTool");

// ---- Services that several operators share

class VyrIKroDRepOperator : public VyrIKroTopOperator {};
inline constexpr GUID IID_VyrIKroDRepOperator("VyrIKroDRepOperator");

// DRep, advanced and persistent form a chain with no operations of their own. What counts is the
// derivation: a persistent operator's pointer converts to the levels above it without a cast.
class VyrIKroAdvancedOperator : public VyrIKroDRepOperator {};
inline constexpr GUID IID_VyrIKroAdvancedOperator("VyrIKroAdvancedOperator");

class VyrIKroPersistentOperator : public VyrIKroAdvancedOperator {};
inline constexpr GUID IID_VyrIKroPersistentOperator("VyrIKroPersistentOperator");

// No method takes an index, so the position among the results is kept behind the interface, set by
// BeginningResult and moved by NextResult, whose bool reports back to the caller's loop.
class VyrIKroTopMultiResult : public VyrIKroTopOperator {
public:
  virtual int GetNumberOfResults() const = 0;
  virtual void BeginningResult() = 0;
  virtual bool NextResult() = 0;
};
inline constexpr GUID IID_VyrIKroTopMultiResult("VyrIKroTopMultiResult");

class VyrIPGMDRepOperator : public VyrIPGMTopOperator {};
inline constexpr GUID IID_VyrIPGMDRepOperator("VyrIPGMDRepOperator");

class VyrIPGMAdvancedOperator : public VyrIPGMDRepOperator {};
inline constexpr GUID IID_VyrIPGMAdvancedOperator("VyrIPGMAdvancedOperator");

class VyrIPGMPersistentOperator : public VyrIPGMAdvancedOperator {};
inline constexpr GUID IID_VyrIPGMPersistentOperator("VyrIPGMPersistentOperator");

// Has the same calls with the same signatures as VyrIKroTopMultiResult, on which the shared
// multi-result forwarders rely; change the two together.
class VyrIPGMTopMultiResult : public VyrIPGMTopOperator {
public:
  virtual int GetNumberOfResults() const = 0;
  virtual void BeginningResult() = 0;
  virtual bool NextResult() = 0;
};
inline constexpr GUID IID_VyrIPGMTopMultiResult("VyrIPGMTopMultiResult");
