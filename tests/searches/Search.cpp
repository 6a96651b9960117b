/*
 * Runs randomised checks seed by seed and gives them a shop in which solids are made, united, cut
 * and parted. Each seed runs in a forked child whose fault text comes back through a pipe, so a
 * crash or an endless loop costs that seed alone. Workshop places its parts through Stand, which
 * nudges them as the environment says, and joins them in Combine and Part, which compare volumes
 * before they hand a result on. Trouble travels as a thrown Fault string, and a leading "R " marks
 * a refusal up to the final count. Settings and messages refer to a running step number, so the
 * order of calls matters.
 */
#include "Search.h"

#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <map>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrBody.h"
#include "VyrCXTools.h"
#include "VyrCellsOf.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrError.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybTrim.h"
#include "VyrLump.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrPositionPtVolOperator.h"
#include "VyrShell.h"
#include "VyrVolume.h"

// Without a second argument one seed runs: 12 alone means 12 up to 13. The answer is 0 only if at
// least one seed ran and all were right; an empty range leaves counts empty and gives 1.
int SearchSeeds(int argc, char** argv, const std::function<std::string(int)>& run, int seconds) {
  const int from = argc > 1 ? std::atoi(argv[1]) : 0, to = argc > 2 ? std::atoi(argv[2]) : from + 1;
  std::map<std::string, int> counts;
  for (int seed = from; seed < to; ++seed) {
    int ends[2];
    if (pipe(ends)) return 1;
    const pid_t child = fork();
    if (child == 0) {
      // This timer counts processor time, and its signal, SIGPROF, ends the process by default,
      // which the parent tells as "took too long". It is set in the child because fork does not
      // pass timers on.
      const itimerval limit{{}, {seconds, 0}};
      setitimer(ITIMER_PROF, &limit, nullptr);
      std::string fault;
      try {
        fault = run(seed);
      } catch (const VyrError& error) {
        fault = std::string("R ") + error.what();
      } catch (const Workshop::Fault& found) {
        fault = found;
      } catch (const std::exception& error) {  // by the judges, of bodies that can't be measured
        fault = error.what();
      }
      // _exit drops the output buffers that fork copied from the parent, which a normal exit would
      // print a second time. A failed write ends with status 1, so that a lost fault is not taken
      // for a right seed.
      _exit(write(ends[1], fault.data(), fault.size()) < 0);
    }
    // As long as the parent holds a writing end itself, read never meets the end of the pipe.
    close(ends[1]);
    std::string fault;
    char part[4096];
    // Reading comes before waitpid: a child with more text than the pipe holds would wait for a
    // reader while the parent waited for the child.
    for (ssize_t size; (size = read(ends[0], part, sizeof part)) > 0;) fault.append(part, size);
    close(ends[0]);
    int status = 0;
    waitpid(child, &status, 0);
    // How the child ended outranks its text, which is empty after a crash and would otherwise
    // count as right.
    if (WIFSIGNALED(status)) fault = WTERMSIG(status) == SIGPROF ? "took too long" : "crashed";
    if (WIFEXITED(status) && WEXITSTATUS(status) != 0) fault = "ended early";
    ++counts[fault.empty() ? "right" : fault.starts_with("R ") ? "refused" : "wrong"];
    if (!fault.empty()) std::printf("%d: %s\n", seed, fault.c_str());
    std::fflush(stdout);
  }
  for (const auto& [kind, count] : counts) std::printf("%s %d  ", kind.c_str(), count);
  std::printf("\n");
  return counts.size() == 1 && counts.count("right") ? 0 : 1;
}

// A variable that is set but holds no number counts as 0, not as the other value, for that is what
// atof makes of it.
double GetSetting(const char* name, double otherwise) {
  const char* const value = std::getenv(name);
  return value ? std::atof(value) : otherwise;
}

// Seed 7 of 5 checks gets check 2. KIND counts from 0 and must stay below count, since
// SearchScenes uses the answer as an index; a negative one leaves the choice to the seed.
int PickKind(int seed, int count) {
  const int only = static_cast<int>(GetSetting("KIND", -1));
  return only < 0 ? seed % count : only;
}

SearchScene::SearchScene(int seed) : dice_(static_cast<unsigned>(seed)), factory_(VyrCreateKroContainer()) {}

SearchScene::~SearchScene() {
  VyrCloseKroContainer(factory_);
}

namespace {
constexpr double kResolution = 1e-3;

// A closed shell of plane faces, each listed counter-clockwise as seen from outside.
VyrBody* MakePlaneFaces(VyrGeoFactory& factory, const std::vector<VyrMathPoint>& points,
                        const std::vector<std::vector<int>>& faces) {
  PatchBody parts(factory);
  for (const std::vector<int>& face : faces) {
    // The cross products of the whole fan from the first corner are summed, because at a notch in
    // the outline a single one may point the wrong way.
    VyrMathVector normal;
    for (std::size_t i = 2; i < face.size(); ++i) {
      normal = normal + ((points[face[i - 1]] - points[face[0]]) ^ (points[face[i]] - points[face[0]]));
    }
    // With normal ^ x as second direction, the two directions of the plane and the face's outward
    // normal are right-handed.
    const VyrMathVector x = points[face[1]] - points[face[0]];
    VyrPlane* const plane = factory.CreatePlane(VyrMathPlane(points[face[0]], x, normal ^ x));
    std::vector<VyrSurParam> corners;
    for (const int corner : face) plane->GetParam(points[corner], corners.emplace_back());
    parts.AddFace(plane, {parts.MakePolygon(plane, corners)});
  }
  return MakeFreeShells(parts.MakeSolid());
}

// Free shells look into the matter, as those of other solids do here.
VyrBody* MakeMesh(VyrGeoFactory& factory, const std::vector<VyrMathPoint>& points,
                  std::vector<std::vector<int>> faces) {
  for (std::vector<int>& face : faces) std::ranges::reverse(face);
  return factory.CreatePolyBody(points, faces);
}

// A profile, given by its distances from the axis and along it, turned in flat steps; the first and last points may lie
// on the axis.
VyrBody* MakeTurnedMesh(VyrGeoFactory& factory, const VyrMathAxis& axis,
                        const std::vector<std::pair<double, double>>& profile, int count, bool isRing = false) {
  // A profile point on the axis gives a row of one point, any other a row of count points. The
  // profile has to run outwards at the foot and then up, or the faces look inwards. A pin in 6
  // steps has rows of 1, 6, 6 and 1, so 14 points and 6 + 12 + 6 = 24 triangles.
  std::vector<VyrMathPoint> points;
  std::vector<std::vector<int>> rows;
  for (const auto& [away, along] : profile) {
    std::vector<int> row;
    for (int i = 0; i < (away > 0 ? count : 1); ++i) {
      row.push_back(static_cast<int>(points.size()));
      const double angle = Vyr2PI * i / count;
      points.push_back(axis.FromFrame(away * std::cos(angle), away * std::sin(angle), along));
    }
    rows.push_back(row);
  }
  std::vector<std::vector<int>> faces;
  // A ring also joins its last row to the first one; an open profile stops one row earlier and is
  // closed by its ends on the axis.
  for (std::size_t k = 0; k + (isRing ? 0 : 1) < rows.size(); ++k) {
    const std::vector<int>&low = rows[k], &high = rows[(k + 1) % rows.size()];
    for (int i = 0; i < count; ++i) {
      const int next = (i + 1) % count;
      if (low.size() > 1) faces.push_back({low[i], low[next], high[high.size() > 1 ? next : 0]});
      if (high.size() > 1) faces.push_back({low[low.size() > 1 ? i : 0], high[next], high[i]});
    }
  }
  return MakeMesh(factory, points, faces);
}

// A chord of n steps lies radius * (1 - cos(pi / n)) inside its circle, which is solved for n
// here. Radius 10 and sag 0.1 give pi / acos(0.99) = 22.2, so 23 steps. The 0.5 keeps acos in its
// domain when the sag exceeds the radius; there are never fewer than six steps.
int CountSteps(double radius, double sag) {
  return std::max(6, static_cast<int>(std::ceil(VyrPI / std::acos(std::max(0.5, 1 - sag / radius)))));
}

bool IsRefusal(const VyrError& error, const char* key) {
  return std::string(error.GetMsgId()).ends_with(key);
}

// Whether a body of closed shells holds another one that it does not cross.
bool Holds(VyrBody* outer, VyrBody* inner) {
  // The position is asked of a volume, so the outer shells are copied into a solid for the time of
  // the question; it is removed again below.
  VyrBody* const solid = outer->GetFactory()->CreateBody();
  VyrVolume* const volume = solid->CreateVolume();
  VyrListPtrVyrDomain shells;
  outer->GetAllDomains(shells, 2, 2);
  for (const VyrDomain* const shell : shells) volume->AddDomain(CopyShell(solid, shell, 1));
  VyrLump* const lump = solid->CreateLump();
  lump->AddCell(volume);
  solid->AddDomain(lump);
  solid->Completed();
  // Negative positions speak for inside, and each face of the inner body votes with one point near
  // its middle. The sum decides, so a single odd face does not.
  int inside = 0;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(inner)) {
    VyrSurParam middle;
    VyrCXTools::EstimateCenterParamOnFace(face, middle);
    const std::unique_ptr<VyrPositionPtVolOperator> position(
        VyrCreatePositionPtVolOperator(outer->GetFactory(), face->GetSurface()->EvalPoint(middle), volume));
    position->Run();
    inside -= position->GetPosition();
  }
  outer->GetFactory()->Remove(solid);
  return inside > 0;
}
}  // namespace

// Nudges have a generator of their own, so changing HAIR, TWIST or GROW leaves the choices a
// product makes with its dice as they were.
Workshop::Workshop(unsigned seed) : factory_(VyrCreateKroContainer()), dice_(seed), nudges_(seed + 1000003) {}

Workshop::~Workshop() {
  VyrCloseKroContainer(factory_);
}

// True also without a list, which means everywhere. Commas around both sides keep 3 from matching
// 13: "3,7" becomes ",3,7,". Parts carry the number of the last step begun before they were made,
// so those made before the first step answer to 0.
bool Workshop::IsOff(const char* steps) const {
  const char* const list = std::getenv(steps);
  return !list || ("," + std::string(list) + ",").find("," + std::to_string(step_) + ",") != std::string::npos;
}

// The number is drawn even if GROW is unset or another step is meant, so that later nudges stay
// the same.
double Workshop::Size(double size) {
  const double by = nudges_.Between(-1, 1) * GetSetting("GROW", 0);
  return IsOff("GROWAT") ? size + by : size;
}

// Takes six numbers from nudges_ whatever the settings are, for the same reason as Size. The place
// is shifted and the directions are turned in the part's own coordinates, and only then does
// frame_ carry both into space.
VyrMathAxis Workshop::Stand(const VyrMathPoint& at, const VyrMathVector& along, const VyrMathVector& x) {
  VyrMathVector by(nudges_.Between(-1, 1), nudges_.Between(-1, 1), nudges_.Between(-1, 1));
  VyrMathVector turn(nudges_.Between(-1, 1), nudges_.Between(-1, 1), nudges_.Between(-1, 1));
  by = by * (IsOff("HAIRAT") ? GetSetting("HAIR", 0) : 0);
  turn = turn * (IsOff("TWISTAT") ? GetSetting("TWIST", 0) : 0);
  VyrMathVector z = along, first = x;
  // Adding turn ^ v turns v by a small angle to first order only, so TWIST should be far below 1.
  z = z + (turn ^ z);
  first = first + (turn ^ first);
  const auto turned = [&](const VyrMathVector& v) {
    return frame_.GetFirstDirection() * v.GetX() + frame_.GetSecondDirection() * v.GetY() +
           frame_.GetThirdDirection() * v.GetZ();
  };
  const VyrMathPoint place = at + by;
  return VyrMathAxis(frame_.FromFrame(place.GetX(), place.GetY(), place.GetZ()), turned(first), turned(z ^ first),
                     turned(z));
}

VyrBody* Workshop::Block(VyrMathPoint corner, double x, double y, double z) {
  x = Size(x), y = Size(y), z = Size(z);
  return Prism(
      {corner, corner + VyrMathVector(x, 0, 0), corner + VyrMathVector(x, y, 0), corner + VyrMathVector(0, y, 0)},
      {0, 0, z});
}

// The outline may run either way round, but along has to be square to its plane: each corner keeps
// its two coordinates in that plane, while its height is replaced by 0 or the length of along.
VyrBody* Workshop::Prism(std::vector<VyrMathPoint> outline, VyrMathVector along) {
  VyrMathVector x = outline[1] - outline[0], z = along;
  // One axis reads the corners as they were given and the other, nudged, sets them down, so the
  // outline moves as a whole and stays flat.
  const VyrMathAxis own(outline[0], x, z ^ x, z), stands = Stand(outline[0], z, x);
  const double height = z.Norm();
  const int count = static_cast<int>(outline.size());
  std::vector<VyrMathPoint> points;
  std::vector<std::vector<int>> faces(2);
  for (const double level : {0.0, height}) {
    for (const VyrMathPoint& corner : outline) {
      const VyrMathVector at = own.ToFrame(corner);
      points.push_back(stands.FromFrame(at.GetX(), at.GetY(), level));
    }
  }
  // Positive if the outline runs counter-clockwise as seen from the tip of along. The sum over all
  // sides holds for outlines with notches too.
  double area = 0;
  for (int i = 0; i < count; ++i) area += (((outline[i] - outline[0]) ^ (outline[(i + 1) % count] - outline[0])) * z);
  for (int i = 0; i < count; ++i) {
    // A clockwise outline is walked backwards. With four corners, a takes 3, 2, 1, 0 and b takes
    // 2, 1, 0, 3. The foot face is filled from the front, which turns it over so that it looks
    // down.
    const int a = area > 0 ? i : count - 1 - i, b = area > 0 ? (i + 1) % count : (2 * count - 2 - i) % count;
    faces[0].insert(faces[0].begin(), a);
    faces[1].push_back(a + count);
    faces.push_back({a, b, b + count, a + count});
  }
  return GetSetting("POLY", 0) > 0 ? MakeMesh(*factory_, points, faces) : MakePlaneFaces(*factory_, points, faces);
}

VyrBody* Workshop::Pin(VyrMathPoint foot, VyrMathVector along, double radius, double height) {
  const VyrMathAxis axis = Stand(foot, along, VyrMathAxis::FromNormal(foot, along).GetFirstDirection());
  radius = Size(radius), height = Size(height);
  const double sag = GetSetting("POLY", 0);
  if (sag == 0) return MakeFreeShells(MakeCylinder(*factory_, axis, radius, height));
  return MakeTurnedMesh(*factory_, axis, {{0, 0}, {radius, 0}, {radius, height}, {0, height}}, CountSteps(radius, sag));
}

VyrBody* Workshop::Cone(VyrMathPoint foot, VyrMathVector along, double radius, double height) {
  const VyrMathAxis axis = Stand(foot, along, VyrMathAxis::FromNormal(foot, along).GetFirstDirection());
  radius = Size(radius), height = Size(height);
  const double sag = GetSetting("POLY", 0);
  if (sag == 0) return MakeFreeShells(MakeCone(*factory_, axis, radius, height));
  return MakeTurnedMesh(*factory_, axis, {{0, 0}, {radius, 0}, {0, height}}, CountSteps(radius, sag));
}

VyrBody* Workshop::Ball(VyrMathPoint centre, double radius) {
  const VyrMathAxis axis = Stand(centre, {0, 0, 1}, {1, 0, 0});
  radius = Size(radius);
  const double sag = GetSetting("POLY", 0);
  if (sag == 0) return MakeFreeShells(MakeSphere(*factory_, axis, radius));
  // The count is made even so that half a turn ends exactly on the upper pole. 23 steps become 22:
  // two poles and ten circles between them.
  const int count = CountSteps(radius, sag) / 2 * 2;
  std::vector<std::pair<double, double>> profile{{0, -radius}};
  for (int i = 1; i < count / 2; ++i) {
    const double angle = Vyr2PI * i / count;
    profile.push_back({radius * std::sin(angle), -radius * std::cos(angle)});
  }
  profile.push_back({0, radius});
  return MakeTurnedMesh(*factory_, axis, profile, count);
}

VyrBody* Workshop::Ring(VyrMathPoint centre, VyrMathVector along, double major, double minor) {
  const VyrMathAxis axis = Stand(centre, along, VyrMathAxis::FromNormal(centre, along).GetFirstDirection());
  major = Size(major), minor = Size(minor);
  const double sag = GetSetting("POLY", 0);
  if (sag == 0) return MakeFreeShells(MakeTorus(*factory_, axis, major, minor));
  // The section takes its steps from minor, the turn from the outermost circle, where chords lie
  // farthest off. Major must exceed minor, or rows that reach the axis shrink to a point.
  const int count = CountSteps(minor, sag);
  std::vector<std::pair<double, double>> profile;
  for (int i = 0; i < count; ++i) {
    const double angle = Vyr2PI * i / count;
    profile.push_back({major + minor * std::cos(angle), minor * std::sin(angle)});
  }
  return MakeTurnedMesh(*factory_, axis, profile, CountSteps(major + minor, sag), true);
}

VyrBody* Workshop::Sheet(VyrMathPoint corner, VyrMathVector u, VyrMathVector v) {
  const VyrMathAxis axis = Stand(corner, u ^ v, u);
  const VyrMathVector x = axis.GetFirstDirection() * u.Norm();
  // Unit vectors along u and square to it in the sheet's plane; v is split along them so that a
  // slanting sheet keeps its shape when nudged. For u = (2, 0, 0) and v = (1, 3, 0) the parts are
  // 1 and 3. Parallel u and v would divide by zero.
  const VyrMathVector first = u * (1 / u.Norm()), second = (u ^ v) ^ u * (1 / ((u ^ v).Norm() * u.Norm()));
  return MakeSheet(*factory_, axis.GetOrigin(), x,
                   axis.GetFirstDirection() * (v * first) + axis.GetSecondDirection() * (v * second));
}

// Volumes are kept by the body's address, so a body must not change once it has been measured.
double Workshop::GetVolume(VyrBody* body) const {
  if (!body) return 0;
  const auto [found, isNew] = volumes_.try_emplace(body);
  if (isNew) found->second = std::abs(MeasureVolume(body));
  return found->second;
}

double Workshop::GetArea(VyrBody* body) const {
  const auto [found, isNew] = areas_.try_emplace(body);
  if (isNew) found->second = MeasureArea(body);
  return found->second;
}

// The comparison is written so that a value that is not a number fails as well.
void Workshop::Expect(const char* what, double value, double expected, double room) const {
  if (std::abs(value - expected) <= room) return;
  char words[200];
  std::snprintf(words, sizeof words, "step %d, %s: %.6g, not %.6g", step_, what, value, expected);
  throw Fault(words);
}

// Skins of neighbours count as one within the resolution, and parts are that much off where they meet.
double Workshop::GetRoom(VyrBody* first, VyrBody* second) const {
  // Two cubes of edge 10 have 1200 of skin together, which allows 2.4 on volumes of 1000 each.
  return 2 * kResolution * (GetArea(first) + GetArea(second)) + 1e-9;
}

void Workshop::Check(const char* what, VyrBody* body) const {
  if (!body) return;
  VyrListPtrVyrDomain shells;
  body->GetAllDomains(shells, 2, 2);
  std::string faults = FindFaults(body);
  for (const VyrDomain* const shell : shells) {
    if (!shell->IsClosed()) faults += "open";
  }
  if (!faults.empty()) throw Fault("step " + std::to_string(step_) + ", " + what + ": " + faults.substr(0, 200));
}

VyrBody* Workshop::Trim(VyrBody* first, VyrBody* second, VyrHybSelectionMode sides) {
  VyrTopData data;
  const std::unique_ptr<VyrHybTrim> trim(
      VyrCreateTopTrimShell(factory_, &data, first, second, sides, NO_EXTRAPOLATION));
  trim->Run();
  return trim->GetResult();
}

// Makes all three results whichever one is wanted, since only together can their volumes be
// checked. For volumes 1000 and 500 with 200 in common, the union must have 1300 and the rest 800.
// The answer is null if nothing remains.
VyrBody* Workshop::Combine(VyrBody* first, VyrBody* second, int way) {
  ++step_;
  static constexpr const char* kWays[] = {"union", "cut", "common part"};
  const char* const skipped = std::getenv("SKIP");
  // IsOff is also true for a missing list, so without the first test every step would be skipped.
  if (skipped && IsOff("SKIP")) return first;
  // The union, both rests and the common part.
  static constexpr VyrHybSelectionMode kSides[] = {NEGATIVE_NEGATIVE_SIDE, NEGATIVE_POSITIVE_SIDE,
                                                   POSITIVE_POSITIVE_SIDE};
  const double a = GetVolume(first), b = GetVolume(second), room = GetRoom(first, second);
  VyrBody* results[3] = {};
  std::string refusals[3];
  for (int k = 0; k < 3; ++k) {
    try {
      results[k] = Trim(first, second, kSides[k]);
      Check(kWays[k], results[k]);
    } catch (const VyrError& error) {
      refusals[k] = error.what();
      // This refusal alone is no fault yet: it also comes when the skins do not cross, which is
      // settled once all three sides are tried.
      if (!IsRefusal(error, "7550"))
        throw Fault("R step " + std::to_string(step_) + ", " + kWays[k] + ": " + error.what());
    }
  }
  double volumes[3];
  for (int k = 0; k < 3; ++k) volumes[k] = GetVolume(results[k]);
  if (std::getenv("VERBOSE")) {
    std::fprintf(stderr, "step %d, %s of %.6g and %.6g: union %.6g, rest %.6g, common %.6g\n", step_, kWays[way], a, b,
                 volumes[0], volumes[1], volumes[2]);
  }
  if (!results[0] && !results[1] && !results[2]) {  // apart, or one in the other
    // A user sees the refusal and goes on without the step, also where the tool would leave a void.
    if (Holds(first, second)) return way == 2 ? second : first;
    if (Holds(second, first)) return way == 0 ? second : way == 2 ? first : nullptr;
    return way == 2 ? nullptr : first;
  }
  // Once the union is refused while another side gave a body, the two do meet, and the union
  // should exist.
  if (!refusals[0].empty()) throw Fault("step " + std::to_string(step_) + ", union: " + refusals[0]);
  Expect("union and common part", volumes[0] + volumes[2], a + b, room);
  // The rest may be missing only if the common part fills the first body to within the room;
  // otherwise 0 stands in for it and the check fails.
  if (results[1] || volumes[2] + room < a) Expect("rest and common part", volumes[1] + volumes[2], a, room);
  return results[way];
}

bool Workshop::AreApart(VyrBody* first, VyrBody* second) const {
  VyrTopData data;
  const std::unique_ptr<VyrDistanceMinBodyBody> distance(
      VyrCreateDistanceMinTopo(factory_, &data, first, second, VyrSkillAdvanced));
  distance->Run();
  return distance->GetDistance() > 1e-3;
}

// Either both halves come back, or the whole body and null. The closed shells that Check asks for
// mean that the cut must be capped by the sheet.
std::pair<VyrBody*, VyrBody*> Workshop::Part(VyrBody* body, VyrBody* sheet) {
  ++step_;
  if (std::getenv("SKIP") && IsOff("SKIP")) return {body, nullptr};
  static constexpr const char* kHalves[] = {"half above", "half below"};
  VyrBody* halves[2] = {};
  for (int k = 0; k < 2; ++k) {
    try {
      halves[k] = Trim(body, sheet, k == 0 ? POSITIVE_POSITIVE_SIDE : NEGATIVE_POSITIVE_SIDE);
    } catch (const VyrError& error) {
      if (IsRefusal(error, "7550")) return {body, nullptr};  // the sheet passes it
      throw Fault("R step " + std::to_string(step_) + ", " + kHalves[k] + ": " + error.what());
    }
    Check(kHalves[k], halves[k]);
  }
  if (std::getenv("VERBOSE")) {
    std::fprintf(stderr, "step %d, %.6g parted: %.6g and %.6g\n", step_, GetVolume(body), GetVolume(halves[0]),
                 GetVolume(halves[1]));
  }
  Expect("halves", GetVolume(halves[0]) + GetVolume(halves[1]), GetVolume(body), GetRoom(body, body));
  return {halves[0], halves[1]};
}

// The time limit covers all products of a seed, as they run one after the other in the same child.
int SearchProducts(int argc, char** argv, const std::map<std::string, void (*)(Workshop&, Dice&)>& products) {
  constexpr int kSeconds = 300;
  const char* const only = std::getenv("PRODUCT");
  const auto run = [&](int seed) {
    std::string faults;
    for (const auto& [name, make] : products) {
      if (only && name != only) continue;
      // Every product starts from a fresh shop with the same seed, so it comes out the same when
      // PRODUCT picks it alone.
      Workshop shop(seed);
      try {
        make(shop, shop.GetDice());
      } catch (const Workshop::Fault& fault) {
        // The "R " is moved in front of the name, because SearchSeeds looks for it at the very
        // start: "R step 3, cut" becomes "R name step 3, cut". With several faults the first one
        // thus decides how the seed is counted.
        faults += (faults.empty() ? "" : "\n  ") +
                  (fault.starts_with("R ") ? "R " + name + fault.substr(1) : name + " " + fault);
      } catch (const std::exception& error) {
        faults += "\n  " + name + " " + error.what();
      }
    }
    return faults;
  };
  return SearchSeeds(argc, argv, run, kSeconds);
}
