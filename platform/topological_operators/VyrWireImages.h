#pragma once
#include <functional>
#include <utility>
#include <vector>

#include "VyrForward.h"
#include "VyrMathDirection.h"
#include "VyrSight.h"
#include "VyrWireImagePhase.h"

// Images of wires on faces, square to them or along a direction: new edges that run as the wire does, cut at the edges
// of the faces, strung together across these. Where an edge lies on a face already it keeps its p-curve. What is made
// lies on its carriers by quiet links.
class VyrWireImages {
public:
  VyrWireImages(VyrBody* into, VyrSoftwareConfiguration* configuration, const VyrListPtrVyrFace& faces);

  // Only what is no farther from the faces counts, and each part of a wire has one image, on the nearest face.
  void SetLayDown(double tolerance);
  // What is laid down past a corner of joined sheets goes along their edges there, as cuts need it, not straight on.
  // What lies on one sheet may lie off the next one by the step between them.
  void SetForCut() { parts_.isForCut = true; }
  void SetDirection(const VyrMathDirection& direction) { parts_.direction = direction; }
  void SetMaxDistance(double distance) { parts_.maxDistance = distance; }
  // Of several images of a wire only the nearest one.
  void SetOnlyNearest() { onlyNearest_ = true; }
  void SetSight(std::function<VyrSight(VyrFace*)> getSight) { parts_.getSight = std::move(getSight); }
  // Edges that cannot be projected on a face are left out there.
  void SetTrapErrors() { parts_.trapsErrors = true; }

  // New edges that follow each other, or a single vertex when the wire has shrunk to a point.
  struct String {
    VyrListPtrVyrEdge edges;
    VyrVertex* point = nullptr;
  };
  // An edge, or a vertex that stands for a whole edge, with the edge it comes from and the face on which it lies.
  struct Image {
    VyrCell* cell;
    VyrEdge* source;
    VyrFace* face;
    VyrCell* carrier;
    double distance;  // the largest one
  };
  // An end of a new edge, with what it comes from.
  struct End {
    VyrVertex* vertex;
    VyrCell *source, *carrier;
    int side;  // 1 or 2 where the border of the faces cuts the start or the end of a wire off, else 0
  };
  // Where a wire leaves the faces.
  struct Loss {
    VyrEdge* source;
    VyrCrvParam at;
  };

  std::vector<String> Run(VyrDomain* wire);
  // Of all runs.
  const std::vector<Image>& GetImages() const { return images_; }
  const std::vector<End>& GetEnds() const { return ends_; }
  const std::vector<Loss>& GetLosses() const { return losses_; }
  // Drops what has been removed from the model, and takes what cells have become since.
  void ForgetRemoved();
  void Follow(const VyrKroJournalList& journal);

private:
  // All that there is of its images, in order.
  void FindPieces();

  VyrWireImageParts parts_;
  bool onlyNearest_ = false;
  std::vector<Image> images_;
  std::vector<End> ends_;
  std::vector<Loss> losses_;
};
