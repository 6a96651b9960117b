/*
 * Wraps the splitting of an edge as an operator that can be run, dumped and recorded. SetSplitEdge
 * must come before the run, since without it RunOperator does nothing. The same flag decides
 * whether the edge and face appear in the dump and in the recorded input. Results are kept in two
 * parallel lists, one of pieces and one of their positions.
 */
#include "VyrTopTopOperator.h"

#include <cstdlib>
#include <memory>

#include "LocationRecord.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrKroOutput.h"
#include "VyrOperatorIds.h"
#include "VyrQuillonLightFactory.h"
#include "VyrTopologicalOperator.h"

VyrTopTopOperator::VyrTopTopOperator(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body)
    : VyrTopOperator(factory, topData), body_(body) {}

void VyrTopTopOperator::SetSplitEdge(VyrEdge* edge, VyrFace* face) {
  splitsEdge_ = true;
  edge_ = edge;
  face_ = face;
}

// Clears the results of an earlier run first, so a run without an edge leaves both lists empty. It
// returns 0 in that case too.
int VyrTopTopOperator::RunOperator() {
  pieces_.RemoveAll();
  positions_.RemoveAll();
  if (!splitsEdge_ || !edge_) return 0;
  int count = 0;
  short* positions = nullptr;
  const std::unique_ptr<VyrEdge*, decltype(&std::free)> pieces(
      VyrTopologicalOperator(GetFactory(), GetTopData(), body_).SplitEdge(edge_, face_, count, &positions), &std::free);
  // SplitEdge sets positions, so it can be taken over only after that call. Both arrays are freed
  // here once their entries are copied.
  const std::unique_ptr<short, decltype(&std::free)> held(positions, &std::free);
  for (int i = 0; i < count; ++i) {
    pieces_.Append(pieces.get()[i]);
    positions_.Append(positions[i]);
  }
  return 0;
}

const VyrString* VyrTopTopOperator::GetOperatorId() {
  return &VyrOperatorId_VyrTopTopOperator;
}

VyrExtKroReplay* VyrTopTopOperator::IsRecordable(short& major, short& minor) {
  major = 2, minor = 1;
  return new VyrQuillonLightFactory;
}

void VyrTopTopOperator::RequireDefinitionOfInputAndOutputObjects() {
  for (VyrGeometry* const input :
       {static_cast<VyrGeometry*>(body_), static_cast<VyrGeometry*>(edge_), static_cast<VyrGeometry*>(face_)}) {
    // The face and the edge may be null, and only objects that exist are declared.
    if (input) AddInputObject(input, VyrTopCheckJournalInputObject);
  }
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

void VyrTopTopOperator::Dump(VyrKroOutput& out) {
  const auto tag = [](const VyrGeometry* object) { return object ? object->GetTag() : 0; };
  out << " Body                                  :" << tag(body_) << "\n";
  out << " SplitEdge spec                        :" << splitsEdge_ << "\n";
  if (!splitsEdge_) return;
  out << " Edge                                  :" << tag(edge_) << "\n";
  out << " Face                                  :" << tag(face_) << "\n";
}

void VyrTopTopOperator::WriteInput(VyrKroStream& stream) {
  VyrTopOperator::WriteInput(stream);
  LocationRecordWriter record(stream);
  record.WriteTag(body_, "BodyTag");
  record.WriteShort(0, "ReservedForFutureUse");
  record.WriteShort(splitsEdge_, "SplitEdgeSpec");
  // The record is shorter without a split, so a reader must look at the flag before it expects the
  // two tags.
  if (!splitsEdge_) return;
  record.WriteTag(edge_, "EdgeTag");
  record.WriteTag(face_, "FaceTag");
}
