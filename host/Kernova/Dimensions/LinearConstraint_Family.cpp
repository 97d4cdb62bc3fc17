// Adds a labelled dimension to the types of its family: the parameter and, for instance parameters, a handle at each
// end that users can drag.
#include "Formex/Plane.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Dimensions/DimensionSteps.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Dimensions/SelfDims.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Kernova/FamilyContent/SilentFamilyHelper.h"
#include "Ostrel/MakeOnce.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/FamilyParams.h"

namespace {

// Offers the labelled segments of one dimension to the type graphics of its family. The dimension
// owns this helper and passes itself in, so the plain pointer stays valid as long as the helper
// exists.
class LabelFamilyHelper : public SilentFamilyHelper {
public:
    explicit LabelFamilyHelper(const LinearConstraint* dimension) : m_dimension(dimension) {}
    Err generateModelGNodes4FamSym(FamSymRegenArgs* args) override;

private:
    int addHandle(FamSymRegenArgs* args, const FamilyBase& family, const SegInPlaneRef& ref) const;

    const LinearConstraint* m_dimension;
};

Err LabelFamilyHelper::generateModelGNodes4FamSym(FamSymRegenArgs* args) {
    const FamilyBase* family = getFamilyOf(m_dimension);
    ElementEvaluator evaluator;
    // Without a family the loop ends at once, and only the call of the base class at the end
    // remains.
    for (int seg = 0; family && seg < m_dimension->getNumSegs(evaluator); ++seg) {
        const ElementId param = m_dimension->getSegParamId(evaluator, seg);
        if (!param.isValid() || m_dimension->getSketchSolver())
            continue;  // nothing within a sketch can be dragged
        // Previews are numbered by the count of labels collected so far, so this must run before
        // the label is appended below. With two labels already there, the tag is 0x40000001.
        constexpr int kFirstPreviewTag = 0x3FFFFFFF;
        if (args->m_preview)
            if (Owner<GNode> drawn =
                    PreviewDimUtils::draw(*m_dimension, seg, kFirstPreviewTag + int(args->m_labelTags.size())))
                args->m_previewDims.append(std::move(drawn));
        args->m_labelTags.push_back(param);
        // Parameters of the type still get a label and a preview, but no handles.
        if (!family->getDefaultParams()->isInstanceParam(param))
            continue;
        int handles[2];
        double places[2] = {};
        // Segment `seg` lies between the references `seg` and `seg + 1`. An end without a usable
        // handle gets -1.
        for (int end = 0; end < 2; ++end) {
            const auto* ref = asKindOf<SegInPlaneRef>(m_dimension->getWitnessRef(evaluator, seg + end));
            handles[end] = ref ? addHandle(args, *family, *ref) : -1;
            if (handles[end] >= 0)
                getPositionAlongDir(m_dimension->getDocument(), *ref, m_dimension->getDimDir(),
                                    m_dimension->getDimPlaneNormal(), &places[end]);
        }
        // The direction must lead from the first handle to the second. With places 5 and 2 it is
        // reversed, with 2 and 5 it is the dimension's own.
        if (handles[0] >= 0 && handles[1] >= 0)
            args->m_handleMgr.addHandleDim(
                param, handles[0], handles[1],
                places[1] < places[0] ? -1.0 * m_dimension->getDimDir() : m_dimension->getDimDir());
    }
    return SilentFamilyHelper::generateModelGNodes4FamSym(args);
}

// -1 if the reference doesn't belong to the family, or doesn't exist.
int LabelFamilyHelper::addHandle(FamSymRegenArgs* args, const FamilyBase& family, const SegInPlaneRef& ref) const {
    const GeomRef* place = ref.getDefiningGeomRef();
    const Element* member = place ? m_dimension->getDocument()->getElement(place->getElementId()) : nullptr;
    int index = -1;
    if (!member || !family.getContents().lookupIndex(member->getId(), &index))
        return -1;
    Plane plane, inDimension;
    GLine line;
    m_dimension->getDimPlane(&inDimension);
    // A member without a plane of its own, such as a curve, gets one across the measured
    // direction, through the start of its line in the plane of the dimension.
    if (member->getPlaneFromGeomRef(*place, &plane, nullptr) != Err_Success) {
        if (ref.getSeg(inDimension, m_dimension->getDocument(), &line, ElementId()) != Err_Success)
            return -1;
        plane = Plane(m_dimension->getDimDir(), line.getEnd(0));
    }
    const auto* refPlane = asKindOf<RefPlaneBase>(member);
    // The handle names its element by the position in the family's contents, not by its id in this
    // document. The complement keeps such ids negative: index 0 becomes -1, index 4 becomes -5.
    GeomRef byIndex(*place);
    byIndex.setElementId(ElementId(~index));
    return args->m_handleMgr.addHandle(byIndex, plane, !refPlane || refPlane->isReference());
}

}  // namespace

FamilyHelper* LinearConstraint::getFamilyHelper() { return makeOnce<LabelFamilyHelper>(m_oFamilyHelper, this); }
// The helper is also made on first request through a const dimension, so both versions return the
// same object.
const FamilyHelper* LinearConstraint::getFamilyHelper() const {
    return const_cast<LinearConstraint*>(this)->getFamilyHelper();
}
