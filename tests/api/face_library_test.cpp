#include "qvnet/face_library.h"

#include <sys/stat.h>

#include "api/gateway_test.h"
#include "qvnet/face_search.h"
#include "qvnet/face_transfers.h"
#include "simulator/stored_faces.h"

namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;

class FaceLibraryTest : public GatewayTest {
  protected:
    FaceLibraryTest() {
        FACE_GROUP_INFO group{};
        SafeStrCopy(group.szName, "Staff");
        EXPECT_EQ(QVNET_FACE_AddGroup(m_lLoginID, &group, m_szGroupID, sizeof(m_szGroupID), kWait), 1);
    }
    static FACE_PERSON_INFO MakePerson(const char* szName, int32_t nAge = 30) {
        FACE_PERSON_INFO person{};
        SafeStrCopy(person.szName, szName);
        person.nAge = nAge;
        return person;
    }
    std::string AddPerson(const char* szName) {
        const FACE_PERSON_INFO person = MakePerson(szName);
        char szId[32] = "";
        EXPECT_EQ(QVNET_FACE_AddPerson(m_lLoginID, m_szGroupID, &person, szId, sizeof(szId), kWait), 1);
        return szId;
    }

    CStoredFaces m_faces{m_device};
    char m_szGroupID[32] = "";
};

TEST_F(FaceLibraryTest, GroupsAreAddedListedChangedAndDeleted) {
    FACE_GROUP_INFO group{};
    group.nThreshold = 101;
    EXPECT_FAILS_WITH(QVNET_FACE_AddGroup(m_lLoginID, &group, nullptr, 0, kWait), QVNET_ERROR_PARAMETER);
    group.nThreshold = 100;
    char szShort[2];
    ASSERT_EQ(QVNET_FACE_AddGroup(m_lLoginID, &group, szShort, sizeof(szShort), kWait), 1);
    EXPECT_STREQ(szShort, "g");
    ASSERT_EQ(QVNET_FACE_AddGroup(m_lLoginID, &group, nullptr, 32, kWait), 1);

    int32_t nCount = 0;
    ASSERT_EQ(QVNET_FACE_GetAllGroups(m_lLoginID, nullptr, 0, &nCount, kWait), 1);
    EXPECT_EQ(nCount, 3);
    EXPECT_TRUE(m_device.WaitFor("FaceAlignment.getGroups").GetJson()["params"].IsAbsent());
    EXPECT_FAILS_WITH(QVNET_FACE_GetAllGroups(m_lLoginID, &group, -1, &nCount, kWait), QVNET_ERROR_PARAMETER);
    ASSERT_EQ(QVNET_FACE_GetAllGroups(m_lLoginID, &group, 1, &nCount, kWait), 1);
    EXPECT_EQ(nCount, 1);
    EXPECT_STREQ(group.szName, "Staff");

    group.byChannels[5] = 1;
    ASSERT_EQ(QVNET_FACE_ModifyGroup(m_lLoginID, &group, kWait), 1);
    FACE_GROUP_INFO read;
    ASSERT_EQ(QVNET_FACE_GetGroup(m_lLoginID, m_szGroupID, &read, kWait), 1);
    EXPECT_EQ(std::memcmp(&read, &group, sizeof(read)), 0);
    ASSERT_EQ(QVNET_FACE_DelGroup(m_lLoginID, m_szGroupID), 1);
    EXPECT_FAILS_WITH(QVNET_FACE_GetGroup(m_lLoginID, m_szGroupID, &read, kWait), QVNET_ERROR_FAILED);
    // A device that doesn't show a group may still change it.
    const std::string strChange = Asked("FaceAlignment.modifyGroup");
    EXPECT_FAILS_WITH(QVNET_FACE_ModifyGroup(m_lLoginID, &group, kWait), QVNET_ERROR_FAILED);
    EXPECT_EQ(m_device.CountRequests("FaceAlignment.modifyGroup"), 2U);
    EXPECT_EQ(Asked("FaceAlignment.modifyGroup"), strChange);

    CSimulatedDevice plain;
    plain.SetF6("Global.getCaps", R"({"caps":["netApp"]})");
    EXPECT_FAILS_WITH(QVNET_FACE_AddGroup(LogIn(plain), &group, nullptr, 0, kWait), QVNET_ERROR_NOT_SUPPORTED);
}

TEST_F(FaceLibraryTest, TheLifeOfAPerson) {
    const std::string strId = AddPerson("Zoë");
    EXPECT_EQ(Asked("FaceAlignment.addPerson"),
              Json(R"({"groupID":"g1","person":{"groupID":"g1","personID":"","name":"Zoë","sex":0,"age":30,
                       "idType":"","ID":"","address":"","remarks":"","threshold":0,"relevantID":""}})"));
    AddPerson("Other");
    const std::string strPhoto = MakeFileBytes(260);
    FACE_IMAGE_INFO image;
    ASSERT_EQ(QVNET_FACE_AddFaceImage(m_lLoginID, strId.c_str(), strPhoto.data(), 260, &image, kWait), 1);

    const FACE_PERSON_INFO older = MakePerson("Zoë", 31);
    ASSERT_EQ(QVNET_FACE_ModifyPerson(m_lLoginID, strId.c_str(), &older, kWait), 1);
    FACE_PERSON_RECORD found[2];
    int32_t nCount = 0;
    ASSERT_EQ(QVNET_FACE_ImageMatch(m_lLoginID, strPhoto.data(), 260, found, 2, &nCount, kWait), 1);
    ASSERT_EQ(nCount, 1);
    EXPECT_EQ(found[0].person.nAge, 31);
    EXPECT_EQ(found[0].nImageCount, 1);
    EXPECT_STREQ(found[0].images[0].szImageID, image.szImageID);

    ASSERT_EQ(QVNET_FACE_GetPersonByGroup(m_lLoginID, m_szGroupID, 1, found, 2, &nCount, kWait), 1);
    EXPECT_EQ(Asked("FaceAlignment.getGroupPersons"), Json(R"({"groupID":"g1","start":1,"num":2})"));
    EXPECT_EQ(nCount, 1);
    EXPECT_STREQ(found[0].person.szName, "Other");

    ASSERT_EQ(QVNET_FACE_DelFaceImage(m_lLoginID, image.szImageID), 1);
    EXPECT_THAT(m_faces.GetPictures().at("Zoë"), testing::IsEmpty());
    ASSERT_EQ(QVNET_FACE_DelPerson(m_lLoginID, strId.c_str()), 1);
    EXPECT_FAILS_WITH(QVNET_FACE_ModifyPerson(m_lLoginID, strId.c_str(), &older, kWait), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(m_device.CountRequests("FaceAlignment.modifyPerson"), 1U);
}

TEST_F(FaceLibraryTest, OnlyThePersonWithTheIdIsChanged) {
    m_device.On("FaceAlignment.getPersons",
                F6Reply(R"({"result":true,"params":{"persons":[{"personID":"p10","name":"Eve"}]}})"));
    const FACE_PERSON_INFO person = MakePerson("Ann");
    EXPECT_FAILS_WITH(QVNET_FACE_ModifyPerson(m_lLoginID, "p1", &person, kWait), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(m_device.CountRequests("FaceAlignment.modifyPerson"), 0U);
    EXPECT_EQ(QVNET_FACE_ModifyPerson(m_lLoginID, "p10", &person, kWait), 0);  // is sent, but nobody has this id
    EXPECT_EQ(m_device.CountRequests("FaceAlignment.modifyPerson"), 1U);
}

TEST_F(FaceLibraryTest, ConditionsSendWhatIsSet) {
    for (const char* szName : {"a", "b", "c"})
        AddPerson(szName);
    FACE_PERSON_CONDITION persons{};
    persons.nSex = 3;
    int32_t nCount = 0;
    ASSERT_EQ(QVNET_FACE_GetPersonByCond(m_lLoginID, &persons, nullptr, 0, &nCount, kWait), 1);
    EXPECT_EQ(Asked("FaceAlignment.getPersons"), Json(R"({"num":0})"));
    EXPECT_EQ(nCount, 3);
    persons = {"g", "p", "n", 2, 18, 0, "passport", "77", "street", {}};
    FACE_PERSON_RECORD record;
    ASSERT_EQ(QVNET_FACE_GetPersonByCondEx(m_lLoginID, &persons, &record, 1, 0, 9, &nCount, kWait), 1);
    EXPECT_EQ(Asked("FaceAlignment.getPersons"), Json(R"({"start":0,"num":9,"groupID":"g","personID":"p","name":"n",
        "sex":"Female","ageLow":18,"idType":"passport","ID":"77","address":"street"})"));

    m_device.SetF6("FaceAlignment.findFaceEvent", R"({"findToken":"12"})");
    FACE_SEARCH_CONDITION events{};
    events.nEvents = QVNET_FACE_EVENTS_ALL;
    events.nChannel = -1;
    events.stEndTime = {2024, 3, 5, 8, 0, 9};
    const std::string strTimes = R"("beginTime":"0000-00-00 00:00:00","endTime":"2024-03-05 08:00:09",)";
    EXPECT_FAILS_WITH(QVNET_FACE_SearchBegin(m_lLoginID, &events, kWait), QVNET_ERROR_WRONG_ANSWER);
    EXPECT_EQ(Asked("FaceAlignment.findFaceEvent"),
              Json(R"({"conditionType":1,"condition":{)" + strTimes +
                   R"("codes":["FaceAlignment","FaceStranger"],"skinColor":"unknown"}})"));

    const std::string strPath = MakeFile("face.jpg", "a face");
    events = {1, 0, {}, events.stEndTime, "Ann", 2, 20, 0, {}, "42", 3, 1, -5, 30, 1, 1, strPath.c_str(), 100, {}};
    QVNET_FACE_SearchBegin(m_lLoginID, &events, kWait);
    EXPECT_EQ(Asked("FaceAlignment.findFaceEvent"),
              Json(R"({"conditionType":0,"condition":{)" + strTimes +
                   R"("codes":["FaceStranger"],"ChannelNo":0,"PersonName":"Ann","sex":2,"age":"20-0","IDCardNo":"42",
                      "moustache":"whiskers","skinColor":"white","detectAge":"0-30","detectSex":1,"glass":0}})"));
    EXPECT_EQ(m_device.WaitFor("FaceAlignment.findFaceEvent", 2).m_strTail, "a face");
}

TEST_F(FaceLibraryTest, OnlyPictureFilesAreSent) {
    const std::string strId = AddPerson("Ann");
    const auto add = [&](const std::string& strPath) {
        return QVNET_FACE_AddFaceImage(m_lLoginID, strId.c_str(), strPath.c_str(), 1, nullptr, kWait);
    };
    ASSERT_EQ(mkfifo((m_folder / "pipe.jpg").c_str(), 0600), 0);
    for (const std::string& strPath :
         {MakeFile("secret.txt", "words"), MakeFile("empty.jpg", ""), m_folder / "none.jpg", m_folder / "pipe.jpg",
          MakeFile("large.jpg", std::string(1 << 20, 'x'))}) {
        SCOPED_TRACE(strPath);
        EXPECT_FAILS_WITH(add(strPath), QVNET_ERROR_FILE);
    }
    EXPECT_EQ(m_device.CountRequests("FaceAlignment.addFace"), 0U);
    EXPECT_EQ(add(MakeFile("ann.JPG", "a face")), 1);
    EXPECT_THAT(m_faces.GetPictures().at("Ann"), ElementsAre("a face"));
}

TEST_F(FaceLibraryTest, APictureComesIntoMemoryOrAFile) {
    const std::string strPhoto = MakeFileBytes(70000);
    FACE_IMAGE_INFO image;
    ASSERT_EQ(QVNET_FACE_AddFaceImage(m_lLoginID, AddPerson("Ann").c_str(), strPhoto.data(), 70000, &image, kWait), 1);
    int32_t nReceived = 0;
    const auto get = [&](std::string& strTarget) {
        const auto nLength = static_cast<int32_t>(strTarget.size());
        return QVNET_FACE_GetFaceImage(m_lLoginID, image.szImageID, strTarget.data(), nLength, &nReceived);
    };
    std::string strMemory(69999, '\0');
    EXPECT_FAILS_WITH(get(strMemory), QVNET_ERROR_BUFFER_TOO_SMALL);
    strMemory.resize(70000);
    ASSERT_EQ(get(strMemory), 1);
    EXPECT_TRUE(strMemory == strPhoto);

    std::string strPath = m_folder / "new/folders/ann.jpg";
    ASSERT_EQ(get(strPath), 1);
    EXPECT_EQ(nReceived, 70000);
    EXPECT_TRUE(ReadFileBytes(strPath) == strPhoto);

    const std::string strText = MakeFile("notes.txt", "words");
    for (std::string strRefused : {strText, strText + "/ann.jpg", m_folder / "new", std::string("ann.jpg")}) {
        SCOPED_TRACE(strRefused);
        EXPECT_FAILS_WITH(get(strRefused), QVNET_ERROR_FILE);
    }
    EXPECT_EQ(ReadFileBytes(strText), "words");
}

// --- Transfers

class FaceTransferTest : public FaceLibraryTest {
  protected:
    static constexpr int32_t kSize = 220000;

    FaceTransferTest() { m_faces.SetArchive("full", m_strArchive); }
    // No callback may find the members gone.
    ~FaceTransferTest() override { QVNET_Logout(m_lLoginID); }

    static void OnData(int32_t lHandle, const uint8_t* pData, int32_t nLength, int32_t nTotal, int32_t nPosition,
                       void* pUser) {
        auto& self = *static_cast<FaceTransferTest*>(pUser);
        self.m_strReceived.append(pData, pData + nLength);
        kOnTransfer(lHandle, nTotal, nPosition, &self.m_reports);
    }
    int32_t OpenExport(const std::string& strPath, const char* szGroupID = "full") {
        FACE_EXPORT_PARAM param{};
        SafeStrCopy(param.szGroupID, szGroupID);
        SafeStrCopy(param.szFilePath, strPath);
        return QVNET_FACE_ExportData(m_lLoginID, &param, OnData, this);
    }
    int32_t OpenImport(const std::string& strPath, CTransferReports& reports) const {
        FACE_IMPORT_PARAM param{"copy", ""};
        SafeStrCopy(param.szFilePath, strPath);
        return QVNET_FACE_ImportData(m_lLoginID, &param, kOnTransfer, &reports);
    }
    int32_t OpenBatch(const std::string& strFolder, int32_t nNamingMode) {
        FACE_BATCH_PARAM param{"g1", "", nNamingMode, 85};
        SafeStrCopy(param.szFolder, strFolder);
        return QVNET_FACE_BatchAdd(m_lLoginID, &param, kOnTransfer, &m_reports);
    }
    // Each holds its own path.
    void MakePictures(std::initializer_list<std::string> paths) const {
        for (const std::string& strPath : paths) {
            fs::create_directories(fs::path(m_folder / strPath.c_str()).parent_path());
            MakeFile(strPath.c_str(), strPath);
        }
    }

    const std::string m_strArchive = MakeFileBytes(kSize);
    std::string m_strReceived;
    CTransferReports m_reports;
    CTransferReports m_importReports;
};

TEST_F(FaceTransferTest, ExportAndImportGiveTheSameBytes) {
    const std::string strPath = m_folder / "faces.dat";
    m_reports.m_inside = [&](int32_t, CTransferReports::Report report) {
        EXPECT_TRUE(report.second < kSize || ReadFileBytes(strPath) == m_strArchive);
    };
    m_device.Disturb("FaceAlignment.exportNext", {.delay = 1200ms}, 1);  // it is busy with something else
    const int32_t lExport = OpenExport(strPath);
    ASSERT_EQ(QVNET_FACE_ExportControl(lExport, QVNET_FACE_START), 1);
    EXPECT_EQ(m_reports.AwaitLast(kSize, kSize), CTransferReports::OfBlocks(kSize, CStoredFaces::kExportBlock, {}));
    EXPECT_TRUE(m_strReceived == m_strArchive);
    EXPECT_FAILS_WITH(QVNET_FACE_ExportControl(lExport, QVNET_FACE_START), 0U);  // would empty the file
    EXPECT_FAILS_WITH(QVNET_FACE_ExportControl(lExport, 2), 0U);
    EXPECT_FAILS_WITH(QVNET_FACE_ImportControl(lExport, QVNET_FACE_STOP), QVNET_ERROR_INVALID_HANDLE);
    EXPECT_EQ(QVNET_FACE_ExportControl(lExport, QVNET_FACE_STOP), 1);

    const int32_t lImport = OpenImport(strPath, m_importReports);
    EXPECT_FAILS_WITH(QVNET_FACE_ImportControl(lImport, 2), QVNET_ERROR_PARAMETER);
    ASSERT_EQ(QVNET_FACE_ImportControl(lImport, QVNET_FACE_START), 1);
    EXPECT_EQ(m_importReports.AwaitLast(kSize, kSize), CTransferReports::OfBlocks(kSize, 30720, {}));
    EXPECT_EQ(QVNET_FACE_ImportControl(lImport, QVNET_FACE_STOP), 1);
    EXPECT_TRUE(m_faces.GetArchive("copy") == m_strArchive);
    EXPECT_EQ(m_faces.CountOpenTransfers(), 0U);
}

TEST_F(FaceTransferTest, TransfersThatCannotBegin) {
    EXPECT_FAILS_WITH(OpenExport("", ""), QVNET_ERROR_PARAMETER);
    EXPECT_FAILS_WITH(OpenExport("", "unknown"), QVNET_ERROR_NO_SUCH_GROUP);
    EXPECT_FAILS_WITH(QVNET_FACE_ExportControl(OpenExport(m_folder / "no/file"), QVNET_FACE_START), QVNET_ERROR_FILE);
    EXPECT_FAILS_WITH(OpenImport(MakeFile("empty", ""), m_reports), QVNET_ERROR_FILE);
    m_device.On("FaceAlignment.import", F6Reply(R"({"result":true,"params":{"importid":-1}})"));
    EXPECT_FAILS_WITH(OpenImport(MakeFile("some", "x"), m_reports), 0U);
    MakePictures({"other/a.png", "other/jpg"});
    for (const std::string& strFolder : {m_folder / "other", m_folder / "none", std::string("name/")})
        EXPECT_FAILS_WITH(QVNET_FACE_BatchAddControl(OpenBatch(strFolder, 0), QVNET_FACE_START), QVNET_ERROR_FILE);
}

TEST_F(FaceTransferTest, AFullDiskIsNoSuccess) {
    m_faces.SetArchive("small", "shows only when the file is closed");
    fs::create_symlink("/dev/full", m_folder / "full");
    for (const char* szGroupID : {"full", "small"}) {
        const size_t nBefore = m_reports.Get().size();
        ASSERT_EQ(QVNET_FACE_ExportControl(OpenExport(m_folder / "full", szGroupID), QVNET_FACE_START), 1);
        EXPECT_TRUE(Await([&] { return m_reports.Get().size() > nBefore; }));
    }
    EXPECT_EQ(m_reports.Get(), (Reports{{0, 0}, {0, 0}}));
}

TEST_F(FaceTransferTest, AnExportFailsWithoutTheBlockBefore) {
    m_reports.m_inside = [&](int32_t, auto) {
        m_device.On("FaceAlignment.exportNext", F6Reply(R"({"result":false})"));
    };
    ASSERT_EQ(QVNET_FACE_ExportControl(OpenExport(""), QVNET_FACE_START), 1);
    EXPECT_EQ(m_reports.AwaitLast(0, 0), (Reports{{kSize, 50000}, {0, 0}}));
    EXPECT_EQ(m_strReceived.size(), 50000U);
}

TEST_F(FaceTransferTest, AnImportOfAFileThatHasShrunkFails) {
    const int32_t lImport = OpenImport(MakeFile("faces.dat", m_strArchive), m_reports);
    fs::resize_file(m_folder / "faces.dat", 100);
    ASSERT_EQ(QVNET_FACE_ImportControl(lImport, QVNET_FACE_START), 1);
    EXPECT_EQ(m_reports.AwaitLast(0, 0), (Reports{{kSize, 100}, {0, 0}}));
    EXPECT_FAILS_WITH(QVNET_FACE_ImportControl(lImport, QVNET_FACE_STOP), QVNET_ERROR_FAILED);
    EXPECT_FAILS_WITH(QVNET_FACE_ImportControl(lImport, QVNET_FACE_STOP), QVNET_ERROR_INVALID_HANDLE);
}

TEST_F(FaceTransferTest, NothingIsReportedAfterAStop) {
    // From inside the callback.
    m_reports.m_inside = [](int32_t lHandle, auto) {
        EXPECT_EQ(QVNET_FACE_ExportControl(lHandle, QVNET_FACE_STOP), 1);
    };
    ASSERT_EQ(QVNET_FACE_ExportControl(OpenExport(""), QVNET_FACE_START), 1);
    ASSERT_TRUE(m_reports.AwaitAny());

    // While a block is on its way.
    m_device.Disturb("FaceAlignment.importNext", {.nCopies = 0});
    const int32_t lImport = OpenImport(MakeFile("faces.dat", m_strArchive), m_importReports);
    ASSERT_EQ(QVNET_FACE_ImportControl(lImport, QVNET_FACE_START), 1);
    m_device.WaitFor("FaceAlignment.importNext");
    EXPECT_FAILS_WITH(QVNET_FACE_ImportControl(lImport, QVNET_FACE_STOP), QVNET_ERROR_FAILED);
    const Reports atStop = m_importReports.Get();

    std::this_thread::sleep_for(150ms);
    EXPECT_EQ(m_reports.Get().size(), 1U);
    EXPECT_EQ(m_importReports.Get(), atStop);
    EXPECT_EQ(m_device.CountRequests("FaceAlignment.exportNext"), 1U);
    EXPECT_EQ(m_faces.CountOpenTransfers(), 0U);
}

TEST_F(FaceTransferTest, ABatchNamesPersonsByTheirFiles) {
    const std::string strLong = "all/" + std::string(240, 'x') + "/bob.jpg";
    MakePictures(
        {"all/ann.JPG", "all/1/ann.jpeg", "all/2/ann.jpg", "all/3/ann.jpg", "all/bob.jpg", "all/eve.png", strLong});
    fs::create_directory_symlink(m_folder / "all", m_folder / "all/1/loop");
    const int32_t lBatch = OpenBatch(m_folder / "all", QVNET_FACE_NAME_BY_FILE);
    ASSERT_EQ(QVNET_FACE_BatchAddControl(lBatch, QVNET_FACE_START), 1);
    EXPECT_EQ(m_reports.AwaitLast(2, 2), (Reports{{2, 1}, {2, 2}}));
    EXPECT_EQ(QVNET_FACE_BatchAddControl(lBatch, QVNET_FACE_STOP), 1);
    EXPECT_EQ(m_faces.GetPictures(),
              (CStoredFaces::Pictures{{"ann", {"all/1/ann.jpeg", "all/2/ann.jpg", "all/3/ann.jpg"}},
                                      {"bob", {"all/bob.jpg"}}}));
    EXPECT_EQ(m_device.WaitFor("FaceAlignment.addPerson").GetJson()["params"]["person"]["threshold"].Or(0), 85);
}

TEST_F(FaceTransferTest, ABatchWithRefusedPersonsFailsAtItsEnd) {
    MakePictures({"all/own.jpg", "all/refused1/a.jpg", "all/refused2/a.jpg", "all/sam/a.jpg", "all/sam/b.jpg"});
    ASSERT_EQ(QVNET_FACE_BatchAddControl(OpenBatch(m_folder / "all/", QVNET_FACE_NAME_BY_FOLDER), QVNET_FACE_START), 1);
    EXPECT_EQ(m_reports.AwaitLast(0, 0), (Reports{{4, 1}, {4, 2}, {0, 0}}));
    EXPECT_EQ(m_faces.GetPictures(),
              (CStoredFaces::Pictures{{"all", {"all/own.jpg"}}, {"sam", {"all/sam/a.jpg", "all/sam/b.jpg"}}}));
}

TEST_F(FaceTransferTest, ABatchWithPicturesTooLargeFailsAtItsEnd) {
    MakePictures({"all/ann/a.jpg", "all/bob/a.jpg", "all/sam/a.jpg", "all/sam/b.jpg"});
    for (const char* szPath : {"all/bob/a.jpg", "all/sam/a.jpg"})
        fs::resize_file(m_folder / szPath, 1 << 20);
    ASSERT_EQ(QVNET_FACE_BatchAddControl(OpenBatch(m_folder / "all", QVNET_FACE_NAME_BY_FOLDER), QVNET_FACE_START), 1);
    EXPECT_EQ(m_reports.AwaitLast(0, 0), (Reports{{3, 1}, {3, 2}, {0, 0}}));
    EXPECT_EQ(m_faces.GetPictures(),
              (CStoredFaces::Pictures{{"ann", {"all/ann/a.jpg"}}, {"bob", {}}, {"sam", {"all/sam/b.jpg"}}}));
}

TEST_F(FaceTransferTest, ABatchGivesUpAfterThreeRefusalsInARow) {
    MakePictures({"all/refused1.jpg", "all/refused2.jpg", "all/refused3.jpg", "all/sam.jpg"});
    ASSERT_EQ(QVNET_FACE_BatchAddControl(OpenBatch(m_folder / "all", QVNET_FACE_NAME_BY_FILE), QVNET_FACE_START), 1);
    EXPECT_EQ(m_reports.AwaitLast(0, 0), (Reports{{0, 0}}));
    EXPECT_EQ(m_device.CountRequests("FaceAlignment.addPerson"), 3U);
}

TEST_F(FaceTransferTest, ALogoutEndsABatchThatWaitsForTheDevice) {
    MakePictures({"all/ann.jpg", "all/bob.jpg"});
    m_device.Disturb("FaceAlignment.addFace", {.nCopies = 0});
    const int32_t lBatch = OpenBatch(m_folder / "all", QVNET_FACE_NAME_BY_FILE);
    ASSERT_EQ(QVNET_FACE_BatchAddControl(lBatch, QVNET_FACE_START), 1);
    m_device.WaitFor("FaceAlignment.addFace");
    ASSERT_EQ(QVNET_Logout(m_lLoginID), 1);
    const Reports atLogout = m_reports.Get();
    EXPECT_FAILS_WITH(QVNET_FACE_BatchAddControl(lBatch, QVNET_FACE_STOP), QVNET_ERROR_INVALID_HANDLE);
    std::this_thread::sleep_for(250ms);
    EXPECT_EQ(m_reports.Get(), atLogout);
}

}  // namespace
