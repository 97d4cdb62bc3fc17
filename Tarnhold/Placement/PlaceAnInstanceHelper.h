// One placement: from a point, which the user has shown or where a pasted component lies, to components that have a
// host, a place on it, a level, a height and a side to look to.
//
// The order is fixed (placeAnInstanceInternal); what a placement does in its own way are virtual operations. A tool
// with a preview derives a helper of its own. DBPlaceAnInstanceHelper places without a user.
#pragma once

#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Document/ProxyLink.h"

class ADocument;
class DBView;
class Element;
class FailureMessage;
class FamilyInstance;
class FindNewHostArgs;
class GView;
class TempDimDataCache;

namespace placeAnInstanceUtils {

// What a placement has found to stand on: an element, or a point on a face.
class HostElemPtrOrPointOnFaceDriver {
public:
    explicit HostElemPtrOrPointOnFaceDriver(Element* host) : m_host(host) {}
    explicit HostElemPtrOrPointOnFaceDriver(PointOnFaceDriver* driver) : m_driver(driver) {}  // taken over

    Element* getHostElem() const { return m_host.get(); }  // null when it is gone
    const PointOnFaceDriver* getPointOnFaceDriver() const { return m_driver.get(); }
    Owner<PointOnFaceDriver> relinquishPointOnFaceDriver() { return std::move(m_driver); }

private:
    ProxyLink<Element> m_host;
    Owner<PointOnFaceDriver> m_driver;
};

// With the parts of an instance and, when it stands on one that was only there for the preview, its work plane.
void makeElemPermanent(ADocument* doc, Element* element);

}  // namespace placeAnInstanceUtils

class PlaceAnInstanceHelper {
public:
    using HostHolder = Owner<placeAnInstanceUtils::HostElemPtrOrPointOnFaceDriver>;
    using InstanceLink = WeakPointer<FamilyInstance>;

    // The views may be null.
    PlaceAnInstanceHelper(ADocument* doc, DBView* view, const GView* graphicsView, ElementId levelId);
    virtual ~PlaceAnInstanceHelper();

    ADocument* getADoc() const { return m_doc; }
    DBView* getDBView() const;      // null when there is none any more
    ElementId getDBViewId() const;  // -1 without a view
    const GView* getGView() const { return m_graphicsView; }
    ElementId getLevelId() const { return m_levelId; }
    void setLevelId(ElementId levelId) { m_levelId = levelId; }
    // To which side of their host the instances look.
    bool getIsLeftOut() const { return m_isLeftOut; }
    void setIsLeftOut(bool isLeftOut) { m_isLeftOut = isLeftOut; }

    // The whole placement. Only the direction is a value: all others are written, and none may be null. The flag says
    // whether the instances have a host already. Err_InvalidInput when something is missing, Err_Failure when they
    // cannot stand here; what was changed until then is the caller's to take back.
    Err placeAnInstanceInternal(const XYZ& point, const XYZ& viewDirection, HostHolder* host,
                                Owner<TempDimDataCache>* dimensions, XYZOut placed, bool* isHosted);

    // Flips all instances until the facing differs from the wanted side as asked, and the hand is the wanted one.
    Err flipElementsIfNecessaryInternal(bool wantedFacing, bool wantedHand, bool* facing, bool* wasFacingFlipped,
                                        bool* hand);

    // For an instance at a point: how far the placement lifts it, if need be to another level; and where on its host it
    // comes to stand. The origin may be null.
    Err getCurLevelIdAndElevation(const InstanceLink& instance, const Element* host, double* elevation,
                                  ElementId* levelId);
    Err getOriginParamAndSymbolId(const XYZ& point, const InstanceLink& instance, const Element* host, XYZOut origin,
                                  double* hostParam, ElementId* typeId);

    // ---- The steps in which placements differ ---------------------------------------------------------------------
    virtual bool isElevationAtMidHeight() const = 0;  // the point is in the middle of the instance, not at its foot
    // The facing is to stay when the host changes.
    virtual Err flipForNewHost(Element* newHost, const XYZ& point) = 0;
    virtual void onInstancesFlipped(bool facing, bool hand) = 0;
    // Level, height, place and type of one instance when the placement is at the point. The level is preset.
    virtual Err computePlacementData(const XYZ& point, const InstanceLink& instance, const Element* host, XYZOut origin,
                                     double* hostParam, double* elevation, ElementId* typeId, ElementId* levelId) = 0;
    // The axes of the host and a direction on it, as an editor has them. False: the instance keeps its own.
    virtual bool getHostOrientInfo(const InstanceLink& instance, XYZOut hostX, XYZOut hostZ, XYZOut refDir) = 0;
    // May change the height above the level and the place along the host for the instances that follow.
    virtual Err updatePreviewDims(const InstanceLink& instance, const Element* host, double hostParam, double elevation,
                                  Owner<TempDimDataCache>* dimensions, double* heightAboveLevel,
                                  double* paramOnHost) = 0;
    virtual bool clearsWorkPlaneWhenUnhosted() const = 0;
    virtual Err snapPoint(const XYZ& point, const XYZ& viewDirection, XYZOut snapped, HostHolder* host) = 0;
    virtual void onInstanceMadePermanent(const InstanceLink& instance) = 0;
    virtual void onInstancePlaced(const XYZ& point, const InstanceLink& instance) = 0;
    virtual Err finishPlacement(HostHolder* host, double hostParam) = 0;
    virtual bool needsOffsetPosUpdate() const = 0;
    virtual bool needsPreviewRegen() const = 0;
    virtual void onPreviewOriented() = 0;
    virtual Owner<FailureMessage>* getInsertFitFailureHolder() = 0;  // null: the document gets the warning

    // ---- What is placed -------------------------------------------------------------------------------------------
    virtual const Arr<ElementId>& getInsertIds() const = 0;
    virtual Arr<ElementId>& getInsertIds() = 0;
    virtual bool canCutArcWalls() const = 0;
    virtual bool areRefsSymmetricAboutY() const = 0;
    virtual double getMinHeight() const = 0;
    virtual int getFamilyHostType() const = 0;  // a value of FamHost; -1 when the type has none
    virtual double getModelPickEps() const = 0;
    // How far an instance lies from the point of the placement: along the host; up, if need be onto another level; up
    // in any case; and in a frame of the placement.
    virtual double getHostParamDelta(ElementId instanceId) const = 0;
    virtual double getLevelOffsetDelta(ElementId instanceId) const = 0;
    virtual double getElevationDelta(ElementId instanceId) const = 0;
    virtual const Trf& getPlacementTrf() const = 0;
    virtual const Trf& getInstanceTrf(ElementId instanceId) const = 0;

    FamilyInstance* getInsert(ElementId id) const;  // null, with a warning, for what is no instance
    // Whether the instances stand on a wall with a shape of its own: they know their place on one of its faces.
    bool isOnShapedWall(const Element* host) const;

private:
    ADocument* m_doc;
    ProxyLink<DBView> m_view;
    const GView* m_graphicsView;
    ElementId m_levelId;
    bool m_isLeftOut = true;
};

// Places one instance that is in the document already, such as one that was pasted, in a host at the point.
class DBPlaceAnInstanceHelper : public PlaceAnInstanceHelper {
public:
    // The source host is the one of the instance that was copied; the arguments, which may be null, are those of the
    // paste.
    DBPlaceAnInstanceHelper(ADocument* doc, DBView* view, const GView* graphicsView, ElementId levelId,
                            const InstanceLink& instance, ElementId sourceHostId, bool useDefaultElevation,
                            FindNewHostArgs* args);

    bool isElevationAtMidHeight() const override { return false; }
    Err flipForNewHost(Element* newHost, const XYZ& point) override;
    void onInstancesFlipped(bool, bool) override {}
    Err computePlacementData(const XYZ& point, const InstanceLink& instance, const Element* host, XYZOut origin,
                             double* hostParam, double* elevation, ElementId* typeId, ElementId* levelId) override;
    bool getHostOrientInfo(const InstanceLink& instance, XYZOut hostX, XYZOut hostZ, XYZOut refDir) override;
    Err updatePreviewDims(const InstanceLink&, const Element*, double, double, Owner<TempDimDataCache>*, double*,
                          double*) override {
        return Err_Success;
    }
    bool clearsWorkPlaneWhenUnhosted() const override { return false; }
    // Err_Failure, and nothing changed, when there is no other host than the instance has.
    Err snapPoint(const XYZ& point, const XYZ& viewDirection, XYZOut snapped, HostHolder* host) override;
    void onInstanceMadePermanent(const InstanceLink&) override {}
    void onInstancePlaced(const XYZ&, const InstanceLink&) override {}
    Err finishPlacement(HostHolder*, double) override { return Err_Success; }
    bool needsOffsetPosUpdate() const override { return false; }
    bool needsPreviewRegen() const override { return false; }
    void onPreviewOriented() override {}
    Owner<FailureMessage>* getInsertFitFailureHolder() override { return nullptr; }

    const Arr<ElementId>& getInsertIds() const override { return m_insertIds; }
    Arr<ElementId>& getInsertIds() override { return m_insertIds; }
    bool canCutArcWalls() const override { return m_canCutArcWalls; }
    bool areRefsSymmetricAboutY() const override { return m_areRefsSymmetric; }
    double getMinHeight() const override { return m_minHeight; }
    int getFamilyHostType() const override { return m_hostType; }
    double getModelPickEps() const override;
    double getHostParamDelta(ElementId) const override { return 0.0; }
    double getLevelOffsetDelta(ElementId) const override { return 0.0; }
    double getElevationDelta(ElementId) const override { return 0.0; }
    const Trf& getPlacementTrf() const override { return m_placementTrf; }
    const Trf& getInstanceTrf(ElementId) const override;

private:
    void resolvePasteLevelId(const InstanceLink& instance, ElementId* levelId) const;
    bool findOtherHost(const FamilyInstance& instance, const XYZ& point, ElementId* hostId, double* baseHeight) const;
    ElementId getPreferredHostId(ElementId currentHostId) const;

    int m_hostType = -1;
    bool m_canCutArcWalls = false;
    bool m_areRefsSymmetric = false;
    double m_minDepth = 0.0;
    double m_minHeight = 0.0;
    double m_defaultElevation = 0.0;
    bool m_isDefaultElevationForced = false;
    bool m_usesDefaultElevation;
    Trf m_placementTrf;
    ElementId m_sourceHostId;
    FindNewHostArgs* m_findNewHostArgs;
    Arr<ElementId> m_insertIds;  // the one instance
};
