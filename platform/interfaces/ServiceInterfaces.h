/*
 * Gives callers abstract access to operators that lay down, project, extrapolate, check, heal,
 * extract and select, without the classes that do the work. The interfaces do not depend on each
 * other; what they share lies in the bases from OperatorInterfaces.h, and several add nothing to
 * their base but a type and an id. Inputs go in through setters or an Append or Add call for one
 * item at a time, and answers come back as return values or in collections that the caller
 * supplies.
 */
#pragma once
#include "OperatorInterfaces.h"

// Interfaces of lay-down, projection, extrapolation, checks, healing and selection. An operation does what the one of
// the same name does on the object behind it.

VYR_CLASS(VyrCEFCoincidentEdges);
// An enumeration declared with its underlying type is complete, so it can be returned by value
// here without its enumerators being known. The full definition must also name int, or the two
// declarations conflict.
enum VyrLayDownAnalysis : int;
enum VyrLayDownDiagnostic : int;

class VyrIKroLayDownOperator : public VyrIKroTopOperator {};
inline constexpr GUID IID_VyrIKroLayDownOperator("VyrIKroLayDownOperator");

class VyrIPGMExtractCellsOpe : public VyrIPGMPersistentOperator {
public:
  // The list is const, so a temporary can be passed; GetInvertedCells fills a list that the caller
  // must own as a variable.
  virtual void SetDomainsOrientationPriority(const VyrListPtrVyrDomain& domains) = 0;
  virtual void SetComplementaryMode(bool on) = 0;
  virtual int GetInvertedCells(VyrListPtrVyrCell& cells) const = 0;
};
inline constexpr GUID IID_VyrIPGMExtractCellsOpe("VyrIPGMExtractCellsOpe");

class VyrIPGMExtrapolOpWireOnShell : public VyrIPGMTopOperator {
public:
  // Takes one vertex with its own length, so two ends extended by 5 and 8 need two calls.
  virtual void Append(VyrVertex* vertex, double length) = 0;
  virtual void SetJournalFromEdges() = 0;
  virtual void SetNoSelfIntersectionCheck() = 0;
  virtual void SetUseExistingGeometry(short on) = 0;
};
inline constexpr GUID IID_VyrIPGMExtrapolOpWireOnShell("VyrIPGMExtrapolOpWireOnShell");

class VyrIPGMLayDownOperator : public VyrIPGMTopOperator {
public:
  virtual void SetJournalType(int type) = 0;
  virtual VyrLayDownDiagnostic GetDiagnostic() = 0;
  virtual VyrLayDownAnalysis GetAnalysis() = 0;
  virtual void SetTolerance(double tolerance) = 0;
  virtual double GetTolerance() const = 0;
  virtual void SetSimplificationMode(unsigned char on) = 0;
  virtual unsigned char GetSimplificationMode() const = 0;
  virtual void SetRemoveArtefacts(int mode) = 0;
  virtual void SetCheckReport(int on) = 0;
  virtual int GetCheckReport() = 0;
  virtual void SetSuppressFlattenDomainMode(unsigned char on) = 0;
  virtual unsigned char GetSuppressFlattenDomainMode() = 0;
  virtual void ActivateOldJournal() = 0;
};
inline constexpr GUID IID_VyrIPGMLayDownOperator("VyrIPGMLayDownOperator");

class VyrIPGMSelectEdgeOpe : public VyrIPGMAdvancedOperator {
public:
  virtual void SetGuideEdges(const VyrListPtrVyrEdge& edges) = 0;
  virtual void SetStoppingEdges(const VyrListPtrVyrEdge& edges) = 0;
  virtual void SetTangencyMaxAngle(double angle) = 0;
  // Chosen by having no argument; it answers a pointer to a table. The two overloads below fill a
  // collection of the caller's and are const, so they alone can be called through a pointer to
  // const.
  virtual VyrCellHashTable* GetSelectedResult() = 0;
  virtual void GetSelectedResult(VyrCellHashTable& cellHashTable) const = 0;
  virtual void GetSelectedResult(VyrListPtrVyrEdge& edges) const = 0;
};
inline constexpr GUID IID_VyrIPGMSelectEdgeOpe("VyrIPGMSelectEdgeOpe");

class VyrIPGMSplitBySurfaceOperator : public VyrIPGMTopOperator {};
inline constexpr GUID IID_VyrIPGMSplitBySurfaceOperator("VyrIPGMSplitBySurfaceOperator");

class VyrIPGMTopBoundaryHomogenize : public VyrIPGMTopMultiResult {};
inline constexpr GUID IID_VyrIPGMTopBoundaryHomogenize("VyrIPGMTopBoundaryHomogenize");

class VyrIPGMTopCoincidentEdgesFinder : public VyrIPGMTopMultiResult {
public:
  virtual void GetCoincidentEdges(VyrListPtrVyrCEFCoincidentEdges& records) = 0;
  virtual void SetTolerance(double tolerance) = 0;
  // Start and end bound the share of the parent bar given to this operator, both as doubles;
  // swapping them compiles without a word.
  virtual void SetParentProgressBar(VyrKroProgressBar* bar, double start, double end) = 0;
};
inline constexpr GUID IID_VyrIPGMTopCoincidentEdgesFinder("VyrIPGMTopCoincidentEdgesFinder");

class VyrIPGMTopCurveChecker : public VyrIPGMTopOperator {};
inline constexpr GUID IID_VyrIPGMTopCurveChecker("VyrIPGMTopCurveChecker");

class VyrIPGMTopHealOperator : public VyrIPGMTopOperator {
public:
  virtual void AddScarEdge(VyrEdge* edge) = 0;
  virtual void AddScarVertex(VyrVertex* vertex) = 0;
  virtual void AddFrozenEdge(VyrEdge* edge) = 0;
  virtual void SetEdgeGapTriggerValue(double gap) = 0;
  virtual void SetVertexGapTriggerValue(double gap) = 0;
  virtual void SetSurfaceExtrapolationLevel(short level) = 0;
};
inline constexpr GUID IID_VyrIPGMTopHealOperator("VyrIPGMTopHealOperator");

class VyrIPGMTopProjection : public VyrIPGMTopOperator {
public:
  virtual void SetDomainToProject(VyrDomain* domain) = 0;
  virtual void SetDomainSupport(VyrDomain* domain) = 0;
  virtual void SetMaxDistance(double distance) = 0;
  virtual void SetBestSolWanted(int on) = 0;
  // Distance and line are asked per domain, so the caller keeps the domains it wants to ask about.
  virtual double GetDistance(VyrDomain* domain) = 0;
  virtual VyrBody* GetLine(VyrDomain* domain) = 0;
  virtual double GetMaxDistance() = 0;
};
inline constexpr GUID IID_VyrIPGMTopProjection("VyrIPGMTopProjection");
