#pragma once
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "VyrForward.h"

// What earlier checks have told about the faces of a body. Operators leave most cells as they are, and results share
// them: what stands in another frozen body that was found sound needs no second look.
class VyrKnownFaces {
public:
  explicit VyrKnownFaces(const VyrBody& body);
  // For later: a check of the whole body has found nothing.
  static void NoteSound(VyrBody& body);

  bool Knows(const VyrFace& face) const { return GetMarks(face).bodies != 0; }
  // They were compared.
  bool Knows(const VyrFace& a, const VyrFace& b) const { return (GetMarks(a).bodies & GetMarks(b).bodies) != 0; }
  // Each with the same neighbours as now.
  bool KnowsAround(const VyrFace& a, const VyrFace& b) const {
    return (GetMarks(a).surroundings & GetMarks(b).surroundings) != 0;
  }

private:
  // A bit for each body: those that hold the face, and those in which it has the same neighbours.
  struct Marks {
    std::uint32_t bodies = 0, surroundings = 0;
  };
  const Marks& GetMarks(const VyrFace& face) const;
  bool HasSameNeighbours(const VyrFace& face, const VyrBody& body, int known) const;

  const VyrBody& body_;
  std::vector<const VyrBody*> known_;
  std::unordered_map<const VyrTopology*, Marks> marks_;
};
