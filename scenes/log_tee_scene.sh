# The launcher copies its output into a log, starts the game and quits. The game goes on, prints a lot and ends by itself.
export ZORV_DATA_FOLDER=$PWD/data

cat >game <<'END'
#!/bin/bash
until [ -e launcher_gone ]; do sleep 0.01; done
exec "$TESTKIT/stand_in_game" STAND_IN_PRINT=1000000 STAND_IN_DONE=game_ended
END
chmod +x game

"$TESTKIT/platform_services" play ./game >screen 2>&1
touch launcher_gone
for _ in {1..500}; do [ -e game_ended ] && break; sleep 0.01; done
[ -e game_ended ] || fail "the game didn't reach its end"
[ "$(tr -cd . <screen | wc -c)" -gt 980000 ] || fail "the game's output is incomplete"
expect screen "the launcher quits"

log=$(echo data/logs/launcher_*.log)
expect "$log" "the launcher starts the game"
expect "$log" "the launcher quits"
[ "$(wc -l <"$log")" = 2 ] || fail "the launcher's log holds what isn't the launcher's"

# Whoever links the platform library has its crash reports; a build with sanitizers has theirs.
crashed=0
"$TESTKIT/platform_services" crash 2>report || crashed=$?
grep -q AddressSanitizer report || { expect report "*** Crash: SIGSEGV"; [ $crashed = 3 ] || fail "exit code $crashed"; }
