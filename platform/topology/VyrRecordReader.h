#pragma once
#include <memory>
#include <source_location>

#include "VyrAs.h"
#include "VyrKroStream.h"
#include "VyrKroYrkScaleManager.h"
#include "VyrOptions.h"
#include "VyrTopOperator.h"

// Reads the record of a topological operator: first the part that all records share, then the block that a
// VyrRecordWriter has written. The first thing that is missing, of another kind or of an unknown version makes the
// record unsound, and what is read after it does not count; so a loader asks once, before it makes the operator:
//
//   VyrKroOperator* LoadSplit(VyrKroStream& stream, short, short) {
//     VyrRecordReader record(stream, kSplitVersion);
//     SplitOptions options;
//     record.Read(options, kSplitOptions);
//     VyrBody* const body = record.TakeInput<VyrBody>();
//     VyrBody* const tool = record.TakeConsulted<VyrBody>();
//     if (!record.IsSound()) return record.GiveUp();
//     return record.Finish(MakeSplit(record.GetFactory(), record.GetTopData(), body, tool, options));
//   }
class VyrRecordReader {
public:
  // Versions from the oldest to the newest one are read.
  VyrRecordReader(VyrKroStream& stream, short newestVersion, short oldestVersion = 1);
  ~VyrRecordReader();
  VyrRecordReader(const VyrRecordReader&) = delete;
  VyrRecordReader& operator=(const VyrRecordReader&) = delete;

  bool IsSound() const { return isSound_; }
  // Notes what a loader has found out by itself.
  bool Expect(bool holds) { return isSound_ = isSound_ && holds; }

  VyrKroStream& GetStream() const { return stream_; }
  short GetVersion() const { return version_; }
  VyrGeoFactory* GetFactory() const { return factory_; }
  VyrTopData* GetTopData() { return &data_; }
  // Every recorded length is multiplied by it; options that are lengths have it already.
  double GetScaleRatio() const { return scale_->GetScaleRatio(); }

  // ---- The block
  template <class Options, std::size_t count>
  bool Read(Options& options, const VyrOption<Options> (&table)[count]) {
    return isSound_ = isSound_ && VyrReadOptions(stream_, options, table, version_, GetScaleRatio());
  }
  // A number of further values: never negative, nor more than the block still holds.
  int ReadCount(const char* key = "");
  // An object that was recorded by its tag.
  template <class Kind>
  Kind* ReadTag(const char* key = "") {
    return Require<Kind>(ReadAnyTag(key));
  }
  // By the tag that it had when it was recorded; null when it is gone or of another kind.
  template <class Kind>
  Kind* Find(unsigned int recordedTag) const {
    return VyrAs<Kind>(scale_->FindObjectFromTag(recordedTag));
  }

  // A linked object, null where none was recorded.
  template <class Kind>
  Kind* ReadObject(const char* key = "") {
    VyrGeometry* object = nullptr;
    Expect(stream_.ReadObject(object, key));
    return object ? Require<Kind>(object) : nullptr;
  }
  // Those that were recorded as null are left out.
  template <class Kind>
  VyrListPtr<Kind> ReadObjects(const char* key = "") {
    VyrListPtrVyrGeometry objects;
    VyrListPtr<Kind> found;
    Expect(stream_.ReadLinkedObjects(objects, key));
    for (VyrGeometry* const object : objects) {
      if (Kind* const typed = object ? Require<Kind>(object) : nullptr) found.Append(typed);
    }
    return found;
  }

  // ---- The declared objects, a null in the place of one that is gone
  const VyrListPtrVyrGeometry& GetInputs() const { return inputs_.objects; }
  const VyrListPtrVyrGeometry& GetConsulted() const { return consulted_.objects; }
  // Those of kind 34.
  const VyrListPtrVyrGeometry& GetFurther() const { return further_; }
  // The next one of kind 33 (its cells go into the result) or 32 (only consulted).
  template <class Kind>
  Kind* TakeInput() {
    return Require<Kind>(Take(inputs_));
  }
  template <class Kind>
  Kind* TakeConsulted() {
    return Require<Kind>(Take(consulted_));
  }
  // The next ones, as many as a count in the record says.
  template <class Kind>
  VyrListPtr<Kind> TakeInputs(int count) {
    return TakeAll<Kind>(inputs_, count);
  }
  template <class Kind>
  VyrListPtr<Kind> TakeAllConsulted(int count) {
    return TakeAll<Kind>(consulted_, count);
  }

  // ---- The answer of the loader
  // Reports the record for the caller's place.
  std::nullptr_t GiveUp(std::source_location place = std::source_location::current()) const;
  // Gives the operator what it had when it was recorded: freeze mode, declared objects, result and scale.
  template <class Operator>
  Operator* Finish(std::unique_ptr<Operator> op) {
    if (!isSound_ || !op) return GiveUp();
    op->SetFreezeMode(freezeMode_);
    FinishOperator(*op);
    return op.release();
  }

private:
  struct Declared {
    VyrListPtrVyrGeometry objects;
    int nbTaken = 0;
  };

  VyrGeometry* ReadAnyTag(const char* key);
  VyrGeometry* Take(Declared& declared);
  void FinishOperator(VyrTopOperator& op);
  template <class Kind>
  Kind* Require(VyrGeometry* object) {
    Kind* const typed = VyrAs<Kind>(object);
    return Expect(typed) ? typed : nullptr;
  }
  template <class Kind>
  VyrListPtr<Kind> TakeAll(Declared& declared, int count) {
    VyrListPtr<Kind> taken;
    Expect(count >= 0 && count <= declared.objects.Size() - declared.nbTaken);
    for (int i = 0; isSound_ && i < count; ++i) taken.Append(Require<Kind>(Take(declared)));
    return taken;
  }

  VyrKroStream& stream_;
  VyrGeoFactory* factory_ = nullptr;
  VyrTopData data_;
  VyrBodyFreezeMode freezeMode_ = VyrBodyFreezeOn;
  Declared inputs_, consulted_;
  VyrListPtrVyrGeometry further_;
  VyrBody* result_ = nullptr;
  std::unique_ptr<VyrKroYrkScaleManager> scale_;
  long position_ = 0;
  short headerVersion_ = 0, version_ = -1;
  bool isSound_;
};
