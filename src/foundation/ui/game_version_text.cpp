/*
 * Fills a text with the application's version, formatted by _versionText, whenever the component
 * is enabled.
 */
#include "foundation/ui/game_version_text.h"

#include "engine/platform/application.h"

namespace Kelto::Utils {

DESCRIBE(GameVersionAutoText) { FIELDS(_text, _versionText); }

void GameVersionAutoText::OnEnable() { _text->Show(_versionText.Format(engine::application.Version())); }

}  // namespace Kelto::Utils
