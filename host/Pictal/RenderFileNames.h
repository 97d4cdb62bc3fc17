// Names of files that describe a plant or figure to the renderer. A renderer that knows those of older releases says
// what they are called today.
#pragma once

#include "Ostrel/AString.h"

#include <functional>

struct RenderFileNames {
    // Empty when there is nothing to convert; without a renderer there never is.
    static AString convert(const AString& oldName) { return s_conversion ? s_conversion(oldName) : AString(); }
    static inline std::function<AString(const AString&)> s_conversion;
};
