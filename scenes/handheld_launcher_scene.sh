# A player has the launcher make everything from a handheld dump: in one go, and stopped in every stage. The lists that
# are delivered give no Gen 5-7 pack.
"$TESTKIT/make_fixtures" made --large >/dev/null
made=$PWD/made/converters
mkdir program tmp
cp -r "$DIST"/{zorv_launcher,zorv_data_mods,cmr_models,nuvo_models,fonts,icon.png} program
cp "$made"/lists/* program/nuvo_models
cp "$TESTKIT/stand_in_game" program/zorv

# The system's window libraries keep memory, which the address sanitizer would take for the launcher's.
export ASAN_OPTIONS=detect_leaks=0 SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software ZORV_LAUNCHER_RENDER=0
export TMPDIR=$PWD/tmp STAND_IN_SIZE=48 STAND_IN_SKIP=494 STAND_IN_SMALL=495
program=program dump=$made/NUVO_all.3ds
launch() { # DATA_FOLDER SCRIPT
  ZORV_SETTINGS_DIR=$PWD/$1 \
    ZORV_LAUNCHER_SCRIPT="disc:$made/GQVE01.iso|wait:disc|extradisc:nuvo=$dump|wait:extradisc|wait:extra|$2|quit" \
    timeout 500 "$program/zorv_launcher" --data-folder "$1" >log 2>&1
}
ready="extra: nuvo: Ready: 4 models; Gen 4 Vorling: ready (107 species); Gen 5-7 Vorling:"

launch whole "extraconfirm:nuvo|wait:extrastage=models|shot:a.png|wait:extra|extramake:nuvo|wait:extra"
expect log "extra: nuvo: done (314 made, 6 kept, "
expect log "$ready ready (314 species)"
expect log "extra: nuvo: done (0 made, 0 kept, 0 bytes)"
[ "$(ls whole/extra_assets | xargs)" = "nuvo nuvo_gen4 nuvo_gen57 zibbdex" ] || fail "something is left over"
[ -s a.png ] && [ "$(ls whole/icons/zibbdex | wc -l)" = 1689 ] || fail "pictures are missing"
pack=whole/extra_assets/nuvo_gen57
expect $pack/faces.json '"494": "box icon (render missing)"'
[ "$(grep -c '"rendered"' $pack/faces.json)" = 313 ] || fail "faces are missing"
[ "$(cat $pack/data*/02_species.json | grep -c '"face": "textures/faces/')" = $((6 * 314)) ] || fail "faces have no row"
expect whole/extra_assets/nuvo_gen4/data/02_species.json '"face": "textures/faces/387.png"'

# Each start takes a line of `holds`: a stage, where it begins and ends, and after how many of its lines the converter
# is frozen. A converter that got beyond that stage before is frozen at once.
cat >held <<'END'
#!/bin/bash
[ "$1" != --version ] && [ -s "$HOLDS" ] || exec "$CONVERTER" "$@"
read -r stage from to left <"$HOLDS" && sed -i 1d "$HOLDS"
exec < <(exec "$CONVERTER" "$@")
converter=$! at=-1 progress=
while read -r word first second rest; do
  case $word in stage) at=$second ;; progress) [ $at != $from ] || progress="$first $second $rest" ;; *) at=100 ;; esac
  [ $at -lt $from ] || { [ $at = $from ] && ((left-- > 0)); } || break
done
kill -STOP $converter
printf 'stage %s\nprogress %s\n' "$stage $from $to" "${progress:-0 0}"
exec sleep 500
END
chmod +x held
export HOLDS=$PWD/holds CONVERTER=$PWD/program/nuvo_models/nuvo_models
printf '%s\n' "base 0 8 4" "tables 8 9 0" "models 9 44 100" "data 44 47 0" "forms 47 55 0" "faces 55 76 317" \
  "entries 76 78 0" "pictures 78 95 1" "check 95 100 0" >holds
stops=$(while read -r stage _; do
  printf %s "extraconfirm:nuvo|wait:extrastage=$stage|shot:$stage.png|extracancel:nuvo|wait:extra|"
done <holds)
ZORV_NUVO_MODELS_EXE=$PWD/held launch stopped "${stops}extraconfirm:nuvo|wait:extra"
[ "$(grep -c "extra: nuvo: cancelled (Stopped. " log)" = 9 ] || fail "a stage wasn't stopped: $(cat log)"
expect log "$ready not made yet (unfinished work kept)"
expect log "$ready ready (314 species)"
# The two files left out tell how long the work took.
diff -r -x nuvo_report.json -x conversion_log.txt {whole,stopped}/extra_assets || fail "the stops have changed the packs"
diff -r {whole,stopped}/icons/zibbdex || fail "the stops have changed the pictures"

[ ! -e "$DIST/nuvo_models/gen57_tables.json" ] || exit 0 # this build was given filled lists
program=$DIST dump=$made/NUVO.3ds
launch delivered "extramake:nuvo|wait:extra|shot:delivered.png"
expect log "extra: nuvo: done (0 made, 0 kept, 0 bytes)"
expect log "${ready%; Gen 5-7*}"
if grep -F "Gen 5-7" log; then fail "a pack that can't be made is offered"; fi
[ "$(ls delivered/extra_assets | xargs)" = "nuvo nuvo_gen4" ] || fail "something is left over"
