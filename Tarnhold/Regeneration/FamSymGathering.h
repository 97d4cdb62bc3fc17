// Collects the contributions of each member of a regenerated family to a type: solids, graphics, cuts and references.
// They are stored in the arguments of the result.
#pragma once

#include "Kernova/FamilyContent/ArrMembHistMaker.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class DrawOrderMgr;
class Element;
class FamSymParExecDataImpl;
class FamSymParExecResultImpl;
class FamSymRegenArgsHiData;
class Family;
class RefPlane;

class FamSymGathering {
public:
    FamSymGathering(Family& family, const FamSymParExecDataImpl& request, FamSymParExecResultImpl& result);
    Err run();

private:
    enum class Answer { Leave, Take, Fail };

    void takeParams();
    void findHostFace();
    void findCutPlanes();
    DrawOrderMgr* findDrawOrder() const;

    Err gather(Element& element);
    bool belongsToType(const Element& element) const;
    bool contributes(const Element& element);
    void extend(const RefPlane& plane);
    void keepInFamily(Element& element) const;
    bool takeLight(const Element& element);
    Answer checkBending(const Element& element);
    void readVisibility(const Element& element);
    Err generate(Element& element);

    Family& m_family;
    ADocument* m_doc;
    const FamSymParExecDataImpl& m_request;
    FamSymParExecResultImpl& m_result;
    FamSymRegenArgsHiData& m_args;
    ArrMembHistMaker m_histories;
    kvo::Set<ElementId> m_dummyIds;
    bool m_isVisibilityKnown = false;  // whether it is known if visibility is in the old format
    Arr<ElementId> m_orderable;        // elements of a flat family
};
