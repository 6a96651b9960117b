/*
 * Leads an element to the visitor method made for its type, without the caller knowing that type.
 * Accept picks the method, and unless a visitor overrides it, the methods for vertex, edge and
 * face elements pass on to the general one for points, bars or triangles. The general methods fail
 * by default. A visitor can therefore handle a whole family at once or single out some members of
 * it.
 */
#include "VyrDistanceElementVisitor.h"

#include "VyrDistanceBarElements.h"
#include "VyrDistancePointElements.h"
#include "VyrDistanceTriangleElements.h"
#include "VyrDistanceUnboundedElements.h"
#include "VyrStatus.h"

// Failing by default means an element that a visitor does not cover is reported instead of being
// skipped silently.
int VyrDistanceElementVisitor::VisitPoint(VyrDistancePointElement&) {
  return E_FAIL;
}
int VyrDistanceElementVisitor::VisitBar(VyrDistanceBarElement&) {
  return E_FAIL;
}
int VyrDistanceElementVisitor::VisitTriangle(VyrDistanceTriangleElement&) {
  return E_FAIL;
}
int VyrDistanceElementVisitor::VisitLine(VyrDistanceLineElement&) {
  return E_FAIL;
}
int VyrDistanceElementVisitor::VisitPlane(VyrDistancePlaneElement&) {
  return E_FAIL;
}

// An override of VisitPoint also receives these elements, as long as the narrower method is left
// alone.
int VyrDistanceElementVisitor::VisitVertexPoint(VertexPoint& element) {
  return VisitPoint(element);
}
int VyrDistanceElementVisitor::VisitEdgePoint(EdgePoint& element) {
  return VisitPoint(element);
}
int VyrDistanceElementVisitor::VisitFacePoint(FacePoint& element) {
  return VisitPoint(element);
}
int VyrDistanceElementVisitor::VisitEdgeBar(EdgeBar& element) {
  return VisitBar(element);
}
int VyrDistanceElementVisitor::VisitFaceBar(FaceBar& element) {
  return VisitBar(element);
}
int VyrDistanceElementVisitor::VisitFaceTriangle(FaceTriangle& element) {
  return VisitTriangle(element);
}

// A point without a narrower type goes straight to the general method.
int VyrDistancePointElement::Accept(VyrDistanceElementVisitor& visitor) {
  return visitor.VisitPoint(*this);
}
int VertexPoint::Accept(VyrDistanceElementVisitor& visitor) {
  return visitor.VisitVertexPoint(*this);
}
int EdgePoint::Accept(VyrDistanceElementVisitor& visitor) {
  return visitor.VisitEdgePoint(*this);
}
int FacePoint::Accept(VyrDistanceElementVisitor& visitor) {
  return visitor.VisitFacePoint(*this);
}
int EdgeBar::Accept(VyrDistanceElementVisitor& visitor) {
  return visitor.VisitEdgeBar(*this);
}
int FaceBar::Accept(VyrDistanceElementVisitor& visitor) {
  return visitor.VisitFaceBar(*this);
}
int FaceTriangle::Accept(VyrDistanceElementVisitor& visitor) {
  return visitor.VisitFaceTriangle(*this);
}
int VyrDistanceLineElement::Accept(VyrDistanceElementVisitor& visitor) {
  return visitor.VisitLine(*this);
}
int VyrDistancePlaneElement::Accept(VyrDistanceElementVisitor& visitor) {
  return visitor.VisitPlane(*this);
}
