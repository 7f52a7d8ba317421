/*
 * Answers the face library calls of a simulated device from one state in memory. The constructor
 * registers each row of a table with the device; the function in it reads the call's params, works
 * on the state, fills in the reply and returns whether the call was carried out. Persons list
 * image ids in their JSON while the bytes lie in a map of their own, so adding or deleting an
 * image touches both. Archives move in blocks: a transfer is opened under a number, continued with
 * that number, and finished.
 */
#include "simulator/stored_faces.h"

#include <algorithm>

namespace {

using CState = CStoredFaces::CState;

// The counter grows before use and also numbers the transfers, so no two things share a number:
// after "g1" and "p2", an export gets 3.
std::string MakeId(CState& state, const char* szKind) {
    return szKind + std::to_string(++state.nLastId);
}

// Puts an object in the place of the one that has its id.
bool Replace(std::map<std::string, CJson>& objects, CJsonView object, const char* szIdKey) {
    // The object is found by the id inside it; an absent or unknown id changes nothing and gives
    // false.
    const auto it = objects.find(object[szIdKey].Or(""));
    // This replaces the whole object and merges nothing: a field that the caller leaves out is
    // gone afterwards, a person's "images" included.
    if (it != objects.end()) it->second.Root() = object;
    return it != objects.end();
}

// Gives the pictures in the order of the person's list. at() throws for an id without bytes, so a
// person may only list ids that are in state.pictures.
std::vector<std::string> GetPicturesOf(const CState& state, CJsonView person) {
    std::vector<std::string> pictures;
    for (size_t i = 0; i < person["images"].GetSize(); ++i)
        pictures.push_back(state.pictures.at(person["images"][i]["imageID"].Or("")));
    return pictures;
}

// --- Groups

bool AddGroup(CState& state, CServedCall& call) {
    const std::string strId = MakeId(state, "g");
    state.groups[strId].Root() = call.params["group"];
    // Set after the copy, so that it overrides any "groupID" the caller sent. The id in the object
    // must equal the map key, because Replace finds the object by it.
    state.groups[strId]["groupID"] = strId;
    call.reply["params"]["groupID"] = strId;
    return true;
}

bool GetGroups(CState& state, CServedCall& call) {
    // The map sorts ids as text, so "g10" comes before "g2". Without groups the reply has no
    // "groups" key at all.
    for (const auto& [strId, group] : state.groups)
        call.reply["params"]["groups"].Append() = group.View();
    return true;
}

bool GetGroup(CState& state, CServedCall& call) {
    const auto it = state.groups.find(call.params["groupID"].Or(""));
    if (it != state.groups.end()) call.reply["params"]["group"] = it->second.View();
    return it != state.groups.end();
}

bool ModifyGroup(CState& state, CServedCall& call) {
    return Replace(state.groups, call.params["group"], "groupID");
}

bool DeleteGroup(CState& state, CServedCall& call) {
    // Only the group's own entry goes; persons and an archive that name this group stay.
    return state.groups.erase(call.params["groupID"].Or("")) > 0;
}

// --- Persons

bool AddPerson(CState& state, CServedCall& call) {
    const bool bRefused = call.params["person"]["name"].Or("").starts_with("refused");
    // Both checks come before MakeId, so a refusal uses up no number. The group is checked by the
    // call's "groupID", whereas GetPersons filters by the one inside the person.
    if (bRefused || !state.groups.contains(call.params["groupID"].Or(""))) return false;
    const std::string strId = MakeId(state, "p");
    state.persons[strId].Root() = call.params["person"];
    state.persons[strId]["personID"] = strId;
    call.reply["params"]["personID"] = strId;
    return true;
}

bool GetPersons(CState& state, CServedCall& call) {
    int nToSkip = call.params["start"].Or(0);
    // A missing, zero or negative "num" means no limit.
    int nLeft = call.params["num"].Or(0) > 0 ? call.params["num"].Or(0) : INT32_MAX;
    const CJsonRef list = call.reply["params"]["persons"];
    // Makes the list before the search, so that a search without matches still replies with an
    // empty array.
    list.SetArray();
    for (const auto& [strId, person] : state.persons) {
        // A filter works only if the call has its key. One that is there but empty fits only
        // persons whose field is empty or missing.
        const auto differs = [&, view = person.View()](const char* szKey) {
            return !call.params[szKey].IsAbsent() && call.params[szKey].Or("") != view[szKey].Or("");
        };
        if (differs("groupID") || differs("personID") || differs("name")) continue;
        // Only persons that passed the filters are counted here, and && leaves nLeft alone while
        // some are still to be skipped. With "start" 1 and "num" 2, four matches give the second
        // and the third.
        if (nToSkip-- <= 0 && nLeft-- > 0) list.Append() = person.View();
    }
    return true;
}

bool ModifyPerson(CState& state, CServedCall& call) {
    return Replace(state.persons, call.params["person"], "personID");
}

bool DeletePerson(CState& state, CServedCall& call) {
    return state.persons.erase(call.params["personID"].Or("")) > 0;
}

bool MatchPhoto(CState& state, CServedCall& call) {
    for (const auto& [strId, person] : state.persons) {
        // The request's tail must equal a stored picture byte for byte. A person who has the
        // picture twice is still listed once.
        if (std::ranges::count(GetPicturesOf(state, person.View()), call.request.m_strTail) == 0) continue;
        call.reply["params"]["persons"].Append() = person.View();
    }
    return true;
}

// --- Images

bool AddFace(CState& state, CServedCall& call) {
    // The person is looked up before an id is taken or bytes are kept, so a call for an unknown
    // person leaves nothing behind.
    const auto it = state.persons.find(call.params["personID"].Or(""));
    if (it == state.persons.end()) return false;
    const std::string strId = MakeId(state, "i");
    state.pictures[strId] = call.request.m_strTail;
    call.reply["params"]["faceImage"]["imageID"] = strId;
    it->second["images"].Append()["imageID"] = strId;
    return true;
}

bool GetFace(CState& state, CServedCall& call) {
    const auto it = state.pictures.find(call.params["imageID"].Or(""));
    // The picture's bytes travel in the reply's tail, not in its JSON.
    if (it != state.pictures.end()) call.strTail = it->second;
    return it != state.pictures.end();
}

bool DeleteFace(CState& state, CServedCall& call) {
    const std::string strImageId = call.params["imageID"].Or("");
    for (auto& [strId, person] : state.persons) {
        // The loop below reads from this copy, because the person's own list is emptied and filled
        // again meanwhile. The copy must live as long as the view into it.
        const CJson before = person;
        const CJsonView images = before.View()["images"];
        person["images"].SetArray();
        for (size_t i = 0; i < images.GetSize(); ++i)
            if (images[i]["imageID"].Or("") != strImageId) person["images"].Append() = images[i];
    }
    // The result depends on the stored bytes alone, not on whether a person listed the image.
    return state.pictures.erase(strImageId) > 0;
}

// --- Transfers

bool Export(CState& state, CServedCall& call) {
    const auto it = state.archives.find(call.params["groupID"].Or(""));
    if (it == state.archives.end()) return false;
    // The transfer gets its own copy of the archive, so a later SetArchive doesn't disturb an
    // export that is under way.
    state.transfers[++state.nLastId] = {it->first, it->second.size(), it->second};
    call.reply["params"]["exportid"] = state.nLastId;
    call.reply["params"]["totalLen"] = it->second.size();
    return true;
}

bool ExportNext(CState& state, CServedCall& call) {
    const auto it = state.transfers.find(call.params["exportid"].Or(0));
    if (it == state.transfers.end()) return false;
    // Blocks are cut off the front: 120000 bytes come as 50000, 50000 and 20000. Further calls
    // succeed with 0 bytes until ExportFinish removes the transfer.
    call.strTail = it->second.strBytes.substr(0, CStoredFaces::kExportBlock);
    it->second.strBytes.erase(0, call.strTail.size());
    call.reply["params"]["dataLen"] = call.strTail.size();
    return true;
}

bool ExportFinish(CState& state, CServedCall& call) {
    return state.transfers.erase(call.params["exportid"].Or(0)) > 0;
}

bool Import(CState& state, CServedCall& call) {
    state.transfers[++state.nLastId] = {call.params["groupID"].Or(""), call.params["totalLen"].Or(size_t{0}), {}};
    call.reply["params"]["importid"] = state.nLastId;
    return true;
}

bool ImportNext(CState& state, CServedCall& call) {
    const auto it = state.transfers.find(call.params["importid"].Or(0));
    // A block whose "dataLen" differs from its real size adds nothing, and the transfer stays open
    // for another try.
    if (it == state.transfers.end() || call.params["dataLen"].Or(size_t{0}) != call.request.m_strTail.size())
        return false;
    it->second.strBytes += call.request.m_strTail;
    return true;
}

bool ImportFinish(CState& state, CServedCall& call) {
    // extract() removes the transfer whether or not it is complete. If 10 bytes were announced and
    // 8 came, the call fails, the old archive stays, and the import has to start anew.
    const auto node = state.transfers.extract(call.params["importid"].Or(0));
    if (node.empty() || node.mapped().strBytes.size() != node.mapped().nTotal) return false;
    state.archives[node.mapped().strGroupId] = node.mapped().strBytes;
    return true;
}

// Two names share GetPersons, since the group is just one of its optional filters.
constexpr std::pair<const char*, bool (*)(CState&, CServedCall&)> kMethods[] = {
    {"FaceAlignment.addGroup", AddGroup},
    {"FaceAlignment.getGroups", GetGroups},
    {"FaceAlignment.getGroup", GetGroup},
    {"FaceAlignment.modifyGroup", ModifyGroup},
    {"FaceAlignment.delGroup", DeleteGroup},
    {"FaceAlignment.addPerson", AddPerson},
    {"FaceAlignment.getPersons", GetPersons},
    {"FaceAlignment.getGroupPersons", GetPersons},
    {"FaceAlignment.modifyPerson", ModifyPerson},
    {"FaceAlignment.delPerson", DeletePerson},
    {"FaceAlignment.photoAlign", MatchPhoto},
    {"FaceAlignment.addFace", AddFace},
    {"FaceAlignment.getFace", GetFace},
    {"FaceAlignment.delFace", DeleteFace},
    {"FaceAlignment.export", Export},
    {"FaceAlignment.exportNext", ExportNext},
    {"FaceAlignment.exportFinish", ExportFinish},
    {"FaceAlignment.import", Import},
    {"FaceAlignment.importNext", ImportNext},
    {"FaceAlignment.importFinish", ImportFinish},
};

}  // namespace

CStoredFaces::CStoredFaces(CSimulatedDevice& device) {
    for (const auto& [szMethod, pMethod] : kMethods)
        m_state.Serve(device, szMethod, pMethod);
}

CStoredFaces::Pictures CStoredFaces::GetPictures() const {
    return m_state.With([](const CState& state) {
        Pictures pictures;
        // Persons are visited in the order of their ids, so of two with the same name the later
        // one's pictures remain. A person without pictures has an empty list.
        for (const auto& [strId, person] : state.persons)
            pictures[person.View()["name"].Or("")] = GetPicturesOf(state, person.View());
        return pictures;
    });
}

void CStoredFaces::SetArchive(const std::string& strGroupId, const std::string& strBytes) {
    m_state.With([&](CState& state) { state.archives[strGroupId] = strBytes; });
}

std::string CStoredFaces::GetArchive(const std::string& strGroupId) const {
    return m_state.With([&](const CState& state) {
        // An unknown group gives an empty string; at() alone would throw.
        return state.archives.contains(strGroupId) ? state.archives.at(strGroupId) : std::string();
    });
}

size_t CStoredFaces::CountOpenTransfers() const {
    return m_state.With([](const CState& state) { return state.transfers.size(); });
}
