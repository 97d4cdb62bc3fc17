// How the stored graphics of a document may be reached while something works on them: for as long as the object lives,
// on its thread. With it come the ways to an element's solids for those who change them.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Trf.h"

class ADocument;
class Element;
class GBRep;
class GFilterTestData;

class GRepAccessSetter {
public:
    GRepAccessSetter(const ADocument* doc, int access);
    ~GRepAccessSetter();
    GRepAccessSetter(const GRepAccessSetter&) = delete;
    static int getAccess(const ADocument* doc);  // that of the innermost setter; -1 without any

    // The solids that the view shows, in the order of the tree, with the way from their coordinates to the model's.
    static void parseForGeometries(const Element* element, Arr<const GBRep*>* solids, const GFilterTestData* view,
                                   Arr<Trf>* trfs = nullptr, const void* = nullptr, const void* = nullptr,
                                   const void* = nullptr);
    // For changing them: only the element's own, not those that it shares with others of its type.
    static void parseForGeometries(Element* element, Arr<GBRep*>* solids, const GFilterTestData* view,
                                   Arr<Trf>* trfs = nullptr, const void* = nullptr, const void* = nullptr,
                                   const void* = nullptr);
    static void computeAndSetBBox(Element* element);

private:
    const ADocument* m_doc;
    int m_access;
    const GRepAccessSetter* m_outer;
};
