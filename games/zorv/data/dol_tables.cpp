/*
 * Lists tables of the main program by name, start address and size in bytes, in a constant array
 * that callers see through a span.
 */
#include "games/zorv/data/dol_tables.h"

namespace zorv::data {
namespace {

// Address and size give the end, and some tables touch: "common_fnt" ends at 0x80377890 + 0x730 =
// 0x80377FC0, where "common_tbl" begins.
constexpr DolTable kTables[] = {
    {"dspSlave", 0x80409040, 0x1EC0},          {"resident_fnt", 0x8032EE80, 0x48A10},
    {"common_fnt", 0x80377890, 0x730},         {"common_tbl", 0x80377FC0, 0x178BC},
    {"system_error_fnt", 0x804E7F9C, 0x8},     {"system_error_tbl", 0x8038F87C, 0x364},
    {"debug_menu_fnt", 0x803B1A94, 0x10984},   {"debug_menu_tbl", 0x8038FBE0, 0x21EB4},
    {"uv_cmn_win_00", 0x803D5280, 0x6E0},      {"tex_warning", 0x803D5960, 0x21480},
    {"tex_warning_pstar", 0x803F6DE0, 0x3980}, {"uv_cmn_csr_00", 0x803FA760, 0x1680},
    {"uv_common_icon_00", 0x803FBDE0, 0x1C0},  {"_memcardBannerImage", 0x802F4D08, 0x1800},
    {"_memcardIconImage", 0x802F6508, 0x2200},
};

} // namespace

std::span<const DolTable> DolTables() { return kTables; }

} // namespace zorv::data
