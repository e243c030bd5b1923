#pragma once

// Which way the torso of the last chosen pose was turned. Its yaw is positive when the chest points towards larger x.
enum class FacingState { Front, TurnedNegative, TurnedPositive, Back };
