#pragma once
#include <vector>

#include "VyrContactPhase.h"
#include "VyrContactStrings.h"
#include "VyrForward.h"
#include "VyrWireCrossings.h"

// Finds what two operands have in common, each a set of shells or of wires: new edges, cut at every edge of either
// operand, and isolated vertices. Each lies on both operands by active links; an edge has a p-curve for a face of each
// shell. Between shells it runs along (second normal) x (first normal), else as the first wire does. Where faces lie on
// one surface it gives the rim of the common region.
class VyrContactFinder {
public:
  using String = VyrContactString;
  // What the contacts of two sets of shells are for. Where these only touch each other beside a crossing, a section and
  // a cut want different lines:
  // - two walls within the resolution of each other have a line there and back in common with the other operand. A cut
  //   parts both along it, a section has nothing there;
  // - closed bodies are parted in rings only. A section shows also what hangs on these.
  enum class Purpose { Any, Section, Cut };

  // Places of both operands that lie nearer to each other than the room are one. It is told in resolutions.
  VyrContactFinder(VyrBody* into, VyrSoftwareConfiguration* configuration, double room = 1);

  // Operand 0 or 1. `only` restricts the faces.
  void SetOperand(int operand, const VyrListPtrVyrDomain& domains, const VyrListPtrVyrFace* only = nullptr) {
    contacts_.operands.Add(operand, domains, only);
  }
  void SetOperand(int operand, VyrCell* edgeOrFace) { contacts_.operands.Add(operand, edgeOrFace, 1); }
  // Wires are crossed in the surfaces of the faces on which they lie. With `linked` the vertices lie on these too.
  void SetCommonFaces(const VyrListPtrVyrFace& faces, bool linked) {
    wireOptions_.commonFaces = faces;
    wireOptions_.linksToFaces = linked;
  }
  // A vertex that both operands use already is no contact.
  // Stretches that end there stay when they are wanted.
  void SetIgnoreSharedVertices(bool keepsStretches = false) {
    wireOptions_.ignoresShared = true;
    wireOptions_.keepsStretches = keepsStretches;
  }
  void SetPurpose(Purpose purpose) { purpose_ = purpose; }
  // Curves that were only tried go, after an error all that was made. The cells found belong to no domain.
  void Run();
  // Runs and puts one wire for each string and one vertex domain for each isolated vertex into the body. False when
  // nothing was found.
  bool FillBody();

  const std::vector<String>& GetStrings() const { return strings_; }
  const VyrListPtrVyrVertex& GetIsolatedVertices() const { return isolated_; }
  // Rims of the regions in which faces of both sets coincide, one list for each pair of faces.
  const std::vector<VyrListPtrVyrEdge>& GetRims() const { return rims_; }

private:
  // ---- Phases, in their order
  void FindPieces();
  void CutPieces();
  void LinkPieces();
  void SiftPieces();
  void LayEnds();

  void AddDomains();

  VyrBody* into_;
  VyrContacts contacts_;
  VyrWireCrossings::Options wireOptions_;
  Purpose purpose_ = Purpose::Any;
  std::vector<String> strings_;
  VyrListPtrVyrVertex isolated_;
  std::vector<VyrListPtrVyrEdge> rims_;
};
