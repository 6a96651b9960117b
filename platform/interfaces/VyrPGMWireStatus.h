/*
 * Declares the questions a host can put to a wire: its ends, vertices, tangents, length and boxes.
 * It holds no data and no code of its own, so the answers rest with the class that implements it.
 */
#pragma once
#include "VyrForward.h"

// Answers about one wire, as hosts ask for them; VyrWireStatusExt tells what each one means. The caller deletes it.
class VyrPGMWireStatus {
public:
  virtual ~VyrPGMWireStatus() = default;

  // Separately built callers find these functions by their order, so one put in between or moved
  // breaks them until they are built again.
  virtual VyrEdge* GetFirstEdge(short* orientation) = 0;
  virtual VyrEdge* GetLastEdge(short* orientation) = 0;
  virtual VyrVertex* GetFirstVertex() = 0;
  virtual VyrVertex* GetVertex(int i) = 0;
  virtual VyrVertex* GetLastVertex() = 0;
  virtual VyrMathPoint GetFirstCoord() = 0;
  virtual VyrMathPoint GetVertexCoord(int i) = 0;
  virtual VyrMathPoint GetLastCoord() = 0;
  virtual VyrCrvParam GetFirstParamOnEdgeCurve() = 0;
  virtual VyrCrvParam GetLastParamOnEdgeCurve() = 0;
  virtual VyrCrvParam GetVertexParamOnEdgeCurve(int i, VyrCrvParam* after) = 0;
  virtual VyrMathVector GetFirstTangent() = 0;
  virtual VyrMathVector GetLastTangent() = 0;
  virtual VyrMathVector GetTangent(int i, VyrMathVector* after) = 0;
  virtual double GetLength() = 0;
  virtual VyrMathBox GetBoundingBox() = 0;
  virtual VyrMathBox GetBoundingBox(int i) = 0;
  virtual double GetMaxDimension() = 0;
};
