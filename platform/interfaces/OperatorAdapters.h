/*
 * Joins the operator interfaces to the classes that do the work by stacking template layers.
 * VyrKroItfAdapter is the innermost, bound to one interface and one implementation type; the
 * layers around it override groups of interface methods and pass the calls on to the
 * implementation. Both types are handed down through the aliases, so the same layers serve a base
 * interface and those derived from it. Layers that fit both families are written once over a free
 * Base, and the protected family adds its own.
 */
#pragma once
#include "OperatorInterfaces.h"
#include "VyrAdvancedOperator.h"
#include "VyrDistanceTool.h"
#include "VyrKroItfAdapter.h"
#include "VyrPersistentOperator.h"
#include "VyrTopMultiResult.h"

// Adapters of the interfaces that others extend, with the forwarders for all of them. A template that adds nothing to
// its parent's is an alias of it.

// ---- Public family

template <class Interface, class Implementation>
using VyrIKroVirtualForwards = VyrKroItfAdapter<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIKroVirtual, VyrKroVirtual);

// What the interfaces of topological operators in both families have in common.
template <class Base>
class VyrItfTopOperatorForwards : public Base {
public:
  using Base::Base;
  // Both forms of GetResult are overridden in this one class; overriding just one would hide the
  // other from calls made on the adapter type. The override keyword ties these signatures to both
  // families, so a change in VyrIKroTopOperator has to be made in VyrIPGMTopOperator and here too.
  VyrBody* GetResult(VyrKroJournalList* journal) override VYR_FORWARD_TO(VyrTopOperator, GetResult(journal));
  VyrBody* GetResult() override VYR_FORWARD_TO(VyrTopOperator, GetResult());
  void SetFreezeMode(VyrBodyFreezeMode mode) override VYR_FORWARD_TO(VyrTopOperator, SetFreezeMode(mode));
  VyrBodyFreezeMode GetFreezeMode() const override VYR_FORWARD_TO(VyrTopOperator, GetFreezeMode());
  VyrKroJournalList* GetJournal() override VYR_FORWARD_TO(VyrTopOperator, GetJournal());
  void GetInputObjectsForJournal(unsigned char& status, VyrListPtrVyrIKroObject& objects, VyrTopCheckJournalType type,
                                 unsigned int flags) override
      VYR_FORWARD_TO(VyrTopOperator, GetInputObjectsForJournal(status, objects, type, flags));
  void SetFailsafeMode(bool on) override VYR_FORWARD_TO(VyrTopOperator, SetFailsafeMode(on));
  bool GetFailsafeMode() override VYR_FORWARD_TO(VyrTopOperator, GetFailsafeMode());
  void GetFailsafeDiagnosis(VyrListPtrVyrKroDiagnosis& diagnoses) override
      VYR_FORWARD_TO(VyrTopOperator, GetFailsafeDiagnosis(diagnoses));
};

// The calls that VyrIKroTopOperator and VyrIPGMGeoOperator declare alike. They go to
// VyrKroOperator and not to VyrTopOperator, so the layer also serves an implementation that is not
// topological.
template <class Base>
class VyrItfOperatorForwards : public Base {
public:
  using Base::Base;
  int Run() override VYR_FORWARD_TO(VyrKroOperator, Run());
  VyrGeoFactory* GetFactory() const override VYR_FORWARD_TO(VyrKroOperator, GetFactory());
  const std::string* GetOperatorId() override VYR_FORWARD_TO(VyrKroOperator, GetOperatorId());
  void SetOperatorId(std::string id) override VYR_FORWARD_TO(VyrKroOperator, SetOperatorId(id));
};

// Goes around the topological layer of either family. It keeps no position itself: the steps act
// on the VyrTopMultiResult object, so two adapters of one operator would move the same position.
template <class Base>
class VyrItfMultiResultForwards : public Base {
public:
  using Base::Base;
  int GetNumberOfResults() const override VYR_FORWARD_TO(VyrTopMultiResult, GetNumberOfResults());
  void BeginningResult() override VYR_FORWARD_TO(VyrTopMultiResult, BeginningResult());
  bool NextResult() override VYR_FORWARD_TO(VyrTopMultiResult, NextResult());
};

// For operators with a freeze mode of their own, which is 1 or 0.
template <class Base, class Operator>
class VyrItfShortFreezeForwards : public Base {
public:
  using Base::Base;
  // A mode other than 1 is passed on as 0: with mode 2 the comparison is false and gives 0. The
  // comparison yields a bool, which fits a short without narrowing, so the braces accept it.
  void SetFreezeMode(VyrBodyFreezeMode mode) override VYR_FORWARD_TO(Operator, SetFreezeMode(short{mode == 1}));
  // Without an implementation the answer is mode 0. The numbers 0 and 1 pass through and others
  // are folded into one value, so a 3 from the operator reads as VyrBodyFreezeOther.
  VyrBodyFreezeMode GetFreezeMode() const override {
    Operator* const implementation = this->GetImplementation();
    const int mode = implementation ? implementation->GetFreezeMode() : 0;
    return mode == 0 || mode == 1 ? static_cast<VyrBodyFreezeMode>(mode) : VyrBodyFreezeOther;
  }
};

// From the inside out: the adapter, the operator calls, then the topological ones. The layers
// override methods that come from Interface, so Interface must be VyrIKroTopOperator or derive
// from it, or the override checks fail to compile.
template <class Interface, class Implementation>
using VyrIKroTopOperatorForwards =
    VyrItfTopOperatorForwards<VyrItfOperatorForwards<VyrKroItfAdapter<Interface, Implementation>>>;
VYR_ITF_ADAPTER(VyrIKroTopOperator, VyrTopOperator);

template <class Interface, class Implementation>
using VyrIKroDistanceToolForwards = VyrKroItfAdapter<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIKroDistanceTool, VyrDistanceTool);

// The interface adds no methods, so the parent's layers are enough. Interface is still handed
// down, so the adapter implements VyrIKroDRepOperator itself and not just its parent.
template <class Interface, class Implementation>
using VyrIKroDRepOperatorForwards = VyrIKroTopOperatorForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIKroDRepOperator, VyrDRepOperator);

template <class Interface, class Implementation>
using VyrIKroAdvancedOperatorForwards = VyrIKroDRepOperatorForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIKroAdvancedOperator, VyrAdvancedOperator);

// Resolves by way of the advanced and DRep aliases to VyrIKroTopOperatorForwards, so a forwarder
// added there reaches persistent operators with no edit here.
template <class Interface, class Implementation>
using VyrIKroPersistentOperatorForwards = VyrIKroAdvancedOperatorForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIKroPersistentOperator, VyrPersistentOperator);

template <class Interface, class Implementation>
using VyrIKroTopMultiResultForwards = VyrItfMultiResultForwards<VyrIKroTopOperatorForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIKroTopMultiResult, VyrTopMultiResult);

// ---- Protected family

template <class Interface, class Implementation>
using VyrIPGMVirtualForwards = VyrKroItfAdapter<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIPGMVirtual, VyrKroVirtual);

template <class Interface, class Implementation>
class VyrIPGMGeoOperatorForwards : public VyrItfOperatorForwards<VyrKroItfAdapter<Interface, Implementation>> {
public:
  using VyrItfOperatorForwards<VyrKroItfAdapter<Interface, Implementation>>::VyrItfOperatorForwards;
  void EnableInterrupt(unsigned char (*callback)(int, int)) override
      VYR_FORWARD_TO(VyrKroOperator, EnableInterrupt(callback));
  VyrSoftwareConfiguration* GetSoftwareConfiguration() const override
      VYR_FORWARD_TO(VyrKroOperator, GetSoftwareConfiguration());
  // Finds the topological interface of this same operator. Null comes back when there is no
  // implementation or when it is not topological. If Interface derives from VyrIPGMTopOperator and
  // the topological object is the implementation itself, the adapter returns itself. In the
  // remaining cases, such as a topological operator behind a plain VyrIPGMGeoOperator adapter,
  // VyrKronull is called and the answer is null.
  VyrIPGMTopOperator* IsTopological() override {
    Implementation* const implementation = this->GetImplementation();
    const VyrTopOperator* const topological = implementation ? implementation->IsTopological() : nullptr;
    if (!topological) return nullptr;
    // Decided at compile time because returning this as a VyrIPGMTopOperator pointer is valid only
    // if Interface derives from that type; with an ordinary if, the adapter for VyrIPGMGeoOperator
    // would not compile.
    if constexpr (std::is_base_of_v<VyrIPGMTopOperator, Interface>) {
      // Both sides are compared as VyrKroOperator pointers, so an offset between base and derived
      // parts cannot make one object look like two.
      if (static_cast<const VyrKroOperator*>(topological) == implementation) return this;
    }
    VyrKronull();
    return nullptr;
  }
  void DefineFactory(VyrGeoFactory* factory) override VYR_FORWARD_TO(VyrKroOperator, DefineFactory(factory));
  unsigned int GetSessionIdentifier() override VYR_FORWARD_TO(VyrKroOperator, GetSessionIdentifier());
  void SetWarningMode(VyrKroWarning mode) override VYR_FORWARD_TO(VyrKroOperator, SetWarningMode(mode));
  VyrKroWarning GetWarningMode() const override VYR_FORWARD_TO(VyrKroOperator, GetWarningMode());
  void GetResultStatus(short& first, short& second) const override
      VYR_FORWARD_TO(VyrKroOperator, GetResultStatus(first, second));
  void SetResultStatus(short first, short second) override
      VYR_FORWARD_TO(VyrKroOperator, SetResultStatus(first, second));
  short GetNumberOfReplay() override VYR_FORWARD_TO(VyrKroOperator, GetNumberOfReplay());
  // An extension that exists is returned whatever required says. If there is none, required false
  // gives null and required true calls RequireExtensible. Without an implementation the result is
  // null even when required is true, so a caller cannot count on getting an extension.
  VyrExtGeoOperator* GetExtensible(bool required) const override {
    VyrKroOperator* const implementation = this->GetImplementation();
    if (!implementation) return nullptr;
    VyrExtGeoOperator* const extension = implementation->GetExtensible();
    return extension || !required ? extension : implementation->RequireExtensible();
  }
  long DumpObjects(unsigned int what, VyrechAttribute* attribute, VyrechSet* set) override
      VYR_FORWARD_TO(VyrKroOperator, DumpObjects(what, attribute, set));
};
VYR_ITF_ADAPTER(VyrIPGMGeoOperator, VyrKroOperator);

template <class Interface, class Implementation>
class VyrIPGMTopOperatorForwards
    : public VyrItfTopOperatorForwards<VyrIPGMGeoOperatorForwards<Interface, Implementation>> {
public:
  using VyrItfTopOperatorForwards<VyrIPGMGeoOperatorForwards<Interface, Implementation>>::VyrItfTopOperatorForwards;
  bool HasConsistentResult(int& count, VyrError**& errors) const override
      VYR_FORWARD_TO(VyrTopOperator, HasConsistentResult(count, errors));
  // Without an implementation data stays as the caller passed it, with no sign that nothing was
  // written. The pointer is to a const object, so GetTopData of VyrTopOperator must be callable on
  // one.
  void GetTopData(VyrTopData& data) const override {
    const VyrTopOperator* const implementation = this->GetImplementation();
    if (implementation) implementation->GetTopData(data);
  }
  void SetSoftwareConfiguration(VyrSoftwareConfiguration* configuration) override
      VYR_FORWARD_TO(VyrTopOperator, SetSoftwareConfiguration(configuration));
  VyrTopOpInError* GetWarning() override VYR_FORWARD_TO(VyrTopOperator, GetWarning());
  void AppendWarning(VyrKroDiagnosis* diagnosis) override VYR_FORWARD_TO(VyrTopOperator, AppendWarning(diagnosis));
  void RemoveAllWarning() override VYR_FORWARD_TO(VyrTopOperator, RemoveAllWarning());
  int BasicCheckJournal(int level, VyrKroOutput* out) override
      VYR_FORWARD_TO(VyrTopOperator, BasicCheckJournal(level, out));
  bool GivesBodyAsResult() const override VYR_FORWARD_TO(VyrTopOperator, GivesBodyAsResult());
  bool GivesValidJournalAsResult(VyrKroJournalList** journal) const override
      VYR_FORWARD_TO(VyrTopOperator, GivesValidJournalAsResult(journal));
  // Follows the rules of GetExtensible, and a null stays null. The static_cast checks nothing at
  // run time: the extension of a topological operator must really be a VyrExtTopOperator, or using
  // the result is undefined.
  VyrExtTopOperator* GetTopExtensible(bool required) const override {
    return static_cast<VyrExtTopOperator*>(this->GetExtensible(required));
  }
  void CreateManifolds(VyrListPtrVyrBody& inputs, VyrBody* result, VyrKroJournalList* journal,
                       VyrKroJournalList* secondJournal) override
      VYR_FORWARD_TO(VyrTopOperator, CreateManifolds(inputs, result, journal, secondJournal));
  long AppendDeclarativeManifoldAgent(VyrDeclarativeManifoldAgent*& agent) override
      VYR_FORWARD_TO(VyrTopOperator, AppendDeclarativeManifoldAgent(agent));
  VyrBody* GetLiveResult(VyrKroJournalList* journal) override VYR_FORWARD_TO(VyrTopOperator, GetLiveResult(journal));
  VyrBody* GetLiveResult() override VYR_FORWARD_TO(VyrTopOperator, GetLiveResult());
  VyrContextForFastRun* GetContextForFastRun(bool create) override
      VYR_FORWARD_TO(VyrTopOperator, GetContextForFastRun(create));
  void EnableCellTracker(bool on) override VYR_FORWARD_TO(VyrTopOperator, EnableCellTracker(on));
  bool IsCellTrackerEnable() override VYR_FORWARD_TO(VyrTopOperator, IsCellTrackerEnable());
  VyrKroCellTracker* CreateCellTracker() override VYR_FORWARD_TO(VyrTopOperator, CreateCellTracker());
  void SetVoBTool(VyrKroVoBTool* tool) override VYR_FORWARD_TO(VyrTopOperator, SetVoBTool(tool));
  void GetVoBResults(VyrListPtrVyrKroVoBResult& results, bool option, unsigned char& status) override
      VYR_FORWARD_TO(VyrTopOperator, GetVoBResults(results, option, status));
  void SetDRepBehavior(VyrPGMDRepBehavior* behavior) override VYR_FORWARD_TO(VyrTopOperator, SetDRepBehavior(behavior));
  void ReadInputBodies(VyrListPtrVyrBody& first, VyrListPtrVyrBody& second) override
      VYR_FORWARD_TO(VyrTopOperator, ReadInputBodies(first, second));
};
VYR_ITF_ADAPTER(VyrIPGMTopOperator, VyrTopOperator);

// Built directly on the adapter, without the operator layers, since a distance tool is no operator
// and has no Run or result to forward.
template <class Interface, class Implementation>
class VyrIPGMDistanceToolForwards : public VyrKroItfAdapter<Interface, Implementation> {
public:
  using VyrKroItfAdapter<Interface, Implementation>::VyrKroItfAdapter;
  short GetType() const override VYR_FORWARD_TO(VyrDistanceTool, GetType());
  VyrCompositeLaw* GetCompositeLaw() override VYR_FORWARD_TO(VyrDistanceTool, GetCompositeLaw());
  VyrCompositeLaw* GetLaw() override VYR_FORWARD_TO(VyrDistanceTool, GetLaw());
  short GetSide() override VYR_FORWARD_TO(VyrDistanceTool, GetSide());
  void SetSide(short side) override VYR_FORWARD_TO(VyrDistanceTool, SetSide(side));
};
VYR_ITF_ADAPTER(VyrIPGMDistanceTool, VyrDistanceTool);

// Both protected distance-tool interfaces have VyrDistanceTool behind them, so the enhanced one
// differs in its type and identifier, not in what its calls reach.
template <class Interface, class Implementation>
using VyrIPGMEnhancedDistanceToolForwards = VyrIPGMDistanceToolForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIPGMEnhancedDistanceTool, VyrDistanceTool);

template <class Interface, class Implementation>
using VyrIPGMDRepOperatorForwards = VyrIPGMTopOperatorForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIPGMDRepOperator, VyrDRepOperator);

template <class Interface, class Implementation>
using VyrIPGMAdvancedOperatorForwards = VyrIPGMDRepOperatorForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIPGMAdvancedOperator, VyrAdvancedOperator);

// Ends at VyrIPGMTopOperatorForwards with Interface unchanged. IsTopological therefore tests the
// most derived interface, finds that it extends VyrIPGMTopOperator, and can return this adapter.
template <class Interface, class Implementation>
using VyrIPGMPersistentOperatorForwards = VyrIPGMAdvancedOperatorForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIPGMPersistentOperator, VyrPersistentOperator);

template <class Interface, class Implementation>
using VyrIPGMTopMultiResultForwards = VyrItfMultiResultForwards<VyrIPGMTopOperatorForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIPGMTopMultiResult, VyrTopMultiResult);
