#pragma once
#include "VyrExtTopOperator.h"
#include "VyrGeometry.h"
#include "VyrKroOperator.h"
#include "VyrTopData.h"

enum VyrBodyFreezeMode : int { VyrBodyFreezeOff = 0, VyrBodyFreezeOn = 1, VyrBodyFreezeOther = 2 };
enum VyrTopCheckJournalType : int { VyrTopCheckJournalInputObject = 32, VyrTopCheckJournalInputBody = 33 };

// Base of the topological operators. Either a subclass does the work, or the extension that the operator owns. The
// result is frozen when it is handed over, unless the mode says otherwise; it is then the caller's and outlives the
// operator. One that nobody takes leaves the factory with the operator, or with its next run. It may be null where
// nothing came out, as for a projection that misses.
class VyrTopOperator : public VyrKroOperator {
public:
  VYR_META_CLASS(VyrTopOperator, VyrKroOperator)
  // Keeps its own copy of the data and owns the extension. Everything but the freeze mode may be null.
  VyrTopOperator(VyrGeoFactory* factory, const VyrTopData* data, int freezeMode = 1,
                 VyrExtTopOperator* extension = nullptr);
  VyrTopOperator(VyrGeoFactory* factory, VyrKroJournalList* journal, int freezeMode = 1,
                 VyrExtTopOperator* extension = nullptr);
  ~VyrTopOperator() override;

  VyrTopOperator* IsTopological() override { return this; }
  VyrExtTopOperator* GetExtensible() const;
  // Makes a plain extension when there is none.
  VyrExtTopOperator* RequireExtensible() override;

  // ---- Data
  bool GetTopData(VyrTopData& copy) const;
  VyrTopData* GetTopData() { return &data_; }
  void SetTopData(const VyrTopData& data) { data_ = data; }
  VyrSoftwareConfiguration* GetSoftwareConfiguration() const override { return data_.GetSoftwareConfiguration(); }
  virtual void SetSoftwareConfiguration(VyrSoftwareConfiguration* configuration);
  // Journal in which the operator reports; not owned, exchanged between steps.
  VyrKroJournalList* GetJournal() const { return data_.GetJournal(); }
  void SetJournal(VyrKroJournalList* journal) { data_.SetJournal(journal); }
  // 1 freezes the result when it is handed over, 0 leaves it open.
  void SetFreezeMode(int mode) { GetRecord().freezeMode = mode; }
  VyrBodyFreezeMode GetFreezeMode() const { return static_cast<VyrBodyFreezeMode>(GetRecord().freezeMode.value_or(1)); }

  // ---- Run and result
  int Run() override;
  // Takes the exact or the polyhedral way, by the kind of the declared inputs.
  int RunOperator() override;
  virtual int RunExactOperator();
  virtual int RunPolyOperator();
  virtual VyrBody* GetResult();
  // Also inserts the operator's journal into the given one, once, when it is another one.
  virtual VyrBody* GetResult(VyrKroJournalList* journal);
  // The body to hand out: null, an input or a working body. It is neither removed nor doubled.
  void SetResult(VyrBody* body);
  // For operators: a result that was made before the run, and one that goes to the caller in another way than through
  // the base forms of GetResult.
  void NoteMade(const VyrBody* result);
  void NoteTaken(const VyrBody* result) const;
  VyrBody* GetLiveResult() { return GetResult(); }
  VyrBody* GetLiveResult(VyrKroJournalList* journal) { return GetResult(journal); }
  virtual unsigned char GivesBodyAsResult() const { return 1; }
  virtual unsigned char GivesValidJournalAsResult(VyrKroJournalList** journal) const;
  virtual unsigned char HasConsistentResult(int& count, VyrError**& errors) const;
  // Removes the cells and the geometry that are newer than the marker, were made since the innermost open run began,
  // and have neither a user nor a reference. Bodies and laws stay. Answers how many went; does nothing outside a run.
  static int CleanNewerUnused(VyrBody* marker);

  // ---- Declared inputs. 33: the cells go into the result and its journal; 32: only consulted; 34: additional. Order
  // counts, and a null object keeps its place.
  void AddInputBody(VyrBody* body, int type);
  void AddInputObject(VyrGeometry* object, int type);
  void AddInputObjects(const VyrListPtrVyrGeometry& objects, int type);
  // An override declares its inputs and calls the base last.
  virtual void RequireDefinitionOfInputAndOutputObjects();
  void GetInputBodies(VyrListPtrVyrBody& bodies) const;
  // Kind 33 in the first list, 32 in the second.
  virtual void ReadInputBodies(VyrListPtrVyrBody& first, VyrListPtrVyrBody& second);
  // Inputs of one kind about which a journal must speak; status tells whether they could be had.
  virtual void GetInputObjectsForJournal(unsigned char& status, VyrListPtrVyrIKroObject& objects,
                                         VyrTopCheckJournalType type, unsigned int flags);
  // The next run declares and records afresh.
  void CleanDefinedInputAndOutputForMultiRun();
  bool IsFullyDefinedForInputAndOutputObjects() const { return GetRecord().inputsAreDeclared; }
  void SetFullyDefinedForInputAndOutputObjects(bool on) { GetRecord().inputsAreDeclared = on; }

  // ---- Records
  void WriteInput(VyrKroStream& stream) override;
  void WriteOutput(VyrKroStream& stream) override;
  bool ValidateOutput(VyrKroStream& recorded, VyrKroOutput& out, int version = 1) override;
  void Dump(VyrKroOutput& out) override;
  void DumpOutput(VyrKroOutput& out) override;
  void DumpOutput(VyrKroStream& recorded, VyrKroOutput& out, int version) override;
  // Reads the generic part of a record. Kind 33 comes in the first list, 32 in the second, 34 in the additional one,
  // with null in the place of a missing object. A null factory means that the record cannot be replayed.
  static void LoadInOutput(VyrKroStream& stream, VyrGeoFactory*& factory, VyrTopData& data,
                           VyrBodyFreezeMode& freezeMode, VyrListPtrVyrIKroObject& first,
                           VyrListPtrVyrIKroObject& second, VyrBody*& recordedResult,
                           VyrListPtrVyrIKroObject* additional = nullptr, VyrKroYrkScaleManager* scale = nullptr,
                           VyrContextForFastRunExt* fastRun = nullptr);
  // Gives a reloaded operator its lists, so that a replay can be compared and recorded again.
  void DefineInputAndOutputObjects(const VyrListPtrVyrIKroObject& first, const VyrListPtrVyrIKroObject& second,
                                   VyrBody* recordedResult = nullptr,
                                   const VyrListPtrVyrIKroObject* additional = nullptr);
  virtual void WriteTopOutput(VyrKroStream& stream);
  // The check journal that comes back knows the recorded result body and its factory.
  virtual VyrTopCheckJournal* ReadTopOutput(VyrKroStream& stream);
  // True when the replay agrees: the same topology in the same place; also when neither has a body.
  virtual unsigned char ValidateTopOutput(VyrTopCheckJournal* recorded, VyrKroOutput& out);
  // 0 sound, 2 failed; findings go to the output.
  virtual int CheckInput(VyrKroOutput& out);
  virtual int CheckOutput(VyrKroOutput& out);

  // ---- Failsafe mode: findings that would end the run are kept, and the run counts as successful.
  virtual void SetFailsafeMode(unsigned char on) { GetRecord().failsafe = on; }
  virtual unsigned char GetFailsafeMode() { return GetRecord().failsafe; }
  virtual void AppendFailsafeDiagnosis(VyrKroDiagnosis* diagnosis);
  // The reader releases what he gets.
  virtual void GetFailsafeDiagnosis(VyrListPtrVyrKroDiagnosis& diagnoses);

  // ---- Delegates. Both answer 0 on success.
  virtual int TransferGenericSettingsToDelegateBeforeRun(VyrTopOperator* delegate);
  // When it keeps the journal it takes the caller's reference and nulls the pointer.
  virtual int TransferResultDataFromDelegateAfterRun(VyrTopOperator* delegate, VyrKroJournalList*& journal);

  // ---- For the adapters
  virtual VyrContextForFastRun* GetContextForFastRun(unsigned char create);
  void EnableCellTracker(unsigned char on) { cellTracker_ = on; }
  unsigned char IsCellTrackerEnable() const { return cellTracker_; }
  virtual VyrKroCellTracker* CreateCellTracker() { return nullptr; }
  // A compacted copy; the operator takes a reference.
  void SetJournalComplet(VyrKroJournalList* journal);
  // 0 when the journal is sound.
  int BasicCheckJournal(int level, VyrKroOutput* out);
  virtual void SetVoBTool(VyrKroVoBTool* tool) { voBTool_ = tool; }
  virtual void GetVoBResults(VyrListPtrVyrKroVoBResult&, unsigned char, unsigned char& status) { status = 0; }
  virtual void SetDRepBehavior(VyrPGMDRepBehavior* behavior) { dRepBehavior_ = behavior; }
  void CreateManifolds(const VyrListPtrVyrBody& inputs, VyrBody* result, VyrKroJournalList* first,
                       VyrKroJournalList* second);
  long AppendDeclarativeManifoldAgent(VyrDeclarativeManifoldAgent*& agent);

protected:
  void DeclareInputs() override;
  VyrExtKroReplay* AskForReplay(short& major, short& minor) override;
  void WriteGenericInput(VyrKroStream& stream) override;
  void WriteGenericOutput(VyrKroStream& stream) override { WriteTopOutput(stream); }
  bool ValidateGenericOutput(VyrKroStream& recorded, VyrKroOutput& out) override;
  void DumpGenericInput(VyrKroOutput& out) override;
  void DumpGenericOutput(VyrKroOutput& out) override;
  void DumpGenericOutput(VyrKroStream& recorded, VyrKroOutput& out) override;
  // As it stands, neither frozen nor handed over.
  VyrBody* GetStoredResult() const;
  virtual void AppendStoredResults(VyrListPtrVyrBody& results) const { results.Append(GetStoredResult()); }

private:
  friend class VyrExtTopOperator;
  friend class VyrExtTopMultiResult;
  friend class VyrTopMultiResult;
  friend class VyrGeoToTopOperatorExt;

  struct GivenJournal {
    const VyrKroJournalList* own;
    VyrRef<VyrKroJournalList> copy;  // null for the first taker
  };

  void SetTopExtension(VyrExtTopOperator* extension);
  void NoteResults();
  // Freezes the body by the freeze mode.
  VyrBody* HandOver(VyrBody* body);
  // The first taker gets the journal itself, later ones copies, each taker once.
  void GiveJournal(VyrKroJournalList* own, VyrKroJournalList* into);

  VyrTopData data_;
  VyrBody* result_ = nullptr;
  VyrBody* recordedResult_ = nullptr;
  mutable std::vector<unsigned int> untaken_;  // tags of the result bodies that the last run has made
  std::vector<GivenJournal> givenJournals_;
  VyrRef<VyrKroJournalList> completeJournal_;
  unsigned char cellTracker_ = 0;
  VyrKroVoBTool* voBTool_ = nullptr;
  VyrPGMDRepBehavior* dRepBehavior_ = nullptr;
};
