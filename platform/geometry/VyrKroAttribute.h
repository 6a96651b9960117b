#pragma once
#include "VyrForward.h"
#include "VyrKroVirtual.h"

// Identifier of an attribute class: a global object for each, compared by address.
class VyrKroAttrId {
public:
  // Registers the class once, at load or later; further calls change nothing. The creator makes an empty attribute and
  // answers null for an abstract class. Definitions are always null.
  void SecureInit(const char* name, const char* binderKey, const VyrKroAttrId* parent, int unused1,
                  VyrKroAttribute* (*creator)(), int unused2, VyrKroAttributeDef*& definition);

  const char* GetName() const { return name_; }
  const VyrKroAttrId* GetParent() const { return parent_; }
  VyrKroAttribute* CreateAttribute() const { return creator_ ? creator_() : nullptr; }

private:
  const char* name_ = "";
  const VyrKroAttrId* parent_ = nullptr;
  VyrKroAttribute* (*creator_)() = nullptr;
};

// Object attribute of any factory object. It belongs to the objects that carry it and dies with the last one. Its
// destructor has no side effects on them.
class VyrKroAttribute : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrKroAttribute, VyrKroVirtual)
  VyrKroAttribute() = default;
  VyrKroAttribute(const VyrKroAttribute& other) : VyrKroVirtual(other) {}
  VyrKroAttribute& operator=(const VyrKroAttribute&) { return *this; }

  // Parent of the identifiers of all attribute classes.
  static const VyrKroAttrId& GetId();
  virtual const VyrKroAttrId& GetAttrId() const { return GetId(); }
  virtual VyrKroAttributeDef* GetAttributeDef() const { return nullptr; }

private:
  friend class VyrGeometry;
  friend struct VyrGeometryAttributes;
  int carriers_ = 0;
};

// Mark without content, put on an edge's curve and on the points of a vertex where two wires are tangent.
class VyrKroAttrTangentCrvCrvWarning : public VyrKroAttribute {
public:
  VYR_META_CLASS(VyrKroAttrTangentCrvCrvWarning, VyrKroAttribute)
  static const VyrKroAttrId _UAID;
  const VyrKroAttrId& GetAttrId() const override { return _UAID; }
};

// Mark without content, put on an edge that an imprint has left.
class VyrKroImprintAttribute : public VyrKroAttribute {
public:
  VYR_META_CLASS(VyrKroImprintAttribute, VyrKroAttribute)
  static const VyrKroAttrId _UAID;
  const VyrKroAttrId& GetAttrId() const override { return _UAID; }
};

// A new key for attributes by key at each call: never 0, never twice in the process.
int VyrGiveUniqueAttributeKey();
