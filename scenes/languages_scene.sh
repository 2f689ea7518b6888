# The system's window libraries keep memory, which the address sanitizer would take for the launcher's.
export ASAN_OPTIONS=detect_leaks=0 SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software ZORV_LAUNCHER_RENDER=0

# The launcher shows its pages, tabs and windows in each language, and misses no text.
languages="ge fr it sp jp"
printf '%s\n' $languages | ZORV_LOCALE_LOG=1 xargs -P 5 -I ID "$REPOSITORY/scenes/contact_sheet" --language ID ID --logs-only
for language in $languages; do
  expect $language/*.log "language: $language (texts of this port translated)"
  if grep -m 5 '^\[locale\]' $language/*.log; then fail "texts are missing"; fi
done

# Choosing a language checks neither the disc nor the converters again, and the log stays English.
head -c 100000 /dev/zero >empty.iso
looked="wait:disc|wait:extra"
play() {
  ZORV_SETTINGS_DIR=$PWD/data ZORV_LAUNCHER_SCRIPT="$looked$1|quit" \
    timeout 60 "$DIST/zorv_launcher" --data-folder data --disc empty.iso >"$2" 2>&1
}
play "|set:system.language=ge|wait:none|$looked" first
play "" second
for log in first second; do
  expect $log "language: ge (texts of this port translated)"
  expect $log "extra: cmr: Not set up"
  expect $log "disc check: This file couldn't be read as a GameCube disc image"
  for look in "extra: cmr: " "disc check: "; do
    [ "$(grep -c "$look" $log)" = 1 ] || fail "a second look: $look"
  done
done

# The lines about saves, backups and edits stay English too.
"$TESTKIT/make_fixtures" made >/dev/null
cp -r made/save_folder saves
steps="wait:disc|slot:Trip|openslot:none|openslot:Trip|renameslot:Reise|backup:10|restorebackup|importslot:none.gci"
steps+="|editopen:2|editset:money=99999999|editset:money=700|editconfirm|editclose|data:export=$PWD/copies|data:remove=yes"
ZORV_SETTINGS_DIR=$PWD/saves ZORV_LAUNCHER_RENDER=0 ZORV_LAUNCHER_SCRIPT="set:system.language=ge|$steps|quit" \
  timeout 60 "$DIST/zorv_launcher" --data-folder saves --disc made/discs/game.iso >saves.log 2>&1
expect saves.log 'saves: "Trip" is called "Reise" now.'
expect saves.log ": Restored the backup of "
expect saves.log "saves: The file can't be read: none.gci"
expect saves.log "edit: refused money=99999999: Enter a whole number from 0 to 9999999."
expect saves.log "edit: save ok: Saved, and marked as cheats used."
expect saves.log "data folder: Saved 4 copies of your saves in "
if grep -wE "der|die|das|ist|sind|nicht|wurde" saves.log; then fail "the log speaks German"; fi
