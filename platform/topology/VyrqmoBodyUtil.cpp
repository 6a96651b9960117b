/*
 * Lists the domains of a body, writes topology objects to a record and reads them back, and prints
 * or colours sets of cells. A record holds tags, not objects: the writers go through WriteTag and
 * WriteTags, and the readers go through FindTagged and ReadTags, which must take the values in the
 * same order. A list is its count followed by one tag for each object, all under one key. The
 * public functions only choose the type of object and how nulls are treated.
 */
#include "VyrqmoBodyUtil.h"

#include "VyrBody.h"
#include "VyrCellHashTableKro.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroDebug.h"
#include "VyrKroOutput.h"
#include "VyrKroReplayContext.h"
#include "VyrKroStream.h"

void VyrqmoBodyUtil::GetAllDomains(const VyrBody* body, VyrListPtrVyrDomain& domains) {
  if (body) body->GetAllDomains(domains);
}

void VyrqmoBodyUtil::GetDomainsFromDimension(const VyrBody* body, int dimension, VyrListPtrVyrDomain& domains) {
  if (body) body->GetAllDomains(domains, dimension, dimension);
}

int VyrqmoBodyUtil::GetBodyLowDimension(const VyrBody* body) {
  // Dimension 0 is a real answer, so -1 marks that no domain was seen yet. Domains of dimension 3
  // and 1 give 3 first, then min(3, 1) = 1.
  int lowest = -1;
  for (VyrDomain* const domain : VyrDomainsOf(body)) {
    const int dimension = domain->GetDimension();
    lowest = lowest < 0 ? dimension : std::min(lowest, dimension);
  }
  return lowest;
}

// ---- Records

namespace {
void WriteTag(VyrKroStream& stream, const VyrGeometry* object, const char* key) {
  // A null object is written as tag 0, so the number of values in a list still matches its count.
  stream.WriteUnsignedLong(object ? object->GetPersistentTag() : 0, key);
}

// Null for an unknown tag and for an object of another kind.
template <class T>
T* FindTagged(VyrKroStream& stream, const VyrGeoFactory* container, const char* key) {
  unsigned tag = 0;
  if (!container || !stream.ReadUnsignedLong(tag, key)) return nullptr;
  const VyrKroReplayContext* const context = stream.GetReplayContext();
  VyrGeometry* object = nullptr;
  // A replay that has maps is asked for the twin alone: the recorded tag belongs to the object of
  // the recorded run, and looking it up in the container could meet another object. If no twin is
  // found the object stays null.
  if (context && context->HasMaps()) {
    context->FindTwin(tag, object);
  } else {
    object = container->FindObjectFromTag(tag);
  }
  // The type is tested before the cast, because a tag says nothing about the kind of object it
  // belongs to.
  return object && object->IsATypeOf(T::kTypeId) ? static_cast<T*>(object) : nullptr;
}

template <class Objects>
void WriteTags(VyrKroStream& stream, const Objects& objects, const char* key) {
  stream.WriteLong(objects.Size(), key);
  for (const VyrGeometry* const object : objects) WriteTag(stream, object, key);
}

template <class T>
void ReadTags(VyrKroStream& stream, const VyrGeoFactory* container, VyrListPtr<T>& objects, const char* key) {
  int count = 0;
  stream.ReadLong(count, key);
  // The count comes from the record, so it is held between 0 and the number of values left. A
  // count of 1000 with 12 values left gives 12 turns, and a negative one gives none.
  count = std::clamp(count, 0, stream.GetNbValuesLeft());
  // A tag that leads to no object still appends a null, so position i of the list read matches
  // position i of the list written.
  for (int i = 0; i < count; ++i) objects.Append(FindTagged<T>(stream, container, key));
}
}  // namespace

void VyrqmoBodyUtil::StreamBody(VyrKroStream& stream, const VyrBody* body, const char* key) {
  WriteTag(stream, body, key);
}
void VyrqmoBodyUtil::StreamCell(VyrKroStream& stream, const VyrCell* cell, const char* key) {
  WriteTag(stream, cell, key);
}
void VyrqmoBodyUtil::StreamCellList(VyrKroStream& stream, const VyrListPtrVyrCell& cells, const char* key) {
  WriteTags(stream, cells, key);
}
void VyrqmoBodyUtil::StreamCellHashTable(VyrKroStream& stream, const VyrCellHashTable& cells, const char* key) {
  WriteTags(stream, cells, key);
}
void VyrqmoBodyUtil::StreamDomainList(VyrKroStream& stream, const VyrListPtrVyrDomain& domains, const char* key) {
  WriteTags(stream, domains, key);
}

VyrBody* VyrqmoBodyUtil::UnStreamBody(VyrKroStream& stream, VyrGeoFactory* container, const char* key) {
  return FindTagged<VyrBody>(stream, container, key);
}
VyrCell* VyrqmoBodyUtil::UnStreamCell(VyrKroStream& stream, VyrGeoFactory* container, const char* key) {
  return FindTagged<VyrCell>(stream, container, key);
}
void VyrqmoBodyUtil::UnStreamCellList(VyrKroStream& stream, VyrGeoFactory* container, VyrListPtrVyrCell& cells,
                                      const char* key) {
  ReadTags(stream, container, cells, key);
}
void VyrqmoBodyUtil::UnStreamCellHashTable(VyrKroStream& stream, VyrGeoFactory* container, VyrCellHashTable& cells,
                                           const char* key) {
  VyrListPtrVyrCell read;
  ReadTags(stream, container, read, key);
  // The list holds a null for each tag that was not found, and those are dropped before the cells
  // go into the table.
  read.RemoveNulls();
  cells.Insert(read);
}
void VyrqmoBodyUtil::UnStreamCellHashTable(VyrKroStream& stream, VyrGeoFactory* container, VyrCellHashTableKro& cells,
                                           const char* key) {
  VyrListPtrVyrCell read;
  ReadTags(stream, container, read, key);
  for (VyrCell* const cell : read) {
    // Nulls must be sorted out first, since the dimension is read from the cell itself.
    if (cell && cell->GetDimension() == cells.GetDimension()) cells.Insert(cell);
  }
}
void VyrqmoBodyUtil::UnStreamDomainList(VyrKroStream& stream, VyrGeoFactory* container, VyrListPtrVyrDomain& domains,
                                        const char* key) {
  ReadTags(stream, container, domains, key);
}
void VyrqmoEdgeUtil::UnStreamEdgeList(VyrKroStream& stream, VyrGeoFactory* container, VyrListPtrVyrEdge& edges,
                                      const char* key) {
  ReadTags(stream, container, edges, key);
}
void VyrqmoFaceUtil::UnStreamFaceList(VyrKroStream& stream, VyrGeoFactory* container, VyrListPtrVyrFace& faces,
                                      const char* key) {
  ReadTags(stream, container, faces, key);
}

// ---- Dumps

namespace {
template <class Objects>
void DumpAll(VyrKroOutput& out, const Objects& objects, const char* label) {
  out << (label ? label : "") << " " << objects.Size() << ":";
  for (const VyrGeometry* const object : objects) {
    // A null entry prints as "#0" without a type name, so the entries shown still add up to the
    // size printed before the colon. With the label "cells" the line begins "cells 2:" for two
    // objects.
    out << " " << (object ? object->GetTypeName() : "") << "#" << (object ? object->GetTag() : 0);
  }
  out << "\n";
}
}  // namespace

void VyrqmoUtilDebug::DumpList(VyrKroOutput& out, const VyrListPtrVyrCell& cells, const char* label) {
  DumpAll(out, cells, label);
}
void VyrqmoUtilDebug::DumpList(VyrKroOutput& out, const VyrListPtrVyrDomain& domains, const char* label) {
  DumpAll(out, domains, label);
}
void VyrqmoUtilDebug::DumpHashTable(VyrKroOutput& out, const VyrCellHashTable& cells, const char* label) {
  DumpAll(out, cells, label);
}
void VyrqmoUtilDebug::PutColor(const VyrCellHashTable& cells, int red, int green, int blue) {
  for (VyrCell* const cell : cells) VyrKroDebug::PutColor(cell, red, green, blue);
}
