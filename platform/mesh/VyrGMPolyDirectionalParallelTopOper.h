#pragma once
#include <memory>

#include "VyrMathDirection.h"
#include "VyrPolyTopOper.h"

// Parallels of the wires of a body at a constant distance, measured square to a direction and projected on a shell.
class VyrGMPolyDirectionalParallelTopOper : public VyrPolyTopOper {
public:
  VYR_META_CLASS(VyrGMPolyDirectionalParallelTopOper, VyrPolyTopOper)
  VyrGMPolyDirectionalParallelTopOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wires, VyrBody* shell,
                                      const VyrMathDirection* direction);
  void SetOffsetValue(double offset) { offset_ = offset; }
  // 1 left, -1 right, 2 both, with the direction up.
  void SetParallelSide(int side) { side_ = side; }
  // Corners are arcs made of segments, else sharp.
  void SetRoundedMode(bool on) { rounded_ = on; }

protected:
  VyrBody* Work(const VyrListPtrVyrBody& inputs, VyrTopData& data) override;

private:
  std::unique_ptr<VyrMathDirection> direction_;
  double offset_ = 0;
  int side_ = 1;
  bool rounded_ = false;
};

// Without a direction the shell is an unbounded plane, whose oriented normal serves.
VyrGMPolyDirectionalParallelTopOper* VyrCreatePolyDirectionalParallelTopOper(
    VyrGeoFactory* factory, VyrTopData* data, VyrBody* wires, VyrBody* shell,
    const VyrMathDirection* direction = nullptr);
