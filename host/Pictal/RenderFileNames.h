// Names of the files that describe plants and figures to the renderer. A renderer can provide a conversion of names
// from older releases.
#pragma once

#include "Ostrel/AString.h"

#include <functional>

struct RenderFileNames {
    // Empty if there is nothing to convert, which is always the case without a renderer.
    static AString convert(const AString& oldName) { return s_conversion ? s_conversion(oldName) : AString(); }
    static inline std::function<AString(const AString&)> s_conversion;
};
