#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "VyrFaceTree.h"

// Where points lie against the matter that closed shells bound: the oriented normals of their faces look into it.
class VyrMatterLocator {
public:
  // A face with its orientation in its shell.
  struct Skin {
    VyrFace* face;
    short sense;
  };
  // Of joined bodies, in resolutions.
  static constexpr double kWidestGap = 1000;
  explicit VyrMatterLocator(const VyrListPtrVyrShell& shells);
  explicit VyrMatterLocator(std::vector<Skin> skins);
  // The shells of a frozen volume with many faces keep the trees of these for the next locator.
  explicit VyrMatterLocator(const VyrVolume& volume);

  // -1 inside, 0 on a face, 1 outside.
  int Locate(const VyrMathPoint& point) const;
  // The same for faces that do not cross these shells but may lie on them in part, or beside them by the gaps of joined
  // bodies: places far from the shells are asked first. 0 when all lie on them.
  int Locate(const std::vector<Skin>& faces) const;
  // The same without a test whether the point lies on a face or far away: tells which way the faces look.
  int LookFrom(const VyrMathPoint& point) const;
  // The same, 0 where no face can tell: the shells lie flat on themselves.
  int TryToLookFrom(const VyrMathPoint& point) const;
  // What is seen from far away, where nothing is: 1 when the faces look inwards, -1 when they look outwards.
  int LookFromAfar() const;
  int TryToLookFromAfar() const;
  bool IsNearSkin(const VyrMathPoint& point, double reach, const VyrFace* except = nullptr) const;

private:
  // The tree of fewer faces takes longer to keep than to make.
  static constexpr int kMany = 16;
  // What the first face on a way says: -1, 1, or 0 when it is met on its border or too flat; and how steeply it is met.
  struct Sight {
    int answer = 0;
    double steepness = 0;
    bool meetsNothing = false;
  };
  // A way through everything counts only if it enters as often as it leaves: one that slipped through the gap of an
  // edge met the first face from behind.
  Sight LookAlong(const VyrMathPoint& point, const VyrMathVector& way, bool throughAll) const;
  // Whether the best sight is clear once this way is seen, too.
  bool Look(const VyrMathPoint& point, const VyrMathVector& way, bool throughAll, Sight& best) const;
  int LookAtFaces(const VyrMathPoint& point, bool throughAll) const;
  // The same for ways to four other places of each of the first faces.
  bool LookAtQuarters(const VyrMathPoint& point, bool throughAll, Sight& best) const;
  // A way to a face in whose tangent plane it runs: it may pass below the walls that end there.
  bool MayRunThroughGaps(const VyrFace& face, const VyrSurParam& at, const VyrMathVector& way) const;
  // Some way from the point out of the box meets no face.
  bool IsOpenToAfar(const VyrMathPoint& point) const;
  void AddPart(const VyrShell& shell, std::shared_ptr<const VyrFaceTree> faces);
  // Those with matter on one side only.
  std::vector<Skin> GetSkinsWithoutWalls() const;
  int GetNbSkins() const;
  Skin GetSkin(int i) const;
  double GetWidestGap() const;
  // Calls `visit` with the number of each face whose box passes the test, and the squared distance of that box from the
  // point, the nearest ones first, until it answers false.
  template <class Test, class Visit>
  void VisitFaces(const VyrMathPoint& point, Test test, Visit visit) const;

  // A shell that keeps a tree of its faces. Their numbers follow those of the parts before.
  struct Part {
    const VyrShell* shell;
    std::shared_ptr<const VyrFaceTree> faces;
    int first;
  };
  std::vector<Part> parts_;
  // Faces that stand in no such shell; none when there are parts.
  std::vector<Skin> skins_;
  VyrBoxTree tree_;
  VyrMathBox box_;
  mutable std::optional<double> gap_;
  double resolution_ = 0;
};
