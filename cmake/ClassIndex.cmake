# Writes docs/classes.md, the index from public class to header:
#
#   cmake -P cmake/ClassIndex.cmake
#
# With -DCHECK=ON before -P it writes nothing, and fails when the index is out of date.
cmake_minimum_required(VERSION 3.21)
cmake_path(GET CMAKE_CURRENT_LIST_DIR PARENT_PATH root)

file(GLOB_RECURSE headers RELATIVE ${root} ${root}/qtx/*.h)
list(FILTER headers EXCLUDE REGEX "/(internal|testing)/")

set(rows)
foreach(header ${headers})
  # Definitions and aliases that start a line, outside namespace internal.
  file(STRINGS ${root}/${header} lines REGEX "^(class|struct|using) |namespace .*internal|^}$")
  set(internal OFF)
  set(declared OFF)  # a namespace of declarations alone ends without a comment
  foreach(line IN LISTS lines)
    if(line MATCHES "^namespace ")
      set(internal ON)
    elseif(line MATCHES "^} " OR (line STREQUAL "}" AND declared))
      set(internal OFF)
    endif()
    string(REGEX MATCH "^(class|struct) [A-Za-z0-9_]+;" declared "${line}")
    if(NOT internal AND NOT declared AND line MATCHES "^[a-z]+ ([A-Za-z0-9_]+)([ <]|$)")
      list(APPEND rows "| `${CMAKE_MATCH_1}` | [${header}](../${header}) |\n")
    endif()
  endforeach()
endforeach()
list(REMOVE_DUPLICATES rows)
list(SORT rows CASE INSENSITIVE)
list(JOIN rows "" table)

set(index "# Which header has which class

`cmake -P cmake/ClassIndex.cmake` writes this file.

| class | header |
|---|---|
${table}")

if(NOT CHECK)
  file(WRITE ${root}/docs/classes.md "${index}")
  return()
endif()
file(READ ${root}/docs/classes.md stored)
if(NOT stored STREQUAL index)
  message(FATAL_ERROR "docs/classes.md is out of date; run cmake -P cmake/ClassIndex.cmake")
endif()
