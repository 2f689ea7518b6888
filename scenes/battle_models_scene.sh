# A player makes the battle game's models and the Gen 4 pack: by hand into all sorts of folders, then in the launcher.
"$TESTKIT/make_fixtures" made --large >/dev/null
discs=$PWD/made/converters
export CONVERTER=$DIST/cmr_models/cmr_models
convert() { "$CONVERTER" --cmr-disc "$discs/RWNE01.iso" --zorv-disc "$discs/GQVE01.iso" "$@"; }
refused() { # STATUS TEXT OPTION...
  local status=0
  convert "${@:3}" >said || status=$?
  [ $status = "$1" ] || fail "the status is $status"
  expect said "$2"
}

mkdir photos && echo cat >photos/cat.jpg
refused 2 "photos was not made by this program" --out photos/
refused 2 "photos was not made by this program" --out models --gen4-pack photos
refused 2 "error Not a Gen 4 source folder: photos" --gen4-source photos --gen4-pack pack
[ "$(ls photos)" = cat.jpg ] && [ ! -e models ] || fail "a refused run has written"

# The current folder is replaced half way, and the discs and the pack are still found.
convert --out models/ >said
(cd models && convert --cmr-disc ../made/converters/RWNE01.iso --out . --gen4-pack ../pack) >said
expect said "done 2 0 "
expect models/mod.json '"detail": "1 could not be converted: see conversion_log.txt"'
expect pack/gen4.json '"models": 2'

# An earlier run's folder may be replaced, but not with the player's data in it.
mkdir models/mine && echo save >models/mine/alex.gci
ZORV_DATA_FOLDER=$PWD/models/mine refused 2 "Your saves or settings lie in $(pwd -P)/models, which would be replaced" --out models
expect models/mine/alex.gci save
mkdir -p games/game-1.2
cp -r "$DIST/cmr_models" games/game-1.2
echo '{"mode": "custom", "customPath": "../models/mine"}' >games/data_location.json
CONVERTER=$PWD/games/game-1.2/cmr_models/cmr_models refused 2 "Your saves or settings lie in" --out models
expect models/mine/alex.gci save
rm -r models/mine
(unset HOME XDG_DATA_HOME && convert --out models >said 2>&1)
[ ! -e "Vorling ZORV" ] || fail "who only asked for the player's folder has made one"

touch models/earlier
# A limit on the size of files stands for a full disk.
(trap '' XFSZ && ulimit -f 8 && refused 1 "error cannot write $(pwd -P)/models.converter-run.tmp/fsys/" --out models) 2>&1 | cat
[ -e models/earlier ] || fail "a full disk has cost the earlier models"

# Short of memory, a run ends early or makes all models, never some of them.
many=(--cmr-disc "$discs/many/RWNE01.iso" --zorv-disc "$discs/many/GQVE01.iso" --out many --jobs 8)
for kilobytes in 100000 150000; do
  if (ulimit -v $kilobytes && "$CONVERTER" "${many[@]}") >said 2>&1; then expect said "done 250 0 "; fi
done

ZORV_DATA_FOLDER=$PWD/keys refused 2 "key is missing: $PWD/keys/wii_common_key.bin" --cmr-disc "$discs/encrypted.iso" --out wii
cp "$discs/wii_common_key.bin" keys
ZORV_DATA_FOLDER=$PWD/keys convert --cmr-disc "$discs/encrypted.iso" --out wii >said
expect said "done 1 0 "

# The system's window libraries keep memory, which the address sanitizer would take for the launcher's.
export ASAN_OPTIONS=detect_leaks=0 SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software ZORV_LAUNCHER_RENDER=0
export ZORV_SETTINGS_DIR=$PWD/data
assets=$PWD/data/extra_assets
launch() { # SCRIPT
  ZORV_LAUNCHER_SCRIPT="disc:$discs/many/GQVE01.iso|wait:disc|extradisc:cmr=$discs/many/RWNE01.iso|wait:extradisc|wait:extra|$1|quit" \
    timeout 300 "$DIST/zorv_launcher" --data-folder data >log 2>&1
}

launch "extramake:cmr|wait:extra"
expect log "extra: cmr: Ready: 250 models; Gen 4 Vorling: ready (107 species)"

# These small models are done in a moment, so a pipe of one page that nobody reads on holds the converter half way.
cat >held <<'END'
#!/bin/bash
[ "$1" != --version ] || exec "$CONVERTER" --version
perl -e 'fcntl(STDOUT, 1031, 4096) or die "F_SETPIPE_SZ"; exec @ARGV' "$CONVERTER" "$@" |
  { for _ in {1..60}; do read -r line && echo "$line"; done; exec sleep 300; }
END
chmod +x held
touch "$assets/cmr/earlier"
ZORV_CMR_MODELS_EXE=$PWD/held launch "extramake:cmr|wait:extraprogress|shot:half.png|extracancel:cmr|wait:extra"
expect log "extra: cmr: cancelled (Stopped. Nothing was changed.)"
[ -s half.png ] && [ -e "$assets/cmr/earlier" ] && [ "$(ls "$assets" | xargs)" = "cmr cmr_gen4" ] || fail "the stop has changed something"

launch "extraremove:cmr|wait:extra"
[ -z "$(ls -A "$assets")" ] || fail "not everything was removed"

# The models may lie behind a link, among the player's own files.
own="cmr.log cmr.old cmr.tmp cmr.work"
mkdir -p disk/cmr.{tmp,old,work} && touch disk/cmr.{tmp,old,work}/mine disk/cmr.log && rmdir "$assets" && ln -s "$PWD/disk" "$assets"
launch "extramake:cmr|wait:extra|extramake:cmr|wait:extra"
[ "$(grep -c "extra: cmr: done (250 made" log)" = 2 ] && [ -s disk/cmr/mod.json ] || fail "not made behind the link: $(cat log)"
launch "extraremove:cmr|wait:extra"
[ "$(ls disk | xargs)" = "$own" ] && [ "$(echo disk/*/mine | wc -w)" = 3 ] || fail "the player's files have gone"
