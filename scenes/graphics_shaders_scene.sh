# Generated shaders and texture packs give the colours that the CPU computes, and a second start compiles nothing anew.
gxdemo=$TESTKIT/gxdemo
[ -x "$gxdemo" ] || skip "gxdemo needs Dawn"

# shoot NAME: uses the caches of all earlier shots of that name.
shoot() {
  mkdir -p "$1"
  "$gxdemo" shot "$1" "$1.png" "$1" >said 2>log || fail "$1 looks wrong: $(cat said log)"
  grep -qx "skipped draws 0" said || fail "$1 left draws out"
}
for name in triangle cube view tev difference whole_numbers products features pack; do shoot $name; done

cp cube/dawn_cache.db first.db
shoot cube
grep -q "known at the start [1-9]" said || fail "the second start knew no pipeline"
cmp -s first.db cube/dawn_cache.db || fail "the second start didn't find every blob"

for file in cube/dawn_cache.db cube/pipeline_cache.db; do head -c 8192 cube.png >$file; done
shoot cube
shoot cube
grep -q "known at the start [1-9]" said || fail "damaged caches stay unused"
