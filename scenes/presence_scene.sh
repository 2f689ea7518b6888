# The chat app on the player's computer shows what the player does. It is restarted now and then.
"$DIST/zorv_launcher" --version || skip "the launcher has no pages yet"
mkdir data
# The system's window libraries keep memory, which the address sanitizer would take for the launcher's.
export ASAN_OPTIONS=detect_leaks=0 SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software ZORV_SETTINGS_DIR=$PWD/data

wait_for() { timeout 20 sh -c "until grep -qs '$2' $1; do sleep 0.1; done" || fail "no \"$2\" in $1"; }

ZORV_DISCORD_TEST=$PWD/chat ZORV_LAUNCHER_SCRIPT="page:disc" \
  timeout 60 "$DIST/zorv_launcher" --data-folder "$PWD/data" 2>launcher.log &
launcher=$!
for log in first second; do
  "$TESTKIT/play_chat" chat $log &
  chat=$!
  wait_for $log '"details":"Vorling ZORV","state":"In the launcher"'
  if [ $log = first ]; then kill -9 $chat; wait $chat || true; fi
done
kill $launcher
wait $launcher || true
wait_for second '"args":{"pid":[0-9]*},"nonce"' # nothing is shown any more
kill $chat
