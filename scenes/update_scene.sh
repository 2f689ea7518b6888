# A player gets version 0.8.0 from a signed feed beside 0.7.3, goes back, and gets it again. Saves that lie in a game
# folder are never given up for it.
games=$PWD/games/Vorling
export ZORV_DATA_FOLDER=$PWD/data ZORV_SETTINGS_DIR=$PWD/data SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software

make_game() { # VERSION FOLDER
  mkdir -p "$2"
  cp -r "$DIST"/{zorv_launcher,icon.png,fonts} "$2"
  cp "$TESTKIT/stand_in_game" "$2/zorv"
  printf '%s\r\n' "$1" >"$2/version.txt"
}
make_game 0.7.3 "$games/game-0.7.3"
make_game 0.7.0 "$games/game"
cp "$TESTKIT/../player_folder/Vorling ZORV Launcher.sh" "$games"
printf 'current=game-0.7.3\r\n' >"$games/game_folder.txt"

publish() { # VERSION [COMMANDS], which then stand in for its launcher
  rm -rf new package.zip
  make_game "$1" new
  [ $# = 1 ] || printf '#!/bin/sh\n%s\n' "$2" >new/zorv_launcher
  (cd new && cmake -E tar cf ../package.zip --format=zip -- *)
  cat >manifest <<END
{"format": 1, "product": "vorling-zorv-pc", "version": "$1", "notes": "Faster.",
 "systems": {"linux": {"url": "file://$PWD/package.zip", "size": $(stat -c %s package.zip),
                       "sha256": "$(sha256sum package.zip | cut -c 1-64)"}}}
END
  "$TESTKIT/sign_update" seed manifest >update.json
}
head -c 32 /dev/urandom >seed
export ZORV_UPDATE_FEED=file://$PWD/update.json
ZORV_UPDATE_KEY=$("$TESTKIT/sign_update" seed)
export ZORV_UPDATE_KEY

starter() { timeout 60 "$games/Vorling ZORV Launcher.sh" "$@"; }
launcher() { ZORV_LAUNCHER_SCRIPT="$1|quit" starter 2>log; }
starts() { starter --version >version; expect version "$1"; }

starts 0.7.3
# This version lacks a library here, and would leave the player without a launcher.
publish 0.8.0 "exit 127"
launcher "update:check|wait:update|update:now|wait:update"
expect log "updates: The update couldn't be installed: the new version doesn't start on this PC."
starts 0.7.3

publish 0.8.0
launcher "update:check|wait:update|shot:$PWD/offer.png|update:now|wait:update|update:check|wait:update"
expect log "updates: Version 0.8.0 is available (you have 0.7.3)."
expect log "updates: Version 0.8.0 is installed."
expect log "updates: You have the newest version (0.8.0)."
starts 0.8.0

launcher "update:back"
expect log "Version 0.7.3 starts the next time"
starts 0.7.3
expect data/updates/updater.ini "skip=0.8.0"
launcher "update:yes|wait:update"
expect log "updates: version 0.8.0 was skipped earlier: not asked"
echo old >"$games/game-0.8.0/old"
launcher "update:check|wait:update|update:now|wait:update"
expect log "updates: Version 0.8.0 is installed."
[ ! -e "$games/game-0.8.0/old" ] || fail "the new version holds files of the old one"
starts 0.8.0

launcher "update:back"
mkdir "$games/game-0.8.0/portable"
echo save >"$games/game-0.8.0/portable/save"
launcher "update:check|wait:update|update:now|wait:update"
expect log "The update would replace an earlier copy of this version, and $games/game-0.8.0/portable with it"
expect "$games/game-0.8.0/portable/save" save
starts 0.7.3
[ -z "$(ls data/updates | grep -v updater.ini)" ] || fail "a package is left"

# The player keeps his data in a version's own folder, the data of other runs in another, and copies of saves in others.
# Updates come and go.
make_game 0.7.1 "$games/game-0.7.1"
mkdir "$games/game-0.7.1/stored"
echo '{"version": 1, "mode": "custom", "customPath": "game-0.7.1/stored"}' >"$games/data_location.json"
rm -r "$games/game-0.8.0/portable"
mv data "$games/game-0.7.3/mysaves"
export ZORV_DATA_FOLDER=$games/game-0.7.3/mysaves ZORV_SETTINGS_DIR=$games/game-0.7.3/mysaves ZORV_SAVE_BIN_DIR=$PWD/bin
mkdir -p "$ZORV_DATA_FOLDER/USA/Card A"
echo save >"$ZORV_DATA_FOLDER/USA/Card A/a.gci"
for version in 0.8.0 0.9.0 0.10.0 0.11.0; do
  publish $version
  launcher "update:check|wait:update|update:now|wait:update"
  expect log "updates: Version $version is installed."
  starts $version
  [ $version = 0.9.0 ] || echo "a copy" >"$games/game-$version/copy.gci"
done
expect "$ZORV_DATA_FOLDER/USA/Card A/a.gci" save
[ -d "$games/game-0.7.1/stored" ] || fail "the data of other runs is gone"
expect bin/game-0.8.0_1/copy.gci "a copy"
[ ! -e "$games/game-0.9.0" ] && [ ! -e bin/game-0.9.0_1 ] || fail "a version of which nothing is the player's is kept"

# A copy outside a player's folder doesn't offer a new one that would start without the saves.
make_game 0.7.3 own/game
mkdir own/portable
echo '{"version": 1, "mode": "portable"}' >own/data_location.json
(unset ZORV_DATA_FOLDER && ZORV_LAUNCHER_SCRIPT="update:check|wait:update|update:now|wait:update|quit" timeout 60 own/game/zorv_launcher 2>log)
expect log "Your saves and settings are kept in $PWD/own/portable, where this update would lose them"
[ "$(ls own)" = "$(printf 'data_location.json\ngame\nportable')" ] || fail "a new folder was set up"

# An older version that the player opens itself names the starter. "Restart now" goes through that, and this launcher
# ends, with its script.
printf '#!/bin/sh\necho "$PWD, script: $ZORV_LAUNCHER_SCRIPT." >restarted\n' >"$games/Vorling ZORV Launcher.sh"
ZORV_LAUNCHER_SCRIPT=update:restart timeout 60 "$games/game-0.7.3/zorv_launcher" 2>log || fail "the launcher didn't end"
expect log "Version 0.11.0 is installed. It starts the next time you open $games/Vorling ZORV Launcher.sh."
for _ in {1..100}; do [ -s "$games/restarted" ] && break; sleep 0.1; done
expect "$games/restarted" "$games, script: ."
