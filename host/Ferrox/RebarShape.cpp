/*
 * Keeps a rebar type in step with the curves drawn in its family. In the family's own document,
 * finishOrGetParents either reports the drawn curves as parents or, without a list to fill, lets
 * takeLine collect them, put them in order and store the line if it differs. In a project,
 * joinFamily takes over the id and the type table of the loaded family, and the line isn't
 * touched. The methods here that change fields call preTouch first, and the deletion methods go
 * through the parameter values of each row of the table.
 */
#include "Ferrox/RebarShape.h"

#include "Kernova/FamilyContent/SilentFamilyHelper.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ObjectText.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <algorithm>
#include <vector>

A_CLASS_DEF(RebarShape, ElementType, A_CREATE)
A_FIELDS(RebarShape, 1, A_F(m_line), A_F(m_shapeFamilyId), A_F(m_types))

namespace {

constexpr FailureDefinitionId kIsNoLine{"1B5D2A6E-7C0F-4E0B-9C53-0A6C1E7B4F21"};
const RegisterFailureDefinition kIsNoLineDefinition =
    defineFailure(kIsNoLine, FailureSeverity::Warning, {"String_Ferrox_ShapeIsNoLine", 60401});

constexpr double kMeetingTolerance = 1e-6;
bool meet(const XYZ& a, const XYZ& b) { return vecAlmostEqual(a, b, kMeetingTolerance); }

using Curves = std::vector<Owner<GCurve>>;

// The end without a neighbour. A closed line can start anywhere.
XYZ findStart(const Curves& curves) {
    // Each end is compared with the ends of all curves, its own included, so a free end counts 1
    // and a joint of two curves counts 2. With curves from 0 to 5 and from 5 to 9, the end at 0
    // counts 1 and is returned.
    for (const Owner<GCurve>& curve : curves)
        for (const int end : {0, 1}) {
            const XYZ point = curve->getEnd(end);
            const auto ends = [&](const Owner<GCurve>& other) {
                return meet(other->getEnd(0), point) + meet(other->getEnd(1), point);
            };
            int count = 0;
            for (const Owner<GCurve>& other : curves)
                count += ends(other);
            if (count == 1)
                return point;
        }
    // Needs at least one curve; putInOrder checks that before it calls.
    return curves.front()->getEnd(0);
}

// False if the curves don't form a single line.
bool putInOrder(Curves curves, CurveLoop* line) {
    // No curves give an empty line and true, so a family without curves isn't an error.
    for (XYZ at = curves.empty() ? XYZ() : findStart(curves); !curves.empty();) {
        const auto next = std::ranges::find_if(curves, [&](const Owner<GCurve>& curve) {
            return meet(curve->getEnd(0), at) || meet(curve->getEnd(1), at);
        });
        // Curves are left, but none continues from here, because of a gap or a branch. The line
        // may already hold some curves, so the caller must not use it.
        if (next == curves.end())
            return false;
        if (!meet((*next)->getEnd(0), at))
            (*next)->flip();
        // The end must be read before the curve is moved into the line. The empty owner is then
        // erased, or the next search would dereference it.
        at = (*next)->getEnd(1);
        line->append(std::move(*next));
        curves.erase(next);
    }
    line->updateOpenStatus();
    return true;
}

}  // namespace

RebarShape::RebarShape(ADocument* doc) : ElementType(doc) { setCategoryId(OST_Rebar); }
RebarShape::~RebarShape() = default;

RebarShape* RebarShape::find(const ADocument* doc, const AString& family) {
    for (ElemIter it(*doc, s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        auto* shape = static_cast<RebarShape*>(it.getElement());
        const auto* owner = doc->getElementAs<FamilyBase>(shape->m_shapeFamilyId);
        if (owner && owner->getName() == family)
            return shape;
    }
    return nullptr;
}

FamilyHelper* RebarShape::getFamilyHelper() { return SilentFamilyHelper::get(); }
const FamilyHelper* RebarShape::getFamilyHelper() const { return SilentFamilyHelper::get(); }

FamilyTypeTable* RebarShape::getTypeTableForWrite() {
    preTouch();
    return &m_types;
}

const FamilyParams* RebarShape::getValues() const {
    // A negative index falls back to the first row, so a table with rows yields values even if no
    // type is current.
    return m_types.isEmpty() ? nullptr : &m_types[std::max(m_types.getIndex(), 0)].m_params;
}

void RebarShape::joinFamily(const FamilyBase& family) {
    preTouch();
    m_shapeFamilyId = family.getId();
    // The family must have a type table, since the pointer is dereferenced unchecked.
    m_types = *family.getFamilyTypeTable();
    markAtomTouched(AtomType::Finish);
}

// ---- Following the content of the family ----------------------------------------------------------------------------

bool RebarShape::isBeingDrawn() const {
    const FamilyBase* family = getDocument() ? getDocument()->getOwnerFamilyBase() : nullptr;
    return family && family->getOwnerSymbolId() == getId();
}

void RebarShape::takeLine() {
    Curves curves;
    kvo::Set<ElementId> ids;
    for (ElemIter it(*getDocument(), CurveElem::s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        const auto* drawn = static_cast<const CurveElem*>(it.getElement());
        if (drawn->getFamilyId() != getDocument()->getOwnerFamilyId() || drawn->isReferenceLine() || !drawn->getCurve())
            continue;
        // putInOrder may flip the curves and moves them into the line, so it gets copies and the
        // drawn elements stay as they are.
        curves.push_back(drawn->getCurve()->copy());
        ids.insert(drawn->getId());
    }
    CurveLoop line;
    if (!putInOrder(std::move(curves), &line)) {
        Owner<FailureMessage> message(new FailureMessage(kIsNoLine));
        message->setRefsToShow(ids);
        getDocument()->postError(std::move(message));
        // This replaces the partly built line by the old one, so the comparison below finds no
        // difference and the shape keeps its last valid line.
        line = m_line;
    }
    // Comparing the written text avoids touching the shape when the curves were finished again
    // without a change.
    if (ObjectWriter().write(line) == ObjectWriter().write(m_line))
        return;
    preTouch();
    m_line = line;
}

Err RebarShape::finishOrGetParents(Arr<Atom>* parents) {
    // With a list, only the parents are reported; the work is done in the call without one.
    if (isBeingDrawn() && parents) {
        parents->append(Atom(AtomType::Finish, CurveElem::s_GetARunTimeClass()));
        parents->append(Atom(AtomType::FamilyContents, getDocument()->getOwnerFamilyId()));  // for deleted curves
    } else if (isBeingDrawn()) {
        takeLine();
    }
    return ElementType::finishOrGetParents(parents);
}

// ---- Deletion -------------------------------------------------------------------------------------------------------

void RebarShape::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                    DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    ElementType::addDeletionParents(args, parents, dependencies, referenced);
    if (m_shapeFamilyId.isValid() && !isBeingDrawn())  // a reloaded family is a different element
        parents->insert(m_shapeFamilyId);
    for (int row = 0; row < m_types.size(); ++row)
        m_types[row].m_params.addDeletionParentsOrCheck(referenced);
}

void RebarShape::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                   ADocument* doc) {
    preTouch();
    const Atom changed(AtomType::Finish, getId());
    // The first call only asks whether the row refers to a deleted element; rows that don't are
    // left alone.
    for (int row = 0; row < m_types.size(); ++row)
        if (m_types[row].m_params.addDeletionParentsOrCheck(nullptr, &isDeleted))
            m_types[row].m_params.updateForDeletionAndTouch(doc, isDeleted, changed, nullptr);
    ElementType::updateForDeletion(args, isDeleted, doc);
}
