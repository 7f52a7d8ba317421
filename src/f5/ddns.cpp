#include "f5/ddns.h"

static_assert(sizeof(DDNS_REGISTER_CFG) == 696);
static_assert(sizeof(DDNS_STATE_INFO) == 744);

namespace {

JSON_TABLE(DdnsRegister, DDNS_REGISTER_CFG) = {
    FIELD(nSize),
    FIELD(nCmd),
    FIELD_AS("struDdnsServer.dwId", dwId),
    FIELD_AS("struDdnsServer.bEnable", bEnable),
    FIELD_AS("struDdnsServer.szServerType", szServerType),
    FIELD_AS("struDdnsServer.szServerIp", szServerIp),
    FIELD_AS("struDdnsServer.dwServerPort", dwServerPort),
    FIELD_AS("struDdnsServer.szDomainName", szDomainName),
    FIELD_AS("struDdnsServer.szUserName", szUserName),
    FIELD_AS("struDdnsServer.szUserPsw", szUserPsw),
    FIELD_AS("struDdnsServer.szAlias", szAlias),
    FIELD_AS("struDdnsServer.dwAlivePeriod", dwAlivePeriod),
};

// All entries travel, whatever the device counts.
JSON_TABLE(DdnsState, DDNS_STATE_INFO) = {
    FIELD(nSize),
    FIELD(nValidNum),
    FIELD(ddnsType),
    FIELD(nState),
};

}  // namespace

CJsonDdnsRegister::CJsonDdnsRegister() : CF5Setting("DDNS_REGISTER", {.body = kTable<DdnsRegister>}) {}
CJsonDdnsState::CJsonDdnsState() : CF5Setting("DDNS_STATE", {.reply = kTable<DdnsState>}) {}
