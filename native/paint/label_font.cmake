# The sans-serif font that label_font.cpp compiles into the program, from the system's packages.
find_file(QDQ_LABEL_FONT
  NAMES texgyreheros-regular.otf DejaVuSans.ttf
  PATHS /usr/share/texmf/fonts/opentype/public/tex-gyre
        /usr/share/texlive/texmf-dist/fonts/opentype/public/tex-gyre
        /usr/share/fonts/texgyre /usr/share/fonts/opentype/texgyre
        /usr/share/fonts/truetype/dejavu /usr/share/fonts/dejavu
  NO_DEFAULT_PATH)
if(NOT QDQ_LABEL_FONT)
  message(FATAL_ERROR "Install the package fonts-texgyre or fonts-dejavu-core.")
endif()
set_property(SOURCE ${CMAKE_CURRENT_SOURCE_DIR}/paint/label_font.cpp
    ${CMAKE_CURRENT_SOURCE_DIR}/paint/embedded_fonts.cpp APPEND PROPERTY
  COMPILE_DEFINITIONS "QDQ_LABEL_FONT=\"${QDQ_LABEL_FONT}\"")
set_property(SOURCE ${CMAKE_CURRENT_SOURCE_DIR}/paint/label_font.cpp APPEND PROPERTY
  OBJECT_DEPENDS ${QDQ_LABEL_FONT})
