#pragma once
#include <functional>
#include <memory>
#include <tuple>

#include "VyrCrvLimits.h"
#include "VyrForward.h"
#include "VyrSurLimits.h"

// Surfaces and curves grow in place, also those of frozen bodies. While one of these lives, what the factory held
// before keeps note of itself when it first changes, and comes back to that in the end. One inside another joins it:
// only the outermost one puts back.
class VyrGrownShapes {
public:
  explicit VyrGrownShapes(VyrGeoFactory* factory);
  ~VyrGrownShapes();
  VyrGrownShapes(const VyrGrownShapes&) = delete;
  VyrGrownShapes& operator=(const VyrGrownShapes&) = delete;

  // What has grown so far stays as it is.
  void Accept();
  // Made since.
  bool IsNew(const VyrGeometry* object) const;
  // Limits before it changed, of a curve the largest ones; null for what has not.
  const VyrSurLimits* GetFormerLimits(const VyrSurface* surface) const;
  const VyrCrvLimits* GetFormerLimits(const VyrCurve* curve) const;
  // In the end the curve reaches that far all the same: something new lies there.
  void KeepReach(VyrCurve* curve, const VyrCrvLimits& limits);

  // An object calls this before it changes these members of its own.
  template <class Owner, class... Members>
  static void Keep(Owner& owner, Members&... members) {
    const void* const key = std::get<0>(std::tuple(&members...));
    if (!IsWanted(owner, key)) return;
    Note(owner, key,
         [kept = std::tuple<Members...>(members...), present = std::tie(members...)]() mutable { present = kept; });
  }
  // The same for members that do not come back by assignment. The key is the address of one.
  static bool IsWanted(const VyrGeometry& owner, const void* key);
  static void Note(VyrSurface& owner, const void* key, std::function<void()> putBack);
  static void Note(VyrCurve& owner, const void* key, std::function<void()> putBack);

private:
  struct Notes;
  static thread_local Notes* current_;

  std::unique_ptr<Notes> own_;
  Notes* notes_;
};
