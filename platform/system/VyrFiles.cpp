/*
 * Wraps C stdio so that null arguments and failed calls alike give -1, and builds paths with
 * std::filesystem.
 */
#include "VyrFiles.h"

#include <filesystem>

#include "VyrErrors.h"

int VyrFOpen(const char* path, const char* mode, std::FILE*& file) {
  file = path && mode ? std::fopen(path, mode) : nullptr;
  return file ? 0 : -1;
}

int VyrFPuts(const char* text, std::FILE* file) {
  return text && file && std::fputs(text, file) >= 0 ? 0 : -1;
}

int VyrFClose(std::FILE* file) {
  return file && std::fclose(file) == 0 ? 0 : -1;
}

VyrString VyrGetTempDirectory() {
  std::error_code error;
  const std::filesystem::path directory = std::filesystem::temp_directory_path(error);
  return error ? "." : directory.string();
}

VyrString VyrMakePath(const VyrString& directory, const VyrString& file) {
  // Both separators are refused on every platform. An absolute name would otherwise replace the
  // directory in operator/, and "a/b" would lead into a subdirectory.
  if (file.find_first_of("/\\") != VyrString::npos) {
    VyrKroInputError error("FileNameWithSeparator");
    error.SetNLSParameters(1, file.c_str());
    throw error;
  }
  return (std::filesystem::path(directory) / file).string();
}
