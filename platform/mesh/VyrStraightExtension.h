#pragma once
#include "VyrForward.h"

// Prolongs wires that lie on a shell of planar faces and end inside it: straight on, face by face, as on the shell
// rolled out flat, to its free border. An end that never comes there, as on a closed shell, stays where it is.
class VyrStraightExtension {
public:
  // The journal may be null.
  VyrStraightExtension(VyrBody* shell, VyrKroJournalList* journal);

  // New edges and vertices join the wires and lie on the shell by quiet links. They come from the old end of the wire
  // and from the cells on which they lie.
  void Extend(VyrBody* wires) const;

private:
  struct Step;
  struct Lines;
  void ExtendEnd(VyrBody* body, VyrWire* wire, bool atStart) const;
  bool FindNext(const Step& from, Step& next, Lines& lines) const;
  VyrEdge* MakeEdge(VyrBody* body, const Step& step, VyrVertex* start, VyrVertex* end) const;

  VyrBody* shell_;
  VyrKroJournalList* journal_;
  int faceCount_ = 0;
  double reach_;  // longer than any way through a face
};
