// The elements that the extrapolation attributes make.
#include "VyrExtrapolWireOnShellAtVtxLengthOpr.h"
#include "VyrExtrapolWireOnShellContext.h"
#include "VyrExtrapolationAttributes.h"
#include "VyrKronull.h"
#include "VyrShell.h"

std::unique_ptr<VyrExtrapolWireOnShellAtVtxOpr> VyrWireOnShellExtrSpecBorderAttr::CreateExtrapolationOperator(
    VyrVertex* vertex, VyrGeoFactory* factory, VyrBody* resultBody, VyrBody* shellBody, VyrKroJournalList* journal,
    VyrExtrapolWireOnShellContext* context) const {
  // Without a border the wire would only end where it meets itself.
  if (!context->GetOptions().checkSelfIntersection && GetShell()->IsClosed()) {
    // Both conditions must hold for the refusal: a closed shell and no check for
    // self-intersection. The caller then gets null instead of an element.
    VyrKronull();
    return nullptr;
  }
  auto element = std::make_unique<VyrExtrapolWireOnShellAtVtxBorderOpr>(vertex, GetShell(), factory, resultBody,
                                                                        shellBody, journal, context);
  // The constructor does not take this option, so it has to be set before the element is handed
  // out.
  element->SetExtrapolOnBorder(IsExtrapolatedOnBorder());
  return element;
}

// There is no refusal for closed shells here, because the length to achieve ends the wire even
// where no border does. The goal comes from the attribute and goes into the element, which passes
// it on to its successors.
std::unique_ptr<VyrExtrapolWireOnShellAtVtxOpr> VyrWireOnShellExtrSpecLengthAttr::CreateExtrapolationOperator(
    VyrVertex* vertex, VyrGeoFactory* factory, VyrBody* resultBody, VyrBody* shellBody, VyrKroJournalList* journal,
    VyrExtrapolWireOnShellContext* context) const {
  auto element = std::make_unique<VyrExtrapolWireOnShellAtVtxLengthOpr>(vertex, GetShell(), factory, resultBody,
                                                                        shellBody, GetLength(), journal, context);
  element->SetExtrapolOnBorder(IsExtrapolatedOnBorder());
  return element;
}
