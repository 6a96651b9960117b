#pragma once
#include <cstdio>

#include "VyrString.h"

// Negative when the file cannot be opened; the writing is then skipped.
int VyrFOpen(const char* path, const char* mode, std::FILE*& file);
int VyrFPuts(const char* text, std::FILE* file);
int VyrFClose(std::FILE* file);

VyrString VyrGetTempDirectory();
// A file name that holds a separator throws a VyrKroInputError.
VyrString VyrMakePath(const VyrString& directory, const VyrString& file);
