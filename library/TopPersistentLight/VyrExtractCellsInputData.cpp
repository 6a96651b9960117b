/*
 * Keeps the choice made for one input body and turns it into cells, a dump or a record. Write and
 * Read follow the same order: version, body, table, complementary flag. Read does not fill the
 * object it is called on but appends a new input to the operator behind front, which also keeps
 * the table that was read.
 */
#include "VyrExtractCellsInputData.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrErrors.h"
#include "VyrExtractCellsImpl.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"
#include "VyrWithReason.h"
#include "VyrqmoBodyUtil.h"

void VyrRefuseExtraction(const char* reason) {
  throw VyrWithReason(VyrTopOpInError("TopOpIntInvalidInput"), reason);
}

namespace {
constexpr short kVersion = 2;
}

int VyrExtractCellsInputData::GetDimension() const {
  // Without a table the whole body is meant, and the complement of a whole body is nothing.
  if (!cells_) return complementary_ ? -1 : body_->GetDimension();
  const VyrCell* const first = cells_->Get(1);
  return first ? first->GetDimension() : -1;
}

void VyrExtractCellsInputData::GetCells(int dimension, VyrCellHashTable& cells) const {
  VyrListPtrVyrCell all;
  body_->GetAllCells(all, dimension);
  VyrCellHashTable known;
  known.Insert(all);
  if (cells_) {
    for (const VyrCell* const cell : *cells_) {
      // The known cells all have the asked dimension, so this refuses cells of another dimension
      // as well as cells of another body.
      if (!known.Contains(cell)) VyrRefuseExtraction("a chosen cell is not in its body");
    }
  }
  for (VyrCell* const cell : all) {
    // With faces A, B and C and a table of A, a plain input gives A and a complementary one B and
    // C. The cells come in the order of the body, not of the table.
    if (!cells_ || cells_->Contains(cell) != complementary_) cells.Insert(cell);
  }
}

void VyrExtractCellsInputData::DumpObj(VyrKroOutput& out) {
  VyrqmoStreamableAlgoElt::DumpObj(out);
  if (body_) out << "\x95 BodyTag = " << body_->GetTag() << "\n";
  out << "\x95 ComplementaryMode = " << (complementary_ ? "TRUE" : "FALSE") << "\n";
  if (cells_) {
    VyrqmoUtilDebug::DumpHashTable(out, *cells_, "CellHT");
  } else {
    out << "\x95 CellHT = NULL\n\n";
  }
}

void VyrExtractCellsInputData::Write(VyrKroStream& stream) {
  stream.WriteShort(kVersion, "iVersion");
  VyrqmoBodyUtil::StreamBody(stream, body_);
  // Tells a missing table, which means the whole body, from an empty one.
  stream.WriteBoolean(cells_, "HTExists");
  if (cells_) {
    stream.WriteLong(cells_->Size(), "HTSize");
    for (const VyrCell* const cell : *cells_) VyrqmoBodyUtil::StreamCell(stream, cell);
  }
  stream.WriteBoolean(complementary_);
}

int VyrExtractCellsInputData::Read(VyrKroStream& stream, VyrGeoFactory* container, VyrPersistentOperator* front) {
  short version = -1;
  if (!container || !front || !stream.ReadShort(version, "iVersion") || version < 1 || version > kVersion) {
    throw VyrqmoCreateInvalidInternalDataError();
  }
  VyrBody* const body = VyrqmoBodyUtil::UnStreamBody(stream, container);
  // Version 1 has no flag here, as its records always hold a table.
  bool hasTable = version == 1, complementary = false;
  VyrCellHashTable cells;
  if (version == 1) {
    VyrqmoBodyUtil::UnStreamCellHashTable(stream, container, cells);
  } else if (!stream.ReadBoolean(hasTable, "HTExists")) {
    return 0;
  } else if (hasTable) {
    int count = 0;
    // A count that cannot fit in the rest of the stream is refused before the loop starts.
    if (!stream.ReadLong(count, "HTSize") || count < 0 || count > stream.GetNbValuesLeft()) return 0;
    for (int i = 0; i < count; ++i) {
      VyrCell* const cell = VyrqmoBodyUtil::UnStreamCell(stream, container);
      if (!cell) return 0;
      cells.Insert(cell);
    }
  }
  if (!stream.ReadBoolean(complementary)) return 0;
  auto& op = static_cast<VyrExtractCellsImpl&>(*front->GetPersistentOperatorImpl());
  // The input holds a mere pointer to its table, so the local one is copied into a list of the
  // operator, where it stays in place as others are added.
  return op.Append(body, hasTable ? op.KeepRecordedCells(cells) : nullptr, complementary);
}
