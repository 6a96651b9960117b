#pragma once
#include <functional>

#include "VyrRefuse.h"
#include "VyrTopHealVertex.h"

// A vertex whose edges and faces stand in no turning order: on a wire, or where several shells meet. It is never
// frozen. Questions that need an order are refused: a null pointer is reported and the answer is neutral.
class VyrTopHealUnorderedVertex : public VyrTopHealVertex {
public:
  VYR_META_CLASS(VyrTopHealUnorderedVertex, VyrTopHealVertex)
  using VyrTopHealVertex::VyrTopHealVertex;

  // Throws when a face or a following edge is asked for; so does NextHealEdge.
  VyrTopOpEdge* NextEdge(VyrTopOpFace** face = nullptr, VyrTopOpEdge** following = nullptr) override;
  VyrTopHealEdge* NextHealEdge(VyrTopHealFace** face = nullptr, VyrTopHealEdge** following = nullptr) override;
  // Completes the vertex; its cells stay as they were met.
  void Order() override;

  VyrShell* GetShell() override { return VyrRefuse(); }
  void SetShell(VyrShell*) override { VyrKronull(); }
  void GetSmoothSectors(VyrListPtrVyrTopOpSmoothSector&) override { VyrKronull(); }
  VyrTopOpEdge* GetPreviousEdge(VyrTopOpEdge*) override { return VyrRefuse(); }
  VyrTopOpEdge* GetNextEdge(VyrTopOpEdge*) override { return VyrRefuse(); }
  VyrTopOpFace* GetPreviousFace(VyrTopOpFace*) override { return VyrRefuse(); }
  VyrTopOpFace* GetNextFace(VyrTopOpFace*) override { return VyrRefuse(); }
  VyrTopOpEdge* GetAdjacentEdgeOnFace(VyrTopOpEdge*, VyrTopOpFace*) override { return VyrRefuse(); }
  void Freeze() override { VyrKronull(); }
  VyrTopHealLoopCorner* GenLoopCornerAtBorderEdge(VyrTopHealEdge*) override { return VyrRefuse(); }
  bool FreezeForBigGapAndSmallEdge() override { return VyrRefuse(false); }

protected:
  // Throws.
  void GetOpenStart(VyrEdge*& edge, VyrFace*& face, bool& done) override;
  // The edge ends here; `getOther` finds or makes the vertex at its other end, where it is not known yet.
  void Link(VyrTopHealEdge* edge, const std::function<VyrTopHealVertex*(VyrVertex*)>& getOther);
  // Objects that are made around the vertex meanwhile are neutral.
  void CompleteAsNeutral();
  // Each once.
  void CollectCells(VyrListPtrVyrCell& edges, VyrListPtrVyrCell& faces, VyrListPtr<VyrDomain>& domains);

  VyrFace* GetSingleFaceOfEdge(VyrEdge*) override { return VyrRefuse(); }
  VyrEdge* GetFirstEdgeInFace(VyrEdge*, VyrEdge*, VyrFace*, bool&) override { return VyrRefuse(); }
  VyrEdge* GetInitEdge() override { return VyrRefuse(); }
  VyrFace* GetInitFace(VyrEdge*) override { return VyrRefuse(); }
};
