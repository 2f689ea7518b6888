# The plug is pulled at every stage of the move of 5,000 files: all data always lies in the folder that the next start uses.
# Then the player moves it next to the game and back, while the launcher's log, one of the files, grows.

# Work in memory, for files that were written out to a disk take long to delete.
memory=$(mktemp -d -p /dev/shm) && trap 'rm -rf "$scratch" "$memory"' EXIT && cd "$memory"

export HOME=$PWD/home SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software ZORV_SAVE_BIN_DIR=$PWD/bin
unset XDG_DATA_HOME ZORV_DATA_FOLDER ZORV_CACHE_DIR
user=$HOME/.local/share/"Vorling ZORV" portable=$PWD/games/portable
launcher=games/game-1.2/zorv_launcher
mkdir -p games/game-1.2 original/{saves,USA,mods/a,mods/b,reports}
cp "$DIST/zorv_launcher" $launcher
ln -s "$DIST/fonts" games/game-1.2/
for folder in original/{saves,USA,mods/a,mods/b,reports}; do seq 1000 | split -l 1 -a 3 --additional-suffix .gci - $folder/; done

in_use() { if [ -e games/data_location.json ]; then echo "$portable"; else echo "$user"; fi; }
# check FOLDER: it must hold all data. The files that the launcher itself writes there don't count.
check() { diff -r -x logs -x cache -x 'launcher*' -x '*.ini' -x unused_folder.txt original "$1" || fail "data is missing in $1"; }

for seconds in 0.8 0.6 0.4 0.3 0.25 0.2 0.15 0.1 0.05 0; do
  rm -rf games/data_location.json "$portable"* "$user"* bin
  mkdir -p "$HOME/.local/share"
  cp -r original "$user"
  ZORV_SETTINGS_DIR=$user ZORV_LAUNCHER_SCRIPT="data:move=yes|wait:data|data:restart" $launcher >killed 2>&1 &
  until grep -q "data folder: moving" killed; do sleep 0.01; done
  sleep $seconds
  kill -KILL $! || true # it may have come to its end
  wait $! || true
  check "$(in_use)"
done

talk=$(printf 'padwhere|%.0s' {1..20}) # each step is a line of the log
for place in "$portable" "$user"; do
  old=$(in_use)
  ZORV_SETTINGS_DIR=$old ZORV_LAUNCHER_SCRIPT="data:move=yes|${talk}wait:data|data:restart" timeout 100 $launcher >moved 2>&1
  expect moved "data folder: moved to $place"
  [ "$(in_use)" = "$place" ] || fail "the data isn't used in $place"
  [ ! -e "$old" ] || fail "$old is still there"
  [ ! -e "$place/unused_folder.txt" ] || fail "$place is in use, but doesn't look so"
  check "$place"
done
check bin/portable_1

# A player who chose "portable" at the first start finds nothing of that start in the way back.
rm -rf "$user"
"$TESTKIT/make_fixtures" made
ZORV_SETTINGS_DIR=$user ZORV_LAUNCHER_ASK_PRESET=1 ZORV_LAUNCHER_SCRIPT="update:no|wait:pictures|data:first=portable" \
  timeout 100 $launcher made/discs/game.iso
ls "$user"/{settings.ini,updates/updater.ini}
ZORV_SETTINGS_DIR=$portable ZORV_LAUNCHER_SCRIPT="data:move=yes|wait:data|data:restart" timeout 100 $launcher >moved 2>&1
expect moved "data folder: moved to $user"

# The player moves the data out of a folder named by hand. The settings lie in a folder of their own, and remember a
# disc that comes along.
mv "$user" games/mine
mv made/discs/game.iso games/mine
echo '{"version": 1, "mode": "custom", "customPath": "../mine"}' >games/game-1.2/data_location.json
ZORV_SETTINGS_DIR=$PWD/settings ZORV_LAUNCHER_SCRIPT="disc:$PWD/games/mine/game.iso|wait:disc|wait:pictures|data:move=user|wait:data|data:restart" \
  timeout 100 $launcher >moved 2>&1
expect moved "data folder: moved to $user"
expect settings/plain_game_disc.txt "$user/game.iso"
[ ! -e games/game-1.2/data_location.json ] || fail "the next start looks into the old folder"
