# `cmake --install`: the program, the files that it looks for in ../share/quorvel, and what the desktop needs to list it
# and to hand it invite links.
install(TARGETS quorvel DESTINATION bin)
install(FILES ${CMAKE_BINARY_DIR}/src/emoji.pack assets/applogo.png DESTINATION share/quorvel)
install(FILES assets/applogo.png DESTINATION share/icons/hicolor/256x256/apps RENAME quorvel.png)

# The entry names the program by its whole path, which is known only when the prefix is: a desktop's PATH may lack it.
install(CODE "set(ENTRY_SOURCE [[${CMAKE_SOURCE_DIR}/assets/quorvel.desktop.in]])
              set(ENTRY [[${CMAKE_BINARY_DIR}/quorvel.desktop]])")
install(CODE [[
  get_filename_component(PROGRAM "${CMAKE_INSTALL_PREFIX}/bin/quorvel" ABSOLUTE)
  if(PROGRAM MATCHES "[ '()&;]") # only then: xdg-open does not understand quotes
    set(PROGRAM "\"${PROGRAM}\"")
  endif()
  configure_file("${ENTRY_SOURCE}" "${ENTRY}" @ONLY)
]])
install(FILES ${CMAKE_BINARY_DIR}/quorvel.desktop DESTINATION share/applications)
install(CODE [[
  if(NOT DEFINED ENV{DESTDIR}) # a package does this when it is unpacked
    execute_process(COMMAND update-desktop-database "${CMAKE_INSTALL_PREFIX}/share/applications" ERROR_QUIET)
  endif()
]])
