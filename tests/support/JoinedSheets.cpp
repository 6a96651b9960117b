/*
 * Joins sheets into one body, and makes such sheets by taking the faces off a body and moving
 * each. JoinShiftedFaces extracts a face, moves a copy of it and collects the copies for
 * JoinSheets. It removes its temporary bodies itself, which leaves the joined body to the caller.
 */
#include "JoinedSheets.h"

#include <memory>
#include <vector>

#include "MovedBody.h"
#include "QuillonJoin.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrFace.h"
#include "VyrMathTransformation.h"
#include "VyrTopData.h"
#include "VyrTopExtractFace.h"

// Needs at least one sheet, since the first one supplies the factory.
VyrBody* JoinSheets(VyrListPtrVyrBody sheets, double tolerance) {
  VyrTopData data;
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(sheets[1]->GetFactory(), &data, &sheets));
  join->SetTolerance(tolerance);
  join->Run();
  return join->GetResult();
}

VyrBody* JoinShiftedFaces(VyrBody* body) {
  // The second and third shifts differ most, by about 0.0029, which is well within the default
  // tolerance of 0.0075.
  return JoinShiftedFaces(body, {{0.0006, -0.0002, 0.001},
                                 {0.00137, -0.00021, 0.00104},
                                 {-0.00137, -0.0008, 0.00044},
                                 {-0.00066, -0.00082, 0.00046},
                                 {-0.00046, -0.00126, 0.00084},
                                 {-0.00001, 0.00044, 0.00019}});
}

VyrBody* JoinShiftedFaces(VyrBody* body, const std::vector<VyrMathVector>& shifts, double tolerance) {
  VyrGeoFactory* const factory = body->GetFactory();
  VyrTopData data;
  VyrListPtrVyrBody sheets;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
    VyrTopExtractFace extract(factory, &data, {face}, 0);
    extract.OneBody();
    extract.Run();
    // The number of sheets so far is the index of the next shift, counted from 0; at() throws when
    // there are more faces than shifts.
    sheets.Append(MakeMoved(extract.GetResult(), VyrMathTransformation({}, shifts.at(sheets.Size()))));
    factory->Remove(extract.GetResult());
  }
  VyrBody* const joined = JoinSheets(sheets, tolerance);
  for (VyrBody* const sheet : sheets) factory->Remove(sheet);
  return joined;
}
