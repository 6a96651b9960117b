#include "VyrLyingLinks.h"

VyrLyingLinks::VyrLyingLinks(VyrCell* owner) : owner_(owner) {}
VyrLyingLinks::~VyrLyingLinks() = default;
