#include "games/zorv/disc/disc_verdict.h"

#include "base/text.h"
#include "games/zorv/data/known_discs.h"
#include "games/zorv/disc/texts.h"
#include "platform/disc/disc.h"
#include "platform/disc/disc_check.h"
#include "platform/user_folder.h"

#include <cstdlib>
#include <string>

namespace {

using base::Fmt;
using engine::i18n::Text;

constexpr char kGameId[] = "GQVE01";
constexpr char kProduct[] = "Vorling ZORV";
constexpr std::size_t kDigestSize = 41;

const char* (*sTranslate)(const char* text) = nullptr;
bool sOffersLanguages = false;

template <std::size_t kSize>
void Store(char (&field)[kSize], std::string_view text) {
  field[text.copy(field, kSize - 1)] = '\0';
}

Text EditionWord(char region) {
  switch (region) {
  case 'P':
    return Text("European##version");
  case 'J':
    return Text("Japanese##version");
  case 'E':
    return Text("USA##version");
  default:
    return Text("another##version");
  }
}

Text OtherEditionText(const std::string& id) {
  const Text text("This is the %s version of Vorling ZORV: Tide of Embers (game ID %s).\n\nThe port needs the USA copy "
                  "(game ID GQVE01) as the main disc: please choose that one here.",
                  EditionWord(id.size() > 3 ? id[3] : '\0'), id);
  if (!sOffersLanguages) return text;
  return Text("%s %s", text,
              id == "GQVP01"
                  ? Text("Your European copy is still useful: add it on the Extra assets page (\"Languages (from the "
                         "European disc)\") to play the game in German, French, Italian and Spanish.")
                  : Text("For other languages see the Extra assets page (for now only the European copy is used for "
                         "them)."));
}

Text OtherGameText(const PortDiscProbeInfo& disc) {
  const std::string id = disc.game_id, title = disc.title;
  if (id.starts_with("GQV")) return OtherEditionText(id);
  if (id.starts_with("GM4")) {
    return Text("This is Vorling Brimhall (game ID %s), not Vorling ZORV: Tide of Embers.\n\nBrimhall isn't "
                "supported yet (it is planned for after ZORV). Please choose your Vorling ZORV disc image (USA "
                "version).",
                id);
  }
  return Text("This disc isn't Vorling ZORV: Tide of Embers.\n\nIt is \"%s\" (game ID %s).\n\nPlease choose your "
              "Vorling ZORV disc image (USA version, game ID GQVE01).",
              title.empty() ? Text("a game without a name") : Text(title),
              id.empty() ? Text("none##game ID") : Text(id));
}

// Where digests are remembered; empty when there is no place for them.
std::string CacheFile() {
  const std::string folder = PortUser_FolderUtf8(kProduct);
  return folder.empty() ? folder : folder + "/disc_checks.txt";
}

class Judge {
public:
  Judge(const char* path, PortZORV_DiscVerdict& verdict) : path_(path != nullptr ? path : ""), verdict_(verdict) {}

  Text Run(bool (*progress)(std::uint64_t, std::uint64_t, void*), void* context) {
    Look(progress, context);
    return message_;
  }

private:
  void Look(bool (*progress)(std::uint64_t, std::uint64_t, void*), void* context) {
    if (path_.empty()) return Say(kPortDiscUnusable, Text("No disc image has been chosen yet."));
    if (!DiscCheck_Stamp(path_.c_str(), nullptr, 0, nullptr)) {
      return Say(kPortDiscUnusable, Text("The disc image file couldn't be found:\n%s\n\nCheck that the file is still "
                                         "there and that the name and folder are spelled correctly.",
                                         path_));
    }
    if (!IsTheGame()) return;
    const char* const skip = std::getenv("ZORV_SKIP_DISC_HASH");
    if (skip != nullptr && *skip == '1') return JudgeUnread();
    if (disc_.lossless == 0) {
      return Say(kPortDiscNotCompared,
                 Text("Your disc image is %s %s file, a format that leaves out unused parts of the disc, so its "
                      "content can't be compared with a known-good copy. The game starts without that check.",
                      std::string_view(disc_.format) == "NKit" ? "an" : "a", disc_.format));
    }
    const std::string cache = CacheFile();
    char digest[kDigestSize];
    const int result =
        DiscCheck_Sha1(path_.c_str(), cache.empty() ? nullptr : cache.c_str(), progress, context, digest);
    JudgeContent(result, digest);
  }

  void Say(int type, Text message) {
    verdict_.type = type;
    message_ = std::move(message);
  }

  bool IsTheGame() {
    char error[512] = "";
    const int kind = PortDisc_Probe(path_.c_str(), &disc_, error, sizeof error);
    if (kind == kPortDiscGameCube) {
      Store(verdict_.game_id, disc_.game_id);
      Store(verdict_.title, disc_.title);
      Store(verdict_.format, disc_.format);
      if (std::string_view(disc_.game_id) == kGameId) return true;
      Say(kPortDiscUnusable, OtherGameText(disc_));
    } else if (kind == kPortDiscWii) {
      Say(kPortDiscUnusable,
          Text("This is a Wii disc (\"%s\", game ID %s), not a GameCube disc.\n\nVorling ZORV: Tide of Embers is a "
               "GameCube game: please choose your Vorling ZORV disc image (USA version).",
               disc_.title, disc_.game_id));
    } else {
      Say(kPortDiscUnusable,
          Text("This file couldn't be read as a GameCube disc image:\n%s\n\nIt may not be a disc image at all, it "
               "may be damaged or incomplete (for example an unfinished download), or it may be in a format the game "
               "can't read. Disc images in ISO, GCM, RVZ, WIA, GCZ, CISO and WBFS format can be used.\n\n(Details: "
               "%s)",
               path_, kind == kPortDiscOther ? Text("no GameCube disc header") : Text(std::string(error))));
    }
    return false;
  }

  // An earlier verdict on the derived game's disc still counts, since that game has saves of its own.
  void JudgeUnread() {
    const std::string cache = CacheFile();
    char full_path[4096], digest[kDigestSize];
    DiscCheckStamp stamp;
    if (!cache.empty() && DiscCheck_Stamp(path_.c_str(), full_path, sizeof full_path, &stamp) &&
        DiscCheck_Recall(cache.c_str(), full_path, &stamp, digest) &&
        std::string_view(digest) == zorv::data::kTessivDisc.disc) {
      verdict_.checked_before = verdict_.derived_game = true;
      return Say(kPortDiscGood, std::string("ZORV_SKIP_DISC_HASH=1: Vorling Tessiv v1.2.1 (romhack of Vorling ZORV, "
                                            "GQVE01), Tessiv mode (checked before)."));
    }
    Say(kPortDiscNotCompared, std::string("ZORV_SKIP_DISC_HASH=1: not checking the disc's content."));
  }

  void JudgeContent(int result, const char* digest) {
    if (result == kDiscCheckStopped) {
      verdict_.check_stopped = true;
      return Say(kPortDiscNotCompared,
                 Text("The check of the disc's content was stopped before it finished, so the game "
                      "starts without it. It will be tried again next time."));
    }
    if (result != kDiscCheckRead && result != kDiscCheckRemembered) {
      return Say(kPortDiscDoubtful,
                 Text("Part of your disc image couldn't be read:\n%s\n\nThe file may be damaged or incomplete (for "
                      "example an unfinished download or copy), or the drive it is on may have a problem or have "
                      "been disconnected.\n\nYou can start anyway, but the game may crash or freeze when it needs "
                      "the part that can't be read. Making a new copy from your own GameCube disc should fix it.",
                      path_));
    }
    verdict_.checked_before = result == kDiscCheckRemembered;
    const char* const before = verdict_.checked_before ? " (checked before)" : "";
    if (std::string_view(digest) == zorv::data::kTessivDisc.disc) {
      verdict_.derived_game = true;
      return Say(kPortDiscGood,
                 Fmt("Disc OK: Vorling Tessiv v1.2.1 (romhack of Vorling ZORV, GQVE01), Tessiv mode%s.", before));
    }
    if (std::string_view(digest) == zorv::data::kOriginalDisc.disc) {
      return Say(kPortDiscGood, Fmt("Disc OK: Vorling ZORV, USA (GQVE01), same as a known-good copy%s.", before));
    }
    Say(kPortDiscDoubtful,
        Text("Your disc image is Vorling ZORV (USA), but its content is different from a known-good copy of the "
             "disc.\n\nThis usually means the file was changed on purpose (for example a ROM hack or a fan "
             "translation), or that it is damaged (a bad or incomplete copy, or a disk problem).\n\nYou can start "
             "anyway. A changed disc may play differently from the original, and a damaged one may crash or freeze "
             "later. If you didn't change it on purpose, try making a new copy from your own GameCube "
             "disc.\n\n(Disc data SHA-1: %s\n expected: %s)",
             digest, zorv::data::kOriginalDisc.disc));
  }

  std::string path_;
  PortZORV_DiscVerdict& verdict_;
  Text message_;
  PortDiscProbeInfo disc_{};
};

} // namespace

const char* zorv::disc::Tr(const char* text) {
  return sTranslate != nullptr ? sTranslate(text) : engine::i18n::PlainCstr(text);
}

Text zorv::disc::JudgeDisc(const char* path, bool (*progress)(std::uint64_t, std::uint64_t, void*), void* context,
                           PortZORV_DiscVerdict& verdict) {
  verdict = {};
  verdict.type = kPortDiscUnusable;
  return Judge(path, verdict).Run(progress, context);
}

void PortZORV_DiscVerifySetTranslator(const char* (*translate)(const char* text)) { sTranslate = translate; }

void PortZORV_DiscVerifyOffersLanguages(bool offers) { sOffersLanguages = offers; }

void PortZORV_JudgeDisc(const char* path, bool (*progress)(uint64_t done, uint64_t total, void* context), void* context,
                        PortZORV_DiscVerdict* verdict) {
  const Text message = zorv::disc::JudgeDisc(path, progress, context, *verdict);
  Store(verdict->message, message.In(zorv::disc::Tr));
}
