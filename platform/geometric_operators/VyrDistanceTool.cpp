/*
 * Answers the law as a composite one: a composite law is handed back as it is, a plain one is
 * wrapped at the first call and kept.
 */
#include "VyrDistanceTool.h"

#include "VyrCompositeLaw.h"
#include "VyrGeoFactory.h"
#include "VyrLawUtilities.h"

VyrDistanceTool::VyrDistanceTool(VyrGeoFactory* factory, VyrLaw* law) : factory_(factory), law_(law) {}

VyrCompositeLaw* VyrDistanceTool::GetLaw() const {
  if (!law_) return nullptr;
  if (VyrCompositeLaw* composite = dynamic_cast<VyrCompositeLaw*>(law_)) return composite;
  if (!wrapped_ && factory_) {
    VyrRawCollPV pieces;
    pieces.Append(law_);
    // The deleter captures this local pointer and not the tool, because copies share the wrapped
    // law and may outlive this one.
    VyrGeoFactory* factory = factory_;
    wrapped_.reset(VyrLawUtilities(factory).CreateCompositeLaw(pieces),
                   [factory](VyrCompositeLaw* law) { factory->Remove(law); });
  }
  return wrapped_.get();
}
