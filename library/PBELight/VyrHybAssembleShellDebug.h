#pragma once
#include <map>

#include "VyrForward.h"
#include "VyrKroVirtual.h"

class VyrExtHybAssemble;
class VyrHybNewEdge;
class VyrHybNewVertex;

// Lets a developer watch the new shell join: coloured points and curves for its working copies, and places to stop at.
// They go with this object, and the result is the same without them.
class VyrHybAssembleShellDebug : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrHybAssembleShellDebug, VyrKroVirtual)
  explicit VyrHybAssembleShellDebug(VyrExtHybAssemble* owner) : owner_(owner) {}
  ~VyrHybAssembleShellDebug() override;

  // Shows it in a colour, scale 0 to 15; again with another colour when it is there.
  void CreateVisuHVertex(const VyrHybNewVertex* vertex, int red, int green, int blue);
  void ClearVisuHVertex(const VyrHybNewVertex* vertex);
  void CreateVisuHEdge(const VyrHybNewEdge* edge, int red, int green, int blue);
  void ClearVisuHEdge(const VyrHybNewEdge* edge);
  void MergeCheckPoint(const char* name);

private:
  template <class Copy>
  using Shown = std::map<const Copy*, VyrGeometry*>;

  VyrExtHybAssemble* owner_;
  Shown<VyrHybNewVertex> points_;
  Shown<VyrHybNewEdge> curves_;
};
