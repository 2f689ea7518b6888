# The launcher is killed in the middle of Make, and started again. No second run gets at the files of one that goes on,
# whoever started them.
"$TESTKIT/make_fixtures" made --large >/dev/null
made=$PWD/made/converters assets=$PWD/data/extra_assets
mkdir program
cp -r "$DIST"/{zorv_launcher,zorv_data_mods,cmr_models,nuvo_models,fonts,icon.png} program
cp "$made"/lists/* program/nuvo_models
cp "$TESTKIT/stand_in_game" program/zorv
# The system's window libraries keep memory, which the address sanitizer would take for the launcher's.
export ASAN_OPTIONS=detect_leaks=0 SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software ZORV_LAUNCHER_RENDER=0
export ZORV_SETTINGS_DIR=$PWD/data STAND_IN_SIZE=16

# This script runs the converter, and freezes it at the first line that begins with $HOLD. A pipe of one page keeps it
# from running ahead.
cat >converter <<'END'
#!/bin/bash
if [ "$1" != --version ]; then
  echo $$ >"$PIDS/pid"
  [ -z "$HOLD" ] || exec > >(
    while read -r line; do
      echo "$line"
      [[ $line != "$HOLD"* ]] || { kill -STOP $$ && break; }
    done
    exec cat
  )
fi
[ "${CONVERTER##*/}" != nuvo_models ] || set -- "$@" --gen57-only 494,495
exec perl -e 'fcntl(STDOUT, 1031, 4096); exec @ARGV' "$CONVERTER" "$@"
END
chmod +x converter
export PIDS=$PWD ZORV_CMR_MODELS_EXE=$PWD/converter ZORV_NUVO_MODELS_EXE=$PWD/converter

within() { # SECONDS COMMAND...
  for ((i = $1 * 10; i > 0; --i)); do if "${@:2}"; then return; fi; sleep 0.1; done
  fail "it never came to this: ${*:2}"
}
is_frozen() { [ -s pid ] && grep -q '^State:.T' "/proc/$(cat pid)/status"; }
has_ended() { [ ! -e "/proc/$1/exe" ]; }
launcher() { # SCRIPT
  ZORV_LAUNCHER_SCRIPT="disc:$game|wait:disc|extradisc:$source=$file|wait:extradisc|wait:extra|$1" \
    timeout -s KILL 300 program/zorv_launcher --data-folder data
}
launch() { launcher "$1|quit" >log 2>&1; }
by_hand() { ./converter "${arguments[@]}" --out "$assets/$source" --zorv-disc "$game"; }
# same_as FOLDER: the assets must be the same, but for the files that tell how long the work took.
same_as() { diff -r -x nuvo_report.json -x conversion_log.txt -x '*.converter-run.*' "$1" "$assets"; }
in_use="These files are still being made by another run"

play() { # HOLD
  rm -rf data pid
  launch "extraconfirm:$source|wait:extra"
  expect log "extra: $source: done ("
  cp -r "$assets" earlier

  HOLD=$1 launcher "extraconfirm:$source" >first 2>&1 &
  within 60 is_frozen
  local frozen
  frozen=$(cat pid)
  if by_hand >said; then fail "a second run has begun"; fi
  expect said "error $in_use"
  launch "extraconfirm:$source|wait:extra|extraremove:$source|wait:extra"
  [ "$(grep -c "extra: $in_use" log)" = 2 ] || fail "the player isn't told why he has to wait: $(cat log)"
  same_as earlier || fail "a second run has changed something"

  kill -KILL "$(cut -d' ' -f4 "/proc/$frozen/stat")" # the parent of the frozen converter
  within 20 has_ended "$frozen"
  same_as earlier || fail "the earlier files have gone with the launcher"
  launch "extraconfirm:$source|wait:extra"
  expect log "extra: $source: done ("
  same_as earlier || fail "the next run hasn't made everything"
  rm -r earlier
}

source=cmr game=$made/many/GQVE01.iso file=$made/many/RWNE01.iso
export CONVERTER=$PWD/program/cmr_models/cmr_models
arguments=(--cmr-disc "$file")
play "progress 60 "

source=nuvo game=$made/GQVE01.iso file=$made/NUVO.3ds
export CONVERTER=$PWD/program/nuvo_models/nuvo_models
arguments=(--rom "$file" --gen4-pack "$assets/nuvo_gen4" --gen57-pack "$assets/nuvo_gen57")
play "stage forms"
