# The build's private list of framework modules: OPEN_NI_INSTALL_PATH=build/<preset>/ni makes the framework use it.

set(ULV_REGISTRY ${CMAKE_BINARY_DIR}/ni)
add_custom_target(modules)  # all of them

# ulv_module(NAME SOURCES file... [LINK target...] [CONFIG_DIR folder] [INSTALL]): a module that the framework loads.
function(ulv_module name)
  cmake_parse_arguments(ARG "INSTALL" "CONFIG_DIR" "SOURCES;LINK" ${ARGN})
  add_library(${name} MODULE ${ARG_SOURCES})
  target_link_libraries(${name} PRIVATE ${ARG_LINK} PkgConfig::OpenNI)
  target_link_options(${name} PRIVATE "LINKER:--version-script=${PROJECT_SOURCE_DIR}/cmake/ModuleExports.map")
  set_target_properties(${name} PROPERTIES LINK_DEPENDS ${PROJECT_SOURCE_DIR}/cmake/ModuleExports.map)
  set(attributes "path=\"$<TARGET_FILE:${name}>\"")
  if(ARG_CONFIG_DIR)
    string(APPEND attributes " configDir=\"${ARG_CONFIG_DIR}\"")
  endif()
  add_dependencies(modules ${name})
  set_property(GLOBAL APPEND_STRING PROPERTY ULV_MODULES "  <Module ${attributes}/>\n")
  if(ARG_INSTALL)
    install(TARGETS ${name} LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})
  endif()
endfunction()

# To be called when all modules are known.
function(ulv_write_registry)
  get_property(modules GLOBAL PROPERTY ULV_MODULES)
  foreach(module MockNodes Codecs Recorder)
    find_file(ULV_FRAMEWORK_${module} libnim${module}.so.0 PATHS ${OpenNI_LIBDIR} /usr/lib REQUIRED)
    string(APPEND modules "  <Module path=\"${ULV_FRAMEWORK_${module}}\"/>\n")
  endforeach()
  file(GENERATE OUTPUT ${ULV_REGISTRY}/var/lib/ni/modules.xml CONTENT "<Modules>\n${modules}</Modules>\n")
  file(GENERATE OUTPUT ${ULV_REGISTRY}/var/lib/ni/licenses.xml CONTENT "<Licenses/>\n")
endfunction()
