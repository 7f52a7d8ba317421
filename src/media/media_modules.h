// Makes the framework able to give operation handles their modules.
#pragma once

// Registers the modules of this folder. Once is enough, before the framework starts; again does no harm.
void RegisterMediaModules();
