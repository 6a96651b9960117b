#pragma once
#include <utility>
#include <vector>

#include "VyrForward.h"

// Skins of solids that lie in each other as matter can't: a hollow outside its solid or in another hollow, a solid in
// the matter of another one. Each comes with the skin right around it, or with itself where there is none. The skins of
// the body must not cross; those that lie on one another all over are left out.
std::vector<std::pair<VyrShell*, VyrShell*>> VyrFindMisplacedSkins(VyrBody& body);
