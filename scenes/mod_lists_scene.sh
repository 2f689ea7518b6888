# A player has a friend's mod list and gets what can be had of it, whatever becomes of the mods before.
mkdir -p server data/mods
serve server
export ZORV_DATA_FOLDER=$PWD/data ZORV_SETTINGS_DIR=$PWD/data ZORV_MODUPDATE_ALLOW_LOCAL=1
export SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software ZORV_LAUNCHER_RENDER=0

mod() { # FOLDER ID VERSION
  mkdir -p "$1/data"
  echo "{\"id\": \"$2\", \"version\": \"$3\", \"name\": \"The $2 one\", \"author\": \"Ann\", \"description\": \"A mod.\",
    \"game\": \"GQVE01\", \"updates\": \"$address/$2.update.json\"}" >"$1/mod.json"
  echo '{"moves": {"#1": {"pp": 10}}}' >"$1/data/a.json"
}
"$DIST/zorv_mod_pack" --make-key key
for id in newer unwanted last; do
  mod author/$id $id 2.0
  "$DIST/zorv_mod_pack" author/$id --out server --url-base "$address" --key key
done
{
  echo '{"kind": "zorv-port-mod-list", "mods": ['
  for id in newer dead unwanted last; do
    echo "{\"id\": \"$id\", \"name\": \"The $id one\", \"version\": \"1.0\", \"updates\": \"$address/$id.update.json\"}$([ $id = last ] || echo ,)"
  done
  echo ']}'
} >list.json

# The player has a newer version of the first mod, the second has a dead link, the third isn't wanted after all, and the
# last was on when it was deleted.
mod data/mods/newer newer 3.0
printf '[profile default]\nlast = on\n' >data/mods.ini
get="modupdate:get|wait:modupdate"
ZORV_LAUNCHER_SCRIPT="modlist:import=$PWD/list.json|modlist:download|wait:modupdate|shot:$PWD/offer.png|$get|modupdate:keep|wait:modupdate|$get|modupdate:install|wait:modupdate|shot:$PWD/end.png|quit" \
  timeout 60 "$DIST/zorv_launcher" 2>log || fail "the launcher ended with $?"
expect log "installed last 2.0"
for missed in "The newer one [ZORV] 3.0: you have the newest version." "The dead one: Couldn't get the update file" \
  "The unwanted one [ZORV]: Cancelled."; do
  expect log "not from the list: $missed"
done
expect log "The downloads from the list are finished."
[ ! -e data/mods/unwanted ] || fail "a mod that was refused is installed"
expect data/mods.ini "last = off"
