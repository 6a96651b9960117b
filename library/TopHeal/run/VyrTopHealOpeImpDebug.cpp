/*
 * Reports on a heal run through the Kro output. DumpStats2 puts the edges into groups by how well
 * their ends were known, measures the connection of the recalculated ones against resolution_ and
 * prints counts for the total and for three groups. DbgVisuCRT does not rely on an earlier run: it
 * initializes options and model itself, then builds one body per vanished face. Both walk the
 * container by indexes that start at 1.
 */
#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroDebug.h"
#include "VyrKroOutput.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopHealUtilities.h"
#include "VyrTopHealVertex.h"

// For those who look for a fault, and behind switches.

namespace {

// By what was known of the ends of a healed edge.
enum GuideGroup : int { kGivenEnds, kCloseEnds, kOpenEnds, kUnknownEnds, kNbGroups };

// Target points on both ends settle the group before a gap is asked for. Otherwise both gaps must
// lie strictly below the tolerance: with 0.001, gaps of 0.0004 and 0.002 give kOpenEnds.
GuideGroup GetGroup(VyrTopHealEdge& edge, double tolerance, VyrKroOutput& out) {
  const auto hasTarget = [](VyrTopOpVertex* end) {
    const VyrTopHealVertex* const vertex = VyrCastToHealVertex(end);
    return vertex && vertex->HasTargetPoint();
  };
  if (hasTarget(edge.GetStartVertex()) && hasTarget(edge.GetEndVertex())) return kGivenEnds;
  double start = 0, end = 0;
  if (!edge.GetStartGuideGap(start) || !edge.GetEndGuideGap(end)) {
    out << "\nPb calcul distance pts guides pour arete " << edge.GetTag();
    return kUnknownEnds;
  }
  if (start < tolerance && end < tolerance) return kCloseEnds;
  out << "\nArete " << edge.GetTag() << " : Dist pts guides > Tol : StDist = " << start << " et EnDist = " << end;
  return kOpenEnds;
}

}  // namespace

void VyrTopHealOpeImp::DumpStats2() {
  struct {
    int all = 0, healed = 0, sound = 0;
  } groups[kNbGroups], total;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
    VyrTopHealEdge& edge = *container_->GetHealEdge(i);
    // Edges that are not healed stay in the statistics only if they have exactly one KO; the
    // others are missing from the "all" counts too.
    if (!edge.IsHealed() && edge.GetNbKO() != 1) continue;
    const GuideGroup number = GetGroup(edge, resolution_, out);
    // Stays 0 for an edge that is not healed, so a small gap alone does not prove success and the
    // count of sound edges tests IsHealed() as well.
    double gap = 0;
    if (edge.IsHealed()) {
      VyrTopHealEvalEdgeConnection(factory_, configuration_, container_->GetResultHolder(), container_->GetResultBody(),
                                   edge.GetResultEdge(), true, gap);
      if (gap > resolution_) {
        // The groups count from 0 but are printed from 1, to agree with the titles below:
        // kCloseEnds appears as 2.
        out << "\nCourbe recalculee KO pour arete " << edge.GetTag() << " du groupe : " << number + 1;
      }
    }
    // Each edge counts once in its group and once in the total. kUnknownEnds has no block of its
    // own in the output, so the printed groups can add up to less than the total.
    for (auto* const counts : {&groups[number], &total}) {
      ++counts->all;
      counts->healed += edge.IsHealed();
      counts->sound += edge.IsHealed() && gap <= resolution_;
    }
  }
  out << "\n-------------------- Stats for Healing 2 ----------------------";
  const auto write = [&](const char* title, const auto& counts) {
    out << title << "\n Nb Edges                   = " << counts.all
        << "\n Nb Edges recalculees       = " << counts.healed << "\n Nb Edges recalculees OK    = " << counts.sound;
    // The share is taken of all counted edges, not of the healed ones: 8 edges, 6 healed and 4
    // sound give 50. An empty group prints no share, which avoids dividing by zero.
    if (counts.all) out << "\n           soit en %        : " << 100.0 * counts.sound / counts.all;
  };
  write("", total);
  write("\n Stats groupe 1 [pts guides calcules]", groups[kGivenEnds]);
  write("\n Stats groupe 2 [pts guides non calcules, OK a la Tol]", groups[kCloseEnds]);
  write("\n Stats groupe 3 [pts guides non calcules, KO a la Tol]", groups[kOpenEnds]);
  out << "\n";
}

// Each face that is to vanish comes with its neighbours in a body of its own, which stays to be looked at.
int VyrTopHealOpeImp::DbgVisuCRT() {
  OptionInitialization();
  ModelInitialization();
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << "\n\n================= DbgVisuCRT_Extract";
  for (int i = 1; i <= container_->GetNbHealFaces(); ++i) {
    VyrTopHealFace* const face = container_->GetHealFace(i);
    if (!face->IsVanished()) continue;
    VyrListPtrVyrCell cells{face->GetFace()};
    VyrListPtrVyrCell edges;
    face->GetFace()->GetAllCells(edges, 1);
    for (const VyrCell* const edge : edges) {
      VyrListPtrVyrCell faces;
      edge->GetBoundedCells(body_, faces);
      // The face bounds its own edges and a neighbour may share several of them, so without this
      // test a cell would enter the body more than once.
      for (VyrCell* const next : faces) cells.AppendIfAbsent(next);
    }
    VyrBody* const shown = factory_->CreateBody();
    for (VyrCell* const cell : cells) {
      // The colour goes on the cells of the model themselves, since no copy is made here.
      VyrKroDebug::PutColor(cell, 10, 10, 15);
      VyrDomain* const domain = shown->CreateDomain(2);
      domain->AddCell(cell);
      shown->AddDomain(domain);
    }
    out << "\nBody_" << shown->GetTag() << " cree pour Fac_" << face->GetFace()->GetTag();
  }
  out << "\n";
  return 0;
}
