#pragma once
#include "VyrTopOperator.h"

// Base of the polyhedral operators. Polyhedral bodies are ordinary bodies with a mark, so the exact engines do the
// work: exact inputs are prepared, the derived class works, planar cells merge when that is asked, and the result is
// marked and reported. Journal, maps and options name the caller's cells. Exact bodies whose cells come into a result
// take part as facets, which leave them by no more than the resolution, or than a two-thousandth of the least radius of
// balls and cylinders; round ones by up to four times that where they take over triangles of the other body.
// The makers below answer null for a missing input.
class VyrPolyTopOper : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrPolyTopOper, VyrTopOperator)
  ~VyrPolyTopOper() override;
  int RunOperator() override;

  // At first the resolution.
  void SetTolerance(double tolerance);
  double GetTolerance() const { return tolerance_; }
  // Polygons instead of triangles.
  void EnablePlanarModeling() { planarModeling_ = true; }
  // What goes on in one plane or on one line becomes one cell.
  static void MergeFlatCells(VyrBody* result, VyrTopData& data);
  // A cutting or projected wire that stops short goes straight on, face by face, to the border of the shell.
  void SetExtrapolationMode(int on) { extrapolation_ = on != 0; }
  // The result keeps its lying links to the inputs.
  void SetLyingOnMode(int on) { lyingOn_ = on != 0; }

  // Always so; another value throws.
  void SetConversionToExactResult(int off);
  void SetDuplication(int on);
  void SetDuplicationMode(int on);
  void SetOriginalOriMode(int on);
  void SetDistComputation(int on);

protected:
  // Bodies that only serve a run; they go on every way out.
  class TemporaryBodies {
  public:
    TemporaryBodies() = default;
    TemporaryBodies(const TemporaryBodies&) = delete;
    TemporaryBodies& operator=(const TemporaryBodies&) = delete;
    ~TemporaryBodies();
    void Add(VyrBody* body) { bodies_.Append(body); }

  private:
    VyrListPtrVyrBody bodies_;
  };

  VyrPolyTopOper(VyrGeoFactory* factory, VyrTopData* data, const VyrListPtrVyrBody& inputs);

  // The step that makes an operator: a new body from the prepared inputs, which it leaves as they are.
  virtual VyrBody* Work(const VyrListPtrVyrBody& inputs, VyrTopData& data) = 0;
  // Whether an exact input takes part as a polyhedral copy, since its cells come into the result.
  virtual bool NeedsPolyhedralCopy(int input) const;
  // So many inputs are cut, the first ones: the journal also tells what they lose.
  virtual int GetNbCutInputs() const { return 0; }
  // Whether neighbours that lie in one plane with faces of the other input may take part as one face.
  virtual bool MergesFlushFaces() const { return false; }
  // Cells of the inputs by which the caller chooses.
  virtual VyrListPtrVyrCell GetNamedCells() const { return {}; }
  const VyrListPtrVyrBody& GetInputs() const { return inputs_; }

  double tolerance_;
  bool planarModeling_ = false, extrapolation_ = false, lyingOn_ = false;

private:
  const VyrBody* FindPolyhedralPartner(int input) const;
  void Report(VyrBody* result, VyrKroJournalList& journal) const;

  VyrListPtrVyrBody inputs_;
};

// Two shells; a wire with a shell or a wire.
VyrPolyTopOper* VyrCreatePolyBodyIntersectTopOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* first,
                                                  VyrBody* second);
VyrPolyTopOper* VyrCreatePolyBodyIntersectWireTopOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wire,
                                                      VyrBody* other);
// Border of a domain from one of its border cells on; the mode is that of the exact boundary.
VyrPolyTopOper* VyrCreatePolyBoundaryTopOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body, VyrDomain* domain,
                                             VyrCell* from, int mode);
