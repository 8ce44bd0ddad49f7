# A layer is one folder of the source tree built as one shared library: layer(FOLDER LIBRARIES-IT-USES...). vexo/window
# becomes vexo_window; the folder entry/ of a module has the module's name.
function(layer folder)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*.cpp ${folder}/*.h)
  list(FILTER sources EXCLUDE REGEX "host/program/")
  string(REPLACE "/" "_" name ${folder})
  string(REGEX REPLACE "_entry$" "" name ${name})
  add_library(${name} SHARED ${sources})
  set(layers ${layers} ${name} PARENT_SCOPE)
  # A header that is new to an existing build folder must reach moc too. All layers are compiled with the same words, so that
  # they can share precompiled headers.
  set_target_properties(${name} PROPERTIES AUTOGEN_TARGET_DEPENDS "${sources}" DEFINE_SYMBOL "")
  target_link_libraries(${name} PUBLIC ${ARGN})
  target_link_options(${name} PRIVATE -Wl,-z,defs) # calls go downwards only
  # The meta-object compiler doesn't notice a new header by itself.
  set(known ${CMAKE_BINARY_DIR}/${name}.sources)
  if(EXISTS ${known})
    file(READ ${known} before)
    if(NOT before STREQUAL "${sources}")
      file(REMOVE ${CMAKE_BINARY_DIR}/${name}_autogen/timestamp)
    endif()
  endif()
  file(WRITE ${known} "${sources}")
  if(name STREQUAL platform)
    target_precompile_headers(${name} PRIVATE <QtWidgets> <QtSql> <functional> <memory> <optional> <variant>)
  else()
    target_precompile_headers(${name} REUSE_FROM platform)
  endif()
endfunction()

# The data that the program carries inside itself: the table catalogue, code lists, maps, icons, the demo's messages.
function(embed_data target)
  file(GLOB_RECURSE files CONFIGURE_DEPENDS data/*)
  list(FILTER files EXCLUDE REGEX "/data/(lang/|CMakeLists)")
  qt_add_resources(${target} data PREFIX /data BASE data FILES ${files})

  # Countries and currencies come from the system's own lists.
  set(seed ${CMAKE_BINARY_DIR}/seed)
  file(MAKE_DIRECTORY ${seed})
  add_custom_command(OUTPUT ${seed}/COUNTRY.tsv ${seed}/CURRENCY_UNIT.tsv
    COMMAND python3 ${CMAKE_SOURCE_DIR}/scripts/iso-codes.py ${seed} DEPENDS scripts/iso-codes.py)
  qt_add_resources(${target} iso_codes PREFIX /data/seed BASE ${seed} FILES ${seed}/COUNTRY.tsv ${seed}/CURRENCY_UNIT.tsv)
endfunction()
