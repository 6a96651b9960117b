#pragma once
#include "VyrOperatorIds.h"
#include "VyrTopOperator.h"

// Makes a new body from the faces of a shell body that are not to be removed. It shares them with that body, which
// stays as it is; what is no longer connected becomes several shells. Faces of other bodies are left out.
class VyrRemoveFacesInShell : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrRemoveFacesInShell, VyrTopOperator)
  static constexpr short kRecordVersion = 3;
  VyrRemoveFacesInShell(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body, const VyrListPtrVyrCell* faces);

  void SetInitialBody(VyrBody* body) { body_ = body; }
  // Adds to the faces given before.
  void SetFacesToRemove(const VyrListPtrVyrCell& faces) { faces_.Append(faces); }
  // The new shells are oriented afresh instead of like the old ones.
  void SetUsingOrientationOFF() { keepsOrientation_ = false; }
  // 1: the run refuses a body with an edge of three or more faces.
  void SetCheckManifold(short on) { checksManifold_ = on; }

  int RunOperator() override;
  const VyrString* GetOperatorId() override { return GetDefaultOperatorId(); }
  static const VyrString* GetDefaultOperatorId() { return &VyrOperatorId_VyrRemoveFacesInShell; }
  VyrExtKroReplay* IsRecordable(short& major, short& minor) override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void Dump(VyrKroOutput& out) override;
  void WriteInput(VyrKroStream& stream) override;
  // Reads what follows the version in a record; false when the record is damaged.
  virtual bool ReadInput(VyrKroStream& stream, short version);

  // Throws unless the body is made of shells that hold all the cells, which are faces; a strict check also wants it
  // manifold. Answers 0 without a body, else 1.
  static int CheckFaces(const VyrBody* body, const VyrListPtrVyrCell& cells, bool isStrict);
  // The run makes that check itself at recent levels; at older ones the operator's maker does.
  static bool ChecksInRun(VyrSoftwareConfiguration* configuration);

private:
  void Build(VyrBody* result);
  VyrRawCollint GetOrientations(const VyrListPtrVyrCell& faces) const;
  void Report(const VyrBody* result, const VyrCellHashTable& removed, const VyrListPtrVyrCell& oldBorder);

  VyrBody* body_;
  VyrListPtrVyrCell faces_;
  bool keepsOrientation_ = true;
  short checksManifold_ = 0;
};
