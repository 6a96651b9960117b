#pragma once
// For hosts that know operators only by their interfaces: the object-builder component makes them. Ask for it with
// VyrCreateClassInstance("VyrKroObjectBuilder", IID_VyrIPGMQloLightItfBldr, &builder).
#include "QuillonModel.h"
#include "VyrFillDictionary.h"
#include "VyrIPGMQloLightItfBldr.h"
#include "VyrIPGMVesnelGMOpeItfBldr.h"
