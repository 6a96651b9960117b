/*
 * Joins the edges of several wire bodies end to end and delivers the resulting wires in a new
 * body. The edges are listed once each with the sense of their first use, vertices within
 * tolerance are paired, and the merging is done on copies held in a scratch body. That list then
 * carries the copied edges through the removal of collapsed and repeated ones to the building of
 * wires, and finally gives each wire its direction back. The steps depend on their order, since
 * the later ones recognise joined edges by the vertices they share. Polyhedral input enters by a
 * separate run method, which may still choose the exact way.
 */
#include "VyrHybAssembleWire.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <unordered_map>

#include "EdgeChaining.h"
#include "InputOrder.h"
#include "VyrBody.h"
#include "VyrCrvParam.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrJoinDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathConstants.h"
#include "VyrOperatorIds.h"
#include "VyrPolyJoinOper.h"
#include "VyrScratch.h"
#include "VyrSimplifyOperator.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSpatialHashTable.h"
#include "VyrTolerance.h"
#include "VyrTopBodyTools.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopOperator.h"
#include "VyrTopTools.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

constexpr const char* kRunTwice = "TopOpIntHybOpInvalidRunManagement_ERR_7551";

}  // namespace

VyrHybAssembleWire::VyrHybAssembleWire(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* bodies)
    : VyrExtHybAssemble(factory, topData, bodies, nullptr, 0, WireStitching) {}

const VyrString* VyrHybAssembleWire::GetOperatorId() {
  return &VyrOperatorId_TopAssembleWire;
}

int VyrHybAssembleWire::RunOperator() {
  RefuseAfterRun();
  if (IsAtLevel(VyrKroVersionLevel_Assemble_MultipleTargetBodies)) RemoveTargetBody();  // results come in a list
  FreezeInputs();
  AssembleWires();
  // The journal is written before simplification, while the joints between the edges are still
  // those made by the merges. Cells and lists count from 1 here, so index 1 is the sole body.
  if (!GetReturnSeparateBodies() && GetReport() && targetBodies_.Size() == 1) ReportInnerVertices(targetBodies_[1]);
  if (GetSimplifyMode()) {
    for (VyrBody* body : targetBodies_) SimplifyResult(body);
  }
  SetRunDone(1);
  HandOverResults(GetReturnSeparateBodies());
  return 0;
}

// The scratch body of inputs is only searched and marked, and merges act on the copies. Until
// DuplicateForMerge has run, a member knows only its input edge; the steps after it work on the
// copied one.
void VyrHybAssembleWire::AssembleWires() {
  const VyrScratch<VyrBody> inputs(GetFactory(), GetFactory()->CreateBody());
  const VyrScratch<VyrBody> copies(GetFactory(), GetFactory()->CreateBody());
  std::vector<Member> members = CollectEdges(inputs.Get());
  // A lone edge must not vanish because it is shorter than the join tolerance. With a tolerance of
  // 0.1 and a length of 0.05 its own two ends would be merged and DropCollapsedEdges would remove
  // it; with the finer resolution of, say, 0.001 it stays.
  const bool isAlone = members.size() < 2 && IsAtLevel(VyrKroVersionLevel_AssembleWire_OneEdge);
  const double tolerance = isAlone ? GetFactory()->GetResolution() : GetTolerance();
  std::vector<Pair> pairs;
  // Here all pairs are found on the untouched inputs, so angles are judged before any merge and
  // only the vertices to be merged are marked for copying. The pairs hold input vertices until
  // DuplicateForMerge replaces them by their images.
  if (IsAtLevel(VyrKroVersionLevel_AssembleWire_Smart)) {
    FindVerticesToMerge(inputs.Get(), tolerance, [&](VyrVertex* kept, VyrVertex* merged) {
      pairs.push_back({kept, merged});
    });
    DuplicateForMerge(inputs.Get(), copies.Get(), members, pairs);
    for (const Pair& pair : pairs) MergeVertices(pair.kept, pair.merged, copies.Get());
  } else {
    // Everything was copied, and each merge counted for the angles at the next one.
    VyrListPtrVyrCell cells;
    inputs.Get()->GetAllCells(cells);
    for (VyrCell* cell : cells) cell->Touch(inputs.Get());
    // No pairs exist yet, so this call only maps the members to their copies; the search that
    // follows runs on the copies themselves.
    DuplicateForMerge(inputs.Get(), copies.Get(), members, pairs);
    FindVerticesToMerge(copies.Get(), tolerance,
                        [&](VyrVertex* kept, VyrVertex* merged) { MergeVertices(kept, merged, copies.Get()); });
  }
  DropCollapsedEdges(members, tolerance);
  VyrBody* const result = GetFactory()->CreateBody();
  targetBodies_.Append(result);
  if (IsAtLevel(VyrKroVersionLevel_Join_BuildBody_Wire)) {
    MergeRepeatedEdges(members, tolerance);
    MakeDomains(result, members);
  } else {
    MakeWires(result, copies.Get(), members);
  }
}

// Goes over the edges twice because two orders matter. The returned members follow the input list,
// which later decides the direction of the wires; the scratch body is filled in the order of
// VyrOrderInputs, which decides the vertex that is kept.
std::vector<VyrHybAssembleWire::Member> VyrHybAssembleWire::CollectEdges(VyrBody* into) const {
  const auto visitEdges = [](const VyrBody& body, const auto& use) {
    for (const VyrDomain* const wire : VyrDomainsOf(&body)) {
      // The dimension is tested in the loop condition, so domains that are not wires are passed
      // over.
      for (int j = 1; wire->GetDimension() == 1 && j <= wire->GetNbCells(); ++j) {
        short sense = 1;
        VyrCell* const edge = wire->GetCell(j, &sense);
        use(static_cast<VyrEdge*>(edge), sense);
      }
    }
  };
  std::vector<Member> members;
  VyrHashTable<VyrEdge> met, taken;
  for (const VyrBody* const body : GetInputBodies()) {
    if (!body) continue;
    visitEdges(*body, [&](VyrEdge* edge, short sense) {
      // An edge used again adds nothing, so the sense of its first use is the one that counts.
      if (met.Insert(edge)) members.push_back({edge, sense});
    });
  }
  // Of vertices that meet the first one keeps its place.
  for (const VyrBody* const body : VyrOrderInputs(GetInputBodies())) {
    visitEdges(*body, [&](VyrEdge* edge, short) {
      if (!taken.Insert(edge)) return;
      VyrWire* const own = into->CreateWire();
      own->AddCell(edge);
      into->AddDomain(own);
    });
  }
  return members;
}

// Gathers vertices greedily: each one still free takes all free neighbours within reach, and a
// vertex once taken gathers no others. With a tolerance of 1 and vertices at 0, 0.8 and 1.6, the
// first takes the second, and the third stays alone although it was only 0.8 from the second.
void VyrHybAssembleWire::FindVerticesToMerge(VyrBody* body, double tolerance,
                                             const std::function<void(VyrVertex*, VyrVertex*)>& use) {
  VyrListPtrVyrCell vertices;
  body->GetAllCells(vertices, 0);
  // A distance equal to the tolerance counts, but for the oldest levels.
  const double margin = IsAtLevel(VyrKroVersionLevel_AssembleWire_EqualityTestWithVyrEpsg)
                            ? GetFactory()->GetTolerance().GetRelativePrecision()
                            : 0;
  // The margin is added to the square of the tolerance. With a tolerance of 0.1 and a margin of
  // 0.000001 the search radius is about 0.100005.
  VyrSpatialHashTable<VyrVertex> near(std::sqrt(tolerance * tolerance + margin));
  for (VyrCell* cell : vertices) {
    auto* const vertex = static_cast<VyrVertex*>(cell);
    near.Insert(vertex, vertex->GetMathPoint());
  }
  VyrHashTable<VyrVertex> merged;
  for (VyrCell* cell : vertices) {
    auto* const vertex = static_cast<VyrVertex*>(cell);
    // The callback may already have merged this vertex away, so it must be skipped before anything
    // is asked of it.
    if (merged.Contains(vertex)) continue;
    near.RemoveFromSpatialHashTable(vertex);
    VyrListPtrVyrVertex others;
    near.RetrieveNeighbours(vertex->GetMathPoint(), others);
    for (VyrVertex* other : others) {
      // Comes before the pair is handed on, because a bad angle stops the whole join instead of
      // leaving out the pair.
      CheckAngleCriteria(vertex, other, body);
      near.RemoveFromSpatialHashTable(other);
      merged.Insert(other);
      use(vertex, other);
    }
  }
}

// Copies what is touched and redirects members and pairs to the images. Without pairs, the caller
// has to touch beforehand whatever must be copied.
void VyrHybAssembleWire::DuplicateForMerge(VyrBody* from, VyrBody* into, std::vector<Member>& members,
                                           std::vector<Pair>& pairs) {
  for (const Pair& pair : pairs) {
    pair.kept->Touch(from);
    pair.merged->Touch(from);
  }
  VyrTopData data(GetSoftwareConfiguration(), GetReport());
  const std::unique_ptr<VyrSmartBodyDuplicator> copier(into->CreateSmartDuplicator(from, &data));
  copier->TransferTouch(1);
  copier->Run();
  // The images can be asked for only while the copier lives, which is until the end of this
  // method.
  for (Member& member : members) member.edge = static_cast<VyrEdge*>(copier->GetImage(member.input));
  for (Pair& pair : pairs) {
    pair.kept = static_cast<VyrVertex*>(copier->GetImage(pair.kept));
    pair.merged = static_cast<VyrVertex*>(copier->GetImage(pair.merged));
  }
}

void VyrHybAssembleWire::MergeVertices(VyrVertex* kept, VyrVertex* merged, VyrBody* body) {
  HybOpeReport(VyrKroJournal::Modification, merged, kept, nullptr, nullptr);
  GetTopoOperator()->SetWorkingBody(body);
  GetTopoOperator()->MergeVertices(kept, merged);
}

// A vertex that bounds two or more edges of the result is a joint and is recorded as deleted,
// although this method leaves it in the body. In an open chain of three edges that is two of the
// four vertices; in a closed one it is all three.
void VyrHybAssembleWire::ReportInnerVertices(const VyrBody* result) {
  VyrListPtrVyrCell vertices;
  result->GetAllCells(vertices, 0);
  for (VyrCell* vertex : vertices) {
    if (vertex->GetNbBoundedCells(result) < 2) continue;
    HybOpeReport(VyrKroJournal::Deletion, vertex, nullptr, nullptr, nullptr);
  }
}

void VyrHybAssembleWire::DropCollapsedEdges(std::vector<Member>& members, double tolerance) {
  // A long edge that closes on itself stays: only what has no length beyond the tolerance goes.
  std::erase_if(members, [&](const Member& member) {
    // This relies on the merge having given both ends the same vertex. With a tolerance of 0.1, a
    // closed edge of length 0.05 goes, while one of the same length between two different vertices
    // stays.
    if (member.edge->GetStartVertex() != member.edge->GetEndVertex() || member.edge->GetLength() > tolerance) {
      return false;
    }
    HybOpeReport(VyrKroJournal::Deletion, member.edge, nullptr, nullptr, nullptr);
    return true;
  });
}

// What lies on the body that has cut a wire is in both its halves.
void VyrHybAssembleWire::MergeRepeatedEdges(std::vector<Member>& members, double tolerance) {
  std::map<std::pair<unsigned, unsigned>, VyrListPtrVyrEdge> betweenEnds;
  std::erase_if(members, [&](const Member& member) {
    // The key ignores direction, so an edge from tag 7 to tag 3 meets one from 3 to 7. It holds a
    // list because edges with the same ends may run apart, as the two halves of a circle do, and
    // then both are kept.
    VyrListPtrVyrEdge& kept =
        betweenEnds[std::minmax(member.edge->GetStartVertex()->GetTag(), member.edge->GetEndVertex()->GetTag())];
    const auto first =
        std::ranges::find_if(kept, [&](const VyrEdge* edge) { return VyrRunsAlong(*member.edge, *edge, tolerance); });
    if (first == kept.end()) {
      kept.Append(member.edge);
      return false;
    }
    // The edge met first stands for the later one, so its place and sense in the members are what
    // remains.
    HybOpeReport(VyrKroJournal::Modification, member.edge, *first, nullptr, nullptr);
    return true;
  });
}

// Older models have one wire for each chain, in the order of its edges.
void VyrHybAssembleWire::MakeWires(VyrBody* result, VyrBody* copies, const std::vector<Member>& members) {
  VyrHashTable<VyrEdge> used;
  VyrListPtrVyrDomain wires;
  for (const Member& member : members) {
    // An edge already placed in a chain must not start a second wire.
    if (used.Contains(member.edge)) continue;
    const std::unique_ptr<VyrCellHashTable> linked(
        CollectLinkedEdges(GetFactory(), GetSoftwareConfiguration(), copies, member.edge));
    VyrListPtrVyrEdge chain;
    short sense = 1;
    SortLinkedEdgesTable(copies, linked.get(), chain, sense);
    VyrWire* const wire = result->CreateWire();
    result->AddDomain(wire);
    wires.Append(wire);
    const VyrVertex* exit = nullptr;
    for (VyrEdge* edge : chain) {
      // The sort gives the sense of the first edge only; the others follow from the vertex where
      // the previous one was left. For edges 1-2, 3-2 and 3-4 with a first sense of 1, the chain
      // leaves at 2, takes the second edge backwards to 3 and the third forwards to 4.
      if (exit) sense = edge->GetStartVertex() == exit ? 1 : -1;
      // Neither end of this edge touches the previous one, so the chain is broken and no sense
      // would be right.
      if (exit && sense == -1 && edge->GetEndVertex() != exit) {
        throw VyrTopOpIntError("TopOpIntHybOpInvalidOrientationManagement_ERR_7557");
      }
      exit = sense == 1 ? edge->GetEndVertex() : edge->GetStartVertex();
      wire->AddCell(edge, sense);
      used.Insert(edge);
    }
  }
  OrientLikeInput(wires, members);
}

void VyrHybAssembleWire::MakeDomains(VyrBody* result, const std::vector<Member>& members) {
  VyrListPtrVyrCell edges;
  VyrRawCollint senses;
  for (const Member& member : members) {
    edges.Append(member.edge);
    // Every edge gets the same value, which is neither of the senses 1 and -1 used elsewhere, so
    // the input directions are not passed on. OrientLikeInput restores them once the builder has
    // filled the list of wires.
    senses.Append(2);
  }
  VyrListPtrVyrDomain wires;
  VyrTopData data(GetSoftwareConfiguration());
  const std::unique_ptr<VyrTopToolsCreateDomains> builder(
      VyrCreateTopCreateDomains(result, edges, senses, wires, &data));
  builder->Run();
  OrientLikeInput(wires, members);
}

// In each wire the edge that came earliest in the input decides: the wire is reversed if it runs
// that edge against its input sense.
void VyrHybAssembleWire::OrientLikeInput(const VyrListPtrVyrDomain& wires, const std::vector<Member>& members) const {
  std::unordered_map<const VyrCell*, std::size_t> numbers;
  for (std::size_t i = 0; i < members.size(); ++i) numbers.emplace(members[i].edge, i);
  for (VyrDomain* const domain : wires) {
    auto* const wire = static_cast<VyrWire*>(domain);
    std::size_t first = members.size();
    for (int i = 1; i <= wire->GetNbCells(); ++i) {
      if (const auto number = numbers.find(wire->GetCell(i)); number != numbers.end()) {
        first = std::min(first, number->second);
      }
    }
    // None of the members lies in this wire, so there is no direction to restore.
    if (first == members.size()) continue;
    const Member& member = members[first];
    short sense = 1;
    wire->GetPosition(member.edge, &sense);
    if (sense != member.sense) {
      wire->Reverse();
      // Reversing the wire turns the edge within it as well, and the choice of the start vertex
      // below needs the new sense.
      sense = static_cast<short>(-sense);
    }
    if (wire->IsClosed()) {
      // A closed wire could begin anywhere, so it is made to begin where the deciding edge is
      // entered: at its start for sense 1, at its end for sense -1.
      wire->SetStartVertex(sense == 1 ? member.edge->GetStartVertex() : member.edge->GetEndVertex());
    }
  }
}

void VyrHybAssembleWire::SimplifyResult(VyrBody* body) {
  VyrListPtrVyrCell edges;
  // A null body leaves the list empty and ends at the next test, just as a body without edges
  // does.
  if (body) body->GetAllCells(edges, 1);
  if (!edges.Size()) return;
  VyrCellHashTable table;
  table.Insert(edges);
  VyrTopData data(GetSoftwareConfiguration(), GetReport());
  VyrSimplifyOperator simplify(GetFactory(), &data);
  simplify.SetBody(body, nullptr);
  simplify.SimplifyCells(table);
  simplify.Run();
}

// ---- Angles

void VyrHybAssembleWire::CheckAngleCriteria(VyrVertex* kept, VyrVertex* merged, VyrBody* body) {
  if (!GetAngleMode()) return;
  // The limit is given in degrees and folded into 0 to 180 degrees, in radians: 350 becomes -10
  // and then 10, and 190 becomes 170.
  const double most = std::abs(std::remainder(GetAngleValue() / VyrRadianToDegree, Vyr2PI));
  VyrListPtrVyrCell edges1, edges2;
  kept->GetBoundedCells(body, edges1);
  merged->GetBoundedCells(body, edges2);
  for (VyrCell* edge1 : edges1) {
    for (VyrCell* edge2 : edges2) {
      if (CheckAngleBetweenEdges(kept, merged, static_cast<VyrEdge*>(edge1), static_cast<VyrEdge*>(edge2), most)) {
        continue;
      }
      VyrKroOutput::GetErr() << " --> Angle Criteria KO entre V1=" << kept->GetTag() << " et V2=" << merged->GetTag();
      constexpr const char* kKey = "TopOpIntHybOpInvalidAngleBetweenEdges_ERR_7559";
      const auto show = [this](VyrCell* a, VyrCell* b) {
        return CallTopToolsCreateDomains(GetFactory(), GetSoftwareConfiguration(), {a, b}, {2, 2}, 0, nullptr);
      };
      VyrThrowDiagnosis(kKey, VyrMakeDiagnosis(kKey, {show(edge1, edge2)}, {show(kept, merged)}));
    }
  }
}

bool VyrHybAssembleWire::CheckAngleBetweenEdges(VyrVertex* vertex1, VyrVertex* vertex2, VyrEdge* edge1, VyrEdge* edge2,
                                                double most) const {
  // An edge whose own two ends meet is not judged against itself, so it may close at any angle.
  if (vertex1 == vertex2 || edge1 == edge2) return true;
  // Away from the vertex, into the edge.
  const auto getWay = [](const VyrEdge* edge, const VyrVertex* vertex) {
    const bool starts = edge->GetStartVertex() == vertex;
    if (!starts && edge->GetEndVertex() != vertex) throw VyrTopOpIntError("TopOpIntBadTopology");
    VyrCrvParam ends[2];
    edge->GetEndParams(ends[0], ends[1]);
    VyrMathVector tangent;
    edge->GetTangent(ends[starts ? 0 : 1], tangent);
    return starts ? tangent : -tangent;
  };
  // The second way is turned round so that a straight passage counts as 0. If the first edge
  // arrives along +x and the second leaves along +x, the ways are -x and +x, and after the turn
  // both are -x. An edge that folds straight back gives 180 degrees.
  const VyrMathVector tangent1 = getWay(edge1, vertex1), tangent2 = -getWay(edge2, vertex2);
  const double angle = tangent1.GetAngleTo(tangent2);
  const bool fits = most >= angle;
  VyrKroOutput::GetOut() << (fits ? "   critere d'angle OK : \n" : "   critere d'angle KO : \n")
                         << "          --> Angle entre E1=" << edge1->GetTag() << "/E2=" << edge2->GetTag()
                         << " pour merger V1=" << vertex1->GetTag() << "/V2=" << vertex2->GetTag()
                         << ") = " << angle * VyrRadianToDegree << " /AngleMax = " << most * VyrRadianToDegree
                         << "\n          --> Tangente E1=" << tangent1 << "\n          --> Tangente E2=" << tangent2
                         << "\n";
  return fits;
}

// ---- Polyhedral wires

unsigned char VyrHybAssembleWire::Is_MixedPolyExactInputs_Allowed() {
  return std::ranges::all_of(GetInputBodies(), [this](VyrBody* body) {
    return !VyrTopTools::IsAKroExactTopology(body) ||
           VyrTopBodyTools::IsBodyPolyLinearCompliant(GetSoftwareConfiguration(), body);
  });
}

int VyrHybAssembleWire::RunPolyOperator() {
  if (IsRunDone()) throw VyrTopOpInError(kRunTwice);
  VyrTopOperator* const front = GetTopOperator();
  // Missing surroundings or an empty input list are answered with the return value 1, whereas a
  // second run throws.
  if (!front || !front->GetSoftwareConfiguration() || !GetFactory() || !GetInputBodies().Size()) return 1;
  // Simplification, the angle limit and separate result bodies are options of the exact join, so
  // their use has a say in which of the two ways is taken.
  const bool hasOptionsOfExactJoin = GetSimplifyMode() || GetAngleMode() || GetReturnSeparateBodies();
  return CountsForPolyhedral(hasOptionsOfExactJoin) ? RunAsExact() : RunPolyJoin(VyrCreatePolyBodyJoinWiresTopOper);
}
