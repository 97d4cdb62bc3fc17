// The analytical model of an instance: a separate element that represents the member in structural analysis.
#define A_SOURCE "Elem\\FamInst"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceCategories.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Loadwise/AnalyticalModel.h"
#include "Loadwise/DLLAccess_Loadwise.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "Pictal/GCurve.h"
#include "Pictal/GRep.h"
#include "Pictal/GVisitor.h"
#include "Structure/AnalyticalStep.h"
#include "Structure/InPlaceAnalyticalModel.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CallLater.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

namespace {

// Includes components of other categories that are used as columns.
bool isUsedAsColumn(const FamilyInstance& instance) {
    return FamilyInstance::getStructTypeFromSymbol_(instance.getMasterFamilySymbol(), &instance) ==
           StructuralType::Column;
}

// In-place components can be analysed along lines that were drawn with them.
bool canBeDrawnWithAnalyticalLines(const FamilyInstance& instance) {
    constexpr ElementId categories[] = {OST_Walls, OST_Floors, OST_StructuralFraming, OST_StructuralColumns,
                                        OST_StructuralFoundation};
    return isInPlace(&instance) && isOneOf(instance.getCategoryId(), categories);
}

}  // namespace

// ---- The model and its id --------------------------------------------------------------------------------------

ElementId FamilyInstance::getAnalyticalModelIdImpl_() const {
    if (m_oFamInstUserData)
        return m_oFamInstUserData->getAnalyticalModelId();
    if (const ElementId id = DLLAccess_Loadwise::getInstance().getAnalyticalModelId(this); id.isValid())
        return id;
    // For other components the model may exist without being linked.
    const ADocument* doc = getDocument();
    if (doc && getStructType() == StructuralType::NonStructural && canBeDrawnWithAnalyticalLines(*this))
        for (const ElementId id : ElemDepFunctions::getChildren(doc, getId()))
            if (const auto* model = doc->getElementAs<AnalyticalModelFamilyInstanceNonStructural>(id);
                model && model->getElementId() == getId())
                return id;
    return ElementId();
}

void FamilyInstance::setAnalyticalModelId_(ElementId id) {
    if (m_oFamInstUserData)
        m_oFamInstUserData->setAnalyticalModelId(id);
    else
        DLLAccess_Loadwise::getInstance().setAnalyticalModelId(this, id);
}

const AnalyticalModel* FamilyInstance::getAnalyticalModelImpl_() const {
    const ADocument* doc = getDocumentOfFamily();
    return doc ? doc->getElementAs<AnalyticalModel>(getAnalyticalModelId()) : nullptr;
}

AnalyticalModel* FamilyInstance::getAnalyticalModelForWriteImpl_() {
    return const_cast<AnalyticalModel*>(getAnalyticalModelImpl_());
}

// ---- Creating the model ----------------------------------------------------------------------------------------

namespace {

Owner<AnalyticalModel> makeModel(FamilyInstance* instance) {
    if (isInPlace(instance)) {
        if (!canBeDrawnWithAnalyticalLines(*instance) || instance->getAnalyticalModelLines(true, true).empty())
            return nullptr;
        instance->markAtomTouched(AtomType::Finish);
        return Owner<AnalyticalModel>(AnalyticalModelFamilyInstanceNonStructural::create(instance));
    }
    DLLAccess_Loadwise& analysis = DLLAccess_Loadwise::getInstance();
    switch (instance->getStructType()) {
        case StructuralType::Beam:
        case StructuralType::UnknownFraming:
            return Owner<AnalyticalModel>(analysis.createBeamModel(instance));
        case StructuralType::Brace:
            return Owner<AnalyticalModel>(analysis.createBraceModel(instance));
        case StructuralType::Column:
            return Owner<AnalyticalModel>(analysis.createColumnModel(instance));
        case StructuralType::Footing:
            return Owner<AnalyticalModel>(analysis.createFoundationModel(instance));
        case StructuralType::NonStructural:
            break;
    }
    return nullptr;
}

}  // namespace

Err FamilyInstance::createAnalyticalModelElement() {
    ADocument* doc = getDocumentOfFamily();
    if (!doc || getAnalyticalModelId().isValid() || isInAFamily())
        return Err_NotApplicable;
    if (isInPlace(this) && doc->getOwnerFamilyId() == getFamInstFamilyId())
        return Err_NotApplicable;  // it is being edited
    Owner<AnalyticalModel> made = makeModel(this);
    if (!made)
        return Err_Failure;
    if (isTransient())
        made->setTransientBeforeAddingToDocument();
    if (isDummy())
        made->setDummy(true);
    AnalyticalModel* model = made.release();
    const ElementId modelId = doc->addElement(model);
    preTouch();
    if (DLLAccess_Loadwise::getInstance().acceptInstance(this)) {
        doc->deleteElementDeferred(modelId);
        return Err_Failure;
    }
    setAnalyticalModelId(modelId);
    if (!getAnalyticalModelId().isValid()) {
        doc->deleteElementDeferred(modelId);
        return Err_Failure;
    }
    const StructuralType::Enum type = getStructType();
    DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    if (model->shouldHaveAnalyticalCell() && (type == StructuralType::Column || type == StructuralType::Beam))
        structure.addAnalyticalCell(model);
    if (const int step = model->getMainGeomStepId_(); step != -1)
        model->markAtomTouched(AtomType::GeomStep, step);
    return Err_Success;
}

// ---- Automatic models for members --------------------------------------------------------------------------------

namespace {

// In-place components can be structural without being members.
bool isStructure(const FamilyInstance& instance) {
    return FamilyInstance::getStructTypeFromSymbol_(instance.getMasterFamilySymbol(), &instance) !=
               StructuralType::NonStructural ||
           canBeDrawnWithAnalyticalLines(instance);
}

void addModel(FamilyInstance* instance) {
    if (instance->isInAFamily())
        A_WARN("Somebody added an AddAnalyticalGStep for a family-owned FamInst.");
    else
        instance->addStructuralAnalyticalGeomStep();
}
// The step that finds a model missing can't add it, because elements can't be added during regeneration.
using AddAnalyticalGStep = ElementCallback<addModel, CallbackBeforeNextCall>;

}  // namespace

void FamilyInstance::addStructuralAnalyticalGeomStep() {
    if (isStructure(*this) && !createAnalyticalModelElement())
        markAtomTouched(AtomType::Finish);
}

void requestAnalyticalModel(const FamilyInstance& instance) {
    if (instance.isInAFamily() || !isStructure(instance) || instance.getAnalyticalModelId().isValid() ||
        (isInPlace(&instance) && instance.getAnalyticalModelLines(true, true).empty()))
        return;
    Owner<FailureMessage> failure(new FailureMessage(AnalyticalModelFailures::CannotCreateAnalyticalGeometry));
    failure->setMessageString(AString());
    failure->setRefsToShow(instance.getId());
    instance.getDocument()->postAfterExecutionCallback(
        Owner<AfterExecutionCallback>(new AddAnalyticalGStep(instance.getId())), std::move(failure));
}

// ---- Projection planes -----------------------------------------------------------------------------------------

Err FamilyInstance::setBottomAnalyticalPlane(ElementId id, bool) {
    if (!isUsedAsColumn(*this))
        return Err_NotFound;
    if (isDummy() && id.isValid())
        id = ElementId(AnalyticalPlaneCode::ColumnBottomOwn);
    if (id == m_analyticalBottomPlaneId)
        return Err_Success;
    preTouch();
    AnalyticalModel* model = getAnalyticalModelForWriteImpl_();
    m_analyticalBottomPlaneId =
        model ? model->translateAndMigrateAnalyticalProjection(AnalyticalDirection::ColumnBottom, id) : id;
    return Err_Success;
}

Err FamilyInstance::setTopAnalyticalPlane(ElementId id, bool touch) {
    const bool column = isUsedAsColumn(*this);
    if (isDummy() && id != ElementId())
        id = column ? ElementId(AnalyticalPlaneCode::ColumnTopOwn) : ElementId(AnalyticalPlaneCode::BeamOwn);
    if (id == m_analyticalTopPlaneId)
        return Err_Success;
    preTouch();
    AnalyticalModel* model = getAnalyticalModelForWriteImpl_();
    const auto direction = column ? AnalyticalDirection::ColumnTop : AnalyticalDirection::Vertical;
    m_analyticalTopPlaneId = model ? model->translateAndMigrateAnalyticalProjection(direction, id) : id;
    if (touch && !column && !model)
        markAtomTouched(AtomType::Param, STRUCTURAL_ANALYTICAL_PROJECT_MEMBER_PLANE);
    return Err_Success;
}

void FamilyInstance::setAnalyticalPlanesMigrated() {
    m_analyticalTopPlaneId = m_analyticalBottomPlaneId = ElementId(AnalyticalPlaneCode::HorizontalShift2);
}

// ---- Lines drawn for analysis ----------------------------------------------------------------------------------

namespace {

class AnalyticalModelGVisitor : public GVisitor {
public:
    AnalyticalModelGVisitor(ElementId first, ElementId second, Arr<const GCurve*>* curves)
        : m_styles{first, second}, m_curves(curves) {}
    AnalyticalModelGVisitor(const AnalyticalModelGVisitor& outer, const GNode* node)
        : GVisitor(outer, node), m_styles{outer.m_styles[0], outer.m_styles[1]}, m_curves(outer.m_curves) {}

    int visitNested(const GNode* node) override {
        AnalyticalModelGVisitor nested(*this, node);
        return kActions.run(nested, node);
    }
    int visitNode(const GNode* node) override { return kActions.run(*this, node); }

private:
    static int collect(GVisitor& visitor, const GNode* node) {
        auto& self = static_cast<AnalyticalModelGVisitor&>(visitor);
        for (const ElementId style : self.m_styles)
            if (style.isValid() && node->getGStyleId() == style)
                self.m_curves->push_back(static_cast<const GCurve*>(node));
        return 0;
    }
    static const GVisitorActionMap kActions;

    ElementId m_styles[2];
    Arr<const GCurve*>* m_curves;
};

const GVisitorActionMap AnalyticalModelGVisitor::kActions([](GVisitorActionMap& map) {
    map.set(GNodeType::GCurve, &AnalyticalModelGVisitor::collect);
    map.set(GNodeType::Kind27, [](GVisitor& visitor, const GNode* node) { return node->traverseSubnodes(visitor); });
});

}  // namespace

Arr<const GCurve*> FamilyInstance::getAnalyticalModelLines(bool first, bool second) const {
    Arr<const GCurve*> curves;
    const GRep* graphics = getGRep() ? getGRepFromSymbol() : nullptr;
    if ((!first && !second) || !graphics)
        return curves;
    ElementId styles[2], shape;
    getAnalyticalCategoryStyleIds(*getDocument()->getStyleSettings()->getCategoryTable(), getCategoryId(), &styles[0],
                                  &styles[1], &shape);
    if (!shape.isValid())
        return curves;
    AnalyticalModelGVisitor visitor(first ? styles[0] : ElementId(), second ? styles[1] : ElementId(), &curves);
    visitor.visitNode(graphics);
    return curves;
}

Arr<GCurve*> FamilyInstance::getAnalyticalModelLinesForWrite(bool first, bool second) {
    if (Element* type = getComputedSymbol())
        type->preTouch();
    Arr<GCurve*> curves;
    for (const GCurve* curve : getAnalyticalModelLines(first, second))
        curves.push_back(const_cast<GCurve*>(curve));
    return curves;
}

void FamilyInstance::setHideAnalyticalCurvesInInPlaceFamilies() {
    if (!canBeDrawnWithAnalyticalLines(*this))
        return;
    const auto shows = [](const GCurve* curve) { return !curve->isHidden(); };
    const Arr<const GCurve*> lines = getAnalyticalModelLines(true, true);
    if (std::any_of(lines.begin(), lines.end(), shows))
        for (GCurve* curve : getAnalyticalModelLinesForWrite(true, true))
            curve->setDisplayCode(DisplayCode::Hidden);
}

ElementId DLLAccess_TarnholdImpl::getAnalyticalCategory(const Element* physical) {
    const auto* instance = asKindOf<const FamilyInstance>(physical);
    ElementId category;
    if (instance && isStructure(*instance))
        mapPhysicalToAnalyticalCategory(instance->getCategoryId(), &category, nullptr);
    return category;
}
