/*
 * Builds the catalogue of the game's tables, texts and names from the player's disc. Builder adds
 * the tables first, those of the common module and then those in archives and the main program;
 * next come the places of the texts. The name lists must come last, as they read message numbers
 * from table rows and look these up in the texts. Archive entries go through a cache in the
 * builder, so each is asked for once.
 */
#include "games/zorv/data/catalog.h"

#include "engine/formats/archive_list.h"
#include "engine/i18n/i18n.h"
#include "games/zorv/data/common_tables.h"
#include "games/zorv/data/disc_tables.h"
#include "games/zorv/data/dol_tables.h"
#include "games/zorv/data/known_discs.h"
#include "games/zorv/data/message_bank.h"
#include "games/zorv/data/module_tables.h"
#include "platform/disc/disc_file.h"
#include "platform/disc/dol.h"
#include "platform/disc/sha1.h"

#include <algorithm>
#include <optional>

namespace zorv::data {
namespace {

namespace toc = engine::formats::toc;

using engine::i18n::Tr;
using engine::mods::DataField;
using engine::mods::DataPlace;
using engine::mods::DataTable;
using engine::mods::NameList;

constexpr const char* kCommonArchive = "common.fsys";
constexpr const char* kCommonModule = "common_rel";
constexpr const char* kMainProgram = "main.dol";
constexpr std::uint32_t kAddedTexts = 2000; // the group of their numbers

// What the description of a table's rows doesn't tell.
struct TableTraits {
  std::string name;
  std::vector<std::string> other_names{};
  std::string names{}; // the list that names its rows
  std::string kind{};
  std::vector<std::string> settings{};
  std::string number_field{};
  std::string number_table{};
  bool grows = true;
};

const std::vector<TableTraits>& Traits() {
  static const std::vector<TableTraits> traits = {
      {.name = "vorling_data",
       .other_names = {"vorling", "species"},
       .names = "species",
       .kind = "species",
       .settings = {"face", "model", "cry", "dex"}},
      {.name = "waza_data",
       .other_names = {"moves", "move"},
       .names = "move",
       .kind = "move",
       .settings = {"animation", "animation_attack", "animation_damage", "animation_status"}},
      {.name = "item_data_prime",
       .other_names = {"items", "item"},
       .names = "item_row",
       .kind = "item",
       .number_table = "item_data_index"},
      {.name = "item_data_index", .names = "item", .grows = false},
      {.name = "floordata", .other_names = {"floors", "floor"}, .names = "floor", .number_field = "floorID"},
      {.name = "flag_data", .other_names = {"flags", "flag"}},
      {.name = "floor_door_list"},
      {.name = "floor_tresure_list"},
      {.name = "floor_event_list"},
      {.name = "floorsoundTbl"},
      {.name = "fight_encount_data"},
      {.name = "snd_file"},
      {.name = "snd_data"},
      {.name = "zibb_face"},
      {.name = "vorling_seikaku_data", .names = "nature", .grows = false},
      {.name = "zokusei_data", .names = "type", .grows = false},
      {.name = "tm_moves", .other_names = {"item_waza_machine_no"}, .grows = false},
      {.name = "story_trainers", .names = "story_trainer", .grows = false},
  };
  return traits;
}

// The match is on the whole name, so a field such as msgID stays a plain number.
bool IsText(std::string_view field) {
  constexpr std::string_view kTexts[] = {"name", "typeName", "doc", "fightName", "prefixName", "placeName"};
  return std::ranges::find(kTexts, field) != std::end(kTexts);
}

// Takes the console's width, offset and stride, since the catalogue reads the disc's bytes and not
// the PC's records. Addresses can't be edited. A text field is a single 32-bit number with one of
// the names in IsText.
DataField FieldFrom(const DataFieldDesc& description) {
  const bool is_address = description.kind == kDataFieldAddress || description.kind == kDataFieldAddress32;
  DataField field = {.name = description.name,
                     .width = static_cast<std::uint8_t>(DataTable_SizesOf(description.kind).gc),
                     .offset = description.gc_offset,
                     .count = description.count,
                     .stride = description.gc_stride,
                     .editable = !is_address,
                     .text = description.kind == kDataFieldU32 && description.count == 1 && IsText(description.name)};
  if (is_address) field.help = Tr("an address that the game sets itself");
  if (field.text) field.help = Tr("the number of a message text");
  return field;
}

// Each trainer of a battle has two numbers in one field.
void SplitTrainers(std::vector<DataField>& fields) {
  const auto whole = std::ranges::find(fields, "trainerInfo.ids", &DataField::name);
  if (whole == fields.end()) return;
  // The copies keep the count and stride of the whole field, so both work for all four trainers of
  // a battle.
  DataField group = *whole;
  group.name = "deckGroup";
  group.bit_offset = 16;
  group.bit_count = 16;
  DataField trainer = *whole;
  trainer.name = "trainerId";
  // In big-endian order the low half of the number comes second: in fight_encount_data the whole
  // field starts at 28 with a stride of 8, so the trainers' numbers lie at 30, 38, 46 and 54.
  trainer.width = 2;
  trainer.offset += 2;
  fields.insert(whole + 1, {group, trainer});
}

class Builder {
public:
  Builder(const engine::mods::EntryReader& read_entry, engine::mods::DataCatalog& catalog)
      : read_entry_(read_entry), catalog_(catalog) {}

  bool Build(std::string& error);

private:
  // Returns null when there is no such entry.
  const base::Bytes* Find(const std::string& archive, const std::string& entry);
  const base::Bytes& Read(const std::string& archive, const std::string& entry);
  const base::Bytes& Program() { return Read(std::string(engine::mods::kProgramArchive), kMainProgram); }

  void AddTable(DataTable table);
  void AddCommonTables(const std::map<std::string, ModuleTable>& places);
  void AddDiscTables();
  void FindProgramTable(const DiscTable& description, DataTable& table);
  void CloseRoomsOfDerivedGame();

  void AddTexts();
  void AddBank(const std::string& archive, const std::string& entry, std::uint32_t offset);
  std::string TextOf(std::uint32_t message);

  void AddNames();
  void AddNamesFromTexts(const char* list, const char* table);
  void AddItemNames();
  void AddRoomNames();
  void AddTrainerNames();
  std::uint32_t Value(const DataTable& table, std::uint32_t row, std::string_view field);

  const engine::mods::EntryReader& read_entry_;
  engine::mods::DataCatalog& catalog_;
  // An empty value marks an entry that the reader didn't find, so it isn't asked for again. The
  // nodes of a map stay in place, so references from Find and Read hold while further entries are
  // added.
  std::map<std::pair<std::string, std::string>, std::optional<base::Bytes>> entries_;
};

const base::Bytes* Builder::Find(const std::string& archive, const std::string& entry) {
  const auto [found, is_new] = entries_.try_emplace({archive, entry});
  if (base::Bytes bytes; is_new && read_entry_(archive, entry, bytes)) found->second = std::move(bytes);
  return found->second ? &*found->second : nullptr;
}

const base::Bytes& Builder::Read(const std::string& archive, const std::string& entry) {
  // Callers get empty bytes for a missing entry and need no test of their own: no rows, no bank
  // and no names come out of it.
  static const base::Bytes nothing;
  const base::Bytes* found = Find(archive, entry);
  return found == nullptr ? nothing : *found;
}

void Builder::AddTable(DataTable table) {
  const auto traits = std::ranges::find(Traits(), table.name, &TableTraits::name);
  if (traits != Traits().end()) {
    table.other_names = traits->other_names;
    table.names = traits->names;
    table.kind = traits->kind;
    table.settings = traits->settings;
    table.number_field = traits->number_field;
    table.number_table = traits->number_table;
    table.grows = traits->grows;
  }
  // Fields are matched by name, so SplitTrainers has to run before this for its two new fields to
  // get their lists.
  for (DataField& field : table.fields) field.names = NamesOfValues(table.name, field.name);
  catalog_.tables.push_back(std::move(table));
}

void Builder::AddCommonTables(const std::map<std::string, ModuleTable>& places) {
  for (const DataTableDesc* description : DescribedTables()) {
    // Each described table goes into the catalogue even when the module has no place for it. There
    // is then nothing to read, but the name builders can use FindTable's result without a test.
    DataTable table = {.name = description->name, .row_size = description->gc_size};
    for (const DataFieldDesc& field : std::span(description->fields, description->field_count)) {
      table.fields.push_back(FieldFrom(field));
    }
    SplitTrainers(table.fields);
    if (const auto place = places.find(table.name); place != places.end()) {
      table.places = {{kCommonArchive, kCommonModule, place->second.offset}};
      table.row_count = place->second.row_count;
    }
    AddTable(std::move(table));
  }
}

void Builder::AddDiscTables() {
  for (const DiscTable& description : DiscTables()) {
    DataTable table = {.name = description.name,
                       .row_size = description.row_size,
                       .fields = description.fields,
                       .outside_common_rel = true};
    for (const std::string& archive : description.archives) {
      const std::size_t size = Read(archive, description.name).size();
      // A missing entry gives 0 rows and is passed over, as is one with a broken last row: at 20
      // bytes a row, 400 bytes make 20 rows, while 410 are refused.
      const auto rows = static_cast<std::uint32_t>(size / description.row_size);
      if (rows == 0 || size % description.row_size != 0) continue;
      // The first accepted archive sets the row count, and copies in further archives must agree,
      // because one count serves all places.
      if (!table.places.empty() && rows != table.row_count) continue;
      table.places.push_back({archive, description.name, 0});
      table.row_count = rows;
    }
    if (description.archives.empty()) FindProgramTable(description, table);
    AddTable(std::move(table));
  }
}

// Another edition has something else at the address: the bytes there are the table only if all its numbers are those of
// moves.
void Builder::FindProgramTable(const DiscTable& description, DataTable& table) {
  const base::Bytes& program = Program();
  const std::uint32_t size = description.row_count * description.row_size;
  std::uint32_t offset = 0;
  // Turns the address in memory into an offset in the file. The whole table must be found there,
  // or it stays without a place.
  if (!PortDol_Find(program.data(), program.size(), description.address, size, &offset)) return;
  // The moves come from the common module, so AddCommonTables has to run before AddDiscTables.
  const DataTable* moves = catalog_.FindTable("waza_data");
  for (std::uint32_t row = 0; row < description.row_count; ++row) {
    const base::ByteView bytes = base::BigEndian(program).Slice(offset + row * description.row_size);
    const std::uint32_t move = engine::mods::ReadDataField(bytes, description.fields.front(), 0);
    // Move 0 doesn't count. If waza_data had 355 rows, the numbers 1 to 354 would pass, and a
    // single 355 would turn the table down.
    if (moves == nullptr || move == 0 || move >= moves->row_count) return;
  }
  // Set only after the last row has passed, so a refused table is still listed but has no place.
  table.places = {{std::string(engine::mods::kProgramArchive), kMainProgram, offset}};
  table.row_count = description.row_count;
}

// The game derived from this one has no room for rooms of mods.
void Builder::CloseRoomsOfDerivedGame() {
  // A SHA-1 has 20 bytes, so 40 hexadecimal digits and the closing zero.
  char digest[41] = "";
  PortSha1Hex(Program().data(), Program().size(), digest);
  if (std::string_view(digest) != kTessivDisc.main_program) return;
  for (DataTable& table : catalog_.tables) {
    // AddTable has set this from the traits, so the change has to come after the tables are added.
    if (table.name == "floordata") table.grows = false;
  }
}

void Builder::AddBank(const std::string& archive, const std::string& entry, std::uint32_t offset) {
  const base::ByteView bank = base::BigEndian(Read(archive, entry)).Slice(offset);
  // Entries that aren't message banks are passed over here, so AddTexts can offer whatever the
  // archive holds.
  if (IsMessageBank(bank)) catalog_.texts.places.push_back({archive, entry, offset});
}

void Builder::AddTexts() {
  // Asks for #0, #1 and so on until an entry isn't found, so a gap would end the search.
  std::string entry = "#0";
  for (int i = 0; Find(kCommonArchive, entry) != nullptr; entry = "#" + std::to_string(++i)) {
    AddBank(kCommonArchive, entry, 0);
  }
  const auto tables = DolTables();
  const auto texts = std::ranges::find(tables, std::string_view("common_tbl"), &DolTable::name);
  std::uint32_t offset = 0;
  if (PortDol_Find(Program().data(), Program().size(), texts->address, texts->size, &offset)) {
    AddBank(std::string(engine::mods::kProgramArchive), kMainProgram, offset);
  }
  catalog_.texts.read = ReadMessage;
  catalog_.texts.write = ChangeMessages;
  catalog_.texts.check = CheckMessageText;
  catalog_.texts.languages = {"us", "ge", "fr", "it", "sp", "jp"};
  catalog_.added_text_base = kAddedTexts;
}

// The first bank that has the message wins, in the order in which AddTexts put the places:
// common.fsys, then the main program.
std::string Builder::TextOf(std::uint32_t message) {
  std::string text;
  for (const DataPlace& place : catalog_.texts.places) {
    if (ReadMessage(base::BigEndian(Read(place.archive, place.entry)).Slice(place.offset), message, text)) break;
  }
  return text;
}

// Reads the first element of a field. An unknown field, a table without a place or a row past the
// end gives 0, which AddNamesFromTexts takes for no text.
std::uint32_t Builder::Value(const DataTable& table, std::uint32_t row, std::string_view field) {
  const auto found = std::ranges::find(table.fields, field, &DataField::name);
  if (found == table.fields.end() || table.places.empty() || row >= table.row_count) return 0;
  const DataPlace& place = table.places.front();
  // For example, row 3 of 40-byte rows in a table at 256 starts at 256 + 3 * 40 = 376.
  const std::uint64_t start = place.offset + std::uint64_t{row} * table.row_size;
  const base::ByteView bytes = base::BigEndian(Read(place.archive, place.entry)).Slice(start, table.row_size);
  return engine::mods::ReadDataField(bytes, *found, 0);
}

// Rows without a text have no name.
void Builder::AddNamesFromTexts(const char* list, const char* table_name) {
  NameList names = {.name = list};
  const DataTable& table = *catalog_.FindTable(table_name);
  for (std::uint32_t row = 0; row < table.row_count; ++row) {
    const std::uint32_t message = Value(table, row, "name");
    std::string name = message == 0 ? "" : TextOf(message);
    if (!name.empty()) names.entries.push_back({std::move(name), row});
  }
  catalog_.lists.push_back(std::move(names));
}

// The game calls items by numbers that lead to their rows.
void Builder::AddItemNames() {
  std::map<std::uint32_t, std::string> names_of_rows;
  // item_row has to be built before this, which the order in AddNames sees to.
  for (const NameList::Entry& entry : catalog_.FindList("item_row")->entries) names_of_rows[entry.number] = entry.name;
  NameList names = {.name = "item"};
  const DataTable& index = *catalog_.FindTable("item_data_index");
  for (std::uint32_t number = 1; number < index.row_count; ++number) {
    // If number 13 holds the value 7, the name of row 7 is listed under 13. Several numbers may
    // lead to one row, and a row without a name gives no entry.
    const auto name = names_of_rows.find(Value(index, number, "value"));
    if (name != names_of_rows.end()) names.entries.push_back({name->second, number});
  }
  catalog_.lists.push_back(std::move(names));
}

// Rooms are called by the names of their archives.
void Builder::AddRoomNames() {
  NameList names = {.name = "floor"};
  // This comes straight from the open disc and not through read_entry_. Without the file the list
  // is still added, but empty.
  const std::optional<base::Bytes> content = port_disc::ReadOriginalFile("Jnfsys.toc");
  toc::Toc list;
  if (content && toc::Read(*content, list)) {
    const DataTable& rooms = *catalog_.FindTable("floordata");
    for (std::uint32_t row = 0; row < rooms.row_count; ++row) {
      std::string name = toc::ArchiveName(list, Value(rooms, row, "groupID"));
      if (!name.empty()) names.entries.push_back({std::move(name), row});
    }
  }
  catalog_.lists.push_back(std::move(names));
}

void Builder::AddTrainerNames() {
  NameList names = {.name = "story_trainer"};
  const base::BigEndian texts(Read(kTeamArchive, kTrainerNames));
  std::uint32_t row = 0;
  // The names stand one behind another, each closed by a zero byte, and an empty one still takes
  // up a row. For an empty name, Abc and De, the starts are 0, 1 and 5, so Abc is row 1 and De is
  // row 2.
  for (std::uint64_t at = 0; at < texts.size(); ++row) {
    const std::string_view name = texts.Text(at);
    if (!name.empty()) names.entries.push_back({std::string(name), row});
    at += name.size() + 1;
  }
  catalog_.lists.push_back(std::move(names));
}

void Builder::AddNames() {
  AddNamesFromTexts("species", "vorling_data");
  AddNamesFromTexts("move", "waza_data");
  AddNamesFromTexts("item_row", "item_data_prime");
  AddItemNames();
  AddNamesFromTexts("nature", "vorling_seikaku_data");
  AddNamesFromTexts("type", "zokusei_data");
  AddRoomNames();
  AddTrainerNames();
}

bool Builder::Build(std::string& error) {
  const std::map<std::string, ModuleTable> places = FindModuleTables(Read(kCommonArchive, kCommonModule));
  // Nothing has been added yet, so the catalogue is still empty when this fails.
  if (places.empty()) {
    error = Tr("the disc's \"common.fsys\" doesn't hold the game's tables");
    return false;
  }
  AddCommonTables(places);
  AddDiscTables();
  CloseRoomsOfDerivedGame();
  AddTexts();
  AddNames();
  return true;
}

} // namespace

bool BuildDataCatalog(const engine::mods::EntryReader& read_entry, engine::mods::DataCatalog& catalog,
                      std::string& error) {
  // Builder only appends, so what an earlier call left has to go first.
  catalog = {};
  return Builder(read_entry, catalog).Build(error);
}

} // namespace zorv::data
