// Keeps the zip of a play session small: what several of its files hold is put in once. shortened.txt tells
// tools/unpack_export how to get every file back as it was.
#include "base/text.h"
#include "launcher/reports/internal.h"

#include <algorithm>

namespace launcher::reports {
namespace {

// base::Fmt fills in the %s, so any other percent sign here would have to be doubled. The lines
// described are the ones that Note writes.
constexpr const char* kHeader = // with the program's name
    "# What the launcher's session export left out to keep the zip small. To get the files back as they\r\n"
    "# were:  python tools/unpack_export <this zip> <folder>   (%s PC port, developers).\r\n"
    "# Tab-separated lines:\r\n"
    "#   jpeg <file> <was>                       the screenshot <was> (PNG) saved as JPEG <file>\r\n"
    "#   same <file> <copy>                      <file> was byte for byte the same as <copy>\r\n"
    "#   prefix <file> <source> <bytes> <rest>   <file> = the first <bytes> bytes of <source>, then <rest>\r\n";

// The suffix must be in lower case, since only the text is lowered.
bool EndsWithNoCase(const std::string& text, std::string_view suffix) {
  return base::AsciiLower(text).ends_with(suffix);
}

// Changes the three lists in place. A file and its explanation share an index, so dropped files
// are only marked in gone_ until RemoveGone closes the gaps; an earlier erase would shift the
// indexes that the loops and gone_ use.
class Shortener {
public:
  Shortener(std::vector<port_zip::File>& files, std::vector<std::string>& explanations,
            std::vector<std::string>& left_out)
      : files_(files), explanations_(explanations), left_out_(left_out), gone_(files.size()) {}

  std::string Run(const std::string& program) {
    PackScreenshots();
    // Copies are dropped before recordings are cut, since a cut recording no longer equals its
    // twin.
    for (std::size_t i = 0; i < files_.size(); ++i) {
      if (!gone_[i]) DropCopiesOf(i);
    }
    for (std::size_t i = 0; i < files_.size(); ++i) {
      if (!gone_[i] && EndsWithNoCase(files_[i].name, "/recording.txt")) CutRecording(i);
    }
    RemoveGone();
    return changes_.empty() ? "" : base::Fmt(kHeader, program.c_str()) + changes_;
  }

private:
  void Note(const std::vector<std::string>& fields) { changes_ += base::Join(fields, "\t") + "\r\n"; }

  void PackScreenshots() {
    constexpr int kQuality = 90;
    for (std::size_t i = 0; i < files_.size(); ++i) {
      port_zip::File& file = files_[i];
      std::string jpeg;
      if (!EndsWithNoCase(file.name, "screenshot.png") || !port_zip::AsJpeg(file.data, kQuality, jpeg)) continue;
      // A JPEG that saves nothing is thrown away, and the PNG stays under its name.
      if (jpeg.size() >= file.data.size()) continue;
      const std::string was = file.name;
      file.name = was.substr(0, was.size() - 4) + ".jpg";
      file.data = std::move(jpeg);
      explanations_[i] += " (As JPEG, to keep this file small; the report's own Export keeps the PNG.)";
      Note({"jpeg", file.name, was});
    }
  }

  // Drops equal files but for the one nearest to the top.
  void DropCopiesOf(std::size_t first) {
    // Files before `first` needn't be looked at: Run has already compared those that are left with
    // the files after them. `first` itself is in the list, so min_element has something to point
    // to.
    std::vector<std::size_t> equal;
    for (std::size_t i = first; i < files_.size(); ++i) {
      if (!gone_[i] && files_[i].data == files_[first].data) equal.push_back(i);
    }
    const auto depth = [&](std::size_t i) { return std::count(files_[i].name.begin(), files_[i].name.end(), '/'); };
    // Fewer slashes win, and at the same depth the first file. "settings.ini" beats "previous
    // session/settings.ini", even when it comes later.
    const std::size_t kept = *std::min_element(equal.begin(), equal.end(),
                                               [&](std::size_t a, std::size_t b) { return depth(a) < depth(b); });
    for (const std::size_t i : equal) {
      if (i == kept) continue;
      gone_[i] = true;
      Note({"same", files_[i].name, files_[kept].name});
      left_out_.push_back(files_[i].name + "  left out: the same as " + files_[kept].name);
    }
  }

  // Measures how much of the report's recording the session's begins with too, in whole lines.
  static std::size_t SharedLength(const std::string& recording, const std::string& session) {
    // std::mismatch gets no end for the session, so the range must not be longer than either text.
    const std::size_t most = std::min(recording.size(), session.size());
    const auto end =
        std::mismatch(recording.begin(), recording.begin() + static_cast<std::ptrdiff_t>(most), session.begin()).first;
    const auto same = static_cast<std::size_t>(end - recording.begin());
    if (same == recording.size()) return same;
    // Goes back to the end of the last line that is wholly shared. With "ab\ncd" and "ab\ncx", 4
    // bytes match, the line break is at 2, and 3 is returned. Without a line break npos + 1 gives
    // 0; for 0 bytes, same - 1 would wrap around and search the whole text.
    return same == 0 ? 0 : recording.rfind('\n', same - 1) + 1;
  }

  void CutRecording(std::size_t index) {
    constexpr std::size_t kLeastShared = 1024;
    port_zip::File& file = files_[index];
    const port_zip::File* source = nullptr;
    std::size_t shared = 0;
    for (std::size_t i = 0; i < files_.size(); ++i) {
      // Files with such names are never cut themselves, so the source keeps the bytes that the
      // prefix line counts on.
      if (gone_[i] || !IsSessionRecording(files_[i].name)) continue;
      const std::size_t length = SharedLength(file.data, files_[i].data);
      if (length > shared) shared = length, source = &files_[i];
    }
    if (shared < kLeastShared) return;
    const std::string was = file.name;
    const std::string bytes = std::to_string(shared);
    file.name = was.substr(0, was.rfind('/') + 1) + "recording.rest.txt";
    file.data.erase(0, shared);
    explanations_[index] = "The end of " + was + ", which starts with the first " + bytes + " bytes of " +
                           source->name + " (not repeated; shortened.txt).";
    Note({"prefix", was, source->name, bytes, file.name});
  }

  // Moves the files that stay to the front, in their order. It has to be the last step, because
  // gone_ keeps the old indexes.
  void RemoveGone() {
    std::size_t kept = 0;
    for (std::size_t i = 0; i < files_.size(); ++i) {
      if (gone_[i]) continue;
      if (kept != i) {
        files_[kept] = std::move(files_[i]);
        explanations_[kept] = std::move(explanations_[i]);
      }
      ++kept;
    }
    files_.resize(kept);
    explanations_.resize(kept);
  }

  std::vector<port_zip::File>& files_;
  std::vector<std::string>& explanations_;
  std::vector<std::string>& left_out_;
  std::vector<bool> gone_;
  std::string changes_;
};

} // namespace

std::string Shorten(std::vector<port_zip::File>& files, std::vector<std::string>& explanations,
                    std::vector<std::string>& left_out, const std::string& program) {
  return Shortener(files, explanations, left_out).Run(program);
}

} // namespace launcher::reports
