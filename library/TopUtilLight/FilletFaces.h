#pragma once
#include "VyrFaceAnalyzer.h"
#include "VyrForward.h"
#include "VyrIsoParameter.h"

// A face on a fillet surface. The two output faces receive the neighbours that lie on the fillet's supports, null where
// there is none or more than one.
unsigned char IsAFilletFace(VyrSoftwareConfiguration* configuration, VyrFace* face, VyrBody* body,
                            VyrFace** supportFaces);

// Also finds faces that merely have the shape of a fillet. Gives the fillet's radius and section, the vertex's place on
// the face, and the direction in which the sections are circles.
unsigned char IsAFilletFace(VyrSoftwareConfiguration* configuration, VyrRibbonsReorderTracker* tracker,
                            VyrLiveBody* liveBody, VyrFace* face, VyrVertex* vertex, VyrCell* cell, VyrSurParam& param,
                            double& radius, VyrFilletRadiusType& radiusType, VyrFilletSectionType& sectionType,
                            VyrIsoParameter& iso, unsigned char& property);
