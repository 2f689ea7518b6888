# A player borrows from other games' discs: makes assets, stops the long work, closes the launcher in the middle of it,
# goes on, and removes it all again. The converter is a stand-in.
"$TESTKIT/make_fixtures" made >/dev/null
discs=$PWD/made/discs dump=$PWD/made/dumps/game.3ds assets=$PWD/data/extra_assets
for program in CMR_MODELS BRIM_MODELS NUVO_MODELS LANGUAGES; do export "ZORV_${program}_EXE=$TESTKIT/stand_in_converter"; done
# The system's window libraries keep memory, which the address sanitizer would take for the launcher's.
export ASAN_OPTIONS=detect_leaks=0 SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software ZORV_LAUNCHER_RENDER=0
export ZORV_SETTINGS_DIR=$PWD/data

launch() { # SCRIPT
  ZORV_LAUNCHER_SCRIPT="$1|quit" timeout 60 "$DIST/zorv_launcher" --data-folder data --disc "$discs/game.iso" >log 2>&1
}

launch "extradisc:brimhall=$discs/other_game.iso|wait:extradisc|wait:extra|extramake:brimhall|wait:extra"
expect log "extra: brimhall: done (3 made, 0 kept, 3145728 bytes)"
expect log "extra: brimhall: Ready: 3 models"

make="wait:disc|wait:extra|extradisc:nuvo=$dump|wait:extradisc"
export STAND_IN_STEPS=6 STAND_IN_DELAY=200
launch "$make|extramake:nuvo|wait:none"
! grep "nuvo: started" log || fail "long work began without a question"
STAND_IN_DELAY=3000 launch "$make|extraconfirm:nuvo|wait:extraprogress|shot:half.png|extracancel:nuvo|wait:extra"
expect log "extra: nuvo: cancelled (Stopped. What is made so far is kept: start it again with the same dump and it continues where it stopped.)"
expect log "Gen 5-7 Vorling: not made yet (unfinished work kept)"
[ -s half.png ] && [ ! -e "$assets/nuvo.tmp" ] || fail "something is left half-made"

STAND_IN_DELAY=5000 launch "$make|extraconfirm:nuvo|wait:extrastage=models" # closed at work
[ -s "$assets/nuvo_gen57.converter-run.work/state.json" ] && [ ! -e "$assets/nuvo" ] || fail "the work went on without the launcher"
launch "$make|extraconfirm:nuvo|wait:extra"
expect log "extra: nuvo: Ready: 6 models; Gen 4 Vorling: ready (107 species); Gen 5-7 Vorling: ready (300 species)"

STAND_IN_VERSION=1.1 STAND_IN_ERROR="the disc is scratched" launch "$make|extramake:nuvo|wait:none|extraconfirm:nuvo|wait:extra"
expect log "nuvo: Out of date: make again"
expect log "nuvo: failed (the disc is scratched)"

launch "wait:extra|extraremove:nuvo|extraremove:brimhall|wait:extra"
expect log "extra: nuvo: Not set up; Gen 4 Vorling: not made yet; Gen 5-7 Vorling: not made yet"
[ -z "$(ls -A "$assets")" ] || fail "not everything was removed"

rmdir "$assets" && ln -s /media/unplugged/assets "$assets"
launch "wait:extra"
expect log "extra: nuvo: Their drive isn't plugged in"
