// Any surface that is neither a plane nor a cylinder. The solid kernel evaluates it; stored is the kernel's own text.
#pragma once

#include "Formex/Surface.h"
#include "Ostrel/AString.h"

#include <memory>

class KernelSurface : public Surface {
    A_CLASS(KernelSurface)
public:
    struct Data;  // the kernel's surface; see KernelSurface.cpp

    KernelSurface() = default;
    explicit KernelSurface(std::shared_ptr<const Data> data);
    const Data* getData() const;  // null when the stored text was no surface

    // Surface
    int surfaceType() const override;
    void evaluate(UV uv, XYZOut point, XYZOut normal = nullptr, XYZOut du = nullptr, XYZOut dv = nullptr) const override;
    Err projectPntToSurf(const XYZ& point, UV* uv, double* distance = nullptr, XYZOut projected = nullptr) const override;
    bool isParallelToVec(const XYZ& direction) const override;
    Err transform(const Trf& trf) override;
    Owner<Surface> offset(double distance, Err* err = nullptr) const override;
    double getPeriodU() const override;
    double getPeriodV() const override;

    // AObject
    void fieldsReplaced_() override { m_data.reset(); }

private:
    Surface* copy_() const override { return new KernelSurface(*this); }
    AString m_text;
    mutable std::shared_ptr<const Data> m_data;  // read from the text when first needed
};
