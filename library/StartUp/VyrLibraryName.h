#pragma once

// The name under which the library offers its functions, and which its records bear.
inline constexpr char kVyrLibraryName[] = "VyrQuillonLight";
