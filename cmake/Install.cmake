# Installs the library, its headers and the package through which a host finds them.
include(CMakePackageConfigHelpers)

install(TARGETS qtx EXPORT qtx-targets)

# The public headers, and of the internal ones those that they reach.
set(pending ${QTX_PUBLIC_HEADERS})
set(installed)
while(pending)
  list(POP_FRONT pending header)
  if(NOT header IN_LIST installed)
    list(APPEND installed ${header})
    cmake_path(GET header PARENT_PATH folder)
    install(FILES ${header} DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/${folder})
    qtx_includes_of(${PROJECT_SOURCE_DIR}/${header} reached)
    list(APPEND pending ${reached})
  endif()
endwhile()

install(EXPORT qtx-targets NAMESPACE qtx:: DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/qtx)

configure_package_config_file(cmake/qtx-config.cmake.in qtx-config.cmake
                              INSTALL_DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/qtx)
write_basic_package_version_file(qtx-config-version.cmake COMPATIBILITY SameMajorVersion)
install(FILES ${CMAKE_CURRENT_BINARY_DIR}/qtx-config.cmake
              ${CMAKE_CURRENT_BINARY_DIR}/qtx-config-version.cmake
        DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/qtx)
