#include "level/map/radar.h"

#include "driver/camera_controller.h"
#include "driver/player_controller.h"
#include "level/map/map_geometry.h"
#include "level/map/routes.h"
#include "recipes/town.h"

namespace Drav::Gameplay::Minimap {

using engine::Vec2;
using engine::Vec3;

DESCRIBE(RadarPanel) {
  FIELDS(RootTransform, MininapTransform, MinimapAgentsTransform, NavigationLineRendererCreator, Sea);
  FIELD(FlurTransform).Optional();
}
DESCRIBE(RadarManager) { FIELDS(m_RefreshRate, m_Zoom, m_NavigationLineThickness, m_EdgePadding, m_Round); }

void RadarManager::Initialize() {
  m_Panel = engine::world.FindFirst<RadarPanel>();
  m_Map = EntryPoint::Get<MinimapControler>();
  m_LevelManager = EntryPoint::Get<Drav::LevelManager>();
  m_Navigation = EntryPoint::Get<Navigation::MinimapNavigationControler>();
  m_Panel->OnEnablePanel.Add(this, &RadarManager::Show);
  m_Panel->OnDisablePanel.Add(this, &RadarManager::Hide);
  m_Panel->NavigationLineRendererCreator->SetLineThickness(m_NavigationLineThickness);
  if (const engine::Ref town = engine::world.FindFirst<engine::Town>(); !town->Plan().Sea.empty())
    m_Coast = Vec3{town->Plan().Size / 2, 0, std::ranges::max(town->Plan().Sea, {}, &Vec2::y).y};
  m_Panel->Sea->Object().SetActive(m_Coast.has_value());
  m_IsReady = true;
  if (m_Panel->Object().Active()) Show();
}

void RadarManager::Show() {
  if (m_IsVisible) return;
  m_IsVisible = true;
  ShowAsync(m_Showing.Restart());
}

engine::Task<void> RadarManager::ShowAsync(engine::CancelToken token) {
  co_await engine::Until([this] { return m_LevelManager->SelectedVehicle && m_Map->IsReady; }, token);
  engine::SceneObject& layer = m_Panel->MinimapAgentsTransform->Object();
  engine::Ref(m_Panel->MininapTransform->Get<engine::ui::Image>())->Show(m_Map->MapPicture());
  for (IMinimapAgent* agent : m_Map->Agents) m_Icons.Add(*agent, *m_Map->AgentProtoform(), layer);
  m_FromMap += m_Map->OnRegisteredAgent.Add(this, [this, &layer](IMinimapAgent& agent) {
    m_Icons.Add(agent, *m_Map->AgentProtoform(), layer);
    PlaceIcon(agent, *m_Icons.Find(agent));  // the next update may come only after this frame's picture
  });
  m_FromMap += m_Map->OnUnregisteredAgent.Add(this, [this](IMinimapAgent& agent) { m_Icons.Remove(agent); });
  m_Navigation->Show(*this, m_Panel->NavigationLineRendererCreator.get());
  OnMapUpdated();
}

void RadarManager::Hide() {
  if (!m_IsVisible) return;
  m_Showing.Cancel();
  m_IsVisible = false;
  m_FromMap.Clear();
  m_Icons.Clear();
  m_Navigation->Hide();
}

void RadarManager::OnUpdate() {
  if (m_IsReady && m_IsVisible && m_RefreshRate > 0 && engine::loop.Time.Frame % uint64_t(m_RefreshRate) == 0) Redraw();
}

Vec2 RadarManager::WorldToMapPosition(const Vec3& world) const {
  return m_Offset + MapUtils::GetRemappedRectPosition(m_Map->WorldMapRect, m_Panel->MininapTransform->Area(),
                                                      Vector3Ex::FromXZ(world)) *
                        m_Zoom;
}

void RadarManager::Redraw() {
  m_Panel->MininapTransform->SetScale(m_Zoom);
  if (const auto& player = m_LevelManager->PlayerController; player && player->Camera) {  // else he has no car yet
    m_Turn = Heading(player->Camera->HorizontalRotation->Rotation());
    m_Panel->RootTransform->SetTurn(m_Turn);
  }
  if (m_Map->PlayerAgent) {
    m_Offset = MinimapControler::GetRemappedOffset(m_Map->PlayerAgent->Pose().Position, m_Zoom, m_Map->WorldMapRect,
                                                   m_Panel->MininapTransform->Area());
    m_Panel->MininapTransform->SetOffset(m_Offset);
    if (m_Coast) m_Panel->Sea->SetOffset(WorldToMapPosition(*m_Coast) - Vec2{0, m_Panel->Sea->Height() / 2});
  }
  for (IMinimapAgent* agent : m_Map->Agents)
    if (MapAgentGraphics* icon = m_Icons.Find(*agent)) {
      PlaceIcon(*agent, *icon);
      if (agent->IsNetworkedCar()) UpdateNetworkedCar(*agent, *icon);
      icon->SetStickToEdge(agent->StickToEdge());
    }
  OnMapUpdated();
}

void RadarManager::PlaceIcon(const IMinimapAgent& agent, MapAgentGraphics& icon) {
  engine::Pose pose = agent.Pose();
  Vec2 position = WorldToMapPosition(pose.Position);
  if (agent.StickToEdge()) position = HoldInside(position, icon);
  icon.SetShown(agent.StickToEdge() || IsInside(position));
  icon.SetAnchoredPosition(position);
  icon.SetLocalRotation(-(Heading(pose.Rotation) + (agent.AddRadarRotation() ? m_Turn : 0)));
}

static Vec2 Turned(const Vec2& p, float degrees) {
  float c = std::cos(degrees * engine::DegToRad), s = std::sin(degrees * engine::DegToRad);
  return {p.x * c - p.y * s, p.x * s + p.y * c};
}

bool RadarManager::IsInside(const Vec2& position) const {
  const engine::ui::RectTransform& window = *m_Panel->RootTransform;
  if (m_Round) return engine::Length(position) < window.Width() / 2;
  return std::abs(position.x) < window.Width() / 2 && std::abs(position.y) < window.Height() / 2;
}

// The window turns, its frame doesn't: icons are held inside the frame.
Vec2 RadarManager::HoldInside(const Vec2& position, const MapAgentGraphics& icon) const {
  const engine::ui::RectTransform& window = *m_Panel->RootTransform;
  float strip = m_Panel->FlurTransform ? m_Panel->FlurTransform->Height() : 0;
  float left = m_EdgePadding.x, right = m_EdgePadding.y, top = m_EdgePadding.z;
  float bottom = m_EdgePadding.w + std::nearbyint(icon.Rect().Height() / 2 + strip);
  Vec2 half{window.Width() / 2, window.Height() / 2}, framed = Turned(position, m_Turn);
  if (m_Round) {
    float reach = half.x - left, length = Length(framed);
    if (length > reach) framed = framed * (reach / length);
  } else {
    framed = {std::clamp(framed.x, left - half.x, half.x - right), std::clamp(framed.y, bottom - half.y, half.y - top)};
  }
  return Turned(framed, -m_Turn);
}

void RadarManager::UpdateNetworkedCar(IMinimapAgent& agent, MapAgentGraphics& icon) {
  if (agent.IsCourier()) {
    if (std::exchange(icon.IsCourierViewEnabled, true)) return;
    if (icon.IsPoliceFlashLightEnabled()) icon.PoliceAnimationStop();
    icon.SetImage(m_Map->CourierPlayerIcon);
    icon.SetColor(Multiplayer::Common::GameEvents::Const::MINIMAP_ICON_COLOR_PLAYER_COURIER);
    agent.SetCourierView(true);
    if (!icon.IsBlinking()) icon.BlinkAnimationPlay();
  } else {
    agent.SetCourierView(false);  // also lets its icon turn again, which the full-screen map stops for police lights
    if (!std::exchange(icon.IsCourierViewEnabled, false)) return;
    icon.SetImage(agent.MapIcon());
    icon.SetColor(agent.IconColor());
    if (icon.IsBlinking()) icon.BlinkAnimationStop();
  }
}

}  // namespace Drav::Gameplay::Minimap
