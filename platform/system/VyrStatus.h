#pragma once

// Answers of components: negative for a failure.
inline constexpr int S_OK = 0;
inline constexpr int S_FALSE = 1;  // nothing found
inline constexpr int E_FAIL = static_cast<int>(0x80004005);
inline constexpr int E_NOINTERFACE = static_cast<int>(0x80004002);
inline constexpr int E_OUTOFMEMORY = static_cast<int>(0x8007000E);
