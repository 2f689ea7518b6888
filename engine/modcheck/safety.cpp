/*
 * Judges the names and first bytes of files and gives what speaks against them as text; an empty
 * string means that nothing was found. The functions share only constant lists and keep no state,
 * so they can be called in any order. For programs and archives, names are put in lower case and
 * cut to what a disk may make of them before they are looked up. `TraversalReason` looks at where
 * a path leads, `UnsafePathReason` at each of its parts.
 */
#include "engine/modcheck/safety.h"

#include "base/split.h"
#include "base/text.h"
#include "engine/modcheck/path_parts.h"

#include <algorithm>
#include <array>

namespace engine::modcheck {
namespace {

using namespace std::string_view_literals;

// In lower case and without the dot, because they are compared with what `Extension` gives for a
// lowered name.
constexpr std::string_view kProgramExtensions[] = {
    "exe", "dll", "so",  "dylib", "bat",  "cmd",    "ps1",         "psm1",      "vbs",  "vbe",     "js",
    "jse", "mjs", "jar", "sh",    "bash", "zsh",    "command",     "app",       "msi",  "msp",     "scr",
    "lnk", "com", "pif", "cpl",   "reg",  "hta",    "wsf",         "wsh",       "py",   "pyw",     "pl",
    "rb",  "php", "ocx", "sys",   "drv",  "gadget", "application", "appref-ms", "url",  "desktop", "webloc",
    "scf", "inf", "apk", "pkg",   "dmg",  "deb",    "rpm",         "elf",       "node", "cgi",     "appimage"};

constexpr std::string_view kArchiveExtensions[] = {"zip", "7z",  "rar", "tar", "gz",   "tgz", "bz2",  "tbz", "tbz2",
                                                   "xz",  "txz", "zst", "lz",  "lzma", "cab", "arj",  "ace", "lha",
                                                   "lzh", "z",   "iso", "img", "wim",  "vhd", "vhdx", "cpio"};

// With the dot, since they are matched as the end of a part, be it a folder or the file.
constexpr std::string_view kBundleEndings[] = {".app", ".framework", ".bundle",   ".kext", ".plugin",
                                               ".xpc", ".appex",     ".prefpane", ".saver"};

struct Start {
  std::string_view bytes;
  const char* reason;
};

// The `sv` counts the zero bytes in. As a plain C string "\0asm" would be empty, and every file
// starts with an empty string.
constexpr Start kMacAndWebPrograms[] = {
    {"\xCA\xFE\xBA\xBE"sv, "a Mac universal program or Java class"},
    {"\xFE\xED\xFA\xCE"sv, "a Mac program (Mach-O)"},
    {"\xFE\xED\xFA\xCF"sv, "a Mac program (Mach-O)"},
    {"\xCE\xFA\xED\xFE"sv, "a Mac program (Mach-O)"},
    {"\xCF\xFA\xED\xFE"sv, "a Mac program (Mach-O)"},
    {"\0asm"sv, "a WebAssembly program"},
    {"#!"sv, "a script that starts with #! (the system would run it)"},
    {"\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1"sv, "an Office / installer file (OLE) that can carry programs"},
    {"\x4C\0\0\0\x01\x14\x02\0"sv, "a Windows shortcut (.lnk)"}};

// In the xz entry \x37 is the digit 7; written as such, it would be read as part of the hex escape
// before it.
constexpr Start kArchives[] = {
    {"7z\xBC\xAF"sv, "a 7-Zip archive"}, {"PK\x03\x04"sv, "a zip archive"},        {"PK\x03\x06"sv, "a zip archive"},
    {"PK\x05\x04"sv, "a zip archive"},   {"PK\x05\x06"sv, "a zip archive"},        {"Rar!"sv, "a RAR archive"},
    {"\x1F\x8B"sv, "a gzip archive"},    {"\x28\xB5\x2F\xFD"sv, "a zstd archive"}, {"BZh"sv, "a bzip2 archive"},
    {"\xFD\x37zX"sv, "an xz archive"},   {"MSCF"sv, "a cabinet (.cab) archive"}};

bool Contains(const auto& list, std::string_view text) {
  return std::find(std::begin(list), std::end(list), text) != std::end(list);
}

std::string ReasonByStart(const auto& starts, std::string_view bytes) {
  const auto found = std::find_if(std::begin(starts), std::end(starts),
                                  [&](const Start& start) { return bytes.starts_with(start.bytes); });
  return found == std::end(starts) ? "" : found->reason;
}

// Gives the ending that the text has beyond a name of its own; empty when it has none of them.
std::string_view LongerEnding(const auto& endings, std::string_view text) {
  const auto found = std::find_if(std::begin(endings), std::end(endings), [&](std::string_view ending) {
    return text.size() > ending.size() && text.ends_with(ending);
  });
  return found == std::end(endings) ? std::string_view() : *found;
}

std::string DosProgramReason(base::ByteView start, std::string_view text) {
  constexpr std::size_t kHeader = 64;
  constexpr std::size_t kNewHeaderOffset = 60;
  constexpr std::size_t kStubSearched = 255;
  // The letters "MZ" could also begin a text, so a second sign is needed: the PE header or the
  // words of the stub. Below 64 bytes the header offset can't be read.
  if (text.size() < kHeader || !text.starts_with("MZ")) return "";
  const std::uint32_t new_header = base::LittleEndian(start).U32(kNewHeaderOffset);
  // The offset comes from the file. Without the test against the size, `substr` would throw for
  // one beyond the bytes given; the search in the stub still follows then.
  if (new_header >= kHeader && new_header < text.size() && text.substr(new_header).starts_with("PE\0\0"sv)) {
    return "a Windows program (PE)";
  }
  const std::string_view stub = text.substr(0, std::min(text.size() - 1, kStubSearched));
  return stub.find("This program") != std::string_view::npos ? "a DOS or Windows program" : "";
}

// Such names stand for a device in every folder, whatever follows the first dot.
bool IsWindowsDevice(std::string_view name) {
  constexpr std::string_view kDevices[] = {"con", "prn", "aux", "nul", "conin$", "conout$", "clock$"};
  const std::string stem = base::AsciiLower(name.substr(0, name.find('.')));
  if (Contains(kDevices, stem)) return true;
  // Takes com1 to com9 and lpt1 to lpt9; "com0" and "com10" are ordinary names here. The size is
  // tested first, so that `stem[3]` exists.
  return stem.size() == 4 && (stem.starts_with("com") || stem.starts_with("lpt")) && stem[3] >= '1' && stem[3] <= '9';
}

// Gives the name that a file may get on a disk: some programs unpack "run.exe;1" as "run.exe", and Windows opens
// "run.exe." as that.
std::string_view NameOnDisk(std::string_view name) {
  // For "run.exe;1" this finds the ";" at 7 and leaves "run.exe". A name of digits only gives npos
  // and stays whole.
  const std::size_t version = name.find_last_not_of("0123456789");
  if (version != std::string_view::npos && name[version] == ';') name = name.substr(0, version);
  // With nothing but dots and spaces the search gives npos, and npos + 1 is 0, so the name becomes
  // empty.
  return name.substr(0, name.find_last_not_of(" .") + 1);
}

std::string UnsafePartReason(std::string_view part) {
  constexpr std::size_t kLongestName = 255;
  if (part.empty()) return "an empty folder or file name";
  if (part.size() > kLongestName) return "a name longer than 255 bytes";
  for (const char c : part) {
    // Where `char` is signed, the bytes of UTF-8 letters are negative and would count as control
    // characters without the cast.
    const auto byte = static_cast<unsigned char>(c);
    if (byte < 0x20 || byte == 0x7F) return "a control character in a name";
    if ("<>:\"|?*"sv.find(c) != std::string_view::npos) {
      return std::string("the character '") + c + "', which Windows can't have in a name";
    }
  }
  if (part.ends_with('.') || part.ends_with(' ')) return "a name ending in a dot or space, which Windows changes";
  if (IsWindowsDevice(part)) return "a Windows device name (\"" + std::string(part) + "\")";
  return "";
}

} // namespace

std::vector<std::string_view> Split(std::string_view path) { return base::Split<std::string_view>(path, '/'); }

std::string_view Extension(std::string_view name) {
  // "a.tar.gz" gives "gz"; ".profile" and "name." give nothing.
  const std::size_t dot = name.rfind('.');
  return dot == std::string_view::npos || dot == 0 ? std::string_view() : name.substr(dot + 1);
}

std::string ExecutableNameReason(std::string_view path) {
  // Must live as long as `parts`, which point into it; the reasons are new strings and may outlive
  // both.
  const std::string lower = base::AsciiLower(path);
  const std::vector<std::string_view> parts = Split(lower);
  for (std::size_t i = 0; i < parts.size(); ++i) {
    const std::string_view part = NameOnDisk(parts[i]);
    const std::string_view bundle = LongerEnding(kBundleEndings, part);
    if (!bundle.empty()) return "part of a Mac application bundle (" + std::string(bundle) + ")";
    if (part == "macos" && i > 0 && parts[i - 1] == "contents") {
      return "part of a Mac application bundle (Contents/MacOS)";
    }
    // Folders are judged only as bundles, so one called "tools.py" passes; the rest is about the
    // file's own name.
    if (i + 1 < parts.size()) continue;
    const std::string_view extension = Extension(part);
    if (Contains(kProgramExtensions, extension)) return "a program or script type (." + std::string(extension) + ")";
    // "libx.so.1" has the extension "1", which the list doesn't hold.
    if (part.find(".so.") != std::string_view::npos) return "a Linux library (.so)";
  }
  return "";
}

std::string ExecutableContentReason(base::ByteView start) {
  const std::string_view text(reinterpret_cast<const char*>(start.data()), start.size());
  // The literal is split because the "E" would otherwise be read as a hex digit of the escape.
  if (text.starts_with("\x7F"
                       "ELF"))
    return "a Linux program (ELF)";
  const std::string dos_program = DosProgramReason(start, text);
  return dos_program.empty() ? ReasonByStart(kMacAndWebPrograms, text) : dos_program;
}

std::string ArchiveReason(std::string_view name, base::ByteView start) {
  const std::string lower = base::AsciiLower(name);
  const std::string_view extension = Extension(NameOnDisk(lower));
  if (Contains(kArchiveExtensions, extension)) return "a packed archive (." + std::string(extension) + ")";
  if (start.size() < 4) return "";
  return ReasonByStart(kArchives, {reinterpret_cast<const char*>(start.data()), start.size()});
}

std::string TraversalReason(std::string_view path) {
  if (path.empty()) return "an empty name";
  if (path[0] == '/' || path[0] == '\\') return "an absolute path (or a network path)";
  if (path.size() >= 2 && path[1] == ':') return "a path with a drive letter";
  // Has to come before `Split`, which knows only "/" and would take "..\x" for a single part.
  if (path.find('\\') != std::string_view::npos) return "a path with backslashes (use / between folders)";
  const std::vector<std::string_view> parts = Split(path);
  // Compares whole parts, so "a..b" passes while "a/../b" doesn't.
  if (Contains(parts, ".") || Contains(parts, "..")) return "a path that climbs out of its folder (\"..\")";
  return "";
}

std::string UnsafePathReason(std::string_view path) {
  // The first bad part decides. An empty path and "a//b" both give an empty part and so a reason.
  for (const std::string_view part : Split(path)) {
    std::string reason = UnsafePartReason(part);
    if (!reason.empty()) return reason;
  }
  return "";
}

} // namespace engine::modcheck
