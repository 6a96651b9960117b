/*
 * Projects vertices onto the faces of a shell, along a direction or, if none is given, to the feet
 * of the surface projection. The run takes vertex domains and shells in pairs, keeps a domain that
 * already lies on its shell, and otherwise projects it vertex by vertex on the faces a box tree
 * proposes. The images found so far for a vertex are shared by its faces and gaps, so that a place
 * is not filled twice. Laying down is handed to a topological operator instead, whose report then
 * yields the table of solutions.
 */
#include "VyrHybProjectVxOnShell.h"

#include <algorithm>

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrGeoFactory.h"
#include "VyrHybErrors.h"
#include "VyrKroVersionLevels.h"
#include "VyrLyingOn.h"
#include "VyrMathConstants.h"
#include "VyrOperatorIds.h"
#include "VyrPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrProjectionPtSur.h"
#include "VyrQuillonLightFactory.h"
#include "VyrShell.h"
#include "VyrShellGaps.h"
#include "VyrSurface.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopLayDownVxOnShell.h"
#include "VyrVertex.h"

// The faces that can receive something, found by their boxes.
class VyrHybProjectVxOnShell::Faces {
public:
  explicit Faces(const VyrListPtrVyrFace& faces) : faces_(VyrFaceTree::Get(faces)) {}

  // Preselects faces and does not decide on any image. With a direction the tree follows the way
  // from the point; without one it is asked with a box shrunk to the point itself. The real feet
  // are computed later, in ProjectOnFace.
  VyrListPtrVyrFace Find(const VyrMathPoint& point, const VyrMathDirection* direction, double reach) const {
    const std::vector<int> numbers =
        direction ? faces_->FindOnWay(point, *direction, reach) : faces_->FindFacing(VyrMathBox(point, point), reach);
    VyrListPtrVyrFace found;
    for (const int number : numbers) found.Append(faces_->GetFace(number));
    return found;
  }
  VyrListPtrVyrEdge FindGaps(const VyrMathPoint& point, const VyrMathDirection* direction, double reach) const {
    return faces_->FindGapsUnder(point, direction, reach);
  }

private:
  std::shared_ptr<const VyrFaceTree> faces_;
};

VyrHybProjectVxOnShell::VyrHybProjectVxOnShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* vertices,
                                               VyrBody* support, const VyrMathDirection* direction)
    : VyrExtHybProject(factory, topData, vertices, support, direction) {
  SetOperatorId(VyrOperatorId_ProjectVxOnShell.c_str());
}

const VyrString* VyrHybProjectVxOnShell::GetOperatorId() {
  return &VyrOperatorId_ProjectVxOnShell;
}

VyrExtKroReplay* VyrHybProjectVxOnShell::IsRecordable(short& major, short& minor) {
  major = 1;
  minor = 2;
  return new VyrQuillonLightFactory;
}

// Laying down at the newer level bypasses the pairs altogether. Otherwise the face tree is built
// lazily, after KeepLying has declined, so a domain that is merely kept costs no tree.
int VyrHybProjectVxOnShell::RunOperator() {
  return RunSteps([this] {
    if (context_ == POSAGE && IsAtLevel(VyrKroVersionLevel_LayDownVxOnShell_New)) return LayDown();
    const VyrDomain* present = nullptr;
    std::unique_ptr<Faces> faces;
    ProjectDomains(0, 2, [&](VyrDomain* vertices, VyrDomain* shell) {
      DumpStep(" --- Projection VxOnShell : VxVol ", vertices->GetPersistentTag(), " on Shell ",
               shell->GetPersistentTag());
      if (KeepLying(vertices, shell)) return;
      // The tree is reused while consecutive pairs name the same shell and rebuilt as soon as
      // another one comes. Project therefore sees the faces of the shell in hand.
      if (present != shell) {
        faces = std::make_unique<Faces>(GetFaces(shell));
        present = shell;
      }
      for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(vertices)) Project(vertex, *faces);
    });
  });
}

// Checks the dimensions of the chosen domains, lets the operator fill the target body, and then
// rebuilds the solution table from the report. A domain that is null passes the checks, as the
// choice of domains is optional.
void VyrHybProjectVxOnShell::LayDown() {
  if (domainToProject_ && domainToProject_->GetDimension() != 0) {
    throw VyrUnexpectedHybInput("the domain to project must be a point");
  }
  if (domainSupport_ && domainSupport_->GetDimension() != 2) throw VyrUnexpectedHybInput("the support must be a shell");
  // The operator writes straight into the report of this run. The loop after Run depends on that,
  // as it asks the same report where each vertex came from.
  VyrTopData data(GetSoftwareConfiguration(), GetReport());
  const std::unique_ptr<VyrTopLayDownVxOnShell> op(
      VyrCreateTopLayDownVxOnShell(GetFactory(), &data, bodyToProject_, support_));
  op->SetTolerance(GetTolerance());
  op->SetTargetBody(GetTargetBody());
  op->SetCoveredFaces(coveredFaces_);
  op->SetDomainToProject(domainToProject_);
  op->SetDomainSupport(domainSupport_);
  op->SetFreezeMode(0);
  op->Run();
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(GetTargetBody())) {
    VyrListPtrVyrGeometry origins;
    GetReport()->FindFirsts(vertex, origins, 1);
    // A vertex enters the table just when it has exactly two origins, read as the projected vertex
    // first and the support cell second. The lists count from 1, and the casts below rely on this
    // order.
    if (origins.Size() != 2) continue;
    auto* const source = static_cast<VyrVertex*>(origins[1]);
    StoreCell(vertex, source, static_cast<VyrCell*>(origins[2]),
              vertex->GetMathPoint().DistanceTo(source->GetMathPoint()));
  }
}

// Takes over a vertex domain unchanged when it already lies on the support, and returns true so
// that the caller skips the projection. At the level that asks for all solutions it declines at
// once, since keeping the domain would hide further images on other faces.
bool VyrHybProjectVxOnShell::KeepLying(VyrDomain* vertices, VyrDomain* shell) {
  if (IsAtLevel(VyrKroVersionLevel_Project_AllSolutions)) return false;
  if (coveredFaces_.Size()) {
    const VyrListPtrVyrVertex all = VyrCellsOf<VyrVertex>(vertices);
    // When covered faces are given they replace the test against the whole shell. One vertex lying
    // on one of them is enough to keep the domain.
    if (std::none_of(all.begin(), all.end(), [this](VyrVertex* vertex) {
          return std::any_of(coveredFaces_.begin(), coveredFaces_.end(),
                             [vertex](VyrFace* face) { return vertex->IsLyingOn(face) != 0; });
        })) {
      return false;
    }
  } else if (vertices->IsLyingOn(shell) != VyrLiesWholly) {
    return false;
  }
  DumpStep("      --- VxVol (", vertices->GetPersistentTag(), ") Is LyingOn Shell (", shell->GetPersistentTag(), ")");
  GetTargetBody()->AddDomain(vertices);
  // The level decides whether the report tells the kept domain as kept or as created. Replays at
  // an older level depend on the older wording, so both branches have to stay.
  if (IsAtLevel(VyrKroVersionLevel_Project_Journal_LyingOn3)) {
    ReportKeepOnDomain(vertices, nullptr);
  } else {
    ReportCreationOnDomain(vertices, nullptr);
  }
  return true;
}

// Of one vertex.
struct VyrHybProjectVxOnShell::Images {
  // An edge beside a gap of the shell, with the spot on it that belongs to the vertex. The place
  // also holds the distance, which is reported if the image ends up on the edge.
  struct Gap {
    VyrEdge* edge;
    VyrPlaceInGap place;
  };
  struct Image {
    VyrMathPoint at;
    VyrFace* face;
  };
  VyrMathPoint source;
  std::vector<Gap> gaps;  // above which it lies
  std::vector<Image> found;

  // Tells whether an image on a face lies beside the place where the vertex meets the gap. Two
  // images for which this holds at one gap count as the same solution.
  bool IsIn(const Gap& gap, const Image& image) const {
    return VyrIsBesidePlaceInGap(*gap.edge, gap.place, source, *image.face, image.at);
  }
};

// Collects the gaps first, because ProjectOnFace needs them to recognise doubles, then projects on
// the faces, and fills the gaps last. The gaps must come last, since a gap gets its own image just
// when no face has provided one there.
void VyrHybProjectVxOnShell::Project(VyrVertex* vertex, const Faces& faces) {
  Images images{vertex->GetMathPoint(), {}, {}};
  for (VyrEdge* const edge : faces.FindGaps(images.source, direction_.get(), GetReach())) {
    const std::optional<VyrPlaceInGap> place = VyrFindPlaceInGap(*edge, images.source, direction_.get());
    if (place && IsInReach(place->distance)) images.gaps.push_back({edge, *place});
  }
  const VyrListPtrVyrFace below = faces.Find(images.source, direction_.get(), GetReach());
  std::vector<VyrFace*> order(below.begin(), below.end());
  // Of the images over one gap the nearest one counts, in whichever order the faces come.
  if (!images.gaps.empty()) {
    // Faces are ordered by their nearest foot, before trimming by the face boundary. With nearest
    // feet at 5, 2 and none, the order becomes 2, 5, none, as a face without feet counts as
    // infinitely far. Equal distances keep the order of the tree. The projection is computed anew
    // whenever the sort asks for a key.
    std::ranges::stable_sort(order, {}, [&](const VyrFace* face) {
      const std::unique_ptr<VyrProjectionPtSur> feet = FindFeet(vertex, face);
      double nearest = VyrMathInfinite;
      for (feet->BeginningPoint(); feet->NextPoint();) nearest = std::min(nearest, feet->GetDistance());
      return nearest;
    });
  }
  for (VyrFace* const face : order) ProjectOnFace(vertex, face, images);
  for (const Images::Gap& gap : images.gaps) ProjectIntoGap(vertex, gap.edge, gap.place, images);
}

// Puts the image on the edge itself when the vertex falls into a gap that no accepted image covers
// yet. The edge, not a face, is then stored as the support cell.
void VyrHybProjectVxOnShell::ProjectIntoGap(VyrVertex* vertex, VyrEdge* edge, const VyrPlaceInGap& place,
                                            Images& images) {
  if (std::ranges::any_of(images.found, [&](const auto& image) { return images.IsIn({edge, place}, image); })) return;
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrPoint* const point = GetFactory()->CreatePointOnEdgeCurve(curve, curve, place.onEdge);
  VyrVertex* const image = MakeIsolateVertex(GetStockBody(), point);
  short status = 0;
  GetTopoOperator()->SplitVertex(support_, edge, image, point, &status);
  if (status == 1) {
    GetFactory()->Remove(image);
    return;
  }
  VyrListPtrVyrCell faces;
  edge->GetBoundedCells(support_, faces);
  // An image needs a face for later comparisons, so the first face bounded by the edge stands in.
  // Recording it keeps a neighbouring gap at the same place from getting a second image.
  images.found.push_back({curve->EvalPoint(place.onEdge), static_cast<VyrFace*>(faces[1])});
  StoreAndReport(image, vertex, edge, place.distance);
}

// Computes the feet on the surface of the face within its parameter limits. These limits may be
// wider than the face, so a foot found here can still fall outside its boundary; SplitVertex
// settles that.
std::unique_ptr<VyrProjectionPtSur> VyrHybProjectVxOnShell::FindFeet(const VyrVertex* vertex, const VyrFace* face) {
  std::unique_ptr<VyrProjectionPtSur> feet(VyrCreateProjection(
      GetFactory(), GetSoftwareConfiguration(), vertex->GetPoint(), face->GetSurface(), direction_.get()));
  VyrSurLimits limits;
  face->GetParamLimits(limits);
  feet->SetLimits(limits);
  feet->Run();
  return feet;
}

// Turns each foot in reach that is not yet known into a vertex, and keeps the vertex if the split
// against the face accepts it. A rejected foot is not recorded in the images, so it does not block
// a later face at the same place.
void VyrHybProjectVxOnShell::ProjectOnFace(VyrVertex* vertex, VyrFace* face, Images& images) {
  DumpStep("    --- Projection VxOnShell : Vertex ", vertex->GetPersistentTag(), " on Face ", face->GetPersistentTag());
  const std::unique_ptr<VyrProjectionPtSur> feet = FindFeet(vertex, face);
  if (maxDistance_) DumpStep("         --- Set Max Distance a l'operateur geo : ", *maxDistance_);
  DumpStep("         --- Nombre de Points solutions geometriques = ", feet->GetNumberOfPoints());
  feet->BeginningPoint();
  while (feet->NextPoint()) {
    if (!IsInReach(feet->GetDistance())) continue;
    const Images::Image found{feet->GetMathPoint(), face};
    // A foot is known if it coincides with an accepted image, or if both lie beside the same gap.
    // With faces at distances 2 and 5 over one gap, the sorted order brings 2 first and the foot
    // at 5 is dropped here.
    const bool isKnown = std::ranges::any_of(images.found, [&](const Images::Image& other) {
      return !GetFactory()->AreDistinct(found.at, other.at) || std::ranges::any_of(images.gaps, [&](const auto& gap) {
        return images.IsIn(gap, found) && images.IsIn(gap, other);
      });
    });
    if (isKnown) continue;
    VyrPoint* const point = feet->CreatePoint();
    DumpStep("       --- Relimitation PtOnSur ", point->GetPersistentTag(), " on Face ", face->GetPersistentTag(),
             " ---");
    VyrVertex* const image = MakeIsolateVertex(GetStockBody(), point);
    short status = 0;
    GetTopoOperator()->SplitVertex(GetTargetBody(), face, image, point, &status);
    // Status 1 means that the vertex found no place on the face. It was made in the stock body
    // beforehand and has to be removed again.
    if (status == 1) {
      GetFactory()->Remove(image);
    } else {
      images.found.push_back(found);
      StoreAndReport(image, vertex, face, feet->GetDistance());
      DumpStep("       --- Distance de Projection (", image->GetPersistentTag(), ") = ", feet->GetDistance());
    }
    DumpStep("       --- Nombre de Points solutions apres TopoTrim = ", status == 1 ? 0 : 1);
  }
}
