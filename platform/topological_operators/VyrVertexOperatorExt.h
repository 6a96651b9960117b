#pragma once
#include "VyrGeoToTopOperatorExt.h"

// Makes a body with one vertex whose macro point gathers the given point.
class VyrVertexOperatorExt : public VyrGeoToTopOperatorExt {
public:
  VYR_META_CLASS(VyrVertexOperatorExt, VyrGeoToTopOperatorExt)
  VyrVertexOperatorExt(VyrGeoFactory* factory, VyrPoint* point, VyrBody* body, VyrBodyFreezeMode mode,
                       VyrKroJournalList* journal);
  VyrVertexOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrPoint* point);

  VyrVertex* GetVertex() const;

protected:
  VyrDomain* Build(VyrBody* into) override;
  void WriteBlock(VyrKroStream& stream) const override;

private:
  VyrPoint* point_;
};
