#pragma once
#include <type_traits>

// The object as one of another kind; null when it is null or of another kind. Works for all that has a type number:
//
//   if (auto* const circle = VyrAs<VyrCircle>(curve)) radius = circle->GetRadius();
//
// Both classes must be complete, so include the header of the kind that is asked for.
template <class Kind, class Object>
auto VyrAs(Object* object) {
  using Answer = std::conditional_t<std::is_const_v<Object>, const Kind, Kind>;
  return object && object->IsATypeOf(Kind::kTypeId) ? static_cast<Answer*>(object) : nullptr;
}
