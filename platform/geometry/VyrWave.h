#pragma once

// Least and greatest value of a cos t + b sin t between two angles.
void VyrGetWaveRange(double a, double b, double from, double to, double& least, double& greatest);

// Derivatives 0 to 4 of radius * cos(length / radius) and radius * sin(length / radius) in the length.
void VyrEvalTurn(double length, double radius, double cosine[5], double sine[5]);

// Cuts a wanted range of an angle, which contains the present one, to one turn; both sides then lose in proportion.
void VyrCutToTurn(double low, double high, double turn, double& wantedLow, double& wantedHigh);
