# The game's window loses the focus, is hidden, minimised and resized. While the game is paused its clock stands and it
# draws nothing; afterwards it goes on.
gxdemo=$TESTKIT/gxdemo
[ -x "$gxdemo" ] || skip "gxdemo needs Dawn"

cat >story <<'END'
> quiet on
> wait window: focus gained
> quiet off
> clock
clock: runs, frames are drawn
> window leave
> wait window: focus lost
window: paused
> clock
clock: stands, frames are skipped
> window return
> wait window: focus gained
window: resumed
> clock
clock: runs, frames are drawn
> window hide
> wait window: hidden
window: paused
> clock
clock: stands, frames are skipped
> window show
> wait window: resumed
window: resumed
> window minimize
window: paused
> clock
clock: stands, frames are skipped
> window restore
window: resumed
> resize 680 500
> wait window: resized to 680x500
window: resized to 680x500, frame buffer 667x500
> clock
clock: runs, frames are drawn
END
sed -n 's/^> //p' story >steps
grep -v '^>' story >expected

# The game draws with a GPU, and with SDL's renderer in its place.
for backend in vulkan ""; do
  on_a_screen 1400x1100 "$gxdemo" input steps $backend >heard
  grep -E '^(clock|window: (paused|resumed|resized))' heard | diff expected - || fail "the game heard something else"
done

# A window that was asked to stay hidden pauses nothing.
printf 'move 1 1\nclock\n' >steps
ZORV_WINDOW_HIDDEN=1 on_a_screen 800x600 "$gxdemo" input steps >heard
expect heard "clock: runs, frames are drawn"
! grep -q "window: shown" heard || fail "the window was shown"
