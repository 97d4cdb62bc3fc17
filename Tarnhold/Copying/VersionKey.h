// A family whose last change made the very version that it claims to be of was changed since it was loaded.
#pragma once

class Family;

bool hasCorruptVersionKey(const Family& family);
