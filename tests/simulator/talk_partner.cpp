/*
 * Plays the device's side of a talk: it answers starts, offers one sound format, pushes sound, and
 * joins what it was sent from the recorded requests.
 */
#include "simulator/talk_partner.h"

#include "runtime/byte_writer.h"

void CTalkPartner::AnswerWith(uint8_t nResult) {
    m_device.On(0x1D, [](const CDeviceRequest&) { return CFrames(); });
    m_device.On(0xC0, [nResult](const CDeviceRequest& request) {
        // Only a request with 1 in byte 12 gets an answer, whose byte 12 repeats the request's
        // byte 8.
        return request.Get8(12) == 1 ? CFrames(CDeviceFrame(0xC0).Set8(8, nResult).Set8(12, request.Get8(8)))
                                     : CFrames();
    });
}

void CTalkPartner::OfferFormat(uint16_t nEncodeType, uint8_t nSubType) {
    std::string strList(32 + 72, '\0');
    CFieldWriter list(strList.data(), strList.size());
    list.U8At(0, 1);
    list.U16At(32, nEncodeType);
    list.U16At(34, 16);
    list.U32At(36, 8000);
    list.U8At(40, nSubType);
    m_device.SetAnswer(0xA4, 10, strList);
}

void CTalkPartner::Speak(uint8_t nChannel, std::string strSound) {
    m_device.Push(CDeviceFrame(0x1D, std::move(strSound)).Set8(8, nChannel));
}

std::string CTalkPartner::GetHeard(uint8_t nChannel) const {
    std::string strHeard;
    for (const CDeviceRequest& request : m_device.GetRequests(0x1D)) {
        // Sound for other channels is left out.
        if (request.Get8(12) == nChannel) strHeard += request.GetBody();
    }
    return strHeard;
}
