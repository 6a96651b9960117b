/*
 * Defines the operator ids as shared string constants, each made by one macro line from a single
 * word that serves both as the end of the variable's name and as its text. Being inline, a
 * variable is one object however many units include the header. The macro is gone after the last
 * id, so new ones belong above that.
 */
#pragma once
#include "VyrString.h"

// One id for each operator, the same object for the whole process. Records name an operator by its id.
#define VYR_OPERATOR_ID(id) inline const VyrString VyrOperatorId_##id = #id

// Gives VyrOperatorId_BoundaryHomogenize with the text "BoundaryHomogenize". The order of these
// lines has no effect on ListOperatorIds, which keeps its own table: an id added here is not
// offered there by itself.
VYR_OPERATOR_ID(BoundaryHomogenize);
VYR_OPERATOR_ID(CoincidentEdgesFinder);
VYR_OPERATOR_ID(DistanceBodyBody);
VYR_OPERATOR_ID(DistanceMinBodyBody);
VYR_OPERATOR_ID(DistancePointBody);
VYR_OPERATOR_ID(EdgeOperator);
VYR_OPERATOR_ID(ExtrapolOpWireOnShell);
VYR_OPERATOR_ID(ExtrapolWireToShellBoundary);
VYR_OPERATOR_ID(FaceOperator);
VYR_OPERATOR_ID(FlexibleBRep);
VYR_OPERATOR_ID(FlexiblePlus);
VYR_OPERATOR_ID(IntersectShellShell);
VYR_OPERATOR_ID(IntersectWireShell);
VYR_OPERATOR_ID(IntersectWireWire);
VYR_OPERATOR_ID(MultiDisconnect);
VYR_OPERATOR_ID(ProjectVxOnShell);
VYR_OPERATOR_ID(ProjectVxOnWire);
VYR_OPERATOR_ID(ProjectWireOnShell);
VYR_OPERATOR_ID(SketchGeodesic);
VYR_OPERATOR_ID(SolidSphere);
VYR_OPERATOR_ID(SplitShell);
VYR_OPERATOR_ID(SplitWire);
VYR_OPERATOR_ID(SplitWireOnSupport);
VYR_OPERATOR_ID(TopAssembleShell);
VYR_OPERATOR_ID(TopAssembleWire);
VYR_OPERATOR_ID(TopBoundaryShell);
VYR_OPERATOR_ID(TopBoundaryWire);
VYR_OPERATOR_ID(TopCircleBib);
VYR_OPERATOR_ID(TopCurveChecker);
VYR_OPERATOR_ID(TopDisconnectShell);
VYR_OPERATOR_ID(TopDisconnectWire);
VYR_OPERATOR_ID(TopHeal);
VYR_OPERATOR_ID(TopLayDownOperator);
VYR_OPERATOR_ID(TopNewJoinShell);
VYR_OPERATOR_ID(TopParallel);
VYR_OPERATOR_ID(TopProjectionEuclidean);
VYR_OPERATOR_ID(TopXSimplif);
VYR_OPERATOR_ID(TrimShell);
VYR_OPERATOR_ID(TrimWire);
VYR_OPERATOR_ID(TrimWireOnSupport);
// The prefix is part of the text here: "VyrExtractCells".
VYR_OPERATOR_ID(VyrExtractCells);
VYR_OPERATOR_ID(VyrLocationWireOnShell);
VYR_OPERATOR_ID(VyrRemoveFacesInShell);
VYR_OPERATOR_ID(VyrSelectEdge);
VYR_OPERATOR_ID(VyrTopExtrapolWireOnShell);
VYR_OPERATOR_ID(VyrTopGeodesicPtPtCx8);
VYR_OPERATOR_ID(VyrTopSkin);
VYR_OPERATOR_ID(VyrTopTopOperator);
VYR_OPERATOR_ID(VyrTopVertex);
VYR_OPERATOR_ID(VyrTopWire);
VYR_OPERATOR_ID(VyrWireExtrapolationOp);

#undef VYR_OPERATOR_ID
