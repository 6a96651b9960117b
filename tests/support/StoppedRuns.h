#pragma once
#include <functional>
#include <memory>

class VyrGeoFactory;
class VyrKroOperator;

// Runs an operator until it gets through. Before that the host stops it at each of its questions, once by the answer
// and once by an error of its own. Fails the test when something of a stopped run is left in the factory, or when it
// ends with another error. Answers how often it ran.
int RunWithStops(VyrGeoFactory* factory, const std::function<std::unique_ptr<VyrKroOperator>()>& make);
