// The versions of loads at which a rule changed: families that were loaded before keep the older one.
#pragma once

struct FamilyVersionKey {
    enum Enum : int {
        BoxFromReferences = 623,       // Empty sides of the second type box come from the third
        MirrorNestedInstances = 714,   // Nested instances are mirrored with the type
        ArcWallOrigin = 836,           // Inserts sit in curved walls by the newer rule
        KeepProfileOrigin = 979,       // A profile keeps its origin after its loops were moved to it
        OrderHostCuts = 1053,          // Inserts wait for the cuts in their hosts
        MirrorOwnGraphics = 1061,      // Mirroring a type leaves the inside of nested instances alone
        PlainNestedIndex = 1070,       // Nested graphics carry no coded element index
        LevelsAsPlanes = 1073,         // Levels are solved like reference planes
        OldDrawOrder = 1120,           // Flat families keep one draw order
        TransformPretagging = 1197,    // Symbols on paper are mirrored with the type, not only their places
        UseAllPlanes = 1211,           // Planes that are no references count for the extents
        MirrorTexts = 1274,            // Texts are mirrored, and notes of nested instances shown
        RegenFlag1324 = 1324,          // Handed to the regeneration of types; no other use
        MirrorNestedFilters = 1354,    // Filters below other filters are mirrored too
        DrawOrderByView = 1402,        // Flat families have a draw order for each view
        CopyFlag1410 = 1410,           // First option when nested graphics are copied
        ArrayMemberHistory = 1881,     // Members of arrays keep their geometry ids
        RegenFlag2060 = 2060,          // Handed to the regeneration of types; no other use
        SubInstanceCurves = 2078,      // Sub-instances keep their driving curve
        OpeningFacesAsCopies = 2082,   // Faces that close openings have history kind 5 instead of 8
        MirrorPolylines = 2126,        // Polylines are mirrored
        MirrorMeshes = 2142,           // Meshes and imposters are mirrored
        NestedSharedInstances = 2150,  // Shared instances inside an instance that is not shared become sub-instances
        CopyFlag2247 = 2247,           // Second option when nested graphics are copied
        NestedComplexCuts = 2316,      // Cuts by solids of nested instances count
        MirrorPoints = 2491,           // Points are mirrored
        WorkPlaneOrigin =
            2520,  // Asked of the first load: types on a work plane have their origin in the middle of their box
        CutUnionOption = 2642,   // One option when cutting solids are united
        OutlineOfNested = 2657,  // Nested instances with geometry of their own count for the outline
        FirstLoad = 2659,        // Stored as the version of the first load
        Current = 2660,          // Stored as the version of every load
    };
};
