#include "f5/reverse_link.h"

static_assert(sizeof(QVNET_REV_LINK_INFO) == 344);

namespace {

JSON_TABLE(LinkResult, QVNET_REV_LINK_INFO) = {
    FIELD(ip).WholeOrEmpty(),
    FIELD(port),
    FIELD_AS("ret", linkcount),
};

JSON_TABLE(Link, QVNET_REV_LINK_INFO) = {
    FIELD(ip),
    FIELD(port),
    FIELD(linkcount),
};

// The entries go on behind the structure.
void WriteLinks(CJsonRef body, const QVNET_REV_LINK_CFG& order) {
    const QVNET_REV_LINK_INFO* const pLinks = order.info;
    for (int32_t i = 0; i < order.validcount; ++i)
        WriteFields(body["info"].Append(), pLinks[i], kTable<Link>);
}

JSON_TABLE(LinkOrder, QVNET_REV_LINK_CFG) = {
    FIELD(validcount),
    CODE(nullptr, WriteLinks),
};

}  // namespace

CJsonRevLinkRet::CJsonRevLinkRet() : CF5Setting("", kTable<LinkResult>) {}
CJsonResLink::CJsonResLink() : CF5Setting("", CTables{.body = kTable<LinkOrder>}) {}
