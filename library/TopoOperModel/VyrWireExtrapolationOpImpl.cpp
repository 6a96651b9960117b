/*
 * Lengthens marked ends of a wire by a length, up to a plane or up to a target wire, and builds a
 * new body from the result. SetExtrapolation collects the marks, and RunOperator enters the edges
 * as reps in a VyrxtContext, growing the curves of the marked ones. CreateResultBody then makes
 * edges from the reps and chains them into wires, which RelimitBodyOnSupport lays on the support
 * if there is one. The reps share the context, so the curves have to be grown before edges are
 * made. A run uses up its marks: the next SetExtrapolation starts a new set.
 */
#include "VyrWireExtrapolationOpImpl.h"

#include <unordered_set>

#include "SaveForDebug.h"
#include "VyrBody.h"
#include "VyrCX_NKro.h"
#include "VyrCellsOf.h"
#include "VyrCircle.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrGrownShapes.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKroVersionLevels.h"
#include "VyrLayDownOperator.h"
#include "VyrMathCircle.h"
#include "VyrPlane.h"
#include "VyrScratch.h"
#include "VyrShell.h"
#include "VyrTopMostContinuousGeoInWire.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrxtContext.h"
#include "VyrxtEdgeCurveExtOp.h"
#include "VyrxtEdgeCurveRep.h"
#include "VyrxtEdgeRep.h"
#include "VyrxtPoecRep.h"
#include "VyrxtVertexRep.h"

namespace {

// The default argument is evaluated where Fail is called, so the error names the caller's place.
[[noreturn]] void Fail(std::source_location place = std::source_location::current()) {
  throw VyrTopOpIntError(13, "TopOpIntShell", "VyrQuillon", place);
}

// Edges that meet at a vertex must get the same rep, because PropagateWire finds the next edge
// through it. The context's chains hold the reps, so there is no delete here.
VyrxtVertexRep* RequireRep(VyrxtContext& context, VyrVertex* vertex) {
  auto* const known = static_cast<VyrxtVertexRep*>(context.GetRep(vertex));
  return known ? known : new VyrxtVertexRep(&context, vertex);
}

// Runs as the curve does, from end to end, without the surfaces on which that lies. It goes when nothing uses it.
VyrEdgeCurve* MakeFreeCurve(const VyrEdgeCurve& curve) {
  VyrGeoFactory* const factory = curve.GetFactory();
  const std::unique_ptr<const VyrMathCurve> shape(curve.GetReferenceCurve()->GetMathCurve());
  VyrCurve* free = nullptr;
  if (const auto* const circle = dynamic_cast<const VyrMathCircle*>(shape.get())) {
    const VyrCrvParam low = curve.GetLimits().GetLow(), high = curve.GetLimits().GetHigh();
    // These two become the axes of the new circle's plane, so its angle 0 lies at the low end and
    // it turns the way the curve runs.
    const VyrMathVector out = curve.EvalPoint(low) - circle->GetCenter(), way = curve.EvalFirstDerivative(low);
    // Arc length over radius, as the speed on a circle is constant: a range of 2 at speed 5 on
    // radius 10 gives an angle of 1.
    const double angle = (high.GetParam() - low.GetParam()) * way.Norm() / circle->GetRadius();
    free = factory->CreateCircle(VyrMathPlane(circle->GetCenter(), out, way), circle->GetRadius(), 0, angle);
  } else {
    free = VyrMakeMiddleCurve(curve);
  }
  VyrEdgeCurve* const made = factory->CreateEdgeCurve({free});
  factory->GiveUp(made);
  return made;
}

}  // namespace

VyrWireExtrapolationOpImpl::VyrWireExtrapolationOpImpl(VyrBody* wireBody, VyrKroJournalList* journal)
    : VyrTopOperator(wireBody ? wireBody->GetFactory() : nullptr, journal), wireBody_(wireBody) {
  // A null body reaches the base class as a null factory and is refused here.
  if (!GetFactory()) Fail();
}

VyrWireExtrapolationOpImpl::VyrWireExtrapolationOpImpl(VyrBody* wireBody, VyrTopData* topData, VyrBody* supportBody,
                                                       VyrGeoFactory* factory)
    : VyrTopOperator(factory, topData), wireBody_(wireBody), supportBody_(supportBody) {
  if (!wireBody || !factory) Fail();
}

const VyrString* VyrWireExtrapolationOpImpl::GetDefaultOperatorId() {
  static const VyrString id("VyrWireExtrapolationOp");
  return &id;
}

void VyrWireExtrapolationOpImpl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(wireBody_, VyrTopCheckJournalInputBody);
  // Support and target are merely consulted, so they are entered as objects, not as the input
  // body. Either may be null.
  for (VyrBody* const consulted : {supportBody_, wireTarget_}) {
    if (consulted) AddInputBody(consulted, VyrTopCheckJournalInputObject);
  }
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

short VyrWireExtrapolationOpImpl::GetEdgeOriInBody(VyrEdge* edge, VyrBody* body) {
  return VyrxtEdgeRep::GetOrientationInBody(edge, body);
}

// ---- Marks

void VyrWireExtrapolationOpImpl::SetExtrapolation(VyrVertex* vertex, double length) {
  // Used marks go even when the new one is then refused. A length below the resolution adds
  // nothing, and an unused mark set earlier on the vertex stays.
  ForgetUsedMarks();
  if (!VyrIsMissing({vertex}) && length >= GetFactory()->GetResolution()) SetMark({vertex, length, nullptr});
}

void VyrWireExtrapolationOpImpl::SetExtrapolation(VyrVertex* vertex, VyrPlane* plane) {
  ForgetUsedMarks();
  // Length 0 tells the extension to work out the distance from the plane.
  if (!VyrIsMissing({vertex, plane})) SetMark({vertex, 0, plane});
}

void VyrWireExtrapolationOpImpl::SetMark(const Mark& mark) {
  // One mark per vertex: the last one set replaces the earlier one, whether that had a length or a
  // plane.
  std::erase_if(marks_, [&](const Mark& other) { return other.vertex == mark.vertex; });
  marks_.push_back(mark);
}

void VyrWireExtrapolationOpImpl::ForgetUsedMarks() {
  if (std::exchange(marksAreUsed_, false)) marks_.clear();
}

// ---- The run

int VyrWireExtrapolationOpImpl::RunOperator() {
  // Set before the work starts, so a run that throws uses up its marks as well.
  marksAreUsed_ = true;
  SaveForDebug("Extrapol wire C2", {wireBody_});
  VyrxtContext context(wireBody_);
  context.SetJournal(GetJournal());
  context.SetVersion(VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_ExtrapolWire_Orientation) ? 2
                                                                                                           : version_);
  VyrListPtrVyrEdge prolonged;
  for (const Mark& mark : marks_) {
    VyrListPtrVyrCell edges;
    mark.vertex->GetBoundedCells(wireBody_, edges);
    // A marked vertex has to be a free end. Where two edges meet there is no single way to go on,
    // and the run fails. Both ends of one edge may be marked, hence AppendIfAbsent.
    if (edges.Size() != 1 || edges[1]->GetDimension() != 1) Fail();
    prolonged.AppendIfAbsent(static_cast<VyrEdge*>(edges[1]));
  }
  bool isFree = false;
  // The operator |= does not short-circuit, so AddEdge runs for the remaining edges after one has
  // returned true. With || they would be missing from the result.
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(wireBody_)) isFree |= AddEdge(context, edge);

  VyrBody* result = CreateResultBody(context);
  if (supportBody_) result = RelimitBodyOnSupport(result, GetUnderlyingFaces(prolonged), isFree);
  if (GetJournal() && result) GetJournal()->ReportCopy(VyrKroJournal::CopyOfCutBody, wireBody_, result);
  SaveForDebug("Extrapol wire C2 apres", {wireBody_, result});
  SetResult(result);
  return 1;
}

// Returns true when the curve had to leave its surfaces to be prolonged. An edge without marks
// enters the context with its own vertices and is not grown.
bool VyrWireExtrapolationOpImpl::AddEdge(VyrxtContext& context, VyrEdge* edge) {
  VyrVertex* vertices[2];
  edge->GetVertices(vertices[0], vertices[1]);
  const Mark* found[2] = {nullptr, nullptr};
  for (const Mark& mark : marks_) {
    for (const int end : {0, 1}) {
      if (mark.vertex == vertices[end]) found[end] = &mark;
    }
  }
  if (!found[0] && !found[1]) {
    VyrxtVertexRep *const start = RequireRep(context, vertices[0]), *const end = RequireRep(context, vertices[1]);
    new VyrxtEdgeRep(&context, edge, start, end, GetEdgeOriInBody(edge, wireBody_));
    return false;
  }
  // Both planes are checked before anything grows.
  for (const Mark* const mark : found) {
    if (mark && mark->plane) CheckConditionForExtrapolG2UpToPlane(*edge, *mark);
  }

  VyrEdgeCurve* curve = edge->GetCurve();
  VyrPointOnEdgeCurve* points[2];
  VyrCrvParam places[2];
  edge->GetEndPoints(points[0], points[1]);
  edge->GetEndParams(places[0], places[1]);
  // Null, or the key of an error. Then the curve is as it was.
  const auto prolong = [&]() -> const char* {
    VyrGrownShapes shapes(GetFactory());
    // Edges may share a curve, which then keeps one rep, so that what one edge has grown is seen
    // by the next.
    auto* rep = static_cast<VyrxtEdgeCurveRep*>(context.GetRep(curve));
    if (!rep) rep = new VyrxtEdgeCurveRep(&context, curve);
    VyrxtEdgeCurveExtOp* extensions[2] = {nullptr, nullptr};
    // Both ends must be reached before Run is called for either, since Run registers new vertices.
    // A failure at the second end would otherwise leave those of the first behind.
    for (const int end : {0, 1}) {
      if (!found[end]) continue;
      extensions[end] = CreateExtension(context, rep, *edge, places, end, *found[end]);
      if (const char* const failure = extensions[end]->Reach()) return failure;
    }
    for (const int end : {0, 1}) {
      if (extensions[end]) {
        extensions[end]->Run();
      } else {
        // The end that does not grow keeps its vertex and its point on the curve.
        new VyrxtPoecRep(&context, places[end], points[end], rep, RequireRep(context, vertices[end]), vertices[end]);
      }
    }
    // Growth is accepted once both ends are done; the early return above skips this.
    shapes.Accept();
    return nullptr;
  };
  const char* const failure = prolong();
  if (!failure) return false;

  // A curve may have to stop where its surfaces end, or at their seam. By itself it goes on.
  if (!curve->GetPCurve(nullptr)) throw VyrTopOpInError(failure);
  const VyrCrvLimits whole = curve->GetLimits();
  const double low = whole.GetLow().GetParam(), length = whole.GetHigh().GetParam() - low;
  curve = MakeFreeCurve(*curve);
  // Each place becomes its share of the old range and is set within the new limits: 5 in a range
  // from 2 to 6 gives 0.75.
  for (VyrCrvParam& place : places) place.SetParam((place.GetParam() - low) / length, curve->GetLimits());
  // The old points belong to the old curve; on the new one the parameters alone give the places.
  points[0] = points[1] = nullptr;
  // The lambda holds curve, places and points by reference, so this second try works on the free
  // curve. If it fails too, the error carries the key of the first try.
  if (prolong()) throw VyrTopOpInError(failure);
  return true;
}

VyrxtEdgeCurveExtOp* VyrWireExtrapolationOpImpl::CreateExtension(VyrxtContext& context, VyrxtEdgeCurveRep* curve,
                                                                 const VyrEdge& edge, const VyrCrvParam (&places)[2],
                                                                 int end, const Mark& mark) const {
  auto* const extension =
      new VyrxtEdgeCurveExtOp(&context, curve, edge, places, end, mark.length, GetSoftwareConfiguration());
  // A plane in the mark takes precedence over the target wire. With neither, the extension goes by
  // the length.
  if (wireTarget_ && !mark.plane &&
      (supportBody_ || VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_ExtrapUpTo_CircleTreatment))) {
    extension->SetWireTarget(wireTarget_);
  }
  // Null for a mark with a length; Reach makes a plane from the length if there are no targets
  // either.
  extension->SetPlane(mark.plane);
  return extension;
}

void VyrWireExtrapolationOpImpl::CheckConditionForExtrapolG2UpToPlane(const VyrEdge& edge, const Mark& mark) const {
  VyrCrvParam ends[2];
  edge.GetEndParams(ends[0], ends[1]);
  const bool isStart = edge.GetStartVertex() == mark.vertex;
  VyrMathVector way;
  if (!edge.GetTangent(ends[isStart ? 0 : 1], way)) return VyrKronull();
  // Turned round at the start vertex, so that it points out of the edge at both ends.
  if (isStart) way = -way;
  const VyrTolerance& tolerance = edge.GetTolerance();
  const VyrMathVector normal = mark.plane->GetNormal();
  // Height is the signed distance to the plane, slope the part of the outward tangent along its
  // normal. They need the same sign, or the wire runs away from the plane. Height over slope is
  // the way along the tangent: 10 at slope 0.5 makes 20, which must not exceed the model size.
  // Slope 0 throws as well.
  const double height = (mark.plane->GetOrigin() - mark.vertex->GetMathPoint()) * normal, slope = way * normal;
  // A vertex already in the plane passes, whatever its tangent.
  if (std::abs(height) <= tolerance.GetResolution()) return;
  if (height * slope <= 0 || std::abs(height) > std::abs(slope) * tolerance.GetModelSize()) {
    throw VyrTopOpInError("TopOpInExtrapolUpTo_ERR_7110");
  }
}

// ---- The new wires

VyrBody* VyrWireExtrapolationOpImpl::CreateResultBody(VyrxtContext& context) const {
  const auto forAll = [](const VyrxtChainMaster* chain, const auto& visit) {
    for (VyrxtAlgoElt* it = VyrxtAlgoElt::PrevElt(chain, nullptr); it; it = VyrxtAlgoElt::PrevElt(chain, it)) visit(it);
  };
  forAll(context.GetEdgeCurveReps(), [&](VyrxtAlgoElt* it) {
    auto* const curve = static_cast<VyrxtEdgeCurveRep*>(it);
    const auto isAtLevel = [&](int level) { return VyrIsAtLevel(GetSoftwareConfiguration(), level); };
    // Closure mode and the setting for both ends have to be in place before CreateEdgeReps, which
    // cuts the curve into edges.
    curve->SetClosureMode(isAtLevel(VyrKroVersionLevel_ExtrapolG2_ExtrapIsClosed)    ? 2
                          : isAtLevel(VyrKroVersionLevel_ExtrapolG2_ExtrapOnClosure) ? 1
                                                                                     : 0);
    curve->SetExtrapolOnBothExtremities(isAtLevel(VyrKroVersionLevel_ExtrapolG2_ExtrapOnBothExtremities));
    curve->CreateEdgeReps();
  });
  VyrUnfinishedBody result(GetFactory());
  // A pass of its own, because PropagateWire asks for the edges of neighbours that the loop below
  // has not come to yet.
  forAll(context.GetEdgeReps(), [](VyrxtAlgoElt* it) { static_cast<VyrxtEdgeRep*>(it)->CreateEdge(); });
  forAll(context.GetEdgeReps(), [&](VyrxtAlgoElt* it) {
    auto* const edge = static_cast<VyrxtEdgeRep*>(it);
    // Already taken into a wire by an earlier propagation. An edge not yet visited starts a new
    // wire.
    if (edge->IsVisited()) return;
    VyrWire* const wire = result.Get()->CreateWire();
    wire->AddCell(edge->GetEdge(), edge->GetOrientationInWire());
    edge->SetVisited();
    // The first edge may lie in the middle of its wire. Of A, B and C with B first, sense 1 adds C
    // and sense -1 adds A.
    for (const short sense : {1, -1}) PropagateWire(edge, sense, wire);
    result.Get()->AddDomain(wire);
  });
  return result.Keep();
}

void VyrWireExtrapolationOpImpl::PropagateWire(VyrxtEdgeRep* edge, short sense, VyrWire* wire) {
  // The vertex by which the wire leaves the edge in this sense: the end for orientation 1 and
  // sense 1, the start for orientation -1 and sense 1.
  VyrxtVertexRep* vertex = edge->GetVertexRep(edge->GetOrientationInWire() == sense ? 1 : 0);
  // Up to a free end or to a vertex where several edges go on.
  while (vertex->GetEdgeReps().size() == 2) {
    VyrxtEdgeRep* const next = vertex->GetEdgeReps()[vertex->GetEdgeReps()[0] == edge ? 1 : 0];
    // The wire has closed on itself. Without this stop a ring would be walked for ever.
    if (next->IsVisited()) return;
    const bool startsHere = next->GetVertexRep(0) == vertex;
    // An edge that starts at the vertex runs with the walk, otherwise against it. Going backwards
    // (-1) to an edge that ends here gives orientation 1. The last argument differs by sense, as
    // the two walks grow the wire at opposite ends.
    wire->AddCell(next->GetEdge(), startsHere ? sense : -sense, sense == 1 ? 0 : 1);
    next->SetVisited();
    vertex = next->GetVertexRep(startsHere ? 1 : 0);
    edge = next;
  }
}

// ---- Onto the support

VyrListPtrVyrFace VyrWireExtrapolationOpImpl::GetUnderlyingFaces(const VyrListPtrVyrEdge& prolonged) const {
  VyrListPtrVyrFace faces;
  std::unordered_set<const VyrFace*> known;
  const auto add = [&](VyrFace* face) {
    if (known.insert(face).second) faces.Append(face);
  };
  const auto addFacesUnder = [&](VyrEdge* edge) {
    VyrListPtrVyrCell supports;
    edge->GetLyingOnCells(supportBody_, supports);
    for (VyrCell* const support : supports) {
      VyrListPtrVyrCell under{support};
      // An edge of the wire may run along an edge of the support; then the faces which that edge
      // bounds count as lying under it.
      if (support->GetDimension() == 1) {
        under.RemoveAll();
        support->GetBoundedCells(supportBody_, under);
      }
      for (VyrCell* const face : under) {
        if (face->GetDimension() == 2) add(static_cast<VyrFace*>(face));
      }
    }
  };
  for (VyrEdge* const edge : prolonged) addFacesUnder(edge);
  // The list grows while it is walked, so it is read by index and its size is asked again. From F1
  // the search goes to F2 on the same surface and from there to F3; the set of known faces brings
  // it to an end.
  for (int i = 1; i <= faces.Size(); ++i) {
    for (const VyrEdge* const border : VyrCellsOf<VyrEdge>(faces[i])) {
      VyrListPtrVyrCell neighbours;
      border->GetBoundedCells(supportBody_, neighbours);
      for (VyrCell* const neighbour : neighbours) {
        auto* const face = static_cast<VyrFace*>(neighbour);
        if (face->GetSurface()->IsSameSurface(faces[i]->GetSurface())) add(face);
      }
    }
  }
  // After the spreading, so faces found here do not draw in their neighbours.
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(wireBody_)) addFacesUnder(edge);
  // With nothing found under the wire, the whole support is used.
  return faces.Size() ? faces : VyrCellsOf<VyrFace>(supportBody_);
}

VyrBody* VyrWireExtrapolationOpImpl::RelimitBodyOnSupport(VyrBody* result, const VyrListPtrVyrFace& faces,
                                                          bool mustLie) {
  // The wires before laying down are scratch and go at the end, unless Keep is called below.
  VyrScratch<VyrBody> wires(GetFactory(), result);
  const VyrScratch<VyrBody> support(GetFactory(), GetFactory()->CreateBody());
  VyrShell* const shell = support.Get()->CreateShell();
  for (VyrFace* const face : faces) {
    // The face enters the new shell with the orientation it has in the support; 1 stands if no
    // domain holds it.
    short orientation = 1;
    for (VyrDomain* const domain : VyrDomainsOf(supportBody_)) {
      if (domain->GetPosition(face, &orientation)) break;
    }
    shell->AddCell(face, orientation);
  }
  support.Get()->AddDomain(shell);

  const std::unique_ptr<VyrLayDownOperator> laying(
      VyrCreateTopLayDown(GetFactory(), GetTopData(), result, support.Get()));
  laying->SetJournalType(VyrKroJournal::Modification);
  laying->SetFreezeMode(GetFreezeMode());
  laying->Run();
  const VyrLayDownDiagnostic diagnostic = laying->GetDiagnostic();
  // A wire prolonged off its surfaces has to come back onto the support. At this level the same
  // holds for runs without a target wire.
  mustLie |= !wireTarget_ && VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_ExtrapUpTo_UpToShellOnSupport);
  if (mustLie && (diagnostic == NoLayDown || diagnostic == BodyPartiallyLaid)) {
    throw VyrTopOpInError("TopOpInExtrapolWireCurvatureProblem_ERR_6056");
  }
  // A wire beside the support comes back as it is.
  VyrBody* const laid = laying->GetResult() ? laying->GetResult() : result;
  if (GetJournal()) {
    GetJournal()->Tass();  // from the input to what was laid down
    VyrListPtrVyrCell cells, passing;
    result->GetAllCells(cells);
    for (VyrCell* const cell : cells) {
      // Cells found neither in the input nor in the laid body existed only in between, and the
      // journal must not mention them.
      if (!cell->IsIn(wireBody_) && !cell->IsIn(laid)) passing.Append(cell);
    }
    GetJournal()->ForgetObjects(passing);
  }
  // Nothing new was made, so the scratch body is itself the result and must outlive this method.
  if (laid == result) wires.Keep();
  return laid;
}
