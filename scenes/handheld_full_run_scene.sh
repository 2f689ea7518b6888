# A player starts nuvo_models' full run by hand, on a few species: what it refuses, what it makes again, and how it
# recovers.
"$TESTKIT/make_fixtures" made >/dev/null
cd made/converters
export STAND_IN_SIZE=16
full() {
  "$DIST/nuvo_models/nuvo_models" --rom NUVO.3ds --zorv-disc GQVE01.iso --data lists --out x/nuvo/ --gen4-pack x/gen4/ \
    --gen57-pack x/gen57/ --data-folder x --zorv-exe "$TESTKIT/stand_in_game" "$@" >said
}
two() { full --gen57-only 494,495 "$@"; }
stopped() { # STATUS TEXT OPTION...
  local status=0
  two "${@:3}" || status=$?
  [ $status = "$1" ] || fail "the status is $status: $(cat said)"
  expect said "$2"
}
stages() { [ "$(grep ^stage said | cut -d' ' -f2- | paste -sd,)" = "$1" ] || fail "other stages: $(cat said)"; }
already="progress 1 1 models and Gen 4 pack are already made"

mkdir photos && echo cat >photos/cat.jpg
for option in --out --gen4-pack --gen57-pack; do
  stopped 2 "photos was not made by this program" $option photos/ --rom missing
done
mkdir addon && echo '{"id": "addon", "requires": ["nuvo-solenne-lunette-models"]}' >addon/mod.json
stopped 2 "addon was not made by this program" --out addon --rom missing
stopped 2 "would be removed with the output folder" --pictures-out x/gen57/pictures
for folder in gen57.converter-run.work nuvo gen4.converter-run.old; do
  stopped 2 "x/$folder/dump.3ds would be removed" --rom x/$folder/dump.3ds
done
stopped 2 "error the ZORV image is not the ZORV disc (GQVE01)" --zorv-disc RWNE01.iso
[ "$(ls photos)" = cat.jpg ] && [ ! -e x ] || fail "a refused run has written"
stopped 1 "error The Gen 4 pack is not there yet (): it is made first." --gen4-pack ""

printf '#!/bin/sh\necho " error no"; echo "errors $1" >&2; echo "error second"\n' >builder && chmod +x builder
stopped 1 "error errors --gen4-source" --cmr-models builder
stopped 1 "error the Gen 4 pack builder stopped (exit -1)" --cmr-models missing
stopped 1 "error the Gen 4 pack builder (cmr_models) was not found next to this program" --nuvo-models photos/x
full --gen57-pack ""
[ "$(tail -1 said)" = "done 0 0 0" ] && [ ! -e x/nuvo.converter-run.gen4src ] || fail "the Gen 4 pack alone isn't made"
expect x/gen4/gen4.json '"recipe": 1'
ZORV_DATA_FOLDER=$PWD/x/gen4/mine stopped 2 "Your saves or settings lie in $(pwd -P)/x/gen4, which would be replaced"
rm -r x/gen4/mine
full --gen57-pack ""
expect said "$already"

# One model is damaged, the other files are as they were. It replaces nothing that is whole, and what it has left out is
# made once there is a sound copy.
cp -r x whole
head -c 2048 /dev/zero >hole
cp --sparse=always NUVO.3ds damaged.3ds
dd if=hole of=damaged.3ds bs=1 seek=2572836 conv=notrunc status=none
full --gen57-pack "" --rom damaged.3ds
expect said "$already"
rm -r x/nuvo
full --gen57-pack "" --rom damaged.3ds
expect x/nuvo/mod.json '"detail": "1 could not be converted'
full --gen57-pack "" --rom damaged.3ds
expect said "$already"
full --gen57-pack ""
diff -r -x nuvo_report.json -x conversion_log.txt x whole || fail "a sound dump doesn't mend what a damaged one left out"
rm -r whole

# A limit on the size of files stands for a full disk. A model that can't be written is no model that can't be converted.
no_room() { (set +x && trap '' XFSZ && ulimit -f 30 && stopped 1 "error cannot write $(pwd -P)/$1" "${@:2}") 2>&1 | cat; }
rm -r x/gen4
no_room x/nuvo.converter-run.tmp/fsys/ --gen57-pack ""
# A file where the pictures' folder belongs stops the installation, and keeps the work folder with the game's tables.
touch x/icons
stopped 1 "x/icons/zibbdex"
stopped 1 "x/icons/zibbdex"
stages "base 0 8,tables 8 9,check 95 100"
# Once a list has changed, nothing that was made with the old one is used.
sed -i 's/levels stand in/levels are made up/' lists/gen57_tables.json
stopped 1 "x/icons/zibbdex"
! grep -F "$already" said || fail "models of other lists have passed for these"
grep -rq "levels are made up" x/gen57.converter-run.work/pack_forms || fail "the pack is made from the old list"
# A Gen 4 pack that is made anew gets its faces again.
rm -r x/gen4
stopped 1 "x/icons/zibbdex"
expect x/gen4/data/02_species.json '"face": "textures/faces/387.png"'
rm -r x/icons x/gen57.converter-run.work/{pack_forms,models}
no_room x/gen57.converter-run.work/models/
[ -s x/nuvo/mod.json ] && [ ! -e x/gen57 ] || fail "a full disk has changed what is installed"

# The game leaves all faces undrawn. Once it works again, so does the run.
four=(--gen57-only 494,495,496,497 --gen57-skip pictures)
STAND_IN_SKIP=494,495 stopped 1 "did not pass its own checks: (faces: 0 of 4 drawn)" "${four[@]}"
[ ! -e x/gen57 ] || fail "a pack that has failed is installed"
# A power cut has emptied some of the work.
truncate -s 0 x/gen57.converter-run.work/models/gen57/{reports/{n3_494,n3f_6_1}.json,files/pkx_n3_495.fsys}
two "${four[@]}"
[ -s x/gen57/files/pkx_n3_495.fsys ] || fail "an empty model is installed"
expect said "$already"
expect said "done 4 6 "

two --eol crlf
stages "base 0 8,tables 8 9,models 9 44,data 44 47,forms 47 55,faces 55 76,entries 76 78,pictures 78 95,check 95 100"
grep -qx "progress [12] 2 models n3_495" said || fail "a model isn't told"
[ "$(tail -1 said)" = "done 2 6 $(find x/gen57 -type f -exec cat {} + | wc -c)" ] || fail "another last line"
[ "$(ls x | xargs)" = "gen4 gen57 icons nuvo zibbdex" ] || fail "something is left over"
[ "$(ls x/icons/zibbdex | wc -l) $(ls x/zibbdex | wc -l)" = "1065 12" ] || fail "pictures or texts are missing"
expect x/gen57/gen57.json $'"complete": false\r'

# Pretend that these two were all species. A complete pack gets only the pictures that it lacks.
sed -i 's/"complete": false/"complete": true/' x/gen57/gen57.json
full
stages "base 0 8"
rm x/icons/zibbdex/vorling_7.png
echo damaged | tee x/icons/zibbdex/{vorling_8,own}.png
full
stages "base 0 8,pictures 78 95"
expect said "done 0 0 0"
for picture in 7 8; do expect x/icons/zibbdex/vorling_$picture.png IEND; done
expect x/icons/zibbdex/own.png damaged

# The pack isn't complete with a Gen 4 pack that has lost its faces.
rm -r x/gen4
stopped 1 "tables could not be read" --gen57-only "" --data-mods-exe /bin/false

# The pack isn't complete with another Gen 4 pack either. Some of the models don't pass for all. Without the game there
# are no faces, and that is no failure.
rm -r x/gen4
stopped 1 "needs species 494, which --only or --packs has left out" --gen57-only "" --only 1,387
sed -i 's/"gen4_toc": "/&0/' x/gen57/gen57.json
full --zorv-exe photos
! grep -F "$already" said || fail "a few models have passed for all"
expect said "progress 1 1 faces (not drawn: zorv was not found)"
expect said "done 314 6 "
expect x/gen57/gen57.json '"complete": true'

# The delivered lists give no Gen 5-7 pack, so nothing that the pack was made with is replaced.
cp NUVO.3ds other.3ds && echo >>other.3ds
delivered=(--gen57-only "" --data "$REPOSITORY/games/zorv/converters/nuvo_models/lists")
two "${delivered[@]}"
expect said "$already"
expect said "done 0 0 0"
cp -r x earlier
stopped 1 "error The Gen 5-7 pack cannot be made: its lists" "${delivered[@]}" --rom other.3ds
diff -r earlier x || fail "lists that can't make the pack have changed what belongs to it"

# After another dump, a Gen 4 pack that wasn't made again doesn't pass for the new one.
stopped 1 "stopped (exit 1)" --rom other.3ds --cmr-models /bin/false
stopped 1 "is not there yet" --rom other.3ds --gen4-pack ""
two --rom other.3ds --gen57-skip ,forms,,faces,pictures
! grep -F "$already" said && [ -s x/gen4/files/pkx_g4_g4b.fsys ] || fail "the Gen 4 pack is the old one"
expect said "done 2 0 "
