#pragma once
// A phone opens its keyboard only for a text field of the page. So web/page/text_field.js puts one over the game's
// field.

namespace Drav {

void UsePagesTextField();

}  // namespace Drav
