#pragma once
#include <cstdint>

// A number made of others in their order, which tells whether any of them has changed. A single change always shows.
class VyrSignature {
public:
  void Add(std::uint64_t number) {
    constexpr std::uint64_t kOddFactor = 0x9e3779b97f4a7c15;
    value_ = (value_ ^ number) * kOddFactor;  // each step can be undone, so no change gets lost
    value_ ^= value_ >> 32;
  }
  std::uint64_t Get() const { return value_; }

private:
  std::uint64_t value_ = 0;
};
