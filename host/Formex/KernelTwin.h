// The kernel's counterpart of a face, cached for queries with points and lines, because creating it takes a hundred
// times as long as a query. It is stored with the surface, so copies of the face share it. It is recreated when the
// face has changed in any way.
#pragma once

#include "Formex/FaceTriangles.h"
#include "Formex/FaceUV.h"

#include <memory>
#include <mutex>
#include <vector>

class Face;
class GLine;
struct XYZ;

class KernelTwin {
public:
    KernelTwin();
    ~KernelTwin();
    // All throw the kernel's exception if the face can't be converted.
    PointInFace::Enum classify(const Face& face, const XYZ& point, double eps);
    std::vector<double> cross(const Face& face, const GLine& line);  // raw parameters, also beyond the line's ends
    FaceMeasure measure(const Face& face, const XYZ& origin);
    std::vector<Triangle> triangulate(const Face& face);

private:
    struct Data;
    Data& follow(const Face& face);
    std::mutex m_lock;  // solids in different threads may share a surface
    std::unique_ptr<Data> m_data;
};
