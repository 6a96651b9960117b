/*
 * Copies a set of objects together with what they rest on and records each image by its original.
 * Add fills the list of sources or imposes ready images; Run then collects the sources' parts,
 * sorts them so that supports come first, creates the images and finally places those of the added
 * objects. The table images_ links these steps: it ends the walk at objects that already have an
 * image and lets a new image find its parts. A failure after collecting removes what the run has
 * made and clears its entries.
 */
#include "VyrCloneManager.h"

#include <unordered_set>

#include "VyrCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrMathTransformation.h"
#include "VyrObjectRegistry.h"
#include "VyrPoint.h"
#include "VyrSurface.h"

namespace {
constexpr int kTopology = 0x8000002, kPoint = 0x4000002, kMacroPoint = 0x4200003, kPCurve = 0x3700003,
              kCurve = 0x3000002, kSurface = 0x6000002;

bool IsPointOnSupport(const VyrGeometry& object) {
  return object.IsATypeOf(kPoint) && !object.IsATypeOf(kMacroPoint);
}

// Points, curves, surfaces, laws and each dimension of topology replace only their own kind.
bool IsSameKind(const VyrGeometry& a, const VyrGeometry& b) {
  for (int kind : {kTopology, kPoint, kCurve, kSurface}) {
    if (a.IsATypeOf(kind) != b.IsATypeOf(kind)) return false;
  }
  return a.GetDimension() == b.GetDimension();
}

// Finite, and nothing is pressed flat.
bool IsRegular(const VyrMathTransformation& motion) {
  // Refuses a determinant that is zero, subnormal, infinite or NaN; a negative one, as a mirror
  // has, passes.
  return std::isnormal(motion.GetMatrix().Determinant()) && std::isfinite(motion.GetVector().Norm());
}

// Newest first, and without their parts: these may be imposed images, which are the caller's.
void RemoveNewerThan(VyrGeoFactory& factory, unsigned int tag) {
  for (unsigned int newer = factory.GetRegistry().GetLastTag(); newer > tag; --newer) {
    factory.Remove(factory.FindObjectFromTag(newer), 0);
  }
}
// The walk counts on kLeft, which is zero, being the state of an object that the table does not
// know yet.
enum State : char { kLeft, kTaken, kSorted };

// Those that were taken, each after the ones that it rests on.
std::vector<VyrGeometry*> SortByRest(const std::vector<VyrGeometry*>& taken, VyrObjectTable<State>& states) {
  // Walks depth first with its own stack instead of recursion, so deep structures do not use up
  // the call stack. If an edge and its curve are both taken, entering the edge opens the curve,
  // which is put out first and the edge after it; the later start at the curve then finds it
  // sorted.
  struct Step {
    VyrGeometry* object;
    VyrListPtrVyrGeometry children;
    int next;
  };
  std::vector<VyrGeometry*> sorted;
  std::vector<Step> steps;  // the first `depth` are open
  std::size_t depth = 0;
  const auto enter = [&](VyrGeometry* object) {
    // Skips children that were not taken, and those already entered, so a shared part is put out
    // once.
    if (states.Get(object) != kTaken) return;
    states[object] = kSorted;
    // Closed steps stay in the vector so that their child lists can be used again.
    if (depth == steps.size()) steps.emplace_back();
    Step& step = steps[depth++];
    step.object = object;
    step.next = 1;
    step.children.RemoveAll();
    object->GetChildren(step.children);
  };
  for (VyrGeometry* start : taken) {
    enter(start);
    while (depth > 0) {
      Step& step = steps[depth - 1];
      if (step.next <= step.children.Size()) {
        // The index moves on before enter runs, since enter may enlarge the vector and leave the
        // reference to this step dangling; it is not used afterwards.
        enter(step.children[step.next++]);
      } else {
        sorted.push_back(step.object);
        --depth;
      }
    }
  }
  return sorted;
}

}  // namespace

VyrCloneManager::VyrCloneManager(VyrGeoFactory* target, VyrCloneManagerType, VyrSoftwareConfiguration* configuration)
    : target_(target), configuration_(configuration) {}

VyrCloneManager::~VyrCloneManager() = default;

void VyrCloneManager::Add(VyrGeometry* object, VyrGeometry* image) {
  if (!object) return;
  // Settled even when an image is given, because the test of the image's factory below needs it.
  if (!target_) target_ = object->GetFactory();
  if (!target_) throw VyrKroInputError("CloneManagerNoFactory");
  if (!image) {
    added_.emplace_back(object);
    return;
  }
  if (image->GetFactory() != target_) throw VyrKroInputError("CloneManagerImageNotInFactory");
  if (checkInAdd_) CheckImage(object, image);
  images_[object] = image;
}

// A few places of the one must lie on the other.
void VyrCloneManager::CheckImage(VyrGeometry* object, VyrGeometry* image) const {
  // Must come first: the casts below go by the type of the object and apply it to the image as
  // well. Topology is compared by kind and dimension only, not by place.
  if (!IsSameKind(*object, *image)) throw VyrKroInputError("CloneManagerImageOfAnotherKind");
  const double tolerance = object->GetTolerance().GetResolution();
  const VyrMathTransformation* const motion = GetMotion();
  const auto move = [&](const VyrMathPoint& point) { return motion ? *motion * point : point; };
  bool isThere = true;
  if (object->IsATypeOf(kPoint)) {
    const VyrMathPoint from = move(static_cast<VyrPoint*>(object)->GetMathPoint());
    isThere = from.DistanceTo(static_cast<VyrPoint*>(image)->GetMathPoint()) <= tolerance;
  } else if (object->IsATypeOf(kCurve)) {
    const auto* const from = static_cast<VyrCurve*>(object);
    VyrCrvParam middle, foot;
    middle.SetParam(0.5, from->GetLimits());
    isThere = static_cast<VyrCurve*>(image)->GetParam(move(from->EvalPoint(middle)), foot);
  } else if (object->IsATypeOf(kSurface)) {
    const auto* const from = static_cast<VyrSurface*>(object);
    const auto* const to = static_cast<VyrSurface*>(image);
    const VyrMathPoint middle = move(from->EvalPoint(from->GetDefaultParam()));
    VyrSurParam foot;
    isThere = to->GetParam(middle, foot) && middle.DistanceTo(to->EvalPoint(foot)) <= tolerance;
  }
  if (!isThere) throw VyrKroInputError("CloneManagerImageInAnotherPlace");
}

int VyrCloneManager::Run() {
  if (GetMotion() && !IsRegular(*GetMotion())) throw VyrKroInputError("CloneManagerSingularMotion");
  if (added_.empty()) return 0;
  // Taken before any image exists, so that a failure can remove exactly the objects with later
  // tags.
  const unsigned int lastTag = target_->GetRegistry().GetLastTag();
  const Objects originals = Collect();
  Objects made;
  try {
    MakeImages(originals, made);
    std::unordered_set<const VyrGeometry*> wanted;
    // The exchange empties the list for the next run, while the references it held keep the
    // originals alive through this loop.
    for (const VyrRef<VyrGeometry>& object : std::exchange(added_, {})) {
      object->PlaceImage(images_.Get(object.get()), *this);
      wanted.insert(object.get());
    }
    // A point on an edge curve also rests on curves that were replaced there since. Its image does without them.
    for (std::size_t i = made.size(); i-- > 0;) {
      // Runs from the end because supports stand before the images that rest on them: once an
      // unused owner is gone, its support can be found unused in turn. Images of added objects
      // stay in any case.
      if (made[i]->IsUsed() || wanted.contains(originals[i])) continue;
      images_[originals[i]] = nullptr;
      target_->Remove(made[i], 0);
    }
  } catch (...) {
    // Clears only the entries of this run, before their images are removed; images imposed through
    // Add keep theirs.
    for (VyrGeometry* original : originals) images_[original] = nullptr;
    RemoveNewerThan(*target_, lastTag);
    throw;
  }
  return 0;
}

bool VyrCloneManager::DragsSurface(const VyrGeometry& pcurve) const {
  // An object from another factory needs its surface copied, since the image has to rest on one in
  // the target.
  return pcurve.GetFactory() != target_;
}
bool VyrCloneManager::DragsSupport(const VyrGeometry& point) const {
  return point.GetFactory() != target_;
}

// What is to be copied, each object after those that it rests on. Objects that have an image are at the end of the
// walk.
VyrCloneManager::Objects VyrCloneManager::Collect() const {
  VyrObjectTable<State> states;
  Objects found, members;
  const auto take = [&](VyrGeometry* object) {
    if (!object || images_.Get(object) || states.Get(object) != kLeft) return;
    object->MakeWhole();
    states[object] = kTaken;
    found.push_back(object);
  };
  for (const VyrRef<VyrGeometry>& object : added_) take(object.get());
  VyrListPtrVyrGeometry children;
  // Goes by index because take appends to the list while it is being walked; the loop ends when no
  // new parts turn up.
  for (std::size_t i = 0; i < found.size(); ++i) {
    const VyrGeometry& object = *found[i];
    const bool isMacroPoint = object.IsATypeOf(kMacroPoint);
    // Where this holds, the children are not taken for this object's sake, though another owner
    // may still bring them in.
    const bool stops =
        object.IsATypeOf(kPCurve) ? !DragsSurface(object) : IsPointOnSupport(object) && !DragsSupport(object);
    children.RemoveAll();
    object.GetChildren(children);
    for (VyrGeometry* child : children) {
      if (isMacroPoint && IsPointOnSupport(*child) && !DragsSupport(*child)) {
        // Put off until the walk is over, as only then is it known whether the support is copied
        // for some other reason.
        members.push_back(child);
      } else if (!stops) {
        take(child);
      }
    }
  }
  // Points of a vertex come along with their curves and surfaces. That is their first child: the others are curves in
  // an edge curve, which edge curves may share.
  for (VyrGeometry* member : members) {
    children.RemoveAll();
    member->GetChildren(children);
    const VyrGeometry* const support = children[1];
    // Takes the point if it has no support or its support has an image or is being copied;
    // otherwise it is left out.
    if (!support || images_.Get(support) || states.Get(support) != kLeft) take(member);
  }

  return SortByRest(found, states);
}

void VyrCloneManager::MakeImages(const Objects& originals, Objects& made) {
  for (VyrGeometry* original : originals) {
    VyrGeometry* const image = original->CreateImage(*this);
    if (!image) throw VyrKroInternalError("CloneManagerNoImage");
    // Keeps made in step with originals, since Run pairs the two by index.
    made.push_back(image);
    // Entered at once, so that later images, which may rest on this one, find it through GetPart.
    images_[original] = image;
  }
}

VyrGeometry* VyrCloneManager::FindPart(VyrGeometry* part) const {
  VyrGeometry* const image = images_.Get(part);
  // A null part gives null without asking GetUncopied, which is only for real parts that have no
  // image.
  return image || !part ? image : GetUncopied(part);
}

VyrGeometry* VyrCloneManager::ReadImage(const VyrGeometry* object) const {
  return images_.Get(object);
}

void VyrCloneManager::WriteReport(VyrGeometry* cell, VyrKroJournalList* journal, int type, int) const {
  VyrGeometry* const image = ReadImage(cell);
  if (journal && image) journal->Report(type, {cell}, {image});
}
