/*
 * Joins sheets into solids and judges the outcome by its journal and by its volumes. JoinSolids
 * runs the operator with a journal attached, and IsComplete then follows that journal backwards
 * from the result and forwards from the inputs. GetVolumes and CompareVolumes work as a pair on
 * volumes in rising order. JoinSolids throws its complaint as a std::string, while CompareVolumes
 * returns it, empty when the volumes agree.
 */
#pragma once
#include <algorithm>
#include <cmath>
#include <memory>
#include <string>
#include <vector>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrCreateTopAssemble.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrKroJournalList.h"
#include "VyrShell.h"
#include "VyrTopData.h"

// What searches for faults of joins ask of solids.

// The volume of each solid, in rising order.
inline std::vector<double> GetVolumes(VyrBody* body) {
  std::vector<double> volumes;
  VyrListPtrVyrCell solids;
  body->GetAllCells(solids, 3);
  for (const VyrCell* const solid : solids) {
    // Each solid is measured as a body of its own, made of copies of its shells. That body is a
    // temporary in the same factory and is removed after the measurement.
    VyrBody* const alone = body->GetFactory()->CreateBody();
    // Domains count from 1, and the first null ends the loop.
    for (int i = 1; const VyrDomain* const skin = solid->GetDomain(i); ++i) alone->AddDomain(CopyShell(alone, skin));
    volumes.push_back(MeasureVolume(alone));
    body->GetFactory()->Remove(alone);
  }
  std::ranges::sort(volumes);
  return volumes;
}

// Each face and edge comes from the inputs, and whatever their cells have become is there.
inline bool IsComplete(const VyrKroJournalList& journal, const VyrListPtrVyrBody& inputs, const VyrBody* result) {
  const auto isInput = [&](const VyrGeometry* cell) {
    return std::ranges::any_of(inputs, [&](const auto* body) { return static_cast<const VyrCell*>(cell)->IsIn(body); });
  };
  const auto isThere = [&](const VyrGeometry* cell) { return static_cast<const VyrCell*>(cell)->IsIn(result); };
  VyrListPtrVyrGeometry others;
  for (const int dimension : {1, 2}) {
    VyrListPtrVyrCell cells;
    result->GetAllCells(cells, dimension);
    for (VyrCell* const cell : cells) {
      journal.FindFirsts(cell, others);
      // An empty list would pass all_of, so a cell without an origin has to be caught by the size.
      if (!others.Size() || !std::ranges::all_of(others, isInput)) return false;
      others.RemoveAll();
    }
    for (const VyrBody* const input : inputs) {
      cells.RemoveAll();
      input->GetAllCells(cells, dimension);
      for (VyrCell* const cell : cells) {
        // An edge between two faces of one input bounds 2 cells there and is skipped; a border
        // edge bounds 1 and is followed.
        if (dimension == 1 && cell->GetNbBoundedCells(input) > 1) continue;  // only told where it becomes a border
        journal.FindLasts(cell, others);
        // An empty list passes here: a cell for which the journal names no successor does not
        // count as lost.
        if (!std::ranges::all_of(others, isThere)) return false;
        others.RemoveAll();
      }
    }
  }
  return true;
}

// Of sheets that lie apart by less than the tolerance. What is wrong with the result is thrown in words.
inline VyrBody* JoinSolids(const VyrListPtrVyrBody& sheets, double tolerance) {
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList());
  VyrTopData data(nullptr, journal.get());
  // The operator takes a pointer to a list that may be changed, so it gets a copy and the caller's
  // list stays as it was for IsComplete.
  VyrListPtrVyrBody inputs = sheets;
  // The factory comes from this sheet, so the list must hold it.
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(sheets[1]->GetFactory(), &data, &inputs));
  join->SetTolerance(tolerance);
  join->SetVolumeCreationMode(1);
  join->Run();
  VyrBody* const result = join->GetResult();
  if (!result) throw std::string("nothing joined");
  if (!IsComplete(*journal, sheets, result)) throw std::string("the journal has lost a cell");
  return result;
}

// The found volumes must already be in rising order, as GetVolumes gives them; just the expected
// ones are sorted here. Found 8 and 27 against expected 27 and 8 pair up as 8 with 8 and 27 with
// 27, and the answer is empty.
inline std::string CompareVolumes(const std::vector<double>& found, std::vector<double> expected, double room) {
  std::ranges::sort(expected);
  // Unequal counts return before the loop, which uses one index for both lists.
  if (found.size() != expected.size()) {
    return std::to_string(found.size()) + " solids, not " + std::to_string(expected.size());
  }
  for (std::size_t i = 0; i < found.size(); ++i) {
    if (std::abs(found[i] - expected[i]) > room) {
      return "a volume of " + std::to_string(found[i]) + ", not " + std::to_string(expected[i]);
    }
  }
  return "";
}
