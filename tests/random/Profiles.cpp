/*
 * Rolls L-shaped sections and turns them into families that trials can load. A profile yields both
 * the outline and the reference planes that carry its dimensions. Each family is drawn in a
 * document of its own, saved to a file and loaded from there, and its name, derived from the index
 * of the kind, links these steps.
 */
#include "Profiles.h"

#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Views/StyleSettings.h"

Profile Profile::roll(Dice* dice) {
    Profile profile;
    profile.width = rollSize(dice);
    profile.height = rollSize(dice);
    profile.corner = XYZ(0.15 * dice->roll(5) - 0.45, 0.1 - 0.2 * dice->roll(5), 0);
    profile.hasOwnHeight = dice->flip();
    return profile;
}

// Runs counter-clockwise from the outer corner of the L. Rolled sizes are at least 0.5, twice the
// thickness, so neither leg vanishes.
std::vector<XYZ> Profile::getOutline(double ownHeight) const {
    constexpr double t = kThickness;
    const double high = hasOwnHeight ? ownHeight : height;
    std::vector<XYZ> points{{0, 0, 0}, {width, 0, 0}, {width, t, 0}, {t, t, 0}, {t, high, 0}, {0, high, 0}};
    for (XYZ& point : points)
        point += corner;
    return points;
}

// Draws three planes per axis. A corner at x = -0.3 and a width of 0.9 give -0.3, -0.05 and 0.6.
// The outer dimension is tied to the parameter, while the one across the leg has none.
void Profile::drawPlanes(Drawing* drawing, int widthAxis, int heightAxis) const {
    const struct {
        int axis;
        const char* name;
        double from, size;
    } rows[] = {{widthAxis, "Width", corner.x, width}, {heightAxis, "Height", corner.y, height}};
    for (const auto& [axis, name, from, size] : rows) {
        const XYZ way = vecGetBasis(axis);
        const ElementId param = drawing->addParameter(name, size);
        const RefPlane *first = drawing->addPlane(axis, from), *inner = drawing->addPlane(axis, from + kThickness),
                       *last = drawing->addPlane(axis, from + size);
        drawing->addDimension(first, inner, way, nullptr, true);
        drawing->addDimension(first, last, way)->setSegParamId(drawing->evaluator, 0, param);
        // Only the height can differ between components, so only its parameter belongs to the
        // instance.
        if (hasOwnHeight && axis == heightAxis)
            drawing->paper->getOwnerFamilyBase()->setInstanceParam(param, true);
    }
}

std::string nameOfKind(int kind) { return "Kind " + std::to_string(kind); }

// The family and its type bear the same name.
ElementType* findKind(const Site& site, int kind) {
    const AString name = nameOfKind(kind).c_str();
    return Drawing(site.doc.get()).findType(name, name);
}

// The document lives only as long as this call, so the file is what remains of the family. It must
// be set up before `draw` runs, and saved once the change is done.
void saveFamily(Site& site, const std::string& name, ElementId category, const std::function<void(Drawing*)>& draw) {
    ADocument doc;
    Drawing author(&doc);
    site.change(
        [&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&doc, AString(), category);
            draw(&author);
        },
        &doc);
    DocumentFile::saveAs(&doc, site.pathOf(name));
}

// `draw` has to save the family under `nameOfKind(kind)`, because the file of that name is loaded
// right after it.
void loadKinds(Site& site, int numKinds, const std::function<void(int)>& draw) {
    for (int kind = 0; kind < numKinds; ++kind) {
        draw(kind);
        Drawing(site.doc.get()).load(site.pathOf(nameOfKind(kind)));
    }
}
