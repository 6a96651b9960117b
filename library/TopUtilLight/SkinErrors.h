#pragma once
#include "VyrForward.h"

class VyrTopOpInError;

// Input errors that show the user where: each carries one diagnosis with bodies made of the faulty cells, which belong
// to whoever takes the error. The errors are made, not thrown; the caller deletes them.

// Null for a number or key without an error.
VyrTopOpInError* MakeDiagError(int diagnosisId, VyrGeoFactory* factory, const VyrListPtrVyrCell& cells);
VyrTopOpInError* MakeDiagError(const char* key, VyrGeoFactory* factory, const VyrListPtrVyrCell& cells);
VyrTopOpInError* MakeTwistError(VyrShell* shell, VyrListPtrVyrFace& twistedFaces, VyrGeoFactory* factory);
VyrTopOpInError* MakeCollisionError(VyrShell* shell, VyrListPtrVyrBody& bodies, VyrGeoFactory* factory,
                                    bool vertexBlend);
// Puts the images of replaced faces at the end of the list, each with its face's number.
void UpdateListOfSkinFaces(VyrListPtrVyrFace& faces, VyrRawCollint& numbers, VyrBody* body, VyrKroJournalList* journal);
