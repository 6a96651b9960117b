#pragma once
#include <optional>

#include "VyrHashTable.h"
#include "VyrRibForward.h"

// What may merge with its neighbours once a skin is sewn in: the edges of faces along the seam, or only those between a
// face and its loop extension, and edges that the owner names.
class SewingSeam {
public:
  void SetOnlyExtensions() { onlyExtensions_ = true; }
  bool IsOnlyExtensions() const { return onlyExtensions_; }
  // All edges of the skin, unless some are given.
  void SetWithSkin() { withSkin_ = true; }
  void SetSkinEdges(const VyrListPtrVyrEdge& edges) { skinEdges_ = edges; }
  void SetOtherEdges(const VyrListPtrVyrEdge& edges) { otherEdges_ = edges; }

  void AddFaces(const VyrListPtrVyrFace& faces) { faces_.Append(faces); }
  // It counts with its pieces, once it is split.
  void AddFaceToSplit(VyrFace* face) { facesToSplit_.Append(face); }
  void FollowSplit(VyrFace* face, const VyrListPtrVyrFace& pieces);
  void RemoveFaces(const VyrListPtrVyrGeometry& faces) { faces_.Remove(faces); }
  VyrListPtrVyrEdge& GetExtensionEdges() { return extensionEdges_; }
  // Gives each given edge to a function that may replace it.
  template <class Follow>
  void FollowEdges(Follow follow) {
    follow(otherEdges_);
    if (skinEdges_) follow(*skinEdges_);
  }

  bool HasFaces() const { return faces_.Size() > 0; }
  void GetEdges(VyrCellHashTable& edges) const;
  // Of the skin, whose faces are given as they were transferred.
  void GetSkinEdges(const VyrListPtrVyrCell& skin, VyrCellHashTable& edges) const;

private:
  bool onlyExtensions_ = false;
  bool withSkin_ = false;
  std::optional<VyrListPtrVyrEdge> skinEdges_;
  VyrListPtrVyrEdge otherEdges_;
  VyrListPtrVyrEdge extensionEdges_;
  VyrListPtrVyrFace faces_;
  VyrListPtrVyrFace facesToSplit_;
};
