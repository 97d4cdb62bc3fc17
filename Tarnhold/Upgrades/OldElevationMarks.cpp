// In older projects, the marks of interior elevations are drawn with settings from their types. Creates a mark and a
// pointer for each type that match these settings.
#include "Family/Family.h"
#include "Family/FamilyMgr.h"
#include "Kernova/Views/MarkTypes.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"
#include "Upgrades/HeadFamilies.h"

namespace {

// Replaces the drawing settings of old interior elevation types with a mark type and a pointer
// type. For each elevation type with noted settings and no mark yet, the upgrade takes the square
// or round base pair, copies both types under the elevation type's name, writes the old settings
// to the copies and finally links the mark. A pair is usable only if both halves exist; otherwise
// the elevation type isn't linked to a mark.
struct ElevationMark {
    FamilySymbol* mark = nullptr;
    FamilySymbol* pointer = nullptr;
    explicit operator bool() const { return mark && pointer; }
};

ElevationMark loadMark(ADocument& doc, const ElevationMarkFamily& family) {
    ElevationMark loaded{loadHeadFamily(doc, family.mark)};
    // The pointer family is looked up, not loaded, so it must have arrived with the mark or been
    // there before. Without it the pointer stays null and the pair counts as failed.
    const Family* pointers =
        getOrCreateFamilyMgr(&doc)->getLoadedFamilyByName(&doc, AString::loadStr(family.pointerName));
    // Takes the first type of the pointer family that isn't a slave.
    for (FamilySymbol* type : getAll<FamilySymbol>(doc))
        if (pointers && !loaded.pointer && !type->isASlave() && type->getSymbolFamilyId() == pointers->getId())
            loaded.pointer = type;
    return loaded;
}

FamilySymbol* addCopy(const FamilySymbol& type, const AString& name) {
    FamilySymbol* copy = addTypeWithSameValues(type, name);
    if (copy)
        copy->attachFamilySlaveTrackerIfNeeded(copy->getDocument());
    return copy;
}

// Ignores parameters that the family doesn't have.
void set(FamilySymbol& type, const AString& name, const ParamStorage& value) {
    const ADocument* doc = type.getDocument();
    FamilyParams* params = type.getParamsForWrite();
    const ElementId id = params->lookup_(doc, name);
    // Parameters that depend on this one through formulas are updated only after the new value has
    // been accepted.
    if (id.isValid() && params->setParam(id, value) == Err_Success)
        params->updateParamsForFormulas(doc, id, type.getSymbolFamilyId(), nullptr);
}

// Both halves of the pair must exist. The mark is pointed at the copied pointer, because the
// settings below are written to that one and not to the base type.
void apply(const OldElevationMark& old, const ElevationMark& to) {
    using namespace ElevationMarkParam;
    set(*to.mark, AString::loadStr(PointerType), ParamStorage(to.pointer->getId()));
    for (FamilySymbol* type : {to.mark, to.pointer}) {
        set(*type, AString::loadStr(Width), ParamStorage(old.m_width));
        set(*type, AString::loadStr(Radius), ParamStorage(old.m_width / 2));
    }
    set(*to.pointer, AString::loadStr(Angle), ParamStorage(old.m_arrowAngle));
    set(*to.pointer, AString::loadStr(Filled), ParamStorage(old.m_isFilled ? 1 : 0));
    // Old settings hold one position for each label, but the pointer has a yes/no parameter for
    // each pair of label and position. A text at position 1 sets that parameter to 1 and the other
    // text ones to 0. A hidden view name becomes -1, which matches no position, so all of its
    // parameters are 0.
    const int shown[NumLabels] = {old.m_textPosition, old.m_showsViewName ? old.m_viewNamePosition : -1,
                                  old.m_referenceLabelPosition};
    for (int label = 0; label < NumLabels; ++label)
        for (int position = 0; position < kNumPositions; ++position)
            set(*to.pointer, nameOf(static_cast<Label>(label), position),
                ParamStorage(shown[label] == position ? 1 : 0));
}

const Upgrade kElevationMarks("CustomElevationTagsUpgrade::Upgrader", 2416, [](ADocument& doc) {
    if (doc.isFamilyOwned())
        return;
    // Kept across the loop so that a base pair is loaded once for all types of its shape. After a
    // failed load, the next type of that shape tries again.
    ElevationMark square, circle;
    for (InteriorElevAttributes* type : getAll<InteriorElevAttributes>(doc)) {
        const OldElevationMark* old =
            kvo::find(getUpgradeNotes<OldMarks<OldElevationMark>>(&doc).byType, type->getId());
        // A type that already has a mark keeps it, so converted types aren't copied again.
        if (!old || type->getElevationSymbolId().isValid())
            continue;
        ElevationMark& base = old->m_pointerShape == 0 ? square : circle;
        if (!base)
            base = loadMark(doc, old->m_pointerShape == 0 ? kSquareElevationMark : kCircleElevationMark);
        if (!base)
            continue;
        AString name;
        type->getName(&name);
        const ElevationMark own{addCopy(*base.mark, name), addCopy(*base.pointer, name)};
        if (!own)
            continue;
        apply(*old, own);
        type->setElevationSymbolId(own.mark->getId());
    }
});

}  // namespace
