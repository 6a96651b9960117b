#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "VyrAdvancedExtTopOperator.h"
#include "VyrCellHashTableKro.h"
#include "VyrKroDiagnosis.h"
#include "VyrOperatorIds.h"
#include "VyrRef.h"
#include "VyrSelectEdgePropagateMode.h"

// Inputs, run, result and record of the selection of edges. The ways to go on from an edge are classes of their own.
class VyrSelectEdgeImpl : public VyrAdvancedExtTopOperator {
public:
  VYR_META_CLASS(VyrSelectEdgeImpl, VyrAdvancedExtTopOperator)
  VyrSelectEdgeImpl(VyrGeoFactory* factory, VyrBody* body, VyrSoftwareConfiguration* configuration,
                    const VyrEdgeHashTable& edges, VyrSelectEdgePropagateMode mode);
  ~VyrSelectEdgeImpl() override;

  void SetGuideEdges(const VyrEdgeHashTable& edges) { guides_ = edges; }
  void SetStoppingEdges(const VyrEdgeHashTable& edges) { stops_ = edges; }
  void SetTangencyMaxAngle(double angle) { tangencyAngle_ = angle; }
  // Null before a run and after one that has failed; the second one throws instead.
  VyrCellHashTable* GetSelectedEdges() const { return selected_.get(); }
  const VyrCellHashTable& RequireSelectedEdges() const;

  void WriteInput(VyrKroStream& stream) override;
  void Dump(VyrKroOutput& out) override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DumpOutput(VyrKroOutput& out) override;
  int CheckOutput(VyrKroOutput&) override { return 0; }
  int RunAdvancedOperator() override;

  const VyrString* GetOperatorId() override { return GetDefaultOperatorId(); }
  static const VyrString* GetDefaultOperatorId() { return &VyrOperatorId_VyrSelectEdge; }
  VyrExtKroReplay* IsRecordable(short& major, short& minor) override;
  bool ReadInput(VyrKroStream& stream, int version, short flag);
  void WriteOutput(VyrKroStream& stream) override;
  bool ValidateOutputExt(VyrKroStream& recorded, VyrKroOutput& out, int version) override;
  void DumpOutputExt(VyrKroStream& recorded, VyrKroOutput& out, int version) override;

private:
  struct Record;

  void CheckInput() const;
  void SelectChain(VyrCellHashTable& selected);
  void SelectRows(VyrCellHashTable& selected);
  VyrRef<VyrKroDiagnosis> MakeDiagnosis(const char* key, const VyrListPtrVyrCell& cells) const;
  // The recorded edges, read once.
  const VyrEdgeHashTable& GetReference(VyrKroStream& recorded);

  VyrEdgeHashTable inputs_, guides_, stops_;
  VyrFaceHashTable faces_;  // stands in records only
  std::optional<VyrEdgeHashTable> reference_;
  VyrSelectEdgePropagateMode mode_;
  std::unique_ptr<VyrCellHashTable> selected_;
  std::optional<double> tangencyAngle_;
  bool isTest_ = false;  // stands in records and dumps only
  struct Shown {
    VyrRef<VyrKroDiagnosis> warning;
    std::vector<unsigned int> bodies;  // by tag: the host may have removed them
  };
  std::vector<Shown> shown_;
};
