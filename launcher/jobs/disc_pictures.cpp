// Makes icons and backgrounds from the pictures on the player's disc and those that the game has drawn, and keeps them
// beside the player's data, so that a disc image is read only once.
#include "base/files.h"
#include "base/folders.h"
#include "base/text.h"
#include "launcher/actions/disc.h"
#include "launcher/sys/sys.h"
#include "launcher/sys/text.h"

#include <algorithm>

namespace launcher {
namespace {

namespace fs = std::filesystem;
using base::Fmt;
using icon::Image;

constexpr int kPictureSize = 236; // on its plate, of 256 pixels
constexpr int kDetailSize = 250;  // for small icons
constexpr int kPreviewSize = 64;

std::vector<Labelled> ReadList(const fs::path& file) {
  std::vector<Labelled> list;
  for (const std::string& line : LinesIn(file)) {
    const std::size_t tab = line.find('\t');
    if (tab != line.npos) list.emplace_back(line.substr(0, tab), line.substr(tab + 1));
  }
  return list;
}

void WriteList(const fs::path& file, const std::vector<Labelled>& list) {
  std::string text;
  for (const auto& [id, label] : list) text += id + "\t" + label + "\n";
  base::ReplaceFileUnflushed(file, std::string_view(text));
}

// `detail` may be empty.
bool WriteIcon(const fs::path& file, const Image& picture, const Image& detail, Image* largest) {
  const Image small = detail.empty() ? Image{} : icon::Framed(detail, kDetailSize);
  const std::vector<Image> sizes = icon::IconSizes(icon::Framed(picture, kPictureSize), &small);
  if (!icon::WriteIco(file, sizes)) return false;
  if (largest != nullptr) *largest = sizes.back();
  return true;
}

std::vector<fs::path> PicturesIn(const fs::path& folder) {
  std::vector<fs::path> pictures;
  for (const fs::directory_entry& entry : base::ListFolder(folder)) {
    if (entry.path().extension() == ".png" && base::IsFile(entry.path())) pictures.push_back(entry.path());
  }
  return pictures;
}

bool IsNewer(const fs::path& file, const fs::path& source) {
  std::error_code error, source_error;
  const fs::file_time_type time = fs::last_write_time(file, error);
  return !error && time >= fs::last_write_time(source, source_error) && !source_error;
}

// Makes a title from a file's name: "trainer_card" becomes "Trainer card".
std::string TitleOf(const fs::path& picture) {
  std::string title = picture.stem().string();
  std::ranges::replace(title, '_', ' ');
  if (title[0] >= 'a' && title[0] <= 'z') title[0] = static_cast<char>(title[0] - 'a' + 'A');
  return title;
}

class PictureMaker {
public:
  // Make `stamp` anew when the disc image changes: one that was copied in part lacks pictures which the whole one has.
  PictureMaker(const GameInfo& info, const std::string& key, std::string stamp)
      : info_(info), key_(key), stamp_(std::move(stamp)) {}

  void TakeFromDisc(const std::string& disc, const StopFlag& stop) {
    if (ReadKept()) return;
    icons.clear();
    grounds.clear();
    MakeAnew(disc, stop);
  }

  void TakeRendered() {
    for (const fs::path& file : PicturesIn(info_.backgrounds_folder / "rendered")) TakeRenderedGround(file);
    for (const fs::path& file : PicturesIn(info_.icons_folder / "rendered")) TakeRenderedIcon(file);
  }

  std::vector<Background::IconChoice> icons;
  std::vector<Background::GroundChoice> grounds;
  Text status;

private:
  fs::path IconFile(const std::string& name) const { return info_.icons_folder / (key_ + "_" + name); }
  fs::path GroundFile(const std::string& name) const { return info_.backgrounds_folder / (key_ + "_" + name); }

  fs::path StampFile() const { return IconFile("image.txt"); }

  void AddIcon(const std::string& id, const Text& label) {
    const fs::path file = IconFile(id + ".ico");
    icons.push_back({id, label, file, sys::ReadIcoSize(file, kPreviewSize)});
  }

  // Reads what an earlier run has made. Returns false unless all of it is still there.
  bool ReadKept() {
    if (FirstLine(StampFile()) != stamp_) return false;
    std::error_code error;
    for (const auto& [id, label] : ReadList(IconFile("icons_v2.txt"))) {
      if (!fs::exists(IconFile(id + ".ico"), error)) return false;
      AddIcon(id, Text::OfKey(label));
    }
    for (const auto& [id, label] : ReadList(GroundFile("backgrounds.txt"))) {
      Image picture = LoadPng(GroundFile(id + ".png"));
      if (picture.empty()) return false;
      grounds.push_back({id, Text::OfKey(label), std::move(picture)});
    }
    return !icons.empty() && fs::exists(GroundFile("backgrounds.txt"), error);
  }

  void MakeAnew(const std::string& disc, const StopFlag& stop) {
    std::vector<GameInfo::DiscPicture> pictures;
    Image banner;
    std::string error;
    if (!info_.read_disc_pictures(disc, pictures, banner, stop, error)) {
      status = error.empty() ? Text("No icon could be made from this disc.")
                             : Text("No icon could be made from this disc: %s", error);
      return; // what is kept of another image isn't this one's
    }
    std::error_code ignored;
    fs::create_directories(info_.icons_folder, ignored);
    fs::create_directories(info_.backgrounds_folder, ignored);
    std::vector<Labelled> icon_list, ground_list;
    for (const GameInfo::DiscPicture& picture : pictures) {
      const std::string id = SafeId(picture.id);
      if (picture.background ? KeepGround(id, picture) : KeepIcon(id, picture)) {
        (picture.background ? ground_list : icon_list).emplace_back(id, picture.label);
      }
    }
    SavePng(banner, IconFile("disc_banner.png"));
    if (!icon_list.empty()) {
      WriteList(IconFile("icons_v2.txt"), icon_list);
      Log(Fmt("icons made from the disc: %zu in %s", icon_list.size(), info_.icons_folder.c_str()));
    }
    if (!ground_list.empty()) {
      WriteList(GroundFile("backgrounds.txt"), ground_list);
      Log(Fmt("backgrounds from the disc: %zu in %s", ground_list.size(), info_.backgrounds_folder.c_str()));
    }
    base::ReplaceFileUnflushed(StampFile(), std::string_view(stamp_ + "\n"));
  }

  bool KeepGround(const std::string& id, const GameInfo::DiscPicture& picture) {
    if (!SavePng(picture.image, GroundFile(id + ".png"))) return false;
    grounds.push_back({id, Text::OfKey(picture.label), picture.image});
    return true;
  }

  bool KeepIcon(const std::string& id, const GameInfo::DiscPicture& picture) {
    Image largest;
    if (!WriteIcon(IconFile(id + ".ico"), picture.image, picture.small_image, &largest)) {
      status = Text("The icons couldn't be saved in %s.", info_.icons_folder);
      return false;
    }
    SavePng(largest, IconFile(id + ".png"));
    AddIcon(id, Text::OfKey(picture.label));
    return true;
  }

  // Puts the picture before the older ones.
  void TakeRenderedGround(const fs::path& file) {
    Image picture = LoadPng(file);
    if (picture.empty()) return;
    const std::string stem = file.stem().string();
    grounds.insert(grounds.begin(), {"rendered_" + SafeId(stem), Text("%s (rendered)", stem), std::move(picture)});
  }

  void TakeRenderedIcon(const fs::path& file) {
    const std::string id = "rendered_" + SafeId(file.stem().string());
    const fs::path made = IconFile(id + ".ico");
    if (!IsNewer(made, file)) {
      const Image picture = LoadPng(file);
      if (picture.empty() || !WriteIcon(made, icon::Square(picture), icon::FocusTop(picture), nullptr)) {
        return Log("rendered picture not usable: " + file.string());
      }
    }
    AddIcon(id, Text("%s (3D render)", TitleOf(file)));
  }

  const GameInfo& info_;
  const std::string& key_;
  const std::string stamp_;
};

} // namespace

void DiscState::MakeDiscIcon(const std::string& disc, const std::string& disc_id, const StopFlag& stop) {
  const std::string key = SafeId(disc_id);
  if (!info.read_disc_pictures || info.icons_folder.empty() || key.empty()) return;
  const auto& [size, time] = background.disc_stamp;
  PictureMaker maker(info, key, std::to_string(size) + " " + std::to_string(time));
  maker.TakeFromDisc(disc, stop);
  if (stop) return; // the pictures may be incomplete
  maker.TakeRendered();
  if (maker.status.empty() && !maker.icons.empty()) {
    maker.status = Text("Made from your disc, only on this PC: %s", info.icons_folder);
  }

  const std::lock_guard lock(background.mutex);
  background.icons_made = true;
  background.icon_key = key;
  background.icon_choices = std::move(maker.icons);
  background.ground_choices = std::move(maker.grounds);
  background.status = std::move(maker.status);
  ++background.pictures_made;
}

std::string DiscState::ResolvedIconId() {
  const std::string wanted = settings.Text("system.app_icon");
  const auto is_wanted = [&](const auto& choice) { return choice.id == wanted; };
  const std::lock_guard lock(background.mutex);
  if (std::ranges::any_of(info.own_icons, is_wanted) || std::ranges::any_of(background.icon_choices, is_wanted)) {
    return wanted;
  }
  if (!background.icon_choices.empty()) return background.icon_choices.front().id;
  return info.own_icons.empty() ? "" : info.own_icons.front().id;
}

} // namespace launcher
