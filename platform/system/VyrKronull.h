#pragma once
#include <source_location>

// Reports that a required object is missing and returns. Never throws; silent unless debugging is available. The caller
// then answers its neutral value and never uses the missing pointer.
void VyrKronull(std::source_location place = std::source_location::current());

// Number of these reports so far in this process.
long VyrGetNbKronull();

// Report of a doubtful value; both return and the run goes on. The second one speaks once and sets the flag.
void vyrkroerror(std::source_location place = std::source_location::current());
void vyrkroerrordebug(int& told, std::source_location place = std::source_location::current());

// For invariants that sound use never breaks. Throws a std::logic_error, which no handler of VyrError holds back.
[[noreturn]] void VyrFatalError(const char* text);
