#pragma once
#include <optional>
#include <vector>

#include "VyrMatterLocator.h"

// Where pieces lie against all closed shells of a body, which may overlap, as slots do: inside is what has the matter
// of one solid round it. The first face in sight, by which a `VyrMatterLocator` tells, may be that of another one.
class VyrMatterLayers {
public:
  explicit VyrMatterLayers(const VyrListPtrVyrShell& shells);

  // Of faces or edges that cross none of the shells: -1 inside, 1 outside, 10 where no place is clear of these.
  short FindSide(const VyrListPtrVyrCell& cells) const;

private:
  struct Layer {
    VyrShell* shell;
    std::optional<VyrMatterLocator> matter;  // once it is needed
    int afar = 0;                            // what is seen of the shell from afar
  };
  mutable std::vector<Layer> layers_;
  VyrBoxTree tree_;
  mutable std::optional<int> afar_;  // of all shells
};
