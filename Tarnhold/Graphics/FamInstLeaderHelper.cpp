// Attachment points of tags and leaders on an instance, and their dependencies.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstLeaderHelper"
#include "Annora/Leader.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Graphics/AnnotationContent.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Pictal/GCurve.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/LeaderHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

namespace {

constexpr int kElbowTag = 51;
// getTagParentAtoms() looks for either of them among the parameters of the tag, but always adds
// both.
constexpr ElementId kAnalyticalParams[] = {ElementId(-1060013), ElementId(-1060014)};

// Building system settings displayed by tags of a category.
struct SettingsOfCategory {
    ElementId category;
    std::initializer_list<int> settings;
};
// A category without a row adds no settings to the parents of its tags.
const SettingsOfCategory kSettings[] = {
    {OST_DuctFitting, {0, 1, 2, 3, 4, 8, 59, 60, 61, 62, 63}},
    {OST_PipeFitting, {12, 13, 19, 64, 65, 66, 67, 68}},
    {OST_CableTrayFitting, {27, 28, 29}},
    {OST_ConduitFitting, {31, 32}},
    {OST_LightingFixtures, {22, 23, 26}},
};

class FamilyInstanceLeaderHelper : public LeaderHelper {
public:
    explicit FamilyInstanceLeaderHelper(FamilyInstance* instance) : m_instance(instance) {}

    // Only structural framing with user data can give a curve; the result is null for everything
    // else.
    Owner<GCurve> getCurveForLeader(const DBView* view, double* point, bool flag) const override {
        Owner<GCurve> curve;
        const FamInstUserData* data = m_instance->getFamInstUserData();
        if (data && m_instance->getCategoryId() == OST_StructuralFraming)
            data->getCurveForLeaderHelper(m_instance, view, curve, point, flag);
        return curve;
    }

    // With Err_Failure the point is reset rather than left unchanged, so callers must check the
    // result before using it.
    Err getLeaderAttachPoint(const XYZ* reference, XYZOut point, ElementId viewId) const override {
        const auto* view = m_instance->getDocument()->getElementAs<DBView>(viewId);
        // An unsuitable view isn't an error. After the warning, the view that owns the instance is
        // used in its place.
        if (!view || !m_instance->isElementViewSpecificToDBView(view)) {
            A_WARN("Caller did not supply workable a pDBView.");
            view = m_instance->getOwnerDBView();
        }
        BoxMiddlePoints middles;
        if (getGenericAnnotationBoxMiddlePoints(m_instance, &middles, view)) {
            point = XYZ();
            return Err_Failure;
        }
        // Only the first two middle points are candidates. Without a reference there is nothing to
        // choose by, and the first is taken.
        point = reference ? getLeaderAttachPnt(*reference, middles[0], middles[1]) : middles[0];
        return Err_Success;
    }

    // Finds the point in the coordinates of the type, then maps it to the model. Without a
    // computed symbol, the default point is mapped instead, and the result is still Err_Success.
    Err getTagAnchorPoint(XYZOut point, ElementId viewId) const override {
        const auto* view = m_instance->getDocument()->getElementAs<DBView>(viewId);
        const FamilySymbol* type = m_instance->getComputedSymbol();
        const bool isInSection = view && view->getViewType() == ViewType::Section;
        XYZ anchor, low, high;
        if (type) {
            type->getOrigin(&anchor);
            // The center of the box replaces the origin only if there is a box. With corners (0,
            // 0, 0) and (3, 0, 7), the anchor is (1.5, 0, 3.5).
            if ((m_instance->getCategoryId() == OST_DetailComponents || (isDoorOrWindow() && isInSection)) &&
                type->getBBox(&low, &high))
                anchor = 0.5 * (low + high);
        }
        XYZ inModel = m_instance->getTrf().mapPoint(anchor);
        const auto* wall = asKindOf<const VWall>(m_instance->getHostElem());
        // Moves the anchor of a curtain door or window onto the curve of its wall. This has to
        // follow the mapping above, because the curve belongs to the wall and not to the type of
        // the panel.
        if (isDoorOrWindowInPlan(view) && isCurtainPanel(m_instance) && wall && wall->getCurve_())
            wall->getCurve_()->projectPoint(inModel, &inModel);
        point = inModel;
        return Err_Success;
    }

    ElementId getLeaderLineStyle() const override {
        constexpr int projection = 1;
        return CategoryTableInterface(m_instance->getDocument()).getGStyleId(m_instance->getCategoryId(), projection);
    }
    // Null if there is no type, if the type lacks the parameter, or if its value isn't an element
    // id.
    Element* getArrowhead() const override {
        const FamilySymbol* type = m_instance->getComputedSymbol();
        const Owner<ParameterValue> value = type ? type->getParameterValue(LEADER_ARROWHEAD) : Owner<ParameterValue>();
        return value && value->isElementId() ? m_instance->getDocument()->getElement(value->asElementId()) : nullptr;
    }

    void collectElbowPoints(Arr<XYZ>* points, const Pick& pick) const override {
        // The number of tags is checked first, so that getTag() isn't called on a pick without
        // tags. Points that are already in the array are kept.
        if (pick.numTags() == 0 || pick.getTag() != kElbowTag)
            return;
        for (const Leader* leader : m_instance->getLeaders())
            if (leader->getHasElbow_())
                points->append(leader->getElbow());
    }
    // Shifts every elbow by the same vector, whichever one was picked. Leaders without an elbow
    // stay straight.
    void moveElbows(const XYZ& vector) override {
        // Keeps getLeadersFW() from being called, and its result from being dereferenced, on an
        // instance without leaders.
        if (m_instance->hasLeaders())
            for (Leader* leader : *m_instance->getLeadersFW())
                if (leader->getHasElbow_())
                    leader->setElbow(leader->getElbow() + vector);
    }

    Err getTagParentAtoms(const kvo::Set<ElementId>& params, Arr<Atom>* atoms) const override {
        const ElementId category = m_instance->getCategoryId(), model = m_instance->getAnalyticalModelId();
        const bool showsModel = params.contains(kAnalyticalParams[0]) || params.contains(kAnalyticalParams[1]);
        // Framing depends on its analytical model whatever the tag shows, a column only if the tag
        // shows one of the two parameters. A column tag with just the first still gets atoms for
        // both.
        if (model.isValid() && (category == OST_StructuralFraming || (category == OST_StructuralColumns && showsModel)))
            for (ElementId param : kAnalyticalParams)
                atoms->append(Atom(AtomType::Param, model, param.getInt()));
        const DLLAccess_Ductory& systems = DLLAccess_Ductory::getInstance();
        for (const SettingsOfCategory& row : kSettings) {
            // The settings are looked up only for the matching row. The other rows keep an invalid
            // id and add nothing.
            const ElementId id =
                row.category == category ? systems.getSettingsId(m_instance->getDocument(), category) : ElementId();
            if (id.isValid())
                for (int setting : row.settings)
                    atoms->append(Atom(AtomType::SystemsSetting, id, setting));
        }
        return Err_Success;
    }

    // The leading :: is required: inside the class the plain name finds this member, which takes
    // no argument, and the call wouldn't compile.
    bool isDoorOrWindow() const override { return ::isDoorOrWindow(m_instance); }
    // Ceiling plans don't count, and neither does a null view.
    bool isDoorOrWindowInPlan(const DBView* view) const override {
        return isDoorOrWindow() && view && view->getViewType() == ViewType::FloorPlan;
    }

private:
    // Not owned. The instance itself holds the helper, so a copy of the shared pointer must not be
    // used after the instance is gone.
    FamilyInstance* m_instance;
};

}  // namespace

// Created on the first call and reused afterwards. The instance keeps ownership, so callers must
// not delete the result.
LeaderHelper* FamilyInstance::getLeaderHelper() {
    if (!m_leaderHelper)
        m_leaderHelper = std::make_shared<FamilyInstanceLeaderHelper>(this);
    return m_leaderHelper.get();
}

const LeaderHelper* FamilyInstance::getLeaderHelper() const {
    // The cast is needed because the first call stores the new helper in the instance, even if
    // that call is made through a const reference.
    return const_cast<FamilyInstance*>(this)->getLeaderHelper();
}
