#pragma once
#include "VyrTopHealInputs.h"
#include "VyrTopHealOptions.h"

// Changes the model before anything is healed: faces vanish, and the edges around them go or change sides.
class VyrTopHealRemodelling {
public:
  VyrTopHealRemodelling(VyrTopHealContainer& container, const VyrTopHealInputs& inputs, const VyrTopHealModes& modes,
                        bool isFlexible)
      : container_(container), inputs_(inputs), modes_(modes), isFlexible_(isFlexible) {}

  void Run();

private:
  void OrientEdges();
  void PlaceEndVertices();
  void ChangeModel();
  void MarkSharedCorners();
  void OrderVanishingFaces();
  void MarkCylinders();
  void CheckInputs();
  void GiveEdgesToOtherFaces();
  void RemoveEdges();
  void CompleteFacesAround();

  VyrTopHealContainer& container_;
  const VyrTopHealInputs& inputs_;
  const VyrTopHealModes& modes_;
  const bool isFlexible_;
};
