# A hundred bad updates, one after the other. The launcher says of each in one sentence why it doesn't take it, and
# nothing else changes.
games=$PWD/games
export ZORV_DATA_FOLDER=$PWD/data ZORV_SETTINGS_DIR=$PWD/data SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software
mkdir -p "$games/game-0.7.3"
cp -r "$DIST"/{zorv_launcher,icon.png,fonts} "$games/game-0.7.3"
cp "$TESTKIT/stand_in_game" "$games/game-0.7.3/zorv"
echo 0.7.3 >"$games/game-0.7.3/version.txt"
cp "$TESTKIT/../player_folder/Vorling ZORV Launcher.sh" "$games"
printf 'current=game-0.7.3\r\n' >"$games/game_folder.txt"

timeout 500 "$TESTKIT/serve_hostile_updates" served >updates &
server=$!
trap 'kill $server; rm -rf "$scratch"' EXIT
for _ in {1..100}; do [ -e served ] && break; sleep 0.1; done
read -r count ZORV_UPDATE_FEED ZORV_UPDATE_KEY <served
export ZORV_UPDATE_FEED ZORV_UPDATE_KEY
[ "$count" -ge 100 ] || fail "only $count updates"

tree() { ls; find games -printf '%p %s %l\n' | sort; }
mkdir data
touch log before
tree >before
script=$(for ((i = 0; i < count; ++i)); do printf 'update:check|wait:update|update:now|wait:update|'; done)
ZORV_LAUNCHER_SCRIPT="${script}quit" timeout 400 "$games/Vorling ZORV Launcher.sh" 2>log || fail "the launcher didn't end well"
tree | diff before - || fail "files have changed"

refused=$(grep -cE "updates: (Couldn't check for updates|The update information was refused|The update couldn't be installed): .+\.$" log)
[ "$refused" = "$count" ] || { cat updates log >&2; fail "$refused of $count updates were refused"; }
timeout 60 "$games/Vorling ZORV Launcher.sh" --version >version
expect version 0.7.3
