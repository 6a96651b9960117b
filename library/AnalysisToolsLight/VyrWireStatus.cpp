/*
 * Passes questions about a wire on to one object, status_, which does all the work. Each method
 * calls the method of the same name there, with its arguments unchanged, and returns the answer as
 * it comes. Nothing is checked, cached or converted on the way, so the meaning of an index, an
 * orientation or an unset wire is settled by status_ alone.
 */
#include "VyrWireStatus.h"

#include "VyrCrvParam.h"
#include "VyrMathBox.h"
#include "VyrMathVector.h"

VyrEdge* VyrWireStatus::GetFirstEdge(short* orientation) {
  return status_.GetFirstEdge(orientation);
}
VyrEdge* VyrWireStatus::GetLastEdge(short* orientation) {
  return status_.GetLastEdge(orientation);
}
VyrVertex* VyrWireStatus::GetFirstVertex() {
  return status_.GetFirstVertex();
}
VyrVertex* VyrWireStatus::GetVertex(int i) {
  return status_.GetVertex(i);
}
VyrVertex* VyrWireStatus::GetLastVertex() {
  return status_.GetLastVertex();
}
VyrMathPoint VyrWireStatus::GetFirstCoord() {
  return status_.GetFirstCoord();
}
VyrMathPoint VyrWireStatus::GetVertexCoord(int i) {
  return status_.GetVertexCoord(i);
}
VyrMathPoint VyrWireStatus::GetLastCoord() {
  return status_.GetLastCoord();
}
VyrCrvParam VyrWireStatus::GetFirstParamOnEdgeCurve() {
  return status_.GetFirstParamOnEdgeCurve();
}
VyrCrvParam VyrWireStatus::GetLastParamOnEdgeCurve() {
  return status_.GetLastParamOnEdgeCurve();
}
// The index and the second result go through untouched: whether after may be null, and when it is
// filled, is up to status_, as with GetTangent.
VyrCrvParam VyrWireStatus::GetVertexParamOnEdgeCurve(int i, VyrCrvParam* after) {
  return status_.GetVertexParamOnEdgeCurve(i, after);
}
VyrMathVector VyrWireStatus::GetFirstTangent() {
  return status_.GetFirstTangent();
}
VyrMathVector VyrWireStatus::GetLastTangent() {
  return status_.GetLastTangent();
}
VyrMathVector VyrWireStatus::GetTangent(int i, VyrMathVector* after) {
  return status_.GetTangent(i, after);
}
double VyrWireStatus::GetLength() {
  return status_.GetLength();
}
VyrMathBox VyrWireStatus::GetBoundingBox() {
  return status_.GetBoundingBox();
}
VyrMathBox VyrWireStatus::GetBoundingBox(int i) {
  return status_.GetBoundingBox(i);
}
double VyrWireStatus::GetMaxDimension() {
  return status_.GetMaxDimension();
}
