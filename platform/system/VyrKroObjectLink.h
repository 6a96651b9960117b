#pragma once

// What an object knows of the interfaces that stand on it. It is told when the object dies.
class VyrKroObjectLink {
public:
  virtual ~VyrKroObjectLink() = default;
  virtual void ObjectDies() = 0;
};
