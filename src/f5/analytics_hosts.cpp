/*
 * Maps the hosts a device registers with, and its logged-in users, between structs and JSON. The
 * Host table serves twice, as the whole body of REGISTER_DEV and as the entry of the host list, so
 * a change to it affects both.
 */
#include "f5/analytics_hosts.h"

static_assert(sizeof(REGISTER_DEV_INFO) == 276);
// Room for 16 hosts: 4 + 16 × 276 = 4420.
static_assert(sizeof(REGISTER_DEV_LIST_CFG) == 4420);
static_assert(sizeof(USER_ONLINE_CFG) == 372);
static_assert(sizeof(QVNET_IVA_MULTI_USER) == 40);

namespace {

JSON_TABLE(Host, REGISTER_DEV_INFO) = {
    FIELD(ip),
    FIELD(port),
    FIELD(domainName),
};

JSON_TABLE(Hosts, REGISTER_DEV_LIST_CFG) = {
    FIELD(validNum),
    LIST(hostIP, validNum).Of<Host>(),
};

JSON_TABLE(OnlineUser, USER_ONLINE_ENTRY) = {
    FIELD(id),
    FIELD(ip),
    FIELD(name),
};

JSON_TABLE(OnlineUsers, USER_ONLINE_CFG) = {
    FIELD(validNum),
    FIELD(opt),
    FIELD(blockTime),
    LIST(online, validNum).Of<OnlineUser>(),
};

JSON_TABLE(MultiUser, QVNET_IVA_MULTI_USER) = {
    FIELD(nSize),
    FIELD(nNum),
};

}  // namespace

CJosnResistDev::CJosnResistDev() : CF5Setting("REGISTER_DEV", {.body = kTable<Host>}) {}
CJosnOpRegistDevList::CJosnOpRegistDevList() : CF5Setting("OPRATE_REGISTER_DEV_LIST", kTable<Hosts>) {}
CJosnUserOnline::CJosnUserOnline() : CF5Setting("OPRATE_USER_ONLINE", kTable<OnlineUsers>) {}
CJosnMultiUser::CJosnMultiUser() : CF5Setting("COMMAND_MULTIUSERCFG", kTable<MultiUser>) {}
