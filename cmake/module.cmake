# A folder is a module: a static library of the .cpp files directly in it.
#
#   city_module(USES base/data base/tasks LIBRARIES ICU::uc)
#
# It may include only the modules in USES and those that they use; `tools/check_layers` refuses others. A module can
# only use modules declared before it, so the order of the CMake files is the order of the layers.
define_property(GLOBAL PROPERTY CITY_LAYERS)

function(city_module_name folder result)
  string(REPLACE "/" "_" name "${folder}")
  set(${result} "${name}" PARENT_SCOPE)
endfunction()

function(city_module)
  cmake_parse_arguments(M "" "" "USES;LIBRARIES" ${ARGN})
  file(RELATIVE_PATH folder "${CMAKE_SOURCE_DIR}" "${CMAKE_CURRENT_SOURCE_DIR}")
  city_module_name("${folder}" name)
  file(GLOB sources CONFIGURE_DEPENDS "${CMAKE_CURRENT_SOURCE_DIR}/*.cpp")
  list(FILTER sources EXCLUDE REGEX "/main[^/]*\\.cpp$")
  set(uses "")
  foreach(used IN LISTS M_USES)
    city_module_name("${used}" target)
    if(NOT TARGET ${target})
      message(FATAL_ERROR "${folder} uses ${used}, which does not exist or is declared later")
    endif()
    list(APPEND uses ${target})
  endforeach()
  if(sources)
    add_library(${name} ${CITY_MODULES} ${sources})
    set(scope PUBLIC)
    city_precompiled(${name})
    city_compile_together(${name} 40000 ${sources})
  else()
    add_library(${name} INTERFACE)
    set(scope INTERFACE)
  endif()
  target_include_directories(${name} ${scope} "${CMAKE_SOURCE_DIR}" "${CMAKE_BINARY_DIR}/generated")
  target_link_libraries(${name} ${scope} ${uses} ${M_LIBRARIES})
  string(REPLACE ";" " " line "${M_USES}")
  set_property(GLOBAL APPEND PROPERTY CITY_LAYERS "${folder}: ${line}")
endfunction()

# Most of a file's compile time is spent on headers, so small files of a folder are compiled together. `bytes` limits
# the size of a group, so that a changed file is still built within seconds. This is why names private to a file must be
# unique within the folder.
function(city_compile_together target bytes)
  if(CITY_SANITIZE)  # built as a whole, not after each change: larger groups take less time
    math(EXPR bytes "${bytes} * 2")
  endif()
  set(group 0)
  set(sum 0)
  set(members "")
  foreach(source IN LISTS ARGN ITEMS "")
    if(source)
      file(SIZE "${source}" size)
      math(EXPR sum "${sum} + ${size}")
    endif()
    if(members AND (NOT source OR sum GREATER bytes))
      # Included by the path from the root, so that the compiler's cache serves every work tree.
      set(file "${CMAKE_BINARY_DIR}/groups/${target}/${folder}_${group}.cpp")
      list(JOIN members "" text)
      file(CONFIGURE OUTPUT "${file}" CONTENT "${text}" @ONLY)
      target_sources(${target} PRIVATE "${file}")
      math(EXPR group "${group} + 1")
      set(sum ${size})
      set(members "")
    endif()
    if(source)
      file(RELATIVE_PATH path "${CMAKE_SOURCE_DIR}" "${source}")
      get_filename_component(folder "${path}" DIRECTORY)
      string(REPLACE "/" "_" folder "${folder}")
      list(APPEND members "#include \"${path}\"\n")
      set_source_files_properties("${source}" PROPERTIES HEADER_FILE_ONLY ON)
    endif()
  endforeach()
endfunction()

# A program made of one main file of this folder: city_program(play main.cpp USES app)
function(city_program name main)
  cmake_parse_arguments(M "" "" "USES;LIBRARIES" ${ARGN})
  add_executable(${name} ${main})
  set(uses "")
  foreach(used IN LISTS M_USES)
    city_module_name("${used}" target)
    list(APPEND uses ${target})
  endforeach()
  target_include_directories(${name} PRIVATE "${CMAKE_SOURCE_DIR}")
  target_link_libraries(${name} PRIVATE ${uses} ${M_LIBRARIES})
  set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY "${CMAKE_BINARY_DIR}")
endfunction()

# For a program that a build rule runs to create content. With a sanitizer it takes five times as long and finds nothing
# that its tests do not find, so builds with sanitizers use the release build's program.
function(city_maker program result)
  set(${result} ${program} PARENT_SCOPE)
  if(CITY_SANITIZE)
    set(path "${CMAKE_SOURCE_DIR}/build/release/${program}")
    add_custom_target(release_${program} COMMAND "${CMAKE_SOURCE_DIR}/tools/build" release --quiet ${program}
                      BYPRODUCTS "${path}" COMMENT "The release's ${program}" VERBATIM)
    set(${result} "${path}" PARENT_SCOPE)
  endif()
endfunction()

# Precompiles the headers of the standard library once for all files.
function(city_precompiled target)
  target_precompile_headers(${target} REUSE_FROM city_std)
endfunction()

file(CONFIGURE OUTPUT "${CMAKE_BINARY_DIR}/std.cpp" CONTENT "")  # written only if it is missing
add_library(city_std STATIC "${CMAKE_BINARY_DIR}/std.cpp")
target_precompile_headers(city_std PRIVATE
  <algorithm> <array> <atomic> <chrono> <coroutine> <cstdint> <deque> <exception> <functional> <map> <memory> <mutex>
  <optional> <span> <stdexcept> <string> <string_view> <unordered_map> <utility> <variant> <vector>)

function(city_finish_modules)
  get_property(layers GLOBAL PROPERTY CITY_LAYERS)
  string(REPLACE ";" "\n" layers "${layers}")
  file(WRITE "${CMAKE_BINARY_DIR}/layers.txt" "${layers}\n")
  add_test(NAME layers COMMAND python3 "${CMAKE_SOURCE_DIR}/tools/check_layers" "${CMAKE_SOURCE_DIR}" "${CMAKE_BINARY_DIR}/layers.txt")
  add_test(NAME traps COMMAND python3 "${CMAKE_SOURCE_DIR}/tools/check_traps")
  add_test(NAME format COMMAND "${CMAKE_SOURCE_DIR}/tools/format" --check)
  set_tests_properties(format PROPERTIES SKIP_RETURN_CODE 77)
endfunction()
