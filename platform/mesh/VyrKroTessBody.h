#pragma once
#include <memory>
#include <unordered_map>

#include "VyrEdgeCuts.h"
#include "VyrForward.h"
#include "VyrKroFaceTess.h"
#include "VyrKroTessellateParam.h"
#include "VyrTessSettings.h"

// One tessellation of a whole body, asked for single cells: each is meshed on first demand and kept. Neighbouring faces
// fit without cracks. Tangents and normals turn by at most 45 degrees from point to point. Triangles turn with the
// surface of their face; times the face's side there and its side in the shell of a solid they look into the matter.
class VyrKroTessBody : public VyrKroUseCounted {
public:
  VYR_META_CLASS(VyrKroTessBody, VyrKroUseCounted)
  VyrKroTessBody(VyrBody* body, const VyrKroTessellateParam& param);
  ~VyrKroTessBody() override;

  double GetSag() const { return param_.GetSag(); }
  // 0 with a tessellation that stays this object's; E_FAIL and null when there is none. Infinite cells are meshed as
  // far as the model reaches.
  int GetFaceTess(VyrFace* face, VyrKroFaceTess*& tess);
  int GetEdgeTess(VyrEdge* edge, const VyrKroEdgeTess*& tess);

private:
  std::unique_ptr<VyrKroFaceTess> Mesh(VyrFace* face);

  VyrKroTessellateParam param_;
  VyrTessSettings settings_;
  VyrEdgeCuts edges_;
  std::unordered_map<const VyrFace*, std::unique_ptr<VyrKroFaceTess>> faces_;
};

// Null for a null body; released by the caller.
VyrKroTessBody* VyrKroCreateTessBody(VyrBody* body, VyrSoftwareConfiguration* configuration,
                                     const VyrKroTessellateParam& param, int = 1, int = 1);
