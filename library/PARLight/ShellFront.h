#pragma once
#include <functional>
#include <optional>
#include <queue>
#include <span>
#include <vector>

#include "ShellRays.h"
#include "VyrTracer.h"

class GeodesicFan;

// Where taut strings of one length end that leave a wire on a shell to one side, from its start to its end: straight
// ways square to the wire and about its corners, and behind whatever parts them strings that bend there, about a corner
// of the shell or along an edge. The front crosses itself where the sides of the wire or of an obstacle come together.
class ShellFront {
public:
  // Side 1 is the left of the wire. Round its corners strings may be longer, so that the front has a sharp one there.
  // On a smooth shell they reach the tips over holes, too: these may be seen from elsewhere.
  ShellFront(const ShellRays& rays, VyrBody* shell, const VyrWire* wire, int side, double distance, bool isSharp,
             bool isSmooth = false);
  // That of a sharp corner, in distances.
  static constexpr double kLongest = 6;

  // Strings that leave all edges of a wire square to it, some to a distance.
  static std::vector<ShellRays::Start> LeaveWire(const ShellRays& rays, VyrBody* shell, const VyrWire& wire, int side,
                                                 double distance);
  // The same of one edge, by the parameter of its curve; null where the shell does not reach on that side.
  static std::function<ShellRays::Start(double)> LeaveEdge(const ShellRays& rays, VyrBody* shell, const VyrWire& wire,
                                                           int position, int side, double distance);

  // Where the wire turns away from that side. On round edges the parallels before and behind need not meet straight on,
  // and an arc leads on.
  struct WireCorner {
    VyrMathPoint place;
    bool isOnRoundEdge;
    bool hasTip;  // the lines beside it meet not too far away, as they do on a flat shell
  };
  static std::vector<WireCorner> FindCorners(VyrBody* shell, const VyrWire& wire, int side);

  // How a string goes on from the one before it.
  enum Link : int { kBroken, kSmooth, kOverEdge, kCorner };
  struct String {
    ShellRays::Ray ray;
    double before;  // its length up to the last bend, where the ray starts
    double length;  // of the whole string
    double slant;   // of the front there against square to the string, as it turns with the family
    int family;     // strings with one kind of start
    double t;       // in the family
    Link link;      // to the one before
    VyrTraceNode end;
    int face = -1;              // where it ends
    bool isPastBorder = false;  // none leaves the edges of the wire before it: the shell ends there
  };
  const std::vector<String>& GetStrings() const { return strings_; }

  // From then on the front knows what lies near to the other side of the wire. No line leads there.
  void AddOtherSide(const VyrWire& wire);
  // From then on holes end straight ways, and the front knows which places are nearer all the same: behind holes on
  // ways round them, beyond the wire from its other side. No line leads there.
  void GoRoundHoles(const VyrWire& wire);
  bool GoesRoundHoles() const { return goesRoundHoles_; }
  // One vector for each bend of such ways.
  const std::vector<std::vector<String>>& GetStringsRoundHoles() const { return roundHoles_; }
  // Of a string, up to the first hole where the front goes round them.
  std::span<const ShellRays::Leg> GetLegs(const String& string) const {
    return goesRoundHoles_ ? rays_.GetInside(string.ray) : std::span(string.ray.legs);
  }
  bool IsOfOpenWire() const { return isOfOpenWire_; }
  // It ends where it begins.
  bool IsClosed() const { return isClosed_; }
  // A sharp corner lies on a round edge, where it got an arc.
  bool IsRounded() const { return isRounded_; }
  const ShellRays& GetRays() const { return rays_; }
  // The first and the last strings, about the ends of an open wire, and those round holes only tell what lies nearer.
  bool IsAboutEnd(int family) const { return family < nbBeforeWire_ || family >= nbWithWire_; }
  // Edges of the wire from which the strings of a family come.
  const VyrListPtrVyrEdge& GetOrigins(int family) const { return origins_[family]; }

private:
  struct Family {
    std::function<ShellRays::Start(double)> start;
    double low, high;  // high may be the lower one
    double speed;      // how far apart strings are, for each unit
    int count;         // of strings to begin with
    double before;
    double inset;     // of the first and the last one from the ends
    int towards = 0;  // of strings to a sharp corner: 1 up to it, -1 beyond, 0 for others
    int number = 0;
  };
  // Where the ways of two strings part that start side by side.
  struct Parting {
    VyrEdge* edge;
    VyrMathPoint at;
    VyrMathVector ahead;
    double length, whole;  // up to there, and of the strings
  };
  // Of an edge along which strings run: the face where the last one does, and the other, where the next one does.
  struct EdgeSides {
    const ShellRays::Use* faces[2] = {nullptr, nullptr};
    bool bends[2] = {false, false};  // the border there, so that strings leave it
  };

  void FollowWire(const VyrWire& wire);
  void FollowEdge(const VyrWire& wire, int position);
  void TurnCorner(const VyrWire& wire, int position);
  void TurnBeside(VyrVertex* vertex, const GeodesicFan& fan, double turn, bool isFromNext);
  void TurnEnd(const VyrWire& wire, bool atStart);
  void Follow(Family family);
  ShellRays::Ray Shoot(const Family& family, const ShellRays::Start& start) const;
  String Make(const Family& family, double t) const;
  VyrMathVector EvalSlantedTangent(const Family& family, double t, const String& string) const;
  void Refine(const Family& family, const String& to, int nbGuesses = 0);
  // On a flat face a hole or notch, narrower than they lie apart, reaches in between their ends. One along which the
  // front runs does not part it.
  bool IsPartedByBorder(const String& from, const String& to) const;
  // Where, as the family counts, a string would touch the corner of a hole that parts these two; nothing for none.
  std::optional<double> FindCornerBetween(const Family& family, const String& from, const String& to) const;
  void DropLostBefore(const String& to);
  void Join(String to);
  VyrMathPoint FindPlace(const String& string, double length) const;
  // Strings for the gap between the last one and the next; false when none belong there.
  bool Fill(const String& to);
  bool FillAtStart(const String& to, double from);
  bool FillBehind(const Parting& parting);
  // Both take the length up to there and that of the whole string.
  bool TurnBetween(const GeodesicFan& fan, double low, double high, double before, double whole);
  bool TurnAbout(VyrVertex* vertex, const VyrMathVector& ahead, double before, double whole);
  bool Unwind(VyrEdge* edge, const VyrCrvParam& from, const VyrMathVector& ahead, double before, double whole);
  // Nothing for an edge that does not part strings of that length.
  std::optional<EdgeSides> FindSides(VyrEdge& edge, const VyrCrvParam& from, const VyrCrvParam& to, int way,
                                     const VyrMathVector& ahead, double length) const;
  bool IsAsGoodAsStraight(const VyrEdge& edge, const VyrCrvParam& from, const VyrCrvParam& to, double length) const;
  std::optional<VyrCrvParam> FindInflection(const VyrEdge& edge, const VyrCrvParam& from, const VyrCrvParam& to,
                                            int way) const;
  double MeasureTurn(const VyrEdge& edge, const ShellRays::Use& use, const VyrCrvParam& from, const VyrCrvParam& to,
                     int way, double part = 0.1) const;
  bool GoBeyond(const VyrEdge* edge, VyrVertex* end, const VyrMathVector& ahead, double before, double whole);
  std::optional<VyrCrvParam> FindTouch(const Parting& parting) const;

  // Where a taut string meets the border of a hole and goes round it: at a corner or, without one, along an edge.
  struct Bend {
    VyrVertex* corner;
    VyrEdge* edge;
    VyrMathPoint at;
    VyrMathVector ahead;
    double before;
    bool operator>(const Bend& other) const { return before > other.before; }
  };
  using Bends = std::priority_queue<Bend, std::vector<Bend>, std::greater<>>;
  void AddBends(const std::vector<String>& strings, Bends& bends) const;
  void TurnAboutHole(const Bend& bend, Bends& bends);
  void FollowHole(VyrEdge* edge, const VyrCrvParam& from, int way, double before, Bends& bends);
  void FollowBorders(const VyrWire& wire, Bends& bends);
  void FollowOtherSide(const VyrWire& wire, Bends& bends);
  void KeepRoundHoles(Bends& bends);

  const ShellRays& rays_;
  VyrBody* shell_;
  int side_;
  double distance_, resolution_, firstTurn_, gap_;
  double jump_ = 0;  // of the wire, between the last family and the next one
  bool isSharp_, isSmooth_;
  std::vector<String> strings_;
  std::vector<std::vector<String>> roundHoles_;
  std::size_t nbRoundHoles_ = 0;  // strings in all
  std::size_t most_ = 0;          // of them: beyond it the search is given up
  std::vector<VyrListPtrVyrEdge> origins_;
  VyrListPtrVyrEdge origin_;               // of the families that come
  int nbBeforeWire_ = 0, nbWithWire_ = 0;  // families
  int nesting_ = 0;                        // of obstacles
  bool isOfOpenWire_ = false, isClosed_ = false, isRounded_ = false, goesRoundHoles_ = false;
  bool isPastBorder_ = false;  // so is the next string
};
