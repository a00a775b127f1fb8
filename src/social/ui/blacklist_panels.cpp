#include "social/ui/blacklist_panels.h"

#include "engine/ui/meaning.h"

namespace TesselChat::Modules::Blacklist::UI {

using namespace TesselChat::UI;

DESCRIBE(BlacklistItemController) {
  FIELD(title);
  METHOD(OnDecline);
}
DESCRIBE(BlacklistController) {}

void BlacklistItemController::SetItem(const User& user) {
  Object().GetOrAdd<engine::ui::Meaning>().StandFor(user.ExtID);
  m_ExtId = user.ExtID;
  title->ShowPlain(user.Name);
}
void BlacklistItemController::OnDecline() {
  TellFailure(ChatClient::GetModule<BlacklistModule>().RemoveBlacklist(m_ExtId)).Detach();
}

void BlacklistController::OnChatInitialized() {
  if (auto* ignored = NeedModule<BlacklistModule>())
    m_Listening += ignored->OnBlacklistUpdate.Add(this, &BlacklistController::SetupBlacklist);
}

}  // namespace TesselChat::Modules::Blacklist::UI
