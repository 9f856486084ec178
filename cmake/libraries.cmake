# Each top folder is a library of its own, and finds its files by itself.

set(STRICT_WARNINGS -Wall -Wextra -Wpedantic -Wno-missing-field-initializers -Wno-unused-parameter
  -Wno-missing-designated-field-initializers
  -Wno-deprecated-declarations)  # std::stable_sort of this standard library calls what it has deprecated itself
if(WARNINGS_AS_ERRORS)
  list(APPEND STRICT_WARNINGS -Werror)
endif()
if(SANITIZE)
  add_compile_options(-fsanitize=${SANITIZE} -fno-omit-frame-pointer)
  add_link_options(-fsanitize=${SANITIZE})
endif()

find_program(CCACHE ccache)
if(CCACHE)  # set so that clones in other folders, and precompiled headers, find their objects in the cache
  # Compilers escape these characters in their lists of headers. There the cache can't shorten the path, and another
  # clone, which got such a list, would rebuild when this one's headers change instead of its own.
  if(NOT CMAKE_SOURCE_DIR MATCHES "[ #$]")
    set(shared CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1)
  endif()
  set(CMAKE_C_COMPILER_LAUNCHER env ${shared} CCACHE_DEPEND=1
    CCACHE_INODECACHE=1 CCACHE_PCH_EXTSUM=1
    CCACHE_SLOPPINESS=pch_defines,time_macros ${CCACHE})
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_C_COMPILER_LAUNCHER})
  if(CMAKE_CXX_COMPILER_ID STREQUAL Clang)  # CMake would also name the header, by a path that the cache takes as it is
    set(CMAKE_CXX_COMPILE_OPTIONS_USE_PCH -Xclang -include-pch -Xclang <PCH_FILE>)
  endif()
endif()
find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()

function(strict target)
  target_compile_options(${target} PRIVATE ${STRICT_WARNINGS})
  target_include_directories(${target} PUBLIC ${CMAKE_SOURCE_DIR})
endfunction()

# precompiled_header(NAME LIBRARIES…): cmake/NAME.h, compiled once for all targets that say uses_header(TARGET NAME)
function(precompiled_header name)
  file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/${name}.cpp CONTENT "")
  add_library(${name} OBJECT ${CMAKE_BINARY_DIR}/${name}.cpp)
  strict(${name})
  target_link_libraries(${name} PRIVATE ${ARGN})
  target_precompile_headers(${name} PRIVATE <cmake/${name}.h>)
  # The compiled header holds paths of this build folder. So it stays out of the cache, and what uses it is cached by
  # the headers that went into it, which the compiler lists.
  set_target_properties(${name} PROPERTIES CXX_COMPILER_LAUNCHER "")
  file(CONFIGURE OUTPUT ${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${name}.dir/cmake_pch.hxx.pch.sum
    CONTENT ${name})
endfunction()

function(uses_header target name)
  target_precompile_headers(${target} REUSE_FROM ${name})
endfunction()

function(library_targets out)
  list(TRANSFORM ARGN REPLACE "/" "_")
  list(TRANSFORM ARGN PREPEND quillora_)
  set(${out} ${ARGN} PARENT_SCOPE)
endfunction()

# library(FOLDER CALLS our libraries that it may call LINKS libraries of others FOLDERS its own in their order)
# A folder of a library may include those before it; "." stands for the files that lie beside them.
function(library folder)
  cmake_parse_arguments(A "" "" "CALLS;LINKS;FOLDERS" ${ARGN})
  library_targets(target ${folder})
  library_targets(above ${A_CALLS})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.cpp)
  list(FILTER sources EXCLUDE REGEX "/main.cpp$")
  if(sources)
    add_library(${target} STATIC ${sources})
    strict(${target})
    target_link_libraries(${target} PUBLIC ${above} ${A_LINKS})
    if(folder MATCHES "^(services|kit|document)$")
      uses_header(${target} qt_headers)
    elseif(NOT folder STREQUAL engine)
      uses_header(${target} ui_headers)
    endif()
  else()
    add_library(${target} INTERFACE)
    target_link_libraries(${target} INTERFACE ${above} ${A_LINKS})
  endif()

  # For the test "LibraryOrder": a line with the folder and all that it may include, then its own folders' order.
  set(allowed ${folder})
  foreach(called IN LISTS A_CALLS)
    list(APPEND allowed ${MAY_INCLUDE_${called}})
  endforeach()
  list(REMOVE_DUPLICATES allowed)
  set(MAY_INCLUDE_${folder} ${allowed} PARENT_SCOPE)
  list(JOIN allowed " " line)
  if(A_FOLDERS)
    list(JOIN A_FOLDERS " " folders)
    string(APPEND line ": ${folders}")
  endif()
  set_property(GLOBAL APPEND PROPERTY LIBRARY_ORDER ${line})
endfunction()

# Each tools/src/NAME.cpp is a program of its own; the comment "// libraries: …" in its first lines says what it uses.
function(developer_tools)
  file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tools/src/*.cpp)
  foreach(source IN LISTS sources)
    get_filename_component(name ${source} NAME_WE)
    file(STRINGS ${source} line REGEX "^//.*libraries:" LIMIT_COUNT 1)
    string(REGEX REPLACE "^//.*libraries: *" "" folders "${line}")
    separate_arguments(folders)
    library_targets(targets ${folders})
    add_executable(${name} ${source})
    strict(${name})
    target_link_libraries(${name} PRIVATE ${targets})
    if(NOT folders STREQUAL engine)
      target_link_libraries(${name} PRIVATE quillora_support)
      uses_header(${name} ui_headers)
    endif()
    set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tools)
  endforeach()
endfunction()
