set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_CXX_SCAN_FOR_MODULES OFF)

# Game rules must give the same bits on every device and on the server:
# integers wrap, and no multiply-add is fused behind our back.
set(strict "")
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU" AND CMAKE_CXX_COMPILER_VERSION VERSION_LESS 13)
  # The compiler of our CI. Others warn of new things, and must not stop whoever builds the game with them.
  set(strict -Werror -Wno-error=invalid-pch)
endif()
add_compile_options(-fwrapv -ffp-contract=off -Wall -Wextra ${strict} -Wno-missing-field-initializers)
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
  # g++ 12 sees dangling and uninitialised memory inside its own inlined std::optional, std::string and coroutine frames.
  add_compile_options(-Wno-maybe-uninitialized -Wno-restrict -Wno-dangling-pointer -Wno-stringop-overflow -Wno-array-bounds -Wno-mismatched-new-delete -Wno-subobject-linkage)
endif()
add_compile_definitions(_REENTRANT)  # some packages ask for it; the precompiled headers serve all or none
set(CMAKE_CXX_FLAGS_RELEASE "-O2 -g1")
set(CMAKE_C_FLAGS_RELEASE "-O2 -g1")
# The standard library checks itself there: an empty std::optional ends the program instead of giving what lies there.
set(CMAKE_CXX_FLAGS_DEBUG "-O1 -g1 -fno-omit-frame-pointer -D_GLIBCXX_ASSERTIONS")
set(CMAKE_C_FLAGS_DEBUG "-O1 -g1 -fno-omit-frame-pointer")

set(CITY_SANITIZE "" CACHE STRING "Sanitizers to build with, separated by commas")
set(CITY_MODULES STATIC)
if(CITY_SANITIZE)
  # Watched code is large: every module once on the disk, not once in each program.
  set(CITY_MODULES SHARED)
  add_compile_options(-fPIC)
  add_compile_options(-fsanitize=${CITY_SANITIZE} -fno-sanitize-recover=all)
  # -fwrapv makes signed overflow defined; the sanitizer would still complain about it.
  if(CITY_SANITIZE MATCHES "thread" AND CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    add_compile_options(-Wno-tsan)  # the socket library has fences, which that sanitizer does not see
  endif()
  string(FIND "${CITY_SANITIZE}" "undefined" _undefined)
  if(NOT _undefined EQUAL -1)
    add_compile_options(-fno-sanitize=signed-integer-overflow,vptr)
  endif()
  add_link_options(-fsanitize=${CITY_SANITIZE})
  add_compile_definitions(CITY_SANITIZED=1)
endif()

find_program(CITY_MOLD mold)
if(CITY_MOLD)
  add_link_options(-fuse-ld=mold)
endif()

# One cache serves all work trees: paths are hashed relative to the source folder.
find_program(CITY_CCACHE ccache)
if(CITY_CCACHE)
  foreach(language C CXX)
    set(CMAKE_${language}_COMPILER_LAUNCHER
        ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1
        CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CITY_CCACHE})
  endforeach()
endif()
