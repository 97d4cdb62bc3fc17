// Which ways of placing framing are in use. All are; tests switch them off.
#pragma once

struct GeomPos {
    bool geomJustification = true;  // location lines are justified and offset
    bool geomJustificationForBrace = true;
    bool parameterizedJoinCutback = true;  // how far members stay apart at a join is a parameter
    bool parameterizedJoinCutbackForBrace = true;

    static GeomPos& switches();
    static bool isGeomJustificationEnabled() { return switches().geomJustification; }
    static bool isGeomJustificationEnabledForBrace() { return switches().geomJustificationForBrace; }
    static bool isParameterizedJoinCutbackEnabled() { return switches().parameterizedJoinCutback; }
    static bool isParameterizedJoinCutbackEnabledForBrace() { return switches().parameterizedJoinCutbackForBrace; }
};

// Whether joined concrete members keep their own solids.
bool concreteJoinCleanupOff();
void setConcreteJoinCleanupOff(bool off);
