#pragma once
#include <compare>
#include <cstdint>

// Identifier of an interface: sixteen bytes computed from its name, so the same in each build. The constants IID_...
// stand with the interfaces.
class GUID {
public:
  constexpr explicit GUID(const char* interfaceName) {
    for (const char* letter = interfaceName; *letter; ++letter) {
      high_ = (high_ ^ static_cast<unsigned char>(*letter)) * 0x100000001B3u;
      low_ = (low_ + static_cast<unsigned char>(*letter)) * 0x9E3779B97F4A7C15u;
      low_ ^= low_ >> 29;
    }
  }
  friend constexpr auto operator<=>(const GUID&, const GUID&) = default;

private:
  std::uint64_t high_ = 0xCBF29CE484222325u, low_ = 0;
};
