# A player checks mods before switching them on, packs one for a friend and takes over the friend's mod list.
"$TESTKIT/make_fixtures" fixtures >/dev/null
export ZORV_DATA_FOLDER=$PWD/data ZORV_SETTINGS_DIR=$PWD/data
export SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software ZORV_LAUNCHER_RENDER=0
launcher() { # STEPS
  ZORV_LAUNCHER_SCRIPT="$1|quit" timeout 120 "$DIST/zorv_launcher" 2>log || fail "the launcher ended with $?"
}

mkdir -p data/mods/{needed,patch}
cp -r fixtures/mod_shelf/good-1.0/demo.good fixtures/mod_shelf/bad data/mods
echo '{"id": "needed", "name": "Needed", "author": "Ann", "description": "Is needed.", "version": "1.0",
  "game": ["GQVE01", "tessiv"]}' >data/mods/needed/mod.json
echo '{"id": "patch", "name": "Patch", "author": "Ann", "description": "Needs one.", "version": "1.0",
  "game": ["GQVE01", "tessiv"], "requires": ["needed"]}' >data/mods/patch/mod.json

# All mods are ticked at once. The clean ones go on; for the rest the player decides, one after the other. The same goes
# for a mod that another one needs.
launcher "modon:demo.good|modon:patch|modon:demo.bad|wait:modtools|shot:$PWD/warned.png|modtools:on|shot:$PWD/needs.png|modneeds:yes|wait:modtools|shot:$PWD/bad.png|modtools:keep|wait:modtools|modtools:on"
expect log "switching on after the check: needed"
expect log 'Checked "A Good Mod" before switching it on: nothing wrong found.'
expect log "turned on patch + 1 required"
expect log "kept off after the check: demo.bad"
for line in "demo.good = on" "needed = on" "patch = on" "demo.bad = off"; do expect data/mods.ini "$line"; done

# The game's own loader reads the mod when there is a disc.
disc=$PWD/fixtures/discs/game.iso
launcher "disc:$disc|wait:disc|modcheck:demo.good|wait:modtools|shot:$PWD/check.png|modcheck:close|modpack:demo.good=$PWD/friend/my mod.zip|wait:modtools|shot:$PWD/pack.png"
expect log "done: demo.good: Nothing wrong found"
"$DIST/zorv_mod_pack" --check "friend/my mod.zip"
[ -z "$(ls data/mod_tools)" ] || fail "something of the packing is left"

# The friend lacks a mod.
launcher "modlist:export=$PWD/friend/list.json"
mv data/mods/needed .
launcher "modlist:import=$PWD/friend/list.json|shot:$PWD/list.png|modlist:apply|modsort|modneeds:patch|shot:$PWD/missing.png"
expect log "applied a shared list (1 missing)"

# A list switches nothing on that the player wouldn't.
echo '{"kind": "zorv-port-mod-list", "mods": [{"id": "demo.bad"}]}' >friend/bad.json
launcher "modlist:import=$PWD/friend/bad.json|modlist:apply|modtools:keep|wait:modtools"
expect log "kept off after the check: demo.bad"
expect log "applied a shared list (0 missing)"
expect data/mods.ini "demo.bad = off"
