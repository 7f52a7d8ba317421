// Makes the framework able to open device sessions.
#pragma once

// Registers the modules of this folder. Once is enough, before the framework starts; again does no harm.
void RegisterDeviceModules();
