#pragma once
#include <array>
#include <vector>

#include "VyrMathConstants.h"
#include "VyrMathPoint.h"

// Triangles in a tree of boxes that are turned to fit them. It finds what is nearest in another tree; that costs hardly
// more for many triangles than for few. Boxes are made when a search first comes to them.
class VyrFacetTree {
public:
  struct Facet {
    std::array<VyrMathPoint, 3> corners;
    int owner;
    // Only the side from the second corner to the third surely belongs to the owner.
    bool isLoose = false;
  };
  explicit VyrFacetTree(std::vector<Facet> facets);

  struct Nearest {
    double distance = VyrMathInfinite;  // the owners may be farther apart where facets are loose
    double greatest = VyrMathInfinite;  // some owners surely are no farther apart
    // Owners of the facets that are as near, or no more than the tolerance farther away, in rising order.
    std::vector<int> here, there;
  };
  Nearest FindNearest(const VyrFacetTree& other, double tolerance) const;

private:
  class Search;
  struct Node {
    VyrMathPoint centre;
    std::array<VyrMathVector, 3> halves;  // square to each other
    double radius;
    int from, to;   // among the facets in their order
    int first = 0;  // of two children; 0 before they are made
  };
  // Facets that were nearest in a search: the next one of the same two trees begins there. The other tree is only
  // compared, it may be gone.
  struct Start {
    const VyrFacetTree* other;
    int here, there;
  };
  Start FindStart(const VyrFacetTree& other) const;
  void NoteStart(const Start& start) const;
  Node Fit(int from, int to) const;
  // Answers the place of the first child; the other one follows it.
  int Open(int at) const;

  std::vector<Facet> facets_;
  mutable std::vector<int> order_;
  mutable std::vector<Node> nodes_;
  mutable std::vector<Start> starts_;  // of the last searches, the latest one last
};
