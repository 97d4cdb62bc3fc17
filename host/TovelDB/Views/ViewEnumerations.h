// Numbers of views, phases, and what is shown in them.
#pragma once

struct AnnotationSetting {
    enum Enum : int {
        LevelAndTextSetting = 10,  // given to new levels and to control texts
        ArrowSize = 12,            // size of leader arrowheads
    };
};

struct CategoryType {
    enum Enum : int {
        Model = 1,       // model category
        Annotation = 2,  // annotation category
    };
};

struct KeynoteKind {
    enum Enum : int {
        None = 0,   // element is no keynote tag
        Kind1 = 1,  // keynote with a command of its own
        Kind2 = 2,  // keynote with a command of its own
    };
};

struct PlanViewCondition {
    enum Enum : int {
        Projection = 3,    // drawn in projection
        Cut = 4,           // drawn cut where the instance allows it
        BelowOrAbove = 5,  // drawn in projection for some categories only
    };
};

struct ViewDiscipline {
    enum Enum : int {
        Mechanical = 4,
        Electrical = 8,
        Plumbing = 16,
        AllServices = Mechanical | Electrical | Plumbing,
    };
};

struct ViewFamily {
    enum Enum : int {
        FloorPlan = 101,    // floor plan
        ThreeD = 102,       // three-dimensional view
        Sheet = 103,        // sheet
        Legend = 104,       // legend
        Schedule = 105,     // schedule
        Drafting = 107,     // drafting view
        CeilingPlan = 111,  // ceiling plan
        Elevation = 114,    // elevation
    };
};
