#pragma once
#include <unordered_map>
#include <vector>

#include "VyrBoxTree.h"
#include "VyrForward.h"
#include "VyrMathPoint.h"

// Where triangles of another body stand for round faces of an exact body. Its mesh takes over their corners there, and
// sides that leave the surface by little more than the sag: two meshes of one surface, each with corners of its own,
// cross again and again at flat angles. Between these its own points lie on the other triangles, too.
class VyrFittingSides {
public:
  VyrFittingSides(const VyrBody& exact, const VyrBody& triangles, double sag);
  // Only where walls of the body touch each other: both have a side there, or their chords would cross.
  VyrFittingSides(const VyrBody& exact, double sag);
  bool IsEmpty() const { return cuts_.empty() && sides_.empty(); }

  // Where a point on a cell comes to lie: on the triangles that stand for faces there, and on the other faces.
  VyrMathPoint Settle(const VyrMathPoint& point, const VyrCell& cell) const;

  // Another place of a vertex, where the triangles have the same corner; null when it stays.
  const VyrMathPoint* FindCorner(const VyrVertex* vertex) const;

  // Parameters on its curve, in rising order.
  const std::vector<double>& GetCuts(const VyrEdge* edge) const;
  // Both ends of a corner by itself are one.
  struct Side {
    VyrMathPoint start, end;
  };
  // What lies in the face, up to its border.
  const std::vector<Side>& GetSides(const VyrFace* face) const;
  // Chords between what was taken over may be as far from their curve.
  double GetRoom() const { return room_; }

private:
  class Reader;
  // The triangles that nowhere leave the surface by more than the room.
  struct Cover {
    std::vector<const VyrFace*> triangles;
    VyrBoxTree tree;
  };

  void AddContacts();
  void FindCover(const VyrFace& face, const VyrListPtrVyrCell& near);
  void FindCorners();

  const VyrBody* body_;
  double room_;
  std::unordered_map<const VyrFace*, Cover> covers_;
  std::unordered_map<const VyrVertex*, VyrMathPoint> corners_;
  std::unordered_map<const VyrEdge*, std::vector<double>> cuts_;
  std::unordered_map<const VyrFace*, std::vector<Side>> sides_;
};
