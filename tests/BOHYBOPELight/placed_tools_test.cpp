/*
 * Builds solids that touch, nearly fit or miss each other by about the modeller's resolution, and
 * checks that they can still be united, cut and parted. Bodies are turned from a profile, pushed
 * from an outline or made from a Tool, and then pass through Trim, often several times, since each
 * cut leaves the edges and corners that the next one has to meet. A side of 1 keeps what lies
 * outside the other body and -1 what lies inside it, so 1, 1 unites, 1, -1 subtracts and -1, -1
 * leaves the common part. Results are mostly judged by volume against plain geometry, and
 * elsewhere by the number of cells or lumps, by an empty answer of FindFaults or by an expected
 * error.
 */
#include "BodyMeasures.h"
#include "Cutting.h"
#include "PlacedToolsTest.h"
#include "PrimitiveFactories.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCreatePolyBody.h"
#include "VyrErrors.h"
#include "VyrHybTrim.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPrismBasic.h"
#include "VyrRevolBasic.h"
#include "VyrSimplifyOperator.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTessSettings.h"
#include "VyrTopSkin.h"
#include "VyrVertex.h"

namespace {

// One case for Judge: a turned body and the tools that are applied to it in the order of the list.
struct Feature {
  const char* name;
  // Pairs of distance from the z axis and height. A single pair describes a ring instead, by the
  // radius of its middle circle and that of its tube, so {42, 6} reaches from 36 to 48.
  std::vector<std::pair<double, double>> profile;
  // Angles about the z axis in radians. Their difference is the turn, and the start may lie
  // anywhere: 3.7415 to 10.0247 is a full turn of 6.2832, while 1.71437 to 6.42676 is 4.71239,
  // three quarters of one.
  double from, to;
  // A tool gives whether it adds, its place, its x direction, its upward direction and three
  // measures. If the second measure is 0 the tool is a pin with the first as radius and the third
  // as height, otherwise it is a block that starts at its place with a corner.
  std::vector<Tool> tools;  // the last one is judged
};

// Adds to the shared fixture the judgement that both tables of features go through.
class PlacedTools : public PlacedToolsTest {
protected:
  // Applies all tools but the last to shape the place of interest, and then compares two
  // independent results for the last one. No volume has to be known beforehand, so a new feature
  // needs only its geometry.
  void Judge(const Feature& feature) {
    SCOPED_TRACE(feature.name);
    VyrBody* body = Turn(feature.profile, feature.from, feature.to);
    // The loop has to go by reference, because the last tool is recognised by its address within
    // the vector. A copy would never match, and nothing would be judged.
    for (const Tool& step : feature.tools) {
      VyrBody* const tool = Make(step);
      // Both volumes are taken before the trims, as the sum that the united and the common part
      // have to add up to.
      const double whole = MeasureVolume(body), other = MeasureVolume(tool);
      // Here the flag of the tool is not read: the last one is both intersected and united,
      // whether it is marked as adding or not.
      if (&step == &feature.tools.back()) {
        const double common = MeasureVolume(Trim(body, tool, -1, -1));
        // What both share is counted twice in the sum, so it is taken off once. The bound grows
        // with the size of the bodies: the ring {42, 6} has about 29846 and its pin of radius 8
        // and height 16 about 3217, which allows an error of about 0.33.
        EXPECT_NEAR(MeasureVolume(Trim(body, tool, 1, 1)), whole + other - common, 1e-5 * (whole + other));
      } else {
        body = Trim(body, tool, 1, step.adds ? 1 : -1);
      }
    }
  }
};

}  // namespace

// The digits belong to the cases. A tool that is moved or turned by a little more may pass its
// edge at a plain distance, and the test would then pass without reaching the situation that its
// name describes.
TEST_F(PlacedTools, CutAndUniteWhereTheyNearlyFitAFeature) {
  // With a single tool, as for the pin beside the seam of a ring, the turned body itself is
  // judged. With more, the earlier ones first make the corner, rib or slot that the last one
  // meets.
  const Feature features[] = {
      {"past the sharp corner that a slot left in a cone",
       {{0, 0}, {10, 10}, {0, 20}},
       0,
       Vyr2PI,
       {{true, {7.66616, 1.58692, 10.27321}, {-0.8165, 0.40825, 0.40825}, {0, -0.70711, 0.70711}, 11, 11, 16},
        {true, {1.7821, -0.42398, 18.16816}, {0.57734, 0.57735, 0.57736}, {0.70933, -0.00445, -0.70486}, 11, 4, 100}}},
      {"hardly inclined to the wall of a cut through a cone",
       {{0, 0}, {15, 15}, {0, 30}},
       0,
       Vyr2PI,
       {{false,
         {-12.60635, -8.42779, 31.99102},
         {0.40825, 0.8165, 0.40825},
         {-0.57735, 0.57735, -0.57735},
         20.64379,
         20.64379,
         100},
        {false,
         {-2.17023, 15.18271, 13.23241},
         {-0.58347, 0.54994, -0.5976},
         {-0.38888, -0.83519, -0.38888},
         12,
         4,
         24}}},
      {"a pin whose end runs beside the edge of a rib",
       {{0, 0}, {10, 15}, {0, 30}},
       1.71437,
       6.42676,
       {{true,
         {-29.59526, 28.41943, -75.41321},
         {-0.65994, 0.65994, 0.35911},
         {0.25393, -0.25393, 0.9333},
         14.34501,
         4,
         200},
        {true, {-3.75918, 2.49207, 19.71092}, {0.25393, -0.25393, 0.9333}, {-0.65994, 0.65994, 0.35911}, 6, 0, 6}}},
      {"across the line in which a block touches a round wall",
       {{7, 0}, {15, 0}, {15, 20}, {7, 20}},
       5.8303,
       8.9719,
       {{true, {13.4877, -6.5636, 5}, {0, 0, 1}, {0.4376, 0.8992, 0}, 22.561, 22.561, 100},
        {true, {15.5292, 1.4729, 13.934}, {-0.9456, 0.2301, -0.2301}, {0, -0.7071, -0.7071}, 23.0763, 4, 24}}},
      {"over a face that is a needle",
       {{0, 0}, {15, 20}, {0, 40}},
       3.7415,
       10.0247,
       {{true, {-9.0536, 1.1028, -17.3251}, {0.7858, -0.5673, 0.2462}, {-0.4952, -0.3387, 0.8}, 24.0117, 24.0117, 32},
        {true, {-2.004, -15.7831, 18.7887}, {-0.5414, 0.7299, -0.4173}, {0.1703, 0.5812, 0.7957}, 2, 2, 4},
        {true, {-1.7446, -14.8982, 20}, {-0.1683, -0.5792, -0.7976}, {0.7858, -0.5673, 0.2462}, 1.5921, 0, 100}}},
      {"a pin that passes a seam of a ring beside its own",
       {{42, 6}},
       0.3069,
       6.5901,
       {{false, {37.18, 19.2961, 1.4246}, {-0.1616, -0.6978, 0.6978}, {0, -0.7071, -0.7071}, 8, 0, 16}}},
      {"hardly inclined to the wall of a long rib",
       {{0, 0}, {20, 10}, {0, 20}},
       3.101204,
       9.384389,
       {{true,
         {96.455309, -25.298666, -20.308929},
         {0.369269, 0.803415, 0.467081},
         {-0.902538, 0.190241, 0.386307},
         14,
         14,
         200},
        {true,
         {23.234581, -15.313379, 25.909675},
         {-0.916528, -0.399005, -0.027792},
         {0.333034, -0.722816, -0.605497},
         29.964465,
         29.964465,
         12},
        {true,
         {-65.973903, 2.914636, 59.573945},
         {0.325043, -0.582516, 0.744998},
         {0.87063, -0.123273, -0.476244},
         16.818333,
         4,
         200}}},
      {"a pin whose wall passes the corner of a joint",
       {{0, 0}, {15, 10}, {0, 20}},
       3.37302,
       4.94381,
       {{true, {-13.71371, -6.07735, 10}, {0.71938, -0.55728, -0.41465}, {0.28566, 0.78148, -0.5547}, 8, 0, 100},
        {true,
         {-4.25149, -2.61602, 19.17275},
         {-0.95699, 0.07102, -0.28131},
         {-0.22544, -0.79234, 0.5669},
         15.80709,
         0,
         39}}},
      {"dipping into a pin as far as rounding goes",
       {{0, 0}, {20, 0}, {20, 30}, {0, 30}},
       0,
       Vyr2PI,
       {{false, {-7, 0, 15}, {0.408248, 0.408248, 0.816497}, {0.57735, 0.57735, -0.57735}, 30.88689, 30.88689, 36},
        {true, {-3.314579, 24.779297, 0}, {-0.128978, -0.230298, 0.964535}, {0.872487, -0.488637, 0}, 15, 0, 30},
        {true, {10.20219, 17.20219, 14.999999}, {-0.813941, 0.580948, 0}, kZ, 28.12649, 0, 13}}},
      {"an edge that leaves a corner beside two others",
       {{0, 0}, {30, 0}, {15, 20}, {0, 20}},
       1.614953,
       7.898138,
       {{false,
         {25.924387, -118.686633, 0.680699},
         {0.99805, 0.044099, -0.044185},
         {-0.044142, 0.999025, 0},
         4,
         0,
         200},
        {false, {17.801658, -24.147484, 100}, {-0.044142, 0.999025, 0}, {0, 0, -1}, 2, 0, 200},
        {false, {17.657698, -22.152668, 0.824363}, {-0.000032, 0.000721, 1}, {-0.999038, -0.043856, 0}, 12, 0, 100},
        {false,
         {17.791642, -22.143056, 4.026695},
         {-0.071515, 0.99744, -0.000003},
         {-0.041807, -0.003, -0.999121},
         3.169223,
         4,
         6.338445}}},
      {"across the flat top of a pin that lies in another one",
       {{0, 0}, {20, 0}, {20, 30}, {0, 30}},
       0,
       Vyr2PI,
       {{false, {-7, 0, 15}, {0.408248, 0.408248, 0.816497}, {0.57735, 0.57735, -0.57735}, 30.88689, 30.88689, 36},
        {true, {-3.314579, 24.779297, 0}, {-0.343957, -0.614154, 0.710288}, {0.872487, -0.488637, 0}, 15, 0, 30},
        {true, {10.20219, 17.20219, 14.9999}, {1, 0, 0}, {0, 0, 1}, 28.12649, 0, 13}}},
      {"beside a corner in which two edges have hardly parted",
       {{0, 0}, {20, 0}, {7, 30}, {0, 30}},
       0,
       4.712389,
       {{true,
         {8.27159, 9.466865, 16.105036},
         {0.723511, -0.689473, 0.034037},
         {-0.57735, -0.57735, 0.57735},
         4,
         4,
         28},
        {true,
         {-0.998189, -2.5214, 30.011401},
         {-0.52813, 0.682199, -0.505651},
         {0.535245, -0.194847, -0.821917},
         5,
         5,
         5},
        {true,
         {-3.072166, 5.510112, 34.303141},
         {0.919253, -0.278365, -0.278365},
         {0, 0.707107, -0.707107},
         10,
         10,
         10}}},
      {"along an edge that curves away from its wall",
       {{0, 0}, {15, 0}, {9, 30}, {0, 30}},
       0,
       Vyr2PI,
       {{true,
         {-8.096107, 0.211733, 3.393789},
         {0.908256, -0.082058, -0.41029},
         {-0.418416, -0.178124, -0.890618},
         5.931501,
         0,
         11.863002},
        {true,
         {-14.079854, 37.485191, 12.044303},
         {-0.999232, -0.007686, 0.038432},
         {0, -0.980581, -0.196116},
         8.352761,
         4,
         76}}},
      {"a pin that passes through the top of a ring",
       {{37, 7}},
       0,
       Vyr2PI,
       {{false, {0, -37, -7}, {1, 0, 0}, {0, 0, 1}, 48.145612, 4, 32},
        {false, {-85.448368, -33, 0.000005}, {0, 1, 0}, {1, 0, 0}, 7, 0, 200}}},
      {"along the edge of a rib, past its end by little more than the resolution",
       {{0, 0}, {10, 0}, {8, 10}, {0, 10}},
       5.878089,
       10.590478,
       {{true, {-7.999976, 0.019498, 10}, {-0.999994, 0.002437, -0.002437}, {-0.002437, -0.999997, 0}, 4, 4, 100},
        {true,
         {-12.042604, -17.47069, 9.990251},
         {0.002437, -0.000006, -0.999997},
         {0.999996, -0.001222, 0.002437},
         15,
         15,
         100},
        {false,
         {-11.612879, -2.471206, -9.270883},
         {-0.041388, 0.999104, 0.008837},
         {0.20306, -0.000249, 0.979166},
         11,
         4,
         22}}}};
  // Each feature starts from a body of its own, so the order of the table has no influence, and
  // the trace names the one that failed.
  for (const Feature& feature : features) Judge(feature);
}

// These go through the same judgement, but at least two tools shape each body before the last one
// arrives, so that its edge runs beside edges that are themselves the result of cuts.
TEST_F(PlacedTools, CutAndUniteHardlyBesideAnEdge) {
  const Feature features[] = {
      {"a pin whose end dips into a round wall, along the edge where that wall ends",
       {{16, 0}, {20, 0}, {20, 10}, {16, 10}},
       2.86142243,
       7.57381141,
       {{true,
         {8.03382578, 19.16200806, 2.55471863},
         {0, 0, 1},
         {0.96100838, -0.27651924, 0},
         3.92755693,
         0,
         7.85511386},
        {false,
         {11.82864429, 27.95593611, 20.96363318},
         {0, -0.86452697, 0.50258644},
         {-0.14312469, -0.49741214, -0.85562637},
         6,
         0,
         28},
        {true,
         {14.10728407, 14.1769015, 0.1577217},
         {0.27651924, 0.96100838, 0},
         {-0.96100838, 0.27651924, 0},
         10.74427105,
         0,
         26}}},
      {"an edge that passes another one at a flat angle",
       {{0, 0}, {15, 10}, {0, 20}},
       1.327184,
       4.468776,
       {{false, {-7.278547, 1.809076, 15}, {0.227668, -0.792896, 0.565228}, {0.57735, 0.57735, 0.57735}, 7, 4, 13},
        {true,
         {-7.72582, 6.257084, 17.114953},
         {0.110687, 0.445332, 0.888498},
         {0.970473, -0.24121, 0},
         6.687211,
         0,
         16},
        {true,
         {15.365406, -10.946893, 29.850136},
         {0.30813, -0.482775, -0.819747},
         {-0.781042, 0.363594, -0.507713},
         10.82134,
         10.82134,
         56}}},
      {"along the border of a slot in a ring, to a corner that the border has hardly left",
       {{32, 9}},
       3.061164,
       9.34435,
       {{true, {-69.773718, 5.623904, 0}, {0.023544, 0.292109, 0.956095}, {0.996767, -0.080341, 0}, 4, 0, 58},
        {false, {138.116234, -8.640637, 8.880097}, {0.00052, 0.006455, -0.999979}, {-0.996767, 0.080341, 0}, 5, 5, 200},
        {false,
         {-23.674508, 3.003073, 3.848248},
         {-0.988332, -0.139187, 0.061858},
         {-0.021918, -0.271928, -0.962068},
         2,
         0,
         100}}},
      {"beside a corner, across two edges that have not yet parted",
       {{0, 0}, {25, 0}, {6, 30}, {0, 30}},
       2.1768108,
       8.4599961,
       {{true,
         {8.8287405, -12.7398328, 15},
         {-0.0880131, 0.7947386, 0.6005366},
         {0.6943777, 0.4812057, -0.5350521},
         13,
         0,
         13},
        {true,
         {-44.7020676, 37.2924577, -53.5513293},
         {0.8164966, 0.4082483, -0.4082483},
         {0.5773503, -0.5773503, 0.5773503},
         7,
         0,
         200},
        {false, {9.0290919, -7.126936, 20.7009213}, {-0.9316349, 0.3633956, 0}, {0, 0, -1}, 22.2669534, 4, 44.5339069},
        {false,
         {9.519127, -2.8112278, 3.3586343},
         {-0.8112064, 0.3723858, -0.4508581},
         {-0.4171942, -0.9088173, 0},
         5,
         5,
         5}}}};
  for (const Feature& feature : features) Judge(feature);
}

// The lower corners of the block hardly reach out of the ball.
TEST_F(PlacedTools, LeaveNoCrumbs) {
  // The box stands from 0 to 30 in height, while the ball reaches up to about 13.66 only. The
  // whole upper part stays in one lump.
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 30)));
  // From the centre to a lower corner it is the root of 3 * 25, about 8.6603. With a radius
  // smaller by 0.0008 each of the four lower corners stands out by just that much.
  VyrBody* const ball = Keep(Sphere({5, 5, 5}, std::sqrt(75) - 0.0008)(*factory_));
  VyrBody* const rest = Trim(block, ball, 1, -1);
  // Tips kept at the lower corners would count as domains of their own beside the upper part.
  EXPECT_EQ(rest->GetNbDomains(), 1);
  // What is left and what is common have to fill the box of 10 * 10 * 30 again, so tips may be
  // dropped but nothing of a size that counts.
  EXPECT_NEAR(MeasureVolume(rest) + MeasureVolume(Trim(block, ball, -1, -1)), 3000, 1e-3);
}

// The last pin passes both ends of an edge of 0.006, which lies between a ring and the slot that another one has left.
TEST_F(PlacedTools, KeepBothEndsOfAShortEdge) {
  const VyrMathVector way(-0.707107, -0.707107, 0), aside(0.707107, -0.707107, 0), down(0, -0.999995, 0.00308);
  // Takes the second direction as up ^ x, which makes the axis right-handed for whichever pair of
  // perpendicular directions is given.
  const auto axis = [](const VyrMathPoint& at, const VyrMathVector& up, const VyrMathVector& x) {
    return VyrMathAxis(at, x, up ^ x, up);
  };
  const auto keep = [&](VyrBody* solid) { return Keep(MakeFreeShells(solid)); };
  // This pin serves twice: united with the ball its wall becomes part of the body, and at the end
  // it is the tool, so that its wall runs along faces that came from itself.
  VyrBody* const pin = keep(MakeCylinder(*factory_, axis(VyrMathO, way, aside), 15, 30));
  // The centre lies 21.213203 * sqrt(2) = 30 along the pin, which is its far end, and the ring has
  // the pin's radius of 15. Its tube of 5 therefore follows the rim and hollows it out.
  VyrBody* const slot = keep(MakeTorus(*factory_, axis({-21.213203, -21.213203, 0}, way, aside), 15, 5));
  VyrBody* const ring = keep(MakeTorus(*factory_, axis({-14.828889, -27.587602, -3.982509}, down, kX), 7, 3));
  VyrBody* body = keep(MakeSphere(*factory_, axis(VyrMathO, kZ, -way), 15));
  // The order matters: the slot has to cut the pin before the ring is added, or it would take away
  // a part of the ring as well.
  body = Trim(Trim(body, pin, 1, 1), slot, 1, -1);
  body = Trim(
      body,
      Make({false, {-14.145226, -21.210123, 0}, {-0.705872, -0.70834, 0}, {0.708333, -0.705865, 0.004363}, 10, 5, 8}),
      1, -1);
  body = Trim(body, ring, 1, 1);
  // The bare pin would have 225 * 30 * pi, about 21205.75. The cuts lower that, and the part of
  // the ring that reaches into the pin raises it again.
  EXPECT_NEAR(MeasureVolume(Trim(body, pin, -1, -1)), 19727.019, 0.01);
}

// The rim of the pin stays within the resolution of the block's edge for a while.
TEST_F(PlacedTools, StandOnATinyPinALittleAskew) {
  VyrBody* const pin = Make({true, VyrMathO, kX, kZ, 0.1, 0, 0.2});
  // Tilted by half a degree, its lower face starts on the top of the pin and rises over its depth
  // of 0.1 by 0.1 * 0.0087265, less than 0.0009.
  VyrBody* const block = Make({true, {-0.025, 0, 0.2}, kX, {0, -0.0087265, 0.9999619}, 0.05, 0.1, 0.08});
  // The pin has 0.1 * 0.1 * 0.2 * pi and the block 0.05 * 0.1 * 0.08 = 0.0004. They only stand on
  // each other, so the volumes add up.
  EXPECT_NEAR(MeasureVolume(Trim(pin, block, 1, 1)), 0.002 * VyrPI + 0.0004, 1e-5);
}

// The corner on the axis is the centre of the arc round it.
TEST_F(PlacedTools, PartPiecesOfACake) {
  // Pieces of 60, 180, 240 and 330 degrees: smaller than a half turn, exactly one and larger, so
  // the corner on the axis is sharp, straight or turned inwards.
  for (const int twelfths : {2, 6, 8, 11}) {
    VyrBody* const piece = Turn({{0, 0}, {20, 0}, {20, 20}, {0, 20}}, 0, twelfths * VyrPI / 6);
    // The sheet reaches from -50 to 50 and so beyond the radius of 20 on all sides, as it has to
    // if it is to part the piece completely. It lies at half the height of 20.
    VyrBody* const upper = Trim(piece, Keep(MakeSheet(*factory_, {-50, -50, 10}, kX * 100, kY * 100)), -1, -1);
    EXPECT_NEAR(MeasureVolume(upper), MeasureVolume(piece) / 2, 1e-3);
  }
}

// A block rests on the top of a lying pin along a line. Uniting them has to work although their
// faces hardly cross.
TEST_F(PlacedTools, TouchARoundWallWithoutACut) {
  // The pin lies along x with its axis at y = -41, and its top is at z = 11. The block's lower
  // face starts at 10.99761 and rises by 0.000478 for each unit of its length, so half way along
  // its 10, over the axis, it is at 11.00000.
  VyrBody* const pin = Make({true, {100, -41, 0}, kY, -kX, 11, 0, 200});
  // Its lower face dips into the pin by no more than a hundredth of the resolution.
  VyrBody* const block = Make(
      {true, {-0.134315, -45.998195, 10.99761}, {-0.000013, -0.000478, 1}, {0.026863, 0.999639, 0.000478}, 5, 5, 10});
  // Nothing is common that could be measured, so the sum needs no correction as it does in Judge.
  EXPECT_NEAR(MeasureVolume(Trim(pin, block, 1, 1)), MeasureVolume(pin) + MeasureVolume(block), 0.001);
}

// The side of the block grazes the rim that a slot has left of a cone. Both ends of that touch lie near each other, and
// are no gap.
TEST_F(PlacedTools, TouchACutConeWithoutACut) {
  // The angles differ by a full turn. Starting at 1.31923548 puts the beginning of the turned wall
  // at a chosen place.
  VyrBody* const cone = Turn({{0, 0}, {20, 10}, {0, 20}}, 1.31923548, 7.60242079);
  VyrBody* const slotted = Trim(cone,
                                Make({false,
                                      {-19.91327847, -77.48200656, 10},
                                      {-0.43313758, 0.11131861, 0.89442719},
                                      {0.24891598, 0.96852508, 0},
                                      5,
                                      5,
                                      200}),
                                1, -1);
  VyrBody* const block = Make({false,
                               {6.15549751, 21.59515982, 8.82770274},
                               {0.58060822, 0.12327625, 0.80479629},
                               {-0.42636677, -0.79606025, 0.429534},
                               6.94993232,
                               4,
                               16});
  // A cut that takes nothing away is reported as an error and does not return the body unchanged.
  // Asking for this very error also rules out that the touch is taken for a cut with a sliver, or
  // fails in another way.
  EXPECT_EQ(GetErrorOf([&] { Trim(slotted, block, 1, -1); }), "TopOpIntHybOpUnexpectedOperatorInput_ERR_7550");
}

// Three quarters of a wheel lie in a pin, which their sharp rim touches all along.
TEST_F(PlacedTools, TakeAWheelOutOfThePinThatItsRimTouches) {
  VyrBody* const wheel = Turn({{0, 0}, {20, 5}, {0, 10}}, 0, 1.5 * VyrPI);
  VyrBody* const pin = Make({true, {0, 0, -10}, kX, kZ, 20, 0, 30});
  // The full double cone has 400 * pi * 10 / 3, and three quarters of it are 1000 * pi. The pin
  // has 400 * pi * 30.
  const double ofWheel = 1000 * VyrPI, ofPin = 12000 * VyrPI;
  VyrBody* const rest = Trim(pin, wheel, 1, -1);
  EXPECT_NEAR(MeasureVolume(rest), ofPin - ofWheel, 1e-3);
  // Taking the rest from the pin has to give the wheel back. The rest carries the sharp groove of
  // the rim now, so the same touch is met from the other side.
  EXPECT_NEAR(MeasureVolume(Trim(pin, rest, 1, -1)), ofWheel, 1e-3);
  // The operator is created directly here to pass TANGENT_DIRECTION along with the sides 1, 1. The
  // wheel lies within the pin, so the union has to have the pin's volume.
  const auto unite = VyrCreateTopTrimShell(factory_, NewData(), wheel, pin, SelectionOf(1, 1), TANGENT_DIRECTION);
  // The temporary pointer owns the operator and deletes it at the end of the whole expression,
  // after the volume has been measured.
  EXPECT_NEAR(MeasureVolume(Run(*std::unique_ptr<VyrHybTrim>(unite), {wheel, pin})), ofPin, 1e-3);
}

// A ring lies on a beam. Where a pin passes through both, their walls touch under the middle of the ring's tube.
TEST_F(PlacedTools, CrossATouchInOnePlace) {
  // The tube of radius 4 has its lowest circle at z = -4, at 27 from the axis. The beam's upper
  // face lies in that same plane, so the two touch along this circle instead of crossing.
  VyrBody* const ring = Turn({{27, 4}}, 0, VyrPI);
  VyrBody* const beam = Make({true, {28, 27, -4}, {0, 0, -1}, {-1, 0, 0}, 4, 4, 56});
  VyrBody* const pin = Make({false,
                             {-7.910499, 42.314842, -13.964251},
                             {0.988431, 0.097662, -0.116041},
                             {0.151669, -0.636466, 0.756246},
                             13.691251,
                             0,
                             54.765});
  VyrBody* const cut = Trim(Trim(ring, beam, 1, 1), pin, 1, -1);
  std::vector<VyrMathPoint> touches;
  for (const VyrVertex* const vertex : VyrCellsOf<VyrVertex>(cut)) {
    const VyrMathPoint place = vertex->GetMathPoint();
    // The radius of 0.1 is wide compared with the accuracy asked for below, so that two vertices
    // made for the same touch are both found and counted.
    if (place.DistanceTo({7.288, 25.998, -4}) < 0.1) touches.push_back(place);
  }
  // This has to stop the test on a wrong count, because the next line reads the first element.
  ASSERT_EQ(touches.size(), 1u);
  // The vertex has to lie on the circle of touch itself, under the middle of the tube, and not
  // merely near it.
  EXPECT_NEAR(std::hypot(touches[0].GetX(), touches[0].GetY()), 27, 1e-4);
}

// Applies the same tools in different orders and compares the numbers of cells after Simplify.
// Faces and edges that were split by one order only have to be merged for the numbers to agree.
TEST_F(PlacedTools, LeaveTheSameCellsInAnyOrderOnceSimplified) {
  const auto cut = [&](VyrBody* body, const Tool& tool) { return Trim(body, Make(tool), 1, tool.adds ? 1 : -1); };
  const auto count = [&](VyrBody* body) {
    int counts[4];
    Simplify(body)->CountCells(counts[0], counts[1], counts[2], counts[3]);
    // The fourth number is left out of the comparison. Parentheses are needed: with braces this
    // would deduce a vector of two pointers and not of three numbers.
    return std::vector(counts, counts + 3);
  };
  // Of two pins on each other, whose seams stand apart, a half stays, with a hole through the round wall.
  const Tool lower{true, VyrMathO, kX, kZ, 10, 0, 10}, upper{true, {0, 0, 10}, {1, 1, 0}, kZ, 10, 0, 10};
  // The block covers x from -20 to 0 and the pins' full height, so the half with positive x stays.
  // The hole runs along x at the height of 10, right through the joint of the two pins.
  const Tool half{false, {-20, -20, -5}, kX, kZ, 20, 40, 30}, hole{false, {-20, 0, 10}, kY, kX, 4, 0, 40};
  // The numbers fit vertices, edges and faces: half a cylinder has 4, 6 and 4 of them, and a hole
  // whose wall is in two parts adds 4, 6 and 2.
  const std::vector<int> halfWithHole{8, 12, 6};
  EXPECT_EQ(count(cut(cut(cut(Make(lower), upper), half), hole)), halfWithHole);
  EXPECT_EQ(count(cut(cut(cut(Make(upper), lower), hole), half)), halfWithHole);
  // Here each pin is cut on its own first, so the hole's wall comes from two half channels and has
  // to be joined when the pins are.
  EXPECT_EQ(count(Trim(cut(cut(Make(lower), hole), half), cut(cut(Make(upper), half), hole), 1, 1)), halfWithHole);
  // A pin passes through two that stand side by side, and ends on the axis of one.
  const Tool wide{true, {0, 0, -5}, -kY, kZ, 10, 0, 5}, slim{true, {0, -10, -5}, kX, kZ, 5, 0, 5};
  const Tool across{true, {-10, -10, 0}, {0, -1, 1}, kX, 10, 0, 10};
  // No numbers are given for this shape. The first order sets them, and the other one has to
  // agree.
  const std::vector<int> three = count(cut(cut(Make(wide), slim), across));
  EXPECT_EQ(count(cut(cut(Make(slim), across), wide)), three);
  // A pin and a block end in one plane, in which the wall of the pin touches the block beside a ring.
  VyrBody* const ring = Turn({{10, 5}}, 0, Vyr2PI);
  // The pin's circle of radius 5 about y = 5, z = 5 fits the block's section of 10 by 10 and
  // touches its four sides, and both tools run from x = 0 to x = 10.
  const Tool block{true, VyrMathO, kX, kZ, 10, 10, 10}, pin{true, {0, 5, 5}, kY, kX, 5, 0, 10};
  EXPECT_EQ(count(cut(cut(ring, pin), block)), count(cut(cut(ring, block), pin)));
}

// Where the triangles of the cone were as long as its wall, the corners of the nut cut tips without width off them. The
// rim touches its flats, or ends beside them: the edges that part there slowly have no points close to that place.
TEST_F(PlacedTools, AChamferLeavesNoTipsWithoutWidthOnANutOfTriangles) {
  // The flats are 10 from the axis, so the corners are at 10 / cos(30 degrees), about 11.547. The
  // ring reaches twice as far to take in the corners completely.
  const double corner = 10 / std::cos(VyrPI / 6), far = 2 * corner;
  std::vector<std::pair<double, double>> corners;
  for (int i = 0; i < 6; ++i) corners.emplace_back(corner * std::cos(i * VyrPI / 3), corner * std::sin(i * VyrPI / 3));
  VyrBody* const exact = Push(MakeOutline({{0, 0, 0}, kX, kY}, corners), kZ, 19);
  // Makes a body of triangles from an exact one. Of the settings only the sag varies between the
  // copies.
  const auto copy = [&](VyrBody* body, double sag) {
    return Keep(VyrCreatePolyBody(factory_, nullptr, body, VyrTessSettings(sag, VyrMathInfinite, VyrPIBY4)));
  };
  VyrBody* const nut = copy(exact, 0.05);
  for (const auto& [touch, slope] : {std::pair(10.2, 25.0), std::pair(10.0, 20.0), std::pair(10.2, 20.0)}) {
    // The ring's upper side rises outwards from the rim at height 0. For 10 and 20 degrees it
    // gains 13.094 * 0.364, about 4.77, up to the outer radius, and about 0.56 up to the nut's
    // corner.
    const double drop = (far - touch) * std::tan(slope * VyrPI / 180);
    VyrBody* const ring = Turn({{touch, 0}, {touch, -5}, {far, -5}, {far, drop}}, 0, Vyr2PI);
    // First the nut of triangles is cut, and then the exact nut is cut and turned into finer
    // triangles. The two go different ways to the same shape, and both have to be without faults.
    EXPECT_EQ(FindFaults(Trim(nut, ring, 1, -1)), "") << touch << " " << slope;
    EXPECT_EQ(FindFaults(copy(Trim(exact, ring, 1, -1), 0.005)), "") << touch << " " << slope;
  }
  // The copy that a cut makes of the exact nut
  const double drop = (far - 10) * std::tan(40 * VyrPI / 180);
  // The nut has a corner on the x axis. Starting the turn at 0.5 keeps the beginning of the ring's
  // wall away from it.
  VyrBody* const chamfered = Trim(exact, Turn({{10, 0}, {10, -5}, {far, -5}, {far, drop}}, 0.5, 0.5 + Vyr2PI), 1, -1);
  // The pin starts 1 below the nut and ends 1 above its height of 19, so its end faces take no
  // part in the cut.
  VyrBody* const pin = copy(Make({true, {0, 0, -1}, kX, kZ, 5, 0, 21}), 0.05);
  EXPECT_EQ(FindFaults(Trim(chamfered, pin, 1, -1)), "");
}

// The chamfer's inner rim should touch all sides of the bar, and is a hair's breadth beside its place: it dips out of
// one side and does not reach another one.
TEST_F(PlacedTools, AChamferMayBeAHairsBreadthBesideItsBar) {
  // The bar's corners are 24 * sqrt(2), about 33.94, from the axis. With 40 the ring reaches
  // beyond them and no strip is left outside it.
  const double far = 40, height = 30, volume = 48 * 48 * height;
  const struct {
    const char* name;
    VyrMathVector aside;
    double slope;
  } cases[] = {{"to one side", {-0.000134, 0, 0}, 0.7}, {"up, and to one side", {0, 4.27e-5, -6.03e-5}, 0.7}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* const bar = Keep(MakeFreeShells(MakeBox(*factory_, VyrMathPoint(-24, -24, 0) + it.aside, 48, 48, height)));
    // The inner rim has the radius 24, half the bar's width, and lies at the height of its top.
    // From there the slope falls by 16 * 0.7 = 11.2 to 18.8 at the outer radius.
    VyrBody* const ring = Turn({{24, height}, {far, height - (far - 24) * it.slope}, {far, 35}, {24, 35}}, 0, Vyr2PI);
    VyrBody *const chips = Trim(bar, ring, -1, -1), *const rest = Trim(bar, ring, 1, -1);
    EXPECT_EQ(FindFaults(chips), "");
    EXPECT_EQ(FindFaults(rest), "");
    // Chips and rest have to make up the whole bar, so a piece that is lost or kept twice shows
    // even where neither volume is known.
    EXPECT_NEAR(MeasureVolume(chips) + MeasureVolume(rest), volume, 1e-6 * volume);
  }
}

// The ring fills just the corner that it takes away, so that it runs out to nothing on both faces of the bar.
TEST_F(PlacedTools, RoundTheRimOfALeaningBar) {
  const double radius = 10, height = 20, rounding = 3;
  for (const double lean : {0.0, 0.8, 1.3, 2.5, 3.4, 4.2}) {
    SCOPED_TRACE(lean);
    // Goes round by four times the angle while it leans, so that the directions differ in all
    // three coordinates. The vector has length 1 for each angle.
    const VyrMathVector up(std::sin(lean) * std::cos(4 * lean), std::sin(lean) * std::sin(4 * lean), std::cos(lean));
    // The product with a fixed vector is perpendicular to the bar's axis but not of length 1,
    // hence the next step. It would vanish if the axis were parallel to that vector, which has to
    // be kept in mind when angles are added.
    VyrMathVector x = up ^ VyrMathVector(0.3, 0.5, 0.1);
    x.Normalize();
    VyrPlane* const plane = Keep(factory_->CreatePlane({{0, 0, 0}, x, up}));
    const auto line = [&](double x1, double y1, double x2, double y2) {
      return factory_->CreatePLine(plane, {x1, y1, plane}, {x2, y2, plane});
    };
    const double inner = radius - rounding, below = height - rounding;
    // In this plane the first coordinate is the distance from the bar's axis and the second the
    // height along it. The outline runs from (7, 20) over the corner (10, 20) to (10, 17) and back
    // along a quarter circle about (7, 17).
    VyrBody* const corner =
        MakeSkin(plane, {line(inner, height, radius, height), line(radius, height, radius, below),
                         factory_->CreatePCircle(plane, {inner, below, plane}, rounding, 0, VyrPI / 2)});
    VyrBody* const ring = TurnAbout({{0, 0, 0}, x, up ^ x, up}, corner);
    VyrBody* const bar = Make({true, {0, 0, 0}, x, up, radius, 0, height});
    VyrBody* const rounded = Trim(bar, ring, 1, -1);
    EXPECT_EQ(FindFaults(rounded), "");
    // The ring lies wholly within the bar, so its own volume is exactly what the cut should take.
    EXPECT_NEAR(MeasureVolume(rounded), MeasureVolume(bar) - MeasureVolume(ring), 0.1);
  }
}

// The tongue fits its groove but for a little more than the resolution, and may stand in it half raised. What is left
// between has edges hardly longer than that, which stay.
TEST_F(PlacedTools, AFingerJointMayBeALittleOffItsPlace) {
  const auto extrude = [&](const VyrMathPoint& at) {
    // A plate of 20 by 30 with a tongue of 6 by 10 at the middle of its side: 660 in area and 6600
    // in volume at a height of 10.
    const std::vector<std::pair<double, double>> corners{{0, 0},   {20, 0},  {20, 10}, {26, 10},
                                                         {26, 20}, {20, 20}, {20, 30}, {0, 30}};
    return Push(MakeOutline({at, kX, kY}, corners), kZ, 10);
  };
  const struct {
    VyrMathPoint groove;
    double raised;
  } cases[] = {{{0.0015, 0, 0}, 5},        {{0.00125, 0.00043, 0}, 5},
               {{0, 0.00173, 0.00061}, 0}, {{-0.00142, 0.00183, 0.00184}, 0},
               {{0.00186, 0, 0.00104}, 5}, {{0, 0.00147, 0}, 5},
               {{0, 0.00346, 0.00122}, 0}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.groove.GetX());
    SCOPED_TRACE(it.groove.GetY());
    VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, VyrMathO, 40, 30, 10)));
    // The groove is cut with the displaced shape and filled with the one in its proper place,
    // which leaves a gap on one side and an overlap on the other.
    VyrBody* const both = Trim(Trim(block, extrude(it.groove), 1, -1), extrude({0, 0, it.raised}), 1, 1);
    EXPECT_EQ(FindFaults(both), "");
    const double volume = MeasureVolume(both);
    // The block has 40 * 30 * 10 = 12000. The cut takes 6600 and the tongue brings them back,
    // whether it is raised or not, and the bound of 3 leaves room for gaps and overlaps.
    EXPECT_NEAR(volume, 12000, 3);
    // Both planes run along faces of the joint: the first one in the block's top, the second one
    // in a side of the tongue. Raised by 5 the tongue's plate reaches up to 15, so the first plane
    // really parts it.
    const std::pair<VyrMathPoint, VyrMathVector> cuts[] = {{{-9, -9, 10}, kY}, {{-9, 10, -9}, kZ}};
    for (const auto& [corner, up] : cuts) {
      VyrBody* const plane = Keep(MakeSheet(*factory_, corner, kX * 99, up * 99));
      if (it.raised == 0 && up * kY > 0) continue;  // only touches the top
      EXPECT_NEAR(MeasureVolume(Trim(both, plane, 1, -1)) + MeasureVolume(Trim(both, plane, -1, -1)), volume, 3);
    }
  }
}

// Between the walls is a crescent, whose tips are narrower than the resolution.
TEST_F(PlacedTools, APinMayStandALittleAsideInItsBore) {
  // The two angles turn the pins about their own axes, so that bore and pin need not begin their
  // walls at the same place. A start of 5 leaves the bore a bottom, while 0 lets it pass through.
  const struct {
    double from, to, turned, turnedBack;
    VyrMathVector aside;
  } cases[] = {{5, 20, 3.80189, 4.99147, {-0.0019, 0, -0.00094}},
               {0, 20, 0, 1.8517, {0, -0.00554, 0}},
               {0, 20, 0, 0, {0.00182901, -0.000108768, 0.000878708}}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.from);
    const auto makePin = [&](double turned, const VyrMathVector& aside) {
      const VyrMathVector x(std::cos(turned), std::sin(turned), 0);
      return Make({true, VyrMathPoint(0, 0, it.from) + aside, x, kZ, 4, 0, it.to - it.from});
    };
    VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {-10, -10, 0}, 20, 20, 20)));
    VyrBody* const bored = Trim(block, makePin(it.turned, {0, 0, 0}), 1, -1);
    VyrBody* const both = Trim(bored, makePin(it.turnedBack, it.aside), 1, 1);
    // A pin shifted sideways by d leaves about 2 * 4 * d of its bore's section open. For 0.00554
    // and a length of 20 that is about 0.9, within the bound of 2.
    EXPECT_NEAR(MeasureVolume(both), 8000, 2);
    // One plane crosses the bore and the other runs through its axis, so the crescent is cut both
    // across and lengthwise. Each parts the block into halves of 4000.
    VyrBody* const planes[] = {Keep(MakeSheet(*factory_, {-99, -99, 10}, kX * 300, kY * 300)),
                               Keep(MakeSheet(*factory_, {-99, 0, -99}, kX * 300, kZ * 300))};
    for (VyrBody* const plane : planes) {
      for (const int side : {-1, 1}) {
        VyrBody* const half = Trim(both, plane, side, -1);
        EXPECT_EQ(FindFaults(half), "");
        EXPECT_NEAR(MeasureVolume(half), 4000, 2);
      }
    }
  }
}

// Their walls meet for hardly more than the resolution, where the way turns at both ends.
TEST_F(PlacedTools, AMillMayStandALittleAsideAtTheEndOfItsGroove) {
  // The centre of the ball lies at 15 and the block ends at 20, so walls of 12 bring both tools
  // out at the top.
  constexpr double kRadius = 2.4511336019, kTop = 12, kTurned = 4.2943797206;
  const VyrMathPoint end(50, 35, 15);
  const VyrMathVector along(std::cos(kTurned), std::sin(kTurned), 0), groove(0.0003799222, -0.0001967141, 0.0004689798),
      axis(-0.0003622538, -0.00056326, 0.0004531379);
  // From the bottom of the ball or from its left side.
  const auto makeOutline = [&](const VyrMathPlane& frame, double from) {
    VyrPlane* const plane = Keep(factory_->CreatePlane(frame));
    // Taken from the same angle as the arc, so that the last line ends where the arc begins. With
    // -pi this closes a section with two walls, and with -pi / 2 half of one that ends on the
    // axis.
    const double left = kRadius * std::cos(from), low = kRadius * std::sin(from);
    const auto line = [&](double x, double y, double toX, double toY) {
      return factory_->CreatePLine(plane, {x, y, plane}, {toX, toY, plane});
    };
    return MakeSkin(plane,
                    {factory_->CreatePCircle(plane, {0, 0, plane}, kRadius, from, 0), line(kRadius, 0, kRadius, kTop),
                     line(kRadius, kTop, left, kTop), line(left, kTop, left, low)});
  };
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, VyrMathO, 100, 70, 20)));
  // The section stands across the way and is pushed along it from the end point, so the groove
  // ends there in a flat face, and the mill has to round it off.
  VyrBody* const way = Push(makeOutline({end + groove, kZ ^ along, kZ}, -kPi), along, 25);
  VyrBody* const mill = TurnAbout(AxisAt(end + axis, kX, kY), makeOutline({end, kX, kZ}, -kPi / 2));
  // Half a disc, which is the lower part of the groove's section and also half the mill's round
  // one.
  const double section = kPi * kRadius * kRadius / 2;
  // The groove takes its half disc and 5 * 2 * radius above it over a length of 25. Of the mill
  // only the half beyond the end counts: section * 5 for its shaft and section * 2 * radius / 3
  // for a quarter of the ball.
  EXPECT_NEAR(MeasureVolume(Trim(Trim(block, way, 1, -1), mill, 1, -1)),
              140000 - 25 * (section + 10 * kRadius) - section * (5 + 2 * kRadius / 3), 1);
}

// Where the halves meet the bore has a step, as wide as they are off their places, that comes to a tip on both sides.
TEST_F(PlacedTools, ADowelFitsIntoHalvesThatAreALittleOffTheirPlaces) {
  const struct {
    const char* name;
    double radius, turned;
    VyrMathVector half, dowel;
  } cases[] = {{"only the dowel is", 5, 0, {0, 0, 0}, {-0.00067, 0, -0.00158}},
               {"it covers all but a tip of the step", 4, 2.52323, {0, 0.00236, -0.00197}, {0.00181, -0.00168, 0}},
               {"an edge across a tip stays", 5, 0, {0, 0.00046, 0.0011}, {0.00077, -0.00137, 0.0011}},
               {"it covers a tip only", 4, 0, {-0.00196, 0.00135, -0.00089}, {0.00231, -0.00091, 0.00224}}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    const auto makeDowel = [&](const VyrMathVector& aside) {
      // The dowel's axis is kX, so its starting direction has to be turned within the plane of y
      // and z.
      const VyrMathVector x(0, std::cos(it.turned), std::sin(it.turned));
      return Make({true, VyrMathPoint(10, 10, 10) + aside, x, kX, it.radius, 0, 20});
    };
    VyrBody* const first = Trim(Make({true, {0, 0, 0}, kX, kZ, 20, 20, 20}), makeDowel({0, 0, 0}), 1, -1);
    // The second bore is moved together with its half, so that it keeps its place within that half
    // and the step appears only where the halves meet.
    VyrBody* const second =
        Trim(Make({true, VyrMathPoint(20, 0, 0) + it.half, kX, kZ, 20, 20, 20}), makeDowel(it.half), 1, -1);
    VyrBody* const whole = Trim(Trim(first, second, 1, 1), makeDowel(it.dowel), 1, 1);
    EXPECT_EQ(FindFaults(whole), "");
    EXPECT_NEAR(MeasureVolume(whole), 16000, 3);
    // The plane lies off the middle by 0.00046, which is just where the displaced half of the
    // third case has its own middle. Over 20 * 40 this shifts less than 0.4 from one side to the
    // other.
    VyrBody* const plane = Keep(MakeSheet(*factory_, {-9, 10.00046, -9}, kX * 99, kZ * 99));
    for (const int side : {-1, 1}) {
      VyrBody* const half = Trim(whole, plane, side, -1);
      EXPECT_EQ(FindFaults(half), "");
      EXPECT_NEAR(MeasureVolume(half), 8000, 3);
    }
  }
}

// Their walls are one where they overlap, and the seam has an edge there hardly longer than the resolution.
TEST_F(PlacedTools, StackedDiscsThatOverlapALittleArePartedThroughTheirSeams) {
  for (const double overlap : {0.0011, 0.0018}) {
    SCOPED_TRACE(overlap);
    // Both discs have the same radius and starting direction, so their walls and the lines where
    // these begin coincide over the height of the overlap.
    VyrBody* const upper = Make({true, {0, 0, -overlap}, kX, kZ, 21, 0, 3 + overlap});
    VyrBody* const both = Trim(upper, Make({true, {0, 0, -17}, kX, kZ, 21, 0, 17}), 1, 1);
    VyrBody* const plane = Keep(MakeSheet(*factory_, {-50, 0, -50}, kX * 100, kZ * 100));
    // The plane contains the x direction in which both walls begin. Together the discs are 20
    // high, with the overlap counted once, so each half has pi * 21 * 21 * 10.
    for (const int side : {-1, 1}) EXPECT_NEAR(MeasureVolume(Trim(both, plane, side, -1)), kPi * 21 * 21 * 10, 1);
  }
}
