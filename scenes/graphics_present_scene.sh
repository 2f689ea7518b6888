# A finished picture reaches the window: between bars, scaled as the player chose, with the overlay on top.
gxdemo=$TESTKIT/gxdemo
[ -x "$gxdemo" ] || skip "gxdemo needs Dawn"

show_all() {
  "$gxdemo" present small.png full.png 1920x1080
  "$gxdemo" present large.png area.png 800x700 area
  "$gxdemo" present small.png fxaa.png 800x480 fxaa
  "$gxdemo" present small.png overlay.png 640x480 overlay
  "$gxdemo" present small.png held.png 640x480 held
  "$gxdemo" present small.png null.png 640x480 overlay null
}
"$gxdemo" test-card small.png 640x480
"$gxdemo" test-card large.png 1880x1060
gxdemo=$gxdemo on_a_screen 1920x1080 bash -euc "$(declare -f show_all); show_all"

# compare SOURCE SHOWN [HOW]: sets `place`, and `differing` to the pixels that are off by more than 2.5 of 255.
compare() {
  "$gxdemo" compare-present "$@" >compared
  place=$(sed -n 's/^picture //p' compared)
  differing=$(sed -n 's/^differing //p' compared)
}
compare small.png full.png
[ "$place $differing" = "1440x1080 at 240,0 0" ] || fail "bilinear scaling gave $place, $differing pixels off"
compare large.png area.png area
[ "$place $differing" = "800x451 at 0,124 0" ] || fail "area scaling gave $place, $differing pixels off"
compare large.png area.png
[ "$differing" -gt 1000 ] || fail "area scaling looks like bilinear scaling"
# FXAA is compared unscaled: between texels the GPU's rounding would turn the direction that it finds.
compare small.png fxaa.png fxaa
[ "$place $differing" = "640x480 at 80,0 0" ] || fail "FXAA gave $place, $differing pixels off"
compare small.png fxaa.png
[ "$differing" -gt 1000 ] || fail "FXAA changed nothing"

for shown in overlay held null; do
  [ "$("$gxdemo" pixel $shown.png 380 250)" = "0 0 200" ] || fail "no overlay window in $shown.png"
  [ "$("$gxdemo" pixel $shown.png 140 160)" = "255 128 0" ] || fail "no overlay texture in $shown.png"
done
[ "$("$gxdemo" pixel overlay.png 420 250)" = "250 240 90" ] || fail "the picture is gone beside the overlay"
