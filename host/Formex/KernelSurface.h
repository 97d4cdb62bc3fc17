// Any surface that is neither a plane nor a cylinder. The solid kernel evaluates it; stored is the kernel's own text.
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
    // Null when the stored text was no surface.
    const opencascade::handle<Geom_Surface>& getKernelSurface() const;
    // The normal is opposite to the one that the kernel gives, as after a mirror.
    bool isFlipped() const { return m_isFlipped; }
    KernelTwin& getTwin() const { return *m_twin; }  // of a face on this surface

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
    std::shared_ptr<Kernel> m_kernel;  // read from the text when first needed, by whatever thread
    std::shared_ptr<KernelTwin> m_twin;
};
