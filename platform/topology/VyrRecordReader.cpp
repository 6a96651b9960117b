/*
 * Reads the shared part of a record in the constructor, hands out the values of its block on
 * request, and passes the rest to the finished operator. Failures gather in one flag, which never
 * turns true again.
 */
#include "VyrRecordReader.h"

#include "VyrKronull.h"

VyrRecordReader::VyrRecordReader(VyrKroStream& stream, short newestVersion, short oldestVersion)
    : stream_(stream), scale_(std::make_unique<VyrKroYrkScaleManager>()) {
  VyrTopOperator::LoadInOutput(stream, factory_, data_, freezeMode_, inputs_.objects, consulted_.objects, result_,
                               &further_, scale_.get());
  stream.OpenReadStreamHeader(position_, headerVersion_);
  isSound_ =
      factory_ && stream.ReadShort(version_, "iVersion") && version_ >= oldestVersion && version_ <= newestVersion;
}

VyrRecordReader::~VyrRecordReader() {
  // Needs the position and version that the opening gave, and the stream must still live.
  stream_.CloseReadStreamHeader(position_, headerVersion_);
}

int VyrRecordReader::ReadCount(const char* key) {
  // The limit keeps a damaged count from driving a long loop; a refused one reads as 0.
  int count = 0;
  return Expect(stream_.ReadLong(count, key) && count >= 0 && count <= stream_.GetNbValuesLeft()) ? count : 0;
}

VyrGeometry* VyrRecordReader::ReadAnyTag(const char* key) {
  unsigned int tag = 0;
  return Expect(stream_.ReadUnsignedLong(tag, key)) ? scale_->FindObjectFromTag(tag) : nullptr;
}

VyrGeometry* VyrRecordReader::Take(Declared& declared) {
  // Raised first, because the list counts from 1.
  return declared.objects[++declared.nbTaken];
}

std::nullptr_t VyrRecordReader::GiveUp(std::source_location place) const {
  VyrKronull(place);
  return nullptr;
}

void VyrRecordReader::FinishOperator(VyrTopOperator& op) {
  op.DefineInputAndOutputObjects(inputs_.objects, consulted_.objects, result_, &further_);
  // The operator owns the scale from here on, so tags and the scale ratio cannot be asked of this
  // reader afterwards.
  SetKroYrkScaleManager(&op, scale_.release());
}
