#include "Placement/AfterMoves.h"

#include "Instances/FamilyInstance.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"

namespace {

class AfterMoveCB : public AfterExecutionCallback {
public:
    using Update = void (*)(FamilyInstance*);
    AfterMoveCB(ElementId instance, Update update) : m_instance(instance), m_update(update) {}
    Err operator()(ADocument* doc) const override {
        if (auto* instance = doc->getElementAs<FamilyInstance>(m_instance))
            m_update(instance);
        return Err_Success;
    }
    bool replaces(const AfterExecutionCallback& earlier) const override {
        const auto& other = static_cast<const AfterMoveCB&>(earlier);
        return other.m_instance == m_instance && other.m_update == m_update;
    }

private:
    ElementId m_instance;
    Update m_update;
};

}  // namespace

void updateAfterMoves(FamilyInstance* instance, void (*update)(FamilyInstance*)) {
    instance->getDocument()->postAfterExecutionCallback(new AfterMoveCB(instance->getId(), update), nullptr);
}

void measureAfterMoves(FamilyInstance* instance) {
    instance->clearOffsetPos();
    updateAfterMoves(instance,
                     [](FamilyInstance* moved) { moved->updateOffsetPos(moved->getDocument(), false, nullptr); });
}
