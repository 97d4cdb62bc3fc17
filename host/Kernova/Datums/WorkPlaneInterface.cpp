/*
 * Questions about an element's work plane are passed on to its SketchHelper, and an element
 * without one is refused. For a set, groups are first replaced by their members, then the answers
 * are combined and the members' validators are gathered into a single one. Setting a plane asks
 * for permission again and checks the wanted plane, so it doesn't rely on an earlier question
 * about the set.
 */
#include "Kernova/Datums/WorkPlaneInterface.h"

#include "Formex/Plane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/PlaneValidator.h"
#include "TovelDB/Helpers/SketchHelper.h"

#include <algorithm>

bool WorkPlaneInterface::hasWorkPlaneParam(const Element* element, ElementId* workPlane, bool) {
    const SketchHelper* helper = element ? element->getSketchHelper() : nullptr;
    return helper && helper->hasWorkPlaneParam(workPlane);
}

namespace {

// With no validators added, `all_of` returns true, so elements that set no conditions accept any
// plane.
class AllOfValidators : public PlaneValidator {
public:
    void add(Owner<PlaneValidator> validator) { m_validators.append(std::move(validator)); }
    bool validForRehost() const override {
        return std::all_of(m_validators.begin(), m_validators.end(),
                           [](const auto* one) { return one->validForRehost(); });
    }
    bool isValid(const Plane& plane, const DBView* view) const override {
        return std::all_of(m_validators.begin(), m_validators.end(),
                           [&](const auto* one) { return one->isValid(plane, view); });
    }

private:
    OwnerArr<PlaneValidator> m_validators;
};

// Groups are replaced by their members.
kvo::Set<ElementId> withoutGroups(const ADocument& doc, const kvo::Set<ElementId>& ids) {
    // Each id is asked once, even if it is listed both directly and in a group. With ids {G, a}
    // and G containing a and b, a is already in `seen`, so just b is added and the result is {a,
    // b}.
    kvo::Set<ElementId> seen = ids, members;
    Arr<ElementId> toAsk(ids.begin(), ids.end());
    while (!toAsk.empty()) {
        const ElementId id = toAsk[toAsk.size() - 1];
        toAsk.pop_back();
        const Element* element = doc.getElement(id);
        const GroupHelper* group = element ? element->getGroupHelper() : nullptr;
        if (!group) {
            members.insert(id);
            continue;
        }
        kvo::Set<ElementId> inside;
        group->insertMemberIds(&inside);
        for (const ElementId member : inside)
            if (seen.insert(member).second)
                toAsk.push_back(member);
    }
    return members;
}

}  // namespace

Err WorkPlaneInterface::getAllowSketchPlaneChangeInfo(const ADocument* doc, const Sketch* sketch,
                                                      const kvo::Set<ElementId>& ids, bool* all, bool* allowed, bool,
                                                      Owner<PlaneValidator>* validator, bool) {
    Owner<AllOfValidators> together(new AllOfValidators);
    *all = *allowed = !ids.empty();
    for (const ElementId id : withoutGroups(*doc, ids)) {
        const Element* element = doc->getElement(id);
        const SketchHelper* helper = element ? element->getSketchHelper() : nullptr;
        if (!helper) {
            *all = *allowed = false;
            return Err_NotApplicable;
        }
        ElementId plane;
        // After a refusal, `&&` skips the same question for the remaining elements, and their
        // validators aren't collected. The combined validator therefore covers the whole set only
        // if `allowed` is true.
        Owner<PlaneValidator> own;
        *all = *all && helper->hasWorkPlaneParam(&plane);
        *allowed = *allowed &&
                   helper->allowSketchPlane(SketchHelper::ASPType::Rehost, sketch ? sketch : helper->getSketch(), &own);
        if (own)
            together->add(std::move(own));
    }
    if (validator)
        *validator = std::move(together);
    return Err_Success;
}

Err WorkPlaneInterface::setWorkPlaneParam(Element* element, ADocument* doc, ElementId workPlane, const void*) {
    SketchHelper* helper = element ? element->getSketchHelper() : nullptr;
    auto* plane = doc->getElementAs<SketchPlane>(workPlane);
    // A missing helper is reported first, whatever the plane's id is.
    if (!helper || !plane)
        return helper ? Err_InvalidInput : Err_NotApplicable;
    Owner<PlaneValidator> validator;
    Plane wanted;
    plane->getPlane(&wanted);
    // The helper may allow the change but return a validator with conditions; then the wanted
    // plane must meet these too.
    if (!helper->allowSketchPlane(SketchHelper::ASPType::Rehost, helper->getSketch(), &validator) ||
        (validator && !validator->isValid(wanted, element->getOwnerDBView())))
        return Err_Forbidden;
    return helper->setWorkPlaneParam(doc, plane, true, nullptr);
}
