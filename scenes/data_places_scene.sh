# A player's saves lie in a folder named by hand, behind a link, on a second disk, and move while another launcher is open.
# Whatever he then does with them, each is still somewhere that he can find.
"$TESTKIT/make_fixtures" fixtures
export HOME=$PWD/home SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software ZORV_LAUNCHER_RENDER=0 ZORV_SETTINGS_DIR=$PWD/settings
unset XDG_DATA_HOME ZORV_DATA_FOLDER ZORV_CACHE_DIR
rose=$PWD/fixtures/saves/rose.gci

make_game() { # FOLDER
  mkdir -p "$1"
  cp -r "$DIST"/{zorv_launcher,icon.png,fonts} "$1"
}
# launch LOG PROGRAM STEPS
launch() {
  ZORV_LAUNCHER_SCRIPT="$3|quit" timeout 100 "$2" >"$1" 2>&1 || { cat "$1" >&2; fail "the launcher didn't end well"; }
}

# A relative path counts from the file that names it, wherever the launcher was started.
make_game alone
cp -r fixtures/save_folder alone/mydata
echo '{"version": 1, "mode": "custom", "customPath": "mydata"}' >alone/data_location.json
mkdir elsewhere
(cd elsewhere && launch ../relative ../alone/zorv_launcher "importslot:$rose")
cmp "alone/mydata/saves/$(ls -t alone/mydata/saves | grep '^s[0-9]*$' | sort -V | tail -1)"/USA/"Card A"/*.gci "$rose"
[ -z "$(ls elsewhere)" ] || fail "something lies in the working folder"

# The saves are kept in step with another computer. No copy takes the place of one, by either name.
mv alone/mydata/saves cloud
ln -s "$PWD/cloud" alone/mydata/saves
find -L cloud alone/mydata/USA -name '*.gci' -exec md5sum {} + | sort >before
for place in "$PWD/alone/mydata/saves" "$PWD/cloud"; do
  card="$place/s2/USA/Card A"
  launch linked alone/zorv_launcher "openslot:Later|exportslot:$card/alex.gci|data:export=$card"
  [ "$(grep -c "saves: That place lies in your data folder" linked)" = 1 ]
  expect linked "data folder: That place lies in your data folder"
done
find -L cloud alone/mydata/USA -name '*.gci' -exec md5sum {} + | sort | diff before -

# Copies are made of all saves, whatever they are called and wherever the data lies.
mkdir save_backups
mv alone save_backups/
cp fixtures/saves/card.raw "save_backups/alone/mydata/USA/Card A/whole card"
launch all save_backups/alone/zorv_launcher "data:export=$PWD/copies"
expect all "data folder: Saved 6 copies"
mv save_backups/alone .

# Things happen while a launcher waits for its game.
make_games_program() { # FOLDER COMMANDS
  printf '#!/bin/sh\n%s\n' "$2" >"$1/zorv"
  chmod +x "$1/zorv"
}
game="disc:$PWD/fixtures/discs/game.iso|wait:disc|play|wait:game"

# The file that names the data's place is laid out anew, written in place, taken away for a moment, joined by one that
# doesn't count, and unplugged with the disk to which a link leads. The data stays where it is.
make_games_program alone "cd '$PWD/alone'
cp data_location.json same
printf '{\n  \"mode\": \"custom\", \"customPath\": \"./mydata\", \"version\": 1\n}' >data_location.json; sleep 0.5
: >data_location.json; sleep 0.2; cat same >data_location.json; sleep 0.5
rm data_location.json; sleep 1; mv same data_location.json
echo '{\"mode\": \"custom\", \"customPath\": \"/x\"}' >../data_location.json; sleep 0.5
mkdir stick; mv data_location.json stick; ln -s stick/data_location.json .; sleep 0.5; mv stick unplugged; sleep 4"
launch settled alone/zorv_launcher "$game|importslot:$rose"
expect settled "saves: Imported"
# Started while the file is away, the launcher doesn't pass for one without saves.
launch away alone/zorv_launcher page:save
expect away "data folder: using $PWD/Vorling ZORV"
rm data_location.json

# One launcher moves the data while others wait: one of the same game, and one that was given the folder.
make_game pair
make_games_program pair "until [ -e '$PWD/moved' ]; do sleep 0.1; done"
cp -r pair given
user=$HOME/.local/share/"Vorling ZORV"
mkdir -p "$user"
cp -r fixtures/save_folder/. "$user"
export ZORV_SETTINGS_DIR=$user
launch late pair/zorv_launcher "$game|importslot:$rose|set:audio.music_volume=20|mod:x=on|page:save|wait:30" &
late=$!
ZORV_DATA_FOLDER=$user launch told given/zorv_launcher "$game|importslot:$rose" &
told=$!
until grep -qs "step: wait:game" late && grep -qs "step: wait:game" told; do sleep 0.1; done
cp fixtures/discs/game.iso "$user"
ln -s "$user" by_link
launch first pair/zorv_launcher "disc:$PWD/by_link/game.iso|wait:disc|wait:pictures|data:move=yes|wait:data"
expect first "data folder: moved to $PWD/pair/portable"
expect pair/portable/settings.ini "disc_path = $PWD/pair/portable/game.iso"
expect pair/portable/plain_game_disc.txt "$PWD/pair/portable/game.iso"
touch moved
wait $late
wait $told
expect told "refused: $user was moved or deleted"
[ "$(grep -c "refused: Your data was moved to another folder" late)" = 4 ] || { cat late >&2; fail "the other launcher went on"; }
[ ! -e "$user" ] || fail "something lies where nobody will look"
diff -r fixtures/save_folder/saves pair/portable/saves

# The disc that has come along isn't deleted with the rest.
remove() { ZORV_SETTINGS_DIR=$PWD/pair/portable launch "$1" pair/zorv_launcher "wait:disc|wait:pictures|data:remove=yes"; }
remove kept
expect kept "data: $PWD/pair/portable/game.iso lies in your data folder and would be deleted too"
diff -r fixtures/save_folder/saves pair/portable/saves
mv pair/portable/game.iso .
remove removed
expect removed "data folder: remove all: done"

# Nobody can make a trash on this disk.
second_disk() {
  mount -t tmpfs none disk
  touch "disk/.Trash-$(id -u)"
  cp -r fixtures/save_folder disk/data
  ZORV_DATA_FOLDER=$PWD/disk/data launch deleted alone/zorv_launcher "openslot:none|openslot:Trip|deleteslot"
  expect deleted 'Deleted "Trip" (it is in the trash as "s2")'
  [ ! -e disk/data/saves/s2 ]
  # The disk is unplugged.
  make_games_program alone "umount -l '$PWD/disk'"
  ZORV_DATA_FOLDER=$PWD/disk/data launch unplugged alone/zorv_launcher "$game|importslot:$rose"
  expect unplugged "refused: $PWD/disk/data was moved or deleted, or its disk was disconnected"
  [ -z "$(ls disk)" ]
}
export -f second_disk make_games_program launch fail expect
export game rose
mkdir disk
if unshare -rm true; then
  unshare -rm bash -euxc second_disk
  diff -r fixtures/save_folder/saves/s2 "$HOME/.local/share/Trash/files/s2"
fi
