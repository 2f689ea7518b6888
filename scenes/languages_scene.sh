# The system's window libraries keep memory, which the address sanitizer would take for the launcher's.
export ASAN_OPTIONS=detect_leaks=0 SDL_VIDEO_DRIVER=offscreen SDL_RENDER_DRIVER=software ZORV_LAUNCHER_RENDER=0

# In each language the launcher shows its pages, tabs and windows, and misses no text.
languages="ge fr it sp jp"
printf '%s\n' $languages | ZORV_LOCALE_LOG=1 xargs -P 5 -I ID "$REPOSITORY/scenes/contact_sheet" --language ID ID --logs-only
for language in $languages; do
  expect $language/*.log "language: $language (texts of this port translated)"
  if grep -m 5 '^\[locale\]' $language/*.log; then fail "texts are missing"; fi
done

# What was put into words before the player chose German is German at once.
german() { grep -A1 -Fx -- "= $1" "$REPOSITORY/engine/i18n/locales/de.txt" | sed -n 's/^> //p'; }
head -c 100000 /dev/zero >empty.iso
looked="wait:disc|wait:extra"
ZORV_SETTINGS_DIR=$PWD/data ZORV_LAUNCHER_SCRIPT="$looked|set:system.language=ge|wait:none|$looked|quit" \
  timeout 60 "$DIST/zorv_launcher" --data-folder data --disc empty.iso >log 2>&1
sed '/language: ge/,$d' log >before
sed -n '/language: ge/,$p' log >after
expect before "extra: cmr: Not set up"
expect after "extra: cmr: $(german "Not set up")"
grep "disc check: " after || fail "the disc's verdict wasn't renewed"
if grep -Fx "$(grep -m 1 "disc check: " before)" after; then fail "the disc's verdict stayed English"; fi
