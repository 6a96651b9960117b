/*
 * Draws temporary geometry in the debug viewer and writes text dumps, so that ribs, their tracks
 * and the cutting of faces can be inspected during a run. The rib displays walk the nuplets and
 * end in the edge display, which builds points, a trimmed copy of the curve, a cone and small
 * segments, colours them and hands them on. The break mode, remove mode and list arguments decide
 * together whether the new shapes are deleted after a check point or passed to the caller, who
 * then has to clear them. The dumps and checks write to the common output stream, and the shell
 * check compares how the two faces beside an edge see its cutting.
 */
#include "RibDebugDisplay.h"

#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrCellsOf.h"
#include "VyrCloneManager.h"
#include "VyrCurveTools.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrKroDebug.h"
#include "VyrKroOutput.h"
#include "VyrLine.h"
#include "VyrLoop.h"
#include "VyrMacroPoint.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopTools.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {
using Colour = VyrTopDbgAttribut;

// An explicit attribute wins over the code. Codes 1 to 6 index the table from one, so 3 gives {15,
// 15, 12}; any other code, such as 0 or -1, gives {0, 8, 11}.
Colour GetColour(int code, const VyrTopDbgAttribut* attribute) {
  constexpr Colour kColours[] = {{3, 0, 3}, {0, 15, 12}, {15, 15, 12}, {15, 0, 15}, {0, 13, 5}, {15, 15, 15}};
  if (attribute) return *attribute;
  return code >= 1 && code <= 6 ? kColours[code - 1] : Colour{0, 8, 11};
}

void Show(VyrGeometry* geometry, const Colour& colour) {
  ShowGeometry(geometry, colour.red, colour.green, colour.blue);
}

// Debug display never ends a run.
template <class Step>
void DropErrors(Step step) {
  // Only VyrError is swallowed. Any other exception still reaches the caller, and what the step
  // did before the throw stays done.
  try {
    step();
  } catch (const VyrError&) {
  }
}

// New debug geometries: they stay with the caller's list, or go after the check point.
class Shapes {
public:
  explicit Shapes(VyrGeoFactory& factory) : factory_(factory) {}
  template <class T>
  T* Add(T* made) {
    // A null result is passed back but not listed, so callers can wrap a creation call without
    // testing it first.
    if (made) made_.Append(made);
    return made;
  }
  // The list is handed out by reference so that factory calls which fill a list can append to it
  // directly.
  VyrListPtrVyrGeometry& Get() { return made_; }
  void AddSegment(const VyrMathPoint& from, const VyrMathVector& way) {
    // A vector no longer than the resolution gives no line, which also covers directions that
    // cancel out to zero.
    if (way.Norm() > factory_.GetResolution()) Add(factory_.CreateLine(from, from + way));
  }
  // Must come last, once the shapes are shown. With both modes at 1 the shapes are deleted after
  // the check point and the list receives nothing. In every other case they survive and go to the
  // list if there is one, so a remove mode of 1 has no effect without a break mode of 1.
  void Finish(int breakMode, int removeMode, const char* checkPoint, VyrListPtrVyrGeometry* list) {
    if (breakMode == 1) VyrKroActivateDebug::CheckPoint(checkPoint);
    if (breakMode == 1 && removeMode == 1) return ClearDebugGeometry(made_);
    if (list) list->Append(made_);
  }

private:
  VyrGeoFactory& factory_;
  VyrListPtrVyrGeometry made_;
};

// Common body of the two ShowLimits overloads. The member pointer selects the factory call that
// turns the limits into shapes, and the support type follows from it.
template <class Support, class Limits>
void ShowBounds(VyrGeoFactory* factory, Support* support, const Limits& limits,
                void (VyrGeoFactory::*create)(Support*, const Limits&, VyrListPtrVyrGeometry&), int breakMode,
                int removeMode, const Colour& colour, VyrListPtrVyrGeometry* list) {
  if (!factory || !support) return;
  DropErrors([&] {
    Shapes shapes(*factory);
    (factory->*create)(support, limits, shapes.Get());
    for (VyrGeometry* shape : shapes.Get()) Show(shape, colour);
    shapes.Finish(breakMode, removeMode, "Limits", list);
  });
}
}  // namespace

void ShowGeometry(VyrGeometry* geometry, int red, int green, int blue) {
  // Null is accepted here, so callers can pass on the result of a creation or a lookup untested.
  if (!geometry) return;
  VyrKroDebug::PutColor(geometry, red, green, blue);
  VyrKroDebug::Show(geometry, VyrKroDebug::kShown);
}

// Each geometry is removed through its own factory, so one list may mix shapes of several
// factories. The list is emptied afterwards because its pointers no longer refer to live objects.
void ClearDebugGeometry(VyrListPtrVyrGeometry& list) {
  for (VyrGeometry* geometry : list) {
    if (geometry && geometry->GetFactory()) geometry->GetFactory()->Remove(geometry);
  }
  list.RemoveAll();
}

void ShowLimits(VyrGeoFactory* factory, VyrCurve* curve, const VyrCrvLimits& limits, int breakMode, int removeMode,
                int code, const char*, VyrListPtrVyrGeometry* list, VyrTopDbgAttribut* attribute) {
  ShowBounds(factory, curve, limits, &VyrGeoFactory::CreateBoundingOnCurve, breakMode, removeMode,
             GetColour(code, attribute), list);
}

void ShowLimits(VyrGeoFactory* factory, VyrSurface* surface, const VyrSurLimits& limits, int breakMode, int removeMode,
                int code, const char*, VyrListPtrVyrGeometry* list, VyrTopDbgAttribut* attribute) {
  ShowBounds(factory, surface, limits, &VyrGeoFactory::CreateBoundingOnSurf, breakMode, removeMode,
             GetColour(code, attribute), list);
}

// The point and the line are not collected anywhere, so they stay in the factory after the call.
// Errors are not caught here either.
void ShowNormal(VyrGeoFactory* factory, VyrSurface* surface, const VyrSurParam& parameter, int length, int red,
                int green, int blue) {
  if (!factory || !surface) return;
  VyrMathVector normal(1, 0, 0);
  surface->EvalNormal(parameter, normal);
  const VyrMathPoint point = surface->EvalPoint(parameter);
  ShowGeometry(factory->CreatePointOnSurface(surface, parameter), red, green, blue);
  // The factor never drops below 1 and grows with a coarse resolution, which keeps the line longer
  // than the resolution for any length of at least 1. With length 10 and resolution 0.001 the size
  // is 10; with resolution 2 it is 22.
  const double size = length * std::max(1.0, 1.1 * factory->GetResolution());
  ShowGeometry(factory->CreateLine(point, point + normal * size), red, green, blue);
}

void ShowVertexOnEdge(VyrGeoFactory* factory, VyrVertex* vertex, VyrEdge* edge, int, int, int code,
                      VyrListPtrVyrGeometry* list, VyrTopDbgAttribut* attribute) {
  if (!factory || !edge) {
    VyrKroOutput::GetOut() << "ShowVertexOnEdge : GeoFactory ou Edge = NULL !!!!!!\n";
    return;
  }
  VyrCrvParam at;
  // A missing vertex, or one without a parameter on this edge, is passed over without a message,
  // unlike a missing factory or edge.
  if (!vertex || !vertex->GetParamOnEdge(edge, at)) return;
  VyrGeometry* const point = factory->CreatePointOnCurve(edge->GetCurve(), at);
  if (list) list->Append(point);
  // With a list, the whole list is shown again in the current colour, including what earlier calls
  // put there. Without one, only the new point is shown.
  for (VyrGeometry* one : list ? *list : VyrListPtrVyrGeometry{point}) Show(one, GetColour(code, attribute));
}

// ---- Edges on faces

namespace {
// The part of an edge between two vertices, as it runs on a face or in space.
struct Stretch {
  // The three parameters below belong to this curve, so curve and parameters must be changed
  // together.
  VyrCurve* curve;
  VyrCrvParam start, end, middle;
};

// Returns false, with the stretch only partly filled, when either vertex has no parameter on the
// edge. Callers must not read the stretch in that case.
bool ReadStretch(VyrSoftwareConfiguration* configuration, VyrEdge& edge, VyrFace* face, VyrVertex& start,
                 VyrVertex& end, double ratio, Stretch& stretch) {
  if (!start.GetParamOnEdge(&edge, stretch.start, 1) || !end.GetParamOnEdge(&edge, stretch.end, -1)) return false;
  short orientation = 1;
  VyrPCurve* const pcurve = face ? TopologicalBasic::GetGeometryOn(configuration, &edge, face, orientation) : nullptr;
  // The vertices give parameters on the edge curve, so they are converted before the curve on the
  // face can be used. Without a face, or when the edge curve does not contain that curve, the edge
  // curve and its own parameters are kept.
  if (pcurve && edge.GetCurve()->IsContaining(pcurve)) {
    stretch.start = edge.GetCurve()->ConvertParam(stretch.start, pcurve);
    stretch.end = edge.GetCurve()->ConvertParam(stretch.end, pcurve);
    stretch.curve = pcurve;
  } else {
    stretch.curve = edge.GetCurve();
  }
  // Interpolated after the conversion, so that the middle lies on the curve that was finally
  // chosen.
  stretch.middle.SetParam(ratio, stretch.start, stretch.end);
  return true;
}

// Works on a clone because the limits are changed, and the model's own curve must keep its extent.
// Returns null if the clone manager gives no curve.
VyrCurve* CopyPart(VyrGeoFactory& factory, const Stretch& stretch) {
  VyrCloneManager copies(&factory, 10);
  copies.Add(stretch.curve);
  copies.Run();
  auto* const copy = VyrAs<VyrCurve>(copies.ReadImage(stretch.curve));
  if (!copy) return nullptr;
  const double start = stretch.start.GetParam(), end = stretch.end.GetParam();
  // The stretch may run against the curve, while limits are given from low to high: a start of 8
  // and an end of 2 become the limits 2 and 8.
  copy->SetLimits({VyrCrvParam(std::min(start, end), copy), VyrCrvParam(std::max(start, end), copy), 1});
  return copy;
}

double GetConeSize(double length, double resolution) {
  double size = std::max(length / 20, 250 * resolution);
  if (length > 0) size = std::min(size, length / 1.5);
  return std::max(size, 10 * resolution);
}

// The colour tells whether the edge has one possible support for this face or several. Finding no
// support at all gives the same colour as several candidates.
Colour GetColourOfEdge(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, VyrEdge* edge, VyrFace* face) {
  VyrTopData data(configuration);
  VyrTopologicalOperator op(factory, &data);
  int candidates = 0;
  const bool isAlone = op.GetCellSupport(edge, face, &candidates) && candidates < 2;
  return isAlone ? Colour{0, 8, 11} : Colour{8, 0, 11};
}
}  // namespace

void ShowEdgeOnFace(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, VyrEdge* edge, VyrFace* face,
                    int breakMode, int removeMode, int code, VyrVertex* start, VyrVertex* end,
                    VyrListPtrVyrGeometry* list, VyrTopDbgAttribut* attribute, int solutionType, const char* label,
                    short orientation, short side) {
  if (!configuration || !factory || !edge) return;
  DropErrors([&] {
    VyrVertex *ownStart = nullptr, *ownEnd = nullptr;
    edge->GetVertices(ownStart, ownEnd);
    // The given ends count only as a pair; if one of them is null, the edge's own vertices replace
    // both.
    const bool hasGivenEnds = start && end;
    VyrVertex* const from = hasGivenEnds ? start : ownStart;
    VyrVertex* const to = hasGivenEnds ? end : ownEnd;
    Stretch stretch;
    // Code 1 puts the cone half way and other codes at 0.3, so the cones of two displays of the
    // same edge do not coincide when just one of them uses code 1.
    if (!from || !to || !ReadStretch(configuration, *edge, face, *from, *to, code == 1 ? 0.5 : 0.3, stretch)) return;

    Shapes shapes(*factory);
    VyrGeometry* const startPoint = shapes.Add(factory->CreatePointOnCurve(stretch.curve, stretch.start));
    VyrGeometry* const endPoint = shapes.Add(factory->CreatePointOnCurve(stretch.curve, stretch.end));
    VyrGeometry* const part = shapes.Add(CopyPart(*factory, stretch));
    VyrGeometry* const middlePoint = shapes.Add(factory->CreatePointOnCurve(stretch.curve, stretch.middle));
    // Negative when the curve parameter falls from start to end. The cone and the segments use it
    // to follow the way from the start vertex to the end vertex, not the sense of the curve.
    const int sign = stretch.start <= stretch.end ? 1 : -1;
    VyrMathVector tangent = stretch.curve->EvalFirstDerivative(stretch.middle);
    // An estimate: parameter span times speed at the middle point, so a span of 2 with a
    // derivative of norm 5 gives 10. It needs the raw derivative and must therefore stay before
    // TangentToCurve, which is given the same vector.
    const double length = std::abs(stretch.end.GetParam() - stretch.start.GetParam()) * tangent.Norm();
    const double size = GetConeSize(length, factory->GetResolution());
    VyrGeometry* const cone = shapes.Add(factory->CreateBoundingCone(stretch.curve, stretch.middle, size, sign));
    TangentToCurve(stretch.curve, stretch.middle, tangent, true);
    // The foot of the segments lies one cone size behind the middle as seen in the direction of
    // travel, hence the minus sign in front of the sign.
    const VyrMathPoint base = stretch.curve->EvalPoint(stretch.middle) + tangent * (-sign * size);
    // This default stays in use when there is no face or the curve is not a curve on a surface.
    // The normal segment is then left out, but the side segment below is still tried with this
    // direction.
    VyrMathVector normal(1, 0, 0);
    auto* const pcurve = VyrAs<VyrPCurve>(stretch.curve);
    if (face && pcurve) {
      face->EvalNormal(pcurve->EvalSurParam(stretch.middle), normal);
      shapes.AddSegment(base, normal * (size * 0.3 * orientation));
    }
    // Points across the edge, in the surface when the face normal was read. A side of 0, or a
    // normal parallel to the tangent, gives a null vector and AddSegment draws nothing.
    shapes.AddSegment(base, (normal ^ tangent) * (size * 0.15 * side * sign));

    // Without an attribute or a code from 1 to 6 the colour depends on the edge's support, which
    // costs a topological operator for each edge shown.
    const bool isNamed = attribute || (code >= 1 && code <= 6);
    const Colour colour = isNamed ? GetColour(code, attribute) : GetColourOfEdge(configuration, factory, edge, face);
    if (label) VyrKroDebugUI::AddText((std::string(label) + " ").c_str(), part, base, "FIL", 0);
    for (VyrGeometry* shape : shapes.Get()) Show(shape, colour);
    const auto isForeign = [&](const VyrVertex* vertex) { return vertex != ownStart && vertex != ownEnd; };
    // These calls come after the general colouring because they override it. The end points turn
    // blue when the edge's own ends are used, or when a given vertex is not one of them; given
    // ends that match the edge's own keep the edge colour.
    if (!hasGivenEnds || isForeign(start)) Show(startPoint, {0, 0, 15});
    if (!hasGivenEnds || isForeign(end)) Show(endPoint, {0, 0, 15});
    // Exact values are compared, not bits, so a solution type that combines several flags leaves
    // the marks in the edge colour.
    for (VyrGeometry* mark : {middlePoint, cone}) {
      if (solutionType == 1) Show(mark, {0, 15, 0});
      if (solutionType == 2) Show(mark, {15, 0, 0});
      if (solutionType == 4) Show(mark, {15, 15, 0});
    }
    shapes.Finish(breakMode, removeMode, "Edge & Vertices", list);
  });
}

// ---- Nuplets and ribs

void ShowNuplet(VyrGeoFactory* factory, VyrTopRibNuplet* nuplet, int support, int breakMode, int removeMode, int code,
                const char* label, VyrListPtrVyrGeometry* list, VyrTopDbgAttribut* attribute) {
  if (!nuplet) return;
  const VyrTopRibSupport* const on = nuplet->GetSupp(support);
  // A track that is not an edge, or one without both end vertices, ends the display without a
  // message.
  auto* const track = VyrAs<VyrEdge>(nuplet->GetTrack(support));
  VyrVertex* const start = nuplet->GetEndVertex(-1, support);
  VyrVertex* const end = nuplet->GetEndVertex(1, support);
  if (!track || !start || !end) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  // The checks only write messages; the track is drawn even if a vertex fails or both ends are the
  // same vertex.
  if (!RibDbgCheckIsOK(start)) out << "pb pour svx = " << start->GetPersistentTag() << "\n";
  if (!RibDbgCheckIsOK(end)) out << "pb pour evx = " << end->GetPersistentTag() << "\n";
  if (start == end) {
    out << "pb pour edge: " << track->GetPersistentTag()
        << " : vertex deb et fin egaux a :" << start->GetPersistentTag() << "\n";
  }

  VyrTopRibMacroTool* const macroTool = nuplet->GetMacroTool();
  // Declared outside the block because attribute may point to it until the call at the end of the
  // method.
  Colour ofDepth;
  if (!attribute && code == 1 && macroTool->GetCurrentRibDepthLevel() >= 1) {
    const int depth = macroTool->GetCurrentRibDepthLevel();
    ofDepth = depth == 1 ? Colour{13, 0, 15} : depth == 2 ? Colour{15, 15, 0} : Colour{0, 15, 0};
    attribute = &ofDepth;
  }
  int solutionType = on->GetSolType();
  // For a single track the type comes from the nuplet and may carry several flags. It is reduced
  // to the outside flag when that is set, because ShowEdgeOnFace compares whole values.
  if (nuplet->IsSingleTrack()) {
    solutionType = nuplet->GetSolType(0, nullptr);
    if (solutionType & VyrTopRibSupport::kOutside) solutionType = VyrTopRibSupport::kOutside;
  }
  const auto orientation = static_cast<short>(on->GetOrientation());
  // ShowEdgeOnFace crosses the tangent with the face normal as it is, without the orientation, so
  // the orientation is multiplied in here. A side of 1 on a support of orientation -1 becomes -1.
  const auto side = static_cast<short>(macroTool->GetSideToKeep(support) * orientation);
  ShowEdgeOnFace(macroTool->GetSoftwareConfiguration(), factory, track, VyrAs<VyrFace>(on->GetSuppCell()), breakMode,
                 removeMode, code, start, end, list, attribute, solutionType, label, orientation, side);
}

void ShowNupletReport(VyrGeoFactory* factory, VyrTopRibNuplet* nuplet, VyrListPtrVyrGeometry* list) {
  // With fewer than two tracks there is nothing to match against the reference.
  if (!factory || !nuplet || nuplet->GetDimension() < 2) return;
  constexpr int kPlaces = 16;
  VyrTopRibGeoNuplet* const geoNuplet = nuplet->GetGeoNuplet();
  // The geometric nuplet counts supports from zero and the nuplet from one, which explains the
  // offsets by 1 in the calls below.
  const int reference = geoNuplet->GetSuppReference() + 1;
  VyrCrvParam start, end;
  if (!nuplet->GetEndParam(-1, reference, start) || !nuplet->GetEndParam(1, reference, end)) return;
  for (int k = 0; k < kPlaces; ++k) {
    // The colour shifts from green to red along the track: red is 0 at the first place, 7 at k = 8
    // and 14 at the last, with green making up the rest to 15.
    const int red = 15 * k / kPlaces;
    VyrCrvParam at;
    // Dividing by 15 for 16 places makes the first ratio 0 and the last 1, so both ends of the
    // track are included.
    at.SetParam(k / (kPlaces - 1.0), start, end);
    // An error on the reference track costs this place only. The inner block narrows it further:
    // an error on one of the other tracks leaves the remaining tracks of the same place untouched.
    try {
      VyrMathPoint point;
      nuplet->EvalOnNuplet(reference, at, &point, nullptr, nullptr, nullptr, nullptr);
      for (int i = 1; i <= nuplet->GetDimension(); ++i) {
        if (i == reference) continue;
        try {
          VyrCrvParam there;
          VyrMathPoint match;
          geoNuplet->GetPointOnTrack(reference - 1, at, i - 1, there);
          nuplet->EvalOnNuplet(i, there, &match, nullptr, nullptr, nullptr, nullptr);
          // Points that coincide within the factory's precision give no line.
          if (!factory->AreDistinct(point, match)) continue;
          VyrGeometry* const line = factory->CreateLine(point, match);
          if (list) list->Append(line);
          ShowGeometry(line, red, 15 - red, 0);
        } catch (const VyrError&) {
          VyrKroOutput::GetOut() << "ShowNupletReport : Erreur de report\n";
        }
      }
    } catch (const VyrError&) {
      VyrKroOutput::GetOut() << "ShowNupletReport : Erreur d'evaluation sur trace\n";
    }
  }
}

void ShowRibbon(VyrGeoFactory* factory, VyrTopRib* rib, int support, int breakMode, int removeMode, int code,
                VyrListPtrVyrGeometry* list, VyrTopDbgAttribut* attribute) {
  // An empty rib is left before its start and end indices are read.
  if (!rib || !rib->GetSize()) return;
  for (int i = rib->GetStartOfRib(); i <= rib->GetEndOfRib(); ++i) {
    VyrTopRibNuplet* const nuplet = rib->GetNuplet(i);
    const VyrCell* const track = nuplet->GetTrack(support);
    // Gives labels such as "r7 n2 t42" for rib 7, nuplet 2 and track 42, with t0 when the nuplet
    // has no track on this support.
    const std::string label = "r" + std::to_string(rib->GetTag()) + " n" + std::to_string(i) + " t" +
                              std::to_string(track ? track->GetPersistentTag() : 0);
    ShowNuplet(factory, nuplet, support, breakMode, removeMode, code, label.c_str(), list, attribute);
  }
}

void ShowRibbon(VyrKroActivateDebug& debug, VyrTopRib& rib, int support, VyrTopDbgAttribut* attribute) {
  VyrListPtrVyrGeometry shown;
  // Break mode 0 keeps each nuplet from stopping or deleting its own shapes. They gather in the
  // list, so the whole rib is visible at a single check point and is cleared after it.
  ShowRibbon(rib.GetFactory(), &rib, support, 0, 3, -1, &shown, attribute);
  debug.CheckPoint("Ribs to intersect");
  ClearDebugGeometry(shown);
}

void ShowRibbonEndGeometry(int direction, VyrTopRib* rib, VyrKroActivateDebug* debug) {
  if (!debug) debug = GetTopRibDebug(19);
  if (!debug || !rib || VyrIsMissing({rib->GetMacroTool()})) return;
  VyrListPtrVyrGeometry shown;
  ShowRibbon(rib->GetMacroTool()->GetCreationBody()->GetFactory(), rib, 1, -1, -1, -1, &shown, nullptr);
  // The end vertex turns white if the rib has to go on in this direction and black if it has
  // ended. It belongs to the model and is not in the list, so clearing the list leaves it in place
  // with its new colour.
  const bool goesOn = rib->HasToPropag(direction);
  const int shade = goesOn ? 15 : 0;
  ShowGeometry(rib->GetEndNuplet(direction)->GetEndVertex(direction, 1), shade, shade, shade);
  debug->CheckPoint(goesOn ? "CheckIfEnded KO" : "CheckIfEnded OK");
  ClearDebugGeometry(shown);
}

// ---- Dumps

void DumpFamily(VyrIKroObject* object, VyrKroOutput& out, int depth) {
  if (!object) return;
  out << "Dump starts for tag=" << object->GetPersistentTag() << "\n";
  VyrKroDebug::Dump(object, out);
  out << "Dumping childs of tag=" << object->GetPersistentTag() << "\n";
  VyrListPtrVyrGeometry children;
  object->GetChildren(children, 16);
  for (VyrGeometry* child : children) {
    // Depth counts the generations below the object that are dumped in full. Depth 0 dumps the
    // object and lists its children by type and tag; depth 1 dumps the children too and lists the
    // grandchildren.
    if (depth >= 1) {
      DumpFamily(child, out, depth - 1);
    } else if (child) {
      out << child->GetTypeName() << " " << child->GetPersistentTag() << "\n";
    }
  }
  out << "Dump ends   for tag=" << object->GetPersistentTag() << "\n";
}

void DumpTracks(VyrTopRib& rib, VyrDumpAsBodies& dumper, VyrUnicodeString name, int support, int first, int last) {
  // Zero stands for the rib's own bound, so a call cannot name nuplet 0 as an explicit limit.
  if (!first) first = rib.GetStartOfRib();
  if (!last) last = rib.GetEndOfRib();
  VyrListPtrVyrCell tracks;
  for (int i = first; i <= last; ++i) {
    const VyrTopRibNuplet* const nuplet = rib.GetNuplet(i);
    for (int k = 1; k <= nuplet->GetDimension(); ++k) {
      // Support 0 takes all tracks: three nuplets of dimension 2 then give six cells, and support
      // 2 gives three.
      if (!support || k == support) tracks.Append(nuplet->GetTrack(k));
    }
  }
  dumper.Save(tracks, name);
}

namespace {
// One level of the cutting tree: the cells that cut the border as seen from the face, each
// followed by the operator's own dump of it.
void DumpCuttingOf(VyrTopologicalOperator& op, VyrFace* face, VyrCell* border, const char* title) {
  VyrListPtrVyrCell cutting;
  op.DumpCutting(face, border, cutting);
  for (VyrCell* cell : cutting) {
    VyrKroOutput::GetOut() << title << cell->GetPersistentTag() << "\n";
    op.DumpCutting(cell);
  }
}
}  // namespace

void DumpCuttingOnFace(VyrFace* face, VyrBody* body, VyrSoftwareConfiguration* configuration) {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (!face || !body) {
    out << "FaceToSplit or Body = NULL !!!!!!!\n";
    return;
  }
  VyrTopData data(configuration);
  VyrTopologicalOperator op(body->GetFactory(), &data, body);
  out << "Face To Split :" << face->GetPersistentTag() << "\n";
  VyrListPtrVyrCell cutting;
  op.DumpCutting(face, cutting);
  for (VyrCell* cell : cutting) {
    const bool isEdge = cell->GetDimension() == 1;
    // Caught for each cell, so one failure does not hide the cells after it. The border walk
    // further down has a single guard, and an error there ends the rest of that walk.
    DropErrors([&] {
      out << (isEdge ? "  Cutting Edge : " : "  CuttingVertex : ") << cell->GetPersistentTag() << "\n";
      DumpCuttingOf(op, face, cell, isEdge ? "    CuttingVertexOnEdge : " : "    CuttingVertexOnVertex : ");
    });
  }
  DropErrors([&] {
    for (VyrDomain* const loop : VyrDomainsOf(face)) {
      for (int k = 1; k <= loop->GetNbCells(); ++k) {
        VyrCell* const border = loop->GetCell(k);
        out << "    Border Edge : " << border->GetPersistentTag() << "\n";
        VyrListPtrVyrCell onBorder;
        op.DumpCutting(face, border, onBorder);
        for (VyrCell* cell : onBorder) {
          const auto* const edge = VyrAs<VyrEdge>(cell);
          if (!edge) {
            out << "    CuttingVertexOnEdge : " << cell->GetPersistentTag() << "\n";
            continue;
          }
          // An edge lying on the border is printed with its parameter range, then searched for
          // cells that cut it in turn; a vertex has no such level.
          VyrCrvParam start, end;
          edge->GetEndParams(start, end);
          out << "    CuttingEdgeOnEdge : " << cell->GetPersistentTag() << " from " << start.GetParam() << " to "
              << end.GetParam() << "\n";
          DumpCuttingOf(op, face, cell, "    CuttingVertexOnEdgeonEdge : ");
        }
      }
    }
  });
}

// ---- Checks

namespace {
// A missing vertex or end point is printed as tag 0, so the line keeps its layout.
void DumpCuttingEdge(const VyrFace& face, const VyrEdge& edge) {
  VyrVertex* vertices[2];
  VyrPointOnEdgeCurve* points[2];
  VyrCrvParam params[2];
  edge.GetVertices(vertices[0], vertices[1]);
  edge.GetEndPoints(points[0], points[1]);
  edge.GetEndParams(params[0], params[1]);
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << "CheckInsideShellCutting Face=" << face.GetPersistentTag() << " Edge=" << edge.GetPersistentTag();
  for (int i = 0; i < 2; ++i) {
    out << (i ? " to Vertex=" : " From Vertex=") << (vertices[i] ? vertices[i]->GetPersistentTag() : 0)
        << " Poec=" << (points[i] ? points[i]->GetPersistentTag() : 0) << " Param=" << params[i].GetParam();
  }
  out << "\n";
}

// Vertices that cut the edge as seen from one face and not from the other.
void CheckCutting(const VyrEdge& edge, const VyrListPtrVyrCell& cutting, const VyrFace& from,
                  const VyrListPtrVyrCell& otherCutting, const VyrFace& other, VyrKroActivateDebug* debug) {
  for (VyrCell* cell : cutting) {
    // Only vertices are compared; a cutting edge seen from one face alone raises no error here.
    if (cell->GetDimension() != 0 || otherCutting.Locate(cell)) continue;
    VyrKroOutput::GetOut() << " ********* Erreur: Le Vertex " << cell->GetPersistentTag() << " est coupant sur l'Edge "
                           << edge.GetPersistentTag() << " vu de la Face " << from.GetPersistentTag()
                           << " et non coupant vu de la Face " << other.GetPersistentTag() << "\n";
    if (debug) {
      ShowGeometry(cell, 15, 0, 0);
      debug->CheckPoint("Cutting Error before Disconnect");
    }
    // The literal is split because a hexadecimal escape takes in all hexadecimal digits that
    // follow, and the next letter, e, is one.
    VyrTopRibObject().CheckKO(
        "Anomalie detect\xE9"
        "e par CheckInsideShellCutting",
        0);
  }
}
}  // namespace

void CheckInsideShellCutting(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrShell* shell, VyrFace* face,
                             VyrKroActivateDebug* debug) {
  if (!body || !shell) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  VyrTopData data(configuration);
  VyrTopologicalOperator op(body->GetFactory(), &data, body);
  VyrListPtrVyrFace faces{face};
  // Without a given face the whole shell is checked, so an edge between two of its faces is
  // visited once from each side and a mismatch can be reported twice.
  if (!face) faces = VyrCellsOf<VyrFace>(shell);
  for (VyrFace* one : faces) {
    VyrListPtrVyrEdge edges;
    VyrTopTools::GetAllEdges(one, edges);
    for (VyrEdge* edge : edges) {
      VyrFace* around[2];
      VyrTopTools::GetBnddFacesOnShell(edge, shell, body, around, 2);
      VyrFace* const other = around[0] == one ? around[1] : around[0];
      // Without a second, different face there are no two views of the edge to compare.
      if (!other || other == one) continue;
      VyrListPtrVyrCell cutting, otherCutting, common;
      op.DumpCutting(one, edge, cutting);
      op.DumpCutting(other, edge, otherCutting);
      for (VyrCell* cell : otherCutting) {
        if (const auto* const cuttingEdge = VyrAs<VyrEdge>(cell)) DumpCuttingEdge(*other, *cuttingEdge);
      }
      cutting.Intersection(otherCutting, common);
      for (VyrCell* cell : common) {
        if (debug) ShowGeometry(cell, 0, 15, 0);
      }
      // Each call finds only the vertices absent from its second list, so both directions are
      // needed.
      CheckCutting(*edge, cutting, *one, otherCutting, *other, debug);
      CheckCutting(*edge, otherCutting, *other, cutting, *one, debug);
    }
  }
}

// Every point is measured against the first one, not against its neighbours. Two points on
// opposite sides of the first, each at 0.8 of the tolerance, pass although they are 1.6 apart. A
// vertex without a macro point fails.
bool RibDbgCheckIsOK(VyrVertex* vertex) {
  if (!vertex) return false;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  const auto* const macroPoint = VyrAs<VyrMacroPoint>(vertex->GetGeometry());
  VyrPoint* const first = macroPoint ? macroPoint->GetPoint(1) : nullptr;
  if (!first) {
    out << (macroPoint ? "pas de Point dans le MacroPoint\n" : "pas de MacroPoint associe\n");
    return false;
  }
  bool isSound = true;
  const double tolerance = vertex->GetTolerance().GetResolution();
  for (int i = 2; i <= macroPoint->GetNbPoints(); ++i) {
    VyrPoint* const next = macroPoint->GetPoint(i);
    const double distance = first->GetMathPoint().DistanceTo(next->GetMathPoint());
    // A distance equal to the tolerance still passes. The loop goes on after a failure so that
    // each distant point is reported.
    if (distance <= tolerance) continue;
    isSound = false;
    out << "AIEAIEAIE : vertex foireux : " << vertex->GetPersistentTag() << "\n"
        << "dist entre ref: " << first->GetPersistentTag() << " et next: " << next->GetPersistentTag() << " = "
        << distance << "\n";
  }
  if (!isSound) out << "AIEAIEAIE : vertex foireux : " << vertex->GetPersistentTag() << "\n";
  return isSound;
}
