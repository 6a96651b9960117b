#pragma once
#include "VyrForward.h"

// Static debug services. There is no picture, but colours and modes read back. Nothing in the model changes.
class VyrKroDebug {
public:
  // Scale 0 to 15.
  static void PutColor(VyrGeometry* object, int red, int green = 0, int blue = 0);
  static void GetColor(const VyrGeometry* object, int& red, int& green, int& blue);
  static constexpr int kHidden = 7, kShown = 8;
  static void Show(VyrGeometry* object, int mode = kShown, const char* name = nullptr);
  static int GetMode(const VyrGeometry* object);
  // Type, tag, place and children.
  static void Dump(const VyrGeometry* object, VyrKroOutput& out);
  // Tally of nuplet references, 1 taken, 0 released. It decides nothing about life.
  static void VyrTopRibNupletCell(VyrGeometry* cell, int add);
  static VyrGeoFactory* VyrCreateKroContainer(int scaleCategory, double resolution);
};

class VyrKroDebugUI {
public:
  static void AddText(const char*, VyrGeometry*, const VyrMathPoint&, const char*, int) {}
};
