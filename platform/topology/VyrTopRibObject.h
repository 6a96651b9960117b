#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrKroVirtual.h"
#include "VyrOperatorRecord.h"

class VyrTopOpInError;

enum VyrTopRibPropagation : int {
  VyrTopRibPropagationNormal = 0,  // the only one that allows cached contacts
  VyrTopRibPropagationCoarse = 1,
  VyrTopRibPropagationUnlocked = 4  // no refresh of candidates
};
// 0 final; others are previews, in which failed domain building is forgiven.
enum VyrTopOpPrevisualization : int { VyrTopOpPrevisualizationFinal = 0 };

// Base of every class of the rib family. An object may work on behalf of another one, its master; warnings and inputs
// are asked along that chain.
class VyrTopRibObject : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrTopRibObject, VyrKroVirtual)
  VyrTopRibObject();
  // A new tag; the first object in a chain of copies is kept as origin. Modes and warnings are not copied.
  VyrTopRibObject(const VyrTopRibObject& other);
  // The origin is all that is taken over.
  VyrTopRibObject& operator=(const VyrTopRibObject& other);
  ~VyrTopRibObject() override;

  virtual int GetDynamicMemoryBytes() { return 0; }
  virtual int GetStaticMemoryBytes() { return 0; }
  virtual void Dump(VyrKroOutput& out);
  virtual void Display(int, int, int, VyrListPtrVyrGeometry*) {}
  // Reports through CheckKO and never throws by itself.
  virtual void Check() {}
  virtual VyrGeometry* GetLiveBodyKro(VyrBody*) { return nullptr; }

  // Throws only when the host asked to stop.
  virtual void ThrowIfInterrupted(int step = 0, int total = 100);
  virtual void NotifyProblem();
  [[noreturn]] virtual void RIBThrow_InvInput();
  [[noreturn]] virtual void RIBThrow_BadTopo();

  // ---- Links and tags
  void SetMasterOperator(VyrTopRibObject* master) { master_ = master; }
  VyrTopRibObject* GetMasterOperator() const { return master_; }
  // Asked of the master; status false at the end of the chain.
  virtual void GetInputObjectsForJournal(unsigned char& status, VyrListPtrVyrIKroObject& objects,
                                         VyrTopCheckJournalType type, unsigned int flags);
  VyrKroWarning GetWarningMode() const;
  void SetWarningMode(int mode);
  void AppendWarning(VyrKroDiagnosis* warning);
  // Hands the warnings over as the diagnoses of a new error, which the caller deletes; null when there are none.
  VyrTopOpInError* GetWarning();
  // Serial number for dumps and labels.
  unsigned int GetTag() const { return tag_; }
  unsigned int GetOriginTag() const { return originTag_; }
  static void ResetMaxTag(int unused = 1);
  // Deletes the object at the end unless it was deleted before.
  void LinkForDelete(VyrTopRibObject* owned);

  // ---- Checks, traces, errors
  // Reports a failed self-check, counts it and returns, so that the check goes on.
  void CheckKO(const char* message, int severity = 1) const;
  static int GetNbCheckKO();
  // 0 in normal use.
  static int GetCheckOption();
  static int GetTraceOption(int option);
  [[noreturn]] static void ThrowInternalError();
  // True for an ordinary failure, which may be dropped; false for an interruption and the like, which goes on.
  static bool FilteredFlush(const VyrError& error);

  // ---- Checked casts: null for null and for another kind.
  static VyrCell* ConvertToCell(VyrGeometry* object);
  static VyrEdge* ConvertToEdge(VyrGeometry* object);
  static VyrFace* ConvertToFace(VyrGeometry* object);
  static VyrWire* ConvertToWire(VyrGeometry* object);
  static VyrSurface* ConvertToSurface(VyrGeometry* object);
  static VyrCurve* ConvertToCurve(VyrGeometry* object);
  static VyrPoint* ConvertToPoint(VyrGeometry* object);
  static VyrMacroPoint* ConvertToMacroPoint(VyrGeometry* object);

protected:
  // For an object that is set anew and copies nothing any more.
  void ForgetOrigin() { originTag_ = 0; }

private:
  unsigned int GetFirstTag() const { return originTag_ ? originTag_ : tag_; }
  // That of the last master.
  VyrOperatorRecord& GetRecord() const;

  VyrTopRibObject* master_ = nullptr;
  unsigned int tag_, originTag_ = 0;
  mutable VyrOperatorRecord record_;
  VyrTopRibObject* owner_ = nullptr;
  std::vector<VyrTopRibObject*> owned_;
};
