#pragma once
#include <memory>
#include <vector>

#include "VyrRibForward.h"

// The loop extensions of one operation, and the shell that collects their complementary faces. An extension lives as
// long as somebody uses it, and leaves a null entry; with the last faces the shell goes, too. Positions count from 1.
class LoopExtensionList {
public:
  LoopExtensionList(VyrRibRegisters& registers, VyrBody* body, VyrSoftwareConfiguration* configuration);
  LoopExtensionList(const LoopExtensionList&) = delete;
  LoopExtensionList& operator=(const LoopExtensionList&) = delete;
  ~LoopExtensionList();

  // Answers the position of the new one. Faces of the parting, which may be null, stay out of a shell made before.
  int Create(VyrFace* face, VyrLoop* loop, bool noMulti, VyrSurLimits& limits, const VyrParting* parting);
  int GetSize() const { return static_cast<int>(extensions_.size()); }
  VyrLoopExtension* Get(int i) const;
  // By complementary face, by initial face and loop, or by itself; 0 when absent.
  int Locate(const VyrFace* face, VyrLoopExtension*& found) const;
  int Locate(const VyrFace* face, const VyrLoop* loop) const;
  int Locate(const VyrLoopExtension* extension) const;
  // Gives one use back and answers how many are left; after the last one the pointer is null.
  int Release(VyrLoopExtension*& extension);
  // One use of each.
  void ReleaseAll();

  // ---- Shell of the complementary faces: made empty before them, or with them
  void CreateShell(const VyrParting* parting);
  void UpdateShell();
  void EmptyShell();
  void RemoveShell();
  // It went with the domains of the body.
  void ForgetShell() { shell_ = nullptr; }
  VyrShell* GetShell() const { return shell_; }
  // 1 when it was made before the extensions.
  int GetShellMode() const { return isShellFirst_ ? 1 : 0; }

private:
  int Release(std::unique_ptr<VyrLoopExtension>& extension);
  void AddToShell(const VyrLoopExtension& extension);

  VyrRibRegisters& registers_;
  VyrBody* body_;
  VyrSoftwareConfiguration* configuration_;
  std::vector<std::unique_ptr<VyrLoopExtension>> extensions_;
  VyrShell* shell_ = nullptr;
  bool isShellFirst_ = false;
};
