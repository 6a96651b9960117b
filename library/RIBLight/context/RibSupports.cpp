/*
 * Holds the supports of a rib as parallel lists counted from 1 and brings their domains into the
 * creation body. Set comes first: it stores the bodies and flags and empties the domain lists,
 * which CopyTouched then fills. CopyTouched marks the domains to bring over and has CopyBody
 * duplicate each marked body, after which the entries for that body point to the creation body and
 * to the images. Pairs of original and image are remembered across bodies, so a later copy can be
 * checked against an earlier one.
 */
#include "RibSupports.h"

#include <memory>

#include "RequirePosition.h"
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDomain.h"
#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopData.h"

namespace {
// Supports see the domain in the creation body; a face that could not stay itself was touched by the caller.
void RequireUntouchedFaces(const VyrSmartBodyDuplicator& duplicator, const VyrDomain& domain) {
  // Only cells of dimension 2 are tested. A face whose image is another cell stops the whole
  // operation with input error 14.
  for (int i = 1; i <= domain.GetNbCells(); ++i) {
    VyrCell* const cell = domain.GetCell(i);
    if (cell->GetDimension() != 2 || duplicator.GetImage(cell) == cell) continue;
    VyrKroOutput::GetOut() << "Fillet Severe Input Error: Cell " << cell->GetPersistentTag()
                           << " is touched. Check input body.\n";
    throw QuillonInputError(14);
  }
}
}  // namespace

void RibSupports::Set(int count, const VyrListPtrVyrBody& bodies, const VyrListPtrVyrDomain& domains,
                      const VyrRawCollint* orientations, const VyrRawCollint* flags) {
  count_ = count;
  bodies_ = bodies;
  orientations_ = orientations ? *orientations : VyrRawCollint();
  domains_.RemoveAll();
  domainUses_.clear();
  additionalDomains_ = {};
  additionalDomains_.Size(bodies_.Size());
  originals_.RemoveAll();
  copies_.RemoveAll();
  flags_.RemoveAll();
  // Only the low byte of a flag is kept, so 0x101 is stored as 1. Without flags, 1 stands for each
  // domain.
  for (int i = 1; i <= domains.Size(); ++i) flags_.Append(flags ? (*flags)[i] & 0xFF : 1);
  relimModes_.RemoveAll();
  for (int i = 1; i <= count; ++i) relimModes_.Append(1);
}

void RibSupports::CopyTouched(VyrBody& creationBody, VyrSoftwareConfiguration* configuration,
                              const VyrListPtrVyrBody& bodies, const VyrListPtrVyrDomain& domains,
                              const VyrRawCollint* flags) {
  VyrListPtrVyrBody touched;
  for (int i = 1; i <= domains.Size(); ++i) {
    VyrDomain* const domain = domains[i];
    // A domain is touched at its first occurrence only, and only with a body. One from another
    // body qualifies at once; one already in the creation body must not be touched yet and needs a
    // nonzero flag, if flags are given.
    if (domain && !domains_.Locate(domain) && bodies[i] &&
        (bodies[i] != &creationBody || (!domain->IsTouched() && (!flags || (*flags)[i])))) {
      domain->Touch(bodies[i]);
      touched.AppendIfAbsent(bodies[i]);
    }
    // Null and repeated domains are appended too, so that position i still matches bodies[i] and
    // flags_[i].
    domains_.Append(domain);
    domainUses_.emplace_back(domain);
  }
  for (VyrBody* const body : touched) CopyBody(*body, creationBody, configuration, bodies, domains);
}

void RibSupports::CopyBody(VyrBody& body, VyrBody& creationBody, VyrSoftwareConfiguration* configuration,
                           const VyrListPtrVyrBody& bodies, const VyrListPtrVyrDomain& domains) {
  VyrListPtrVyrDomain originals;
  // Listed before the run, so that domains the run may add to this body are not taken for
  // originals.
  for (int i = 1; i <= body.GetNbDomains(); ++i) originals.Append(body.GetDomain(i));
  VyrTopData data(configuration);
  const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(creationBody.CreateSmartDuplicator(&body, &data));
  if (VyrIsMissing({duplicator.get()})) return;
  duplicator->TransferTouch(1);
  duplicator->Run();

  for (VyrDomain* const original : originals) {
    // What an earlier support has brought into this body is its own image.
    if (copies_.Locate(original)) continue;
    VyrDomain* const image = duplicator->GetImage(original);
    const int position = originals_.Locate(original);
    // Both lookups must agree: either both give 0, which is a new pair, or both give the same
    // position. An original at 2 whose image is found at 3, or not at all, is an inconsistency.
    if (position != copies_.Locate(image)) throw QuillonInternalError(QuillonFault::Inconsistent);
    if (position) continue;
    originals_.Append(original);
    copies_.Append(image);
  }
  for (int i = 1; i <= bodies.Size(); ++i) {
    // The test reads the caller's list, while the line below writes the member list, so supports
    // that share a body are all redirected.
    if (bodies[i] != &body) continue;
    bodies_[i] = &creationBody;
    if (!domains[i]) continue;
    SetDomain(i, duplicator->GetImage(domains[i]));
    RequireUntouchedFaces(*duplicator, *domains[i]);
  }
}

VyrBody* RibSupports::GetBody(int i) const {
  RequirePosition(i, bodies_.Size());
  return bodies_[i];
}

VyrDomain* RibSupports::GetDomain(int i, unsigned char* flag) const {
  RequirePosition(i, domains_.Size());
  if (flag) *flag = static_cast<unsigned char>(flags_[i]);
  return domains_[i];
}

void RibSupports::SetDomain(int i, VyrDomain* domain) {
  // The upper bound is i itself, so a position past the end is accepted and the lists grow to
  // reach it.
  RequirePosition(i, i);
  if (domains_.Size() < i) domains_.Size(i);
  domainUses_.resize(domains_.Size());
  domains_[i] = domain;
  // domainUses_ counts from 0, unlike domains_, and both must change together.
  domainUses_[i - 1] = domain;
}

int RibSupports::GetOrientation(int i) const {
  RequirePosition(i, orientations_.Size());
  return orientations_[i];
}

int RibSupports::GetPropagationType(int i) const {
  // Until a type is set the list is empty, and 2 is the answer for any position.
  if (!propagationTypes_.Size()) return 2;
  RequirePosition(i, count_);
  return propagationTypes_[i];
}

void RibSupports::SetPropagationType(int i, int type) {
  RequirePosition(i, count_);
  while (propagationTypes_.Size() < count_) propagationTypes_.Append(2);
  // The list has been filled with 2 up to count_ by now, so the other supports keep the default.
  propagationTypes_[i] = type;
}

void RibSupports::SetRelimMode(int i, int mode) {
  if (i >= 1 && i <= relimModes_.Size()) relimModes_[i] = mode;
}

void RibSupports::SetAdditionalDomain(int i, VyrDomain* domain) {
  RequirePosition(i, additionalDomains_.Size());
  additionalDomains_[i] = domain;
}
