#pragma once

// For classes without the prefix of the library. Hosts may have one of the same name, and each side keeps to its own:
// else the library would call the functions of the host's objects.
#define VYR_OWN_NAME [[gnu::visibility("protected")]]
