// The default gap between steel members and what they meet: half an inch, as room for plates and bolts. In feet.
#pragma once

inline constexpr double kSteelGap = 1.0 / 24.0;
