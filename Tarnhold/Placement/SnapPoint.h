// Brings the point of a placement onto its host: to the height of a level on walls, onto floors and roofs, or onto the
// face of a host with a shape of its own.
#pragma once

#include "Placement/PlaceAnInstanceHelper.h"

class Level;

class SnapPointPlaceAnInstanceHelper {
public:
    // The list of instances must outlive the helper.
    SnapPointPlaceAnInstanceHelper(DBView* view, const Arr<ElementId>& insertIds, ADocument* doc, Element* chosenHost,
                                   double defaultElevation, double minDepth, double modelPickEps, double hostBaseHeight,
                                   double halfHeight, bool forceDefaultElev, bool useDefaultElev);
    virtual ~SnapPointPlaceAnInstanceHelper();

    double getDefaultElevation() const { return m_defaultElevation; }
    double getMinDepth() const { return m_minDepth; }  // the host must be as thick
    double getModelPickEps_NON_PERSPECTIVE() const { return m_modelPickEps; }
    double getHostBaseHeight() const { return m_hostBaseHeight; }
    double getHalfHeight() const { return m_halfHeight; }            // of what is placed
    bool getForceDefaultElev() const { return m_forceDefaultElev; }  // it stands at no other height above a level
    bool getUseDefaultElev() const { return m_useDefaultElev; }
    DBView* getDBView() const;  // null when there is none any more
    const Arr<ElementId>& getInsertIds() const { return m_insertIds; }
    ADocument* getADoc() const { return m_doc; }
    Element* getChosenHostElem() const { return m_chosenHost; }  // may be null

    virtual double getSnapElevation(const XYZ& point, double halfHeight) const = 0;  // for which a level is looked for
    virtual bool levelSearchOptionOnFaceHost() const = 0;
    // The level may be null.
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

// The level is taken as it is when it is valid, and found otherwise. A single instance that is seen from the side turns
// towards the viewer: then the flag says to which side of the wall it looks. The point may have changed when this
// fails.
Err snapPointInternal(const SnapPointPlaceAnInstanceHelper& helper, const XYZ& viewDirection,
                      PlaceAnInstanceHelper::HostHolder* host, XYZ* point, XYZOut snapped, bool* isLeftOut,
                      ElementId* levelId);

}  // namespace placeAnInstanceUtils
