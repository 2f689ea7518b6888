# A game runs the scripts of six mods. One loops for ever, one eats memory, one changes the library and one has a
# mistake: each is switched off with one line that says why. The others go on, and ten players see the same game.
mod() { # ID, the script on standard input
  mkdir -p "mods/$1/scripts"
  echo "{\"id\": \"$1\", \"game\": \"zorv\", \"scripts\": true}" >"mods/$1/mod.json"
  cat >"mods/$1/scripts/main.luau"
}
mod a-strong <<'END'
local bonus: { [string]: number } = { FIRE = 2, WATER = 1 }
on("battle.damage", function(event)
	local order = ""
	for name in bonus do order ..= name end
	log(`{order} {half(event.damage)} {party_size()}`)
	if event.type == TYPE.FIRE then return event.damage * bonus.FIRE end
end)
END
mod b-loops <<'END'
on("battle.damage", function()
	while true do end
end)
END
mod c-eats <<'END'
local kept = {}
on("battle.damage", function()
	while true do kept[#kept + 1] = string.rep("x", 100000) .. #kept end
end)
END
mod d-changes <<'END'
on("battle.damage", function()
	string.upper = function() return "changed" end
end)
END
mod e-mistake <<'END'
local x = = 1
END
mod f-gifts <<'END'
story_function("gift", function(what: string) return #what:upper() end)
on("battle.damage", function(event) return event.damage + 1 end)
END

"$TESTKIT/play_scripts" mods mods.ini >off # writes the list, with every mod off
expect off "battle.damage 40 -> 40"
sed -i 's/= off$/= on/' mods.ini

"$TESTKIT/play_scripts" mods mods.ini >first
cat first
expect first "[script a-strong] "
[ "$(grep -c -- "-> 81$" first)" = 3 ] || fail "the good mods don't go on"
[ "$(grep -c "^gift -> 5$" first)" = 3 ] || fail "no gifts"
[ "$(grep -c "switched off" first)" = 4 ] || fail "not one line for each bad mod"
switched_off() { expect first "[script $1] switched off: $2"; }
switched_off b-loops 'in the "battle.damage" handler: b-loops/scripts/main.luau:2: ran too long'
switched_off c-eats 'in the "battle.damage" handler: not enough memory'
switched_off d-changes 'in the "battle.damage" handler: d-changes/scripts/main.luau:2: attempt to modify a readonly table'
switched_off e-mistake "e-mistake/scripts/main.luau:1: Expected identifier"

for _ in $(seq 9); do
  "$TESTKIT/play_scripts" mods mods.ini | cmp - first || fail "another player sees another game"
done

# Two mods may wait for the same event, and both count. The launcher switches a new pack of pictures on by itself; a mod
# that then takes the pack's name doesn't come with it.
rm -r mods mods.ini
more() { mod "$1" <<<'on("battle.damage", function(event) return event.damage + 5 end)'; }
more one
more two
printf '[default]\none = on\ntwo = on\n' >mods.ini
mkdir -p textures/GQVE01/Sharp
touch textures/GQVE01/Sharp/tex1_8x8_0123456789abcdef_14.png
ZORV_DATA_FOLDER=$PWD ZORV_SETTINGS_DIR=$PWD SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software \
  ZORV_LAUNCHER_RENDER=0 ZORV_LAUNCHER_SCRIPT=quit timeout 120 "$DIST/zorv_launcher" 2>log || fail "the launcher ended with $?"
expect mods.ini "texpack-Sharp = on"
more texpack-Sharp
"$TESTKIT/play_scripts" mods mods.ini >packs
expect packs "battle.damage 40 -> 50"
expect packs 'The mod in "texpack-Sharp" can'"'"'t be used: its mod.json has an "id" that begins with "texpack-"'
