// Creates levels, changes their height and finds them by height. The searches all go through
// getLevels, which filters by design option and unplaced owner and sorts by elevation; their
// results depend on that order. A level stores no elevation of its own: it is the z of the plane's
// origin, so a new height is applied as a vertical move. For a new document, the base level is
// created first because its plan views need its id.
#define A_SOURCE "Kernova\\Level"
#include "Kernova/Datums/Level.h"

#include "Formex/Plane.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/StdMessage.h"
#include "Ostrel/Validation.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Search/FilteredElementCollector.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/DBViewType.h"

#include <algorithm>
#include <cmath>

A_CLASS_DEF(Level, DatumPlane, A_CREATE)
A_FIELDS(Level, 1, A_F(m_bubbleSize), A_F(m_hasViews))

Level::Level(ADocument* doc, ElementId, ElementId typeId, const XYZ& cutVec, const XYZ& from, const XYZ& to,
             const AString& name, double bubbleSize)
    : DatumPlane(doc, ElementId(), cutVec, from, to, name), m_bubbleSize(bubbleSize) {
    setCategoryId(OST_Levels);
    changeTypeIdInternal(typeId, nullptr, false);
}

Level* Level::create(ADocument* doc, ElementId requestedId, ElementId typeId, const XYZ& cutVec, const XYZ& from,
                     const XYZ& to, const AString& name, double bubbleSize, bool) {
    // Checked before anything is allocated, so bad end points return null and leave the document
    // unchanged.
    if (!DoubleValidation::isPoint_(from) || !DoubleValidation::isPoint_(to))
        return nullptr;
    auto* level = new Level(doc, requestedId, typeId, cutVec, from, to, name, bubbleSize);
    // The requested id is applied here; the constructor ignores it.
    doc->addElement_impl(level, requestedId);
    return level;
}

double Level::getReferenceHeightForRelativeElevation(const ADocument*, int) { return 0.0; }

double Level::getElevation() const { return getOrigin().z; }

Err Level::setElevation_(double elevation) {
    if (!DoubleValidation::isLength_(elevation))
        return Err_InvalidInput;
    // The move takes a difference, not a height: going from 10 to 12.5 gives a rise of 2.5.
    const double rise[3] = {0.0, 0.0, elevation - getElevation()};
    const auto call = EarlierCalls::Whole::forNewHeight(getDocument(), getId());
    return move(rise, nullptr);
}

void Level::setHasViews(bool value) {
    if (value == m_hasViews)
        return;
    preTouch();
    m_hasViews = value;
}

// ---- Finding levels -------------------------------------------------------------------------------------------------

namespace {
Arr<const Level*> getLevels(const ADocument* doc, ElementId designOption, ElementId unplacedOwner) {
    Arr<const Level*> levels;
    FilteredElementCollector collector(doc);
    // Levels of unplaced groups are let in here because the owner test below has to find them when
    // their owner is asked for.
    collector.ofClass(Level::s_GetARunTimeClass()).allowUnplacedGroupMembers_();
    for (const Element* element : collector.getElements()) {
        // Levels in no design option pass whatever option is requested; the others must match it.
        // The unplaced owner must match exactly in both cases.
        const bool inOption = !element->getDesignOptionId().isValid() || element->getDesignOptionId() == designOption;
        if (inOption && element->getUnplacedOwnerId_() == unplacedOwner)
            levels.push_back(static_cast<const Level*>(element));
    }
    // The collector sorts by id, so levels of equal elevation stay in that order.
    std::stable_sort(levels.begin(), levels.end(),
                     [](const Level* a, const Level* b) { return a->getElevation() < b->getElevation(); });
    return levels;
}
}  // namespace

void findAllLevels(const ADocument* doc, Arr<ElementId>* levels, ElementId designOption, ElementId unplacedOwner) {
    // Appends to the array without clearing it, so earlier entries stay in front.
    for (const Level* level : getLevels(doc, designOption, unplacedOwner))
        levels->push_back(level->getId());
}

ElementId findLowestLevel(const ADocument* doc, ElementId designOption, ElementId unplacedOwner) {
    const Arr<const Level*> levels = getLevels(doc, designOption, unplacedOwner);
    return levels.empty() ? ElementId() : levels[0]->getId();
}

const Level* findNearestLevel(const ADocument* doc, double height, ElementId designOption, ElementId unplacedOwner,
                              const std::function<bool(const Level&)>& mayBe) {
    const Level* nearest = nullptr;
    double least = 0.0;
    for (const Level* level : getLevels(doc, designOption, unplacedOwner)) {  // lowest first
        const double distance = std::abs(height - level->getElevation());
        // A tie replaces the earlier level, which is the upper one only because the list ascends.
        // With levels at 0 and 10, height 5 gives 10, while height 4 keeps 0. A level refused by
        // `mayBe` never sets the least distance.
        if ((mayBe && !mayBe(*level)) || (nearest && distance > least + kVecTolerance))
            continue;
        nearest = level;
        least = distance;
    }
    return nearest;
}

Err findLevelNear(const ADocument* doc, double height, double defaultOffset, double tolerance, bool forced,
                  ElementId* level, bool* found, ElementId designOption, ElementId unplacedOwner) {
    const double wanted = height - defaultOffset;
    const Level* best = nullptr;
    // Unforced, the first level is the fallback and each higher one replaces it while it is at
    // most `tolerance` above the wanted height. With levels at 0, 10 and 20 and a wanted height of
    // 18, this gives 10, whereas forced gives 20. A wanted height of -5 gives 0 either way.
    if (forced)
        best = findNearestLevel(doc, wanted, designOption, unplacedOwner);
    else
        for (const Level* candidate : getLevels(doc, designOption, unplacedOwner))
            if (!best || wanted - candidate->getElevation() >= -tolerance)
                best = candidate;
    // Separate from the return value: a level 8 away is still returned with Err_Success, but
    // `found` is false if the tolerance is smaller. Err_Failure means there was no level at all.
    if (found)
        *found = best && std::abs(wanted - best->getElevation()) <= tolerance;
    if (level)
        *level = best ? best->getId() : ElementId();
    return best ? Err_Success : Err_Failure;
}

// ---- New documents --------------------------------------------------------------------------------------------------

ElementId addBaseLevelAndPlanView(ADocument* doc, ElementId* level, bool withCeilingPlan) {
    const AString name = StdMessage(ResourceId("String_Kernova_BaseLevel", 60304)).getText();
    auto* base = Level::create(doc, ElementId(), ElementId(), XYZ(0.0, 1.0, 0.0), XYZ(), XYZ(30.0, 0.0, 0.0), name,
                               annotationSetting(doc, AnnotationSetting::LevelAndTextSetting), true);
    base->setHasViews(true);
    if (level)
        *level = base->getId();
    // Each plan takes the level's name and id, so the level must already be in the document.
    const auto addPlan = [&](ViewFamily::Enum family) {
        auto* plan = new DBViewPlan(doc, DBViewType::getDefDBViewTypeId(doc, family, true), base->getId(),
                                    family == ViewFamily::CeilingPlan);
        plan->setName_(name);
        return doc->addElement(plan);
    };
    // Only the floor plan's id is returned; a ceiling plan is added to the document without being
    // reported.
    const ElementId plan = addPlan(ViewFamily::FloorPlan);
    if (withCeilingPlan)
        addPlan(ViewFamily::CeilingPlan);
    return plan;
}

double annotationSetting(const ADocument* doc, int setting) {
    const AUnits& units = *getAUnits(doc);
    switch (setting) {
        case AnnotationSetting::LevelAndTextSetting:
            // Dividing by 12 turns inches into feet: 3/32 inch is 0.0078125 feet. The second
            // argument is the metric size.
            return units.getUniversalUnits_(3.0 / 32.0 / 12.0, 0.0025);
        case AnnotationSetting::ArrowSize:
            return units.getUniversalUnits_(1.0 / 8.0 / 12.0, 0.003);
    }
    // An unknown setting warns and yields a size of zero.
    A_WARN("There is no such annotation setting");
    return 0.0;
}
