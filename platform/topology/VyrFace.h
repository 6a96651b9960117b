#pragma once
#include "VyrCell.h"
#include "VyrMathBox.h"

class VyrFaceBorder;

// Cell of dimension 2: a piece of a surface inside its loops. The first loop is the outer one (location 1), the others
// lie inside it (-1) or inside the face (2). Faces cut from one face keep the same surface object.
class VyrFace : public VyrCell {
public:
  VYR_META_CLASS(VyrFace, VyrCell)
  static constexpr int kTypeId = 0x8012005;
  VyrFace(VyrGeoFactory* factory, VyrBody* maker);
  ~VyrFace() override;

  int GetTypeId() const override { return kTypeId; }
  int GetDimension() const override { return 2; }
  bool GetBoundingBox(VyrMathBox& box) const override;
  // Holds the face too, but may be larger. Found from corners, poles and control points without the border, so that
  // many faces can be sifted before a few are looked at.
  VyrMathBox GetLooseBox() const;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

  // Has a plane.
  bool IsFlat() const;
  VyrLoop* GetDomain(int i, short* location = nullptr) const;
  // The face's side on the surface; times its side in the shell of a solid it gives the normal into the matter.
  VyrSurface* GetSurface(short* orientation = nullptr) const;
  // The same surface with the other sign turns the face over; loops stay as they are.
  bool SetSurface(VyrSurface* surface, short orientation);
  VyrSurface* GetBasicSurface() const;
  // Smallest rectangle of surface parameters that holds the face.
  void GetParamLimits(VyrSurLimits& limits) const;
  // A place strictly inside, off the holes.
  bool GetInnerParam(VyrSurParam& param) const;
  // Unit normal with the face's side applied; false where it vanishes.
  bool EvalNormal(const VyrSurParam& at, VyrMathVector& normal) const;
  // Next (1) or previous (-1) edge in the loop; the side tells the uses of a seam apart.
  VyrEdge* GetNeighbourEdge(const VyrEdge* edge, short side = 2, int step = 1) const;
  void GetAdjacentFaces(const VyrTopology* within, VyrListPtrVyrFace& faces) const;
  // The face itself when it may be changed in place, else a copy that takes its place in the shell or goes into another
  // domain.
  VyrFace* SmartDuplicate(VyrBody* body, VyrDomain* shell, VyrKroJournalList* journal = nullptr,
                          VyrDomain* into = nullptr);

protected:
  void TakeShape(VyrGeoFactory& factory, VyrFlatShapes& shapes) override;

private:
  friend class VyrFaceBorder;
  bool FindLooseBox(VyrMathBox& box) const;
  bool AddLooseBorder(VyrMathBox& box, double& gap) const;

  // Of a frozen face that has its surface, once it was asked: the loose box or the tight one.
  struct KnownBox {
    VYR_IN_BLOCK_POOL()
    VyrMathBox box;
    bool isTight;
  };
  void NoteBox(const VyrMathBox& box, bool isTight) const;

  mutable int borderPlace_ = -1;  // among the borders that stand ready
  mutable std::unique_ptr<KnownBox> box_;
};
