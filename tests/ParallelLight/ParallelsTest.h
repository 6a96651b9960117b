#pragma once
#include "CellsTest.h"
#include "HybridFactories.h"
#include "JoinedSheets.h"
#include "VyrHybProject.h"
#include "VyrMathDirection.h"

// Test of parallels, whose shells are joined of sheets and whose wires are drawn above them.
class ParallelsTest : public CellsTest {
protected:
  VyrBody* Join(const VyrListPtrVyrBody& sheets, double tolerance) { return Keep(JoinSheets(sheets, tolerance)); }
  VyrBody* ProjectDown(VyrBody* wire, VyrBody* shell) {
    VyrMathDirection down(0, 0, -1);
    const std::unique_ptr<VyrHybProject> project(VyrCreateTopProject(factory_, &data_, wire, shell, &down));
    project->Run();
    return Keep(project->GetResult());
  }
};
