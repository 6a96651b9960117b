#pragma once
#include <optional>
#include <string>

#include "VyrContextForFastRun.h"
#include "VyrExtGeoOperator.h"
#include "VyrKroJournalList.h"
#include "VyrOperatorRecord.h"
#include "VyrTopData.h"

class VyrExtKroReplay;

// Kind of an operator's inputs, found from its declared bodies.
enum VyrTopInputDefinitionType : int {
  VyrTopInputUndefined = 1,
  VyrTopInputExact = 2,
  VyrTopInputPolyhedral = 3,
  VyrTopInputMixed = 4
};

// Parameters of the filter that forgives gaps of the inputs.
class VyrAnomalyParameters {
public:
  void Activate_ToleranceG0Parameter(int on) { toleranceG0IsActive_ = on; }
  void Set_ToleranceG0Parameter(double tolerance) { toleranceG0_ = tolerance; }
  int IsToleranceG0Active() const { return toleranceG0IsActive_; }
  double GetToleranceG0() const { return toleranceG0_; }

private:
  int toleranceG0IsActive_ = 0;
  double toleranceG0_ = 0.0;
};

// Implementation behind a public front, which owns it. It may be made first: it has a factory and data of its own, and
// keeps the result. Record hooks come in two families: the front calls those that end in Ext, and each of these calls
// the plain one of the same name unless it is overridden. An override calls the base form first, by its qualified name.
class VyrExtTopOperator : public VyrExtGeoOperator {
public:
  VYR_META_CLASS(VyrExtTopOperator, VyrExtGeoOperator)
  // The front may still be under construction: it is only noted here.
  explicit VyrExtTopOperator(VyrTopOperator* front = nullptr) : front_(front) {}
  ~VyrExtTopOperator() override;

  // From then on both share one record of modes, findings and inputs. Ownership does not change.
  void SetOperator(VyrTopOperator* front);
  VyrTopOperator* GetTopOperator() const { return front_; }

  // ---- Data. Factory and data are the front's until others are set.
  void SetFactory(VyrGeoFactory* factory) { factory_ = factory; }
  VyrGeoFactory* GetFactory() const;
  void SetTopData(const VyrTopData* data);
  VyrTopData* GetTopData();
  VyrSoftwareConfiguration* GetSoftwareConfiguration() const;
  void SetFreezeMode(int mode) { GetRecord().freezeMode = mode; }
  int GetFreezeMode() const { return GetRecord().freezeMode.value_or(1); }
  // Data with a journal of its own for one run, which the second call inserts into the caller's. Without a caller's
  // journal there is none.
  VyrTopData* CreateLocalTopData();
  void InsertLocalJournalInMasterJournal();
  bool IsJournalRequested() { return GetTopData()->IsJournalRequested(); }
  static void PropagateJournalMustBeCreatedByTopOperator(VyrTopData* from, VyrTopData* to);
  virtual bool IsSelfReportingActivated() { return false; }
  void SetFlags(unsigned int bits) { flags_ |= bits; }
  void ClearWarningBits() { flags_ = 0; }

  // ---- Run and result
  virtual int RunOperator();
  // For polyhedral and mixed inputs.
  virtual int RunPolyOperator();
  VyrTopInputDefinitionType GetInputsDefinitionType();
  virtual unsigned char Is_PolyInputs_Allowed() { return 1; }
  virtual unsigned char Is_MixedPolyExactInputs_Allowed() { return 1; }
  // Frozen by the front's mode and handed over; null when the run gave none.
  virtual VyrBody* GetResult();
  virtual VyrBody* GetResult(VyrKroJournalList* journal);
  // Null forgets the body: a removed one must not stay here.
  void SetResult(VyrBody* body) { result_ = body; }
  void AppendWarning(VyrKroDiagnosis* warning);
  void AppendFailsafeDiagnosis(VyrKroDiagnosis* diagnosis);
  unsigned char GetFailsafeMode() const;
  void SetBodyForOverModelSizeAdvancedCheck(VyrBody* body) { bodyForSizeCheck_ = body; }
  VyrBody* GetBodyForOverModelSizeAdvancedCheck() const { return bodyForSizeCheck_; }
  // Warns when a result is larger than the model. No body, no check.
  void AdvancedCheckAndAppendWarning(int mode, VyrBody* body);
  void SetParentProgressBar(VyrKroProgressBar* bar, double low = 0.0, double high = 100.0);
  VyrKroProgressBar* GetProgressBar() const;
  virtual void GetParametersForDynFilteringOfAnomalies(VyrAnomalyParameters*) {}

  // ---- Inputs: one common list with the front.
  void AddInputBody(VyrBody* body, int type);
  void AddInputObject(VyrGeometry* object, int type);
  void AddInputObjects(const VyrListPtrVyrGeometry& objects, int type);
  virtual void ReadInputBodies(VyrListPtrVyrBody& first, VyrListPtrVyrBody& second);
  virtual void RequireDefinitionOfInputAndOutputObjects() {}
  void CleanDefinedInputAndOutputForMultiRun();
  void SetFullyDefinedForInputAndOutputObjects(bool on) { GetRecord().inputsAreDeclared = on; }
  // Clears and declares anew, before a record.
  void Redefinition();
  // For a reloaded operator without recorded objects.
  void SetNoInputObjects();

  // ---- Records and checks. The base forms do what all operators share.
  virtual const std::string* GetOperatorId() { return &GetRecord().operatorId; }
  void SetOperatorId(const char* id) { GetRecord().operatorId = id ? id : ""; }
  virtual VyrExtKroReplay* IsRecordable(short& major, short& minor);
  virtual void WriteInput(VyrKroStream& stream);
  virtual void Dump(VyrKroOutput& out);
  virtual void DumpOutput(VyrKroOutput& out);
  virtual void WriteOutput(VyrKroStream& stream);
  virtual int CheckOutput(VyrKroOutput& out);
  virtual unsigned char ValidateTopOutput(VyrTopCheckJournal* recorded, VyrKroOutput& out);

  virtual VyrExtKroReplay* IsRecordableExt(short& major, short& minor) { return IsRecordable(major, minor); }
  virtual void WriteInputExt(VyrKroStream& stream) { WriteInput(stream); }
  virtual void DumpExt(VyrKroOutput& out) { Dump(out); }
  virtual void DumpOutputExt(VyrKroOutput& out) { DumpOutput(out); }
  virtual void DumpOutputExt(VyrKroStream& recorded, VyrKroOutput& out, int version);
  virtual void WriteOutputExt(VyrKroStream& stream) { WriteOutput(stream); }
  virtual bool ValidateOutputExt(VyrKroStream& recorded, VyrKroOutput& out, int version);
  virtual void WriteTopOutputExt(VyrKroStream& stream);
  virtual VyrTopCheckJournal* ReadTopOutputExt(VyrKroStream& stream);
  virtual unsigned char ValidateTopOutputExt(VyrTopCheckJournal* recorded, VyrKroOutput& out) {
    return ValidateTopOutput(recorded, out);
  }
  virtual int CheckOutputExt(VyrKroOutput& out) { return CheckOutput(out); }
  // Scale of a replay, null in a normal run.
  VyrKroYrkScaleManager* GetKroYrkScaleManager() const { return GetRecord().scaleManager.get(); }

  // ---- Fast runs. The context is counted; the setter takes a reference of its own.
  virtual VyrContextForFastRun* GetContextForFastRun();
  virtual VyrContextForFastRun* GetOrCreateContextForFastRun() { return GetContextForFastRun(); }
  void SetContextForFastRun(VyrContextForFastRun* context);
  // 1 when the fast run has given the result; on any other answer the operator runs in full.
  virtual VyrFastRunStatus PrepareOrExecuteFastRun();

  // ---- For the adapters
  virtual bool IsVoBSupported() { return false; }
  virtual void AdaptVoBOptions() {}
  // Word of option bits, null when nobody asks for it.
  virtual unsigned int* GetVoBOptions() { return nullptr; }
  virtual void AddDeclarativeManifoldAgents(VyrCellManifoldsManager&, VyrListPtrVyrBody&, VyrListPtrVyrBody&, VyrBody*,
                                            VyrKroJournalList*) {}

protected:
  VyrBody* GetStoredResult() const { return result_; }
  // Takes over what a delegate has made. When it keeps the journal it takes the caller's reference and nulls the
  // pointer.
  virtual void TakeResult(VyrBody* body, VyrKroJournalList*& journal);

private:
  friend class VyrTopOperator;

  VyrTopOperator* front_ = nullptr;
  VyrGeoFactory* factory_ = nullptr;
  std::optional<VyrTopData> data_;
  VyrTopData localData_;
  VyrRef<VyrKroJournalList> localJournal_;
  unsigned int flags_ = 0;
  VyrBody* result_ = nullptr;
  VyrBody* bodyForSizeCheck_ = nullptr;
  VyrRef<VyrContextForFastRun> fastRun_;
};
