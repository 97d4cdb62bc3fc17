// A roof that is drawn from the side: an open outline in an upright plane is its lower side, which runs on square to
// that plane. The type's layers lie on top of it. The nearest level takes it up and down.
#pragma once

#include "Wallix/SketchedHost.h"

class ProfileRoof : public RoofBase {
    A_CLASS(ProfileRoof)
public:
    // Null when the sketch has a user, is closed or its plane is not upright, or there is no such type.
    static ProfileRoof* create(ADocument* doc, ElementId typeId, Sketch* profile, double start, double end);

    // Distances from the plane of the sketch along its normal.
    double getEndParam(int end) const { return m_ends[end != 0]; }
    // Err_InvalidInput, and no change, unless the start lies before the end.
    Err setEndParams(double start, double end);
    // What lies between two depths below the upper side, without joins and cuts.
    Err createLayers(double from, double to, Owner<Geometry>* solid, GeomGenerator* generator = nullptr) const;

    // HostObj
    Err move(const double* vector, Arr<Atom>* atoms) override;  // in the plane of the profile, and square to it
    MoveHelper* getMoveHelper() override;
    bool makeOtherLikeMe(HostObj* other) const override;
    Err projectInsertPosition(const XYZ& position, XYZOut point, XYZOut normal,
                              const Arr<XYZ>* testPoints = nullptr) const override;
    bool getTopAt(const XYZ& place, double* height) const override;
    Err createGeometry(GeomGenerator* generator, Owner<Geometry>* solid, Owner<Geometry>* hidden) const override;

protected:
    // Without a point: the face along the first curve of the sketch.
    int getFaceIdForInsertImpl(int side, const XYZ* point, const Arr<XYZ>* testPoints) const override;

private:
    friend class SketchedHost;
    ProfileRoof() = default;
    ProfileRoof(ADocument* doc, ElementId typeId, Sketch* sketch);

    double m_ends[2] = {0.0, 1.0};
};
