#pragma once
#include <memory>
#include <vector>

#include "VyrBlockPool.h"
#include "VyrForward.h"
#include "VyrKroVirtual.h"
#include "VyrObjectRegistry.h"

struct VyrGeometryAttributes;

// Base of everything that lives in a factory: points, curves, surfaces, laws, cells, domains, bodies and meshes.
// Objects are compared by address and belong to their factory, which alone frees them. A removed object answers
// IsDeleted() and has no factory, but stays readable with its links while somebody holds a reference, and in any case
// through one more outermost run of an operator.
class VyrGeometry : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrGeometry, VyrKroVirtual)
  VYR_IN_BLOCK_POOL()
  VyrGeometry(const VyrGeometry&) = delete;
  VyrGeometry& operator=(const VyrGeometry&) = delete;
  ~VyrGeometry() override;

  virtual int GetTypeId() const = 0;
  // True for the object's own type and every ancestor of it.
  virtual bool IsATypeOf(int typeId) const;
  bool IsAKindOf(const char* className) const { return GetMetaClass()->IsAKindOf(className); }
  const char* GetTypeName() const { return GetMetaClass()->GetName(); }
  // 0 point, 1 curve, 2 surface, -1 for objects without one.
  virtual int GetDimension() const { return -1; }

  // Unique in the factory, growing with creation, never given again. 0 for an object outside every factory.
  unsigned int GetTag() const { return tag_; }
  unsigned int GetPersistentTag() const { return tag_; }
  VyrGeoFactory* GetFactory() const { return life_ == Life::kAlive ? registry_->GetFactory() : nullptr; }
  // The factory's set, else the default one.
  const VyrTolerance& GetTolerance() const;

  // A reference keeps the object readable, not in the model.
  int AddRef() { return ++references_; }
  int Release() noexcept;
  bool IsDeleted() const { return life_ == Life::kRemoved || life_ == Life::kExpired; }
  // Other objects of the model rest on this one, or VyrKroSpecialAccess counts a use.
  bool IsUsed() const { return uses_ > 0; }
  bool IsReferenced() const { return references_ > 0; }
  // Somebody has asked for the removal; it waits for the last user or for the end of the run.
  bool IsGivenUp() const { return givenUp_; }

  // Attributes by key hold 4 or 8 bytes, mostly a pointer that is not owned. Works on frozen objects.
  bool PutAttribute(int key, int bytes, const void* value);
  bool GetAttribute(int key, int bytes, void* value) const;
  void RemoveAttribute(int key);
  // The attribute belongs to the objects that carry it and dies when none does.
  void PutAttribute(VyrKroAttribute* attribute);
  // Found by the identifier of its own class only; `previous` walks on through several of one class.
  VyrKroAttribute* GetAttribute(const VyrKroAttrId& id, VyrKroAttribute* previous = nullptr) const;
  void RemoveAttribute(VyrKroAttribute* attribute);

  // Finite box of the object as trimmed, never too small. False when there is none.
  virtual bool GetBoundingBox(VyrMathBox& box) const;
  virtual bool ComputeOBB(VyrMathOBB& box) const;
  // Appends the objects on which this one rests directly, one entry for each use that AddUse has counted.
  virtual void GetChildren(VyrListPtrVyrGeometry& children, int mask = 16) const;
  // Makes what the object has only been promised so far. Whoever asks the object for it gets it anyway.
  virtual void MakeWhole() const {}
  // A copy in the manager's factory, made from the images of the children and moved by the manager's motion.
  virtual VyrGeometry* CreateImage(VyrCloneManager& manager) const;
  // Called when all images are made, for objects that were added to the manager by themselves.
  virtual void PlaceImage(VyrGeometry*, const VyrCloneManager&) const {}

  // Number of the last change of any link or place in the process: what was computed from objects before is still right
  // while it stays the same.
  static unsigned long GetLastChange() { return lastChange_; }

protected:
  // Enters the object in the factory. Null makes an object outside every factory, which its maker deletes.
  explicit VyrGeometry(VyrGeoFactory* factory);

  // A derived class counts a use on every object that it comes to rest on, and ends it when it lets go of that object
  // again; null is ignored. Ending a use removes nothing, since callers bind objects again. Destructors end no use and
  // touch no other object: the removal does all that.
  // Both note a change, as do classes that change in place without them: see GetLastChange.
  void AddUse(VyrGeometry* part) {
    NoteChange();
    if (!part) return;
    if (IsDeleted())
      KeepPart(part);
    else
      ++part->uses_;
  }
  void EndUse(VyrGeometry* part);
  // Puts another object into a link and moves the use along.
  template <class T, class U>
  void ReplaceUse(T*& link, U* part) {
    AddUse(part);
    EndUse(link);
    link = part;
  }
  static void NoteChange() { ++lastChange_; }
  // Called once, when the object leaves the model. The links that others keep back to this object end here; its own
  // links stay.
  virtual void LeaveModel() {}

private:
  friend class VyrObjectRegistry;
  friend class VyrKroSpecialAccess;
  friend class VyrLateMaking;
  enum class Life : unsigned char { kOutside, kAlive, kRemoved, kExpired };

  VyrGeometryAttributes& NeedAttributes();
  // Of a removed object, beside those that it has.
  void KeepPart(VyrGeometry* part);
  bool IsHeld() const { return references_ > 0 || pins_ > 0; }
  void FreeWhenUnheld() noexcept;
  // What a removed object names is freed after it, unless somebody holds the object longer or it was linked to more:
  // then it keeps its parts, each with a pin. Appends those of them that are removed themselves.
  void KeepParts(std::vector<VyrGeometry*>& removed);
  std::vector<VyrGeometry*> LetPartsGo();

  static unsigned long lastChange_;

  VyrObjectRegistry* registry_ = nullptr;
  std::unique_ptr<VyrGeometryAttributes> attributes_;
  unsigned int tag_ = 0;
  int uses_ = 0;  // links of live objects, and uses counted by hand
  int pins_ = 0;  // of removed objects that keep this one in memory
  int references_ : 27 = 0;
  Life life_ : 2 = Life::kOutside;
  bool givenUp_ : 1 = false;       // somebody asked for the removal
  bool keepsParts_ : 1 = false;    // and wants what it rests on to stay
  bool awaitsRunEnd_ : 1 = false;  // stands in the registry's list of what may go when the run ends
};
