# An author checks mods before sharing them, and a careful player looks at zips from strangers.
"$TESTKIT/make_fixtures" fixtures
shelf=fixtures/mod_shelf
disc=fixtures/discs/game.iso

# check CODE ARGUMENTS...: writes the report to "report".
check() {
  code=0
  "$DIST/zorv_mod_pack" --check "${@:2}" >report || code=$?
  [ "$code" = "$1" ] || fail "$* ended with $code: $(cat report)"
}

for version in 1.0 1.1 1.2; do
  check 0 $shelf/good-$version/demo.good/ --disc $disc --strict
  expect report ": OK"
  ! grep -E "PROBLEM|warning  |Without a disc" report || fail "a good mod is blamed"
done
expect report "Adds new entries to the game's tables (flags, moves)"

# The checker names each fault that was planted, and nothing else.
check 1 $shelf/bad
sed -nE 's/^  (PROBLEM|warning|note   )  ([^:]*): .* \[([a-z-]+)\]$/\3 \2/p' report | sed -E 's/ line [0-9]+$//' |
  LC_ALL=C sort | diff - <(LC_ALL=C sort $shelf/bad.faults) || fail "other faults than were planted"

# These faults can't be kept in a repository.
ln -s /etc $shelf/bad/etc
mkfifo $shelf/bad/pipe
mkdir $shelf/bad/Foo.app
check 1 $shelf/bad
for fault in "etc: this is a link" "pipe: this is not an ordinary file" "Foo.app: this folder is part of a Mac"; do
  expect report "$fault"
done

# Zips are judged before anything of them is unpacked.
export TMPDIR=$PWD/temporary
mkdir "$TMPDIR"
for zip in $shelf/*.zip; do
  faults=$(cat "$zip.faults")
  check "$([ -z "$faults" ] && echo 0 || echo 1)" "$zip"
  for fault in $faults; do expect report "[$fault]"; done
  [ "$(grep -c '^[0-9]* problem(s)' report)" = 1 ] || fail "$zip speaks in the checker's name"
done
# A mod is unpacked two folders below, of which the upper one is removed: "../../evil.txt" would stay.
[ ! -e "$TMPDIR/evil.txt" ] || fail "an entry left its folder"
[ -z "$(ls -A "$TMPDIR")" ] || fail "something was left behind"
