// A type takes over what the regeneration of its family has made for it. The order of the steps counts: tags, outline
// and reference faces are made first, and all later ones look things up in them.
#pragma once

#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Pictal/GFilterTable.h"
#include "Regeneration/FamSymGeomHistory.h"

class FamSymParExecDataImpl;
class FamSymParExecResultImpl;
class FamSymRegenArgsHiData;
class FamSymStretchDescriptor;
class Family;
class FamilySymbol;

class FamSymFinish {
public:
    FamSymFinish(FamilySymbol& type, Family& family, GeomGenerator& generator, const FamSymParExecDataImpl& request,
                 FamSymParExecResultImpl& result);
    ~FamSymFinish();
    void run();

private:
    // ---- Values, notes and bounds (FamilySymbol_RegenFinish.cpp) -------------------------------------------------
    bool lacksProfile();
    void reserveReferenceFaces();
    void takeMemberHistory();
    void takeParams();
    void takeMoveRestrictions();
    void showVoidsIfNothingElse();
    void findEnvelopeVisibility();
    void takeOutline();
    void centreIcons();
    void takeNotes();
    void warnOfProfiles();
    void findOrigin();
    void moveProfileToOrigin();
    void findRotationCentre();
    void takeHostFace();
    void reportUnbent();

    // ---- Graphics (FamSymFinish_Graphics.cpp) --------------------------------------------------------------------
    void correctTags();
    void alignStretchCurves();
    void takeCurves();
    void readDrawOrder();
    void addSolids();
    FamSymPlacing getPlacing() const;
    void addNestedInstances();
    void mergeMaterials(const kvo::Map<int, ElementId>& materials);
    void addCurves();
    void takePretagged();
    void takeOtherData();
    void addOrderedMembers();
    void separateLineStyle();
    void finishGraphics();

    // ---- References (FamSymFinish_References.cpp) ----------------------------------------------------------------
    void addReferenceFaces();
    void addReferenceFace(int plane, int outline);
    void takeHandles();
    void addReferenceEnvelopes();

    // ---- Cuts (FamSymFinish_Cuts.cpp) ----------------------------------------------------------------------------
    void blockOpenings();
    void blockOpening(int index, int side);
    bool takeComplexCuts();  // false when solids cannot be united: the type has failed
    bool addComplexCut(Owner<Geometry> cut, int refIdx);
    void takeDummyHosts();
    void addDummyHost(int index, int place);
    void takeOpenings();
    void registerAddedTypes();

    // ---- Stretching (FamSymFinish_Stretching.cpp) ----------------------------------------------------------------
    void judgeStretching();
    bool isLikePrototype(const FamSymStretchDescriptor& own) const;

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
    ElementId m_lineStyleId;  // of graphics that instances draw in a style of their own
    Owner<GGroup> m_lineStyleGroup;
    kvo::Map<int, bool> m_drawOrder;  // members with a place of their own, and whether that is behind the model
    OrderedMembers m_ordered;
    GFilterTable m_filters;
    Arr<std::pair<int, GeomRef>> m_handleRefs;  // what handles of reference planes will name
};
