#pragma once
#include <unordered_map>

#include "VyrTopology.h"
#include "VyrTrail.h"

// Ordered uses of cells of one dimension; a cell may come several times. May sit in several bodies. Editing is refused
// once the domain is frozen, while cells of frozen bodies may be added.
class VyrDomain : public VyrTopology {
public:
  VYR_META_CLASS(VyrDomain, VyrTopology)
  static constexpr int kTypeId = 0x8100003;

  // 3 for what stands in space, 2 for what lies in a face.
  virtual int GetSpaceDimension() const = 0;
  // 3 stands free, 1 outer, -1 inner, 2 inside a face.
  short GetLocation() const { return location_; }
  void SetLocation(int location);
  // Direct uses from 1, in walking order for wires and loops, with their sense: 1 or -1.
  int GetNbCells() const;
  VyrCell* GetCell(int i, short* orientation = nullptr) const;
  VyrUseList::Few GetUsesOf(const VyrCell* cell) const;
  // First position of a direct use, 0 when absent.
  int GetPosition(const VyrCell* cell, short* orientation = nullptr) const;
  // A wire whose ends are one vertex, a loop, a shell without free border; a lump of volumes never is.
  virtual bool IsClosed() const;
  // The domain lies inside a face and uses the cell once, so both sides of it touch the face.
  bool IsCrossedBy(const VyrCell& cell) const;
  // Face of a loop, volume of a shell in that body; null for a free domain.
  VyrCell* GetBoundedCell(const VyrBody* body) const;
  // Free ends in the domain's direction, null for a closed one. The tangents run along the wire.
  virtual void GetExtremities(VyrVertex*& first, VyrVertex*& last, VyrMathVector* firstTangent = nullptr,
                              VyrMathVector* lastTangent = nullptr) const;

  // Position 0 and size + 1 append. The cell is shared; the link is the p-curve of an edge in a loop.
  void AddCell(VyrCell* cell, short orientation = 1, int position = 0, VyrGeometry* link = nullptr);
  // Takes a cell out of another domain of the same kind, which has it once, and puts it last.
  void TakeCell(VyrCell* cell, VyrDomain& from, short orientation);
  void SetLink(VyrUse* use, VyrGeometry* link);
  // Drops uses (side 2: all); the cells stay alive with their own borders.
  void RemoveCell(const VyrCell* cell, short side = 2);
  void RemoveCell(int position);
  void RemoveAllCells();
  // Puts cells in the place of others and gives them the senses of these. Many take hardly longer than one.
  void ReplaceCells(const std::unordered_map<const VyrCell*, VyrListPtrVyrCell>& by);
  // Order and senses turned round.
  void Reverse();
  void Completed(int check = 0, const char* label = "", VyrTopData* data = nullptr) override;

  // The image of a domain that is moved by itself stands in the same bodies.
  void PlaceImage(VyrGeometry* image, const VyrCloneManager& manager) const override;

protected:
  VyrDomain(VyrGeoFactory* factory, int location);
  // Puts the images of the cells into a new domain. The orientation of faces turns round in a mirror, since the normals
  // of their surfaces do.
  VyrDomain* FillImage(VyrDomain* image, const VyrCloneManager& manager) const;

  // The edge at a position as the domain runs through it.
  VyrTrailStep GetStep(int i) const;

private:
  void BeginEdit();
  void SettleSenses();
  // Runs around a face.
  bool IsBorder() const;

  short location_;
};
