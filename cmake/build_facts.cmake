# Writes the commit, branch and configuration of the build into a file that the game reads. If they are unchanged, so is
# the file.
#   cmake -DFROM=template -DTO=file -DSOURCE=folder -DCONFIGURATION=release -P build_facts.cmake
function(ask result)
  execute_process(COMMAND git -C "${SOURCE}" ${ARGN} OUTPUT_VARIABLE answer ERROR_QUIET OUTPUT_STRIP_TRAILING_WHITESPACE)
  set(${result} "${answer}" PARENT_SCOPE)
endfunction()
ask(commit rev-parse HEAD)
ask(branch rev-parse --abbrev-ref HEAD)

file(READ "${FROM}" text)
string(JSON text SET "${text}" GitCommitSha "\"${commit}\"")
string(JSON text SET "${text}" BranchName "\"${branch}\"")
string(JSON text SET "${text}" BuildNumber "\"$ENV{BUILD_NUMBER}\"")
string(JSON text SET "${text}" BuildConfiguration "\"${CONFIGURATION}\"")

set(before "")
set(moment "")
if(EXISTS "${TO}")
  file(READ "${TO}" before)
  string(JSON moment ERROR_VARIABLE none GET "${before}" BuildTimestamp)
endif()
string(JSON same SET "${text}" BuildTimestamp "\"${moment}\"")
if(NOT same STREQUAL before)
  string(TIMESTAMP moment "%Y-%m-%dT%H:%M:%SZ" UTC)
  string(JSON text SET "${text}" BuildTimestamp "\"${moment}\"")
  file(WRITE "${TO}" "${text}")
endif()
