// Any surface other than a plane or cylinder. It is evaluated by the solid kernel and stored in the kernel's text
// format.
#pragma once

#include "Formex/Surface.h"
#include "Ostrel/AString.h"

#include <memory>

class Geom_Surface;
class KernelTwin;
namespace opencascade {
template <class T>
class handle;
}

class KernelSurface : public Surface {
    A_CLASS(KernelSurface)
public:
    KernelSurface();
    explicit KernelSurface(const opencascade::handle<Geom_Surface>& surface);
    // Null if the stored text is invalid.
    const opencascade::handle<Geom_Surface>& getKernelSurface() const;
    // Whether the normal is opposite to the kernel's, for instance after mirroring.
    bool isFlipped() const { return m_isFlipped; }
    KernelTwin& getTwin() const { return *m_twin; }  // for a face on this surface

    // Surface
    int surfaceType() const override;
    void evaluate(UV uv, XYZOut point, XYZOut normal = nullptr, XYZOut du = nullptr,
                  XYZOut dv = nullptr) const override;
    Err projectPntToSurf(const XYZ& point, UV* uv, double* distance = nullptr,
                         XYZOut projected = nullptr) const override;
    bool isParallelToVec(const XYZ& direction) const override;
    Err transform(const Trf& trf) override;
    Owner<Surface> offset(double distance, Err* err = nullptr) const override;
    double getPeriodU() const override;
    double getPeriodV() const override;
    std::vector<double> getPoles() const override;
    void findTurns(std::span<const XYZ> directions, std::vector<XYZ>* points) const override;

    // AObject
    void fieldsReplaced_() override;

private:
    Surface* copy_() const override { return new KernelSurface(*this); }
    AString m_text;
    bool m_isFlipped = false;
    struct Kernel;
    std::shared_ptr<Kernel> m_kernel;  // read from the text on first use, in any thread
    std::shared_ptr<KernelTwin> m_twin;
};
