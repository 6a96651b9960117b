#pragma once
#include <memory>

#include "VyrOperatorRecord.h"

// An empty record that lets the inputs go, which it holds, when its operator and the extension are gone.
inline std::shared_ptr<VyrOperatorRecord> VyrMakeOperatorRecord() {
  return {new VyrOperatorRecord, [](VyrOperatorRecord* record) {
            record->ClearInputs();
            delete record;
          }};
}
