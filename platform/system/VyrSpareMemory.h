#pragma once

// Gives memory back to the system that the block pool keeps for the next large model. For the moment when a model is
// closed; what is in use decides how much stays at hand.
void VyrReturnSpareMemory();
