// Profiles for the gaps between parts when a volume is divided. Each gap width gets one hidden instance of the profile
// type; the part maker divides with its loops, trimmed to a strip of that width.
#define A_SOURCE "Elem\\DivisionProfiles"
#include "Family/Family.h"
#include "Formex/CurveLoop.h"
#include "Formex/CurveTools.h"
#include "Formex/LoopTools.h"
#include "Formex/TessEpsCntrl.h"
#include "Instances/FamilyInstance.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Pictal/GLine.h"
#include "Sectil/DivisionProfileRequest.h"
#include "Sectil/PartMaker.h"
#include "Sectil/PartMakerMethodToDivideVolumes.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/DeleteSeveralCallback.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <ranges>
#include <vector>

namespace {

constexpr int kProfilesChanged = 1033;

// Returns null if the id isn't a part maker or if its method doesn't divide volumes. The method is
// fetched for writing, because the callback below adds instances to it.
PartMakerMethodToDivideVolumes* getMethod(ADocument* doc, ElementId makerId) {
    auto* maker = doc->getElementAs<PartMaker>(makerId);
    return maker ? asKindOf<PartMakerMethodToDivideVolumes>(maker->getPartMakerMethodForWrite_()) : nullptr;
}

// Empty if the instance lacks the parameter or it isn't a number, which makes the instance useless
// as a profile.
std::optional<double> getWidth(const FamilyInstance& instance) {
    const Owner<ParameterValue> width = instance.getParameterValue(DIVISION_PROFILE_WIDTH);
    return width && width->isDouble() ? std::optional(width->asDouble()) : std::nullopt;
}

// Creates an instance for each width that an update found missing, and registers it with the part
// maker's method so that a later update can match it. It keeps ids instead of pointers because it
// runs after the update has returned.
class CreateDivisionProfilesForPartMakerCallback : public AfterExecutionCallback {
public:
    CreateDivisionProfilesForPartMakerCallback(ElementId maker, ElementId type, std::vector<double> widths)
        : m_maker(maker), m_type(type), m_widths(std::move(widths)) {}

    Err operator()(ADocument* doc) const override {
        // The maker is looked up again, since it may have changed since the callback was posted.
        // An invalid callback gives a warning but still counts as success.
        PartMakerMethodToDivideVolumes* method = getMethod(doc, m_maker);
        if (!method || m_widths.empty() || !m_type.isValid())
            return A_WARNED(Err_Success, "Invalid callback");
        bool isAnyCreated = false;
        for (double width : std::views::reverse(m_widths))  // in the order of the requests
            if (const ElementId id = create(doc, width); id.isValid()) {
                method->getProfileInstsFW().insert(id);
                isAnyCreated = true;
            }
        // One touch is enough for all new instances. If none was created, the maker is left
        // untouched and nothing suggests a change.
        if (isAnyCreated)
            doc->getElement(m_maker)->markAtomTouched(kProfilesChanged);
        return Err_Success;
    }
    // A newer callback for the same maker takes the place of an earlier one, since its widths come
    // from a newer comparison. The cast requires `earlier` to be of this class too.
    bool replaces(const AfterExecutionCallback& earlier) const override {
        return static_cast<const CreateDivisionProfilesForPartMakerCallback&>(earlier).m_maker == m_maker;
    }

private:
    // Warns if the new instance doesn't take the width; otherwise it would be requested again on every update.
    ElementId create(ADocument* doc, double width) const {
        XYZ origin;
        FamilyInstance* instance = FamilyInstance::create(doc, origin.data(), m_type);
        if (!instance)
            return A_WARNED(ElementId(), "An instance was not created");
        // Ownership is what ties the instance to its maker: ProfileStock::sort() treats instances
        // with another owner as useless.
        instance->setOwnerElemId(m_maker);
        doc->addElement(instance);
        instance->setInvisible(true);
        const DoubleParameterValue value(width);
        // A zero result means that the width was set. Otherwise the instance is deleted again, and
        // the invalid id keeps it from being registered with the method.
        if (!instance->setParameterValue(DIVISION_PROFILE_WIDTH, &value))
            return instance->getId();
        A_WARN("The instance has no width");
        doc->deleteElementAndChildren(instance->getId());
        return ElementId();
    }

    ElementId m_maker;
    ElementId m_type;
    std::vector<double> m_widths;
};

// ---- From a closed loop to the curves across the strip -------------------------------------------------------------

class StripCurves {
public:
    // The strip runs along the x axis and is centred on y = 0, so a width of 4 gives edges at y =
    // -2 and y = 2.
    explicit StripCurves(double width) : m_low(-0.5 * width), m_high(0.5 * width) {}

    // Returns null if the loop leaves the strip or doesn't cross it.
    Owner<CurveLoop> cut(const CurveLoop& loop) const {
        // Works on a copy, because the loop belongs to the caller and may have to be turned round.
        // After this step an open chain runs upwards: one from y = 2 to y = -2 is flipped.
        Owner<CurveLoop> whole = loop.copy();
        if (whole->getCurve(whole->getNumCurves() - 1)->getEnd(1).y < whole->getCurve(0)->getEnd(0).y)
            whole->flip();
        // Drops straight lines along the lower edge at the start and along the upper edge at the
        // end. With edges at -2 and 2, the chain (0,-2), (1,-2), (1,2), (3,2) has three lines;
        // `first` and `last` both become 1, and only the line from (1,-2) to (1,2) remains.
        int first = 0, last = whole->getNumCurves() - 1;
        while (first <= last && liesOn(*whole->getCurve(first), m_low))
            ++first;
        while (last >= first && liesOn(*whole->getCurve(last), m_high))
            --last;
        // The rest must reach from edge to edge. If all curves lay on the edges, `first` has
        // passed `last` and there is nothing to return.
        if (first > last || !isAt(whole->getCurve(first)->getEnd(0), m_low) ||
            !isAt(whole->getCurve(last)->getEnd(1), m_high))
            return Owner<CurveLoop>();
        Owner<CurveLoop> chain(new CurveLoop);
        for (int i = first; i <= last; ++i) {
            const GCurve& curve = *whole->getCurve(i);
            // A single curve outside the strip, or a gap between neighbours, rejects the whole
            // chain. The first curve has no predecessor in the chain to compare with.
            if (!isInStrip(curve) ||
                (i > first && vecLength(curve.getEnd(0) - whole->getCurve(i - 1)->getEnd(1)) >= m_eps))
                return Owner<CurveLoop>();
            Owner<GCurve> copy = curve.copy();
            // Tags are renumbered from 0, so they don't depend on how many edge lines were
            // dropped.
            copy->setTag(i - first);
            chain->append(std::move(copy));
        }
        // The chain was built curve by curve, so its open status has to be brought up to date
        // before it is validated.
        chain->updateOpenStatus();
        return chain->isValid(TessEpsCntrl(), 2) ? std::move(chain) : Owner<CurveLoop>();
    }

private:
    bool isAt(const XYZ& point, double y) const { return std::abs(point.y - y) < m_eps && std::abs(point.z) < m_eps; }
    bool liesOn(const GCurve& curve, double y) const {
        return asKindOf<const GLine>(&curve) && isAt(curve.getEnd(0), y) && isAt(curve.getEnd(1), y);
    }
    // Checks the bounding box and not just the ends, because an arc can bulge out of the strip
    // between them. The ends must also lie apart, which rejects both tiny curves and curves that
    // close on themselves.
    bool isInStrip(const GCurve& curve) const {
        Outline box;
        curve.addToBBox(&box);
        return vecLength(curve.getEnd(1) - curve.getEnd(0)) > m_eps && std::abs(box.getMin().z) < m_eps &&
               std::abs(box.getMax().z) < m_eps && box.getMin().y > m_low - m_eps && box.getMax().y < m_high + m_eps;
    }

    const double m_low, m_high, m_eps = TessEpsCntrl().getVertexEps();
};

}  // namespace

// `left` is the chain further to the left. If there is only one chain, it is returned in `left`, whichever loop it
// comes from.
void computeDivisionProfileLoops(const CurveLoop* first, const CurveLoop* second, double width, Owner<CurveLoop>* left,
                                 Owner<CurveLoop>* right) {
    // Both results are cleared first, so every early return below leaves them null. `second` may
    // be null, but a loop that is given must have curves.
    left->reset();
    right->reset();
    if (!first || first->getNumCurves() == 0 || (second && second->getNumCurves() == 0)) {
        A_WARN("Bad arguments");
        return;
    }
    bool intersect = false;
    // A nonzero result means that the test itself failed; whether the loops cross is reported in
    // `intersect`. Crossing loops have no clear left and right, so they give no chains and no
    // warning.
    if (second && curveLoopsIntersect(*first, *second, &intersect)) {
        A_WARN("Cannot verify whether loops intersect");
        return;
    }
    if (intersect)
        return;
    const StripCurves strip(width);
    *left = strip.cut(*first);
    if (second)
        *right = strip.cut(*second);
    // Chains start at the lower edge after cut(), so their first points can be compared by x. If
    // `left` starts at x = 3 and `right` at x = 1, they are swapped. A lone chain in `right` moves
    // to `left` in the same way.
    if (*right && (!*left || (*right)->getCurve(0)->getEnd(0).x < (*left)->getCurve(0)->getEnd(0).x))
        std::swap(*left, *right);
}

bool DLLAccess_TarnholdImpl::getDivisionProfileKind(const Element* element, int* kind) {
    *kind = 0;
    const auto* type = asKindOf<const FamilySymbol>(element);
    const FamilyBase* family =
        type && type->getCategoryId() == OST_DivisionProfile ? type->getSymbolFamilyBase() : nullptr;
    // The kind is also the number of loops that the update below expects from the type: 2 for
    // Division1, otherwise 1. It stays 0 if the element isn't a division profile type.
    if (family)
        *kind = family->getProfileUsage() == ProfileFamilyUsage::Division1 ? 2 : 1;
    return family;
}

namespace {

// The profile instances that a part maker already has, divided into matching, spare and useless ones.
class ProfileStock {
public:
    ProfileStock(ADocument* doc, ElementId maker, ElementId type, const Arr<DivisionProfileRequest>& requests,
                 double tolerance)
        : m_doc(doc), m_maker(maker), m_type(type), m_requests(requests), m_tolerance(tolerance) {}

    // Must run before the other methods, which read the matches and useless ids that it collects.
    // Instances of the right type whose width isn't requested become spares.
    void sort(const kvo::Set<ElementId>& instances, int most) {
        // match() writes by request index, so there must be a slot for each request, null until an
        // instance fills it.
        m_matches.resize(m_requests.size());
        Arr<ElementId> spares;
        for (ElementId id : instances) {
            const auto* instance = m_doc->getElementAs<FamilyInstance>(id);
            if (!instance || instance->getOwnerElemId() != m_maker) {
                A_WARN("Part maker tries to keep a non-instance or an instance which does not belong to it");
                m_useless.insert(id);
                continue;
            }
            const std::optional<double> width = getWidth(*instance);
            const FamilySymbol* master = instance->getMasterFamilySymbol();
            if (!master || master->getId() != m_type || !width)
                m_useless.insert(id);
            else if (!match(*instance, *width))
                spares.append(id);
        }
        // Spares may only fill the room that the requests leave. With `most` = 5 and 3 requests, 2
        // spares may stay, so of 4 spares the first 2 become useless. If there are more requests
        // than `most`, no spare stays.
        const int allowed = std::max(0, most - m_requests.size());
        for (int i = 0; i < spares.size() - allowed; ++i)
            m_useless.insert(spares[i]);
    }
    const kvo::Set<ElementId>& getUseless() const { return m_useless; }
    const FamilyInstance* getMatch(int index) const { return m_matches[index]; }

    // Widths that are nearly the same share one instance.
    std::vector<double> getMissingWidths() const {
        // Goes from the last request to the first. For requests of 1, 2 and 2 without matches and
        // a tolerance of 0.1, the result is 2, 1; the callback reverses it and creates 1 before 2.
        std::vector<double> widths;
        for (int i = m_requests.size() - 1; i >= 0; --i) {
            const double width = m_requests[i].m_width;
            if (!m_matches[i] && std::none_of(widths.begin(), widths.end(),
                                              [&](double other) { return std::abs(other - width) < m_tolerance; }))
                widths.push_back(width);
        }
        return widths;
    }

private:
    // One instance serves all open requests within the tolerance of its width. The result tells
    // whether the width is requested at all, so a duplicate also returns true: it is already
    // marked useless and must not be counted as a spare as well.
    bool match(const FamilyInstance& instance, double width) {
        bool isUsed = false, isKnown = false;
        for (int i = m_requests.size() - 1; i >= 0; --i)
            if (std::abs(m_requests[i].m_width - width) < m_tolerance) {
                isKnown = true;
                if (!m_matches[i]) {
                    m_matches[i] = &instance;
                    isUsed = true;
                }
            }
        if (isKnown && !isUsed) {
            A_WARN("Multiple instances with the same width");
            m_useless.insert(instance.getId());
        }
        return isKnown;
    }

    ADocument* m_doc;
    const ElementId m_maker, m_type;
    const Arr<DivisionProfileRequest>& m_requests;
    const double m_tolerance;
    std::vector<const FamilyInstance*> m_matches;
    kvo::Set<ElementId> m_useless;
};

}  // namespace

Err DLLAccess_TarnholdImpl::updateDivisionProfilesOfPartMaker(ADocument* doc, ElementId makerId, ElementId typeId,
                                                              int* kind, Arr<DivisionProfileRequest>* requests,
                                                              double tolerance, int mostInstances) {
    *kind = 0;
    if (!doc || !typeId.isValid() || requests->empty())
        return A_WARNED(Err_InvalidInput, "Bad arguments");
    PartMakerMethodToDivideVolumes* method = getMethod(doc, makerId);
    if (!method || !getDivisionProfileKind(doc->getElement(typeId), kind))
        return A_WARNED(Err_InvalidInput,
                        method ? "Cannot find appropriate family" : "Cannot find appropriate part method");
    // Clears chains from an earlier run, so that a request that gets no result below doesn't keep
    // an old one.
    for (DivisionProfileRequest& request : *requests) {
        request.m_left.reset();
        request.m_right.reset();
    }
    ProfileStock stock(doc, makerId, typeId, *requests, tolerance);
    stock.sort(method->getProfileInsts(), mostInstances);
    // Matched instances are not among the useless ones, so the pointers in `stock` that are used
    // below don't refer to elements listed for deletion.
    if (!stock.getUseless().empty())
        doc->postAfterExecutionCallback(new DeleteSeveralCallback(stock.getUseless()), nullptr);
    // Chains are computed only when every request has an instance. Otherwise `kind` is set but all
    // chains stay null, and the caller has to update again after the callback has created the
    // instances.
    if (std::vector<double> missing = stock.getMissingWidths(); !missing.empty()) {
        doc->postAfterExecutionCallback(
            new CreateDivisionProfilesForPartMakerCallback(makerId, typeId, std::move(missing)), nullptr);
        return Err_Skipped;
    }
    for (int i = requests->size() - 1; i >= 0; --i) {
        DivisionProfileRequest& request = (*requests)[i];
        // There is a match for each request here, because any request without one would have added
        // a width to `missing`.
        const FamilySymbol* type = stock.getMatch(i)->getComputedSymbol();
        if (type && type->numProfileLoops() > *kind)
            A_WARN("Too many loops - should not be the case");
        // If the number of loops differs from the kind, the chains of this request stay null,
        // though only too many loops cause a warning.
        if (type && type->numProfileLoops() == *kind)
            computeDivisionProfileLoops(&type->getProfileLoop(0), *kind == 2 ? &type->getProfileLoop(1) : nullptr,
                                        request.m_width, &request.m_left, &request.m_right);
    }
    return Err_Success;
}
