// Enumerations for views, phases and what they display.
#pragma once

struct AnnotationSetting {
    enum Enum : int {
        LevelAndTextSetting = 10,  // used for new levels and control texts
        ArrowSize = 12,            // of leader arrowheads
    };
};

struct CategoryType {
    enum Enum : int {
        Model = 1,
        Annotation = 2,
    };
};

struct KeynoteKind {
    enum Enum : int {
        None = 0,   // not a keynote tag
        Kind1 = 1,  // has its own placement command
        Kind2 = 2,  // has its own placement command
    };
};

struct PlanViewCondition {
    enum Enum : int {
        Projection = 3,
        Cut = 4,           // cut, if the instance allows it
        BelowOrAbove = 5,  // projection, but only for some categories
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
        FloorPlan = 101,
        ThreeD = 102,
        Sheet = 103,
        Legend = 104,
        Schedule = 105,
        Drafting = 107,
        CeilingPlan = 111,
        Elevation = 114,
    };
};
