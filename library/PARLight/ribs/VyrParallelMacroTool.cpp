/*
 * Holds what a parallel along a guide needs while its rib is built: the distance law, the rib
 * tool, the points given for a corner and the connection operators. The law comes either from a
 * distance tool, which is borrowed, or from a plain radius, which is wrapped in a law owned here.
 * GetTool picks the matching rib tool constructor and hands this object to the tool, which later
 * comes back to it for starting points and to register operators. Points and faces are kept as
 * parallel lists, so a corner point can be looked up by its face.
 */
#include "VyrParallelMacroTool.h"

#include <algorithm>

#include "ParallelNuplets.h"
#include "VyrBody.h"
#include "VyrCompositeLaw.h"
#include "VyrConnect.h"
#include "VyrErrors.h"
#include "VyrMathConstants.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrParallelTool.h"
#include "VyrPiecewiseConstantLaw.h"
#include "VyrTopDistanceTool.h"

namespace {
constexpr int kPropagatesEverywhere = 0;

void CopyFaces(const VyrMathSetOfPointsND* points, VyrFace** faces, VyrListPtrVyrFace& copy) {
  // Drops the faces of an earlier call first, so a null points or faces argument leaves an empty
  // list.
  copy.RemoveAll();
  for (int i = 0; points && faces && i < points->GetNumberOfPoints(); ++i) copy.Append(faces[i]);
}

std::unique_ptr<VyrMathSetOfPointsND> CopyPoints(const VyrMathSetOfPointsND* points) {
  return points ? std::make_unique<VyrMathSetOfPointsND>(*points) : nullptr;
}

bool FindPoint(const VyrMathSetOfPointsND* points, const VyrListPtrVyrFace& faces, const VyrFace* face,
               double (&uv)[2]) {
  // Locate counts from 1 and gives 0 for an absent face, while GetPoint counts from 0: a face
  // found at position 3 reads point 2. On failure uv keeps its old content.
  const int position = points && face ? faces.Locate(face) : 0;
  if (!position) return false;
  std::copy_n(points->GetPoint(position - 1), 2, uv);
  return true;
}
}  // namespace

VyrParallelMacroTool::VyrParallelMacroTool(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory,
                                           VyrTopDistanceTool* distanceTool, VyrLaw** laws, VyrBody* workingBody,
                                           VyrListPtrVyrBody& supportBodies, VyrListPtrVyrDomain& supportDomains,
                                           VyrRawCollint& supportOrientations, VyrRawCollint* supportFlags, bool flag)
    : VyrTopRibMacroTool(configuration),
      distanceTool_(distanceTool),
      law_(distanceTool ? distanceTool->GetLaw() : nullptr),
      laws_(laws),
      factory_(factory),
      flag_(flag) {
  Set(workingBody, 2, &supportBodies, &supportDomains, &supportOrientations, supportFlags, nullptr);
  SetSuppPropagType(kRolling, kPropagatesEverywhere);
}

VyrParallelMacroTool::VyrParallelMacroTool(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory,
                                           double radius, int cornerOption, VyrBody* workingBody,
                                           VyrListPtrVyrBody& supportBodies, VyrListPtrVyrDomain& supportDomains,
                                           VyrRawCollint& supportOrientations, VyrRawCollint* supportFlags, bool flag)
    : VyrTopRibMacroTool(configuration), cornerOption_(cornerOption), factory_(factory), flag_(flag) {
  Set(workingBody, 2, &supportBodies, &supportDomains, &supportOrientations, supportFlags, nullptr);
  // The law has the same value at both ends of an unbounded range, so it yields the radius at
  // whatever parameter it is evaluated.
  const double range[] = {-VyrMathInfinite, VyrMathInfinite}, values[] = {radius, radius};
  cornerLaw_ = std::make_unique<VyrPiecewiseConstantLaw>(nullptr, 2, range, values);
  law_ = cornerLaw_.get();
  SetSuppPropagType(kRolling, kPropagatesEverywhere);
}

// The rib tools go before the laws and the operators that they read.
VyrParallelMacroTool::~VyrParallelMacroTool() {
  ribTools_.clear();
}

VyrTopRibTool* VyrParallelMacroTool::GetTool(VyrTopRibSupport**, int) {
  // An existing tool is cleared and reused, so at most one tool is ever stored here and a pointer
  // from an earlier call sees its content reset.
  if (ribTools_.size() == 1) {
    ribTools_.front()->Clear();
    return ribTools_.front().get();
  }
  VyrListPtrVyrBody& bodies = GetSupportBody();
  VyrListPtrVyrDomain& domains = VyrTopRibMacroTool::GetSupportDomain();
  // A distance tool takes precedence over the plain law and also decides the side; otherwise the
  // side follows from the corner option.
  auto tool = distanceTool_ ? std::make_unique<VyrParallelTool>(factory_, distanceTool_, laws_, this, GetCreationBody(),
                                                                bodies, domains, flag_)
                            : std::make_unique<VyrParallelTool>(factory_, law_, laws_, cornerOption_, this,
                                                                GetCreationBody(), bodies, domains, flag_);
  tool->SetCheckTwist(twistCheck_);
  return ribTools_.emplace_back(std::move(tool)).get();
}

// ---- Points of a corner

void VyrParallelMacroTool::SetStartingPoints(VyrMathSetOfPointsND* points, VyrFace** faces) {
  // The caller's pointer is kept only to be handed on once by TakeStartingPoints. Lookups by face
  // use the copy, which remains after that.
  givenStartingPoints_ = points;
  startingPoints_ = CopyPoints(points);
  CopyFaces(points, faces, startingFaces_);
}

void VyrParallelMacroTool::SetEndingPoints(VyrMathSetOfPointsND* points, VyrFace** faces) {
  endingPoints_ = CopyPoints(points);
  CopyFaces(points, faces, endingFaces_);
}

VyrMathSetOfPointsND* VyrParallelMacroTool::TakeStartingPoints() {
  // Reading also resets the pointer, so a second call returns null until new starting points are
  // set.
  return std::exchange(givenStartingPoints_, nullptr);
}

bool VyrParallelMacroTool::KeepsDistanceInSpace() const {
  return distanceTool_ && distanceTool_->MeasuresInSpace();
}

bool VyrParallelMacroTool::GetStartingPoint(VyrFace* face, double (&uv)[2]) const {
  return FindPoint(startingPoints_.get(), startingFaces_, face, uv);
}

bool VyrParallelMacroTool::GetEndingPoint(VyrFace* face, double (&uv)[2]) const {
  return FindPoint(endingPoints_.get(), endingFaces_, face, uv);
}

VyrFace* VyrParallelMacroTool::GetFirstStartingFace() const {
  // The face list counts from 1.
  return startingFaces_.Size() ? startingFaces_[1] : nullptr;
}

bool VyrParallelMacroTool::IsFirstEndingFace(VyrFace*& face, double (&uv)[2]) const {
  if (!endingFaces_.Size()) return false;
  // A null face is an output and receives the first ending face; a given face must be that very
  // one, or the answer is false even if it occurs later in the list.
  if (!face) face = endingFaces_[1];
  return face == endingFaces_[1] && FindPoint(endingPoints_.get(), endingFaces_, face, uv);
}

// ---- Connection operators

void VyrParallelMacroTool::RegisterTool(VyrConnect* connect) {
  // The list takes ownership, so the same pointer must not enter twice: two owners would delete it
  // twice. Null is ignored.
  const auto isSame = [&](const std::unique_ptr<VyrConnect>& other) { return other.get() == connect; };
  if (connect && std::none_of(connects_.begin(), connects_.end(), isSame)) connects_.emplace_back(connect);
}

void VyrParallelMacroTool::DeleteTool(VyrConnect* connect) {
  // Erasing the entry destroys the operator, so callers must drop their own pointer. An
  // unregistered pointer changes nothing.
  std::erase_if(connects_, [&](const std::unique_ptr<VyrConnect>& other) { return other.get() == connect; });
}
