# For `cmake --install`: the program, the files that it reads from ../share/quorvel, and what a desktop needs to show it
# in the menu and to open invite links with it.
install(TARGETS quorvel DESTINATION bin)
install(FILES ${CMAKE_BINARY_DIR}/src/emoji.pack assets/applogo.png DESTINATION share/quorvel)
install(FILES assets/applogo.png DESTINATION share/icons/hicolor/256x256/apps RENAME quorvel.png)

# The menu entry contains the full path, known only now, because the program's folder may be missing in the PATH.
install(CODE "set(ENTRY_SOURCE [[${CMAKE_SOURCE_DIR}/assets/quorvel.desktop.in]])
              set(ENTRY [[${CMAKE_BINARY_DIR}/quorvel.desktop]])")
install(CODE [[
  get_filename_component(PROGRAM "${CMAKE_INSTALL_PREFIX}/bin/quorvel" ABSOLUTE)
  if(PROGRAM MATCHES "[ '()&;]") # otherwise without quotes, which xdg-open doesn't understand
    set(PROGRAM "\"${PROGRAM}\"")
  endif()
  configure_file("${ENTRY_SOURCE}" "${ENTRY}" @ONLY)
]])
install(FILES ${CMAKE_BINARY_DIR}/quorvel.desktop DESTINATION share/applications)
install(CODE [[
  if(NOT DEFINED ENV{DESTDIR}) # otherwise a package is built, which does this when it is installed
    execute_process(COMMAND update-desktop-database "${CMAKE_INSTALL_PREFIX}/share/applications" ERROR_QUIET)
  endif()
]])
