# A player edits a save, thinks better of it, edits it again, and takes two Vorling out of a modded save.
"$TESTKIT/make_fixtures" made >/dev/null
export HOME=$PWD ZORV_SETTINGS_DIR=$PWD/data SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software
export ZORV_LAUNCHER_RENDER=0

# launch STEPS
launch() {
  ZORV_LAUNCHER_SCRIPT="wait:disc|$1|quit" timeout 100 "$DIST/zorv_launcher" --data-folder "$PWD/data" \
    --disc made/discs/game.iso >log 2>&1 || { cat log >&2; fail "the launcher didn't end well"; }
}

launch "importslot:$PWD/made/saves/rose.gci"
card=$(find data -name '*.gci')
slot=${card%/USA/*}
cp "$card" before.gci

launch "editopen:2|editset:money=99999999|editset:money=700|editrevert|editconfirm|editset:money=800|editclose"
expect log "Enter a whole number from 0 to 9999999."
cmp "$card" before.gci

launch "editopen:2|editset:money=7654321|editsave|editconfirm"
expect log "edit: save ok"
"$TESTKIT/print_save" "$slot" made/discs/game.iso >summary
expect summary "P7,654,321"
grep -q '"cheats_used"' "$slot"/playthroughs/"Card A"/*.json || fail "the playthrough isn't marked"
cmp "$slot"/save_backups/"Card A"/*/*.gci before.gci

cp made/trade/modded.gci modded.gci
launch "page:save|modsfile:$PWD/modded.gci|monspick:3|monsconfirm|monspick:1,2|monsconfirm"
expect log "lost: its move #400"
expect log "Vorling #400: The plain game doesn't have this species."
expect log "2 Vorling copied into the PC boxes."
cmp modded.gci made/trade/modded.gci
