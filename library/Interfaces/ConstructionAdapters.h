/*
 * Connects the operator interfaces of two families, VyrIKro and VyrIPGM, to the classes that do
 * the work. Each override passes its call to the method of the implementation class named beside
 * it. The templates are stacked like the operators themselves, from general to special, and the
 * layers that both families share take their base as a parameter. Each VYR_ITF_ADAPTER line pairs
 * an interface with its implementation and comes after the template named like the interface with
 * "Forwards" added.
 */
#pragma once
#include "ConstructionInterfaces.h"
#include "OperatorAdapters.h"
#include "VyrEdgeOperator.h"
#include "VyrFaceOperator.h"
#include "VyrGeoToTopOperator.h"
#include "VyrRemoveFacesInShell.h"
#include "VyrSkinOperator.h"
#include "VyrSolidPrimitive.h"
#include "VyrSolidSphere.h"
#include "VyrTopSkin.h"
#include "VyrTopVertex.h"
#include "VyrTopWire.h"
#include "VyrTopWireExtr.h"
#include "VyrVertexOperator.h"
#include "VyrWireOperator.h"

// Adapters of the interfaces of operators that make bodies from geometry.

// In both families.
template <class Base>
class VyrItfGeoToTopOperatorForwards : public Base {
public:
  using Base::Base;
  // Because the base is a template parameter, "override" is checked only when a family
  // instantiates this layer. An interface that lacks one of these methods, or declares it
  // differently, then fails to compile.
  void SetTolerance(double tolerance) override VYR_FORWARD_TO(VyrGeoToTopOperator, SetTolerance(tolerance));
  double GetTolerance() const override VYR_FORWARD_TO(VyrGeoToTopOperator, GetTolerance());
  VyrKroJournalList* GetReport() override VYR_FORWARD_TO(VyrGeoToTopOperator, GetReport());
};

// Puts the shared layer on top of the general operator adapter of this family. Further templates
// for operators that work from geometry build on this alias, so a method added to the shared layer
// reaches them all.
template <class Interface, class Implementation>
using VyrIKroGeoToTopOperatorForwards =
    VyrItfGeoToTopOperatorForwards<VyrIKroTopOperatorForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIKroGeoToTopOperator, VyrGeoToTopOperator);

// Adds no calls of its own: this interface gets just those of the general operator. The one in the
// other family also forwards the body and the faces to remove.
template <class Interface, class Implementation>
using VyrIKroRemoveFacesInShellForwards = VyrIKroTopOperatorForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIKroRemoveFacesInShell, VyrRemoveFacesInShell);

// In both families.
template <class Base>
class VyrItfSolidPrimitiveForwards : public Base {
public:
  using Base::Base;
  // Primitives stand directly on the general operator adapters and not on the layer for
  // VyrGeoToTopOperator. That is why GetReport is forwarded again here, to another class, and why
  // no tolerance methods come with it.
  VyrGeoFactory* GetFactory() override VYR_FORWARD_TO(VyrSolidPrimitive, GetFactory());
  VyrKroJournalList* GetReport() override VYR_FORWARD_TO(VyrSolidPrimitive, GetReport());
};

template <class Interface, class Implementation>
using VyrIKroSolidPrimitiveForwards =
    VyrItfSolidPrimitiveForwards<VyrIKroTopOperatorForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIKroSolidPrimitive, VyrSolidPrimitive);

// A sphere needs no overrides beyond those of a primitive, so the name is an alias. It must exist
// all the same, as each interface here has a template of its own name.
template <class Interface, class Implementation>
using VyrIKroSolidSphereForwards = VyrIKroSolidPrimitiveForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIKroSolidSphere, VyrSolidSphere);

// In both families.
template <class Base>
class VyrItfTopSkinForwards : public Base {
public:
  using Base::Base;
  // The arrays are passed on as bare pointers, and n is the only statement of their length.
  void SetInternalLoop(int n, VyrPCurve** pcurves, VyrCrvLimits* limits, short* orientations) override
      VYR_FORWARD_TO(VyrTopSkin, SetInternalLoop(n, pcurves, limits, orientations));
  // The overloads with and without orientations stay separate down to the implementation. No
  // default orientations are filled in on the way.
  void AddInternalLoop(int n, VyrPCurve** pcurves, VyrCrvLimits* limits) override
      VYR_FORWARD_TO(VyrTopSkin, AddInternalLoop(n, pcurves, limits));
  void AddInternalLoop(int n, VyrPCurve** pcurves, VyrCrvLimits* limits, short* orientations) override
      VYR_FORWARD_TO(VyrTopSkin, AddInternalLoop(n, pcurves, limits, orientations));
  void ForceSkinClosureInU() override VYR_FORWARD_TO(VyrTopSkin, ForceSkinClosureInU());
  void ForceSkinClosureInV() override VYR_FORWARD_TO(VyrTopSkin, ForceSkinClosureInV());
  VyrShell* GetShell() const override VYR_FORWARD_TO(VyrTopSkin, GetShell());
  // The limits come back through the reference, so the caller provides the object that is filled.
  void GetLimits(VyrSurLimits& limits) override VYR_FORWARD_TO(VyrTopSkin, GetLimits(limits));
  void SetLimits(const VyrSurLimits& limits) override VYR_FORWARD_TO(VyrTopSkin, SetLimits(limits));
};

// Three layers from the inside out: general operator, operator from geometry, skin. The VyrIPGM
// family uses the same outer layer over its own inner ones.
template <class Interface, class Implementation>
using VyrIKroTopSkinForwards = VyrItfTopSkinForwards<VyrIKroGeoToTopOperatorForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIKroTopSkin, VyrTopSkin);

// Repeating the alias name after the "::" in the using line inherits the constructors of the class
// behind the alias. GetVertex is not in a shared layer but written once for each family, so a
// change to it has to be made in VyrIPGMTopVertexForwards as well.
template <class Interface, class Implementation>
class VyrIKroTopVertexForwards : public VyrIKroGeoToTopOperatorForwards<Interface, Implementation> {
public:
  using VyrIKroGeoToTopOperatorForwards<Interface, Implementation>::VyrIKroGeoToTopOperatorForwards;
  VyrVertex* GetVertex() const override VYR_FORWARD_TO(VyrTopVertex, GetVertex());
};
VYR_ITF_ADAPTER(VyrIKroTopVertex, VyrTopVertex);

// In both families.
template <class Base>
class VyrItfTopWireForwards : public Base {
public:
  using Base::Base;
  void ForceWireClosure() override VYR_FORWARD_TO(VyrTopWire, ForceWireClosure());
  void MakeWireInfinite() override VYR_FORWARD_TO(VyrTopWire, MakeWireInfinite());
  VyrWire* GetWire() const override VYR_FORWARD_TO(VyrTopWire, GetWire());
};

// The three wire methods come from the shared layer, and VyrIPGMTopWireForwards takes them from
// there too.
template <class Interface, class Implementation>
using VyrIKroTopWireForwards = VyrItfTopWireForwards<VyrIKroGeoToTopOperatorForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIKroTopWire, VyrTopWire);

// Adds two journal methods that the VyrIKro counterpart does not forward. They sit above the
// shared layer, so the edge, face, skin, vertex and wire adapters of this family inherit them.
template <class Interface, class Implementation>
class VyrIPGMGeoToTopOperatorForwards
    : public VyrItfGeoToTopOperatorForwards<VyrIPGMTopOperatorForwards<Interface, Implementation>> {
public:
  using VyrItfGeoToTopOperatorForwards<
      VyrIPGMTopOperatorForwards<Interface, Implementation>>::VyrItfGeoToTopOperatorForwards;
  void SetUseGeometriesInJournalItems(int on) override
      VYR_FORWARD_TO(VyrGeoToTopOperator, SetUseGeometriesInJournalItems(on));
  void Report(int type, const VyrGeometry* before, const VyrGeometry* after, VyrKroJournalInfo* info) override
      VYR_FORWARD_TO(VyrGeoToTopOperator, Report(type, before, after, info));
};
VYR_ITF_ADAPTER(VyrIPGMGeoToTopOperator, VyrGeoToTopOperator);

// Contributes only the typed access to the result; tolerance, report and journal calls come from
// the layers below.
template <class Interface, class Implementation>
class VyrIPGMEdgeOperatorForwards : public VyrIPGMGeoToTopOperatorForwards<Interface, Implementation> {
public:
  using VyrIPGMGeoToTopOperatorForwards<Interface, Implementation>::VyrIPGMGeoToTopOperatorForwards;
  VyrEdge* GetEdge() const override VYR_FORWARD_TO(VyrEdgeOperator, GetEdge());
};
VYR_ITF_ADAPTER(VyrIPGMEdgeOperator, VyrEdgeOperator);

template <class Interface, class Implementation>
class VyrIPGMFaceOperatorForwards : public VyrIPGMGeoToTopOperatorForwards<Interface, Implementation> {
public:
  using VyrIPGMGeoToTopOperatorForwards<Interface, Implementation>::VyrIPGMGeoToTopOperatorForwards;
  // Takes curves alone, without limits or orientations, unlike the overloads for VyrTopSkin.
  void AddInternalLoop(int n, VyrPCurve** pcurves) override
      VYR_FORWARD_TO(VyrFaceOperator, AddInternalLoop(n, pcurves));
  VyrFace* GetFace() const override VYR_FORWARD_TO(VyrFaceOperator, GetFace());
};
VYR_ITF_ADAPTER(VyrIPGMFaceOperator, VyrFaceOperator);

// Builds on the general operator adapter, since this operator starts from an existing body and not
// from geometry. The tolerance and journal methods of the geometry layer are therefore not
// forwarded here.
template <class Interface, class Implementation>
class VyrIPGMRemoveFacesInShellForwards : public VyrIPGMTopOperatorForwards<Interface, Implementation> {
public:
  using VyrIPGMTopOperatorForwards<Interface, Implementation>::VyrIPGMTopOperatorForwards;
  void SetInitialBody(VyrBody* body) override VYR_FORWARD_TO(VyrRemoveFacesInShell, SetInitialBody(body));
  // The list is taken by a reference that is not const, so callers need a list object of their own
  // and cannot pass a temporary.
  void SetFacesToRemove(VyrListPtrVyrCell& faces) override
      VYR_FORWARD_TO(VyrRemoveFacesInShell, SetFacesToRemove(faces));
};
VYR_ITF_ADAPTER(VyrIPGMRemoveFacesInShell, VyrRemoveFacesInShell);

// Adds the check switch to the shared skin layer. GetCheck answers through its argument and not
// through a return value, as GetUseLims does further down.
template <class Interface, class Implementation>
class VyrIPGMTopSkinForwards
    : public VyrItfTopSkinForwards<VyrIPGMGeoToTopOperatorForwards<Interface, Implementation>> {
public:
  using VyrItfTopSkinForwards<VyrIPGMGeoToTopOperatorForwards<Interface, Implementation>>::VyrItfTopSkinForwards;
  void GetCheck(int& on) override VYR_FORWARD_TO(VyrTopSkin, GetCheck(on));
  void SetCheck(int on) override VYR_FORWARD_TO(VyrTopSkin, SetCheck(on));
};
VYR_ITF_ADAPTER(VyrIPGMTopSkin, VyrTopSkin);

// Stands on the whole skin adapter, so calls from the lower layers still name VyrTopSkin or
// VyrGeoToTopOperator, while those added here name VyrSkinOperator.
template <class Interface, class Implementation>
class VyrIPGMSkinOperatorForwards : public VyrIPGMTopSkinForwards<Interface, Implementation> {
public:
  using VyrIPGMTopSkinForwards<Interface, Implementation>::VyrIPGMTopSkinForwards;
  // A third form of this method. Declared here, the name hides the two inherited overloads for
  // calls made on this class itself, though they go on overriding their virtual methods.
  void AddInternalLoop(int n, VyrPCurve** pcurves) override
      VYR_FORWARD_TO(VyrSkinOperator, AddInternalLoop(n, pcurves));
  void GetUseLims(int& on) override VYR_FORWARD_TO(VyrSkinOperator, GetUseLims(on));
  void SetUseLims(int on) override VYR_FORWARD_TO(VyrSkinOperator, SetUseLims(on));
  void SetResultInTargetBody(VyrBody* target) override VYR_FORWARD_TO(VyrSkinOperator, SetResultInTargetBody(target));
};
VYR_ITF_ADAPTER(VyrIPGMSkinOperator, VyrSkinOperator);

// Reuses the shared primitive layer on the base of this family and adds the conversion to a body.
template <class Interface, class Implementation>
class VyrIPGMSolidPrimitiveForwards
    : public VyrItfSolidPrimitiveForwards<VyrIPGMTopOperatorForwards<Interface, Implementation>> {
public:
  using VyrItfSolidPrimitiveForwards<
      VyrIPGMTopOperatorForwards<Interface, Implementation>>::VyrItfSolidPrimitiveForwards;
  // A virtual conversion operator: where a body pointer is expected, the interface object can be
  // used directly. The forwarded call names the operator explicitly, like any other method.
  operator VyrBody*() override VYR_FORWARD_TO(VyrSolidPrimitive, operator VyrBody*());
};
VYR_ITF_ADAPTER(VyrIPGMSolidPrimitive, VyrSolidPrimitive);

template <class Interface, class Implementation>
using VyrIPGMSolidSphereForwards = VyrIPGMSolidPrimitiveForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIPGMSolidSphere, VyrSolidSphere);

// The twin of VyrIKroTopVertexForwards, with the same single method over the geometry layer of
// this family.
template <class Interface, class Implementation>
class VyrIPGMTopVertexForwards : public VyrIPGMGeoToTopOperatorForwards<Interface, Implementation> {
public:
  using VyrIPGMGeoToTopOperatorForwards<Interface, Implementation>::VyrIPGMGeoToTopOperatorForwards;
  VyrVertex* GetVertex() const override VYR_FORWARD_TO(VyrTopVertex, GetVertex());
};
VYR_ITF_ADAPTER(VyrIPGMTopVertex, VyrTopVertex);

// The vertex operator has nothing to add to the adapter of VyrTopVertex, so it shares that one
// under a second name. Its implementation class is still its own.
template <class Interface, class Implementation>
using VyrIPGMVertexOperatorForwards = VyrIPGMTopVertexForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIPGMVertexOperator, VyrVertexOperator);

template <class Interface, class Implementation>
using VyrIPGMTopWireForwards = VyrItfTopWireForwards<VyrIPGMGeoToTopOperatorForwards<Interface, Implementation>>;
VYR_ITF_ADAPTER(VyrIPGMTopWire, VyrTopWire);

// Extends the wire adapter with a target body and the parameter of a semi-closure. These calls go
// to VyrTopWireExtr, while closure and access to the wire stay with VyrTopWire.
template <class Interface, class Implementation>
class VyrIPGMTopWireExtrForwards : public VyrIPGMTopWireForwards<Interface, Implementation> {
public:
  using VyrIPGMTopWireForwards<Interface, Implementation>::VyrIPGMTopWireForwards;
  void SetResultInTargetBody(VyrBody* target) override VYR_FORWARD_TO(VyrTopWireExtr, SetResultInTargetBody(target));
  void GetSemiClosureParam(VyrCrvParam& param) override VYR_FORWARD_TO(VyrTopWireExtr, GetSemiClosureParam(param));
  void SetSemiClosureParam(const VyrCrvParam& param) override
      VYR_FORWARD_TO(VyrTopWireExtr, SetSemiClosureParam(param));
};
VYR_ITF_ADAPTER(VyrIPGMTopWireExtr, VyrTopWireExtr);

// Forwards exactly what VyrIPGMTopWireExtrForwards does. A method added there appears in this
// adapter too, so the wire operator interface must declare it as well.
template <class Interface, class Implementation>
using VyrIPGMWireOperatorForwards = VyrIPGMTopWireExtrForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIPGMWireOperator, VyrWireOperator);
