# The models mod and the Gen 4 pack are made from the two discs alone, and the game's mod loader takes both.
"$TESTKIT/make_fixtures" fixtures
disc=fixtures/converters/GQVE01.iso

"$DIST/cmr_models/cmr_models" --cmr-disc fixtures/converters/RWNE01.iso --zorv-disc $disc --out mods/models \
  --gen4-pack mods/pack >lines
[[ $(tail -n 1 lines) == "done "* ]] || fail "the last line is $(tail -n 1 lines)"
expect mods/pack/gen4.json '"species": 107,'
expect mods/pack/gen4.json '"models": 2,'
[ ! -e mods/pack/mod.json ] && [ ! -e mods/pack/optional ] || fail "the pack has more than it should"

echo '{"id": "pack", "game": "zorv"}' >mods/pack/mod.json
printf 'profile = main\n[profile main]\nclash-meridian-models = on\npack = on\n' >mods.ini
"$DIST/zorv_data_mods" $disc --mods mods mods.ini >answer
grep -q '^mods on: .*, pack$' answer || fail "not both are on: $(head -n 20 answer)"
if grep -E 'warning: |problem: ' answer; then fail "the loader complains"; fi
expect answer "259 row(s) added by data mods"
expect answer "zorv_data_mods: all passed"
