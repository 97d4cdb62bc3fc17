// What stands outside a loaded family and needs something inside it: that keeps the family from being saved or
// separated. A report for developers, which changes nothing.
#pragma once

#include "Ostrel/AString.h"

class ADocument;
class ADumpContext;
class Element;
class Family;

// Into the debug dump. Without an argument these throw.
class FamilyAnalyzer {
public:
    static void analyzeAllLoadedFamilies(const ADocument* aDoc);
    static void analyzeSingleFamily(const Family* family);  // with those within it
    static AString dbgElementAndMembershipInfoStrForVQTS(const Element* element);
    static AString dbgFamilyInfoStrForVQTS(const Family* family);
};

void analyzeAllLoadedFamiliesToContext(const ADocument* doc, ADumpContext& out);
