// Builds the framework when the library is initialised, and takes it down when it is cleaned up.
#pragma once

#include <cstdint>
#include <memory>

#include "framework/command_route_table.h"

class CSDKManage {
  public:
    // The table may be another one than the library's own.
    explicit CSDKManage(std::shared_ptr<const CommandRouteTable> pRoutes = CommandRouteTable::GetBuiltIn());
    ~CSDKManage() { Stop(); }
    CSDKManage(const CSDKManage&) = delete;
    CSDKManage& operator=(const CSDKManage&) = delete;

    // 0, or below 0 when something can't be started; then nothing is left behind.
    int32_t Start();
    // Ends all logins and operations. When it returns, the framework has no thread, no socket and no module any more,
    // and another core manager may start. Waits for running callbacks of the application, so it must not be called
    // from inside one.
    void Stop();

  private:
    bool StartModules();
    void CleanModules();

    const std::shared_ptr<const CommandRouteTable> m_pRoutes;
    bool m_bStarted = false;
};
