# A game starts with a folder of mods. Each mod that can't be used gets a sentence, the game reads the files of the
# others, and a second start tells the same.
"$TESTKIT/make_fixtures" made >/dev/null
cd made
cp mods.ini list_before
"$TESTKIT/play_mods" discs/game.iso mods mods.ini >first
cat first
expect first 'problem: The mod "Needs Gone" needs the mod "gone", which is not in the mods folder.'
expect first 'note: Mods on: banner 1.5, by-number, by-name, tables, species, people, scripted, twice (5 disc file(s)'
expect first "opening.bnr: 300 bytes, $(sha1sum <mods/banner/files/Opening.bnr | cut -d' ' -f1)"
cmp mods.ini list_before || fail "the list has changed"
"$TESTKIT/play_mods" discs/game.iso mods mods.ini | cmp - first || fail "the second start differs"

# Every mod is off when there is no list, and the new list says so.
"$TESTKIT/play_mods" discs/game.iso mods new/mods.ini >second
expect second 'note: New mod found: "New Banner" (banner). It is off; to use it, set "banner = on" in mods.ini.'
expect new/mods.ini "banner = off"
! grep "Mods on" second || fail "a mod is on"
