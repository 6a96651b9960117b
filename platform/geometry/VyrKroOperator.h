#pragma once
#include <memory>
#include <string>

#include "VyrExtGeoOperator.h"
#include "VyrForward.h"
#include "VyrOperatorRecord.h"

class VyrTopOpInError;

// Base of every operator. It belongs to its caller and is deleted through the virtual destructor, which also deletes
// the extension; results outlive it. It may run many times.
class VyrKroOperator : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrKroOperator, VyrKroVirtual)
  ~VyrKroOperator() override;

  // Opens a run, declares the inputs, writes the record when one is wanted and computes. Errors reach the caller as
  // they are; the answer is that of RunOperator.
  virtual int Run();
  virtual int RunOperator() { return 0; }
  // Asked during long runs with step and total; an answer other than 0 ends the run with the interruption error.
  virtual void EnableInterrupt(unsigned char (*callback)(int, int));

  virtual VyrGeoFactory* GetFactory() const { return factory_; }
  void DefineFactory(VyrGeoFactory* factory) { factory_ = factory; }
  virtual VyrSoftwareConfiguration* GetSoftwareConfiguration() const { return nullptr; }
  virtual const std::string* GetOperatorId() { return &GetRecord().operatorId; }
  // Records carry this id, after which the loaders are named, whatever an override of GetOperatorId answers.
  void SetOperatorId(const std::string& id) { GetRecord().operatorId = id; }
  virtual VyrTopOperator* IsTopological() { return nullptr; }

  // The extension as it stands, null when none.
  VyrExtGeoOperator* GetExtensible() const { return extension_.get(); }
  virtual VyrExtGeoOperator* RequireExtensible() { return extension_.get(); }

  void GetResultStatus(short& first, short& second) const;
  void SetResultStatus(short first, short second);
  unsigned int GetSessionIdentifier() const { return 0; }
  short GetNumberOfReplay() const { return 0; }
  virtual long DumpObjects(unsigned int, VyrechAttribute*, VyrechSet*) { return 0; }

  void SetWarningMode(int mode) { GetRecord().warningMode = static_cast<VyrKroWarning>(mode); }
  VyrKroWarning GetWarningMode() const { return GetRecord().warningMode; }
  // Kept in order whatever the mode, with a reference of the operator's own.
  void AppendWarning(VyrKroDiagnosis* warning);
  // Hands the warnings over as the diagnoses of a new error, which the caller deletes; null when there are none.
  VyrTopOpInError* GetWarning();
  void RemoveAllWarning() { GetRecord().warnings.clear(); }

  // ---- Records. An operator that can be recorded answers a new replay factory and its version pair; the other hooks
  // write, read, compare and print. An override calls the base form first, which does the part that all operators
  // share.
  virtual VyrExtKroReplay* IsRecordable(short& major, short& minor);
  virtual void WriteInput(VyrKroStream& stream) { WriteGenericInput(stream); }
  virtual void WriteOutput(VyrKroStream& stream) { WriteGenericOutput(stream); }
  // Compares a replayed run with the recorded output; true when equal.
  virtual bool ValidateOutput(VyrKroStream& recorded, VyrKroOutput& out, int version = 1);
  virtual void Dump(VyrKroOutput& out) { DumpGenericInput(out); }
  virtual void DumpOutput(VyrKroOutput& out) { DumpGenericOutput(out); }
  virtual void DumpOutput(VyrKroStream& recorded, VyrKroOutput& out, int version);
  // The next run that can be recorded writes its inputs there; runs inside it and later ones do not.
  static void SetRecordStream(VyrKroStream* stream);

protected:
  explicit VyrKroOperator(VyrGeoFactory* factory = nullptr);

  // Steps of Run.
  virtual void DeclareInputs() {}
  virtual VyrExtKroReplay* AskForReplay(short& major, short& minor) { return IsRecordable(major, minor); }

  // The parts of a record that all operators of a kind share.
  virtual void WriteGenericInput(VyrKroStream&) {}
  virtual void WriteGenericOutput(VyrKroStream&) {}
  virtual bool ValidateGenericOutput(VyrKroStream&, VyrKroOutput&) { return true; }
  virtual void DumpGenericInput(VyrKroOutput& out);
  virtual void DumpGenericOutput(VyrKroOutput&) {}
  virtual void DumpGenericOutput(VyrKroStream&, VyrKroOutput&) {}

  VyrOperatorRecord& GetRecord() const;
  // Owns the extension from then on and shares one record with it.
  void SetExtension(VyrExtGeoOperator* extension);
  void ShareRecord(VyrExtGeoOperator& extension) const;

private:
  friend void SetKroYrkScaleManager(VyrKroOperator* op, VyrKroYrkScaleManager* manager);
  friend VyrKroOperator* VyrReplayOperator(VyrKroStream& stream);
  void WriteRecord(VyrExtKroReplay& replay, short major, short minor);

  VyrGeoFactory* factory_;
  std::unique_ptr<VyrExtGeoOperator> extension_;
  mutable std::shared_ptr<VyrOperatorRecord> record_;  // made when first needed: small operators run by the thousand
  short status_[2] = {0, 0};
};
