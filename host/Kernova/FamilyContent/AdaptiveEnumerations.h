// Kinds and settings of the points that place adaptive components.
#pragma once

struct AdaptiveElementType {
    enum Enum : int {
        Point = 1,  // adaptive point
        Curve = 2,  // adaptive curve
    };
};

// The part of the instance's coordinate system to which a point is constrained.
struct AdaptivePointConstraintType {
    enum Enum : int {
        None = 0,     // no constraint
        PlaneXY = 1,  // the point stays in a plane
        PlaneYZ = 2,
        PlaneZX = 3,
        AxisX = 4,  // the point stays on an axis
        AxisY = 5,
        AxisZ = 6,
    };
};

struct AdaptivePointOrientationType {
    enum Enum : int {
        PointFrame = 2,          // the point's own frame in instance coordinates
        PointFrameUpward = 3,    // like 2, but a placement point's Z axis is reversed if it points down
        VerticalInProject = 6,   // frame turned upright in the project, then converted to instance coordinates
        ProjectAxes = 7,         // project axes at the point's origin, converted to instance coordinates
        VerticalInInstance = 8,  // frame turned upright in instance coordinates
        InstanceAxes = 9,        // the instance's own axes at the point
    };
};

struct AdaptivePointType {
    enum Enum : int {
        ReferencePoint = 0,    // plain reference point, not adaptive
        PlacementPoint = 1,    // adaptive point used for placement
        ShapeHandlePoint = 2,  // adaptive point that is only a shape handle
    };
};
