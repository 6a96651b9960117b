#pragma once
#include "DistanceInterfaces.h"
#include "OperatorAdapters.h"
#include "VyrDistanceBodyBody.h"
#include "VyrDistanceBodyBody2.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrDistancePointBody.h"

// Adapters of the interfaces of operators that measure distances of bodies.

template <>
inline void VyrDeleteImplementation(VyrDistanceMinBodyBody* implementation) {
  Remove(implementation);
}

template <class Interface, class Implementation>
class VyrIKroDistanceBodyBodyForwards : public VyrIKroTopOperatorForwards<Interface, Implementation> {
public:
  using VyrIKroTopOperatorForwards<Interface, Implementation>::VyrIKroTopOperatorForwards;
  double GetDistance() override VYR_FORWARD_TO(VyrDistanceBodyBody, GetDistance());
  void GetPoints(VyrPoint*& first, VyrPoint*& second) override
      VYR_FORWARD_TO(VyrDistanceBodyBody, GetPoints(first, second));
  void GetPoints(VyrMathPoint& first, VyrMathPoint& second) override
      VYR_FORWARD_TO(VyrDistanceBodyBody, GetPoints(first, second));
  void GetSupportCells(VyrCell*& first, VyrCell*& second) override
      VYR_FORWARD_TO(VyrDistanceBodyBody, GetSupportCells(first, second));
  void SetReferencePoint(const VyrMathPoint& point) override
      VYR_FORWARD_TO(VyrDistanceBodyBody, SetReferencePoint(point));
  void GetReferencePoint(VyrMathPoint& point) override VYR_FORWARD_TO(VyrDistanceBodyBody, GetReferencePoint(point));
  void SetDistanceMax(double distance) override VYR_FORWARD_TO(VyrDistanceBodyBody, SetDistanceMax(distance));
};
VYR_ITF_ADAPTER(VyrIKroDistanceBodyBody, VyrDistanceBodyBody);

template <class Interface, class Implementation>
class VyrIKroDistanceMinBodyBodyForwards : public VyrIKroTopOperatorForwards<Interface, Implementation> {
public:
  using VyrIKroTopOperatorForwards<Interface, Implementation>::VyrIKroTopOperatorForwards;
  void SetDistanceMax(double distance) override VYR_FORWARD_TO(VyrDistanceMinBodyBody, SetDistanceMax(distance));
  void SetPointComputationMode(bool on) override VYR_FORWARD_TO(VyrDistanceMinBodyBody, SetPointComputationMode(on));
  void ReplaceBody(VyrBody* old, VyrBody* now) override VYR_FORWARD_TO(VyrDistanceMinBodyBody, ReplaceBody(old, now));
  double GetDistance() override VYR_FORWARD_TO(VyrDistanceMinBodyBody, GetDistance());
  void GetPoints(VyrPoint*& first, VyrPoint*& second) override
      VYR_FORWARD_TO(VyrDistanceMinBodyBody, GetPoints(first, second));
  void GetSupportCells(VyrCell*& first, VyrCell*& second) override
      VYR_FORWARD_TO(VyrDistanceMinBodyBody, GetSupportCells(first, second));
  bool GetPointComputationMode() override VYR_FORWARD_TO(VyrDistanceMinBodyBody, GetPointComputationMode());
};
VYR_ITF_ADAPTER(VyrIKroDistanceMinBodyBody, VyrDistanceMinBodyBody);

template <class Interface, class Implementation>
class VyrIKroDistancePointBodyForwards : public VyrIKroTopOperatorForwards<Interface, Implementation> {
public:
  using VyrIKroTopOperatorForwards<Interface, Implementation>::VyrIKroTopOperatorForwards;
  void SetPoint(const VyrMathPoint& point) override VYR_FORWARD_TO(VyrDistancePointBody, SetPoint(point));
  void GetPoint(VyrMathPoint& point) override VYR_FORWARD_TO(VyrDistancePointBody, GetPoint(point));
  void SetSignMode(VyrDistanceSignMode mode) override VYR_FORWARD_TO(VyrDistancePointBody, SetSignMode(mode));
  VyrDistanceSignMode GetSignMode() override VYR_FORWARD_TO(VyrDistancePointBody, GetSignMode());
  double GetResultDistance() override VYR_FORWARD_TO(VyrDistancePointBody, GetDistance());
  void GetResultMathPoint(VyrMathPoint& point) override VYR_FORWARD_TO(VyrDistancePointBody, GetResultPoint(point));
  VyrCell* GetResultCell() override VYR_FORWARD_TO(VyrDistancePointBody, GetResultCell());
  VyrPoint* GetResultPoint() override VYR_FORWARD_TO(VyrDistancePointBody, GetResultPoint());
};
VYR_ITF_ADAPTER(VyrIKroDistancePointBody, VyrDistancePointBody);

template <class Interface, class Implementation>
class VyrIPGMDistanceBodyBody2Forwards : public VyrIPGMVirtualForwards<Interface, Implementation> {
public:
  using VyrIPGMVirtualForwards<Interface, Implementation>::VyrIPGMVirtualForwards;
  int Run() override VYR_FORWARD_TO(VyrDistanceBodyBody2, Run());
  double GetDistance() override VYR_FORWARD_TO(VyrDistanceBodyBody2, GetDistance());
  void GetResultPoints(VyrMathPoint& first, VyrMathPoint& second) override
      VYR_FORWARD_TO(VyrDistanceBodyBody2, GetResultPoints(first, second));
  void GetLinkPoints(VyrPoint*& first, VyrPoint*& second) override
      VYR_FORWARD_TO(VyrDistanceBodyBody2, GetLinkPoints(first, second));
  void GetSupportCells(VyrCell*& first, VyrCell*& second) override
      VYR_FORWARD_TO(VyrDistanceBodyBody2, GetSupportCells(first, second));
  void SetReferencePoint(const VyrMathPoint& point) override
      VYR_FORWARD_TO(VyrDistanceBodyBody2, SetReferencePoint(point));
  void GetReferencePoint(VyrMathPoint& point) override VYR_FORWARD_TO(VyrDistanceBodyBody2, GetReferencePoint(point));
  void SetDistanceUpperBound(double distance) override
      VYR_FORWARD_TO(VyrDistanceBodyBody2, SetDistanceUpperBound(distance));
  void SetTargetCells(VyrListPtrVyrCell& first, VyrListPtrVyrCell& second) override
      VYR_FORWARD_TO(VyrDistanceBodyBody2, SetTargetCells(first, second));
  void SetDistanceType(VyrDistanceBodyBodyType type) override
      VYR_FORWARD_TO(VyrDistanceBodyBody2, SetDistanceType(type));
  VyrDistanceBodyBodyType GetDistanceType() override VYR_FORWARD_TO(VyrDistanceBodyBody2, GetDistanceType());
  void SetDistanceMode(VyrDistanceBodyBodyMode mode) override
      VYR_FORWARD_TO(VyrDistanceBodyBody2, SetDistanceMode(mode));
  VyrDistanceBodyBodyMode GetDistanceMode() override VYR_FORWARD_TO(VyrDistanceBodyBody2, GetDistanceMode());
  void ReplaceBody(VyrBody* old, VyrGeoFactory* factory, VyrBody* now,
                   const VyrMathTransformation& transformation) override
      VYR_FORWARD_TO(VyrDistanceBodyBody2, ReplaceBody(old, factory, now, transformation));
};
VYR_ITF_ADAPTER(VyrIPGMDistanceBodyBody2, VyrDistanceBodyBody2);

template <class Interface, class Implementation>
class VyrIPGMDistanceBodyBodyForwards : public VyrIPGMTopOperatorForwards<Interface, Implementation> {
public:
  using VyrIPGMTopOperatorForwards<Interface, Implementation>::VyrIPGMTopOperatorForwards;
  double GetDistance() override VYR_FORWARD_TO(VyrDistanceBodyBody, GetDistance());
  void GetPoints(VyrPoint*& first, VyrPoint*& second) override
      VYR_FORWARD_TO(VyrDistanceBodyBody, GetPoints(first, second));
  void GetPoints(VyrMathPoint& first, VyrMathPoint& second) override
      VYR_FORWARD_TO(VyrDistanceBodyBody, GetPoints(first, second));
  void GetSupportCells(VyrCell*& first, VyrCell*& second) override
      VYR_FORWARD_TO(VyrDistanceBodyBody, GetSupportCells(first, second));
  void SetReferencePoint(const VyrMathPoint& point) override
      VYR_FORWARD_TO(VyrDistanceBodyBody, SetReferencePoint(point));
  void GetReferencePoint(VyrMathPoint& point) override VYR_FORWARD_TO(VyrDistanceBodyBody, GetReferencePoint(point));
  void ReplaceBody(VyrBody* old, VyrBody* now) override VYR_FORWARD_TO(VyrDistanceBodyBody, ReplaceBody(old, now));
  void SetDistanceMax(double distance) override VYR_FORWARD_TO(VyrDistanceBodyBody, SetDistanceMax(distance));
  void SetDistanceUpperBound(double distance) override
      VYR_FORWARD_TO(VyrDistanceBodyBody, SetDistanceUpperBound(distance));
  void SetTargetCells(VyrListPtrVyrCell& first, VyrListPtrVyrCell& second) override
      VYR_FORWARD_TO(VyrDistanceBodyBody, SetTargetCells(first, second));
  void SetDistanceType(VyrDistanceBodyBodyType type) override
      VYR_FORWARD_TO(VyrDistanceBodyBody, SetDistanceType(type));
  void SetDistanceMode(VyrDistanceBodyBodyMode mode) override
      VYR_FORWARD_TO(VyrDistanceBodyBody, SetDistanceMode(mode));
};
VYR_ITF_ADAPTER(VyrIPGMDistanceBodyBody, VyrDistanceBodyBody);

template <class Interface, class Implementation>
class VyrIPGMDistanceMinBodyBodyForwards : public VyrIPGMTopOperatorForwards<Interface, Implementation> {
public:
  using VyrIPGMTopOperatorForwards<Interface, Implementation>::VyrIPGMTopOperatorForwards;
  void SetDistanceMax(double distance) override VYR_FORWARD_TO(VyrDistanceMinBodyBody, SetDistanceMax(distance));
  void SetPointComputationMode(bool on) override VYR_FORWARD_TO(VyrDistanceMinBodyBody, SetPointComputationMode(on));
  void ReplaceBody(VyrBody* old, VyrBody* now) override VYR_FORWARD_TO(VyrDistanceMinBodyBody, ReplaceBody(old, now));
  double GetDistance() override VYR_FORWARD_TO(VyrDistanceMinBodyBody, GetDistance());
  void GetPoints(VyrPoint*& first, VyrPoint*& second) override
      VYR_FORWARD_TO(VyrDistanceMinBodyBody, GetPoints(first, second));
  void GetSupportCells(VyrCell*& first, VyrCell*& second) override
      VYR_FORWARD_TO(VyrDistanceMinBodyBody, GetSupportCells(first, second));
  bool GetPointComputationMode() override VYR_FORWARD_TO(VyrDistanceMinBodyBody, GetPointComputationMode());
};
VYR_ITF_ADAPTER(VyrIPGMDistanceMinBodyBody, VyrDistanceMinBodyBody);

template <class Interface, class Implementation>
class VyrIPGMDistancePointBodyForwards : public VyrIPGMTopOperatorForwards<Interface, Implementation> {
public:
  using VyrIPGMTopOperatorForwards<Interface, Implementation>::VyrIPGMTopOperatorForwards;
  void SetPoint(const VyrMathPoint& point) override VYR_FORWARD_TO(VyrDistancePointBody, SetPoint(point));
  void GetPoint(VyrMathPoint& point) override VYR_FORWARD_TO(VyrDistancePointBody, GetPoint(point));
  void SetSignMode(VyrDistanceSignMode mode) override VYR_FORWARD_TO(VyrDistancePointBody, SetSignMode(mode));
  VyrDistanceSignMode GetSignMode() override VYR_FORWARD_TO(VyrDistancePointBody, GetSignMode());
  void SetDistanceUpperBound(double distance) override
      VYR_FORWARD_TO(VyrDistancePointBody, SetDistanceUpperBound(distance));
  void EnableNormalProjectionInfo() override VYR_FORWARD_TO(VyrDistancePointBody, EnableNormalProjectionInfo());
  int GetNormalProjectionInfo(unsigned char& isNormal) override
      VYR_FORWARD_TO(VyrDistancePointBody, GetNormalProjectionInfo(isNormal));
  double GetResultDistance() override VYR_FORWARD_TO(VyrDistancePointBody, GetDistance());
  void GetResultMathPoint(VyrMathPoint& point) override VYR_FORWARD_TO(VyrDistancePointBody, GetResultPoint(point));
  VyrCell* GetResultCell() override VYR_FORWARD_TO(VyrDistancePointBody, GetResultCell());
  VyrPoint* GetResultPoint() override VYR_FORWARD_TO(VyrDistancePointBody, GetResultPoint());
  void ActivateMultipleUse(bool on) override VYR_FORWARD_TO(VyrDistancePointBody, ActivateMultipleUse(on));
};
VYR_ITF_ADAPTER(VyrIPGMDistancePointBody, VyrDistancePointBody);
