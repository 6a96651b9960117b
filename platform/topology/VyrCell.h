#pragma once
#include <memory>

#include "VyrTopology.h"

class VyrFlatShapes;
class VyrLyingLinks;

// Base of vertex, edge, face and volume. A cell lies on a geometry with an orientation, and is bounded by cells of one
// dimension less: an edge by two vertices, a face by the edges of its loops, a volume by the faces of its shells. A
// link gives a cell its place on a cell that it bounds. Neighbours are always asked within a body or domain (null:
// everywhere), since a shared cell has other neighbours in each.
class VyrCell : public VyrTopology {
public:
  VYR_META_CLASS(VyrCell, VyrTopology)
  static constexpr int kTypeId = 0x8010004;
  ~VyrCell() override;
  void GetChildren(VyrListPtrVyrGeometry& children, int mask = 16) const override;
  void MakeWhole() const final {
    if (awaitsShape_) AskForShape();
  }
  void Completed(int check = 0, const char* label = "", VyrTopData* data = nullptr) override;

  // Point, edge curve or surface, null before it is set; with the cell's orientation on it, 1 or -1.
  virtual VyrGeometry* GetGeometry(short* orientation = nullptr) const;
  // Sets or replaces it in place; false when the cell is frozen.
  virtual bool SetGeometry(VyrGeometry* geometry, short orientation = 1);
  // Gives a new copy in the same factory the place of the original.
  virtual void LieAs(const VyrCell& original);
  bool HasGeometry() const { return geometry_ != nullptr; }
  short GetGeometryOrientation() const;
  void SetGeometryOrientation(short orientation);
  // The cell of a new polyhedral body gets its geometry from there when it is first asked for it.
  void AwaitShape(VyrFlatShapes* shapes);
  bool AwaitsShape() const { return awaitsShape_; }
  // The cell's own geometry on a cell that it bounds: point on edge curve, or p-curve. The side tells the ends of a
  // closed edge and the uses of a seam apart, 2 takes any.
  VyrGeometry* GetLink(const VyrCell* bounded, short side = 2) const;
  void SetLink(VyrCell* bounded, VyrGeometry* link, short side = 2);
  // A vertex's own point, the middle of an edge, an inner point of a face.
  VyrMathPoint GetRepresentativePoint() const;
  // The cell has its geometry on this very surface object.
  bool IsOnSurface(const VyrSurface* surface) const;
  // Ends on their curve and among the points of their vertices, limits as the orientation says. Gaps are no fault.
  bool Check() const;

  // Order of adding is order of walking; side 0 counts as 2. A vertex takes the place of the one at that end.
  void AddBoundingCell(VyrCell* border, short side, VyrGeometry* link = nullptr, VyrDomain* domain = nullptr);
  // Unhooks a vertex from an edge or an edge from a face; both live on.
  void RemoveBoundingCell(VyrCell* border, short side = 2);
  // At any level: a vertex bounds its edges and their faces. The side is 1, -1, or 2 for both, inside or indirect.
  bool IsBounding(const VyrCell* upper, short* side = nullptr) const;
  // 0 unrelated, 1 on the border of the other cell, 2 inside it.
  int GetPlaceIn(const VyrCell* cell) const;
  // Appends the border cells that two cells share: common edges first, then vertices on none of them.
  void GetCommonCells(const VyrCell* other, VyrListPtrVyrCell& cells, int dimension = -1) const;
  // Null for a face without border. The caller deletes it.
  VyrBorderIterator* CreateBorderIterator() const;

  // Appends the cells of the next dimension that this one bounds, each once.
  void GetBoundedCells(const VyrTopology* within, VyrListPtrVyrCell& cells) const;
  // Uses, not distinct cells: 1 is a free end or border, a seam gives 2.
  int GetNbBoundedCells(const VyrTopology* within) const;
  VyrBoundedIterator* CreateBoundedIterator(const VyrTopology* within) const;
  // The other cell across a border cell, null on a free border. Throws when there are several.
  VyrCell* GetNeighbourCell(const VyrCell* border, const VyrTopology* within) const;
  // First domain of the body that uses the cell directly.
  VyrDomain* GetBoundedDomain(const VyrBody* body) const;
  VyrBoundedDomainIterator* CreateBoundedDomainIterator(const VyrBody* body) const;
  // First body that holds the cell, null outside every body.
  VyrBody* GetBody() const;
  bool IsMadeBy(const VyrTopology* body) const { return body && body->GetTag() == makerTag_; }

  // Appends the cells of a body (null: of any) on which this one lies without bounding them, lowest dimension first.
  void GetLyingOnCells(VyrBody* support, VyrListPtrVyrCell& cells);
  // It lies on a border edge or vertex.
  bool IsOnBorderOfSupport() const;
  VyrLyingLinks& GetLyingLinks();
  // False for most cells, which then need no record of links.
  bool HasLyingLinks() const { return lyingLinks_ != nullptr; }

  // 1 marks an edge that only fills a gap or closes a parallel.
  int GetClosingMark() const { return closingMark_; }
  void SetClosingMark(VyrTopData* data, int mark = 1);

protected:
  VyrCell(VyrGeoFactory* factory, VyrBody* maker);
  void LeaveModel() override;
  // What lies in the model space, so unbounded geometry gives a finite box.
  VyrMathBox ClipToModel(const VyrMathBox& box) const;
  // Also on a frozen cell.
  void PutGeometry(VyrGeometry* geometry) {
    MakeWhole();
    ReplaceUse(geometry_, geometry);
  }
  // Null when the cell has its geometry.
  const VyrFlatShapes* GetAwaitedShapes() const;
  // Gives the cell what it has waited for.
  virtual void TakeShape(VyrGeoFactory&, VyrFlatShapes&) {}

private:
  void AskForShape() const;

  // Body that made the cell, by its tag: the cell may outlive it.
  unsigned int makerTag_ = 0;
  VyrGeometry* geometry_ = nullptr;
  std::unique_ptr<VyrLyingLinks> lyingLinks_;
  signed char orientation_ = 1;
  signed char closingMark_ = 0;
  bool awaitsShape_ = false;  // and rests on the VyrFlatShapes meanwhile
};
