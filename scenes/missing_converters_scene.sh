# A build that can't make language packs leads no player there. With a program for them beside the game, it does.
"$TESTKIT/make_fixtures" made >/dev/null
# The system's window libraries keep memory, which the address sanitizer would take for the launcher's.
export ASAN_OPTIONS=detect_leaks=0 SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software ZORV_LAUNCHER_RENDER=0
export ZORV_SETTINGS_DIR=$PWD/data
mkdir program
cp -r "$DIST"/{zorv_launcher,cmr_models,nuvo_models,fonts,icon.png} program
hint="add it on the Extra assets page"

launch() { # LANGUAGE LOG
  local steps="wait:extra|disc:$PWD/made/discs/europe.iso|wait:disc|set:system.language=$1|wait:none|shot:$2.png"
  ZORV_LAUNCHER_SCRIPT="$steps|extratab:languages|wait:none|shot:$2_extra.png|quit" \
    timeout 60 program/zorv_launcher --data-folder data >"$2" 2>&1
}

launch us without
expect without "This is the European version of Vorling ZORV"
if grep -E "$hint|extra: (languages|brimhall)" without; then fail "what can't be made is offered"; fi

mkdir program/zorv_languages
cp "$TESTKIT/stand_in_converter" program/zorv_languages/zorv_languages
launch us with
expect with "$hint"
expect with "extra: languages: Not set up"
