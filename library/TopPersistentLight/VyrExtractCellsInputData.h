#pragma once
#include "VyrqmoStreamableAlgoElt.h"

// One of several bodies from which cells are extracted, with the choice among its cells. Owns neither.
class VyrExtractCellsInputData : public VyrqmoStreamableAlgoElt {
public:
  VYR_META_CLASS(VyrExtractCellsInputData, VyrqmoStreamableAlgoElt)
  // Outside a chain it only reads others.
  VyrExtractCellsInputData() = default;
  // Without a table the whole body is meant; a complementary input means what is not in its table.
  VyrExtractCellsInputData(VyrqmoChainMaster* chain, VyrBody* body, const VyrCellHashTable* cells, bool complementary)
      : VyrqmoStreamableAlgoElt(chain), body_(body), cells_(cells), complementary_(complementary) {}

  VyrBody* GetBody() const { return body_; }
  bool IsWholeBody() const { return !cells_; }
  // Dimension of the cells that are meant, -1 when there are none or the choice makes no sense.
  int GetDimension() const;
  // Appends the cells that are meant. Throws an input error for one that is not a cell of this dimension in the body.
  void GetCells(int dimension, VyrCellHashTable& cells) const;

  void DumpObj(VyrKroOutput& out) override;
  void Write(VyrKroStream& stream) override;
  // Reads an input and appends it to the operator.
  int Read(VyrKroStream& stream, VyrGeoFactory* container, VyrPersistentOperator* front) override;

private:
  VyrBody* body_ = nullptr;
  const VyrCellHashTable* cells_ = nullptr;
  bool complementary_ = false;
};

// An input error that tells the caller what is wrong with the chosen cells.
[[noreturn]] void VyrRefuseExtraction(const char* reason);
