# Keyboard, mouse, touch and a gamepad reach a game's two input layers, and a text field of its overlay.
gxdemo=$TESTKIT/gxdemo
[ -x "$gxdemo" ] || skip "gxdemo needs Dawn"
command -v xdotool >/dev/null || skip "xdotool isn't installed"

# The file has each step, and what has to come of it.
cat >expected <<'END'
> quiet on
> wait window: focus gained
> pad plug
> axis leftx 0
> quiet off

# The X server sends a real key.
> wait game: Keyboard key Z up
menu: Keyboard key Z down
game: Keyboard key Z down
menu: Keyboard key Z up
game: Keyboard key Z up

# A release goes where its press went.
> key A down
menu: Keyboard key A down
game: Keyboard key A down
> menu consumes on
> key A up
menu: Keyboard key A up
game: Keyboard key A up
> mouse 1 down 10 20
menu: Mouse Down 1 at 10,20
> menu consumes off
> move 30 40
menu: Mouse Move 0 at 30,40
> mouse 1 up 30 40
menu: Mouse Up 1 at 30,40
> wheel 1
menu: Mouse scroll -1
game: Mouse scroll -1

# A layer that captures gives those below one Cancelled for each source, and afterwards the stick's position.
> button a down
menu: Pad button a down
game: Pad button a down
> touch 7 down 0.5 0.25
menu: Touch Down 7 at 320,120
game: Touch Down 7 at 320,120
> menu captures on
game: Device Sensors Cancelled
game: Keyboard Cancelled
game: Mouse Cancelled
menu: Touch Cancelled
game: Touch Cancelled
menu: Pad Cancelled
game: Pad Cancelled
> button a up
> touch 7 up 0.5 0.25
> axis leftx 32767
menu: Pad axis leftx 1.00
> menu captures off
game: Pad axis leftx 1.00
> pad unplug
menu: Pad axis leftx 0.00
game: Pad axis leftx 0.00
menu: Pad Cancelled
game: Pad Cancelled
menu: Pad Removed
game: Pad Removed
window: controller removed

# Text reaches one session.
> type nobody
> game text on
game: Keyboard session Active
> compose ni
game: Keyboard composing ni
> type 日
game: Keyboard text 日
> menu text on
game: Keyboard session Suspended
menu: Keyboard session Active
> type x
menu: Keyboard text x
> menu text off
menu: Keyboard session Ended
game: Keyboard session Active
> game text off
game: Keyboard session Ended

# The overlay's text field takes the keyboard from both.
> field
> wait field: takes text
menu: Keyboard Cancelled
game: Keyboard Cancelled
field: takes text
> key Q down
> type q
field: q
END
sed -i '/^#/d; /^$/d' expected
sed -n 's/^> //p' expected >steps

play() {
  : >heard
  "$gxdemo" input steps >heard &
  until grep -q "wait game" heard || ! kill -0 $!; do sleep 0.1; done
  xdotool key --delay 0 z
  wait $!
}
# The pointer rests in the middle of the screen, beside the window.
gxdemo=$gxdemo on_a_screen 1400x1100 bash -euc "$(declare -f play); play"
diff expected heard || fail "the layers heard something else"
