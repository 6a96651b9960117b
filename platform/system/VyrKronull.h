#pragma once
#include <source_location>

// Reports that a required object is missing and returns. Never throws; silent unless debugging is available. The caller
// then answers its neutral value and never uses the missing pointer.
void VyrKronull(std::source_location place = std::source_location::current());

// Number of these reports so far in this process.
long VyrGetNbKronull();
