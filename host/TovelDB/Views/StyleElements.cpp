/*
 * Implements the named style elements of a document: renaming them, tracking what they refer to,
 * and choosing the lines of hatches. Members are changed only after preTouch, except in
 * constructors. Categories are reported as deletion parents, whereas materials and patterns are
 * reported as mere references, which updateForDeletion resets once their targets are gone. A new
 * fill pattern takes the first look that no other pattern has, and getLines falls back to a look
 * derived from the element id when no lines are stored.
 */
#include "TovelDB/Views/StyleElements.h"

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Millimetres.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"

#include <algorithm>
#include <numbers>

// A class that adds nothing to its base lists no fields of its own: m_name is listed once, with
// NamedStyleElem, and the derived classes don't repeat it.
A_CLASS_DEF(NamedStyleElem, Element, A_ABSTRACT)
A_FIELDS(NamedStyleElem, 0, A_F(m_name))
A_CLASS_DEF(CategoryElem, NamedStyleElem, A_CREATE)
A_FIELDS(CategoryElem, 0, A_F(m_parentCategoryId))
A_CLASS_DEF(GStyleElem, NamedStyleElem, A_CREATE)
A_FIELDS(GStyleElem, 0, A_F(m_styledCategoryId), A_F(m_styleType), A_F(m_materialId), A_F(m_linePatternId),
         A_F(m_color), A_F(m_lineWeight))
A_CLASS_DEF(AppearanceAssetElem, NamedStyleElem, A_CREATE)
A_FIELDS(AppearanceAssetElem, 0)
A_CLASS_DEF(PropertySetElement, NamedStyleElem, A_CREATE)
A_FIELDS(PropertySetElement, 0)
A_CLASS_DEF(StructuralPropertySetElement, NamedStyleElem, A_CREATE)
A_FIELDS(StructuralPropertySetElement, 0)
A_CLASS_DEF(PenWidthTableElem, UniqueElement, A_CREATE)
A_FIELDS(PenWidthTableElem, 0)
A_CLASS_DEF(MaterialElem, NamedStyleElem, A_CREATE)
A_FIELDS(MaterialElem, 0, A_F(m_color), A_F(m_surfacePatternId), A_F(m_cutPatternId))
A_CLASS_DEF(PatternElem, NamedStyleElem, A_ABSTRACT)
A_FIELDS(PatternElem, 0)
A_CLASS_DEF(LinePatternElement, PatternElem, A_CREATE)
A_FIELDS(LinePatternElement, 0)
A_CLASS_DEF(FillPatternElement, PatternElem, A_CREATE)
A_FIELDS(FillPatternElement, 0, A_F(m_isSolid), A_F(m_isModelPattern), A_F(m_angle), A_F(m_apart), A_F(m_isCrossed))

namespace {

// A negative id means no reference and is left out. The set may be null, so callers can pass on
// whatever sets they were given.
void insertValid(kvo::Set<ElementId>* ids, std::initializer_list<ElementId> candidates) {
    for (ElementId id : candidates)
        if (ids && id.getInt() >= 0)
            ids->insert(id);
}

// Resets references to deleted elements.
template <class T>
void dropDeleted(T* element, const kvo::Closure1<ElementId, bool>& isDeleted,
                 std::initializer_list<ElementId*> members) {
    for (ElementId* member : members) {
        // The sign is tested first, so the closure is asked only about ids that can refer to an
        // element.
        if (member->getInt() < 0 || !isDeleted(*member))
            continue;
        // Reached only when a member is really reset, so an element whose references all survive
        // isn't touched here.
        element->preTouch();
        *member = ElementId();
    }
}

}  // namespace

// The reference returned is to the caller's own string, not to m_name, so it is valid only as long
// as that string is. The pointer must not be null.
const AString& NamedStyleElem::getName(AString* name) const {
    *name = m_name;
    return *name;
}

void NamedStyleElem::setName(const AString& name) {
    // Setting the same name again is no change: neither preTouch nor the notices below run.
    if (m_name == name)
        return;
    preTouch();
    m_name = name;
    // By now m_name already holds the new name, so onSetName can read either its argument or the
    // member.
    onSetName(name);
    markAtomTouched(AtomType::ElemName);
}

CategoryElem::CategoryElem(ADocument* doc, const AString& name, ElementId parentCategoryId)
    : NamedStyleElem(doc, name), m_parentCategoryId(parentCategoryId) {}

void CategoryElem::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                      DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    NamedStyleElem::addDeletionParents(args, parents, dependencies, referenced);
    insertValid(parents, {m_parentCategoryId});
}

GStyleElem::GStyleElem(ADocument* doc, ElementId styledCategoryId, int styleType)
    : NamedStyleElem(doc, AString()), m_styledCategoryId(styledCategoryId), m_styleType(styleType) {
    // Other style types keep the initial line weight that the class gives the member.
    if (styleType == GStyleType::Cut)
        m_lineWeight = 4;  // cut lines are thicker
}

void GStyleElem::setMaterialId(ElementId id) {
    preTouch();
    m_materialId = id;
}
void GStyleElem::setLinePatternId(ElementId id) {
    preTouch();
    m_linePatternId = id;
}
void GStyleElem::setColor(int color) {
    preTouch();
    m_color = color;
}
void GStyleElem::setLineWeight(int weight) {
    preTouch();
    m_lineWeight = weight;
}

void GStyleElem::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                    DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    NamedStyleElem::addDeletionParents(args, parents, dependencies, referenced);
    // The styled category is a parent and not a reference, and updateForDeletion below doesn't
    // reset it.
    insertValid(parents, {m_styledCategoryId});
    // These are the ids that updateForDeletion resets. A new optional reference has to be added in
    // both places, or a deleted id stays behind in the element.
    insertValid(referenced, {m_materialId, m_linePatternId});
}

void GStyleElem::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                   ADocument* doc) {
    NamedStyleElem::updateForDeletion(args, isDeleted, doc);
    dropDeleted(this, isDeleted, {&m_materialId, &m_linePatternId});
}

// ---- Patterns --------------------------------------------------------------------------------------------------

namespace {

// Ordered so that the first ones are easiest to distinguish.
constexpr int kNumLooks = 30;
// Combines ten directions with three distances, which gives kNumLooks different results; larger
// numbers repeat them. Number 14 takes direction 14 % 10 = 4, crossed lines at 45 degrees, and
// distance 14 / 10 = 1, the factor 0.5: 1 mm on paper or 50 mm in the model. The angle is returned
// in radians. The number must not be negative.
FillPatternElement::Lines getHatchLines(int number, bool isModelPattern) {
    struct Direction {
        int degrees;
        bool areCrossed;
    };
    constexpr Direction kDirections[] = {{45, false}, {135, false}, {0, false},   {90, false}, {45, true},
                                         {0, true},   {20, false},  {160, false}, {70, false}, {110, false}};
    // The factor 1.0 comes first, so the first ten looks differ in direction alone.
    constexpr double kTimesApart[] = {1.0, 0.5, 2.0}, kApart = 2 * kMm, kApartInModel = 100 * kMm;
    const Direction& direction = kDirections[number % std::size(kDirections)];
    return {direction.degrees * std::numbers::pi / 180,
            (isModelPattern ? kApartInModel : kApart) * kTimesApart[number / std::size(kDirections) % 3],
            direction.areCrossed};
}

// Comparing doubles exactly is enough for lines from getHatchLines, which come out identical for
// the same look. Lines given to setLines count as the same only if they match to the last bit.
bool isSame(const FillPatternElement::Lines& a, const FillPatternElement::Lines& b) {
    return a.angle == b.angle && a.apart == b.apart && a.areCrossed == b.areCrossed;
}

}  // namespace

FillPatternElement::FillPatternElement(ADocument* doc, const AString& name, bool isSolid, bool isModelPattern)
    : PatternElem(doc, name), m_isSolid(isSolid), m_isModelPattern(isModelPattern) {
    std::vector<const FillPatternElement*> others;
    // For a solid fill, or without a document, the list stays empty and look 0 is stored.
    if (doc && !isSolid)
        for (const ElementId id : doc->getElementTable().getIds(FillPatternElement::s_GetARunTimeClass()))
            if (const auto* other = doc->getElementAs<FillPatternElement>(id); !other->isSolidFill())
                others.push_back(other);
    int look = 0;
    // The other pattern is compared with the look at its own kind of distance, so a model pattern
    // and a paper pattern with the same look count as alike although their lines are 100 mm and 2
    // mm apart.
    const auto hasSameLines = [&](const FillPatternElement* other) {
        return isSame(other->getLines(), getHatchLines(look, other->isModelPattern()));
    };
    // The search ends at 29 without testing that look, so once the first 29 are taken, further
    // patterns share the last one.
    while (look + 1 < kNumLooks && std::any_of(others.begin(), others.end(), hasSameLines))
        ++look;
    const Lines lines = getHatchLines(look, isModelPattern);
    m_angle = lines.angle;
    m_apart = lines.apart;
    m_isCrossed = lines.areCrossed;
}

FillPatternElement::Lines FillPatternElement::getLines() const {
    // A distance that isn't positive means that no lines are stored. The look then follows from
    // the id and stays the same for the same element: id 44 gives 44 % 30 = 14. Negative ids count
    // as 0, because getHatchLines needs a number that isn't negative.
    return m_apart > 0.0 ? Lines{m_angle, m_apart, m_isCrossed}
                         : getHatchLines(std::max(0, getId().getInt()) % kNumLooks, m_isModelPattern);
}

void FillPatternElement::setLines(const Lines& lines) {
    // Written as a negation so that NaN is turned away as well. A distance of zero would make
    // getLines ignore the stored lines, so such a call leaves the pattern as it was.
    if (!(lines.apart > 0.0))
        return;
    preTouch();
    m_angle = lines.angle;
    m_apart = lines.apart;
    m_isCrossed = lines.areCrossed;
}

void MaterialElem::setColor(int color) {
    preTouch();
    m_color = color;
}
void MaterialElem::setSurfacePatternId(ElementId id) {
    preTouch();
    m_surfacePatternId = id;
}
void MaterialElem::setCutPatternId(ElementId id) {
    preTouch();
    m_cutPatternId = id;
}

void MaterialElem::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                      DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    NamedStyleElem::addDeletionParents(args, parents, dependencies, referenced);
    // As with the graphics styles, these must be the same ids that updateForDeletion resets.
    insertValid(referenced, {m_surfacePatternId, m_cutPatternId});
}

void MaterialElem::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                     ADocument* doc) {
    NamedStyleElem::updateForDeletion(args, isDeleted, doc);
    dropDeleted(this, isDeleted, {&m_surfacePatternId, &m_cutPatternId});
}
