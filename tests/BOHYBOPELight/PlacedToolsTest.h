#pragma once
#include "BodyMeasures.h"
#include "CutTest.h"
#include "Cutting.h"
#include "PrimitiveFactories.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrBody.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPrismBasic.h"
#include "VyrRevolBasic.h"
#include "VyrSimplifyOperator.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopSkin.h"

// A box with a corner at its place, or a pin around it.
struct Tool {
  bool adds;
  VyrMathPoint place;
  VyrMathVector x, up;
  double size, width, height;  // a pin has no width
};

// Tools that stand on corners, edges and borders of earlier features, as users click them. Such places are only as
// exact as the curves there.
class PlacedToolsTest : public CutTest {
protected:
  VyrBody* MakeSkin(VyrPlane* plane, std::vector<VyrPCurve*> curves) {
    for (VyrPCurve* const curve : curves) Keep(curve);
    const std::unique_ptr<VyrTopSkin> skin(
        VyrCreateTopSkin(factory_, NewData(), plane, static_cast<int>(curves.size()), curves.data(), nullptr, nullptr));
    skin->Run();
    return Keep(skin->GetResult());
  }
  VyrBody* MakeOutline(const VyrMathPlane& frame, const std::vector<std::pair<double, double>>& corners) {
    VyrPlane* const plane = Keep(factory_->CreatePlane(frame));
    std::vector<VyrPCurve*> lines;
    for (std::size_t i = 0; i < corners.size(); ++i) {
      const auto &from = corners[i], &to = corners[(i + 1) % corners.size()];
      lines.push_back(factory_->CreatePLine(plane, {from.first, from.second, plane}, {to.first, to.second, plane}));
    }
    return MakeSkin(plane, lines);
  }
  // The outline stands on the axis Z, as far round as the first angle tells. A single pair is the radii of a ring.
  VyrBody* Turn(const std::vector<std::pair<double, double>>& corners, double from, double to) {
    const VyrMathPlane frame({0, 0, 0}, {std::cos(from), std::sin(from), 0}, kZ);
    VyrPlane* const plane = Keep(factory_->CreatePlane(frame));
    VyrBody* const outline =
        corners.size() > 1
            ? MakeOutline(frame, corners)
            : MakeSkin(plane,
                       {factory_->CreatePCircle(plane, {corners[0].first, 0, plane}, corners[0].second, 0, Vyr2PI)});
    return TurnAbout(kAxis, outline, to - from);
  }
  // The upper half and the lower one have surfaces of their own.
  VyrBody* MakeRingOfHalves(double major, double minor) {
    VyrPlane* const plane = Keep(factory_->CreatePlane({{0, 0, 0}, kX, kZ}));
    return TurnAbout(kAxis, MakeSkin(plane, {factory_->CreatePCircle(plane, {major, 0, plane}, minor, 0, VyrPI),
                                             factory_->CreatePCircle(plane, {major, 0, plane}, minor, VyrPI, Vyr2PI)}));
  }
  VyrBody* TurnAbout(const VyrMathAxis& axis, VyrBody* outline, double angle = Vyr2PI) {
    VyrRevolBasic turn(factory_, NewData(), outline, axis, 0, angle, 0);
    turn.SetSurfacicResult(0);
    turn.Run();
    return Keep(turn.GetResult());
  }
  VyrBody* Push(VyrBody* outline, const VyrMathVector& up, double height) {
    VyrPrismBasic prism(factory_, NewData(), outline, up, 0, height);
    prism.SetSurfacicResult(0);
    prism.Run();
    return Keep(prism.GetResult());
  }
  VyrBody* Make(const Tool& tool) {
    VyrMathVector up = tool.up, y = up ^ tool.x;
    up.Normalize(), y.Normalize();
    const VyrMathPlane frame(tool.place, tool.x, y);
    VyrBody* outline = nullptr;
    if (tool.width > 0) {
      outline = MakeOutline(frame, {{0, 0}, {tool.size, 0}, {tool.size, tool.width}, {0, tool.width}});
    } else {
      VyrPlane* const plane = Keep(factory_->CreatePlane(frame));
      outline = MakeSkin(plane, {factory_->CreatePCircle(plane, {0, 0, plane}, tool.size, 0, Vyr2PI)});
    }
    return Push(outline, up, tool.height);
  }
  // A copy.
  VyrBody* Simplify(VyrBody* body) {
    VyrBody* const copy = Keep(factory_->CreateBody());
    const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(copy->CreateSmartDuplicator(body, NewData()));
    duplicator->SetFullDuplication(1);
    duplicator->Run();
    VyrSimplifyOperator simplify(factory_, NewData(), copy);
    simplify.SetSpecialMode(2);
    simplify.Run();
    copy->Completed(1);
    return copy;
  }
};
