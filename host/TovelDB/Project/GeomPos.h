// Switches for features of framing placement. All are on, except in tests.
#pragma once

struct GeomPos {
    bool geomJustification = true;  // location lines have justification and offsets
    bool geomJustificationForBrace = true;
    bool parameterizedJoinCutback = true;  // the gap at joins is a parameter
    bool parameterizedJoinCutbackForBrace = true;

    static GeomPos& switches();
    static bool isGeomJustificationEnabled() { return switches().geomJustification; }
    static bool isGeomJustificationEnabledForBrace() { return switches().geomJustificationForBrace; }
    static bool isParameterizedJoinCutbackEnabled() { return switches().parameterizedJoinCutback; }
    static bool isParameterizedJoinCutbackEnabledForBrace() { return switches().parameterizedJoinCutbackForBrace; }
};

// If off, joined concrete members keep their separate solids.
bool concreteJoinCleanupOff();
void setConcreteJoinCleanupOff(bool off);
