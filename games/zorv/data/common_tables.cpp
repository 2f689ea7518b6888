/*
 * Describes the layout of the game's tables: each field's offset, count and stride, both in the
 * console's record and in the PC's. Tables lists the parts of each record by hand, and on the
 * first call of DescribedTables a Description walks through each list and adds up the offsets, so
 * the order of the parts is the layout. The descriptions live in static storage, so the pointers
 * given out stay good until the program ends.
 */
#include "games/zorv/data/common_tables.h"

#include "base/bytes.h"

#include <algorithm>
#include <vector>

namespace zorv::data {
namespace {

// One field, or small records of a few fields that stand one behind another.
struct Part {
  std::uint16_t records = 0; // 0 for a single field
  std::vector<DataFieldDesc> fields{};
};

// Offsets start at 0 and are set by Description::Add as it goes through the parts. The stride
// stays 0 for a field outside records.
Part Field(const char* name, std::uint32_t kind, std::uint16_t count) {
  return {
      0,
      {{.name = name, .kind = kind, .count = count, .gc_offset = 0, .pc_offset = 0, .gc_stride = 0, .pc_stride = 0}}};
}
Part U8(const char* name, std::uint16_t count = 1) { return Field(name, kDataFieldU8, count); }
Part U16(const char* name, std::uint16_t count = 1) { return Field(name, kDataFieldU16, count); }
Part U32(const char* name, std::uint16_t count = 1) { return Field(name, kDataFieldU32, count); }
Part Address(const char* name) { return Field(name, kDataFieldAddress, 1); }
Part Address32(const char* name) { return Field(name, kDataFieldAddress32, 1); }

// Takes the first field of each part, so the parts given here have to be single fields. Their own
// counts are lost: Add puts the number of records there.
Part Records(std::uint16_t count, const std::vector<Part>& fields) {
  Part records = {count, {}};
  for (const Part& field : fields) records.fields.push_back(field.fields.front());
  return records;
}

// The fields stand without gaps in the console's record.
struct Table {
  const char* name;
  // Written by hand next to the parts, and has to be their sum, since the offsets come from the
  // parts and the row size from here. For item_data_prime: 6 + 10 + 12 + 8 + 4 = 40.
  std::uint32_t gc_size;
  std::vector<Part> parts;
};

// catalog.cpp finds several fields by their exact names, among them name, value, groupID and
// trainerInfo.ids, so a new spelling here has to be made there too. A name with dots or commas,
// such as a,b,c, may cover several values that share one field.
const std::vector<Table>& Tables() {
  static const std::vector<Table> tables = {
      {"vorling_data",
       292,
       {U8("growDataId"),
        U8("get"),
        U8("sexRatio"),
        U8("unk0"),
        U16("giveExp"),
        U16("initFriend"),
        U16("height"),
        U16("weight"),
        U16("voice"),
        U16("nakigoeId"),
        U16("shout"),
        U16("numVorling"),
        U16("numZukan"),
        U8("unk2", 2),
        U32("name"),
        U32("typeName"),
        U32("doc"),
        U32("mitaFlag"),
        U32("tukamaetaFlag"),
        U32("pkxDataId"),
        U8("zokuseiDataId", 2),
        U8("tokuseiDataId", 2),
        U8("wazaMcn", 58),
        U8("teachWaza", 12),
        U16("itemDataId", 2),
        U16("kowaza", 8),
        U16("basisStatus", 12),
        Records(5, {U8("sinka.kind"), U8("sinka.pad"), U16("sinka.buff"), U16("sinka.vorlingDataId")}),
        Records(20, {U8("waza.level"), U8("waza.pad"), U16("waza.dataId")}),
        Records(2, {U8("cgData.color"), U8("cgData.pad"), U16("cgData.spriteId"), U32("cgData.zibbbodyId")})}},
      {"item_data_index", 2, {U16("value")}},
      {"legendVorlingData", 2, {U16("value")}},
      {"mball_data", 2, {U16("value")}},
      {"pdavorlingsortdata", 2, {U16("value")}},
      {"shopGoods", 2, {U16("value")}},
      {"snd_test_bgm", 2, {U16("value")}},
      {"snd_test_env", 2, {U16("value")}},
      {"snd_test_nakigoe", 2, {U16("value")}},
      {"snd_test_se", 2, {U16("value")}},
      {"tutorialdata", 2, {U16("value")}},
      {"msg_palette", 4, {U8("rgba", 4)}},
      {"item_data_prime",
       40,
       {U8("kind"), U8("important"), U8("useful"), U8("field_03"), U8("itemEffectParam"), U8("padding_05"),
        U16("price"), U16("coupon"), U16("itemSoubiDataId"), U16("fightUseKoukaDataId"), U16("padding_0E"), U32("name"),
        U32("doc"), U32("buff"), Address32("fieldUseFunc"), Address32("battleUseFunc"), U8("useFriend", 3),
        U8("padding_27")}},
      {"waza_data",
       56,
       {U8("pri"),
        U8("pp"),
        U8("zokuseiDataId"),
        U8("rangeId"),
        U8("avg"),
        U8("addFightKoukaAvg"),
        U8("dageki"),
        U8("mamoru"),
        U8("majikku"),
        U8("yokodori"),
        U8("oumugaesi"),
        U8("oujanosirusi"),
        U8("yubiwohuru"),
        U8("monomane"),
        U8("nekonote"),
        U8("negoto"),
        U8("bouon"),
        U8("pressure"),
        U8("hidenFlag"),
        U8("darkWazaKind"),
        U8("riskFlag"),
        U8("compatible"),
        U8("unk16", 2),
        U16("iryoku"),
        U16("fightKoukaDataId"),
        U16("seqId"),
        U16("wazaFuncDataId"),
        U32("name"),
        U32("fightAttackTunagiMsgId"),
        U32("fightAttackMsgId"),
        U32("doc"),
        U32("wazawzxdataId"),
        U8("typeId", 3),
        U8("pad37")}},
      {"vorling_seikaku_data",
       40,
       {U8("reliveFightout"), U8("reliveWalk"), U8("reliveCall"), U8("reliveSodateya"), U8("reliveNadenade"),
        U8("phyAtkRateDataId"), U8("phyDefRateDataId"), U8("speAtkRateDataId"), U8("speDefRateDataId"),
        U8("nimblenessRateDataId"), U8("unk0A", 10), U32("name"), U8("unk18", 16)}},
      {"vorling_seikaku_rate_data", 2, {U8("kake"), U8("waru")}},
      {"fight_encount_data",
       60,
       {U8("fightKind"), U8("trainer"), U8("vorling"), U8("entry"), U8("zenmetuFlag"), U8("unk5"),
        U16("fightFloorDataId"), U16("diskId"), U8("unkA", 2), U32("fightName"), U32("bgmSndId"), U32("wipeId"),
        U32("syoukaiWzxDataId"), Records(4, {U32("trainerInfo.ids"), U32("trainerInfo.gsInputDevice")})}},
      {"fight_floor_data",
       24,
       {U8("tikeiDataId"), U8("unk1"), U16("floorDataId"), U32("name"), U32("syoukaiWzxDataId"), U32("bgmSndId"),
        U32("envSndId"), U16("fightSideDataId", 2)}},
      {"fight_kind_data", 32, {U8("flags", 28), U32("name")}},
      {"fight_side_data",
       20,
       {U16("yrot"), U8("unk2", 2), U32("fightTrainerStatusMenuDataId", 2), U32("fightoutVorlingStatusMenuDataId", 2)}},
      {"fight_trainer_kind_data", 12, {U16("syoukinBairitu"), U8("unk2", 2), U32("prefixName"), U32("bgmSndId")}},
      {"fight_type_data", 8, {U8("type"), U8("entryVorlingNum"), U8("fightoutVorlingNum"), U8("unk3"), U32("name")}},
      {"zokusei_data",
       48,
       {U8("wazaKind"), U8("unk1"), U16("spriteID"), U16("smallSpriteID"), U8("unk6", 2), U32("name"),
        U16("wazaJoutai", 18)}},
      {"worldmapZORV_data",
       36,
       {U16("camera"), U16("npc"), U32("flag"), U32("selectIndex"), U32("model"), U32("snap"), U32("motion"),
        U32("pad18"), U32("floorID"), U32("msgID")}},
      {"wazaoshie_data", 12, {U16("id"), U16("pad2"), U32("mission"), U32("flag")}},
      {"menu_se", 12, {U16("sndId", 6)}},
      {"undertakerdata",
       108,
       {U16("threshold..limit", 6), U32("flagStart..flagSide", 10),
        Records(7, {U16("places.weight"), U16("places.id"), U32("places.msgID")})}},
      {"relivehall_data", 74, {U8("alpha"), U8("unk1"), U16("steps"), U16("scale"), U8("parts", 68)}},
      {"char_name", 8, {U16("hearFlag"), U8("unk2", 2), U32("nameID")}},
      {"floor_event_list", 28, {U8("type"), U8("pad1"), U16("floorID"), U32("arg"), U32("script"), U32("args", 4)}},
      {"message_se", 4, {U16("a"), U16("b")}},
      {"vorling_menu_animation", 4, {U8("id"), U8("pad"), U16("index")}},
      {"ribbon_data", 8, {U32("unk0"), U32("msgID")}},
      {"floorsoundTbl", 12, {U8("kind"), U8("volume"), U16("floorId..flagId", 5)}},
      {"snd_data",
       12,
       {U8("group/reverb (bits)"), U8("vol"), U8("env..f6 (bits)"), U8("b3"), U16("fxid"), U16("file"),
        Address("work")}},
      {"snd_file", 12, {U32("a,b,c", 3)}},
      {"snd_wave_data", 24, {U8("b0"), U8("loaded"), U16("gid"), U32("pad[0..3]", 4), Address32("pad[4] (file name)")}},
      {"snd_rev_data", 24, {U32("coloration..crosstalk", 6)}},
      {"flag_data", 6, {U8("level/length (bits)"), U8("unk1"), U16("pos"), U16("next")}},
      {"flag_level", 8, {U32("numWords"), Address("bits")}},
      {"flag_etc",
       32,
       {U8("type"), U8("unk1"), U16("floor"), U16("zibbdoru"), U8("unk6", 2), U32("flagValue"), U32("script"), U32("x"),
        U32("y"), U32("z"), U32("msg")}},
      {"floordata",
       64,
       {U8("area"), U8("kind"), U16("floorID"), U32("mapResID"), Address("gfx"), Address("chars"), Address("positions"),
        Address("fieldCamera"), U32("placeName"), Address32("preFunc"), Address32("mainFunc"), Address32("postFunc"),
        Address("offscreen"), U32("groupID", 5)}},
      {"floor_tresure_list",
       28,
       {U8("kind/type (bits)"), U8("count"), U16("angle..flagB", 4), U8("unkA", 2), U32("item"), U32("x,y,z", 3)}},
      {"floor_door_list",
       24,
       {U8("openAnim..pad9", 10), U16("collisionId..closeFlag", 4), U8("pad12", 2), U32("resourceId")}},
      {"deckdata_virtual",
       60,
       {U8("unk0..unk3", 4), U16("fightFloorDataId"), U8("unk6", 2), U32("allyDeck..flag", 6),
        U8("allyJoutai, enemyJoutai", 12), Records(4, {U8("items.num"), U8("items.unk1"), U16("items.id")})}},
      {"esabadata", 28, {U32("flagNum..flag14", 6), Address("table")}},
      {"esabavorlingdata_E1_top", 8, {Address("head"), Address("entries")}},
      {"esabavorlingdata_E2_top", 8, {Address("head"), Address("entries")}},
      {"esabavorlingdata_E3_top", 8, {Address("head"), Address("entries")}},
      {"esabavorlingdata_EX_top", 8, {Address("head"), Address("entries")}},
      {"esabavorlingdata_E1", 12, {U8("minLevel"), U8("maxLevel"), U16("id"), U32("prob, rate", 2)}},
      {"esabavorlingdata_E2", 12, {U8("minLevel"), U8("maxLevel"), U16("id"), U32("prob, rate", 2)}},
      {"esabavorlingdata_E3", 12, {U8("minLevel"), U8("maxLevel"), U16("id"), U32("prob, rate", 2)}},
      {"esabavorlingdata_EX", 12, {U8("minLevel"), U8("maxLevel"), U16("id"), U32("prob, rate", 2)}},
      {"esabaappdata", 24, {U16("limitA..pad", 6), U32("unkC, flagKind, flagCheck", 3)}},
      {"zibb_face", 8, {U8("rareFlag (bits)"), U8("unk1", 3), U32("texID")}},
      {"bingo_data",
       184,
       {U8("no..unk6", 16), U16("score", 10),
        Records(14, {U8("panel.type"), U8("panel.tokusei"), U8("panel.seikaku"), U8("panel.sex"), U16("panel.no"),
                     U16("panel.waza"), U16("panel.hosei")}),
        U8("grid", 6), U8("unkB6", 2)}},
      {"peopleInfoData",
       52,
       {U8("talkSe.. (bits)"), U8("neckIndex, chestIndex, unk3", 3), U32("modelResID"),
        U32("walkLength..talkDistance", 8), U8("speakParts, blinkParts, unk33", 12)}},
      {"table_res", 4, {Address("resource")}},
      {"vorling_dp_filter_data", 1, {U8("value")}},
      {"worldmapZORV_msgdata", 76, {U32("etc"), U32("msg", 18)}},
      {"worldmap_cameradata", 28, {U32("pos, a, b, c, fov", 7)}},
      {"shopData", 4, {U8("unk0"), U8("mode"), U16("goodsIdx")}},
      {"shopExchanger", 76, {U8("se"), U8("pad", 3), U32("msg", 18)}},
      {"shopSalesman", 60, {U8("se"), U8("pad", 3), U32("msg", 14)}},
      {"mailData", 20, {U32("senderName, subject, contents, attachFileGroup, openFlag", 5)}},
      {"trainer_face_data", 20, {U16("id"), U8("unk2", 2), U32("bigFace", 2), U32("smallFace", 2)}},
      {"fight_trainer_ai_value_addsub_data",
       20,
       {U32("value"), U32("koudouName"), U32("prefixName"), U32("name"), U32("unk10")}},
      {"fight_trainer_vorling_part_data", 24, {U32("name"), U8("unk4", 4), U8("wazaTypeRevise", 14), U8("unk16", 2)}},
  };
  return tables;
}

// Lays out the fields of one table and owns them.
class Description {
public:
  // Looks at the first field of each part only, which is enough because no records above hold an
  // Address. An Address32 doesn't count as a pointer here.
  explicit Description(const Table& table)
      : has_pointers_(std::any_of(table.parts.begin(), table.parts.end(),
                                  [](const Part& part) { return part.fields.front().kind == kDataFieldAddress; })) {
    for (const Part& part : table.parts) Add(part);
    // This has to follow the loop: fields_ may move its storage while it grows, and data() would
    // then point to the old one. With pointers the PC's record is rounded up to 8, so that in a
    // row of records the pointers of the next one are aligned as well.
    table_ = {
        .name = table.name,
        .gc_size = table.gc_size,
        .pc_size = has_pointers_ ? base::RoundUp(pc_size_, 8) : pc_size_,
        .fields = fields_.data(),
        .field_count = static_cast<std::uint32_t>(fields_.size()),
    };
  }

  const DataTableDesc& table() const { return table_; }

private:
  // Appends one part at the current end of both records. In the console's record of vorling_data
  // the fields up to basisStatus take 166 bytes, so the five sinka records start there: their
  // fields get the offsets 166, 167, 168 and 170.
  void Add(const Part& part) {
    const std::uint32_t start = gc_size_;
    for (DataFieldDesc field : part.fields) {
      const DataFieldSizes sizes = DataTable_SizesOf(field.kind);
      // Only the PC's side gets gaps. In flag_level the address stands at 4 in the console's
      // record; with 8-byte pointers it moves to 8 in the PC's, and the record grows from 8 to 16
      // bytes.
      if (has_pointers_) pc_size_ = base::RoundUp(pc_size_, sizes.pc);
      field.gc_offset = gc_size_;
      field.pc_offset = pc_size_;
      if (part.records != 0) field.count = part.records;
      // A record's field takes one element here, as its repeats lie a whole record apart; a plain
      // field takes all its elements at once.
      const std::uint32_t elements = part.records != 0 ? 1 : field.count;
      gc_size_ += sizes.gc * elements;
      pc_size_ += sizes.pc * elements;
      fields_.push_back(field);
    }
    if (part.records == 0) return;

    // The loop has gone through one record, so this is its size: 1 + 1 + 2 + 2 = 6 for sinka.
    const std::uint32_t record_size = gc_size_ - start;
    // Goes back over the fields that this part has just added, which are the last ones in fields_.
    for (std::size_t i = fields_.size() - part.fields.size(); i < fields_.size(); ++i) {
      // One stride serves both sides because no table above has both records and an Address.
      fields_[i].gc_stride = fields_[i].pc_stride = static_cast<std::uint16_t>(record_size);
    }
    // The first record is already counted. For sinka, 4 more of 6 bytes lead from 172 to 196,
    // where the waza records start.
    gc_size_ += record_size * (part.records - 1U);
    pc_size_ += record_size * (part.records - 1U);
  }

  bool has_pointers_; // then every PC field lies at a multiple of its size
  std::uint32_t gc_size_ = 0;
  std::uint32_t pc_size_ = 0;
  std::vector<DataFieldDesc> fields_;
  DataTableDesc table_{};
};

} // namespace

std::span<const DataTableDesc* const> DescribedTables() {
  // Built once and in place. A copy of a Description would keep pointing at the fields of the
  // original, so don't copy one or return it by value.
  static const std::vector<Description> descriptions(Tables().begin(), Tables().end());
  // Runs after descriptions is complete, and that vector doesn't change again, so its elements
  // keep their addresses.
  static const std::vector<const DataTableDesc*> tables = [] {
    std::vector<const DataTableDesc*> list;
    for (const Description& description : descriptions) list.push_back(&description.table());
    return list;
  }();
  return tables;
}

const DataTableDesc* FindDescribedTable(std::string_view name) {
  const auto tables = DescribedTables();
  // The name sought is a string view, so this compares the letters and not the pointers; upper and
  // lower case differ.
  const auto found = std::find_if(tables.begin(), tables.end(), [&](const auto* table) { return table->name == name; });
  return found == tables.end() ? nullptr : *found;
}

} // namespace zorv::data
