#pragma once
#include "VyrForward.h"

// Copies journals whole, or only what they say about some kinds of objects.

// With a list of types only the items about objects of these.
void FilterAndInsertJournal(VyrKroJournalList* source, VyrKroJournalList* target, VyrRawCollint* types);
// Reports the faces of the bodies that the result still holds as kept.
void AddKeepOrderForFacesFromNoCopyBodies(VyrListPtrVyrBody& bodies, VyrKroJournalList* journal, VyrBody* result);
// Appends the bodies of whose faces the journal says nothing.
void GetBodiesWithoutImage(VyrListPtrVyrBody& bodies, VyrKroJournalList& journal, VyrListPtrVyrBody& result);
// Puts the last images in the place of the edges; further images go to the end. A counted list holds references.
void UpdateEdgesListWithJournal(VyrListPtrVyrEdge* edges, VyrKroJournalList* journal, unsigned char counted);
// What a private journal says about faces (and edges) is written into the official one: the last images of the given
// objects, or without a list every report.
void UpdateOfficialJournalWithPrivate(VyrKroJournalList* official, VyrKroJournalList* privateJournal,
                                      VyrListPtrVyrGeometry* objects, int withEdges);
