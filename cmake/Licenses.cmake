# The licences of all that is linked into the delivered programs lie beside them.
set(licenses ${CMAKE_BINARY_DIR}/dist/licenses)

foreach(package libbrotli libbz2 libfmt libfreetype liblzma libpng libsodium libssl libstb libxxhash libzstd
    nlohmann-json3 zlib1g)
  configure_file(/usr/share/doc/${package}-dev/copyright ${licenses}/${package}.txt COPYONLY)
endforeach()
configure_file(/usr/share/doc/libstdc++6/copyright ${licenses}/libstdc++.txt COPYONLY)
foreach(name Apache-2.0 GPL-3) # the files of libssl and libstdc++ only name these
  configure_file(/usr/share/common-licenses/${name} ${licenses}/${name}.txt COPYONLY)
endforeach()

configure_file(${DEPS_PREFIX}/share/licenses/SDL3/LICENSE.txt ${licenses}/SDL3.txt COPYONLY)
configure_file(${DEPS_PREFIX}/src/imgui/LICENSE.txt ${licenses}/imgui.txt COPYONLY)

# Lua's licence stands at the end of its header.
file(READ ${DEPS_PREFIX}/src/lua/lua.h text)
string(FIND "${text}" "* Copyright" start REVERSE)
string(SUBSTRING "${text}" ${start} -1 text)
string(REGEX REPLACE "[*]+/.*" "" text "${text}")
file(CONFIGURE OUTPUT ${licenses}/lua.txt CONTENT "${text}" @ONLY)
