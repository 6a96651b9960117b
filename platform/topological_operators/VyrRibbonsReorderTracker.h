#pragma once
#include <map>

#include "VyrFaceAnalyzer.h"

// What is remembered of fillet faces. A negative answer is failure.
class VyrRibbonsReorderTracker {
public:
  void Remember(const VyrFace* face, double radius, VyrFilletRadiusType radiusType, VyrFilletSectionType sectionType);

  int GetRadius(VyrFace* face, double& radius);
  int GetRadiusType(VyrFace* face, VyrFilletRadiusType& type);
  int GetSectionType(VyrFace* face, VyrFilletSectionType& type);

private:
  struct Fillet {
    double radius;
    VyrFilletRadiusType radiusType;
    VyrFilletSectionType sectionType;
  };
  template <class T>
  int Read(const VyrFace* face, T Fillet::*member, T& value) const;

  std::map<unsigned int, Fillet> fillets_;  // by the faces' tags
};
