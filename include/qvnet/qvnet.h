/*
 * Everything that the library offers. Each family of functions has a header of its own, which can be included alone.
 *
 *     static void OnDisconnect(int32_t lLoginID, const char* szDevIP, int32_t nDevPort, void* pUser) { ... }
 *
 *     QVNET_Init(OnDisconnect, NULL);
 *     QVNET_SetAutoReconnect(OnReconnect, NULL);
 *     int32_t lLoginID = QVNET_Login("192.0.2.10", nPort, szUserName, szPassword, &device, &nReason);
 *     if (lLoginID == 0) ...
 *     QVNET_Logout(lLoginID);
 *     QVNET_Cleanup();
 *
 * What holds for all functions:
 *
 * - A result of 0 means failure unless the function says otherwise, and QVNET_GetLastError then tells why. A few
 *   failures leave the last error as it was: a JSON answer that isn't one for the request, a structure that can't be
 *   put into one, the functions that do nothing but return 0, and those that say so. Most successes leave it, too.
 * - They may be called by any thread, several at a time, and from inside callbacks; QVNET_Cleanup is the only one that
 *   is refused there.
 * - Those that ask a device wait for its answer. A wait is given in milliseconds; 0 is the one that
 *   QVNET_SetNetworkParam has set. Some functions ask several questions, and each may take the whole wait. Functions
 *   without an argument for it wait 1.5 to 8 seconds, mostly 3.
 * - An nSize at the start of a structure goes to the device as it is: hand back what was read.
 * - Texts are UTF-8. In a structure they end with a zero byte, which a text of the caller may leave out when it fills
 *   its field.
 */
#ifndef QVNET_QVNET_H
#define QVNET_QVNET_H

#include "qvnet/accounts.h"
#include "qvnet/alarm_io.h"
#include "qvnet/alarm_messages.h"
#include "qvnet/amr.h"
#include "qvnet/analytics_alarms.h"
#include "qvnet/analytics_atm.h"
#include "qvnet/analytics_audio.h"
#include "qvnet/analytics_counting.h"
#include "qvnet/analytics_debug.h"
#include "qvnet/analytics_faces.h"
#include "qvnet/analytics_files.h"
#include "qvnet/analytics_hosts.h"
#include "qvnet/analytics_linkage.h"
#include "qvnet/analytics_modes.h"
#include "qvnet/analytics_plates.h"
#include "qvnet/analytics_rules.h"
#include "qvnet/analytics_scenes.h"
#include "qvnet/backup.h"
#include "qvnet/camera_image.h"
#include "qvnet/card_recording.h"
#include "qvnet/channel_names.h"
#include "qvnet/channel_states.h"
#include "qvnet/cloud_storage.h"
#include "qvnet/ddns.h"
#include "qvnet/decoder_nodes.h"
#include "qvnet/decoder_outputs.h"
#include "qvnet/decoder_split.h"
#include "qvnet/decoder_windows.h"
#include "qvnet/device_config.h"
#include "qvnet/device_control.h"
#include "qvnet/device_log.h"
#include "qvnet/device_mode.h"
#include "qvnet/device_options.h"
#include "qvnet/device_search.h"
#include "qvnet/device_state.h"
#include "qvnet/download.h"
#include "qvnet/errors.h"
#include "qvnet/f5_text.h"
#include "qvnet/f6_analysis.h"
#include "qvnet/f6_device.h"
#include "qvnet/f6_events.h"
#include "qvnet/f6_log.h"
#include "qvnet/f6_network.h"
#include "qvnet/f6_self_test.h"
#include "qvnet/f6_text.h"
#include "qvnet/face_library.h"
#include "qvnet/face_search.h"
#include "qvnet/face_transfers.h"
#include "qvnet/file_transfers.h"
#include "qvnet/front_end_operate.h"
#include "qvnet/heat_map.h"
#include "qvnet/live_view.h"
#include "qvnet/login.h"
#include "qvnet/management.h"
#include "qvnet/measuring_points.h"
#include "qvnet/mobile.h"
#include "qvnet/network_access.h"
#include "qvnet/network_cards.h"
#include "qvnet/nvr_cameras.h"
#include "qvnet/nvr_channel_names.h"
#include "qvnet/nvr_channels.h"
#include "qvnet/nvr_search.h"
#include "qvnet/obsolete.h"
#include "qvnet/outside_platforms.h"
#include "qvnet/overlay_objects.h"
#include "qvnet/p2p_service.h"
#include "qvnet/platform_accounts.h"
#include "qvnet/playback.h"
#include "qvnet/ptz.h"
#include "qvnet/ptz_settings.h"
#include "qvnet/record_search.h"
#include "qvnet/remote_playback.h"
#include "qvnet/render.h"
#include "qvnet/reverse_link.h"
#include "qvnet/sensor_history.h"
#include "qvnet/sensors.h"
#include "qvnet/snapshot.h"
#include "qvnet/system_info.h"
#include "qvnet/talk.h"
#include "qvnet/trans_channels.h"
#include "qvnet/vehicle_lists.h"
#include "qvnet/video_ports.h"
#include "qvnet/wifi.h"
#include "qvnet/wireless_arming.h"
#include "qvnet/wireless_module.h"

#endif
