// Enumerations for family types.
#pragma once

struct FaceBasedHostNormal {
    enum Enum : int {
        Default = 0,          // work-plane normal and reference direction
        Normal = 1,           // same as Default, but not zero
        Reversed = 2,         // negated work-plane normal
        InPlane = 3,          // Z is in the work plane; X is negated unless flipped
        InPlaneReversed = 4,  // same as InPlane, but X is negated if flipped
    };
};

struct StretchVerdict {
    enum Enum : int {
        NotStretchable = 0,
        Stretchable = 1,
        Undecided = 2,
    };
};
