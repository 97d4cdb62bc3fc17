// The half inch that steel keeps from what it meets, unless a value says otherwise: room for plates and bolts. In feet.
#pragma once

inline constexpr double kSteelGap = 1.0 / 24.0;
