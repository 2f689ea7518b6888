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

make_game 0.8.0 new
(cd new && cmake -E tar cf ../package.zip --format=zip -- *)
cat >manifest <<END
{"format": 1, "product": "vorling-zorv-pc", "version": "0.8.0", "notes": "Faster.",
 "systems": {"linux": {"url": "file://$PWD/package.zip", "size": $(stat -c %s package.zip),
                       "sha256": "$(sha256sum package.zip | cut -c 1-64)"}}}
END
head -c 32 /dev/urandom >seed
"$TESTKIT/sign_update" seed manifest >update.json
export ZORV_UPDATE_FEED=file://$PWD/update.json
ZORV_UPDATE_KEY=$("$TESTKIT/sign_update" seed)
export ZORV_UPDATE_KEY

starter() { timeout 60 "$games/Vorling ZORV Launcher.sh" "$@"; }
launcher() { ZORV_LAUNCHER_SCRIPT="$1|quit" starter 2>log; }
starts() { starter --version >version; expect version "$1"; }

starts 0.7.3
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
expect log "Your saves and settings are kept inside the game folder"
expect "$games/game-0.8.0/portable/save" save
starts 0.7.3
[ -z "$(ls data/updates | grep -v updater.ini)" ] || fail "a package is left"

# "Restart now" goes through the starter, and this launcher ends, with its script.
printf '#!/bin/sh\necho "$PWD, script: $ZORV_LAUNCHER_SCRIPT." >restarted\n' >"$games/Vorling ZORV Launcher.sh"
ZORV_LAUNCHER_SCRIPT=update:restart timeout 60 "$games/game-0.7.3/zorv_launcher" || fail "the launcher didn't end"
for _ in {1..100}; do [ -s "$games/restarted" ] && break; sleep 0.1; done
expect "$games/restarted" "$games, script: ."
