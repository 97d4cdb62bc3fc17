// Moves the point of a placement onto its host: to the height of a level on walls, onto floors and roofs, or onto the
// face of a host with a free shape.
#pragma once

#include "Placement/PlaceAnInstanceHelper.h"

class Level;

class SnapPointPlaceAnInstanceHelper {
public:
    // `insertIds` must outlive the helper.
    SnapPointPlaceAnInstanceHelper(DBView* view, const Arr<ElementId>& insertIds, ADocument* doc, Element* chosenHost,
                                   double defaultElevation, double minDepth, double modelPickEps, double hostBaseHeight,
                                   double halfHeight, bool forceDefaultElev, bool useDefaultElev);
    virtual ~SnapPointPlaceAnInstanceHelper();

    double getDefaultElevation() const { return m_defaultElevation; }
    double getMinDepth() const { return m_minDepth; }  // minimum thickness of the host
    double getModelPickEps_NON_PERSPECTIVE() const { return m_modelPickEps; }
    double getHostBaseHeight() const { return m_hostBaseHeight; }
    double getHalfHeight() const { return m_halfHeight; }            // half the height of the instances
    bool getForceDefaultElev() const { return m_forceDefaultElev; }  // allows no other height above a level
    bool getUseDefaultElev() const { return m_useDefaultElev; }
    DBView* getDBView() const;  // null if it has been deleted
    const Arr<ElementId>& getInsertIds() const { return m_insertIds; }
    ADocument* getADoc() const { return m_doc; }
    Element* getChosenHostElem() const { return m_chosenHost; }  // may be null

    virtual double getSnapElevation(const XYZ& point, double halfHeight) const = 0;  // determines which level is used
    virtual bool levelSearchOptionOnFaceHost() const = 0;
    // `level` may be null.
    virtual void applyLevelToWallPoint(const Level* level, XYZ* point) const = 0;
    virtual void applyLevelToFaceHostPoint(const Level* level, XYZ* point) const = 0;

private:
    double m_defaultElevation, m_minDepth, m_modelPickEps, m_hostBaseHeight, m_halfHeight;
    bool m_forceDefaultElev, m_useDefaultElev;
    ProxyLink<DBView> m_view;
    const Arr<ElementId>& m_insertIds;
    ADocument* m_doc;
    Element* m_chosenHost;
};

// For placements without a user: the height is that of the point.
class DBSnapPointPlaceAnInstanceHelper : public SnapPointPlaceAnInstanceHelper {
public:
    using SnapPointPlaceAnInstanceHelper::SnapPointPlaceAnInstanceHelper;

    double getSnapElevation(const XYZ& point, double) const override { return point.z; }
    bool levelSearchOptionOnFaceHost() const override { return true; }
    void applyLevelToWallPoint(const Level* level, XYZ* point) const override;
    void applyLevelToFaceHostPoint(const Level*, XYZ*) const override {}
};

namespace placeAnInstanceUtils {

// Uses `levelId` if it is valid and finds a level otherwise. A single instance in a view from the side faces the
// viewer; `isLeftOut` then returns which side of the wall that is. `point` may have changed even if this fails.
Err snapPointInternal(const SnapPointPlaceAnInstanceHelper& helper, const XYZ& viewDirection,
                      PlaceAnInstanceHelper::HostHolder* host, XYZ* point, XYZOut snapped, bool* isLeftOut,
                      ElementId* levelId);

}  // namespace placeAnInstanceUtils
