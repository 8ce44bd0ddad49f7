# The Debian package that ./run package makes. All of it lies in one folder, since the program finds its modules and texts beside
# itself, and other programs have libraries of the same names.
set(home lib/ovra)
install(TARGETS ovra RUNTIME DESTINATION ${home}/bin)
install(TARGETS ${layers} LIBRARY DESTINATION ${home}/lib)
install(DIRECTORY ${CMAKE_BINARY_DIR}/share DESTINATION ${home})
install(FILES data/ovra.desktop DESTINATION share/applications)
install(FILES data/icons/ovra.svg DESTINATION share/icons/hicolor/scalable/apps)
install(FILES cmake/package/copyright DESTINATION share/doc/ovra)
install(FILES upgrades.pem DESTINATION ${home} OPTIONAL) # the key of those who make upgrades
file(CREATE_LINK ../${home}/bin/ovra ${CMAKE_BINARY_DIR}/ovra SYMBOLIC)
install(FILES ${CMAKE_BINARY_DIR}/ovra DESTINATION bin)

set(CMAKE_SKIP_INSTALL_ALL_DEPENDENCY ON) # tests aren't part of it
string(TIMESTAMP today "%Y%m%d.%H%M" UTC) # so that each package is an upgrade of those made before
set(CPACK_PACKAGE_VERSION ${PROJECT_VERSION}.${today})
set(CPACK_GENERATOR DEB)
set(CPACK_PACKAGE_NAME ovra)
set(CPACK_PACKAGE_CONTACT "The maintainers of ovra <maintainers@ovra.example>")
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "cargo manifests for the customs service")
set(CPACK_PACKAGE_DESCRIPTION
"Shipping lines, airlines, railways, river carriers and forwarders write
cargo manifests and the messages around them with it. It checks them against
the customs rules, signs and encrypts them, and keeps what the customs
service answers and asks.

One workstation needs nothing else; several share a PostgreSQL server.")
set(CPACK_PACKAGING_INSTALL_PREFIX /usr)
set(CPACK_DEBIAN_PACKAGE_SECTION misc)
set(CPACK_STRIP_FILES ON)
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON)
# What is loaded by name isn't found so: the databases' drivers, Qt's own texts, the fonts of windows and reports.
set(CPACK_DEBIAN_PACKAGE_DEPENDS
    "libqt6sql6-sqlite, libqt6sql6-psql, qt6-translations-l10n, fonts-dejavu-core, fonts-liberation2 | fonts-liberation")
set(CPACK_DEBIAN_PACKAGE_RECOMMENDS "qt6-wayland, fonts-noto-cjk")
string(TIMESTAMP now "%a, %d %b %Y %H:%M:%S +0000" UTC)
configure_file(cmake/package/changelog.in changelog)
execute_process(COMMAND gzip -9nf changelog WORKING_DIRECTORY ${CMAKE_BINARY_DIR})
install(FILES ${CMAKE_BINARY_DIR}/changelog.gz DESTINATION share/doc/ovra)
include(CPack)
