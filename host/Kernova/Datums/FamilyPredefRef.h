// The predefined references, which have the same names in every family.
#pragma once

struct FamilyPredefRef {
    enum RefName : int {
        Left = 0,               // Left; start plane of framing
        CenterLeftRight = 1,    // Centre between left and right
        Right = 2,              // Right; end plane of framing
        Front = 3,              // Front
        CenterFrontBack = 4,    // Centre between front and back
        Back = 5,               // Back
        Bottom = 6,             // Bottom; base of a column
        CenterElevation = 7,    // Centre between bottom and top
        Top = 8,                // Top; top of a column
        NotAReference = 12,     // No reference
        StrongReference = 13,   // Strong reference
        WeakReference = 14,     // Weak reference
        MemberLeft = 32,        // Start plane of the framing member
        MemberRight = 33,       // End plane of the framing member
        StickSymbolLeft = 34,   // Start plane of the stick symbol
        StickSymbolRight = 35,  // End plane of the stick symbol
    };
};
