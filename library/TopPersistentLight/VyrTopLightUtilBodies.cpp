#include "PrimitiveFactories.h"
#include "VyrAllDomainsOf.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrBoundedDomainIterator.h"
#include "VyrCellsOf.h"
#include "VyrCloneManager.h"
#include "VyrCrvLimits.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGMMorphantMathUtilities.h"
#include "VyrGMMorphantUtilities.h"
#include "VyrGeoFactory.h"
#include "VyrGetBoundingWires.h"
#include "VyrIsAtLevel.h"
#include "VyrLine.h"
#include "VyrLoop.h"
#include "VyrLump.h"
#include "VyrMathBox.h"
#include "VyrMathPlane.h"
#include "VyrPersistentRunner.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopLightUtil.h"
#include "VyrTopSkin.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrUnfinishedBody.h"
#include "VyrVolume.h"

// Bodies built from cells, geometry and other bodies.

namespace {

// Ties a body to persistent ones whose cells it shares.
VyrPersistentBody* Tie(VyrqmoPersistentContext& context, VyrBody* body, const VyrListPtrVyrPersistentBody& inputs,
                       VyrKroJournalList* journal = nullptr) {
  VyrRawCollint numbers;
  for (int i = 1; i <= inputs.Size(); ++i) numbers.Append(1);
  return context.GetPersistentCellInfra().CreatePersistentBodyFromJournal(body, inputs, numbers, journal, true, false,
                                                                          true);
}

// The plane leaves the factory again when no skin can be made of it.
VyrBody* MakePlaneSkin(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrPlane* plane,
                       const VyrSurLimits& limits) {
  VyrRunnerFrame frame(configuration);
  VyrBody* const skin = frame.Run([&] {
    VyrTopSkin* const op = frame.Own(VyrCreateTopSkin(factory, frame.GetData(), plane, &limits));
    op->Run();
    return op->GetResult();
  });
  if (!skin) factory->Remove(plane);
  return skin;
}

}  // namespace

int VyrTopLightUtil::AddToHashTable(const VyrListPtrVyrCell& cells, VyrCellHashTable& table) {
  const int before = table.Size();
  table.Insert(cells);
  return table.Size() - before;
}

VyrBody* VyrTopLightUtil::CallFastCreateBody(VyrGeoFactory* factory, VyrBody* body, const VyrCellHashTableKro& faces,
                                             unsigned char completes, unsigned char makesVolume,
                                             unsigned char complementary) {
  if (!factory || !body || !faces.Size()) return nullptr;
  VyrCellHashTable used(faces);
  if (complementary) {
    VyrListPtrVyrCell all;
    body->GetAllCells(all, 2);
    used.RemoveAll();
    used.Insert(all);
    used.Remove(faces);
  }
  std::vector<std::pair<VyrCell*, short>> sides;
  VyrBoundedDomainIterator uses(nullptr, body);
  for (VyrCell* const face : used) {
    uses.Reset(face);
    VyrListPtrVyrDomain shells;
    short orientation = 2;
    while (VyrDomain* const shell = uses.Next(&orientation)) {
      if (shells.AppendIfAbsent(shell)) sides.emplace_back(face, orientation);
    }
  }
  if (sides.empty()) return nullptr;
  VyrUnfinishedBody made(factory);
  VyrShell* const shell = made.Get()->CreateShell(1);
  for (const auto& [face, orientation] : sides) shell->AddCell(face, orientation);
  if (makesVolume) {
    VyrLump* const lump = made.Get()->CreateLump();
    VyrVolume* const volume = made.Get()->CreateVolume();
    volume->AddDomain(shell);
    lump->AddCell(volume);
    made.Get()->AddDomain(lump, 3);
  } else {
    made.Get()->AddDomain(shell, 3);
  }
  if (completes) made.Get()->Completed(1);
  return made.Keep();
}

VyrPersistentBody* VyrTopLightUtil::CallInvertShellOrientation(VyrPersistentBody* body,
                                                               VyrqmoPersistentContext& context) {
  VyrPersistentRunner runner(context, {body});
  runner.RequireFactory();
  runner.RequireBodies();
  VyrUnfinishedBody inverted(runner.GetFactory());
  const VyrTopData data(context.GetSoftwareConfiguration());
  VyrSmartBodyDuplicator(runner.GetFactory(), &data, runner.GetBody(1), inverted.Get()).Run();
  for (int i = 1; VyrDomain* const domain = inverted.Get()->GetDomain(i); ++i) domain->Reverse();
  inverted.Get()->Completed(1);
  return Tie(context, inverted.Keep(), {body});
}

VyrPersistentBody* VyrTopLightUtil::ComputeBoundingWires(VyrPersistentBody* skin, VyrqmoPersistentContext& context) {
  VyrRequire({skin});
  VyrPersistentRunner runner(context, {skin});
  VyrBody* const body = runner.GetBody(1);
  if (!body) return nullptr;
  // Of several domains the first one counts.
  VyrBody* wires = nullptr;
  VyrGetBoundingWires(runner.GetFactory(), runner.GetData(), body, wires);
  if (!wires) return nullptr;
  wires->Completed(1);
  VyrKroJournalList journal(context.GetSoftwareConfiguration());
  if (VyrIsAtLevel(context.GetSoftwareConfiguration(), VyrKroVersionLevel_GMMorphant_R217_02)) {
    VyrListPtrVyrCell faces;
    body->GetDomain(1)->GetAllCells(faces, 2);
    journal.ReportDeletion(faces);
  }
  return Tie(context, wires, {skin}, &journal);
}

VyrBody* VyrTopLightUtil::CreateBodyFromLine(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrLine* line) {
  if (!factory || !configuration || !line) return nullptr;
  VyrTopData data(configuration);
  VyrCurve* curve = line;
  VyrCrvLimits limits = line->GetLimits();
  short orientation = 1;
  return VyrCreateWire(factory, &data, 1, &curve, &limits, &orientation);
}

VyrBody* VyrTopLightUtil::CreateBodyFromMathPlane(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                  VyrMathPlane& plane) {
  VyrRequire({factory, configuration});
  VyrPlane* const surface = factory->CreatePlane(plane);
  VyrRequire({surface});
  return MakePlaneSkin(factory, configuration, surface, surface->GetMaxLimits());
}

VyrBody* VyrTopLightUtil::CreateBodyFromMathPlane(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                  VyrMathPlane& plane, VyrBody* covered, unsigned char enlarges) {
  VyrRequire({factory, configuration, covered});
  VyrMathBox box;
  covered->GetBoundingBox(box);
  VyrGMMorphantMathUtilities::AvoidFlatMathBox(box, factory);
  VyrMathPoint corners[2];
  VyrGMMorphantUtilities::GetPlaneLimits(factory, plane, box, corners[0], corners[1]);
  double low[2], high[2];
  plane.Project(corners[0], low[0], low[1]);
  plane.Project(corners[1], high[0], high[1]);
  if (enlarges) {
    for (const int k : {0, 1}) {
      low[k] -= std::abs(high[k] - low[k]);
      high[k] += std::abs(high[k] - low[k]);
    }
  }
  VyrPlane* const surface = factory->CreatePlane(plane);
  VyrRequire({surface});
  VyrSurLimits limits;
  limits.SetExtremities(low[0], low[1], high[0], high[1], surface);
  return MakePlaneSkin(factory, configuration, surface, limits);
}

VyrPersistentBody* VyrTopLightUtil::CreatePersistentBodyByMergingPersistentBodyList(
    const VyrListPtrVyrPersistentBody& bodies, VyrqmoPersistentContext& context, unsigned char merge,
    const VyrPGMDRepBehavior* behavior) {
  if (bodies.Size() < 2) return bodies[1];
  VyrBody* const merged = VyrGMMorphantUtilities::CreateNewBodyByMergingBodyList(
      VyrPersistentRunner(context, bodies).GetBodies(), context.GetSoftwareConfiguration(), merge, behavior);
  return merged ? Tie(context, merged, bodies) : nullptr;
}

VyrBody* VyrTopLightUtil::CreateShellsFromFaces(VyrqmoPersistentContext& context, VyrListPtrVyrCell& faces,
                                                VyrRawCollint& orientations, unsigned char) {
  VyrRequire({context.GetFactory(1), context.GetSoftwareConfiguration()});
  VyrBody* const body = CallTopToolsCreateDomains(context.GetFactory(1), context.GetSoftwareConfiguration(), faces,
                                                  orientations, 0, nullptr);
  if (body) body->Completed(1);
  return body;
}

void VyrTopLightUtil::GetBoundedDomains(VyrCell* cell, VyrBody* body, VyrListPtrVyrDomain& domains,
                                        VyrRawCollint* orientations) {
  if (!cell || !body) return;
  domains.RemoveAll();
  if (orientations) orientations->RemoveAll();
  const std::unique_ptr<VyrBoundedDomainIterator> step(cell->CreateBoundedDomainIterator(body));
  short orientation = 2;
  while (VyrDomain* const domain = step->Next(&orientation)) {
    domains.Append(domain);
    if (orientations) orientations->Append(orientation);
  }
}

VyrPersistentBody* VyrTopLightUtil::InvertFaceVsSurfaceOrientation(VyrPersistentBody* body,
                                                                   VyrqmoPersistentContext& context) {
  VyrPersistentRunner runner(context, {body});
  runner.RequireBodies();
  runner.RequireFactory();
  VyrUnfinishedBody turned(runner.GetFactory());
  for (VyrShell* const shell : VyrAllDomainsOf<VyrShell>(runner.GetBody(1))) turned.Get()->AddDomain(shell);
  VyrSmartBodyDuplicator copying(runner.GetFactory(), runner.GetData(), turned.Get(), turned.Get());
  copying.SetFullDuplication(1);
  copying.Run();
  for (VyrFace* const face : VyrCellsOf<VyrFace>(turned.Get())) {
    short orientation = 1;
    VyrSurface* const surface = face->GetSurface(&orientation);
    face->SetSurface(surface, static_cast<short>(-orientation));
    for (int i = 1; VyrLoop* const loop = face->GetDomain(i); ++i) loop->Reverse();
  }
  turned.Get()->Completed(1);
  return Tie(context, turned.Keep(), {body}, &runner.GetJournal());
}

void VyrTopLightUtil::SetOrientationToOrderedEdgeHT(const VyrCellHashTable& chain,
                                                    VyrHashTableWithIntAssoc& orientations) {
  orientations.RemoveAll();
  int orientation = 1;
  for (int i = 1; i <= chain.Size(); ++i) {
    VyrRequire({chain.Get(i)});
    auto* const edge = static_cast<const VyrEdge*>(chain.Get(i));
    if (auto* const next = static_cast<const VyrEdge*>(chain.Get(i + 1)); i == 1 && next) {
      if (next->GetStartVertex() == edge->GetStartVertex() || next->GetEndVertex() == edge->GetStartVertex()) {
        orientation = -1;
      }
    } else if (i > 1) {
      auto* const previous = static_cast<const VyrEdge*>(chain.Get(i - 1));
      const bool meets = orientation == 1 ? previous->GetEndVertex() == edge->GetEndVertex()
                                          : previous->GetStartVertex() == edge->GetStartVertex();
      if (meets) orientation = -orientation;
    }
    orientations.Insert(chain.Get(i), orientation);
  }
}
