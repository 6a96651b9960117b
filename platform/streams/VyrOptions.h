#pragma once
#include <limits>
#include <optional>
#include <variant>

#include "VyrKroOutput.h"
#include "VyrMathStream.h"

// The options of an operator are one plain struct, which its setters, getters and copies use directly, and one table
// that says how a record keeps them, in the order of the record:
//
//   struct SplitOptions {
//     double tolerance = 0;
//     short side = 1;
//     bool keepsAll = false;
//     std::optional<bool> simplifies;  // not chosen yet
//   };
//   constexpr short kSplitVersion = 4;
//   constexpr VyrOption<SplitOptions> kSplitOptions[] = {
//       {"Tolerance", VyrLength{&SplitOptions::tolerance}},  // follows the scale of a replay
//       {"SideToKeep", &SplitOptions::side},
//       {"KeepAll", &SplitOptions::keepsAll, 2},  // since version 2: older records leave the option as it is
//       {"Simplify", &SplitOptions::simplifies, 4},
//       {"NewOperator", true, 2, 3}};  // only versions 2 and 3 hold this value, which nobody needs any more
//
// A new option is a member, a line at the end of the table and the next version. VyrRecordWriter and VyrRecordReader
// write and read such tables in a record; a part of it with conditions between the options takes several tables.

// A member that is a length.
template <class Options>
struct VyrLength {
  double Options::*member;
};

// Kept as a value of the member's own type; a std::optional<bool> as the short 0 or 1, or as -1 while it is not chosen,
// which a reader leaves as it is. A plain boolean in the place of a member is written for older readers and skipped. An
// int is also read where a record holds a boolean.
template <class Options>
struct VyrOption {
  const char* key;
  std::variant<bool, bool Options::*, short Options::*, int Options::*, double Options::*, VyrLength<Options>,
               std::optional<bool> Options::*>
      member;
  // The versions of the record that hold the value.
  short since = 1;
  short last = std::numeric_limits<short>::max();
};

// Writes the options that the newest version holds.
template <class Options, std::size_t count>
void VyrWriteOptions(VyrMathStream& stream, const Options& options, const VyrOption<Options> (&table)[count]) {
  struct Writer {
    void operator()(bool value) const { stream.WriteBoolean(value, key); }
    void operator()(bool Options::*member) const { stream.WriteBoolean(options.*member, key); }
    void operator()(short Options::*member) const { stream.WriteShort(options.*member, key); }
    void operator()(int Options::*member) const { stream.WriteLong(options.*member, key); }
    void operator()(double Options::*member) const { stream.WriteDouble(options.*member, key); }
    void operator()(VyrLength<Options> length) const { stream.WriteDouble(options.*length.member, key); }
    void operator()(std::optional<bool> Options::*member) const {
      stream.WriteShort((options.*member).has_value() ? *(options.*member) : -1, key);
    }
    VyrMathStream& stream;
    const Options& options;
    const char* key;
  };
  for (const VyrOption<Options>& option : table) {
    if (option.last == std::numeric_limits<short>::max())
      std::visit(Writer{stream, options, option.key}, option.member);
  }
}

// A line with the number of each option that is not at its default.
template <class Options, std::size_t count>
void VyrDumpChosenOptions(VyrKroOutput& out, const Options& options, const VyrOption<Options> (&table)[count]) {
  struct Reader {
    double operator()(bool) const { return 0; }
    double operator()(bool Options::*member) const { return options.*member; }
    double operator()(short Options::*member) const { return options.*member; }
    double operator()(int Options::*member) const { return options.*member; }
    double operator()(double Options::*member) const { return options.*member; }
    double operator()(VyrLength<Options> length) const { return options.*length.member; }
    double operator()(std::optional<bool> Options::*member) const {
      return (options.*member).has_value() ? *(options.*member) : -1;
    }
    const Options& options;
  };
  const Options usual;
  for (const VyrOption<Options>& option : table) {
    const double value = std::visit(Reader{options}, option.member);
    if (value != std::visit(Reader{usual}, option.member)) out << "   " << option.key << "=" << value << "\n";
  }
}

// Reads the options that a record of this version holds. False when one of them is not there: the record is damaged.
template <class Options, std::size_t count>
bool VyrReadOptions(VyrMathStream& stream, Options& options, const VyrOption<Options> (&table)[count], short version,
                    double scaleRatio = 1) {
  struct Reader {
    bool operator()(bool) const {
      bool unused = false;
      return stream.ReadBoolean(unused, key);
    }
    bool operator()(bool Options::*member) const { return stream.ReadBoolean(options.*member, key); }
    bool operator()(short Options::*member) const { return stream.ReadShort(options.*member, key); }
    bool operator()(int Options::*member) const {
      if (stream.ReadLong(options.*member, key)) return true;
      bool value = false;
      if (!stream.ReadBoolean(value, key)) return false;
      options.*member = value;
      return true;
    }
    bool operator()(double Options::*member) const { return stream.ReadDouble(options.*member, key); }
    bool operator()(VyrLength<Options> length) const {
      if (!stream.ReadDouble(options.*length.member, key)) return false;
      options.*length.member *= scaleRatio;
      return true;
    }
    bool operator()(std::optional<bool> Options::*member) const {
      short value = -1;
      if (!stream.ReadShort(value, key)) return false;
      if (value == 0 || value == 1) options.*member = value == 1;
      return true;
    }
    VyrMathStream& stream;
    Options& options;
    const char* key;
    double scaleRatio;
  };
  for (const VyrOption<Options>& option : table) {
    if (version < option.since || version > option.last) continue;
    if (!std::visit(Reader{stream, options, option.key, scaleRatio}, option.member)) return false;
  }
  return true;
}
