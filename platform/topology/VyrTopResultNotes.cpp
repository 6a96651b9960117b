/*
 * Attaches notes to the result of an operator: a warning that shows its non-manifold edges in a
 * body made for the purpose, and a name kept as an attribute on a body.
 */
#include "VyrTopResultNotes.h"

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrExtTopOperator.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroAttribute.h"
#include "VyrKroDiagnosis.h"
#include "VyrWire.h"

void CreateVoBForNonManifoldWarning(VyrExtTopOperator* extension, const VyrListPtrVyrBody& cutting) {
  if (VyrIsMissing({extension})) return;
  VyrBody* const result = extension->GetResult();
  if (!result || result->IsManifold()) return;
  // What a warning shows goes with it when nobody looks: neither the result nor what the caller gave.
  VyrBody* const shown = result->GetFactory()->CreateBody();
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(result)) {
    // Two bounded cells are the ordinary case; an edge with three is shown.
    if (edge->GetNbBoundedCells(result) <= 2) continue;
    // Each edge gets a wire of its own, so the edges shown need not be connected.
    VyrWire* const wire = shown->CreateWire();
    wire->AddCell(edge);
    shown->AddDomain(wire);
  }
  const auto warning =
      VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis("TopObInBoolWarningNonManifoldEdges_ERR_4704"));
  warning->SetLocationWithInputBodies({shown}, cutting, {});
  extension->AppendWarning(warning.get());
}

VyrGeometry* ToKernelObject(VyrKroVirtual* object) {
  return dynamic_cast<VyrGeometry*>(object);
}

// ---- Names

namespace {
class VyrBodyName : public VyrKroAttribute {
public:
  VYR_META_CLASS(VyrBodyName, VyrKroAttribute)
  static const VyrKroAttrId kId;
  explicit VyrBodyName(const char* name) : text(name) {}
  const VyrKroAttrId& GetAttrId() const override { return kId; }

  const std::string text;
};
const VyrKroAttrId VyrBodyName::kId;
}  // namespace

void VyrBodyPutName(VyrBody* body, const char* name) {
  if (VyrIsMissing({body, name})) return;
  // The old name goes first, so that a body carries one name at most.
  body->RemoveAttribute(body->GetAttribute(VyrBodyName::kId));
  body->PutAttribute(new VyrBodyName(name));
}

const char* VyrBodyGetName(const VyrBody* body) {
  const auto* const name = body ? static_cast<VyrBodyName*>(body->GetAttribute(VyrBodyName::kId)) : nullptr;
  // The text belongs to the attribute, so a caller that keeps it beyond a renaming must copy it.
  return name ? name->text.c_str() : "";
}
