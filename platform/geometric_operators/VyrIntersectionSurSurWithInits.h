#pragma once
#include "VyrCrvLimits.h"
#include "VyrIntersectionSurSur.h"
#include "VyrSkillValue.h"

// Follows the intersection of two surfaces from given places. Without inits it finds all branches, as its base does.
// Both surfaces may be one object, as along a free border; the answer is then the guide itself, once for each side.
class VyrIntersectionSurSurWithInits : public VyrIntersectionSurSur {
public:
  VYR_META_CLASS(VyrIntersectionSurSurWithInits, VyrIntersectionSurSur)
  VyrIntersectionSurSurWithInits(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* s1,
                                 VyrSurface* s2);

  // Init i is the pair at position i, counted from 0; its two points may lie apart. The sets stay the caller's. The
  // first sign times the first normal times the second one is the direction in which the curve leaves init 0. Between
  // inits: only the part of a curve from its first init to its last one is wanted; a closed curve without signs stays
  // whole.
  void SetStartingPoints(VyrSetOfSurParams* on1, VyrSetOfSurParams* on2, const int* signs = nullptr,
                         const double* tolerances = nullptr, bool betweenInits = true);
  // Inits are always brought onto the intersection.
  void SetConvergeInit(bool) {}
  // The curve is not cut at inits that it passes.
  void SetNonCutting(bool on);
  // Off: surfaces that coincide over an area are no reason to refuse them.
  void SetCheckSurfsOverlap(bool on) { checksOverlap_ = on; }
  // The surfaces touch along the curve, or nearly so: one contact curve from init 0 to the last one is wanted.
  void SetOnlyTangentComputation(bool on);
  // In tangent mode the curve follows these p-curves from one init to the other; one call for each piece of a chain. A
  // start index above the end index means that the guides run backwards.
  void UseGuidePCurves(VyrPCurve* g1, VyrPCurve* g2, const VyrCrvLimits& limits1, const VyrCrvLimits& limits2,
                       int orientationProduct, double tolerance, int initAtStart, int initAtEnd,
                       const double* unused = nullptr, int option = -1);

  // Numbers of the inits on the present curve, in the order of its parameter. Null without a curve.
  const VyrRawCollint* GetExitNumero();
  // Parameter of an init on the present curve; unset when the curve does not pass it.
  VyrCrvParam GetExitPoint(int initNumber);
  // Of the two candidate directions at the tangent point of init 0, writes those that carry a curve to the front and
  // answers their number.
  int ComputeMyUniqueTangentVector(VyrMathDirection* directions);

private:
  struct Guide {
    VyrPCurve* curves[2];
    VyrCrvLimits limits[2];
    bool isOpposite;  // the second one runs against the first
    int initAtStart, initAtEnd;
  };
  struct Init : VyrTraceNode {
    bool isOnCurve = false;  // without a tangent where branches cross
  };
  // An init that a curve passes, by the place in its nodes.
  struct Exit {
    int init;
    std::size_t node;
  };

  void Solve() override;
  void FollowInits();
  void ConvergeInits();
  std::vector<VyrSurSurBranch> CutAtInits(const VyrTracer& tracer, VyrSurSurBranch branch) const;
  std::vector<Exit> FindExits(const std::vector<VyrTraceNode>& nodes) const;
  void FollowGuides();
  bool FollowGuide(const Guide& guide, std::vector<VyrTraceNode>& nodes);
  void MoveBesidePole(const Guide& guide, std::vector<VyrTraceNode>& nodes) const;
  bool IsPole(int init) const;
  void EndInPole(const double* init, const VyrTraceNode& neighbour, VyrTraceNode& end) const;
  bool FindContacts(std::vector<VyrTraceNode>& nodes) const;
  bool AreNearer(const std::vector<VyrTraceNode>& contacts, const std::vector<VyrTraceNode>& nodes) const;

  VyrSetOfSurParams *on1_ = nullptr, *on2_ = nullptr;
  int sign_ = 0;
  bool betweenInits_ = true, isCut_ = true, checksOverlap_ = true, isTangent_ = false;
  std::vector<Guide> guides_;
  // Where the inits stand on the intersection.
  std::vector<Init> inits_;
  VyrRawCollint exitNumbers_;
};

VyrIntersectionSurSurWithInits* VyrCreateIntersection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                      VyrSurface* s1, VyrSurface* s2,
                                                      VyrSkillValue skill = VyrSkillAdvanced);
