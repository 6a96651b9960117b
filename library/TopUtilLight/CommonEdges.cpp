/*
 * Finds the edges that faces share and judges how the faces meet there. One group of functions
 * compares the borders of listed faces with each other through AnyCommonEdge, which records the
 * faces met at each edge; others ask the body for the faces beside an edge. Sharpness comes from
 * the edge itself or from TopologicalBasic, and the yes or no answers are reduced from its codes
 * for sharp and smooth.
 */
#include "CommonEdges.h"

#include <memory>

#include "BoundingOfDomain.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrAssocTable.h"
#include "VyrBody.h"
#include "VyrBorderIterator.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroAttribute.h"
#include "VyrKronull.h"
#include "VyrLoop.h"
#include "VyrMathConstants.h"
#include "VyrShell.h"
#include "VyrTopData.h"
#include "VyrTopImprintCellServices.h"
#include "VyrTopTools.h"

namespace {

constexpr short kSharp = 1, kSmooth = 2;

// A null face or a missing iterator leads to a call of VyrKronull and an empty list, so callers
// can loop over the result without a test.
VyrListPtrVyrEdge GetBorder(const VyrFace* face) {
  VyrListPtrVyrEdge edges;
  const std::unique_ptr<VyrBorderIterator> border(face ? face->CreateBorderIterator() : nullptr);
  if (!border) VyrKronull();
  while (VyrCell* cell = border ? border->Next() : nullptr) edges.Append(static_cast<VyrEdge*>(cell));
  return edges;
}

// Edges between each two of the faces, until the test answers true.
template <class Test>
bool AnyCommonEdge(const VyrListPtrVyrFace& faces, Test test) {
  VyrAssocTable<VyrListPtrVyrFace> facesAt;
  for (VyrFace* face : faces) {
    if (!face) continue;
    for (VyrEdge* edge : GetBorder(face)) {
      // The table grows as the faces are walked, so a pair is tested when the later of its two
      // faces reaches the edge. For faces A, B and C on one edge the pairs are A-B, then A-C and
      // B-C.
      VyrListPtrVyrFace& met = facesAt[edge];
      for (VyrFace* other : met) {
        if (other != face && test(edge, other, face)) return true;
      }
      met.AppendIfAbsent(face);  // a seam meets its face twice
    }
  }
  return false;
}

}  // namespace

short AreCommonEdgesBetweenFacesImprint(VyrGeoFactory* factory, VyrListPtrVyrFace& faces) {
  if (!VyrTopImprintAttributeServices::IsActive(factory)) return 0;
  return AnyCommonEdge(faces, [](const VyrEdge* edge, VyrFace*, VyrFace*) {
    return edge->GetAttribute(VyrKroImprintAttribute::_UAID) != nullptr;
  });
}

short AreCommonEdgesBetweenFacesSmooth(VyrTopData* data, VyrListPtrVyrFace& faces, double* angle) {
  // The limit is in radians: 2.3 degrees are about 0.04. An angle passed by the caller is used as
  // it stands.
  const double limit = angle ? *angle : 2.3 / VyrRadianToDegree;
  // Only the sharp code counts against smoothness, and faces without a common edge give 1.
  return !AnyCommonEdge(faces, [&](const VyrEdge* edge, VyrFace* a, VyrFace* b) {
    return edge->GetSharpness(data, a, b, nullptr, limit).sharpness == kSharp;
  });
}

unsigned char CommonEdgesBetweenFacesAreSmooth(const VyrTopData& data, const VyrListPtrVyrFace& faces, VyrBody* body) {
  VyrSoftwareConfiguration* configuration = data.GetSoftwareConfiguration();
  // Below this level the faces count as smooth without being looked at.
  if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_Regul_RobustnessLevel1)) {
    return 1;
  }
  // The last face needs no turn of its own. Locate searches the whole list, so with three faces
  // the pairs 1-2 and 1-3 are found from face 1 and 2-3 from face 2.
  for (int i = 1; i < faces.Size(); ++i) {
    if (!faces[i]) {
      VyrKronull();
      return 0;
    }
    for (VyrEdge* edge : GetBorder(faces[i])) {
      VyrListPtrVyrFace beside;
      TopologicalBasic::GetBnddFaces(edge, body, beside);
      for (VyrFace* other : beside) {
        if (other == faces[i] || !faces.Locate(other)) continue;
        VyrTopSharpness sharpness;
        TopologicalBasic::GetGlobalSharpness(configuration, edge, other, faces[i], sharpness, nullptr, nullptr);
        if (sharpness.sharpness == kSharp) return 0;
      }
    }
  }
  return 1;
}

void GetCommonEdgesBetweenExtLoops(VyrFace* face1, VyrFace* face2, VyrListPtrVyrEdge& edges) {
  if (face1 && face1 == face2) throw VyrTopOpIntError("TopOpIntInvalidInput");
  // The list is emptied before the faces are examined, so a missing face or loop leaves it empty
  // and not with old edges.
  edges.RemoveAll();
  const VyrLoop* loop1 = face1 ? face1->GetDomain(1) : nullptr;
  const VyrLoop* loop2 = face2 ? face2->GetDomain(1) : nullptr;
  if (VyrIsMissing({loop1, loop2})) return;
  for (int i = 1; i <= loop2->GetNbCells(); ++i) {
    VyrCell* edge = loop2->GetCell(i);
    if (edge && loop1->GetPosition(edge)) edges.AppendIfAbsent(static_cast<VyrEdge*>(edge));
  }
}

void GetCommonEdgesBetweenListOfFaces(VyrDomain*, VyrBody* body, const VyrListPtrVyrFace& faces1,
                                      const VyrListPtrVyrFace& faces2, VyrListPtrVyrEdge& edges) {
  for (const VyrFace* face : faces1) {
    for (VyrEdge* edge : GetBorder(face)) {
      VyrListPtrVyrFace beside;
      TopologicalBasic::GetBnddFaces(edge, body, beside);
      // A face that stands in both lists can match itself, which adds edges that no other listed
      // face touches. Edges already in the list are kept.
      if (faces2.Locate(beside[1]) || (beside.Size() > 1 && faces2.Locate(beside[2]))) edges.AppendIfAbsent(edge);
    }
  }
}

void GetFreeBrdrEdges(VyrDomain* domain, VyrListPtrVyrEdge& edges) {
  if (VyrIsMissing({domain})) return;
  BoundingOfDomain bounding(domain);
  bounding.Run();
  VyrListPtrVyrCell cells;
  bounding.GetCells(cells);
  for (VyrCell* cell : cells) {
    if (cell->GetDimension() == 1) edges.AppendIfAbsent(static_cast<VyrEdge*>(cell));
  }
}

VyrTopSharpness GetGlobalSharpness(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face, VyrBody* body,
                                   VyrShell* shell) {
  if (!shell) shell = VyrTopTools::GetShell(body, face, nullptr);
  VyrTopSharpness sharpness;
  if (VyrFace* neighbour = GetAdjFace(edge, face, body, shell)) {
    TopologicalBasic::GetGlobalSharpness(configuration, edge, face, neighbour, sharpness, nullptr, shell);
  } else {
    // Without a neighbour there is nothing to measure; only the sharpness is set, and the other
    // fields keep their defaults.
    sharpness.sharpness = kSharp;
  }
  return sharpness;
}

void GetGlobalSharpness(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face1, VyrFace* face2,
                        VyrTopSharpness& sharpness, short* convexity, VyrShell* shell) {
  TopologicalBasic::GetGlobalSharpness(configuration, edge, face1, face2, sharpness, convexity, shell);
}

unsigned char IsSmoothEdge(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face, VyrBody* body,
                           VyrShell* shell) {
  // Only the smooth code counts here, so a result that is neither sharp nor smooth gives 0.
  return GetGlobalSharpness(configuration, edge, face, body, shell).sharpness == kSmooth;
}
