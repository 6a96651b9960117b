#pragma once
#include <memory>
#include <vector>

#include "VyrFaceTrimmer.h"
#include "VyrTiedParams.h"
#include "VyrWireImagePhase.h"

// Finds the images of each edge of the wire on each of the faces, cut at the border of these.
class VyrWireImageFinder : VyrWireImagePhase {
public:
  explicit VyrWireImageFinder(VyrWireImageParts& parts) : VyrWireImagePhase(parts), reach_(parts.maxDistance) {}

  // In the order of the wire.
  void Run();

private:
  // A surface with its faces near an edge.
  struct Target {
    VyrSurface* surface;
    std::vector<VyrFace*> faces;
  };
  // Image of a whole edge on a surface.
  struct Track {
    VyrPCurve* pcurve;
    VyrEdgeCurve* curve;                                // made when it is needed first
    VyrTiedParams ties;                                 // from the edge's curve to the p-curve
    std::shared_ptr<VyrProjectionCrvSur> projection{};  // none when the p-curve is the edge's own
  };

  void FindImages(const std::vector<int>& steps);
  // A cut that lies on one joined sheet may lie off the next one by the step between them, and by one more each time
  // where they lie like stairs.
  void FollowStairs();
  // All along, but for the gaps between the faces.
  bool IsOnFaces(int step) const;
  void FindImages(int step);
  void FindImages(int step, const Target& target);
  std::vector<int> FindFacesNear(const VyrEdge* edge) const;
  void AddOwnTracks(const Step& step, VyrSurface* surface, std::vector<Track>& tracks) const;
  void AddProjections(int step, const Target& target, std::vector<Track>& tracks);
  void AddPoint(int step, VyrFace* face, const VyrSurParam& at, double distance);
  // By the border of the face.
  void CutTrack(int step, VyrFace* face, Track& track);
  VyrFacePlace LocateInCorner(const VyrFace* face, const VyrFacePlace& known, const VyrSurParam& at,
                              bool isEndOfWire) const;
  void SetCurve(Piece& piece, Track& track, const VyrFaceTrimmer::Piece& part) const;
  void AddPiece(const Piece& piece);
  // What starts and ends in one corner of joined faces has never left it.
  void UniteEndsInCorners();
  bool StaysInCorner(const Piece& piece) const;
  // The edges of a joined wire end apart, and so do their images: they meet where each is the other one's nearest.
  void UniteOverGapsOfWire();
  // Of the images of an edge that reach its start (0) or its end (1) the nearest one to the other end of another piece;
  // null also when that has none at the corner.
  const Piece* FindAtCorner(int step, int end, const Piece& other) const;

  double reach_;  // of the images from the wire
};
