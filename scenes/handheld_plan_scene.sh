# nuvo_models plans which models of a handheld dump it makes, and makes them: at once, or later from the written plan.
"$TESTKIT/make_fixtures" made >/dev/null
cd made/converters
nuvo_models() { "$DIST/nuvo_models/nuvo_models" "$@" >said; }
args=(--rom NUVO.3ds --zorv-disc GQVE01.iso --data lists)

nuvo_models "${args[@]}" --out o --plan-only --write-plan plan.tsv --percent 10 50
diff - said <<'END' || fail "the plan says other lines"
stage plan 10 12
lookup: 3 ZORV species with a model, 8 model groups scanned, 7 species with a direct model
done 0 0 0
END
expect plan.tsv $'g4_390\t31\tzorv:25\t34\t0\t0\t0\tg4'
expect plan.tsv "# skipped n3_496: model pm496_00 not found"
[ ! -e o ] || fail "planning made the output folder"

some=("${args[@]}" --out o --only 3,6,25,387,494 --percent 10 50 --write-plan plan.tsv)
nuvo_models "${some[@]}" --jobs 4
[ "$(grep '^stage' said | xargs)" = "stage plan 10 12 stage base 12 24 stage models 24 31 stage forms 31 50" ] ||
  fail "the stages don't share the bar by their models"
expect said "done 5 1 "
expect o/nuvo_cpp_report.json '{"converter": "nuvo_models_cpp 0.2.0", "failed": ["n3f_3_1: nogroup"], "made": 5, '
expect o/nuvo/mod.json '"generated_from": "CTR-P-H5TA", "applies": "restart", "format": 1, "count": 2, '

# A second run makes only what is missing.
tail -1 said >first
models() { find o -type f \( -name '#*' -o -name 'pkx_n3_*' \) -printf '%T@ %p\n' | sort; }
models >before
mv o/gen57/files/pkx_n3f_6_2.fsys removed
nuvo_models "${some[@]}"
expect said "$(cat first)"
models | cmp - before && cmp removed o/gen57/files/pkx_n3f_6_2.fsys || fail "the second run didn't just finish the first"

grep '^n3_\|^#' plan.tsv >species.tsv
nuvo_models --rom NUVO.3ds --zorv-disc GQVE01.iso --plan species.tsv --out listed --stage mine
[ "$(head -2 said | xargs)" = "stage mine 0 100 progress 1 1 n3_494" ] || fail "a plan file says other lines"
cmp listed/files/pkx_n3_494.fsys o/gen57/files/pkx_n3_494.fsys || fail "a plan file gives another model"

# refused STATUS SENTENCE ARGUMENTS...
refused() {
  local status=0
  nuvo_models "${@:3}" || status=$?
  [ $status = "$1" ] || fail "the status is $status"
  expect said "error $2"
}
refused 1 "usage: nuvo_models_cpp --rom <dump>"
refused 2 "cannot open none.3ds" "${args[@]}" --out x --rom none.3ds
refused 2 "plan.tsv cannot be read as a disc image (" "${args[@]}" --out x --zorv-disc plan.tsv
refused 2 "the ZORV image is not the ZORV disc (GQVE01)" "${args[@]}" --out x --zorv-disc RWNE01.iso
refused 1 "the plan lists (nuvo_gen4_plan.json ...) were not found" "${args[@]}" --out x --data ""
refused 1 "a plan line asks for the ZORV image (--zorv-disc)" --rom NUVO.3ds --plan plan.tsv --out x
refused 1 "cannot write plan.tsv/below" "${args[@]}" --out x --plan-only --write-plan plan.tsv/below
(trap '' XFSZ && set +x && ulimit -f 8 && refused 1 "cannot write x/nuvo/fsys/" "${args[@]}" --out x --only 25) 2>&1 | cat
[ -z "$(find x -type f)" ] || fail "a full disk left files behind"

nuvo_models --out x --version --rom
expect said "version 0.2.0"
