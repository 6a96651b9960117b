#pragma once
#include <exception>
#include <memory>
#include <source_location>
#include <string>
#include <vector>

#include "VyrRawColl.h"
#include "VyrRef.h"

class VyrKroDiagnosis;

// Row of a table that describes the errors of a class: number, key, short text, long text.
struct VyrErrDsc {
  int identifier;
  const char* key;
  const char* shortText;
  int shortKind, shortSize;
  const char* longText;
  int longKind, longSize;
};

// Base of all errors of the platform and of the library. An error is a value: thrown by value, caught by reference. To
// keep one over a clean-up, Clone it and Raise the copy later, which throws the object's own class.
class VyrError : public std::exception {
public:
  VyrError(int identifier, const char* key = nullptr, const char* catalogue = "VyrQuillon",
           std::source_location place = std::source_location::current());
  VyrError(const char* key, const char* catalogue = "VyrQuillon",
           std::source_location place = std::source_location::current());
  VyrError(const VyrError& other);
  VyrError& operator=(const VyrError& other);
  ~VyrError() override;

  // Message parameters in order, copied.
  void SetNLSParameters(int count, const char* first, ...);
  // Notes another place, where a kept error is thrown on.
  VyrError& Setup(std::source_location place = std::source_location::current());

  virtual const char* IsA() const { return "VyrError"; }
  virtual bool IsAKindOf(const char* className) const;
  int GetIdentifier() const { return identifier_; }
  // The key; one that has only a number takes it from the table of its class. Empty without one, never null.
  const char* GetMsgId() const;
  const char* GetCatalogue() const { return catalogue_.c_str(); }
  // Counts from 1; null outside.
  const char* GetNLSParameter(int i) const;
  const std::source_location& GetPlace() const { return place_; }
  const char* what() const noexcept override;
  virtual void GetErrorTable(int& count, const VyrErrDsc*& table) const;

  virtual std::unique_ptr<VyrError> Clone() const;
  std::unique_ptr<VyrError> CloneSelf() const { return Clone(); }
  [[noreturn]] virtual void Raise() const;

  void SetDiagnosisList(const VyrListPtr<VyrKroDiagnosis>& list, int flag = 0);
  void AppendDiagnosis(VyrKroDiagnosis* diagnosis);
  // Appends the diagnoses. Mode 0 gives the caller a reference on each, mode 1 none.
  void GetDiagnosisList(VyrListPtr<VyrKroDiagnosis>& list, int mode = 0) const;
  bool IsEmpty() const { return diagnoses_.empty(); }

private:
  int identifier_ = 0;
  std::string key_, catalogue_;
  std::vector<std::string> parameters_;
  std::vector<VyrRef<VyrKroDiagnosis>> diagnoses_;
  std::source_location place_;
  mutable std::string what_;
};

// Gives an error class its name, its copies and its constructors.
template <class Self, class Base>
class VyrErrorClass : public Base {
public:
  using Base::Base;
  const char* IsA() const override { return Self::kName; }
  bool IsAKindOf(const char* className) const override {
    return className && (std::string(className) == Self::kName || Base::IsAKindOf(className));
  }
  std::unique_ptr<VyrError> Clone() const override { return std::make_unique<Self>(static_cast<const Self&>(*this)); }
  [[noreturn]] void Raise() const override { throw Self(static_cast<const Self&>(*this)); }
};

#define VYR_ERROR_CLASS(Class, Base)                 \
  class Class : public VyrErrorClass<Class, Base> {  \
  public:                                            \
    static constexpr const char* kName = #Class;     \
    using VyrErrorClass<Class, Base>::VyrErrorClass; \
  }
