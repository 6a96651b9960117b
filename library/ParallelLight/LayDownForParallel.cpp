/*
 * Lays a wire body on a shell, first exactly and then, for bodies of wires alone and a positive
 * tolerance, within that tolerance. Each try records in a journal of its own, and the journal of
 * the last try alone goes into the caller's, so a first try that is given up leaves no trace
 * there. The outcome travels in one small struct, which decides between handing the body over and
 * throwing. The other two entry points clean a shell body after such an operation, and merge
 * chosen edges of a wire on a duplicate that then replaces the wire.
 */
#include "LayDownForParallel.h"

#include <memory>
#include <vector>

#include "SaveForDebug.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCrvParam.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrHashTable.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrLayDownOperator.h"
#include "VyrScratch.h"
#include "VyrSimplifyOperator.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSubdBooleanCleaner.h"
#include "VyrTopData.h"
#include "VyrTopLayDownWiresOnShell.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrVertexPointsMinDistance.h"
#include "VyrWire.h"
#include "VyrWireIntersectionChecker.h"
#include "VyrWithReason.h"

namespace {

using Journal = VyrRef<VyrKroJournalList>;

// The diagnostic tells whether a try succeeded. The analysis starts at its success value and keeps
// it when no body is made, so it means nothing alone.
struct Laid {
  VyrBody* body = nullptr;
  VyrLayDownDiagnostic diagnostic = NoLayDown;
  VyrLayDownAnalysis analysis = AfterComputationResultIsLayDown;
};

// Null gives a null journal, so a caller without a journal gets operators that have none either.
Journal MakeJournalLike(const VyrKroJournalList* journal) {
  return Journal::Adopt(journal ? new VyrKroJournalList(journal->GetConfiguration()) : nullptr);
}

Laid LayDownExactly(VyrGeoFactory* factory, VyrTopData& data, VyrBody* wire, VyrBody* shell) {
  Laid laid;
  const std::unique_ptr<VyrLayDownOperator> op(VyrCreateTopLayDown(factory, &data, wire, shell));
  op->Run();
  laid.diagnostic = op->GetDiagnostic();
  laid.analysis = op->GetAnalysis();
  laid.body = op->GetResult();
  return laid;
}

// Ends match when they lie close to each other; endless wires have none to compare.
bool Matches(const VyrDomain* domain, const VyrDomain* image, double tolerance) {
  if (domain->GetDimension() != image->GetDimension()) return false;
  if (domain->GetDimension() == 0) return true;
  for (const int end : {0, 1}) {
    const auto getEnd = [end](const VyrDomain* wire) {
      // Vertices count from 0 to the number of cells: a wire of 3 edges starts at vertex 0 and
      // ends at vertex 3. Start is compared with start, so the direction of the image matters.
      return static_cast<const VyrWire*>(wire)->GetVertex(end == 0 ? 0 : wire->GetNbCells());
    };
    double distance = -1;
    int isSamePoint = 0;
    VyrVertexPointsMinDistance(getEnd(domain), getEnd(image), distance, isSamePoint);
    const bool isEndless = getEnd(domain)->IsInfinite() && getEnd(image)->IsInfinite();
    // The distance starts at -1, and one that is still negative counts as a miss. The bound is
    // strict: with a tolerance of 0.1, a distance of 0.05 passes and 0.1 fails.
    if (!isEndless && (distance < 0 || distance >= tolerance)) return false;
  }
  return true;
}

// Counts come first: 2 domains against 1 in the image are not enough, 1 against 2 are too much.
// With equal counts each image domain serves one domain at most, so an image domain left over
// means that some domain found no partner.
VyrLayDownAnalysis Compare(const VyrBody* wire, const VyrBody* image, double tolerance) {
  if (wire->GetNbDomains() > image->GetNbDomains()) return NotEnoughResultDomain;
  if (wire->GetNbDomains() < image->GetNbDomains()) return TooMuchResultDomain;
  std::vector<bool> isMatched(image->GetNbDomains(), false);
  for (VyrDomain* const domain : VyrDomainsOf(wire)) {
    for (int k = 1; k <= image->GetNbDomains(); ++k) {
      // Domains count from 1, the flags from 0.
      if (isMatched[k - 1] || !Matches(domain, image->GetDomain(k), tolerance)) continue;
      isMatched[k - 1] = true;
      break;
    }
  }
  const bool isWhole = std::find(isMatched.begin(), isMatched.end(), false) == isMatched.end();
  return isWhole ? AfterComputationResultIsLayDown : DifferentExtremity;
}

Laid LayDownWithin(VyrGeoFactory* factory, VyrTopData& data, VyrBody* wire, VyrBody* shell, double tolerance,
                   bool simplify) {
  Laid laid;
  const std::unique_ptr<VyrTopLayDownWiresOnShell> op(
      VyrCreateLayDownWiresOnShell(factory, &data, nullptr, wire, shell));
  op->SetTolerance(tolerance);
  op->SetSimplification(simplify);
  op->Run();
  laid.body = op->GetResult();
  // Without a domain in the result the diagnostic stays at NoLayDown, which the caller refuses.
  if (laid.body && laid.body->GetNbDomains()) {
    laid.analysis = Compare(wire, laid.body, tolerance);
    laid.diagnostic = laid.analysis == AfterComputationResultIsLayDown ? BodyHasBeenLaidDown : BodyPartiallyLaid;
  }
  BooleanCleanerForParallel(factory, &data, shell, op.get());
  BooleanCleanerForParallel(factory, &data, wire, op.get());
  return laid;
}

// The laid body must still exist here, since it is saved together with the inputs. Too many
// domains can come from a wire that crosses itself, which has its own error; the rest ends in the
// general one.
[[noreturn]] void Refuse(const VyrTopData& data, VyrBody* wire, VyrBody* shell, const Laid& laid) {
  if (laid.diagnostic == BodyPartiallyLaid && laid.analysis == TooMuchResultDomain) {
    if (VyrHasCrossing(wire, data.GetSoftwareConfiguration())) {
      throw VyrTopOpInError("TopOpInParallelSelfIntersectedWire_ERR_6304");
    }
    SaveForDebug("LayDownForParallel_ErreurPosage.NKro", {shell, wire, laid.body});
  }
  throw VyrWithReason(VyrTopOpInError(35, "TopOpInNotLyingOn"), "the wire does not lie on the shell: project it first");
}

// Origins outside the wire are left out. An edge that comes from faces alone belongs to those edges of the wire that
// bound them.
void SpeakOfWireOnly(VyrKroJournalList* journal, VyrBody* wire, VyrBody* result) {
  journal->Tass();
  // The entries move to a second journal, so that the caller's can be filled again while they are
  // read.
  const auto old = Journal::Adopt(new VyrKroJournalList(journal->GetConfiguration()));
  old->TakeEntries(*journal);
  const bool dropsUnknown = VyrIsAtLevel(journal->GetConfiguration(), VyrKroVersionLevel_Parallel_Journal_UnknownCells);
  const auto isIn = [](const VyrGeometry* object, const VyrTopology* body) {
    const auto* const cell = VyrAs<VyrCell>(object);
    return cell && cell->IsIn(body);
  };
  for (VyrKroJournal* entry = old->Next(nullptr); entry; entry = old->Next(entry)) {
    const VyrKroJournalItem* const item = entry->GetItem();
    if (!item) continue;
    VyrListPtrVyrGeometry firsts, lasts, own;
    item->GetFirstObjs(firsts);
    item->GetLastObjs(lasts);
    for (VyrGeometry* const first : firsts) {
      if (isIn(first, wire)) own.Append(first);
    }
    const VyrKroJournalInfo* const given = item->GetAssociatedInfo();
    // The old journal is let go at the end of this function, so what is reported anew gets its own
    // copy of the info.
    const auto copyInfo = [given] { return given ? new VyrKroJournalInfo(*given) : nullptr; };
    switch (item->GetType()) {
      case VyrKroJournal::Creation: {
        VyrGeometry* const created = item->GetConstructedObject();
        // At this level a creation is dropped when its object is not part of the result.
        if (dropsUnknown && !isIn(created, result)) break;
        if (!own.Size() && created && !isIn(created, wire) && created->GetDimension() == 1) {
          for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(wire)) {
            const auto holds = [&](VyrGeometry* first) {
              const auto* const cell = VyrAs<VyrCell>(first);
              return cell && edge->IsIn(cell);
            };
            // An edge created from faces F and G goes to those wire edges that lie in both. The
            // size test is needed because all_of holds for an empty list, which would make every
            // edge of the wire an origin.
            if (firsts.Size() && std::all_of(firsts.begin(), firsts.end(), holds)) own.Append(edge);
          }
        }
        journal->ReportCreation(own, created, copyInfo());
        break;
      }
      case VyrKroJournal::Modification:
      case VyrKroJournal::Subdivision:
      case VyrKroJournal::Absorption:
        journal->Report(item->GetType(), own, lasts, copyInfo());
        break;
      case VyrKroJournal::Deletion:
        journal->ReportDeletion(firsts, copyInfo());
        break;
      case VyrKroJournal::Keeping:
        journal->ReportKeeping(firsts[1]);
        break;
      default:
        break;
    }
  }
}

}  // namespace

// The result is null when an argument is missing or an error is thrown. Otherwise it may be the
// given wire itself, so compare the two before removing either.
void LayDownForParallel(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire, VyrBody* shell, VyrBody*& result,
                        double tolerance, unsigned char simplify) {
  result = nullptr;
  if (VyrIsMissing({factory, topData, wire, shell})) return;
  bool isPure = true;
  // A single domain that is not a wire rules out the second try, whose comparison casts domains to
  // wires.
  for (VyrDomain* const domain : VyrDomainsOf(wire)) isPure &= domain->GetDimension() == 1;

  Journal journal = MakeJournalLike(topData->GetJournal());
  VyrTopData data(topData->GetSoftwareConfiguration(), journal.get());
  Laid laid = LayDownExactly(factory, data, wire, shell);
  // The exact operator may return the input wire, which belongs to the caller and must not go with
  // the scratch.
  VyrScratch<VyrBody> made(factory, laid.body == wire ? nullptr : laid.body);
  // Only BodyIsLyingOn settles it here: a first try that ends in BodyHasBeenLaidDown is still done
  // again within the tolerance.
  if (isPure && tolerance > 0 && laid.diagnostic != BodyIsLyingOn) {
    journal = MakeJournalLike(topData->GetJournal());
    // The data still points to the journal of the first try, which has just been let go. It needs
    // the new one before the next operator runs.
    data.SetJournal(journal.get());
    laid = LayDownWithin(factory, data, wire, shell, tolerance, simplify != 0);
    made.Replace(laid.body == wire ? nullptr : laid.body);
  }
  const bool isLaid = laid.diagnostic == BodyIsLyingOn || laid.diagnostic == BodyHasBeenLaidDown;
  // The body is still held by the scratch while this throws, so it can be saved and then goes with
  // the scratch.
  if (!isLaid || !laid.body) Refuse(*topData, wire, shell, laid);
  if (topData->GetJournal()) {
    topData->GetJournal()->InsertJournal(journal.get());
    if (VyrIsAtLevel(topData->GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_WithoutLayDownReport)) {
      SpeakOfWireOnly(topData->GetJournal(), wire, laid.body);
    }
  }
  made.Keep();
  result = laid.body;
}

// A body that is null or empty, or whose first domain is not two-dimensional, is left as it is.
void BooleanCleanerForParallel(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body, VyrTopOperator* owner) {
  VyrDomain* const shell = body ? body->GetDomain(1) : nullptr;
  if (!shell || shell->GetDimension() != 2) return;
  VyrTopologicalOperator(factory, topData).RecalculateTouched(shell);
  VyrSubdBooleanCleaner({body}, owner);
}

// Reads one-based positions up to the first that is zero, negative or past the last edge. They
// should follow one another along the wire, since the vertex before each later edge is taken as a
// joint. Unless it returns early, the old wire is removed and the caller's pointer changes, so
// other pointers to it or its cells must not be used afterwards.
void ParallSimplif(VyrGeoFactory* factory, VyrTopData* topData, const int* positions, VyrBody*& wire) {
  if (VyrIsMissing({factory, topData, wire})) return;
  auto* const domain = static_cast<VyrWire*>(wire->GetDomain(1));
  if (!domain || domain->GetDimension() != 1) return;
  VyrListPtrVyrCell merged;
  for (; *positions > 0 && *positions <= domain->GetNbCells(); ++positions) {
    // Positions 2, 3 and 4 touch edges 2, 3 and 4 and the joints between them, vertices 2 and 3.
    if (merged.Size()) domain->GetVertex(*positions - 1)->Touch(wire);
    merged.Append(domain->GetCell(*positions));
    merged[merged.Size()]->Touch(wire);
  }

  const Journal journal = MakeJournalLike(topData->GetJournal());
  VyrTopData data(topData->GetSoftwareConfiguration(), journal.get());
  VyrScratch<VyrBody> simpler(factory, factory->CreateBody());
  const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(simpler.Get()->CreateSmartDuplicator(wire, &data));
  // The touches were set on the old wire, so the duplicator has to be told to carry them over
  // before it runs.
  duplicator->TransferTouch(1);
  duplicator->Run();
  VyrCellHashTable images;
  // The simplifier works on the duplicate and therefore needs the images of the edges, not the
  // edges themselves.
  for (VyrCell* const edge : merged) images.Insert(duplicator->GetImage(edge));
  VyrSimplifyOperator simplifier(factory, &data);
  simplifier.SetBody(simpler.Get(), simpler.Get()->GetDomain(1));
  simplifier.SimplifyCells(images);
  constexpr int kAlsoLines = 2;
  if (VyrIsAtLevel(topData->GetSoftwareConfiguration(), VyrKroVersionLevel_Linear_Simplification)) {
    simplifier.SetSpecialMode(kAlsoLines);
  }
  simplifier.Run();
  if (journal) topData->GetJournal()->InsertJournal(journal.get());
  // The old wire has to last until the duplicate is made and simplified; nothing may read it from
  // here on.
  factory->Remove(wire);
  wire = simpler.Keep();
}
