// Every exported function, with arguments that make no sense. What it answers is the matter of other tests: here none
// may crash, hang, touch what isn't its own or leave anything behind.
#include <cstdlib>
#include <memory>
#include <set>
#include <type_traits>

#include "api/api_test.h"
#include "simulator/local_network.h"
#include "simulator/test_files.h"

namespace {

struct CArguments {
    int32_t nFirst = 0;   // mostly a login or a handle
    int32_t nOthers = 0;  // 0 or 1, so that no size or count is more than its buffer has
    bool bPointers = false;
};

template <class Result, class... Args>
Result DoNothing(Args...) {
    return Result();
}
template <class Result, class... Args>
auto MakeCallback(Result (*)(Args...)) {
    return &DoNothing<Result, Args...>;
}

class CCaller {
  public:
    explicit CCaller(CArguments arguments) : m_arguments(arguments) {}

    template <class Result, class... Args>
    void Call(Result (*pFunction)(Args...)) {
        m_nMade = 0;
        struct CInOrder {
            CInOrder(Result (*pCalled)(Args...), Args... args) { pCalled(args...); }
        };
        CInOrder{pFunction, Make<Args>()...};
    }

  private:
    template <class T>
    T Make() {
        using Target = std::remove_pointer_t<T>;
        const int32_t nNumber = m_nMade++ == 0 ? m_arguments.nFirst : m_arguments.nOthers;
        if constexpr (std::is_arithmetic_v<T>) {
            return static_cast<T>(nNumber);
        } else if constexpr (!std::is_pointer_v<T>) {
            return T{};
        } else if constexpr (std::is_function_v<Target>) {
            return m_arguments.bPointers ? MakeCallback(T{}) : nullptr;
        } else if constexpr (std::is_class_v<Target>) {
            return static_cast<T>(Allocate(sizeof(Target), ""));
        } else {  // its size isn't known
            return static_cast<T>(Allocate(8192, std::is_same_v<Target, const char> ? "127.0.0.1" : ""));
        }
    }
    void* Allocate(size_t nSize, std::string_view strContent) {
        if (!m_arguments.bPointers) return nullptr;
        char* const pBuffer = m_buffers.emplace_back(std::make_unique<char[]>(nSize)).get();
        strContent.copy(pBuffer, nSize);
        return pBuffer;
    }

    const CArguments m_arguments;
    size_t m_nMade = 0;
    std::vector<std::unique_ptr<char[]>> m_buffers;
};

struct CExport {
    std::string_view strName;
    void (*pCall)(CCaller&);
};
constexpr CExport kExports[] = {
#define EXPORTED(name) {#name, [](CCaller& caller) { caller.Call(name); }},
#include "exported.inc"
#undef EXPORTED
};

class EveryExport : public ApiTest {
  protected:
    // Texts may be taken for paths, and addresses of structures for windows.
    EveryExport() {
        std::filesystem::current_path(m_folder / "");
        unsetenv("DISPLAY");
    }
    ~EveryExport() override {
        QVNET_Cleanup();
        std::filesystem::current_path(m_formerFolder);
    }

    void CallAll(const CArguments& arguments) {
        static const std::set<std::string_view> kEndOthers = {"QVNET_Init", "QVNET_InitEx", "QVNET_Cleanup",
                                                              "QVNET_Logout"};
        // With buffers these take seconds, or make the logins do so. They have no login or handle.
        static const std::set<std::string_view> kSlow = {"QVNET_ListenServer", "QVNET_GetDVRIPByResolveSvr",
                                                         "QVNET_PnpConctrl", "QVNET_SetDvrConfigOverNet"};
        CCaller caller(arguments);
        for (const CExport& function : kExports) {
            if (kEndOthers.contains(function.strName) || (arguments.bPointers && kSlow.contains(function.strName)))
                continue;
            SCOPED_TRACE(function.strName);
            function.pCall(caller);
        }
    }

  private:
    const media_test::TestFolder m_folder;
    const std::filesystem::path m_formerFolder = std::filesystem::current_path();
};

TEST_F(EveryExport, TakesUnknownHandles) {
    const CLocalNetwork network;
    for (const bool bRunning : {true, false}) {
        if (!bRunning) QVNET_Cleanup();
        for (const int32_t nFirst : {0, -1, 12345, 100000002, 300000002, 500000002, INT32_MAX}) {
            CallAll({nFirst, 0, false});
            CallAll({nFirst, 1, true});
        }
    }
}

TEST_F(EveryExport, TakesNullPointers) {
    CSimulatedDevice device;
    const int32_t lLoginID = LogIn(device);
    CallAll({lLoginID, 0, false});
    CallAll({lLoginID, 1, false});
    SetValue(device, 0, "still there");
    EXPECT_EQ(AskValue(lLoginID, 0), "still there");
}

TEST_F(EveryExport, TakesEmptyStructuresAndSpoiltAnswers) {
    const CLocalNetwork network;
    CSimulatedDevice device;
    const int32_t lLoginID = LogIn(device);
    NetworkParam waits{};
    waits.nWaitTime = 500;  // for what the device doesn't know
    QVNET_SetNetworkParam(&waits);
    CallAll({lLoginID, 0, true});
    device.Disturb(CAsked::Anything(), {.bodySize = 3001});
    CallAll({lLoginID, 1, true});
}

}  // namespace
