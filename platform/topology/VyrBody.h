#pragma once
#include "VyrTopology.h"

enum VyrBodyFreezeMode : int;

// Ordered set of domains in one factory. Domains and cells may belong to several bodies: adding copies nothing, and
// what another body uses outlives this one. Made by the factory (VyrGeoFactory::CreateBody). New cells belong to the
// factory and stay alive without a domain, also when the body goes first. A frozen body still gains and loses whole
// domains.
class VyrBody : public VyrTopology {
public:
  VYR_META_CLASS(VyrBody, VyrTopology)
  static constexpr int kTypeId = 0x8000004;
  explicit VyrBody(VyrGeoFactory* factory);

  int GetTypeId() const override { return kTypeId; }
  int GetDimension() const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

  // Cells without vertices or loops, and without geometry unless it is given.
  VyrVertex* CreateVertex(VyrPoint* point = nullptr);
  VyrEdge* CreateEdge(VyrEdgeCurve* curve = nullptr, short orientation = 1);
  VyrFace* CreateFace(VyrSurface* surface = nullptr, short orientation = 1);
  VyrVolume* CreateVolume();
  VyrCell* CreateCell(int dimension);
  // Empty and unattached. Space 3 for wires, shells, lumps and free vertices, 2 for loops and vertices in a face.
  VyrDomain* CreateDomain(int dimension, int spaceDimension = 3, int location = 3);
  VyrWire* CreateWire();
  VyrLoop* CreateLoop(int location = 1);
  VyrShell* CreateShell(int location = 3);
  VyrLump* CreateLump();
  VyrVertexInVolume* CreateVertexDomain();
  // Marks the body, all that it holds and all that it makes from then on as polyhedral.
  void MarkPolyhedral();
  // Copies a source, which may be this very body, into this body. The caller deletes the duplicator.
  VyrSmartBodyDuplicator* CreateSmartDuplicator(VyrBody* source, VyrTopData* data);
  // Completed(1) on behalf of an operator.
  void Freeze(VyrKroOperator* owner = nullptr);
  void Completed(int check = 0, const char* label = "", VyrTopData* data = nullptr) override;

  // All domains have one dimension; false when empty.
  bool IsHomogeneous() const;
  // No edge bounds more than two faces.
  bool IsManifold() const;
  int GetNbCells(int dimension) const;
  // Edges by uses: a wire that runs forth and back over n edges counts 2n.
  void CountCells(int& vertices, int& edges, int& faces, int& volumes) const;
  // Domains of the body and of its volumes, each once; no loops.
  void GetAllDomains(VyrListPtrVyrDomain& domains, int lowest = 0, int highest = 3) const;
  // Sorts cells into connected groups, group after group, and answers their number. Faces join through an edge, edges
  // through a vertex. The orientations make each group of faces a coherent shell.
  int GroupConnectedCells(const VyrListPtrVyrCell& cells, VyrListPtrVyrCell& ordered, VyrRawCollint& sizes,
                          VyrRawCollint* orientations = nullptr) const;
  // Border cells that the given cells use once.
  void GetBorderOfCells(const VyrListPtrVyrCell& cells, VyrListPtrVyrCell& border) const;

private:
  template <class T>
  T* Mark(T* made) const;
};
