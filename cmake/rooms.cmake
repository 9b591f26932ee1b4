# A room of the house: one static library from one folder below native/.
#
#   qdq_room(NAME CALLS room... HIDES room... USES library...)
#
# Every room has a door: an include folder that holds nothing but a link to the room itself. A
# source file sees the doors of the rooms that its own room CALLS, so an include of any other room
# does not compile. Rooms that it HIDES are called too, but those who call this room do not see their
# doors.
function(qdq_room name)
  cmake_parse_arguments(ROOM "" "" "CALLS;HIDES;USES" ${ARGN})
  set(door ${CMAKE_BINARY_DIR}/doors/${name})
  file(MAKE_DIRECTORY ${door})
  file(CREATE_LINK ${CMAKE_CURRENT_SOURCE_DIR}/${name} ${door}/${name} SYMBOLIC)

  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/${name}/*.cpp)
  add_library(${name} STATIC ${sources})
  target_include_directories(${name} PUBLIC ${door})
  target_link_libraries(${name} PUBLIC ${ROOM_CALLS} PRIVATE ${ROOM_HIDES} ${ROOM_USES})
  # Most of the time goes into the library's own headers: the first room compiles them for all.
  if(name STREQUAL "base")
    target_precompile_headers(base PRIVATE <algorithm> <array> <functional> <map> <memory>
                                           <optional> <string> <vector>)
  else()
    target_precompile_headers(${name} REUSE_FROM base)
  endif()
endfunction()
