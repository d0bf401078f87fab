// What is known about the device. Gathered once at start, on the main thread; other parts (the window, the graphics
// back end, a test) fill in what they know. Unknown texts are "Unknown", unknown numbers 0.
#pragma once

#include <string>

namespace engine {

struct DeviceFacts {
  std::string model = "Unknown", manufacturer = "Unknown", name = "Unknown", kind = "Desktop";
  std::string system = "Unknown";    // "Debian GNU/Linux 12, Linux 6.1"
  std::string uniqueId = "Unknown";  // stays the same for this installation
  std::string androidId = "Unknown", advertisingId = "Unknown", carrier = "Unknown";
  std::string locale;  // "en_US"; empty when unknown
  std::string appVersion = "0.0.1", engineVersion = "1.0";
  bool touchScreen = false;  // the player currently uses touches, not mouse and keys
  bool focused = true;       // the game's window has the focus

  int memoryMb = 0, processors = 0, processorMhz = 0;
  std::string processor = "Unknown";

  int graphicsMemoryMb = 0, largestTexture = 0, shaderLevel = 0;
  std::string graphics = "Unknown", graphicsVendor = "Unknown", graphicsVersion = "Unknown", graphicsKind = "OpenGLES3";

  std::string dataFolder;     // may also hold other files of the player
  std::string contentFolder;  // built-in and packaged content
};

DeviceFacts& deviceFacts();
std::string installationFile();  // contains `uniqueId`; its absolute path
void gatherDeviceFacts(const std::string& dataFolder, const std::string& contentFolder);

double usedMemoryMb();  // of this program; read on every call, cheap
double freeMemoryMb();  // -1 when unknown

}  // namespace engine
