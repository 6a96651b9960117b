#pragma once
#include <memory>

#include "VyrForward.h"
#include "VyrKroAttribute.h"

class VyrExtrapolWireOnShellAtVtxOpr;
class VyrExtrapolWireOnShellContext;

// What the extrapolations of wires leave on cells: where to go on, and how far. An attribute goes with its cell and
// owns nothing that it points to. Each class is known to the attribute model from load to unload.

// Base of what is asked of operators.
class VyrTopOpSpecAttr : public VyrKroAttribute {
public:
  VYR_META_CLASS(VyrTopOpSpecAttr, VyrKroAttribute)
  static const VyrKroAttrId& GetId();
  const VyrKroAttrId& GetAttrId() const override { return GetId(); }
};

// The wire goes on over the shell from this vertex.
class VyrWireOnShellExtrSpecAttr : public VyrKroAttribute {
public:
  VYR_META_CLASS(VyrWireOnShellExtrSpecAttr, VyrKroAttribute)
  static const VyrKroAttrId& GetId();
  const VyrKroAttrId& GetAttrId() const override { return GetId(); }

  VyrWire* GetWire() const { return wire_; }
  VyrShell* GetShell() const { return shell_; }
  // The wire ends tangent to the border and follows it.
  void SetExtrapolateOnBorder(bool on) { onBorder_ = on; }
  bool IsExtrapolatedOnBorder() const { return onBorder_; }
  // The first element of the chain that does the work; null when the shell does not allow it.
  virtual std::unique_ptr<VyrExtrapolWireOnShellAtVtxOpr> CreateExtrapolationOperator(
      VyrVertex* vertex, VyrGeoFactory* factory, VyrBody* resultBody, VyrBody* shellBody, VyrKroJournalList* journal,
      VyrExtrapolWireOnShellContext* context) const = 0;

protected:
  VyrWireOnShellExtrSpecAttr(VyrWire* wire, VyrShell* shell) : wire_(wire), shell_(shell) {}

private:
  VyrWire* wire_;
  VyrShell* shell_;
  bool onBorder_ = false;
};

// As far as the border.
class VyrWireOnShellExtrSpecBorderAttr : public VyrWireOnShellExtrSpecAttr {
public:
  VYR_META_CLASS(VyrWireOnShellExtrSpecBorderAttr, VyrWireOnShellExtrSpecAttr)
  explicit VyrWireOnShellExtrSpecBorderAttr(VyrWire* wire = nullptr, VyrShell* shell = nullptr)
      : VyrWireOnShellExtrSpecAttr(wire, shell) {}
  static const VyrKroAttrId& GetId();
  const VyrKroAttrId& GetAttrId() const override { return GetId(); }
  std::unique_ptr<VyrExtrapolWireOnShellAtVtxOpr> CreateExtrapolationOperator(
      VyrVertex* vertex, VyrGeoFactory* factory, VyrBody* resultBody, VyrBody* shellBody, VyrKroJournalList* journal,
      VyrExtrapolWireOnShellContext* context) const override;
};

// By a length.
class VyrWireOnShellExtrSpecLengthAttr : public VyrWireOnShellExtrSpecBorderAttr {
public:
  VYR_META_CLASS(VyrWireOnShellExtrSpecLengthAttr, VyrWireOnShellExtrSpecBorderAttr)
  explicit VyrWireOnShellExtrSpecLengthAttr(VyrWire* wire = nullptr, VyrShell* shell = nullptr, double length = 0)
      : VyrWireOnShellExtrSpecBorderAttr(wire, shell), length_(length) {}
  static const VyrKroAttrId& GetId();
  const VyrKroAttrId& GetAttrId() const override { return GetId(); }
  std::unique_ptr<VyrExtrapolWireOnShellAtVtxOpr> CreateExtrapolationOperator(
      VyrVertex* vertex, VyrGeoFactory* factory, VyrBody* resultBody, VyrBody* shellBody, VyrKroJournalList* journal,
      VyrExtrapolWireOnShellContext* context) const override;

  double GetLength() const { return length_; }

private:
  double length_;
};

// A free wire goes on from this vertex by a length, 0 up to the plane of the extrapolation.
class VyrExtrapolationSpecAttr : public VyrKroAttribute {
public:
  VYR_META_CLASS(VyrExtrapolationSpecAttr, VyrKroAttribute)
  explicit VyrExtrapolationSpecAttr(double length = 0) : length_(length) {}
  static const VyrKroAttrId& GetId();
  const VyrKroAttrId& GetAttrId() const override { return GetId(); }

  double GetLength() const { return length_; }

private:
  double length_;
};

// The object that stands for a kernel object while a wire is extrapolated.
class VyrObjectHasRepAttr : public VyrKroAttribute {
public:
  VYR_META_CLASS(VyrObjectHasRepAttr, VyrKroAttribute)
  explicit VyrObjectHasRepAttr(void* representation = nullptr) : representation_(representation) {}
  static const VyrKroAttrId& GetId();
  const VyrKroAttrId& GetAttrId() const override { return GetId(); }

  void* GetRepresentation() const { return representation_; }

private:
  void* representation_;
};
