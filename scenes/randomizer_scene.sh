# A settings code becomes a mod that the loader takes without a warning. Players share codes, so its bytes never change:
# not with the build, and not with the version.
"$TESTKIT/make_fixtures" made >/dev/null
disc=made/discs/game.iso
printf 'profile = main\n[profile main]\nrandomizer = on\n' >mods.ini

# randomize CODE DIGEST
randomize() {
  "$TESTKIT/randomize_demo" "$disc" "$1" mods/randomizer >said
  cat mods/randomizer/{mod.json,data/randomizer.json,spoiler.txt} | sha1sum >digest
  expect digest "$2"
}

for pair in classic:42=4ef9b766776052da01e7e1c3479ca7ed0e96db6c chaos:42=600f119686b56d9847fb9b6798b5e3906eddf112; do
  randomize "${pair%=*}" "${pair#*=}"
  "$DIST/zorv_data_mods" "$disc" --mods mods mods.ini >listed
  read -r _ values _ <said
  [ "$(grep -c 'data/randomizer.json line' listed)" = "$values" ] || fail "not every number is listed"
  ! grep -i '^ *\(\[mods\] \)\?\(warning\|problem\)' listed || fail "the loader complains"
  tail -1 listed | grep -q "all passed" || fail "the tables don't survive"
done

! "$TESTKIT/randomize_demo" "$disc" ZORVR1-2222 other 2>said || fail "half a code was taken"
[ ! -e other ] || fail "something was written"
