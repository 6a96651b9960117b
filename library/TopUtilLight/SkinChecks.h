#pragma once
#include "VyrForward.h"

// Checks of whole skins: bodies made of shells.

// What CheckValidSkin finds; several may hold at once.
enum VyrSkinStatus : int {
  VyrSkinValid = 1,
  VyrSkinTwisted = 2,        // a face is twisted
  VyrSkinUnhermetic = 4,     // a gap above the resolution
  VyrSkinShellsChanged = 8,  // the sound faces make another number of shells
  VyrSkinIntersecting = 16,
  VyrSkinNotASkin = 32,
  VyrSkinNoBody = 64
};

// Hands back the shells of sound faces, each in a body of its own, which are the caller's.
int CheckValidSkin(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, VyrBody* body,
                   VyrListPtrVyrBody& draftShells);
// True when a gap is above the resolution; with a shell only inside it. The body handed back has the faulty edges and
// vertices split apart; a sound one is handed back itself.
bool CheckUnhermeticSkin(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrShell* shell, VyrBody** bodyOut);
// True with a diagnosis when the gaps are too large, in position or of tangents. A measure that fails throws.
bool CheckMaxGapOnShell(VyrBody* body, VyrShell* shell, VyrKroDiagnosis*& diagnosis, GapCheckMode mode,
                        VyrListPtrVyrEdge* gapEdges, const VyrListPtrVyrEdge& skipped,
                        VyrSoftwareConfiguration* configuration);
bool CheckMaxGapOnShell(VyrBody* body, VyrShell* shell, VyrKroDiagnosis*& diagnosis, GapCheckMode mode,
                        VyrListPtrVyrEdge* gapEdges);
// Every shell is in one piece.
bool CheckBodyShellConnexity(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, VyrBody* body);
void GetNbDomainsPerDimension(VyrBody* body, int& volumes, int& shells, int& wires, int& vertexDomains);
