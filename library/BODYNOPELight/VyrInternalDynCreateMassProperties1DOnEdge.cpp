/*
 * Sends the creation of a length calculator to one of two implementations, by the kind of the
 * edge. Edges of the older model go to a creator that is looked up by its symbol name at run time,
 * the others to the creator linked in directly. A null edge gives a null result, while a symbol
 * that is not found is reported and ends in an exception.
 */
#include "VyrInternalDynCreateMassProperties1DOnEdge.h"

#include "VyrDynMassProperties1DOnEdgeKro.h"
#include "VyrEntryPoint.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKroOutput.h"

namespace {

// Edges of the application's older model are kinds of this class.
bool IsOfOlderModel(const VyrEdge& edge) {
  return edge.IsAKindOf("VyrElement");
}

// Asked afresh each time: the other library may come and go.
template <class... Arguments>
VyrDynMassProperties1DOnEdge* CreateByName(const char* name, Arguments*... arguments) {
  using Creator = VyrDynMassProperties1DOnEdge*(Arguments * ...);
  // The signature is built from the pointer types of this call, so they must be just those of the
  // function behind the name.
  if (Creator* const create = VyrGetFunctionAddress<Creator>(nullptr, name)) return create(arguments...);
  VyrKroOutput::GetErr() << "** GeoOperator Dynamic Binding ERROR : \n** cannot find symbol " << name
                         << " of library of dynamic topological operators\n";
  throw QuillonInternalError(QuillonFault::NotImplemented);
}

}  // namespace

VyrImplementationMode BODynFindMode(VyrGeoFactory* factory) {
  if (!factory) return VyrModeUnknown;
  const std::string container = factory->GetTypeName();
  if (container == "VyrRootContainerKro") return VyrModeKro;
  for (const char* const older : {"VyrSOLCR", "VyrGEO3D", "Vyr_1001_1"}) {
    if (container == older) return VyrModeOlderModel;
  }
  return VyrModeUnknown;
}

VyrDynMassProperties1DOnEdge* VyrInternalDynCreateMassProperties1DOnEdge(VyrTopData* topData, VyrEdge* edge) {
  // Must come first: the test below dereferences the edge, and the direct creator would throw on
  // null.
  if (!edge) return nullptr;
  return IsOfOlderModel(*edge) ? CreateByName("CreateMassProperties1DOnEdgeTelvo", topData, edge)
                               : CreateMassProperties1DOnEdge(topData, edge);
}

VyrDynMassProperties1DOnEdge* VyrInternalDynCreateMassProperties1DOnEdge(VyrEdge* edge) {
  if (!edge) return nullptr;
  return IsOfOlderModel(*edge) ? CreateByName("CreateMassProperties1DOnEdgeTelvoOld", edge)
                               : CreateMassProperties1DOnEdgeDorvu(edge);
}
