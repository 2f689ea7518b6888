# Two mods bring a room, people, creatures, sounds and texts. The tool tells what came of them, and the example of the
# modders' guide works as it stands there.
"$TESTKIT/make_fixtures" made >/dev/null
disc=made/discs/game.iso
everything() { find made guide -type f -printf '%T@ ' -exec sha1sum {} + | sort; }

folder=guide/mods/grove
mkdir -p $folder/{data,objects,texts,textures/faces,sounds}
text=$(dirname "$scene")/../docs/modding/content-mods.md
block() { awk -v wanted="$1" '/^```/ { if ($0 == "```json") ++n; inside = $0 == "```json"; next } inside && n == wanted' "$text"; }
echo '{ "id": "grove", "name": "Grove", "game": "zorv", "label_namespace": "ann.grove" }' >$folder/mod.json
block 1 >$folder/data/grove.json
block 2 >$folder/objects/hidden_grove.json
block 3 >$folder/texts/hidden_grove.json
block 4 >$folder/sounds/effects.json
block 5 >$folder/sounds/songs.json
cp made/content/mods/grove/textures/faces/grovekin.png $folder/textures/faces
cp made/content/mods/grove/sounds/{blip,grovekin}.wav $folder/sounds
cp $folder/sounds/{grovekin,grove}.wav
printf 'profile = main\n\n[profile main]\ngrove = on\n' >guide/mods.ini
everything >before

# Two mods put people into one room, so not all of them can come.
"$DIST/zorv_data_mods" $disc --mods made/content/mods made/content/mods.ini >answer 2>log || [ $? = 1 ]
expect answer 'New room "hidden_grove" (mod grove): floor 4, archive zorvmod_hidden_grove_5001.fsys'
expect answer 'Objects of the room "hidden_grove" (floor 4, mod grove): 1 people, 1 chests, 0 event zones, 1 area zones, 1 door rows, 1 music rows'
expect answer 'Text of the room "hidden_grove" (mod grove): 1 message(s)'
expect answer "Sound effects of mods: 2 replaced."
expect answer 'warning: The mod "harbour", sounds/effects.json line 1: the mod "grove" already replaced the same sound (menu:7); this one wins.'
left_out='objects/M1_town.json of the mod "harbour": another mod already adds people to this room'
expect answer "$left_out"
tac made/content/mods.ini | sed '1i [default]' | grep -v profile >turned.ini
"$DIST/zorv_data_mods" $disc --mods made/content/mods turned.ini >turned 2>/dev/null || [ $? = 1 ]
expect turned "mods on: harbour, grove"
expect turned "$left_out"
expect log "[mods] face: textures/faces/grovekin.png -> zibb_face rows 520 and 521"
expect log "[mods] model: models/grovekin.pkx -> archive pkx_m5002.fsys (group 5002), model number 419"
expect log "[mods] cry: sounds/grovekin.wav -> 3.58 s, snd_data row 1507"
expect log "[mods] cry: sounds/harbourkin.wav -> 1.00 s, snd_data row 1508"
expect log "[mods] animation of Leaf Storm: new animation row 373"

"$DIST/zorv_data_mods" $disc --mods guide/mods guide/mods.ini >answer 2>log
! grep -E "problem|warning|FAIL" answer || fail "the guide's example doesn't work"
expect answer '"song:grove" = row #1508'
expect answer "1 people, 1 chests"

for mod in made/content/mods/* $folder; do
  "$DIST/zorv_mod_pack" --check $mod --disc $disc >report || fail "the mod check blames $mod: $(cat report)"
done

everything | diff before - || fail "the tool wrote something"
