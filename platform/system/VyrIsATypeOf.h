#pragma once

// Type identifiers of factory objects and mathematical curves read as a path: of the eight hexadecimal digits the last
// one is the depth, and a descendant agrees with its ancestor in as many leading digits as the ancestor is deep. True
// for the type itself too.
constexpr bool VyrIsATypeOf(int typeId, int ancestor) {
  const unsigned own = static_cast<unsigned>(typeId), kind = static_cast<unsigned>(ancestor);
  const unsigned depth = kind & 0xF;
  if (depth == 0 || depth > 7 || (own & 0xF) < depth) return false;
  const unsigned shift = 4 * (8 - depth);
  return own >> shift == kind >> shift;
}
