#pragma once

// Counts the steps of one search that halves its inputs, and ends it with an error when they are ten times as many as
// sound inputs have ever needed: a curve or surface whose derivatives contradict its shape can be halved without end.
class VyrSearchLimit {
public:
  void CountStep() {
    if (++steps_ > kMost) Refuse();
  }

private:
  static constexpr int kMost = 5000000;
  [[noreturn]] static void Refuse();

  int steps_ = 0;
};
