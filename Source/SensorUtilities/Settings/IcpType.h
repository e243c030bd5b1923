#pragma once

#include <cstdint>
#include <string_view>

// How a torso fit may move the model, and the names of the kinds in a settings file.
enum class IcpType : int32_t { FullTransformation, FullRotation, BendOnly, TwistOnly, FreeTwist, FreeBend };

inline constexpr std::string_view IcpTypeNames[] = {"FULL_TRANSFORMATION", "FULL_ROTATION", "BEND_ONLY",
                                                    "TWIST_ONLY",          "FREE_TWIST",    "FREE_BEND"};
