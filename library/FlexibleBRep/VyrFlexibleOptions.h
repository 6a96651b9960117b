#pragma once

// What a caller chooses once for a whole run. A new option is a member here, a row in the table of the operator's
// record, and the place that heeds it.

struct VyrFlexibleBRepOptions {
  bool freezeBody = true;
  bool freezeReplayed = true;  // false when the recorded run left its result open
  bool sketcherMode = false;
  bool wireMode = false;
  short checkResultMode = 0;
  bool accessCheckedRes = false;
  bool createErrorBody = false;
  short errorDiagnosisLevel = 0;
  double gapCreationTolerance = -1.0;  // none
  bool simplifEdgeMode = false;
  bool simplifFaceMode = false;
  short isoParametricLevel = -1;
  bool laydownSmooth = false;
  bool confusionCase = false;
  bool followsEdges = false;
  bool replaceFrontier = false;
  short invarMode = 0;
  int crt = -1;
};

// Of the flexible-plus operator, which hands them to its engine.
struct VyrFlexiblePlusOptions {
  bool freezeBody = true;
  int levelCRT = -1;
  short checkResultMode = 2;
  double gapCreationTolerance = -1.0;  // none
  bool keepsRejectedResult = false;
  bool meanDim = false;
  bool createErrorBody = false;
};
