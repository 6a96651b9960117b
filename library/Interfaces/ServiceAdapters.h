#pragma once
#include "OperatorAdapters.h"
#include "ServiceInterfaces.h"
#include "VyrExtractCellsOpe.h"
#include "VyrExtrapolOpWireOnShell.h"
#include "VyrLayDownOperator.h"
#include "VyrSelectEdgeOpe.h"
#include "VyrSplitBySurfaceOperator.h"
#include "VyrTopBoundaryHomogenize.h"
#include "VyrTopCoincidentEdgesFinder.h"
#include "VyrTopCurveChecker.h"
#include "VyrTopHealOperator.h"
#include "VyrTopProjection.h"

// Adapters of the interfaces of lay-down, projection, extrapolation, checks, healing and selection.

template <class Interface, class Implementation>
using VyrIKroLayDownOperatorForwards = VyrIKroTopOperatorForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIKroLayDownOperator, VyrLayDownOperator);

template <class Interface, class Implementation>
class VyrIPGMExtractCellsOpeForwards : public VyrIPGMPersistentOperatorForwards<Interface, Implementation> {
public:
  using VyrIPGMPersistentOperatorForwards<Interface, Implementation>::VyrIPGMPersistentOperatorForwards;
  void SetDomainsOrientationPriority(const VyrListPtrVyrDomain& domains) override
      VYR_FORWARD_TO(VyrExtractCellsOpe, SetDomainsOrientationPriority(domains));
  void SetComplementaryMode(bool on) override VYR_FORWARD_TO(VyrExtractCellsOpe, SetComplementaryMode(on));
  int GetInvertedCells(VyrListPtrVyrCell& cells) const override
      VYR_FORWARD_TO(VyrExtractCellsOpe, GetInvertedCells(cells));
};
VYR_ITF_ADAPTER(VyrIPGMExtractCellsOpe, VyrExtractCellsOpe);

template <class Interface, class Implementation>
class VyrIPGMExtrapolOpWireOnShellForwards
    : public VyrItfShortFreezeForwards<VyrIPGMTopOperatorForwards<Interface, Implementation>,
                                       VyrExtrapolOpWireOnShell> {
public:
  using VyrItfShortFreezeForwards<VyrIPGMTopOperatorForwards<Interface, Implementation>,
                                  VyrExtrapolOpWireOnShell>::VyrItfShortFreezeForwards;
  void Append(VyrVertex* vertex, double length) override
      VYR_FORWARD_TO(VyrExtrapolOpWireOnShell, Append(vertex, length));
  void SetJournalFromEdges() override VYR_FORWARD_TO(VyrExtrapolOpWireOnShell, SetJournalFromEdges());
  void SetNoSelfIntersectionCheck() override VYR_FORWARD_TO(VyrExtrapolOpWireOnShell, SetNoSelfIntersectionCheck());
  void SetUseExistingGeometry(short on) override VYR_FORWARD_TO(VyrExtrapolOpWireOnShell, SetUseExistingGeometry(on));
};
VYR_ITF_ADAPTER(VyrIPGMExtrapolOpWireOnShell, VyrExtrapolOpWireOnShell);

template <class Interface, class Implementation>
class VyrIPGMLayDownOperatorForwards : public VyrIPGMTopOperatorForwards<Interface, Implementation> {
public:
  using VyrIPGMTopOperatorForwards<Interface, Implementation>::VyrIPGMTopOperatorForwards;
  void SetJournalType(int type) override VYR_FORWARD_TO(VyrLayDownOperator, SetJournalType(type));
  VyrLayDownDiagnostic GetDiagnostic() override VYR_FORWARD_TO(VyrLayDownOperator, GetDiagnostic());
  VyrLayDownAnalysis GetAnalysis() override VYR_FORWARD_TO(VyrLayDownOperator, GetAnalysis());
  void SetTolerance(double tolerance) override VYR_FORWARD_TO(VyrLayDownOperator, SetTolerance(tolerance));
  double GetTolerance() const override VYR_FORWARD_TO(VyrLayDownOperator, GetTolerance());
  void SetSimplificationMode(unsigned char on) override VYR_FORWARD_TO(VyrLayDownOperator, SetSimplificationMode(on));
  unsigned char GetSimplificationMode() const override VYR_FORWARD_TO(VyrLayDownOperator, GetSimplificationMode());
  void SetRemoveArtefacts(int mode) override VYR_FORWARD_TO(VyrLayDownOperator, SetRemoveArtefacts(mode));
  void SetCheckReport(int on) override VYR_FORWARD_TO(VyrLayDownOperator, SetCheckReport(on));
  int GetCheckReport() override VYR_FORWARD_TO(VyrLayDownOperator, GetCheckReport());
  void SetSuppressFlattenDomainMode(unsigned char on) override
      VYR_FORWARD_TO(VyrLayDownOperator, SetSuppressFlattenDomainMode(on));
  unsigned char GetSuppressFlattenDomainMode() override
      VYR_FORWARD_TO(VyrLayDownOperator, GetSuppressFlattenDomainMode());
  void ActivateOldJournal() override VYR_FORWARD_TO(VyrLayDownOperator, ActivateOldJournal());
};
VYR_ITF_ADAPTER(VyrIPGMLayDownOperator, VyrLayDownOperator);

template <class Interface, class Implementation>
class VyrIPGMSelectEdgeOpeForwards : public VyrIPGMAdvancedOperatorForwards<Interface, Implementation> {
public:
  using VyrIPGMAdvancedOperatorForwards<Interface, Implementation>::VyrIPGMAdvancedOperatorForwards;
  void SetGuideEdges(const VyrListPtrVyrEdge& edges) override VYR_FORWARD_TO(VyrSelectEdgeOpe, SetGuideEdges(edges));
  void SetStoppingEdges(const VyrListPtrVyrEdge& edges) override
      VYR_FORWARD_TO(VyrSelectEdgeOpe, SetStoppingEdges(edges));
  void SetTangencyMaxAngle(double angle) override VYR_FORWARD_TO(VyrSelectEdgeOpe, SetTangencyMaxAngle(angle));
  VyrCellHashTable* GetSelectedResult() override VYR_FORWARD_TO(VyrSelectEdgeOpe, GetSelectedResult());
  void GetSelectedResult(VyrCellHashTable& cellHashTable) const override
      VYR_FORWARD_TO(VyrSelectEdgeOpe, GetSelectedResult(cellHashTable));
  void GetSelectedResult(VyrListPtrVyrEdge& edges) const override
      VYR_FORWARD_TO(VyrSelectEdgeOpe, GetSelectedResult(edges));
};
VYR_ITF_ADAPTER(VyrIPGMSelectEdgeOpe, VyrSelectEdgeOpe);

template <class Interface, class Implementation>
using VyrIPGMSplitBySurfaceOperatorForwards = VyrIPGMTopOperatorForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIPGMSplitBySurfaceOperator, VyrSplitBySurfaceOperator);

template <class Interface, class Implementation>
using VyrIPGMTopBoundaryHomogenizeForwards = VyrIPGMTopMultiResultForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIPGMTopBoundaryHomogenize, VyrTopBoundaryHomogenize);

template <class Interface, class Implementation>
class VyrIPGMTopCoincidentEdgesFinderForwards : public VyrIPGMTopMultiResultForwards<Interface, Implementation> {
public:
  using VyrIPGMTopMultiResultForwards<Interface, Implementation>::VyrIPGMTopMultiResultForwards;
  void GetCoincidentEdges(VyrListPtrVyrCEFCoincidentEdges& records) override
      VYR_FORWARD_TO(VyrTopCoincidentEdgesFinder, GetCoincidentEdges(records));
  void SetTolerance(double tolerance) override VYR_FORWARD_TO(VyrTopCoincidentEdgesFinder, SetTolerance(tolerance));
  void SetParentProgressBar(VyrKroProgressBar* bar, double start, double end) override
      VYR_FORWARD_TO(VyrTopCoincidentEdgesFinder, SetParentProgressBar(bar, start, end));
};
VYR_ITF_ADAPTER(VyrIPGMTopCoincidentEdgesFinder, VyrTopCoincidentEdgesFinder);

template <class Interface, class Implementation>
using VyrIPGMTopCurveCheckerForwards = VyrIPGMTopOperatorForwards<Interface, Implementation>;
VYR_ITF_ADAPTER(VyrIPGMTopCurveChecker, VyrTopCurveChecker);

template <class Interface, class Implementation>
class VyrIPGMTopHealOperatorForwards : public VyrIPGMTopOperatorForwards<Interface, Implementation> {
public:
  using VyrIPGMTopOperatorForwards<Interface, Implementation>::VyrIPGMTopOperatorForwards;
  void AddScarEdge(VyrEdge* edge) override VYR_FORWARD_TO(VyrTopHealOperator, AddScarEdge(edge));
  void AddScarVertex(VyrVertex* vertex) override VYR_FORWARD_TO(VyrTopHealOperator, AddScarVertex(vertex));
  void AddFrozenEdge(VyrEdge* edge) override VYR_FORWARD_TO(VyrTopHealOperator, AddFrozenEdge(edge));
  void SetEdgeGapTriggerValue(double gap) override VYR_FORWARD_TO(VyrTopHealOperator, SetEdgeGapTriggerValue(gap));
  void SetVertexGapTriggerValue(double gap) override VYR_FORWARD_TO(VyrTopHealOperator, SetVertexGapTriggerValue(gap));
  void SetSurfaceExtrapolationLevel(short level) override
      VYR_FORWARD_TO(VyrTopHealOperator, SetSurfaceExtrapolationLevel(level));
};
VYR_ITF_ADAPTER(VyrIPGMTopHealOperator, VyrTopHealOperator);

template <class Interface, class Implementation>
class VyrIPGMTopProjectionForwards : public VyrIPGMTopOperatorForwards<Interface, Implementation> {
public:
  using VyrIPGMTopOperatorForwards<Interface, Implementation>::VyrIPGMTopOperatorForwards;
  void SetDomainToProject(VyrDomain* domain) override VYR_FORWARD_TO(VyrTopProjection, SetDomainToProject(domain));
  void SetDomainSupport(VyrDomain* domain) override VYR_FORWARD_TO(VyrTopProjection, SetDomainSupport(domain));
  void SetMaxDistance(double distance) override VYR_FORWARD_TO(VyrTopProjection, SetMaxDistance(distance));
  void SetBestSolWanted(int on) override VYR_FORWARD_TO(VyrTopProjection, SetBestSolWanted(on));
  double GetDistance(VyrDomain* domain) override VYR_FORWARD_TO(VyrTopProjection, GetDistance(domain));
  VyrBody* GetLine(VyrDomain* domain) override VYR_FORWARD_TO(VyrTopProjection, GetLine(domain));
  double GetMaxDistance() override VYR_FORWARD_TO(VyrTopProjection, GetMaxDistance());
};
VYR_ITF_ADAPTER(VyrIPGMTopProjection, VyrTopProjection);
