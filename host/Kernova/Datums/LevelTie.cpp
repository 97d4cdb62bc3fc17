/*
 * Keeps an element at a constant height above its level. The cell remembers the level, its
 * elevation when the element last followed it, and the height of the element's foot. When the
 * level moves, FollowLevelStep raises the element by the difference and advances both heights. The
 * finish step then compares the real foot with the remembered one: if they differ, something else
 * has moved the element, and a level is determined again. Deleting the level clears the id, which
 * leads to the same search.
 */
#include "Kernova/Datums/LevelTie.h"

#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenStep.h"

#include <algorithm>
#include <cmath>

A_CLASS_DEF(LevelTie, Cell, A_CREATE)
A_FIELDS(LevelTie, 1, A_F(m_finds), A_F(m_levelId), A_F(m_levelHeight), A_F(m_footHeight))

const LevelTie* LevelTie::find(const Element* element) {
    return element ? element->getCells().getUniqueCell<LevelTie>() : nullptr;
}

ElementId LevelTie::getLevelId(const Element* element) {
    const LevelTie* tie = find(element);
    return tie ? tie->m_levelId : ElementId();
}

// ---- Following ----------------------------------------------------------------------------------------------------

double LevelTie::getRiseToCome(const Element* element) {
    const LevelTie* tie = find(element);
    const auto* level = tie ? element->getDocument()->getElementAs<Level>(tie->m_levelId) : nullptr;
    return level ? level->getElevation() - tie->m_levelHeight : 0.0;
}

class FollowLevelStep : public RegenStep {
public:
    explicit FollowLevelStep(ElementId element) : RegenStep(AtomType::RefLevelHeight, element) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        Element* element = doc->getElement(getElementId());
        if (parents) {
            if (const ElementId level = LevelTie::getLevelId(element); doc->getElementAs<Level>(level))
                parents->push_back(Atom(AtomType::DatumPlane, level));
            return Err_Success;
        }
        const double rise = LevelTie::getRiseToCome(element);
        if (std::abs(rise) <= kVecTolerance) {
            setStepDidNothing();
            return Err_Success;
        }
        auto* own = element->getCellsForWrite().getUniqueCellFW<LevelTie>();
        // Both heights advance with the element. If a level goes from 3.0 to 3.5, a foot at 3.2 is
        // remembered as 3.7, where onFinishStep() then finds it. Without the second line, the rise
        // would look like an independent move and the level would be determined again.
        own->m_levelHeight += rise;
        own->m_footHeight += rise;
        return own->raise(element, rise);
    }
};

Err LevelTie::raise(Element* element, double way) const { return element->move(XYZ(0.0, 0.0, way).data(), nullptr); }

void LevelTie::getAllAtoms(const Element* element, Arr<Atom>* atoms) const {
    atoms->push_back(Atom(AtomType::RefLevelHeight, element->getId()));
}

void LevelTie::getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const {
    steps->push_back(new FollowLevelStep(element->getId()));
}

bool LevelTie::findFoot(const Element& element, double* height) const {
    XYZ start, end;
    // For elements with a curve, the lower end counts: a line from 4.5 down to 3.0 has its foot at
    // 3.0. If the ends can't be read there is no foot, and the box isn't tried instead.
    if (const CurveDriver* driver = element.getCurveDriver()) {
        if (driver->getEnds(&start, &end))
            return false;
        *height = std::min(start.z, end.z);
        return true;
    }
    Outline box;
    if (!element.getBBox(&box))
        return false;
    *height = box.getMin().z;
    return true;
}

ElementId LevelTie::findLevel(const Element& element, double foot) const {
    const ADocument* doc = element.getDocument();
    // An assigned level wins over the height of the foot, whichever way m_finds is set.
    if (doc->getElementAs<Level>(element.getAssocLevelId()))
        return element.getAssocLevelId();
    const ElementId mainModel(-2), owner = element.getUnplacedOwnerId_();
    if (m_finds == Finds::Nearest) {
        const Level* nearest = findNearestLevel(doc, foot, mainModel, owner);
        return nearest ? nearest->getId() : ElementId();
    }
    ElementId below;
    findLevelNear(doc, foot, 0.0, kVecTolerance, false, &below, nullptr, mainModel, owner);
    return below;
}

void LevelTie::addFinishParents(const Element* element, Arr<Atom>* parents) const {
    // Assigning another level must run onFinishStep() again, since findLevel() prefers the
    // assigned one.
    parents->push_back(Atom(AtomType::AssocLevel, element->getId()));
}

Err LevelTie::onFinishStep(Element* element) {
    const ADocument* doc = element->getDocument();
    const ElementId assigned = element->getAssocLevelId();
    double foot = 0.0;
    // The tie stays as it is while the foot hasn't moved, its level exists and no other level is
    // assigned. An id that doesn't belong to a level doesn't count as an assignment.
    if (!findFoot(*element, &foot) ||
        (std::abs(foot - m_footHeight) <= kVecTolerance && doc->getElementAs<Level>(m_levelId) &&
         (assigned == m_levelId || !doc->getElementAs<Level>(assigned))))
        return Err_Success;
    const auto* level = doc->getElementAs<Level>(findLevel(*element, foot));
    if (!level)
        return Err_Success;
    preTouchElement();
    m_levelId = level->getId();
    // Taking the present elevation makes the rise to come 0, so choosing a level doesn't move the
    // element.
    m_levelHeight = level->getElevation();
    m_footHeight = foot;
    return Err_Success;
}

void LevelTie::changeLevel(Element* copy, ElementId levelId, double rise) {
    if (!find(copy))
        return;
    auto* tie = copy->getCellsForWrite().getUniqueCellFW<LevelTie>();
    tie->m_levelId = levelId;
    // For a copy raised by 3.0 from a level at 0.0, the remembered elevation becomes 3.0. If the
    // new level is at 3.2, the next regeneration moves the copy by the remaining 0.2.
    tie->m_levelHeight += rise;
    tie->m_footHeight += rise;
    copy->markAtomTouched(AtomType::RefLevelHeight);
}

// ---- In schedules --------------------------------------------------------------------------------------------------

void LevelTie::listAllParams_(Arr<ElementId>* ids) const { ids->push_back(SCHEDULE_LEVEL_PARAM); }

Owner<ParameterValue> LevelTie::getParameterValue_(ElementId paramId) const {
    return paramId == SCHEDULE_LEVEL_PARAM ? ParameterValue::create(ParamStorage(m_levelId)) : nullptr;
}

Err LevelTie::getParameterValueAtoms_(ElementId paramId, Arr<Atom>* atoms) const {
    if (paramId != SCHEDULE_LEVEL_PARAM)
        return Err_NotFound;
    // The value depends on the finish step, because onFinishStep() chooses the level there.
    atoms->push_back(Atom(AtomType::Finish, ownerId()));
    return Err_Success;
}

// ---- When the level is deleted -------------------------------------------------------------------------------------

// A copy doesn't need the level, because it finds its own.
void LevelTie::addDeletionParents(const Element*, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                  DependencySets*, kvo::Set<ElementId>* referenced) const {
    kvo::Set<ElementId>* ids = args && args->includesRequiredElements() ? referenced : parents;
    if (ids && m_levelId.isValid())
        ids->insert(m_levelId);
}

bool LevelTie::updateForDeletion(Element* element, UpdateForDeletionArgs*,
                                 const kvo::Closure1<ElementId, bool>& isDeleted, ADocument*) {
    if (m_levelId.isValid() && isDeleted(m_levelId)) {
        element->preTouch();
        // Without a valid id, an unchanged foot no longer lets onFinishStep() return early.
        m_levelId = ElementId();
        element->markAtomTouched(AtomType::Finish);  // finds another level
    }
    return false;
}
