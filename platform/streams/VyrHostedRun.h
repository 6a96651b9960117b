#pragma once

// Stands on the stack while an operator runs for a host, who may want to stop it. Whatever takes long below it can ask,
// whoever called that. A stop is remembered, so that it comes out as one whatever becomes of its error on the way.
class VyrHostedRun {
public:
  // Answers whether the run must stop; null when nobody does. A run within another one has its host, too.
  using Question = unsigned char (*)(int step, int total);

  explicit VyrHostedRun(Question mustStop);
  ~VyrHostedRun();
  VyrHostedRun(const VyrHostedRun&) = delete;
  VyrHostedRun& operator=(const VyrHostedRun&) = delete;

  // Throws the stop when the host wants it.
  static void Ask();
  // The same for an operator that knows how far it has come. Steps of one without a host of its own are not told: they
  // are none of the run around it.
  static void Ask(Question mustStop, int step, int total);
  // Throws "MathInteruptedOperator_ERR_110" of the catalogue "VyrMathematics".
  [[noreturn]] static void Stop();
  bool IsStopped() const { return isStopped_; }
  void ThrowIfStopped() const;

private:
  // What the host runs before it answers is no part of the run that asks.
  static bool IsWanted(Question mustStop, int step, int total);

  static VyrHostedRun* current_;

  VyrHostedRun* outer_;
  Question mustStop_;
  int step_ = 0, total_ = 100;  // as last told
  bool isStopped_ = false;
};
