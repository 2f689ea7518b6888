# A player keeps the data among the user's files, moves it next to the game and back, and names a folder by hand.
export XDG_DATA_HOME=$PWD/home
unset ZORV_DATA_FOLDER ZORV_CACHE_DIR
mkdir -p games/game-1.2
cp "$TESTKIT/platform_services" games/game-1.2/program
program=games/game-1.2/program
place=games/data_location.json

# where MODE|FOLDER|NOTE|CACHE
where() {
  found=$($program where)
  [ "$found" = "$1" ] || fail "\"$found\" in place of \"$1\""
}

where "0|$PWD/home/Vorling ZORV|default|"
HOME=$PWD/player XDG_DATA_HOME="" where "0|$PWD/player/.local/share/Vorling ZORV|default|"

$program switch portable
where "1|$PWD/games/portable|portable (data_location.json next to the program above)|$PWD/games/portable/cache"
[ "$(cat $place)" = '{"version": 1, "mode": "portable"}' ]

$program switch user
[ ! -e $place ] || fail "the old choice is still there"
where "0|$PWD/home/Vorling ZORV|default|"

echo '{"mode": "custom", "customPath": "'"$PWD"'/my \"own\" place/"}' >$place
where "2|$PWD/my \"own\" place|custom location (data_location.json next to the program above)|$PWD/my \"own\" place/cache"
echo '{"mode": "custom", "customPath": "mine/now"}' >$place
where "2|$PWD/games/mine/now|custom location (data_location.json next to the program above)|$PWD/games/mine/now/cache"

# This choice can't be taken back, and counts before all others.
mkdir -p games/game-1.2/data_location.json/in_the_way
if $program switch portable >answer; then fail "the data still lies elsewhere"; fi
expect answer "can't remove $PWD/games/game-1.2/data_location.json"
expect $place "mine/now"
rm -r games/game-1.2/data_location.json

echo '{"mode": "custom", "customPath": ""}' >$place
where "0|$PWD/home/Vorling ZORV|default|"

export ZORV_DATA_FOLDER=$PWD/given/ ZORV_CACHE_DIR=/elsewhere
where "3|$PWD/given|--data-folder (for this run)|/elsewhere"
if $program switch user >answer; then fail "a folder given for this run was changed"; fi
expect answer "(--data-folder)"

# The folder can't be made, but the program still gets one.
touch file
ZORV_DATA_FOLDER=$PWD/file/data $program where >answer
expect answer "0|$PWD/Vorling ZORV|Vantor couldn't set up the data folder (code 4 at $PWD/file/data: "

# Data that lies elsewhere needs no home.
unset XDG_DATA_HOME
export HOME=$PWD/file
where "3|$PWD/given|--data-folder (for this run)|/elsewhere"
unset ZORV_DATA_FOLDER
echo '{"version": 1, "mode": "portable"}' >games/game-1.2/data_location.json
where "1|$PWD/games/game-1.2/portable|portable|/elsewhere"

# The launcher says what became of the folder, and the game gets the one that stands in for it.
mkdir alone
cp "$DIST/zorv_launcher" alone/
printf '#!/bin/sh\necho "game in $ZORV_DATA_FOLDER"\n' >alone/zorv
chmod +x alone/zorv
"$TESTKIT/make_fixtures" fixtures
SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software ZORV_LAUNCHER_RENDER=0 \
  ZORV_LAUNCHER_SCRIPT="disc:$PWD/fixtures/discs/game.iso|wait:disc|play|wait:game|quit" alone/zorv_launcher >log 2>&1
expect log "data folder: Vantor couldn't set up the data folder"
expect log "game in $PWD/Vorling ZORV"
# The game runs in another folder, but keeps its data where the player meant.
ZORV_DATA_FOLDER=mine SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software ZORV_LAUNCHER_RENDER=0 \
  ZORV_LAUNCHER_SCRIPT="disc:$PWD/fixtures/discs/game.iso|wait:disc|play|wait:game|quit" alone/zorv_launcher >log 2>&1
expect log "game in $PWD/mine"
