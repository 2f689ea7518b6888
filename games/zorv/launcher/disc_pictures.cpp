// Cuts icons and backgrounds out of the pictures on the player's disc.
#include "engine/i18n/i18n.h"
#include "games/zorv/data/disc_entries.h"
#include "games/zorv/launcher/disc.h"
#include "games/zorv/port/main_program.h"
#include "platform/disc/disc.h"
#include "platform/disc/disc_file.h"
#include "platform/disc/disc_lease.h"

namespace zorv {
namespace {

using engine::i18n::TrLater;
using launcher::icon::Image;
namespace icon = launcher::icon;

// Which part of a decoded texture is kept. The two top cuts keep a square as wide as the picture,
// and the two visible ones trim it.
enum class Cut { kWhole, kTopSquare, kVisible, kVisibleTop };

struct DiscTexture {
  const char* id = "";
  const char* label = ""; // in English
  const char* archive = "";
  const char* entry = "#0"; // the first one
  Cut cut = Cut::kWhole;
  bool behind_table = false; // the entry begins with a table that says where the texture lies
};

constexpr DiscTexture kIcons[] = {
    {"shadow_aerolith_face", TrLater("Shadow Aerolith (face)"), "zibb_face.fsys", "face249dark", Cut::kTopSquare},
    {"shadow_aerolith_icon", TrLater("Shadow Aerolith (party icon)"), "zibb_dance.fsys", "darkaerolith",
     Cut::kVisibleTop, true},
    {"aerolith_body", "Aerolith", "zibb_body.fsys", "body249", Cut::kVisible},
    {"tamsel_face", TrLater("Tamsel (face)"), "zibb_face.fsys", "face133", Cut::kTopSquare},
    {"tamsel_icon", TrLater("Tamsel (party icon)"), "zibb_dance.fsys", "tamseli", Cut::kVisibleTop, true},
    {"solvane_face", TrLater("Solvane (face)"), "zibb_face.fsys", "face196", Cut::kTopSquare},
    {"noctarr_face", TrLater("Noctarr (face)"), "zibb_face.fsys", "face197", Cut::kTopSquare},
    {"hero_face", TrLater("The hero (face)"), "chara_small.fsys", "charaface_small_l_kestel_0101", Cut::kVisible},
};
constexpr DiscTexture kCredits = {.archive = "staffroll.fsys"};
constexpr DiscTexture kBackgrounds[] = {
    {"bg_dunmere_map", TrLater("The map of Dunmere"), "world_map.fsys", "menu_039"},
    {"bg_menu", TrLater("The menus' Zibb Ball pattern"), "title.fsys", "menu_042"},
};

Image CutOut(const Image& image, Cut cut) {
  const bool top = cut == Cut::kTopSquare || cut == Cut::kVisibleTop;
  // Cropping comes before trimming, since trimming may change the width that the square is made
  // from. A picture of 64 by 128 gives its top 64 by 64.
  const Image part = top ? icon::Crop(image, 0, 0, image.width, image.width) : image;
  return cut == Cut::kVisible || cut == Cut::kVisibleTop ? icon::Trim(part) : part;
}

// Returns an empty picture when anything is missing or damaged. Throws `port_disc::ReadFailed`.
Image ReadDiscTexture(const DiscTexture& texture) {
  constexpr std::uint64_t kOffset = 12, kTableSize = 16;
  data::DiscEntries entries;
  const base::Bytes* const bytes = entries.Find(texture.archive, texture.entry);
  if (bytes == nullptr) return {};
  const base::BigEndian entry(*bytes);
  // Bytes 12 to 15 of the table hold the texture's offset, so the entry must have 16 bytes to be
  // asked. A shorter entry is read from 0, as one without a table is.
  const std::uint32_t start = texture.behind_table && entry.Holds(0, kTableSize) ? entry.U32(kOffset) : 0;
  const Image image = icon::DecodeJnTexture(entry.Slice(start));
  return image.empty() ? Image{} : CutOut(image, texture.cut);
}

class Pictures {
public:
  explicit Pictures(std::vector<launcher::GameInfo::DiscPicture>& list) : list_(list) {}

  void Add(const char* id, const char* label, Image image, Image small = {}, bool background = false) {
    // Empty pictures end here, which is how missing or damaged ones are left out without a test in
    // the callers.
    if (image.empty()) return;
    list_.push_back({id, label, std::move(image), std::move(small), background});
  }

  void AddLogos() {
    const Image credits = ReadDiscTexture(kCredits);
    // The rectangles below are measured in a picture of 640 by 480, so another size, or an empty
    // picture, gives no logos.
    if (credits.width != 640 || credits.height != 480) return;
    constexpr int kGlow = 48; // around the letters
    // Lies inside the full logo's rectangle (x 352 to 478 within 160 to 488), and also serves as
    // its small picture.
    const Image name = icon::Crop(credits, 352, 82, 126, 124);
    Add("full_logo", TrLater("Full logo"), icon::AlphaFromBrightness(icon::Crop(credits, 160, 82, 328, 129), kGlow),
        name);
    Add("zorv_logo", TrLater("ZORV logo"), name);
  }

  void AddBanner(Image& banner) {
    // 96 by 32 pixels of two bytes are 6144 bytes, so a file of less than 6176 is refused.
    constexpr std::uint64_t kPixels = 32, kPixelsSize = 96 * 32 * 2;
    const base::Bytes file = port_disc::ReadOriginalFile("opening.bnr").value_or(base::Bytes());
    const base::BigEndian content(file);
    if (!content.Holds(kPixels, kPixelsSize) || content.Text(0, 3) != "BNR") return;
    banner = icon::DecodeRGB5A3(content.Slice(kPixels), 96, 32);
    Add("banner", TrLater("Disc banner"), banner, icon::Crop(banner, 46, 0, 39, 32));
  }

  // The tables of another main program lie elsewhere.
  void AddSaveIcon(std::string& error) {
    // One index byte for each of 32 by 32 pixels, and 256 palette colours of two bytes, both
    // counted from the start of the table.
    constexpr std::size_t kIndices = 1024, kPalette = 8192, kPaletteSize = 512;
    std::size_t size = 0;
    const std::uint8_t* const program = PortDisc_Dol(&size);
    char reason[512] = "";
    if (!PortZORV_LoadDolTables(program, size, reason, sizeof reason)) {
      // This doesn't end the reading: the other pictures still follow, and ReadDiscPictures can
      // return true with this reason in `error`.
      error = std::string("main.dol: ") + reason;
      return;
    }
    const auto* const table = static_cast<const std::uint8_t*>(PortZORV_GetDolTable("_memcardIconImage"));
    if (table == nullptr) return;
    Add("save_icon", TrLater("Save-file icon (Tamsel)"),
        icon::DecodeCI8({table + kIndices, 32 * 32}, {table + kPalette, kPaletteSize}, 32, 32));
  }

private:
  std::vector<launcher::GameInfo::DiscPicture>& list_;
};

} // namespace

bool ReadDiscPictures(const std::string& disc, std::vector<launcher::GameInfo::DiscPicture>& pictures, Image& banner,
                      const launcher::StopFlag& stop, std::string& error) {
  const port_disc::DiscLease lease = port_disc::DiscLease::TakeUnlessStopped(stop);
  char reason[512] = "";
  // A stopped wait gives no lease, so the disc isn't opened and the reason stays empty. The lease
  // lives until the function returns, past PortDisc_Close.
  if (!lease || !PortDisc_Open(disc.c_str(), reason, sizeof reason)) {
    error = reason;
    return false;
  }
  Pictures list(pictures);
  bool readable = true;
  try {
    list.AddLogos();
    list.AddBanner(banner);
    list.AddSaveIcon(error);
    for (const DiscTexture& texture : kIcons) list.Add(texture.id, texture.label, ReadDiscTexture(texture));
    for (const DiscTexture& texture : kBackgrounds) {
      list.Add(texture.id, texture.label, ReadDiscTexture(texture), {}, true);
    }
  } catch (const port_disc::ReadFailed& failure) {
    // The pictures read before the failure stay in the list, and catching it here lets
    // PortDisc_Close run.
    error = failure.what();
    readable = false;
  }
  PortDisc_Close();
  // The pictures are added to the caller's list, so the test for none holds only if that list came
  // in empty.
  return readable && !pictures.empty();
}

} // namespace zorv
