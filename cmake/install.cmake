# Rules for `cmake --install` and `cpack`. The programs load resources from their own folder, so both are installed into
# one that has them, with links from bin/.
set(folder lib/quorbv)
install(TARGETS quorbv quorbv-logger DESTINATION ${folder})
file(MAKE_DIRECTORY ${PROJECT_BINARY_DIR}/links)
foreach(program quorbv quorbv-logger)
    file(CREATE_LINK ../${folder}/${program} ${PROJECT_BINARY_DIR}/links/${program} SYMBOLIC)
    install(FILES ${PROJECT_BINARY_DIR}/links/${program} DESTINATION bin)
endforeach()

install(DIRECTORY resources/ DESTINATION ${folder} PATTERN sources EXCLUDE PATTERN CMakeLists.txt EXCLUDE)
if(NOT EXISTS ${PROJECT_SOURCE_DIR}/resources/CertChain.crt)
    install(FILES ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/CertChain.crt DESTINATION ${folder}) # link to the system's
endif()

# Installed as folders: install(FILES) creates missing ones with the user's umask, which may hide them from others.
set(share ${PROJECT_BINARY_DIR}/share)
configure_file(cmake/quorbv.desktop ${share}/applications/quorbv.desktop COPYONLY) # GNOME finds the icon by this name
configure_file(resources/quorbv-icon.png ${share}/icons/hicolor/256x256/apps/quorbv.png COPYONLY)
install(DIRECTORY ${share}/applications ${share}/icons DESTINATION share)

file(WRITE ${PROJECT_BINARY_DIR}/package_type deb)
install(FILES ${PROJECT_BINARY_DIR}/package_type DESTINATION ${folder} COMPONENT package EXCLUDE_FROM_ALL)

set(CPACK_GENERATOR DEB)
# Not "ALL", which would write install_manifest.txt: after "sudo cmake --install", that file belongs to root.
set(CPACK_INSTALL_CMAKE_PROJECTS ${PROJECT_BINARY_DIR} quorbv Unspecified / ${PROJECT_BINARY_DIR} quorbv package /)
set(CPACK_PACKAGING_INSTALL_PREFIX /usr)
set(CPACK_PACKAGE_CONTACT "Quorb Viewer <support@quorb.example>")
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "Inspects, tests, configures and logs Quorbs and Quorblets")
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_DEBIAN_PACKAGE_SECTION electronics)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON)
set(CPACK_DEBIAN_PACKAGE_DEPENDS ca-certificates)
set(CPACK_DEBIAN_PACKAGE_RECOMMENDS "esptool, xdg-utils") # for flashing ESP32 boards, and for opening web pages
file(WRITE ${PROJECT_BINARY_DIR}/conffiles /usr/${folder}/addresses.ini\n) # upgrades keep the user's changes
set(CPACK_DEBIAN_PACKAGE_CONTROL_EXTRA ${PROJECT_BINARY_DIR}/conffiles)
include(CPack)
