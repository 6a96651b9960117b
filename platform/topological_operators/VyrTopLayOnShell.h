#pragma once
#include "VyrTopOperator.h"
#include "VyrWireImages.h"

// Common base of lay-down and projection on a shell, with the options that both have. Results lie on their faces by
// quiet links and are reported created from their source cell, then from what carries them.
class VyrTopLayOnShell : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopLayOnShell, VyrTopOperator)
  VyrTopLayOnShell(VyrGeoFactory* factory, VyrTopData* data, VyrBody* source, VyrBody* support);

  // Receives the result and is the answer even when it stays empty.
  void SetTargetBody(VyrBody* body) { target_ = body; }
  void SetDomainToProject(VyrDomain* domain) { onlySource_ = domain; }
  void SetDomainSupport(VyrDomain* domain) { onlySupport_ = domain; }
  void SetCoveredFaces(const VyrListPtrVyrFace& faces) { coveredFaces_ = faces; }
  // Leaves out a wire that shrinks to a point.
  void SetSuppressFlattenDomain(bool on) { suppressFlattened_ = on; }
  // Merges pieces that continue one curve.
  void SetSimplification(bool on) { simplify_ = on; }
  // Pieces shorter than the resolution never stay.
  void SetRemoveArtefacts(int) {}
  // Without a target body an empty result is none.
  int RunOperator() final;

protected:
  // Fills the target and reports.
  virtual void Lay(VyrBody* target) = 0;
  VyrListPtrVyrDomain GetSources(int dimension) const;
  VyrListPtrVyrFace GetFaces() const;
  // The same for all wires.
  void LayWires(VyrWireImages& images, VyrBody* target);
  void Report(VyrCell* created, VyrCell* source, VyrCell* carrier, int info = 0);
  // Older items name the source alone.
  void SetReportsCarriers(bool on) { reportsCarriers_ = on; }

private:
  void Simplify(VyrWireImages& images, VyrBody* target);

  VyrBody* source_;
  VyrBody* support_;
  VyrBody* target_ = nullptr;
  VyrDomain* onlySource_ = nullptr;
  VyrDomain* onlySupport_ = nullptr;
  VyrListPtrVyrFace coveredFaces_;
  bool suppressFlattened_ = false, simplify_ = false, reportsCarriers_ = true;
};
