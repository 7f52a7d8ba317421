// The methods of "decoderNode": the decoders that make up a wall.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/decoder_nodes.h"

// "decoderNode.searchNode"; the output is an array.
class CF6JsonNVDSearch : public CF6Message<CF6None, NVD_NODE_SEARCH_INFO> {
  public:
    CF6JsonNVDSearch();
};

// "decoderNode.modifyAddr"
class CF6JsonNVDSetIP : public CF6Message<NVD_NODE_ADDR, CF6None> {
  public:
    explicit CF6JsonNVDSetIP(const char* szMAC);
};

// "decoderNode.addNode". The output is the node's id, as a text of any size; the length that is told is that of the
// text.
class CF6JsonNVDAddNode : public CF6Message<NVD_NODE_ADDR, CF6None> {
  public:
    CF6JsonNVDAddNode();
    using CF6Message::ParseJson;
    bool ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) override;
};

// "decoderNode.delNode"; the input is the node's id.
class CF6JsonNVDDelNode : public CF6Message<char, CF6None> {
  public:
    CF6JsonNVDDelNode();
};

// "decoderNode.modifyNode"
class CF6JsonNVDEditNode : public CF6Message<NVD_NODE_ADDR, CF6None> {
  public:
    explicit CF6JsonNVDEditNode(const char* szNodeID);
};

// "configManager.getConfig" of the table "DecoderNode": ids and addresses.
class CF6JsonNVDNodeCfg : public CF6Message<CF6None, NVD_NODE_LIST> {
  public:
    CF6JsonNVDNodeCfg();
};

// "decoderNode.getState": ids and states.
class CF6JsonNVDGetNodeState : public CF6Message<CF6None, NVD_NODE_LIST> {
  public:
    CF6JsonNVDGetNodeState();
};

// "decoderNode.getMaster", and after SetMaster "decoderNode.setMaster".
class CF6JsonNVDNodeMaster : public CF6Message<NVD_NODE_MASTER, NVD_NODE_MASTER> {
  public:
    CF6JsonNVDNodeMaster();
    void SetMaster(const NVD_NODE_MASTER* pMaster);  // may be null
};
