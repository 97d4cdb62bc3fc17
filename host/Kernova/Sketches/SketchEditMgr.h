// The application's sketch editing mode. Programs edit sketches in transactions, so the mode doesn't exist here.
#pragma once

class ADocument;

class SketchEditMgr {
public:
    bool inSketchMode() const { return false; }
};

inline SketchEditMgr sketchEditMgr(const ADocument*) { return SketchEditMgr(); }
