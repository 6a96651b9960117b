#pragma once

// Record of one class: its name and the record of its base. One for each class, made on first request, alive to the end
// of the process.
class VyrKroVirtualMetaClass {
public:
  VyrKroVirtualMetaClass(const char* name, const VyrKroVirtualMetaClass* parent = nullptr)
      : name_(name), parent_(parent) {}

  const char* GetName() const { return name_; }
  const VyrKroVirtualMetaClass* GetParent() const { return parent_; }
  // True for the class itself and all its bases.
  bool IsAKindOf(const char* name) const;

private:
  const char* name_;
  const VyrKroVirtualMetaClass* parent_;
};

using VyrMetaClass = VyrKroVirtualMetaClass;

// Gives a class its record; stands first in its public section. A class without it answers its base's record.
#define VYR_META_CLASS(Class, Base)                                                                                  \
  static const VyrKroVirtualMetaClass* StaticMetaClass() {                                                           \
    static const VyrKroVirtualMetaClass* const record = new VyrKroVirtualMetaClass(#Class, Base::StaticMetaClass()); \
    return record;                                                                                                   \
  }                                                                                                                  \
  static const VyrKroVirtualMetaClass* Class##_MetaClass() {                                                         \
    return StaticMetaClass();                                                                                        \
  }                                                                                                                  \
  const VyrKroVirtualMetaClass* GetMetaClass() const override {                                                      \
    return StaticMetaClass();                                                                                        \
  }
