// The blocks in which devices keep their alarms. Each is a row of records, and every record is some leading words, a
// handler in the wide or the narrow form, and two words more. A type of alarm is a row in alarm_block.cpp.
//
//     CAlarmBlock block(call, kAlarm252, CAlarmBlock::kWideOnly);
//     if (!block.QuerySingle()) return QVNET_ERROR_FAILED;
//     block.WriteSingle(config, scope);
//     return block.Setup(call.nWaitMs);
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "config/alarms/alarm_grid.h"
#include "config/alarms/event_handler.h"
#include "config/blocks/work_sheets.h"
#include "config/config_call.h"
#include "qvnet/alarm_config.h"

inline constexpr size_t kAlarmConfigRight = 71;
inline constexpr size_t kVideoConfigRight = 72;

// The commands for one kind of alarm wait so long for a block to be taken, whatever the application has said.
inline constexpr uint32_t kAlarmWriteWaitMs = 2000;

struct COldAlarm;

struct CAlarmType {
    // What is special about its handler.
    enum EHandler {
        kParamH = 1,           // dwParamH travels, where the structure has it
        kAllChannels = 2,      // QVNET_ALARM_CFG shows 32 channels of the narrow form, although it changes only 16
        kMirroredOutputs = 4,  // the second list of outputs is a copy of the first
    };

    int32_t nType;
    CBlockRows words;                    // the leading ones; they suit both public structures of the type
    std::optional<EInfoNumber> count{};  // what there is a record and a sheet for
    ESheetKind eSheets{};
    int nHandler = 0;
    const COldAlarm* pOld = nullptr;  // where devices with an older protocol keep it

    bool Has(EHandler eTrait) const { return (nHandler & eTrait) != 0; }
    bool IsOfInputs() const { return count == kInfoAlarmInputs; }
    size_t CountOn(const CConfigCall& call) const { return count ? call.device->GetInfo(*count) : 1; }
    size_t GetRecordSize(bool bWide) const { return words.nSize + (bWide ? kWideHandler : kNarrowHandler) + 8; }
};

extern const CAlarmType kAlarm243, kAlarm244, kAlarm246, kAlarm247, kAlarm248, kAlarm249, kAlarm250, kAlarm251,
    kAlarm252, kAlarm257, kAlarm258, kAlarm259, kAlarm260;

// What travels of a handler with the commands for one kind of alarm.
CHandlerScope ScopeOfDevice(const CConfigCall& call);

class CAlarmBlock {
  public:
    enum EForms { kEitherForm, kWideOnly };
    static constexpr size_t kNarrowRecords = 16;  // what devices with the narrow form take, whatever they have

    // Without records, and in the form that the device is likely to have, until a query has succeeded. The call must
    // outlast it.
    CAlarmBlock(const CConfigCall& call, const CAlarmType& type, EForms eForms);

    // False without an answer, and for one of a wrong length or form.
    bool Query(const CBlockLength& length);
    bool QuerySingle() { return Query({m_type.GetRecordSize(false), m_type.GetRecordSize(true)}); }
    bool QueryUpTo(size_t nBytes) { return Query(CBlockLength::Records(1, nBytes).OrEmpty()); }
    // 0 or QVNET_ERROR_FAILED.
    uint32_t Setup(uint32_t nWaitMs) const;

    const CAlarmType& GetType() const { return m_type; }
    bool IsWide() const { return m_bWide; }
    size_t CountRecords() const { return m_bytes.size() / m_type.GetRecordSize(m_bWide); }
    // Adds records of zeros until there are so many.
    void FillUp(size_t nRecords);

    // One entry for each record from nFirst on, as far as there are both. Writing keeps all that the entries don't
    // carry, and all that they carry unchanged.
    template <class Entry>
    void Read(std::span<Entry> entries, const CHandlerScope& scope, size_t nFirst = 0) const {
        entries = WithRecords(entries, nFirst);
        if constexpr (HasGrid<Entry>) FillGridSizes(m_call, entries, kGridRows);
        for (size_t i = 0; i < entries.size(); ++i)
            ReadRecord(GetRecord(std::span(m_bytes), nFirst + i, m_type.GetRecordSize(m_bWide)), scope, entries[i]);
    }
    template <class Entry>
    void Write(std::span<const Entry> entries, const CHandlerScope& scope, size_t nFirst = 0) {
        entries = WithRecords(entries, nFirst);
        for (size_t i = 0; i < entries.size(); ++i)
            WriteRecord(GetRecord(std::span(m_bytes), nFirst + i, m_type.GetRecordSize(m_bWide)), scope, entries[i]);
    }
    template <class Entry>
    void ReadSingle(Entry& entry, const CHandlerScope& scope) const {
        Read(std::span(&entry, 1), scope);
    }
    template <class Entry>
    void WriteSingle(const Entry& entry, const CHandlerScope& scope) {
        Write(std::span(&entry, 1), scope);
    }

  private:
    static constexpr size_t kGridPlace = 8;
    static constexpr uint16_t kGridRows = 32;

    bool IsLargeDevice() const;
    bool IsWideAnswer(size_t nBytes) const;

    template <class Entry>
    std::span<Entry> WithRecords(std::span<Entry> entries, size_t nFirst) const {
        return entries.first(std::min(entries.size(), CountRecords() - std::min(nFirst, CountRecords())));
    }
    template <class Byte>
    std::span<Byte> HandlerOf(std::span<Byte> record) const {
        return record.subspan(m_type.words.nSize, m_bWide ? kWideHandler : kNarrowHandler);
    }
    template <class Handler>
    void MirrorOutputs(Handler& handler) const {
        if (m_type.Has(CAlarmType::kMirroredOutputs)) std::ranges::copy(handler.byAlarmOut, handler.byAlarmOutEx);
    }

    template <class Entry>
    void ReadRecord(std::span<const uint8_t> record, const CHandlerScope& scope, Entry& entry) const {
        ReadRows(record, &entry, m_type.words);
        if constexpr (HasGrid<Entry>) ReadGrid(record.subspan(kGridPlace), {entry.wRows, entry.wCols}, entry.abyRegion);
        entry.dwSupportActions = kEventActions;
        ParseEventHandler(HandlerOf(record), scope, entry.stuHandler);
        MirrorOutputs(entry.stuHandler);
    }
    template <class Entry>
    void WriteRecord(std::span<uint8_t> record, const CHandlerScope& scope, const Entry& entry) const {
        WriteRows(record, &entry, m_type.words);  // plain numbers, of which none is refused
        if constexpr (HasGrid<Entry>)
            WriteGrid(record.subspan(kGridPlace), {entry.wRows, entry.wCols}, entry.abyRegion);
        auto handler = entry.stuHandler;
        MirrorOutputs(handler);
        BuildEventHandler(HandlerOf(record), scope, handler);
    }

    const CConfigCall& m_call;
    const CAlarmType& m_type;
    const EForms m_eForms;
    bool m_bWide;
    std::vector<uint8_t> m_bytes;
};
