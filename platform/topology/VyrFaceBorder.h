#pragma once
#include <cstdint>
#include <memory>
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

// Border of a face in its parameter plane and in space. It takes a third of the memory of the face, so only those of
// the faces that were asked last stand ready.
class VyrFaceBorder {
public:
  // The uses as they are read: put together from what is kept, counted from 0.
  class Uses {
  public:
    explicit Uses(const VyrFaceBorder& border) : border_(border) {}
    std::size_t size() const { return border_.uses_.size(); }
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
  // Number that differs when anything has changed on which the border of the face depends. Single changes always show.
  // Throws as above.
  static std::uint64_t Sign(const VyrFace* face);
  // For a face that comes, and for one that goes.
  static void Expect();
  static void Forget(const VyrFace& face);
  // What the face has in common with a known border on its surface is taken from there.
  explicit VyrFaceBorder(const VyrFace* face, const VyrFaceBorder* known = nullptr);
  VyrFaceBorder(const VyrFaceBorder&) = delete;
  VyrFaceBorder& operator=(const VyrFaceBorder&) = delete;

  // Loop after loop, in walking order.
  Uses GetUses() const { return Uses(*this); }
  // Numbers (from 0) of the uses that come near a box in space.
  std::vector<int> FindUsesNear(const VyrMathBox& box, double tolerance) const;
  // The border without what lies inside the face.
  const VyrFlatBorder& GetFlatBorder() const { return flat_; }
  // Smallest parameter rectangle of the face, within the surface's limits.
  const VyrSurLimits& GetParamLimits() const { return limits_; }
  const VyrMathBox& GetBox() const { return GetBoxes().whole; }
  // Largest gap of its edges.
  double GetGap() const { return gap_; }

private:
  struct Use {
    VyrCell* cell;
    VyrLoop* loop;
    VyrPCurve* pcurve;  // none for a vertex
    int piece;          // of the flat border, or of what lies inside the face
    short side;
  };
  // Made when they are asked for: curves on surfaces take long, and many borders only tell what is inside.
  struct Boxes {
    VyrMathBox whole;
    std::vector<VyrMathBox> uses;  // a few
    VyrBoxTree tree;               // over many
  };
  static std::shared_ptr<const VyrFaceBorder> FindKnown(const VyrFace* face);
  VyrBorderUse GetUse(std::size_t number) const;
  void AddLoop(const VyrFace* face, VyrLoop* loop, short location);
  void FindLimits(const VyrSurface* surface);
  const Boxes& GetBoxes() const;
  void AddExtremes(VyrMathBox& box) const;
  bool IsUpToDate(const VyrFace* face);

  std::uint64_t signature_;
  unsigned long checkedAt_;
  bool isFinal_;
  std::vector<Use> uses_;
  std::vector<VyrFlatBorder::Piece> inner_;
  VyrFlatBorder flat_;
  mutable std::unique_ptr<const Boxes> boxes_;
  VyrSurLimits limits_;
  double gap_ = 0;
};
