// What the command stream has come to, in lines of text. Drain the FIFO first.
#pragma once

#include <string>
#include <vector>

namespace duvire::gfx::detail {
struct RenderPass;
}

namespace testkit {

// "name: value" for all of the decoded state but the table entries that are as at the program's start. Enumerations
// are numbers, colours count to 255, and an address is an offset in main memory, "host" or "none".
std::vector<std::string> DescribeState();

// Returns the passes of the frame that is being recorded, the open one last.
std::vector<const duvire::gfx::detail::RenderPass*> RecordedPasses();
// Writes a line for each of these passes, and for each of their draws, clears and copies.
std::vector<std::string> DescribeFrame();

} // namespace testkit
