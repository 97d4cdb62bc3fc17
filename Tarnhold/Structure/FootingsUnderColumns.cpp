// Footings move with the columns on top of them, horizontally and vertically. Nothing links them permanently: a column
// that was on a footing before a change must be on it afterwards, unless the footing was moved as well.
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Ostrel/Outline.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/DependentGroups.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kTouch = 0.02;

const FamilyInstance* asColumn(const Element* element) {
    const auto* column = asKindOf<const FamilyInstance>(element);
    return column && column->getStructType() == StructuralType::Column && !column->isCurveDrivenColumn() &&
                   !column->isInAFamily()
               ? column
               : nullptr;
}

class FootingsUnderColumns {
public:
    explicit FootingsUnderColumns(ADocument* doc) : m_doc(doc), m_former(CommitRounds::getFormerElements(*doc)) {}

    // Works in two passes. The first collects the moved columns for each footing, the second
    // decides once per footing, so that a footing under two moved columns isn't moved twice.
    void follow() {
        kvo::Map<ElementId, kvo::Set<ElementId>> footings;  // with the columns that were on them and have moved
        // The search uses the column's former box, because the footing is still where the column
        // used to be.
        for (const auto& [id, before] : m_former)
            if (const FamilyInstance* column = before ? asColumn(m_doc->getElement(id)) : nullptr;
                column && !getColumnTransform(*column).isIdentity())
                for (const ElementId near : findNear(*getFormer(*column)))
                    if (const auto* footing = m_doc->getElementAs<FamilyInstance>(near);
                        footing && mayFollow(*footing, *column))
                        footings[near].insert(id);
        for (const auto& [id, columns] : footings)
            follow(m_doc->getElementAs<FamilyInstance>(id), columns);
        // Footings that m_groups accepted are moved only here, once all of them have been decided.
        m_groups.move(m_doc);
    }

private:
    const FamilyInstance* getFormer(const FamilyInstance& instance) const {
        return findFormer<FamilyInstance>(m_former, *m_doc, instance.getId());
    }
    kvo::Set<ElementId> findNear(const Element& element) const {
        Outline box;
        kvo::Set<ElementId> near;
        if (element.getBBox(&box))
            DocumentJoinHandler::get(m_doc)->findNear(box, &near);
        return near;
    }

    // A footing qualifies only if it existed before and its transform is unchanged. One that was
    // moved itself keeps its new place.
    bool mayFollow(const FamilyInstance& footing, const FamilyInstance& column) const {
        const FamilyInstance* former = getFormer(footing);
        return footing.getCategoryId() == OST_StructuralFoundation && former &&
               former->getTrf().isEqual(footing.getTrf()) && !footing.isLockedByElement() &&
               DLLAccess_Replico::getInstance().mayFollow(&footing, &column);
    }

    // How the base has moved. The column's transform doesn't contain the height of its base.
    Trf getColumnTransform(const FamilyInstance& column) const {
        // Both callers have made sure that there is a former state. If that is the column itself,
        // nothing has changed and the result is the identity.
        const FamilyInstance& former = *getFormer(column);
        Outline before, now;
        if (&former == &column || !former.getBBox(&before) || !column.getBBox(&now))
            return Trf();
        Trf from = former.getTrf(), to = column.getTrf();
        former.mirrorIfNeeded(&from);
        column.mirrorIfNeeded(&to);
        // If a column goes from x = 5 to x = 8 and its base from 0 to -2, without turning, the
        // result is a shift by (3, 0, -2). Raising only the top leaves the minimum z as it was, so
        // the footing stays.
        from.setOrigin({from.getOrigin().x, from.getOrigin().y, before.getMin().z});
        to.setOrigin({to.getOrigin().x, to.getOrigin().y, now.getMin().z});
        return to * from.invert();
    }

    bool wasUnderColumn(const FamilyInstance& footing, const FamilyInstance& column) const {
        const FamilyInstance* former = getFormer(column);
        Outline foot, box;
        if (!former || !elemsCoexist(&footing, &column) || !former->getBBox(&foot) ||
            !getFormer(footing)->getBBox(&box))
            return false;
        // Both boxes are the former ones, since the column may have moved by now. Only the middle
        // of the column has to lie within the footing, edges included, so a column may overhang.
        const XYZ middle = 0.5 * (foot.getMin() + foot.getMax());
        return std::abs(foot.getMin().z - box.getMax().z) <= kTouch && middle.x >= box.getMin().x &&
               middle.x <= box.getMax().x && middle.y >= box.getMin().y && middle.y <= box.getMax().y;
    }

    // A footing under several columns moves only if all of them move alike.
    void follow(FamilyInstance* footing, const kvo::Set<ElementId>& moved) {
        kvo::Set<ElementId> near = findNear(*footing);
        // The search around the footing finds columns that stayed. Those that have left its
        // surroundings must be added from the first pass.
        near.insert(moved.begin(), moved.end());
        std::vector<Trf> ways;
        const FamilyInstance* leader = nullptr;
        for (const ElementId id : near)
            if (const FamilyInstance* column = asColumn(m_doc->getElement(id));
                column && wasUnderColumn(*footing, *column)) {
                // A column that stayed contributes the identity, which differs from the way of a
                // moved one and so holds the footing in place. Any column can be the leader, as
                // the footing moves only if all ways are equal.
                leader = column;
                ways.push_back(getColumnTransform(*column));
            }
        const auto isFirst = [&](const Trf& way) { return way.isEqual(ways[0]); };
        // Without columns there is no ways[0], and all_of would be true for the empty list.
        if (ways.empty() || !std::ranges::all_of(ways, isFirst))
            return;
        if (!m_groups.take(*footing, *leader, ways[0]))
            footing->getMoveHelper()->transformWithIds(ways[0], {footing->getId()}, nullptr);
    }

    ADocument* m_doc;
    const FormerElements m_former;
    DependentGroups m_groups;
};

void followColumns(ADocument* doc) { FootingsUnderColumns(doc).follow(); }
const RegisterSettledCheck kFollow(followColumns, RegisterSettledCheck::Changes::AlsoMembers);

}  // namespace
