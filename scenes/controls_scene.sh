# A player gives a GameCube button another key: clicks its cell on the Controls page and presses the key. The next moment
# settings.ini has it, where the game will look for it. What the player had written into the file is still there. The
# next three buttons get their keys without the mouse.
command -v xdotool >/dev/null || skip "xdotool isn't installed"

mkdir data
cat >data/settings.ini <<'END'
format = 1
preset = original
[video]
widescreen = on
rays = many
[later]
thing = 5
END

choose_key() {
  ZORV_SETTINGS_DIR=$PWD/data ZORV_LAUNCHER_SCRIPT="size:1280x2000|page:controls" \
    "$DIST/zorv_launcher" --data-folder "$PWD/data" &
  launcher=$!
  until xdotool search --name "Vorling ZORV"; do sleep 0.1; done
  # Click down the keyboard column until the key is taken; there is nothing else to click on the way to the table.
  for y in $(seq 900 25 1900); do
    xdotool mousemove 640 "$y" click 1 sleep 0.1 key F9 sleep 0.1
    ! grep -q "= f9" data/settings.ini || break
  done
  xdotool mousemove 2 2
  press() { xdotool keydown "$1" sleep 0.12 keyup "$1" sleep 0.2; }
  for key in F2 F3 F4; do
    press Down
    press space
    # On a busy machine the launcher may not wait for the key yet.
    until grep -q "= ${key,,}" data/settings.ini; do press $key; done
  done
  kill "$launcher"
  wait "$launcher"
}
# The system's window libraries keep memory, which the address sanitizer would take for the launcher's.
export ASAN_OPTIONS=detect_leaks=0 SDL_RENDER_DRIVER=software
on_a_screen 1280x2000 timeout 60 bash -euc "$(declare -f choose_key); choose_key" || fail "the launcher didn't end well"

sed -n '/^\[keyboard1\]/,/^\[/p' data/settings.ini >keyboard1
for key in f9 f2 f3 f4; do expect keyboard1 "= $key"; done
for line in "preset = custom" "based_on = original" "widescreen = on" "rays = many" "thing = 5"; do
  grep -qx "$line" data/settings.ini || fail "\"$line\" is lost"
done
