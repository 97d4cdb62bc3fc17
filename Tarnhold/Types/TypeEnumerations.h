// Numbers of family types.
#pragma once

struct FaceBasedHostNormal {
    enum Enum : int {
        Default = 0,          // work-plane normal and reference direction
        Normal = 1,           // as 0, but not zero
        Reversed = 2,         // negated work-plane normal
        InPlane = 3,          // Z lies in the work plane; X negated unless flipped
        InPlaneReversed = 4,  // as 3; X negated when flipped
    };
};

struct StretchVerdict {
    enum Enum : int {
        NotStretchable = 0,  // not stretchable
        Stretchable = 1,     // stretchable
        Undecided = 2,       // undecided
    };
};
