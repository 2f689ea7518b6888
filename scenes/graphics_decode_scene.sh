# The console's calls become state and recorded draws, and the same ones in every mode of the FIFO.
[ -x "$TESTKIT/gxdemo" ] || skip "there is no gxdemo without Dawn"

for scene in init triangle strip cube copy fog; do
  "$TESTKIT/gxdemo" decode $scene >$scene.txt
  for mode in inline deferred; do
    "$TESTKIT/gxdemo" decode $scene $mode | diff $scene.txt - || fail "$scene differs in mode $mode"
  done
done

# expect_lines SCENE: each line of the input is a line of the scene's output.
expect_lines() {
  local missing
  missing=$(grep -vxFf "$1.txt") || return 0
  cat "$1.txt" >&2
  fail "$1 lacks: $missing"
}
# expect_frame SCENE: the input is all that the scene has recorded.
expect_frame() { diff - <(sed '1,/^$/d' "$1.txt") || fail "$1 has recorded something else"; }

expect_lines init <<END
descriptor 9: 1
lines: width 6 offset 0 half aspect 0
points: size 6 offset 0
viewport: 0 0 640 480 0 1
scissor: 0 0 640 480
cull mode: 2
position matrix 0: 1 0 0 0 0 1 0 0 0 0 1 0
normal matrix 0: 1 0 0 0 0 1 0 0 0 0 1 0
generators: 1
generator 7: type 1 source 11 matrix 60 post 125 normalize 0 bump 0
channels: 0
channel 3: lit 0 ambient 0 material 1 diffuse 0 attenuation 2
channel colors 3: ambient 0 0 0 0 material 255 255 255 255 lights 0x0
indirect stages: 0
stages: 1
order 7: coord 7 map 7 channel 4
order 8: coord 0 map 255 channel 6
color 0: 15 15 15 8 op 0 bias 0 scale 0 clamp 1 to 0
alpha 0: 7 7 7 4 op 0 bias 0 scale 0 clamp 1 to 0
selectors 15: konstant 6 0 swap 0 0
alpha test: 7 0 op 0 7 0
fog range: 0 center 0 table 0 0 0 0 0 0 0 0 0 0
blend: mode 0 factors 4 5 logic 0
depth: test 1 function 3 early 1
writes: color 1 alpha 1 depth 1
destination alpha: off
pixel format: 0 depth 0
clear: 64 64 64 255 depth 0xffffff
display copy: 0 0 640 480
END
expect_frame init <<<"pass: EFB"

expect_frame triangle <<END
pass: EFB
draw: 3 vertices in 48 bytes
END

expect_frame strip <<END
pass: EFB
draw: 7 vertices in 112 bytes, indices 0 1 2 3 4 5 5 4 6
END

expect cube.txt "texture 0: 8 x 8 format 4 at 0x"
expect cube.txt "coordinate 0: 8 x 8"
expect cube.txt "size open stride 6 big"
expect_frame cube <<END
pass: EFB
draw: 24 vertices in 96 bytes, textured, indices 0 1 2 2 3 0 4 5 6 6 7 4 8 9 10 10 11 8 12 13 14 14 15 12 16 17 18 18 19 16 20 21 22 22 23 20
END

expect_frame copy <<END
pass: EFB
draw: 8 vertices in 128 bytes, indices 0 1 2 2 3 0 4 5 6 6 7 4
copy: 0 0 128 128 in format 4
pass: EFB
clear: 0 0 128 128
draw: 4 vertices in 80 bytes, textured, indices 0 1 2 2 3 0
END

expect_lines fog <<END
fog: type 10, 1 0 0
fog color: 0 0 255 255
fog range: 1 center 320 table 128 128 128 128 128 128 128 128 128 128
END
