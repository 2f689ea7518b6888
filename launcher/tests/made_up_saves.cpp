#include "launcher/tests/made_up_saves.h"

#include "base/files.h"
#include "engine/saveslots/slots.h"
#include "testkit/cards.h"

#include <algorithm>
#include <memory>

namespace launcher {
namespace {

namespace fs = std::filesystem;
using namespace std::string_literals;
using Saves = GameInfo::Saves;
using EditRow = Saves::EditRow;

const char* const kSave = "USA/Card A/save.gci";

std::string TextIn(const base::Bytes& gci) {
  const std::size_t start = std::min(engine::memcard::kEntrySize, gci.size());
  return std::string(reinterpret_cast<const char*>(gci.data()) + start, std::min<std::size_t>(gci.size() - start, 60))
      .c_str();
}

SaveSummary Describe(const fs::path& file) {
  SaveSummary summary;
  const std::string text = ReadMadeUpSave(file);
  summary.card = file.string();
  if (text.empty()) return summary;
  summary.state = text == "damaged" ? SaveSummary::kUnreadable : SaveSummary::kRead;
  summary.message = Text("The save on the memory card can't be read: %s", std::string("both halves are damaged"));
  summary.facts = {{"Trainer", text}, {"Play time", Text("%lld hours %02lld minutes", 3LL, 7LL)}};
  summary.party_columns = {"Vorling", "Nickname", "Level", "Held item", ""};
  summary.party = {{Text("Wildling"s), Text("MOSS"s), Text("12"s), Text("-"s), Text()},
                   {Text("Emberling"s), Text("EVE"s), Text("50"s), Text("Berry"s), Text("Shadow Vorling"s)}};
  summary.setup = {{"Game engine", Text("Enhanced"s)}, {"Randomizer code", Text("K7QF-22"s)}};
  summary.randomizer_code = "K7QF-22";
  summary.spoiler_file = file.parent_path() / "spoilers.txt";
  summary.setup_file = file.parent_path() / "setup.json";
  summary.looks = "plain";
  summary.looks_choices = {{"plain", Text("Plain"s)}, {"new", Text("New"s)}};
  return summary;
}

void AddTrades(Saves& saves) {
  saves.trade_open = [](const fs::path& slot, const fs::path& other, const auto&, Saves::TradeView& out, Text& error) {
    if (!fs::exists(other)) return Fail(error, Text("This is not a save of a Game Boy Advance game."s));
    out = {};
    out.your_side = ReadMadeUpSave(slot / kSave);
    out.their_side = "Vorling Ardel save";
    out.yours = {{"Wildling", "MOSS", "12", "-", ""},
                 {"", "", "", "-", "empty"},
                 {"Emberling", "EVE", "50", "Berry", "Not possible in the game: it knows a move too early."}};
    out.theirs = {{"Tideling", "BUBBLE", "31", "Pearl", ""}};
    out.notes = {"One Vorling is traded for one."};
    return true;
  };
  saves.trade = [](const fs::path& slot, const auto&, const auto&, std::int32_t yours, std::int32_t theirs) {
    WriteMadeUpSave(slot / kSave, "traded " + std::to_string(yours) + " for " + std::to_string(theirs));
    return Saves::TradeResult{true, Text("Traded MOSS for BUBBLE."s)};
  };
}

void AddCopies(Saves& saves) {
  const auto open = [](const auto&, const auto&, const auto&, Saves::MonsView& out, const auto&) {
    out = {};
    out.owner = "ROSE";
    out.rows = {
        {Text("Party 1"s), Text("Wildling"s), "FERN", "8", {}, {Text("its ribbon"s)}},
        {Text("Box 1, place 2"s), Text("Glitchling"s), "??", "1", Text("The plain game has no such Vorling."s), {}},
        {Text("Box 2, place 9"s), Text("Tideling"s), "WAVE", "22", {}, {}}};
    out.room = 17;
    return true;
  };
  saves.sibling_import_open = saves.mod_extract_open = open;
  saves.sibling_import = saves.mod_extract_import = [](const fs::path& slot, const auto&, const auto&,
                                                       const std::vector<std::int32_t>& rows) {
    WriteMadeUpSave(slot / kSave, "copied " + std::to_string(rows.size()));
    return Saves::TradeResult{true, Text("Copied."s)};
  };
  saves.sibling_import_label = "Sibling import";
  saves.sibling_import_text = "Copy Vorling out of a save of the sibling game into the PC boxes of this save.";
  saves.sibling_import_choose = "Choose a sibling save...";
  saves.sibling_import_source = "Sibling save of";
  saves.sibling_import_stays = "Stays in the sibling save:";
  saves.sibling_import_confirm = "Copy the ticked Vorling into the PC boxes";
  saves.trade_text = "Trade one Vorling of this save for one of a Game Boy Advance save.";
  saves.mod_extract_title = "Take a Vorling out of a mod";
  saves.mod_extract_text = "Copy Vorling out of a modded save into the PC boxes of this save.";
  saves.mod_extract_choose = "Choose a modded save...";
  saves.mod_extract_source = "Modded save of";
  saves.mod_extract_stays = "Stays in the modded save:";
  saves.mod_extract_confirm = "Copy the ticked Vorling into the PC boxes";
}

// Edits a save's text, and a few values that go nowhere.
struct Editor {
  fs::path file;
  std::string text;
  std::string saved_text;
  std::string money = "500";
  bool girl = false;

  void Read() {
    text = saved_text = ReadMadeUpSave(file);
    money = "500";
    girl = false;
  }

  void Show(Saves::EditView& view) const {
    const std::vector<Labelled> items = {{"1", "Berry"}, {"2", "Pearl"}, {"3", "Potion"}};
    const std::int32_t tab = view.tab;
    view = {};
    view.tab = tab;
    view.summary = saved_text + ", 3 hours 07 minutes";
    view.tabs = {
        {"Trainer",
         {{"Trainer",
           "Who plays.",
           0,
           {{EditRow::kText, "name", "Name", text, "Up to 7 letters."},
            {.kind = EditRow::kNumber, .key = "money", .label = "Money", .value = money, .min = 0, .max = 999999},
            {EditRow::kToggle, "girl", "Girl", girl ? "1" : "0"},
            {EditRow::kInfo, "id", "Trainer ID", "22136"}}},
          {"Bag",
           "",
           1,
           {{.kind = EditRow::kChoice, .key = "item", .label = "First item", .value = "Berry", .choices = items},
            {.kind = EditRow::kButton, .key = "heal", .value = "Heal the party", .warn = true},
            {.kind = EditRow::kPick, .key = "pick", .label = "1", .value = "MOSS", .picked = true}}}}},
        {"Party", {{"Party", "", 0, {{EditRow::kInfo, "mon", "First", "MOSS"}}}}}};
    if (text != saved_text) view.changes.push_back("Name: " + saved_text + " becomes " + text);
    if (money != "500") view.changes.push_back("Money: 500 becomes " + money);
    view.will_mark = money != "500";
    view.change_marks = {text == saved_text && view.will_mark, view.will_mark};
    view.mark_note = view.will_mark ? "This changes your game: the save will be marked as cheats used."
                                    : "These changes don't change the game: no mark.";
  }
};

void AddEditor(Saves& saves) {
  const auto editor = std::make_shared<Editor>();
  saves.edit_open = [editor](const fs::path& slot, const auto&, Saves::EditView& view, const auto&) {
    editor->file = slot / kSave;
    editor->Read();
    editor->Show(view);
    return true;
  };
  saves.edit_set = [editor](const std::string& key, const std::string& value, Saves::EditView& view) {
    if (key == "name" && value.size() > 7) return Text("A name has 7 letters at most."s);
    if (key == "name") editor->text = value;
    if (key == "money") editor->money = value;
    if (key == "girl") editor->girl = value == "1";
    editor->Show(view);
    return Text();
  };
  saves.edit_revert = [editor](Saves::EditView& view) {
    editor->Read();
    editor->Show(view);
  };
  saves.edit_save = [editor](Saves::EditView& view) {
    WriteMadeUpSave(editor->file, editor->text);
    editor->Read();
    editor->Show(view);
    return Saves::TradeResult{true, Text("Saved."s)};
  };
  saves.edit_close = [] {};
}

void AddImports(Saves& saves) {
  saves.check_import = [](const fs::path& file, const auto&, GameInfo::ImportCheck& out, Text& error) {
    out = {};
    out.trainer = ReadMadeUpSave(file);
    out.folder = "USA/Card A";
    out.file_name = "save.gci";
    out.summary = Describe(file);
    out.ask_edition = out.trainer == "UNKNOWN";
    if (out.trainer == "damaged") error = Text("Both halves of this save are damaged."s);
    return !out.trainer.empty() && error.empty();
  };
  saves.edition_question = "Is this save from the game or from its sequel?";
  saves.edition_names = {"The game", "Its sequel"};
  saves.edition_refusal = [](std::int32_t answer) {
    return answer == 1 ? Text("This save only loads in the sequel."s) : Text();
  };
}

} // namespace

void WriteMadeUpSave(const fs::path& file, const std::string& text) {
  std::error_code error;
  fs::create_directories(file.parent_path(), error);
  const auto card_file = testkit::MakeCardFile("GQVE", "save", base::Bytes(text.begin(), text.end()));
  base::ReplaceFile(file, engine::memcard::MakeGci(card_file));
}

std::string ReadMadeUpSave(const fs::path& file) {
  std::error_code error;
  return TextIn(base::ReadFile(file, 1 << 20, error).value_or(base::Bytes{}));
}

void AddMadeUpSaves(GameInfo& info, const fs::path& folder) {
  Saves& saves = info.saves;
  saves.saves_root = folder;
  saves.other_editions = {"Tessiv"};
  saves.save_bin_folder = folder.parent_path() / "bin";
  saves.save_file_of = [](const fs::path& slot) { return fs::exists(slot / kSave) ? slot / kSave : fs::path{}; };
  saves.card_folder_of = [](const fs::path& slot, const std::string& card) { return slot / "USA" / card; };
  saves.save_row_of = [](const fs::path& slot) {
    const std::string text = ReadMadeUpSave(slot / kSave);
    GameInfo::SaveRow row;
    if (text.empty()) return row;
    row.state = text == "damaged" ? GameInfo::SaveRow::kNothingToLoad : GameInfo::SaveRow::kReadable;
    row.trainer = text == "damaged" ? Text("a save that can't be read"s) : text;
    row.progress = Text("%lld hours %02lld minutes", 3LL, 7LL);
    row.setup = Text("Faithful"s);
    row.edition = "ZORV";
    return row;
  };
  saves.read_save_of = [](const fs::path& slot, const auto&, const auto&) { return Describe(slot / kSave); };
  info.read_save = [folder](const auto&, const auto&) {
    return Describe(engine::memcard::slots::ActiveRoot(folder) / kSave);
  };
  info.card_folder_of_key = [folder](const std::string& card) {
    return engine::memcard::slots::ActiveRoot(folder) / "USA" / card;
  };
  info.set_looks = [](const fs::path& setup_file, const std::string& looks, const auto&) {
    return !base::ReplaceFile(setup_file, looks);
  };
  AddTrades(saves);
  AddCopies(saves);
  AddEditor(saves);
  AddImports(saves);
}

} // namespace launcher
