// The kernel's counterpart of a face, for points and lines that ask about it: to make one takes a hundred times as long
// as to ask it. It stays with the surface, so copies of the face share it; a face that has changed in any way gets a
// new one.
#pragma once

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
    // Both throw the kernel's exception when the face cannot be expressed in its terms.
    PointInFace::Enum classify(const Face& face, const XYZ& point, double eps);
    std::vector<double> cross(const Face& face, const GLine& line);  // raw parameters, also beyond the line's ends
    FaceMeasure measure(const Face& face, const XYZ& origin);

private:
    struct Data;
    Data& follow(const Face& face);
    std::mutex m_lock;  // solids that share a surface may be at work in several threads
    std::unique_ptr<Data> m_data;
};
