#include "FrameFamilies.h"

#include "Family/FamRef.h"
#include "Family/Family.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "TovelDB/Document/ElementTable.h"

void drawBeam(ADocument* doc, double width, double height, double lineAboveBottom) {
    Drawing drawing(doc);
    auto* family = asKindOf<Family>(doc->getOwnerFamilyBase());
    family->setCrvDriven(true);
    constexpr double End = 4;
    const struct {
        FamilyPredefRef::RefName name;
        double x;
    } rows[] = {{FamilyPredefRef::Left, -End},
                {FamilyPredefRef::Right, End},
                {FamilyPredefRef::MemberLeft, -End},
                {FamilyPredefRef::MemberRight, End}};
    const RefPlane* planes[4];
    Arr<ElementId> ids;
    for (int i = 0; i < 4; ++i) {
        RefPlane* plane = drawing.addPlane(0, rows[i].x);
        plane->setReferenceName(rows[i].name);
        planes[i] = plane;
        ids.push_back(plane->getId());
    }
    for (const ElementId id : doc->getElementTable().getIds(RefPlane::s_GetARunTimeClass()))
        if (doc->getElementAs<RefPlane>(id)->getReferenceName() == FamilyPredefRef::CenterLeftRight)
            ids.push_back(id);
    family->updateDummyRefIds(ids);
    const double bottom = -lineAboveBottom, top = bottom + height;
    VarSketch* side = drawing.addSketch(drawing.addSketchPlane(drawing.addPlane(1, 0)),
                                        {{-End, 0, bottom}, {End, 0, bottom}, {End, 0, top}, {-End, 0, top}});
    drawing.addDimension(planes[2], side->getCurveElem(3), {1, 0, 0}, side, true);
    drawing.addDimension(planes[3], side->getCurveElem(1), {1, 0, 0}, side, true);
    ExtrusionElem::create(doc, side, -width / 2, width / 2);
}

void drawPost(ADocument* doc, double width) {
    Drawing drawing(doc);
    const auto* family = asKindOf<Family>(doc->getOwnerFamilyBase());
    const auto* lower = doc->getElementAs<Level>(family->getDummyRefId(0));
    const auto* upper = doc->getElementAs<Level>(family->getDummyRefId(1));
    const double height = upper->getElevation(), half = width / 2;
    VarSketch* side = drawing.addSketch(drawing.addSketchPlane(drawing.addPlane(1, 0)),
                                        {{-half, 0, 0}, {half, 0, 0}, {half, 0, height}, {-half, 0, height}});
    drawing.addDimension(lower, side->getCurveElem(0), {0, 0, 1}, side, true);
    drawing.addDimension(upper, side->getCurveElem(2), {0, 0, 1}, side, true);
    ExtrusionElem::create(doc, side, -half, half);
}
