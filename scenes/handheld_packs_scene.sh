# nuvo_models makes the Gen 4 pack and the Gen 5-7 pack with its forms from a handheld dump alone. The game's loader takes
# both, and whatever stops a run, the earlier pack stays.
"$TESTKIT/make_fixtures" made >/dev/null
cd made/converters
here=$PWD
args=(--rom "$here/NUVO.3ds" --zorv-disc "$here/GQVE01.iso" --data "$here/lists" --out "$here/o")
nuvo_models() { "$DIST/nuvo_models/nuvo_models" "${args[@]}" "$@"; }
data_only() { nuvo_models --data-only --gen4-pack "$here/g" --data-mods-exe "$DIST/zorv_data_mods" "$@"; }
builder=(--cmr-models "$DIST/cmr_models/cmr_models")

nuvo_models --only 6,387,390,494 >said
data_only "${builder[@]}" --pack-out p --dex-out t >said
expect said "gen4 source: 20 cries of the dump"
expect said "pack $here/p 314 species 1 models 0 pending move entries 109 abilities"
[ "$(tail -1 said)" = "done 0 0 0" ] || fail "the run doesn't end with its last line"
[ "$(ls g/files/pkx_* p/files/pkx_* | xargs -n1 basename | xargs)" = \
  "pkx_g4_g4a.fsys pkx_g4_g4b.fsys pkx_n3_494.fsys pkx_n3f_6_1.fsys pkx_n3f_6_2.fsys" ] || fail "the packs have other models"
[ "$(wc -l <p/forms.txt)" = 26 ] && grep -q "Mon0006ite X$" p/forms.txt || fail "other forms: $(cat p/forms.txt)"
[ "$(ls t | wc -l)" = 12 ] || fail "entry texts are missing"

mkdir mods
cp -r g mods/gen4
cp -r p mods/gen57
for mod in gen4 gen57; do echo "{ \"id\": \"$mod\", \"name\": \"$mod\", \"game\": \"zorv\" }" >mods/$mod/mod.json; done
printf 'profile = main\n\n[profile main]\ngen4 = on\ngen57 = on\n' >mods.ini
"$DIST/zorv_data_mods" GQVE01.iso --mods mods mods.ini >answer 2>log
! grep -E "problem|FAIL" answer || fail "the loader objects to the packs"

