// Warns when a wall is moved, extended or thickened so that it overlaps furniture. Neither of them gives way. Overlaps
// that existed before, or that the furniture was moved into, are assumed to be intended.
#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/ElementPlaces.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/IndexAppInfo.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Types/FamilySymbol.h"
#include "Wallix/ChangedWalls.h"
#include "Wallix/VWall.h"

namespace {

constexpr double kNear = 0.02;  // overlaps up to this depth count as touching
constexpr FailureDefinitionId kFurnitureInWall{"C14F7E82-9B3D-4A56-8D07-2E6B95F1A043"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kFurnitureInWall, FailureSeverity::Warning, {"String_Family_StandsInWall", 60650});

bool isFurniture(const FamilyInstance& instance) {
    static constexpr ElementId kFurniture[] = {OST_Furniture,          OST_FurnitureSystems,    OST_Casework,
                                               OST_PlumbingFixtures,   OST_SpecialityEquipment, OST_MechanicalEquipment,
                                               OST_ElectricalEquipment};
    // Leaves out components nested in another instance, those inside a family and placeholders.
    return isOneOf(instance.getCategoryId(), kFurniture) && !instance.isInAFamily() &&
           !instance.getSuperInstanceId().isValid() && !instance.isPlaceholder();
}

// The box without the margin that counts as touching.
Outline getCore(const Outline& box) {
    // Moves each side inwards by the margin. A side from 0 to 1 becomes 0.02 to 0.98; one from 0
    // to 0.03 would end before it starts, so the result is an empty outline.
    const XYZ margin(kNear, kNear, kNear), low = box.getMin() + margin, high = box.getMax() - margin;
    return low.x < high.x && low.y < high.y && low.z < high.z ? Outline(low, high) : Outline();
}

// Compares the solids, because boxes can overlap where solids don't, such as an L-shaped counter round the end of a
// wall.
bool standsIn(const FamilySymbol* type, const Trf& place, const VWall& wall) {
    // Without geometry on either side there is nothing to compare, and the answer is false.
    const Geometry* masonry = wall.getGeometry();
    if (!masonry || !type || !type->getGRep())
        return false;
    // Parallel arrays: `trfs[i]` places `solids[i]` within the type, and `place` then puts the
    // type into the model.
    Arr<const Geometry*> solids;
    Arr<Trf> trfs;
    parseForGeometry(type->getGRep(),
                     GFilterTestData(ViewType::ThreeD, nullptr, nullptr, false, ViewDetailLevel::Coarse), &solids,
                     &trfs);
    for (int i = 0; i < solids.size(); ++i) {
        // A copy, because the transformation and the intersection both change it, while the
        // original belongs to the type and serves its other instances. A solid for which either
        // operation fails is skipped.
        Owner<Geometry> part(new Geometry(*solids[i]));
        Outline common;
        if (!part->transform(place * trfs[i]) &&
            !booleanSolidsCopySecondOperand(part.get(), *masonry, BooleanOperation::Intersection) && part->hasFaces()) {
            part->addToBBox(&common);
            if (!getCore(common).isEmpty())
                return true;
        }
    }
    return false;
}

// Keeps the boxes of the furniture in a document, less the margin, so that `find` can narrow down
// the candidates before any solids are intersected.
class FurniturePlaces : public IndexAppInfo<FurniturePlaces, 1017, ElementPlaces> {
    A_CLASS(FurniturePlaces)
public:
    using IndexAppInfo::IndexAppInfo;
    static Outline getEntry(const Element& element) {
        const auto* instance = asKindOf<const FamilyInstance>(&element);
        Outline box;
        // Anything that isn't furniture gives an empty outline, as does furniture without a box or
        // too thin for the margin.
        return instance && isFurniture(*instance) && instance->getBBox(&box) ? getCore(box) : Outline();
    }
};
A_CLASS_DEF(FurniturePlaces, AppInfo, A_CREATE)
A_FIELDS(FurniturePlaces, 1)

class FurnitureInWalls {
public:
    explicit FurnitureInWalls(const ADocument& doc) : m_doc(doc), m_former(CommitRounds::getFormerElements(doc)) {}
    // Only checks walls that have changed. A component that ends up in an unchanged wall, for instance because its row
    // got longer, isn't found.
    kvo::Set<ElementId> find() const {
        // A set, so that furniture caught by several walls is reported once.
        kvo::Set<ElementId> found;
        for (const VWall* wall : findChangedWalls(m_doc)) {
            Outline box;
            const auto* before = findFormer<VWall>(m_former, m_doc, wall->getId());
            // A wall without a former state is new and isn't checked. `getBBox` comes last, as it
            // fills the box used below.
            if (!before || wall->isInAFamily() || wall->hasCurtainWallType_() || !wall->getBBox(&box))
                continue;
            ElementPlaces& places = FurniturePlaces::get(&m_doc);
            const bool hasStayed = haveSamePlace(*wall, *before);
            // The tests run from cheap to costly, with the solids last. Furniture hosted by the
            // wall is left out. If the wall kept its place, furniture missing from `m_former`
            // counts as unchanged and is skipped too.
            for (const auto* instance : places.findNear<FamilyInstance>(&m_doc, box))
                if (places.getPlaceOf(instance->getId()).intersects(box) && instance->getHostId() != wall->getId() &&
                    !(hasStayed && m_former.count(instance->getId()) == 0) &&
                    hasMovedIntoWall(*instance, *wall, *before))
                    found.insert(instance->getId());
        }
        return found;
    }

private:
    // False if the wall was moved, extended or thickened. Its openings may have changed.
    static bool haveSamePlace(const VWall& wall, const VWall& before) {
        const GCurve *curve = wall.getCurve(), *former = before.getCurve();
        Outline box, formerBox;
        // Needs both box and ends. Walls from (0, 0) to (4, 4) and from (0, 4) to (4, 0) have the
        // same box but different ends; a thickened wall can keep its ends, but its box grows. A
        // missing curve or box counts as a change, so the check goes on.
        return curve && former && wall.getBBox(&box) && before.getBBox(&formerBox) &&
               vecAlmostEqual(box.getMin(), formerBox.getMin()) && vecAlmostEqual(box.getMax(), formerBox.getMax()) &&
               vecAlmostEqual(curve->getEnd(0), former->getEnd(0)) &&
               vecAlmostEqual(curve->getEnd(1), former->getEnd(1));
    }
    bool hasMovedIntoWall(const FamilyInstance& instance, const VWall& wall, const VWall& wallBefore) const {
        const auto* before = findFormer<FamilyInstance>(m_former, m_doc, instance.getId());
        const FamilySymbol* type = instance.getComputedSymbol();
        // The furniture must stand in the wall now, but not in the former wall, neither at its
        // present place nor at its former one. If a wall at 0 to 0.2 moves to 0.6 to 0.8, a
        // cabinet at 0.5 to 1 is found. A cabinet that already reached into the former wall isn't.
        return before && elemsCoexist(&instance, &wall) && standsIn(type, instance.getTrf(), wall) &&
               !standsIn(type, instance.getTrf(), wallBefore) &&
               !standsIn(before->getComputedSymbol(), before->getTrf(), wallBefore);  // mirroring changes the type
    }

    // A reference, so the document has to outlive this object.
    const ADocument& m_doc;
    const FormerElements m_former;
};

void warnAboutFurnitureInWalls(ADocument* doc) {
    // Ends early, before the former elements are fetched.
    if (findChangedWalls(*doc).empty())
        return;
    // One message names all the furniture found, and none is posted if there isn't any.
    if (const kvo::Set<ElementId> found = FurnitureInWalls(*doc).find(); !found.empty())
        doc->postFailure(Owner<FailureMessage>(new FailureMessage(kFurnitureInWall, found)));
}
// The check posts a warning but alters no element, as `Changes::Nothing` declares. That has to
// change if it ever edits the document.
const RegisterSettledCheck kWarnWhenSettled(warnAboutFurnitureInWalls, RegisterSettledCheck::Changes::Nothing,
                                            RegisterSettledCheck::Turn::Last);

}  // namespace
