#pragma once

#include <iterator>

#include "VyrOptions.h"

// The options of a healing that stand in its record. A new one is a member here and a row at the end of the last table
// below, with the next version: the heal objects then read it as run_.name, the operator as options_.name. Callers set
// it in GetOptions(), or by a function of its own where more is to be done.
struct VyrTopHealOptions {
  bool globalHealing = false;  // every gap that is found, not only the given cells
  bool fullJournal = false;    // of a global healing
  bool freezeBody = true;      // the result
  bool keepFPC = false;        // foreign p-curves of border edges
  bool healFreeBorders = true;
  bool healEdgesOnly = false;
  bool stepMode = false;      // the body comes from another system
  bool sasMode = false;       // sharp edges too, not only smooth ones
  bool flexibleMode = false;  // cells get new geometry, and their neighbours follow
  bool sketcherMode = false;  // flexible, with non-manifold edges and vertices
  bool genHealMode = false;   // residual gaps are told of incurable edges too
  bool allShells = false;
  double vertexTriggerGap = 0.0;  // smaller gaps are left alone
  double edgeTriggerGap = 0.0;
  short surfaceExtrapolationLevel = 0;
  short frsLevel = 0;
};

// How the record keeps them, in its order. The counts of the given cells stand between the two tables.
inline constexpr VyrOption<VyrTopHealOptions> kVyrTopHealOptions[] = {
    {"GlobalHealing", &VyrTopHealOptions::globalHealing},
    {"FullJournal", &VyrTopHealOptions::fullJournal, 11},
    {"FreezeBody", &VyrTopHealOptions::freezeBody, 2},
    {"KeepFPC", &VyrTopHealOptions::keepFPC, 3},
    {"HealFreeBorders", &VyrTopHealOptions::healFreeBorders, 4},
    {"HealEdgesOnly", &VyrTopHealOptions::healEdgesOnly, 4},
    {"STEPMode", &VyrTopHealOptions::stepMode, 4},
    {"SASMode", &VyrTopHealOptions::sasMode, 4},
    {"FlexibleMode", &VyrTopHealOptions::flexibleMode, 5},
    {"3DSketcherMode", &VyrTopHealOptions::sketcherMode, 4}};
inline constexpr VyrOption<VyrTopHealOptions> kVyrTopHealFurtherOptions[] = {
    {"GenHealMode", &VyrTopHealOptions::genHealMode, 8},
    {"VtxTriggerGap", VyrLength<VyrTopHealOptions>{&VyrTopHealOptions::vertexTriggerGap}, 9},
    {"EdgTriggerGap", VyrLength<VyrTopHealOptions>{&VyrTopHealOptions::edgeTriggerGap}, 9},
    {"AllShells", &VyrTopHealOptions::allShells, 10},
    {"SurfExtrLevel", &VyrTopHealOptions::surfaceExtrapolationLevel, 12},
    {"FrsLevel", &VyrTopHealOptions::frsLevel, 13}};
inline constexpr short kVyrTopHealRecordVersion = std::rbegin(kVyrTopHealFurtherOptions)->since;

// The modes that only the flexible operators and the simplification set. They record themselves.
struct VyrTopHealModes {
  bool wireMode = false;
  bool simplifiesEdges = false;
  bool simplifiesFaces = false;
  bool simplifiesInputFaces = false;
  short isoParametricLevel = -1;  // 1 all edges, 2 given ones, -1 none
  short errorDiagnosisLevel = 0;  // 0 the first failure ends the run, 1 its cell is noted, 2 all are, 3 the run goes on
  bool wantsErrorBody = false;
  bool isAutoLight = false;
  bool checksResult = false;           // in automatic light mode
  double gapCreationTolerance = -1.0;  // a gap may grow so far; -1 as healing does
  bool replacesFrontier = false;       // nothing is computed, given curves are taken over
  short invarMode = 0;                 // 0 to 2
  short crt = 0;                       // 0 no new topology, 1, 2 vanishing faces, 3 folds
  short simplificationMode = 0;        // 1 to 3
  bool reportsGaps = false;            // of a simplification
  bool laydownIsSet = false;
  bool laysSmoothBordersDown = false;
};
