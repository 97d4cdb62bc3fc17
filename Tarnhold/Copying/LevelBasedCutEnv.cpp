// Decides whether a selection can be pasted relative to levels, and records while cutting what
// pasting needs later. createLevelBasedCutEnv determines the kind of cut first, because the check
// of the parents depends on it, and then sorts the parents into levels, views and others. One
// parent among the others is enough to refuse the cut, and reportParents then lists what is in the
// way. The levels must be collected before the source height is computed, as it may be derived
// from them. getElevDelta later measures the move to the chosen level from that height.
#define A_SOURCE "CopyPaste\\LevelBasedCutEnv"
#include "Copying/LevelBasedCutEnv.h"

#include "Copying/KrnCuttingEnvironmentUtil.h"
#include "Copying/LevelCutKinds.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/Storeys.h"
#include "Kernova/Forms/Text3dElem.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyKinds.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Search/DebugTexts.h"
#include "TovelDB/Search/ElemDepFunctions.h"

#include <algorithm>

A_CLASS_DEF(InsertAndLevelCuttingBaseCutEnv, KrnCuttingEnvironment, A_KIND_ONLY)
A_CLASS_DEF(LevelBasedCutEnv, InsertAndLevelCuttingBaseCutEnv, A_KIND_ONLY)

namespace {

using IdSet = kvo::Set<ElementId>;

constexpr ResourceId kNoParents{"String_Family_CantCopyNoParents", 6189};
constexpr ResourceId kSketchParents{"String_Family_CantCopyMultipleSketchParents", 6204};

// Null for a null view, for a view type that isn't a plan of a level, and for a plan whose
// generating element isn't a level.
const Level* getLevelOfPlan(const DBView* view) {
    return view && isPlanOfLevel(view->getViewType()) ? asKindOf<const Level>(view->getGenElement()) : nullptr;
}

// Reports which elements can't be copied without their host. Sketches in a family have a separate message.
void reportParents(const ADocument& doc, const ElementCutting& cutting, const IdSet& parents, bool allowSketchParents,
                   CuttingEnvOptionsOut* messages) {
    // Without `messages` this does nothing, but the loops below still run for the debug output and
    // the warning.
    const auto add = [&](const ResourceId& message, ElementId id) {
        if (messages)
            messages->add(message, id);
    };
    for (const ElementId id : cutting.cutElements()) {
        IdSet own;
        if (const Element* element = messages ? doc.getElement(id) : nullptr)
            element->addDeletionParentsToSets(nullptr, &own, nullptr, nullptr);
        // An element is listed once, however many of the parents it depends on. Without
        // `messages`, `own` stays empty and nothing matches.
        if (std::any_of(own.begin(), own.end(), [&](ElementId parent) { return parents.count(parent) != 0; }))
            add(kNoParents, id);
    }
    dbgPasteLine("LevelBasedCuttingHelper: nonLevelIds:");
    if (dbgPaste(false))
        dumpElementIds(dbgOut(dbgPasteOutputCode()), ControlledConstDocAccess(&doc), parents);
    // Has to test the same copy mode as createLevelBasedCutEnv, which replaces sketch parents
    // under that condition. A valid owner family means that the document is that of a family.
    const bool isSketchSpecial = allowSketchParents && doc.getOwnerFamilyId().isValid() &&
                                 enableDummySketchPlaneCopy() != DummySketchPlaneCopyMode::Copied;
    for (const ElementId id : parents) {
        const Element* parent = doc.getElement(id);
        if (!parent) {
            A_WARN("non element id in nonLevelIds");
        } else if (isSketchSpecial && (asKindOf<const Sketch>(parent) || asKindOf<const SketchPlane>(parent))) {
            add(kSketchParents, id);
        } else {
            // The message points to the counterpart if the document contains it, and otherwise to
            // the parent itself.
            const ElementId counterpart = getNonOwnerDummyRefCounterpart(parent);
            add(kNoParents, doc.getElement(counterpart) ? counterpart : id);
        }
    }
}

}  // namespace

// ---- Inserts and their target level ------------------------------------------------------------------------------

Err InsertAndLevelCuttingBaseCutEnv::suggestedOrigin(Trf* trf) const {
    // Decals have insert data as well, but get no suggested origin from it.
    return m_cutAs == CutKind::Inserts && m_pInsertData ? m_pInsertData->suggestedOrigin(trf) : Err_NotApplicable;
}

// The id is looked up in `doc`, so this must be the document that the level was chosen in. Null
// can also mean that the id no longer leads to a level, which gives a warning.
const Level* InsertAndLevelCuttingBaseCutEnv::getLevel(const ADocument* doc) const {
    const auto* level = m_levelId.isValid() ? doc->getElementAs<Level>(m_levelId) : nullptr;
    if (m_levelId.isValid() && !level)
        A_WARN(AString::format("InsertAndLevelCuttingBaseCutEnv::m_levelId is %d, but level is null!",
                               m_levelId.getInt()));
    return level;
}

// With copies from height 12 and a chosen level at 20, this is 8; with a level at 5, it is -7. The
// result 0.0 doesn't tell whether a level was chosen, so code that depends on this has to call
// getLevel.
double InsertAndLevelCuttingBaseCutEnv::getElevDelta(const ADocument* doc) const {
    const Level* level = getLevel(doc);
    return level ? level->getElevation() - m_srcElevation : 0.0;
}

void InsertAndLevelCuttingBaseCutEnv::setInsertData(const ADocument* doc, ElementId baseLevelId) {
    const InsertDataAccessToElemsInADocOrCutting access(doc, getCutting());
    m_pInsertData.reset(new InsertCuttingHelperData(access, false, baseLevelId));
}

// ---- Cutting -----------------------------------------------------------------------------------------------------

Owner<LevelBasedCutEnv> LevelBasedCutEnv::createLevelBasedCutEnv(ADocument* doc, const DBView* view,
                                                                 ElementCutting* cutting, const IdSet* ignoredParents,
                                                                 bool allowSketchParents,
                                                                 kvo::Map<ElementId, IdSet>* sketchParentMap,
                                                                 CuttingEnvOptionsOut* messages) {
    // An empty cutting gives null without a message.
    if (cutting->getNumElementCopies() == 0)
        return nullptr;
    Owner<LevelBasedCutEnv> environment(new LevelBasedCutEnv(doc, view, cutting));
    // Stored in the environment before collectParents runs, which reads m_cutAs to decide whether
    // other parents matter.
    const CutKind::Enum kind = environment->m_cutAs = findCutKind(doc, *cutting, messages);
    if (kind == CutKind::ModelText || kind == CutKind::Openings || kind == CutKind::ContourLabels)
        return environment;  // they need nothing else
    if (kind == CutKind::Decals) {
        environment->setInsertData(doc, ElementId());
        return environment;
    }
    // Comes before collectParents, which reads the parents from the same cutting.
    if (allowSketchParents && enableDummySketchPlaneCopy() != DummySketchPlaneCopyMode::Copied)
        environment->processSketchParents(doc, sketchParentMap);
    IdSet others;
    // This failure adds nothing to `messages`, unlike the refusal below.
    if (!environment->collectParents(doc, ignoredParents, &others))
        return nullptr;
    if (!others.empty()) {
        reportParents(*doc, *cutting, others, allowSketchParents, messages);
        return nullptr;
    }
    // A fallback for when no parent led to a level. It must come before computeSourceElevation,
    // which is given these levels.
    if (environment->m_levelInfos.empty())
        environment->addLevelsOfCopies(doc);
    environment->noteStoreysOfPlanes(doc);
    // The level of the plan takes precedence over a computed height: in a plan of a level at 12,
    // the source height is 12, even if the elements are on a level at 9.
    const Level* ofView = getLevelOfPlan(view);
    environment->m_srcElevation =
        ofView ? ofView->getElevation() : computeSourceElevation(doc, *cutting, environment->m_levelInfos);
    if (kind == CutKind::Inserts) {
        // The type of the view isn't checked here, so a view that isn't a plan also counts if a
        // level generates it.
        const auto* generating = asKindOf<const Level>(view ? view->getGenElement() : nullptr);
        environment->setInsertData(doc, generating ? generating->getId() : ElementId());
    }
    dbgPasteLine(AString::format("LevelBasedCuttingHelper cutAs:%d: SUCCESS", kind));
    return environment;
}

// The plane can be replaced unless it contains an element that is bound to it.
void LevelBasedCutEnv::processSketchParents(ADocument* doc, kvo::Map<ElementId, IdSet>* sketchParentMap) {
    const bool is2d = is2dFamilyDoc(doc);
    const auto isBoundToPlane = [&](ElementId id) {
        const Element* element = doc->getElement(id);
        // Curves are decided here alone: detail curves aren't bound to their plane, nor is any
        // curve in a 2D family.
        if (const auto* curve = asKindOf<const CurveElem>(element))
            return !is2d && curve->getCurveElementType() != CurveElem::Type::Detail;
        return asKindOf<const Text3dElem>(element) || isCurveDrivenFamilyInstanceArch(element);
    };
    const IdSet& ids = getCutting()->cutElements();
    // True if none of the cut elements is bound to its plane; a single 3D text makes it false.
    const bool isFixed = std::none_of(ids.begin(), ids.end(), isBoundToPlane);
    dbgPasteLine(
        AString::format("QX_CP: patch2: allow sketchPlane parent in LevelBasedCuttingHelper; current(?):%d, "
                        "fixedPlane:%d",
                        0, isFixed));
    processSketchPlaneAndSketchParents(doc, getCutting(), sketchParentMap, isFixed);
}

// False for a plan without a level.
bool LevelBasedCutEnv::collectParents(const ADocument* doc, const IdSet* ignored, IdSet* others) {
    IdSet views = getCutting()->specificDBViewIds();
    for (const ElementId id : getCutting()->totalParents()) {
        // Parents that the caller ignores or that are cut as well need no replacement.
        if ((ignored && ignored->count(id)) || getCutting()->cutParents().count(id))
            continue;
        const Element* parent = doc->getElement(id);
        if (const auto* view = asKindOf<const DBView>(parent)) {
            views.insert(id);
            // Views of other types are kept in `views` but contribute no level. They don't prevent
            // the cut either.
            if (!isPlanOfLevel(view->getViewType()))
                continue;
            const Level* level = getLevelOfPlan(view);
            if (!level)
                return A_WARNED(false, "should not happen");
            m_levelInfos.insert(LevelCutLevelInfo(level, true));
        } else if (isOldGenericParent(id)) {
            continue;
        } else if (const auto* level = asKindOf<const Level>(parent)) {
            m_levelInfos.insert(LevelCutLevelInfo(level, true));
        } else if (!isOldSketchId(id) && !isOldSketchPlaneId(id) && m_cutAs != CutKind::Inserts) {
            // For inserts, nothing gets here, so their host, which isn't copied, doesn't cause a
            // refusal.
            others->insert(id);
        }
    }
    // Covers the views of the cut elements and those found among the parents. getViewTypeAndPlane
    // searches this set later.
    for (const ElementId id : views)
        if (const auto* view = doc->getElementAs<DBView>(id))
            m_dbViewInfos.insert(LevelCutDBViewInfo(view));
    return true;
}

// Levels that were copied themselves, and levels of elements that don't strictly need them.
void LevelBasedCutEnv::addLevelsOfCopies(const ADocument* doc) {
    const ElementCutting& cutting = *getCutting();
    IdSet handled;
    for (const auto& [id, held] : cutting.getElementCopies()) {
        const Element* copy = cutting.getCopy(id);
        const bool isParent = cutting.cutParents().count(id) != 0;
        if (!copy)
            continue;
        if (const auto* level = isParent ? asKindOf<const Level>(copy) : nullptr) {
            // The flag is false because this level is itself a copy; levels taken from the
            // document are added with true.
            m_levelInfos.insert(LevelCutLevelInfo(level, false));
            handled.insert(id);
            continue;
        }
        const ElementId levelId = copy->getAssocLevelId();
        // Only roots and cut parents contribute their level. `handled` avoids repeated lookups: of
        // two walls on one level, the second is skipped. A level with its own copy is left out
        // even if the loop hasn't reached that copy yet.
        if ((!isParent && !cutting.roots().count(id)) || !levelId.isValid() || handled.count(levelId) ||
            cutting.getCopy(levelId))
            continue;
        if (const auto* level = doc->getElementAs<Level>(levelId)) {
            m_levelInfos.insert(LevelCutLevelInfo(level, true));
            handled.insert(levelId);
        } else {
            // The id isn't added to `handled`, so each further element on the missing level warns
            // again.
            A_WARN("Couldn't find associated level in document.");
        }
    }
}

// A plane on a wall that isn't copied belongs to the storey of the wall, and a free one to that of the element in it.
void LevelBasedCutEnv::noteStoreysOfPlanes(const ADocument* doc) {
    for (const ElementId id : getCutting()->cutElements()) {
        const auto* plane = doc->getElementAs<SketchPlane>(id);
        if (!plane)
            continue;
        const Element* carrier = plane->getRefElem_();
        // The carrier is the level itself, or an element whose storey counts. Without a carrier,
        // the storey stays invalid until the loop below.
        ElementId storey = asKindOf<const Level>(carrier) ? carrier->getId()
                           : carrier                      ? getStoreyId(*carrier)
                                                          : ElementId();
        // The first child with a valid level decides, and later ones don't change it.
        if (!carrier)
            for (const ElementId user : ElemDepFunctions::getChildren(doc, id))
                storey = storey.isValid() ? storey : LevelTie::getLevelId(doc->getElement(user));
        // The height is stored rather than the level, so findRise can compare it with the new
        // storey when pasting: from 3 to a level at 6.5, the plane rises by 3.5. Planes without an
        // entry rise by getElevDelta instead.
        if (const auto* level = doc->getElementAs<Level>(storey))
            m_storeysOfPlanes[id] = level->getElevation();
    }
}

Err LevelBasedCutEnv::getViewTypeAndPlane(ViewType::Enum* type, double* origin, double* horizontal, double* vertical,
                                          double* project) const {
    const IdSet& views = getCutting()->specificDBViewIds();
    // With no view or several, there is no unique plane, so this fails and leaves the outputs
    // untouched. The key is made from the id alone, so the lookup relies on entries being compared
    // by id.
    const auto view = views.size() == 1 ? m_dbViewInfos.find(LevelCutDBViewInfo(*views.begin())) : m_dbViewInfos.end();
    if (view == m_dbViewInfos.end())
        return Err_Failure;
    if (type)
        *type = view->m_viewType;
    const std::pair<double*, const XYZ*> outputs[] = {{origin, &view->m_origin},
                                                      {horizontal, &view->m_viewDirs[0]},
                                                      {vertical, &view->m_viewDirs[1]},
                                                      {project, &view->m_viewDirs[2]}};
    // Each output may be null; otherwise it must have room for three doubles.
    for (const auto& [output, value] : outputs)
        if (output)
            std::copy_n(value->data(), 3, output);
    return Err_Success;
}
