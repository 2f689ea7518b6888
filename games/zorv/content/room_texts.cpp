// Message banks with the texts that mods write for rooms.
#include "base/c_buffer.h"
#include "base/folders.h"
#include "base/text.h"
#include "engine/formats/fsys_entry.h"
#include "engine/i18n/i18n.h"
#include "engine/json/json.h"
#include "engine/json/json_file.h"
#include "engine/mods/junk.h"
#include "games/zorv/content/rooms.h"
#include "games/zorv/data/message_bank.h"

#include <algorithm>
#include <set>

namespace zorv::data {
namespace {

using base::Fmt;
using content::RowsJob;
using engine::i18n::Tr;

namespace fs = std::filesystem;
namespace json = engine::json;

constexpr std::uint32_t kFirstText = 900000; // above the numbers of the game's own banks
// 1048575, which leaves 148576 numbers for the texts of mods.
constexpr std::uint32_t kLastText = 0xFFFFF;
// LookThrough counts up from here to the first id that the archive doesn't use.
constexpr std::uint32_t kFirstEntryId = 0x7E00;
constexpr std::size_t kBankHeader = 8; // this much of a bank tells its language

using Texts = std::vector<std::pair<std::uint32_t, std::string>>;

// Looks into the folder at the top of the mod alone, and not into those for one game: texts are for every game.
std::vector<fs::path> TextFiles(const fs::path& mod) {
  std::vector<fs::path> files;
  for (const fs::directory_entry& entry : base::ListFolder(mod / "texts")) {
    const fs::path& file = entry.path();
    const bool is_json = base::AsciiLower(file.extension().string()) == ".json";
    // The junk test sees the file's name alone, so a folder further up can't rule the file out.
    if (is_json && base::IsFile(file) && !engine::mods::IsJunkPath(file.filename().string())) files.push_back(file);
  }
  return files;
}

// The start of one of the disc's banks.
base::Bytes LikeBankBytes(const RowsJob& job) {
  // Tries the rooms in turn and takes the first bank that can be read. A missing file or a broken
  // archive just leads on to the next, and an empty result means that none would do.
  for (const char* const name : {"D1_labo_1F.fsys", "D1_garage_1F.fsys", "B1_1.fsys"}) {
    base::Bytes content;
    FsysArchive archive;
    if (!job.read_file || !job.read_file(content::DiscName(job, name), content)) continue;
    if (!Fsys_Open(content.data(), content.size(), &archive)) continue;
    FsysEntryInfo entry;
    for (std::uint32_t i = 0; i < archive.count; ++i) {
      if (!Fsys_Entry(&archive, i, &entry) || entry.type != kMessageBank) continue;
      std::optional<base::Bytes> bank = engine::formats::ReadFsysEntry(archive, i);
      // A shorter bank has to be passed over, because resize() would fill it up with zeros and
      // make a header that no bank has.
      if (!bank || bank->size() < kBankHeader) continue;
      bank->resize(kBankHeader);
      return *bank;
    }
  }
  return {};
}

struct Entries {
  std::uint32_t free_id = kFirstEntryId;
  bool have_bank = false;
};
// Collects all ids first and then counts up: with 0x7E00 and 0x7E01 taken, the free one is 0x7E02.
// An archive that can't be opened gives the starting values.
Entries LookThrough(const base::Bytes& content) {
  Entries entries;
  FsysArchive archive;
  if (!Fsys_Open(content.data(), content.size(), &archive)) return entries;
  std::set<std::uint32_t> ids;
  FsysEntryInfo entry;
  for (std::uint32_t i = 0; i < archive.count; ++i) {
    if (!Fsys_Entry(&archive, i, &entry)) continue;
    ids.insert(entry.id);
    // Only changes the words of the closing note; the new bank is added either way.
    entries.have_bank |= entry.type == kMessageBank;
  }
  while (ids.contains(entries.free_id)) ++entries.free_id;
  return entries;
}

// Puts the texts of one file of one mod into its room.
class RoomTexts {
public:
  // Everything is kept by reference, `file` too, so the object must not outlive the list that the
  // file comes from.
  RoomTexts(RowsJob& job, const RoomFinder& rooms, const std::string& mod, const fs::path& file)
      : job_(job), rooms_(rooms), mod_(mod), file_(file) {}

  void Build() {
    if (!rooms_.is_open()) {
      return content::SayNote(job_, Label() + Tr(": text for rooms is not used in this edition of the game."));
    }
    // Nothing here means that Read has already told the player why, so there is no further
    // message.
    const std::optional<Texts> texts = Read();
    if (texts) Add(*texts);
  }

private:
  std::string Label() const { return Fmt(Tr("texts/%s of the mod \"%s\""), file_.filename().c_str(), mod_.c_str()); }
  // `text` continues a sentence that begins with the file.
  void Problem(const std::string& text) const { content::SayProblem(job_, Label() + text); }

  // Returns nothing when any of it can't be used: half of a conversation is worse than none.
  std::optional<Texts> Read() const {
    const std::optional<std::string> content = json::ReadText(file_);
    if (!content) {
      Problem(Tr(" could not be read; ignored."));
      return std::nullopt;
    }
    json::Value value;
    json::Reader reader{*content};
    if (!reader.Document(value) || value.kind != json::Value::Object) {
      Problem(Fmt(Tr(" is not a JSON { ... } block (%s); ignored."), reader.error.c_str()));
      return std::nullopt;
    }
    const json::Value* const members = json::Find(value, "texts");
    if (members == nullptr || members->keys.empty()) {
      Problem(Tr(" needs \"texts\": { \"900000\": \"words\", ... }; ignored."));
      return std::nullopt;
    }
    Texts texts;
    // Goes on after a bad text, so that the player hears of every bad one at once.
    for (const std::string& number : members->keys) {
      if (auto text = ReadText(number, *json::Find(*members, number))) texts.push_back(std::move(*text));
    }
    // Each refused text leaves the list one short: with 10 numbers and 9 good texts the whole file
    // is dropped.
    if (texts.size() != members->keys.size()) return std::nullopt;
    // Pairs compare by their first part, so the bank gets its texts by rising number, whatever
    // their order in the file.
    std::ranges::sort(texts);
    return texts;
  }

  // Tells the first thing that is wrong with the text and returns nothing. The name has to be a
  // number before the words are looked at.
  std::optional<Texts::value_type> ReadText(const std::string& name, const json::Value& value) const {
    const std::optional<std::uint64_t> number = content::ParseWhole(name);
    std::string error;
    // Both ends are allowed: 900000 and 1048575 pass, 899999 and 1048576 don't. The upper end also
    // makes the later cast to 32 bits lose nothing.
    if (!number || *number < kFirstText || *number > kLastText) {
      Problem(Fmt(Tr(": the text number \"%s\" must be a whole number from 900000 up (the game's own banks use smaller "
                     "ones)."),
                  name.c_str()));
    } else if (value.kind != json::Value::String) {
      Problem(Fmt(Tr(": text %s needs its words in quotes."), name.c_str()));
    } else if (!CheckMessageText(value.text, error)) {
      Problem(Fmt(Tr(": text %s: %s."), name.c_str(), error.c_str()));
    } else {
      return Texts::value_type(static_cast<std::uint32_t>(*number), value.text);
    }
    return std::nullopt;
  }

  // Every step that can fail comes before WriteDiscFile, so a file that can't be used leaves the
  // room's archive as it was.
  void Add(const Texts& texts) const {
    const std::string name = file_.stem().string();
    const std::optional<RoomPlace> room = rooms_.Find(mod_, name);
    if (!room) return Problem(NoSuchRoom());
    std::string error;
    const std::optional<RoomArchive> archive = ReadRoomArchive(job_, room->archive_id, error);
    if (!archive) return Problem(Fmt(Tr(": %s; ignored."), error.c_str()));

    const base::Bytes like = LikeBankBytes(job_);
    base::Bytes bank;
    // Set by hand because BuildMessageBank, which fills in `error` otherwise, isn't called when
    // `like` is empty.
    if (like.empty()) error = Tr("no room bank of the disc to take the language from");
    if (like.empty() || !BuildMessageBank(0, texts, like, bank, error)) {
      return Problem(Fmt(Tr(": the text bank could not be made (%s); ignored."), error.c_str()));
    }
    // The new entry needs an id that no other entry of this archive has. Fsys_AddEntry gets it as
    // 16 bits.
    const Entries old = LookThrough(archive->content);
    std::size_t size = 0;
    std::uint8_t* const longer =
        Fsys_AddEntry(archive->content.data(), archive->content.size(), static_cast<std::uint16_t>(old.free_id),
                      kMessageBank, "modtext", bank.data(), static_cast<std::uint32_t>(bank.size()), true, &size);
    // The longer archive is a new buffer, and archive->content stays unchanged. `size` is filled
    // in by the call above and can't be read before it.
    std::optional<base::Bytes> content = base::TakeBytes(longer, size);
    if (!content) return Problem(Tr(": the room's archive could not be given a text bank; ignored."));

    content::WriteDiscFile(job_, archive->file, std::move(*content), mod_);
    content::SayNote(job_, Fmt(Tr("Text of the room \"%s\" (mod %s): %zu message(s) in a new text bank in %s (%s)"),
                               name.c_str(), mod_.c_str(), texts.size(), archive->file.c_str(),
                               old.have_bank ? Tr("next to the room's own bank") : Tr("the room had no bank")));
  }

  RowsJob& job_;
  const RoomFinder& rooms_;
  const std::string& mod_;
  const fs::path& file_;
};

} // namespace

void BuildRoomTexts(RowsJob& job) {
  // Opened at the first file and then shared, so the table of rooms is read once for all mods.
  std::optional<RoomFinder> rooms; // only when a mod has texts
  for (const auto& [mod, folder] : job.mods) {
    for (const fs::path& file : TextFiles(folder)) {
      if (!rooms) rooms.emplace(job);
      RoomTexts(job, *rooms, mod, file).Build();
    }
  }
}

} // namespace zorv::data
