// Stores the results of a family's regeneration in the type. The order of the steps matters: tags, outline and
// reference faces come first, because all later steps use them.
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
    bool takeComplexCuts();  // false if solids can't be united; the type then fails
    bool addComplexCut(Owner<Geometry> cut, int refIdx);
    void takeDummyHosts();
    void addDummyHost(int index, int place);
    void takeOpenings();
    void registerAddedTypes();

    // ---- Stretching (FamSymFinish_Stretching.cpp) ----------------------------------------------------------------
    void determineStretching();
    bool isLikePrototype(const FamSymStretchDescriptor& own) const;

    FamilySymbol& m_type;
    Family& m_family;
    GeomGenerator& m_generator;
    const FamSymParExecDataImpl& m_request;
    FamSymParExecResultImpl& m_result;
    FamSymRegenArgsHiData& m_args;

    XYZ m_bentOrigin;
    Outline m_openingOutline;
    FamElemVisibility m_envelopeVisibility;  // of the faces that represent reference planes
    kvo::Map<int, int> m_tags;               // tags of the run to those of the type
    kvo::Map<int, GNode*> m_nodes;           // by tag of the type
    GRep* m_grep = nullptr;
    ElementId m_lineStyleId;  // for graphics whose style is set by the instance
    Owner<GGroup> m_lineStyleGroup;
    kvo::Map<int, bool> m_drawOrder;  // members with a place in the draw order; true if behind the model
    OrderedMembers m_ordered;
    GFilterTable m_filters;
    Arr<std::pair<int, GeomRef>> m_handleRefs;  // references for handles on reference planes
};
