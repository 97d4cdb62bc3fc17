// The application's placement tool, without its user interface. The user points into a view, sees a preview of the
// component, and clicks.
#pragma once
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Views/Controls.h"
#include "Placement/PreviewDims.h"
#include "Placement/SnapPoint.h"
#include "Placement/SnapReferences.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"

// The user points at a storey; the type determines the component's height there.
class ToolSnap : public DBSnapPointPlaceAnInstanceHelper {
public:
    using DBSnapPointPlaceAnInstanceHelper::DBSnapPointPlaceAnInstanceHelper;
    // A storey at z = 10 and a default elevation of 3 give 13. The second argument isn't used.
    double getSnapElevation(const XYZ& point, double) const override { return point.z + getDefaultElevation(); }
    // Faces get the same treatment as walls.
    void applyLevelToFaceHostPoint(const Level* level, XYZ* point) const override {
        applyLevelToWallPoint(level, point);
    }
};

// In a plan, the level is that of the view.
class ToolPlacement : public PlaceAnInstanceHelper {
public:
    // The instance must already have its id in the document, as m_ids starts with it. Its type is
    // kept as a reference and has to outlive this object. What the instance cuts and whether it is
    // symmetric are read once here, and snapPoint passes them on for each host.
    ToolPlacement(ADocument* doc, DBView* view, FamilyInstance* instance)
        : PlaceAnInstanceHelper(doc, view, nullptr, findLevel(view)),
          m_type(*instance->getComputedSymbol()),
          m_cutsArcWalls(instance->instanceHasOnlyLinearCuts() || instance->instanceHasCutsForArch()),
          m_isSymmetric(areInstXRefsSymmAboutY(instance)),
          m_ids{instance->getId()} {}
    // False if the component doesn't fit there.
    bool click(const XYZ& point, Element* under, const XYZ* before = nullptr, Element* underBefore = nullptr) {
        // Straight up, unless a view supplies its own direction.
        XYZ direction(0, 0, 1), placed;
        if (getDBView())
            getDBView()->getViewDirections(nullptr, nullptr, &direction);
        HostHolder host;
        Owner<TempDimDataCache> dimensions;
        bool isHosted = false;
        // Replays the cursor's previous position first. The host and preview dimensions found
        // there are carried into the placement below. If that position can't be snapped, the click
        // goes on without preview dimensions.
        if (before) {
            // snapPoint has no parameter for the element under the cursor and reads m_under
            // instead, so this must be set before each snap.
            m_under = underBefore;
            if (!snapPoint(*before, direction, &placed, &host))
                placeAnInstanceUtils::snapPreviewDims(this, placed, &host, &dimensions, nullptr, nullptr, &isHosted,
                                                      true);
        }
        m_under = under;
        // Errors are nonzero, so the negation turns success into true.
        return !placeAnInstanceInternal(point, direction, &host, &dimensions, &placed, &isHosted);
    }

    // Finds where the component goes for a point on m_under. Without an element, or on a sketch
    // plane, the point is kept as it is. Otherwise the element must be able to host this type, and
    // the point is adjusted to the host and the level.
    Err snapPoint(const XYZ& point, const XYZ& direction, XYZOut snapped, HostHolder* host) override {
        if (asKindOf<SketchPlane>(m_under) || !m_under) {
            snapped = point;
            // Wraps the sketch plane, or null if there is nothing under the cursor.
            host->reset(new placeAnInstanceUtils::HostElemPtrOrPointOnFaceDriver(m_under));
            return Err_Success;
        }
        Element* chosen = nullptr;
        double base = 0.0;
        if (!FamInstUtil::canPlaceInHostElem(getADoc(), getDBView(), FamHost::FamilyHosts(getFamilyHostType()),
                                             m_cutsArcWalls, m_isSymmetric, m_under->getId(), &chosen, &base, nullptr,
                                             nullptr))
            return Err_Failure;
        // From here on the host is the element that canPlaceInHostElem chose, along with its base.
        // The elevation comes from the virtual getDefaultElevation, so pasted components use their
        // own.
        const ToolSnap snap(getDBView(), m_ids, getADoc(), chosen, getDefaultElevation(), m_type.getMinDepth(),
                            getModelPickEps(), base, 0.5 * getMinHeight(), m_type.isDefaultElevationForced(), true);
        // The snap works on copies of the point, the side and the level. The tool's own values are
        // only replaced once it has succeeded, so a failed snap leaves them as they were.
        XYZ adjusted = point;
        bool isLeftOut = getIsLeftOut();
        ElementId levelId = getLevelId();
        if (const Err err = placeAnInstanceUtils::snapPointInternal(snap, direction, host, &adjusted, snapped,
                                                                    &isLeftOut, &levelId))
            return err;
        setIsLeftOut(isLeftOut);
        setLevelId(levelId);
        return Err_Success;
    }
    // The first insert decides for all of them, so m_ids must not be empty. It asks for a flip of
    // the facing if that insert is on the left of its host, and never for one of the hand.
    Err flipForNewHost(Element*, const XYZ&) override {
        bool facing = getInsert(m_ids[0])->onLeftOfHost(), hand = false;
        return flipElementsIfNecessaryInternal(false, false, &facing, nullptr, &hand);
    }
    // Level and elevation come first. If they can't be found, the origin, the host parameter and
    // the type are not computed.
    Err computePlacementData(const XYZ& point, const InstanceLink& instance, const Element* host, XYZOut origin,
                             double* hostParam, double* elevation, ElementId* typeId, ElementId* levelId) override {
        if (const Err err = getCurLevelIdAndElevation(instance, host, elevation, levelId))
            return err;
        return getOriginParamAndSymbolId(point, instance, host, origin, hostParam, typeId);
    }

    bool isElevationAtMidHeight() const override { return false; }
    void onInstancesFlipped(bool, bool) override {}
    bool getHostOrientInfo(const InstanceLink&, XYZOut, XYZOut, XYZOut) override { return false; }
    // Reports success without writing to the dimensions or to the two numbers, so a caller must
    // not count on them being set.
    Err updatePreviewDims(const InstanceLink&, const Element*, double, double, Owner<TempDimDataCache>*, double*,
                          double*) override {
        return Err_Success;
    }
    bool clearsWorkPlaneWhenUnhosted() const override { return true; }
    void onInstanceMadePermanent(const InstanceLink&) override {}
    void onInstancePlaced(const XYZ&, const InstanceLink&) override {}
    Err finishPlacement(HostHolder*, double) override { return Err_Success; }
    bool needsOffsetPosUpdate() const override { return false; }
    bool needsPreviewRegen() const override { return true; }
    void onPreviewOriented() override {}
    Owner<FailureMessage>* getInsertFitFailureHolder() override { return nullptr; }
    const Arr<ElementId>& getInsertIds() const override { return m_ids; }
    // Lets a derived class replace the single id: PastedPlacement puts in those of all its copies.
    Arr<ElementId>& getInsertIds() override { return m_ids; }
    bool canCutArcWalls() const override { return m_cutsArcWalls; }
    bool areRefsSymmetricAboutY() const override { return m_isSymmetric; }
    double getMinHeight() const override { return m_type.getMinHeight(); }
    int getFamilyHostType() const override { return m_type.getFamilyHostType(0); }
    double getModelPickEps() const override { return 1e-5; }
    // A single component has no offset from the point that was clicked. PastedPlacement overrides
    // these functions with the offsets of each copy.
    double getHostParamDelta(ElementId) const override { return 0.0; }
    double getLevelOffsetDelta(ElementId) const override { return 0.0; }
    double getElevationDelta(ElementId) const override { return 0.0; }
    // Returned by reference, so the identity has to be a member and not a temporary.
    const Trf& getPlacementTrf() const override { return m_identity; }
    const Trf& getInstanceTrf(ElementId) const override { return m_identity; }

protected:
    virtual double getDefaultElevation() const { return m_type.getDefaultElevation(); }

private:
    // A view that isn't generated by a level, or no view at all, gives an empty id.
    static ElementId findLevel(const DBView* view) {
        const auto* level = view ? asKindOf<Level>(view->getGenElement()) : nullptr;
        return level ? level->getId() : ElementId();
    }

    const FamilySymbol& m_type;
    const bool m_cutsArcWalls, m_isSymmetric;
    Arr<ElementId> m_ids;
    const Trf m_identity;
    // Set by click before each snap and read by snapPoint. Null means that nothing is under the
    // cursor.
    Element* m_under = nullptr;
};

// Each click is a single undo step.
class PlacementTool {
public:
    PlacementTool(ADocument* doc, DBView* view, FamilySymbol* type) : m_doc(doc), m_view(view), m_type(type) {}

    // `before` is the previous position of the cursor, if any. Returns null, with nothing changed, if the component
    // can't be placed there.
    FamilyInstance* click(const XYZ& point, Element* under, const XYZ* before = nullptr,
                          Element* underBefore = nullptr) {
        // Opened before the type is activated, so that a rollback covers the activation too.
        Transaction transaction({}, m_doc, AString("Place a component"));
        if (!m_type->isActive()) {  // its default height is unknown until the type has been used
            m_type->activateForAPI();
            m_doc->regenerate(RegenerateOptions("PlacementTool"));
        }
        XYZ start = point;
        // The clicked point is only a provisional position. ToolPlacement needs an existing
        // instance to read the type and the cuts from, and then moves it to its host.
        FamilyInstance* instance = FamilyInstance::create(m_doc, start.data(), m_type->getId());
        instance->setTransientBeforeAddingToDocument();
        // The id is kept because the instance is looked up again after the commit.
        const ElementId id = m_doc->addElement(instance);
        if (!ToolPlacement(m_doc, m_view, instance).click(point, under, before, underBefore)) {
            m_doc->deleteElementAndChildren(id);
            transaction.rollBack();
            return nullptr;
        }
        // A nonzero result means that the commit failed, and then there is no instance to return.
        return transaction.commit() ? nullptr : m_doc->getElementAs<FamilyInstance>(id);
    }

private:
    ADocument* m_doc;
    DBView* m_view;
    FamilySymbol* m_type;
};
