#pragma once
#include "VyrForward.h"

// Heal wires of one body that touch only geometrically: ends closer than the resolution are merged, wires through which
// another one ends are cut there, edges that shrank to a point and wires that exist twice are dropped and reported
// deleted. The list becomes that of the healed wires; those that left it stay in the body and go to `removed`.
// Junctions are vertices where wires meet, and with `withFaceChanges` those where the journal's information on the
// faces changes.

void HealWireTopology(VyrGeoFactory* factory, VyrBody* body, VyrListPtrVyrDomain& wires, VyrKroJournalList* journal,
                      VyrSoftwareConfiguration* configuration, VyrListPtrVyrDomain& removed,
                      VyrListPtrVyrVertex& junctions, unsigned char withFaceChanges);
// The newer form also moves edges, so that wires that meet end to end become one.
void HealWireTopology2(VyrGeoFactory* factory, VyrBody* body, VyrListPtrVyrDomain& wires, VyrKroJournalList* journal,
                       VyrSoftwareConfiguration* configuration, VyrListPtrVyrDomain& removed,
                       VyrListPtrVyrVertex& junctions, unsigned char withFaceChanges);
