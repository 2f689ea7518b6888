# A modder asks what the mods do together before the game starts with them: a dozen mods with every kind of trouble, then
# the example of the modders' guide. Nothing is written.
"$TESTKIT/make_fixtures" fixtures
disc=fixtures/discs/game.iso
tool=$DIST/zorv_data_mods
ends_with_1() { "$@" && fail "$* passes" || [ $? = 1 ]; }
everything() { find fixtures guide -type f -printf '%T@ ' -exec sha1sum {} + | sort; }

mkdir -p guide/mods/moss-king/data
guide=$(dirname "$scene")/../docs/modding/data-mods.md
# block NUMBER [LANGUAGE]: prints one of the guide's examples.
block() {
  awk -v wanted="$1" -v start='```'"${2:-json}" '/^```/ { inside = $0 == start; n += inside; next } inside && n == wanted' "$guide"
}
block 1 >guide/mods/moss-king/mod.json
block 2 >guide/mods/moss-king/data/moss.json
block 1 ini >guide/mods.ini
everything >before

ends_with_1 "$tool" $disc --mods fixtures/mods fixtures/mods.ini >answer
expect answer "disc GQVE01, mods in fixtures/mods, list fixtures/mods.ini"
expect answer 'problem: The mod in "broken" can'"'"'t be used'
expect answer 'both hold a mod with the id "twice"'
expect answer "mods on: banner 1.5, by-number, by-name, tables"
expect answer "waza_data #1 (Tackle) pp: 10 -> 40   [tables, data/moves.json line 1]"
expect answer "several entries of common.fsys are called twin"
expect answer "zorv_data_mods: FAILED"

# A mod may bring the game's tables as a whole, and others change numbers in them.
mkdir -p guide/whole/tables/fsys/common.fsys
echo '{"id": "tables", "game": "zorv"}' >guide/whole/tables/mod.json
cp fixtures/game_files/common_rel.rel guide/whole/tables/fsys/common.fsys/common_rel
cp -r fixtures/mods/tables guide/whole/numbers
sed -i 's/"id": "tables"/"id": "numbers"/' guide/whole/numbers/mod.json
printf '[default]\ntables = on\nnumbers = on\n' >guide/whole.ini
everything >before
"$tool" $disc --mods guide/whole guide/whole.ini >answer
expect answer "mods on: tables, numbers"
expect answer "2 number(s) set by data mods"
expect answer "zorv_data_mods: all passed"

# The disc of the derived game has mods of its own.
ends_with_1 "$tool" fixtures/discs/tessiv.iso --mods fixtures/mods fixtures/mods.ini >answer
expect answer "disc GQVE01, mods in"
expect answer "not Tessiv"

"$tool" $disc --mods guide/mods guide/mods.ini >answer
! grep -E "problem|warning|FAIL" answer || fail "the guide's example doesn't work"
expect answer "mods on: moss-king 1.0"
expect answer 'vorling_data "Moss King" = species #415 (entry 415, a copy of #2)  label species:ann.moss/moss-king   [moss-king, data/moss.json line 9]'
expect answer '"MOSS KING"'
expect answer "vorling_data_number: 415 -> 416"
expect answer "1 message text(s) rewritten"
expect answer "zorv_data_mods: all passed"
ZORV_SETTINGS_DIR=$PWD/guide "$tool" $disc --ids >answer
expect answer '"id": 415, "row": 415, "copy_of": 2, "label": "species:ann.moss/moss-king"'

everything | diff before - || fail "the tool wrote something"

# The examples of the second guide work beside the first one's mod.
guide=$REPOSITORY/docs/modding/mod-folder.md
mkdir -p guide/mods/moss-queen/battle
block 1 >guide/mods/moss-queen/mod.json
block 2 >guide/mods/moss-queen/battle/moss.json
"$DIST/zorv_mod_pack" --check guide/mods/moss-queen --mods guide/mods --disc $disc >answer || fail "$(cat answer)"

# The tables are called untouched only when they are, and what can't be done isn't called done.
"$tool" $disc --mods guide/whole none.ini >answer
expect answer "exactly as on the disc"
printf '[default]\ntables = on\n' >guide/whole.ini
"$tool" $disc --mods guide/whole guide/whole.ini >answer
! grep "exactly as on the disc" answer || fail "replaced tables are called untouched"
ends_with_1 "$tool" $disc --mods nowhere guide/mods.ini
ends_with_1 "$tool" $disc --tables >/dev/full

# A data file or a script that is rubbish is no success, nor is a mod that can't be used at all.
mkdir -p rubbish/{data/data,battle/battle,script/fsys/M1_town.fsys,code/scripts,manifest,needs,other}
for mod in data battle script code; do
  echo "{\"id\": \"$mod\", \"game\": \"zorv\", \"scripts\": true}" >rubbish/$mod/mod.json
done
echo '{' | tee rubbish/data/data/a.json rubbish/code/scripts/a.luau >rubbish/battle/battle/a.json
echo rubbish >rubbish/script/fsys/M1_town.fsys/'#0.scd'
echo '{' >rubbish/manifest/mod.json
echo '{"id": "needs", "game": "zorv", "requires": ["gone"]}' >rubbish/needs/mod.json
echo '{"id": "other", "game": "tessiv"}' >rubbish/other/mod.json
while IFS='|' read -r mod complaint; do
  printf '[default]\n%s = on\n' "$mod" >rubbish.ini
  ends_with_1 "$tool" $disc --mods rubbish rubbish.ini >answer
  expect answer "$complaint"
  expect answer "zorv_data_mods: FAILED"
done <<'END'
data|data/a.json is not valid JSON
battle|battle/a.json
script|it does not start with a TCOD chunk
code|The mod "code", scripts/a.luau:
manifest|turns on "manifest", but there is no such mod
needs|needs the mod "gone"
other|The mod "other" is not used
END

cp -r guide/mods/moss-king rubbish
printf '[default]\ndata = on\nmoss-king = on\n' >rubbish.ini
ends_with_1 "$tool" $disc --ids rubbish rubbish.ini >answer
expect answer '"label": "species:ann.moss/moss-king"'
