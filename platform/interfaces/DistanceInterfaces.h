/*
 * Sets out the contracts through which clients measure distances from body to body or from a point
 * to a body. A caller gives the limits and modes, calls Run, then reads the distance, the points
 * and the supporting cells. The contracts come in two families with no inheritance between them:
 * VyrIKro, and VyrIPGM, which adds such settings as target cells and distance types. A GUID
 * constant after each interface identifies it.
 */
#pragma once
#include "OperatorInterfaces.h"

// Interfaces of operators that measure distances of bodies. An operation does what the one of the same name does on the
// object behind it.

enum VyrDistanceBodyBodyMode : int;
// The fixed underlying type int lets these enums be passed by value here without their
// enumerators; the full definitions must name int too.
enum VyrDistanceBodyBodyType : int;
enum VyrDistanceSignMode : int;

class VyrIKroDistanceBodyBody : public VyrIKroTopOperator {
public:
  virtual double GetDistance() = 0;
  virtual void GetPoints(VyrPoint*& first, VyrPoint*& second) = 0;
  virtual void GetPoints(VyrMathPoint& first, VyrMathPoint& second) = 0;
  virtual void GetSupportCells(VyrCell*& first, VyrCell*& second) = 0;
  virtual void SetReferencePoint(const VyrMathPoint& point) = 0;
  virtual void GetReferencePoint(VyrMathPoint& point) = 0;
  virtual void SetDistanceMax(double distance) = 0;
};
// The identity comes from the literal, not from the class, so renaming the class alone leaves it
// unchanged, while editing the text makes a different identifier.
inline constexpr GUID IID_VyrIKroDistanceBodyBody("VyrIKroDistanceBodyBody");

// Takes no reference point and gives its points just as VyrPoint objects, with a switch of its own
// for computing them.
class VyrIKroDistanceMinBodyBody : public VyrIKroTopOperator {
public:
  virtual void SetDistanceMax(double distance) = 0;
  virtual void SetPointComputationMode(bool on) = 0;
  virtual void ReplaceBody(VyrBody* old, VyrBody* now) = 0;
  virtual double GetDistance() = 0;
  virtual void GetPoints(VyrPoint*& first, VyrPoint*& second) = 0;
  virtual void GetSupportCells(VyrCell*& first, VyrCell*& second) = 0;
  virtual bool GetPointComputationMode() = 0;
};
inline constexpr GUID IID_VyrIKroDistanceMinBodyBody("VyrIKroDistanceMinBodyBody");

class VyrIKroDistancePointBody : public VyrIKroTopOperator {
public:
  virtual void SetPoint(const VyrMathPoint& point) = 0;
  virtual void GetPoint(VyrMathPoint& point) = 0;
  virtual void SetSignMode(VyrDistanceSignMode mode) = 0;
  virtual VyrDistanceSignMode GetSignMode() = 0;
  virtual double GetResultDistance() = 0;
  virtual void GetResultMathPoint(VyrMathPoint& point) = 0;
  virtual VyrCell* GetResultCell() = 0;
  virtual VyrPoint* GetResultPoint() = 0;
};
inline constexpr GUID IID_VyrIKroDistancePointBody("VyrIKroDistancePointBody");

// Stands directly on VyrIPGMVirtual, not on the topological operator, so it declares Run itself
// and has no GetResult, journal or freeze mode. Code that works on VyrIPGMTopOperator pointers
// cannot take it.
class VyrIPGMDistanceBodyBody2 : public VyrIPGMVirtual {
public:
  virtual int Run() = 0;
  virtual double GetDistance() = 0;
  virtual void GetResultPoints(VyrMathPoint& first, VyrMathPoint& second) = 0;
  // The VyrPoint form has its own name here, where VyrIPGMDistanceBodyBody overloads GetPoints for
  // both forms.
  virtual void GetLinkPoints(VyrPoint*& first, VyrPoint*& second) = 0;
  virtual void GetSupportCells(VyrCell*& first, VyrCell*& second) = 0;
  virtual void SetReferencePoint(const VyrMathPoint& point) = 0;
  virtual void GetReferencePoint(VyrMathPoint& point) = 0;
  virtual void SetDistanceUpperBound(double distance) = 0;
  virtual void SetTargetCells(VyrListPtrVyrCell& first, VyrListPtrVyrCell& second) = 0;
  virtual void SetDistanceType(VyrDistanceBodyBodyType type) = 0;
  virtual VyrDistanceBodyBodyType GetDistanceType() = 0;
  virtual void SetDistanceMode(VyrDistanceBodyBodyMode mode) = 0;
  virtual VyrDistanceBodyBodyMode GetDistanceMode() = 0;
  // Needs a factory and a transformation besides the two bodies, unlike the two-argument
  // ReplaceBody of the other interfaces.
  virtual void ReplaceBody(VyrBody* old, VyrGeoFactory* factory, VyrBody* now,
                           const VyrMathTransformation& transformation) = 0;
};
inline constexpr GUID IID_VyrIPGMDistanceBodyBody2("VyrIPGMDistanceBodyBody2");

class VyrIPGMDistanceBodyBody : public VyrIPGMTopOperator {
public:
  virtual double GetDistance() = 0;
  virtual void GetPoints(VyrPoint*& first, VyrPoint*& second) = 0;
  virtual void GetPoints(VyrMathPoint& first, VyrMathPoint& second) = 0;
  virtual void GetSupportCells(VyrCell*& first, VyrCell*& second) = 0;
  virtual void SetReferencePoint(const VyrMathPoint& point) = 0;
  virtual void GetReferencePoint(VyrMathPoint& point) = 0;
  virtual void ReplaceBody(VyrBody* old, VyrBody* now) = 0;
  virtual void SetDistanceMax(double distance) = 0;
  // Declared beside SetDistanceMax, so the two are separate calls; VyrIPGMDistanceBodyBody2 has
  // just this one.
  virtual void SetDistanceUpperBound(double distance) = 0;
  virtual void SetTargetCells(VyrListPtrVyrCell& first, VyrListPtrVyrCell& second) = 0;
  // Type and mode can be set but not read here; their getters are on VyrIPGMDistanceBodyBody2.
  virtual void SetDistanceType(VyrDistanceBodyBodyType type) = 0;
  virtual void SetDistanceMode(VyrDistanceBodyBodyMode mode) = 0;
};
inline constexpr GUID IID_VyrIPGMDistanceBodyBody("VyrIPGMDistanceBodyBody");

class VyrIPGMDistanceMinBodyBody : public VyrIPGMTopOperator {
public:
  virtual void SetDistanceMax(double distance) = 0;
  virtual void SetPointComputationMode(bool on) = 0;
  virtual void ReplaceBody(VyrBody* old, VyrBody* now) = 0;
  virtual double GetDistance() = 0;
  virtual void GetPoints(VyrPoint*& first, VyrPoint*& second) = 0;
  virtual void GetSupportCells(VyrCell*& first, VyrCell*& second) = 0;
  virtual bool GetPointComputationMode() = 0;
};
inline constexpr GUID IID_VyrIPGMDistanceMinBodyBody("VyrIPGMDistanceMinBodyBody");

class VyrIPGMDistancePointBody : public VyrIPGMTopOperator {
public:
  virtual void SetPoint(const VyrMathPoint& point) = 0;
  virtual void GetPoint(VyrMathPoint& point) = 0;
  virtual void SetSignMode(VyrDistanceSignMode mode) = 0;
  virtual VyrDistanceSignMode GetSignMode() = 0;
  virtual void SetDistanceUpperBound(double distance) = 0;
  virtual void EnableNormalProjectionInfo() = 0;
  // Answers in two ways, by the int it returns and by the flag it writes to isNormal, so a caller
  // has both to look at.
  virtual int GetNormalProjectionInfo(unsigned char& isNormal) = 0;
  virtual double GetResultDistance() = 0;
  virtual void GetResultMathPoint(VyrMathPoint& point) = 0;
  virtual VyrCell* GetResultCell() = 0;
  virtual VyrPoint* GetResultPoint() = 0;
  virtual void ActivateMultipleUse(bool on) = 0;
};
inline constexpr GUID IID_VyrIPGMDistancePointBody("VyrIPGMDistancePointBody");
