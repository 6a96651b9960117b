#pragma once
#include "VyrExtTopOperator.h"

// Extension of an advanced operator; the body is its declared input.
class VyrAdvancedExtTopOperator : public VyrExtTopOperator {
public:
  VYR_META_CLASS(VyrAdvancedExtTopOperator, VyrExtTopOperator)
  VyrAdvancedExtTopOperator(VyrGeoFactory* factory, VyrBody* body, VyrSoftwareConfiguration* configuration);

  int RunOperator() override { return RunAdvancedOperator(); }
  void RequireDefinitionOfInputAndOutputObjects() override;
  virtual int RunAdvancedOperator() { return 0; }
  // Without an input body the first throws, the second answers null.
  VyrBody* GetInputBodyWithCheck() const;
  VyrBody* GetMonoInputBody() const { return body_; }
  // Told when a record is read.
  void SetReadKroReplayMode(int on = 1) { readsReplay_ = on; }
  int GetReadKroReplayMode() const { return readsReplay_; }

private:
  VyrBody* body_;
  int readsReplay_ = 0;
};
