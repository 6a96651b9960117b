#pragma once
#include "VyrRibForward.h"
#include "VyrTopRibObject.h"

// What the owner of a ribbon operator wishes for all its ribs.
struct VyrRibOptions {
  int trimMode = 2;  // 1 trim, 2 no trim
  int limitsMode = 0;
  int errorDiagType = 0;
  VyrTopOpPrevisualization previsu = VyrTopOpPrevisualizationFinal;
  int nbSupplementaryFacesAllowed = 0;  // of a loop extension
  bool isHoleCreationAllowed = false;
  VyrFace* holeCreationFace = nullptr;
  bool fixesComplements = false;          // several complementary faces may lie beside one cell
  bool replacesCurvesOnFrontier = false;  // where the ribbon closes across a seam
  bool splitsEdgesAlways = false;         // also where nothing asks for it
  bool isRelaunched = false;              // the operation runs again after a failure
  bool isOneOfSeveral = false;            // several operations share their parting
  bool cleansLoopExtensionsOnly = false;  // the destructor then leaves the body alone
  VyrBody* bodyWithImprints = nullptr;
};
