#pragma once
#include "VyrForward.h"

// Answers about one wire, all along its sense. Vertices count from 0, edges from 1. Not known: null, or a null vector.
class VyrWireStatusExt {
public:
  explicit VyrWireStatusExt(VyrWire* wire);

  VyrEdge* GetFirstEdge(short* orientation = nullptr) const;
  VyrEdge* GetLastEdge(short* orientation = nullptr) const;
  VyrVertex* GetFirstVertex() const;
  VyrVertex* GetVertex(int i) const;
  VyrVertex* GetLastVertex() const;
  VyrMathPoint GetFirstCoord() const;
  VyrMathPoint GetVertexCoord(int i) const;
  VyrMathPoint GetLastCoord() const;
  // On the curve of the edge beside the vertex: the one that ends there, for the first vertex the one that starts.
  VyrCrvParam GetFirstParamOnEdgeCurve() const;
  VyrCrvParam GetLastParamOnEdgeCurve() const;
  // `after` is the parameter on the curve of the following edge.
  VyrCrvParam GetVertexParamOnEdgeCurve(int i, VyrCrvParam* after = nullptr) const;
  VyrMathVector GetFirstTangent() const;
  VyrMathVector GetLastTangent() const;
  VyrMathVector GetTangent(int i, VyrMathVector* after = nullptr) const;
  double GetLength() const;
  VyrMathBox GetBoundingBox() const;
  // Of one edge.
  VyrMathBox GetBoundingBox(int i) const;
  // Longest side of the box.
  double GetMaxDimension() const;

private:
  VyrWire* wire_;
};
