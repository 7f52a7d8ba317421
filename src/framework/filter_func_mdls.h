// The service-function modules that only decide which messages go on to their communication modules.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "framework/svr_func_mdl.h"

// A message that a service-function module lets through.
struct CFilterRow {
    enum EProtocol : uint8_t { kDvrip, kInner };
    enum EKind : uint8_t { kOnlyRequest, kOnlyReply, kAnyKind };

    EProtocol eProtocol;
    EKind eKind;
    int32_t nCommand;

    static bool Passes(std::span<const CFilterRow> rows, const CoreFrame::CInnerProtocolStack& pdu);
};

class CFilterFuncMdl : public CoreFrame::CSvrFuncMdl {
  public:
    void DealPdu(const CoreFrame::CPduRef& pdu) override;

  protected:
    CFilterFuncMdl(const char* szName, std::span<const CFilterRow> rows) : CSvrFuncMdl(szName), m_rows(rows) {}

  private:
    const std::span<const CFilterRow> m_rows;
};

class CAlarmFuncMdl final : public CFilterFuncMdl {
  public:
    CAlarmFuncMdl();
};

class CConfigFuncMdl final : public CFilterFuncMdl {
  public:
    CConfigFuncMdl();
};

class CMediaFuncMdl final : public CFilterFuncMdl {
  public:
    CMediaFuncMdl();
};
