# The fonts that are delivered beside the launcher. Where the build machine lacks one, the launcher shows the system's.
set(fonts ${CMAKE_BINARY_DIR}/dist/fonts)

set(inter /usr/share/fonts/opentype/inter)
if(EXISTS ${inter})
  foreach(name Inter-Regular Inter-SemiBold InterDisplay-Bold)
    configure_file(${inter}/${name}.otf ${fonts}/${name}.ttf COPYONLY)
  endforeach()
  configure_file(/usr/share/doc/fonts-inter/copyright ${fonts}/Inter-LICENSE.txt COPYONLY)
endif()

# The Japanese font is cut to the characters that the launcher can show: kana, and those of the translation.
set(gothic /usr/share/fonts/truetype/vlgothic/VL-PGothic-Regular.ttf)
find_program(PYFTSUBSET pyftsubset)
if(EXISTS ${gothic} AND PYFTSUBSET)
  set(japanese ${fonts}/NotoSansJP-Regular-subset.ttf)
  set(texts ${PROJECT_SOURCE_DIR}/engine/i18n/locales/ja.txt)
  add_custom_command(OUTPUT ${japanese} DEPENDS ${texts}
    COMMAND ${PYFTSUBSET} ${gothic} --output-file=${japanese} --text-file=${texts} --text=日本語
      --unicodes=U+3000-30FF,U+FF00-FF5F
    VERBATIM)
  configure_file(/usr/share/doc/fonts-vlgothic/copyright ${fonts}/Japanese-LICENSE.txt COPYONLY)
  add_custom_target(launcher_fonts ALL DEPENDS ${japanese})
  add_dependencies(launcher_look launcher_fonts)
endif()
