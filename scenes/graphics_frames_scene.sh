# Textures and copies show what they should, the window follows its size and vsync, and a device that is lost before the
# normal end ends the program.
gxdemo=$TESTKIT/gxdemo
[ -x "$gxdemo" ] || skip "gxdemo needs Dawn"

for shot in formats copy palette offscreen interpolation; do
  "$gxdemo" shot $shot $shot.png >$shot.txt 2>log || fail "$shot is wrong: $(head $shot.txt)"
  if grep "Device lost" log; then fail "a normal end passes for a lost device"; fi
done

# A window of another shape has black bars beside the picture.
on_a_screen 1024x768 "$gxdemo" resize >resized
diff - resized <<END || fail "the window doesn't show the picture after every change"
start 640x480 ff0001 00ff01 00ff01 00ff01
wider 1000x600 ff0002 00ff02 00ff02 000000
vsync 1000x600 ff0003 00ff03 00ff03 000000
smaller 720x540 ff0004 00ff04 00ff04 00ff04
replaced 720x540 ff0005 00ff05 00ff05 00ff05
END

ulimit -c 0
if "$gxdemo" lose-device 2>lost; then fail "the program went on without a device"; fi
grep -q "Device lost: duvire_debug_lose_device" lost || fail "the loss wasn't told: $(cat lost)"
