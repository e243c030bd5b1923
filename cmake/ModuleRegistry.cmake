# The build's private list of framework modules: OPEN_NI_INSTALL_PATH=build/<preset>/ni makes the framework use it.
# With build/<preset>/ni-learned the same modules have the learned search switched on; that needs the target LearnedData.

set(ULV_REGISTRY ${CMAKE_BINARY_DIR}/ni)
set(ULV_LEARNED_REGISTRY ${CMAKE_BINARY_DIR}/ni-learned)
set(ULV_LEARNED_CONFIG_DIR ${ULV_LEARNED_REGISTRY}/Config)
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
  _ulv_write_module_list(${ULV_REGISTRY} "${modules}")

  set(config ${PROJECT_SOURCE_DIR}/Config)
  string(REPLACE "configDir=\"${config}\"" "configDir=\"${ULV_LEARNED_CONFIG_DIR}\"" modules "${modules}")
  _ulv_write_module_list(${ULV_LEARNED_REGISTRY} "${modules}")
  _ulv_write_learned_config(${config})
endfunction()

function(_ulv_write_module_list registry modules)
  file(GENERATE OUTPUT ${registry}/var/lib/ni/modules.xml CONTENT "<Modules>\n${modules}</Modules>\n")
  file(GENERATE OUTPUT ${registry}/var/lib/ni/licenses.xml CONTENT "<Licenses/>\n")
endfunction()

# A copy of the configuration in which the two keys that name the data files are no comments.
function(_ulv_write_learned_config config)
  set(settings FeatureExtraction.ini)
  file(GLOB names CONFIGURE_DEPENDS RELATIVE ${config} ${config}/*)
  list(REMOVE_ITEM names ${settings})
  foreach(name ${names})
    configure_file(${config}/${name} ${ULV_LEARNED_CONFIG_DIR}/${name} COPYONLY)
  endforeach()
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${config}/${settings})
  file(READ ${config}/${settings} text)
  string(REGEX REPLACE "\n;((Database|Parameter)Filename=)" "\n\\1" text "${text}")
  file(WRITE ${ULV_LEARNED_CONFIG_DIR}/${settings} "${text}")
endfunction()

# ulv_use_learned_data(TARGET): the data files are made before this program, which is told where they and their
# registry are.
function(ulv_use_learned_data target)
  add_dependencies(${target} LearnedData)
  target_compile_definitions(${target} PRIVATE "ULV_LEARNED_CONFIG_DIR=\"${ULV_LEARNED_CONFIG_DIR}\""
                             "ULV_LEARNED_REGISTRY=\"${ULV_LEARNED_REGISTRY}\"")
endfunction()
