// What an F6 device can do, commands that are only a method, and speech.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/f6_device.h"

// A method with nothing but a channel, of which only the result code matters.
class CF6JsonCommon : public CF6Message<CF6None, CF6None> {
  public:
    CF6JsonCommon();
    bool ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) override;
};

// "Global.getCaps"
class CF6GlobalCaps : public CF6Message<CF6None, F6_GLOBAL_CAPS> {
  public:
    CF6GlobalCaps();
    using CF6Message::ParseJson;
    bool ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) override;
};

// The groups of methods, as numbered in F6_GLOBAL_CAPS.
enum EF6Group : int32_t {
    kF6VideoInput = 0,
    kF6FileStream = 1,
    kF6VideoAnalyse = 2,
    kF6EventManager = 3,
    kF6Comm = 4,
    kF6NetApp = 5,
    kF6FaceAlignment = 6,
    kF6Any = 256,  // whether the device speaks F6 at all; no entry of the table
};

// "speak.ttsSpeech": says a text, which ends with a zero byte.
class CF6JsonSpeakTTS : public CF6Message<char, CF6None> {
  public:
    CF6JsonSpeakTTS();
};
