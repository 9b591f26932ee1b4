# The bitmap fonts that bitmap_fonts.cpp compiles into the program, unpacked from the system's
# packages. One that is not there is left out.
set(bitmap_fonts_source ${CMAKE_CURRENT_SOURCE_DIR}/paint/bitmap_fonts.cpp)
foreach(font QDQ_SPLEEN=spleen-8x16 QDQ_TERMINUS=ter-u16n_unicode)
  string(REPLACE "=" ";" font ${font})
  list(GET font 0 variable)
  list(GET font 1 name)
  find_file(${variable} ${name}.pcf.gz PATHS /usr/share/fonts/X11/misc /usr/share/fonts/misc
            NO_DEFAULT_PATH)
  if(${variable})
    set(unpacked ${CMAKE_CURRENT_BINARY_DIR}/${name}.pcf)
    add_custom_command(OUTPUT ${unpacked} COMMAND gzip -dc ${${variable}} > ${unpacked}
                       DEPENDS ${${variable}} VERBATIM)
    set_property(SOURCE ${bitmap_fonts_source} APPEND PROPERTY
      COMPILE_DEFINITIONS "${variable}=\"${unpacked}\"")
    set_property(SOURCE ${bitmap_fonts_source} APPEND PROPERTY OBJECT_DEPENDS ${unpacked})
  endif()
endforeach()
