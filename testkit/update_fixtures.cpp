/*
 * Writes updates to try by hand: one package in several folder layouts, a signed feed that
 * describes the plain one, the public key for it, and packages that an updater should refuse. The
 * feed is made from the very bytes that were written as game.zip, so its size and hash fit.
 */
#include "base/text.h"
#include "testkit/fixtures.h"
#include "testkit/hostile_updates.h"

namespace testkit {

void AddUpdates(FixtureFolder& out) {
  // Everybody may know this seed: it signs what is made up.
  const engine::update::Seed seed{'m', 'a', 'd', 'e', ' ', 'u', 'p'};
  // Returns the archive so that the feed can describe exactly what was written.
  const auto add = [&](const std::string& name, std::string_view what, const std::vector<ZipFile>& entries) {
    const base::Bytes zip = MakeZip(entries);
    out.Add("updates/" + name + ".zip", what, zip);
    return zip;
  };
  out.Group("Updates of the program (docs/UPDATER.md tells how to try them)");
  const base::Bytes package = add("game", "version 0.8.0, with stand-ins for its programs", GameFolder("0.8.0"));
  add("wrapped", "the same in a folder", GameFolder("0.8.0", "Vorling ZORV/"));
  add("app", "the same as an application for the Mac", GameFolder("0.8.0", "Vorling ZORV.app/Contents/MacOS/"));
  std::vector<ZipFile> whole = GameFolder("0.8.0", "game/");
  whole.push_back(
      {.name = "Vorling ZORV Launcher.sh", .content = "#!/bin/sh\nexec game/zorv_launcher\n", .mode = 0100755});
  add("player_folder", "the same as a whole player's folder", whole);

  std::error_code error;
  const std::string address =
      "file://" + base::PercentEncode(std::filesystem::absolute(out.path(), error).string()) + "/updates/game.zip";
  out.Add("updates/update.json", "the signed description of game.zip",
          SignedFeed(seed, ReleaseManifest("0.8.0", package, address)));
  out.Add("updates/public_key", "the key that checks it", PublicKeyOf(seed) + "\n");
  int number = 0;
  for (const HostilePackage& hostile : HostilePackages()) {
    // The numbers start at 01 and follow the list, so inserting a package renames those after it.
    out.Add(base::Fmt("updates/hostile/%02d.zip", ++number), hostile.what, hostile.zip);
  }
}

} // namespace testkit
