# The game program asks which memory card it plays with: the active save, one named for this run, or a folder of its own.
export ZORV_DATA_FOLDER=$PWD/data
unset ZORV_CARD_DIR ZORV_SAVE_NAME
mkdir -p data/saves/s2 data/tessiv/saves
echo '{"active": "s2", "slots": [{"id": "main", "name": "Home"}, {"id": "s2", "name": "Trip"}]}' >data/saves/slots.json

"$TESTKIT/print_card_exports" >active
diff active - <<END
card $PWD/data/saves/s2
save Trip
problem none
card $PWD/data/tessiv
save Save 1
problem none
END

ZORV_SAVE_NAME=home "$TESTKIT/print_card_exports" >named
diff <(head -3 named) - <<END
card $PWD/data
save Home
problem none
END
expect named 'There is no save named "home" (--save). The saves here: "Save 1".'

ZORV_SAVE_NAME=Trap "$TESTKIT/print_card_exports" >wrong
expect wrong 'There is no save named "Trap" (--save). The saves here: "Home", "Trip".'
expect wrong "card $PWD/data/saves/s2"

ZORV_CARD_DIR=$PWD/card/ "$TESTKIT/print_card_exports" >folder
[ "$(grep -c "^card $PWD/card$" folder)" = 2 ] || fail "ZORV_CARD_DIR doesn't hold for both games"
expect folder "save ZORV_CARD_DIR"
