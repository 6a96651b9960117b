#pragma once
#include <any>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "VyrMathPoint.h"
#include "VyrMathTransformation.h"

// A record in memory: keyed values of any type in nested blocks, kept bit for bit.
//
// A read takes the next unread value of the open block when its type fits, whatever its key, since writers and loaders
// spell keys differently. But when the key asked for stands on a later unread value of the same type, and not on the
// next one, that later value is taken. With nothing that fits, a read answers false, consumes nothing and leaves the
// caller's value.
class VyrMathStream {
public:
  VyrMathStream();
  virtual ~VyrMathStream();
  VyrMathStream(const VyrMathStream&) = delete;
  VyrMathStream& operator=(const VyrMathStream&) = delete;

  // Blocks frame the values of one writer and may be nested.
  void OpenWriteStreamHeader(long& position, short& version, int headerVersion = 1);
  void CloseWriteStreamHeader(long position, short version);
  // The version comes out as written; without a block it stays and all reads inside answer false. Closing skips what
  // was not read.
  void OpenReadStreamHeader(long& position, short& version, int headerVersion = 1);
  void CloseReadStreamHeader(long position, short version);
  // Unread values in the open block: the bound of every count that comes from a record.
  int GetNbValuesLeft() const;

  void WriteShort(short value, const char* key = "") { Write(static_cast<unsigned short>(value), key); }
  void WriteUnsignedShort(unsigned short value, const char* key = "") { Write(value, key); }
  void WriteLong(int value, const char* key = "") { Write(static_cast<unsigned>(value), key); }
  void WriteUnsignedLong(unsigned value, const char* key = "") { Write(value, key); }
  void WriteDouble(double value, const char* key = "") { Write(value, key); }
  void WriteBoolean(bool value, const char* key = "") { Write(value, key); }
  void WritePoint(const VyrMathPoint& value, const char* key = "") { Write(value, key); }
  void WriteVector(const VyrMathVector& value, const char* key = "") { Write(value, key); }
  void WriteTransformation(const VyrMathTransformation& value, const char* key = "") { Write(value, key); }

  // Signed and unsigned integers of one width read each other.
  bool ReadShort(short& value, const char* key = "") { return ReadAs<unsigned short>(value, key); }
  bool ReadUnsignedShort(unsigned short& value, const char* key = "") { return ReadAs<unsigned short>(value, key); }
  bool ReadLong(int& value, const char* key = "") { return ReadAs<unsigned>(value, key); }
  bool ReadUnsignedLong(unsigned& value, const char* key = "") { return ReadAs<unsigned>(value, key); }
  bool ReadDouble(double& value, const char* key = "") { return ReadAs<double>(value, key); }
  bool ReadBoolean(bool& value, const char* key = "") { return ReadAs<bool>(value, key); }
  bool ReadBoolean(unsigned char& value, const char* key = "") { return ReadAs<bool>(value, key); }
  bool ReadPoint(VyrMathPoint& value, const char* key = "") { return ReadAs<VyrMathPoint>(value, key); }
  bool ReadVector(VyrMathVector& value, const char* key = "") { return ReadAs<VyrMathVector>(value, key); }
  bool ReadTransformation(VyrMathTransformation& value, const char* key = "") {
    return ReadAs<VyrMathTransformation>(value, key);
  }

  // One value of any copyable type; the base of all others.
  void Write(std::any value, const char* key);
  // Null when nothing fits; valid as long as the record.
  template <class T>
  const T* Read(const char* key) {
    return std::any_cast<T>(TakeNext(typeid(T), key));
  }

protected:
  // Back to the first value for reading, all blocks closed.
  void Restart();

private:
  struct Block;

  template <class Stored, class T>
  bool ReadAs(T& value, const char* key) {
    const Stored* stored = Read<Stored>(key);
    if (stored) value = static_cast<T>(*stored);
    return stored;
  }
  const std::any* TakeNext(const std::type_info& type, const char* key);

  std::shared_ptr<Block> root_;
  std::vector<std::shared_ptr<Block>> open_;  // the innermost last
};
