#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "VyrLoopBorder.h"
#include "VyrSurLimits.h"

struct VyrUse;

// Border of a face in its parameter plane and in space. It takes a third of the memory of the face, so only those of
// the faces that were asked last stand ready.
class VyrFaceBorder {
public:
  // The place of a loop in the face that holds it so: a shared one may lie elsewhere than by itself.
  static short GetLocation(const VyrUse& loop);

  // The uses as they are read: put together from what is kept, counted from 0.
  class Uses {
  public:
    explicit Uses(const VyrFaceBorder& border) : border_(border) {}
    std::size_t size() const { return border_.count_; }
    VyrBorderUse operator[](std::size_t number) const { return border_.GetUse(number); }

    struct Iterator {
      VyrBorderUse operator*() const { return border.GetUse(number); }
      Iterator& operator++() { return ++number, *this; }
      bool operator!=(const Iterator& other) const { return number != other.number; }
      const VyrFaceBorder& border;
      std::size_t number;
    };
    Iterator begin() const { return {border_, 0}; }
    Iterator end() const { return {border_, size()}; }

  private:
    const VyrFaceBorder& border_;
  };

  // Built anew when the face has changed. Throws for a face without surface, or with a border edge that has no place on
  // it.
  static std::shared_ptr<const VyrFaceBorder> Get(const VyrFace* face);
  // Null where that would throw.
  static std::shared_ptr<const VyrFaceBorder> Find(const VyrFace* face);
  // Number that differs when anything has changed on which the border of the face depends. Single changes always show.
  // Throws as above.
  static std::uint64_t Sign(const VyrFace* face);
  // For a face that comes, and for one that goes.
  static void Expect();
  static void Forget(const VyrFace& face);
  // It shares the loops that it has in common with a known border on its surface.
  explicit VyrFaceBorder(const VyrFace* face, const VyrFaceBorder* known = nullptr);
  VyrFaceBorder(const VyrFaceBorder&) = delete;
  VyrFaceBorder& operator=(const VyrFaceBorder&) = delete;

  // Loop after loop, in walking order.
  Uses GetUses() const { return Uses(*this); }
  // Numbers (from 0) of the uses that come near a box in space.
  std::vector<int> FindUsesNear(const VyrMathBox& box, double tolerance) const;
  // The border without what lies inside the face.
  const VyrFlatBorder& GetFlatBorder() const { return flat_; }
  // Along a loop, counted from 0. Null when that lies inside the face.
  const std::shared_ptr<const VyrFlatChain>& GetChain(int loop) const { return parts_[loop].border->GetChain(); }
  // Smallest parameter rectangle of the face, within the surface's limits.
  const VyrSurLimits& GetParamLimits() const { return limits_; }
  const VyrMathBox& GetBox() const;
  // Largest gap of its edges.
  double GetGap() const { return gap_; }
  // A place inside the face, if there is one clear of the border: sought by `find` once.
  template <class Find>
  const std::optional<VyrSurParam>& GetInnerParam(Find find) const {
    if (!isInnerSought_) {
      inner_ = find();
      isInnerSought_ = true;
    }
    return inner_;
  }

private:
  struct Part {
    std::shared_ptr<const VyrLoopBorder> border;
    VyrLoop* loop;
    int first;  // number of its first use
  };
  static std::shared_ptr<const VyrFaceBorder> FindKnown(const VyrFace* face);
  VyrBorderUse GetUse(std::size_t number) const;
  // The part of the known border that has the same edges, beginning with the one that is expected there.
  std::shared_ptr<const VyrLoopBorder> FindPart(const VyrLoop& loop, short location, std::size_t& expected) const;
  void FindLimits(const VyrSurface* surface);
  void AddExtremes(VyrMathBox& box) const;
  bool IsUpToDate(const VyrFace* face);

  std::uint64_t signature_ = 0;
  unsigned long checkedAt_;
  bool isFinal_;
  std::vector<Part> parts_;
  std::size_t count_ = 0;  // of the uses
  VyrFlatBorder flat_;
  VyrSurLimits limits_;
  double gap_ = 0;
  mutable std::optional<VyrMathBox> box_;
  mutable bool isInnerSought_ = false;
  mutable std::optional<VyrSurParam> inner_;
  mutable VyrBoxTree tree_;  // over many parts
};
