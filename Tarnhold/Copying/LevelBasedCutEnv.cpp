#include "Copying/LevelBasedCutEnv.h"

#include "Copying/LevelMapping.h"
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
    const ADocument* source = getDocument();
    LevelCutLevelInfoSet ofCut;
    for (const ElementId id : mapping->getUnmappedParents()) {
        if (const auto* level = source->getElementAs<Level>(id))
            ofCut.insert(LevelCutLevelInfo(level, true));
        else if (view && (doc != source || getCutting()->specificDBViewIds().count(id)) &&
                 source->getElementAs<DBView>(id))
            mapping->addMapping(id, view->getId());
    }
    if (ofCut.empty() || (doc == source && !m_levelId.isValid()))
        return Err_Success;

    LevelCutLevelInfoSet ofTarget;
    findExistingLevels(doc, &ofTarget);
    const double lowest = ofCut.begin()->m_elevation;
    if (const auto* chosen = doc->getElementAs<Level>(m_levelId)) {
        m_rise = chosen->getElevation() - lowest;
    } else {
        double offset = 0.0;
        if (const Err err = ofTarget.findBestLevelMatch(doc, lowest, ElementId(), nullptr, &offset, ElementId()))
            return err;
        m_rise = -offset;
    }
    const unsigned mode = (mayCreateLevels ? LevelMappingMode::CreateMissing : 0u) |
                          (doc == source ? LevelMappingMode::SameDocument : 0u);
    bool areKept = false;
    if (const Err err = mapLevelsOfCut(getDocument(), doc, mode, m_rise, lowest + m_rise, &ofCut, &areKept))
        return err;
    return addLevelMappings(parents, ofCut, mapping);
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
