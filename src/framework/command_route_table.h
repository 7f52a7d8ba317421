// Which service-function module handles a message, and through which pipe it goes.
//
// A table is made once and only read after that. A JSON text can stand in for the built-in one:
//
//   {"server-app": {"command-type": [
//       {"type": "kodvrip", "command": [
//           {"id": "188", "Pipe": "1", "deal-function": [
//               {"funcName": "media.svrfun", "entrance": "1",
//                "next-function": [{"condition": "0", "funcName": "alarm.svrfun"}]}]}]}]}}
//
// All values are texts, and a single object counts as a list of one. Without a pipe it is 0. Only functions with
// the entrance 1 are used; the first one without next functions ends the list. A next function gets what its deal
// function posts on, if the message's sub id is its condition.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "message/protocol_message.h"
#include "runtime/json/json.h"

class CommandRouteTable {
  public:
    // The table that the library works with.
    static std::shared_ptr<const CommandRouteTable> GetBuiltIn();

    // Adds the entries of a JSON text, or of the file of that name. An empty text stands for a smaller built-in table.
    // False, and nothing added, when there is nothing to be read.
    bool Load(const std::string& strText, bool bIsText);

    // The service-function modules that handle a message of a communication module; none when it is to be dropped.
    std::vector<std::string> FindDealFunctions(const CoreFrame::CInnerProtocolStack& pdu) const;
    // Those that get the message next, after a service-function module has posted it.
    std::vector<std::string> FindNextFunctions(const CoreFrame::CInnerProtocolStack& pdu) const;
    int32_t FindPipe(const CoreFrame::CInnerProtocolStack& pdu) const;  // 0 for an unknown message

  private:
    struct NextFunction {
        std::string strName;
        std::string strCondition;
    };
    struct DealFunction {
        std::string strName;
        std::vector<NextFunction> next;
    };
    struct Command {
        int32_t nPipe = 0;
        std::vector<DealFunction> functions;
    };
    using CommandMap = std::map<std::string, Command>;

    struct Row;
    void AddRows(const std::string& strType, const Row* pRows, size_t nRows);
    bool AddText(const std::string& strText);
    CommandMap ReadCommands(CJsonView commands);
    Command ReadCommand(CJsonView command);
    const Command* Find(const CoreFrame::CInnerProtocolStack& pdu) const;

    std::map<std::string, CommandMap> m_types;
    bool m_bHasNextFunctions = false;
};
