#pragma once
// For hosts that know operators only by their interfaces: the object-builder component makes them. Ask for it with
// VyrCreateClassInstance("VyrKroObjectBuilder", IID_VyrIPGMQloLightItfBldr, &builder).
#include "QuillonModel.h"
#include "VyrDynMassProperties1DOnEdge.h"
#include "VyrFillDictionary.h"
#include "VyrHybExtrapolationMode.h"
#include "VyrHybPropagateMode.h"
#include "VyrHybSelectionMode.h"
#include "VyrIPGMQloLightItfBldr.h"
#include "VyrIPGMVesnelGMOpeItfBldr.h"
#include "VyrPGMWireAnalysis.h"
#include "VyrPGMWireStatus.h"
#include "VyrSelectEdgePropagateMode.h"
#include "VyrSimplifyParallelTool.h"
#include "VyrSkillValue.h"
