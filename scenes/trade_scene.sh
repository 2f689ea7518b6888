# Two players, each behind a router, find each other by a room code and swap a creature. Behind routers that take a new
# port for each destination, both are told why they can't. A player who waits alone isn't taken for his own friend.
"$TESTKIT/make_fixtures" made >/dev/null
world=$REPOSITORY/scenes/two_nats
cp -r made/trade strict
cd made/trade

if "$world/two_nats" 0 0 usual true; then
  (cd ../../strict && "$world/two_nats" 20 0 strict "$world/trade" "$TESTKIT/trade_demo" --connect-timeout 1500) &
  strict=$!
  "$world/two_nats" 0 0 usual "$world/alone" "$TESTKIT/trade_demo"
  expect alone.log "(1 so far)"
  expect alone.log "answered: 2 peers"
  ! grep "Found your friend" alone.out || fail "he took himself for the friend"
  "$world/two_nats" 20 0 usual "$world/trade" "$TESTKIT/trade_demo"
  wait "$strict"
  expect alex.log "router keeps one outside port"
  expect alex.log "Trackers answered 4/4"
  for player in alex rose; do
    expect "../../strict/$player.out" "ended: Found your friend but could not open a direct connection."
    expect "../../strict/$player.out" "router uses a different outside port per destination"
    [ ! -e "../../strict/$player/save_backups" ] || fail "a save was touched"
  done
else
  echo "There are no network namespaces here: both players sit at this machine's own address."
  port=$((20000 + $$ % 10000)) presses=(--press offer=1 --press ready --press yes)
  timeout 120 "$TESTKIT/trade_demo" alex game.iso ABC-234 --port "$port" "${presses[@]}" >alex.out &
  timeout 120 "$TESTKIT/trade_demo" rose game.iso abc234 --friend "127.0.0.1:$port" "${presses[@]}" >rose.out
  wait $!
fi

for pair in alex:ROSE rose:ALEX; do
  player=${pair%:*} friend=${pair#*:}
  expect "$player.out" "ended: The trade is done."
  expect "$player.out" "Tidewisp evolved into Flutkäfer"
  "$TESTKIT/trade_demo" "$player" game.iso list >list
  expect list "1: Flutkäfer (Flutkäfer of $friend), level 12"
  cmp "$player"/save_backups/online_trade_*/save.gci "../../strict/$player/USA/Card A/save.gci" || fail "no backup"
done
ls alex/save_backups/online_trade_*/*.ext || fail "no backup of the extension file"
! cmp "alex/playthroughs/Card A/"*.ext "../../strict/alex/playthroughs/Card A/"*.ext || fail "it belongs to the old save"
