#include "VyrLocationWireOnShell.h"

#include <algorithm>
#include <memory>

#include "LocationRecord.h"
#include "VyrBody.h"
#include "VyrCurvePart.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionPCrvPCrv.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrOperatorIds.h"
#include "VyrPCurve.h"
#include "VyrQuillonLightFactory.h"
#include "VyrSearchPointOnFaces.h"
#include "VyrShell.h"
#include "VyrTopTopOperator.h"
#include "VyrVertex.h"

namespace {

// A body for trials. Whatever was made since goes with it.
class TrialBody {
public:
  explicit TrialBody(VyrGeoFactory* factory) : body_(factory->CreateBody()) {}
  ~TrialBody() {
    VyrTopOperator::CleanNewerUnused(body_);
    body_->GetFactory()->Remove(body_);
  }
  TrialBody(const TrialBody&) = delete;
  TrialBody& operator=(const TrialBody&) = delete;

  VyrBody* Get() const { return body_; }
  // The stretch of a p-curve that an edge runs along.
  VyrEdge* MakeEdge(const VyrEdge& edge, VyrPCurve* pcurve) const {
    const VyrCrvLimits limits = edge.GetCurve()->ConvertLimits(edge.GetLimits(), pcurve);
    return VyrMakeEdge(body_, {pcurve, limits}, body_->CreateVertex(), body_->CreateVertex());
  }

private:
  VyrBody* body_;
};

// The edge of the face's border along which a p-curve runs.
VyrEdge* FindBorderEdge(const VyrEdge& edge, VyrPCurve* pcurve, VyrFace* face,
                        VyrSoftwareConfiguration* configuration) {
  const VyrCrvLimits limits = edge.GetCurve()->ConvertLimits(edge.GetLimits(), pcurve);
  const double resolution = face->GetTolerance().GetResolution();
  VyrListPtrVyrCell borders;
  face->GetAllCells(borders, 1);
  for (VyrCell* const cell : borders) {
    auto* const border = static_cast<VyrEdge*>(cell);
    VyrEdgeCurve* const curve = border->GetCurve();
    for (VyrPCurve* other = curve->GetPCurve(pcurve->GetSurface()); other;
         other = curve->GetPCurve(pcurve->GetSurface(), other)) {
      const VyrCrvLimits otherLimits = curve->ConvertLimits(border->GetLimits(), other);
      if (other == pcurve) {
        if (otherLimits.IsContaining(limits, resolution)) return border;
        continue;
      }
      const std::unique_ptr<VyrIntersectionPCrvPCrv> common(VyrCreateIntersection(
          face->GetFactory(), configuration, pcurve, limits, other, otherLimits, VyrSkillAdvanced));
      if (common->GetNumberOfCurves() > 0) return border;
    }
  }
  return nullptr;
}

}  // namespace

VyrLocationWireOnShell::VyrLocationWireOnShell(VyrGeoFactory* factory, VyrTopData* topData, const VyrBody* wireBody,
                                               VyrDomain* wire, const VyrBody* supportBody, VyrShell* shell,
                                               int skipDegenerateCheck)
    : VyrLocationTopology(factory, topData, wireBody, wire, supportBody, shell, skipDegenerateCheck) {}

// ---- Run

int VyrLocationWireOnShell::RunOperator() {
  if (!StartRun()) return 0;
  for (int i = 1; i <= locatedDomain_->GetNbCells(); ++i) {
    Located located;
    if (!Locate(static_cast<VyrEdge*>(locatedDomain_->GetCell(i)), located)) return vyrkroerror(), 0;
    edges_.push_back(located);
  }
  return 1;
}

bool VyrLocationWireOnShell::Locate(VyrEdge* edge, Located& located) {
  edge->GetVertices(located.vertices[0], located.vertices[1]);
  located.support = edge->IsIn(supportDomain_) ? edge : FindSupport(edge);
  if (!located.support) return false;
  for (int i : {0, 1}) {
    VyrVertex* const vertex = located.vertices[i];
    VyrCell*& support = located.vertexSupports[i];
    // The edge before has mostly found it already.
    for (int k = 0; k < 2 && !edges_.empty() && !support; ++k) {
      if (edges_.back().vertices[k] == vertex) support = edges_.back().vertexSupports[k];
    }
    if (!support && vertex) support = FindOnShell(vertex);
    if (!support && !ignoresOutsidePart_) return false;
  }
  return true;
}

VyrCell* VyrLocationWireOnShell::FindSupport(VyrEdge* edge) {
  if (VyrCell* const known = FindKnownSupport(edge)) return known;
  const bool takesBest =
      VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Sweep_FindBestFaceWhenSupportShare);
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrFace* partly = nullptr;
  for (VyrFace* const face : FindFacesNear(edge)) {
    VyrSurface* const surface = face->GetSurface();
    for (VyrPCurve* pcurve = curve->GetPCurve(surface); pcurve; pcurve = curve->GetPCurve(surface, pcurve)) {
      const Place place = FindPlace(edge, pcurve, face);
      if (place == kOutside) continue;
      if (place == kInsideInPart && takesBest) {
        partly = face;
        continue;
      }
      if (place != kOnBorder) return face;
      VyrEdge* const border = FindBorderEdge(*edge, pcurve, face, GetSoftwareConfiguration());
      if (border) return border;
      return ignoresOutsidePart_ ? face : nullptr;
    }
  }
  return partly;
}

VyrLocationWireOnShell::Place VyrLocationWireOnShell::FindPlace(VyrEdge* edge, VyrPCurve* pcurve, VyrFace* face) {
  if (edge->GetLength() < edge->GetTolerance().GetResolution()) return FindPlaceOfShortEdge(edge, face);
  const TrialBody trial(GetFactory());
  VyrTopData data(GetSoftwareConfiguration());
  VyrTopTopOperator split(GetFactory(), &data, trial.Get());
  split.SetSplitEdge(trial.MakeEdge(*edge, pcurve), face);
  try {
    split.Run();
  } catch (const VyrError&) {
    if (!ignoresOutsidePart_) throw;
    return kOutside;
  }
  return Judge(split.GetPositions());
}

// By its ends, since it is too short to be split.
VyrLocationWireOnShell::Place VyrLocationWireOnShell::FindPlaceOfShortEdge(VyrEdge* edge, VyrFace* face) const {
  Place place = kOutside;
  const VyrListPtrVyrFace faces{face};
  for (VyrVertex* const vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
    VyrSurParam onFace;
    VyrCrvParam onBorder;
    VyrEdge* border = nullptr;
    int found = 0;
    VyrTopData data(GetSoftwareConfiguration());
    VyrSearchPointOnFaces(GetFactory(), &data, &faces, vertex, onFace, found, onBorder, border, nullptr);
    if (found && !border) return kInside;
    if (found) place = kOnBorder;
  }
  return place;
}

VyrLocationWireOnShell::Place VyrLocationWireOnShell::Judge(const VyrRawCollint& positions) const {
  const bool isIn = positions.Locate(-1), isOn = positions.Locate(0), isOut = positions.Locate(1);
  if (isOut && !ignoresOutsidePart_) return kOutside;
  if (isIn) return isOut ? kInsideInPart : kInside;
  return isOn ? kOnBorder : kOutside;
}

// ---- Answers

VyrEdge* VyrLocationWireOnShell::Next(VyrEdge* previous, short* orientation) {
  // An edge that the wire uses twice is left from where the walk stands.
  if (!previous) {
    position_ = 1;
  } else if (position_ > 0 && locatedDomain_->GetCell(position_) == previous) {
    ++position_;
  } else {
    const int known = locatedDomain_->GetPosition(previous);
    position_ = known ? known + 1 : 0;
  }
  if (position_ > locatedDomain_->GetNbCells()) position_ = 0;
  return position_ ? static_cast<VyrEdge*>(locatedDomain_->GetCell(position_, orientation)) : nullptr;
}

void VyrLocationWireOnShell::GetResult(VyrCell** support, VyrVertex** startVertex, VyrCell** startSupport,
                                       VyrVertex** endVertex, VyrCell** endSupport) {
  if (VyrIsMissing({support})) return;
  if (!position_) return;
  const Located located = position_ <= static_cast<int>(edges_.size()) ? edges_[position_ - 1] : Located();
  *support = located.support;
  if (startVertex) *startVertex = located.vertices[0];
  if (startSupport) *startSupport = located.vertexSupports[0];
  if (endVertex) *endVertex = located.vertices[1];
  if (endSupport) *endSupport = located.vertexSupports[1];
}

void VyrLocationWireOnShell::DumpOutput(VyrKroOutput& out) {
  short orientation = 1;
  for (VyrEdge* edge = Next(nullptr, &orientation); edge; edge = Next(edge, &orientation)) {
    VyrCell* support = nullptr;
    GetResult(&support, nullptr, nullptr, nullptr, nullptr);
    out << " Edge:" << edge->GetTag() << " Support: " << (support ? support->GetTag() : 0) << "\n";
  }
}

// ---- Record

const VyrString* VyrLocationWireOnShell::GetOperatorId() {
  return &VyrOperatorId_VyrLocationWireOnShell;
}

VyrExtKroReplay* VyrLocationWireOnShell::IsRecordable(short& major, short& minor) {
  major = 2, minor = 1;
  return new VyrQuillonLightFactory;
}

void VyrLocationWireOnShell::Dump(VyrKroOutput& out) {
  out << " Body                                  :" << located_->GetTag() << "\n";
  out << " Wire                                  :" << locatedDomain_->GetTag() << "\n";
  out << " Support                               :" << support_->GetTag() << "\n";
  out << " Shell                                 :" << supportDomain_->GetTag() << "\n";
}

void VyrLocationWireOnShell::WriteInput(VyrKroStream& stream) {
  VyrTopOperator::WriteInput(stream);
  LocationRecordWriter record(stream);
  record.WriteTag(located_, "WireBodyTag");
  record.WriteTag(locatedDomain_, "WireTag");
  record.WriteTag(support_, "SupportBodyTag");
  record.WriteTag(supportDomain_, "SupportTag");
  record.WriteShort(ignoresOutsidePart_, "_IgnoreOutsidePart");
}
