/*
 * Makes a single vertex on a given point, in a domain of its own. The constructors hand the point
 * on as input geometry, Build makes the cells, and the vertex is read back from what has been
 * built.
 */
#include "VyrVertexOperatorExt.h"

#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrKroStream.h"
#include "VyrPoint.h"
#include "VyrRecordWriter.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"

VyrVertexOperatorExt::VyrVertexOperatorExt(VyrGeoFactory* factory, VyrPoint* point, VyrBody* body,
                                           VyrBodyFreezeMode mode, VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal), point_(point) {
  if (point) AddGeometry(point);
}

VyrVertexOperatorExt::VyrVertexOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrPoint* point)
    : VyrGeoToTopOperatorExt(factory, data, nullptr), point_(point) {
  if (point) AddGeometry(point);
}

VyrVertex* VyrVertexOperatorExt::GetVertex() const {
  // Null until something has been built. Cells are counted from 1.
  return GetBuilt() ? static_cast<VyrVertex*>(GetBuilt()->GetCell(1)) : nullptr;
}

VyrDomain* VyrVertexOperatorExt::Build(VyrBody* into) {
  // The constructors let a null point through; it is refused here, before anything is created.
  if (!point_) throw VyrTopOpInError("TopOpInNull");
  VyrVertexInVolume* const domain = into->CreateVertexDomain();
  VyrVertex* const vertex = into->CreateVertex();
  vertex->JoinPoint(point_);
  domain->AddCell(vertex);
  return domain;
}

void VyrVertexOperatorExt::WriteBlock(VyrKroStream& stream) const {
  VyrRecordWriter record(stream, 2);
  record.Write(GetOptions(), kGeoToTopOptions);
  // The flag tells whether a tag follows: without a point the record ends after 0.
  stream.WriteShort(point_ != nullptr);
  if (point_) stream.WriteLong(static_cast<int>(point_->GetPersistentTag()));
}
