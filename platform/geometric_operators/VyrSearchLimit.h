#pragma once

// Counts the steps of one search that halves its inputs, and ends it with an error when they are far more than sound
// inputs have ever needed: a curve or surface whose derivatives contradict its shape can be halved without end.
class VyrSearchLimit {
public:
  // With the dimensions of the inputs. Only two surfaces can have much in common.
  VyrSearchLimit(int a, int b) : most_(a + b == 4 ? 5000000 : 800000) {}

  void CountStep() {
    if (++steps_ > most_) Refuse();
  }

private:
  [[noreturn]] static void Refuse();

  int most_, steps_ = 0;
};
