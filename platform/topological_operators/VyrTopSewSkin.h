#pragma once
#include "VyrTopOperator.h"

// Sews a skin onto a body along common border edges within the tolerance and gives one body. The skin is copied first.
class VyrTopSewSkin : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopSewSkin, VyrTopOperator)
  VyrTopSewSkin(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body, VyrBody* skin);

  virtual int Operation1();
  virtual int Operation2();
  virtual int Operation3();
  virtual int Operation4(void*, void*);
  virtual int Operation5(unsigned char);
  virtual int Operation6(unsigned char);
  virtual void SetSewMode(unsigned char mode);
  virtual int Operation8(unsigned char);
  virtual void SetTolerance(double tolerance);
  virtual int Operation10(void*, void*);
  virtual void SetPersistentMode(unsigned char mode);
  int RunOperator() override;
};

VyrTopSewSkin* VyrCreateSewSkin(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body, VyrBody* skin);
