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
grep -A12 '"name": "Move0473"' p/moves_report.json >report
expect report '"status": "partial"'
expect report "missing: dancing"
[ "$(ls t | wc -l)" = 12 ] || fail "entry texts are missing"

# load PACKS...: loads them as mods, in this order.
load() {
  rm -rf mods && mkdir mods
  printf 'profile = main\n\n[profile main]\n' >mods.ini
  for pack; do
    cp -r "$pack" mods/
    echo "{ \"id\": \"$pack\", \"name\": \"$pack\", \"game\": \"zorv\" }" >"mods/$pack/mod.json"
    echo "$pack = on" >>mods.ini
  done
  "$DIST/zorv_data_mods" GQVE01.iso --mods mods mods.ini >answer 2>log
  ! grep -E "problem|FAIL" answer || fail "the loader objects to $*"
}
load g p
expect answer 'vorling_data "Mon0494" = species #520'
expect answer 'waza_data "Move0468" = move #488'

# A further run gives the same bytes again, however the pack's folder is named.
is_as_before() { diff -r -x mod.json mods/p p || fail "$1"; }
(cd g && data_only "${builder[@]}" --gen4-pack . --rom ../NUVO.3ds --pack-out ../p/) >said
diff -r -x mod.json mods/g g || fail "a second run gives another Gen 4 pack"
is_as_before "a second run gives another pack"
(cd p && data_only --pack-out . --dex-out ../entries) >said
is_as_before "the pack didn't replace itself"
diff -r t entries || fail "the entry texts went elsewhere"
[ "$(echo p*)" = p ] || fail "something is left beside the pack"

# stopped SENTENCE ARGUMENTS...: the run must end with the sentence. It would make a pack without models.
stopped() {
  ! data_only --no-models --pack-out p "${@:2}" >said || fail "the run went through"
  expect said "$1"
  is_as_before "the earlier pack is damaged"
}
stopped "error $here was not made by this program" --pack-out .
stopped "error An output folder has no name." --pack-out ""
stopped "error the Gen 4 pack builder (cmr_models) stopped" --cmr-models /bin/false
ln NUVO.3ds g/dump.3ds
stopped "g/dump.3ds would be removed with the output folder" "${builder[@]}" --rom g/dump.3ds
rm g/dump.3ds
stopped "which --only or --packs has left out" --packs nuvo
cp -r lists short_row
echo '{"plan": {"387": ["a"]}}' >short_row/nuvo_gen4_plan.json
stopped "error nuvo_gen4_plan.json: the row of species 387 has fewer than 2 elements" --data short_row
cp -r lists bad_forms
sed -i s/stone_copy/other/ bad_forms/gen57_forms.json
stopped stone_copy --data bad_forms
# A file grows too large: the first time that kills the program, the second time the write fails as on a full disk.
(set +x && ulimit -c 0 -f 600 && stopped "stage data") 2>&1 | cat
(set +x && trap '' XFSZ && ulimit -f 600 && stopped "error cannot write") 2>&1 | cat

data_only --no-models --pack-out p >said
expect said "pack $here/p 314 species 0 models 0 pending move entries 109 abilities"
[ "$(echo p*)" = p ] || fail "the stopped runs left something beside the pack"

# The lists of the suite have no rows.
delivered=(--data "$REPOSITORY/games/zorv/converters/nuvo_models/lists" --out own)
nuvo_models "${delivered[@]}" --packs gen4 >said
! data_only "${builder[@]}" "${delivered[@]}" --gen4-pack own_g --pack-out own_p >said || fail "a pack came from nothing"
expect said "error The Gen 5-7 pack cannot be made: its lists (gen57_tables.json ...) do not come with this suite."
[ -s own_g/files/pkx_g4_387.fsys ] && [ ! -e own_p ] || fail "the dump alone doesn't give the Gen 4 pack"
for list in "${delivered[1]}"/*; do [ -s "$DIST/nuvo_models/${list##*/}" ] || fail "$list isn't delivered"; done
load own_g
expect answer '"Mon0493" = species #519'
