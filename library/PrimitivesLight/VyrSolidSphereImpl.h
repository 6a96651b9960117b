#pragma once
#include "VyrMathPoint.h"
#include "VyrOperatorIds.h"
#include "VyrSolidSphere.h"

// Builds the sphere on its first run; a further run changes nothing. Four faces on two sphere surfaces, one for each
// half, meet along the equator and two half meridians. A radius that makes no sphere throws.
class VyrSolidSphereImpl : public VyrSolidSphere {
public:
  VYR_META_CLASS(VyrSolidSphereImpl, VyrSolidSphere)
  VyrSolidSphereImpl(VyrGeoFactory* factory, const VyrMathPoint& centre, double radius, VyrKroJournalList* journal);
  VyrSolidSphereImpl(VyrGeoFactory* factory, VyrTopData* data, const VyrMathPoint& centre, double radius);

  int Run() override;
  int RunOperator() override;
  const VyrString* GetOperatorId() override { return &VyrOperatorId_SolidSphere; }
  VyrExtKroReplay* IsRecordable(short& major, short& minor) override;
  void WriteInput(VyrKroStream& stream) override;

private:
  void Build(VyrBody* body);

  VyrMathPoint centre_;
  double radius_;
  bool hasTopData_;  // made with configuration and journal, not with a journal alone
  bool isDone_ = false;
};
