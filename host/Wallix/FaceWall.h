// A wall on a face of another element. The class exists so that such walls can be recognised; they have no geometry.
#pragma once

#include "TovelDB/Document/GeomRef.h"
#include "Wallix/HostObj.h"

class FaceWall : public HostObj {
    A_CLASS(FaceWall)
public:
    FaceWall(ADocument* doc, ElementId typeId, const GeomRef& face);

private:
    FaceWall() = default;
    GeomRef m_face;
};
