// Builds the graphics of a family instance, either as a new tree for the caller or inside the
// representation stored in the element. After some early checks, the shape comes from a fabricated
// group (new trees only), from the instance's own solids, or from a node that refers to its type.
// Nested parts, annotation content, connector points and end controls join the same tree. For own
// solids, the stored way adds the type's curves before the geometry steps adjust them, and the
// other way copies the result.
#define A_SOURCE "Elem\\FamInstGRepUtil"
#include "Graphics/CommonFamInstGRepUtil.h"

#include "Connectors/FamilyInstanceConnectorManager.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "Formex/Geometry.h"
#include "Graphics/AnnotationContent.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Pictal/GCopyTrfVisitor.h"
#include "Pictal/GFilter.h"
#include "Pictal/GInstance.h"
#include "Pictal/GLine.h"
#include "Pictal/GOutliner.h"
#include "Positioning/GeomPosTools.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"

namespace {

DebugModes::DebugMode s_noFramingHandles(
    "StructFramShapeHandlesDisabled", 5,
    "Disable beams and braces ends shape handles for manipulating extension/cutback parameters.");

constexpr unsigned kRenderFile = 0x2000;                       // a flag of the representation
constexpr unsigned kIsSubInstance = 16, kHasSubInstances = 8;  // flags for nested parts
constexpr int kSubInstanceMarker = 10;
// A drag line reaches this far up and down from the column's end, so an end at height 10 gets a
// line from 9.999 to 10.001.
constexpr double kHalfDragLine = 0.001;

// Adds the content that every representation needs.
void addEndControls(const FamilyInstance& instance, GRep* graphics) {
    if (instance.isCurveDrivenColumn())
        addColumnEndDragControlLines(&instance, graphics);
    const FamInstUserData* data = instance.getFamInstUserData();
    if (data && instance.isCurveDrivenFramer() && !s_noFramingHandles && !GeomPosTools::isCutAway(instance))
        data->addShapeHandles(&instance, graphics);
}

// Works through the end steps, which is why it needs a writable instance. The stored way calls it
// for instances with their own geometry. An end without a step is passed over.
void addJoinedEndControls(FamilyInstance* instance) {
    if (instance->getCategoryId() == OST_StructuralFraming &&
        StructJoinCleanup::shouldHaveJoinGeometryCleaned(instance))
        for (int end = 0; end < 2; ++end)
            if (AdjustEndGStep* step = AdjustEndGStep::getAdjustEndGStepForWrite(instance, end))
                step->addShapeHandlesToGRep();
}

// Callers must have checked the type for null. Inside a family's own document, instances of that
// same family are left out, and so are inactive types. A preview is drawn even without the host it
// would otherwise need.
bool canBeDrawn(const FamilyInstance& instance, const FamilySymbol& type) {
    const Family* family = type.getSymbolFamily();
    if (!family)
        return A_WARNED(false, "No family");
    return instance.getDocument()->getOwnerFamilyId() != family->getId() && type.isActive() &&
           (hasNecessaryHost(instance) || type.isPreview());
}

bool isOnlyForItsView(const FamilyInstance& instance) {
    const ElementId category = instance.getCategoryId();
    return category == OST_TitleBlocks || category == OST_GenericAnnotation;
}

// `offset` is joined to the transformation of this node, so the graphics shared through the type
// stay as they are. The marker is set for nested parts alone.
void attachTypeGraphics(const FamilyInstance& instance, const Trf* offset, GRep* graphics) {
    Owner<GInstance> node(new GInstance(instance.getInstanceInfo()));
    if (offset)
        node->concatTrf(*offset);
    node->setTag(instance.getGInstanceId());
    if (instance.getSuperInstanceId().isValid())
        node->setMarker(kSubInstanceMarker);
    if (const FamInstUserData* data = instance.getFamInstUserData())
        data->setGStyleIdForStructUsage(&instance, node.get());
    graphics->attachSubNode(std::move(node));
}

// Relies on canBeDrawn having succeeded earlier, which guarantees that the type has a family. For
// other categories the flag is left as it was.
void markRenderedPlant(const FamilyInstance& instance, GRep* graphics) {
    const ElementId category = instance.getCategoryId();
    if (category == OST_Planting || category == OST_Entourage)
        graphics->setFlag(kRenderFile, instance.getComputedSymbol()->getSymbolFamily()->getRenderModelType() ==
                                           RenderModelType::RenderFile);
}

// Adds everything except the shape itself.
void addRest(const FamilyInstance& instance, const DBView* view, GRep* graphics) {
    addSubInstanceRefsToGRep(&instance, graphics);
    addAnnotationContentToGRep(&instance, graphics, view);
    markRenderedPlant(instance, graphics);
    if (!instance.isElementViewSpecific())
        if (const auto* connectors = asKindOf<FamilyInstanceConnectorManager>(instance.getConnectorManager()))
            if (Owner<GGroup> points = connectors->generateGGroupConnectorPoints())
                graphics->attachSubNode(std::move(points));
    addEndControls(instance, graphics);
}

// Null if nothing is stored. The copy is complete and untransformed, so the `offset` of
// generateInstanceGRepBase has no effect on instances drawn from their own geometry.
Owner<GRep> copyOwnGRep(const FamilyInstance& instance) {
    if (!instance.getGRep())
        return nullptr;
    CopyGVisitorHelper keepAll;
    GCopyTrfVisitor visitor(Trf(), false, &keepAll);
    Owner<GRep> copy = copyGNodeToGRep(instance.getGRep(), visitor);
    const FamInstUserData* data = instance.getFamInstUserData();
    // The style goes to the first type node of the copy, so the stored representation stays
    // unchanged. The condition also covers a failed copy, for which `copy` is null.
    for (int i = 0; copy && data && i < copy->numSubNodes(); ++i)
        if (copy->getSubNode(i)->getNodeType() == GNodeType::GInstance) {
            data->setGStyleIdForStructUsage(&instance, copy->getSubNode(i));
            break;
        }
    return copy;
}

}  // namespace

Owner<GRep> CommonFamInstGRepUtil::generateInstanceGRepBase(const FamilyInstance* instance, const DBView* view,
                                                            bool skipFabricationShape, const Trf* offset) {
    const FamilySymbol* type = instance->getComputedSymbol();
    if (!type || (isOnlyForItsView(*instance) && !instance->isElementViewSpecific()))
        return nullptr;
    const FamInstUserData* data = instance->getFamInstUserData();
    const FamInstUserData::BuildGroup build =
        data && !skipFabricationShape ? data->getBuildFabricationShapeForViewFn(view, instance) : nullptr;
    // The build function may return null, and then the instance falls back to its own geometry or
    // to its type.
    Owner<GGroup> fabricated = build ? build(view, instance) : nullptr;
    if (!fabricated && instanceHasOwnGeometry(instance))
        return copyOwnGRep(*instance);
    // Instances drawn from their own geometry have already returned, so these checks concern the
    // fabricated shape and the type node.
    if (!canBeDrawn(*instance, *type))
        return nullptr;

    Owner<GRep> graphics(instance->createBaseGRep());
    if (fabricated) {
        graphics->attachSubNode(std::move(fabricated));
        if (view && view->getViewType() == ViewType::ThreeD)
            graphics->setFlag(NodeFlag::Fabrication);
        // The fabricated group replaces the solids, so the type contributes the rest of its
        // graphics. The curves must be in the tree before the steps can adjust them.
        embedCopiedSymbolGRep(instance, graphics.get());
        adjustGRepCurvesByGeomSteps(instance, graphics.get());
    } else {
        attachTypeGraphics(*instance, offset, graphics.get());
    }
    addRest(*instance, view, graphics.get());
    return graphics;
}

GRep* CommonFamInstGRepUtil::generateStoredGRepBase(FamilyInstance* instance) {
    const FamilySymbol* type = instance->getComputedSymbol();
    if (!type || (isOnlyForItsView(*instance) && !instance->isElementViewSpecific()) ||
        getVisTypeOfFamInst(instance) == FamElemVisType::Planar)
        return nullptr;
    if (instanceHasOwnGeometry(instance)) {
        GRep* graphics = instance->getGRepForWrite();
        // Adds to what is already stored and needs no attachTypeGraphics: the solids are there,
        // and embedCopiedSymbolGRep supplies the type's curves. The result is null if nothing is
        // stored.
        if (graphics) {
            embedCopiedSymbolGRep(instance, graphics);
            adjustGRepCurvesByGeomSteps(instance, graphics);
            addSubInstanceRefsToGRep(instance, graphics);
            addEndControls(*instance, graphics);
            addJoinedEndControls(instance);
        }
        return graphics;
    }
    if (!canBeDrawn(*instance, *type))
        return nullptr;
    GRep* graphics = instance->getOrCreateAndAddBaseGRep();
    attachTypeGraphics(*instance, nullptr, graphics);
    addRest(*instance, nullptr, graphics);
    return graphics;
}

// ---- Nested parts ----------------------------------------------------------------------------------------------

namespace {

// Always visible, unless restricted by the type of the containing instance.
FamElemVisibility getVisibilityOfPart(const FamilyInstance& part, const FamilyInstance& outer) {
    // Two lookups lead to the answer: the outer instance's table turns the part's id into an
    // index, and the outer type's data turns the index into a descriptor. If part 501 has index 2,
    // entry 2 of the type decides. A failed lookup warns and returns -1, which stands for no
    // restriction.
    const FamElemVisibility always(-1);
    const int* index = kvo::find(outer.getSubInstTable(), part.getId());
    if (!index) {
        A_WARN_SEVERITY(5, "Subinstance id not in superinst table");
        return always;
    }
    const FamilySymbol* type = outer.getComputedSymbol();
    const FamSubInstDescriptor* descriptor = type ? kvo::find(type->getSubInstData(), *index) : nullptr;
    if (descriptor)
        return descriptor->m_visibility;
    A_WARN(AString::format("Subinst data not in symbol: subId = %d, idx = %d, superId = %d", part.getId().getInt(),
                           *index, outer.getId().getInt()));
    return always;
}

}  // namespace

bool hasNecessaryHost(const FamilyInstance& instance) {
    return instance.getComputedSymbol()->isStandAlone() || instance.getHostElem() ||
           isStandaloneCurtainPanel(&instance);
}

bool isFabricatedIn(const FamilyInstance& instance, const DBView* view) {
    const FamInstUserData* data = instance.getFamInstUserData();
    return data && data->getBuildFabricationShapeForViewFn(view, &instance);
}

bool isSubInstanceVisibleInView(const FamilyInstance* instance, const DBView* view) {
    const FamilyInstance* outer = instance->getSuperInstance();
    if (!outer)
        return true;
    // Goes outwards first, so a hidden container hides the parts inside it. With C in B in A, A
    // counts as visible, B is tested against A's type, and then C against B's. The outermost
    // instance's own visibility isn't examined here.
    if (!isSubInstanceVisibleInView(outer, view))
        return false;
    const FamElemVisibility visibility = getVisibilityOfPart(*instance, *outer);
    if (visibility.isEqual(FamElemVisibility(-1)))
        return true;
    if (visibility.isUndefined())
        return A_WARNED(true, "famElemVisibility is undef");
    const FamilySymbol* type = instance->getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    // Parts of 2D families are filtered by detail level alone. The rest, including parts whose
    // type or family is unknown, use the projection filter.
    const Owner<GFilter> filter = family && family->is2d() ? visibility.createDetailLevelOnlyGFilter()
                                                           : visibility.createProjGFilterForGeom(false);
    return filter->isGoodView(view->initGFilterTestData(instance));
}

void addSubInstanceRefsToGRep(const FamilyInstance* instance, GRep* graphics) {
    if (!graphics) {
        A_WARN("No pGRep");
        return;
    }
    // Starts from the flags already set, so other bits survive. A part that has parts itself gets
    // 16 | 8 = 24.
    unsigned flags = graphics->getSubInstanceFlags();
    if (instance->getSuperInstanceId().isValid())
        flags |= kIsSubInstance;
    if (!instance->getSubInstTable().empty())
        flags |= kHasSubInstances;
    graphics->setSubInstanceFlags(flags);
    const ADocument* doc = instance->getDocument();
    for (const auto& [id, index] : instance->getSubInstTable()) {
        const auto* part = doc->getElementAs<FamilyInstance>(id);
        if (!part) {
            A_WARN("Sub-instance is gone");
            continue;
        }
        Outline box;
        // An invisible part gets no placeholder. A model part needs a bounding box, whereas a
        // view-specific one is accepted without, since the || stops before asking for the box.
        if (!part->isInvisible() && (part->isElementViewSpecific() || part->getBBox(&box)))
            graphics->attachSubNode(new GComponentRef(InstanceInfo(doc, id)));
    }
}

// ---- Columns ---------------------------------------------------------------------------------------------------

void addColumnEndDragControlLines(const FamilyInstance* instance, GRep* graphics) {
    const StructColumnCurveDriver* driver = instance ? instance->getStructColumnCurveDriver() : nullptr;
    if (!driver || !graphics) {
        A_WARN("Bad arguments");
        return;
    }
    if (driver->getColumnType() == SlantedOrVericalColumnType::CT_AngleDriven)
        return;
    // One missing tag, shown by -1, is enough to reserve tags. This writes to the column although
    // it is passed as const, and it must precede the loop, which puts the tags on the lines.
    if (driver->getDragCtrlTag(0) == -1 || driver->getDragCtrlTag(1) == -1) {
        auto* column = const_cast<FamilyInstance*>(instance);
        column->getStructColumnCurveDriverForWrite()->reserveTagsIfNecessary(column);
    }
    XYZ ends[2];
    if (instance->getEnds(&ends[0], &ends[1]) != Err_Success)
        return;
    const ADocument* doc = instance->getDocument();
    for (int end = 0; end < 2; ++end) {
        // End 0 is the bottom and end 1 the top. An end that is attached, or whose reference level
        // doesn't exist, is passed over, so a column gets zero, one or two lines.
        const bool isAttached =
            end == 0 ? instance->bottomIsAttachedAndActive(true) : instance->topIsAttachedAndActive(true);
        if (isAttached || !doc->getElement(driver->getRefLevelId(end)))
            continue;
        Owner<GNode> line(new GLine(ends[end] - XYZ(0, 0, kHalfDragLine), ends[end] + XYZ(0, 0, kHalfDragLine)));
        // Clears the bits 0x200, 0x100 and 0x40, sets 0x400, 0x80, 0x20 and 0x4, and keeps the
        // rest: 0x341 becomes 0x4A5.
        line->setFlags((line->getFlags() & ~0x340u) | 0x4A4u);
        line->setTag(driver->getDragCtrlTag(end));
        graphics->attachSubNode(std::move(line));
    }
}

// ---- Instances with their own solids ---------------------------------------------------------------------------

namespace {
struct LeaveOutSolids : CopyGVisitorHelper {
    bool enterGNode(const GNode* node) override { return !asKindOf<Geometry>(node); }
};
}  // namespace

void embedCopiedSymbolGRep(const FamilyInstance* instance, GGroup* graphics) {
    const CopyGeomToInstGStep* step = CopyGeomToInstGStep::getCopyStep(instance);
    const GRep* ofType = instance->getGRepFromSymbol();
    // An instance without a copy step goes on; one whose step is below stage 2 gets nothing.
    if (!ofType || (step && step->getStage() < 2))
        return;
    LeaveOutSolids curvesOnly;  // the solids were copied by the step; drawing them would hide the cuts
    GCopyTrfVisitor visitor(Trf(), true, &curvesOnly);
    Owner<GNode> copy = visitor.copy(ofType);
    if (!copy || copy->numSubNodes() == 0)
        return;
    if (!asKindOf<GRep>(copy.get())) {
        A_WARN("Failed to make copied symbol GRep");
        return;
    }
    Owner<GRep> curves(static_cast<GRep*>(copy.release()));
    // Slanted columns are cut off level at their ends, but their reference planes aren't.
    const kvo::Closure1<const GNode*, bool> isExcluded = [](const GNode* it) {
        return it->hasFlag(NodeFlag::ReferenceFace);
    };
    if (instance->isCurveDrivenColumn())
        GOutliner::computeAndSetBBox(curves.get(), nullptr, &isExcluded);
    Owner<GInstance> node(new GInstance(instance->getInstanceInfo()));
    node->setTag(instance->getGInstanceId());
    node->embedViewSpecificSymbolGRep(std::move(curves));
    graphics->attachSubNode(std::move(node));
}

void adjustGRepCurvesByGeomSteps(const FamilyInstance* instance, GRep* graphics) {
    // The lists are handled in this order, and the steps work on the same graphics, so later steps
    // see what earlier ones changed.
    for (const int list : {3, 4, 5})
        for (const GeomStep* step : instance->getGeomSteps().getGList(list))
            step->adjustGRepCurves(graphics);
}
