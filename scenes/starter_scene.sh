# The player opens the starter. It starts the version that the updater names, or "game" when there is no such version.
mkdir -p "my games"/{game,game-0.8.0,game-0.9}
for folder in "my games"/*; do
  printf '#!/bin/sh\necho "%s:$*"\n' "$(basename "$folder")" >"$folder/zorv_launcher"
  chmod +x "$folder/zorv_launcher"
  touch "$folder/zorv"
done
cp "$TESTKIT/../player_folder/Vorling ZORV Launcher.sh" "my games"

# starts FOLDER TEXT: the starter must start this folder when game_folder.txt has this text.
starts() {
  printf "$2" >"my games/game_folder.txt"
  started=$("my games/Vorling ZORV Launcher.sh" --save "My try")
  [ "$started" = "$1:--save My try" ] || fail "$started in place of $1"
}
starts game ''
starts game-0.8.0 '# current=game-0.9\r\n\r\ncurrent=game-0.8.0\r\nprevious=game-0.9\r\n'
starts game-0.9 'current=game-0.8.0\r\ncurrent=game-0.9 \r\n current=game\r\ncurrent=../game\r\ncurrent=game-0.9.partial'
starts game 'current=game-1.0\r\n'
rm "my games/game-0.9/zorv"
starts game 'current=game-0.9\r\n'
rm "my games/game_folder.txt"
[ "$("my games/Vorling ZORV Launcher.sh")" = game: ]
