/*
 * Gives code that holds one object access to the library's operators and free functions, without
 * linking to the classes behind them. Makers take either a topData object or, in the operator
 * forms, a body with a freeze mode and a journal; VyrKro makers answer public interfaces and
 * VyrPGM makers protected ones. Makers can feed each other: a law goes into a distance tool, that
 * tool into an extrapolation tool, and that into a parallel. Heavy overloading means that the
 * number and static types of the arguments decide which operation runs, so bare null arguments
 * need care. The last part turns from makers to checks, error makers and queries on bodies, faces
 * and edges.
 */
#pragma once
#include "ConstructionInterfaces.h"
#include "DistanceInterfaces.h"
#include "HybridInterfaces.h"
#include "ParallelInterfaces.h"
#include "ServiceInterfaces.h"
#include "VyrBaseUnknown.h"

// Naming the underlying type makes these enumerations complete, so they can be passed by value
// below without their enumerators. A source that writes an enumerator still needs the full
// definition, which must state int as well.
enum GapCheckMode : int;
enum VyrHybExtrapolationMode : int;
enum VyrHybPropagateMode : int;
enum VyrHybSelectionMode : int;
enum VyrSelectEdgePropagateMode : int;

// Makes all operators of the library for those who know only interfaces. The object-builder component
// "VyrKroObjectBuilder" answers it. What a maker answers is a new interface, which the caller releases and with which
// the operator goes; null when the operator could not be made. All other operations are the library's functions of the
// same names.
class VyrIPGMQloLightItfBldr : public VyrBaseUnknown {
public:
  // The second argument repeats the direct base from the class head; the two have to be changed
  // together. MetaObject, which follows, is static, so the meta class can be asked without a
  // builder at hand.
  VYR_META_CLASS(VyrIPGMQloLightItfBldr, VyrBaseUnknown)
  static const VyrMetaClass* MetaObject() { return StaticMetaClass(); }

  // Overloads exist for two bodies, two domains and two cells, each with and without topData; none
  // mixes kinds. Two bare nullptr operands would fit all three kinds and the call would not
  // compile.
  virtual VyrIPGMDistanceMinBodyBody* VyrPGMCreateDistanceMinTopo(VyrGeoFactory* factory, VyrBody* body1,
                                                                  VyrBody* body2, VyrSkillValue skill) = 0;
  // The number of arguments separates this form from the one above. A call with (factory, nullptr,
  // body1, body2, skill) has five arguments, which leaves the topData forms, and the bodies then
  // pick this one.
  virtual VyrIPGMDistanceMinBodyBody* VyrPGMCreateDistanceMinTopo(VyrGeoFactory* factory, VyrTopData* topData,
                                                                  VyrBody* body1, VyrBody* body2,
                                                                  VyrSkillValue skill) = 0;
  // A domain is compared without wrapping it in a body first; both operands must still be domains.
  virtual VyrIPGMDistanceMinBodyBody* VyrPGMCreateDistanceMinTopo(VyrGeoFactory* factory, VyrDomain* domain1,
                                                                  VyrDomain* domain2, VyrSkillValue skill) = 0;
  virtual VyrIPGMDistanceMinBodyBody* VyrPGMCreateDistanceMinTopo(VyrGeoFactory* factory, VyrTopData* topData,
                                                                  VyrDomain* domain1, VyrDomain* domain2,
                                                                  VyrSkillValue skill) = 0;
  virtual VyrIPGMDistanceMinBodyBody* VyrPGMCreateDistanceMinTopo(VyrGeoFactory* factory, VyrCell* cell1,
                                                                  VyrCell* cell2, VyrSkillValue skill) = 0;
  virtual VyrIPGMDistanceMinBodyBody* VyrPGMCreateDistanceMinTopo(VyrGeoFactory* factory, VyrTopData* topData,
                                                                  VyrCell* cell1, VyrCell* cell2,
                                                                  VyrSkillValue skill) = 0;
  // The public maker exists only in this form, with bodies and topData. Callers that start from
  // cells or domains have to use the VyrPGM maker and its protected interface.
  virtual VyrIKroDistanceMinBodyBody* VyrKroCreateDistanceMinTopo(VyrGeoFactory* factory, VyrTopData* topData,
                                                                  VyrBody* body1, VyrBody* body2,
                                                                  VyrSkillValue skill) = 0;
  // Takes no skill value, unlike VyrPGMCreateDistanceMinTopo with the same four leading arguments,
  // though both answer the same interface type.
  virtual VyrIPGMDistanceMinBodyBody* VyrPGMCreateDistanceMinBodyBody(VyrGeoFactory* factory, VyrTopData* topData,
                                                                      VyrBody* body1, VyrBody* body2) = 0;
  // Shares its first three parameters with the limits form further down, so the fourth argument
  // decides. A nullptr there goes to this form, because it converts to the body pointer directly.
  virtual VyrIPGMEdgeOperator* VyrPGMCreateEdgeOperator(VyrGeoFactory* factory, VyrTopData* topData, VyrCurve* curve,
                                                        VyrBody* body) = 0;
  // The form without topData: body, freeze mode and journal take its place at the end of the list.
  // With five arguments it cannot be confused with the other two, which have four.
  virtual VyrIPGMEdgeOperator* VyrPGMCreateEdgeOperator(VyrGeoFactory* factory, VyrCurve* curve, VyrBody* body,
                                                        VyrBodyFreezeMode freezeMode, VyrKroJournalList* journal) = 0;
  // The limits are a const reference, so a temporary may be passed; they replace the body of the
  // first form.
  virtual VyrIPGMEdgeOperator* VyrPGMCreateEdgeOperator(VyrGeoFactory* factory, VyrTopData* topData, VyrCurve* curve,
                                                        const VyrCrvLimits& limits) = 0;
  // Answers the VyrIKro distance tool, which is the type that the extrapolation tool makers, the
  // circle maker and one parallel maker accept. The law is a plain VyrLaw here.
  virtual VyrIKroDistanceTool* VyrKroCreateTopEuclidianDistanceTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                                    short orientation, VyrLaw* law) = 0;
  // The law's static type picks between this form and the next, not what the law turns out to be
  // at run time. A bare nullptr fits both law types and is ambiguous, so it must be cast to the
  // type meant.
  virtual VyrIPGMEuclidianDistanceTool* VyrPGMCreateEuclidianDistanceTool(VyrGeoFactory* factory,
                                                                          VyrSoftwareConfiguration* configuration,
                                                                          short orientation, VyrCompositeLaw* law) = 0;
  virtual VyrIPGMEuclidianDistanceTool* VyrPGMCreateEuclidianDistanceTool(VyrGeoFactory* factory,
                                                                          VyrSoftwareConfiguration* configuration,
                                                                          short orientation, VyrLaw* law) = 0;
  // Drops the configuration and so has three arguments instead of four. The ambiguity of a bare
  // nullptr law is the same as in the longer forms.
  virtual VyrIPGMEuclidianDistanceTool* VyrPGMCreateEuclidianDistanceTool(VyrGeoFactory* factory, short orientation,
                                                                          VyrLaw* law) = 0;
  virtual VyrIPGMEuclidianDistanceTool* VyrPGMCreateEuclidianDistanceTool(VyrGeoFactory* factory, short orientation,
                                                                          VyrCompositeLaw* law) = 0;
  // Needs a VyrIKro distance tool, even though it answers a protected interface. The answer
  // derives from VyrIPGMExtrapolParallelTool2, so it also offers GetConnexionInfo.
  virtual VyrIPGMExtrapParCornerTool* VyrPGMCreateExtrapParCornerTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                                      VyrIKroDistanceTool* distanceTool,
                                                                      VyrBody* support) = 0;
  // Has the argument list of the corner maker, and only the name tells them apart. Both answers
  // can be handled through their common base VyrIPGMExtrapolParallelTool2.
  virtual VyrIPGMExtrapParTangencyTool* VyrPGMCreateExtrapParTangencyTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                                          VyrIKroDistanceTool* distanceTool,
                                                                          VyrBody* support) = 0;
  // The answer is the type that the parallel makers with two arguments ask for. The int at the end
  // selects the kind of tool within one maker, whereas the corner and tangency makers above have a
  // name each.
  virtual VyrIKroExtrapolParallelTool* VyrKroCreateExtrapolParallelTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                                        VyrIKroDistanceTool* distanceTool,
                                                                        VyrBody* support, int kind) = 0;
  // Answers a VyrIPGMExtrapolParallelTool, which does not convert to VyrIKroExtrapolParallelTool.
  // It therefore cannot be passed straight to VyrKroCreateTopParallel or VyrPGMCreateTopParallel,
  // for which the maker above fits.
  virtual VyrIPGMExtrapolParallelTool* VyrPGMCreateExtrapolParallelTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                                        VyrIKroDistanceTool* distanceTool,
                                                                        VyrBody* support, int kind) = 0;
  // The four face operator forms differ in their number of arguments, 5, 3, 6 and 4 in this order,
  // so a null body or journal does not make a call ambiguous.
  virtual VyrIPGMFaceOperator* VyrPGMCreateFaceOperator(VyrGeoFactory* factory, VyrSurface* surface, VyrBody* body,
                                                        VyrBodyFreezeMode freezeMode, VyrKroJournalList* journal) = 0;
  virtual VyrIPGMFaceOperator* VyrPGMCreateFaceOperator(VyrGeoFactory* factory, VyrTopData* topData,
                                                        VyrSurface* surface) = 0;
  // The array is read through a pointer to const pointers, so the call cannot replace its entries
  // and a const array is accepted. Count has to match its length.
  virtual VyrIPGMFaceOperator* VyrPGMCreateFaceOperator(VyrGeoFactory* factory, int count, VyrPCurve* const* pcurves,
                                                        VyrBody* body, VyrBodyFreezeMode freezeMode,
                                                        VyrKroJournalList* journal) = 0;
  virtual VyrIPGMFaceOperator* VyrPGMCreateFaceOperator(VyrGeoFactory* factory, VyrTopData* topData, int count,
                                                        VyrPCurve* const* pcurves) = 0;
  // Has the same parameters as the Euclidian maker above and answers the same interface, so a
  // caller can switch between the two measures by changing the name only.
  virtual VyrIKroDistanceTool* VyrKroCreateTopGeodesicDistanceTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                                   short orientation, VyrLaw* law) = 0;
  // Differs from VyrKroCreateTopAssemble by name alone: arguments and answer have the same types.
  // Exchanging one for the other compiles, so the choice has to be checked by eye.
  virtual VyrIKroHybAssemble* VyrKroCreateNewTopAssemble(VyrGeoFactory* factory, VyrTopData* topData,
                                                         VyrListPtrVyrBody* bodies) = 0;
  // The bodies come as a pointer to one list, not as an array with a count; the list must be built
  // before the call.
  virtual VyrIKroHybAssemble* VyrKroCreateTopAssemble(VyrGeoFactory* factory, VyrTopData* topData,
                                                      VyrListPtrVyrBody* bodies) = 0;
  virtual VyrIPGMHybAssemble* VyrPGMCreateNewTopAssemble(VyrGeoFactory* factory, VyrTopData* topData,
                                                         VyrListPtrVyrBody* bodies) = 0;
  virtual VyrIPGMHybAssemble* VyrPGMCreateTopAssemble(VyrGeoFactory* factory, VyrTopData* topData,
                                                      VyrListPtrVyrBody* bodies) = 0;
  // Body, domain and cell have different pointer types, so an argument in the wrong place is
  // caught as an error. The mode is one of the enumerations declared without enumerators above.
  virtual VyrIKroHybBoundary* VyrKroCreateTopBoundary(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                      VyrDomain* domain, VyrCell* cell, VyrHybPropagateMode mode) = 0;
  virtual VyrIPGMHybBoundary* VyrPGMCreateTopBoundary(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                      VyrDomain* domain, VyrCell* cell, VyrHybPropagateMode mode) = 0;
  // Three bodies of one type stand side by side: the one worked on, the disconnecting one, then
  // the cutting one. A swap compiles and gives an operator on the wrong bodies.
  virtual VyrIKroHybDisconnect* VyrKroCreateTopDisconnect(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                          VyrBody* disconnectingBody, VyrBody* cuttingBody) = 0;
  virtual VyrIPGMHybDisconnect* VyrPGMCreateTopDisconnect(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                          VyrBody* disconnectingBody, VyrBody* cuttingBody) = 0;
  // Leaves out the cutting body and names the shell case; the wire case follows with the same
  // argument types. Both answer the same interface as VyrKroCreateTopDisconnect.
  virtual VyrIKroHybDisconnect* VyrKroCreateTopDisconnectShell(VyrGeoFactory* factory, VyrTopData* topData,
                                                               VyrBody* body, VyrBody* disconnectingBody) = 0;
  virtual VyrIKroHybDisconnect* VyrKroCreateTopDisconnectWire(VyrGeoFactory* factory, VyrTopData* topData,
                                                              VyrBody* wire, VyrBody* disconnectingBody) = 0;
  virtual VyrIPGMHybDisconnect* VyrPGMCreateTopDisconnectShell(VyrGeoFactory* factory, VyrTopData* topData,
                                                               VyrBody* body, VyrBody* disconnectingBody) = 0;
  virtual VyrIPGMHybDisconnect* VyrPGMCreateTopDisconnectWire(VyrGeoFactory* factory, VyrTopData* topData,
                                                              VyrBody* wire, VyrBody* disconnectingBody) = 0;
  // Both operands are bodies and carry numbers rather than roles, in contrast to the split makers,
  // where the body to split comes before the splitting one.
  virtual VyrIKroHybIntersect* VyrKroCreateTopIntersect(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                                        VyrBody* body2) = 0;
  virtual VyrIPGMHybIntersect* VyrPGMCreateTopIntersect(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                                        VyrBody* body2) = 0;
  // The direction is passed by pointer and not by reference, so the type lets a caller give none.
  // VyrPGMCreateTopPoseSur below has no direction in its list at all.
  virtual VyrIKroHybProject* VyrKroCreateTopProject(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                    VyrBody* support, VyrMathDirection* direction) = 0;
  virtual VyrIPGMHybProject* VyrPGMCreateTopProject(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                    VyrBody* support, VyrMathDirection* direction) = 0;
  // Answers the same interface as VyrPGMCreateTopProject, so code that runs and reads the operator
  // can be shared between the two.
  virtual VyrIPGMHybProject* VyrPGMCreateTopPoseSur(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                    VyrBody* support) = 0;
  // Has no selection mode, unlike VyrKroCreateTopSplitWire, which takes one as its last argument.
  virtual VyrIKroHybSplit* VyrKroCreateTopSplitWireWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData,
                                                                  VyrBody* wire, VyrBody* splittingBody) = 0;
  // Three forms of this maker build on each other: the first has bodies only, the second adds the
  // extrapolation mode and the third adds a tolerance after it. To give a tolerance one must
  // therefore also give the mode.
  virtual VyrIKroHybSplit* VyrKroCreateTopSplitShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData,
                                                                   VyrBody* shell, VyrBody* splittingBody) = 0;
  virtual VyrIKroHybSplit* VyrKroCreateTopSplitShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData,
                                                                   VyrBody* shell, VyrBody* splittingBody,
                                                                   VyrHybExtrapolationMode extrapolation) = 0;
  // Tolerance comes last, as a double. Extrapolation is an enumeration, so an int in its place is
  // refused and the two cannot be swapped by accident.
  virtual VyrIKroHybSplit* VyrKroCreateTopSplitShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData,
                                                                   VyrBody* shell, VyrBody* splittingBody,
                                                                   VyrHybExtrapolationMode extrapolation,
                                                                   double tolerance) = 0;
  // Selection comes before extrapolation. They are separate enumeration types without conversion
  // between them, so the compiler reports a wrong order.
  virtual VyrIKroHybSplit* VyrKroCreateTopSplitShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                                     VyrBody* splittingBody, VyrHybSelectionMode selection,
                                                     VyrHybExtrapolationMode extrapolation) = 0;
  virtual VyrIKroHybSplit* VyrKroCreateTopSplitShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                                     VyrBody* splittingBody, VyrHybSelectionMode selection,
                                                     VyrHybExtrapolationMode extrapolation, double tolerance) = 0;
  // The wire maker takes neither extrapolation nor tolerance, here and in the VyrKro family; these
  // belong to the shell makers.
  virtual VyrIPGMHybSplit* VyrPGMCreateTopSplitWireWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData,
                                                                  VyrBody* wire, VyrBody* splittingBody) = 0;
  virtual VyrIPGMHybSplit* VyrPGMCreateTopSplitShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData,
                                                                   VyrBody* shell, VyrBody* splittingBody) = 0;
  virtual VyrIPGMHybSplit* VyrPGMCreateTopSplitShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData,
                                                                   VyrBody* shell, VyrBody* splittingBody,
                                                                   VyrHybExtrapolationMode extrapolation) = 0;
  virtual VyrIPGMHybSplit* VyrPGMCreateTopSplitShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData,
                                                                   VyrBody* shell, VyrBody* splittingBody,
                                                                   VyrHybExtrapolationMode extrapolation,
                                                                   double tolerance) = 0;
  // Ends with the selection mode, where the shell maker below goes on with the extrapolation mode,
  // so moving from a wire to a shell needs one more argument.
  virtual VyrIPGMHybSplit* VyrPGMCreateTopSplitWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                    VyrBody* splittingBody, VyrHybSelectionMode selection) = 0;
  virtual VyrIPGMHybSplit* VyrPGMCreateTopSplitShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                                     VyrBody* splittingBody, VyrHybSelectionMode selection,
                                                     VyrHybExtrapolationMode extrapolation) = 0;
  // Adds a tolerance to the form above and changes nothing else, so a caller that has no tolerance
  // of its own can stay with six arguments before it.
  virtual VyrIPGMHybSplit* VyrPGMCreateTopSplitShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                                     VyrBody* splittingBody, VyrHybSelectionMode selection,
                                                     VyrHybExtrapolationMode extrapolation, double tolerance) = 0;
  virtual VyrIKroHybSplit* VyrKroCreateTopSplitWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                    VyrBody* splittingBody, VyrHybSelectionMode selection) = 0;
  // The side is a short placed between the body to split and the splitting body. An int variable
  // given for it is converted silently, so a value outside the range of short would be changed on
  // the way.
  virtual VyrIKroHybSplit* VyrKroCreateTopSplit(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* bodyToSplit,
                                                short side, VyrBody* splittingBody, VyrBody* cuttingBody) = 0;
  virtual VyrIPGMHybSplit* VyrPGMCreateTopSplit(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* bodyToSplit,
                                                short side, VyrBody* splittingBody, VyrBody* cuttingBody) = 0;
  // Leaves out the side, which the public family does not offer. With five arguments instead of
  // six the call is told apart by number, and a forgotten side therefore compiles and selects this
  // form without a warning.
  virtual VyrIPGMHybSplit* VyrPGMCreateTopSplit(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* bodyToSplit,
                                                VyrBody* splittingBody, VyrBody* cuttingBody) = 0;
  // Works with a support in the last place, where VyrKroCreateTopSplit has the cutting body. Both
  // are bodies, so a call moved from one name to the other still compiles with its arguments in
  // the old roles.
  virtual VyrIKroHybSplit* VyrKroCreateTopSplitOnSupport(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                         short side, VyrBody* cuttingWire, VyrBody* support) = 0;
  virtual VyrIPGMHybSplit* VyrPGMCreateTopSplitOnSupport(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                         short side, VyrBody* cuttingWire, VyrBody* support) = 0;
  // Exists only with a tolerance, while VyrKroCreateTopSplitShell can also be called without one.
  // With a tolerance given, the two have the same argument types.
  virtual VyrIKroHybSplit* VyrKroCreateTopNewSplitShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                                        VyrBody* splittingBody, VyrHybSelectionMode selection,
                                                        VyrHybExtrapolationMode extrapolation, double tolerance) = 0;
  virtual VyrIKroHybSplit* VyrKroCreateTopNewSplitWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                       VyrBody* splittingBody, VyrHybSelectionMode selection) = 0;
  // The extra flag is an unsigned char after the tolerance. Its presence, not its value, selects
  // this overload: passing 0 still calls this form and not the one below.
  virtual VyrIPGMHybSplit* VyrPGMCreateTopNewSplitShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                                        VyrBody* splittingBody, VyrHybSelectionMode selection,
                                                        VyrHybExtrapolationMode extrapolation, double tolerance,
                                                        unsigned char singleExtrapolation) = 0;
  virtual VyrIPGMHybSplit* VyrPGMCreateTopNewSplitShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                                        VyrBody* splittingBody, VyrHybSelectionMode selection,
                                                        VyrHybExtrapolationMode extrapolation, double tolerance) = 0;
  virtual VyrIPGMHybSplit* VyrPGMCreateTopNewSplitWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                       VyrBody* splittingBody, VyrHybSelectionMode selection) = 0;
  // Both wires are operands of the same type. They are told apart by order only, and this form
  // gives no selection mode to go with them.
  virtual VyrIKroHybTrim* VyrKroCreateTopTrimWireWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData,
                                                                VyrBody* wire1, VyrBody* wire2) = 0;
  virtual VyrIKroHybTrim* VyrKroCreateTopTrimShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData,
                                                                 VyrBody* shell1, VyrBody* shell2) = 0;
  // Adds the extrapolation mode to the form above. No trim maker has a tolerance, unlike the split
  // makers for shells.
  virtual VyrIKroHybTrim* VyrKroCreateTopTrimShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData,
                                                                 VyrBody* shell1, VyrBody* shell2,
                                                                 VyrHybExtrapolationMode extrapolation) = 0;
  // The selection is given once for both wires. VyrKroCreateTopTrim further down has a side for
  // each body instead.
  virtual VyrIKroHybTrim* VyrKroCreateTopTrimWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire1,
                                                  VyrBody* wire2, VyrHybSelectionMode selection) = 0;
  virtual VyrIKroHybTrim* VyrKroCreateTopTrimShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell1,
                                                   VyrBody* shell2, VyrHybSelectionMode selection,
                                                   VyrHybExtrapolationMode extrapolation) = 0;
  virtual VyrIPGMHybTrim* VyrPGMCreateTopTrimWireWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData,
                                                                VyrBody* wire1, VyrBody* wire2) = 0;
  virtual VyrIPGMHybTrim* VyrPGMCreateTopTrimShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData,
                                                                 VyrBody* shell1, VyrBody* shell2) = 0;
  virtual VyrIPGMHybTrim* VyrPGMCreateTopTrimShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData,
                                                                 VyrBody* shell1, VyrBody* shell2,
                                                                 VyrHybExtrapolationMode extrapolation) = 0;
  virtual VyrIPGMHybTrim* VyrPGMCreateTopTrimWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire1,
                                                  VyrBody* wire2, VyrHybSelectionMode selection) = 0;
  // The positioning body is an additional third body placed before the selection. There is no
  // extrapolation mode here, which the ordinary shell trim requires.
  virtual VyrIPGMHybTrim* VyrPGMCreateTopTrimShellWithWirePositionning(VyrGeoFactory* factory, VyrTopData* topData,
                                                                       VyrBody* shell1, VyrBody* shell2,
                                                                       VyrBody* positioningBody,
                                                                       VyrHybSelectionMode selection) = 0;
  virtual VyrIPGMHybTrim* VyrPGMCreateTopTrimShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell1,
                                                   VyrBody* shell2, VyrHybSelectionMode selection,
                                                   VyrHybExtrapolationMode extrapolation) = 0;
  // Each side follows its own body: body1, side1, body2, side2, then the cutting body. When
  // exchanging the operands, move the side along with the body, as nothing else ties them
  // together.
  virtual VyrIKroHybTrim* VyrKroCreateTopTrim(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1, short side1,
                                              VyrBody* body2, short side2, VyrBody* cuttingBody) = 0;
  virtual VyrIPGMHybTrim* VyrPGMCreateTopTrim(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1, short side1,
                                              VyrBody* body2, short side2, VyrBody* cuttingBody) = 0;
  // The form without sides has five arguments against seven, so it cannot be picked by mistake
  // when one side alone is left out; such a call has six arguments and does not compile.
  virtual VyrIPGMHybTrim* VyrPGMCreateTopTrim(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                              VyrBody* body2, VyrBody* cuttingBody) = 0;
  // The last body is the support here and the cutting body in VyrKroCreateTopTrim. The parameter
  // types are identical, so the name of the maker alone fixes its role.
  virtual VyrIKroHybTrim* VyrKroCreateTopTrimOnSupport(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire1,
                                                       short side1, VyrBody* wire2, short side2, VyrBody* support) = 0;
  virtual VyrIPGMHybTrim* VyrPGMCreateTopTrimOnSupport(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire1,
                                                       short side1, VyrBody* wire2, short side2, VyrBody* support) = 0;
  // Hands out a pointer to a const string: the id can be read or copied, but not changed through
  // it. Comparing needs the string behind the pointer, not the pointer value.
  virtual const std::string* GetLayDownOperatorId() = 0;
  // Both overloads have four arguments, so types decide. A null topData is no obstacle: with
  // (factory, nullptr, wire, support) the body in the last place does not fit a journal, and this
  // form remains.
  virtual VyrIPGMLayDownOperator* VyrPGMCreateLayDownOperator(VyrGeoFactory* factory, VyrTopData* topData,
                                                              VyrBody* wire, VyrBody* support) = 0;
  // The wire moves up to second place and the journal ends the list. With (factory, wire, support,
  // nullptr) the wire does not fit topData, so the call reaches this form.
  virtual VyrIPGMLayDownOperator* VyrPGMCreateLayDownOperator(VyrGeoFactory* factory, VyrBody* wire, VyrBody* support,
                                                              VyrKroJournalList* journal) = 0;
  virtual VyrIKroLayDownOperator* VyrKroCreateTopLayDown(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                         VyrBody* support) = 0;
  // Answers the same interface as VyrPGMCreateLayDownOperator with topData and takes the same
  // arguments. The settings of VyrIPGMLayDownOperator, such as tolerance and simplification, are
  // therefore there in both cases.
  virtual VyrIPGMLayDownOperator* VyrPGMCreateTopLayDown(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                         VyrBody* support) = 0;
  virtual const std::string* GetRemoveFacesInShellOperatorId() = 0;
  // The faces travel in a list of cells, not in a list of faces. The two list types are distinct,
  // so a caller with a face list has to build a cell list first.
  virtual VyrIPGMRemoveFacesInShell* VyrPGMCreateRemoveFacesInShell(VyrGeoFactory* factory, VyrTopData* topData,
                                                                    VyrBody* body, VyrListPtrVyrCell* faces) = 0;
  // The single extra body stands before the list. The list is a non-const reference, so it must be
  // a named variable and may be changed by the call.
  virtual VyrIPGMTopBoundaryHomogenize* VyrPGMCreateTopBoundaryHomogenize(VyrGeoFactory* factory, VyrTopData* topData,
                                                                          VyrBody* extraBody, VyrListPtrVyrBody& bodies,
                                                                          double tolerance) = 0;
  // The first of many skin operator overloads. They vary in the source of the skin, a surface, a
  // plane with a box or an array of pcurves, and in whether topData or body, freeze mode and
  // journal go with it.
  virtual VyrIPGMSkinOperator* VyrPGMCreateSkinOperator(VyrGeoFactory* factory, VyrSurface* surface, VyrBody* body,
                                                        VyrBodyFreezeMode freezeMode, VyrKroJournalList* journal) = 0;
  virtual VyrIPGMSkinOperator* VyrPGMCreateSkinOperator(VyrGeoFactory* factory, VyrTopData* topData,
                                                        VyrSurface* surface) = 0;
  // One count serves the three arrays, so pcurves, limits and orientations have to be equally
  // long. Unlike the face operator, this takes pointers to non-const entries, so an array of const
  // pointers is refused.
  virtual VyrIPGMSkinOperator* VyrPGMCreateSkinOperator(VyrGeoFactory* factory, int count, VyrPCurve** pcurves,
                                                        VyrCrvLimits* limits, short* orientations, VyrBody* body,
                                                        VyrBodyFreezeMode freezeMode, VyrKroJournalList* journal) = 0;
  // The same arrays as above with topData in second place and no body, freeze mode or journal at
  // the end.
  virtual VyrIPGMSkinOperator* VyrPGMCreateSkinOperator(VyrGeoFactory* factory, VyrTopData* topData, int count,
                                                        VyrPCurve** pcurves, VyrCrvLimits* limits,
                                                        short* orientations) = 0;
  // The box is a non-const reference and needs a named object. The call has six arguments, like
  // two other forms, but the plane and the box fit neither of those.
  virtual VyrIPGMSkinOperator* VyrPGMCreateSkinOperator(VyrGeoFactory* factory, VyrPlane* plane, VyrMathBox& box,
                                                        VyrBody* body, VyrBodyFreezeMode freezeMode,
                                                        VyrKroJournalList* journal) = 0;
  virtual VyrIPGMSkinOperator* VyrPGMCreateSkinOperator(VyrGeoFactory* factory, VyrTopData* topData, VyrPlane* plane,
                                                        VyrMathBox& box) = 0;
  // Gives limits without orientations. The form further down gives orientations without limits and
  // also has seven arguments, so a bare nullptr in fourth place fits both and does not compile;
  // cast it to the pointer type meant.
  virtual VyrIPGMSkinOperator* VyrPGMCreateSkinOperator(VyrGeoFactory* factory, int count, VyrPCurve** pcurves,
                                                        VyrCrvLimits* limits, VyrBody* body,
                                                        VyrBodyFreezeMode freezeMode, VyrKroJournalList* journal) = 0;
  virtual VyrIPGMSkinOperator* VyrPGMCreateSkinOperator(VyrGeoFactory* factory, VyrTopData* topData, int count,
                                                        VyrPCurve** pcurves, VyrCrvLimits* limits) = 0;
  // Neither limits nor orientations are given. A caller that has null for both should use this
  // form and not pass nulls to a longer one.
  virtual VyrIPGMSkinOperator* VyrPGMCreateSkinOperator(VyrGeoFactory* factory, int count, VyrPCurve** pcurves,
                                                        VyrBody* body, VyrBodyFreezeMode freezeMode,
                                                        VyrKroJournalList* journal) = 0;
  // Orientations stand where the limits stand in the other form with seven arguments. A typed
  // array decides the call, since a short pointer and a limits pointer do not convert to each
  // other.
  virtual VyrIPGMSkinOperator* VyrPGMCreateSkinOperator(VyrGeoFactory* factory, int count, VyrPCurve** pcurves,
                                                        short* orientations, VyrBody* body,
                                                        VyrBodyFreezeMode freezeMode, VyrKroJournalList* journal) = 0;
  // VyrKroTopCreateSolidSphere further down has the same parameters and the same answer; only the
  // order of the words in the name differs, so look closely at which of the two is called.
  virtual VyrIKroSolidSphere* VyrKroCreateSolidSphere(VyrGeoFactory* factory, VyrTopData* topData,
                                                      const VyrMathPoint& centre, double radius) = 0;
  virtual VyrIPGMSolidSphere* VyrPGMCreateSolidSphere(VyrGeoFactory* factory, VyrTopData* topData,
                                                      const VyrMathPoint& centre, double radius) = 0;
  // Shares its name with the form below, where the radius is a distance tool. A literal 0 converts
  // equally well to a double and to a null pointer and is ambiguous; 0.0 picks this form.
  virtual VyrIPGMTopCircle* VyrPGMCreateTopCircle(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* centre,
                                                  VyrBody* support, double radius) = 0;
  // A VyrIKro distance tool stands for the radius, so the tools made by
  // VyrKroCreateTopEuclidianDistanceTool and VyrKroCreateTopGeodesicDistanceTool fit, while a
  // VyrIPGM Euclidian tool has another type.
  virtual VyrIPGMTopCircle* VyrPGMCreateTopCircle(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* centre,
                                                  VyrBody* support, VyrIKroDistanceTool* radius) = 0;
  // Both ends are bodies, not points or vertices, and share the type of the shell. Start, end and
  // shell can thus be mixed up without an error.
  virtual VyrIPGMTopGeodesicPtPt* VyrPGMCreateTopGeodesicPtPt(VyrGeoFactory* factory, VyrTopData* topData,
                                                              VyrBody* startPoint, VyrBody* endPoint,
                                                              VyrBody* shell) = 0;
  // The start is a face with a surface parameter, and the direction a pointer to a vector. The
  // start stays adjustable afterwards: the answered interface has ChangePoint, ChangeTangent and
  // ChangeLength for the same inputs.
  virtual VyrIKroSketchGeodesic* VyrKroCreateGeodesicPointDir(VyrGeoFactory* factory, VyrTopData* topData,
                                                              VyrBody* support, VyrFace* startFace,
                                                              VyrSurParam* startParameter, VyrMathVector* direction,
                                                              double length, VyrSkillValue skill) = 0;
  // Takes the same arguments as the public maker. The protected answer also allows walking several
  // results and removing the wire.
  virtual VyrIPGMSketchGeodesic* VyrPGMCreateGeodesicPointDir(VyrGeoFactory* factory, VyrTopData* topData,
                                                              VyrBody* support, VyrFace* startFace,
                                                              VyrSurParam* startParameter, VyrMathVector* direction,
                                                              double length, VyrSkillValue skill) = 0;
  // Factory, topData and support are not in the list, because the tool carries them and can be
  // asked for them. The tool must therefore be made first, with VyrKroCreateExtrapolParallelTool.
  virtual VyrIKroTopParallel* VyrKroCreateTopParallel(VyrIKroExtrapolParallelTool* tool, VyrBody* wires) = 0;
  virtual VyrIPGMTopParallel* VyrPGMCreateTopParallel(VyrIKroExtrapolParallelTool* tool, VyrBody* wires) = 0;
  // The direct way, without an extrapolation tool: what the tool would have carried is given piece
  // by piece, and the distance tool comes last. The answer has the same type as in the form above.
  virtual VyrIPGMTopParallel* VyrPGMCreateTopParallel(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                      VyrBody* shell, VyrIKroDistanceTool* distanceTool) = 0;
  // Answers the freeze interface, which derives from VyrIPGMTopParallel, so the result can go
  // wherever a plain parallel is expected and also has the additional switches.
  virtual VyrIPGMTopParallelFreeze* VyrPGMCreateNONL1Parallel(VyrIKroExtrapolParallelTool* tool, VyrBody* wires) = 0;
  // Answers a type of its own rather than the projection interface of VyrPGMCreateTopProject.
  // Pairs are set on it by domain, with SetDomainToProject and SetDomainSupport.
  virtual VyrIPGMTopProjection* VyrPGMCreateTopEuclideanProjection(VyrGeoFactory* factory, VyrTopData* topData,
                                                                   VyrBody* body, VyrBody* support,
                                                                   VyrMathDirection* direction) = 0;
  // Both answers come back through references, the number and the array of laws. The array has no
  // length of its own, so count must be kept with it.
  virtual void GetMappings(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire, int& count, VyrLaw**& laws) = 0;
  // Same arguments and same answer as VyrPGMCreateNONL1Parallel, so the two can replace each other
  // in the code without the compiler noticing.
  virtual VyrIPGMTopParallelFreeze* VyrPGMCreateNONL1ParallelLight(VyrIKroExtrapolParallelTool* tool,
                                                                   VyrBody* wires) = 0;
  // The limits are a pointer to const, so they stay as the caller set them. The overload with
  // seven arguments bounds the surface by pcurves instead.
  virtual VyrIKroTopSkin* VyrKroCreateTopSkin(VyrGeoFactory* factory, VyrTopData* topData, VyrSurface* surface,
                                              const VyrSurLimits* limits) = 0;
  virtual VyrIKroTopSkin* VyrKroCreateTopSkin(VyrGeoFactory* factory, VyrTopData* topData, VyrSurface* surface, int n,
                                              VyrPCurve** pcurves, VyrCrvLimits* limits, short* orientations) = 0;
  // Its third and fourth parameters are called surface and limits but are a plane and a box. The
  // box is a reference, so passing the address of limits leads to the surface form below.
  virtual VyrIPGMTopSkin* VyrPGMCreateTopSkin(VyrGeoFactory* factory, VyrTopData* topData, VyrPlane* surface,
                                              VyrMathBox& limits) = 0;
  virtual VyrIPGMTopSkin* VyrPGMCreateTopSkin(VyrGeoFactory* factory, VyrTopData* topData, VyrSurface* surface,
                                              const VyrSurLimits* limits) = 0;
  // Curves, limits and orientations are three arrays behind one number, so a shorter array in the
  // set would be read past its end.
  virtual VyrIPGMTopSkin* VyrPGMCreateTopSkin(VyrGeoFactory* factory, VyrTopData* topData, VyrSurface* surface, int n,
                                              VyrPCurve** pcurves, VyrCrvLimits* limits, short* orientations) = 0;
  // Answers the body itself, so there is no operator to run and no interface to release, in
  // contrast to the skin makers around it.
  virtual VyrBody* VyrCreateSkin(VyrGeoFactory* factory, VyrTopData* topData, VyrSurface* surface,
                                 const VyrSurLimits* limits) = 0;
  // The target body ends the list in the three forms of this maker; the current skin makers above
  // have none. The forms have 5, 6 and 7 arguments, so their number decides.
  virtual VyrIPGMTopSkin* VyrPGMCreateTopOldSkin(VyrGeoFactory* factory, VyrTopData* topData, VyrPlane* plane,
                                                 VyrMathBox& box, VyrBody* target) = 0;
  virtual VyrIPGMTopSkin* VyrPGMCreateTopOldSkin(VyrGeoFactory* factory, VyrTopData* topData, VyrSurface* surface,
                                                 int n, VyrPCurve** pcurves, VyrBody* target) = 0;
  // Limits are put between the pcurves and the target. No form of this maker takes orientations,
  // while the matching one of VyrPGMCreateTopSkin does.
  virtual VyrIPGMTopSkin* VyrPGMCreateTopOldSkin(VyrGeoFactory* factory, VyrTopData* topData, VyrSurface* surface,
                                                 int n, VyrPCurve** pcurves, VyrCrvLimits* limits, VyrBody* target) = 0;
  virtual VyrIKroTopVertex* VyrKroCreateTopVertex(VyrGeoFactory* factory, VyrTopData* topData, VyrPoint* point) = 0;
  // The short way to a vertex body: the result is answered at once, where the makers before and
  // after it give an operator for the same three arguments.
  virtual VyrBody* VyrCreateVertex(VyrGeoFactory* factory, VyrTopData* topData, VyrPoint* point) = 0;
  virtual VyrIPGMTopVertex* VyrPGMCreateTopVertex(VyrGeoFactory* factory, VyrTopData* topData, VyrPoint* point) = 0;
  virtual VyrIPGMVertexOperator* VyrPGMCreateVertexOperator(VyrGeoFactory* factory, VyrPoint* point, VyrBody* body,
                                                            VyrBodyFreezeMode freezeMode,
                                                            VyrKroJournalList* journal) = 0;
  // The point moves to third place behind topData. The form above, with five arguments, instead
  // brings a body, a freeze mode and a journal.
  virtual VyrIPGMVertexOperator* VyrPGMCreateVertexOperator(VyrGeoFactory* factory, VyrTopData* topData,
                                                            VyrPoint* point) = 0;
  // Limits and orientations run beside the curves, entry by entry under one number: for two curves
  // all three arrays need two entries.
  virtual VyrIKroTopWire* VyrKroCreateTopWire(VyrGeoFactory* factory, VyrTopData* topData, int n, VyrCurve** curves,
                                              VyrCrvLimits* limits, short* orientations) = 0;
  virtual VyrBody* VyrCreateWire(VyrGeoFactory* factory, VyrTopData* topData, int n, VyrCurve** curves,
                                 VyrCrvLimits* limits, short* orientations) = 0;
  // Overloads of this name differ in their answer too: extending a wire by a curve at a vertex
  // gives VyrIPGMTopWireExtr, while the form from curve arrays gives VyrIPGMTopWire. Changing the
  // arguments can thus require another variable type.
  virtual VyrIPGMTopWireExtr* VyrPGMCreateTopWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                  VyrVertex* vertex, VyrCurve* curve) = 0;
  virtual VyrIPGMTopWire* VyrPGMCreateTopWire(VyrGeoFactory* factory, VyrTopData* topData, int n, VyrCurve** curves,
                                              VyrCrvLimits* limits, short* orientations) = 0;
  // Takes the curve arrays, like the second form above, but answers the VyrIPGMTopWireExtr
  // interface, so its result does not fit a variable meant for that form.
  virtual VyrIPGMTopWireExtr* VyrPGMCreateTopOldWire(VyrGeoFactory* factory, VyrTopData* topData, int n,
                                                     VyrCurve** curves, VyrCrvLimits* limits, short* orientations) = 0;
  virtual VyrPGMWireAnalysis* VyrPGMCreateWireAnalysis(VyrWire* wire, VyrLaw* law, int mode) = 0;
  // The wire operator can start from arrays of curves, from a single curve or from an existing
  // wire that is prolonged. Array forms begin with a count after the factory or topData.
  virtual VyrIPGMWireOperator* VyrPGMCreateWireOperator(VyrGeoFactory* factory, int count, VyrCurve** curves,
                                                        VyrCrvLimits* limits, short* orientations, VyrBody* body,
                                                        VyrBodyFreezeMode freezeMode, VyrKroJournalList* journal) = 0;
  virtual VyrIPGMWireOperator* VyrPGMCreateWireOperator(VyrGeoFactory* factory, VyrTopData* topData, int count,
                                                        VyrCurve** curves, VyrCrvLimits* limits,
                                                        short* orientations) = 0;
  // A single curve needs no arrays: limits are a const reference and the orientation a plain short
  // instead of a pointer.
  virtual VyrIPGMWireOperator* VyrPGMCreateWireOperator(VyrGeoFactory* factory, VyrCurve* curve,
                                                        const VyrCrvLimits& limits, short orientation, VyrBody* body,
                                                        VyrBodyFreezeMode freezeMode, VyrKroJournalList* journal) = 0;
  // Gives the curves alone. There is no array form with limits and without orientations here,
  // although the skin operator has one.
  virtual VyrIPGMWireOperator* VyrPGMCreateWireOperator(VyrGeoFactory* factory, int count, VyrCurve** curves,
                                                        VyrBody* body, VyrBodyFreezeMode freezeMode,
                                                        VyrKroJournalList* journal) = 0;
  virtual VyrIPGMWireOperator* VyrPGMCreateWireOperator(VyrGeoFactory* factory, VyrCurve* curve, VyrBody* body,
                                                        VyrBodyFreezeMode freezeMode, VyrKroJournalList* journal) = 0;
  // Has seven arguments, like the form with a single curve, but starts with an int where that one
  // has a curve pointer, so the second argument already separates them.
  virtual VyrIPGMWireOperator* VyrPGMCreateWireOperator(VyrGeoFactory* factory, int count, VyrCurve** curves,
                                                        short* orientations, VyrBody* body,
                                                        VyrBodyFreezeMode freezeMode, VyrKroJournalList* journal) = 0;
  // Starts from a wire, a vertex on it and the curve to add. The freeze mode and journal still
  // follow, but there is no separate target body.
  virtual VyrIPGMWireOperator* VyrPGMCreateWireOperator(VyrGeoFactory* factory, VyrBody* wire, VyrVertex* vertex,
                                                        VyrCurve* curve, VyrBodyFreezeMode mode,
                                                        VyrKroJournalList* journal) = 0;
  virtual VyrIPGMWireOperator* VyrPGMCreateWireOperator(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                        VyrVertex* vertex, VyrCurve* curve) = 0;
  // Without a vertex the caller gives an orientation instead. The call has six arguments like the
  // form with a vertex; the curve in third place tells them apart.
  virtual VyrIPGMWireOperator* VyrPGMCreateWireOperator(VyrGeoFactory* factory, VyrBody* wire, VyrCurve* curve,
                                                        short orientation, VyrBodyFreezeMode freezeMode,
                                                        VyrKroJournalList* journal) = 0;
  // Looks at one wire alone, whereas VyrPGMCreateWireAnalysis above also takes a law and a mode.
  virtual VyrPGMWireStatus* VyrPGMCreateWireStatus(VyrWire* wire) = 0;
  virtual void VyrDynMassProperties1DOnEdgeFixed(VyrDynMassProperties1DOnEdge* properties) = 0;
  // Accepts the public projection interface only; an operator made by VyrPGMCreateTopProject has
  // another type and cannot be passed here.
  virtual void SetSimplifyTool(VyrIKroHybProject* projection, VyrSimplifyParallelTool* tool) = 0;
  // Sets three values in one call, so a caller that wants to change the tolerance alone must also
  // know the other two. The last two are both ints and can be swapped unseen.
  virtual void SetSimplifyToolParameters(VyrIKroHybProject* projection, double tolerance, int newSmoothing,
                                         int outputWireCleaning3D) = 0;
  // Answers a number of the type unsigned char to be tested against zero. The list of edges is a
  // pointer, while many other operations here take lists by reference.
  virtual unsigned char CheckFace(VyrBody* body, VyrFace* face, VyrListPtrVyrEdge* degenerateEdges) = 0;
  virtual unsigned char CheckBodyShellConnexity(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory,
                                                VyrBody* body) = 0;
  // The diagnosis comes back through a pointer reference. Set the variable to null before the
  // call: should nothing be written, an uninitialised pointer would otherwise be left to be read.
  virtual unsigned char CheckMaxGapOnShell(VyrBody* body, VyrShell* shell, VyrKroDiagnosis*& diagnosis,
                                           GapCheckMode mode, VyrListPtrVyrEdge* gapEdges) = 0;
  // Adds edges to be skipped as a const reference after the gap edges. The two lists are of one
  // type but passed differently, by pointer and by reference, so exchanging them is an error.
  virtual unsigned char CheckMaxGapOnShell(VyrBody* body, VyrShell* shell, VyrKroDiagnosis*& diagnosis,
                                           GapCheckMode mode, VyrListPtrVyrEdge* gapEdges,
                                           const VyrListPtrVyrEdge& skipped) = 0;
  // Faces and numbers are both non-const references and are updated in place. They belong to one
  // call, so keep the two collections together between uses.
  virtual void UpdateListOfSkinFaces(VyrListPtrVyrFace& faces, VyrRawCollint& numbers, VyrBody* body,
                                     VyrKroJournalList* journal) = 0;
  // The argument's type picks the overload: a literal 0 goes to this one, since int is an exact
  // match, while nullptr goes to the text form below.
  virtual VyrTopOpInError* MakeDiagError(int diagnosisId, VyrGeoFactory* factory, const VyrListPtrVyrCell& cells) = 0;
  virtual VyrTopOpInError* MakeDiagError(const char* diagnosisId, VyrGeoFactory* factory,
                                         const VyrListPtrVyrCell& cells) = 0;
  // The draft shells are a list of bodies, passed as a non-const reference, so the caller needs a
  // named list even when it does not read it afterwards.
  virtual int CheckValidSkin(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, VyrBody* body,
                             VyrListPtrVyrBody& draftShells) = 0;
  // Four counts come back at once, from the highest dimension to the lowest: volumes, shells,
  // wires, vertex domains. All are int references, so a wrong order gives wrong numbers without an
  // error.
  virtual void GetNbDomainsPerDimension(VyrBody* body, int& volumes, int& shells, int& wires, int& vertexDomains) = 0;
  // Here the body is returned through a pointer to a pointer, not through a reference as
  // elsewhere: the caller passes the address of its variable.
  virtual unsigned char CheckUnhermeticSkin(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrShell* shell,
                                            VyrBody** bodyOut) = 0;
  virtual unsigned char IsFaceOffsetable(VyrFace* face, VyrSoftwareConfiguration* configuration, double offset) = 0;
  // The flag for checking inside follows the configuration, not the other flag. Leaving it out
  // selects the overload below with three arguments.
  virtual unsigned char IsTwistedFace(VyrFace* face, unsigned char useTwistAnalysis,
                                      VyrSoftwareConfiguration* configuration, unsigned char checkInside) = 0;
  virtual unsigned char IsTwistedFace(VyrFace* face, unsigned char useTwistAnalysis,
                                      VyrSoftwareConfiguration* configuration) = 0;
  // Builds an error object and reports nothing by itself: the answer has to be handed on by the
  // caller, or the finding is lost.
  virtual VyrTopOpInError* MakeCollisionError(VyrShell* shell, VyrListPtrVyrBody& bodies, VyrGeoFactory* factory,
                                              unsigned char vertexBlend) = 0;
  virtual VyrTopOpInError* MakeTwistError(VyrShell* shell, VyrListPtrVyrFace& twistedFaces, VyrGeoFactory* factory) = 0;
  // Takes the faces as a hash table or, in the next overload, as a shell. A bare nullptr for the
  // faces fits both and is ambiguous.
  virtual VyrFace* CheckTwistedSkin(VyrCellHashTable* faces, VyrSoftwareConfiguration* configuration,
                                    VyrListPtrVyrFace* twistedFaces, unsigned char checkInside) = 0;
  // The parameter is called faces as in the form above but is a shell. Use it when the whole shell
  // is meant, and no table has to be built.
  virtual VyrFace* CheckTwistedSkin(VyrShell* faces, VyrSoftwareConfiguration* configuration,
                                    VyrListPtrVyrFace* twistedFaces, unsigned char checkInside) = 0;
  // Without the inside flag; the two short forms again differ only in the type of the first
  // argument. One face is answered directly, and the list can take several.
  virtual VyrFace* CheckTwistedSkin(VyrCellHashTable* faces, VyrSoftwareConfiguration* configuration,
                                    VyrListPtrVyrFace* twistedFaces) = 0;
  virtual VyrFace* CheckTwistedSkin(VyrShell* faces, VyrSoftwareConfiguration* configuration,
                                    VyrListPtrVyrFace* twistedFaces) = 0;
  // A further assemble maker with the arguments and the answer type of VyrPGMCreateNewTopAssemble,
  // so only the name shows which one is used.
  virtual VyrIPGMHybAssemble* VyrPGMCreateNewTopAssembleForCVM(VyrGeoFactory* factory, VyrTopData* topData,
                                                               VyrListPtrVyrBody* bodies) = 0;
  // The surface comes before the body here, while most makers with a body to work on name that
  // first. The types differ, so a wrong order is refused.
  virtual VyrIPGMSplitBySurfaceOperator* VyrPGMCreateSplitBySurfaceOperator(VyrGeoFactory* factory, VyrTopData* topData,
                                                                            VyrSurface* surface, VyrBody* body) = 0;
  // Puts topData first and gives each operand a factory and a transformation of its own, so the
  // two may come from different factories. In the makers with a single factory both operands share
  // it.
  virtual VyrIPGMDistanceBodyBody2* VyrPGMCreateDistanceBodyBody2Light(
      VyrTopData* topData, VyrGeoFactory* factory1, VyrDomain* domain1, const VyrMathTransformation& transformation1,
      VyrGeoFactory* factory2, VyrDomain* domain2, const VyrMathTransformation& transformation2,
      VyrDistanceBodyBodyType type, VyrDistanceBodyBodyMode mode, VyrSkillValue skill) = 0;
  // The cell form of the same ten arguments. Both operands must be cells: the overloads pair
  // domains, cells or bodies, without mixed pairs.
  virtual VyrIPGMDistanceBodyBody2* VyrPGMCreateDistanceBodyBody2Light(
      VyrTopData* topData, VyrGeoFactory* factory1, VyrCell* cell1, const VyrMathTransformation& transformation1,
      VyrGeoFactory* factory2, VyrCell* cell2, const VyrMathTransformation& transformation2,
      VyrDistanceBodyBodyType type, VyrDistanceBodyBodyMode mode, VyrSkillValue skill) = 0;
  virtual VyrIPGMDistanceBodyBody2* VyrPGMCreateDistanceBodyBody2Light(
      VyrTopData* topData, VyrGeoFactory* factory1, VyrBody* body1, const VyrMathTransformation& transformation1,
      VyrGeoFactory* factory2, VyrBody* body2, const VyrMathTransformation& transformation2,
      VyrDistanceBodyBodyType type, VyrDistanceBodyBodyMode mode, VyrSkillValue skill) = 0;
  // Leaves out type and mode, which makes eight arguments. The two cannot be given singly, as no
  // overload has nine.
  virtual VyrIPGMDistanceBodyBody2* VyrPGMCreateDistanceBodyBody2Light(VyrTopData* topData, VyrGeoFactory* factory1,
                                                                       VyrDomain* domain1,
                                                                       const VyrMathTransformation& transformation1,
                                                                       VyrGeoFactory* factory2, VyrDomain* domain2,
                                                                       const VyrMathTransformation& transformation2,
                                                                       VyrSkillValue skill) = 0;
  virtual VyrIPGMDistanceBodyBody2* VyrPGMCreateDistanceBodyBody2Light(
      VyrTopData* topData, VyrGeoFactory* factory1, VyrCell* cell1, const VyrMathTransformation& transformation1,
      VyrGeoFactory* factory2, VyrCell* cell2, const VyrMathTransformation& transformation2, VyrSkillValue skill) = 0;
  virtual VyrIPGMDistanceBodyBody2* VyrPGMCreateDistanceBodyBody2Light(
      VyrTopData* topData, VyrGeoFactory* factory1, VyrBody* body1, const VyrMathTransformation& transformation1,
      VyrGeoFactory* factory2, VyrBody* body2, const VyrMathTransformation& transformation2, VyrSkillValue skill) = 0;
  // Type, mode and skill are required together for cells and domains; only bodies have a short
  // form without the three.
  virtual VyrIPGMDistanceBodyBody* VyrPGMCreateDistanceBodyBodyLight(VyrGeoFactory* factory, VyrTopData* topData,
                                                                     VyrCell* cell1, VyrCell* cell2,
                                                                     VyrDistanceBodyBodyType type,
                                                                     VyrDistanceBodyBodyMode mode,
                                                                     VyrSkillValue skill) = 0;
  // The short form with four arguments. VyrPGMCreateDistanceBodyBodyOp accepts the same four for
  // two bodies and answers the same interface, so the name alone separates them.
  virtual VyrIPGMDistanceBodyBody* VyrPGMCreateDistanceBodyBodyLight(VyrGeoFactory* factory, VyrTopData* topData,
                                                                     VyrBody* body1, VyrBody* body2) = 0;
  virtual VyrIPGMDistanceBodyBody* VyrPGMCreateDistanceBodyBodyLight(VyrGeoFactory* factory, VyrTopData* topData,
                                                                     VyrDomain* domain1, VyrDomain* domain2,
                                                                     VyrDistanceBodyBodyType type,
                                                                     VyrDistanceBodyBodyMode mode,
                                                                     VyrSkillValue skill) = 0;
  virtual VyrIPGMDistanceBodyBody* VyrPGMCreateDistanceBodyBodyLight(VyrGeoFactory* factory, VyrTopData* topData,
                                                                     VyrBody* body1, VyrBody* body2,
                                                                     VyrDistanceBodyBodyType type,
                                                                     VyrDistanceBodyBodyMode mode,
                                                                     VyrSkillValue skill) = 0;
  // The lengths are not given here; they are added to the answered operator, a vertex at a time,
  // with Append.
  virtual VyrIPGMExtrapolOpWireOnShell* VyrPGMCreateExtrapolOpWireOnShell(VyrGeoFactory* factory, VyrTopData* topData,
                                                                          VyrBody* wire, VyrBody* shell) = 0;
  // Has the arguments and the answer of VyrPGMCreateTopProject. Both keep the direction as a
  // pointer in last place, so callers can change from one to the other by name.
  virtual VyrIPGMHybProject* VyrPGMCreateTopProjectTrapError(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                             VyrBody* support, VyrMathDirection* direction) = 0;
  virtual VyrIKroRemoveFacesInShell* VyrKroCreateRemoveFacesInShell(VyrGeoFactory* factory, VyrTopData* topData,
                                                                    VyrBody* body, VyrListPtrVyrCell* faces) = 0;
  // The duplicate flag is the last argument and an unsigned char, so an int is converted silently:
  // 256 becomes 0 and would switch it off.
  virtual VyrBody* CreateBodyMonoWireMonoEdge(VyrEdge* edge, VyrGeoFactory* factory, VyrBody* body,
                                              unsigned char duplicate) = 0;
  virtual VyrBody* CreateBodyMonoShellMonoFace(VyrFace* face, VyrGeoFactory* factory, VyrBody* body,
                                               unsigned char duplicate) = 0;
  // The box is filled through the reference. The two vertices come after it, although they are
  // inputs, and can be swapped without an error because they have one type.
  virtual void Get2DBoundingBox(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face,
                                VyrSurLimits& box, VyrVertex* vertex1, VyrVertex* vertex2) = 0;
  virtual void GetLimits(VyrEdge* edge, VyrCrvLimits& limits, VyrCurve* curve) = 0;
  // The direction is a non-const reference, so a const direction or a temporary is refused.
  // EvalTopoAreaOrientation below takes a const one and has no such limit.
  virtual int GetRelativeOrient(VyrFace* face, VyrMathDirection& direction, short sign, VyrShell* shell, VyrBody* body,
                                VyrVertex* vertex, VyrEdge* edge, double tolerance) = 0;
  // Two answers: a long that is returned and the orientation written through the reference. The
  // second must not be mistaken for the first, since a short converts to a long silently.
  virtual long EvalTopoAreaOrientation(VyrSoftwareConfiguration* configuration, VyrTopology* topology,
                                       const VyrMathDirection& direction, short& orientation) = 0;
  virtual VyrMathAdvancedBox* ComputeTopoAdvancedBox(VyrSoftwareConfiguration* configuration,
                                                     VyrTopology* topology) = 0;
  // The result list lies in the middle of the arguments, before the target body and the domain.
  // Cell and border are of one type, so their order decides what is searched.
  virtual void GetComplementaryCell(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrCell* cell,
                                    VyrCell* border, VyrListPtrVyrCell& result, VyrBody* targetBody,
                                    VyrDomain* domain) = 0;
  virtual void GetMaxPCurvesBoxUV(VyrSoftwareConfiguration* configuration, VyrFace* face, VyrSurLimits& box) = 0;
  // Both sets of limits and the orientation are non-const references and may differ after the
  // call. Copy the limits beforehand if the old range is still needed, and use the orientation
  // together with the answered edge curve.
  virtual VyrEdgeCurve* MergePCurveWithEdgeCurve(VyrSoftwareConfiguration* configuration, VyrPCurve* pcurve,
                                                 VyrCrvLimits& pcurveLimits, VyrEdgeCurve* edgeCurve,
                                                 VyrCrvLimits& edgeCurveLimits, double tolerance, VyrPCurve* reference,
                                                 short& orientation) = 0;
  // Takes an orientation by value along with the new edge curve. It corresponds in type to the one
  // that MergePCurveWithEdgeCurve gives back, so the answer of that call can be passed on here.
  virtual void ReplaceEdgeCurve(VyrEdge* edge, VyrEdgeCurve* newEdgeCurve, short orientation, VyrCurve* curve) = 0;
  virtual VyrIKroDistancePointBody* VyrKroCreateDistancePointBody(VyrBody* body, VyrTopData* topData) = 0;
  // A list of cells can be given instead of a body, but only in the protected family. The list is
  // const, so a temporary is accepted.
  virtual VyrIPGMDistancePointBody* VyrPGMCreateDistancePointBody(const VyrListPtrVyrCell& cells,
                                                                  VyrTopData* topData) = 0;
  virtual VyrIPGMDistancePointBody* VyrPGMCreateDistancePointBody(VyrBody* body, VyrTopData* topData) = 0;
  // Wraps a whole shell, where CreateBodyMonoShellMonoFace wraps a single face. There is no
  // duplicate flag in this one.
  virtual VyrBody* CreateBodyMonoShell(VyrShell* shell, VyrGeoFactory* factory, VyrBody* body) = 0;
  // Four edge lists and two face lists are passed as pointers of the same two types, among inputs
  // and outputs alike. Check the order of crossed, kept, others and forbidden at each call, as the
  // compiler cannot.
  virtual void GetAllAdjacentFaces(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrFace* face,
                                   VyrListPtrVyrFace* adjacent, VyrDomain* domain, int mode,
                                   VyrListPtrVyrFace* sharpFaces, VyrListPtrVyrEdge* crossed, VyrListPtrVyrEdge* kept,
                                   unsigned char blankUnkept, VyrListPtrVyrEdge* others,
                                   VyrListPtrVyrEdge* forbidden) = 0;
  virtual VyrIKroSolidSphere* VyrKroTopCreateSolidSphere(VyrGeoFactory* factory, VyrTopData* topData,
                                                         const VyrMathPoint& centre, double radius) = 0;
  virtual VyrIPGMSolidSphere* VyrPGMTopCreateSolidSphere(VyrGeoFactory* factory, VyrTopData* topData,
                                                         const VyrMathPoint& centre, double radius) = 0;
  // Answers the general VyrIPGMDistanceTool, so GetSign of VyrIPGMEuclidianDistanceTool is not
  // declared by the answered type. VyrPGMCreateEuclidianDistanceTool above gives that type.
  virtual VyrIPGMDistanceTool* VyrPGMCreateTopEuclidianDistanceTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                                    short orientation, VyrLaw* law) = 0;
  virtual VyrIPGMDistanceTool* VyrPGMCreateTopGeodesicDistanceTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                                   short orientation, VyrLaw* law) = 0;
  // The direction stands before the orientation and the law and is a non-const reference. No
  // public maker for a directional tool is offered here.
  virtual VyrIPGMDistanceTool* VyrPGMCreateTopDirectionalDistanceTool(VyrGeoFactory* factory, VyrTopData* topData,
                                                                      VyrMathDirection& direction, short orientation,
                                                                      VyrLaw* law) = 0;
  // Compares two groups of bodies in one operator. The lists are non-const references, so each
  // must be a named variable, even if it holds a single body.
  virtual VyrIPGMDistanceBodyBody* VyrPGMCreateDistanceBodyBodyOp(VyrGeoFactory* factory, VyrTopData* topData,
                                                                  VyrListPtrVyrBody& bodies1,
                                                                  VyrListPtrVyrBody& bodies2) = 0;
  virtual VyrIPGMDistanceBodyBody* VyrPGMCreateDistanceBodyBodyOp(VyrGeoFactory* factory, VyrTopData* topData,
                                                                  VyrListPtrVyrCell& cells1,
                                                                  VyrListPtrVyrCell& cells2) = 0;
  virtual VyrIPGMDistanceBodyBody* VyrPGMCreateDistanceBodyBodyOp(VyrGeoFactory* factory, VyrTopData* topData,
                                                                  VyrBody* body1, VyrBody* body2) = 0;
  // The public family offers the same three choices: lists of bodies, lists of cells or two single
  // bodies. All have four arguments, so the types of the operands decide.
  virtual VyrIKroDistanceBodyBody* VyrKroCreateDistanceBodyBodyOp(VyrGeoFactory* factory, VyrTopData* topData,
                                                                  VyrListPtrVyrBody& bodies1,
                                                                  VyrListPtrVyrBody& bodies2) = 0;
  virtual VyrIKroDistanceBodyBody* VyrKroCreateDistanceBodyBodyOp(VyrGeoFactory* factory, VyrTopData* topData,
                                                                  VyrListPtrVyrCell& cells1,
                                                                  VyrListPtrVyrCell& cells2) = 0;
  virtual VyrIKroDistanceBodyBody* VyrKroCreateDistanceBodyBodyOp(VyrGeoFactory* factory, VyrTopData* topData,
                                                                  VyrBody* body1, VyrBody* body2) = 0;
  // Unlike the VyrPGM maker of the same kind, this one has no short form for bodies: type, mode
  // and skill are needed for domains, cells and bodies alike.
  virtual VyrIKroDistanceBodyBody* VyrKroCreateDistanceBodyBodyLight(VyrGeoFactory* factory, VyrTopData* topData,
                                                                     VyrDomain* domain1, VyrDomain* domain2,
                                                                     VyrDistanceBodyBodyType type,
                                                                     VyrDistanceBodyBodyMode mode,
                                                                     VyrSkillValue skill) = 0;
  virtual VyrIKroDistanceBodyBody* VyrKroCreateDistanceBodyBodyLight(VyrGeoFactory* factory, VyrTopData* topData,
                                                                     VyrCell* cell1, VyrCell* cell2,
                                                                     VyrDistanceBodyBodyType type,
                                                                     VyrDistanceBodyBodyMode mode,
                                                                     VyrSkillValue skill) = 0;
  virtual VyrIKroDistanceBodyBody* VyrKroCreateDistanceBodyBodyLight(VyrGeoFactory* factory, VyrTopData* topData,
                                                                     VyrBody* body1, VyrBody* body2,
                                                                     VyrDistanceBodyBodyType type,
                                                                     VyrDistanceBodyBodyMode mode,
                                                                     VyrSkillValue skill) = 0;
  // Takes topologies in one const list, so objects of different kinds can share it as far as they
  // are topologies. The interface adds nothing to its base, so results are read through that.
  virtual VyrIPGMTopCurveChecker* VyrPGMCreateTopCurveChecker(VyrGeoFactory* factory, VyrTopData* topData,
                                                              const VyrListPtrVyrTopology& topologies) = 0;
  // Has neither support nor tolerance; the tolerance can still be given afterwards with
  // SetTolerance of the answered interface.
  virtual VyrIPGMTopCoincidentEdgesFinder* VyrPGMCreateTopCoincidentEdgesFinder(VyrGeoFactory* factory,
                                                                                VyrTopData* topData,
                                                                                VyrListPtrVyrBody* bodies) = 0;
  // Both lists have the same pointer type and follow each other, bodies before extra bodies, so a
  // swap compiles. The tolerance given here is the same kind of setting that SetTolerance changes.
  virtual VyrIPGMTopCoincidentEdgesFinder* VyrPGMCreateTopCoincidentEdgesFinder(VyrGeoFactory* factory,
                                                                                VyrTopData* topData, VyrBody* support,
                                                                                VyrListPtrVyrBody* bodies,
                                                                                VyrListPtrVyrBody* extraBodies,
                                                                                double tolerance) = 0;
  // The cells are a const list and stay unchanged. Further choices, such as the complementary
  // mode, are made on the answered operator.
  virtual VyrIPGMExtractCellsOpe* VyrPGMCreateExtractCellsOpe(VyrGeoFactory* factory, VyrTopData* topData,
                                                              VyrBody* body, const VyrListPtrVyrCell& cells) = 0;
  // Takes no factory, so topData comes first. Guides and stops are pointers to const lists, which
  // lets the type say none, and they match SetGuideEdges and SetStoppingEdges of the answered
  // operator.
  virtual VyrIPGMSelectEdgeOpe* VyrPGMCreateSelectEdgeOpe(VyrTopData* topData, VyrBody* body,
                                                          const VyrListPtrVyrEdge& edges,
                                                          VyrSelectEdgePropagateMode mode,
                                                          const VyrListPtrVyrEdge* guides,
                                                          const VyrListPtrVyrEdge* stops) = 0;
  // Body and shell are both needed, in this order. Scar edges, frozen edges and the gap values
  // that trigger healing are not in the list; they are given to the answered operator.
  virtual VyrIPGMTopHealOperator* VyrPGMCreateTopologicalHealing(VyrGeoFactory* factory, VyrTopData* topData,
                                                                 VyrBody* body, VyrShell* shell) = 0;
};
// Stands after the class like the ids of the other interfaces, with the class name as its text;
// text and class name have to be renamed together.
inline constexpr GUID IID_VyrIPGMQloLightItfBldr("VyrIPGMQloLightItfBldr");
