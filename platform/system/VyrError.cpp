/*
 * Carries an error as a value: number, key, catalogue, parameters, place and diagnoses, which go
 * along with each copy. A constructor given only a key looks up its number, while GetMsgId goes
 * the other way through the table of the class. The text of what() is put together from class
 * name, number, key and parameters when asked for.
 */
#include "VyrError.h"

#include <algorithm>
#include <cstdarg>
#include <cstring>
#include <string_view>
#include <utility>

#include "VyrKroDiagnosis.h"

namespace {
// Hosts tell these apart by number, whichever operator throws them.
int GetNumberOf(const char* key) {
  using Known = std::pair<std::string_view, int>;
  static constexpr Known kKnown[] = {
      {"TopOpIntNotImplemented", 14}, {"TopOpIntBadTopology", 15}, {"TopOpIntInvalidInput", 51}};
  // A null or unlisted key gives 0, which what() leaves out.
  const Known* const known = std::ranges::find(kKnown, std::string_view(key ? key : ""), &Known::first);
  return known == std::end(kKnown) ? 0 : known->second;
}
}  // namespace

VyrError::VyrError(int identifier, const char* key, const char* catalogue, std::source_location place)
    : identifier_(identifier), key_(key ? key : ""), catalogue_(catalogue ? catalogue : ""), place_(place) {}

VyrError::VyrError(const char* key, const char* catalogue, std::source_location place)
    : VyrError(GetNumberOf(key), key, catalogue, place) {}

VyrError::VyrError(const VyrError& other) = default;
VyrError& VyrError::operator=(const VyrError& other) = default;
VyrError::~VyrError() = default;

// `count` includes `first`. Each further argument must be a const char*, since va_arg reads it as
// one; null becomes an empty text.
void VyrError::SetNLSParameters(int count, const char* first, ...) {
  parameters_.clear();
  if (count < 1) return;
  parameters_.push_back(first ? first : "");
  va_list arguments;
  va_start(arguments, first);
  for (int i = 1; i < count; ++i) {
    const char* text = va_arg(arguments, const char*);
    parameters_.push_back(text ? text : "");
  }
  va_end(arguments);
}

VyrError& VyrError::Setup(std::source_location place) {
  place_ = place;
  return *this;
}

// End of the chain: each VyrErrorClass compares its own name and then asks its base, down to here.
bool VyrError::IsAKindOf(const char* className) const {
  return className && std::strcmp(className, "VyrError") == 0;
}

const char* VyrError::GetMsgId() const {
  if (!key_.empty()) return key_.c_str();
  int count = 0;
  const VyrErrDsc* table = nullptr;
  GetErrorTable(count, table);
  for (int i = 0; i < count; ++i) {
    // A row without a key is passed over, so a later one with the same number can still serve.
    if (table[i].identifier == identifier_ && table[i].key) return table[i].key;
  }
  return "";
}

const char* VyrError::GetNLSParameter(int i) const {
  return i >= 1 && i <= static_cast<int>(parameters_.size()) ? parameters_[i - 1].c_str() : nullptr;
}

const char* VyrError::what() const noexcept {
  try {
    // Rebuilt at each call in a mutable member, so an earlier pointer does not outlast the next
    // call. Number 14 with its key and a parameter f gives "VyrError 14 TopOpIntNotImplemented
    // 'f'".
    what_ = IsA();
    if (identifier_) what_ += " " + std::to_string(identifier_);
    if (*GetMsgId()) what_ += std::string(" ") + GetMsgId();
    for (const std::string& parameter : parameters_) what_ += " '" + parameter + "'";
    return what_.c_str();
  } catch (...) {
    // Building the text may run out of memory, and an exception leaving a noexcept function ends
    // the program. A literal needs no memory.
    return "VyrError";
  }
}

void VyrError::GetErrorTable(int& count, const VyrErrDsc*& table) const {
  count = 0;
  table = nullptr;
}

std::unique_ptr<VyrError> VyrError::Clone() const {
  return std::make_unique<VyrError>(*this);
}

void VyrError::Raise() const {
  // Throws by static type, so a derived class must override this and Clone, as VyrErrorClass does,
  // or it is cut down to VyrError.
  throw VyrError(*this);
}

void VyrError::SetDiagnosisList(const VyrListPtr<VyrKroDiagnosis>& list, int) {
  // Filled aside, so that a failed allocation leaves the old list as it was.
  std::vector<VyrRef<VyrKroDiagnosis>> diagnoses;
  for (VyrKroDiagnosis* diagnosis : list) {
    if (diagnosis) diagnoses.emplace_back(diagnosis);
  }
  diagnoses_ = std::move(diagnoses);
}

void VyrError::AppendDiagnosis(VyrKroDiagnosis* diagnosis) {
  if (diagnosis) diagnoses_.emplace_back(diagnosis);
}

void VyrError::GetDiagnosisList(VyrListPtr<VyrKroDiagnosis>& list, int mode) const {
  for (const VyrRef<VyrKroDiagnosis>& diagnosis : diagnoses_) {
    if (mode == 0) diagnosis->AddRef();
    list.Append(diagnosis.get());
  }
}
