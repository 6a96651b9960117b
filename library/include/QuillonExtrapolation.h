#pragma once
// For hosts: wires carried on, in space or over a shell.
#include "QuillonModel.h"
#include "VyrExtrapDirOnShell.h"
#include "VyrExtrapolOpWireOnShell.h"
#include "VyrExtrapolWireToShellBoundary.h"
#include "VyrTopExtrapolWireOnShell.h"
#include "VyrWireExtrapolationOpImpl.h"
