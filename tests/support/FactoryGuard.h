#pragma once
#include <gtest/gtest.h>

#include <memory>
#include <set>
#include <vector>

#include "VyrGeoFactory.h"

// Fails the test when the factory ends up with other objects than it held at first.
class FactoryGuard {
public:
  explicit FactoryGuard(VyrGeoFactory* factory);
  ~FactoryGuard();
  FactoryGuard(const FactoryGuard&) = delete;
  FactoryGuard& operator=(const FactoryGuard&) = delete;

private:
  VyrGeoFactory* factory_;
  std::set<unsigned int> before_;
};

// Closes the factory of a test that leaves its bodies in it. Fails the test when they are not all that it holds.
void CloseFactoryOfBodies(VyrGeoFactory* factory);

// Test with a factory of its own, in which nothing may be left but the bodies that Keep was told, which go at the end.
class FactoryTest : public testing::Test {
protected:
  FactoryTest();
  ~FactoryTest() override;

  // Removes the object with what only it uses at the end of the test.
  template <class T>
  T* Keep(T* object) {
    kept_.push_back(object);
    return object;
  }

  VyrGeoFactory* factory_;

private:
  std::unique_ptr<FactoryGuard> guard_;
  std::vector<VyrGeometry*> kept_;
};
