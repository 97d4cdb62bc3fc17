// If the last change to a family created the same version that the family claims to have, it was modified after
// loading.
#pragma once

class Family;

bool hasCorruptVersionKey(const Family& family);
