// Finds elements outside a loaded family that depend on its content; they prevent the family from being saved or
// separated. This is a read-only report for developers.
#pragma once

#include "Ostrel/AString.h"

class ADocument;
class ADumpContext;
class Element;
class Family;

// Writes to the debug dump. Throws if the argument is null.
class FamilyAnalyzer {
public:
    static void analyzeAllLoadedFamilies(const ADocument* aDoc);
    static void analyzeSingleFamily(const Family* family);  // including its nested families
    static AString dbgElementAndMembershipInfoStrForVQTS(const Element* element);
    static AString dbgFamilyInfoStrForVQTS(const Family* family);
};

void analyzeAllLoadedFamiliesToContext(const ADocument* doc, ADumpContext& out);
