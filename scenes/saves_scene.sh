# A player brings a save in, copies, renames, exports and deletes saves, and puts a backup back. Nothing is ever lost, and
# nothing changes while a game plays, even one that another launcher started.
"$TESTKIT/make_fixtures" fixtures
cp -r fixtures/save_folder data
export HOME=$PWD ZORV_SETTINGS_DIR=$PWD/data ZORV_SAVE_BIN_DIR=$PWD/bin SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software

# launch LOG STEPS
launch() {
  ZORV_LAUNCHER_SCRIPT="$2|quit" timeout 100 "$DIST/zorv_launcher" --data-folder "$PWD/data" >"$1" 2>&1 || { cat "$1" >&2; fail "the launcher didn't end well"; }
}

launch changes "importslot:$PWD/fixtures/saves/rose.gci|dupslot|renameslot:Travels|exportslot:$PWD/exported.gci|deleteslot"
expect changes 'Imported as "ROSE", the save the game loads now.'
expect changes 'Made "ROSE (copy)": a copy of "ROSE"'
expect changes "Deleted \"Travels\" (it is in $PWD/bin as \"s10\"). \"Save 1\" is the save the game loads now."
cmp exported.gci fixtures/saves/rose.gci
cmp bin/s*_1/USA/"Card A"/*.gci fixtures/saves/rose.gci
cat >wanted.py <<'END'
import json
index = json.load(open("data/saves/slots.json"))
assert index["active"] == "main", index
assert [slot["name"] for slot in index["slots"]] == ["Save 1", "Trip", "Later", "ROSE (copy)"], index
END
python3 wanted.py

# The player puts back the oldest of ten backups: the save that it replaces becomes the newest, and another one on the
# card stays.
cards=data/saves/s2/USA/"Card A"
backups=data/saves/s2/save_backups/"Card A"
cp "$cards/alex.gci" replaced.gci
cp fixtures/saves/rose.gci "$cards"
cp "$backups/$(ls "$backups" | head -1)/alex.gci" oldest.gci
launch restored "slot:Trip|openslot:none|openslot:Trip|backup:10|restorebackup"
expect restored "Restored the backup of "
cmp "$cards/alex.gci" oldest.gci
cmp "$backups/$(ls "$backups" | tail -1)/alex.gci" replaced.gci
cmp "$cards/rose.gci" fixtures/saves/rose.gci
rm "$cards/rose.gci"

# The player exports all copies at once, but not into the folder that they are to be saved from.
launch exported "data:export=$PWD/copies|data:export=$PWD/data/copies|importslot:$PWD/copies/Trip.gci"
expect exported "Saved 5 copies of your saves in $PWD/copies."
cmp copies/Trip.gci oldest.gci
diff -r data/saves/s2/playthroughs data/saves/s12/playthroughs --exclude='*.png' # these tell how it is played
cmp "copies/Tessiv - Save 1.gci" data/tessiv/USA/"Card A"/alex.gci
expect exported "That place lies in your data folder"

# Another launcher has started a game.
ZORV_DATA_FOLDER=$PWD/data STAND_IN_SLEEP=60000 "$TESTKIT/stand_in_game" >game &
game=$!
until grep -qs plays game; do sleep 0.1; done
find data/saves data/USA -type f -exec md5sum {} + | sort >before
launch locked "openslot:none|openslot:Trip|deleteslot|newslot|importslot:$PWD/fixtures/saves/alex.gci|backup:1|restorebackup|slot:Later"
kill "$game"
wait "$game" || true
[ "$(grep -c "Close the game first: it has the memory card open." locked)" = 5 ] || { cat locked >&2; fail "something was done while the game played"; }
find data/saves data/USA -type f -exec md5sum {} + | sort | diff before -
