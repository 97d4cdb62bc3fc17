/*
 * Turns a connector parameter into display text and wraps a text in a view-facing node; the two
 * steps share no state, so a caller can extend the string in between.
 */
#include "Connectors/ConnectorTexts.h"

#include "Connectors/MEPFamilyConnectorDataModifier.h"
#include "Kernova/Datums/Level.h"
#include "Pictal/GText.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Views/DBView.h"

AString ConnectorTexts::getValueText(const MEPFamilyConnectorDataModifier& data, ElementId param, ElementId writtenAs) {
    if (param == HYL_ELEC_NUMBER_OF_POLES) {
        int numPoles = 1;
        return data.getParam(param, numPoles) == Err_Success ? AString::format(" #%d", numPoles) : AString();
    }
    double value = 0.0;
    AString text;
    const ADocument* doc = data.getElement_()->getDocument();
    // The value is read from param but formatted by the definition of writtenAs, so a missing
    // definition gives an empty text even where a value exists.
    const auto* definition = asKindOf<ParamDefValue>(getParamDef(doc, writtenAs));
    if (definition && data.getParam(param, value) == Err_Success)
        definition->formatString(doc, value, &text);
    return text;
}

Owner<GNode> ConnectorTexts::makeText(const ADocument* doc, const DBView* view, const AString& text, const XYZ& at,
                                      int alignment, int command) {
    constexpr int kTextSize = 10;
    // Right and up come from the view, so the text lies in its plane and reads upright there.
    XYZ right, up;
    view->getViewDirections(&right, &up, nullptr);
    Owner<GText> node(new GText(text, annotationSetting(doc, kTextSize), view->getViewScale_()));
    node->setCoord(at);
    node->setOrientation(right, up);
    node->setAlignment(alignment);
    node->setTextFixedScreenSize(1);
    node->setTag(0);
    if (command)
        node->getGInfoForWrite().setControlCommand(command);
    return node;
}
