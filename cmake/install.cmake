# cmake --install build/release --prefix ~/.local
# The program lies beside its assets in a folder of its own, so an installation can be moved.

set(home lib/quillora)
install(TARGETS quillora RUNTIME DESTINATION ${home})
install(DIRECTORY assets/ DESTINATION ${home}/assets)
install(PROGRAMS tools/huge_pages DESTINATION ${home})
install(PROGRAMS packaging/quillora DESTINATION bin)

install(FILES packaging/quillora.desktop DESTINATION share/applications)
install(FILES packaging/quillora-types.xml DESTINATION share/mime/packages RENAME quillora.xml)
install(FILES assets/icons/quillora.svg DESTINATION share/icons/hicolor/scalable/apps)

set(notices share/doc/quillora)
install(FILES packaging/NOTICES.md DESTINATION ${notices})
install(DIRECTORY assets/fonts/licences/ DESTINATION ${notices}/fonts)

# The menu's entry has the program's whole path: a session's own often lacks ~/.local/bin. Quotes stand only where the
# format asks for them, since xdg-open doesn't know them. The folder's new date makes the desktop look for the icon.
install(CODE [[
  set(share $ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/share)
  get_filename_component(program ${CMAKE_INSTALL_PREFIX}/bin/quillora ABSOLUTE)
  if(program MATCHES "[ \t\"'\\<>~|&;$*?#()`]")
    set(program "\"${program}\"")
  endif()
  file(READ ${share}/applications/quillora.desktop entry)
  string(REPLACE "Exec=quillora" "Exec=${program}" entry "${entry}")
  file(WRITE ${share}/applications/quillora.desktop "${entry}")
  file(TOUCH ${share}/icons/hicolor)
]])

# A package manager does this itself; where the two programs are missing, the desktop has no such lists.
install(CODE [[
  if(NOT DEFINED ENV{DESTDIR})
    execute_process(COMMAND update-mime-database ${CMAKE_INSTALL_PREFIX}/share/mime OUTPUT_QUIET ERROR_QUIET)
    execute_process(COMMAND update-desktop-database ${CMAKE_INSTALL_PREFIX}/share/applications ERROR_QUIET)
  endif()
]])
