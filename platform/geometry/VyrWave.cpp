/*
 * Helpers for circles and angles: extremes of a wave, derivatives along an arc, and cutting a
 * range to one turn.
 */
#include "VyrWave.h"

#include <algorithm>
#include <cmath>

#include "VyrMathConstants.h"

void VyrGetWaveRange(double a, double b, double from, double to, double& least, double& greatest) {
  const double start = a * std::cos(from) + b * std::sin(from), end = a * std::cos(to) + b * std::sin(to);
  const double crest = std::atan2(b, a), height = std::hypot(a, b);
  // Moves the angle by whole turns to its first place at or after from, then asks whether that is
  // still within the range.
  const auto passes = [&](double angle) { return angle + Vyr2PI * std::ceil((from - angle) / Vyr2PI) <= to; };
  least = passes(crest + VyrPI) ? -height : std::min(start, end);
  greatest = passes(crest) ? height : std::max(start, end);
}

void VyrEvalTurn(double length, double radius, double cosine[5], double sine[5]) {
  const double angle = length / radius, curvature = 1 / radius;
  cosine[0] = radius * std::cos(angle);
  sine[0] = radius * std::sin(angle);
  // Each derivative follows from the one before, as cosine derives to minus sine and sine to
  // cosine, each time divided by the radius.
  for (int k = 1; k < 5; ++k) {
    cosine[k] = -curvature * sine[k - 1];
    sine[k] = curvature * cosine[k - 1];
  }
}

void VyrCutToTurn(double low, double high, double turn, double& wantedLow, double& wantedHigh) {
  const double room = turn - (high - low), more = (low - wantedLow) + (wantedHigh - high);
  if (more < room) return;
  // Turn 6, present 0 to 4, wanted -6 to 6: room 2, more 8, share 0.25, which gives -1.5 to 4.5.
  const double share = more > 0 ? std::max(room, 0.0) / more : 0;
  wantedLow = low - (low - wantedLow) * share;
  wantedHigh = std::max(high, wantedLow + turn);
}
