#include "TopoSketchOperators.h"

#include <cstdlib>

#include "EdgeCrossing.h"
#include "NormalInShell.h"
#include "PrimitiveFactories.h"
#include "TopoGeodesicChangeFace.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDynMassProperties1DOnEdgeKro.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrEdgeOperator.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrGeodesic.h"
#include "VyrIsAtLevel.h"
#include "VyrKroOutput.h"
#include "VyrMassProperties1D.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrScratch.h"
#include "VyrShell.h"
#include "VyrSketchOperatorsCx2.h"
#include "VyrSketchResultIteratorCx2.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {

using Diagnoses = std::vector<VyrRef<VyrKroDiagnosis>>;

// Edges of a line that belong to nobody yet.
class LooseEdges {
public:
  LooseEdges(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration)
      : data_(configuration), topology_(factory, &data_) {}
  ~LooseEdges() {
    for (VyrEdge* const edge : edges_) topology_.DestroyEdge(edge);
  }
  LooseEdges(const LooseEdges&) = delete;
  LooseEdges& operator=(const LooseEdges&) = delete;

  void Add(VyrEdge* edge) { edges_.Append(edge); }
  void HandOver(VyrEdge* edge) { edges_.Remove(edge); }

private:
  VyrTopData data_;
  VyrTopologicalOperator topology_;
  VyrListPtrVyrEdge edges_;
};

// They belong to the list.
struct OwnedPlaces {
  ~OwnedPlaces() {
    for (VyrSurParam* const place : list) delete place;
  }
  VyrListPtrVyrSurParam list;
};

// Part of the line on one face.
struct Stretch {
  VyrListPtrVyrEdge edges;
  bool endsInside = true;  // not on the face's border
  double leapt = 0;        // before it, in a gap
  VyrMathVector ahead;     // the way at its end
  VyrMathPoint start, end;

  double GetLength() const {
    double length = 0;
    for (const VyrEdge* const edge : edges) length += edge->GetLength();
    return length;
  }
};

// Follows a line from face to face. What takes its pieces tells what becomes of them.
class Marching {
public:
  Marching(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrSketchGeodesicInput& input,
           bool enhancement, double* crossedGap)
      : factory_(factory),
        configuration_(configuration),
        data_(configuration),
        input_(input),
        seesGaps_(enhancement && VyrIsAtLevel(configuration, VyrKroVersionLevel_ParallelGeodesic_PtDirEnhancement)),
        crossedGap_(crossedGap),
        resolution_(factory->GetResolution()),
        left_(input.length),
        topology_(factory, &data_),
        loose_(factory, configuration) {}
  virtual ~Marching() = default;

  void Run() {
    VyrGeodesicContinuation start{input_.startFace, *input_.startParameter, *input_.direction, 0};
    if (start.face) start.parameter = MoveIntoTurn(*start.face, start.parameter);
    std::vector<VyrGeodesicContinuation> ways{start};
    while (!ways.empty() && left_ > resolution_) ways = GoOn(ways);
    Finish(lastEdge_);
    // Only the line shall have known what it lay on.
    for (VyrEdge* const edge : edges_) topology_.CleanDisconnectInfo(edge, 1, 1);
    for (VyrFace* const face : faces_) topology_.RecalculateTouched(face);
  }

  Diagnoses diagnoses;

protected:
  virtual void Take(VyrEdge* edge, VyrFace* face, double length, bool endsInside) = 0;
  virtual void LeapOver(double) {}
  // The line is at its end, within a gap.
  virtual void Complete() {}
  virtual void Finish(VyrEdge*) {}
  virtual bool KeepsEdges() const { return true; }

  VyrGeoFactory* factory_;
  VyrSoftwareConfiguration* configuration_;
  VyrTopData data_;
  const VyrSketchGeodesicInput& input_;

private:
  // Takes the first way that leads somewhere, and answers those that begin at its end.
  std::vector<VyrGeodesicContinuation> GoOn(const std::vector<VyrGeodesicContinuation>& ways) {
    for (const VyrGeodesicContinuation& way : ways) {
      if (left_ - way.consumedLength <= resolution_) {
        left_ -= way.consumedLength;
        if (seesGaps_) Complete();
        return {};
      }
      VyrFace* face = way.face;
      const Stretch stretch = Trace(way, face);
      if (stretch.edges.Size() == 0) continue;
      const double leapt = way.consumedLength + stretch.leapt;
      // Along a gap it may be led back to its place, and would be so for ever.
      if (leapt < 0 && stretch.GetLength() + leapt <= resolution_) continue;
      if (IsLedBack(stretch)) continue;
      end_ = stretch.end;
      left_ -= leapt;
      LeapOver(leapt);
      for (VyrEdge* const edge : stretch.edges) Keep(edge, face, stretch.endsInside);
      if (!input_.supportShell || left_ <= resolution_) return {};
      std::vector<VyrGeodesicContinuation> next =
          ProtectedTopoGeodesicChangeFace(factory_, configuration_, input_.supportBody, input_.supportShell, face,
                                          lastEdge_, stretch.ahead, seesGaps_, crossedGap_);
      for (VyrGeodesicContinuation& one : next) one.Enter();
      return next;
    }
    return {};
  }

  // Round a corner onto the way that it has come, up to its end.
  bool IsLedBack(const Stretch& stretch) const {
    return lastEdge_ && stretch.end.DistanceTo(end_) <= resolution_ &&
           2 * stretch.start.DistanceTo(end_) > stretch.GetLength();
  }

  void Keep(VyrEdge* edge, VyrFace* face, bool endsInside) {
    lastEdge_ = edge;
    edges_.Append(edge);
    if (face) faces_.AppendIfAbsent(face);
    const std::unique_ptr<VyrDynMassProperties1DOnEdge> measure(CreateMassProperties1DOnEdge(&data_, edge));
    const double length = measure->GetLength();
    left_ -= length;
    // Across the tip of a face, beside a corner of the shell, there is no room for an edge.
    if (face && length < resolution_) return LeapOver(length);
    Take(edge, face, length, endsInside);
    if (KeepsEdges()) loose_.HandOver(edge);
  }

  // The face is another one when the line leaves the given one at once, as from a place on its border.
  Stretch Trace(const VyrGeodesicContinuation& way, VyrFace*& face) {
    const double length = left_ - way.consumedLength;
    std::unique_ptr<VyrError> error;  // of the first face: the direction may be square to it
    Stretch stretch;
    try {
      stretch = TraceOn(face, way.parameter, way.direction, length);
    } catch (const VyrError& thrown) {
      error = thrown.Clone();
    }
    const auto isLost = [&] { return stretch.edges.Size() == 0 && face; };
    if (input_.supportShell) {
      // It begins where it was asked to, if there is room for it.
      if (isLost()) stretch = TracePastCorner(way, face, length, resolution_);
      if (isLost()) stretch = TraceBeside(way, face, length);
      // The first piece has to begin at the start: from the apex of a cone the next face may be met far down its edge.
      constexpr double kRoundCorner = 30;  // in resolutions
      if (isLost()) stretch = TracePastCorner(way, face, length, lastEdge_ ? length : kRoundCorner * resolution_);
    }
    if (isLost()) stretch = TraceFromBorder(way, face, length);
    if (stretch.edges.Size() == 0 && error) error->Raise();
    return stretch;
  }

  // Over the faces around a corner that have no room for it, to one that it comes onto after at most a length.
  Stretch TracePastCorner(const VyrGeodesicContinuation& way, VyrFace*& face, double length, double most) {
    for (VyrGeodesicContinuation& next :
         TopoGeodesicPassCorners(configuration_, input_.supportShell, face, way.parameter, way.direction)) {
      next.Enter();
      if (next.consumedLength > most || length - next.consumedLength <= resolution_) continue;
      if (Stretch stretch = TraceNext(next, face, length); stretch.edges.Size() > 0) return stretch;
    }
    return {};
  }

  // On the next face, which takes the place of the given one; nothing when the line does not lead there.
  Stretch TraceNext(const VyrGeodesicContinuation& next, VyrFace*& face, double length) {
    try {
      Stretch stretch = TraceOn(next.face, next.parameter, next.direction, length - next.consumedLength);
      if (stretch.edges.Size() == 0) return {};
      stretch.leapt += next.consumedLength;
      face = next.face;
      return stretch;
    } catch (const VyrError&) {
      return {};
    }
  }

  Stretch TraceBeside(const VyrGeodesicContinuation& way, VyrFace*& face, double length) {
    VyrListPtrVyrFace beside;
    OwnedPlaces places;
    VyrSurParam place = way.parameter;
    VyrMathVector direction = way.direction;
    VyrRawColldouble leaps;
    // As far inside a line may still be too short for an edge.
    constexpr double kReach = 1.5;
    FindAdjacentFaceFromParam(factory_, configuration_, input_.supportBody, face, &place, beside, places.list,
                              kReach * resolution_, nullptr, input_.supportShell, &direction, &leaps, seesGaps_);
    const VyrMathVector normal = EvalNormalInShell(input_.supportShell, face, place);
    for (int i = beside.Size(); i >= 1; --i) {
      if (!beside[i]->IsIn(input_.supportShell) || length - leaps[i] <= resolution_) continue;
      try {
        const VyrMathVector next = EvalNormalInShell(input_.supportShell, beside[i], *places.list[i]);
        Stretch stretch = TraceOn(beside[i], *places.list[i], GoOverFold(direction, normal, next), length - leaps[i]);
        // It may have been led back to its border, and end before the place.
        if (stretch.edges.Size() == 0 || stretch.GetLength() + leaps[i] <= resolution_) continue;
        stretch.leapt += leaps[i];
        face = beside[i];
        return stretch;
      } catch (const VyrError&) {
        // the line does not lead onto this face
      }
    }
    return TraceOverCorner(way, face, length);
  }

  // Beyond its border, but closer than the resolution, the line may run on beside the face and come onto it late.
  Stretch TraceFromBorder(const VyrGeodesicContinuation& way, VyrFace* face, double length) {
    const VyrMathPoint start = face->GetSurface()->EvalPoint(way.parameter);
    for (const VyrEdge* const border : VyrCellsOf<VyrEdge>(face)) {
      const VyrPCurve* const pcurve = border->GetPCurve(face);
      if (!pcurve || border->GetCurve()->GetGap() > resolution_) continue;
      const VyrCrvParam foot = border->GetCurve()->ConvertParam(VyrFindFootOn(*border, start), pcurve);
      if (pcurve->EvalPoint(foot).DistanceTo(start) > resolution_) continue;
      try {
        const Stretch stretch = TraceOn(face, pcurve->EvalSurParam(foot), way.direction, length);
        if (stretch.edges.Size() > 0) return stretch;
      } catch (const VyrError&) {
        // it does not lead onto the face
      }
    }
    return {};
  }

  // Onto a face that shares only the vertex with the given one.
  Stretch TraceOverCorner(const VyrGeodesicContinuation& way, VyrFace*& face, double length) {
    const VyrMathPoint start = face->GetSurface()->EvalPoint(way.parameter);
    for (VyrVertex* const corner : VyrCellsOf<VyrVertex>(face)) {
      double reach = resolution_;  // where gaps meet, the face has its corner beside the vertex
      for (const VyrEdge* const border : VyrCellsOf<VyrEdge>(face)) {
        if (corner->IsBounding(border)) reach += border->GetCurve()->GetGap();
      }
      if (corner->GetMathPoint().DistanceTo(start) > reach) continue;
      for (VyrGeodesicContinuation& next :
           TopoGeodesicTurnCorner(configuration_, input_.supportShell, corner, face, way.parameter, way.direction)) {
        next.Enter();
        if (Stretch stretch = TraceNext(next, face, length); stretch.edges.Size() > 0) return stretch;
      }
    }
    return {};
  }

  Stretch TraceOn(VyrFace* face, const VyrSurParam& place, const VyrMathVector& direction, double length) {
    VyrSurface* const surface = face ? face->GetSurface() : input_.startSurface;
    const VyrSurParam from = face ? MoveIntoTurn(*face, place) : place;
    VyrListPtr<VyrPCurve> curves;
    const std::unique_ptr<VyrGeodesic> geodesic(CreateGeodesicPointDir(
        factory_, configuration_, surface, from, direction, length, input_.tolerance, VyrSkillAdvanced));
    if (face) {
      VyrSurLimits limits;
      face->GetParamLimits(limits);
      limits.SetToIntersection(surface->GetLimits());
      geodesic->SetLimits(limits);
    }
    geodesic->SetSafeLastStep(VyrIsAtLevel(configuration_, VyrKroVersionLevel_GeodesicSafeLastStep));
    geodesic->Run();
    geodesic->GetPCurves(curves);
    if (curves.Size() == 0) return {};
    if (geodesic->GetResultCodes()[1] == 1) {
      diagnoses.push_back(VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis("TopOpInPointDirection_WNG_7114")));
    }
    VyrScratch<VyrPCurve> curve(factory_, curves[1]);
    Stretch stretch = CutByFace(curve.Get(), face);
    if (stretch.edges.Size() == 0) return stretch;
    curve.Keep();
    // Hardly longer than the resolution it may have both ends in one place, and lead nowhere.
    if (stretch.GetLength() <= resolution_ / 10) return {};
    // From a place in a gap it may first come onto the face.
    VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
    stretch.edges[1]->GetEndPoints(start, end);
    stretch.start = start->GetMathPoint();
    stretch.leapt = stretch.start.DistanceTo(surface->EvalPoint(from));
    stretch.edges[stretch.edges.Size()]->GetEndPoints(start, end);
    stretch.end = end->GetMathPoint();
    stretch.ahead = geodesic->EvalWayAt(stretch.end);
    return stretch;
  }

  // The pieces of the curve up to where it leaves the face for the first time.
  Stretch CutByFace(VyrPCurve* curve, VyrFace* face) {
    const std::unique_ptr<VyrEdgeOperator> maker(VyrCreateEdgeOperator(factory_, &data_, curve, curve->GetLimits()));
    if (!maker)
      throw VyrWembraInputError(VyrWembraInputError::InvalidInput,
                                "TopSkechOerators:TopoGeodesicChangeFace CellSupport");
    maker->SetFreezeMode(VyrBodyFreezeOff);
    maker->Run();
    const VyrScratch<VyrBody> body(factory_, maker->GetResult());
    Stretch stretch;
    bool isInside = true;
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(body.Get())) {
      int count = 1;
      short* positions = nullptr;
      VyrEdge** const pieces = face ? topology_.SplitEdge(edge, face, count, &positions) : nullptr;
      for (int i = 0; i < count; ++i) {
        VyrEdge* const piece = pieces ? pieces[i] : edge;
        isInside = isInside && (!positions || positions[i] != 1);
        if (isInside) {
          loose_.Add(piece);
          stretch.edges.Append(piece);
        } else if (piece != edge) {
          topology_.DestroyEdge(piece);
        }
      }
      std::free(pieces);
      std::free(positions);
    }
    VyrDomain* const wire = body.Get()->GetDomain(1);
    for (VyrEdge* const edge : stretch.edges) wire->RemoveCell(edge);
    if (face && stretch.edges.Size() > 0) {
      VyrListPtrVyrCell supports;
      VyrTopologicalOperator::GetAllCellSupports(stretch.edges[stretch.edges.Size()]->GetEndVertex(), supports);
      stretch.endsInside = std::none_of(supports.begin(), supports.end(),
                                        [face](const VyrCell* support) { return support->IsBounding(face); });
    }
    return stretch;
  }

  bool seesGaps_;
  double* crossedGap_;
  double resolution_, left_;
  VyrTopologicalOperator topology_;
  LooseEdges loose_;
  VyrListPtrVyrEdge edges_;
  VyrListPtrVyrFace faces_;
  VyrEdge* lastEdge_ = nullptr;
  VyrMathPoint end_;  // of the line so far
};

class LineMarching : public Marching {
public:
  LineMarching(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrSketchGeodesicInput& input,
               bool enhancement, double* crossedGap, VyrSketchOperatorsCx2& line)
      : Marching(factory, configuration, input, enhancement, crossedGap), line_(line) {}

private:
  void Take(VyrEdge* edge, VyrFace* face, double, bool) override { line_.AddEdge(configuration_, edge, face); }

  VyrSketchOperatorsCx2& line_;
};

class TreeMarching : public Marching {
public:
  TreeMarching(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrSketchGeodesicInput& input,
               bool enhancement, VyrSketchResultIteratorCx2& tree)
      : Marching(factory, configuration, input, enhancement, nullptr), tree_(tree) {}

private:
  void Take(VyrEdge* edge, VyrFace* face, double, bool endsInside) override { tree_.AddChild(edge, face, endsInside); }
  void LeapOver(double length) override { tree_.AddLength(length); }
  void Complete() override { tree_.SetComplete(); }

  VyrSketchResultIteratorCx2& tree_;
};

// Takes points of the line instead of its edges.
class PointMarching : public Marching {
public:
  PointMarching(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrSketchGeodesicInput& input,
                bool enhancement, VyrAutoParallelPoints& points)
      : Marching(factory, configuration, input, enhancement, nullptr), points_(points) {
    points_.count = 0;
    points_.stopEdge = nullptr;
    next_ = GetDistance();
  }

private:
  bool IsMissingPoints() const { return points_.distances && points_.count < points_.distances->Size(); }
  double GetDistance() const { return IsMissingPoints() ? std::abs((*points_.distances)[points_.count + 1]) : 0; }

  void Take(VyrEdge* edge, VyrFace* face, double length, bool) override {
    VyrCrvParam start, end;
    edge->GetEndParams(start, end);
    const std::unique_ptr<VyrMassProperties1D> measure(VyrDynCreateMassProperties1D(edge->GetCurve(), configuration_));
    const double resolution = factory_->GetResolution();
    while (IsMissingPoints() && next_ <= travelled_ + length + resolution) {
      const double ahead = std::clamp(next_ - travelled_, 0.0, length);
      Record(edge, face, ahead == length ? end : measure->GetParamAtLength(start, end < start ? -ahead : ahead));
      ++points_.count;
      next_ += GetDistance();
    }
    travelled_ += length;
    lastFace_ = face;
  }
  void LeapOver(double length) override { travelled_ += length; }
  bool KeepsEdges() const override { return false; }

  // A line that falls short gives its end for all that it has not reached.
  void Finish(VyrEdge* last) override {
    if (!IsMissingPoints() || !last) return;
    VyrKroOutput::GetOut() << "AutoPar:: WARNING- Check results of PtDir\n";
    VyrListPtrVyrCell supports;
    VyrTopologicalOperator::GetAllCellSupports(last->GetEndVertex(), supports);
    for (VyrCell* const support : supports) {
      if (!points_.stopEdge) points_.stopEdge = VyrAs<VyrEdge>(support);
    }
    VyrCrvParam start, end;
    last->GetEndParams(start, end);
    for (; IsMissingPoints(); ++points_.count) Record(last, lastFace_, end);
  }

  void Record(VyrEdge* edge, VyrFace* face, const VyrCrvParam& at) {
    const VyrMathPoint point = edge->GetCurve()->EvalPoint(at);
    VyrMathVector along;
    edge->GetTangent(at, along);
    VyrSurface* const surface = face ? face->GetSurface() : input_.startSurface;
    const VyrPCurve* const pcurve = edge->GetCurve()->GetPCurve(surface);
    const VyrSurParam place = pcurve->EvalSurParam(edge->GetCurve()->ConvertParam(at, pcurve));
    const VyrMathVector across =
        along ^ (face ? EvalNormalInShell(input_.supportShell, face, place) : VyrMathVector(1, 0, 0));
    const double coordinates[3] = {point.GetX(), point.GetY(), point.GetZ()};
    points_.points->AddPoint(coordinates);
    const double record[6] = {place.GetU(),  place.GetV(),  across.GetX(),
                              across.GetY(), across.GetZ(), static_cast<double>(points_.faces.Locate(face))};
    if (points_.records) points_.records->AddPoint(record);
  }

  VyrAutoParallelPoints& points_;
  double travelled_ = 0, next_ = 0;
  VyrFace* lastFace_ = nullptr;
};

}  // namespace

void TopoGeodesicPtDir(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                       const VyrSketchGeodesicInput& input, VyrSketchOperatorsCx2& line, Diagnoses& diagnoses,
                       bool enhancement, double* crossedGap) {
  LineMarching marching(factory, configuration, input, enhancement, crossedGap, line);
  marching.Run();
  diagnoses = std::move(marching.diagnoses);
}

void TopoGeodesicPtDirSafe(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                           const VyrSketchGeodesicInput& input, VyrSketchResultIteratorCx2& tree, bool enhancement) {
  TreeMarching(factory, configuration, input, enhancement, tree).Run();
}

void TopoGeodesicPtDirSafe(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                           const VyrSketchGeodesicInput& input, VyrAutoParallelPoints& points, bool enhancement) {
  PointMarching(factory, configuration, input, enhancement, points).Run();
}
