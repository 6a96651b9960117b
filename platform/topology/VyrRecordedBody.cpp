/*
 * Writes and reads the result body of an operator, and compares a recorded body with a new one. As
 * the two share no objects, cells are paired by place and by the number of their border cells, one
 * dimension after another. A separate check asks each cell of a body whether it is sound.
 */
#include "VyrRecordedBody.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"
#include "VyrMathBox.h"
#include "VyrOperatorRecord.h"
#include "VyrSpatialHashTable.h"
#include "VyrTolerance.h"
#include "VyrTopCheckJournal.h"

void VyrReadInputBodies(const VyrOperatorRecord& record, VyrListPtrVyrBody& first, VyrListPtrVyrBody& second) {
  for (const VyrOperatorRecord::Input& input : record.inputs) {
    // Nulls and other objects are passed over, so positions in the two lists need not match those
    // in the record.
    if (!input.object || !input.object->IsATypeOf(VyrBody::kTypeId)) continue;
    if (input.type == VyrTopCheckJournalInputBody) first.Append(static_cast<VyrBody*>(input.object));
    if (input.type == VyrTopCheckJournalInputObject) second.Append(static_cast<VyrBody*>(input.object));
  }
}

void VyrWriteResultBody(VyrKroStream& stream, VyrBody* body) {
  // The flag goes first, since the reader decides by it whether a body follows.
  stream.WriteBoolean(body != nullptr, "HasResult");
  if (body) stream.WriteGeometry({body}, "Result");
}

VyrTopCheckJournal* VyrReadResultBody(VyrKroStream& stream, VyrTopOperator* op) {
  bool hasBody = false;
  VyrListPtrVyrBody bodies;
  if (stream.ReadBoolean(hasBody, "HasResult") && hasBody) stream.ReadGeometry(1, bodies, "Result");
  VyrBody* const body = bodies[1];
  return new VyrTopCheckJournal(op, body ? body->GetFactory() : nullptr, nullptr, body);
}

namespace {

VyrMathPoint GetPlaceInside(const VyrCell& cell) {
  VyrMathBox box;
  // A volume is placed by the centre of its box, and by its representative point if it has no box.
  // Both bodies go by the same rule, so equal cells get comparable places.
  const bool isVolume = cell.GetDimension() == 3 && cell.GetBoundingBox(box);
  return isVolume ? box.GetCenter() : cell.GetRepresentativePoint();
}

// Cell of the other body in the same place with as many border cells, for each cell of one dimension.
bool AreMatched(const VyrBody& a, const VyrBody& b, int dimension, double tolerance) {
  VyrListPtrVyrCell cells, others;
  a.GetAllCells(cells, dimension);
  b.GetAllCells(others, dimension);
  // Equal counts, together with the removal of each twin below, make the pairing hold in both
  // directions.
  if (cells.Size() != others.Size()) return false;
  VyrSpatialHashTable<VyrCell> table(tolerance);
  for (VyrCell* other : others) table.Insert(other, GetPlaceInside(*other));
  const auto countBorder = [&](const VyrCell* cell) {
    VyrListPtrVyrCell border;
    // Vertices have no border and count 0, so their place alone decides.
    if (dimension > 0) cell->GetAllCells(border, dimension - 1);
    return border.Size();
  };
  for (VyrCell* cell : cells) {
    VyrListPtrVyrCell near;
    table.RetrieveNeighbours(GetPlaceInside(*cell), near);
    const auto twin = std::find_if(near.begin(), near.end(),
                                   [&](const VyrCell* other) { return countBorder(other) == countBorder(cell); });
    if (twin == near.end()) return false;
    // A twin serves once. Otherwise two edges in one place could both match a single edge there,
    // and an edge elsewhere in the other body would go unnoticed.
    table.RemoveFromSpatialHashTable(*twin);
  }
  return true;
}

}  // namespace

bool VyrIsRecordedBody(VyrTopCheckJournal* recorded, VyrBody* body, VyrKroOutput& out) {
  const VyrBody* const known = recorded ? recorded->GetCheckedBody() : nullptr;
  // The resolution of the new body sets how far twins may lie apart; without a body the value is
  // not used.
  return VyrAreSameBodies(known, body, body ? body->GetTolerance().GetResolution() : 0.0, out);
}

bool VyrAreSameBodies(const VyrBody* known, const VyrBody* body, double tolerance, VyrKroOutput& out) {
  // True when both are missing, false when just one is.
  bool isSame = !known == !body;
  if (known && body) {
    isSame = known->GetNbDomains() == body->GetNbDomains();
    // Goes from vertices to volumes and stops at the first difference, so the output names one
    // dimension at most.
    for (int dimension = 0; isSame && dimension <= 3; ++dimension) {
      isSame = AreMatched(*known, *body, dimension, tolerance);
      if (!isSame) out << "Cells of dimension " << dimension << " differ\n";
    }
  }
  out << "Result body : " << (isSame ? "OK\n" : "KO\n");
  return isSame;
}

int VyrCheckBody(VyrGeometry* object, VyrKroOutput& out) {
  // What is no topology has no cells to check and counts as sound.
  if (!object || !object->IsATypeOf(VyrTopology::kTypeId)) return 0;
  VyrListPtrVyrCell cells;
  static_cast<VyrTopology*>(object)->GetAllCells(cells);
  int diagnosis = 0;
  for (const VyrCell* cell : cells) {
    if (cell->Check()) continue;
    out << cell->GetTypeName() << "#" << cell->GetTag() << " is not sound\n";
    // The loop goes on, so that every unsound cell is named.
    diagnosis = 2;
  }
  return diagnosis;
}
