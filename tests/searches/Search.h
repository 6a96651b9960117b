#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <random>
#include <string>
#include <vector>

#include "VyrForward.h"
#include "VyrHybSelectionMode.h"
#include "VyrKroContainer.h"
#include "VyrMathAxis.h"
#include "VyrMathPoint.h"
#include "VyrMathVector.h"
#include "VyrTopData.h"

// Numbers of one run, the same on every machine.
class Dice {
public:
  explicit Dice(unsigned seed) : engine_(seed) {}
  double Between(double low, double high) { return low + (high - low) * (engine_() / 4294967296.0); }
  int Below(int count) { return static_cast<int>(engine_() % count); }
  bool Chance(double part) { return Between(0, 1) < part; }

private:
  std::mt19937 engine_;
};

// Runs seeds, each in a process of its own, and prints those that answer something or throw it: a fault in words, or
// "R" and a refusal. Then counts them. The program's arguments are the first seed and the one after the last. A seed
// may take so many seconds of processor time.
int SearchSeeds(int argc, char** argv, const std::function<std::string(int seed)>& run, int seconds = 60);

// A number from the environment.
double GetSetting(const char* name, double otherwise);

// Which of so many checks a seed runs: each in its turn, or always the one that KIND names.
int PickKind(int seed, int count);

// Runs seeds each of which builds a scene of its own for one of the checks.
template <class Scene>
int SearchScenes(int argc, char** argv, const std::vector<std::function<std::string(Scene&)>>& checks) {
  return SearchSeeds(argc, argv, [&](int seed) {
    Scene scene(seed);
    return checks[PickKind(seed, static_cast<int>(checks.size()))](scene);
  });
}

// What the checks of one seed build in. The bodies go with it.
class SearchScene {
public:
  SearchScene(const SearchScene&) = delete;
  SearchScene& operator=(const SearchScene&) = delete;

protected:
  explicit SearchScene(int seed);
  ~SearchScene();

  Dice dice_;
  VyrGeoFactory* const factory_;
  VyrTopData data_;
};

// Solids built step by step as a modeller's user does. Every step is measured against what the volumes of the common
// part and of the union must be together, the result is checked, and a fault ends the run: Fault holds its words.
//
// Settings of the environment put all parts a little off:
//   HAIR  moves each part by up to so much     HAIRAT  only at these steps, as 3,7
//   GROW  makes it larger or smaller           TWIST   turns it, in radians
//   SKIP  leaves steps out                     VERBOSE tells each step
//   POLY  makes balls, pins and cones of triangles that lie so near to them
class Workshop {
public:
  using Fault = std::string;

  explicit Workshop(unsigned seed);
  ~Workshop();
  Workshop(const Workshop&) = delete;
  Workshop& operator=(const Workshop&) = delete;

  VyrGeoFactory* GetFactory() const { return factory_; }
  Dice& GetDice() { return dice_; }
  // Places of all that follows.
  void SetFrame(const VyrMathAxis& frame) { frame_ = frame; }

  VyrBody* Block(VyrMathPoint corner, double x, double y, double z);
  VyrBody* Pin(VyrMathPoint foot, VyrMathVector along, double radius, double height);
  VyrBody* Cone(VyrMathPoint foot, VyrMathVector along, double radius, double height);
  VyrBody* Ball(VyrMathPoint centre, double radius);
  VyrBody* Ring(VyrMathPoint centre, VyrMathVector along, double major, double minor);
  // Of the points' outline, which lies in a plane, along a vector.
  VyrBody* Prism(std::vector<VyrMathPoint> outline, VyrMathVector along);
  VyrBody* Sheet(VyrMathPoint corner, VyrMathVector u, VyrMathVector v);

  // Null stands for nothing: an empty common part.
  VyrBody* Unite(VyrBody* first, VyrBody* second) { return Combine(first, second, 0); }
  VyrBody* Cut(VyrBody* body, VyrBody* tool) { return Combine(body, tool, 1); }
  VyrBody* Common(VyrBody* first, VyrBody* second) { return Combine(first, second, 2); }
  // On the side to which the sheet's normal points, and on the other one.
  std::pair<VyrBody*, VyrBody*> Part(VyrBody* body, VyrBody* sheet);

  // With more room between them than the resolution: a union then leaves the first one as it is.
  bool AreApart(VyrBody* first, VyrBody* second) const;
  double GetVolume(VyrBody* body) const;
  // Throws what is wrong with the value, if anything.
  void Expect(const char* what, double value, double expected, double room) const;

private:
  VyrBody* Combine(VyrBody* first, VyrBody* second, int way);
  VyrBody* Trim(VyrBody* first, VyrBody* second, VyrHybSelectionMode sides);
  void Check(const char* what, VyrBody* body) const;
  // The axis of a part that stands at a place of the frame, put off as the settings say.
  VyrMathAxis Stand(const VyrMathPoint& at, const VyrMathVector& along, const VyrMathVector& x);
  double Size(double size);
  bool IsOff(const char* steps) const;
  double GetRoom(VyrBody* first, VyrBody* second) const;
  double GetArea(VyrBody* body) const;

  VyrGeoFactory* factory_;
  Dice dice_, nudges_;
  VyrMathAxis frame_;
  int step_ = 0;
  mutable std::map<const VyrBody*, double> volumes_, areas_;  // bodies stay as they are
};

// Makes each product once a seed and tells what is wrong with any. PRODUCT=name takes one of them only.
int SearchProducts(int argc, char** argv, const std::map<std::string, void (*)(Workshop&, Dice&)>& products);
