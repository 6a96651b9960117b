#pragma once
#include "PlaceOnWire.h"
#include "VyrAs.h"
#include "VyrScratch.h"

// What distance tools share that look for the images of points.

// The body itself, or a new one around a free cell or domain that goes with this object.
class AsBody {
public:
  AsBody(VyrGeoFactory* factory, VyrGeometry* geometry);
  VyrBody* Get() const { return body_; }

private:
  VyrScratch<VyrBody> made_;
  VyrBody* body_;
};

// Null when the body begins with something else.
VyrVertex* GetFirstVertex(const VyrBody* body);
VyrWire* GetFirstWire(const VyrBody* body);

// Takes the parameter of the nearest place on the edge; false when the vertex lies off it.
bool ProjectOnEdge(const VyrVertex& vertex, VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                   PlaceOnWire& found);
// The distance that the law asks there. The mappings hold one law for each edge, or are null.
double EvalDistance(const VyrLaw& law, VyrLaw* const* mappings, const PlaceOnWire& place, double resolution);
// The same at the end (side 0) or at the start (side 1) of a guide.
double EvalDistanceAtEnd(const VyrLaw& law, VyrLaw* const* mappings, const VyrDomain* guide, int side);

// Where an image starts from: a vertex that lies on a wire, perhaps beside its cells, and the distance that the law
// asks there, negative on the other side.
struct ImageStart {
  ImageStart(VyrGeoFactory* factory, VyrTopData* topData, const VyrCompositeLaw* law, VyrLaw** mappings,
             VyrGeometry* wire, VyrGeometry* vertex);
  bool IsFound() const { return place.edge != nullptr; }

  const AsBody body;
  VyrVertex* const vertex;
  PlaceOnWire place;
  double distance = 0;
};
