// Names the game, its folders and its hooks for the launcher. The program fills this in once, and nobody changes it
// later.
//
// A hook that isn't set means that the game has no such feature. Hooks return false with one sentence for the player in
// `error`. Those with a `stop` run on threads that somebody may have to wait for: they end soon after it is set.
#pragma once

#include "engine/i18n/text.h"
#include "engine/mods/load.h"
#include "engine/settings/settings.h"
#include "launcher/pictures/icon.h"
#include "launcher/sys/stop_flag.h"

#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>
#include <utility>
#include <vector>

namespace engine::modcheck {
struct GameRules;
}

namespace launcher {

using engine::i18n::Text;
using Labelled = std::pair<std::string, std::string>; // what it is, in English, and its value
using Fact = std::pair<std::string, Text>;            // likewise

struct DiscVerdict {
  enum Type : std::int32_t {
    kGood,
    kNotCompared, // the right disc, but not compared with a known copy
    kDoubtful,    // may be played once the player has read the message
    kUnusable,
  };

  Type type = kUnusable;
  Text message;
  std::string disc_id;
  std::string title;
  std::string edition; // empty for the plain game
};

// The content of one save, for the Save page.
struct SaveSummary {
  enum State : std::int32_t { kNone, kRead, kUnreadable };

  State state = kNone;
  std::string card; // where it lies
  Text message;     // why there is nothing to show
  std::vector<Fact> facts;
  std::vector<std::string> party_columns;
  std::vector<std::vector<Text>> party;
  std::vector<Text> notes;
  std::filesystem::path picture;
  std::vector<Fact> setup; // how it is being played
  std::vector<Text> setup_notes;
  std::string randomizer_code;
  std::filesystem::path spoiler_file;
  std::filesystem::path setup_file; // set when its looks can be changed
  std::string looks;
  std::vector<Fact> looks_choices; // ids and names
};

struct GameInfo {
  struct OwnIcon {
    std::string id;
    Text label;
    std::int32_t index = 0;
  };

  // A picture from the player's disc.
  struct DiscPicture {
    std::string id;
    std::string label; // in English
    icon::Image image;
    icon::Image small_image;
    bool background = false; // of the launcher; otherwise an icon
  };

  // A save in the list of slots.
  struct SaveRow {
    enum State : std::int32_t { kNothingToLoad, kReadable };

    State state = kNothingToLoad;
    Text trainer;
    Text progress;
    Text setup;
    std::string edition;
    Text wrong_edition; // why the chosen disc won't load it
    std::filesystem::path picture;
    bool keeps_mods = false;       // it goes on with the mods with which it was begun
    std::vector<std::string> mods; // their ids, without those that may change at any time
  };

  struct ImportCheck {
    std::string trainer;
    std::filesystem::path folder; // where it goes in the new slot
    std::string file_name;
    base::Bytes gci; // empty: the chosen file as it is
    SaveSummary summary;
    bool ask_edition = false; // only the player knows which game it is from
  };

  struct ImportOffer {
    std::filesystem::path path;
    std::string label; // where it was found
    ImportCheck check;
  };

  // Tells a disc image or a dump by its id and title.
  using Identify = std::function<bool(const std::string& file, std::string& id, std::string& title, Text& error)>;

  // Another game's disc or dump from which a converter makes assets for this game.
  struct ExtraSource {
    // Tells whether what was made fits the other assets.
    struct Fit {
      bool works = true;
      Text note; // what the player should know; also of what works
    };

    // A by-product of the same run, in a folder of its own.
    struct Product {
      std::string folder;
      std::string file; // which describes it
      std::string mod_id;
      Text title;
      std::int32_t version = 0;
      std::int32_t recipe = 0; // the lowest that isn't stale; 0: all are good
      std::string recipe_key = "recipe";
      Text stale_note;
      Text long_work_note; // set for one that takes long: a stopped run goes on with it
      std::function<Fit(const std::filesystem::path& extra_assets)> check_made; // may be unset
    };

    std::string id;
    Text disc_title;
    std::vector<std::string> disc_ids;
    Text title;
    Text models_title; // of what is in no product; empty: `title`
    Text make_label = Text("Make");
    Text description;
    std::vector<std::pair<std::string, Text>> stages; // of a run, as the converter and as the player calls them
    std::string disc_setting;
    std::string mod_id;
    std::string enable_setting;
    std::string count_folder = "fsys";
    bool needs_plain_disc = false;
    Text plain_disc_advice; // to a player whose disc is another edition
    bool needs_game_disc = true;
    std::string names_file;
    Text ready_note;
    bool is_dump = false;
    Text dump_advice;  // to a player who chose another game's
    Identify identify; // not set: `ExtraAssets::identify_disc`
    std::string tab;
    std::int32_t order = 0;
    std::string program;
    std::string program_folder;
    std::string version_argument;
    std::string program_variable;
    std::string variant_program;
    std::string variant_variable;
    std::vector<std::string> arguments;
    std::vector<Product> products;

    // Returns the product that takes long, or null if there is none.
    const Product* LongWork() const {
      const auto product = std::ranges::find_if(products, [](const auto& one) { return !one.long_work_note.empty(); });
      return product == products.end() ? nullptr : &*product;
    }
  };

  struct ExtraAssets {
    std::vector<ExtraSource> sources;
    Identify identify_disc;
    std::function<bool(const std::string& disc_id)> is_other_edition;
    bool makes_languages = false; // from the discs of other editions
    std::string language_setting;
    std::function<std::vector<Labelled>()> languages; // codes and names
  };

  struct Updates {
    std::string version; // of the running program
    std::string feed;    // updates exist only with all of these three
    std::string public_key;
    std::string product;
    std::filesystem::path state_folder;
    std::string start_files;                // with "|" between them
    std::vector<std::string> program_files; // that every version has

    bool Available() const { return !feed.empty() && !public_key.empty() && !product.empty(); }
  };

  // Empty without save slots, but for `save_file_of`, `setup_files_of` and `save_bin_folder`.
  struct Saves {
    struct TradeMon {
      std::string species;
      std::string nickname;
      std::string level;
      std::string item;    // "-" for none
      std::string problem; // "empty" for an empty place

      bool operator==(const TradeMon&) const = default;
    };
    struct TradeView {
      std::string your_side;
      std::string their_side;
      std::vector<TradeMon> yours;
      std::vector<TradeMon> theirs;
      std::vector<std::string> notes;
    };
    struct TradeResult {
      bool ok = false;
      Text text;
    };

    struct MonRow {
      Text where;
      Text species;
      std::string nickname;
      std::string level;
      Text problem; // why it can't come
      std::vector<Text> losses;

      bool operator==(const MonRow&) const = default;
    };
    struct MonsView {
      std::string owner;
      std::vector<MonRow> rows;
      std::vector<Text> notes;
      std::int32_t room = 0;
    };

    struct EditRow {
      enum Kind : std::int32_t { kInfo, kNumber, kText, kChoice, kToggle, kButton, kPick };

      Kind kind = kInfo;
      std::string key;
      std::string label;
      std::string value;
      std::string note;
      std::int64_t min = 0;
      std::int64_t max = 0;
      std::vector<Labelled> choices; // values and labels
      bool warn = false;
      bool picked = false;
      bool read_only = false;
    };
    struct EditSection {
      std::string title;
      std::string note;
      std::int32_t column = 0;
      std::vector<EditRow> rows;
    };
    struct EditTab {
      std::string label;
      std::vector<EditSection> sections;
    };
    struct EditView {
      std::string summary;
      std::filesystem::path picture;
      std::vector<EditTab> tabs;
      std::int32_t tab = 0;
      std::vector<std::string> changes;
      std::vector<bool> change_marks; // of each change: it changes the game
      bool will_mark = false;         // saving marks the playthrough as one with cheats
      std::string mark_note;
      std::vector<Text> problems; // they forbid saving
      std::vector<std::string> notes;
    };

    using Path = std::filesystem::path;
    using OpenMons = std::function<bool(const Path& slot, const Path& other_save, const std::string& disc,
                                        MonsView& out, Text& error)>;
    using ImportMons = std::function<TradeResult(const Path& slot, const Path& other_save, const std::string& disc,
                                                 const std::vector<std::int32_t>& rows)>;

    Path saves_root; // empty: the game has a single card
    std::function<Path(const std::string& edition)> saves_folder_of;
    std::vector<std::string> other_editions; // besides the plain game
    std::function<void(const std::string& edition)> use_saves_of;
    std::function<void()> forget_active_save;
    // For one run, another save than the active one can be named for the game to load. `named_slot` gives that save's
    // id if it is in the folder, or an empty one; `name_slot` names another, or none.
    std::function<std::string(const Path& saves_folder)> named_slot;
    std::function<void(const std::string& name)> name_slot;
    std::string edition_question;
    std::vector<std::string> edition_names;
    std::function<Text(std::int32_t answer)> edition_refusal;
    std::function<Text(const Path& save_file)> wrong_edition_of;
    std::function<SaveRow(const Path& slot)> save_row_of;
    std::function<SaveSummary(const Path& slot, const std::string& disc, const StopFlag& stop)> read_save_of;
    std::function<Path(const Path& slot, const std::string& card)> card_folder_of;
    // Empty when there is no save yet; the card's folder when there may be one that can't be read.
    std::function<Path(const Path& slot)> save_file_of;
    // Where the files lie that tell how a save is played, be they there or not. Each has an ending of its own.
    std::function<std::vector<Path>(const Path& save_file)> setup_files_of;
    Text import_text; // what can be imported
    std::string nothing_to_import;
    std::function<bool(const Path& file, const std::string& disc, ImportCheck& out, Text& error)> check_import;
    std::function<std::vector<ImportOffer>(const std::string& disc, const StopFlag& stop)> find_importable;

    std::function<bool(const Path& slot, const Path& other_save, const std::string& disc, TradeView& out, Text& error)>
        trade_open;
    std::function<TradeResult(const Path& slot, const Path& other_save, const std::string& disc, std::int32_t yours,
                              std::int32_t theirs)>
        trade;
    OpenMons sibling_import_open;
    ImportMons sibling_import;
    std::string sibling_import_label;
    std::string sibling_import_text;
    std::string sibling_import_choose;
    std::string sibling_import_source;
    std::string sibling_import_stays;
    std::string sibling_import_confirm;
    OpenMons mod_extract_open;
    ImportMons mod_extract_import;
    std::string mod_extract_title;
    std::string mod_extract_text;
    std::string mod_extract_choose;
    std::string mod_extract_source;
    std::string mod_extract_stays;
    std::string mod_extract_confirm;

    std::function<bool(const Path& slot, const std::string& disc, EditView& view, Text& error)> edit_open;
    // Returns why the value can't be used, or nothing when it is taken.
    std::function<Text(const std::string& key, const std::string& value, EditView& view)> edit_set;
    std::function<void(EditView& view)> edit_reword; // puts the texts into the current language, and keeps the changes
    std::function<void(EditView& view)> edit_revert;
    std::function<TradeResult(EditView& view)> edit_save;
    std::function<void()> edit_close;

    std::string trade_label = "GBA trade";
    std::string trade_text;
    std::string save_file_name = "save.gci";
    Path save_bin_folder; // takes what is deleted in place of the trash
  };

  using Stopped = std::function<bool()>;

  std::string name;
  std::string display_name;
  Text subtitle;
  std::string short_name;
  std::string disc_id;
  Text disc_requirement;
  std::string command_line_disc;
  std::vector<std::string> launcher_arguments;
  std::string data_folder_note;          // how the data folder was chosen
  std::filesystem::path stand_in_folder; // set when the player's own couldn't be set up; the note tells why
  std::filesystem::path settings_folder;
  std::filesystem::path mods_folder;
  std::filesystem::path mod_list_file;
  std::filesystem::path game_program;
  std::string launcher_script;
  bool offscreen = false;
  bool player_files_read_only = false; // a test run on the player's own files
  std::string read_only_notice;

  std::string presence_app_id;
  std::string presence_test_endpoint;
  std::string presence_image;
  std::string presence_image_text;
  std::function<std::string()> presence_state;
  std::string presence_details;
  bool presence_allowed = true;

  std::function<void(engine::settings::Registry& registry)> register_settings; // always set

  // `progress` gets the bytes read so far and those in all, and stops the check by returning false.
  std::function<DiscVerdict(const std::string& disc, const std::function<bool(std::uint64_t, std::uint64_t)>& progress)>
      check_disc;                                                                      // always set
  std::function<SaveSummary(const std::string& disc, const StopFlag& stop)> read_save; // always set
  std::function<bool(const std::filesystem::path& setup_file, const std::string& preset, Text& error)> set_looks;

  engine::mods::MediaTest looks_or_sound;
  const engine::modcheck::GameRules* mod_rules = nullptr;
  std::function<bool(const std::string& disc, engine::mods::LoadOptions& options, std::string& error)> open_disc;
  std::function<void()> close_disc;

  std::vector<OwnIcon> own_icons;
  std::filesystem::path backgrounds_folder;
  std::function<bool(const std::string& disc, std::vector<DiscPicture>& pictures, icon::Image& banner,
                     const StopFlag& stop, std::string& error)>
      read_disc_pictures;
  // Starts the game program hidden, and calls `start` before it does.
  std::function<bool(const std::string& disc, const std::string& disc_id, const std::function<void()>& start,
                     const Stopped& stop, std::string& error)>
      render_pictures;
  std::function<bool(const std::string& disc, const std::function<void(std::uint32_t, std::uint32_t)>& progress,
                     const Stopped& stop, std::string& error)>
      prepare_shaders;
  std::filesystem::path icons_folder;

  std::filesystem::path restart_program;
  std::string app_id;
  std::filesystem::path shortcut_folder;
  std::filesystem::path reports_folder;
  std::filesystem::path logs_folder;
  std::filesystem::path recordings_folder;
  std::filesystem::path card_backups_folder;
  std::function<std::filesystem::path(const std::string& card)> card_folder_of_key;

  Saves saves;
  ExtraAssets extra;
  Updates updates;
};

} // namespace launcher
