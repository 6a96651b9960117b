#pragma once
#include <memory>
#include <ostream>
#include <string>
#include <string_view>

#include "VyrForward.h"
#include "VyrMathPoint.h"

// Trace and dump stream over a std::ostream. Texts are written exactly as given, nothing is added, and a finished line
// needs no flush. A silenced stream swallows everything and costs next to nothing.
class VyrKroOutput {
public:
  // A stream of the caller, which stays open afterwards.
  explicit VyrKroOutput(std::ostream& stream) : stream_(&stream) {}
  // Writes at the end of the file. A null path, or one that cannot be opened, writes nothing and does not fail.
  explicit VyrKroOutput(const char* path, int mode = 2, int openMode = 2);
  VyrKroOutput(const VyrKroOutput&) = delete;
  VyrKroOutput& operator=(const VyrKroOutput&) = delete;
  ~VyrKroOutput();

  // The outputs of the process: traces and errors, both silent until somebody gives them a stream; replay verdicts.
  static VyrKroOutput& GetOut();
  static VyrKroOutput& GetErr();
  static VyrKroOutput& GetStatus();

  // Answers the previous stream; null silences the output.
  std::ostream* ChangeOstream(std::ostream* stream);
  std::ostream& GetStream();
  void Flush() { GetStream().flush(); }

  template <class T>
  VyrKroOutput& operator<<(const T& value) {
    if (stream_) *stream_ << value;
    return *this;
  }
  // A null text is nothing, a byte is a number, any other pointer is an address.
  VyrKroOutput& operator<<(const char* text);
  VyrKroOutput& operator<<(char* text) { return *this << static_cast<const char*>(text); }
  VyrKroOutput& operator<<(const std::string& text) { return WriteText(text); }
  VyrKroOutput& operator<<(char letter) { return WriteText({&letter, 1}); }
  VyrKroOutput& operator<<(unsigned char value) { return *this << static_cast<int>(value); }
  VyrKroOutput& operator<<(const void* address);
  template <class T>
  VyrKroOutput& operator<<(T* object) {
    return *this << static_cast<const void*>(object);
  }
  VyrKroOutput& operator<<(std::ostream& (*manipulator)(std::ostream&));
  // The three coordinates with blanks between them.
  VyrKroOutput& operator<<(const VyrMathPoint& point);
  VyrKroOutput& operator<<(const VyrMathVector& vector);
  VyrKroOutput& operator<<(const VyrMathDirection& direction);

private:
  VyrKroOutput& WriteText(std::string_view text);

  std::unique_ptr<std::ostream> file_;
  std::ostream* stream_;
};
