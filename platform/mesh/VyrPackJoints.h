#pragma once
#include <functional>
#include <vector>

// Lets doubtful packs of faces change sides, so that at each joint an even number of faces stays. A joint names the
// pack of each face there. Answers the joints that stay open all the same; nothing changes at them.
std::vector<int> VyrCloseJoints(const std::vector<std::vector<int>>& joints, const std::function<bool(int)>& stays,
                                const std::vector<bool>& isDoubtful, const std::function<void(int)>& change);
