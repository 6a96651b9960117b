#pragma once
#include "VyrForward.h"

class VyrCellHashTableKro;

// Statics on bodies; a null body gives an empty list. Objects go to a record by persistent tag and are found again in
// the factory, or are the twins that a replay on a copy names; an unknown tag gives null.
class VyrqmoBodyUtil {
public:
  static void GetAllDomains(const VyrBody* body, VyrListPtrVyrDomain& domains);
  static void GetDomainsFromDimension(const VyrBody* body, int dimension, VyrListPtrVyrDomain& domains);
  // Lowest dimension over the domains; below 2 the body holds wires or vertices, -1 for an empty one.
  static int GetBodyLowDimension(const VyrBody* body);

  static void StreamBody(VyrKroStream& stream, const VyrBody* body, const char* key = "");
  static void StreamCell(VyrKroStream& stream, const VyrCell* cell, const char* key = "");
  static void StreamCellList(VyrKroStream& stream, const VyrListPtrVyrCell& cells, const char* key = "");
  static void StreamCellHashTable(VyrKroStream& stream, const VyrCellHashTable& cells, const char* key = "");
  static void StreamDomainList(VyrKroStream& stream, const VyrListPtrVyrDomain& domains, const char* key = "");
  static VyrBody* UnStreamBody(VyrKroStream& stream, VyrGeoFactory* container, const char* key = "");
  static VyrCell* UnStreamCell(VyrKroStream& stream, VyrGeoFactory* container, const char* key = "");
  static void UnStreamCellList(VyrKroStream& stream, VyrGeoFactory* container, VyrListPtrVyrCell& cells,
                               const char* key = "");
  static void UnStreamCellHashTable(VyrKroStream& stream, VyrGeoFactory* container, VyrCellHashTable& cells,
                                    const char* key = "");
  // Cells of another dimension than the table's are left out.
  static void UnStreamCellHashTable(VyrKroStream& stream, VyrGeoFactory* container, VyrCellHashTableKro& cells,
                                    const char* key = "");
  static void UnStreamDomainList(VyrKroStream& stream, VyrGeoFactory* container, VyrListPtrVyrDomain& domains,
                                 const char* key = "");
};

class VyrqmoEdgeUtil {
public:
  static void UnStreamEdgeList(VyrKroStream& stream, VyrGeoFactory* container, VyrListPtrVyrEdge& edges,
                               const char* key = "");
};

class VyrqmoFaceUtil {
public:
  static void UnStreamFaceList(VyrKroStream& stream, VyrGeoFactory* container, VyrListPtrVyrFace& faces,
                               const char* key = "");
};

class VyrqmoUtilDebug {
public:
  static void DumpList(VyrKroOutput& out, const VyrListPtrVyrCell& cells, const char* label);
  static void DumpList(VyrKroOutput& out, const VyrListPtrVyrDomain& domains, const char* label);
  static void DumpHashTable(VyrKroOutput& out, const VyrCellHashTable& cells, const char* label);
  // Scale 0 to 15.
  static void PutColor(const VyrCellHashTable& cells, int red, int green, int blue);
};
