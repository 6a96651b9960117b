// Draws a body as an SVG file, the picture in the README: a box inside a ball, with a hole along each axis.
// Prints: 20 faces in body.svg
#include <algorithm>
#include <cstdio>
#include <fstream>
#include <iostream>
#include <memory>

#include "QuillonBodies.h"
#include "QuillonConstruction.h"
#include "QuillonCuts.h"
#include "QuillonSweep.h"

// The sphere of radius 10 cuts off the edges of the box, which lie 7.5 * sqrt(2) = 10.6 from the
// middle, but leaves a flat disc of radius sqrt(100 - 56.25) = 6.6 on each side.
VyrBody* MakeBody(VyrGeoFactory* factory) {
  VyrTopData data;
  VyrPlane* const plane = factory->CreatePlane(VyrMathPlane({0, 0, -7.5}));
  const VyrSurLimits limits({-7.5, -7.5, plane}, {7.5, 7.5, plane});
  VyrPrismBasic box(factory, &data, VyrCreateSkin(factory, &data, plane, &limits), {0, 0, 1}, 0, 15);
  box.SetSurfacicResult(0);
  box.Run();

  VyrBody* body = box.GetResult();
  // Replaces the body by the result, so each call cuts what the former one left.
  const auto trim = [&](VyrSurface* surface, VyrHybSelectionMode sides) {
    VyrBody* const tool = VyrCreateSkin(factory, &data, surface, nullptr);
    const std::unique_ptr<VyrHybTrim> op(VyrCreateTopTrimShell(factory, &data, body, tool, sides, NO_EXTRAPOLATION));
    op->Run();
    body = op->GetResult();
  };
  // The normals of these skins look outwards: what lies inside the sphere stays, and what lies outside the pipes.
  trim(factory->CreateSphere(VyrMathAxis(VyrMathO), 10), NEGATIVE_POSITIVE_SIDE);
  double radius = 5;
  for (const VyrMathVector& axis : {VyrMathVector(0, 0, 1), VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0)}) {
    // The radii become 4.5, 4 and 3.5, so no two of the crossing pipes are equally wide. From -12
    // to 12 they stick out of the sphere at both ends.
    radius -= 0.5;
    trim(factory->CreateCylinder(VyrMathAxis::FromNormal(VyrMathO, axis), radius, 0, Vyr2PI, -12, 12),
         POSITIVE_POSITIVE_SIDE);
  }
  return body;
}

// Triangles and lines, to be drawn from the farthest to the nearest.
class Drawing {
public:
  // The depth is the lift plus the mean height of the corners along the screen's normal. Colours
  // must lie within 0 to 255 to give two hex digits each.
  void Add(const std::vector<VyrMathPoint>& corners, int red, int green, int blue, double lift = 0) {
    char text[40];
    std::snprintf(text, sizeof text, "<path color=\"#%02x%02x%02x\" d=\"M", red, green, blue);
    Piece piece{lift, text};
    for (const VyrMathPoint& corner : corners) {
      double u, v;
      screen_.Project(corner, u, v);
      // The scale of 40 maps the radius of 10 to 400, inside the 440 of the view box. SVG counts y
      // downwards, hence the minus.
      std::snprintf(text, sizeof text, "%.0f %.0f ", 40 * u, -40 * v);
      piece.text += text;
      piece.depth += (corner - VyrMathO) * screen_.GetNormal() / static_cast<double>(corners.size());
    }
    pieces_.push_back(piece);
  }
  void AddTriangle(const VyrMathPoint (&p)[3], int side) {
    const VyrMathVector normal = ((p[1] - p[0]) ^ (p[2] - p[0])) * side;
    // Drops triangles that look away from the viewer. Degenerate ones go too, which keeps the
    // division by the norm below from meeting zero.
    if (normal * screen_.GetNormal() <= 0) return;
    // Light ranges from 90 to 230, so the colours derived from it keep within two hex digits.
    const int light =
        static_cast<int>(90 + 140 * std::max(0., normal * VyrMathDirection(0.3, -1, 1.6) / normal.Norm()));
    Add({p[0], p[1], p[2]}, light * 3 / 4, light * 9 / 10, light);
  }
  void Write(std::ostream& out) {
    // Later paths cover earlier ones, so the smallest depth, the farthest, has to come first.
    // Pieces of equal depth stay in the order in which they were added.
    std::ranges::stable_sort(pieces_, {}, &Piece::depth);
    out << "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"360\" viewBox=\"-440 -440 880 880\">\n"
           "<style>path{fill:currentColor;stroke:currentColor;stroke-width:3;stroke-linejoin:round}</style>\n";
    for (const Piece& piece : pieces_) out << piece.text << "z\"/>\n";
    out << "</svg>\n";
  }

private:
  struct Piece {
    double depth;
    std::string text;
  };
  // The two directions are perpendicular: -0.9 * 1.4 + 1.26 * 1 = 0. Their cross product (2.96,
  // -4.144, 2.664) points to the viewer.
  const VyrMathPlane screen_{VyrMathO, {1.4, 1, 0}, {-0.9, 1.26, 2.96}};
  std::vector<Piece> pieces_;
};

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrBody* const body = MakeBody(factory);
  Drawing drawing;
  const auto tess = VyrRef<VyrKroTessBody>::Adopt(VyrKroCreateTessBody(body, nullptr, VyrKroTessellateParam(0.04)));
  for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
    VyrKroFaceTess* faceTess = nullptr;
    if (tess->GetFaceTess(face, faceTess) != 0) continue;
    const auto mesh = VyrRef<VyrIPolyMesh>::Adopt(faceTess->GetMesh());
    short onSurface = 1, inShell = 1;  // with both sides the triangles look into the matter
    face->GetSurface(&onSurface);
    body->GetDomain(1)->Owns(face, &inShell);
    for (int i = 0; i <= mesh->GetMaxTriangleIndex(); ++i) {
      int corners[3];
      VyrMathPoint p[3];
      if (mesh->GetTriangleVertices(i, corners) != 0) continue;
      for (int k = 0; k < 3; ++k) mesh->GetVertexPoint(corners[k], p[k]);
      // The minus turns the triangles outwards, as the test for visible ones expects.
      drawing.AddTriangle(p, -onSurface * inShell);
    }
  }
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(body)) {
    const VyrKroEdgeTess* line = nullptr;
    if (tess->GetEdgeTess(edge, line) != 0) continue;
    // Each pair of neighbouring points becomes a separate piece, to be sorted by its own depth.
    // The lift of 1 brings it in front of the triangles that it borders, while lines on the far
    // side are still painted over.
    for (int i = 1; i < line->GetNbPoints(); ++i)
      drawing.Add({line->GetPoint(i - 1), line->GetPoint(i)}, 16, 32, 48, 1);
  }
  std::ofstream file("body.svg");
  drawing.Write(file);
  std::cout << body->GetNbCells(2) << " faces in body.svg\n";
  VyrCloseKroContainer(factory);
}
