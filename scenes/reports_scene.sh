# The game crashed. Ann saves the report and the play session for the developers; neither file names her. The developers
# get every file of the session back as it was.
"$DIST/zorv_launcher" --version || skip "the launcher has no pages yet"
for program in python3 unzip; do command -v $program >/dev/null || skip "$program isn't installed"; done
"$TESTKIT/make_fixtures" fixtures
export USER=ann HOME=$PWD/home/ann TZ=UTC
mkdir -p "$HOME"

report=data/reports/report_2024-01-31_12-36-00_crash
play=play_2024-01-31_12-35-10_p4711
log=data/logs/play_2024-01-31_12-34-56_p4711.log
mkdir -p $report data/logs data/recordings/$play.cards/start-card
printf 'map 0x1A\r\nat game frame 4711\r\nwhat happened: it crashed in %s/mods\r\n' "$HOME" >$report/info.txt
cp fixtures/mod_shelf/good-1.0/demo.good/textures/*.png $report/screenshot.png
printf 'opened %s/x\nowner=ann\nrunning as user ann\n' "$HOME" >$report/log.txt
printf 'format = 1\n[system]\nscreenshots = /Volumes/Ann/pictures\n' | tee data/settings.ini >$report/settings.ini
printf '[Default]\n' | tee data/mods.ini >$report/mods.ini
echo "ann's memory" >$report/crash.DMP
echo "ann@laptop locked /tmp/ann-1000" >$report/log.txt.1
printf "ann's memory\0" | tee $report/crash.dmp.1 >$report/core.4711
{ echo "# port commit 12ab"; seq -f "frame %.0f" 2400; } >data/recordings/$play.txt
head -c 5000 data/recordings/$play.txt | sed '$d' >$report/recording.txt
echo "frame 9999 in $HOME" >>$report/recording.txt
echo "END frame 2400" >>data/recordings/$play.txt
echo "a card" >data/recordings/$play.cards/start-card/a.gci
{ echo "this start is left out"; yes "wrote $HOME/saves"; } | head -c $((16 * 1024 * 1024 + 1)) >$log || true
touch -d "2024-01-31 12:36:10" $log data/recordings/$play.txt

# The system's window libraries keep memory, which the address sanitizer would take for the launcher's.
export ASAN_OPTIONS=detect_leaks=0 SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software ZORV_SETTINGS_DIR=$PWD/data
launcher() { ZORV_LAUNCHER_SCRIPT=$1 timeout 60 "$DIST/zorv_launcher" --data-folder "$PWD/data" 2>launcher.log; }

launcher "report:1|shot:$PWD/page.png|export:$PWD/r.zip|session:1|shot:$PWD/window.png|savesession:$PWD/s|quit"
expect launcher.log "Exported to $PWD/r.zip"
expect launcher.log "Saved $PWD/s.zip"
for zip in r s; do
  unzip -q $zip.zip -d $zip
  # Search in lower case, so that "ann" finds her however she is written.
  ! grep -rniIE "(^|[^a-z])ann([^a-z]|$)" $zip || fail "$zip.zip names Ann"
  [ -z "$(find $zip -iname '*.dmp*' -o -name 'core*')" ] || fail "the crash dump is in $zip.zip"
done
expect r/info.txt "Exported from the launcher: Windows user name hidden, crash dump left out."
expect r/log.txt "owner=%USERNAME%"
expect s/info.txt "ran 1 min, recorded up to game frame 2400, closed normally (END line)"
expect s/shortened.txt "same	report_2024-01-31_12-36-00_crash/mods.ini	mods.ini"

"$REPOSITORY/tools/unpack_export" s.zip whole
sed "s#$HOME#%USERPROFILE%#" $report/recording.txt | cmp - whole/"$(basename $report)"/recording.txt
cmp r/settings.ini whole/"$(basename $report)"/settings.ini
! grep -q "this start is left out" "s/$(basename $log)" || fail "all of the log is in s.zip"

# Neither report takes the place of a save.
mkdir -p "data/USA/Card A"
echo "her save" >"data/USA/Card A/a.gci"
launcher "report:1|export:$PWD/data/USA/Card A/a.gci|session:1|savesession:$PWD/data/USA/Card A/a.gci|quit"
[ "$(grep -c "That place lies in your data folder" launcher.log)" = 2 ] || fail "something was saved among the data"
expect "data/USA/Card A/a.gci" "her save"

# A file that can't be read isn't quietly left out, and an earlier export stays.
cp r.zip earlier.zip
ln -sf /proc/self/mem $report/log.txt
launcher "report:1|export:$PWD/r.zip|deletereport|quit"
expect launcher.log "Could not read log.txt in the report."
cmp r.zip earlier.zip
expect launcher.log "Deleted the report of 2024-01-31 12:36:00."
[ ! -e $report ] || fail "the report is still there"
