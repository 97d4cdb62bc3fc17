// Places instances at a point, given by the user or by the position of a pasted component: determines their host, their
// position on it, their level and height, and which way they face.
//
// placeAnInstanceInternal runs the steps in a fixed order; virtual functions cover the differences between placements.
// Tools with a preview derive their own helper. DBPlaceAnInstanceHelper places without user input.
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

// What the instances are placed on: an element, or a point on a face.
class HostElemPtrOrPointOnFaceDriver {
public:
    explicit HostElemPtrOrPointOnFaceDriver(Element* host) : m_host(host) {}
    explicit HostElemPtrOrPointOnFaceDriver(PointOnFaceDriver* driver) : m_driver(driver) {}  // takes ownership

    Element* getHostElem() const { return m_host.get(); }  // null if it has been deleted
    const PointOnFaceDriver* getPointOnFaceDriver() const { return m_driver.get(); }
    Owner<PointOnFaceDriver> relinquishPointOnFaceDriver() { return std::move(m_driver); }

private:
    ProxyLink<Element> m_host;
    Owner<PointOnFaceDriver> m_driver;
};

// Includes the parts of an instance, and its work plane if that was created for the preview.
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
    DBView* getDBView() const;      // null if it has been deleted
    ElementId getDBViewId() const;  // -1 if there is no view
    const GView* getGView() const { return m_graphicsView; }
    ElementId getLevelId() const { return m_levelId; }
    void setLevelId(ElementId levelId) { m_levelId = levelId; }
    // Which side of their host the instances face.
    bool getIsLeftOut() const { return m_isLeftOut; }
    void setIsLeftOut(bool isLeftOut) { m_isLeftOut = isLeftOut; }

    // Runs the whole placement. All pointer arguments are outputs and must not be null; on input, `isHosted` is whether
    // the instances already have a host. Returns Err_InvalidInput if an argument is missing and Err_Failure if the
    // instances can't be placed here. The caller must then roll back any changes.
    Err placeAnInstanceInternal(const XYZ& point, const XYZ& viewDirection, HostHolder* host,
                                Owner<TempDimDataCache>* dimensions, XYZOut placed, bool* isHosted);

    // Flips all instances if necessary. Afterwards, `facing` differs from getIsLeftOut() exactly if `wantedFacing` is
    // true, and `hand` equals `wantedHand`.
    Err flipElementsIfNecessaryInternal(bool wantedFacing, bool wantedHand, bool* facing, bool* wasFacingFlipped,
                                        bool* hand);

    // For an instance at the point: getCurLevelIdAndElevation returns by how much it is raised and, if necessary, its
    // new level; getOriginParamAndSymbolId returns its position on the host. `origin` may be null.
    Err getCurLevelIdAndElevation(const InstanceLink& instance, const Element* host, double* elevation,
                                  ElementId* levelId);
    Err getOriginParamAndSymbolId(const XYZ& point, const InstanceLink& instance, const Element* host, XYZOut origin,
                                  double* hostParam, ElementId* typeId);

    // ---- Steps that differ between placements ---------------------------------------------------------------------
    virtual bool isElevationAtMidHeight() const = 0;  // the point is at mid-height, not at the foot
    // Keeps the facing when the host changes.
    virtual Err flipForNewHost(Element* newHost, const XYZ& point) = 0;
    virtual void onInstancesFlipped(bool facing, bool hand) = 0;
    // Determines the level, height, position and type of one instance for a placement at the point. `levelId` is
    // preset.
    virtual Err computePlacementData(const XYZ& point, const InstanceLink& instance, const Element* host, XYZOut origin,
                                     double* hostParam, double* elevation, ElementId* typeId, ElementId* levelId) = 0;
    // Returns the axes of the host and a direction on it, as shown in an editor. If false, the instance keeps its own.
    virtual bool getHostOrientInfo(const InstanceLink& instance, XYZOut hostX, XYZOut hostZ, XYZOut refDir) = 0;
    // May change the height above the level and the position along the host for the remaining instances.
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
    virtual Owner<FailureMessage>* getInsertFitFailureHolder() = 0;  // null: the warning is posted to the document

    // ---- The instances --------------------------------------------------------------------------------------------
    virtual const Arr<ElementId>& getInsertIds() const = 0;
    virtual Arr<ElementId>& getInsertIds() = 0;
    virtual bool canCutArcWalls() const = 0;
    virtual bool areRefsSymmetricAboutY() const = 0;
    virtual double getMinHeight() const = 0;
    virtual int getFamilyHostType() const = 0;  // a FamHost value; -1 if the type has none
    virtual double getModelPickEps() const = 0;
    // The offset of an instance from the point of the placement: along the host, vertically with a possible change of
    // level, vertically without one, and in the frame of the placement.
    virtual double getHostParamDelta(ElementId instanceId) const = 0;
    virtual double getLevelOffsetDelta(ElementId instanceId) const = 0;
    virtual double getElevationDelta(ElementId instanceId) const = 0;
    virtual const Trf& getPlacementTrf() const = 0;
    virtual const Trf& getInstanceTrf(ElementId instanceId) const = 0;

    FamilyInstance* getInsert(ElementId id) const;  // null, with a warning, if it isn't an instance
    // Whether the instances are on the face of a wall with a free shape, and store their position on it.
    bool isOnShapedWall(const Element* host) const;

private:
    ADocument* m_doc;
    ProxyLink<DBView> m_view;
    const GView* m_graphicsView;
    ElementId m_levelId;
    bool m_isLeftOut = true;
};

// Places a single instance that is already in the document, for instance a pasted one, into a host at the point.
class DBPlaceAnInstanceHelper : public PlaceAnInstanceHelper {
public:
    // `sourceHostId` is the host of the copied instance. `args` are those of the paste operation and may be null.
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
    // Returns Err_Failure and changes nothing if there is no host other than the current one.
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
    Arr<ElementId> m_insertIds;  // contains a single instance
};
