/*
 * Paints geometry in the model for debugging, can stop there at a breakpoint, and can put the old
 * colours back afterwards. Show does the work: it may swap the element for a copy that goes into
 * the caller's list, notes the old colours, paints, and for an edge can add its vertices and an
 * arrow point. What has to be undone gathers in lists that outlive the call, so several calls can
 * remember and a later one undoes them together. Colours and body given to one call also stay for
 * the next, while the other settings hold for that call alone.
 */
#include "VyrShowGeometry.h"

#include "RibDebugDisplay.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCloneManager.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroDebug.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

namespace {
VyrGeoFactory& GetFactoryOf(const VyrBody* body) {
  if (!body) throw QuillonInternalError(QuillonFault::NoLink);
  return *body->GetFactory();
}

// Null for what cannot be copied.
VyrGeometry* Copy(VyrGeoFactory& factory, VyrGeometry* geometry) {
  // A VyrError ends here and Show then paints the original instead; exceptions of other types pass
  // through.
  try {
    VyrCloneManager copies(&factory);
    copies.Add(geometry);
    copies.Run();
    return copies.ReadImage(geometry);
  } catch (const VyrError&) {
    return nullptr;
  }
}

// Puts a new value into a setting and the old one back at the end.
template <class T>
class Setting {
public:
  // The old value is kept even when no new one is given, since the destructor writes it back in
  // either case.
  Setting(T& setting, T value, bool isGiven) : setting_(setting), old_(setting) {
    if (isGiven) setting_ = value;
  }
  ~Setting() { setting_ = old_; }

private:
  T& setting_;
  const T old_;
};
}  // namespace

VyrShowGeometry::VyrShowGeometry(VyrGeometry* geometry, VyrListPtrVyrGeometry* shown, int red, int green, int blue,
                                 int breakPoint, const char* name, const char* label, VyrKroActivateDebug* debug,
                                 int undoMode, int vertexMode, int arrowMode, VyrBody* body, int)
    : red_(red),
      green_(green),
      blue_(blue),
      breakPoint_(breakPoint),
      name_(name),
      label_(label),
      debug_(debug),
      undoMode_(undoMode),
      vertexMode_(vertexMode),
      arrowMode_(arrowMode),
      body_(body) {
  if (breakPoint == 1 && !debug_) VyrShowGeometry::CreateBreakPointManager();
  if (geometry) VyrShowGeometry::Show(geometry, shown);
}

// No undo happens here: what calls with kRememberForUndo left in the lists waits for a later Show
// with kUndoAfterShow.
VyrShowGeometry::~VyrShowGeometry() = default;

void VyrShowGeometry::Show(VyrGeometry* geometry, VyrListPtrVyrGeometry* shown, int red, int green, int blue,
                           int breakPoint, const char* label, int undoMode, int vertexMode, int arrowMode,
                           VyrBody* body, int cellMode) {
  if (VyrIsMissing({geometry})) return;
  if (body) body_ = body;
  // A body is needed even when no copy is asked for: without one from this call, an earlier call
  // or the constructor, this throws before anything is painted.
  VyrGeoFactory& factory = GetFactoryOf(body_);
  VyrGeometry* element = shown ? Copy(factory, geometry) : nullptr;
  element ? shown->Append(element) : static_cast<void>(element = geometry);
  SetColors(red, green, blue);
  // Here -1, or a null label, keeps the current setting. The objects need names, as an unnamed one
  // would restore the old value at the end of its own statement.
  const Setting breakSetting(breakPoint_, breakPoint, breakPoint != -1);
  const Setting undoSetting(undoMode_, undoMode, undoMode != -1);
  const Setting vertexSetting(vertexMode_, vertexMode, vertexMode != -1);
  const Setting arrowSetting(arrowMode_, arrowMode, arrowMode != -1);
  const Setting labelSetting(label_, label, label != nullptr);
  if (breakPoint_ == 1 && !debug_) CreateBreakPointManager();

  auto* const edge = VyrAs<VyrEdge>(element);
  // With the curve in place of the edge, the later test for the edge fails, so neither vertices
  // nor arrow are shown.
  if (cellMode == 1 && edge) element = edge->GetCurve();
  int oldRed = 0, oldGreen = 0, oldBlue = 0;
  // Must come before Colorize, which overwrites the colours that an undo needs.
  GetColors(element, oldRed, oldGreen, oldBlue);
  const int toUndo = Colorize(element, red_, green_, blue_);
  if (undoMode_ == kUndoAfterShow || undoMode_ == kRememberForUndo) {
    if (toUndo == 1) AddGeometryToUnColor(element, oldRed, oldGreen, oldBlue);
    if (toUndo == 2) AddGeometryToRemove(element);
  }
  if (edge && element == edge) {
    const auto showVertex = [&](VyrVertex* vertex) {
      // Breakpoint 0 and kRememberForUndo keep the inner call from stopping or undoing; both are
      // left to the outer call.
      if (vertex) Show(vertex, shown, red, green, blue, 0, nullptr, kRememberForUndo);
    };
    VyrVertex *start = nullptr, *end = nullptr;
    edge->GetVertices(start, end);
    if (vertexMode_ == 1 || vertexMode_ == 3) showVertex(start);
    if (vertexMode_ == 2 || vertexMode_ == 3) showVertex(end);
    if (arrowMode_ == 1) CreateArrowPoint(edge, start, end);
  }
  if (breakPoint_ == 1) VyrKroActivateDebug::CheckPoint(label_ ? label_ : "Show Geometry");
  if (undoMode_ != kUndoAfterShow) return;
  // Backwards, so that something painted twice, say from grey to red to blue, goes first to red
  // and then to grey.
  for (int i = coloured_.Size(); i >= 1; --i) {
    VyrGeometry* one = coloured_[i];
    Colorize(one, oldReds_[i], oldGreens_[i], oldBlues_[i]);
  }
  coloured_.RemoveAll();
  for (VyrRawCollint* colours : {&oldReds_, &oldGreens_, &oldBlues_}) colours->RemoveAll();
  RemoveGeometries();
}

void VyrShowGeometry::SetColors(int red, int green, int blue) {
  // A negative component keeps its value: (255, -1, -1) changes red alone.
  if (red >= 0) red_ = red;
  if (green >= 0) green_ = green;
  if (blue >= 0) blue_ = blue;
}

void VyrShowGeometry::GetColors(VyrGeometry* geometry, int& red, int& green, int& blue) {
  VyrKroDebug::GetColor(geometry, red, green, blue);
}

void VyrShowGeometry::AddGeometryToRemove(VyrGeometry* geometry) {
  toRemove_.Append(geometry);
}

void VyrShowGeometry::AddGeometryToUnColor(VyrGeometry* geometry, int red, int green, int blue) {
  // The four lists share one index, so they must grow and be emptied together.
  coloured_.Append(geometry);
  oldReds_.Append(red);
  oldGreens_.Append(green);
  oldBlues_.Append(blue);
}

int VyrShowGeometry::Colorize(VyrGeometry*& geometry, int red, int green, int blue) {
  if (!geometry || (!VyrAs<VyrCell>(geometry) && !VyrAs<VyrPoint>(geometry) && !VyrAs<VyrCurve>(geometry) &&
                    !VyrAs<VyrSurface>(geometry))) {
    return 0;
  }
  ShowGeometry(geometry, red, green, blue);
  return 1;
}

void VyrShowGeometry::CreateArrowPoint(VyrEdge* edge, VyrVertex* start, VyrVertex* end) {
  VyrCrvParam from, to, at;
  if (!edge || !start || !end || !start->GetParamOnEdge(edge, from, 1) || !end->GetParamOnEdge(edge, to, -1)) return;
  // The ratio 0.9 puts the point off the middle, so that it can tell the direction of the edge.
  at.SetParam(0.9, from, to);
  VyrPoint* const arrow = GetFactoryOf(body_).CreatePointOnCurve(edge->GetCurve(), at);
  ShowGeometry(arrow, red_, green_, blue_);
  AddGeometryToRemove(arrow);
}

void VyrShowGeometry::RemoveGeometries() {
  for (VyrGeometry* geometry : toRemove_) GetFactoryOf(body_).Remove(geometry);
  toRemove_.RemoveAll();
}

void VyrShowGeometry::CreateBreakPointManager() {
  // debug_ may point to the caller's manager or to this one; only this one is owned and ends with
  // the object.
  ownDebug_ = std::make_unique<VyrKroActivateDebug>(name_ ? name_ : "VyrTopRibDbg");
  debug_ = ownDebug_.get();
}
