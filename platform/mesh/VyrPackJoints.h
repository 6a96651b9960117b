#pragma once
#include <vector>

#include "VyrWholeCut.h"

class VyrClosedTrim;

// The edges of a cut at which faces of packs meet, where at least one of both bodies is closed. Where the bodies nearly
// lie in each other the cut may tell some sides wrong, or none, so that the result would be open or inside out.
class VyrPackJoints {
public:
  // The packs stay with the caller.
  VyrPackJoints(std::vector<VyrWholeCut::Pack>& ofFirst, std::vector<VyrWholeCut::Pack>& ofSecond, VyrClosedTrim& trim);

  // Packs at joints that are open, or look as no cut leaves them, are asked for their clearest place beside the other
  // body. The less clear it is, the rather they change sides so that at each joint an even number of faces stays.
  void Close();

private:
  struct Member {
    VyrWholeCut::Pack* pack;
    int operand;
    bool isAsked = false;
    short told = 0;  // when it was asked
    int doubt = 0;
  };

  static constexpr int kMostDoubt = 10;

  bool IsParted(const std::vector<int>& joint) const;
  void Ask(Member& member);
  bool IsDoubtful(const std::vector<int>& joint);
  bool Stays(int member) const;
  void Change(int member);
  std::vector<int> CloseByDoubt();

  VyrClosedTrim& trim_;
  std::vector<Member> members_;
  std::vector<std::vector<int>> joints_;  // the member of each face there, those of the first body first
};
