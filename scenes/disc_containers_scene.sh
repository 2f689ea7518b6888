# One disc goes into every container that two common tools can write. It has the same id, files and digests in each.
PATH=$PATH:/usr/games
command -v wit || skip "wit is not installed"
command -v dolphin-tool || skip "dolphin-tool is not installed"
export HOME=$PWD

"$TESTKIT/make_fixtures" made
disc=made/discs/padded.iso
"$TESTKIT/disc_info" $disc >disc

# same IMAGE FORMAT [LINES]: the image must hold what the disc does; LINES are those that it can't keep.
same() {
  "$TESTKIT/disc_info" "$1" >found || fail "$1 can't be read"
  [ "$(sed -n '1s/format\t\([^,]*\).*/\1/p' found)" = "$2" ] || fail "$1 should be $2"
  diff <(grep -vE "^(format|${3:-none})" disc) <(grep -vE "^(format|${3:-none})" found) || fail "$1 holds something else"
}
convert() { dolphin-tool convert -u user -i "$1" -o "$2" "${@:3}" >/dev/null; }

# Other programs find the same digests.
expect disc "$(sha1sum $disc | cut -d ' ' -f 1)"
wit extract $disc --dest extracted -q
find extracted -path '*/files/*' -type f -exec sha1sum {} + >extracted_sums
while read -r sum _; do expect disc "$sum"; done <extracted_sums
[ "$(grep -c ^file disc)" = "$(wc -l <extracted_sums)" ] || fail "the file lists differ in length"

convert $disc x.gcz -f gcz -b 32768
same x.gcz GCZ
wit copy $disc --raw --gcz --dest y.gcz -q
same y.gcz GCZ
for packing in none zstd lzma lzma2; do
  convert $disc $packing.rvz -f rvz -b 131072 -c $packing -l 5
  same $packing.rvz RVZ
done
for packing in none purge bzip2 lzma lzma2; do
  wit copy $disc --raw --wia=$packing --dest $packing.wia -q
  same $packing.wia WIA
done
wit copy $disc --raw --ciso --dest x.ciso -q
same x.ciso CISO disc
wit copy $disc --wbfs --dest x.wbfs -q
same x.wbfs WBFS disc

# A Wii disc has the same files, and needs no key in these containers.
mkdir -p wii/sys
cp extracted/P-*/sys/{main.dol,apploader.img,bi2.bin} wii/sys
cp -r extracted/P-*/files wii
{ printf RWNE01 && head -c 18 /dev/zero && printf '\x5D\x1C\x9E\xA3' && head -c 1060 /dev/zero; } >wii/sys/boot.bin
printf 'disc-type = Wii\npart-offset = 0x50000\n' >wii/setup.txt # leaves out the megabytes before the first partition
wit copy wii --iso --trunc --dest wii.iso -q
wit copy wii.iso --wia --dest wii.wia -q
same wii.wia WIA "disc|id"
convert wii.iso wii.rvz -f rvz -b 131072 -c zstd -l 5
same wii.rvz RVZ "disc|id"
"$TESTKIT/disc_info" wii.iso 2>refused && fail "an encrypted disc opened without a key"
expect refused "the file with the Wii common key is missing"
