#pragma once
// A phone opens its keyboard only for a text field of the page; web/page/text_field.js lays one over the game's.

namespace Drav {

void UsePagesTextField();

}  // namespace Drav
