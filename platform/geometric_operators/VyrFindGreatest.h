#pragma once
#include <functional>
#include <vector>

// The greatest value of a function that is smooth between the given places (rising, both ends among them), and where it
// stands. Every span is sampled, and what surrounds the greatest sample refined.
double VyrFindGreatest(const std::function<double(double)>& function, const std::vector<double>& places,
                       double* at = nullptr);
