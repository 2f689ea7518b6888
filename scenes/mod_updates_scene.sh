# A player's mod has a new version. The launcher tells what that means for the saves, installs it and goes back, and
# believes nobody but the mod's author.
"$TESTKIT/make_fixtures" fixtures >/dev/null
mkdir -p server data/mods
serve server

export ZORV_DATA_FOLDER=$PWD/data ZORV_SETTINGS_DIR=$PWD/data ZORV_MODUPDATE_ALLOW_LOCAL=1
export SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software ZORV_LAUNCHER_RENDER=0

mod() { # VERSION FOLDER
  cp -r "fixtures/mod_shelf/good-$1/demo.good" "$2"
  sed -i "s|https://mods.example|$address|" "$2/mod.json"
}
mod 1.0 data/mods/demo.good
mod 1.1 author
pack() { "$DIST/zorv_mod_pack" author --out server --url-base "$address" "$@"; }
launcher() { # STEPS
  ZORV_LAUNCHER_SCRIPT="$1|quit" timeout 60 "$DIST/zorv_launcher" 2>log || fail "the launcher ended with $?"
}
installed() { expect data/mods/demo.good/mod.json "\"version\": \"$1\""; }
get="modupdate:check|wait:modupdate|modupdate:get|wait:modupdate"
back="modupdate:rollback=demo.good|modupdate:rollbackyes"

"$DIST/zorv_mod_pack" --make-key key1
pack --key key1 --notes "One more move."
mkdir data/playthroughs
cat >data/playthroughs/ann.json <<'END'
{"format": 1, "engine": "enhanced", "mods": [{"id": "demo.good", "name": "A Good Mod", "version": "1.0", "applies": "new_playthrough"}],
 "save": {"trainer": "ANN", "trainer_id": 1, "secret_id": 2}}
END

# Nobody is asked before the player has agreed.
launcher "modupdate:check|shot:$PWD/question.png|modupdate:close"
! grep "asking" log || fail "a server was asked"
launcher "modupdate:check|modupdate:yes|wait:modupdate|shot:$PWD/offer.png|modupdate:get|wait:modupdate|shot:$PWD/install.png|modupdate:keep"
expect log "modupdates: download checked: ok"
expect log "kept the current version of demo.good (playthroughs use it)"
installed 1.0
mkdir data/tessiv
mv data/playthroughs data/tessiv # a save of the other edition, whichever disc is chosen
launcher "$get|modupdate:keep"
expect log "kept the current version of demo.good (playthroughs use it)"
launcher "$get|modupdate:install"
expect log "installed demo.good 1.1 (version 1.0 kept for roll back)"
installed 1.1
launcher "$back"
expect log "rolled back demo.good to 1.0"
installed 1.0

# The author announces a new key; a stranger has one too.
"$DIST/zorv_mod_pack" --rotate-key key1 key2
pack --key key2
launcher "$get|modupdate:install|$back"
expect log "(announced by the old key)"
installed 1.0
expect "$HOME/.local/share/Trash/files/demo.good/mod/mod.json" '"version": "1.1"' # the player may have changed it
"$DIST/zorv_mod_pack" --make-key key3
pack --key key3
launcher "$get|shot:$PWD/stranger.png|modupdate:install"
expect log "expected modupdate:"
installed 1.0
launcher "modupdate:check|wait:modupdate|modupdate:confirmkey|modupdate:get|wait:modupdate|modupdate:install|$back"
expect log "(confirmed by the player)"

# Nothing is installed without a signature, or with another zip than the signed one.
pack
launcher "$get|modupdate:install"
expect log "expected modupdate:"
pack --key key3
printf x | dd of=server/demo.good-1.1.zip bs=1 seek=100 conv=notrunc
launcher "$get|shot:$PWD/refused.png|modupdate:install"
expect log "download refused: The download's sha256 fingerprint doesn't match"
installed 1.0
[ -z "$(ls data/mod_updates/tmp)" ] || fail "a download is left"
