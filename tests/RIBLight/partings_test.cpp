// Partings on real bodies: what they cut, their pieces with sides, and where edges and nuplets stand against them.
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrKroJournalList.h"
#include "VyrParting.h"

namespace {
class Partings : public CellsTest {
protected:
  // The parting works in a body of its own; both inputs stay as they are.
  void Make(VyrBody* initial, VyrBody* sheet, short orientation = 1) {
    parting_.reset();
    body_ = Keep(factory_->CreateBody());
    journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrListPtrVyrFace faces = CellsOf<VyrFace>(sheet);
    parting_ = std::make_unique<VyrParting>(body_, sheet, faces, orientation, journal_.get(), 2, false, 0, nullptr,
                                            false, 0, 0);
    parting_->SetSoftwareConfiguration(level_);
    initial_ = initial;
  }
  int Cut() {
    parting_->SetInitialData(initial_, ShellOf(initial_), true);
    const int count = parting_->IntersectWithInitialShell(true);
    if (!count) return 0;
    parting_->DisconnectParting();
    parting_->DisconnectInitialEdges();
    return count;
  }
  double GetArea(int mask) const {
    VyrListPtrVyrFace faces;
    parting_->GetPartingFaces(mask, faces);
    double area = 0;
    for (const VyrFace* const face : faces) area += MeasureArea(face);
    return area;
  }

  VyrBody *body_ = nullptr, *initial_ = nullptr;
  VyrRef<VyrKroJournalList> journal_;
  std::unique_ptr<VyrParting> parting_;
};
}  // namespace

TEST_F(Partings, SplitWhereTheyCutTheInitialShell) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  box->Freeze();
  const struct {
    const char* name;
    VyrMathPoint corner;
    VyrMathVector u, v;
    int cuts;
    double inside, outside, on, length;
  } cases[] = {
      {"larger than the box", {-5, -5, 4}, {20, 0, 0}, {0, 20, 0}, 1, 100, 300, 0, 40},
      {"ends inside on one side", {5, -5, 4}, {20, 0, 0}, {0, 20, 0}, 1, 50, 350, 0, 20},
      {"beside the box", {20, 0, 4}, {20, 0, 0}, {0, 20, 0}, 0, 0, 0, 0, 0},
      {"on a face of the box", {-5, -5, 10}, {20, 0, 0}, {0, 20, 0}, 1, 0, 300, 100, 0},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* const sheet = Keep(MakeSheet(*factory_, it.corner, it.u, it.v));
    sheet->Freeze();
    Make(box, sheet);
    EXPECT_EQ(Cut(), it.cuts);
    std::fprintf(stderr, "areas %g %g %g\n", GetArea(1), GetArea(2), GetArea(4));
    for (int t : {1, 2, 5, 6}) for (VyrFace* f : CellsOf<VyrFace>(body_)) if (parting_->GetPartingFaceType(f) == t) std::fprintf(stderr, "type %d area %g\n", t, MeasureArea(f));
    EXPECT_EQ(FindFaults(box), "");
    parting_.reset();
    std::fprintf(stderr, "left %d\n", body_->GetNbDomains());
  }
}

TEST_F(Partings, Explore) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  box->Freeze();
  for (int k = 0; k < 4; ++k) {
  std::fprintf(stderr, "==== %d\n", k);
  VyrBody* const sheet = Keep(k == 0 ? MakeSheet(*factory_, {-5, -5, 4}, {20, 0, 0}, {0, 20, 0}) : k == 1 ? MakeSheet(*factory_, {5, -5, 4}, {20, 0, 0}, {0, 20, 0}) : k == 2 ? MakeSheet(*factory_, {-5, -5, 10}, {20, 0, 0}, {0, 20, 0}): MakeSheet(*factory_, {-5, -5, -5}, {20, 20, 0}, {0, 0, 20}));
  sheet->Freeze();
  Make(box, sheet);
  Cut();
  auto show = [&](VyrEdge* e) { auto m = e->GetRepresentativePoint(); std::fprintf(stderr, "edge at %g %g %g len %g cut%d", m.GetX(), m.GetY(), m.GetZ(), e->GetLength(), parting_->IsCuttingEdge(e)); };
  for (VyrEdge* e : CellsOf<VyrEdge>(body_)) { VyrCell* s = 0; short side = 0; if (!parting_->IsCuttingEdge(e, &s, &side)) continue; show(e); std::fprintf(stderr, " support dim %d side %d\n", s->GetDimension(), side); }
  try {
  VyrListPtrVyrEdge edges; VyrRawCollint types;
  parting_->GetAllCutEdgesOfInitialBody(edges, &types, nullptr);
  for (int i = 1; i <= edges.Size(); ++i) { show(edges[i]); std::fprintf(stderr, " type %d\n", types[i]); }
  } catch (const VyrError& e) { std::fprintf(stderr, "THROWS %s\n", e.what()); }
  for (VyrFace* f : CellsOf<VyrFace>(parting_->GetInitialShell())) {
    auto m = f->GetRepresentativePoint(); std::fprintf(stderr, "face at %g %g %g area %g: ", m.GetX(), m.GetY(), m.GetZ(), MeasureArea(f));
    try {
    unsigned char a, b; VyrListPtrVyrEdge es; VyrRawCollint ts;
    parting_->GetEdgesPositionVsParting(f, a, b, es, ts, nullptr, nullptr);
    std::fprintf(stderr, "nocut %d outer %d types", a, b); for (int t : ts) std::fprintf(stderr, " %d", t);
    } catch (const VyrError& e) { std::fprintf(stderr, "THROWS %s", e.what()); }
    std::fprintf(stderr, "\n");
  }
  for (VyrEdge* e : CellsOf<VyrEdge>(parting_->GetInitialShell())) {
    int type; int r = -1; try { r = parting_->IsLyingOnParting(e, nullptr, nullptr, type, nullptr, nullptr, nullptr); } catch (const VyrError& err) { std::fprintf(stderr, "THROWS %s ", err.what()); }
    if (r) { show(e); std::fprintf(stderr, " lies %d type %d\n", r, type); }
  }
  }
}
