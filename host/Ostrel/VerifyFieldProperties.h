// After loading a module, checks that its field tables are valid and that source files which store objects by value
// were compiled with the current class definitions. A module that fails doesn't start.
#pragma once

#include <cstddef>

class ARuntimeClass;

namespace VerifyFieldProperties {
// Whether the class has the size and alignment with which the calling source was compiled.
bool verify(const ARuntimeClass* itsClass, std::size_t size, std::size_t alignment);
}  // namespace VerifyFieldProperties
