/*
 * Declares abstract interfaces for operators that build vertices, wires, skins, faces and solids,
 * in two families, VyrIKro and VyrIPGM, which run largely in parallel. Each interface is followed
 * by a constant id made from its own name. Shared operations such as tolerance and report stand in
 * a common base, and the derived interfaces add their inputs and a getter for the result. In the
 * usual C++ ABIs the order of virtual functions is part of the binary layout, so a change here
 * means rebuilding callers and implementations together.
 */
#pragma once
#include "OperatorInterfaces.h"

// Interfaces of operators that make bodies from geometry. An operation does what the one of the same name does on the
// object behind it.

class VyrIKroGeoToTopOperator : public VyrIKroTopOperator {
public:
  virtual void SetTolerance(double tolerance) = 0;
  virtual double GetTolerance() const = 0;
  virtual VyrKroJournalList* GetReport() = 0;
};
// The string has to match the class name: a copied line that keeps the old string would give two
// interfaces the same id.
inline constexpr GUID IID_VyrIKroGeoToTopOperator("VyrIKroGeoToTopOperator");

// Adds no operation; a type of its own is what lets it carry an id of its own.
class VyrIKroRemoveFacesInShell : public VyrIKroTopOperator {};
inline constexpr GUID IID_VyrIKroRemoveFacesInShell("VyrIKroRemoveFacesInShell");

class VyrIKroSolidPrimitive : public VyrIKroTopOperator {
public:
  using VyrIKroTopOperator::GetFactory;
  // Declaring the name again hides the overloads of the base, which is why the using line above
  // brings them back.
  virtual VyrGeoFactory* GetFactory() = 0;
  virtual VyrKroJournalList* GetReport() = 0;
};
inline constexpr GUID IID_VyrIKroSolidPrimitive("VyrIKroSolidPrimitive");

class VyrIKroSolidSphere : public VyrIKroSolidPrimitive {};
inline constexpr GUID IID_VyrIKroSolidSphere("VyrIKroSolidSphere");

class VyrIKroTopSkin : public VyrIKroGeoToTopOperator {
public:
  // Raw pointers carry no length, so n has to be right for the arrays that are passed.
  virtual void SetInternalLoop(int n, VyrPCurve** pcurves, VyrCrvLimits* limits, short* orientations) = 0;
  virtual void AddInternalLoop(int n, VyrPCurve** pcurves, VyrCrvLimits* limits) = 0;
  virtual void AddInternalLoop(int n, VyrPCurve** pcurves, VyrCrvLimits* limits, short* orientations) = 0;
  virtual void ForceSkinClosureInU() = 0;
  virtual void ForceSkinClosureInV() = 0;
  virtual VyrShell* GetShell() const = 0;
  // Writes the limits into the caller's variable, while SetLimits only reads its argument.
  virtual void GetLimits(VyrSurLimits& limits) = 0;
  virtual void SetLimits(const VyrSurLimits& limits) = 0;
};
inline constexpr GUID IID_VyrIKroTopSkin("VyrIKroTopSkin");

class VyrIKroTopVertex : public VyrIKroGeoToTopOperator {
public:
  virtual VyrVertex* GetVertex() const = 0;
};
inline constexpr GUID IID_VyrIKroTopVertex("VyrIKroTopVertex");

class VyrIKroTopWire : public VyrIKroGeoToTopOperator {
public:
  virtual void ForceWireClosure() = 0;
  virtual void MakeWireInfinite() = 0;
  virtual VyrWire* GetWire() const = 0;
};
inline constexpr GUID IID_VyrIKroTopWire("VyrIKroTopWire");

class VyrIPGMGeoToTopOperator : public VyrIPGMTopOperator {
public:
  virtual void SetTolerance(double tolerance) = 0;
  virtual double GetTolerance() const = 0;
  // Flags in this family are passed as int rather than bool.
  virtual void SetUseGeometriesInJournalItems(int on) = 0;
  // Unlike its VyrIKro counterpart, this base also lets a caller hand in an entry: the kind of
  // change, the geometry before and after, and further information.
  virtual void Report(int type, const VyrGeometry* before, const VyrGeometry* after, VyrKroJournalInfo* info) = 0;
  virtual VyrKroJournalList* GetReport() = 0;
};
inline constexpr GUID IID_VyrIPGMGeoToTopOperator("VyrIPGMGeoToTopOperator");

class VyrIPGMEdgeOperator : public VyrIPGMGeoToTopOperator {
public:
  virtual VyrEdge* GetEdge() const = 0;
};
inline constexpr GUID IID_VyrIPGMEdgeOperator("VyrIPGMEdgeOperator");

class VyrIPGMFaceOperator : public VyrIPGMGeoToTopOperator {
public:
  // Takes p-curves alone; the skin interfaces have overloads with limits and orientations too.
  virtual void AddInternalLoop(int n, VyrPCurve** pcurves) = 0;
  virtual VyrFace* GetFace() const = 0;
};
inline constexpr GUID IID_VyrIPGMFaceOperator("VyrIPGMFaceOperator");

class VyrIPGMRemoveFacesInShell : public VyrIPGMTopOperator {
public:
  virtual void SetInitialBody(VyrBody* body) = 0;
  // The list is taken by reference and not const, so an implementation is free to change it.
  virtual void SetFacesToRemove(VyrListPtrVyrCell& faces) = 0;
};
inline constexpr GUID IID_VyrIPGMRemoveFacesInShell("VyrIPGMRemoveFacesInShell");

class VyrIPGMTopSkin : public VyrIPGMGeoToTopOperator {
public:
  virtual void SetInternalLoop(int n, VyrPCurve** pcurves, VyrCrvLimits* limits, short* orientations) = 0;
  virtual void AddInternalLoop(int n, VyrPCurve** pcurves, VyrCrvLimits* limits) = 0;
  virtual void AddInternalLoop(int n, VyrPCurve** pcurves, VyrCrvLimits* limits, short* orientations) = 0;
  virtual void ForceSkinClosureInU() = 0;
  virtual void ForceSkinClosureInV() = 0;
  virtual VyrShell* GetShell() const = 0;
  virtual void GetLimits(VyrSurLimits& limits) = 0;
  virtual void SetLimits(const VyrSurLimits& limits) = 0;
  // Answers through the reference, so the caller needs a variable to receive the flag.
  virtual void GetCheck(int& on) = 0;
  virtual void SetCheck(int on) = 0;
};
inline constexpr GUID IID_VyrIPGMTopSkin("VyrIPGMTopSkin");

class VyrIPGMSkinOperator : public VyrIPGMTopSkin {
public:
  using VyrIPGMTopSkin::AddInternalLoop;
  // Without the using line above, this shorter overload would hide the two inherited ones, and
  // calls with limits would no longer compile through this interface.
  virtual void AddInternalLoop(int n, VyrPCurve** pcurves) = 0;
  virtual void GetUseLims(int& on) = 0;
  virtual void SetUseLims(int on) = 0;
  virtual void SetResultInTargetBody(VyrBody* target) = 0;
};
inline constexpr GUID IID_VyrIPGMSkinOperator("VyrIPGMSkinOperator");

class VyrIPGMSolidPrimitive : public VyrIPGMTopOperator {
public:
  using VyrIPGMTopOperator::GetFactory;
  // Lets the operator itself stand where a body pointer is wanted. It works on the object, not on
  // a pointer to it, which has to be dereferenced first.
  virtual operator VyrBody*() = 0;
  virtual VyrGeoFactory* GetFactory() = 0;
  virtual VyrKroJournalList* GetReport() = 0;
};
inline constexpr GUID IID_VyrIPGMSolidPrimitive("VyrIPGMSolidPrimitive");

class VyrIPGMSolidSphere : public VyrIPGMSolidPrimitive {};
inline constexpr GUID IID_VyrIPGMSolidSphere("VyrIPGMSolidSphere");

class VyrIPGMTopVertex : public VyrIPGMGeoToTopOperator {
public:
  virtual VyrVertex* GetVertex() const = 0;
};
inline constexpr GUID IID_VyrIPGMTopVertex("VyrIPGMTopVertex");

// Inherits GetVertex unchanged and differs from its base only in type and id.
class VyrIPGMVertexOperator : public VyrIPGMTopVertex {};
inline constexpr GUID IID_VyrIPGMVertexOperator("VyrIPGMVertexOperator");

class VyrIPGMTopWire : public VyrIPGMGeoToTopOperator {
public:
  virtual void ForceWireClosure() = 0;
  virtual void MakeWireInfinite() = 0;
  virtual VyrWire* GetWire() const = 0;
};
inline constexpr GUID IID_VyrIPGMTopWire("VyrIPGMTopWire");

// Extends the plain wire interface, so code written for VyrIPGMTopWire also accepts this one.
class VyrIPGMTopWireExtr : public VyrIPGMTopWire {
public:
  virtual void SetResultInTargetBody(VyrBody* target) = 0;
  virtual void GetSemiClosureParam(VyrCrvParam& param) = 0;
  virtual void SetSemiClosureParam(const VyrCrvParam& param) = 0;
};
inline constexpr GUID IID_VyrIPGMTopWireExtr("VyrIPGMTopWireExtr");

class VyrIPGMWireOperator : public VyrIPGMTopWireExtr {};
inline constexpr GUID IID_VyrIPGMWireOperator("VyrIPGMWireOperator");
