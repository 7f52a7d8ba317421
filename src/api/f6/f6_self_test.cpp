#include "qvnet/f6_self_test.h"

#include "api/f6/f6_exports.h"
#include "f6/self_test.h"

namespace {

template <class Message>
int32_t AskAboutItems(int32_t lLoginID, std::string_view strMethod, const DEVICE_TEST_ITEMS* pSelection,
                      typename Message::Output* pOutput, uint32_t nWaitMs) {
    return WithF6(lLoginID, [&] {
        if (!pSelection) return ToResult(QVNET_ERROR_PARAMETER);
        const DEVICE_TEST_ITEMS selection = *pSelection;  // it may be the output, which is cleared first
        Message message;
        message.m_pInput = &selection;
        return ReadF6(lLoginID, message, strMethod, pOutput, nWaitMs);
    });
}

}  // namespace

int32_t QVNET_F6_GetTestCaps(int32_t lLoginID, DEVICE_TEST_ITEMS* pTestable, uint32_t nWait) {
    return WithF6(lLoginID, [&] { return ReadF6(lLoginID, CF6GetTestCaps(), "deviceTest.getCaps", pTestable, nWait); });
}

int32_t QVNET_F6_TestStart(int32_t lLoginID, const DEVICE_TEST_ITEMS* pSelection, DEVICE_TEST_ITEMS* pStarted,
                           uint32_t nWait) {
    return AskAboutItems<CF6TestStart>(lLoginID, "deviceTest.start", pSelection, pStarted, nWait);
}

int32_t QVNET_F6_GetTestResult(int32_t lLoginID, const DEVICE_TEST_ITEMS* pSelection, DEVICE_TEST_RESULT* pResult,
                               uint32_t nWait) {
    return AskAboutItems<CF6GetTestResult>(lLoginID, "deviceTest.getResult", pSelection, pResult, nWait);
}
