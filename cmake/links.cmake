# qdq_link(TARGET LINK): a link that leads there also when the whole project has been moved. What
# somebody put in its place himself stays.
function(qdq_link target link)
  if(EXISTS ${link} AND NOT IS_SYMLINK ${link})
    return()
  endif()
  get_filename_component(to ${target} DIRECTORY)
  get_filename_component(name ${target} NAME)
  get_filename_component(from ${link} DIRECTORY)
  file(REAL_PATH ${to} to)  # the build folder can be a link itself
  file(REAL_PATH ${from} from)
  file(RELATIVE_PATH way ${from} ${to}/${name})
  file(CREATE_LINK ${way} ${link} SYMBOLIC)
endfunction()
