# The game of docs/GRAPHICS.md, which the build has made: it draws on a screen, runs without one, and ends when it is
# asked to. The page's own project can be configured, with both targets that a game links.
gxdemo=$TESTKIT/gxdemo
[ -x "$gxdemo" ] || skip "the graphics layer needs Dawn"

mkdir project
sed -n '/^```cmake$/,/^```$/{/^```/d; p}' "$REPOSITORY/docs/GRAPHICS.md" |
  sed "s|\.\./suite|$REPOSITORY|; s|PRIVATE duvire|& zorv_game_program|" >project/CMakeLists.txt
echo "set_target_properties(triangle PROPERTIES LINK_LIBRARIES_ONLY_TARGETS ON)" >>project/CMakeLists.txt
touch project/triangle.c
cmake -S project -B project/build -DCMAKE_BUILD_TYPE=Release >log || fail "the page's project can't be configured"

# The system's graphics driver keeps memory, which the address sanitizer would take for the game's.
export ASAN_OPTIONS=detect_leaks=0

# play GAME: it ends well once it is told to, as by a window manager that closes its window.
play() {
  "$TESTKIT/$1" 2>"$1.log" &
  until "$gxdemo" screen shown.png && [ "$("$gxdemo" pixel shown.png 340 180)" = "128 128 128" ]; do
    kill -0 $! || return 1
    sleep 0.2
  done
  kill $!
  wait $!
}
for game in game_in_c game_in_cpp; do
  gxdemo=$gxdemo on_a_screen 1280x960 bash -euc "$(declare -f play); play $game" ||
    fail "$game doesn't show its square, or ends badly: $(cat $game.log)"
  [ "$("$gxdemo" pixel shown.png 640 335)" != "128 128 128" ] || fail "$game shows no triangle"
done

unset DISPLAY WAYLAND_DISPLAY # no message box may wait for somebody
# SDL forks for a message box, and a fork can wait for ever for a lock of the address sanitizer.
if ! readelf -d "$TESTKIT/game_without_window" | grep -q libasan; then
  VK_ICD_FILENAMES=/nonexistent "$TESTKIT/game_without_window" 2>log && fail "it doesn't say that there is no driver"
fi
"$TESTKIT/game_without_window" 2>log || fail "it can't do without a screen: $(cat log)"
