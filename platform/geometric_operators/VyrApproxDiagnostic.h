#pragma once

// State of the approximation of a distance law: 0 none, an odd value chooses another error message.
enum VyrApproxDiagnostic : int { VyrApproxNone = 0 };
