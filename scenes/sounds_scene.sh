# Speech and music become the console's sound and come back, by our decoder and by one that others wrote.
for tool in espeak-ng sox ffmpeg; do
  command -v "$tool" >/dev/null || skip "$tool isn't installed"
done

espeak-ng -w spoken.wav "The wanderer opens the old door, and behind it someone is singing."
sox -R -D spoken.wav -r 32000 -b 16 speech.wav gain -n -3
sox -R -D -n -r 32000 -c 2 -b 16 music.wav synth 20 pluck A2 pluck E3 pluck C4 pluck A4 tremolo 3 40 gain -n -3

ratio() { sed -n 's/^signal-to-noise ratio: \(.*\) dB$/\1/p' "$1"; }
# listen NAME LEAST: our decoder must reach at least so many dB, and the other one must come within 1.5 dB of ours.
listen() {
  "$TESTKIT/sound_check" encode "$1.wav" "$1.genh" >ours
  ffmpeg -v error -y -i "$1.genh" "$1_back.wav"
  "$TESTKIT/sound_check" compare "$1.wav" "$1_back.wav" >theirs
  cat ours theirs
  awk -v ours="$(ratio ours)" -v theirs="$(ratio theirs)" -v least="$2" \
    'BEGIN { difference = ours - theirs; exit !(ours >= least && difference < 1.5 && difference > -1.5) }' ||
    fail "$1 sounds bad"
}
listen speech 25
listen music 25

# One core gives the same bytes as all of them.
sox -R -D music.wav -r 96000 fast.wav
"$TESTKIT/sound_check" encode fast.wav many.genh
taskset -c 0 "$TESTKIT/sound_check" encode fast.wav one.genh
cmp many.genh one.genh || fail "one core gives another sound"
