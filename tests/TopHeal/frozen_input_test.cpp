/*
 * Runs an operator twice on the same frozen body and demands the same result both times and an
 * input that has not changed in a single bit. GetBits writes down the limits and sample points of
 * the geometry under faces, edges and vertices. The fixture supplies inputs and operations, and
 * the test compares the texts after each run. Results are removed from the factory before the next
 * run starts.
 */
#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <set>
#include <sstream>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "JoinTest.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrCreateFlexibleOperators.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrMathAxis.h"
#include "VyrMathTransformation.h"
#include "VyrNurbsSurface.h"
#include "VyrPrismBasic.h"
#include "VyrSurface.h"
#include "VyrTopFlexiblePlus.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopHealOperator.h"

namespace {

// All bits of what the cells lie on, and how far it reaches.
std::string GetBits(const VyrBody* body) {
  std::ostringstream text;
  // Hexadecimal output loses no digits, so equal texts mean equal numbers, without a tolerance.
  text << std::hexfloat;
  const auto write = [&](const VyrMathPoint& at) { text << at.GetX() << ' ' << at.GetY() << ' ' << at.GetZ() << '\n'; };
  for (const VyrFace* const face : CellsOf<VyrFace>(body)) {
    const VyrSurface* const surface = face->GetSurface();
    // A surface can grow within its maximal limits or have these extended, so both are written.
    for (const VyrSurLimits& limits : {surface->GetLimits(), surface->GetMaxLimits()}) {
      double lowU, lowV, highU, highV;
      limits.GetExtremities(lowU, lowV, highU, highV);
      text << lowU << ' ' << lowV << ' ' << highU << ' ' << highV << '\n';
      // An uneven place, unlike the middle, also shows a range that has been reversed.
      write(surface->EvalPoint(limits.GetParam(0.3, 0.6)));
    }
  }
  for (const VyrEdge* const edge : CellsOf<VyrEdge>(body)) {
    const VyrEdgeCurve* const curve = edge->GetCurve();
    text << curve->GetNbCurves() << ' ' << curve->GetGap() << '\n';
    for (int i = 1; i <= curve->GetNbCurves(); ++i) {
      const VyrCrvLimits limits = curve->GetCurve(i)->GetLimits();
      text << limits.GetLow().GetParam() << ' ' << limits.GetHigh().GetParam() << '\n';
      VyrCrvParam at;
      // One place on the edge, converted to the parameter of each curve below, so that all of them
      // are sampled side by side.
      at.SetParam(0.3, edge->GetLimits());
      write(curve->GetCurve(i)->EvalPoint(curve->ConvertParam(at, curve->GetCurve(i))));
    }
  }
  for (const VyrVertex* const vertex : CellsOf<VyrVertex>(body)) write(vertex->GetMathPoint());
  return text.str();
}

class FrozenInputTest : public JoinTest {
protected:
  using Run = std::function<VyrBody*(VyrBody*)>;

  // The operator is destroyed on return, while its result stays in the factory until the test
  // removes it. The same holds for Heal.
  VyrBody* Move(VyrBody* body, const VyrMathPoint& face, const VyrMathVector& way) {
    const std::unique_ptr<VyrTopFlexiblePlus> flexible(VyrCreateFlexiblePlusOperator(factory_, &data_, body));
    VyrListPtrVyrFace faces{CellAt<VyrFace>(body, face)};
    flexible->SetFacesTransfo(faces, VyrMathTransformation(VyrMath3x3Matrix(), way));
    flexible->Run();
    return flexible->GetResult();
  }
  VyrBody* Heal(VyrBody* body) {
    const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, body, ShellOf(body)));
    healing->SetGlobalHealing(1);
    healing->Run();
    return healing->GetResult();
  }
  // Both large sides have the same waves, 20 apart, so the volume is 20 times the base whatever
  // the waves are: 100 x 100, and 105 x 100 once the wall at x = 100 has moved by 5.
  VyrBody* MakeSlab() {
    VyrPrismBasic push(factory_, &data_, Keep(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_))), {0, 0, 1}, 0,
                       20);
    push.SetSurfacicResult(0);
    push.Run();
    return push.GetResult();
  }
  // Takes the lid from a pin that is 0.01 higher. The gap is within the tolerance of 0.1 given to
  // Join.
  VyrBody* MakeJoinedPin() {
    VyrListPtrVyrBody sheets = TakeApart(Keep(MakeCylinder(*factory_, VyrMathAxis(), 5, 10)));
    const VyrListPtrVyrBody others = TakeApart(Keep(MakeCylinder(*factory_, VyrMathAxis(), 5, 10.01)));
    const auto getHeight = [](const VyrBody* sheet) {
      VyrMathBox box;
      sheet->GetBoundingBox(box);
      return box.GetCenter().GetZ();
    };
    for (int i = 1; i <= sheets.Size(); ++i) {
      // The same index is used in both lists, which relies on both pins being taken apart in the
      // same order. Walls have their centre near 5, so only the lid passes 9.
      if (getHeight(sheets[i]) > 9) sheets[i] = others[i];
    }
    return Join(sheets, 0.1);
  }

  VyrTopData data_{configuration_.get()};
};

// Surfaces and curves grow in a run. The input gets back its own, so that the next run finds what the first one found.
TEST_F(FrozenInputTest, ComesBackToTheBit) {
  const struct {
    const char* name;
    VyrBody* input;
    Run run;
    // For the joined pin 25 * 10.01 * pi: the wall has to grow to the lid. A pin of height 10
    // would be 0.79 smaller, well beyond the allowed 0.1.
    double volume;
  } cases[] = {
      {"lid of a pin", Keep(MakeCylinder(*factory_, VyrMathAxis(), 5, 10)),
       [this](VyrBody* body) {
         return Move(body, {0, 0, 10}, {0, 0, 1});
       },
       25 * 11 * VyrPI},
      {"wall beside spline faces", Keep(MakeSlab()),
       [this](VyrBody* body) {
         return Move(body, {100, 50, 10}, {5, 0, 0});
       },
       105 * 100 * 20},
      {"joined pin", MakeJoinedPin(), [this](VyrBody* body) { return Heal(body); }, 250.25 * VyrPI},
  };
  for (const auto& [name, input, run, volume] : cases) {
    SCOPED_TRACE(name);
    input->Freeze();
    const std::string before = GetBits(input);
    std::string first;
    for (int i = 0; i < 2; ++i) {
      const FactoryGuard guard(factory_);
      VyrBody* const result = run(input);
      ASSERT_TRUE(result);
      EXPECT_EQ(FindFaults(result), "");
      EXPECT_NEAR(std::abs(MeasureVolume(result)), volume, 0.1);
      const std::string bits = GetBits(result);
      // The first pass only sets the standard; the comparison below has its meaning in the second.
      if (i == 0) first = bits;
      EXPECT_EQ(bits, first);
      EXPECT_EQ(GetBits(input), before);
      // Its bits have been read by now, and the second run must not find it in the factory.
      factory_->Remove(result);
    }
  }
}

}  // namespace
