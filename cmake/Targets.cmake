# Libraries, modules and their tests, made from the files of a folder: a new file needs no entry anywhere.
#
#   Thing.cpp         part of the library
#   ThingTest.cpp     part of the library's test program
#   ThingMain.cpp     a program, for which the folder's own list makes a target
#   Module.cpp        the exports of a framework module, likewise
#   ThingKernels.cpp  image kernels, built twice (see SensorUtilities/Maps/KernelPath.h)

# ulv_library(NAME [SUBFOLDERS folder...] [LINK target...]): the static library of the current folder
# and its test program NAMETest, whose tests may use synthetic scenes.
function(ulv_library name)
  cmake_parse_arguments(ARG "" "" "SUBFOLDERS;LINK" ${ARGN})
  set(patterns *.cpp *.h)
  foreach(folder ${ARG_SUBFOLDERS})
    list(APPEND patterns ${folder}/*.cpp ${folder}/*.h)
  endforeach()
  file(GLOB sources CONFIGURE_DEPENDS ${patterns})
  set(tests ${sources})
  set(kernels ${sources})
  list(FILTER tests INCLUDE REGEX "Test\\.cpp$")
  list(FILTER kernels INCLUDE REGEX "Kernels\\.cpp$")
  list(FILTER sources EXCLUDE REGEX "(Test|Kernels|Main|Module)\\.cpp$")

  add_library(${name} STATIC ${sources})
  target_link_libraries(${name} PUBLIC PkgConfig::OpenNI ${ARG_LINK})
  if(kernels)
    _ulv_add_kernels(${name} ${kernels})
  endif()
  if(tests)
    ulv_test(${name}Test SOURCES ${tests} LINK ${name} SyntheticScene)
  endif()
endfunction()

function(_ulv_add_kernels name)
  foreach(path Vector Scalar)
    set(objects ${name}${path}Kernels)
    add_library(${objects} OBJECT ${ARGN})
    target_link_libraries(${objects} PRIVATE PkgConfig::OpenNI)
    target_compile_definitions(${objects} PRIVATE KERNEL_PATH=${path}Path)
    target_sources(${name} PRIVATE $<TARGET_OBJECTS:${objects}>)
  endforeach()
  target_compile_options(${name}VectorKernels PRIVATE $<$<NOT:$<CONFIG:Debug>>:-O3>)
  target_compile_options(${name}ScalarKernels PRIVATE -fno-tree-vectorize)
  if(CMAKE_SYSTEM_PROCESSOR STREQUAL "x86_64" AND NOT ULV_SANITIZE)
    # The clones are chosen when the library is loaded, which is too early for instrumented code.
    target_compile_definitions(${name}VectorKernels PRIVATE
      "KERNEL=__attribute__((target_clones(\"avx2\",\"default\")))")
  endif()
endfunction()

# ulv_test(NAME SOURCES file... [LINK target...]): a GoogleTest program whose tests see the modules of this build.
function(ulv_test name)
  cmake_parse_arguments(ARG "" "" "SOURCES;LINK" ${ARGN})
  add_executable(${name} ${ARG_SOURCES})
  target_link_libraries(${name} PRIVATE ${ARG_LINK} PkgConfig::OpenNI GTest::gmock GTest::gtest_main)
  set(seconds 300)
  if(ULV_SANITIZE)
    set(seconds 1800)  # each query of the learned search's library takes megabytes, which is slow under the sanitizers
  endif()
  gtest_discover_tests(${name} NO_PRETTY_VALUES DISCOVERY_MODE PRE_TEST
    PROPERTIES ENVIRONMENT "OPEN_NI_INSTALL_PATH=${ULV_REGISTRY}" TIMEOUT ${seconds})
endfunction()
