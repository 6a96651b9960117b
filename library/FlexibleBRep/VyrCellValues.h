/*
 * Reads single values from the stream of a record and tells the record through Expect whether each
 * read worked. Because IsSound is asked first, a failed read stops the later ones from touching
 * the stream, and callers get default values instead.
 */
#pragma once
#include "VyrCrvLimits.h"
#include "VyrRecordReader.h"
#include "VyrSurLimits.h"

// Reads the values of single cells. Nothing is read any more once the record is unsound.
class VyrCellValues {
public:
  explicit VyrCellValues(VyrRecordReader& record) : record_(record), stream_(record.GetStream()) {}

  bool ReadFlag() {
    bool flag = false;
    record_.Expect(record_.IsSound() && stream_.ReadBoolean(flag));
    // Soundness is asked again after the read, so a failed read answers false whatever the stream
    // left in the flag.
    return record_.IsSound() && flag;
  }
  short ReadShort() {
    short value = 0;
    record_.Expect(record_.IsSound() && stream_.ReadShort(value));
    return value;
  }
  int ReadLong() {
    int value = 0;
    record_.Expect(record_.IsSound() && stream_.ReadLong(value));
    return value;
  }
  VyrMathPoint ReadPoint() {
    VyrMathPoint point;
    record_.Expect(record_.IsSound() && stream_.ReadPoint(point));
    // Coordinates are lengths and take the scale of the record: with a ratio of 1000, 0.002
    // becomes 2.
    const double ratio = record_.GetScaleRatio();
    return {point.GetX() * ratio, point.GetY() * ratio, point.GetZ() * ratio};
  }
  VyrCrvLimits ReadLimits(VyrCurve* curve) {
    VyrCrvLimits limits;
    record_.Expect(record_.IsSound() && stream_.ReadCrvLimits(limits, curve));
    return limits;
  }
  VyrSurLimits ReadLimits(VyrSurface* surface) {
    VyrSurLimits limits;
    record_.Expect(record_.IsSound() && stream_.ReadSurLimits(limits, surface));
    return limits;
  }
  VyrMathTransformation ReadTransformation() {
    VyrMathTransformation transfo;
    record_.Expect(record_.IsSound() && stream_.ReadTransformation(transfo));
    // The translation is a length and is scaled; the matrix has no unit and must stay as read.
    return {transfo.GetMatrix(), transfo.GetVector() * record_.GetScaleRatio()};
  }

private:
  VyrRecordReader& record_;
  VyrKroStream& stream_;
};
