#pragma once

// What IsLyingOn answers: how much of a body or a domain lies there. A single cell that does counts as a part.
enum VyrLyingOn : int { VyrLiesElsewhere = 0, VyrLiesPartly = 1, VyrLiesWholly = 2 };
