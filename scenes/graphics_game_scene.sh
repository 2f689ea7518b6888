# The game of docs/GRAPHICS.md, in a project of its own: it builds as C and as C++, draws on a screen, runs without one,
# and ends when it is asked to.
gxdemo=$TESTKIT/gxdemo
[ -x "$gxdemo" ] || skip "the graphics layer needs Dawn"
grep -q "^CMAKE_BUILD_TYPE:STRING=Release" "$build/CMakeCache.txt" || skip "one build of the layer for the game is enough"

# block LANGUAGE: the page's code in that language.
block() { sed -n "/^\`\`\`$1\$/,/^\`\`\`\$/{/^\`\`\`/d; p}" "$REPOSITORY/docs/GRAPHICS.md"; }
mkdir game
block c | tee game/triangle.c >game/same.cpp
# Without a window nobody can close it, so this one draws a hundred frames.
sed 's/{\.app_name/{.surface = {.type = DUVIRE_SURFACE_NONE}, .app_name/; s/(bool running = true; running;/(int running = 100; running-- > 0;/' \
  game/triangle.c >game/headless.c
{
  block cmake | sed "s|\.\./suite|$REPOSITORY|"
  cat <<'END'
add_executable(same same.cpp)
add_executable(headless headless.c)
foreach(game triangle same headless)
  target_link_libraries(${game} PRIVATE duvire)
  set_target_properties(${game} PROPERTIES C_STANDARD 11 C_EXTENSIONS OFF CXX_STANDARD 20 CXX_EXTENSIONS OFF)
  target_compile_options(${game} PRIVATE
    -Wall -Wextra -Wpedantic -Wshadow -Wconversion -Wno-missing-field-initializers -Werror)
endforeach()
END
} >game/CMakeLists.txt

# The layer's objects stay there for the next time.
built=$REPOSITORY/build/game
rm -f "$built/CMakeCache.txt"
cmake -G Ninja -S game -B "$built" -DCMAKE_BUILD_TYPE=Release >log
cmake --build "$built" >log || fail "the game doesn't build: $(tail -n 40 log)"

# play GAME: it ends well once it is told to, as by a window manager that closes its window.
play() {
  "$built/$1" 2>"$1.log" &
  until "$gxdemo" screen shown.png && [ "$("$gxdemo" pixel shown.png 340 180)" = "64 64 64" ]; do
    kill -0 $! || return 1
    sleep 0.2
  done
  kill $!
  wait $!
}
for game in triangle same; do
  gxdemo=$gxdemo built=$built on_a_screen 1280x960 bash -euc "$(declare -f play); play $game" ||
    fail "$game doesn't show its square, or ends badly: $(cat $game.log)"
  [ "$("$gxdemo" pixel shown.png 640 335)" != "64 64 64" ] || fail "$game shows no triangle"
done

"$built/headless" 2>log || fail "it can't do without a screen: $(cat log)"
