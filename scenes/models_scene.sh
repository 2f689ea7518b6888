# A battle-game model becomes a model of the game, stage by stage. Damaged files end as a model or with one sentence.
"$TESTKIT/make_fixtures" made >/dev/null
cd made/models
probe=$TESTKIT/cmr_probe

"$probe" sdr demo.sdr >said
expect said "8 nodes"
grep -q '^"wait" .* starts 2.404 high' said || fail "the idle pose has another height"
"$probe" body demo.sdr demo.pkx body.obj >said
grep -q '^f ' body.obj || fail "the body has no faces"

"$probe" pass demo.sdr demo.pkx >said
while read -r line; do expect said "$line"; done <<'END'
INFO: 1 touch box(es) (col_ meshes) left out
INFO: 1 see-through (blended) mesh part(s)
skin: 4 different weight combinations at step 0.1
INFO: eyes: 1 material(s) animated; face records kept: tx_wink
INFO: size factor 0.954 on top of
INFO: camera-facing: ZORV joint 4 (0x200) -> eyes
head joint: ZORV 3 -> 4 (head)
attachment joints, ZORV -> ours: -1 -> -1 , 2 -> 3 hips, 3 -> 4 head, 4 -> 5 ef_head
slots: 0=wait 1=damage 2=tackle 3=kime 4=down 5=tx_wink
END
for figure in "0.00 %" "2.0 %" "62 %"; do expect said " $figure"; done
"$probe" pass shear.sdr shear.pkx >said
expect said "pose 3.46 %"
expect said "head joint: ZORV 3 -> 5 (head)"

"$probe" convert fire.sdr fire.pkx fire out.pkx 20000 >said
for line in "flames: body 0.57 x the ZORV size" "(tolerance x3)" "(tolerance x10)" "still over 20000"; do
  expect said "$line"
done
"$probe" compare fire.sdr out.pkx both.png

# refused SOURCE GAME TEXT
refused() {
  local code=0
  "$probe" convert "$1" "$2" demo refused.pkx >/dev/null 2>said || code=$?
  [ "$code $(wc -l <said)" = "1 1" ] && [ ! -e refused.pkx ] || fail "$1 on $2: $(cat said)"
  expect said "$3"
}
while read -r damage text; do
  refused "damaged/battle_$damage.sdr" demo.pkx "$text"
  refused demo.sdr "damaged/game_$damage.pkx" "$text"
done <<'END'
sibling_loop more memory or work
child_loop more than 1000 levels
shared_picture more memory or work
END
refused damaged/battle_cut_short.sdr demo.pkx "read past the end of the file"
refused demo.sdr damaged/game_cut_short.pkx "requires a buffer of at least"
refused demo.sdr damaged/game_endless_keys.pkx "more memory or work"
# An endless length does no harm while another action plays in its place.
"$probe" convert damaged/battle_endless_action.sdr demo.pkx demo out.pkx >/dev/null
"$probe" convert demo.sdr damaged/game_endless_action.pkx demo out.pkx >/dev/null
refused damaged/battle_endless_action.sdr damaged/game_endless_action.pkx "at most 65534 fit"
