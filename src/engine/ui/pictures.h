#pragma once
// Pictures by name: SVG files of content/pictures ("coin", "cars/none"), and what the program makes at run time, such
// as photographs of cars or textures that something is drawn into.
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/ref.h"
#include "engine/loop/task.h"
#include "engine/ui/painter.h"
#include "engine/ui/values.h"

namespace engine {
struct Image;
class Texture;
struct Problem;
}  // namespace engine

namespace engine::ui {

void LoadPictures(const std::string& folder, std::vector<Problem>& problems);

Picture FindPicture(std::string_view name);  // false when there is none
const std::vector<std::string>& PictureNames();
const std::string& NameOf(Picture picture);
Vec2 SizeOf(Picture picture);             // in units
engine::Image PixelsOf(Picture picture);  // at twice its size, not premultiplied; empty for a texture

// A picture of this name from now on. `size` in units; zero: half its pixels, for sharpness on dense screens.
Picture AddPicture(std::string_view name, const engine::Image& image, Vec2 size = {});
Picture AddPicture(std::string_view name, Shared<Texture> texture, Vec2 size = {});
// Names below `prefix` are pictures of this size that are made when they are first drawn: one after another, a few
// milliseconds in each frame. Until then, or when the maker gives none, they show nothing.
using PictureMaker = std::function<Task<Shared<Texture>>(std::string name)>;  // a premultiplied texture
void AddPictureMaker(std::string_view prefix, Vec2 size, PictureMaker make);
Task<void> MakePicture(Picture picture);  // now and out of turn, unless it is made
bool IsPictureMade(Picture picture);
void ForgetMadePictures();  // those that are shown again are made again
bool ArePicturesMade();     // all that have been drawn

void PaintPicture(Painter& painter, Picture picture, const Box& box, Tint tint);
// The border keeps its form, the middle stretches. Border in units of the picture.
void PaintSliced(Painter& painter, Picture picture, const Box& box, float border, Tint tint);
// Draws only `part` of the picture; all of it is (0, 0) to (1, 1).
void PaintPart(Painter& painter, Picture picture, const Box& box, const Box& part, Tint tint);
Texture* TextureOf(uint32_t number);  // for a Vertex::Texture from OwnTexture on

}  // namespace engine::ui
