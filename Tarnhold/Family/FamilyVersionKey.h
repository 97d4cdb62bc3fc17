// Load versions at which a rule changed: families loaded before that keep the older rule.
#pragma once

struct FamilyVersionKey {
    enum Enum : int {
        BoxFromReferences = 623,       // Empty sides of the second bounding box of a type come from the third
        MirrorNestedInstances = 714,   // Nested instances are mirrored with the type
        ArcWallOrigin = 836,           // Inserts in curved walls are positioned by the newer rule
        KeepProfileOrigin = 979,       // A profile keeps its origin when its loops are moved there
        OrderHostCuts = 1053,          // Inserts are regenerated after the cuts in their hosts
        MirrorOwnGraphics = 1061,      // Mirroring a type doesn't change the inside of nested instances
        PlainNestedIndex = 1070,       // Nested graphics don't contain an encoded element index
        LevelsAsPlanes = 1073,         // Levels are solved like reference planes
        OldDrawOrder = 1120,           // Annotation families have a single draw order
        TransformPretagging = 1197,    // Annotation symbols are mirrored with the type, not only their positions
        UseAllPlanes = 1211,           // Planes that are not references count for the extents
        MirrorTexts = 1274,            // Texts are mirrored, and texts of nested instances are displayed
        RegenFlag1324 = 1324,          // Only passed to the regeneration of types
        MirrorNestedFilters = 1354,    // Nested filters are mirrored, too
        DrawOrderByView = 1402,        // Annotation families have a draw order per view
        CopyFlag1410 = 1410,           // First option for copying nested graphics
        ArrayMemberHistory = 1881,     // Members of arrays keep their geometry ids
        RegenFlag2060 = 2060,          // Only passed to the regeneration of types
        SubInstanceCurves = 2078,      // Sub-instances keep their driving curve
        OpeningFacesAsCopies = 2082,   // Faces that close openings have history kind 5 instead of 8
        MirrorPolylines = 2126,        // Polylines are mirrored
        MirrorMeshes = 2142,           // Meshes and imposters are mirrored
        NestedSharedInstances = 2150,  // Shared instances in non-shared instances become sub-instances
        CopyFlag2247 = 2247,           // Second option for copying nested graphics
        NestedComplexCuts = 2316,      // Cuts by solids of nested instances are included
        MirrorPoints = 2491,           // Points are mirrored
        WorkPlaneOrigin =
            2520,  // For the first load: work-plane-based types have their origin in the centre of their bounding box
        CutUnionOption = 2642,   // An option for cutting with combined solids
        OutlineOfNested = 2657,  // Nested instances with their own geometry count for the outline
        FirstLoad = 2659,        // Stored as the version of the first load
        Current = 2660,          // Stored as the version of every load
    };
};
