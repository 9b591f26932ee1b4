# The font in which the printers' paper is drawn, made from their character generator and compiled
# into the program. Without Python's fontTools the paper is drawn in dots.
find_program(SYSTEM_PYTHON python3 PATHS /usr/bin NO_DEFAULT_PATH)
if(SYSTEM_PYTHON)
  execute_process(COMMAND ${SYSTEM_PYTHON} -c "import fontTools" RESULT_VARIABLE font_tools ERROR_QUIET)
endif()
if(NOT SYSTEM_PYTHON OR NOT font_tools EQUAL 0)
  message(STATUS "Printer paper is drawn in dots: the package python3-fonttools is missing.")
  return()
endif()

add_executable(printer-glyphs printer_font/glyphs.cpp)
target_link_libraries(printer-glyphs PRIVATE display)

set(printer_font ${CMAKE_CURRENT_BINARY_DIR}/HPprinter.ttf)
add_custom_command(
  OUTPUT ${printer_font}
  COMMAND printer-glyphs > ${CMAKE_CURRENT_BINARY_DIR}/glyphs.txt
  COMMAND ${SYSTEM_PYTHON} ${CMAKE_CURRENT_SOURCE_DIR}/printer_font/make_font.py
          ${CMAKE_CURRENT_BINARY_DIR}/glyphs.txt ${printer_font}
  DEPENDS printer-glyphs printer_font/make_font.py
  VERBATIM)

set(bundle ${CMAKE_CURRENT_BINARY_DIR}/paper_font.qrc)
file(CONFIGURE OUTPUT ${bundle} CONTENT
"<RCC><qresource prefix=\"/hpprinter\"><file>HPprinter.ttf</file></qresource></RCC>\n")
qt_add_resources(bundle_source ${bundle})
target_sources(window PRIVATE ${bundle_source})
target_compile_definitions(window PRIVATE QDQ_PAPER_FONT)
