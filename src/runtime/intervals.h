// The library's intervals and limits in one place, so that tests can shorten them.
//
// Each is read when it is used; changing one while the library runs takes effect at the next use.
#pragma once

#include <atomic>
#include <cstdint>

struct CIntervals {
    // Callbacks to the application.
    std::atomic<uint32_t> nCallbackEndWaitMs{3000};    // how long a stop waits for a running callback
    std::atomic<uint32_t> nCallbackBlockedMs{20};      // after which a waiting event gets a thread more
    std::atomic<uint32_t> nCallbackIdleMs{10000};      // after which such a thread ends
    std::atomic<uint32_t> nCallbackQueueLimit{10000};  // events waiting for one login

    // Connections.
    std::atomic<uint32_t> nConnectDeadlineMs{21000};  // for a connect that nobody waits for
    std::atomic<uint32_t> nSilenceMs{60000};          // after which a connection without a heartbeat counts as lost
    std::atomic<uint32_t> nOutageLogMs{80000};        // after which a connection that stays down is logged
    std::atomic<uint32_t> nAcceptPauseMs{200};        // when there are no descriptors for another connection

    // Modules.
    std::atomic<uint32_t> nPollMs{500};          // between two polls
    std::atomic<uint32_t> nBusyPollMs{15};       // the same while a module says that it is busy
    std::atomic<uint32_t> nRemovalHoldMs{2000};  // how long a module that was taken out still gets its messages

    // Device sessions.
    std::atomic<uint32_t> nHeartbeatMs{20000};
    std::atomic<uint32_t> nSubConnectMs{1500};    // for a further connection of a login
    std::atomic<uint32_t> nFeatureWaitMs{3000};   // for what a device tells of its protocols and alarm inputs
    std::atomic<uint32_t> nF6PauseMs{30000};      // before one that refuses to tell its protocols is asked again
    std::atomic<uint32_t> nLateAnswerMs{1000};    // how long a late answer keeps back the next request of its kind
    std::atomic<uint32_t> nFragmentAgeMs{15000};  // after which the pieces of a message are dropped

    // Alarms.
    std::atomic<uint32_t> nAlarmPictureWaitMs{8000};  // how long an analytics alarm waits for its pictures
    std::atomic<uint32_t> nStrayPictureMs{60000};     // and a picture for its alarm
    std::atomic<uint32_t> nF6PictureHoldMs{1000};     // between an F6 event and its pictures
    std::atomic<uint32_t> nF6IndexAgeMs{8000000};     // how long after it they may still come

    // Lost sessions.
    std::atomic<uint32_t> nOfflineHoldMs{5000};      // before the application is told
    std::atomic<uint32_t> nLastEventsMs{10000};      // for the events of one that ends
    std::atomic<uint32_t> nUnfinishedLoginMs{1000};  // between two looks at a login call that hasn't returned
    std::atomic<uint32_t> nReconnectMs{10000};       // between two attempts to restore them
    std::atomic<uint32_t> nRefusedUserMs{600000};    // the same where a device goes on refusing the user

    // NAT traversal. Its client counts in seconds of this length, so that a test can let them all pass faster.
    std::atomic<uint32_t> nNatSecondMs{1000};
};

CIntervals& Intervals();
