#include "JoinedSheets.h"

#include <memory>

#include "QuillonJoin.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrFace.h"
#include "VyrMathTransformation.h"
#include "VyrTopData.h"
#include "VyrTopExtractFace.h"
#include "VyrTransfoManager.h"

VyrBody* JoinShiftedFaces(VyrBody* body, const std::vector<VyrMathVector>& shifts, double tolerance) {
  VyrGeoFactory* const factory = body->GetFactory();
  VyrTopData data;
  VyrListPtrVyrBody sheets;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
    VyrTopExtractFace extract(factory, &data, {face}, 0);
    extract.OneBody();
    extract.Run();
    VyrTransfoManager shift(VyrMathTransformation({}, shifts[sheets.Size()]), factory);
    shift.Add(extract.GetResult());
    shift.Run();
    sheets.Append(static_cast<VyrBody*>(shift.ReadImage(extract.GetResult())));
    factory->Remove(extract.GetResult());
  }
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory, &data, &sheets));
  join->SetTolerance(tolerance);
  join->Run();
  for (VyrBody* const sheet : sheets) factory->Remove(sheet);
  return join->GetResult();
}
