#include "Copying/LevelBasedCutEnv.h"

#include "Copying/LevelMapping.h"
#include "Copying/ViewMapping.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Pasting/ParentMappingForPaste.h"
#include "TovelDB/Views/DBView.h"

A_CLASS_DEF(LevelBasedCutEnv, KrnCuttingEnvironment, A_KIND_ONLY)

Owner<LevelBasedCutEnv> LevelBasedCutEnv::createLevelBasedCutEnv(ADocument* doc, const DBView* view,
                                                                 ElementCutting* cutting) {
    if (cutting->getNumElementCopies() == 0)
        return nullptr;
    Owner<LevelBasedCutEnv> environment(new LevelBasedCutEnv(doc, view, cutting));
    environment->processSketchPlaneAndSketchParents(doc, cutting, nullptr, !doc->getOwnerFamilyId().isValid());
    return environment;
}

Err LevelBasedCutEnv::mapParents(ADocument* doc, const DBView* view, bool mayCreateLevels, ElementId sketchPlaneId,
                                 const kvo::Set<ElementId>& parents, ParentMappingForPaste* mapping) {
    m_rise = 0.0;
    if (const Err err =
            KrnCuttingEnvironment::mapParents(doc, view, mayCreateLevels, sketchPlaneId, parents, mapping))
        return err;
    ADocument* source = getDocument();
    LevelCutLevelInfoSet levels;
    kvo::Set<LevelCutDBViewInfo> views;
    for (const ElementId id : mapping->getUnmappedParents()) {
        const auto* viewOfCut = source->getElementAs<DBView>(id);
        if (const auto* level = source->getElementAs<Level>(id)) {
            levels.insert(LevelCutLevelInfo(level, true));
        } else if (viewOfCut && view && getCutting()->specificDBViewIds().count(id)) {
            mapping->addMapping(id, view->getId());
        } else if (viewOfCut) {
            const LevelCutDBViewInfo& info = *views.insert(LevelCutDBViewInfo(viewOfCut)).first;
            if (const auto* level = source->getElementAs<Level>(info.m_levelId))
                levels.insert(LevelCutLevelInfo(level, true));
        }
    }
    if (doc == source && !m_levelId.isValid())
        return Err_Success;  // everything stands for itself
    bool areKept = false;
    if (!levels.empty()) {
        const double lowest = levels.begin()->m_elevation;
        if (const Err err = findRise(doc, lowest))
            return err;
        const unsigned mode = (mayCreateLevels ? LevelMappingMode::CreateMissing : 0u) |
                              (doc == source ? LevelMappingMode::SameDocument : 0u);
        if (const Err err = mapLevelsOfCut(source, doc, mode, m_rise, lowest + m_rise, &levels, &areKept))
            return err;
    }
    if (const Err err = mapDBViewParents(doc, parents, doc == source, areKept, views, levels, mapping))
        return err;
    return addLevelMappings(parents, levels, mapping);
}

// Without a level that was chosen, the lowest one goes to the nearest.
Err LevelBasedCutEnv::findRise(ADocument* doc, double lowest) {
    if (const auto* chosen = doc->getElementAs<Level>(m_levelId)) {
        m_rise = chosen->getElevation() - lowest;
        return Err_Success;
    }
    double offset = 0.0;
    const Err err = findBestMatchingLevel(doc, lowest, nullptr, &offset);
    m_rise = -offset;
    return err;
}

Err LevelBasedCutEnv::moveToNewPlane(ADocument* doc, const DBView* view, const Trf& trf) {
    if (!trf.isIdentity())
        m_rise = 0.0;  // the caller has counted it in
    return KrnCuttingEnvironment::moveToNewPlane(doc, view, trf);
}

Err LevelBasedCutEnv::doTranslationIfAny(ADocument* doc, const DBView*, bool) {
    if (almostEqual(m_rise, 0.0))
        return Err_Success;
    const Arr<ElementId>& ids = getIdArr();
    const Err err =
        transformElements(doc, kvo::Set<ElementId>(ids.begin(), ids.end()), Trf::translation({0, 0, m_rise}));
    return err == Err_NotApplicable ? Err_Success : err;
}
