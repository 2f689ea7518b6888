# The launcher describes a save slot and saves from elsewhere, with the names that the player's disc has.
"$TESTKIT/make_fixtures" made >/dev/null
export ZORV_DATA_FOLDER=$PWD/made/save_folder
print() { "$TESTKIT/print_save" "$@" >answer 2>&1 || true; }

print made/save_folder/saves/s2 made/discs/game.iso
expect answer "Trainer: ALEX (boy)"
expect answer "Wildling 25 | MOSS"
expect answer "Game engine: Enhanced"
print made/saves/japan.gci
expect answer "satoshi, as USA/Card A/"
[ "$(grep -c "^note: \(This is a save of the Japanese game\|Where you stood\|The game text\)" answer)" = 3 ] || fail "notes are missing"
print made/saves/tessiv.gci
expect answer "refused: This save is from Vorling Tessiv"
print made/saves/damaged.gci
expect answer "refused: The Vorling ZORV save in this file can't be read"
