// Lets one process at a time own a data folder.
#pragma once

extern "C" {

// True when this process holds the folder from now until it ends, or when there is nothing to hold. False while another
// process holds it. A restarted game waits here for the process that PORT_RESET_PARENT names.
bool PortFolderClaim_Take(const char* folder);

// False while any process, this one included, holds the folder.
bool PortFolderClaim_IsFree(const char* folder);
}
