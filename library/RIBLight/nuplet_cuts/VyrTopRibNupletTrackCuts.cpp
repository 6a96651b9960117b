/*
 * Cuts a track that is an edge into pieces and gives each piece a type that says how it lies to
 * the face or edge that cuts it. For a face, the pieces and their sides come from a split routine,
 * and the sides are turned into types. For an edge, a helper object first places both track ends
 * against the support edge, then either reports the track as apart or makes cut vertices, bounds
 * the pieces and passes the cut on to the shell or the support edge. Both ways fill parallel lists
 * of cells and types that follow the track from start to end.
 */
#include <memory>

#include "NupletSplits.h"
#include "RibDebugDisplay.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCheckCurve.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrGeoTools.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrKroOutput.h"
#include "VyrMacroPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"
#include "VyrTopTools.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

// Tracks that are edges, cut by the face or the edge on which they run.

namespace {

// An edge without a curve passes unchecked. The checker gets the edge's end points as limits
// before it runs, and its errors are printed before CheckKO is called.
void CheckCurveUnder(const VyrTopRibNuplet& nuplet, VyrEdge* edge) {
  if (!edge->GetCurve()) return;
  VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
  edge->GetEndPoints(start, end);
  const std::unique_ptr<VyrCheckCurve> checker(
      VyrCreateCheckCurve(nuplet.GetFactory(), nuplet.GetSoftwareConfiguration(), edge->GetCurve()));
  checker->SetEdgeCurveLimits(start, end);
  checker->Run();
  VyrListPtr<VyrError> errors;
  if (checker->GetCheckResult(errors) == 0) return;
  for (const VyrError* const error : errors) VyrKroOutput::GetOut() << error->what() << "\n";
  nuplet.CheckKO("Wrong Geometry under Edge to be trimmed");
}

// Tells what is cut, by what and into which cells.
void TraceCut(const char* cut, const VyrCell* cutting, const char* track, const VyrCell* edge, const char* result,
              const VyrListPtrVyrCell& pieces) {
  if (!GetTopRibDebug(18)) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << cut << cutting->GetPersistentTag() << track << edge->GetPersistentTag() << "\n";
  for (const VyrCell* const piece : pieces) out << result << piece->GetPersistentTag() << "\n";
}

// Stops with the edge in view.
void ShowCell(const VyrTopRibNuplet& nuplet, VyrCell* cell, const char* checkPoint) {
  // Does nothing unless debug 18 is on. The temporary geometry has to stay until the check point
  // has been passed, so it is cleared last.
  if (!GetTopRibDebug(18)) return;
  VyrListPtrVyrGeometry shown;
  ShowEdgeOnFace(nuplet.GetSoftwareConfiguration(), nuplet.GetFactory(), VyrAs<VyrEdge>(cell), nullptr, 0, 0, 0,
                 nullptr, nullptr, &shown, nullptr, 0, checkPoint, 1, 1);
  VyrKroActivateDebug::CheckPoint(checkPoint);
  ClearDebugGeometry(shown);
}

// Turns the side of a piece into a support type: -1 gives inside, 1 gives outside, and 0 gives two
// flags at once, confused and on border. Any other side throws, so a bad value can't slip into
// solTypes.
int GetTypeOnSide(short side) {
  switch (side) {
    case -1:
      return VyrTopRibSupport::kInside;
    case 0:
      return VyrTopRibSupport::kConfused | VyrTopRibSupport::kOnBorder;
    case 1:
      return VyrTopRibSupport::kOutside;
    default:
      throw QuillonInternalError(QuillonFault::BadPlace);
  }
}

}  // namespace

// Empties solTypes but only appends to cutCells and faces, so the entries match index by index
// only when those lists come in empty. With no pieces, solTypes stays empty and the track keeps
// its exits.
void VyrTopRibNuplet::CutEdgeWithFace(VyrEdge* track, VyrCurve*, VyrFace* face, VyrListPtrVyrCell& cutCells,
                                      VyrRawCollint& solTypes, VyrLoop* loop, VyrListPtrVyrCell* faces,
                                      unsigned char* severalFaces) {
  solTypes.RemoveAll();
  if (VyrIsMissing({track, face})) return;
  if (GetCheckOption()) CheckCurveUnder(*this, track);
  VyrVertex *start = nullptr, *end = nullptr;
  track->GetVertices(start, end);

  VyrTrackPieces pieces;
  if (GetMacroTool()->GetLookForEdgesOnFacesOnSupportSurfaceActivated(face)) {
    // The domain is known by support number, not by track, so the supports are searched from 1 for
    // the one whose track is this very edge. Running past GetDimension() means that none has it.
    int support = 1;
    while (support <= GetDimension() && GetTrack(support) != track) ++support;
    if (support > GetDimension()) return VyrKronull();
    VyrDomain* const domain = GetMacroTool()->GetSupportDomain(support);
    bool byAnotherFace = false;
    pieces = SplitEdgeWithFacesOnSurface(*this, track, face, domain, loop, byAnotherFace);
    // Written only on this path. After a plain SplitEdge the caller's value is left as it was, so
    // the caller has to set it beforehand.
    if (severalFaces) *severalFaces = byAnotherFace;
  } else {
    pieces = SplitEdge(*this, track, face, loop);
  }
  if (pieces.empty()) return;

  // Relies on the pieces being in track order: the front one holds the new start and the back one
  // the new end. Where the split put another vertex at an end, the exit registered for the old
  // vertex is moved to the new one.
  VyrVertex* const first = pieces.front().edge->GetStartVertex();
  VyrVertex* const last = pieces.back().edge->GetEndVertex();
  if (first != start) GetTool()->UpdateExit(start, first, GetDimension());
  if (last != end) GetTool()->UpdateExit(end, last, GetDimension());
  // A single piece that lies outside is only reported in the trace; it is still returned like the
  // others.
  if (pieces.size() == 1 && pieces[0].side == 1 && GetTraceOption(0)) {
    VyrKroOutput::GetOut()
        << "VyrTopRibNuplet::CutEdgeWithFace : Attention, cette edge resultante est OUT et unique !!!\n";
  }
  // The first piece decides for all of them, so faces gets either one entry for each piece or
  // none.
  const bool hasFaces = pieces[0].face != nullptr;
  for (const VyrTrackPiece& piece : pieces) {
    cutCells.Append(piece.edge);
    solTypes.Append(GetTypeOnSide(piece.side));
    if (faces && hasFaces) faces->Append(piece.face);
  }
  TraceCut("VyrTopRibNuplet::CutEdgeWithFace - face ", face, " - Edge ", track,
           "VyrTopRibNuplet::CutEdgeWithFace - edge resu ", cutCells);
}

// ---- Along an edge

namespace {

// Cuts a track that runs along a support edge where that edge ends. The part along the edge gets end vertices of its
// own there, and then cuts the faces beside the edge or the edge itself.
class CutAlongEdge {
public:
  // Reads the curves, parameters, points and vertices of both edges once, and throws if either
  // edge has no curve. Classify compares with the support's parameters, so it has to come after
  // they are read.
  CutAlongEdge(VyrTopRibNuplet& nuplet, VyrEdge* track, VyrEdge* support)
      : nuplet_(nuplet),
        body_(nuplet.GetCreationBody()),
        factory_(nuplet.GetFactory()),
        track_(track),
        support_(support) {
    // The sense is kept because the new pieces are created on this same curve and must run the
    // same way as the track.
    trackCurve_ = track->GetCurve(&trackSense_);
    supportCurve_ = support->GetCurve();
    if (!trackCurve_ || !supportCurve_) throw QuillonInternalError(QuillonFault::NoGeometry);
    support->GetEndParams(supportParams_[0], supportParams_[1]);
    support->GetEndPoints(supportPoints_[0], supportPoints_[1]);
    support->GetVertices(supportVertices_[0], supportVertices_[1]);
    track->GetVertices(ends_[0].vertex, ends_[1].vertex);
    track->GetEndPoints(ends_[0].point, ends_[1].point);
    for (End& end : ends_) Classify(end);
  }

  // True when both ends lie at or past the same corner, so that no part runs along the support.
  // With a support from 0 to 10 on a shared curve, a track from 12 to 15 is apart, while one from
  // -2 to 12 reaches two different corners and is not. A track with both ends at one corner counts
  // as apart only below the Parallel_Hermetisation level.
  bool IsApart() const {
    const End &a = ends_[0], &b = ends_[1];
    if (a.place == kAlong || b.place == kAlong || a.corner != b.corner) return false;
    const bool bothAtCorner = a.place == kAtCorner && b.place == kAtCorner;
    return !bothAtCorner ||
           !VyrIsAtLevel(nuplet_.GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_Hermetisation);
  }

  // Where the track only touches the edge, it cuts the faces there.
  void DeclareTouching() {
    VyrListPtrVyrFace faces;
    TopologicalBasic::GetBnddFaces(support_, body_, faces);
    for (const End& end : ends_) {
      VyrVertex* const corner = end.place == kAtCorner ? supportVertices_[end.corner] : nullptr;
      if (!corner || !end.vertex) continue;
      VyrListPtrVyrCell carriers;
      VyrTopologicalOperator::GetAllCellSupports(end.vertex, carriers, 0);
      // When the end vertex is already carried by the corner, the contact is known and nothing
      // more is declared.
      if (carriers.Locate(corner)) continue;
      for (VyrFace* const face : faces) GetOperator().SetCutting(face, corner, end.vertex, track_);
    }
  }

  // The part before the edge, the one along it and the one after it; the outer ones may be missing.
  void Run(bool cutsShell, VyrDomain* domain, VyrBody* supportBody, VyrListPtrVyrCell& cutCells,
           VyrRawCollint& solTypes) {
    // Holds just the edges created here, so that a failure can destroy them. The track is never
    // put in it, even when it serves as the inner piece.
    VyrListPtrVyrEdge made;
    try {
      // Has to come first: all pieces are bounded with the cut vertices and points that this step
      // stores in the ends.
      for (End& end : ends_) MakeCutVertex(end);
      VyrEdge* inner = track_;
      // If neither end goes beyond the support, the track itself becomes the inner piece and is
      // given the cut vertices. Otherwise a new edge takes that part and the track is not one of
      // the resulting pieces.
      if (ends_[0].place == kBeyond || ends_[1].place == kBeyond) {
        made.Append(inner = body_->CreateEdge(trackCurve_, trackSense_));
      }
      Bound(inner, ends_[0].cutVertex, ends_[0].onTrack, ends_[1].cutVertex, ends_[1].onTrack);
      if (inner != track_) PartFromTrack();
      if (cutsShell) {
        DeclareInShell(inner, domain);
      } else {
        SplitSupport(supportBody);
      }
      VyrEdge* outer[2] = {nullptr, nullptr};
      // An outer piece exists only on a side where the track goes beyond. On a shared curve, a
      // support from 0 to 10 and a track from -2 to 12 give -2 to 0 outside, 0 to 10 inside and 10
      // to 12 outside. Both outer pieces are bounded from track start to track end, like the inner
      // one.
      for (const int k : {0, 1}) {
        if (ends_[k].place != kBeyond) continue;
        made.Append(outer[k] = body_->CreateEdge(trackCurve_, trackSense_));
        const End& end = ends_[k];
        if (k == 0) {
          Bound(outer[k], end.vertex, end.point, end.cutVertex, end.onTrack);
        } else {
          Bound(outer[k], end.cutVertex, end.onTrack, end.vertex, end.point);
        }
      }
      for (VyrEdge* const edge : {outer[0], inner, outer[1]}) {
        if (!edge) continue;
        cutCells.Append(edge);
        solTypes.Append(edge == inner ? VyrTopRibSupport::kInside : VyrTopRibSupport::kOutside);
      }
    } catch (...) {
      for (VyrEdge* const edge : made) GetOperator().DestroyEdge(edge);
      throw;
    }
  }

  // Both ends of the track can be found on the support's curve from then on.
  void PutTrackEndsOnSupport() {
    for (const int k : {0, 1}) {
      // The vertices are read from the track again, since Run may have replaced them. A vertex is
      // skipped if it already has a parameter on the support's curve, or if Classify found none
      // for that end.
      VyrVertex* const vertex = k == 0 ? track_->GetStartVertex() : track_->GetEndVertex();
      VyrCrvParam at;
      if (!vertex || !vertex->GetPoint() || vertex->GetPoint()->GetCrvParamOn(supportCurve_, at)) continue;
      if (ends_[k].onSupportCurve.IsUnset()) continue;
      vertex->JoinPoint(factory_->CreatePointOnEdgeCurve(supportCurve_, supportCurve_, ends_[k].onSupportCurve));
    }
  }

private:
  // An end is kAlong when it lies between the support's ends, kAtCorner when it coincides with one
  // of them within the resolution, and kBeyond when it lies past one or off the support's curve.
  enum Place { kAlong, kAtCorner, kBeyond };
  struct End {
    VyrVertex* vertex = nullptr;
    VyrPointOnEdgeCurve* point = nullptr;
    // Stays unset when no parameter on the support's curve could be found for the end.
    VyrCrvParam onSupportCurve;
    Place place = kAlong;
    int corner = -1;  // the support's start (0) or end (1) when the track reaches it
    // Where the part along the edge ends.
    VyrVertex* cutVertex = nullptr;
    // Null until MakeCutVertex fills them. Both may be the same point object, which MakeVertex
    // then takes only once.
    VyrPointOnEdgeCurve *onTrack = nullptr, *onSupport = nullptr;
  };

  VyrTopologicalOperator& GetOperator() const { return nuplet_.GetMacroTool()->GetTopologicalOperator(); }

  // Asks the point for a parameter it already has on the curve, and computes one from its position
  // only if that fails. A null point gives false.
  static bool FindParamOn(const VyrCurve* curve, const VyrPoint* point, VyrCrvParam& at) {
    return point && (point->GetCrvParamOn(curve, at) || curve->GetParam(point->GetMathPoint(), at));
  }

  void Classify(End& end) const {
    if (!end.point) throw QuillonInternalError(QuillonFault::NoGeometry);
    if (!FindParamOn(supportCurve_, end.point, end.onSupportCurve)) {
      // The support's curve does not reach there.
      const VyrMathPoint place = end.point->GetMathPoint();
      // Without a parameter, the nearer end of the support is taken by squared distance; on a tie
      // the end corner (1) wins.
      const double toStart = place.SquareDistanceTo(supportCurve_->EvalPoint(supportParams_[0]));
      end.place = kBeyond;
      end.corner = toStart < place.SquareDistanceTo(supportCurve_->EvalPoint(supportParams_[1])) ? 0 : 1;
      return;
    }
    // Corners are tested before the limits, so a point a hair past an end still counts as at the
    // corner and yields no tiny outer piece. If both corners match, the start wins.
    for (const int k : {0, 1}) {
      if (!VyrGeoTools::VyrGetConfusion(factory_, nuplet_.GetSoftwareConfiguration(), supportParams_[k],
                                        end.onSupportCurve, supportCurve_, factory_->GetResolution())) {
        continue;
      }
      end.place = kAtCorner;
      end.corner = k;
      return;
    }
    const VyrCrvLimits limits(supportParams_[0], supportParams_[1]);
    const bool isBelow = end.onSupportCurve < limits.GetLow();
    if (!isBelow && end.onSupportCurve <= limits.GetHigh()) return;
    end.place = kBeyond;
    // The support's parameters may run downwards. From 0 to 10, a point at -2 is below and belongs
    // to corner 0; from 10 to 0, the same point belongs to corner 1, because the low limit is then
    // the support's end.
    end.corner = isBelow == (supportParams_[0] <= supportParams_[1]) ? 0 : 1;
  }

  VyrVertex* MakeVertex(VyrPointOnEdgeCurve* onTrack, VyrPointOnEdgeCurve* onSupport) const {
    return body_->CreateVertex(factory_->CreateMacroPoint(
        onTrack == onSupport ? VyrListPtrVyrPoint{onTrack} : VyrListPtrVyrPoint{onTrack, onSupport}));
  }

  // The support keeps its vertices and their points to itself.
  void MakeCutVertex(End& end) const {
    const bool isSameCurve = trackCurve_ == supportCurve_;
    // A new vertex is needed where the cut lies away from the track's end, and also where the
    // track shares the support's own vertex. In other cases the track's vertex is kept.
    if (end.place == kBeyond || (end.place == kAtCorner && end.vertex == supportVertices_[end.corner])) {
      end.onSupport = factory_->CreatePointOnEdgeCurve(supportCurve_, supportCurve_, supportParams_[end.corner]);
      end.onTrack = end.point;
      if (isSameCurve) {
        end.onTrack = end.onSupport;
      } else if (end.place == kBeyond) {
        VyrCrvParam at;
        // The corner has to be found on the track's curve too, or the pieces could not be bounded
        // there.
        if (!FindParamOn(trackCurve_, end.onSupport, at)) throw QuillonInternalError(QuillonFault::NoGeometry);
        end.onTrack = factory_->CreatePointOnEdgeCurve(trackCurve_, trackCurve_, at);
      }
      end.cutVertex = MakeVertex(end.onTrack, end.onSupport);
      return;
    }
    end.cutVertex = end.vertex;
    end.onTrack = end.onSupport = end.point;
    if (isSameCurve) return;
    end.onSupport = factory_->CreatePointOnEdgeCurve(supportCurve_, supportCurve_, end.onSupportCurve);
    // The kept vertex also gets a point on the support's curve, which SplitSupport and
    // DeclareInShell use later.
    end.vertex->JoinPoint(end.onSupport);
  }

  static void Bound(VyrEdge* edge, VyrVertex* start, VyrPointOnEdgeCurve* startPoint, VyrVertex* end,
                    VyrPointOnEdgeCurve* endPoint) {
    edge->SetVertex(start, 1, startPoint);
    edge->SetVertex(end, -1, endPoint);
  }

  // The old track gets a vertex of its own where it ended with the new one.
  void PartFromTrack() {
    if (!VyrIsAtLevel(nuplet_.GetSoftwareConfiguration(), VyrKroVersionLevel_RibSweep_SupportExtrapolation)) return;
    for (const int k : {0, 1}) {
      const End& end = ends_[k];
      // Equal only where the end kept its own vertex, which the new inner edge now uses as well.
      // Ends with a freshly made cut vertex need no parting.
      if (end.cutVertex == end.vertex) {
        track_->SetVertex(MakeVertex(end.onTrack, end.onSupport), k == 0 ? 1 : -1, end.onTrack);
      }
    }
  }

  void DeclareInShell(VyrEdge* inner, VyrDomain* shell) const {
    VyrSoftwareConfiguration* const configuration = nuplet_.GetSoftwareConfiguration();
    double length = 0;
    VyrTopTools::CalcLength(configuration, inner, 1, length);
    // A track with both ends at one corner gets past IsApart from this same level on, and may have
    // practically no length; such a piece is not declared as a cut.
    if (length < factory_->GetResolution() && VyrIsAtLevel(configuration, VyrKroVersionLevel_Parallel_Hermetisation)) {
      return;
    }
    VyrCell* cells[2];
    VyrPointOnEdgeCurve* points[2];
    for (const int k : {0, 1}) {
      const End& end = ends_[k];
      // An end between the support's ends is carried by the support edge and its cut point; any
      // other end is carried by the corner vertex and the support's own point there.
      cells[k] = end.place == kAlong ? static_cast<VyrCell*>(support_) : supportVertices_[end.corner];
      points[k] = end.place == kAlong ? end.onSupport : supportPoints_[end.corner];
    }
    GetOperator().SetCutting(shell, nullptr, support_, 2, inner, cells[0], cells[1], points[0], points[1]);
  }

  void SplitSupport(VyrBody* supportBody) const {
    for (const End& end : ends_) {
      short status = 0;
      GetOperator().SplitVertex(supportBody, support_, end.cutVertex, end.onSupport, &status);
      // A status of 1 is taken as failure. The throw goes through Run, which then destroys the
      // edges it made.
      if (status == 1) throw QuillonInternalError(QuillonFault::NoGeometry);
    }
  }

  VyrTopRibNuplet& nuplet_;
  VyrBody* body_;
  VyrGeoFactory* factory_;
  VyrEdge *track_, *support_;
  VyrEdgeCurve *trackCurve_, *supportCurve_;
  short trackSense_ = 1;
  // Index 0 is the support's start and 1 its end in all three arrays, matching End::corner. The
  // first parameter may be the larger one.
  VyrCrvParam supportParams_[2];
  VyrPointOnEdgeCurve* supportPoints_[2];
  VyrVertex* supportVertices_[2];
  End ends_[2];
};

}  // namespace

// Empties solTypes and appends to cutCells. A track that is apart comes back whole as one outside
// piece, and only its contact at the corners is declared.
void VyrTopRibNuplet::CutEdgeWithEdge(VyrEdge* track, VyrEdge* supportEdge, int, VyrTopRibSupport* support,
                                      VyrListPtrVyrCell& cutCells, VyrRawCollint& solTypes) {
  solTypes.RemoveAll();
  if (VyrIsMissing({track, supportEdge, support})) return;
  CutAlongEdge cut(*this, track, supportEdge);
  if (cut.IsApart()) {
    cutCells.Append(track);
    solTypes.Append(VyrTopRibSupport::kOutside);
    cut.DeclareTouching();
    return;
  }
  const int i = GetSuppIndex(support);
  VyrDomain* const domain = GetSupportDomain(i);
  // The cut is declared in the shell only if the support type has bit 1, the domain is
  // two-dimensional and vertices are not used as cutting. In all other cases the support edge
  // itself is split.
  const bool cutsShell = (support->GetSupportType() & 1) && domain && domain->GetDimension() == 2 && !vertexAsCutting_;
  cut.Run(cutsShell, domain, GetSupportBody(i), cutCells, solTypes);
  // Must follow Run, which settles the final vertices of the track.
  cut.PutTrackEndsOnSupport();
  TraceCut("VyrTopRibNuplet::CutEdgeWithEdge - Cutting Edge = ", supportEdge,
           "\nVyrTopRibNuplet::CutEdgeWithEdge - Edge To Cut = ", track,
           "VyrTopRibNuplet::CutEdgeWithEdge - Edge Resu = ", cutCells);
  ShowCell(*this, track, "EdgeToCut");
  ShowCell(*this, supportEdge, "CuttingEdge");
  for (VyrCell* const piece : cutCells) ShowCell(*this, piece, "EdgeResu");
}
