#pragma once
#include "VyrGeometry.h"
#include "VyrUseList.h"

// Base of cells, domains and bodies. An object lists what it holds (a body its domains, a domain its cells, a face its
// loops, an edge its vertices) and what holds it, so nothing is found by scanning a body. "In this body" is answered by
// climbing from holder to holder. A frozen object is read-only: marks, attributes and lying links may still change.
// Links of a removed object to what it held stay readable.
class VyrTopology : public VyrGeometry {
public:
  VYR_META_CLASS(VyrTopology, VyrGeometry)
  static constexpr int kTypeId = 0x8000002;
  ~VyrTopology() override;

  // Vertex 0 to volume 3; of a domain that of its cells, of a body the highest one, -1 when it is empty.
  int GetDimension() const override = 0;
  // Unbounded, or reaching the border of the model space.
  bool IsInfinite() const;
  bool GetBoundingBox(VyrMathBox& box) const override;
  void GetChildren(VyrListPtrVyrGeometry& children, int mask = 16) const override;

  bool IsFrozen() const { return frozen_; }
  bool IsPolyhedral() const { return polyhedral_; }
  // What every copy has from its original, whichever body has made it.
  void TakeMarksOf(const VyrTopology& original) { polyhedral_ = original.polyhedral_; }
  // Fills an empty copy in the same factory: the uses of the original, with an image for each object that it holds.
  // Links go over as they are, since they belong to curves that copies share. What has passed the checks of the
  // original is not checked again.
  template <class GetImage>
  void HoldAs(const VyrTopology& original, const GetImage& getImage) {
    for (const VyrUse& use : original.uses_) Hold(getImage(use.held), use.sense, 0, use.GetLink());
  }
  // Not frozen, and held by no other body (null: by one at most).
  bool CanBeChangedIn(const VyrBody* body = nullptr) const;
  // Marks the object so that the next smart duplication copies it. The mark counts in one body (null: in all) and ends
  // when that body is duplicated or first frozen, at the latest with the run in which it was set.
  void Touch(VyrBody* body = nullptr);
  // 0 no, 2 reached by an active link, 1 only marked.
  int IsTouched(const VyrBody* body = nullptr) const;
  // Ends the marks of the object and of all that it holds, on frozen objects too.
  void ResetTouched();
  // A protected object stays in the factory when its last holder goes.
  void SetProtected(bool on);
  bool IsProtected() const { return protected_; }

  // Appends the cells of a dimension (-1: all) at any depth, each once, domains and uses in order. A cell is among its
  // own cells.
  void GetAllCells(VyrListPtrVyrCell& cells, int dimension = -1) const;
  // The same as a table, which the caller deletes.
  VyrCellHashTable* CreateCellTable(int dimension = -1) const;
  // 1 when the object holds the cell at any depth. The side is its orientation there: 1, -1, or 2 when held repeatedly.
  int Owns(const VyrCell* cell, short* side = nullptr) const;

  // Domains of a body, loops of a face, shells of a volume, from 1 in the order of adding.
  int GetNbDomains() const;
  VyrDomain* GetDomain(int i, short* location = nullptr) const;
  // Shares the domain. Location 3 stands free in a body, 1 outer, -1 inner, 2 inside a face, 10 keeps the domain's own.
  void AddDomain(VyrDomain* domain, int location = 10);
  // Mode 0 takes the domain out whole, mode 1 also removes what nothing else uses.
  void RemoveDomain(VyrDomain* domain, int mode = 0);

  // 0 no, 1 partly (a single cell: yes), 2 wholly. Projects nothing; what the geometry shows is kept as quiet links.
  int IsLyingOn(VyrTopology* support);
  // Ends building or editing; repeating it changes nothing.
  virtual void Completed(int check = 0, const char* label = "", VyrTopData* data = nullptr);

  // Location of a domain that stands in its holder as the domain itself says.
  static constexpr short kOwnLocation = 10;
  enum Role : unsigned char { kCell, kDomain, kBody };
  Role GetRole() const { return role_; }
  // What this object holds and what holds it.
  const VyrUseList& GetUses() const { return uses_; }
  const VyrUseList& GetHolders() const { return holders_; }
  // Held by that object at any depth, or the object itself. Null is everywhere.
  bool IsIn(const VyrTopology* within) const;
  // Appends the bodies that hold the object at any depth, each once, and a body itself.
  void GetBodies(VyrListPtrVyrBody& bodies) const;

protected:
  VyrTopology(VyrGeoFactory* factory, Role role);
  void LeaveModel() override;

  // Holds another object with its link, position 0 last. The use is listed by both.
  VyrUse* Hold(VyrTopology* held, short sense, int position = 0, VyrGeometry* link = nullptr);
  void LetGo(VyrUse* use);
  void SetLinkOfUse(VyrUse* use, VyrGeometry* link);
  // Takes over the use of another holder, as its last one, which ends there.
  void TakeOver(VyrUse* use, short sense);
  // All uses, each once.
  void SetOrder(const std::vector<VyrUse*>& order);
  void ReverseOrder() { uses_.Reverse(); }
  // Throws when the object is frozen.
  void RequireOpen() const;
  // Throws for an object of another factory or outside any; false, after a report, for null.
  bool IsUsable(const VyrGeometry* object) const {
    return (object && object->GetFactory() == GetFactory()) || IsUsableFromElsewhere(object);
  }

private:
  friend class VyrBody;
  bool IsUsableFromElsewhere(const VyrGeometry* object) const;
  void JudgeWith(const VyrTopology& held);

  VyrUseList uses_{VyrUseList::kHeld}, holders_{VyrUseList::kHolders};
  const Role role_;
  bool frozen_ = false, polyhedral_ = false, protected_ = false;
};
