#pragma once
#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrUnexpectedHybInput.h"

// Throws when a domain is chosen that the body does not have.
inline void RequireDomainOf(const VyrBody* body, const VyrDomain* chosen) {
  if (chosen && !chosen->IsIn(body)) throw VyrUnexpectedHybInput("the chosen domain is not one of the body");
}
