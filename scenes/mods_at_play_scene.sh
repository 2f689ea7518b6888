# Nothing runs unchecked: a player ticks a mod just before Play, replaces it by a version that has faults, and unpacks
# one that bears the name of a texture pack.
"$TESTKIT/make_fixtures" made >/dev/null
disc=$PWD/made/discs/game.iso
mkdir -p program data/mods
cp -r "$DIST"/{zorv_launcher,fonts,icon.png} program
cp "$TESTKIT/stand_in_game" program/zorv
export SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software ZORV_LAUNCHER_RENDER=0 ZORV_SETTINGS_DIR=$PWD/data
play() { # STEPS before the game starts
  ZORV_LAUNCHER_SCRIPT="wait:disc|$1|play|wait:game|quit" \
    timeout 120 program/zorv_launcher --data-folder data --disc "$disc" >log 2>&1 || fail "the launcher ended with $?"
}
# in_order TEXT...: each text must stand in the log behind the one before.
in_order() {
  local line=0 next
  for text in "$@"; do
    next=$(tail -n +$((line + 1)) log | grep -nF -m 1 -- "$text" | cut -d: -f1) || fail "no \"$text\" behind line $line: $(cat log)"
    line=$((line + next))
  done
}

mkdir -p data/textures/GQVE01/Sharp
cp "$DIST/icon.png" data/textures/GQVE01/Sharp/tex1_8x8_0123456789abcdef_14.png
cp -r made/mod_shelf/good-1.0/demo.good data/mods
# The mod gets a song, so that the check isn't over at once: 32,000 samples each second, of two bytes.
printf "RIFF....WAVEfmt \20\0\0\0\1\0\1\0\0\175\0\0....\2\0\20\0data\377\377\377\177" >data/mods/demo.good/sounds/a.wav
head -c 6000000 /dev/zero >>data/mods/demo.good/sounds/a.wav
echo '{"songs": [{"name": "a", "file": "a.wav"}]}' >data/mods/demo.good/sounds/songs.json
play modon:demo.good
in_order "check before switching on demo.good" "turned on demo.good" "started "
expect data/mods.ini "demo.good = on"
play wait:disc
! grep "check before" log || fail "a mod that hasn't changed is checked again"

# Play waits for a mod that needs another one, which the player can fetch meanwhile. If he can't, the game only starts
# once he presses Play again.
mkdir server
serve server
mod() { # FOLDER ID MEMBERS
  mkdir -p "$1/data"
  echo "{\"id\": \"$2\", \"version\": \"1.0\", \"name\": \"$2\", \"author\": \"Ann\", \"description\": \"A mod.\",
    \"game\": \"GQVE01\", $3}" >"$1/mod.json"
  echo '{"moves": {"#1": {"pp": 10}}}' >"$1/data/a.json"
}
link=$address/needed.update.json
mod author needed "\"updates\": \"$link\""
"$DIST/zorv_mod_pack" --make-key key
"$DIST/zorv_mod_pack" author --out server --url-base "$address" --key key
mod data/mods/patch patch "\"requires\": [\"needed\"], \"links\": {\"needed\": \"$link\"}"
get="modneeds:download|wait:modupdate|modupdate:get|wait:modupdate|modupdate:install"
ln -s /gone/needed data/mods/needed # its disk isn't there
ZORV_MODUPDATE_ALLOW_LOCAL=1 play "modon:patch|play|$get"
in_order "play: starts once the mods are checked" "Couldn't install needed" "play: given up" "step: play" "started "
rm data/mods/needed
ZORV_MODUPDATE_ALLOW_LOCAL=1 play "modon:patch|play|$get|wait:modtools|modtools:on|modneeds:yes|wait:modtools|modtools:on"
in_order "play: starts once the mods are checked" "installed needed 1.0" "turned on patch + 1 required" "started "
rm -r data/mods/{patch,needed}

rm -r data/mods/demo.good
cp -r made/mod_shelf/bad data/mods/demo.good
sed -i 's/"demo.bad"/"demo.good"/' data/mods/demo.good/mod.json
play modtools:keep
in_order "done: demo.good: Problems: " "kept off after the check: demo.good" "started "
expect data/mods.ini "demo.good = off"

# The save was begun with the mod, so the game goes on with it though it is off. Its files are new again: they are
# checked, and nobody is asked.
cp -r made/save_folder/{USA,saves} data
sed -i 's/made\.up/demo.good/' data/saves/s2/playthroughs/"Card A"/*.json
rm -r data/mods/demo.good
cp -r made/mod_shelf/good-1.0/demo.good data/mods
play wait:disc
in_order "check before switching on demo.good" "done: demo.good: Nothing wrong found" "started "
expect data/mods.ini "demo.good = off"
play wait:disc
! grep "check before" log || fail "a mod of the playthrough that hasn't changed is checked again"
rm -r data/{USA,saves} data/mods/demo.good
cp -r made/mod_shelf/bad data/mods/demo.good
sed -i 's/"demo.bad"/"demo.good"/' data/mods/demo.good/mod.json

# The texture pack is on from the start. A mod that bears its id isn't.
mkdir -p data/mods/Sharp/data
echo '{"id": "texpack-Sharp", "name": "Sharp", "author": "Ann", "description": "A mod.", "version": "1.0",
  "game": "GQVE01"}' >data/mods/Sharp/mod.json
echo '{"moves": {"#1": {"pp": 7}}}' >data/mods/Sharp/data/a.json
play wait:disc
expect data/mods.ini "texpack-Sharp = on"
"$DIST/zorv_data_mods" "$disc" --mods data/mods data/mods.ini >answer || true
! grep -F -- "-> 7 " answer || fail "a mod is on because a texture pack is"

# Somebody else switches a mod on while the launcher is open. It is checked too, and the player's "no" holds or nothing
# starts.
: >log
(until grep -q "step: page:disc" log; do sleep 0.05; done && sed -i 's/^demo.good = off/demo.good = on/' data/mods.ini) &
play "wait:disc|$(printf 'page:disc|%.0s' {1..40})modtools:keep"
in_order "check before switching on demo.good" "kept off after the check: demo.good" "started "
expect data/mods.ini "demo.good = off"

sed -i 's/^demo.good = off/demo.good = on/' data/mods.ini
mkdir -p data/mods.ini.new/in_the_way
play modtools:keep
in_order "kept off after the check: demo.good" "play refused: The mod list couldn't be saved"
! grep "started " log || fail "a mod runs that the player has refused"
