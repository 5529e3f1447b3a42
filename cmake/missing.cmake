# A shared library whose functions may still be missing: it links all the same, and each missing function says its name
# when it is first called and returns zero.
function(add_library_with_missing name sources libraries)
  add_library(${name}_objects OBJECT ${sources})
  set(entries ${CMAKE_BINARY_DIR}/missing/${name}.s)
  set(needs "")
  foreach(library ${libraries})
    list(APPEND needs $<TARGET_FILE:${library}>)
  endforeach()
  file(GENERATE OUTPUT ${CMAKE_BINARY_DIR}/missing/${name}.objects
       CONTENT "$<JOIN:$<FILTER:$<TARGET_OBJECTS:${name}_objects>,INCLUDE,[.]o$>,\n>\n")
  add_custom_command(
    OUTPUT ${entries}
    COMMAND ${CMAKE_SOURCE_DIR}/cmake/missing.sh ${name} ${CMAKE_BINARY_DIR}/missing ${CMAKE_CXX_COMPILER}
            "${checks};${linker}" ${needs}
    DEPENDS $<TARGET_OBJECTS:${name}_objects> ${needs} ${CMAKE_SOURCE_DIR}/cmake/missing.sh
    COMMENT "Looking for what ${name} still misses" VERBATIM)
  add_library(${name} SHARED $<TARGET_OBJECTS:${name}_objects> ${entries})
  target_link_libraries(${name} PUBLIC ${libraries})
  target_link_options(${name} PRIVATE -Wl,--no-undefined)
endfunction()
