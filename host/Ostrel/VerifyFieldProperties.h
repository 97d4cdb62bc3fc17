// Checks after each loading that the field tables are sound, and that the sources which store objects by value were
// compiled with the same classes as those that define them. A module that fails does not start.
#pragma once

#include <cstddef>

class ARuntimeClass;

namespace VerifyFieldProperties {
// Whether the class has the size and alignment that its user sees.
bool verify(const ARuntimeClass* itsClass, std::size_t size, std::size_t alignment);
}  // namespace VerifyFieldProperties
