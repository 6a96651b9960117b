/*
 * Projects wires on a shell, along a direction if there is one, and keeps track of which cell came
 * from where. Lay passes the options to the images, lets LayWires of the base class build and
 * report them, and then copies the image list. GetCorrespondences reads that copy, so it has
 * something to tell only after a run.
 */
#include "VyrTopProjectWiresOnShell.h"

#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"

VyrTopProjectWiresOnShell::VyrTopProjectWiresOnShell(VyrGeoFactory* factory, VyrTopData* data,
                                                     const VyrMathDirection* direction, VyrBody* wires,
                                                     VyrBody* support, bool trapErrors)
    : VyrTopLayOnShell(factory, data, wires, support),
      journal_(VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()))),
      trapErrors_(trapErrors) {
  // With a journal set from the start, Report of the base class does not return early.
  SetJournal(journal_.get());
  if (direction) direction_ = *direction;
}

void VyrTopProjectWiresOnShell::SetMaxDistanceValue(double distance) {
  // Zero is a valid distance here; negative values and NaN are refused.
  if (!(distance >= 0)) throw VyrKroInputError("ProjectionDistanceNegative");
  maxDistance_ = distance;
}

void VyrTopProjectWiresOnShell::Lay(VyrBody* target) {
  VyrWireImages images(target, GetSoftwareConfiguration(), GetFaces());
  if (direction_) images.SetDirection(*direction_);
  if (maxDistance_) images.SetMaxDistance(*maxDistance_);
  if (trapErrors_) images.SetTrapErrors();
  if (onlyNearest_) images.SetOnlyNearest();
  if (getSight_) images.SetSight(getSight_);
  LayWires(images, target);
  // Taken only after LayWires, which drops removed points and follows the joins of Simplify. An
  // earlier copy would still hold the cells from before.
  images_ = images.GetImages();
}

void VyrTopProjectWiresOnShell::GetCorrespondences(VyrListPtrVyrCell& results, VyrListPtrVyrCell& references,
                                                   VyrListPtrVyrCell& supports, VyrRawColldouble& distances) {
  // Entry i of all four lists belongs to one image. The lists are appended to and not emptied
  // first.
  for (const VyrWireImages::Image& image : images_) {
    results.Append(image.cell);
    references.Append(image.source);
    supports.Append(image.face);
    distances.Append(image.distance);
  }
}

VyrTopProjectWiresOnShell* VyrCreateTopProjectWiresOnShell(VyrGeoFactory* factory, VyrTopData* data,
                                                           VyrMathDirection* direction, VyrBody* wires,
                                                           VyrBody* support) {
  // The direction may be null: direction_ then stays unset and the images get none.
  if (VyrIsMissing({factory, wires, support})) return nullptr;
  return new VyrTopProjectWiresOnShell(factory, data, direction, wires, support, false);
}

VyrTopProjectWiresOnShell* VyrCreateTopProjectWiresOnShellTrapError(VyrGeoFactory* factory, VyrTopData* data,
                                                                    VyrMathDirection* direction, VyrBody* wires,
                                                                    VyrBody* support) {
  if (VyrIsMissing({factory, wires, support})) return nullptr;
  // With trapped errors, a surface on which the projection fails is passed over and the others are
  // still tried.
  return new VyrTopProjectWiresOnShell(factory, data, direction, wires, support, true);
}
