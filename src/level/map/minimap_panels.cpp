#include "level/map/minimap_panels.h"

#include "engine/input/input.h"
#include "engine/text/localization.h"
#include "foundation/object_pool_system.h"
#include "level/map/minimap.h"
#include "level/map/routes.h"
#include "platform/statwell.h"

namespace Drav::Gameplay::Minimap {

DESCRIBE(MapAgentGraphics) { FIELDS(m_Image, m_BlinkAnimation, m_PoliceFlashLightAnimation); }
DESCRIBE(MinimapAgentsListItem) { FIELDS(m_TextName, m_ImageIcon, m_PoliceFlashLightAnimation); }
DESCRIBE(MinimapAgentsList) { FIELDS(Content); }
DESCRIBE(MinimapPanel) {
  FIELDS(RootTransform, MinimapTransform, AgentsTransform, MinimapObject, AgentsListPanel, ButtonExit, TextRegionName,
         NavigationLineRendererCreator);
}
DESCRIBE(MinimapOptionItem) { FIELDS(m_TextName); }
DESCRIBE(MinimapOptionPanel) { FIELDS(m_Pivot, m_Offset, m_TemplateButton, m_Content); }

std::string OptionsExtensions::ToLocalString(Options option) {
  if (option == Options::KickPlayer) return engine::Translate("key_kick");
  if (option == Options::None) return "None";
  throw std::out_of_range(fmt::format("Unknown option, option: {}", int(option)));
}

// ---- Icons and rows

void MapAgentGraphics::Initialize(engine::ui::Picture picture, const engine::Color& color, int priority,
                                  engine::SceneObject* parent) {
  if (picture) SetImage(picture);
  SetColor(color);
  if (!m_DefaultParent) m_DefaultParent = Object().Parent();
  Priority = priority;
  if (parent) Object().SetParent(parent, false);
}

void MapAgentGraphics::Release() {
  StickToEdge = IsCourierViewEnabled = false;
  SetShown(true);
  Stop(*m_BlinkAnimation);
  Stop(*m_PoliceFlashLightAnimation);
  Object().SetParent(m_DefaultParent.get(), false);
}

void MapAgentGraphics::SetShown(bool shown) {
  if (m_Image->Object().ActiveSelf() != shown) m_Image->Object().SetActive(shown);
}
void MapAgentGraphics::SetAnchoredPosition(const engine::Vec2& position) { Rect().SetAnchoredPosition(position); }
void MapAgentGraphics::SetLocalRotation(float degrees) { Rect().SetTurn(degrees); }

void MapAgentGraphics::Play(Drav::UI::KeyAnimation& animation) {
  animation.SetPlayOnEnable(true);
  if (animation.Object().Active()) animation.Play();
}
void MapAgentGraphics::Stop(Drav::UI::KeyAnimation& animation) {
  animation.SetPlayOnEnable(false);
  animation.Stop();
}

MinimapAgentsListItem& MinimapAgentsListItem::SetName(const std::string& name) {
  m_TextName->ShowPlain(name);
  return *this;
}
MinimapAgentsListItem& MinimapAgentsListItem::SetIcon(engine::ui::Picture icon) {
  m_ImageIcon->Show(icon);
  return *this;
}
MinimapAgentsListItem& MinimapAgentsListItem::SetIconColor(const engine::Color& color) {
  m_ImageIcon->SetColor(color);
  return *this;
}
MinimapAgentsListItem& MinimapAgentsListItem::SetAgent(const IMinimapAgent* agent) {
  m_Agent = agent;
  return *this;
}
void MinimapAgentsListItem::AddOnClick(std::function<void(MinimapAgentsListItem&, const IMinimapAgent*)> onClick) {
  m_Clicks += Object().GetOrAdd<engine::ui::Button>().OnClick.Add(this, [this, onClick] { onClick(*this, m_Agent); });
}
void MinimapAgentsListItem::Release() {
  SetName("").SetIcon({}).SetIconColor({1, 1, 1, 1}).SetAgent(nullptr);
  m_Clicks.Clear();
}
void MinimapAgentsListItem::OnDisable() { PoliceAnimationStop(); }

// ---- The full-screen map

Drav::UI::BasePanel& MinimapPanel::Open() {
  for (auto& object : MinimapObject) object->SetActive(false);
  BasePanel::Open();
  ShowContent();
  StatwellSender::SendEvent("map_open");
  return *this;
}

engine::Task<void> MinimapPanel::ShowContent() {
  const engine::Ref map = MinimapControler::Instance();
  co_await engine::Delay(map->DelayOpeningMinimap, engine::Clock::Unscaled, closeCancellationToken());
  for (auto& object : MinimapObject) object->SetActive(true);
  OnShowPanel();
}

// ---- The menu

MinimapOptionItem& MinimapOptionItem::SetOption(Options option) {
  m_Option = option;
  return *this;
}
MinimapOptionItem& MinimapOptionItem::SetName(const std::string& name) {
  m_TextName->ShowPlain(name);
  return *this;
}
void MinimapOptionItem::AddOnClick(std::function<void(Options)> onClick) {
  m_Clicks += Get<engine::ui::Button>()->OnClick.Add(this, [this, onClick] {
    if (onClick) onClick(m_Option);
  });
}

void MinimapOptionPanel::OpenWith(const IMinimapAgent& agent, engine::ui::RectTransform& target, OnOption onClick) {
  m_Agent = &agent;
  m_OnClick = std::move(onClick);
  BasePanel::Open();
  m_Pivot->RebuildNow();
  engine::Vec2 pixels = target.ScreenScale();
  m_Pivot->SetScreenPosition(target.ScreenPosition() +
                             engine::Vec2{(target.Width() + m_Pivot->Width()) / 2 + m_Offset.x, m_Offset.y} * pixels);
  m_TemplateButton->Object().SetActive(false);
  for (const engine::EnumName& name : EnumNames(static_cast<Options*>(nullptr))) {
    Options option = Options(name.Value);
    if (option == Options::None || (int(agent.Options()) & int(option)) != int(option)) continue;
    MinimapOptionItem& item = ObjectPoolSystem::Instantiate(*m_TemplateButton, m_Content.get());
    item.SetOption(option).SetName(OptionsExtensions::ToLocalString(option));
    item.AddOnClick([this](Options chosen) {
      if (m_OnClick && m_Agent) m_OnClick(*m_Agent, chosen);
    });
    m_Items.push_back(item);
  }
  m_Watch.Stop();
  m_Watch = StartRoutine(WatchOutside());
}

engine::Routine MinimapOptionPanel::WatchOutside() {
  auto pressed = [] {
    return engine::input.ButtonPressed(0) || engine::input.ButtonPressed(1) || engine::input.ButtonPressed(2);
  };
  while (IsOpen()) {
    co_await engine::NextFrame();
    co_await engine::Until(pressed);
    engine::Vec2 local;
    if (m_Pivot->ScreenToLocal(engine::input.Pointer(), local) && !m_Pivot->Area().Contains(local)) break;
  }
  Close();
}

void MinimapOptionPanel::Close() {
  for (auto& item : m_Items)
    if (item) {
      item->Release();
      ObjectPoolSystem::Disable(item.get());
    }
  m_Items.clear();
  m_Agent = nullptr;
  BasePanel::Close();
  m_Watch.Stop();
}

}  // namespace Drav::Gameplay::Minimap
