/*
 * Writes trace lines when output level 3 is enabled and names status codes, with "*ERROR*" for all
 * but S_OK and E_FAIL.
 */
#pragma once
#include "VyrDistanceComputationData.h"
#include "VyrKroOutput.h"
#include "VyrStatus.h"

// A line of the finest traces.
template <class... Parts>
void TraceKernel(const Parts&... parts) {
  if (VyrDistanceComputationData::IsOutputEnabled(3)) (VyrKroOutput::GetOut() << ... << parts) << "\n";
}

inline const char* GetStatusText(int status) {
  return status == S_OK ? "S_OK" : status == E_FAIL ? "E_FAIL" : "*ERROR*";
}
