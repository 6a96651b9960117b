#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "VyrBoxTree.h"
#include "VyrCrvParam.h"
#include "VyrFlatBorder.h"
#include "VyrForward.h"
#include "VyrSurLimits.h"

// One use of an edge on the border of a face, or a lone vertex inside it.
struct VyrBorderUse {
  VyrEdge* edge = nullptr;
  VyrVertex* vertex = nullptr;  // only when there is no edge
  VyrLoop* loop = nullptr;
  short side = 0;  // the edge's side in the face, 2 inside it
  VyrPCurve* pcurve = nullptr;
  VyrCrvParam start, end;  // on the p-curve, as the loop runs
  VyrMathVector2D shift;   // whole periods that join the p-curve to the one before it
};

// Border of a face in its parameter plane and in space. It takes more than half as much memory as the face, so only
// those of the faces that were asked last stand ready.
class VyrFaceBorder {
public:
  // Built anew when the face has changed. Throws for a face without surface, or with a border edge that has no place on
  // it.
  static std::shared_ptr<const VyrFaceBorder> Get(const VyrFace* face);
  // For a face that goes.
  static void Forget(const VyrFace& face);
  explicit VyrFaceBorder(const VyrFace* face);
  VyrFaceBorder(const VyrFaceBorder&) = delete;
  VyrFaceBorder& operator=(const VyrFaceBorder&) = delete;

  // Loop after loop, in walking order.
  const std::vector<VyrBorderUse>& GetUses() const { return uses_; }
  // Numbers (from 0) of the uses that come near a box in space.
  std::vector<int> FindUsesNear(const VyrMathBox& box, double tolerance) const { return tree_.Find(box, tolerance); }
  // The border without what lies inside the face.
  const VyrFlatBorder& GetFlatBorder() const { return *flat_; }
  // Smallest parameter rectangle of the face, within the surface's limits.
  const VyrSurLimits& GetParamLimits() const { return limits_; }
  const VyrMathBox& GetBox() const { return box_; }
  // Largest gap of its edges.
  double GetGap() const { return gap_; }

private:
  // What the border was built from.
  struct Source {
    unsigned int tag;  // never given again, unlike an address
    double start, end;
    bool operator==(const Source&) const = default;
  };
  static std::vector<Source> ReadSources(const VyrFace* face);
  void AddLoop(const VyrFace* face, VyrLoop* loop, short location);
  void FindLimits(const VyrSurface* surface);
  void FindBox(const VyrSurface* surface);
  void AddExtremes(const VyrSurface* surface);
  bool IsUpToDate(const VyrFace* face);

  std::vector<Source> sources_;
  unsigned long checkedAt_;
  bool isFinal_;
  std::vector<VyrBorderUse> uses_;
  std::optional<VyrFlatBorder> flat_;
  VyrBoxTree tree_;
  VyrSurLimits limits_;
  VyrMathBox box_;
  double gap_ = 0;
};
