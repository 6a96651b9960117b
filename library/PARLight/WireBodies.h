#pragma once
#include <vector>

#include "VyrBody.h"
#include "VyrGeoFactory.h"

// Scratch bodies of one wire each. The tools may replace one, and the old one has then left the factory.
struct WireBodies {
  explicit WireBodies(VyrGeoFactory* f) : factory(f) {}
  ~WireBodies() {
    for (VyrBody* const body : bodies) {
      if (body) factory->Remove(body);
    }
  }
  WireBodies(const WireBodies&) = delete;
  WireBodies& operator=(const WireBodies&) = delete;

  VyrBody*& Add(VyrDomain* wire) {
    bodies.push_back(factory->CreateBody());
    bodies.back()->AddDomain(wire, 3);
    return bodies.back();
  }

  VyrGeoFactory* factory;
  std::vector<VyrBody*> bodies;
};
