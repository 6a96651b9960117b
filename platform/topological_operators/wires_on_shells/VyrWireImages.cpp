/*
 * Runs the search for the images of a wire on a set of faces, from loose pieces to finished
 * strings. The phases work one after the other on the shared parts_, so their order matters:
 * pieces are found, chained, thinned out and only then made into strings. Afterwards Follow and
 * ForgetRemoved keep the recorded images and ends in step with changes to the cells.
 */
#include "VyrWireImages.h"

#include <algorithm>
#include <utility>

#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrKroJournalList.h"
#include "VyrVertex.h"
#include "VyrWireImageFinder.h"
#include "VyrWireImageMaker.h"
#include "VyrWireImageSifter.h"
#include "VyrWireImagesAlongEdges.h"
#include "VyrWireImagesInChains.h"
#include "VyrWireImagesInCorners.h"
#include "VyrWireImagesInGaps.h"
#include "VyrWireImagesLaidDown.h"
#include "VyrWireImagesOverGaps.h"
#include "VyrWireImagesTakenOver.h"

VyrWireImages::VyrWireImages(VyrBody* into, VyrSoftwareConfiguration* configuration, const VyrListPtrVyrFace& faces)
    : parts_(into, configuration, faces) {}

void VyrWireImages::SetLayDown(double tolerance) {
  // A tolerance below the resolution is raised to it. That layDown has a value is what switches
  // FindPieces to its other branch.
  parts_.layDown = parts_.maxDistance = std::max(tolerance, parts_.resolution);
}

std::vector<VyrWireImages::String> VyrWireImages::Run(VyrDomain* wire) {
  parts_.wire = VyrImagedWire(*wire);
  parts_.pieces.clear();
  parts_.points.clear();
  parts_.drawings.clear();
  // The full search is left out only if laying down can take over the images.
  if (!parts_.layDown || !VyrWireImagesTakenOver(parts_).TakeOver()) FindPieces();
  VyrWireImagesInChains strung(parts_);
  // Chains hold indexes into the pieces, which must therefore keep their places until the strings
  // are made.
  std::vector<std::vector<int>> chains = strung.ChainPieces();
  VyrWireImageSifter(parts_).DropWithinGaps(chains);
  strung.DropNeedless(chains);
  if (onlyNearest_) strung.KeepNearest(chains);
  return VyrWireImageMaker(parts_, images_, ends_).MakeStrings(chains);
}

void VyrWireImages::FindPieces() {
  const bool isLaidDown = parts_.layDown.has_value();
  VyrWireImagesAlongEdges edges(parts_);
  VyrWireImagesLaidDown laidDown(parts_);
  VyrWireImagesInCorners corners(parts_);
  VyrWireImageSifter sifter(parts_);
  VyrWireImageFinder(parts_).Run();
  edges.LeaveBordersOfTips();
  sifter.DropSeenInParts();
  sifter.DropWithinGaps();
  if (isLaidDown) {
    sifter.DropFarther();
    laidDown.JoinEnds();
    edges.FollowEdges();
  } else {
    VyrWireImagesInGaps(parts_).Find();
    if (!parts_.direction) sifter.DropEndsSeenTwice();
  }
  VyrWireImagesOverGaps(parts_).GoOn();
  if (isLaidDown) laidDown.LayNodesBetweenFaces();
  sifter.DropWaysAcrossGaps();
  corners.MeetBesideCorners();
  corners.DropWithinCorners();
  sifter.DropStumps();
  corners.EndBesideBorder();
  corners.DropWithinCorners();  // what has come back to the corner where it began
  if (!isLaidDown) corners.EndAtCorners();
  if (!isLaidDown || parts_.isForCut) edges.LayAlongJoints();
  // Comes last, since it has to see the pieces that are left.
  if (isLaidDown) laidDown.FindLosses(losses_);
}

void VyrWireImages::ForgetRemoved() {
  std::erase_if(images_, [](const Image& image) { return image.cell->IsDeleted(); });
  std::erase_if(ends_, [](const End& end) { return end.vertex->IsDeleted(); });
}

// Images whose cells have become one are merged and keep the larger distance: 0.02 and 0.05 give
// 0.05. An image for which the journal finds nothing is dropped, while ends are only cleared of
// deleted vertices.
void VyrWireImages::Follow(const VyrKroJournalList& journal) {
  std::vector<Image> followed;
  for (const Image& image : images_) {
    VyrListPtrVyrGeometry lasts;
    journal.FindLasts(image.cell, lasts);
    if (!lasts.Size()) continue;
    auto* const cell = static_cast<VyrCell*>(lasts[1]);
    const auto known = std::find_if(followed.begin(), followed.end(), [&](const Image& i) { return i.cell == cell; });
    if (known == followed.end()) {
      followed.push_back(image);
      followed.back().cell = cell;
    } else {
      known->distance = std::max(known->distance, image.distance);
    }
  }
  images_ = std::move(followed);
  ForgetRemoved();
}
