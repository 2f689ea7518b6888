#!/bin/sh
# Lies beside the game folders and starts the launcher of the one that game_folder.txt names, or else of "game".
# Arguments go to the launcher.
here=$(dirname "$(readlink -f "$0")")
name=$(sed -n 's/[[:space:]]*$//
  s/^current=\(game\(-V\{0,1\}[0-9]\{1,\}\(\.[0-9]\{1,\}\)\{0,3\}\)\{0,1\}\)$/\1/p' "$here/game_folder.txt" 2>/dev/null |
  tail -n 1)
[ -f "$here/$name/zorv_launcher" ] && [ -f "$here/$name/zorv" ] || name=game
exec "$here/$name/zorv_launcher" "$@"
