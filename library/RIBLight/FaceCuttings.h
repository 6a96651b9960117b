#pragma once
#include <memory>

#include "VyrRibForward.h"

// Edges that cut faces, each with the side of the face that is kept and a flag. Hosts hand them over as a set of
// containers: faces, and for each of them a list of edges, of sides and of flags.
class FaceCuttings {
public:
  struct Containers {
    VyrListPtrVyrFace* faces;
    VyrRawCollPV *edges, *sides, *flags;
  };

  FaceCuttings();
  FaceCuttings(const FaceCuttings&) = delete;
  FaceCuttings& operator=(const FaceCuttings&) = delete;
  ~FaceCuttings();

  // Once on each face.
  void Add(VyrFace* face, VyrEdge* edge, short side, bool flag);
  // Instead of those that are there. A copy needs containers that were made before.
  void TakeOver(const Containers& given);
  void Copy(const Containers& given);
  Containers Release();
  static void Delete(const Containers& given);
  // The containers stay.
  void RemoveAll();

  // The lists themselves; false for a face without.
  bool Find(VyrFace* face, VyrListPtrVyrEdge*& edges, VyrRawCollint** sides, VyrRawCollint** flags) const;
  // The other faces that the edge cuts.
  void GetFacesAcross(VyrFace* face, VyrEdge* edge, VyrListPtrVyrFace& faces) const;

private:
  std::unique_ptr<VyrListPtrVyrFace> faces_;
  std::unique_ptr<VyrRawCollPV> edges_;  // for each face an owned list, as in the next two
  std::unique_ptr<VyrRawCollPV> sides_;
  std::unique_ptr<VyrRawCollPV> flags_;
};
