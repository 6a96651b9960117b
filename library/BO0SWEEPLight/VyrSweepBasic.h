#pragma once
#include <memory>
#include <source_location>
#include <unordered_map>
#include <vector>

#include "VyrMathAxis.h"
#include "VyrSweepBRep.h"
#include "VyrSweepGeo2Def.h"
#include "VyrSweepJournal.h"
#include "VyrSweepSpec.h"
#include "VyrTopOperator.h"

enum VyrSweepBasicInternalType : int {
  VyrSweepInternalAlongBody = 0,
  VyrSweepInternalPrism = 1,
  VyrSweepInternalRevolution = 2
};
enum VyrSweepType : int { VyrSweepNone = 0, VyrSweepPrism = 1, VyrSweepRevolution = 2, VyrSweepAlongBody = 4 };

// Sweeps a body along a path of edges, the center. Each vertex, edge and face of the result is the product of a center
// cell and a profile cell, and the journal names the two. Vertices sweep wires, edges shells, and faces the closed
// shells around the matter that they pass through. A derived class gives the center, which may have corners, and the
// way in which the profile moves; it may take any step of the run in its own way.
class VyrSweepBasic : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrSweepBasic, VyrTopOperator)
  VyrSweepBasic(VyrGeoFactory* factory, VyrTopData* data, VyrBody* profile, VyrBody* center,
                VyrSweepBasicInternalType type);
  VyrSweepBasic(VyrGeoFactory* factory, VyrBody* profile, VyrBody* center, VyrKroJournalList* journal,
                VyrSweepBasicInternalType type);
  ~VyrSweepBasic() override;

  // ---- Settings
  // Run does nothing without it. The images of profile faces at the start (1), at the end (2) or at both ends (3) of
  // the path are left out.
  void SetSurfacicResult(int mode);
  // Tries all pairs before the first error is thrown, so that all faulty ones are known.
  void SetLoopOnC0Error() { triesAll_ = true; }
  // The faces of that body lie on surfaces which the result may share.
  void SetBooleanForSurface(VyrBody* body);
  void SetJournal(VyrKroJournalList* journal);
  void SetInternalSweepType(VyrSweepBasicInternalType type) { type_ = type; }

  // ---- Run and result
  // Answers 0. After an error nothing is left in the factory.
  int Run() override;
  using VyrTopOperator::GetResult;
  // Throws an input error when there is none.
  VyrBody* GetResult() override;

  VyrSweepType GetSweepType() const;
  // Of a revolution.
  const VyrMathAxis& GetAxis() const;
  // The bodies that are swept: those given, or what was made of them.
  VyrBody* GetCenter() const { return center_; }
  VyrBody* GetProfile() const { return profile_; }
  // For sweeps that derive from this one; null below its level.
  VyrKroJournalList* GetExtrusionJournal() const;
  // The pairs whose geometry could not be made in the last run, and the first one of them.
  void GetAllExtrudedCellsInError(VyrListPtrVyrCell& centers, VyrListPtrVyrCell& profiles) const;
  void GetExtrudedCellsInError(VyrCell*& center, VyrCell*& profile) const;

  // ---- Pairs, during a run. Cells that belong to none throw an internal error.
  VyrSweepSpecCell* GetCenter(const VyrCell* cell) const;
  VyrSweepSpecCell* GetProfile(const VyrCell* cell) const;
  VyrSweepBRepCell* GetBrepCell(VyrSweepSpecCell* center, VyrSweepSpecCell* profile) const;
  VyrSweepBRepCell* GetBrepCell(const VyrCell* resultCell) const;

  bool IsVertexOnRevolAxis(const VyrVertex* vertex) const;
  static bool IsVertexOnRevolAxis(const VyrVertex* vertex, const VyrMathAxis& axis, double tolerance);

protected:
  // Cells that make up a part of the result, with their senses in it.
  struct Uses {
    VyrListPtrVyrCell cells;
    VyrRawCollint senses;
    void Add(VyrCell* cell, int sense) {
      cells.Append(cell);
      senses.Append(sense);
    }
  };

  void RequireDefinitionOfInputAndOutputObjects() override;
  void AppendStoredResults(VyrListPtrVyrBody& results) const override { results.Append(result_); }

  // ---- Steps of the run
  // Reports faces, free edges, and the free ends of what points have swept. Extended reports also tell of all edges
  // that one domain sweeps along a closed center, and leave out the profile behind caps.
  virtual void Report(unsigned char isExtended, short limitMode);
  // What a run needs only for itself: Clear2 drops the pairs, Clear all the rest.
  virtual void Clear();
  virtual void Clear2();
  // Makes the center; the run ends without a result when there is none.
  virtual VyrBody* SweepCnt(VyrGeoFactory* factory) = 0;
  // What is swept; throws when there is nothing. The body stays the derived class's.
  virtual VyrBody* SweepProf(VyrGeoFactory* factory);
  // For SweepProf: a copy of the profile at another place. The caller is told of his own cells all the same.
  VyrBody* MoveProfile(const VyrMathTransformation& motion);
  // Where an edge of the profile has to be in pieces, in ascending order: one that closes on one vertex would sweep a
  // face that closes on itself.
  virtual std::vector<VyrCrvParam> FindCuts(const VyrEdge& edge) const;
  // Pairs of edges of the profile that have to be one.
  virtual std::vector<std::pair<VyrEdge*, VyrEdge*>> FindDoubles() const { return {}; }
  // Before any geometry is made.
  virtual void SetCenter() {}
  // Collects the skin of the matter that a shell passes through; the senses turn the oriented normals into the matter.
  virtual void TopoMerge(const VyrDomain& center, const VyrDomain& profile, Uses& skin);
  // Throws when the profile cannot be swept.
  virtual void MakeSelfSafe() {}
  // The result has all its cells, but no geometry yet.
  virtual void FixDegenerateCells() {}
  // Such a domain goes into the result as it is.
  virtual bool IsDegenerate(const VyrDomain*) const { return false; }
  // Such a profile cell stands still: it sweeps nothing and has one image.
  virtual bool IsDegenerate(const VyrCell*) const { return false; }
  // The cells have their geometry, but the result is not reported yet.
  virtual void PostGeoExtrude() {}
  // At a corner of the center the images of the profile get their geometry after all others.
  virtual bool IsCenterVertexC1(const VyrVertex*) const { return true; }
  virtual void GetCenterEdgeLimits(const VyrEdge* edge, VyrCrvLimits& limits) const;
  // Makes the geometry of one pair.
  virtual void GeoExtrude(VyrSweepBRepCell* pair);
  // Makes that of all pairs.
  virtual void GeoExtrude();
  // Gives it to the pair's cell, unless that has one already.
  virtual void GeoExtrudeLate(VyrSweepBRepCell* pair);

  // One wire along a curve, cut at the given places. Its cells are reported as made from nothing: edges with the number
  // 0, the ends with 1 and 2, the vertices of a closed one with 1.
  VyrBody* MakeCenter(VyrCurve* path, const std::vector<VyrCrvParam>& places, bool isClosed);
  // For a sweep in several sections, from SweepCnt, which then answers the center of any one: the profile moves along
  // each center by itself, and the result holds what all of them give. Where sections follow each other, the images of
  // profile faces at both ends can be left out. The centers go with the run.
  void AddSection(VyrBody* center, bool leavesCapsOut = false);
  // From SweepCnt: at that vertex of the center the profile stands where it is, and its own cells bound the result.
  // Throws where they cannot: their curves take one more each, those of a frozen profile only from end to end.
  void SetReusedCenterCell(const VyrCell* vertex) { reused_ = vertex; }
  // What a derived class makes of the profile before the sweep is reported there, apart from the caller's journal; null
  // below its level.
  VyrSweepJournal* GetPreparationJournal() const { return preparationJournal_.get(); }
  // Takes the reports of the result in the place of the caller's journal; null for that one.
  void SetCurrentJournal(VyrSweepJournal* journal) { currentJournal_ = journal; }
  // The cell that gives the image of a degenerate one; null for a cell that moves.
  VyrCell* FindStanding(VyrCell* profile) const;
  [[noreturn]] static void ThrowIntBadGeometry(std::source_location place = std::source_location::current());
  void SetAxis(const VyrMathAxis& axis) { axis_ = axis; }
  // The body of the present section, which gets the new cells.
  VyrBody* GetWorkingBody() const { return sections_.empty() ? result_ : GetSection().target; }

  std::unique_ptr<VyrSweepGeo2Def> definition_;
  VyrBody* center_;
  // Degenerate cells at one place, each with the one whose image serves them all.
  std::unordered_map<const VyrCell*, VyrCell*> twins_;

private:
  struct Section {
    VyrBody *center, *target;
    bool leavesCapsOut;
    std::unique_ptr<VyrSweepSpec> centerSpec;
    std::unique_ptr<VyrSweepBRep> grids[2][3];  // by the dimensions of center and profile cells
  };

  const Section& GetSection() const { return sections_[section_]; }
  // Null when there is no run.
  VyrSweepBRep* GetGrid(int center, int profile) const {
    return sections_.empty() ? nullptr : GetSection().grids[center][profile].get();
  }
  template <typename Action>
  void ForSections(const Action& act);
  VyrListPtrVyrGeometry GetInputs() const;  // the profile first
  void RefuseRemovedInputs() const;
  void Sweep();
  void ReuseProfile();
  void PrepareEdges();
  // The caller's cell behind one of the profile's.
  VyrCell* GetGiven(VyrCell* profile) const;
  VyrCell* GetImage(const VyrCell* center, const VyrCell* profile) const;

  // Topology
  void TopoExtrude();
  void TopoExtrude(const VyrDomain& center, VyrDomain& profile);
  void AddStandingPoint(VyrDomain& point);
  void RequireOneSide(const VyrDomain& center, const VyrDomain& shell) const;
  void AddLateralFaces(const VyrDomain& center, const VyrFace& face, Uses& uses);
  void AddCaps(const VyrEdge& center, const VyrDomain& profile, Uses& uses);
  void AddDomains(const Uses& uses);
  VyrCell* TopoExtrude(VyrCell* center, VyrCell* profile);
  void BoundEdge(VyrCell& edge, VyrCell* center, VyrCell* profile);
  void BoundLateralFace(VyrCell& face, VyrEdge& center, VyrEdge& profile);
  void BoundCap(VyrCell& cap, VyrCell* center, const VyrFace& profile);
  bool IsLeftOut(const VyrCell* centerVertex) const;
  short GetOrientation(const VyrEdge& center, const VyrFace& profile) const;
  void CloseLoops() const;

  // Geometry
  bool IsAtCorner(const VyrSweepBRepCell& pair) const;
  template <typename Step>
  void ForPairs(VyrSweepBRep& grid, const Step& step);
  void BindEdge(const VyrSweepBRepCell& pair) const;
  void RequireNoFolds() const;

  // Result
  void CleanFatEdges();

  VyrSweepBasicInternalType type_;
  VyrMathAxis axis_;
  std::unique_ptr<VyrSweepJournal> journal_, preparationJournal_, extrusionJournal_;
  VyrBody *givenProfile_, *givenCenter_, *profile_, *movedProfile_ = nullptr, *splitProfile_ = nullptr;
  std::unordered_map<const VyrCell*, VyrCell*> given_;  // by the cells of a copied profile
  std::unique_ptr<VyrSweepSpec> profileSpec_;
  std::vector<Section> sections_;
  std::size_t section_ = 0;
  const VyrCell* reused_ = nullptr;
  VyrSweepJournal* currentJournal_ = nullptr;
  VyrBody* result_ = nullptr;
  bool hasFailed_ = true;
  bool isRequested_ = false, triesAll_ = false;
  int capsLeftOut_ = 0;
  VyrListPtrVyrSurface existingSurfaces_;
  std::vector<std::pair<VyrRef<VyrCell>, VyrRef<VyrCell>>> failedPairs_;
};
