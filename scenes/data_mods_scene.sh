# A modder looks up what a data file can change on the disc, and asks whether saves still fit the game.
"$TESTKIT/make_fixtures" fixtures
disc=fixtures/discs/game.iso
tool=$DIST/zorv_data_mods

# gives CODE ARGUMENTS...: writes the tool's output to "answer", and its complaints to "complaint".
gives() {
  code=0
  "$tool" "${@:2}" >answer 2>complaint || code=$?
  [ "$code" = "$1" ] || fail "$* ended with $code"
}
# has_line FILE LINE: the file must have exactly this line.
has_line() { grep -qxF -- "$2" "$1" || fail "\"$2\" isn't in $1: $(head -c 2000 "$1")"; }

gives 0 "$disc" --selftest
has_line answer "zorv_data_mods --selftest: all passed"
[ "$(grep -c '^ok  ' answer)" = 7 ] || fail "not every check was made"
! grep -r "ordinary memory" answer complaint || fail "the game's data lies above 4 GB"

gives 0 "$disc" --tables
has_line answer "waza_data                              375 entries x  56 bytes  common.fsys/common_rel (also: moves, move)  named by move"
expect answer "  teams.fsys/story_trainers, battle_teams.fsys/story_trainers  named by story_trainer"
gives 0 "$disc" --fields TM_moves
has_line answer "tm_moves: 58 entries of 4 bytes"
has_line answer "  wazaID                           @0x02 2 byte(s)          names: move  "
gives 0 "$disc" --show wazaoshie_data 0xB
has_line answer "wazaoshie_data #11"
has_line answer "  id                               72 (Move 72)"
gives 0 "$disc" --show moves "vine-slap"
has_line answer "waza_data #2 (Vine Slap)"
grep -qE '^  typeId +\[[0-9]+, [0-9]+, [0-9]+\]$' answer || fail "lists of moves must be plain numbers"
gives 1 "$disc" --show-range tm_moves 56 58
[ "$(grep -c '^tm_moves #5[67]$' answer)" = 2 ] || fail "a row is missing"
has_line complaint "tm_moves has no entry #58"
gives 0 "$disc" --show-range tm_moves 5 3
[ ! -s answer ]

gives 0 "$disc" --names floor
has_line answer "    2  S1_cave"
gives 0 "$disc" --labels species
has_line answer "species:base/mossling-1 1"
has_line answer "species:base/mossling-6 6"
gives 0 "$disc" --text 0 0xFFFFF
has_line answer '    "#900": "A \"quoted\"\nback\\slash"'
gives 0 "$disc" --effects
has_line answer "  fx 10 plays 6 5"

gives 2 "$disc"
has_line complaint "Usage: $tool <disc> --tables | --fields <table> | --show <table> <entry> | --names <list> |"
gives 2 "$disc" --fields
has_line complaint "unknown or incomplete option --fields"
gives 2 "$disc" --labels nothing
gives 1 "$disc" --names nothing
gives 1 fixtures/discs/japan.iso --tables
grep -q "^FAILED: This isn't the USA version" complaint || fail "the wrong disc isn't named"

saves=fixtures/saves
tail -c +65 $saves/alex.gci >alex.data
gives 0 "$disc" --check-saves $saves/alex.gci alex.data
has_line answer "alex.data: ok (party has Vorling)"
gives 1 "$disc" --check-saves $saves/alex.gci fixtures/README missing
has_line answer "missing: can't be opened"
has_line answer "0 of 3 save(s) would be stopped"
gives 3 "$disc" --check-saves $saves/unknown_species.gci missing
has_line answer "$saves/unknown_species.gci: STOP"
