// A type takes over what the regeneration of its family has made for it. The order of the steps counts: tags, outline and
// reference faces are made first, and all later ones look things up in them.
#pragma once

#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Pictal/GFilterTable.h"
#include "Regeneration/FamSymGeomHistory.h"

class FamSymParExecDataImpl;
class FamSymParExecResultImpl;
class FamSymRegenArgsHiData;
class Family;
class FamilySymbol;

class FamSymFinish {
public:
    FamSymFinish(FamilySymbol& type, Family& family, GeomGenerator& generator, const FamSymParExecDataImpl& request,
                 FamSymParExecResultImpl& result);
    ~FamSymFinish();
    void run();

private:
    // ---- Values and bounds (FamilySymbol_RegenFinish.cpp) --------------------------------------------------------
    bool lacksProfile();
    void reserveReferenceFaces();
    void takeMemberHistory();
    void takeParams();
    void takeMoveRestrictions();
    void showVoidsIfNothingElse();
    void findEnvelopeVisibility();
    void takeOutline();
    void takeNotes();
    void findOrigin();
    void moveProfileToOrigin();
    void findRotationCentre();

    // ---- Graphics (FamSymFinish_Graphics.cpp) --------------------------------------------------------------------
    void correctTags();
    void takeCurves();
    void readDrawOrder();
    void addSolids();
    FamSymPlacing getPlacing() const;
    void addNestedInstances();
    void mergeMaterials(const kvo::Map<int, ElementId>& materials);
    void addCurves();
    void addOrderedMembers();
    void finishGraphics();

    // ---- References (FamSymFinish_References.cpp) ----------------------------------------------------------------
    void addReferenceFaces();
    void addReferenceFace(int plane, int outline);
    void takeHandles();
    void addReferenceEnvelopes();

    FamilySymbol& m_type;
    Family& m_family;
    GeomGenerator& m_generator;
    const FamSymParExecDataImpl& m_request;
    FamSymParExecResultImpl& m_result;
    FamSymRegenArgsHiData& m_args;

    XYZ m_bentOrigin;
    Outline m_openingOutline;
    FamElemVisibility m_envelopeVisibility;  // of the faces that stand for reference planes
    kvo::Map<int, int> m_tags;               // from those of the run to those of the type
    kvo::Map<int, GNode*> m_nodes;           // by the latter
    GRep* m_grep = nullptr;
    kvo::Map<int, bool> m_drawOrder;  // members with a place of their own, and whether that is behind the model
    OrderedMembers m_ordered;
    GFilterTable m_filters;
    Arr<std::pair<int, GeomRef>> m_handleRefs;  // what handles of reference planes will name
};
