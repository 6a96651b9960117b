#pragma once

// While it lives, the model's own checks run in a lighter form (3); the destructor restores them.
class VyrKroCheckBehavior {
public:
  explicit VyrKroCheckBehavior(int definition);
  ~VyrKroCheckBehavior();
  VyrKroCheckBehavior(const VyrKroCheckBehavior&) = delete;
  VyrKroCheckBehavior& operator=(const VyrKroCheckBehavior&) = delete;

  // The form in force, 0 the full one.
  static int GetDefinition();

private:
  int former_;
};
