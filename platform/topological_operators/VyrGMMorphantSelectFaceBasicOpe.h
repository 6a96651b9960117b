#pragma once
#include "VyrAdvancedOperator.h"

// How a selection grows from its seed faces.
enum VyrGMMorphantSelectFacePropagateMode : int { VyrGMMorphantSelectSeedsOnly = 0 };

// Selection of faces by propagation. Mode 0 gives back the seed faces, any other one throws.
class VyrGMMorphantSelectFaceBasicOpe : public VyrAdvancedOperator {
public:
  VYR_META_CLASS(VyrGMMorphantSelectFaceBasicOpe, VyrAdvancedOperator)
  VyrGMMorphantSelectFaceBasicOpe(VyrTopData* data, VyrBody* body, const VyrListPtrVyrFace& seeds,
                                  VyrGMMorphantSelectFacePropagateMode mode);
  int RunOperator() override;
};

VyrGMMorphantSelectFaceBasicOpe* VyrCreateLiveSelectFaceBasicOpe(VyrTopData* data, VyrBody* body,
                                                                 const VyrListPtrVyrFace& seeds,
                                                                 VyrGMMorphantSelectFacePropagateMode mode,
                                                                 const VyrListPtrVyrCell* cells);
VyrGMMorphantSelectFaceBasicOpe* VyrCreateLiveSelectFaceBasicOpe(VyrTopData* data, VyrBody* body,
                                                                 const VyrListPtrVyrFace& seeds,
                                                                 VyrGMMorphantSelectFacePropagateMode mode,
                                                                 VyrListPtrVyrFace* selected);
// Answer 0, or negative on failure.
long VyrGMMorphantSelectFacesBasic(VyrBody* body, const VyrListPtrVyrFace& seeds,
                                   VyrGMMorphantSelectFacePropagateMode mode, VyrListPtrVyrFace& selected,
                                   VyrListPtrVyrFace& rejected, unsigned char, VyrSoftwareConfiguration* configuration);
long VyrGMMorphantSelectFacesBasic(VyrBody* body, const VyrListPtrVyrFace& seeds,
                                   VyrGMMorphantSelectFacePropagateMode mode, VyrListPtrVyrFace& selected,
                                   VyrListPtrVyrFace* rejected, unsigned char, VyrSoftwareConfiguration* configuration,
                                   unsigned char);
// Selects the faces that are reached across edges below an angle.
long VyrGMMorphantSelectFacesWithAnglePropagationBasic(VyrBody* body, const VyrListPtrVyrFace& seeds, double angle,
                                                       VyrListPtrVyrFace& selected,
                                                       VyrSoftwareConfiguration* configuration, unsigned char,
                                                       VyrListPtrVyrFace* barriers);
long VyrGMMorphantManifoldTracker(const VyrListPtrVyrBody& before, const VyrListPtrVyrBody& after,
                                  const VyrKroJournalList& journal, const VyrRawCollVyrULONG32& tags,
                                  VyrSoftwareConfiguration& configuration, VyrKroJournalList& result);
long VyrGMMorphantManifoldTracker(const VyrListPtrVyrBody& before, const VyrListPtrVyrBody& after,
                                  const VyrKroJournalList& journal, const VyrListPtrVyrManifold& manifolds,
                                  VyrSoftwareConfiguration& configuration, VyrKroJournalList& result);
long VyrCreateUXDRepOpe(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* body, VyrCell* cell,
                        VyrMathPoint* point, VyrListPtrVyrManifold&, VyrBody*, VyrListPtrVyrManifold&,
                        VyrListPtrVyrManifoldParameter&, VyrListPtrVyrBody&, VyrListPtrVyrBody&);
