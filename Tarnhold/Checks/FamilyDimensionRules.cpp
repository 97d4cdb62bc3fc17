/*
 * Runs two checks over the dimensions that FamilyDimensionData lists for a family document. The
 * first collects dimensions that nothing drives or fixes. The second takes the labelled or locked
 * ones, sorts what each end refers to into a RefKind, and looks the combined kinds up in a table
 * of reliable pairs. Both gather ids in a set, post a single warning with the count and the
 * elements, and return false; an empty set returns true.
 */
#include "Checks/FamilyDimensionRules.h"

#include "Annora/FilledRegion.h"
#include "Chiselo/DLLAccess_Chiselo.h"
#include "Family/Family.h"
#include "Formex/GeometryEnumerations.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Forms/BlendElem.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Module/ModuleStatics.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "Wallix/HostObj.h"

#include <algorithm>

A_SINGLETON(FamilyDimensionLockRule, s_moduleStatics)
A_SINGLETON(FamilyDimensionReferencesRule, s_moduleStatics)

// ---- Locks ---------------------------------------------------------------------------------------------------------

AString FamilyDimensionLockRule::getName() const {
    return AString::loadStr({"String_Family_DimensionLockRuleName", 6360});
}
AString FamilyDimensionLockRule::getDescription() const {
    return AString::loadStr({"String_Family_DimensionLockRuleDescription", 6361});
}

bool FamilyDimensionLockRule::execute() {
    ADocument* doc = getADocument();
    // Without a document the rule counts as failed, but no warning is set.
    if (!doc)
        return false;
    const FamilyDimensionData& data = *getOrAddFamilyDimensionData(doc);
    kvo::Set<ElementId> free;
    for (int i = 0; i < data.getDimensionNum(); ++i) {
        const Dimension* dimension = data.getDimension(i);
        if (!dimension)
            continue;
        ElementEvaluator evaluator(dimension);
        // Six exemptions are tested, and one is enough to leave a dimension out. For a dimension
        // with several segments, isDimensionLock is already true when a single segment is locked.
        if (!dimension->isWeak() && !dimension->isLabeled(evaluator) && !dimension->isConstraintElem() &&
            !dimension->displayEq() && !dimension->isRefDim() && !data.isDimensionLock(i))
            free.insert(dimension->getId());
    }
    if (free.empty())
        return true;
    setWarningInfo(AString::formatRes({"String_Family_DimLockMsg", 6354}, AString::fromInt(free.size())), free);
    return false;
}

// ---- References ----------------------------------------------------------------------------------------------------

namespace {

// What a dimension refers to. The combination of both kinds decides whether it is reliable.
struct RefKind {
    // Each kind is a separate bit, so a | b names an unordered pair: Host with Plane gives 1 | 2 =
    // 3 whichever comes first. Two references of the same kind give just that bit. A new kind
    // needs the next free power of two, or its pairs would be confused with others.
    enum Enum : int {
        None = 0,
        Host = 1,
        Plane = 2,
        ReferenceLine = 4,
        EndFace = 8,  // of an extrusion or a blend
        FreeLine = 16,
        SketchLine = 32,
        Component = 64,
        Level = 128,
        Shape = 256,  // filled regions and freely edited shapes
    };
};

// Reliable pairs for distances. A single kind stands for two references of that kind: Plane
// accepts plane to plane, whereas Host alone is absent, so host to host is reported. Entries must
// differ from each other only as sets of bits; their order doesn't matter.
constexpr int kLinear[] = {
    RefKind::Plane,
    RefKind::Host | RefKind::Plane,
    RefKind::ReferenceLine,
    RefKind::Host | RefKind::ReferenceLine,
    RefKind::Plane | RefKind::ReferenceLine,
    RefKind::Host | RefKind::EndFace,
    RefKind::Plane | RefKind::EndFace,
    RefKind::ReferenceLine | RefKind::EndFace,
    RefKind::Host | RefKind::FreeLine,
    RefKind::Plane | RefKind::FreeLine,
    RefKind::ReferenceLine | RefKind::FreeLine,
    RefKind::SketchLine,
    RefKind::Host | RefKind::Component,
    RefKind::Plane | RefKind::Component,
    RefKind::ReferenceLine | RefKind::Component,
    RefKind::Plane | RefKind::Level,
    RefKind::ReferenceLine | RefKind::Level,
    RefKind::EndFace | RefKind::Level,
    RefKind::FreeLine | RefKind::Level,
    RefKind::Component | RefKind::Level,
    RefKind::Host | RefKind::Shape,
    RefKind::Plane | RefKind::Shape,
    RefKind::ReferenceLine | RefKind::Shape,
    RefKind::Level | RefKind::Shape,
};
// Reliable pairs for angles. Unlike the linear table it accepts a sketch line with a host, plane,
// reference line or level, and has no entry with an end face, free line, component or shape.
constexpr int kAngular[] = {
    RefKind::Plane,
    RefKind::ReferenceLine,
    RefKind::Host | RefKind::ReferenceLine,
    RefKind::Plane | RefKind::ReferenceLine,
    RefKind::Host | RefKind::SketchLine,
    RefKind::Plane | RefKind::SketchLine,
    RefKind::ReferenceLine | RefKind::SketchLine,
    RefKind::Plane | RefKind::Level,
    RefKind::ReferenceLine | RefKind::Level,
    RefKind::SketchLine | RefKind::Level,
};

int getKindOfLine(const CurveElem& line) {
    // Tested before the sketch, so a reference line keeps its kind even if it belongs to one.
    if (line.isReferenceLine())
        return RefKind::ReferenceLine;
    const Sketch* sketch = line.getSketchAny();
    return sketch && sketch->isUsed() ? RefKind::SketchLine : RefKind::FreeLine;
}

int classifyDimensionReference(const ADocument* doc, const GeomRef* ref) {
    // A missing document, reference or element ends as None, which holds() treats as unreliable.
    const Element* element = doc && ref ? doc->getElement(ref->getElementId()) : nullptr;
    if (!element)
        return RefKind::None;
    if (asKindOf<const HostObj>(element))
        return RefKind::Host;
    if (asKindOf<const Level>(element))
        return RefKind::Level;
    if (asKindOf<const RefPlaneBase>(element))
        return RefKind::Plane;
    if (asKindOf<const FamilyInstance>(element))
        return RefKind::Component;
    if (asKindOf<const ExtrusionElem>(element) || asKindOf<const BlendElem>(element)) {
        const auto* form = asKindOf<const GenSweep>(element);
        // Only the two end faces count. A side face of an extrusion gives None, and so its
        // dimension is reported.
        const int tag = ref->getGeomTag();
        return form && (tag == form->getEndFaceId(0) || tag == form->getEndFaceId(1)) ? RefKind::EndFace
                                                                                      : RefKind::None;
    }
    if (asKindOf<const FilledRegion>(element))
        return RefKind::Shape;
    if (const auto* line = asKindOf<const CurveElem>(element))
        return getKindOfLine(*line);
    // Asked last, after the classes known here have been ruled out.
    return DLLAccess_Chiselo::getInstance().acceptsElement(element) ? RefKind::Shape : RefKind::None;
}

// The chord of an arc is reliable whatever the arc is attached to.
bool isBetweenEndsOfArc(const ADocument* doc, const GeomRef& a, const GeomRef& b) {
    // Sub-tags 0 and 1 stand for the two ends here; min and max accept them in either order. The
    // pair (1, 0) passes, while (0, 0) fails because its maximum is 0.
    const auto* line = doc->getElementAs<CurveElem>(a.getElementId());
    return line && a.getElementId() == b.getElementId() && !line->isReferenceLine() && line->getCurve() &&
           line->getCurve()->curveType() == CurveType::Arc && std::min(a.getSubTag(), b.getSubTag()) == 0 &&
           std::max(a.getSubTag(), b.getSubTag()) == 1;
}

// Angles and distances within a sketch are solved by the sketch itself.
bool isToBeChecked(const Dimension& dimension, bool isLocked, bool isOutline) {
    ElementEvaluator evaluator(&dimension);
    const Sketch* sketch = dimension.getSketchAny();
    // An angle is checked only if labelled, so a lock alone isn't enough, and a sketch exempts it
    // only while in use. A distance is checked if labelled or locked, but belonging to any sketch
    // exempts it.
    if (asKindOf<const AngularDim>(&dimension))
        return !(sketch && sketch->isUsed()) && !isOutline && dimension.isLabeled(evaluator);
    return asKindOf<const LinearConstraint>(&dimension) && !sketch && (isLocked || dimension.isLabeled(evaluator));
}

bool holds(const ADocument* doc, const Dimension& dimension, const Arr<const GeomRef*>& refs) {
    // A dimension along three references has two segments and fails here, as does one without
    // readable references.
    if (refs.size() != 2)
        return false;
    if (isBetweenEndsOfArc(doc, *refs[0], *refs[1]))
        return true;
    // Kept in variables because a sketch line may be reclassified below. For a distance from a
    // plane to a line's end, 2 | 32 = 34 isn't in kLinear, but as a free line it becomes 2 | 16 =
    // 18, which is. Two sketch lines stay as they are and match the SketchLine entry.
    int a = classifyDimensionReference(doc, refs[0]), b = classifyDimensionReference(doc, refs[1]);
    if (a == RefKind::None || b == RefKind::None)
        return false;
    // Anything outside a sketch holds the ends of its lines as reliably as free lines.
    if (a != b)
        for (const auto& [kind, ref] : {std::pair(&a, refs[0]), {&b, refs[1]}})
            if (*kind == RefKind::SketchLine && ref->getSubTag() >= 0)
                *kind = RefKind::FreeLine;
    // The count becomes a bool: 0 means that the pair is not in the table.
    return asKindOf<const AngularDim>(&dimension) ? std::count(std::begin(kAngular), std::end(kAngular), a | b)
                                                  : std::count(std::begin(kLinear), std::end(kLinear), a | b);
}

}  // namespace

AString FamilyDimensionReferencesRule::getName() const {
    return AString::loadStr({"String_Family_DimensionReferencesRuleName", 6362});
}
AString FamilyDimensionReferencesRule::getDescription() const {
    return AString::loadStr({"String_Family_DimensionReferencesRuleDescription", 6363});
}

bool FamilyDimensionReferencesRule::execute() {
    ADocument* doc = getADocument();
    const Family* family = getFamily();
    if (!doc || !family)
        return false;
    const FamilyDimensionData& data = *getOrAddFamilyDimensionData(doc);
    kvo::Set<ElementId> found;
    for (int i = 0; i < data.getDimensionNum(); ++i) {
        const Dimension* dimension = data.getDimension(i);
        if (!dimension ||
            !isToBeChecked(*dimension, data.isDimensionLock(i), family->isProfile() || family->isRebarShape()))
            continue;
        // Created anew for each dimension, since getGeomRefs appends and holds() expects exactly
        // two entries.
        Arr<const GeomRef*> refs;
        if (data.getGeomRefs(i, &refs) != Err_Success || !holds(doc, *dimension, refs))
            found.insert(dimension->getId());
    }
    if (found.empty())
        return true;
    setWarningInfo(AString::formatRes({"String_Family_DimReferencesMsg", 6353}, AString::fromInt(found.size())), found);
    return false;
}
