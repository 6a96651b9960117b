#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "VyrForward.h"

class VyrFaceTree;

// The faces of a large frozen shell that no active cut comes near. A cut then works on the others alone, in a body of
// their own: it holds what is touched, the faces beside that, and as many more as hold together what hangs together in
// the shell. So its pieces are those of the shell, and each stretch of far faces belongs to one of them.
class VyrFarFaces {
public:
  // Null where a body is not such a shell, is not cut, or would hardly get smaller.
  static std::unique_ptr<VyrFarFaces> LeaveOut(VyrBody* body);
  ~VyrFarFaces();
  VyrFarFaces(const VyrFarFaces&) = delete;
  VyrFarFaces& operator=(const VyrFarFaces&) = delete;

  VyrBody* GetNearBody() const { return near_; }
  // Connected cells that stay, in the order of the shell.
  struct Piece {
    int number = 0;
    VyrListPtrVyrCell cells;
    VyrRawCollint senses;
    VyrListPtrVyrCell far;  // those that the near body did not have
  };
  // Completes the pieces, of which each cell names its own, by their far faces. They stand in the order of their first
  // faces. `findOrigin` tells from which face of the shell a new cell comes.
  std::vector<Piece> Join(const VyrListPtrVyrCell& cells, const VyrRawCollint& senses, const VyrRawCollint& pieces,
                          const std::function<const VyrCell*(const VyrCell*)>& findOrigin) const;

private:
  VyrFarFaces(const VyrShell* shell, std::shared_ptr<const VyrFaceTree> tree);
  void FindTouched(const VyrBody* body);
  void FindFacesBeside();
  void FindStretches();
  void FollowStretch(int first);
  void FillNearBody();

  const VyrShell* shell_;
  std::shared_ptr<const VyrFaceTree> tree_;
  VyrBody* near_ = nullptr;
  enum Place : char { kFar, kNear, kTouched };
  // By the number of a face, from 1.
  std::vector<Place> places_;
  std::vector<int> stretches_;  // from 1
  std::vector<int> cameFrom_;   // the face from which the stretch has reached it
  std::vector<int> touched_, beside_, reached_;
  static constexpr int kOfTouched = 1;  // no stretch, and never followed
  int nbStretches_ = kOfTouched;
};
