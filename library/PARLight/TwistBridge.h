#pragma once
#include <deque>
#include <optional>

#include "VyrForward.h"
#include "VyrMathPoint.h"
#include "VyrRawColl.h"
#include "VyrScratch.h"

// Leaves a twisted stretch out of a wire: edges of a parallel that run against the offset wire. The edges beside it are
// cut where they meet, and joined there. The wire itself stays as it is.
class TwistBridge {
public:
  // The same for all stretches of a parallel.
  struct Options {
    VyrTopOperator* op = nullptr;
    // How corners are filled: VyrExtrapolCorner and its like.
    int extrapolationKind = 0;
    // The wire is simplified afterwards, within a tolerance of its own.
    bool isCleaned = false;
    double cleaningTolerance = 0;
  };
  // The stretch goes from the first edge to the last one.
  TwistBridge(const Options& options, VyrDomain* wire, int first, int last);
  ~TwistBridge();

  // The rest of the wire in a new body; null when the edges beside the stretch do not meet.
  VyrBody* Make(VyrKroJournalList* journal);
  // Edges of the wire that are gone, with those beside the stretch that went whole.
  int GetNbRemoved() const { return nbRemoved_; }
  // The edges beside it come nowhere near each other.
  bool AreApart() const { return areApart_; }

private:
  // An edge beside the stretch, null when there is none, with its ends on its curve and the point where it is cut.
  struct Neighbour {
    VyrEdge* edge = nullptr;
    int position = 0;
    short orientation = 1;
    VyrPointOnEdgeCurve* ends[2] = {nullptr, nullptr};
    VyrPointOnEdgeCurve* cut = nullptr;
  };
  using Pieces = std::deque<VyrScratch<VyrBody>>;

  Neighbour GetNeighbour(int position) const;
  void RemoveCuts();
  bool FindCuts();
  // Empty when the curves of the neighbours have nothing in common.
  std::optional<bool> CutWhereCurvesMeet();
  // At an end beside the stretch that lies near the other neighbour.
  bool CutNearEnds();
  VyrBody* MakePiece(int first, int last) const;
  void AddPiece(Pieces& pieces, int first, int last) const;
  // What is left of a neighbour between its cut and its end away from the stretch.
  void AddRest(Pieces& pieces, const Neighbour& one, VyrTopData& data);
  VyrBody* Join(Pieces& pieces, VyrTopData& data) const;

  const Options options_;
  VyrGeoFactory* const factory_;
  VyrSoftwareConfiguration* const configuration_;
  VyrDomain* const wire_;
  const int first_, last_;
  Neighbour before_, after_;
  // Up to which the neighbours count as meeting.
  double tolerance_;
  VyrListPtrVyrGeometry deleted_;
  int nbRemoved_ = 0;
  bool areApart_ = false;
};

// In models of older levels a twisted edge is bridged only when it lies along an edge beside it, and kept when it goes
// on smoothly at both ends. An end of the wire counts as smooth.
bool LiesAlongNeighbour(const VyrDomain& wire, int position, VyrSoftwareConfiguration* configuration);
bool GoesOnSmoothly(const VyrWire& wire, int position);
