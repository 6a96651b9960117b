#pragma once
#include "VyrForward.h"

// Type of every loader, whether it reads the version pair or not. Loaders are offered by name: "VyrLoad" and the id of
// the operator.
using VyrLoadFunction = VyrKroOperator*(VyrKroStream&, short major, short minor);

// A loader that answers its own class, as one of that type.
template <auto Load>
VyrKroOperator* VyrLoadAs(VyrKroStream& stream, short major, short minor) {
  return Load(stream, major, minor);
}

// Makes the operator of a record that was rewound with its replay context; the caller deletes it. Null when there is no
// loader for it or the record is unusable.
VyrKroOperator* VyrReplayOperator(VyrKroStream& stream);
