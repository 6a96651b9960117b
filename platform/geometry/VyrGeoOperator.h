#pragma once
#include "VyrKroOperator.h"
#include "VyrRef.h"
#include "VyrSoftwareConfiguration.h"

// Base of the geometric operators: intersection, projection, distance, confusion. A maker function runs the operator at
// once, or leaves that to the caller, who sets options first. Run may be asked again after a change; the former results
// go. A failure throws an error of the family, so that it is told apart from "none found". The destructor touches no
// input, and what was handed out stays.
class VyrGeoOperator : public VyrKroOperator {
public:
  VYR_META_CLASS(VyrGeoOperator, VyrKroOperator)
  // Each class overrides it with the computation alone: no run scope, no record.
  int Run() override = 0;
  VyrSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.get(); }
  // 0 when nothing is to be said; other values stand at the class.
  virtual int GetDiagnostic() const { return 0; }

protected:
  explicit VyrGeoOperator(VyrGeoFactory* factory = nullptr, VyrSoftwareConfiguration* configuration = nullptr)
      : VyrKroOperator(factory), configuration_(configuration) {}

private:
  VyrRef<VyrSoftwareConfiguration> configuration_;
};

// Deletes the operator and clears the caller's pointer.
template <class T>
void Remove(T*& op) {
  delete op;
  op = nullptr;
}
