/*
 * Gathers creation functions for topological operators, and a few direct computations, behind one
 * abstract class, so that a caller reaches them through virtual calls on an interface pointer.
 * Most methods take the geometry factory, the topological data and the input bodies, and answer an
 * operator interface on which the caller then works. The canonical geometry, the journal tracker,
 * the face selections given as long and the shell orientation answer directly, by return value or
 * through writable arguments. The class declares no data of its own, so nothing here ties one call
 * to an earlier one.
 */
#pragma once
#include "TopologyInterfaces.h"
#include "VyrBaseUnknown.h"
#include "VyrGMMorphantSelectFaceBasicOpe.h"
#include "VyrString.h"
#include "VyrTopVoBOperator.h"

// Makes the topological operators of the platform, and the split by wires that the library extends, for those who know
// only interfaces. The object-builder component "VyrKroObjectBuilder" answers it. What a maker answers is a new
// interface, which the caller releases and with which the operator goes; null when the operator could not be made. All
// other operations are the functions of the same names.
class VyrIPGMVesnelGMOpeItfBldr : public VyrBaseUnknown {
public:
  // MetaObject below hands on StaticMetaClass(), so both names lead to the same record.
  VYR_META_CLASS(VyrIPGMVesnelGMOpeItfBldr, VyrBaseUnknown)
  static const VyrMetaClass* MetaObject() { return StaticMetaClass(); }

  // Every operation from here on is pure virtual: an implementing class must override them all
  // before it can be instantiated. Callers and implementers must be built against the same
  // declarations, as adding, removing or moving one can shift the virtual table.
  virtual VyrIKroRecomposeShells* VyrKroCreateRecomposeShells(VyrGeoFactory* factory, VyrTopData* data,
                                                              VyrBody* body) = 0;
  // Takes the same arguments as the method above. C++ cannot overload on the return type alone, so
  // the name has to tell which of the two interfaces comes back.
  virtual VyrIPGMRecomposeShells* VyrPGMCreateRecomposeShells(VyrGeoFactory* factory, VyrTopData* data,
                                                              VyrBody* body) = 0;
  // Both bodies have the same type, so the compiler accepts them in the wrong order; body comes
  // first, then skin.
  virtual VyrIKroTopSewSkin* VyrKroCreateSewSkin(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                                 VyrBody* skin) = 0;
  virtual VyrIPGMTopSewSkin* VyrPGMCreateSewSkin(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                                 VyrBody* skin) = 0;
  // Takes neither factory nor data, unlike its neighbours. The two outputs share one type, as do
  // the two options, so only their position tells them apart.
  virtual VyrIKroTopJuxCompliantJournalChecker* VyrKroCreateTopJuxCompliantJournalChecker(
      VyrKroJournalList* journal, VyrBody* result, const VyrUnicodeString* name, VyrKroOutput* out,
      VyrKroOutput* secondOut, unsigned char option, unsigned char secondOption) = 0;
  // The cells come by reference, so a caller without any passes an empty list, not null.
  virtual VyrGeometry* VyrCreateCanonicalGeometry(VyrTopData* data, const VyrListPtrVyrCell& cells,
                                                  unsigned int option) = 0;
  // Two forms exist: three arguments for a list of bodies, four for a pair. The prefix of the name
  // follows the interface returned, not the suffix: this one ends in ForKro yet answers a
  // VyrIPGMTopCompatible.
  virtual VyrIPGMTopCompatible* VyrPGMCreateCompatibleForKro(VyrGeoFactory* factory, VyrTopData* data,
                                                             VyrListPtrVyrBody* bodies) = 0;
  virtual VyrIPGMTopCompatible* VyrPGMCreateCompatibleForKro(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body1,
                                                             VyrBody* body2) = 0;
  virtual VyrIPGMTopCompatible* VyrPGMCreateCompatibleForCVM(VyrGeoFactory* factory, VyrTopData* data,
                                                             VyrListPtrVyrBody* bodies) = 0;
  virtual VyrIPGMTopCompatible* VyrPGMCreateCompatibleForCVM(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body1,
                                                             VyrBody* body2) = 0;
  // Answers the VyrIKroTopCompatible interface, and is declared for a pair of bodies only, with no
  // list form.
  virtual VyrIKroTopCompatible* VyrKroCreateCompatibleForKro(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body1,
                                                             VyrBody* body2) = 0;
  // The wires arrive as a list of VyrBody and the shell as a VyrBody too, so the types do not show
  // what a body must contain. The next method takes the same arguments.
  virtual VyrIPGMTopSplitShellByWires* VyrPGMCreateSplitShellByWiresBasicExtrapol(VyrGeoFactory* factory,
                                                                                  VyrTopData* data,
                                                                                  VyrListPtrVyrBody* wires,
                                                                                  VyrBody* shell) = 0;
  virtual VyrIPGMTopSplitShellByWires* VyrPGMCreateSplitShellByWires(VyrGeoFactory* factory, VyrTopData* data,
                                                                     VyrListPtrVyrBody* wires, VyrBody* shell) = 0;
  virtual VyrIPGMTopCompatible* VyrPGMCreateCompatibleFull(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body1,
                                                           VyrBody* body2) = 0;
  virtual VyrIPGMTopClashOperator* VyrPGMCreateTopClashOperator(VyrGeoFactory* factory, VyrTopData* data,
                                                                VyrBody* body1, VyrBody* body2) = 0;
  virtual VyrIKroTopClashOperator* VyrKroCreateTopClashOperator(VyrGeoFactory* factory, VyrTopData* data,
                                                                VyrBody* body1, VyrBody* body2) = 0;
  // params is a bare pointer that carries no length, so count must match what it points to. The
  // const applies to the pointer itself; the parameters behind it stay writable for the operator.
  virtual VyrIKroTopPositionPtFaceOperator* VyrKroCreateTopPositionPtFaceOperator(VyrGeoFactory* factory,
                                                                                  VyrTopData* data, int count,
                                                                                  VyrSurParam* const params,
                                                                                  VyrFace* face) = 0;
  virtual VyrIPGMTopPositionPtFaceOperator* VyrPGMCreateTopPositionPtFaceOperator(VyrGeoFactory* factory,
                                                                                  VyrTopData* data, int count,
                                                                                  VyrSurParam* const params,
                                                                                  VyrFace* face) = 0;
  virtual VyrIPGMTopVoBOperator* VyrPGMCreateTopVoBOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                                            const VyrKroVoBCheckOptions& options) = 0;
  // The result comes before the model, first for the bodies and then for the journals. Swapping
  // either pair still compiles.
  virtual VyrIPGMSmartifyBody* VyrPGMCreateSmartifyBodyUsingJournals(VyrGeoFactory* factory, VyrTopData* data,
                                                                     VyrBody* result, VyrBody* model,
                                                                     VyrKroJournalList* resultJournal,
                                                                     VyrKroJournalList* modelJournal) = 0;
  // Answers a long, not an interface. The journal read is const, and the output goes to tracked,
  // which the caller supplies. The configuration is a reference and therefore required, whereas
  // the selections below take a pointer.
  virtual long VyrGMMorphantManifoldTracker(const VyrListPtrVyrBody& before, const VyrListPtrVyrBody& after,
                                            const VyrKroJournalList& journal, const VyrRawCollVyrULONG32& tags,
                                            VyrSoftwareConfiguration& configuration, VyrKroJournalList& tracked) = 0;
  virtual VyrIPGMTopGeoSimplify* VyrPGMCreateTopGeoSimplify(VyrGeoFactory* factory, VyrTopData* data,
                                                            VyrBody* body) = 0;
  virtual VyrIPGMTopCompatible* VyrPGMCreateCompatible_Kernel(VyrGeoFactory* factory, VyrTopData* data,
                                                              VyrListPtrVyrBody* bodies, unsigned char option,
                                                              unsigned char secondOption) = 0;
  // Takes seven arguments, with around as a reference; the overload below takes eight, with around
  // as a pointer. Their number alone decides which one is called.
  virtual long VyrGMMorphantSelectFacesBasic(VyrBody* body, const VyrListPtrVyrFace& faces,
                                             VyrGMMorphantSelectFacePropagateMode mode, VyrListPtrVyrFace& selected,
                                             VyrListPtrVyrFace& around, unsigned char option,
                                             VyrSoftwareConfiguration* configuration) = 0;
  virtual long VyrGMMorphantSelectFacesBasic(VyrBody* body, const VyrListPtrVyrFace& faces,
                                             VyrGMMorphantSelectFacePropagateMode mode, VyrListPtrVyrFace& selected,
                                             VyrListPtrVyrFace* around, unsigned char option,
                                             VyrSoftwareConfiguration* configuration, unsigned char secondOption) = 0;
  // The configuration comes before the option here, the reverse of the two selections above, and
  // around moves to the end. A literal 0 fits both the pointer and the option, so a call copied
  // from above can compile with its arguments misplaced.
  virtual long VyrGMMorphantSelectFacesWithAnglePropagationBasic(VyrBody* body, const VyrListPtrVyrFace& faces,
                                                                 double angle, VyrListPtrVyrFace& selected,
                                                                 VyrSoftwareConfiguration* configuration,
                                                                 unsigned char option, VyrListPtrVyrFace* around) = 0;
  // Differs from the next overload only in the type of the last argument: a const list of cells
  // here, a writable list of faces there. A bare nullptr fits both equally and is ambiguous, so it
  // needs a cast to one of the two types.
  virtual VyrIPGMMorphantSelectFaceBasicOpe* VyrPGMCreateLiveSelectFaceBasicOpe(
      VyrTopData* data, VyrBody* body, const VyrListPtrVyrFace& faces, VyrGMMorphantSelectFacePropagateMode mode,
      const VyrListPtrVyrCell* barriers) = 0;
  virtual VyrIPGMMorphantSelectFaceBasicOpe* VyrPGMCreateLiveSelectFaceBasicOpe(
      VyrTopData* data, VyrBody* body, const VyrListPtrVyrFace& faces, VyrGMMorphantSelectFacePropagateMode mode,
      VyrListPtrVyrFace* selected) = 0;
  // Answers a plain short, so there is no interface to release.
  virtual short VyrTopOriShellVsVolume(VyrGeoFactory* factory, VyrShell* shell,
                                       VyrSoftwareConfiguration* configuration) = 0;
};
// Being inline, this is one object shared by all sources that include the header. The identifier
// is built from the text, so changing the text changes the identity under which the interface is
// asked for.
inline constexpr GUID IID_VyrIPGMVesnelGMOpeItfBldr("VyrIPGMVesnelGMOpeItfBldr");
