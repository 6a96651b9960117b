/*
 * Checks how a factory keeps its objects: how they are found by tag, when removal takes their
 * parts along, when their memory goes, and how they are copied. Linked objects that use one
 * another stand in for real geometry, and their alive counter shows whether memory has been freed.
 * Removal happens in two steps: an object first leaves the factory but stays readable, and is
 * freed later, when a run begins or the factory closes. Run scopes nest, and what was given up is
 * settled when the outermost one ends.
 */
#include <gtest/gtest.h>

#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKroAttribute.h"
#include "VyrKroContainer.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroRunScope.h"
#include "VyrKroSpecialAccess.h"
#include "VyrObjectRegistry.h"
#include "linked_object.h"

namespace {

class RegistryTest : public testing::Test {
protected:
  // Closing the factory must free every object, so each test also checks for leaks. A test that
  // still held a reference at this point would fail here.
  ~RegistryTest() override {
    VyrCloseKroContainer(factory_);
    EXPECT_EQ(0, LinkedObject::alive);
  }
  // The new object belongs to the factory it is given, so tests do not delete it.
  LinkedObject* Make(const std::vector<VyrGeometry*>& parts = {}, int typeId = LinkedObject::kCell) {
    return new LinkedObject(factory_, parts, typeId);
  }
  int Count() const {
    int count = 0;
    // Next starts at null and gives null after the last object. Removed objects are passed over.
    for (VyrGeometry* object = nullptr; (object = factory_->Next(object));) ++count;
    return count;
  }

  VyrGeoFactory* factory_ = VyrCreateKroContainer();
};

TEST_F(RegistryTest, ObjectsAreFoundByTagsThatNeverComeBack) {
  std::vector<VyrGeometry*> objects;
  for (int i = 0; i < 1000; ++i) objects.push_back(Make());
  for (int i = 0; i < 1000; ++i) {
    // Leaves the objects 0, 300, 600 and 900, so the walk and the search have long holes to cross.
    if (i % 300 != 0) factory_->Remove(objects[i]);
  }
  LinkedObject* const last = Make();
  std::vector<VyrGeometry*> live;
  for (VyrGeometry* object = nullptr; (object = factory_->Next(object));) live.push_back(object);
  EXPECT_EQ((std::vector<VyrGeometry*>{objects[0], objects[300], objects[600], objects[900], last}), live);
  // Object 999 has been removed, yet its tag is not given again: the new object gets a higher one.
  EXPECT_GT(last->GetTag(), objects[999]->GetTag());
  EXPECT_EQ(objects[300], factory_->FindObjectFromTag(objects[300]->GetTag()));
  for (unsigned int tag : {0u, objects[1]->GetTag(), last->GetTag() + 1, ~0u}) {
    EXPECT_EQ(nullptr, factory_->FindObjectFromTag(tag));
  }
}

TEST_F(RegistryTest, RemovalTakesWhatNothingElseUses) {
  LinkedObject* const surface = Make();
  LinkedObject* const edge = Make();
  LinkedObject* const left = Make({surface, edge});
  LinkedObject* const right = Make({surface, edge, edge});  // a seam counts twice
  LinkedObject* const body = Make({left, right});

  // The edge cannot go while two objects use it, but the request is remembered and takes effect
  // further down.
  factory_->Remove(edge);  // still used
  EXPECT_FALSE(edge->IsDeleted());
  // With 0 as second argument the parts stay, even those that nothing uses any more.
  factory_->Remove(body, 0);
  EXPECT_TRUE(body->IsDeleted());
  EXPECT_FALSE(left->IsUsed());
  EXPECT_EQ(4, Count());
  // Takes only the left object, since the right one still uses the surface and the edge: 4 objects
  // become 3.
  factory_->Remove(left);
  EXPECT_EQ(3, Count());
  factory_->Remove(right, 0);  // the edge was given up before, the surface was not
  EXPECT_TRUE(edge->IsDeleted());
  EXPECT_FALSE(surface->IsDeleted());
  // Removing an object a second time, or null, does nothing. The removed object has no factory but
  // can still be asked for its parts.
  factory_->Remove(right);
  factory_->Remove(nullptr);
  EXPECT_EQ(nullptr, right->GetFactory());
  EXPECT_EQ(surface, right->GetParts()[0]);
}

TEST_F(RegistryTest, ReferencedGeometryOutlivesItsUsersUntilTheRunEnds) {
  LinkedObject* const curve = Make({}, LinkedObject::kCurve);
  LinkedObject* const cell = Make();
  const VyrRef<VyrGeometry> heldCurve(curve), heldCell(cell);
  {
    const VyrKroRunScope run;
    // Their only user goes. The reference spares the curve for as long as the run lasts, while the
    // cell goes at once although it is held too. After the run the curve is removed in spite of
    // the reference.
    factory_->Remove(Make({curve, cell}));
    EXPECT_FALSE(curve->IsDeleted());
    EXPECT_TRUE(cell->IsDeleted());
  }
  EXPECT_TRUE(curve->IsDeleted());
}

TEST_F(RegistryTest, WhatIsGivenUpGoesAtTheEndOfTheOutermostRun) {
  LinkedObject* const kept = Make();
  LinkedObject* const part = Make();
  LinkedObject* const unbound = Make();
  LinkedObject* const user = Make({kept, unbound});
  try {
    const VyrKroRunScope outer;
    LinkedObject* const idle = Make({part});
    factory_->GiveUp(idle);
    factory_->GiveUp(kept);
    factory_->Remove(unbound);
    user->Unbind(unbound);
    { const VyrKroRunScope inner; }
    // Nothing has gone yet: the end of the inner run settles nothing, so the four objects from
    // above and the idle one are still there.
    EXPECT_EQ(5, Count());
    // Leaving by an exception ends the run like any other way. The idle object goes with its part,
    // and so does the unbound one. The kept object stays because it still has a user, and goes
    // with that user later.
    throw 0;
  } catch (int) {
  }
  EXPECT_EQ(2, Count());
  EXPECT_FALSE(kept->IsDeleted());
  factory_->Remove(user);
  EXPECT_TRUE(kept->IsDeleted());
}

TEST_F(RegistryTest, RemovedObjectsStayReadableThroughOneMoreRun) {
  LinkedObject* const part = Make();
  LinkedObject* const object = Make({part});
  LinkedObject* const held = Make({part});
  held->AddRef();
  factory_->Remove(object);
  factory_->Remove(held);
  {
    // The first run after the removal frees nothing, and the inner scope does not count as a
    // further run. The second outermost run frees the object that nobody holds, so 3 become 2.
    const VyrKroRunScope run;
    { const VyrKroRunScope inner; }
    EXPECT_EQ(3, LinkedObject::alive);
  }
  {
    const VyrKroRunScope run;
    EXPECT_EQ(2, LinkedObject::alive);  // what a held object rests on stays with it
    EXPECT_TRUE(held->GetParts()[0]->IsDeleted());
    // Giving up the last reference inside a run does not free the object yet. That waits for the
    // next run, which also takes the part.
    held->Release();
    EXPECT_EQ(2, LinkedObject::alive);  // no address is given again during a run
  }
  const VyrKroRunScope run;
  EXPECT_EQ(0, LinkedObject::alive);
}

TEST_F(RegistryTest, ObjectsOfAClosedFactoryLiveAsLongAsTheirHolders) {
  VyrGeoFactory* const other = VyrCreateKroContainer();
  auto* const part = new LinkedObject(other);
  auto* const held = new LinkedObject(other, {part});
  // Uses the held object but is itself held by nobody, so it goes when its factory closes. The
  // held object and the part it rests on survive, and both go with the last reference.
  new LinkedObject(other, {held});
  held->AddRef();
  VyrCloseKroContainer(other);
  EXPECT_EQ(2, LinkedObject::alive);
  EXPECT_TRUE(held->IsDeleted());
  EXPECT_EQ(nullptr, held->GetFactory());
  held->Release();
  EXPECT_EQ(0, LinkedObject::alive);
}

TEST_F(RegistryTest, CountedUsesProtectAndRemovalIsReported) {
  LinkedObject* const track = Make();
  LinkedObject* const vertex = Make();
  // Counts as a user that is no object, so the track survives the removal of the edge. Taking the
  // count back does not remove the track; that needs a call of its own.
  VyrKroSpecialAccess::IncUseCount(track);
  VyrKroJournalList journal;
  LinkedObject* const edge = Make({track, vertex, Make({}, LinkedObject::kCurve)});
  factory_->Remove(edge, 1, &journal);
  EXPECT_EQ(1, Count());
  VyrListPtrVyrGeometry gone;
  journal.Next(nullptr)->GetItem()->GetFirstObjs(gone);
  // The curve was removed along with the edge, as the count of 1 shows, but the journal does not
  // report it.
  EXPECT_EQ((VyrListPtrVyrGeometry{edge, vertex}), gone);
  VyrKroSpecialAccess::DecUseCount(track);
  EXPECT_FALSE(track->IsDeleted());
  factory_->Remove(track);
  EXPECT_EQ(0, Count());
}

TEST_F(RegistryTest, ARunKnowsWhatWasMadeSinceItBegan) {
  const VyrObjectRegistry& registry = factory_->GetRegistry();
  Make();
  const VyrKroRunScope outer;
  unsigned int inInner = 0;
  {
    const VyrKroRunScope inner;
    inInner = Make()->GetTag();
  }
  Make();
  {
    const VyrKroRunScope idle;
    // A run in which nothing has been made answers with the tag after the last one, so a search
    // from there finds nothing.
    EXPECT_EQ(registry.GetLastTag() + 1, registry.GetFirstTagOfRun());
    const VyrKroRunScope busy;
    EXPECT_EQ(Make()->GetTag(), registry.GetFirstTagOfRun());
  }
  // What was made in an inner run counts for the outer one as well, so its first tag is that of
  // the inner object. The object made before the outer run is left out.
  EXPECT_EQ(inInner, registry.GetFirstTagOfRun());
}

struct Note : VyrKroAttribute {
  static inline VyrKroAttrId id;
  static inline int alive = 0;
  Note() { ++alive; }
  ~Note() override { --alive; }
  const VyrKroAttrId& GetAttrId() const override { return id; }
};

TEST_F(RegistryTest, AttributesLiveWithTheirCarriers) {
  LinkedObject* const object = Make();
  const int key = VyrGiveUniqueAttributeKey(), other = VyrGiveUniqueAttributeKey();
  double value = 2.5, read = 0;
  EXPECT_TRUE(object->PutAttribute(key, 8, &value));
  value = 3.5;
  EXPECT_TRUE(object->PutAttribute(key, 8, &value));
  EXPECT_TRUE(object->GetAttribute(key, 8, &read));
  EXPECT_EQ(3.5, read);
  // The size must match the stored one: 8 bytes cannot be read as 4. A size of 3 is refused when
  // storing.
  EXPECT_FALSE(object->GetAttribute(key, 4, &read));
  EXPECT_FALSE(object->GetAttribute(other, 8, &read));
  EXPECT_FALSE(object->PutAttribute(other, 3, &value));
  object->RemoveAttribute(key);
  EXPECT_FALSE(object->GetAttribute(key, 8, &read));

  auto *const first = new Note, *const second = new Note;
  object->PutAttribute(first);
  object->PutAttribute(second);
  EXPECT_EQ(first, object->GetAttribute(Note::id));
  // Attributes with the same identifier are kept in the order they were put. Passing the one found
  // last gives the next.
  EXPECT_EQ(second, object->GetAttribute(Note::id, first));
  EXPECT_EQ(nullptr, object->GetAttribute(Note::id, second));
  EXPECT_EQ(nullptr, object->GetAttribute(VyrKroAttribute::GetId()));  // a parent's identifier does not count
  LinkedObject* const copy = Make();
  copy->PutAttribute(first);
  // The first note still has the copy as carrier and lives on, while the second loses its only one
  // and is destroyed.
  object->RemoveAttribute(first);
  object->RemoveAttribute(second);
  EXPECT_EQ(1, Note::alive);
  // Closes the old factory and leaves a fresh one in its place, because the destructor of the
  // fixture closes factory_ again.
  VyrCloseKroContainer(std::exchange(factory_, VyrCreateKroContainer()));
  EXPECT_EQ(0, Note::alive);
}

TEST_F(RegistryTest, CopiesShareWhatTheirOriginalsShare) {
  constexpr int kSurface = 0x6000002, kPCurve = 0x3700003;
  LinkedObject* const surface = Make({}, kSurface);
  LinkedObject* const pcurve = Make({surface}, kPCurve);
  LinkedObject* const edge = Make({pcurve});
  LinkedObject* const face = Make({surface, edge});
  LinkedObject* const neighbour = Make({edge});
  const auto parts = [](const VyrGeometry* object) { return static_cast<const LinkedObject*>(object)->GetParts(); };

  VyrCloneManager faces(nullptr);
  faces.Add(face);
  faces.Add(neighbour);
  EXPECT_EQ(0, faces.Run());
  // Five originals and five copies: the surface and the edge are reached by several ways but
  // copied only once.
  EXPECT_EQ(10, Count());
  EXPECT_EQ(parts(faces.ReadImage(face)), (std::vector{faces.ReadImage(surface), faces.ReadImage(edge)}));
  EXPECT_EQ(parts(faces.ReadImage(neighbour))[0], faces.ReadImage(edge));
  EXPECT_EQ(parts(faces.ReadImage(pcurve))[0], faces.ReadImage(surface));

  VyrCloneManager alone(factory_);  // without its face it stays on the surface
  alone.Add(edge);
  alone.Run();
  // Within one factory the copied p-curve may keep using the original surface, which was not added
  // itself.
  EXPECT_EQ(surface, parts(alone.ReadImage(pcurve))[0]);
  EXPECT_EQ(nullptr, alone.ReadImage(surface));

  VyrGeoFactory* const other = VyrCreateKroContainer();
  VyrCloneManager away(other);
  away.Add(edge);
  away.Run();
  // Objects cannot share parts across factories, so here the surface is copied as well.
  EXPECT_EQ(other, parts(away.ReadImage(pcurve))[0]->GetFactory());
  VyrCloseKroContainer(other);

  LinkedObject* const solution = Make();
  VyrCloneManager imposed(factory_);
  // A surface cannot stand for a cell. The imposed solution has the type of the edge and replaces
  // it wherever it is used, so the p-curve below the edge is not copied at all.
  EXPECT_THROW(imposed.Add(edge, surface), VyrError);
  imposed.Add(edge, solution);
  imposed.Add(neighbour);
  imposed.Run();
  EXPECT_EQ(solution, parts(imposed.ReadImage(neighbour))[0]);
  EXPECT_EQ(nullptr, imposed.ReadImage(pcurve));
}

struct HalfCopied : LinkedObject {
  using LinkedObject::LinkedObject;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override {
    // The image already exists when the failure comes, so the manager has something to take back.
    LinkedObject::CreateImage(manager);
    throw VyrKroInputError("HalfCopied");
  }
};

TEST_F(RegistryTest, AFailedCopyLeavesTheFactoryAsItWas) {
  for (VyrGeometry* failing : std::vector<VyrGeometry*>{new LinkedObject(factory_, {Make()}, LinkedObject::kCell, -1),
                                                        new HalfCopied(factory_, {Make()})}) {
    LinkedObject *const replaced = Make(), *const imposed = Make();
    VyrCloneManager manager(factory_);
    manager.Add(replaced, imposed);
    manager.Add(Make({replaced}));
    manager.Add(failing);
    const int before = Count();
    EXPECT_THROW(manager.Run(), VyrError);
    EXPECT_EQ(before, Count());
    // The imposed object was there before the run. Undoing the copies must not remove it with
    // them.
    EXPECT_FALSE(imposed->IsDeleted());
  }
}

TEST_F(RegistryTest, ObjectsOfAnotherFactoryOrOfNoneAreRefused) {
  VyrGeoFactory* const other = VyrCreateKroContainer();
  auto* const foreign = new LinkedObject(other);
  LinkedObject *const own = Make(), *const removed = Make();
  factory_->Remove(removed);
  {
    // GiveUp takes effect at the end of a run, so the scope has to close before the foreign object
    // is looked at.
    const VyrKroRunScope run;
    factory_->Remove(foreign);
    factory_->GiveUp(foreign);
  }
  EXPECT_EQ(other, foreign->GetFactory());

  VyrCloneManager manager(factory_);
  // These refusals hold even with the check in Add switched off, and a refused pair leaves no
  // image behind.
  manager.SetNoCheckInAdd();
  EXPECT_THROW(manager.Add(own, foreign), VyrError);
  EXPECT_THROW(manager.Add(own, removed), VyrError);
  EXPECT_EQ(nullptr, manager.ReadImage(own));
  EXPECT_THROW(VyrCloneManager(nullptr).Add(removed), VyrError);  // its copy would be in no factory
  VyrCloseKroContainer(other);
}

}  // namespace
