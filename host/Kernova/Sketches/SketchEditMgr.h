// The mode in which a user draws a sketch. Programs change sketches in a transaction; there is no mode.
#pragma once

class ADocument;

class SketchEditMgr {
public:
    bool inSketchMode() const { return false; }
};

inline SketchEditMgr sketchEditMgr(const ADocument*) { return SketchEditMgr(); }
