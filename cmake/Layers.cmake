# One library for each folder of src/, so that a folder can be built and tested without those above it.
# The test "layers" fails for an include from a folder that a layer doesn't use.

set(QVNET_LAYERS "" CACHE INTERNAL "")

# Lets a target read the headers that nearly every file includes in a precompiled form, which halves its time. The first
# target makes it, with more headers if wanted, and the others share it.
function(qvnet_precompile target first)
  if(target STREQUAL first)
    target_precompile_headers(${target} PRIVATE
      <algorithm> <array> <atomic> <chrono> <condition_variable> <cstdint> <deque> <functional> <map> <memory> <mutex>
      <optional> <span> <string> <string_view> <thread> <vector> ${ARGN})
  else()
    target_precompile_headers(${target} REUSE_FROM ${first})
  endif()
endfunction()

# qvnet_layer(name [USES folders below] [LIBRARIES outside libraries])
function(qvnet_layer name)
  cmake_parse_arguments(ARG "" "" "USES;LIBRARIES" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/${name}/*.cpp)
  if(sources)
    add_library(qvnet_${name} STATIC ${sources})
    if(QVNET_SANITIZE)  # the release build tells when a file lacks an include
      qvnet_precompile(qvnet_${name} qvnet_platform)
    endif()
    set(scope PUBLIC)
  else()
    add_library(qvnet_${name} INTERFACE)
    set(scope INTERFACE)
  endif()
  target_include_directories(qvnet_${name} ${scope} ${PROJECT_SOURCE_DIR}/src ${PROJECT_SOURCE_DIR}/include)
  set(visible ${name})
  foreach(used ${ARG_USES})
    list(APPEND visible ${QVNET_VISIBLE_${used}})
  endforeach()
  list(REMOVE_DUPLICATES visible)
  set(QVNET_VISIBLE_${name} ${visible} PARENT_SCOPE)
  list(TRANSFORM ARG_USES PREPEND qvnet_)
  target_link_libraries(qvnet_${name} ${scope} ${ARG_USES} ${ARG_LIBRARIES} Threads::Threads)
  set(QVNET_LAYERS ${QVNET_LAYERS} ${name} CACHE INTERNAL "")
endfunction()

# The library that applications load: every object of api/ and what these need, exporting the public functions only.
function(qvnet_shared_library)
  set(exports ${PROJECT_SOURCE_DIR}/cmake/exports.map)
  add_library(qvnetsdk SHARED $<TARGET_OBJECTS:qvnet_api>)
  add_library(qvnetsdk::qvnetsdk ALIAS qvnetsdk)  # the name that an installed library has
  target_link_libraries(qvnetsdk PRIVATE qvnet_api)
  # Once loaded it stays: its process-wide objects are never destroyed, and each new load would make them again.
  target_link_options(qvnetsdk PRIVATE -Wl,--version-script=${exports} -Wl,--no-undefined -Wl,-z,nodelete)
  target_include_directories(qvnetsdk INTERFACE
    $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}/include> $<INSTALL_INTERFACE:${CMAKE_INSTALL_INCLUDEDIR}>)
  set_target_properties(qvnetsdk PROPERTIES
    LINKER_LANGUAGE CXX VERSION ${PROJECT_VERSION} SOVERSION ${PROJECT_VERSION_MAJOR} LINK_DEPENDS ${exports})
endfunction()

# The player, which the library loads from its own folder when pictures or sound are first wanted.
function(qvnet_player_library)
  set(exports ${PROJECT_SOURCE_DIR}/cmake/player_exports.map)
  add_library(qvplaysdk MODULE $<TARGET_OBJECTS:qvnet_player>)
  target_link_libraries(qvplaysdk PRIVATE qvnet_player)
  target_link_options(qvplaysdk PRIVATE -Wl,--version-script=${exports} -Wl,--no-undefined)
  set_target_properties(qvplaysdk PROPERTIES LINKER_LANGUAGE CXX LINK_DEPENDS ${exports})
  add_dependencies(qvnetsdk qvplaysdk)
endfunction()

# The library with its headers, found by pkg-config as "qvnetsdk" and by CMake's find_package(qvnetsdk).
function(qvnet_install)
  include(CMakePackageConfigHelpers)
  set(package ${CMAKE_INSTALL_LIBDIR}/cmake/qvnetsdk)
  install(TARGETS qvnetsdk EXPORT qvnetsdk)
  if(QVNET_PLAYER)
    install(TARGETS qvplaysdk DESTINATION ${CMAKE_INSTALL_LIBDIR})
  endif()
  install(DIRECTORY ${PROJECT_SOURCE_DIR}/include/qvnet DESTINATION ${CMAKE_INSTALL_INCLUDEDIR})
  install(EXPORT qvnetsdk NAMESPACE qvnetsdk:: FILE qvnetsdk-config.cmake DESTINATION ${package})
  write_basic_package_version_file(${PROJECT_BINARY_DIR}/qvnetsdk-config-version.cmake COMPATIBILITY SameMajorVersion)
  install(FILES ${PROJECT_BINARY_DIR}/qvnetsdk-config-version.cmake DESTINATION ${package})
  set(here ${CMAKE_INSTALL_FULL_LIBDIR}/pkgconfig)
  cmake_path(RELATIVE_PATH CMAKE_INSTALL_PREFIX BASE_DIRECTORY ${here} OUTPUT_VARIABLE prefix)
  cmake_path(RELATIVE_PATH CMAKE_INSTALL_FULL_INCLUDEDIR BASE_DIRECTORY ${here} OUTPUT_VARIABLE includedir)
  configure_file(${PROJECT_SOURCE_DIR}/cmake/qvnetsdk.pc.in ${PROJECT_BINARY_DIR}/qvnetsdk.pc @ONLY)
  install(FILES ${PROJECT_BINARY_DIR}/qvnetsdk.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)
endfunction()

# The simulated device of tests/simulator/.
function(qvnet_test_device)
  pkg_check_modules(XCB REQUIRED IMPORTED_TARGET xcb)
  file(GLOB sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/simulator/*.cpp)
  add_library(qvnet_test_device STATIC ${sources})
  qvnet_precompile(qvnet_test_device qvnet_test_device)
  target_include_directories(qvnet_test_device PUBLIC ${PROJECT_SOURCE_DIR}/tests)
  target_link_libraries(qvnet_test_device PUBLIC qvnet_runtime PRIVATE PkgConfig::XCB)

  # A plugin for ALSA, which loads it from beside the tests.
  pkg_check_modules(ALSA REQUIRED IMPORTED_TARGET alsa)
  add_library(qvnet_test_loudspeaker MODULE ${PROJECT_SOURCE_DIR}/tests/simulator/sound_card/real_time.cpp)
  set_target_properties(qvnet_test_loudspeaker PROPERTIES CXX_VISIBILITY_PRESET default)
  target_link_libraries(qvnet_test_loudspeaker PRIVATE PkgConfig::ALSA)
  add_dependencies(qvnet_test_device qvnet_test_loudspeaker)
endfunction()

# tests/<folder>/*.cpp become <folder>_tests. The folders from device/ upwards can use the simulated device.
function(qvnet_tests)
  include(GoogleTest)
  qvnet_test_device()
  list(FIND QVNET_LAYERS device first)
  list(SUBLIST QVNET_LAYERS ${first} -1 device_users)
  foreach(name ${QVNET_LAYERS})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/${name}/*.cpp)
    list(JOIN QVNET_VISIBLE_${name} "," visible)
    list(APPEND layers ${visible})
    if(sources)
      add_executable(${name}_tests ${sources})
      qvnet_precompile(${name}_tests platform_tests <gtest/gtest.h> <gmock/gmock.h>)
      target_include_directories(${name}_tests PRIVATE ${PROJECT_SOURCE_DIR}/tests)
      target_compile_options(${name}_tests PRIVATE -O0)  # optimising a sanitized test takes longer than running it
      target_link_libraries(${name}_tests PRIVATE qvnet_${name} GTest::gtest GTest::gmock GTest::gtest_main)
      if(name IN_LIST device_users)
        target_link_libraries(${name}_tests PRIVATE qvnet_test_device)
        add_dependencies(${name}_tests qvplaysdk)
      endif()
      gtest_discover_tests(${name}_tests DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60 PROPERTIES TIMEOUT 240)
    endif()
  endforeach()
  add_test(NAME layers COMMAND ${PROJECT_SOURCE_DIR}/tests/layers ${PROJECT_SOURCE_DIR}/src ${layers})
  # They hold the finished library against the list of its functions.
  set(list ${PROJECT_SOURCE_DIR}/tests/api/exports.tsv)
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${list})
  file(STRINGS ${list} functions REGEX "^QVNET_")
  list(TRANSFORM functions REPLACE "\t.*" ")\n")
  list(TRANSFORM functions PREPEND "EXPORTED(")
  list(JOIN functions "" functions)
  file(CONFIGURE OUTPUT generated/exported.inc CONTENT "${functions}")
  target_include_directories(api_tests PRIVATE ${PROJECT_BINARY_DIR}/generated)
  add_dependencies(api_tests qvnetsdk)
  target_compile_definitions(api_tests PRIVATE
    QVNET_LIBRARY="$<TARGET_FILE:qvnetsdk>" QVNET_EXPORTS="${list}" QVNET_HEADERS="${PROJECT_SOURCE_DIR}/include/qvnet")
endfunction()

# bench/<name>.cpp becomes bench_<name>, examples/<name>.c becomes <name>.
function(qvnet_programs)
  file(GLOB benches CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/bench/*.cpp)
  foreach(bench ${benches})
    get_filename_component(name ${bench} NAME_WE)
    add_executable(bench_${name} ${bench})
    target_include_directories(bench_${name} PRIVATE ${PROJECT_SOURCE_DIR}/tests)
    target_link_libraries(bench_${name} PRIVATE qvnet_api qvnet_test_device)
    add_dependencies(bench_${name} qvplaysdk)
  endforeach()

  add_executable(device_simulator ${PROJECT_SOURCE_DIR}/examples/device_simulator.cpp)
  target_link_libraries(device_simulator PRIVATE qvnet_test_device)
  add_custom_target(examples DEPENDS device_simulator)
  file(GLOB examples CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/examples/*.c)
  foreach(example ${examples})
    get_filename_component(name ${example} NAME_WE)
    add_executable(${name} ${example})
    set_target_properties(${name} PROPERTIES C_STANDARD 11)
    target_compile_options(${name} PRIVATE -Wno-unused-parameter)  # callbacks show all that they get
    target_link_libraries(${name} PRIVATE qvnetsdk)
    add_dependencies(examples ${name})
  endforeach()
  target_link_libraries(live_window PRIVATE PkgConfig::XCB)
endfunction()
