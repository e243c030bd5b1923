#pragma once

#include <XnModuleCppInterface.h>

#include <string>

// What the exported nodes of this module have in common: each is built on one depth node and reads one file.

XnStatus EnumerateOverDepthNodes(xn::ModuleExportedProductionNode& exported, xn::Context& context,
                                 xn::NodeInfoList& trees, xn::EnumerationErrors* errors);

XnStatus GetNeededDepthNode(xn::NodeInfoList* neededTrees, xn::DepthGenerator& depth);

// The path of "Velk.ini" in this folder; a file that is missing is logged under the node's name. Empty without folder.
std::string FindConfigFile(const char* node, const XnChar* configurationDir);
