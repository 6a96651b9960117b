#pragma once

// What is seen of a face along a direction: images of all that lies over it, of what goes on to other faces, or
// nothing.
enum class VyrSight { kWhole, kInPassing, kNone };
