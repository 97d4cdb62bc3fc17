// In older documents, grid and level bubbles and section tails are drawn with sizes from their types. Converts each
// size to a type of an annotation family.
#define A_SOURCE "Elem\\GridLevelHeadUpgrade"
#include "Kernova/Views/MarkTypes.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"
#include "Upgrades/HeadFamilies.h"

#include <cmath>
#include <numeric>

namespace {

// Replaces drawn marks by annotation types in imperial documents, with one upgrade each for
// levels, grids and section tails. The old sizes come from the upgrade notes, looked up by the id
// of the datum or section type. SizedHeads loads a family when it is first needed, makes one type
// for each different set of sizes and returns its id, which is then set on the old type. The type
// that came with a sized family is deleted at the end, so get must not be called after deleteBase.
// Lengths are in feet, so 1/384 is 1/32 inch.
constexpr double kThirtySecondOfInch = 1.0 / 384;

// In inches, to the nearest 1/32.
AString formatFracSheetLength(double length) {
    // A length of 0.03125 feet is 12 parts, which have 4 as common divisor with 32 and give 3/8".
    // 48 parts give 1 1/2".
    const long parts = std::lround(length / kThirtySecondOfInch), whole = parts / 32, rest = parts % 32;
    const long divisor = std::gcd(rest, 32L);
    if (rest == 0)
        return AString::format("%ld\"", whole);
    const AString fraction = AString::format("%ld/%ld\"", rest / divisor, 32 / divisor);
    return whole ? AString::format("%ld ", whole) + fraction : fraction;
}

// The types of a single family that are needed to replace the old ones.
class SizedHeads {
public:
    SizedHeads(ADocument& doc, const HeadFamily& family) : m_doc(doc), m_family(family) {}

    // The type that the family was loaded with.
    FamilySymbol* getBase() {
        if (!m_base)
            m_base = loadHeadFamily(m_doc, m_family);
        if (!m_base)
            A_WARN("Failed to load a family");
        return m_base;
    }
    // Creates one type per size; returns -1 if the family can't be loaded.
    ElementId get(const std::vector<double>& sizes) {
        // Sizes are compared exactly, so two that differ only by rounding get a type each.
        if (const ElementId* made = kvo::find(m_made, sizes))
            return *made;
        FamilySymbol* type = getBase() ? addTypeWithSameValues(*m_base, makeName(sizes)) : nullptr;
        // A failure is not remembered, so the next call tries again.
        if (!type)
            return {};
        FamilyParams* params = type->getParamsForWrite();
        // The sizes must come in the order of the family's parameter names.
        for (size_t i = 0; i < sizes.size(); ++i)
            A_ASSERT(params->setParam(params->lookup_(&m_doc, AString::loadStr(m_family.sizes[i])),
                                      ParamStorage(sizes[i])) == Err_Success);
        return m_made[sizes] = type->getId();
    }
    void deleteBase() {
        if (m_base)
            m_doc.deleteElementAndChildren(m_base->getId());
    }

private:
    AString makeName(const std::vector<double>& sizes) {
        AString plain;
        for (const double size : sizes)
            plain += (plain.isEmpty() ? AString() : AString(" ")) + formatFracSheetLength(size);
        AString name = plain;
        // Different sizes can round to the same text: 0.03125 and 0.0313 both give 3/8", so the
        // second type is named 3/8" 1.
        for (int i = 1; !m_names.insert(name).second; ++i)
            name = plain + AString::format(" %d", i);
        return name;
    }

    ADocument& m_doc;
    const HeadFamily& m_family;
    FamilySymbol* m_base = nullptr;
    kvo::Map<std::vector<double>, ElementId> m_made;
    kvo::Set<AString> m_names;
};

// Everything that is not metric counts as imperial.
bool isImperial(const ADocument& doc) { return getAUnits(&doc)->getUniversalUnitSystem_() != UnitSystem::Metric; }

// ---- Grids and levels -----------------------------------------------------------------------------------------------

// A type for which no head can be created keeps its old bubble.
template <class DatumType>
void giveHeads(ADocument& doc, const HeadFamily& withBubble, const HeadFamily& withoutBubble) {
    const FamilyBase* owner = doc.getOwnerFamilyBase();
    if (!isImperial(doc) || (owner && owner->is2d()))
        return;
    const auto& old = getUpgradeNotes<OldMarks<OldDatumBubble>>(&doc).byType;
    SizedHeads bubbles(doc, withBubble), plain(doc, withoutBubble);
    const auto findHead = [&](double radius) {
        // Without a radius there is nothing to size, so the loaded type itself is used and
        // renamed. This is why the family without a bubble must keep its base type.
        if (radius >= kVecTolerance)
            return bubbles.get({radius});
        FamilySymbol* head = plain.getBase();
        if (head)
            head->setName(AString::loadStr({"String_Family_Nobubble", 6071}));
        return head ? head->getId() : ElementId();
    };
    kvo::Set<ElementId> replaced;
    for (DatumType* type : getAll<DatumType>(doc)) {
        const OldDatumBubble* bubble = kvo::find(old, type->getId());
        // A type without a note is treated as having no bubble.
        const ElementId head = findHead(bubble ? bubble->m_bubbleRadius : 0);
        if (!head.isValid())
            continue;
        type->setFamilyTagId(head);
        if (bubble)
            replaced.insert(bubble->m_bubbleCategoryId);
    }
    // Deleted only after all types have their heads. Types can share a category, and a deletion
    // can take others along as children, hence the set and the test for existence.
    for (const ElementId category : replaced)
        if (doc.getElement(category))
            doc.deleteElementAndChildren(category);
    bubbles.deleteBase();
}

const Upgrade kLevelHeads("addFamilyBasedHeads::upgraderLevelBubble", {671, 0},
                          [](ADocument& doc) { giveHeads<LevelAttributes>(doc, kLevelHead, kLevelHeadWithoutBubble); });
const Upgrade kGridHeads("addFamilyBasedHeads::upgraderGridBubble", {671, 1},
                         [](ADocument& doc) { giveHeads<GridAttributes>(doc, kGridHead, kGridHeadWithoutBubble); });

// ---- Sections -------------------------------------------------------------------------------------------------------

// There are no sections in families.
const Upgrade kSectionTails("addSectionTailFamily::LoadFamilyUpgrader", 748, [](ADocument& doc) {
    if (!isImperial(doc) || doc.getOwnerFamilyBase())
        return;
    SizedHeads tails(doc, kSectionTail);
    for (SectionAttributes* type : getAll<SectionAttributes>(doc)) {
        const OldSectionTail* old = kvo::find(getUpgradeNotes<OldMarks<OldSectionTail>>(&doc).byType, type->getId());
        // A type without a tail is left as it is.
        if (!old || old->m_tailLength < kVecTolerance)
            continue;
        // Width first, then length. Both are raised to at least 1/32 inch, so a tail with a length
        // but no width still gets valid sizes, and its name doesn't contain 0".
        const ElementId tail = tails.get(
            {std::max(old->m_tailWidth, kThirtySecondOfInch), std::max(old->m_tailLength, kThirtySecondOfInch)});
        if (tail.isValid())
            type->setSectionTailFamilyTagId(tail);
    }
    tails.deleteBase();
});

}  // namespace
