/*
 * Builds one new body from cells that one or more inputs choose, possibly out of different bodies.
 * The inputs must first agree on a dimension; then Select gathers the cells and a sense for each,
 * by a way that depends on that dimension. The cells go into a single domain or, for faces on
 * demand, into MakeVolume, which makes its own shells from them. What cannot give such a body is
 * refused with an error at the step that notices it.
 */
#include "FastExtraction.h"

#include <tuple>

#include "VyrAllDomainsOf.h"
#include "VyrBody.h"
#include "VyrCellGroups.h"
#include "VyrCellHashTableKro.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrExtractCellsInputData.h"
#include "VyrGMTopoUtilities.h"
#include "VyrGeoFactory.h"
#include "VyrMathPoint.h"
#include "VyrShell.h"
#include "VyrTopData.h"
#include "VyrTopLumpFromShells.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrqmoChainMaster.h"

namespace {

// The sense at an index belongs to the cell at the same index, so both must grow and be reordered
// together.
struct Selection {
  VyrCellHashTable cells;
  VyrRawCollint senses;
};

VyrListPtr<VyrExtractCellsInputData> GetInputs(const VyrqmoChainMaster& chain) {
  VyrListPtr<VyrExtractCellsInputData> inputs;
  // Each call passes the element before, beginning with null. The cast checks nothing, so the
  // chain must hold extraction inputs only.
  for (VyrqmoStreamableAlgoElt* input = nullptr; (input = chain.Next(input));) {
    inputs.Append(static_cast<VyrExtractCellsInputData*>(input));
  }
  return inputs;
}

int FindCommonDimension(const VyrListPtr<VyrExtractCellsInputData>& inputs) {
  // Read without a check, so there must be at least one input.
  const int dimension = inputs[1]->GetDimension();
  for (const VyrExtractCellsInputData* const input : inputs) {
    if (input->GetDimension() != dimension) VyrRefuseExtraction("the inputs give cells of different dimensions");
  }
  // The result has a single domain, so a lone input that takes a whole body of, say, 2 domains is
  // refused.
  const bool isWholeOfSeveral =
      inputs.Size() == 1 && inputs[1]->IsWholeBody() && inputs[1]->GetBody()->GetNbDomains() > 1;
  if (dimension < 0) VyrRefuseExtraction("an input gives no cells");
  if (isWholeOfSeveral) VyrRefuseExtraction("the body has several domains: name the cells to take");
  return dimension;
}

void AddFaces(const VyrBody* body, const VyrCellHashTable& chosen, Selection& selection) {
  for (const VyrShell* const shell : VyrAllDomainsOf<VyrShell>(body)) {
    short sense = 1;
    for (int i = 1; VyrCell* const face = shell->GetCell(i, &sense); ++i) {
      if (!chosen.Contains(face)) continue;
      // The table would hold the face once while senses got two entries, and the indices would no
      // longer match. A face that two inputs choose is refused here too.
      if (!selection.cells.Insert(face)) VyrRefuseExtraction("a face is taken from two shells");
      selection.senses.Append(sense);
    }
  }
}

// An end of the chain or, where it is closed, the edge that lies nearest to the origin; of several ends the nearest.
VyrEdge* FindStart(const VyrEdgeHashTable& edges) {
  std::unordered_map<const VyrVertex*, int> nbEdges;
  for (int i = 1; i <= edges.Size(); ++i) {
    // An edge closed on itself counts twice at its vertex and so ranks as inner, like the edges of
    // a closed chain.
    ++nbEdges[edges.Get(i)->GetStartVertex()];
    ++nbEdges[edges.Get(i)->GetEndVertex()];
  }
  using Rank = std::tuple<bool, double, double, double, double>;  // the place settles what is equally near
  VyrEdge* start = nullptr;
  Rank least;
  for (int i = 1; i <= edges.Size(); ++i) {
    const VyrVertex *const first = edges.Get(i)->GetStartVertex(), *const last = edges.Get(i)->GetEndVertex();
    if (!first || !last) throw VyrqmoCreateInvalidInternalDataError();
    // The middle between the two vertices, which need not lie on a curved edge.
    const VyrMathPoint a = first->GetRepresentativePoint(), middle = a + (last->GetRepresentativePoint() - a) * 0.5;
    const bool isInner = nbEdges[first] > 1 && nbEdges[last] > 1;
    // False sorts before true, so an edge with a loose end beats every inner one however near that
    // is. With ends at square distances 9 and 4 and an inner edge at 1, the end at 4 is the start.
    const Rank rank(isInner, middle.SquareDistanceTo({0, 0, 0}), middle.GetX(), middle.GetY(), middle.GetZ());
    if (!start || rank < least) start = edges.Get(i), least = rank;
  }
  return start;
}

// Puts the edges in running order, each with the sense in which it goes on from the one before.
void ChainEdges(Selection& selection) {
  VyrEdgeHashTable edges;
  edges.Insert(selection.cells);
  // The ordering works on the table itself, and the lines below count on its new order. A negative
  // result means failure.
  if (VyrGMTopoUtilities::FastEdgeOrdering(edges, FindStart(edges)) < 0)
    VyrRefuseExtraction("the edges do not follow each other as one wire");
  const VyrEdge *const first = edges.Get(1), *const second = edges.Get(2);
  const VyrVertex* place = first->GetStartVertex();
  // The run has to leave the first edge where the second touches it, so it enters at the other
  // end. For edges A to B and C to B it enters at A: the first gets 1, and the second, reached at
  // its end B, gets -1 and leads to C.
  if (second && (place == second->GetStartVertex() || place == second->GetEndVertex())) place = first->GetEndVertex();
  // The selection takes over the running order, which the senses appended below follow.
  selection.cells = edges;
  for (int i = 1; i <= edges.Size(); ++i) {
    const VyrEdge* const edge = edges.Get(i);
    const bool runsForwards = edge->GetStartVertex() == place;
    place = runsForwards ? edge->GetEndVertex() : edge->GetStartVertex();
    selection.senses.Append(runsForwards ? 1 : -1);
  }
}

Selection Select(const VyrListPtr<VyrExtractCellsInputData>& inputs, int dimension) {
  Selection selection;
  for (const VyrExtractCellsInputData* const input : inputs) {
    VyrCellHashTable chosen;
    input->GetCells(dimension, chosen);
    dimension == 2 ? AddFaces(input->GetBody(), chosen, selection) : selection.cells.Insert(chosen);
  }
  // A chosen face that no shell uses has dropped out in AddFaces, so nothing may be left although
  // the inputs named cells.
  if (!selection.cells.Size()) VyrRefuseExtraction("no cells are left to take");
  if (dimension == 2) {
    VyrListPtrVyrCell faces;
    for (VyrCell* const face : selection.cells) faces.Append(face);
    VyrCellGroups::TurnWhereMoreMet(faces, selection.senses);
  } else if (dimension == 1) {
    ChainEdges(selection);
  } else {
    // Vertices and volumes have no chaining or shell to bring several into one domain here, so
    // exactly one is let through, with sense 1.
    if (selection.cells.Size() > 1) VyrRefuseExtraction("only one vertex or volume can be taken at a time");
    selection.senses.Append(1);
  }
  return selection;
}

// Another body; the given one takes the shells. They are made afresh: those of several inputs need not agree about the
// side of the matter.
VyrBody* MakeVolume(VyrSoftwareConfiguration* configuration, VyrBody* shells, const VyrCellHashTable& faces) {
  VyrListPtrVyrCell cells;
  for (VyrCell* const face : faces) cells.Append(face);
  VyrTopData data(configuration);
  VyrListPtrVyrDomain domains;
  VyrTopToolsCreateDomains(shells, cells, {}, domains, &data).Run();
  for (const VyrDomain* const shell : domains) {
    if (!shell->IsClosed()) VyrRefuseExtraction("the faces do not close a volume");
  }
  VyrTopLumpFromShells filling(shells->GetFactory(), &data, shells);
  filling.Run();
  VyrBody* const solid = filling.GetResult();
  if (!solid) VyrRefuseExtraction("the faces bound no volume");
  return solid;
}

}  // namespace

VyrBody* ExtractFromSeveralBodies(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                  const VyrqmoChainMaster& chain, bool makesVolume) {
  const VyrListPtr<VyrExtractCellsInputData> inputs = GetInputs(chain);
  const int dimension = FindCommonDimension(inputs);
  const Selection selection = Select(inputs, dimension);

  VyrUnfinishedBody body(factory);
  if (inputs[1]->GetBody()->IsPolyhedral()) body.Get()->MarkPolyhedral();
  // The volume is a body of its own: the one made above only takes the shells and is not kept. The
  // senses from Select play no part in it, and for other dimensions makesVolume has no effect.
  if (makesVolume && dimension == 2) return MakeVolume(configuration, body.Get(), selection.cells);
  VyrDomain* const domain = body.Get()->CreateDomain(dimension);
  body.Get()->AddDomain(domain);
  // Cells enter in the order of the selection, which for edges is the running order of the wire.
  for (int i = 1; i <= selection.cells.Size(); ++i) domain->AddCell(selection.cells.Get(i), selection.senses[i]);
  body.Get()->Completed(1);
  return body.Keep();
}
