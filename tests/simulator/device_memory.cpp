/*
 * Answers the requests of a simulated device from tables that tests fill and clients change.
 * Answer picks a function by the command; commands without one of their own go through kRules and
 * the prepared frames in m_answers. Writes from clients land in the same tables that the Get
 * functions read, so a test can see what arrived. Answer holds the mutex throughout, and the
 * functions it calls rely on that and take no lock themselves. Refuse comes afterwards and turns
 * finished frames into an error.
 */
#include "simulator/device_memory.h"

#include <algorithm>
#include <optional>
#include <stdexcept>

#include "runtime/byte_writer.h"

namespace {

// How the answer to a query is made from its table.
struct CAnswerRule {
    uint8_t nRequest;
    uint8_t nAnswer;
    uint8_t nResult;                     // header byte of the result, 0 for success; none when 0
    bool bRefuseUnknown;                 // what is asked for and isn't in the table is refused, else answered empty
    // Unused places are 0, which AnswerFromTable skips; offset 0 holds the command and could not
    // be echoed anyway.
    std::array<uint8_t, 5> echoes = {};  // header bytes that come back
};

// Request and answer can have different commands: 0xA4 is answered by 0xB4. FindRule therefore
// searches by the first column and GetResultOffset by the second.
constexpr CAnswerRule kRules[] = {
    {0x1B, 0x1B, 8, false},                       // alarm outputs
    {0x20, 0x20, 10, false, {8, 9}},              // serial ports
    {0x31, 0x31, 9, false, {8}},                  // information entries
    {0x44, 0x44, 8, false, {9, 10, 11, 12, 20}},  // tunnels
    {0x60, 0x60, 12, false, {8}},                 // device control
    {0x68, 0x69, 16, false, {8, 12, 13}},         // alarm subscription
    {0x80, 0x80, 8, false},                       // key frames
    {0x81, 0x82, 12, true, {8}},                  // names of other devices
    {0x83, 0x83, 8, true},                        // processing capacity
    {0x91, 0x91, 16, false},                      // front-end operations
    {0xA1, 0xB1, 0, false, {8}},                  // status and heartbeat
    {0xA4, 0xB4, 16, true, {8}},                  // system information
    {0xA5, 0xB6, 0, false, {16}},                 // records
    {0xA6, 0xB5, 12, false, {8}},                 // accounts
    {0xCD, 0xE4, 0, false, {8}},                  // serial and PTZ protocols
    {0xF2, 0xF2, 0, false, {12, 13}},             // audio files
};

const CAnswerRule* FindRule(uint8_t nRequest) {
    const auto it = std::find_if(std::begin(kRules), std::end(kRules),
                                 [nRequest](const CAnswerRule& rule) { return rule.nRequest == nRequest; });
    return it == std::end(kRules) ? nullptr : it;
}

// Where an answer carries its result.
size_t GetResultOffset(uint8_t nAnswer) {
    // These answers have no row in kRules; for the others the offset comes from the table.
    switch (nAnswer) {
        case 0xB0:  // the reason; the result itself stands before it
        case 0xE3:
        case 0x24:
            return 9;
        case 0xB3:
            return 19;
        case 0xC0:
        case 0xC1:
            return 8;
        case 0xF1:
            return 14;
        case 0xF5:
            return 12;
        default:
            break;
    }
    for (const CAnswerRule& rule : kRules)
        if (rule.nAnswer == nAnswer && rule.nResult != 0) return rule.nResult;
    // Reached, for example, by 0xB1, whose row has no result byte, and by the log's 0xB2, which
    // has no row.
    throw std::invalid_argument("an answer without a result can't be refused");
}

CJson ParseOrThrow(const std::string& strJson) {
    CJson json;
    // A wrong text fails where the test sets it, not later when a client asks.
    if (!json.Parse(strJson)) throw std::invalid_argument("a text for the device's memory is no JSON");
    return json;
}

template <class Fill>
std::string MakeBlock(size_t nSize, Fill fill) {
    std::string strBlock(nSize, '\0');
    CFieldWriter fields(strBlock.data(), strBlock.size());
    fill(fields);
    return strBlock;
}

// Channel 2 of a table that is kept for each channel is "Name:2".
std::string GetTableName(CJsonView params) {
    // Without an integer "channel" the table is the one with the plain name.
    const std::string strName = params["name"].Or("");
    const CJsonView channel = params["channel"];
    return channel.IsInteger() ? strName + ":" + std::to_string(channel.Or(0)) : strName;
}

// Only integers become part of the key. Texts such as "Name" and "OperateType" drop out, so a
// write and a later read with the same numbers meet at the same key although their operations
// differ.
void ReadParameters(CJsonView object, CDeviceMemory::F5Parameters& parameters) {
    for (const std::string& strName : object.GetNames())
        if (int64_t nValue = 0; object[strName].IsInteger() && object[strName].Get(nValue) == JsonRead::kOk)
            parameters[strName] = nValue;
}

}  // namespace

CDeviceMemory::CDeviceMemory(const CDeviceSettings& settings)
    : m_nLogPiece(settings.nLogPiece), m_nF6Piece(settings.nF6Piece), m_strTime("\x18\x03\x05\x06\x07\x08") {
    SetUp(settings);
    SetUpF6(settings);
}

void CDeviceMemory::SetAnswer(uint8_t nCommand, uint8_t nType, CDeviceFrame frame) {
    // AnswerLog looks up its text in m_answers without a rule, hence the exception for 0xA2. For
    // another command without a rule the frame would never be looked up.
    if (!FindRule(nCommand) && nCommand != 0xA2) throw std::invalid_argument("this command has no table of answers");
    std::lock_guard lock(m_mutex);
    m_answers.insert_or_assign({nCommand, nType}, std::move(frame));
}

void CDeviceMemory::SetConfig(int nType, uint32_t nParameter, std::string strBlock) {
    std::lock_guard lock(m_mutex);
    // Stored where a client's read looks, whereas GetConfig looks where a client's write goes.
    // This matters for type 9: channel 3 is set under {9, 0, 0, 0, 0} but fetched from {9, 3, 0,
    // 0, 0}.
    m_blocks[MakeConfigKey(nType, nParameter, false)] = std::move(strBlock);
}

std::string CDeviceMemory::GetConfig(int nType, uint32_t nParameter) const {
    std::lock_guard lock(m_mutex);
    const auto it = m_blocks.find(MakeConfigKey(nType, nParameter, true));
    return it == m_blocks.end() ? "" : it->second;
}

void CDeviceMemory::SetF5(const std::string& strName, const std::string& strJson, const F5Parameters& parameters) {
    // Parsed before the lock is taken; if it throws, the memory is unchanged.
    CJson body = ParseOrThrow(strJson);
    std::lock_guard lock(m_mutex);
    m_f5[{strName, parameters}] = std::move(body);
}

CJson CDeviceMemory::GetF5(const std::string& strName, const F5Parameters& parameters) const {
    std::lock_guard lock(m_mutex);
    const CJson* const pBody = FindF5(strName, parameters);
    // FindF5 points into m_f5, so the body is copied while the lock is still held.
    return pBody ? *pBody : CJson();
}

void CDeviceMemory::SetF6(const std::string& strMethod, const std::string& strParams, std::string strTail) {
    CF6Answer answer{ParseOrThrow(strParams), std::move(strTail)};
    std::lock_guard lock(m_mutex);
    m_f6.insert_or_assign(strMethod, std::move(answer));
}

void CDeviceMemory::SetF6Config(const std::string& strName, const std::string& strTable) {
    CJson table = ParseOrThrow(strTable);
    std::lock_guard lock(m_mutex);
    m_f6Config[strName] = std::move(table);
}

CJson CDeviceMemory::GetF6Config(const std::string& strName) const {
    std::lock_guard lock(m_mutex);
    const auto it = m_f6Config.find(strName);
    return it == m_f6Config.end() ? CJson() : it->second;
}

void CDeviceMemory::SetChannelNames(std::vector<std::string> names) {
    std::lock_guard lock(m_mutex);
    m_channelNames = std::move(names);
}

std::vector<std::string> CDeviceMemory::GetChannelNames() const {
    std::lock_guard lock(m_mutex);
    return m_channelNames;
}

CFrames CDeviceMemory::Answer(const CDeviceRequest& request) {
    std::lock_guard lock(m_mutex);
    switch (request.GetCommand()) {
        case 0x23:
            return AnswerAlarmStates(request);
        case 0x24:
            return AnswerTime(request);
        case 0xA2:
            return AnswerLog(request);
        case 0xA3:
            return AnswerConfigRead(request);
        case 0xA8:
            return AnswerChannelNames(request);
        case 0xC0:
            // Byte 8 is the result, which Refuse overwrites with its code; the type asked for
            // comes back in byte 12.
            return CDeviceFrame(0xC0).Set8(8, 1).Set8(12, request.Get8(8));
        case 0xC1:
            return AnswerConfigWrite(request);
        case 0xC6:
            // This write gets no answer frame; the names show up in the next 0xA8 answer.
            KeepChannelNames(request.GetBody());
            return {};
        case 0xF5:
            return AnswerF5(request);
        case 0xF6:
            return AnswerF6(request);
        default:
            return AnswerFromTable(request);
    }
}

void CDeviceMemory::Refuse(CFrames& frames, int nCode) {
    // Where there was no answer, there is nothing to refuse.
    if (frames.empty()) return;
    CDeviceFrame& frame = frames.front();
    // An F6 refusal is a new message that keeps only the id and session from the header of the
    // first piece; its "result" is the code instead of true.
    if (frame.GetCommand() == 0xF6) {
        CJson reply;
        reply["id"] = frame.Get32(8);
        reply["result"] = nCode;
        frames = F6Message(reply.ToText(), "", {.nId = frame.Get32(8), .nSession = frame.Get32(24)});
        return;
    }
    const bool bLogin = frame.GetCommand() == 0xB0;
    if (bLogin && frame.Get8(9) == 0x7F) return;  // a challenge is no verdict yet
    // A refused login has 1 in byte 8 as its result, and the code follows in byte 9 as the reason;
    // the four bytes at 16 are cleared.
    if (bLogin) frame.Set8(8, 1).Set32(16, 0);
    // Only the low eight bits of the code fit, so 256 would read as 0.
    frame.Set8(GetResultOffset(frame.GetCommand()), static_cast<uint8_t>(nCode)).SetBody("");
    // A refusal is one frame; further pieces of the answer are dropped.
    frames.resize(1);
}

CFrames CDeviceMemory::AnswerFromTable(const CDeviceRequest& request) const {
    const CAnswerRule* const pRule = FindRule(request.GetCommand());
    if (!pRule) return {};
    // The type byte stands at a different offset for each group of commands: byte 8 for 0xA4, byte
    // 12 for 0x68.
    const auto it = m_answers.find({pRule->nRequest, request.Get8(GetTypeOffset(pRule->nRequest))});
    // An unknown type that isn't refused gets this blank frame, whose zero result means success.
    CDeviceFrame answer;
    if (it != m_answers.end()) {
        answer = it->second;
    } else if (pRule->bRefuseUnknown) {
        answer.Set8(pRule->nResult, 1);
    }
    // The echoes come after the prepared frame is copied, so they replace what it had in these
    // bytes.
    for (const uint8_t nOffset : pRule->echoes)
        if (nOffset != 0) answer.Set8(nOffset, request.Get8(nOffset));
    // The command is set last: a prepared frame may have been made with another one, and the blank
    // frame has none.
    return answer.Set8(0, pRule->nAnswer);
}

// The parameter, mostly a channel, has its place by the type; some types say it only when they are written.
CDeviceMemory::ConfigKey CDeviceMemory::MakeConfigKey(int nType, uint32_t nParameter, bool bWrite) {
    // The key is the header bytes 16, 17, 18, 24 and 25, in the order in which ReadConfigKey takes
    // them from a request. SetConfig and GetConfig must arrive at the same five bytes as a client
    // does.
    const auto nLow = static_cast<uint8_t>(nParameter);
    const auto nByte = static_cast<uint8_t>(nType);
    // These types share the byte 0x7C and are told apart by the fourth part: 245 with parameter 3
    // becomes {0x7C, 0, 0, 3, 3}. The range is tested first because types from 256 on don't fit
    // into nByte.
    if (nType >= 243 && nType <= 260) return {0x7C, 0, 0, static_cast<uint8_t>(nType - 242), nLow};
    switch (nType) {
        case 125:
            // Kind and sheet number are taken apart again: 0x20001 becomes 2 and 1.
            return {nByte, 0, 0, static_cast<uint8_t>(nParameter >> 16), nLow};
        case 0:
        case 39:
        case 131:
        case 134:
            return {nByte, 0, 0, nLow, 0};
        case 34:
        case 45:
        case 190:
            return {nByte, nLow, 0, 0, 0};
        case 9:
            return {nByte, bWrite ? nLow : uint8_t{0}, 0, 0, 0};
        case 30:
            return {nByte, 0, nLow, 0, 0};
        default:
            return {nByte, 0, 0, 0, 0};
    }
}

CDeviceMemory::ConfigKey CDeviceMemory::ReadConfigKey(const CDeviceRequest& request) {
    return {request.Get8(16), request.Get8(17), request.Get8(18), request.Get8(24), request.Get8(25)};
}

CFrames CDeviceMemory::AnswerConfigRead(const CDeviceRequest& request) const {
    const ConfigKey key = ReadConfigKey(request);
    CDeviceFrame answer(0xB3);
    answer.Set8(16, key[0]).Set8(17, key[1]).Set8(18, key[2]).Set8(24, key[3]);
    const auto it = m_blocks.find(key);
    // A block that was neither set nor written is refused with 1 in byte 19, the result byte of
    // this answer.
    if (it == m_blocks.end()) return answer.Set8(19, 1);
    const std::string& strBlock = it->second;
    if (key[0] != 13 && key[0] != 14) return answer.SetBody(strBlock);
    // The first of these blocks' four leading bytes travels in the header, the others not at all.
    answer.Set8(20, strBlock.empty() ? uint8_t{0} : static_cast<uint8_t>(strBlock[0]));
    return answer.SetBody(strBlock.size() > 4 ? strBlock.substr(4) : "");
}

CFrames CDeviceMemory::AnswerConfigWrite(const CDeviceRequest& request) {
    const ConfigKey key = ReadConfigKey(request);
    std::string strBlock = request.GetBody();
    // The reverse of the read: byte 20 and three zeros are put back in front, so that GetConfig
    // returns the block with its four leading bytes.
    if (key[0] == 13 || key[0] == 14) strBlock.insert(0, request.GetHeader(20, 1) + std::string(3, '\0'));
    // A write needs no block to be there before; it creates one or replaces the whole of it.
    m_blocks[key] = std::move(strBlock);
    return CDeviceFrame(0xC1).Set8(16, key[0]).Set8(17, key[1]).Set8(18, key[2]).Set8(24, key[3]);
}

// Pieces of up to 2048 bytes are sent at once, larger ones each when it is asked for.
CFrames CDeviceMemory::AnswerLog(const CDeviceRequest& request) {
    // Each connection has its own place in its own copy of the text, so two clients can read logs
    // side by side.
    CLog& log = m_logs[request.m_nLink];
    // Byte 9 other than 0 starts a log from the beginning; 0 goes on where the last piece ended.
    if (request.Get8(9) != 0) {
        const auto it = m_answers.find({uint8_t{0xA2}, request.Get8(16)});
        log = {it == m_answers.end() ? "" : it->second.GetBody(), 0};
    }
    CFrames frames;
    // A text of 2500 bytes in pieces of 1024 goes out as 1024, 1024 and 452, each frame telling
    // the total of 2500. With larger pieces the loop ends after one frame. A request after the end
    // gets an empty piece. The piece size must be above 0, or a text would never come to its end.
    do {
        CDeviceFrame frame(0xB2, log.strText.substr(log.nSent, m_nLogPiece));
        log.nSent += frame.GetBody().size();
        frames.push_back(frame.Set32(8, static_cast<uint32_t>(log.strText.size())).Set8(16, request.Get8(16)));
    } while (m_nLogPiece <= 2048 && log.nSent < log.strText.size());
    return frames;
}

CFrames CDeviceMemory::AnswerTime(const CDeviceRequest& request) {
    // Only operation 1 sets the clock; the answer carries the time that holds afterwards.
    if (request.Get8(8) == 1) m_strTime = request.GetHeader(16, 6);
    return CDeviceFrame(0x24).Set8(8, request.Get8(8)).SetHeader(16, m_strTime);
}

// Operations 0, 1 and 5 read what 2, 3 and 6 write.
CFrames CDeviceMemory::AnswerAlarmStates(const CDeviceRequest& request) {
    const uint8_t nOperation = request.Get8(8);
    CDeviceFrame answer(0xE3);
    answer.Set8(8, nOperation);
    if (nOperation == 2 || nOperation == 3 || nOperation == 6) {
        // Kept under the number of the operation that reads it: 2 goes to 0, 3 to 1 and 6 to 5.
        m_alarmStates[nOperation == 6 ? 5 : static_cast<uint8_t>(nOperation - 2)] = request.GetHeader(12, 20);
    } else {
        answer.SetHeader(12, m_alarmStates[nOperation]);
    }
    return answer;
}

// Kind 1 is one text, with "&&" between the names; kind 0 gives each name 32 bytes.
CFrames CDeviceMemory::AnswerChannelNames(const CDeviceRequest& request) const {
    const uint8_t nKind = request.Get8(8);
    std::string strNames;
    for (const std::string& strName : m_channelNames) {
        // The first name is recognized by its address, not its text, so a later channel with the
        // same name still gets its separator.
        if (nKind == 1 && &strName != &m_channelNames.front()) strNames += "&&";
        strNames += strName;
        // The size is counted from where this name began, which pads short names with zeros and
        // cuts long ones. After "Channel 2" in second place the text has 41 bytes and becomes 41 -
        // 9 + 32 = 64.
        if (nKind == 0) strNames.resize((strNames.size() - strName.size()) + 32);
    }
    return CDeviceFrame(0xB8, strNames).Set8(8, nKind);
}

void CDeviceMemory::KeepChannelNames(const std::string& strNames) {
    m_channelNames.clear();
    // The loop ends after the piece behind the last separator, so "a&&b" gives two names, and an
    // empty body gives one empty name.
    for (size_t nStart = 0, nEnd = 0; nEnd != std::string::npos; nStart = nEnd + 2) {
        nEnd = strNames.find("&&", nStart);
        m_channelNames.push_back(strNames.substr(nStart, nEnd - nStart));
    }
}

CFrames CDeviceMemory::AnswerF5(const CDeviceRequest& request) {
    const CJsonView root = request.GetJson();
    const std::string strOperation = root["Request"]["OperateType"].Or("");
    F5Parameters parameters;
    // Only integers inside "Request" choose the place of a write; a read first tries the key with
    // those beside it as well.
    ReadParameters(root["Request"], parameters);
    CJson answer;
    if (strOperation == "GetConfig") {
        const CJson* pBody = FindF5(request.m_strName, parameters);
        F5Parameters all = parameters;  // a read may name more beside the request object
        ReadParameters(root, all);
        // An exact match with the numbers from both places goes before what FindF5 found.
        if (const auto it = m_f5.find({request.m_strName, all}); it != m_f5.end()) pBody = &it->second;
        // This body is plain text, not JSON; the 3 in byte 12 tells of the failure.
        if (!pBody) return F5Message("Err:unsupport").Set8(12, 3);
        // The stored body is copied, so adding "Request" to the answer leaves the memory
        // unchanged.
        answer = *pBody;
    } else if (root.GetNames().size() > 1) {
        CJson body;
        body.Root() = root;
        // The stored body is without its request, because a later read adds its own.
        body.Root().Remove("Request");
        m_f5[{request.m_strName, parameters}] = std::move(body);
    }
    answer["Request"] = root["Request"];
    // "GetConfig" comes back as "AckGetConfig"; the other members of the request are repeated as
    // they came.
    answer["Request"]["OperateType"] = "Ack" + strOperation;
    return F5Message(answer.ToText());
}

// What was set for exactly these parameters, else for the channel, else for the name alone.
const CJson* CDeviceMemory::FindF5(const std::string& strName, const F5Parameters& parameters) const {
    // For {Channel: 1, Stream: 2} the search tries both, then {Channel: 1}, then the empty key.
    // The pointer it returns is good only while the caller holds the lock.
    F5Parameters channel;
    if (const auto it = parameters.find("Channel"); it != parameters.end()) channel.insert(*it);
    for (const F5Parameters& key : {parameters, channel, F5Parameters()})
        if (const auto it = m_f5.find({strName, key}); it != m_f5.end()) return &it->second;
    return nullptr;
}

CFrames CDeviceMemory::AnswerF6(const CDeviceRequest& call) {
    CJson reply;
    reply["id"] = call.Get32(8);
    reply["session"] = call.m_nSession;
    reply["result"] = true;
    std::string strTail;
    // An answer set with SetF6 goes before the configuration tables: one for
    // "configManager.setConfig" would keep writes from being stored.
    if (const auto it = m_f6.find(call.m_strName); it != m_f6.end()) {
        reply["params"] = it->second.params.View();
        strTail = it->second.strTail;
    } else if (!AnswerF6Config(call, reply.Root())) {
        reply["result"] = false;
        reply["error"]["message"] = "Not found";
    }
    // The piece size of the settings applies here, so a long reply can reach the client in several
    // frames.
    return F6Message(reply.ToText(), strTail, {.nId = call.Get32(8), .nSession = call.m_nSession}, m_nF6Piece);
}

bool CDeviceMemory::AnswerF6Config(const CDeviceRequest& call, CJsonRef reply) {
    const CJsonView params = call.GetJson()["params"];
    const std::string strTable = GetTableName(params);
    if (call.m_strName == "configManager.setConfig") {
        // Replaces the whole table, or creates it, without asking whether it was known.
        m_f6Config[strTable].Root() = params["table"];
        return true;
    }
    auto it = m_f6Config.find(strTable);
    // A channel without a table of its own gets the one for the plain name: "Name:2" falls back to
    // "Name".
    if (it == m_f6Config.end()) it = m_f6Config.find(params["name"].Or(""));
    // Methods other than these two end here, and AnswerF6 then reports "Not found".
    if (call.m_strName != "configManager.getConfig" || it == m_f6Config.end()) return false;
    reply["params"]["table"] = it->second.View();
    return true;
}

// The answers to the questions that every login asks.
void CDeviceMemory::SetUp(const CDeviceSettings& settings) {
    const auto setInfo = [this](uint8_t nType, std::string strInfo) {
        m_answers.insert_or_assign({uint8_t{0xA4}, nType}, CDeviceFrame(0xB4, std::move(strInfo)));
    };
    setInfo(1, MakeBlock(32, [&](CFieldWriter& general) {
                general.U8At(3, settings.nChannels);
                general.U8At(4, settings.nAlarmInputs);
                general.U8At(5, settings.nAlarmOutputs);
                general.U16At(12, 2024);  // when its software was built
                general.U8At(14, 3);
                general.U8At(15, 5);
            }));
    // The same layout as CDeviceDisks::List with its usual head: two disks make 144 + 96 = 240
    // bytes. The identifiers stay 0 until List replaces this answer.
    setInfo(2, MakeBlock(144 + size_t{48} * settings.nDisks,
                         [&](CFieldWriter& disks) { disks.U32At(0, settings.nDisks); }));
    setInfo(7, settings.strSerial);
    setInfo(8, settings.strSoftware);
    setInfo(37, settings.strModel);

    m_blocks[MakeConfigKey(2, 0, false)] = MakeBlock(164, [](CFieldWriter& network) {
        // The low byte is written first, so 0xEF, which is 239, comes first in the block, as the
        // address is read.
        for (const size_t nAddress : {24, 76, 112, 120})  // where it sends its media by multicast
            network.U32At(nAddress, 0x012AFFEF);          // 239.255.42.1
        for (const size_t nPort : {72, 80, 110, 118})
            network.U16At(nPort, 36666);
    });

    CJson features;
    features["nSize"] = 832;
    features["szDevType"] = settings.strModel;
    // Both lists are made arrays at once, so that without features they are empty arrays and not
    // missing. Name and mask with the same index belong together.
    features["szEn"].SetArray();
    features["dwEnMask"].SetArray();
    for (const auto& [strName, nMask] : settings.features) {
        features["szEn"].Append() = strName;
        features["dwEnMask"].Append() = nMask;
    }
    // The empty parameters are the last key that FindF5 tries, so a request that names a channel
    // finds this too.
    m_f5[{"DEVICE_ENABLE", {}}] = std::move(features);
    for (int i = 1; i <= settings.nChannels; ++i)
        m_channelNames.push_back("Channel " + std::to_string(i));
}

void CDeviceMemory::SetUpF6(const CDeviceSettings& settings) {
    SetF6("Global.getCaps",
          R"({"caps":["devVideoInput","fileStream","devVideoAnalyse","eventManager","devComm","netApp",)"
          R"("FaceAlignment"]})",
          "");
    SetF6("magicBox.getHardwareVersion", R"({"version":"1.02"})", "");
    SetF6("magicBox.getProcessInfo", R"({"info":"simulated"})", "");
    CJson params;
    params["type"] = settings.strModel;
    SetF6("magicBox.getDeviceType", params.ToText(), "");
    // Begins a new object, so that "type" doesn't turn up in the next answer.
    params.Root().SetObject();
    params["version"]["Version"] = settings.strSoftware;
    params["version"]["WebVersion"] = "3.2.1";
    params["version"]["BuildDate"] = "2024-03-05";
    SetF6("magicBox.getSoftwareVersion", params.ToText(), "");
    params = ParseOrThrow(R"({"MajorVersion":1,"MinorVersion":0,"OEMVersion":1,"Revision":2,"TypeVersion":"T",)"
                          R"("BuildDate":"2024-03-05","WebVersion":"3.2.1","WebBuildDate":"2024-03-04",)"
                          R"("DefaultVideoStandard":"PAL","DefaultLanguage":"English"})");
    params["Device"] = settings.strModel;
    CJson definition;
    // The method returns its values one level deeper, inside "definition".
    definition["definition"] = params.View();
    SetF6("magicBox.getProductDefinition", definition.ToText(), "");
}
