#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>
#include <string>
#include <vector>

#include "metadata/reader.h"
#include "metadata/writer.h"

namespace {

using namespace DynaStruct;
using Data = std::vector<uint8_t>;
using testing::ElementsAre;
using testing::ElementsAreArray;

struct Inner : TableT<Inner> {
    Int32 number{this, 2, "number"};
    String text{this, 6, "text"};
};

struct Record : TableT<Record> {
    Int32 small{this, 2, "small"};
    Int64 big{this, 3, "big"};
    Float ratio{this, 4, "ratio"};
    Double exact{this, 5, "exact"};
    String text{this, 6, "text"};
    Array points{this, 7, "points"};
    Inner inner{{this, 8, "inner"}};
    TableArray array{this, 9, "array"};
    AnyTable any{this, 10, "any"};
    Int32 far{this, 16, "far"};
};

Data Written(const Table& table, bool bForce = false) {
    Writer writer;
    writer.WriteTable(table, bForce);
    return {writer.GetBuffer().begin(), writer.GetBuffer().end()};
}

// The fields of a record, without the header of the record itself.
Data Body(const Record& record) {
    Data data = Written(record);
    data.erase(data.begin(), data.begin() + (data[0] & 0x80 ? 5 : 2));
    return data;
}

Data Start(const Data& data, size_t n) {
    return {data.begin(), data.begin() + static_cast<ptrdiff_t>(n)};
}

Data AsTable(Data body) {
    body.insert(body.begin(), {0x02, static_cast<uint8_t>(body.size())});
    return body;
}

TEST(MetadataTable, KnowsItsMembersById) {
    const MemberList& members = Record().GetMembers();
    EXPECT_EQ(members.GetCount(), 17u);
    EXPECT_EQ(members.Find(1), nullptr);
    EXPECT_EQ(members.Find(17), nullptr);
    ASSERT_NE(members.Find(7), nullptr);
    EXPECT_STREQ(members.Find(7)->szName, "points");
    EXPECT_EQ(members.Find(7)->eType, WireType::Bytes);
}

TEST(MetadataWriter, IntegersTakeTheFewestBytes) {
    const struct {
        int32_t nValue;
        Data expected;
    } cases[] = {
        {5, {0x11, 0x05}},
        {126, {0x11, 0x7E}},
        {127, {0x15, 0x7F, 0x00}},
        {-128, {0x11, 0x80}},
        {-129, {0x15, 0x7F, 0xFF}},
        {32766, {0x15, 0xFE, 0x7F}},
        {32767, {0xC1, 0x02, 0xFF, 0x7F, 0x00, 0x00}},
        {std::numeric_limits<int32_t>::max(), {0xC1, 0x02, 0xFF, 0xFF, 0xFF, 0x7F}},
    };
    for (const auto& c : cases) {
        Record record;
        record.small.Set(c.nValue);
        EXPECT_EQ(Body(record), c.expected) << c.nValue;
        Record read;
        ASSERT_TRUE(Reader::Decode(Written(record), read));
        EXPECT_EQ(read.small.Get(), c.nValue);
    }

    const struct {
        int64_t nValue;
        size_t nSize;
    } bigCases[] = {{126, 1}, {127, 2}, {-32768, 2}, {32767, 4}, {-2147483648LL, 4}, {2147483646, 4}, {2147483647, 8}};
    for (const auto& c : bigCases) {
        Record record;
        record.big.Set(c.nValue);
        EXPECT_EQ(Body(record).size(), 2 + c.nSize) << c.nValue;
        Record read;
        ASSERT_TRUE(Reader::Decode(Written(record), read));
        EXPECT_EQ(read.big.Get(), c.nValue);
    }
}

TEST(MetadataWriter, WritesEachKindOfMember) {
    Record record;
    record.far.Set(1);
    EXPECT_THAT(Body(record), ElementsAre(0x81, 16, 1));

    record = Record();
    record.text.Set("abc");
    EXPECT_THAT(Body(record), ElementsAre(0x33, 4, 'a', 'b', 'c', 0));

    const Data point = {1, 0, 2, 0};
    record = Record();
    record.points.Set(point);
    record.ratio.Set(1.5f);
    EXPECT_THAT(Body(record), ElementsAre(0x85, 4, 0x00, 0x00, 0xC0, 0x3F, 0x84, 7, 4, 1, 0, 2, 0));

    struct Note : TableT<Note> {
        String text{this, 6, "text"};
    };
    const std::string strLong(255, 'x');
    Note note;
    note.text.Set(strLong);
    const Data data = Written(note);
    EXPECT_EQ(data.size(), 5u + 5u + 256u);
    EXPECT_THAT(Start(data, 11), ElementsAre(0xA2, 0, 5, 1, 0, 0xA3, 6, 0x00, 0x01, 0x00, 'x'));
}

TEST(MetadataWriter, TableHeadersGrowWithTheirType) {
    struct Blob : TableT<Blob> {
        Bytes bytes{this, 1, "bytes"};
    };
    Blob::GetTypeMembers().bLongHeader = false;  // an earlier run of this test has set it
    Data payload(252, 7);                        // 3 bytes of header make a body of 255
    Blob blob;
    blob.bytes.Set(payload);
    EXPECT_THAT(Start(Written(blob), 4), ElementsAre(0x02, 255, 0x84, 1));

    payload.resize(253);
    blob.bytes.Set(payload);
    const Data grown = Written(blob);
    EXPECT_EQ(grown.size(), 5u + 256u);
    EXPECT_THAT(Start(grown, 8), ElementsAre(0xA2, 0, 0x00, 0x01, 0x00, 0x84, 1, 253));
    EXPECT_EQ(Written(blob), grown);

    payload.resize(1);
    blob.bytes.Set(payload);
    EXPECT_THAT(Written(blob), ElementsAre(0xA2, 0, 4, 0, 0, 0x84, 1, 1, 7));
}

TEST(MetadataWriter, EmptyTablesTakeNoBytesUnlessForced) {
    EXPECT_THAT(Written(Record()), ElementsAre());
    EXPECT_THAT(Written(Record(), true), ElementsAre(0x02, 0));
}

TEST(MetadataWriter, RefusesWhatIsLongerThanAFieldCanBe) {
    const Data tooLong(0x1000000);
    Record record;
    record.small.Set(5);
    record.points.Set(tooLong);
    Writer writer;
    writer.WriteTable(record);
    EXPECT_TRUE(writer.HasFailed());
    EXPECT_THAT(writer.GetBuffer(), ElementsAre(0x02, 2, 0x11, 5));
}

TEST(MetadataCodec, ArraysWrittenByHandAreReadWithACursor) {
    Record record;
    record.small.Set(1);
    Writer writer;
    writer.BeginTable(record);
    writer.BeginTable(record.array);
    for (int32_t i = 0; i < 3; ++i) {
        Inner inner;
        inner.number.Set(i);
        writer.WriteTable(inner);
    }
    writer.EndTable();
    writer.BeginBytes(record.points);
    writer.AppendBytes(Data{1, 0, 0, 0, 2, 0});
    writer.AppendBytes(Data{0, 0, 3, 0, 0, 0});
    writer.EndBytes();
    writer.EndTable();

    Record read;
    ASSERT_TRUE(Reader::Decode(writer.GetBuffer(), read));
    EXPECT_EQ(read.small.Get(), 1);

    Cursor cursor = read.array.DecodeNested();
    Inner inner;
    for (int32_t i = 0; i < 3; ++i) {
        ASSERT_TRUE(cursor.NextTable(inner));
        EXPECT_EQ(inner.number.Get(), i);
    }
    EXPECT_FALSE(cursor.NextTable(inner));
    EXPECT_FALSE(cursor.NextTable(inner));

    uint32_t points[5] = {};
    EXPECT_EQ(read.points.GetCount(), 3u);
    EXPECT_EQ(read.points.Copy(points, 1, 5), 2u);
    EXPECT_THAT(points, ElementsAre(2, 3, 0, 0, 0));
    EXPECT_EQ(read.points.Copy(points, 3, 1), 0u);
    EXPECT_EQ(read.points.Copy(points, 1, std::numeric_limits<size_t>::max()), 2u);

    // What was read is written again, arrays of unknown elements included.
    Record again;
    const Data rewritten = Written(read);
    ASSERT_TRUE(Reader::Decode(rewritten, again));
    EXPECT_THAT(again.array.GetBody(), ElementsAreArray(read.array.GetBody()));
}

TEST(MetadataCodec, TablesOfUnknownTypeAreDecodedOnceItIsKnown) {
    Inner inner;
    inner.number.Set(7);
    inner.text.Set("gate");
    Record record;
    record.any.SetLink(&inner);
    record.inner = inner;
    const Data data = Written(record);

    Record read;
    ASSERT_TRUE(Reader::Decode(data, read));
    EXPECT_EQ(read.inner.number.Get(), 7);
    Inner block;
    ASSERT_TRUE(Reader::DecodeBlock(read.any, block));
    EXPECT_EQ(block.number.Get(), 7);
    EXPECT_EQ(block.text.Get(), "gate");
    EXPECT_EQ(Written(read), data);

    Inner linked;
    Record direct;
    direct.any.SetLink(&linked);
    ASSERT_TRUE(Reader::Decode(data, direct));
    EXPECT_EQ(linked.text.Get(), "gate");

    EXPECT_FALSE(Reader::DecodeBlock(Record().any, block));
}

TEST(MetadataReader, AcceptsEveryFormOfLength) {
    Record record;
    const Data forms[] = {
        {0x33, 3, 'h', 'i', 0},              // short tag, 1-byte length
        {0x37, 3, 0, 0, 'h', 'i', 0},        // short tag, 3-byte length
        {0x83, 6, 3, 'h', 'i', 0},           // long tag, 1-byte length
        {0xC3, 6, 3, 0, 0, 'h', 'i', 0},     // long tag, other size codes
        {0xE3, 6, 3, 0, 0, 'h', 'i', 0x55},  // the last byte ends the text whatever it is
    };
    for (const Data& form : forms) {
        const Data data = AsTable(form);
        ASSERT_TRUE(Reader::Decode(data, record));
        EXPECT_EQ(record.text.Get(), "hi");
    }
}

TEST(MetadataReader, SkipsWhatItDoesNotKnowAndRefusesWhatIsDamaged) {
    const struct {
        const char* szCase;
        Data body;
        bool bValid;
    } cases[] = {
        {"a stray byte at the end", {0x11, 5, 0x11}, true},
        {"id 0, an unknown id, another type", {0x01, 9, 0x81, 200, 9, 0x13, 1, 0, 0x11, 5}, true},
        {"wire type 0", {0x11, 5, 0, 0}, false},
        {"wire type 8", {0x11, 5, 0x88, 2, 0, 0}, false},
        {"a text beyond the end", {0x11, 5, 0x33, 2, 'a'}, false},
        {"a length beyond the end", {0x11, 5, 0x37, 0, 0}, false},
        {"an integer beyond the end", {0x11, 5, 0xC1, 2, 0, 0, 0}, false},
        {"a double beyond the end", {0x11, 5, 0x86, 5, 0, 0, 0, 0, 0, 0, 0}, false},
        {"damage inside a nested table", {0x11, 5, 0x42, 2, 0, 0}, false},
        {"damage inside an array", {0x11, 5, 0x4A, 3, 0x02, 2, 0}, false},
    };
    for (const auto& c : cases) {
        Record record;
        EXPECT_EQ(Reader::Decode(AsTable(c.body), record), c.bValid) << c.szCase;
        EXPECT_EQ(record.IsPresent(), c.bValid) << c.szCase;
        EXPECT_EQ(record.small.Get(), 5) << c.szCase;
    }
    Record record;
    EXPECT_FALSE(Reader::Decode({}, record));
    EXPECT_FALSE(Reader::Decode(Data{0x01, 0x05}, record));  // no table
    EXPECT_TRUE(Reader::Decode(AsTable({0xE1, 2, 1, 0, 0, 0, 0, 0, 0, 0}), record));
    EXPECT_FALSE(record.small.IsPresent());  // 8 bytes don't fit
}

TEST(MetadataReader, AUsedTableKeepsNothing) {
    Record record;
    const Data first = AsTable({0x11, 5, 0x33, 3, 'h', 'i', 0, 0x42, 2, 0x11, 9});
    ASSERT_TRUE(Reader::Decode(first, record));
    EXPECT_EQ(record.inner.number.Get(), 9);
    const Data second = AsTable({0x81, 16, 1});
    ASSERT_TRUE(Reader::Decode(second, record));
    EXPECT_EQ(record.far.Get(), 1);
    EXPECT_FALSE(record.small.IsPresent());
    EXPECT_EQ(record.text.Get(), "");
    EXPECT_FALSE(record.inner.IsPresent());
    EXPECT_EQ(record.inner.number.Get(), 0);
}

TEST(MetadataReader, ChecksTheChecksumOfAPacketThatHasOne) {
    Record record;
    record.small.Set(5);
    Writer writer;
    writer.WriteHeader();
    writer.WriteTable(record);
    writer.Finish(true);
    Data packet(writer.GetBuffer().begin(), writer.GetBuffer().end());
    EXPECT_THAT(packet, ElementsAre(0x0B, 1, 0x02 ^ 2 ^ 0x11 ^ 5, 0, 0x02, 2, 0x11, 5));
    EXPECT_TRUE(Reader::DecodePacket(packet, record));

    packet[2] ^= 1;
    EXPECT_FALSE(Reader::DecodePacket(packet, record));
    packet[1] = 0;
    EXPECT_TRUE(Reader::DecodePacket(packet, record));
    packet[0] = 0x0C;
    EXPECT_FALSE(Reader::DecodePacket(packet, record));
    EXPECT_FALSE(Reader::DecodePacket(Data{0x0B, 0, 0}, record));
}

TEST(MetadataReader, CursorsStepOverOtherTypes) {
    const Data body = {0x11, 5, 0x02, 2, 0x11, 1, 0x33, 2, 'a', 0, 0x02, 2, 0x11, 2};
    Inner inner;
    Cursor tables(body);
    ASSERT_TRUE(tables.NextTable(inner));
    EXPECT_EQ(inner.number.Get(), 1);
    ASSERT_TRUE(tables.NextTable(inner));
    EXPECT_EQ(inner.number.Get(), 2);
    EXPECT_FALSE(tables.NextTable(inner));

    String text;
    Int32 number;
    Cursor values(body);
    ASSERT_TRUE(values.NextString(text));
    EXPECT_EQ(text.Get(), "a");
    EXPECT_FALSE(values.NextInt32(number));  // the only one stands before the text
}

}  // namespace
