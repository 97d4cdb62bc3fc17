// For elements on levels: the target levels are found by height, and the copies move up or down with them. This
// environment also handles inserts of a single host, decals, lettering and similar elements, each with its specific
// dependencies.
#pragma once

#include "Copying/InsertCuttingHelperData.h"
#include "Copying/ViewMapping.h"
#include "Kernova/Pasting/KrnCuttingEnvironment.h"

class Level;
class SketchPlane;

struct CutKind {
    enum Enum : int {
        OnLevels = 0,
        Inserts = 1,  // of a single host that isn't copied
        ModelText = 2,
        Openings = 3,
        Decals = 4,  // on a single face
        ContourLabels = 5,
        OnWorkPlane = 6,
    };
};

class InsertAndLevelCuttingBaseCutEnv : public KrnCuttingEnvironment {
    A_CLASS(InsertAndLevelCuttingBaseCutEnv)
public:
    using KrnCuttingEnvironment::KrnCuttingEnvironment;

    const InsertCuttingHelperData* getInsertData() const { return m_pInsertData.get(); }  // null for most kinds
    Err suggestedOrigin(Trf* trf) const override;
    void setLevelId(ElementId levelId) override { m_levelId = levelId; }

protected:
    const Level* getLevel(const ADocument* doc) const;  // null if none was chosen
    // From the original height of the copies to the chosen level.
    double getElevDelta(const ADocument* doc) const;
    void setInsertData(const ADocument* doc, ElementId baseLevelId);

    CutKind::Enum m_cutAs = CutKind::OnLevels;
    Owner<InsertCuttingHelperData> m_pInsertData;
    double m_srcElevation = 0.0;  // reference height of the copies
    ElementId m_levelId;
};

class LevelBasedCutEnv : public InsertAndLevelCuttingBaseCutEnv {
    A_CLASS(LevelBasedCutEnv)
public:
    using InsertAndLevelCuttingBaseCutEnv::InsertAndLevelCuttingBaseCutEnv;
    // Null if the elements depend on more than levels and views; `messages`, which may be null, lists them. With
    // `allowSketchParents`, their sketches and sketch planes are replaced, too.
    static Owner<LevelBasedCutEnv> createLevelBasedCutEnv(ADocument* doc, const DBView* view, ElementCutting* cutting,
                                                          const kvo::Set<ElementId>* ignoredParents,
                                                          bool allowSketchParents,
                                                          kvo::Map<ElementId, kvo::Set<ElementId>>* sketchParentMap,
                                                          CuttingEnvOptionsOut* messages);

    const kvo::Set<LevelCutDBViewInfo>& getDBViewInfos() const { return m_dbViewInfos; }

    Err mapParents(ADocument* doc, const DBView* view, bool mayCreateLevels, ElementId sketchPlaneId,
                   const kvo::Set<ElementId>& parents, ParentMappingForPaste* mapping) override;
    Err moveToNewPlane(ADocument* doc, const DBView* view, const Trf& trf) override;
    Err doTranslationIfAny(ADocument* doc, const DBView* view, bool) override;
    Err finishPaste(ADocument* doc, const DBView* view) override;

protected:
    Err getViewTypeAndPlane(ViewType::Enum* type, double* origin, double* horizontal, double* vertical,
                            double* project) const override;

private:
    // Cutting (LevelBasedCutEnv.cpp)
    void processSketchParents(ADocument* doc, kvo::Map<ElementId, kvo::Set<ElementId>>* sketchParentMap);
    bool collectParents(const ADocument* doc, const kvo::Set<ElementId>* ignored, kvo::Set<ElementId>* others);
    void addLevelsOfCopies(const ADocument* doc);
    void noteStoreysOfPlanes(const ADocument* doc);

    // Pasting (LevelBasedCutEnv_Pasting.cpp)
    bool isAnyLevelElsewhere(const ADocument* doc) const;
    ElementId findLevelInstead(ADocument* doc, double elevation) const;
    void mapOtherLevels(ADocument* doc, ParentMappingForPaste* mapping);
    void followOwnLevels(ADocument* doc);
    double findRise(ADocument* doc, const SketchPlane& plane) const;
    Err raisePlanes(ADocument* doc, const DBView* view, const kvo::Set<ElementId>& moving, kvo::Set<ElementId>* ids);
    Err raiseSlantedColumns(ADocument* doc, const DBView* view, const kvo::Set<ElementId>& moving,
                            kvo::Set<ElementId>* ids);
    Err putIntoView(ADocument* doc, const DBView* view, const Trf& trf);
    kvo::Set<ElementId> findElementsOfView(const ADocument* doc) const;
    // Elements hosted on others in `moving` are moved by those.
    Err translateElements(ADocument* doc, const DBView* view, const XYZ& way, const kvo::Set<ElementId>& ids,
                          const kvo::Set<ElementId>& moving);

    kvo::Set<ElementId> m_translatedIds;  // already positioned in the view
    bool m_hasRisen = false;              // the copies are already on their storey
    LevelCutLevelInfoSet m_levelInfos;
    kvo::Map<ElementId, double> m_storeysOfPlanes;  // elevations at the time of copying
    kvo::Set<ElementId> m_otherLevelIds;            // replace levels that the copies could do without
    kvo::Set<LevelCutDBViewInfo> m_dbViewInfos;
    kvo::Set<ElementId> m_newViewIds;  // created by this paste
};
