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

// In both families.
template <class Base>
class VyrItfDistanceBodyBodyForwards : public Base {
public:
  using Base::Base;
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

template <class Interface, class Implementation>
using VyrIKroDistanceBodyBodyForwards =
    VyrItfDistanceBodyBodyForwards<VyrIKroTopOperatorForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIKroDistanceBodyBody, VyrDistanceBodyBody);

// In both families.
template <class Base>
class VyrItfDistanceMinBodyBodyForwards : public Base {
public:
  using Base::Base;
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

template <class Interface, class Implementation>
using VyrIKroDistanceMinBodyBodyForwards =
    VyrItfDistanceMinBodyBodyForwards<VyrIKroTopOperatorForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIKroDistanceMinBodyBody, VyrDistanceMinBodyBody);

// In both families.
template <class Base>
class VyrItfDistancePointBodyForwards : public Base {
public:
  using Base::Base;
  void SetPoint(const VyrMathPoint& point) override VYR_FORWARD_TO(VyrDistancePointBody, SetPoint(point));
  void GetPoint(VyrMathPoint& point) override VYR_FORWARD_TO(VyrDistancePointBody, GetPoint(point));
  void SetSignMode(VyrDistanceSignMode mode) override VYR_FORWARD_TO(VyrDistancePointBody, SetSignMode(mode));
  VyrDistanceSignMode GetSignMode() override VYR_FORWARD_TO(VyrDistancePointBody, GetSignMode());
  double GetResultDistance() override VYR_FORWARD_TO(VyrDistancePointBody, GetDistance());
  void GetResultMathPoint(VyrMathPoint& point) override VYR_FORWARD_TO(VyrDistancePointBody, GetResultPoint(point));
  VyrCell* GetResultCell() override VYR_FORWARD_TO(VyrDistancePointBody, GetResultCell());
  VyrPoint* GetResultPoint() override VYR_FORWARD_TO(VyrDistancePointBody, GetResultPoint());
};

template <class Interface, class Implementation>
using VyrIKroDistancePointBodyForwards =
    VyrItfDistancePointBodyForwards<VyrIKroTopOperatorForwards<Interface, Implementation>>;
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
class VyrIPGMDistanceBodyBodyForwards
    : public VyrItfDistanceBodyBodyForwards<VyrIPGMTopOperatorForwards<Interface, Implementation>> {
public:
  using VyrItfDistanceBodyBodyForwards<
      VyrIPGMTopOperatorForwards<Interface, Implementation>>::VyrItfDistanceBodyBodyForwards;
  void ReplaceBody(VyrBody* old, VyrBody* now) override VYR_FORWARD_TO(VyrDistanceBodyBody, ReplaceBody(old, now));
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
using VyrIPGMDistanceMinBodyBodyForwards =
    VyrItfDistanceMinBodyBodyForwards<VyrIPGMTopOperatorForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIPGMDistanceMinBodyBody, VyrDistanceMinBodyBody);

template <class Interface, class Implementation>
class VyrIPGMDistancePointBodyForwards
    : public VyrItfDistancePointBodyForwards<VyrIPGMTopOperatorForwards<Interface, Implementation>> {
public:
  using VyrItfDistancePointBodyForwards<
      VyrIPGMTopOperatorForwards<Interface, Implementation>>::VyrItfDistancePointBodyForwards;
  void SetDistanceUpperBound(double distance) override
      VYR_FORWARD_TO(VyrDistancePointBody, SetDistanceUpperBound(distance));
  void EnableNormalProjectionInfo() override VYR_FORWARD_TO(VyrDistancePointBody, EnableNormalProjectionInfo());
  int GetNormalProjectionInfo(unsigned char& isNormal) override
      VYR_FORWARD_TO(VyrDistancePointBody, GetNormalProjectionInfo(isNormal));
  void ActivateMultipleUse(bool on) override VYR_FORWARD_TO(VyrDistancePointBody, ActivateMultipleUse(on));
};
VYR_ITF_ADAPTER(VyrIPGMDistancePointBody, VyrDistancePointBody);
