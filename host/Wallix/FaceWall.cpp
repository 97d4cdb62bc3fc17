/*
 * Stores the face that a wall lies on and puts the new element into the walls category.
 */
#include "Wallix/FaceWall.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/BuiltInIds.h"

A_CLASS_DEF(FaceWall, HostObj, A_CREATE)
A_FIELDS(FaceWall, 1, A_F(m_face))

FaceWall::FaceWall(ADocument* doc, ElementId typeId, const GeomRef& face) : HostObj(doc, typeId), m_face(face) {
    setCategoryId(OST_Walls);
}
