/*
 * Cuts the tracks of a nuplet into pieces that correspond on all supports and makes a nuplet of
 * each common piece. CutAndSynchronize leads the way: supports cut their own tracks, closed tracks
 * may be halved, the cut points are carried over to all tracks, and supports may cut once more.
 * The pieces travel through these steps in Cuts, whose lists must be changed together. If a step
 * throws, the new nuplets, tracks and cells are taken back before the error goes on.
 */
#include <algorithm>
#include <memory>

#include "EvalAndDebug.h"
#include "NupletCuts.h"
#include "NupletSplits.h"
#include "RibCodes.h"
#include "RibDebugDisplay.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrObjectRegistry.h"
#include "VyrPointOnNuplet.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

// The cut of a nuplet: its tracks are cut by their supports and by one another, and each common piece becomes a nuplet.

namespace {

using SolType = VyrTopRibSupport::SolType;

// The pieces of the tracks, with one entry for each support.
struct Cuts {
  explicit Cuts(int count) : cells(count), faces(count), solTypes(count) {}
  // Index s - 1 belongs to support s, and the lists inside count from 1. Place j in cells and in
  // solTypes describes the same piece.
  std::vector<VyrListPtrVyrCell> cells, faces;
  std::vector<VyrRawCollint> solTypes;
};

struct Points {
  explicit Points(int nbSupports) : array(8, nbSupports) {}
  // The points live only as long as one cut, and go as well when a later step throws.
  ~Points() {
    for (const VyrPointOnNuplet* const point : list) delete point;
  }
  VyrArrayOfPointOnSupport array;
  VyrListPtrVyrPointOnNuplet list;
};

// Takes away the cells that a body has made since some tag, edges first.
void RemoveCellsMadeSince(unsigned int tag, VyrTopRibMacroTool& macroTool, VyrBody* body) {
  VyrGeoFactory* const factory = body->GetFactory();
  for (const int dimension : {1, 0}) {
    VyrListPtrVyrCell cells;
    for (VyrGeometry* object = factory->GetRegistry().FindAfter(tag); object; object = factory->Next(object)) {
      auto* const cell = VyrAs<VyrCell>(object);
      // Collected before anything is removed, so that the walk through the registry does not
      // depend on cells that disappear.
      if (cell && cell->GetDimension() == dimension && cell->IsMadeBy(body)) cells.Append(cell);
    }
    for (VyrCell* const cell : cells) {
      if (cell->IsDeleted()) continue;
      // An error here must not stop the clearing or take the place of the one that caused it.
      try {
        if (auto* const edge = VyrAs<VyrEdge>(cell)) {
          macroTool.GetTopologicalOperator().DestroyEdge(edge, 0, nullptr, false, true);
        } else {
          factory->Remove(cell);
        }
      } catch (const VyrError&) {
      }
    }
  }
}

// ---- Tracks that are closed in space

bool ClosedTrackShouldBeCut(const VyrTopRibNuplet& nuplet, const Cuts& cuts) {
  // From this level on, closed tracks are halved only when no support has cut its track into two
  // or more pieces.
  const int level = VyrKroVersionLevel_Ribbon_ClosedTrack_RareSplit;
  return !VyrIsAtLevel(nuplet.GetSoftwareConfiguration(), level) ||
         std::all_of(cuts.cells.begin(), cuts.cells.end(), [](const auto& cells) { return cells.Size() < 2; });
}

// The middle of an edge whose ends are two vertices at one place; false for other edges.
bool GetMiddleOfClosed(const VyrTopRibNuplet& nuplet, VyrEdge* edge, VyrCrvParam& middle) {
  VyrVertex *const start = edge->GetStartVertex(), *const end = edge->GetEndVertex();
  // An edge with one vertex for both ends is not meant here.
  if (start == end) return false;
  VyrSoftwareConfiguration* const configuration = nuplet.GetSoftwareConfiguration();
  const double resolution = nuplet.GetFactory()->GetResolution();
  VyrMathPoint startPlace, endPlace, middlePlace;
  if (!EvalOnCell(configuration, start, edge, edge, kEvalPoint, &startPlace, nullptr, 1) ||
      !EvalOnCell(configuration, end, edge, edge, kEvalPoint, &endPlace, nullptr, 1) ||
      startPlace.DistanceTo(endPlace) >= resolution) {
    return false;
  }
  VyrCrvParam from, to;
  TopologicalBasic::GetGeometryOn(start, edge, from);
  TopologicalBasic::GetGeometryOn(end, edge, to);
  middle.SetParam(0.5, from, to);
  EvalOnEdge(middle, edge, kEvalPoint, &middlePlace, nullptr, 1);
  // The middle must lie away from the ends. A tiny edge also has its ends at one place, but it
  // does not run round.
  return middlePlace.DistanceTo(startPlace) > resolution;
}

void CutClosedEdge(VyrTopRibNuplet& nuplet, VyrEdge* edge, VyrListPtrVyrCell& cells, VyrRawCollint& solTypes,
                   VyrListPtrVyrCell& faces) {
  VyrCrvParam middle;
  if (!GetMiddleOfClosed(nuplet, edge, middle)) return;
  int count = 0;
  // The array comes from the operator and is released with free, while the edges in it live on.
  const std::unique_ptr<VyrEdge*, decltype(&std::free)> halves(
      nuplet.GetMacroTool()->GetTopologicalOperator().SplitEdge(edge, middle, count), &std::free);
  // Read before the lists are emptied. All parts take over the type and the face of the whole
  // edge, and the face list stays empty if there was none.
  const int type = solTypes[1];
  VyrCell* const face = faces[1];
  cells.RemoveAll(), solTypes.RemoveAll(), faces.RemoveAll();
  for (int i = 0; i < count; ++i) {
    cells.Append(halves.get()[i]);
    solTypes.Append(type);
    if (face) faces.Append(face);
  }
}

void CutClosedTrack(VyrTopRibNuplet& nuplet, int s, Cuts& cuts) {
  const int isCuttable = nuplet.GetSupp(s)->GetSupportType() & 1;
  VyrListPtrVyrCell& cells = cuts.cells[s - 1];
  auto* const edge = VyrAs<VyrEdge>(cells[1]);
  if (cells.Size() != 1 || !isCuttable || !edge || !nuplet.GetTool()->CutClosedEdge()) return;
  CutClosedEdge(nuplet, edge, cells, cuts.solTypes[s - 1], cuts.faces[s - 1]);
}

// ---- Second pass

// Supports cut the pieces once more: the one whose own cut gave a single piece, or all when there is none.
void CutAgainWithSupports(VyrTopRibNuplet& nuplet, Cuts& cuts, int singleCellSupport) {
  if (!nuplet.DoCutAgain() ||
      !VyrIsAtLevel(nuplet.GetSoftwareConfiguration(), VyrKroVersionLevel_Rib_CutTracksAgainWithSupports) ||
      std::all_of(cuts.cells.begin(), cuts.cells.end(), [](const auto& cells) { return cells.Size() < 2; })) {
    return;
  }
  for (int s = 1; s <= nuplet.GetDimension(); ++s) {
    VyrListPtrVyrCell& cells = cuts.cells[s - 1];
    VyrRawCollint& solTypes = cuts.solTypes[s - 1];
    auto* const face = VyrAs<VyrFace>(nuplet.GetSupp(s)->GetSuppCell());
    auto* const track = VyrAs<VyrEdge>(nuplet.GetTrack(s));
    if ((singleCellSupport && s != singleCellSupport) || !face || !track) continue;
    VyrTrackPieces pieces(cells.Size());
    for (int j = 1; j <= cells.Size(); ++j) {
      const int type = solTypes[j];
      pieces[j - 1].edge = VyrAs<VyrEdge>(cells[j]);
      // -1 is inside, 0 confused and 1 the rest. Only the plain type kInside gives -1: together
      // with kConfused it gives 0.
      pieces[j - 1].side = type == SolType::kInside ? -1 : type & SolType::kConfused ? 0 : 1;
    }
    CutAgain(nuplet, face, track, pieces, {true, true, true, true});
    for (int j = 1; j <= cells.Size(); ++j) {
      const VyrTrackPiece& piece = pieces[j - 1];
      cells[j] = piece.edge;
      // Pieces at 0 after the cut are marked as confused but keep the side they had: kOutside
      // becomes kOutside with kConfused. One that was neither inside nor outside counts as on the
      // border.
      if (piece.side != 0) continue;
      const int side = solTypes[j] & SolType::kInside    ? SolType::kInside
                       : solTypes[j] & SolType::kOutside ? SolType::kOutside
                                                         : SolType::kOnBorder;
      solTypes[j] = side | SolType::kConfused;
    }
  }
}

}  // namespace

void VyrTopRibNuplet::CutAndSynchronize(int direction, VyrListPtrVyrTopRibNuplet& nuplets,
                                        unsigned char* severalFaces) {
  if (direction != 1 && direction != -1) throw QuillonInternalError(QuillonFault::BadDirection);
  if (!geoNuplet_) throw QuillonInternalError(QuillonFault::NoSolution);
  // What the caller's list already holds and the last tag in use mark the state to which a failure
  // returns.
  const int n = GetDimension(), present = nuplets.Size();
  const unsigned int lastTag = GetFactory()->GetRegistry().GetLastTag();
  try {
    Cuts cuts(n);
    for (int s = 1; s <= n; ++s) {
      // Where supports cut it, its ends still belong together.
      VyrCrvParam middle;
      auto* const track = VyrAs<VyrEdge>(GetTrack(s));
      // Must be noted before the cut, since the pieces no longer show that the track came back to
      // its beginning.
      if (track && GetMiddleOfClosed(*this, track, middle)) geoNuplet_->SetClosed();
      CutTrackWithSupport(*this, direction, s, cuts.cells[s - 1], cuts.solTypes[s - 1], &cuts.faces[s - 1],
                          severalFaces ? severalFaces + s - 1 : nullptr);
    }
    if (ClosedTrackShouldBeCut(*this, cuts)) {
      for (int s = 1; s <= n; ++s) CutClosedTrack(*this, s, cuts);
    }
    Points points(n);
    int first = 0, last = 0, singleCellSupport = 0;
    for (int s = 1; s <= n; ++s) {
      CreatePointsOnNuplet(GetSupp(s), cuts.cells[s - 1], points.list, points.array, first, last);
      // Taken before the synchronization, which can change the number of pieces. If several
      // supports have one piece, the last of them counts.
      if (cuts.cells[s - 1].Size() == 1) singleCellSupport = s;
    }
    SynchronizeCutsOnAllTracks(cuts.cells, cuts.solTypes, cuts.faces, points.list);
    CutAgainWithSupports(*this, cuts, singleCellSupport);
    CreateResultingNuplets(direction, cuts.cells, cuts.solTypes, cuts.faces, points.list, nuplets);
  } catch (...) {
    // Only nuplets that were added here are deleted. Tracks go before the cells that were made for
    // the pieces.
    for (int i = nuplets.Size(); i > present; --i) delete nuplets[i];
    nuplets.Size(present);
    DestroyTracks(true);
    RemoveCellsMadeSince(lastTag, *GetMacroTool(), GetCreationBody());
    throw;
  }
  // Reached on success only, so a failed nuplet still has its solution.
  UnsetGeoNuplet();
}

// Returns the number of pieces that the tracks have in common, as given by the first one. A track
// that is a single vertex fits any number: sizes 3, 1 and 3 give 3 if the middle one is a vertex.
// Other differences throw, and 0 means that there are no tracks or that a cell is missing.
int VyrTopRibNuplet::CheckSynchronization(const std::vector<VyrListPtrVyrCell>& cutCells) {
  if (cutCells.empty()) return 0;
  const int count = cutCells.front().Size();
  for (const VyrListPtrVyrCell& cells : cutCells) {
    if (!cells.Size()) throw QuillonInternalError(QuillonFault::NotLocated);
    if (cells.Size() == count) continue;
    if (VyrIsMissing({cells[1]})) return 0;
    if (cells.Size() == 1 && cells[1]->GetDimension() == 0) continue;
    if (VyrKroActivateDebug* const debug = GetTopRibDebug(kSynchroniseDebug)) {
      ShowTrack(GetFactory(), debug, nullptr, nullptr);
      VyrKroActivateDebug::CheckPoint("Erreur Cut&sync");
      ClearDebugGeometry(debugGeometries_);
    }
    throw QuillonInternalError(QuillonFault::NotLocated);
  }
  return count;
}
