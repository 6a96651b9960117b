#pragma once
#include "VyrOptions.h"

// The operator's own block in a record, open as long as this lives. It begins with the version.
//
//   void SplitOperator::WriteInput(VyrKroStream& stream) {
//     VyrTopOperator::WriteInput(stream);  // the part that all records share
//     VyrRecordWriter(stream, kSplitVersion).Write(options_, kSplitOptions);
//   }
//
// Values that are no options go to the stream between or after the tables, while a named writer lives.
class VyrRecordWriter {
public:
  VyrRecordWriter(VyrMathStream& stream, short version, const char* versionKey = "iVersion")
      : stream_(stream), version_(version) {
    stream_.OpenWriteStreamHeader(position_, version_);
    stream_.WriteShort(version_, versionKey);
  }
  ~VyrRecordWriter() { stream_.CloseWriteStreamHeader(position_, version_); }
  VyrRecordWriter(const VyrRecordWriter&) = delete;
  VyrRecordWriter& operator=(const VyrRecordWriter&) = delete;

  template <class Options, std::size_t count>
  void Write(const Options& options, const VyrOption<Options> (&table)[count]) {
    VyrWriteOptions(stream_, options, table);
  }

private:
  VyrMathStream& stream_;
  long position_ = 0;
  short version_;
};
