# Uses the tools that make the build faster, where the machine has them.
find_program(CCACHE ccache)
if(CCACHE)
  # Paths count from the clone's own folder, so that every clone finds the objects of the others.
  set(cached env CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_INODECACHE=1
    CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
  set(CMAKE_C_COMPILER_LAUNCHER ${cached})
  set(CMAKE_CXX_COMPILER_LAUNCHER ${cached})
endif()

find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()

# The sanitizers' tables are full of addresses, whose relocations would be a third of every program.
if(CMAKE_BUILD_TYPE STREQUAL Check)
  add_link_options(-no-pie LINKER:--compress-debug-sections=zlib)
endif()

# A library only names its objects; none of them leaves the build folder.
set(CMAKE_CXX_ARCHIVE_CREATE "<CMAKE_AR> qcT <TARGET> <LINK_FLAGS> <OBJECTS>")
