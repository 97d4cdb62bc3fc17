// A roof defined by its profile: an open outline in a vertical plane is the underside, which is extruded perpendicular
// to that plane. The layers of the type are on top. The roof moves up and down with the nearest level.
#pragma once

#include "Wallix/SketchedHost.h"

class ProfileRoof : public RoofBase {
    A_CLASS(ProfileRoof)
public:
    // Null if the sketch has a user, is closed or isn't in a vertical plane, or if the type doesn't exist.
    static ProfileRoof* create(ADocument* doc, ElementId typeId, Sketch* profile, double start, double end);

    // Distances from the sketch plane along its normal.
    double getEndParam(int end) const { return m_ends[end != 0]; }
    // Err_InvalidInput, without a change, if the start isn't below the end.
    Err setEndParams(double start, double end);
    // The part between two depths below the upper side, without joins and cuts.
    Err createLayers(double from, double to, Owner<Geometry>* solid, GeomGenerator* generator = nullptr) const;

    // HostObj
    Err move(const double* vector, Arr<Atom>* atoms) override;  // in the plane of the profile and perpendicular to it
    MoveHelper* getMoveHelper() override;
    bool makeOtherLikeMe(HostObj* other) const override;
    Err projectInsertPosition(const XYZ& position, XYZOut point, XYZOut normal,
                              const Arr<XYZ>* testPoints = nullptr) const override;
    bool getTopAt(const XYZ& place, double* height) const override;
    Err createGeometry(GeomGenerator* generator, Owner<Geometry>* solid, Owner<Geometry>* hidden) const override;

protected:
    // Without a point, returns the face along the first curve of the sketch.
    int getFaceIdForInsertImpl(int side, const XYZ* point, const Arr<XYZ>* testPoints) const override;

private:
    friend class SketchedHost;
    ProfileRoof() = default;
    ProfileRoof(ADocument* doc, ElementId typeId, Sketch* sketch);

    double m_ends[2] = {0.0, 1.0};
};
