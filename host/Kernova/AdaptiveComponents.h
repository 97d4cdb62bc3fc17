// Families whose instances are placed by adaptive points. No family has such points yet.
#pragma once

class FamilyBase;

inline bool isOwnerFamilyAdaptiveComponent(const FamilyBase* /*family*/, bool* /*flexible*/, int* /*numPoints*/) {
    return false;
}
inline bool isLoadedFamilyAdaptiveComponent(const FamilyBase* /*family*/, bool* /*flexible*/, int* /*numPoints*/) {
    return false;
}
