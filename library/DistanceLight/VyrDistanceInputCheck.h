#pragma once

// Tells that the inputs of an operator have failed their check, and how to run it all the same. The answer is the
// diagnosis, or 0 when the run is forced.
int VyrReportFailedInputs(const char* operatorName, int diagnosis);
