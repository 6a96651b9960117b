/*
 * Wraps the search for coincident edges in an operator whose settings and records live in its
 * extension. Both public creators go through CreateCommon and differ in the type of use they set:
 * anywhere, or on a support body. Setters forward to the extension, and GetCoincidentEdges first
 * drives the operator to its end and then reads the records.
 */
#include "VyrTopCoincidentEdgesFinder.h"

#include "VyrErrors.h"
#include "VyrExtTopCoincidentEdgesFinder.h"

namespace {

// The cast holds because CreateCommon gives its finders an extension of exactly this type.
VyrExtTopCoincidentEdgesFinder& GetExtension(VyrTopCoincidentEdgesFinder& finder) {
  return static_cast<VyrExtTopCoincidentEdgesFinder&>(*finder.GetExtensible());
}

}  // namespace

// Bad input throws instead of returning null, so the creators can use the finder untested.
VyrTopCoincidentEdgesFinder* VyrTopCoincidentEdgesFinder::CreateCommon(VyrGeoFactory* factory, VyrTopData* topData,
                                                                       VyrListPtrVyrBody* bodies) {
  if (!factory || !topData || !bodies || bodies->Size() == 0) throw VyrTopOpIntError("TopOpIntInvalidInput");
  return new VyrTopCoincidentEdgesFinder(1, factory, topData, 1, new VyrExtTopCoincidentEdgesFinder(factory, *bodies));
}

VyrTopCoincidentEdgesFinder* VyrTopCoincidentEdgesFinder::Create(VyrGeoFactory* factory, VyrTopData* topData,
                                                                 VyrListPtrVyrBody* bodies) {
  VyrTopCoincidentEdgesFinder* const finder = CreateCommon(factory, topData, bodies);
  GetExtension(*finder).SetTypeOfUse(VyrCoincidentEdgesAnywhere);
  return finder;
}

VyrTopCoincidentEdgesFinder* VyrTopCoincidentEdgesFinder::CreateWithReport(VyrGeoFactory* factory, VyrTopData* topData,
                                                                           VyrBody* support, VyrListPtrVyrBody* bodies,
                                                                           VyrListPtrVyrBody* eopBodies,
                                                                           double tolerance) {
  VyrTopCoincidentEdgesFinder* const finder = CreateCommon(factory, topData, bodies);
  VyrExtTopCoincidentEdgesFinder& extension = GetExtension(*finder);
  extension.SetSupportBody(support);
  // The list is optional; null leaves the extension as constructed.
  if (eopBodies) extension.SetEOPBodies(*eopBodies);
  extension.SetTolerance(tolerance);
  extension.SetTypeOfUse(VyrCoincidentEdgesOnSupport);
  return finder;
}

void VyrTopCoincidentEdgesFinder::SetTolerance(double tolerance) {
  GetExtension(*this).SetTolerance(tolerance);
}

void VyrTopCoincidentEdgesFinder::SetParentProgressBar(VyrKroProgressBar* bar, double start, double end) {
  GetExtension(*this).SetParentProgressBar(bar, start, end);
}

void VyrTopCoincidentEdgesFinder::GetCoincidentEdges(VyrListPtrVyrCEFCoincidentEdges& records) {
  // The results themselves are dropped. The loop has to run out first, since the records are
  // fetched from the extension afterwards.
  BeginningResult();
  while (NextResult()) GetResult();
  GetExtension(*this).GetCoincidentEdges(records);
}
