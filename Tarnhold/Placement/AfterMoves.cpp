#include "Placement/AfterMoves.h"

#include "Instances/FamilyInstance.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/CallbackBeforeNextCall.h"

namespace {

class MeasureDistances : public CallbackBeforeNextCall {
public:
    explicit MeasureDistances(ElementId instance) : m_instanceId(instance) {}
    Err operator()(ADocument* doc) const override {
        if (auto* instance = doc->getElementAs<FamilyInstance>(m_instanceId))
            instance->updateOffsetPos(doc, false, nullptr);
        return Err_Success;
    }
    bool replaces(const AfterExecutionCallback& earlier) const override {
        return static_cast<const MeasureDistances&>(earlier).m_instanceId == m_instanceId;
    }

private:
    ElementId m_instanceId;
};

}  // namespace

void measureAfterMoves(FamilyInstance* instance) {
    instance->clearOffsetPos();
    instance->getDocument()->postAfterExecutionCallback(new MeasureDistances(instance->getId()), nullptr);
}
