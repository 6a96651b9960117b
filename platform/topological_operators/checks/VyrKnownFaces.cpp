/*
 * Finds out which faces of a body also belong to other bodies noted as sound, and whether their
 * surroundings are the same there. The constructor picks a few such bodies and gives each a bit;
 * the marks of a face hold one set of bits for the bodies it is in and one for those where its
 * neighbours match as well.
 */
#include "VyrKnownFaces.h"

#include <algorithm>

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrKroAttribute.h"
#include "VyrSignature.h"

namespace {

// Noting and reading have to use the same key, so it is drawn once, at the first call.
int GetKey() {
  static const int key = VyrGiveUniqueAttributeKey();
  return key;
}

// A frozen body changes by whole domains only.
std::uint64_t SignDomains(const VyrBody& body) {
  VyrSignature signature;
  for (const VyrUse& use : body.GetUses()) signature.Add(use.held->GetTag());
  return signature.Get();
}

// The note counts only while the domains still give the signature stored with it; after a domain
// is added or replaced the body is no longer taken as known.
bool IsKnownSound(const VyrBody& body) {
  std::uint64_t noted = 0;
  return body.GetAttribute(GetKey(), sizeof noted, &noted) && noted == SignDomains(body);
}

}  // namespace

void VyrKnownFaces::NoteSound(VyrBody& body) {
  const std::uint64_t signature = SignDomains(body);
  // The signature sees only the tags of domains, so a body that is not frozen could change inside
  // them unnoticed and gets no note.
  if (body.IsFrozen()) body.PutAttribute(GetKey(), sizeof signature, &signature);
}

VyrKnownFaces::VyrKnownFaces(const VyrBody& body) : body_(body) {
  // Those that have most in common with this one tell nearly all.
  constexpr std::size_t kMost = 4;
  std::unordered_map<const VyrBody*, int> shares;
  std::unordered_map<const VyrFace*, VyrListPtrVyrBody> holders;
  for (const VyrFace* const face : VyrCellsOf<VyrFace>(&body)) {
    VyrListPtrVyrBody& bodies = holders[face];
    face->GetBodies(bodies);
    for (const VyrBody* const holder : bodies) ++shares[holder];
  }
  for (const auto& [holder, count] : shares) {
    if (holder != &body && IsKnownSound(*holder)) known_.push_back(holder);
  }
  // Most shared faces come first. The tag settles ties, as the order in which the map yields the
  // bodies is arbitrary.
  std::ranges::sort(known_, std::greater(),
                    [&](const VyrBody* holder) { return std::pair(shares[holder], holder->GetTag()); });
  known_.resize(std::min(known_.size(), kMost));
  if (known_.empty()) return;
  for (const auto& [face, bodies] : holders) {
    for (std::size_t i = 0; i < known_.size(); ++i) {
      if (bodies.Locate(const_cast<VyrBody*>(known_[i]))) marks_[face].bodies |= 1u << i;
    }
  }
  // This needs a loop of its own: the comparison reads the `bodies` bits of neighbouring faces,
  // which must all be set by then.
  for (const auto& [face, bodies] : holders) {
    for (std::size_t i = 0; i < known_.size(); ++i) {
      if (HasSameNeighbours(*face, *known_[i], static_cast<int>(i))) marks_[face].surroundings |= 1u << i;
    }
  }
}

bool VyrKnownFaces::HasSameNeighbours(const VyrFace& face, const VyrBody& body, int known) const {
  const auto isThere = [&](const VyrCell* cell) {
    return (GetMarks(static_cast<const VyrFace&>(*cell)).bodies >> known & 1) != 0;
  };
  if (!isThere(&face)) return false;
  VyrListPtrVyrCell edges;
  face.GetAllCells(edges, 1);
  return std::ranges::all_of(edges, [&](const VyrCell* edge) {
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(&body_, faces);
    // The count catches what is only in the known body: an edge with two faces here, both known,
    // but three there has other surroundings.
    return std::ranges::all_of(faces, isThere) && edge->GetNbBoundedCells(&body_) == edge->GetNbBoundedCells(&body);
  });
}

const VyrKnownFaces::Marks& VyrKnownFaces::GetMarks(const VyrFace& face) const {
  // Faces without an entry share this empty one, so looking them up adds nothing to the map.
  static constexpr Marks kNone;
  const auto found = marks_.find(&face);
  return found == marks_.end() ? kNone : found->second;
}
