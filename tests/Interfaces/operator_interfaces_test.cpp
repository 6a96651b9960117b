/*
 * Checks how interface objects stand in for topological operators: who deletes the operator, what
 * an interface answers once the operator is gone, and which interfaces an object offers. Operators
 * are made as plain objects and wrapped by VyrKroItfProtectedServices::QueryInterface, whose last
 * argument decides whether the operator goes with its interfaces. From there on QueryInterface on
 * one interface leads to the others of the same object, and each reference taken must be given
 * back with Release. A flag in the fixture, cleared by the destructor of a derived operator, makes
 * the moment of deletion visible.
 */
#include "CellsTest.h"
#include "HybridInterfaces.h"
#include "QuillonConstruction.h"
#include "QuillonCuts.h"
#include "QuillonGeodesic.h"
#include "QuillonHealing.h"
#include "QuillonJoin.h"
#include "QuillonParallel.h"
#include "QuillonPersistent.h"
#include "QuillonProjection.h"
#include "TestBodies.h"
#include "VyrEdgeOperator.h"
#include "VyrKroItfMetaClass.h"
#include "VyrKroItfProtectedServices.h"
#include "VyrKronull.h"
#include "VyrRemoveFacesInShell.h"

namespace {

// Tells when it goes.
class WatchedRemoval : public VyrRemoveFacesInShell {
public:
  // The assignment sets the caller's flag and yields that same variable, so the reference member
  // is bound to the flag itself and the destructor can clear it. The base is built first, so the
  // flag turns true only when its constructor has succeeded.
  WatchedRemoval(bool& isAlive, VyrGeoFactory* factory, VyrTopData* data, VyrBody* body, const VyrListPtrVyrCell* faces)
      : VyrRemoveFacesInShell(factory, data, body, faces), isAlive_(isAlive = true) {}
  ~WatchedRemoval() override { isAlive_ = false; }

private:
  bool& isAlive_;
};

class OperatorInterfacesTest : public CellsTest {
protected:
  // The caller owns the operator, either through a smart pointer or by handing it to an interface
  // that deletes it. The box has six faces and the one at z = 10 is to be removed, so a run leaves
  // five.
  WatchedRemoval* MakeOperator() {
    VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
    const VyrListPtrVyrCell lid{CellAt<VyrFace>(box, {5, 5, 10})};
    return new WatchedRemoval(isAlive_, factory_, &data_, box, &lid);
  }
  // Each successful call takes a reference that the caller must release. A failure is recorded but
  // does not stop the test, and the null that comes back is for the caller to assert on. The cast
  // from void* adjusts nothing, so Itf has to be the type that belongs to iid.
  template <class Itf>
  static Itf* Ask(VyrKroVirtualItf* itf, const GUID& iid) {
    void* found = nullptr;
    EXPECT_EQ(itf->QueryInterface(iid, &found), S_OK);
    return static_cast<Itf*>(found);
  }

  // Lives in the fixture because the operator keeps a reference to it and writes to it when it is
  // destroyed.
  bool isAlive_ = false;
};

}  // namespace

TEST_F(OperatorInterfacesTest, AnOperatorGoesWithItsLastInterface) {
  // The 1 hands the new operator over to its interfaces: nothing else here deletes it.
  auto* const top = static_cast<VyrIKroTopOperator*>(
      VyrKroItfProtectedServices::QueryInterface(MakeOperator(), IID_VyrIKroTopOperator, 1));
  ASSERT_TRUE(top);
  auto* const inner = Ask<VyrIPGMTopOperator>(top, IID_VyrIPGMTopOperator);
  ASSERT_TRUE(inner);
  // Asking again gives the same pointer with one more reference, so the count goes from 1 to 2 and
  // the Release below brings it back to 1.
  EXPECT_EQ(Ask<VyrIPGMTopOperator>(top, IID_VyrIPGMTopOperator), inner);
  EXPECT_EQ(inner->Release(), 1u);
  EXPECT_EQ(inner->IsTopological(), inner);
  EXPECT_EQ(inner->GetItfMetaClass().GetIid(), IID_VyrIPGMTopOperator);

  // An interface for which the operator is of the wrong class.
  void* none = &none;
  // The pointer starts out as its own address, not null, so the check after the call proves that a
  // refused query clears it.
  EXPECT_EQ(top->QueryInterface(IID_VyrIKroTopMultiResult, &none), E_NOINTERFACE);
  EXPECT_FALSE(none);

  top->Run();
  VyrBody* const result = Keep(inner->GetResult());
  EXPECT_EQ(CellsOf<VyrFace>(result).Size(), 5);
  EXPECT_EQ(inner->GetLiveResult(), result);
  // References are counted for each interface by itself: this one drops to 0 while the operator
  // lives on through inner. Only the release of inner, the last interface, deletes it, and the
  // result body stays.
  EXPECT_EQ(top->Release(), 0u);
  EXPECT_TRUE(isAlive_);
  EXPECT_EQ(inner->Release(), 0u);
  EXPECT_FALSE(isAlive_);
  EXPECT_FALSE(result->IsDeleted());
}

TEST_F(OperatorInterfacesTest, AnInterfaceOutlivesAnOperatorOfSomebodyElse) {
  std::unique_ptr<VyrTopOperator> left(MakeOperator());
  // With 0 the operator still belongs to the smart pointer, so the release of its only interface
  // leaves it alive.
  VyrKroVirtualItf* const itf = VyrKroItfProtectedServices::QueryInterface(left.get(), IID_VyrIKroTopOperator, 0);
  EXPECT_EQ(itf->Release(), 0u);
  EXPECT_TRUE(isAlive_);

  auto* const top = static_cast<VyrIPGMTopOperator*>(
      VyrKroItfProtectedServices::QueryInterface(left.get(), IID_VyrIPGMTopOperator, 0));
  EXPECT_EQ(VyrKroItfProtectedServices::GetHandledObject(top), left.get());
  // The operator goes while top is still held. From here the interface has nothing behind it, yet
  // it can be called and must still be released.
  left.reset();
  // The count is taken first because each of the two calls below adds one report: GetFactory
  // answers null, Run answers 0, and the total grows by 2.
  const long reports = VyrGetNbKronull();
  EXPECT_EQ(top->GetFactory(), nullptr);
  EXPECT_EQ(top->Run(), 0);
  EXPECT_EQ(VyrGetNbKronull(), reports + 2);
  EXPECT_EQ(top->Release(), 0u);
}

TEST_F(OperatorInterfacesTest, AnOperatorOffersTheInterfacesOfItsBases) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  // Stands at x = 4 and reaches from y = -1 to 11 and z = -1 to 1, so it cuts right across the
  // sheet with some overhang on both sides.
  VyrBody* const wall = Keep(MakeSheet(*factory_, {4, -1, -1}, {0, 12, 0}, {0, 0, 2}));
  auto* const split = static_cast<VyrIPGMHybSplit*>(VyrKroItfProtectedServices::QueryInterface(
      VyrCreateTopSplit(factory_, &data_, sheet, 1, wall, nullptr), IID_VyrIPGMHybSplit, 1));
  ASSERT_TRUE(split);
  auto* const hybrid = Ask<VyrIKroHybOperator>(split, IID_VyrIKroHybOperator);
  ASSERT_TRUE(hybrid);
  // The tolerance goes in through one interface and comes out through the other, which shows that
  // both work on one operator and hold no settings of their own.
  split->SetTolerance(0.05);
  EXPECT_EQ(hybrid->GetTolerance(), 0.05);
  EXPECT_TRUE(split->GetHybSplitExtensible());
  // This mode does not stick: the other interface reads VyrBodyFreezeOff, and the result below is
  // not frozen.
  hybrid->SetFreezeMode(VyrBodyFreezeOther);
  EXPECT_EQ(split->GetFreezeMode(), VyrBodyFreezeOff);
  hybrid->Run();
  VyrBody* const half = Keep(hybrid->GetResult());
  ASSERT_TRUE(half);
  EXPECT_FALSE(half->IsFrozen());
  hybrid->Release();
  split->Release();
}

// By which a host sets what its interface does not offer.
TEST_F(OperatorInterfacesTest, HybridOperatorsShowTheirExtension) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const wall = Keep(MakeSheet(*factory_, {4, -1, -1}, {0, 12, 0}, {0, 0, 2}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{4, 0, 0}, {4, 10, 0}}));
  VyrListPtrVyrBody sheets{sheet, wall};
  // Takes over op, which is deleted with the single interface released at the end. Itf cannot be
  // deduced from the arguments, which is why the macro below names it through operator().
  const auto check = [&]<class Itf>(VyrTopOperator* op, const GUID& iid, auto... getters) {
    auto* const itf = static_cast<Itf*>(VyrKroItfProtectedServices::QueryInterface(op, iid, VyrKroItfDeletesObject));
    ASSERT_TRUE(itf);
    const VyrExtTopOperator* const extension = op->GetExtensible();
    EXPECT_TRUE(extension);
    EXPECT_EQ(itf->GetTopExtensible(false), extension);
    // The getters return different types, so the addresses are compared as plain pointers. The
    // fold demands that every getter passed in leads to the very extension that the operator
    // itself gives.
    EXPECT_TRUE(((static_cast<const void*>((itf->*getters)()) == extension) && ...));
    itf->Release();
  };
// Pastes Kind into the names of the interface, its identifier and its own getter: Split gives
// VyrIPGMHybSplit, IID_VyrIPGMHybSplit and GetHybSplitExtensible. __VA_OPT__ adds the comma only
// when further getters follow.
#define CHECK(Kind, op, ...)                                                                                \
  check.operator()<VyrIPGMHyb##Kind>(op, IID_VyrIPGMHyb##Kind, &VyrIPGMHyb##Kind::GetHybOperatorExtensible, \
                                     &VyrIPGMHyb##Kind::GetHybOperatorImpExtensible,                        \
                                     &VyrIPGMHyb##Kind::GetHyb##Kind##Extensible __VA_OPT__(, ) __VA_ARGS__)
  CHECK(Assemble, VyrCreateTopAssemble(factory_, &data_, &sheets));
  // Split, Trim and Disconnect have one more level, the Boolean one, whose getter is passed as an
  // extra.
  CHECK(Split, VyrCreateTopSplit(factory_, &data_, sheet, 1, wall, nullptr), &VyrIPGMHybSplit::GetHybBooleanExtensible);
  CHECK(Trim, VyrCreateTopTrim(factory_, &data_, sheet, 1, wall, 1, nullptr), &VyrIPGMHybTrim::GetHybBooleanExtensible);
  CHECK(Disconnect, VyrCreateTopDisconnectShell(factory_, &data_, sheet, line),
        &VyrIPGMHybDisconnect::GetHybBooleanExtensible);
  CHECK(Intersect, VyrCreateTopIntersect(factory_, &data_, sheet, wall));
  CHECK(Project, VyrCreateTopProject(factory_, &data_, line, sheet, nullptr));
  CHECK(Boundary, VyrCreateTopBoundary(factory_, &data_, sheet, nullptr, nullptr, NO_CONTINUITY));
#undef CHECK
}

// Interfaces are named after the classes that they stand on. All of one object are held at once, and it goes with the
// last.
TEST_F(OperatorInterfacesTest, AnObjectAnswersForEachOfItsClasses) {
  VyrGeoFactory* const f = factory_;
  VyrBody* const sheet = Keep(MakeSheet(*f, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const wall = Keep(MakeSheet(*f, {4, -1, -1}, {0, 12, 0}, {0, 0, 2}));
  VyrBody* const point = Keep(MakePointBody(*f, {5, 5, 0}));
  const double at[2] = {0, 1}, value[2] = {2, 2};
  VyrLaw* const law = Keep(f->CreateInterpolatedLaw(2, at, value));
  VyrListPtrVyrCell faces = CellsOf<VyrFace>(sheet);
  VyrCurve* const line = Keep(f->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(10, 0, 0)));
  // Made ahead of the table because one row uses it as its tool. It also has the last row, since
  // each object is deleted at the end of its own round and must not go before the tool that works
  // with it.
  VyrDistanceTool* const distance = VyrCreateTopEuclidianDistanceTool(f, &data_, 1, law);
  const struct {
    VyrKroVirtual* object;
    int count;
  } rows[] = {
      {VyrCreateTopSplit(f, &data_, sheet, 1, wall, nullptr), 12},
      {VyrCreateExtractCellsOpe(f, &data_, sheet, faces), 9},
      {VyrCreateTopGeodesicPtPt(f, &data_, point, point, sheet), 4},
      {VyrCreateTopCircle(f, &data_, point, sheet, 2.0), 3},
      {VyrCreateTopologicalHealing(f, &data_, sheet, ShellOf(sheet)), 3},
      {new VyrEdgeOperator(f, &data_, line, nullptr), 5},
      {CreateExtrapolParallelTool(f, &data_, distance, sheet, VyrExtrapolCorner), 4},
      {distance, 4},
  };
  for (const auto& row : rows) {
    const std::string name = row.object->GetMetaClass()->GetName();
    // The first interface takes over the object and keeps it alive while the others are collected.
    std::vector<VyrKroVirtualItf*> held{
        VyrKroItfProtectedServices::QueryInterface(row.object, IID_VyrIPGMVirtual, VyrKroItfDeletesObject)};
    ASSERT_TRUE(held[0]) << name;
    for (const VyrKroVirtualMetaClass* kind = row.object->GetMetaClass(); kind; kind = kind->GetParent()) {
      for (const char* const family : {"VyrIKro", "VyrIPGM"}) {
        void* found = nullptr;
        // The name of an interface is the family followed by the class name without its first
        // three letters: VyrTopOperator gives VyrIKroTopOperator and VyrIPGMTopOperator.
        held[0]->QueryInterface(GUID((family + std::string(kind->GetName()).substr(3)).c_str()), &found);
        // Not every class has an interface in both families. The count in the table keeps this
        // skip from hiding one that has been lost.
        if (!found) continue;
        auto* const itf = static_cast<VyrKroVirtualItf*>(found);
        held.push_back(itf);
        EXPECT_TRUE(kind->IsAKindOf(itf->GetItfMetaClass().GetImplementationMetaClass().GetName()));
        EXPECT_EQ(VyrKroItfProtectedServices::GetHandledObject(itf), row.object);
        void* parent = nullptr;
        // Each interface must also answer for the parent of its own type. That reference is given
        // back at once, or the final releases would not reach 0.
        EXPECT_EQ(itf->QueryInterface(itf->GetItfMetaClass().GetParent()->GetIid(), &parent), S_OK);
        static_cast<VyrKroVirtualItf*>(parent)->Release();
      }
    }
    // The first entry is the one asked for by hand and is not part of the count.
    EXPECT_EQ(static_cast<int>(held.size()) - 1, row.count) << name;
    // A 0 from each also shows that no interface was found twice, since a second entry would leave
    // a count of 1 at the first release. The last one deletes the object.
    for (VyrKroVirtualItf* const itf : held) EXPECT_EQ(itf->Release(), 0u);
  }
}
