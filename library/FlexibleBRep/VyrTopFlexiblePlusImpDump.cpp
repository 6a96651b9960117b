/*
 * Writes the inputs of the operator as text, for a reader who wants to see what a run was given.
 * Dump goes through the options and then through the input lists, and leaves the writing of most
 * parts to the helpers above it. WritePart leaves out empty parts with their headings, so the text
 * shows what was really set. Where the debug display is available, Dump also rebuilds the coloured
 * body of inputs, and so changes more than the output stream.
 */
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
  // Without this test an empty list would leave a heading and blank lines in the text.
  if (std::begin(list) == std::end(list)) return;
  out << heading;
  for (const auto& entry : list) write(entry);
  out << end;
}

template <class Set>
void WriteSets(VyrKroOutput& out, const std::vector<Set>& sets, const char* first, const char* cells) {
  // Sets are numbered from 1. The first one carries the long heading that tells what kind of cells
  // follows, the later ones a short heading: two face sets give "numero : 1" under the long text
  // and "- Transfo numero : 2".
  for (std::size_t i = 0; i < sets.size(); ++i) {
    out << "\n\n" << (i == 0 ? first : "- Transfo numero : ") << static_cast<int>(i) + 1 << "\n";
    DumpTransformation(sets[i].transfo, out);
    out << (i == 0 ? "" : "- ") << cells;
    for (const auto* const cell : sets[i].cells) out << GetTagOf(cell) << " ";
  }
  if (!sets.empty()) out << "\n\n";
}

void WriteTag(VyrKroOutput& out, const char* label, const VyrGeometry* object) {
  out << label << GetTagOf(object);
}

void WriteNewSurfaces(VyrKroOutput& out, const char* heading, const std::vector<VyrTopHealNewSurface>& surfaces) {
  WritePart(
      out, heading, surfaces,
      [&](const VyrTopHealNewSurface& given) {
        double lowU = 0, lowV = 0, highU = 0, highV = 0;
        // The values come as low corner and high corner but are written as one range per
        // direction: low corner (0, 2) and high corner (1, 5) give [0, 1] x [2, 5].
        given.limits->GetExtremities(lowU, lowV, highU, highV);
        WriteTag(out, "Fac_", given.face);
        WriteTag(out, "/Sur_", given.surface);
        out << "  Ori=" << given.orientation << "  Limits = [" << lowU << ", " << highU << "] x [" << lowV << ", "
            << highV << "]\n";
      },
      "\n");
}

void WriteNewCurves(VyrKroOutput& out, const VyrTopHealInputs& inputs) {
  // This heading holds a count, so it is written here under its own test, and WritePart gets an
  // empty one.
  if (!inputs.laydowns.empty()) {
    out << "- Edges with curve to laydown (" << static_cast<int>(inputs.laydowns.size()) << " edges) \n";
  }
  WritePart(out, "", inputs.laydowns, [&](const VyrTopHealLaydown& given) {
    WriteTag(out, "Edg_", given.edge);
    // The curve given is the edge's own one, compared by address; it is marked as such instead of
    // by its tag.
    if (given.curve == given.edge->GetCurve()) {
      out << " /IdCrv \n";
    } else {
      out << " /Crv_" << GetTagOf(given.curve) << "\n";
    }
  });
  if (!inputs.resCurves.empty()) {
    out << "- Edg avec ECrvs (" << static_cast<int>(inputs.resCurves.size()) << " edges)";
  }
  WritePart(out, "", inputs.resCurves, [&](const VyrTopHealResCurve& given) {
    WriteTag(out, "\nEdg_", given.edge);
    WriteTag(out, "/ECrv_", given.curve);
    // Tells which of the two optional end points were given; with neither, nothing follows the
    // curve.
    out << " " << (given.start ? "StPoec" : "") << (given.end ? "EnPoec" : "");
  });
}

void WriteNewPoints(VyrKroOutput& out, const std::vector<VyrFlexibleVertexPoint>& points) {
  int count = 0;
  WritePart(out, "", points, [&](const VyrFlexibleVertexPoint& given) {
    out << "\n- MathPoint associe au vertex : " << GetTagOf(given.vertex) << "  =  " << given.point.GetX() << " "
        << given.point.GetY() << " " << given.point.GetZ()
        << (given.mode == 0 ? "      (Mandatory)" : "      (Optional)");
    // A dashed line after each fifth point keeps long lists readable: with 12 points it comes
    // after the 5th and the 10th.
    if (++count % 5 == 0) out << "\n       -  -  -  -  -  -  -  - ";
  });
}

// Cells that vanish, open, or change their neighbours.
void WriteTopologyChanges(VyrKroOutput& out, const VyrTopHealInputs& inputs, const VyrRawCollint& foldOrientations) {
  WritePart(out, "- Vanish faces \n", inputs.vanishingFaces,
            [&](const VyrFace* face) { out << "Fac_" << GetTagOf(face) << "  "; });
  WritePart(out, "- Vanish edges \n", inputs.vanishingEdges,
            [&](const VyrEdge* edge) { out << "Edg_" << GetTagOf(edge) << "  "; });
  WritePart(out, "- Edges qui changent de voisinage: edge/face adj courante/face adj nouvelle", inputs.adjFaceChanges,
            [&](const VyrTopHealAdjFaceChange& change) {
              WriteTag(out, "\nEdg_", change.edge);
              WriteTag(out, "/FacCur_", change.oldFace);
              WriteTag(out, "/FacNew_", change.newFace);
            });
  // Orientations are matched to folds by position, which holds when there are as many of the one
  // as of the other. The two InflateEdge overloads can be mixed: three folds of which two came
  // with an orientation give sizes 3 and 2. Nobody can then tell which fold has none, so the
  // mismatch is reported and no orientation is written.
  const bool hasOrientations = foldOrientations.Size() == static_cast<int>(inputs.edgeFolds.size());
  // Folds that all came without orientation are a normal case and cause no message.
  if (foldOrientations.Size() && !hasOrientations) {
    out << "Pb de taille de listes _ToInflEdgs|_InflatOris\n";
    VyrKronull();
  }
  int count = 0;
  WritePart(out, "- Edges 'Inflate' qui deviennent des faces", inputs.edgeFolds, [&](const VyrTopHealEdgeFold& fold) {
    WriteTag(out, "\nEdg_", fold.edge);
    WriteTag(out, "/FacIfl_", fold.face);
    WriteTag(out, "/Edg1_", fold.edge1);
    WriteTag(out, "/Fac1_", fold.face1);
    WriteTag(out, "/Edg2_", fold.edge2);
    WriteTag(out, "/Fac2_", fold.face2);
    // The list counts from 1, so the counter is raised before it is used.
    if (hasOrientations) out << "   avec orientation = " << foldOrientations[++count];
  });
  WritePart(out, "- Sommets 'Inflate' qui deviennent des edges", inputs.vertexFolds,
            [&](const VyrTopHealVertexFold& fold) {
              WriteTag(out, "\nVtx_", fold.vertex);
              WriteTag(out, "/Edg1_", fold.edge1);
              WriteTag(out, "/Fac1_", fold.face1);
              // The second pair is written when both halves are there; otherwise the fold is shown
              // as having a single face.
              if (fold.edge2 && fold.face2) {
                WriteTag(out, "/Edg2_", fold.edge2);
                WriteTag(out, "/Fac2_", fold.face2);
              } else {
                out << "(face unique)";
              }
            });
}
}  // namespace

void VyrTopFlexiblePlusImp::Dump(VyrKroOutput& out) {
  // The parts below read the body and its tag, so nothing at all is written without one.
  if (VyrIsMissing({body_})) return;
  // Repaints the cells of the body and replaces the body shown before, so a dump has a visible
  // effect in the debug display.
  if (VyrKroDebugAvailable()) ShowInputsForDebug();
  out << "Operator VyrTopFlexiblePlus\n";
  VyrExtTopOperator::Dump(out);
  out << "- Part  : " << GetTagOf(body_) << "\n- CheckResultMode : " << static_cast<int>(options_.checkResultMode)
      << "\n";
  if (options_.meanDim) out << "- MeanDimension active \n";
  // The value -1 means that no level was chosen, and the line is left out. The same value decides
  // the heading of the new surfaces further down.
  if (options_.levelCRT != -1) out << "- LevelCRT        : " << options_.levelCRT << "\n";
  WriteSets(out, faceSets_, "- Transfo (associee a un ens de faces) numero : ", "Faces associees : ");
  // Edges given one by one are stored as sets too, with a single edge in each. They are written
  // one per edge, and reading the first cell is enough.
  if (edgesComeInSets_) {
    WriteSets(out, edgeSets_, "- Transfo (associee a un ens d'edges) numero : ", "Edges associees : ");
  } else {
    WritePart(out, "", edgeSets_, [&](const VyrFlexibleSet<VyrEdge>& set) {
      out << "\n- Transfo associee a l'edge : " << GetTagOf(set.cells[1]) << "\n";
      DumpTransformation(set.transfo, out);
    });
  }
  WriteNewSurfaces(out,
                   options_.levelCRT != -1 ? "- Faces with surfaces (CRT): \n"
                                           : "- Special faces with no possible transformation (torus/cone): \n",
                   given_.newSurfaces);
  // The count belongs to the heading, so this part is written without WritePart and tests for an
  // empty list itself.
  if (const int size = given_.tangentEdges.Size()) {
    out << "- Edges with canonical tangence (" << size << " edges) \n";
    for (const VyrEdge* const edge : given_.tangentEdges) out << "Edg_" << GetTagOf(edge) << " ";
    out << "\n\n";
  }
  if (const int size = borderBlocEdges_.Size()) {
    out << "- Border bloc edges (" << size << " edges) \n";
    for (const VyrEdge* const edge : borderBlocEdges_) out << "Edg_" << GetTagOf(edge) << "\n";
    out << "\n";
  }
  WriteNewCurves(out, given_);
  WritePart(out, "", vertexTransfos_, [&](const VyrFlexibleVertexTransfo& given) {
    out << "- Transfo associee au vertex : " << GetTagOf(given.vertex) << "\n";
    DumpTransformation(given.transfo, out);
  });
  WriteNewPoints(out, newPoints_);
  WriteTopologyChanges(out, given_, foldOrientations_);
}
