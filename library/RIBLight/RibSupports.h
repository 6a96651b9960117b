#pragma once
#include <vector>

#include "VyrRef.h"
#include "VyrRibForward.h"

// The shells and wires over which the ribs of one operation run, and how they may go on there. What other bodies hold,
// or what is to be touched, is copied into the body in which the ribs build their cells. Supports count from 1.
class RibSupports {
public:
  // Takes other supports in place of those before. Orientations and flags may be null; a flag of 0 leaves a domain
  // where it is.
  void Set(int count, const VyrListPtrVyrBody& bodies, const VyrListPtrVyrDomain& domains,
           const VyrRawCollint* orientations, const VyrRawCollint* flags);
  void CopyTouched(VyrBody& creationBody, VyrSoftwareConfiguration* configuration, const VyrListPtrVyrBody& bodies,
                   const VyrListPtrVyrDomain& domains, const VyrRawCollint* flags);

  int GetCount() const { return count_; }
  VyrBody* GetBody(int i) const;
  VyrDomain* GetDomain(int i, unsigned char* flag = nullptr) const;
  void SetDomain(int i, VyrDomain* domain);
  int GetOrientation(int i) const;
  // The lists themselves.
  VyrListPtrVyrBody& GetBodies() { return bodies_; }
  const VyrListPtrVyrBody& GetBodies() const { return bodies_; }
  VyrListPtrVyrDomain& GetDomains() { return domains_; }
  const VyrListPtrVyrDomain& GetDomains() const { return domains_; }
  VyrRawCollint& GetOrientations() { return orientations_; }

  // 2 until the first type is set.
  int GetPropagationType(int i) const;
  void SetPropagationType(int i, int type);
  void StopPropagation(int i) { withoutPropagation_.Append(i); }
  bool HasToPropagate(int i) const { return !withoutPropagation_.Locate(i); }
  int GetRelimMode(int i) const { return relimModes_[i]; }
  void SetRelimMode(int i, int mode);
  // Where the ribs may run besides the domain of the support.
  VyrDomain* GetAdditionalDomain(int i) const { return additionalDomains_[i]; }
  void SetAdditionalDomain(int i, VyrDomain* domain);

  // Between a domain of a support's own body and its copy; null for others.
  VyrDomain* GetCopy(const VyrDomain* original) const { return copies_[originals_.Locate(original)]; }
  VyrDomain* GetOriginal(const VyrDomain* copy) const { return originals_[copies_.Locate(copy)]; }

private:
  void CopyBody(VyrBody& body, VyrBody& creationBody, VyrSoftwareConfiguration* configuration,
                const VyrListPtrVyrBody& bodies, const VyrListPtrVyrDomain& domains);

  int count_ = 0;
  VyrListPtrVyrBody bodies_;
  VyrListPtrVyrDomain domains_;
  std::vector<VyrRef<VyrGeometry>> domainUses_;  // of the same domains
  VyrRawCollint orientations_;
  VyrRawCollint flags_;
  VyrRawCollint propagationTypes_;
  VyrRawCollint withoutPropagation_;
  VyrRawCollint relimModes_;
  VyrListPtrVyrDomain additionalDomains_;
  VyrListPtrVyrDomain originals_;
  VyrListPtrVyrDomain copies_;
};
