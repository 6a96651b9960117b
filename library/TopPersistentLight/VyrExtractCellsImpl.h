#pragma once
#include <list>
#include <optional>

#include "VyrExtractCellsOpe.h"
#include "VyrPersistentExtTopOperator.h"

// What the extraction of cells knows and does behind its front.
class VyrExtractCellsImpl : public VyrPersistentExtTopOperator {
public:
  VYR_META_CLASS(VyrExtractCellsImpl, VyrPersistentExtTopOperator)
  VyrExtractCellsImpl(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* body,
                      const VyrCellHashTableKro& cells);
  VyrExtractCellsImpl(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* body,
                      const VyrListPtrVyrCell& cells);
  VyrExtractCellsImpl(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, EfficiencyMode mode,
                      VyrPersistentCellInfra* infrastructure);

  // ---- As told by the front
  void SetComplementaryMode(bool on) { complementary_ = on; }
  void SetDomainsOrientationPriority(const VyrListPtrVyrDomain& domains) { priorityDomains_ = domains; }
  void SetVolumicResult(bool on) { volumicResult_ = on; }
  int Append(VyrBody* body, const VyrCellHashTable* cells, bool complementary);
  int Append(VyrPersistentBody* body, const VyrCellHashTable* cells, bool complementary);
  int GetInvertedCells(VyrListPtrVyrCell& cells) const;

  void RequireDefinitionOfInputAndOutputObjects() override;
  int RunPersistentOperator() override;
  unsigned char Is_MixedPolyExactInputs_Allowed() override { return 0; }

  // ---- Records
  const std::string* GetOperatorId() override { return &VyrOperatorId_VyrExtractCells; }
  VyrExtKroReplay* IsRecordable(short& major, short& minor) override;
  void WriteInput(VyrKroStream& stream) override;
  void WriteOutput(VyrKroStream& stream) override;
  bool ValidateOutputExt(VyrKroStream& recorded, VyrKroOutput& out, int version) override;
  void Dump(VyrKroOutput& out) override;
  void DumpOutput(VyrKroOutput& out) override;
  void DumpOutputExt(VyrKroStream& recorded, VyrKroOutput& out, int version) override;
  static VyrExtractCellsOpe* Load(VyrKroStream& stream, short major, short minor);
  // Cells of an input that was read, for as long as the operator lives.
  const VyrCellHashTable* KeepRecordedCells(const VyrCellHashTable& cells) {
    return &recordedCells_.emplace_back(cells);
  }

protected:
  std::unique_ptr<VyrqmoStreamableAlgoElt> CreateEmptyInputData() override;

private:
  // Of the basic mode; throws without them.
  const VyrCellHashTable& GetInputCells() const;
  // Those given or all others, each once.
  VyrListPtrVyrCell SelectCells(const VyrBody* body) const;
  void CheckPriorityDomains(const VyrBody* body) const;
  int RunBasic(VyrPersistentBody*& result);
  void RunFast(VyrPersistentBody*& result, VyrRef<VyrKroJournalList>& journal);
  bool ReadInput(VyrKroStream& stream, short version);
  const VyrListPtrVyrCell& ReadReferenceOutput(VyrKroStream& recorded);

  const VyrCellHashTable* cells_ = nullptr;  // the caller's, or the next one
  VyrCellHashTable ownCells_;
  const EfficiencyMode mode_;
  bool complementary_ = false;
  bool volumicResult_ = false;
  VyrListPtrVyrDomain priorityDomains_;
  VyrqmoChainMaster* inputs_;          // of the fast mode; the context owns it
  VyrHashTable<VyrBody> inputBodies_;  // of these inputs
  std::list<VyrCellHashTable> recordedCells_;

  // Of the last run in the basic mode: the cells, and beside them the sense of each in its source.
  VyrListPtrVyrCell extracted_;
  VyrRawCollint orientations_;
  std::optional<VyrListPtrVyrCell> referenceInverted_;
};
