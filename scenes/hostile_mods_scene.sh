# A player has one hostile mod after the other beside a good one. The loader, the check and the script host each get
# little memory and time: each ends in a sentence, and the good mod goes on working.
set +x
"$TESTKIT/make_fixtures" fixtures >/dev/null
disc=fixtures/discs/game.iso

# limited OUTPUT COMMAND...: runs it with 350 MB and 20 seconds of the processor. The sanitizers need more of both, and
# far more addresses than memory.
limited() {
  code=0
  (
    if grep -q __asan_init "$2"; then
      ulimit -t 200
      export ASAN_OPTIONS=${ASAN_OPTIONS:-}:quarantine_size_mb=16:hard_rss_limit_mb=1500
    else
      ulimit -t 60 -d 350000
    fi
    exec "${@:2}"
  ) >"$1" 2>errors || code=$?
  [ "$code" -le 1 ] && ! grep -q Sanitizer errors || fail "$name: $2 ended with $code: $(tail -n 5 errors)"
  [ "$(wc -c <"$1")" -lt 10000000 ] || fail "$name: $2 has no end of things to say"
  ! grep -q "^forged" "$1" || fail "$name: the mod speaks in the name of $2"
}

put() { mkdir -p "$(dirname "mods/bad/$1")" && cat >"mods/bad/$1"; }
manifest() { echo "{\"id\": \"bad\", \"game\": \"zorv\", \"scripts\": true${1:-}}" | put mod.json; }
script() { echo "on('battle.damage', function() $1 end)" | put scripts/a.luau; }
# many COUNT FORMAT [SEPARATOR]: repeats the format. Each %d becomes the number of its turn.
many() { awk -v n="$1" -v f="$2" -v s="${3-,}" 'BEGIN { for (i = 1; i <= n; ++i) printf (i > 1 ? s : "") f, i, i }'; }
letters() { head -c "$1" /dev/zero | tr '\0' x; }
# wav RATE SAMPLES: makes a sound file. The rate is four bytes as printf writes them.
wav() { printf "RIFF....WAVEfmt \20\0\0\0\1\0\1\0$1....\2\0\20\0data\377\377\377\177" && head -c $((2 * $2)) /dev/zero; }

junk() {
  echo 'error("forged")' | put scripts/._a.luau
  echo '{"moves": {"#1": {"pp": 1}}}' | put data/._b.json
}
big_data() { put data/a.json </dev/null && truncate -s 3G mods/bad/data/a.json; }
big_entry() { put fsys/common.fsys/common </dev/null && truncate -s 3G mods/bad/fsys/common.fsys/common; }
big_model() { add_rows species 1 ', "model": "a.pkx"' && truncate -s 3G mods/bad/a.pkx; }
no_small_archive() { put files/common.fsys </dev/null && truncate -s 3G mods/bad/files/common.fsys; }
many_values() { echo "[$(many 800000 0)]" | put data/a.json; }
many_members() { echo "[$(many 25000 "$(many 30 '{"":' '')0$(many 30 '}' '')")]" | put sounds/songs.json; }
big_manifest() { manifest ", \"x\": [$(many 600000 0)]"; }
long_field() { echo "{\"moves\": {\"#1\": {\"$(letters 500000)\": [$(many 170000 -1)]}}}" | put data/a.json; }
forged_name() { manifest ', "name": "x\nforged", "version": "1\nforged"' && echo x | put $'data/x\nforged'; }
forged_log() { script 'log("x\nforged") error("x\nforged")'; }
far_keys() { script "local t = {$(for n in $(seq 29 -1 0); do printf '[%d] = 1,' $((1 << n)); done)} table.remove(t, 1)"; }
big_arguments() { script 'local s, t = ("x"):rep(5e6), {} for i = 1, 400 do t[i] = s end party_size(t)'; }
many_locals() { script "$(many 210 'local a%d' ' ')"; }
one_sound() {
  wav '\0\175\0\0' 1000000 | put sounds/a.wav
  echo "{\"songs\": [$(many 200 '{"name": "%d", "file": "a.wav", "loop": true, "loop_start": 2, "loop_end": 1}')]}" |
    put sounds/songs.json
}
slow_sound() {
  wav '\1\0\0\0' 3500 | put sounds/a.wav
  echo '{"songs": [{"name": "a", "file": "a.wav"}]}' | put sounds/songs.json
}
loop_in_seconds() {
  wav '\0\175\0\0' 64000 | put sounds/a.wav
  echo '{"songs": [{"name": "a", "file": "a.wav", "loop": true, "loop_start": 1, "loop_end": 2}]}' | put sounds/songs.json
}
no_tables() { letters 1000 | put fsys/common.fsys/common_rel; }
no_archive() { letters 1000 | put files/common.fsys; }
long_name() {
  manifest ", \"name\": \"$(letters 500000)\""
  echo "{\"add\": {\"flags\": {$(many 60000 '"%d": {"copy": 1}')}}}" | put data/a.json
}
many_games() { echo "{\"id\": \"bad\", \"game\": [$(many 100000 '"%d"')]}" | put mod.json; }
many_files() {
  echo "{\"_\": [$(many 400000 0)], \"x\": 1}" | put data/0.json
  for n in $(seq 10); do ln mods/bad/data/{0,$n}.json; done
}
much_data() { for n in $(seq 9); do { echo '{}' && letters 8000000 | tr x ' '; } | put data/$n.json; done; }
many_sounds() { echo "{\"effects\": [$(many 5000 0)]}" | put sounds/effects.json; }
many_texts() { echo "{\"texts\": {$(many 100000 '"x%d": 0')}}" | put texts/a.json; }
many_abilities() { echo "{\"abilities\": {$(many 300000 '"%d": {}')}}" | put battle/a.json; }
add_rows() { echo "{\"add\": {\"$1\": {$(many "$2" "\"r%d\": {\"copy\": 1$3}")}}}" | put data/a.json; }
one_model() {
  add_rows species 5000 ', "model": "a.pkx", "cry": "a.wav", "face": "a.png"'
  for file in a.pkx a.wav a.png; do truncate -s 30M mods/bad/$file; done
}
many_names() { add_rows species 20000 ', "model": "r20000"'; }
many_rooms() { add_rows floors 20000 ''; }

mkdir -p mods/good/{data,scripts}
echo '{"id": "good", "game": "zorv", "scripts": true}' >mods/good/mod.json
echo '{"moves": {"#2": {"pp": 7}}}' >mods/good/data/a.json
echo 'on("battle.damage", function(event) return event.damage + 1 end)' >mods/good/scripts/a.luau
printf '[default]\nbad = on\ngood = on\n' >mods.ini

# Each line has the mod, and what the loader, the check and the host say of it.
while IFS='|' read -r name of_loader of_check of_host; do
  rm -rf mods/bad
  manifest
  "$name"
  limited loaded "$DIST/zorv_data_mods" $disc --mods mods mods.ini
  expect loaded "$of_loader"
  # Nothing can be set in tables that are gone.
  if [[ $name = no_* ]]; then [ "$code" = 1 ] || fail "$name passes"; else expect loaded "-> 7   [good,"; fi
  limited checked "$DIST/zorv_mod_pack" --check mods/bad --disc $disc
  expect checked "$of_check"
  limited played "$TESTKIT/play_scripts" mods mods.ini
  expect played "$of_host"
  expect played "battle.damage 40 -> 41"
  echo "$name: $SECONDS s"
done <<'END'
junk|1 number(s) set by data mods|[junk]|has no scripts/*.luau
big_data|the text is longer than 8 MB|[file-too-big]|
big_entry|may have 32 MB at most|[file-too-big]|
big_model|the model of "r1"|[file-too-big]|
no_small_archive|FAIL converting common_rel|[file-too-big]|
many_values|more than 750000 values|more than 750000 values|
many_members|more than 750000 values|more than 750000 values|
big_manifest|its mod.json is bigger than 1 MB|bigger than 1 MB|
long_field|has no field|data/a.json: and 169901 more|
forged_name|The mod "x?forged" has "data/x?forged"|data/x?forged: the name has a control character|
forged_log||: OK|[script bad] x?forged
far_keys||: OK|ran too long
big_arguments||: OK|too much is handed to a game function
many_locals||too many local variables|too many local variables
one_sound|the loop start is not before the loop end|the loop start is not before the loop end|
slow_sound|may last 20 minutes at most|may last 20 minutes at most|
loop_in_seconds|counted in samples, not in seconds|counted in samples, not in seconds|
no_tables|FAIL converting common_rel|[module-invalid]|
no_archive|FAIL converting common_rel|The game's tables could not be found|
long_name|"name" has a text of more than 256 bytes|"name" has a text of more than 256 bytes|
many_games|"game" has more than 1000 entries|"game" has more than 1000 entries|
many_files|data/10.json line 1: the game has no table "x"|[data-table]|
much_data|more than 64 MB of data files|[json-too-much]|
many_sounds|has more than 4096 entries|has more than 4096 entries|
many_texts|more message(s)|more [more]|
many_abilities||"abilities" has more than 10000 entries|
one_model|the game's model memory holds at most|a.png is not a PNG|
many_names|"r20000" is not a species|"r20000" is not a species|
many_rooms|a mod may add 500 rooms at most|a mod may add 500 rooms at most|
END

# Half of 5,000 mods lack what they need.
name=crowd
mkdir crowd
(cd crowd && seq 5000 | xargs mkdir && seq 5000 | awk '{
  file = $1 "/mod.json"
  printf "{\"id\": \"%d\", \"game\": \"zorv\", \"requires\": \"%s\"}", $1, ($1 > 2500 ? "gone" : 2501 - $1) >file
  close(file)
}')
{ echo "[default]" && many 5000 '%d = on\n' ''; } >crowd.ini
limited loaded "$DIST/zorv_data_mods" $disc --mods crowd crowd.ini
[ "$(grep -c 'needs the mod "gone"' loaded)" = 2500 ] || fail "other mods dropped out"
