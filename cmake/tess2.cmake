# libtess2 comes from npm as plain C sources. Its single-precision numbers give wrong areas
# for polygons with many coincident points, so it is built with double.
set(tess2_npm ${CMAKE_SOURCE_DIR}/node_modules/tess2-wasm/src)
if(NOT EXISTS ${tess2_npm}/tesselator.h)
  message(FATAL_ERROR "The tesselator is missing: run tools/setup once.")
endif()
set(tess2_copy ${CMAKE_BINARY_DIR}/tess2)
file(GLOB tess2_files ${tess2_npm}/*.c ${tess2_npm}/*.h)
file(COPY ${tess2_files} DESTINATION ${tess2_copy})
file(READ ${tess2_npm}/tesselator.h tess2_header)
string(REPLACE "typedef float TESSreal;" "typedef double TESSreal;" tess2_header "${tess2_header}")
file(WRITE ${tess2_copy}/tesselator.h.new "${tess2_header}")
file(COPY_FILE ${tess2_copy}/tesselator.h.new ${tess2_copy}/tesselator.h ONLY_IF_DIFFERENT)
file(GLOB tess2_sources ${tess2_copy}/*.c)
add_library(tess2 STATIC ${tess2_sources})
target_include_directories(tess2 SYSTEM PUBLIC ${tess2_copy})
target_compile_options(tess2 PRIVATE -w)
target_compile_definitions(tess2 PRIVATE NDEBUG)  # its assertions stop at flat outlines, which it copes with
if(SANITIZE)  # it casts its comparison to a function of void pointers, as old C does
  target_compile_options(tess2 PRIVATE -fno-sanitize=function)
endif()
