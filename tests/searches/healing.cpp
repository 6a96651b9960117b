// Solids taken apart into faces that slip, joined again and healed: no sharp edge keeps a gap unless the operator tells
// of it, no corner gets wider, and volume and soundness stay. The same with one of the operator's options, which KIND
// names; SWEPT=1 takes swept solids, and pairs of options. SLIP tells how far faces slip, CUT=0 leaves the solids
// whole.
#include <algorithm>
#include <cmath>
#include <memory>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "KnownSolid.h"
#include "MovedBody.h"
#include "SweptProfile.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrError.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrHybTrim.h"
#include "VyrMathConstants.h"
#include "VyrMathTransformation.h"
#include "VyrPCurve.h"
#include "VyrPoint.h"
#include "VyrPrismBasic.h"
#include "VyrRevolBasic.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopHealOperator.h"
#include "VyrVertex.h"

namespace {
// The limits of this search are multiples of it: a gap of up to two passes, and two of the options
// set the operator's own triggers to five.
constexpr double kResolution = 1e-3;

struct Option {
  const char* name;
  void (*set)(VyrTopHealOperator&, VyrEdge*);  // an edge at random
  // When false, Heal leaves out CheckGaps, since the operator was told to let something stand.
  // Volume, soundness and corners are judged all the same.
  bool closesAll = true;                       // as the run without does
};
// Order counts here: Check takes the first two entries for modes that exclude each other and knows
// them by their addresses below kOptions + 2. A new option belongs behind them.
constexpr Option kOptions[] = {
    {"edges only", [](VyrTopHealOperator& op, VyrEdge*) { op.SetHealEdgesOnly(); }},
    {"sharp and smooth", [](VyrTopHealOperator& op, VyrEdge*) { op.SetSharpAndSmoothMode(); }},
    {"borders left alone", [](VyrTopHealOperator& op, VyrEdge*) { op.SetNoHealForFreeBorders(); }},
    {"data from elsewhere", [](VyrTopHealOperator& op, VyrEdge*) { op.SetExternalDataMode(); }},
    {"incurable edges told", [](VyrTopHealOperator& op, VyrEdge*) { op.SetGenHealMode(); }},
    {"replaced surfaces", [](VyrTopHealOperator& op, VyrEdge*) { op.SetFrsLevel(1); }},
    {"longer surfaces", [](VyrTopHealOperator& op, VyrEdge*) { op.SetSurfaceExtrapolationLevel(1); }},
    {"input left open", [](VyrTopHealOperator& op, VyrEdge*) { op.SetFreezeOff(); }},
    {"foreign curves kept", [](VyrTopHealOperator& op, VyrEdge*) { op.KeepForeignPCurvesOfBorderEdges(); }},
    {"small gaps left", [](VyrTopHealOperator& op, VyrEdge*) { op.SetEdgeGapTriggerValue(5 * kResolution); }, false},
    {"small corners left", [](VyrTopHealOperator& op, VyrEdge*) { op.SetVertexGapTriggerValue(5 * kResolution); },
     false},
    {"one edge frozen", [](VyrTopHealOperator& op, VyrEdge* edge) { op.AddFrozenEdge(edge); }, false}};

class Scene : SearchScene {
public:
  explicit Scene(int seed) : SearchScene(seed) {}

  // An empty answer means that the seed passed or gave nothing to test; other text names the
  // fault. One joined body goes through up to three runs of Heal: bare, with one option and with
  // two.
  std::string Check() {
    VyrBody* const body = MakeBody();
    if (!body) return "";
    // A face moves by at most half of slip, so the volume changes by about the area times that;
    // room is eight times as much. With a slip of 0.01 and an area of 600 it is 24.
    const double slip = GetSetting("SLIP", 0.01), room = 4 * slip * MeasureArea(body) + 1e-6;
    VyrBody* const joined = JoinFaces(body, slip);
    // The count of domains is tested before domain 1 is asked for, and the null test comes before
    // both.
    if (!joined || joined->GetNbDomains() != 1 || !joined->GetDomain(1)->IsClosed() || !FindFaults(joined).empty()) {
      return "";  // other searches look at joins
    }
    // This becomes the greater of the widest corner and the widest gap of an edge curve, so a
    // corner may also grow in proportion to how far the edges stood open.
    before_ = GetWidestCorner(joined);
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(joined))
      before_ = std::max(before_, edge->GetCurve()->GetGap());
    // Taken from the body whose faces have not slipped, and without its sign, so that it does not
    // matter which way the faces point.
    volume_ = std::abs(MeasureVolume(body)), room_ = room;
    // The bare run comes first, so a fault that needs no option is told without the name of one.
    if (const std::string fault = Heal(joined, {}); !fault.empty()) return fault;
    const Option& option = kOptions[PickKind(dice_.Below(1000), std::size(kOptions))];
    if (const std::string fault = Heal(joined, {&option}); !fault.empty()) return fault + " with " + option.name;
    const Option& other = kOptions[isSwept_ ? dice_.Below(std::size(kOptions)) : 0];
    const bool excludeEachOther = &option < kOptions + 2 && &other < kOptions + 2;
    if (!isSwept_ || &other == &option || excludeEachOther) return "";
    const std::string fault = Heal(joined, {&option, &other});
    return fault.empty() ? "" : fault + " with " + option.name + " and " + other.name;
  }

private:
  std::string Heal(VyrBody* joined, const std::vector<const Option*>& options) {
    const std::unique_ptr<VyrTopHealOperator> op(VyrCreateTopHealOperator(factory_, &data_, joined));
    op->SetGlobalHealing(1);
    const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(joined);
    // Lists count from 1 and the dice from 0. An edge is rolled for each option, though only the
    // one that freezes an edge makes use of it.
    for (const Option* const option : options) option->set(*op, edges[1 + dice_.Below(edges.Size())]);
    op->Run();
    VyrBody* const healed = op->GetResult();
    if (!healed) return "nothing healed";
    if (const std::string faults = FindFaults(healed); !faults.empty()) return faults;
    if (!healed->GetDomain(1)->IsClosed()) return "open";
    const double volume = std::abs(MeasureVolume(healed));
    if (std::abs(volume - volume_) > room_) {
      return "volume " + std::to_string(volume) + ", not " + std::to_string(volume_);
    }
    // With before_ at 0.01 a corner may reach 0.032; the fixed part leaves room where the corners
    // were closed before.
    if (const double widest = GetWidestCorner(healed); widest > 3 * before_ + 2 * kResolution) {
      return "a corner as wide as " + std::to_string(widest) + ", before " + std::to_string(before_);
    }
    // For an empty list all_of is true, so the bare run is checked for gaps as well.
    return std::ranges::all_of(options, &Option::closesAll) ? CheckGaps(*op, healed) : "";
  }

  // How far the ends of edges lie apart that meet there.
  static double GetWidestCorner(const VyrBody* body) {
    double widest = 0;
    for (const VyrVertex* const vertex : VyrCellsOf<VyrVertex>(body)) {
      const VyrPoint& ends = *vertex->GetPoint();
      for (int i = 1; i <= ends.GetNbPoints(); ++i) {
        const VyrMathPoint end = ends.GetPoint(i)->GetMathPoint();
        // Each pair is measured once: with three points these are 2-1, 3-1 and 3-2. A vertex with
        // a single point adds nothing.
        for (int k = 1; k < i; ++k) widest = std::max(widest, end.DistanceTo(ends.GetPoint(k)->GetMathPoint()));
      }
    }
    return widest;
  }

  VyrBody* MakeSwept() {
    const VyrMathAxis axis = SweptProfile::PickAxis(dice_);
    VyrBody* const profile = SweptProfile(dice_).Make(*factory_, axis);
    std::unique_ptr<VyrSweepBasic> op;
    if (dice_.Chance(0.5)) {
      // In radians: mostly a multiple of 30 degrees up to the full turn, which Below(12) = 11
      // gives, otherwise an uneven angle.
      const double turn = dice_.Chance(0.3) ? dice_.Between(0.1, 6) : VyrPI / 6 * (1 + dice_.Below(12));
      op = std::make_unique<VyrRevolBasic>(factory_, &data_, profile, axis, 0, turn, 0);
    } else {
      const VyrMathVector slant = axis.GetFirstDirection() * (dice_.Chance(0.5) ? 0 : dice_.Below(3));
      op = std::make_unique<VyrPrismBasic>(factory_, &data_, profile, axis.GetSecondDirection() + slant, 0,
                                           dice_.Between(2, 30));
    }
    op->SetSurfacicResult(0);
    op->Run();
    return MakeFreeShells(op->GetResult());
  }

  VyrBody* MakeBody() {
    if (isSwept_) return MakeSwept();
    const KnownSolid first(static_cast<KnownSolid::Kind>(dice_.Below(4)), dice_);
    VyrBody* const body = MakeFreeShells(first.Make(*factory_));
    // The dice are rolled before CUT is looked at, so a seed that keeps its solid whole anyway
    // goes on with the same dice under CUT=0.
    if (dice_.Chance(0.5) || GetSetting("CUT", 1) == 0) return body;
    const KnownSolid second = KnownSolid(static_cast<KnownSolid::Kind>(dice_.Below(4)), dice_).PutOn(first, dice_);
    const std::unique_ptr<VyrHybTrim> trim(
        VyrCreateTopTrimShell(factory_, &data_, body, MakeFreeShells(second.Make(*factory_)),
                              dice_.Chance(0.5) ? NEGATIVE_NEGATIVE_SIDE : NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    // A trim that fails gives no body, and Check passes over the seed. Errors of the healing
    // itself are not caught in this class.
    try {
      trim->SetSimplifyMode(1);
      trim->Run();
      return trim->GetResult();
    } catch (const VyrError&) {
      return nullptr;
    }
  }

  VyrBody* JoinFaces(VyrBody* body, double slip) {
    VyrListPtrVyrBody sheets;
    // The longest move is the diagonal of a cube with this half side: sqrt(3) * slip / sqrt(12) =
    // slip / 2. Two neighbours thus part by at most slip, 0.01 by default.
    const double most = slip / std::sqrt(12.0);
    for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
      // Each face gets a body of its own, so that it can be moved apart from its neighbours. Check
      // measures the volume of the given body after this, so that body has to keep its shape.
      VyrBody* const alone = factory_->CreateBody();
      VyrShell* const shell = alone->CreateShell();
      shell->AddCell(face, 1);
      alone->AddDomain(shell);
      const VyrMathVector by(dice_.Between(-most, most), dice_.Between(-most, most), dice_.Between(-most, most));
      sheets.Append(MakeMoved(alone, VyrMathTransformation({}, by)));
    }
    const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data_, &sheets));
    // Twice the widest gap that two slipped faces can have between them.
    join->SetTolerance(2 * slip);
    join->Run();
    return join->GetResult();
  }

  // Between the two sides of an edge, and the angle at which its faces meet there.
  static std::pair<double, double> MeasureGap(VyrEdge* edge, const VyrBody* body) {
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(body, faces);
    // An edge without exactly two faces has no gap to measure; the zero angle lets it pass in
    // CheckGaps.
    if (faces.Size() != 2) return {0, 0};
    double gap = 0, angle = VyrMathInfinite;
    for (int i = 0; i <= 10; ++i) {
      VyrCrvParam at;
      at.SetParam(i / 10., edge->GetLimits());
      VyrMathPoint points[2];
      VyrMathVector normals[2];
      for (const int k : {0, 1}) {
        auto* const face = static_cast<VyrFace*>(faces[k + 1]);
        VyrPCurve* const pcurve = edge->GetPCurve(face);
        // The parameter on the edge's curve is converted for each face's own curve, so that both
        // points belong to the same place along the edge.
        const VyrSurParam place = pcurve->EvalSurParam(edge->GetCurve()->ConvertParam(at, pcurve));
        points[k] = face->GetSurface()->EvalPoint(place);
        VyrMathVector u, v;
        face->GetSurface()->EvalFirstDerivatives(place, u, v);
        normals[k] = u ^ v;
      }
      gap = std::max(gap, points[0].DistanceTo(points[1]));
      const double between = normals[0].GetAngleTo(normals[1]);
      // Normals may point to opposite sides, so 170 degrees count as 10. The least of the eleven
      // places is kept: an edge that is smooth at one of them counts as smooth.
      angle = std::min({angle, between, VyrPI - between});
    }
    return {gap, angle};
  }

  static std::string CheckGaps(VyrTopHealOperator& op, const VyrBody* healed) {
    constexpr double kSharp = 0.2;
    VyrListPtrVyrEdge told;
    op.GetResidualGapEdges(told);
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(healed)) {
      const auto [gap, angle] = MeasureGap(edge, healed);
      // Radians: edges flatter than about 11 degrees are let through, and so are those the
      // operator itself reported as still open.
      if (angle > kSharp && gap > 2 * kResolution && !told.Locate(edge)) {
        return "a gap of " + std::to_string(gap) + " at an edge of " + std::to_string(edge->GetLength());
      }
    }
    return "";
  }

  const bool isSwept_ = GetSetting("SWEPT", 0) != 0;
  // Check sets these before its first call of Heal, which compares each healed body with them.
  double before_ = 0, volume_ = 0, room_ = 0;
};
}  // namespace

int main(int argc, char** argv) {
  return SearchSeeds(argc, argv, [](int seed) -> std::string {
    Scene scene(seed);
    return scene.Check();
  });
}
