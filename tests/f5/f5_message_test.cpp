/*
 * Tests the message base on small settings of its own, so that no real setting's fields get in the
 * way. A message first gets its header and parameters, then writes either a request to read or a
 * request with a body; a reply is parsed into the structure without any header. Each direction
 * works from its own field table and fails where that table is missing. The remaining tests pin
 * down the length limit and the lookup of a single integer.
 */
#include "f5/f5_message.h"

#include <gtest/gtest.h>

#include <string>

namespace {

struct CAMERA_CFG {
    int32_t nState;
    char szAddress[16];
    // Has to be longer than the room left by CJosnParser::kMaxText, since the length test writes
    // up to index nRoom + 1. Its size is why the tests keep the structure on the heap.
    char szNote[66000];
};

JSON_TABLE(Camera, CAMERA_CFG) = {
    FIELD(nState),
    FIELD(szNote).IfSet(),
};

// The dot in the name makes a nested object: the address is written as {"Camera":{"ip":...}}.
JSON_TABLE(Question, CAMERA_CFG) = {
    FIELD_AS("Camera.ip", szAddress),
};

// The third table is used when GetJsonStrCmd is given a structure. The other two serve replies and
// bodies, so szAddress, which they don't name, never appears in a body.
struct CCameraCfg : CF5Setting<CAMERA_CFG> {
    CCameraCfg() : CF5Setting("CAMERA", {kTable<Camera>, kTable<Camera>, kTable<Question>}) {}
};

struct CReadOnly : CF5Setting<CAMERA_CFG> {
    CReadOnly() : CF5Setting("CAMERA", {.reply = kTable<Camera>}) {}
};

struct CCommand : CJosnParser {};

TEST(F5Message, WritesARequestToRead) {
    CCameraCfg message;
    std::string strText;
    EXPECT_FALSE(message.GetJsonStrCmd(strText));  // no operation yet
    // The empty name leaves the one from the constructor in place, and channel -1 leaves Channel
    // out of the request.
    message.SetHeader({}, "GetConfig", -1);
    ASSERT_TRUE(message.GetJsonStrCmd(strText));
    EXPECT_EQ(strText, "{\"Request\":{\"Name\":\"CAMERA\",\"OperateType\":\"GetConfig\"}}\n");

    message.SetHeader("OTHER", "SetConfig", 0);  // the first name and operation stay
    // This goes inside the Request object, where -1 is written like any other number. The two
    // parameters below it go beside Request.
    message.AddRequestParam("nType", -1);
    message.AddIntParam("Days", 30);
    message.AddStringParam("Card", "a\"b");
    const auto config = std::make_unique<CAMERA_CFG>(CAMERA_CFG{.nState = 1, .szAddress = "10.0.0.1", .szNote = ""});
    ASSERT_TRUE(message.GetJsonStrCmd(strText, *config));
    EXPECT_EQ(strText,
              "{\"Camera\":{\"ip\":\"10.0.0.1\"},\"Card\":\"a\\\"b\",\"Days\":30,"
              "\"Request\":{\"Channel\":0,\"Name\":\"CAMERA\",\"OperateType\":\"GetConfig\",\"nType\":-1}}\n");
}

TEST(F5Message, WritesARequestWithABody) {
    CCameraCfg message;
    const auto config = std::make_unique<CAMERA_CFG>(CAMERA_CFG{.nState = 1, .szAddress = "10.0.0.1", .szNote = ""});
    std::string strText = "as before";
    EXPECT_TRUE(message.BuildJson(*config, strText));  // nothing to write without an operation
    EXPECT_EQ(strText, "as before");
    message.SetHeader({}, "SetConfig", 2);
    message.AddRequestParam("nType", 4);
    message.AddIntParam("Days", 30);  // not beside a body
    ASSERT_TRUE(message.BuildJson(*config, strText));
    EXPECT_EQ(strText,
              "{\"Request\":{\"Channel\":2,\"Name\":\"CAMERA\",\"OperateType\":\"SetConfig\",\"nType\":4},"
              "\"nState\":1}\n");
    EXPECT_FALSE(static_cast<CJosnParser&>(message).BuildJson(nullptr, strText));
}

TEST(F5Message, RefusesARequestThatIsTooLong) {
    const auto config = std::make_unique<CAMERA_CFG>();
    CCameraCfg message;
    message.SetHeader({}, "SetConfig", -1);
    config->szNote[0] = 'x';
    std::string strText;
    ASSERT_TRUE(message.BuildJson(*config, strText));
    // With one x the text has kMaxText - nRoom characters, line feed included. nRoom + 1 of them
    // therefore make exactly kMaxText, one more than is allowed, and dropping the line feed brings
    // it back to kMaxText - 1. With another x there is nothing left to drop.
    const size_t nRoom = CJosnParser::kMaxText - strText.size();

    std::fill_n(config->szNote, nRoom + 1, 'x');
    ASSERT_TRUE(message.BuildJson(*config, strText));
    EXPECT_EQ(strText.size(), CJosnParser::kMaxText - 1);  // the line feed gave way
    EXPECT_EQ(strText.back(), '}');
    config->szNote[nRoom + 1] = 'x';
    EXPECT_FALSE(message.BuildJson(*config, strText));

    message.AddStringParam("Text", std::string(CJosnParser::kMaxText, 'x'));
    EXPECT_FALSE(message.GetJsonStrCmd(strText));
}

TEST(F5Message, ReadsAnAnswer) {
    const CCameraCfg message;
    const auto config = std::make_unique<CAMERA_CFG>(CAMERA_CFG{.nState = 1, .szAddress = "old", .szNote = "old"});
    EXPECT_FALSE(message.ParseJson("no JSON", *config));
    // Text that isn't JSON fails before the structure is cleared, so the old values survive.
    EXPECT_STREQ(config->szNote, "old");
    ASSERT_TRUE(message.ParseJson(R"({"nState":5})", *config));
    EXPECT_EQ(config->nState, 5);
    EXPECT_STREQ(config->szNote, "");  // what isn't named is empty
    // Valid JSON of the wrong shape still counts as an answer: the call succeeds and the fields
    // are zero, as if nothing had been named.
    for (const char* szText : {"[]", "7", R"({"nState":{},"szNote":[1]})"}) {
        EXPECT_TRUE(message.ParseJson(szText, *config)) << szText;
        EXPECT_EQ(config->nState, 0);
    }
}

TEST(F5Message, ServesOnlyItsDirections) {
    const auto config = std::make_unique<CAMERA_CFG>();
    CReadOnly message;
    message.SetHeader({}, "SetConfig", -1);
    std::string strText;
    EXPECT_TRUE(message.ParseJson("{}", *config));
    EXPECT_FALSE(message.BuildJson(*config, strText));
    // A parser that overrides nothing refuses to parse, whatever the reply.
    EXPECT_FALSE(CCommand().ParseJson("{}", config.get()));
}

// A missing or null value gives 0, while a wrong type, a reply that isn't an object or a bad key
// gives -1. A key may have 1 to 128 characters: at 128 it is looked up and not found, at 129 it is
// refused.
TEST(F5Message, FindsOneIntegerOfAnAnswer) {
    struct {
        std::string_view strReply;
        std::string strKey;
        int32_t nValue;
    } const cases[] = {
        {R"({"Days":30})", "Days", 30},
        {R"({"Days":-7})", "Days", -7},
        {R"({"Days":30})", "Hours", 0},
        {R"({"Days":null})", "Days", 0},
        {R"({"Days":"30"})", "Days", -1},
        {R"({"Days":30})", "", -1},
        {"{}", std::string(128, 'k'), 0},
        {"{}", std::string(129, 'k'), -1},
        {"no JSON", "Days", -1},
        {"", "Days", -1},
        {"[1]", "Days", -1},
    };
    for (const auto& row : cases)
        EXPECT_EQ(CJosnParser::GetReplyIntValue(row.strReply, row.strKey), row.nValue) << row.strReply;
}

}  // namespace
