# A player hands the launcher one disc image after the other. It says what each of them is, keeps what it read and made,
# and starts the game only with a disc that will do.
"$TESTKIT/make_fixtures" made >/dev/null
mkdir program
cp -r "$DIST"/{zorv_launcher,fonts,icon.png} program
cp "$TESTKIT/stand_in_game" program/zorv

export SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software SDL_FRAMEBUFFER_ACCELERATION=0 ZORV_SETTINGS_DIR=$PWD/data
launch() { # DISC SCRIPT
  ZORV_LAUNCHER_SCRIPT="$2" timeout 60 program/zorv_launcher --data-folder data --disc "made/discs/$1.iso" >log 2>&1
}

launch game "wait:disc|wait:pictures|shot:a.png|play|wait:game|quit"
expect log "disc check: Disc OK: Vorling ZORV, USA (GQVE01), same as a known-good copy."
expect log "icons made from the disc: 12 in $PWD/data/icons"
expect log "game: argument $PWD/made/discs/game.iso"
expect log "the game ended (exit code 7)"
[ -s a.png ] && [ -s data/icons/rendered/taviren.png ]

launch game "wait:disc|wait:pictures|quit"
expect log "same as a known-good copy (checked before)."
! grep "made from the disc" log || fail "the pictures were made again"

export ZORV_LAUNCHER_RENDER=0
while read -r disc starts sentence; do
  launch "$disc" "wait:disc|play|wait:game|quit"
  expect log "disc check: $sentence"
  [ "$(grep -c "the game ended" log)" = "$starts" ] || fail "the game must start $starts times with $disc.iso"
done <<'END'
tessiv 1 Disc OK: Vorling Tessiv v1.2.1
changed 1 Your disc image is Vorling ZORV (USA), but its content is different
cut 1 Your disc image is Vorling ZORV (USA), but its content is different
nkit 1 Your disc image is an NKit file
europe 0 This is the European version of Vorling ZORV
other_game 0 This is Vorling Brimhall (game ID GM4E01)
wii 0 This is a Wii disc
text 0 This file couldn't be read as a GameCube disc image
missing 0 The disc image file couldn't be found
END
