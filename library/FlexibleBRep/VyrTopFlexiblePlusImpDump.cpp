#include "FlexibleUtilities.h"
#include "GeometricUtilities.h"
#include "VyrBody.h"
#include "VyrCurve.h"
#include "VyrDevelopmentStage.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTopFlexiblePlusImp.h"
#include "VyrTopFlexiblePlusLoc.h"
#include "VyrTransfoManager.h"
#include "VyrVertex.h"

// All inputs in readable form.

namespace {
// A part with a heading; none for an empty list.
template <class List, class Write>
void WritePart(VyrKroOutput& out, const char* heading, const List& list, Write write, const char* end = "\n\n") {
  if (std::begin(list) == std::end(list)) return;
  out << heading;
  for (const auto& entry : list) write(entry);
  out << end;
}

template <class Set>
void WriteSets(VyrKroOutput& out, const std::vector<Set>& sets, const char* first, const char* cells) {
  for (std::size_t i = 0; i < sets.size(); ++i) {
    out << "\n\n" << (i == 0 ? first : "- Transfo numero : ") << static_cast<int>(i) + 1 << "\n";
    DumpTransformation(sets[i].transfo, out);
    out << (i == 0 ? "" : "- ") << cells;
    for (const auto* const cell : sets[i].cells) out << GetTagOf(cell) << " ";
  }
  if (!sets.empty()) out << "\n\n";
}
}  // namespace

void VyrTopFlexiblePlusImp::Dump(VyrKroOutput& out) {
  const auto count = [](const auto& list) { return static_cast<int>(std::end(list) - std::begin(list)); };
  const auto writeTag = [&out](const char* label, const VyrGeometry* object) { out << label << GetTagOf(object); };
  if (VyrIsMissing({body_})) return;
  if (VyrKroDebugAvailable()) ShowInputsForDebug();
  out << "Operator VyrTopFlexiblePlus\n";
  VyrExtTopOperator::Dump(out);
  out << "- Part  : " << GetTagOf(body_) << "\n- CheckResultMode : " << static_cast<int>(checkResultMode_) << "\n";
  if (meanDim_) out << "- MeanDimension active \n";
  if (levelCRT_ != -1) out << "- LevelCRT        : " << levelCRT_ << "\n";
  WriteSets(out, faceSets_, "- Transfo (associee a un ens de faces) numero : ", "Faces associees : ");
  if (edgesComeInSets_) {
    WriteSets(out, edgeSets_, "- Transfo (associee a un ens d'edges) numero : ", "Edges associees : ");
  } else {
    WritePart(out, "", edgeSets_, [&](const VyrFlexibleSet<VyrEdge>& set) {
      out << "\n- Transfo associee a l'edge : " << GetTagOf(set.cells[1]) << "\n";
      DumpTransformation(set.transfo, out);
    });
  }
  WritePart(
      out,
      levelCRT_ != -1 ? "- Faces with surfaces (CRT): \n"
                      : "- Special faces with no possible transformation (torus/cone): \n",
      newSurfaces_,
      [&](const VyrTopHealNewSurface& given) {
        double lowU = 0, lowV = 0, highU = 0, highV = 0;
        given.limits->GetExtremities(lowU, lowV, highU, highV);
        writeTag("Fac_", given.face);
        writeTag("/Sur_", given.surface);
        out << "  Ori=" << given.orientation << "  Limits = [" << lowU << ", " << highU << "] x [" << lowV << ", "
            << highV << "]\n";
      },
      "\n");
  if (const int size = canonicalTangentEdges_.Size()) {
    out << "- Edges with canonical tangence (" << size << " edges) \n";
    for (const VyrEdge* const edge : canonicalTangentEdges_) out << "Edg_" << GetTagOf(edge) << " ";
    out << "\n\n";
  }
  if (const int size = borderBlocEdges_.Size()) {
    out << "- Border bloc edges (" << size << " edges) \n";
    for (const VyrEdge* const edge : borderBlocEdges_) out << "Edg_" << GetTagOf(edge) << "\n";
    out << "\n";
  }
  if (!laydowns_.empty()) out << "- Edges with curve to laydown (" << count(laydowns_) << " edges) \n";
  WritePart(out, "", laydowns_, [&](const VyrTopHealLaydown& given) {
    writeTag("Edg_", given.edge);
    if (given.curve == given.edge->GetCurve()) {
      out << " /IdCrv \n";
    } else {
      out << " /Crv_" << GetTagOf(given.curve) << "\n";
    }
  });
  if (!edgeCurves_.empty()) out << "- Edg avec ECrvs (" << count(edgeCurves_) << " edges)";
  WritePart(out, "", edgeCurves_, [&](const VyrTopHealResCurve& given) {
    writeTag("\nEdg_", given.edge);
    writeTag("/ECrv_", given.curve);
    out << " " << (given.start ? "StPoec" : "") << (given.end ? "EnPoec" : "");
  });
  WritePart(out, "", vertexTransfos_, [&](const VyrFlexibleVertexTransfo& given) {
    out << "- Transfo associee au vertex : " << GetTagOf(given.vertex) << "\n";
    DumpTransformation(given.transfo, out);
  });
  int nbPoints = 0;
  WritePart(out, "", newPoints_, [&](const VyrFlexibleVertexPoint& given) {
    out << "\n- MathPoint associe au vertex : " << GetTagOf(given.vertex) << "  =  " << given.point.GetX() << " "
        << given.point.GetY() << " " << given.point.GetZ()
        << (given.mode == 0 ? "      (Mandatory)" : "      (Optional)");
    if (++nbPoints % 5 == 0) out << "\n       -  -  -  -  -  -  -  - ";
  });
  WritePart(out, "- Vanish faces \n", vanishingFaces_,
            [&](const VyrFace* face) { out << "Fac_" << GetTagOf(face) << "  "; });
  WritePart(out, "- Vanish edges \n", vanishingEdges_,
            [&](const VyrEdge* edge) { out << "Edg_" << GetTagOf(edge) << "  "; });
  WritePart(out, "- Edges qui changent de voisinage: edge/face adj courante/face adj nouvelle", adjFaceChanges_,
            [&](const VyrTopHealAdjFaceChange& change) {
              writeTag("\nEdg_", change.edge);
              writeTag("/FacCur_", change.oldFace);
              writeTag("/FacNew_", change.newFace);
            });
  const bool hasOrientations = foldOrientations_.Size() == count(edgeFolds_);
  if (foldOrientations_.Size() && !hasOrientations) {
    out << "Pb de taille de listes _ToInflEdgs|_InflatOris\n";
    VyrKronull();
  }
  int nbFolds = 0;
  WritePart(out, "- Edges 'Inflate' qui deviennent des faces", edgeFolds_, [&](const VyrTopHealEdgeFold& fold) {
    writeTag("\nEdg_", fold.edge);
    writeTag("/FacIfl_", fold.face);
    writeTag("/Edg1_", fold.edge1);
    writeTag("/Fac1_", fold.face1);
    writeTag("/Edg2_", fold.edge2);
    writeTag("/Fac2_", fold.face2);
    if (hasOrientations) out << "   avec orientation = " << foldOrientations_[++nbFolds];
  });
  WritePart(out, "- Sommets 'Inflate' qui deviennent des edges", vertexFolds_, [&](const VyrTopHealVertexFold& fold) {
    writeTag("\nVtx_", fold.vertex);
    writeTag("/Edg1_", fold.edge1);
    writeTag("/Fac1_", fold.face1);
    if (fold.edge2 && fold.face2) {
      writeTag("/Edg2_", fold.edge2);
      writeTag("/Fac2_", fold.face2);
    } else {
      out << "(face unique)";
    }
  });
}
