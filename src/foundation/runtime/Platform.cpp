/*
 * Carries out the platform calls that aren't inline: the opposite screen orientation, textures
 * from files, quitting and MD5 texts. Apart from the orientation choice and the text conversion,
 * the work is the engine's.
 */
#include "foundation/runtime/Platform.h"

#include <fmt/format.h>

#include "engine/core/App.h"
#include "engine/render/Texture.h"
#include "engine/resources/Resources.h"
#include "engine/storage/Codecs.h"
#include "foundation/composition/Producer.h"

IScreenOrientationGetter::Orientation IScreenOrientationGetter::GetOppositeOrientation() const {
  Orientation now = GetOrientation();
  // Anything but the two landscapes leads to LandscapeLeft, so turning twice from LandscapeRight
  // ends at LandscapeLeft.
  bool landscape = now == Orientation::LandscapeLeft || now == Orientation::LandscapeRight;
  return landscape ? Orientation::Portrait : Orientation::LandscapeLeft;
}

std::shared_ptr<engine::Texture> ITextureLoader::LoadTexture(const std::string& filePath) const {
  return engine::Texture::fromPicture(engine::resources::readFile(filePath));
}

SERVICE(IQuellarDateTime)
SERVICE(RuntimeTools::IEngineApplication)

void RuntimeTools::IEngineApplication::Quit() {
  engine::App::current().quit();
}

std::string Md5Utilities::CreateMd5(const std::string& input) {
  std::string ascii, digits;
  // Goes by UTF-16 units, so a character that needs a surrogate pair gives two question marks.
  // Texts that differ only in such characters can share a digest.
  for (char16_t unit : engine::codecs::toUtf16(input)) ascii += unit < 128 ? static_cast<char>(unit) : '?';
  for (unsigned char byte : engine::codecs::md5(ascii)) digits += fmt::format("{:02X}", byte);
  return digits;
}
