#pragma once
#include <optional>
#include <vector>

#include "VyrContactNodes.h"
#include "VyrForward.h"

// Part of a common curve that lies in one cell of each of two operands, between two nodes.
struct VyrContactPiece {
  VyrEdgeCurve* curve;
  double from, to;
  int nodes[2];
  VyrCell* supports[2];
  VyrPCurve* pcurves[2];
  std::vector<VyrWayInFace> others[2]{};  // further faces in which it lies, such as those on which a support ends
  std::vector<VyrCell*> along[2]{};       // further edges, where an operand touches itself
  VyrEdge* edge = nullptr;
  int branches = -1;  // of surfaces that run there inside their faces; -1 for what lies on a face by itself
  bool isDropped = false;

  VyrMathPoint GetMiddle() const;
  // Of the piece itself, which may be beside the node.
  VyrMathPoint GetEnd(int node) const;
  double GetLength() const;
  // Within the face that supports it.
  VyrWayInFace GetWay(int operand) const;
  // Where it passes a place; none when that lies past its ends.
  std::optional<double> FindBeside(const VyrMathPoint& point) const;
  // Whether it does so nearer than that.
  bool Passes(const VyrMathPoint& point, double room) const;
  // From end to end nearer than that.
  bool StaysOnEdge(const VyrEdge& other, double room) const;
};
