// When a wall is deleted or demolished, warns about the beams that rested on it and have no other support there.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Ostrel/Outline.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Wallix/HostObjAttr.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>

namespace {

// Compares walls as they were before the change with the document as it is now, and posts a single
// warning for whatever it finds. The check registered at the end starts tell, which picks the
// walls that have gone. findUnsupportedMembers then looks around each for members with an end on
// its top, and isCarried searches around such a member for something else under that end. Both
// steps use findNear and liesOn, so the lost wall and its possible replacements are judged by one
// rule.
constexpr double kTouch = 0.02;
constexpr FailureDefinitionId kNoWall{"2F71C8D4-6E0B-49A5-B3D8-70A5E94C1B6F"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kNoWall, FailureSeverity::Warning, {"String_Family_MembersWithoutWall", 60647});

// A deleted wall can't look up its type any more.
double getWidth(const ADocument& doc, const Element& carrier) {
    const auto* type = asKindOf<const VWall>(&carrier) ? doc.getElementAs<HostObjAttr>(carrier.getTypeId()) : nullptr;
    return type ? type->getTotalLayersWidth() : carrier.getCurveDriver()->getWidth(&carrier);
}

// Above the line of the carrier, and resting on its top.
bool liesOn(const FamilyInstance& member, int end, const Element& carrier) {
    const CurveDriver* driver = carrier.getCurveDriver();
    Outline own, theirs;
    if (!driver || !driver->getCurve() || !member.getBBox(&own) || !carrier.getBBox(&theirs) ||
        std::abs(own.getMin().z - theirs.getMax().z) > kTouch)
        return false;
    const GCurve& line = *driver->getCurve();
    XYZ point = member.getCurveDriver()->getCurve()->getEnd(end);
    // Giving the point the height of the line's start leaves only the distance in plan when the
    // line is level. A carrier 0.5 wide then accepts ends up to 0.25 + 0.02 = 0.27 from its line.
    point.z = line.getEnd(0).z;
    double distance = 0.0;
    return !line.closestPoint(point, nullptr, nullptr, false, &distance) &&
           distance <= 0.5 * getWidth(*member.getDocument(), carrier) + kTouch;
}

// A demolished element can still be found in the document, so testing for null alone would miss
// it.
bool isGone(const Element* element) { return !element || element->getDemolishedPhaseId().isValid(); }

class MembersWithoutWall {
public:
    explicit MembersWithoutWall(ADocument* doc) : m_doc(doc) {}

    void tell() {
        // The former state must not be gone already, so deleting a wall that was demolished
        // earlier gives no warning.
        for (const auto& [id, before] : CommitRounds::getFormerElements(*m_doc))
            if (const auto* wall = asKindOf<const VWall>(before);
                wall && wall->getCurve() && !isGone(wall) && isGone(m_doc->getElement(id)))
                findUnsupportedMembers(*wall);
        if (!m_hanging.empty())
            m_doc->postFailure(Owner<FailureMessage>(new FailureMessage(kNoWall, m_hanging)));
    }

private:
    void findUnsupportedMembers(const VWall& wall) {
        for (const FamilyInstance* member : findNear<FamilyInstance>(wall)) {
            const FamInstCurveDriver* driver = member->getFamInstCurveDriver();
            // The curve is tested before liesOn, which uses the member's curve unchecked.
            // isCarried comes last because it searches the document again.
            for (const int end : {0, 1})
                if (driver && driver->getCurve() && !isGone(member) && !driver->hasCarrier(end) &&
                    !driver->isJoinedAtEnd(end) && liesOn(*member, end, wall) && !isCarried(*member, end))
                    m_hanging.insert(member->getId());
        }
    }
    bool isCarried(const FamilyInstance& member, int end) const {
        const std::vector<const Element*> near = findNear<Element>(member);
        // A wall that was just demolished may turn up in this search, so isGone has to keep it
        // from counting as support.
        return std::ranges::any_of(near, [&](const Element* other) {
            return other != &member && !isGone(other) && liesOn(member, end, *other);
        });
    }
    // Includes beams whose lines are higher up.
    template <class Kind>
    std::vector<const Kind*> findNear(const Element& element) const {
        constexpr double kDeepest = 6.0;
        Outline box;
        kvo::Set<ElementId> ids;
        if (element.getBBox(&box)) {
            const XYZ deepest(0.0, 0.0, kDeepest);
            DocumentJoinHandler::get(m_doc)->findNear({box.getMin() - deepest, box.getMax() + deepest}, &ids);
        }
        std::vector<const Kind*> found;
        for (const ElementId id : ids)
            if (const auto* each = asKindOf<const Kind>(m_doc->getElement(id)))
                found.push_back(each);
        return found;
    }

    ADocument* m_doc;
    // Being a set, it names a member once even if both ends hang or several walls went.
    kvo::Set<ElementId> m_hanging;
};

void warnAboutUnsupportedMembers(ADocument* doc) { MembersWithoutWall(doc).tell(); }
const RegisterSettledCheck kWarnWhenSettled(warnAboutUnsupportedMembers, RegisterSettledCheck::Changes::Nothing);

}  // namespace
