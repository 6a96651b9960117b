/*
 * Keeps a distance law and hands it out as a composite law, wrapping a plain one on first use and
 * reusing that wrapper.
 */
#include "VyrDistanceTool.h"

#include "VyrCompositeLaw.h"
#include "VyrGeoFactory.h"
#include "VyrLawUtilities.h"
#include "VyrRef.h"

VyrDistanceTool::VyrDistanceTool(VyrGeoFactory* factory, VyrLaw* law)
    : factory_(factory), law_(law), held_(law && law->GetFactory() ? law : nullptr) {}

VyrCompositeLaw* VyrDistanceTool::GetLaw() const {
  if (!law_) return nullptr;
  if (VyrCompositeLaw* composite = dynamic_cast<VyrCompositeLaw*>(law_)) return composite;
  if (!wrapped_ && factory_) {
    VyrRawCollPV pieces;
    pieces.Append(law_);
    // Tools may go after their factory.
    const VyrRef<VyrCompositeLaw> made(VyrLawUtilities(factory_).CreateCompositeLaw(pieces));
    // The captured reference keeps the composite alive, so its factory can still be asked for;
    // without a factory there is nothing to remove.
    wrapped_.reset(made.get(), [made](VyrCompositeLaw* law) {
      if (VyrGeoFactory* const factory = law->GetFactory()) factory->Remove(law);
    });
  }
  return wrapped_.get();
}
