# A creature of a handheld dump becomes a model of the game, stage by stage. What can't be used is refused with a reason.
"$TESTKIT/make_fixtures" made >/dev/null
cd made/dumps
probe=$TESTKIT/nuvo_probe template=../models/demo.pkx

for dump in demo.3ds demo.cia; do
  "$probe" list $dump >said
  expect said "models a/0/9/4, personal a/0/1/7, levelup a/0/1/3, text a/0/3/2"
  expect said "group 0: species 9001, 4 bones, 1536 triangles, 3 textures"
  expect said "group 1: triangle corner beyond the vertices"
  expect said "group 2: model package cut short"
done
while read -r dump sentence; do
  if "$probe" list "$dump" 2>said; then fail "$dump was taken"; fi
  expect said "$sentence"
done <<'END'
encrypted.3ds this dump is encrypted; only decrypted dumps are supported
update.cia this .cia is the game's update, not the game itself.
more.cia this .cia is the game's downloadable content (DLC)
cut.3ds this dump looks cut short or damaged: it ends before the game's files do.
cut.cia this .cia looks cut short or damaged
loop.3ds this dump looks cut short or damaged: its file table can't be read.
END

"$probe" pose demo.3ds 0 hit 10 600 pose.obj >said
[ "$(grep -c '^f ' pose.obj)" -lt 700 ] || fail "the pose wasn't slimmed"
"$probe" pictures demo.3ds 0 $template pictures >said
[ "$(grep -c '^INFO: colour match' said)" = 1 ] || fail "the colour match doesn't say one line"
[ "$(ls pictures | xargs)" = "0_opa.png 1_opa.png 2_opa.png 3_xlu.png" ] || fail "other pictures: $(ls pictures)"

"$probe" convert NUVO.3ds 20 $template out.pkx --size 40 >said
expect said "frame-0 height 46.0"
expect said "slimmed 6144 -> 2596 triangles"
expect said "written $(stat -c %s out.pkx) bytes"
"$TESTKIT/cmr_probe" pose out.pkx out.obj 0 10
[ "$(grep -c '^f ' out.obj)" = 2596 ] || fail "the file has other triangles than the log says"
"$probe" compare NUVO.3ds 20 out.pkx side_by_side.png
"$probe" view NUVO.3ds 20 out.pkx >said
expect said "(bone Head, "

"$probe" all NUVO.3ds $template one 1
"$probe" all NUVO.3ds $template eight 8
diff -r one eight || fail "threads change the files"
# Every machine and compiler must make these very bytes.
[ "$(cat one/20.pkx one/20_ladder.pkx | cksum)" = "2054256994 228576" ] || fail "the converted files have changed"
