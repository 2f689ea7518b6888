# The launcher copies its output into a log, starts the game and quits. The game goes on, prints a lot and ends by itself.
export ZORV_DATA_FOLDER=$PWD/data

cat >game <<'END'
#!/bin/bash
while [ "$PPID" != 1 ] && kill -0 "$PPID" 2>/dev/null; do sleep 0.01; done
echo "the game goes on"
head -c 1000000 /dev/zero | tr '\0' x && echo && echo "the game ends" >&2 && touch game_ended
END
chmod +x game

"$TESTKIT/platform_services" play ./game >screen 2>&1
for _ in {1..500}; do [ -e game_ended ] && break; sleep 0.01; done
[ -e game_ended ] || fail "the game didn't reach its end"
[ "$(tr -cd x <screen | wc -c)" -ge 1000000 ] || fail "the game's output is incomplete"
expect screen "the launcher quits"
expect screen "the game ends"

log=$(echo data/logs/launcher_*.log)
expect "$log" "the launcher starts the game"
expect "$log" "the launcher quits"
[ "$(wc -l <"$log")" = 2 ] || fail "the launcher's log holds what isn't the launcher's"

# Whoever links the platform library has its crash reports; a build with sanitizers has theirs.
crashed=0
"$TESTKIT/platform_services" crash 2>report || crashed=$?
grep -q AddressSanitizer report || { expect report "*** Crash: SIGSEGV"; [ $crashed = 3 ] || fail "exit code $crashed"; }
