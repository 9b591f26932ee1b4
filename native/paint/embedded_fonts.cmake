# Further fonts that embedded_fonts.cpp compiles into the program, from the system's packages. One
# that is not there is left out.
set(font_folders /usr/share/texmf/fonts/opentype/public/tex-gyre /usr/share/fonts/tex-gyre
    /usr/share/fonts/truetype/dejavu /usr/share/fonts/dejavu-sans-fonts
    /usr/share/fonts/TTF /usr/share/fonts/truetype/inconsolata /usr/share/fonts/opentype/inconsolata
    /usr/share/fonts/truetype/jetbrains-mono /usr/share/fonts/jetbrains-mono-fonts)
set(embedded_fonts_source ${CMAKE_CURRENT_SOURCE_DIR}/paint/embedded_fonts.cpp)
foreach(font
    QDQ_BOLD_TEXT=texgyreheros-bold.otf
    QDQ_BOLD_SIGNS=DejaVuSans-Bold.ttf
    QDQ_BOLD_ITALIC=texgyreheros-bolditalic.otf
    QDQ_PLAIN_SIGNS=DejaVuSans.ttf
    QDQ_INCONSOLATA=Inconsolata.otf
    QDQ_JETBRAINS_MONO=JetBrainsMono-Regular.ttf)
  string(REPLACE "=" ";" font ${font})
  list(GET font 0 variable)
  list(GET font 1 file)
  find_file(${variable} ${file} PATHS ${font_folders} NO_DEFAULT_PATH)
  if(${variable})
    set_property(SOURCE ${embedded_fonts_source} APPEND PROPERTY
      COMPILE_DEFINITIONS "${variable}=\"${${variable}}\"")
    set_property(SOURCE ${embedded_fonts_source} APPEND PROPERTY OBJECT_DEPENDS ${${variable}})
  endif()
endforeach()
