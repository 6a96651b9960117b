#pragma once
#include "VyrAdvancedOperator.h"

// How a selection of faces grows: not at all, across edges at which the faces go on smoothly, or over all faces that
// hang together.
enum VyrGMMorphantSelectFacePropagateMode : int {
  VyrGMMorphantSelectGivenFaces = 0,
  VyrGMMorphantSelectTangentFaces = 1,
  VyrGMMorphantSelectConnectedFaces = 2
};

// Extends a selection of faces of a body by those around it, the given faces first. The result is a body of the
// selected faces themselves, with the sides that they have in the first one.
class VyrGMMorphantSelectFaceBasicOpe : public VyrAdvancedOperator {
public:
  VYR_META_CLASS(VyrGMMorphantSelectFaceBasicOpe, VyrAdvancedOperator)
  // The selection takes no face of the barriers and does not cross their edges.
  VyrGMMorphantSelectFaceBasicOpe(VyrTopData* data, VyrBody* body, const VyrListPtrVyrFace& faces,
                                  VyrGMMorphantSelectFacePropagateMode mode, const VyrListPtrVyrCell& barriers = {},
                                  VyrListPtrVyrFace* selected = nullptr);

  // Throws when a given face is not the body's.
  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;

private:
  VyrBody* body_;
  VyrListPtrVyrFace faces_;
  VyrGMMorphantSelectFacePropagateMode mode_;
  VyrListPtrVyrCell barriers_;
  VyrListPtrVyrFace* selected_;
};

// Null when an argument is missing. The cells are barriers. A list of faces is the caller's; the run fills it.
VyrGMMorphantSelectFaceBasicOpe* VyrCreateLiveSelectFaceBasicOpe(VyrTopData* data, VyrBody* body,
                                                                 const VyrListPtrVyrFace& faces,
                                                                 VyrGMMorphantSelectFacePropagateMode mode,
                                                                 const VyrListPtrVyrCell* barriers);
VyrGMMorphantSelectFaceBasicOpe* VyrCreateLiveSelectFaceBasicOpe(VyrTopData* data, VyrBody* body,
                                                                 const VyrListPtrVyrFace& faces,
                                                                 VyrGMMorphantSelectFacePropagateMode mode,
                                                                 VyrListPtrVyrFace* selected);

// The same without a body: append the selected faces, and the others that touch them along an edge. S_OK, or E_FAIL
// when a face is not the body's.
long VyrGMMorphantSelectFacesBasic(VyrBody* body, const VyrListPtrVyrFace& faces,
                                   VyrGMMorphantSelectFacePropagateMode mode, VyrListPtrVyrFace& selected,
                                   VyrListPtrVyrFace& around, unsigned char, VyrSoftwareConfiguration* configuration);
long VyrGMMorphantSelectFacesBasic(VyrBody* body, const VyrListPtrVyrFace& faces,
                                   VyrGMMorphantSelectFacePropagateMode mode, VyrListPtrVyrFace& selected,
                                   VyrListPtrVyrFace* around, unsigned char, VyrSoftwareConfiguration* configuration,
                                   unsigned char);
// Goes on across edges at which the faces meet at no more than the angle, in radians.
long VyrGMMorphantSelectFacesWithAnglePropagationBasic(VyrBody* body, const VyrListPtrVyrFace& faces, double angle,
                                                       VyrListPtrVyrFace& selected,
                                                       VyrSoftwareConfiguration* configuration, unsigned char,
                                                       VyrListPtrVyrFace* around);
