set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_CXX_SCAN_FOR_MODULES OFF)

# Game rules must give the same bits on every device and on the server:
# integers wrap, and the compiler fuses no multiply-add.
set(strict "")
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU" AND CMAKE_CXX_COMPILER_VERSION VERSION_LESS 13)
  # Warnings are errors only with the compiler of our CI: newer ones have further warnings, which must not stop a build.
  set(strict -Werror -Wno-error=invalid-pch)
endif()
add_compile_options(-fwrapv -ffp-contract=off -Wall -Wextra ${strict} -Wno-missing-field-initializers)
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
  # g++ 12 sees dangling and uninitialised memory inside its own inlined std::optional, std::string and coroutine
  # frames.
  add_compile_options(-Wno-maybe-uninitialized -Wno-restrict -Wno-dangling-pointer -Wno-stringop-overflow -Wno-array-bounds -Wno-mismatched-new-delete -Wno-subobject-linkage)
  # Newer ones warn of a reference into the first argument when the second one is temporary, and of reading past the end
  # when a vector is made from a list.
  if(CMAKE_CXX_COMPILER_VERSION VERSION_GREATER_EQUAL 13)
    add_compile_options(-Wno-dangling-reference -Wno-stringop-overread)
  endif()
else()
  add_compile_options("SHELL:-Xclang -fno-pch-timestamp")  # or the compiler's cache would miss in each new clone
  # Clang 14 has coroutines, but Boost 1.74 does not know it.
  add_compile_definitions(BOOST_ASIO_HAS_CO_AWAIT BOOST_ASIO_HAS_STD_COROUTINE)
  if(CMAKE_CXX_COMPILER_VERSION VERSION_LESS 15)  # that of our CI, as above
    add_compile_options(-Werror=dangling)
  endif()
  # These are intended: a class declared as a struct elsewhere, which only Microsoft's compiler minds; typeid(*object);
  # captures that only some uses of a template need; and static members of templates that one source file defines.
  add_compile_options(-Wno-mismatched-tags -Wno-potentially-evaluated-expression -Wno-unused-lambda-capture
                      -Wno-undefined-var-template)
endif()
add_compile_definitions(_REENTRANT)  # some packages set it, and the precompiled headers need the same definitions everywhere
set(CMAKE_CXX_FLAGS_RELEASE "-O2 -g1")
set(CMAKE_C_FLAGS_RELEASE "-O2 -g1")
# In debug builds the standard library checks its callers: reading an empty std::optional ends the program.
set(CMAKE_CXX_FLAGS_DEBUG "-O1 -g1 -fno-omit-frame-pointer -D_GLIBCXX_ASSERTIONS")
set(CMAKE_C_FLAGS_DEBUG "-O1 -g1 -fno-omit-frame-pointer")

set(CITY_SANITIZE "" CACHE STRING "Sanitizers to build with, separated by commas")
set(CITY_MODULES STATIC)
if(CITY_SANITIZE)
  # Instrumented code is large: shared libraries keep each module on the disk once, not once in each program.
  set(CITY_MODULES SHARED)
  add_compile_options(-fPIC)
  add_compile_options(-fsanitize=${CITY_SANITIZE} -fno-sanitize-recover=all)
  # -fwrapv makes signed overflow defined; the sanitizer would still complain about it.
  if(CITY_SANITIZE MATCHES "thread" AND CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    add_compile_options(-Wno-tsan)  # the socket library uses fences, which that sanitizer does not support
  endif()
  string(FIND "${CITY_SANITIZE}" "undefined" _undefined)
  if(NOT _undefined EQUAL -1)
    add_compile_options(-fno-sanitize=signed-integer-overflow,vptr)
    if(CMAKE_CXX_COMPILER_ID MATCHES "Clang")
      add_compile_options(-fno-sanitize=function)  # clang 14 cannot build coroutines with it
    endif()
    if(NOT CITY_FUZZ)
      # These two checks take a quarter of the compile time. The address sanitizer reports null pointers too, and the
      # fuzzed parsers are checked for misaligned reads.
      add_compile_options(-fno-sanitize=null,alignment)
    endif()
  endif()
  add_link_options(-fsanitize=${CITY_SANITIZE})
  add_compile_definitions(CITY_SANITIZED=1)
endif()

find_program(CITY_MOLD mold)
if(CITY_MOLD)
  add_link_options(-fuse-ld=mold)
endif()

# All worktrees share one cache: paths are hashed relative to the source folder.
find_program(CITY_CCACHE ccache)
if(CITY_CCACHE)
  foreach(language C CXX)
    set(CMAKE_${language}_COMPILER_LAUNCHER
        ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1
        CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CITY_CCACHE})
  endforeach()
endif()
