// Classifies a cut and finds the height its copies are measured from. findCutKind offers the cut
// to cutAsInsert, then runs a table of predicates in order; the first that passes decides, and a
// cut that passes none is OnLevels. computeSourceElevation collects the level ids of the elements
// that are not parents, then tries one source of height after another until one yields a value.
// The height helpers return an empty optional when they find nothing, which lets the next source
// take over.
#define A_SOURCE "CopyPaste\\LevelBasedCutEnv"
#include "Copying/LevelCutKinds.h"

#include "Copying/KrnCuttingEnvironmentUtil.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/Storeys.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/Forms/Text3dElem.h"
#include "Kernova/Instances/DecalElement.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Terrane/DLLAccess_Terrane.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/ElementIdIndexPairSet.h"
#include "TovelDB/Helpers/HeightHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Search/DebugTexts.h"
#include "Types/FamilySymbol.h"
#include "Wallix/WallRectOpening.h"

#include <algorithm>
#include <optional>

namespace {

using IdSet = kvo::Set<ElementId>;

// ---- Kinds -------------------------------------------------------------------------------------------------------

bool cutAsWorkPlaneBased(ADocument* doc, const ElementCutting& cutting) {
    const IdSet& parents = cutting.cutParents();
    // One total parent outside the cut parents is enough to fail. While a journal older than 1.730
    // is played the test fails too, so the later tests of findCutKind decide.
    if (JournalData::filePlayingIsOlderThan("1.730") ||
        !std::all_of(cutting.totalParents().begin(), cutting.totalParents().end(),
                     [&](ElementId id) { return parents.count(id) != 0; }))
        return false;
    Arr<ElementId> ids;
    // Parents and elements without a copy take no part in the checks below or in the rehosting
    // test.
    for (const ElementId id : cutting.cutElements())
        if (!parents.count(id) && cutting.getCopy(id))
            ids.push_back(id);
    for (const ElementId id : ids) {
        const Element* element = doc->getElement(id);
        ElementId planeId;
        if (!element)
            return false;
        // An element without a work plane doesn't fail here, but it stays in ids, so
        // canRehostWorkPlaneBasedElements still judges it.
        if (!WorkPlaneInterface::hasWorkPlaneParam(element, &planeId, false))
            continue;
        const auto* plane = doc->getElementAs<SketchPlane>(planeId);
        // A plane that belongs to a sketch rules out the whole cut, as does an id that gives no
        // SketchPlane.
        if (!plane || plane->getSketchId_().isValid())
            return false;
    }
    return KrnCuttingEnvironmentUtil::canRehostWorkPlaneBasedElements(doc, ids);
}

// Passes for a single parent whose copy can host contour labels if all other copies are such
// labels. It looks at the copies, not at the originals, so it needs no document.
bool cutAsContourLabel(ADocument*, const ElementCutting& cutting) {
    const DLLAccess_Terrane& site = DLLAccess_Terrane::getInstance();
    // Must come before begin() is dereferenced, which an empty set doesn't allow.
    if (cutting.cutParents().size() != 1)
        return false;
    const ElementId host = *cutting.cutParents().begin();
    const auto& copies = cutting.getElementCopies();
    return site.isContourLabelHost(cutting.getCopy(host)) &&
           std::all_of(copies.begin(), copies.end(), [&](const auto& copy) {
               return copy.first == host || site.isContourLabel(cutting.getCopy(copy.first));
           });
}

// Passes if the elements that aren't parents are all decals with equal picks. Each is compared
// with the one before it, so picks A, A, B fail at the third.
bool cutAsDecal(ADocument* doc, const ElementCutting& cutting) {
    const Pick* face = nullptr;
    for (const ElementId id : cutting.cutElements()) {
        if (cutting.cutParents().count(id))
            continue;
        const auto* decal = doc->getElementAs<DecalElement>(id);
        if (!decal || (face && !face->equalTo(decal->getPick())))
            return false;
        face = &decal->getPick();
    }
    // Still null if the cut holds nothing but parents, so such a cut doesn't count as decals.
    return face != nullptr;
}

// Whether the cut's only parent is the plane of the elements, if any.
bool hasOnlyPlane(const ADocument* doc, const ElementCutting& cutting) {
    const IdSet& parents = cutting.cutParents();
    return parents.empty() || (parents.size() == 1 && doc->getElementAs<SketchPlane>(*parents.begin()));
}

bool cutAsModelText(ADocument* doc, const ElementCutting& cutting) {
    const auto& copies = cutting.getElementCopies();
    // Parents are exempt from the type check because hasOnlyPlane has already limited them to one
    // sketch plane, which may be among the copies.
    return hasOnlyPlane(doc, cutting) && std::all_of(copies.begin(), copies.end(), [&](const auto& copy) {
               return cutting.cutParents().count(copy.first) || asKindOf<const Text3dElem>(cutting.getCopy(copy.first));
           });
}

bool cutAsOpening(ADocument* doc, const ElementCutting& cutting) {
    const auto& copies = cutting.getElementCopies();
    const bool areOpenings = std::all_of(copies.begin(), copies.end(), [&](const auto& copy) {
        const Element* element = cutting.getCopy(copy.first);
        return asKindOf<const ArcWallRectOpening>(element) || asKindOf<const SWallRectOpening>(element);
    });
    if (!hasOnlyPlane(doc, cutting) || !areOpenings)
        return false;
    A_WARN("this code is dead");
    return true;
}

// ---- Heights -----------------------------------------------------------------------------------------------------

void addLevels(Element* element, IdSet* levels) {
    CopyPointAndInsertionLevelInfo info;
    if (const PasteHelper* helper = element->getPasteHelper())
        helper->getCopyPointAndInsertionLevel(&info);
    // The first source that applies wins: a level stands for itself, then comes the insertion
    // level, then the levels of the height helper, and last the storey.
    if (asKindOf<const Level>(element)) {
        levels->insert(element->getId());
    } else if (info.m_insertionLevelId.isValid()) {
        levels->insert(info.m_insertionLevelId);
    } else if (const Owner<HeightHelper> heights = HeightHelper::createHelper(element)) {
        for (int i = 0; i < heights->getNumLevels(); ++i)
            levels->insert(heights->getLevelId(i));
        // A beam isn't placed on a level, but has a reference level.
        if (isBeam(element))
            if (const auto* driver = static_cast<const FamilyInstance*>(element)->getFamInstCurveDriver())
                levels->insert(driver->getRefLevelId());
    } else {
        // The id is added unchecked; findLowest skips ids that give no Level.
        levels->insert(getStoreyId(*element));
    }
}

// Empty both for an empty set and for ids that give no Level. Zero couldn't signal this, as it is
// a valid elevation.
std::optional<double> findLowest(const ADocument* doc, const IdSet& levels) {
    std::optional<double> lowest;
    for (const ElementId id : levels)
        if (const auto* level = doc->getElementAs<Level>(id))
            lowest = lowest ? std::min(*lowest, level->getElevation()) : level->getElevation();
    return lowest;
}

// Elements on a ceiling or wall have no level, but still belong to a storey.
std::optional<double> findLowestStorey(const ADocument* doc, const Arr<const Element*>& elements) {
    IdSet levels;
    for (const Element* element : elements)
        if (const auto* instance = asKindOf<const FamilyInstance>(element)) {
            // A tied level takes precedence; the schedule level is read only without a tie.
            const ElementId tied = LevelTie::getLevelId(instance);
            levels.insert(tied.isValid() ? tied : instance->getScheduleOnlyLevelId());
        }
    return findLowest(doc, levels);
}

// Heights are in the coordinates of the given document. For a family instance without a work plane
// the function calls itself on the family's document and converts the result, so nested families
// are converted one step at a time.
std::optional<double> findLowestHorizontalPlane(const ADocument* doc, const Arr<const Element*>& elements) {
    const XYZ up(0, 0, 1);
    std::optional<double> lowest;
    const auto add = [&](double z) { lowest = lowest ? std::min(*lowest, z) : z; };
    for (const Element* element : elements) {
        const SketchHelper* helper = element->getSketchHelper();
        ElementId planeId;
        if (helper && helper->hasWorkPlaneParam(&planeId)) {
            const auto* plane = doc->getElementAs<SketchPlane>(planeId);
            if (plane && vecsAreParallel(plane->getZVector(), up))
                add(plane->getOrigin().z);
            // The work plane settles the matter even if it is slanted and adds no height; the
            // family is then not searched.
            continue;
        }
        const auto* instance = asKindOf<const FamilyInstance>(element);
        const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
        const Family* family = type ? type->getSymbolFamily() : nullptr;
        if (!family)
            continue;
        const Trf& trf = instance->getTrf();
        // These are the z parts of the three axes. They are parallel to up only if the X and Y
        // axes are horizontal, and only then does a height in the family give the same result at
        // any x and y.
        if (!vecsAreParallel({trf.getX().z, trf.getY().z, trf.getZ().z}, up))
            continue;
        const ADocument* content = family->getDocument();
        IdSet ids;
        family->getContents().appendIds(&ids);
        Arr<const Element*> members;
        // The ids belong to the family's document and must be looked up there, not in doc.
        for (const ElementId id : ids)
            if (const Element* member = content->getElement(id))
                members.push_back(member);
        // For an upright, unscaled instance at height 10 with a plane at 2 in its family, this
        // adds 10 + 2 * 1 = 12.
        if (const std::optional<double> z = findLowestHorizontalPlane(content, members))
            add(trf.getOrigin().z + *z * trf.getZ().z);
    }
    return lowest;
}

}  // namespace

CutKind::Enum findCutKind(ADocument* doc, const ElementCutting& cutting, CuttingEnvOptionsOut* messages) {
    struct Test {
        CutKind::Enum kind;
        bool (*passes)(ADocument*, const ElementCutting&);
        const char* name;  // used in debug output of the paste
    };
    // The order matters where several tests would pass: model text that can be rehosted is
    // reported as OnWorkPlane. An entry without a name passes without a debug line.
    constexpr Test tests[] = {
        {CutKind::OnWorkPlane, cutAsWorkPlaneBased, nullptr},
        {CutKind::ContourLabels, cutAsContourLabel, "ContourLabel"},
        {CutKind::Decals, cutAsDecal, "Decal"},
        {CutKind::ModelText, cutAsModelText, "ModelText"},
        {CutKind::Openings, cutAsOpening, "Opening"},
    };
    // Runs before the table and is the only test that is given the messages.
    if (KrnCuttingEnvironmentUtil::cutAsInsert(doc, &cutting, messages))
        return CutKind::Inserts;
    for (const Test& test : tests) {
        if (!test.passes(doc, cutting))
            continue;
        if (test.name)
            dbgPasteLine(AString("LevelBasedCuttingHelper: SUCCESS as ") + test.name);
        return test.kind;
    }
    return CutKind::OnLevels;
}

double computeSourceElevation(ADocument* doc, const ElementCutting& cutting, const LevelCutLevelInfoSet& levels) {
    IdSet ids;
    Arr<const Element*> elements;
    for (const auto& [id, copy] : cutting.getElementCopies()) {
        Element* element = doc->getElement(id);
        if (!element)
            continue;
        // Parents are included here for the storey and plane searches, but their levels don't go
        // into ids.
        elements.push_back(element);
        if (!cutting.cutParents().count(id))
            addLevels(element, &ids);
    }
    // The set is sorted upwards, so the first hit is the lowest. With levels at 0, 3 and 6 and
    // elements on 3 and 6, the result is 3.
    for (const LevelCutLevelInfo& level : levels)
        if (ids.count(level.m_levelId))
            return level.m_elevation;
    // Reached only if none of the collected ids is in the given set.
    if (const std::optional<double> storey = findLowestStorey(doc, elements))
        return *storey;
    if (const std::optional<double> own = findLowest(doc, ids))
        return *own;  // elements such as trusses find their level themselves, and can be copied without it
    if (const std::optional<double> plane = findLowestHorizontalPlane(doc, elements))
        return *plane;
    return levels.empty() ? 0.0 : levels.begin()->m_elevation;
}
