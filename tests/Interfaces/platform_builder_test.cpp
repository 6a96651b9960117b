/*
 * Exercises a builder, fetched by class name, that makes operators, checkers and geometry and
 * hands most of them out as interfaces. The fixture holds the builder; each test makes small boxes
 * or sheets, runs what the builder or a neighbouring creation function returns, and compares
 * counts, areas or states that can be worked out by hand. The usual order is create, set options,
 * Run, fetch the result, Release. Result bodies go to Keep and are examined after the operator has
 * been released.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "KroCreateTopCompatibleItf.h"
#include "TestBodies.h"
#include "VyrAs.h"
#include "VyrExtrapolDefaultTool.h"
#include "VyrFillDictionary.h"
#include "VyrIPGMVesnelGMOpeItfBldr.h"
#include "VyrKroItfProtectedServices.h"
#include "VyrKroJournalList.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"

namespace {

class PlatformBuilderTest : public CellsTest {
protected:
  // The pointer starts as null, so a creation that fails leaves builder_ empty instead of
  // undefined. Adopt takes over the reference that comes with the new instance.
  PlatformBuilderTest() {
    void* found = nullptr;
    VyrCreateClassInstance("VyrKroObjectBuilder", IID_VyrIPGMVesnelGMOpeItfBldr, &found);
    builder_ = VyrRef<VyrIPGMVesnelGMOpeItfBldr>::Adopt(static_cast<VyrIPGMVesnelGMOpeItfBldr*>(found));
  }

  VyrRef<VyrIPGMVesnelGMOpeItfBldr> builder_;
};

}  // namespace

TEST_F(PlatformBuilderTest, MakesOperatorsOfBothFamilies) {
  ASSERT_TRUE(builder_);
  EXPECT_STREQ(builder_->IsA(), "VyrIPGMVesnelGMOpeItfBldrImpl");
  void* own = nullptr;
  // The query takes another reference to the same pointer, so it can be given back through
  // builder_ below.
  ASSERT_EQ(builder_->QueryInterface(IID_VyrIPGMVesnelGMOpeItfBldr, &own), S_OK);
  EXPECT_EQ(own, builder_.get());
  builder_->Release();
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  // Touches the box in the plane x = 10, for y from 5 to 10, without sharing any volume with it.
  VyrBody* const neighbour = Keep(MakeBox(*factory_, {10, 5, 0}, 10, 10, 10));

  VyrIKroTopClashOperator* const clash = builder_->VyrKroCreateTopClashOperator(factory_, &data_, box, neighbour);
  clash->Run();
  EXPECT_TRUE(clash->IsClashing());
  // By default mere contact counts as a clash. With the option off it does not, and the same
  // operator can be run again to show it.
  clash->SetOption(false);
  clash->Run();
  EXPECT_FALSE(clash->IsClashing());
  EXPECT_EQ(clash->Release(), 0u);

  VyrFace* const lid = CellAt<VyrFace>(box, {5, 5, 10});
  // Filled with a place within the lid, for which the operator is expected to answer -1.
  VyrSurParam inside;
  lid->GetInnerParam(inside);
  VyrIPGMTopPositionPtFaceOperator* const position =
      builder_->VyrPGMCreateTopPositionPtFaceOperator(factory_, &data_, 1, &inside, lid);
  position->Run();
  ASSERT_EQ(position->GetNbPositions(), 1);
  EXPECT_EQ(position->GetPositions()[0], -1);
  position->Release();

  VyrIPGMRecomposeShells* const skin = builder_->VyrPGMCreateRecomposeShells(factory_, &data_, box);
  // A cube of side 10 has an area of 600, and without its lid 500.
  VyrListPtrVyrCell top{lid};
  skin->SetCellsToRemove(top);
  skin->Run();
  VyrBody* const open = Keep(skin->GetResult());
  skin->Release();
  EXPECT_NEAR(MeasureArea(open), 500, 1e-9);

  // Without a body there is no operator, only a null pointer.
  EXPECT_FALSE(builder_->VyrKroCreateRecomposeShells(factory_, &data_, nullptr));
}

TEST_F(PlatformBuilderTest, BodiesAreImprintedOnEachOther) {
  // The boxes share a patch of 5 by 10 in the plane x = 10. Imprinting splits one face of each, so
  // each result has 7 faces.
  VyrListPtrVyrBody boxes{Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)),
                          Keep(MakeBox(*factory_, {10, 5, 0}, 10, 10, 10))};
  VyrIKroTopCompatible* const compatible = KroCreateTopCompatibleItf(factory_, &data_, &boxes);
  ASSERT_TRUE(compatible);
  compatible->Run();
  EXPECT_EQ(compatible->GetNumberOfResults(), 2);
  VyrListPtrVyrFace common;
  // NextResult has to come before each GetResult, the first one included.
  while (compatible->NextResult()) {
    const VyrListPtrVyrFace faces = CellsOf<VyrFace>(Keep(compatible->GetResult()));
    EXPECT_EQ(faces.Size(), 7);
    common.Append(faces);
  }
  compatible->Release();
  // unique drops only neighbours that are equal, so the pointers are sorted first. Of 7 + 7 faces
  // the common patch is one and the same object in both bodies, which leaves 13.
  std::sort(common.begin(), common.end());
  EXPECT_EQ(std::unique(common.begin(), common.end()) - common.begin(), 13);

  // An empty list gives no operator.
  VyrListPtrVyrBody none;
  EXPECT_FALSE(KroCreateTopCompatibleItf(factory_, &data_, &none));
}

// The second pair of sheets cross in the middle.
TEST_F(PlatformBuilderTest, BodiesAreChecked) {
  VyrBody* const floor = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  // From 0 the wall stands on the floor and only touches it, which is sound. From -5 it reaches up
  // to 5 and passes through.
  for (const double lowest : {0.0, -5.0}) {
    VyrBody* const wall = Keep(MakeSheet(*factory_, {5, 0, lowest}, {0, 10, 0}, {0, 0, 10}));
    VyrBody* const both = Keep(factory_->CreateBody());
    // The operator checks a single body, so the first domain of each sheet is put into one.
    for (const VyrBody* const body : {floor, wall}) both->AddDomain(body->GetDomain(1));
    VyrIPGMTopVoBOperator* const check = builder_->VyrPGMCreateTopVoBOperator(factory_, &data_, both, {});
    ASSERT_TRUE(check);
    check->Run();
    VyrListPtrVyrKroVoBResult faults;
    unsigned char status = 0;
    check->GetVoBResults(faults, false, status);
    VyrListPtrVyrCell cells;
    check->GetFaultyCells(&cells);
    // Status 1 goes with a sound body and 2 with the crossing. The faulty cells come in pairs, two
    // for each fault.
    EXPECT_EQ(check->IsSound(), status == 1);
    EXPECT_EQ(status, lowest < 0 ? 2 : 1);
    EXPECT_EQ(cells.Size(), 2 * faults.Size());
    check->Release();
  }
}

TEST_F(PlatformBuilderTest, ASkinIsSewnOn) {
  VyrBody* const left = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  // Starts 0.02 behind the end of the left sheet, which the tolerance of 0.05 below can bridge.
  // Two sheets of four edges then share one: 4 + 4 - 1 = 7.
  VyrBody* const right = Keep(MakeSheet(*factory_, {10.02, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrIKroTopSewSkin* const sew = builder_->VyrKroCreateSewSkin(factory_, &data_, left, right);
  ASSERT_TRUE(sew);
  sew->SetTolerance(0.05);
  sew->Run();
  VyrBody* const whole = Keep(sew->GetResult());
  sew->Release();
  EXPECT_EQ(whole->GetNbDomains(), 1);
  EXPECT_EQ(CellsOf<VyrEdge>(whole).Size(), 7);
}

// A flat face on a NURBS surface, and one on a plane beside it.
TEST_F(PlatformBuilderTest, PlainShapesAreFound) {
  // Degree 1 with two double knots gives two points each way, hence the four corners. They all lie
  // at z = 0, so the surface is a plane in shape though not in type.
  VyrNurbsSurface* const flat = factory_->CreateNurbsSurface(1, {0, 10}, {2, 2}, 1, {0, 10}, {2, 2},
                                                             {{0, 0, 0}, {10, 0, 0}, {0, 10, 0}, {10, 10, 0}});
  VyrBody* const nurbs = Keep(MakeSurfaceBody(*factory_, flat));
  VyrBody* const level = Keep(MakeSheet(*factory_, {20, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const higher = Keep(MakeSheet(*factory_, {20, 0, 5}, {10, 0, 0}, {0, 10, 0}));
  VyrListPtrVyrCell faces{CellsOf<VyrFace>(nurbs)[1], CellsOf<VyrFace>(level)[1]};
  // Both faces lie in z = 0, so one plane serves for them. With the face at z = 5 added no common
  // surface exists, and the answer is null.
  VyrGeometry* const plane = builder_->VyrCreateCanonicalGeometry(&data_, faces, 0);
  ASSERT_TRUE(VyrAs<VyrPlane>(plane));
  Keep(plane);
  faces.Append(CellsOf<VyrFace>(higher)[1]);
  EXPECT_FALSE(builder_->VyrCreateCanonicalGeometry(&data_, faces, 0));

  // Looks at the type of the surface under the face: the NURBS surface must have given way to a
  // plane.
  VyrIPGMTopGeoSimplify* const simplify = builder_->VyrPGMCreateTopGeoSimplify(factory_, &data_, nurbs);
  simplify->Run();
  VyrBody* const simple = Keep(simplify->GetResult());
  simplify->Release();
  EXPECT_TRUE(VyrAs<VyrPlane>(CellsOf<VyrFace>(simple)[1]->GetSurface()));
}

TEST_F(PlatformBuilderTest, AWireThatStopsShortPartsAShell) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrListPtrVyrBody wires{Keep(MakePolyline(*factory_, {{2, 2, 0}, {6, 2, 0}}))};
  // The result is fetched before the release and counted after it, so the parted body must not
  // depend on the operator.
  VyrIPGMTopSplitShellByWires* const split =
      builder_->VyrPGMCreateSplitShellByWiresBasicExtrapol(factory_, &data_, &wires, bend);
  ASSERT_TRUE(split);
  split->Run();
  VyrBody* const parted = Keep(split->GetResult());
  split->Release();
  EXPECT_EQ(CellsOf<VyrFace>(parted).Size(), 8);
}

TEST_F(PlatformBuilderTest, ACopiedToolLivesAndGoesWithItsInterface) {
  VyrBody* const sheets[] = {Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})),
                             Keep(MakeSheet(*factory_, {0, 0, 5}, {10, 0, 0}, {0, 10, 0}))};
  // The new tool is handed to its interface and goes with it, so no other pointer to it is kept.
  auto* const tool = static_cast<VyrIPGMExtrapolTool*>(VyrKroItfProtectedServices::QueryInterface(
      new VyrExtrapolDefaultTool(factory_, &data_, sheets[0]), IID_VyrIPGMExtrapolTool, VyrKroItfDeletesObject));
  ASSERT_TRUE(tool);
  VyrIPGMExtrapolTool* const copy = tool->Clone();
  ASSERT_TRUE(copy);
  // The interfaces must stand on two different tools. Comparing the interfaces alone would not
  // show that.
  EXPECT_NE(VyrKroItfProtectedServices::GetHandledObject(copy), VyrKroItfProtectedServices::GetHandledObject(tool));
  copy->SetShell(sheets[1]);
  VyrBody* shell = nullptr;
  EXPECT_EQ(copy->GetShell(shell), sheets[1]);
  // The copy goes first. That the original still answers with its own sheet proves that neither
  // the new shell nor the deletion reached it.
  EXPECT_EQ(copy->Release(), 0u);
  EXPECT_EQ(tool->GetShell(shell), sheets[0]);
  EXPECT_EQ(tool->Release(), 0u);
}

TEST_F(PlatformBuilderTest, AJournalIsCheckedWithoutAnOperator) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  // Starts out empty and is held here by a reference, while the checker only gets the bare
  // pointer.
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  VyrIKroTopJuxCompliantJournalChecker* const checker =
      builder_->VyrKroCreateTopJuxCompliantJournalChecker(journal.get(), sheet, nullptr, nullptr, nullptr, 0, 0);
  // The journal says nothing about the sheet, which is reported with 1. Once the sheet is declared
  // as an input body, the same journal passes with 0.
  EXPECT_EQ(checker->JuxCheck(), 1);
  checker->JuxAddInputBody(sheet, VyrTopCheckJournalInputBody);
  EXPECT_EQ(checker->JuxCheck(), 0);
  void* top = nullptr;
  // A checker comes from the same builder but is no operator, so it must refuse that interface.
  EXPECT_EQ(checker->QueryInterface(IID_VyrIKroTopOperator, &top), E_NOINTERFACE);
  EXPECT_EQ(checker->Release(), 0u);
}
