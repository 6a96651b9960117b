#pragma once
#include <memory>
#include <vector>

#include "VyrCrvLimits.h"
#include "VyrGeoOperator.h"
#include "VyrGeoSearch.h"
#include "VyrMathPoint.h"
#include "VyrSurLimits.h"

// Base of the operators that answer with places or stretches on their inputs. Places stand in rising parameter of the
// first curve when there is one, else the nearest first. A getter that is asked before any run runs first. Without a
// solution GetDistance answers VyrMathInfinite; "none" is an answer, a failure throws.
class VyrGeoSolutions : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrGeoSolutions, VyrGeoOperator)

  // Where solutions count, borders included. Inputs of one kind are counted from 1.
  virtual void SetLimits(const VyrCrvLimits& limits, int which = 1);
  virtual void SetLimits(const VyrSurLimits& limits, int which = 1);
  // A length in space, taken as given.
  void SetTolerance(double tolerance);
  void SetMaxDistance(double distance);

  int Run() override;

  bool HasSolution();
  int GetNumberOfPoints();
  // Stands before the first place; the getters then answer for the first one.
  void BeginningPoint();
  bool NextPoint();
  double GetDistance();
  VyrCrvParam GetCurveParam(int which = 1);
  VyrSurParam GetSurParam(int which = 1);
  // Curves and surfaces are counted together, in the order given.
  VyrMathPoint GetMathPoint(int which = 1);
  // A new point in the factory on each call, the caller's.
  VyrPoint* CreatePoint(int which = 1);

  int GetNumberOfCurves();
  void BeginningCurve();
  bool NextCurve();
  // Start on one input is start on the other, so start may lie above end.
  void GetCurveParams(int which, VyrCrvParam& start, VyrCrvParam& end);
  void GetCurveParams(int which, VyrSurParam& start, VyrSurParam& end);
  double GetCurveDistance();
  // The stretch as a new p-curve on a surface that was given, limited to it; the caller's.
  virtual VyrPCurve* GetPCurve(int which = 1);

protected:
  // A curve or a surface with the limits in which solutions count.
  struct Input {
    VyrCurve* curve = nullptr;
    VyrSurface* surface = nullptr;
    VyrEdgeCurve* pointsOn = nullptr;  // holds the curve: points are made on it
    VyrCrvLimits curveLimits;          // empty: those of the curve
    VyrSurLimits surfaceLimits;

    std::shared_ptr<VyrPieceTree> tree;
    VyrGeoRange treeLimits, treeMost;  // limits of the input, present and largest, when the tree was made
  };
  // Parameters (u alone for a curve) and point on each input.
  struct Place {
    double at[3][2] = {};
    VyrMathPoint points[3];
    double distance = 0;
  };
  struct Stretch {
    Place start, end;
    double distance = 0;
    int number = 0;  // for the derived class, since stretches are put in order
    Place closest = {};
  };

  VyrGeoSolutions(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration);
  void AddInput(VyrCurve* curve, VyrEdgeCurve* pointsOn = nullptr);
  void AddInput(VyrSurface* surface);
  void ReplaceInput(int input, VyrCurve* curve);

  // The work of a run: fills the places and stretches, which are empty before. The base puts the places in order.
  virtual void Solve() = 0;
  // Called when limits were set again, for what a derived class has built on the old ones.
  virtual void LimitsChanged() {}
  // The pieces of an input (from 0) over its limits, kept from run to run; made anew when limits or input changed.
  VyrPieceTree& GetTree(int input);
  // Takes over what a search between two inputs found. A point that is no input has the number -1.
  void AddPlaces(const std::vector<VyrGeoPlace>& places, int inputA, int inputB);
  void AddStretches(const std::vector<VyrGeoStretch>& stretches, int inputA, int inputB);
  // Adds each place on a seam once more for the other side, up to four times on a torus.
  void AddSeamImages(int input);
  double GetResolution() const;
  // Says that something else changed that a run depends on.
  void ForgetRun() { done_ = false; }
  // The present place and stretch; throw when there is none.
  const Place& GetPlace();
  const Stretch& GetStretch();

  std::vector<Input> inputs_;
  std::vector<Place> places_;
  std::vector<Stretch> stretches_;
  double tolerance_;    // the resolution until it is set
  double maxDistance_;  // VyrMathInfinite until it is set

private:
  static void ReadLimits(const Input& input, VyrGeoRange& limits, VyrGeoRange& most);
  int FindInput(int which, bool isCurve) const;
  void RunIfNeeded();
  static Place MakePlace(const VyrGeoPlace& found, int inputA, int inputB);
  void Sort();

  bool done_ = false;
  int place_ = -1, stretch_ = -1;
};
