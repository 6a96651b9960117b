/*
 * Sorts the given support and start into typed members, then checks that they fit together. The
 * Init methods may be called again for a new support or start, and each clears its own group of
 * members first. ValidGeometry comes after them and before the line is computed, since it also
 * fills in the start surface and parameter. Errors are returned, not thrown, and null means that
 * nothing was wrong.
 */
#include "VyrSketchGeodesicInput.h"

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrPointOnSurface.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrVertex.h"
#include "VyrVertexInFace.h"

namespace {

using Error = std::unique_ptr<VyrWembraInputError>;

Error MakeError(const char* key) {
  return std::make_unique<VyrWembraInputError>(VyrWembraInputError::InvalidInput, key);
}

}  // namespace

Error VyrSketchGeodesicInput::InitSupportGeometry(VyrGeometry* support, VyrBody* body) {
  supportBody = nullptr, supportShell = nullptr, supportFace = nullptr, supportSurface = nullptr;
  // A null support is no error yet; ValidGeometry reports it as SupportNotDefine. The same holds
  // for a null start point.
  if (!support) return nullptr;
  if (auto* const whole = VyrAs<VyrBody>(support)) {
    supportBody = whole;
    if (whole->GetNbDomains() != 1) return MakeError("NbDomain_On_Support");
    supportShell = VyrAs<VyrShell>(whole->GetDomain(1));
    return supportShell ? nullptr : MakeError("SupportIsNotAShell");
  }
  if ((supportShell = VyrAs<VyrShell>(support))) {
    // A shell does not lead to its body here, so the caller's body is taken as it is, even if
    // null.
    supportBody = body;
    return nullptr;
  }
  if ((supportFace = VyrAs<VyrFace>(support))) return nullptr;
  supportSurface = VyrAs<VyrSurface>(support);
  return supportSurface ? nullptr : MakeError("InvalidSupport");
}

Error VyrSketchGeodesicInput::InitPointGeometry(VyrGeometry* point, const VyrBody* body) {
  startVertexInFace = nullptr, startVertex = nullptr, startPointOnSurface = nullptr;
  startFace = nullptr, startSurface = nullptr;
  startParameter.reset();
  if (!point) return nullptr;
  if ((startVertexInFace = VyrAs<VyrVertexInFace>(point))) {
    startVertex = startVertexInFace->GetVertex();
    startFace = startVertexInFace->GetFace(body);
    return nullptr;
  }
  if ((startVertex = VyrAs<VyrVertex>(point))) return nullptr;
  startPointOnSurface = VyrAs<VyrPointOnSurface>(point);
  if (!startPointOnSurface) return MakeError("InvalidPoint");
  startSurface = startPointOnSurface->GetSurface();
  startParameter = startPointOnSurface->GetParam();
  return nullptr;
}

Error VyrSketchGeodesicInput::InitPointGeometry(VyrGeometry* carrier, const VyrSurParam* parameter) {
  // Clears the old start before the arguments are checked, so a refused call leaves no start
  // behind.
  InitPointGeometry(nullptr);
  if (!carrier || !parameter) {
    return std::make_unique<VyrWembraInputError>(VyrWembraInputError::MissingArgument, "VyrTopoGeodesicPointDirCx2",
                                                 carrier ? "VyrSurParam" : "VyrGeometry");
  }
  startFace = VyrAs<VyrFace>(carrier);
  startSurface = VyrAs<VyrSurface>(carrier);
  if (!startFace && !startSurface) return MakeError("InvalidSupport");
  startParameter = *parameter;
  return nullptr;
}

Error VyrSketchGeodesicInput::ValidGeometry(VyrGeoFactory* factory) {
  if (VyrIsMissing({factory})) return nullptr;
  if (!supportShell && !supportFace && !supportSurface) return MakeError("SupportNotDefine");
  if (!startVertex && !startPointOnSurface && !startParameter) return MakeError("StartingPointNotDefine");
  if (!direction) return MakeError("StartingDirectionNotDefine");
  // Negated so that a length that is not a number is refused too. With a resolution of 0.001, a
  // length of 0.0005 fails and 0.001 passes.
  if (!(length >= factory->GetResolution())) return MakeError("LengthNotDefine");
  if (supportSurface && startSurface) return supportSurface == startSurface ? nullptr : MakeError("InvalidRelation");

  // A plain vertex or a point on a surface brings no face and is refused here. For a point on a
  // surface, only the same bare surface as support gets through, by the test above.
  const bool isThere = startFace && (supportShell ? startFace->IsIn(supportShell) : startFace == supportFace);
  if (!isThere) return MakeError("InvalidRelation");
  if (!startSurface) startSurface = startFace->GetSurface();
  // Only a vertex in a face gets here without a parameter; its point is then located on the face's
  // surface.
  if (!startParameter) {
    VyrSurParam place;
    if (!startVertex || startSurface->GetParam(startVertex->GetMathPoint(), place) == 0) {
      return MakeError("StartingPointNotDefine");
    }
    startParameter = place;
  }
  return nullptr;
}
