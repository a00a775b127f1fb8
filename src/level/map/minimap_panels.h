#pragma once
// The parts of the maps: the full-screen panel with its list of places, the icons, and the menu of an agent.
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "foundation/ui/ui_animator.h"

namespace Drav::Gameplay::Minimap {

struct IMinimapAgent;
namespace Navigation {
class NavigationUILineRendererController;
}

enum class Options : uint8_t { None = 0, KickPlayer = 1 };
ENUM(Options, None, KickPlayer)
struct OptionsExtensions {
  static std::string ToLocalString(Options option);  // throws std::out_of_range
};

class MapAgentGraphics : public engine::Component {
  CLASS(MapAgentGraphics, engine::Component)
 public:
  bool StickToEdge = false, IsCourierViewEnabled = false;
  int Priority = 0;

  void Initialize(engine::ui::Picture picture, const engine::Color& color, int priority, engine::SceneObject* parent);
  void Release();
  void SetStickToEdge(bool stick) { StickToEdge = stick; }
  void SetShown(bool shown);  // what is outside a radar isn't
  void SetAnchoredPosition(const engine::Vec2& position);
  void SetLocalRotation(float degrees);  // counter-clockwise
  void SetAsFirstSibling() { Object().SetSiblingIndex(0); }
  void SetAsLastSibling() { Object().SetSiblingIndex(Object().Parent()->ChildCount() - 1); }
  void SetImage(engine::ui::Picture picture) { m_Image->Show(picture); }
  void SetColor(const engine::Color& color) { m_Image->SetColor(color); }
  engine::ui::RectTransform& Rect() const { return *Get<engine::ui::RectTransform>(); }
  void BlinkAnimationPlay() { Play(*m_BlinkAnimation); }
  void BlinkAnimationStop() { Stop(*m_BlinkAnimation); }
  bool IsBlinking() const { return m_BlinkAnimation->IsPlaying(); }
  void PoliceAnimationPlay() { Play(*m_PoliceFlashLightAnimation); }
  void PoliceAnimationStop() { Stop(*m_PoliceFlashLightAnimation); }
  bool IsPoliceFlashLightEnabled() const { return m_PoliceFlashLightAnimation->IsPlaying(); }

 private:
  void Play(Drav::UI::KeyAnimation& animation);
  void Stop(Drav::UI::KeyAnimation& animation);
  engine::Ref<engine::ui::Image> m_Image;
  engine::Ref<Drav::UI::CanvasGroupAnimation> m_BlinkAnimation;
  engine::Ref<Drav::UI::ImageColorAnimation> m_PoliceFlashLightAnimation;
  engine::Ref<engine::SceneObject> m_DefaultParent;
};

class MinimapAgentsListItem : public engine::Component {
  CLASS(MinimapAgentsListItem, engine::Component)
 public:
  MinimapAgentsListItem& SetName(const std::string& name);
  MinimapAgentsListItem& SetIcon(engine::ui::Picture icon);
  MinimapAgentsListItem& SetIconColor(const engine::Color& color);
  MinimapAgentsListItem& SetAgent(const IMinimapAgent* agent);
  void AddOnClick(std::function<void(MinimapAgentsListItem&, const IMinimapAgent*)> onClick);
  void Release();
  void PoliceAnimationPlay() { m_PoliceFlashLightAnimation->Play(); }
  void PoliceAnimationStop() { m_PoliceFlashLightAnimation->Stop(); }
  bool IsPoliceFlashLightEnabled() const { return m_PoliceFlashLightAnimation->IsPlaying(); }

 protected:
  void OnDisable() override;

 private:
  engine::Ref<engine::ui::Text> m_TextName;
  engine::Ref<engine::ui::Image> m_ImageIcon;
  engine::Ref<Drav::UI::ImageColorAnimation> m_PoliceFlashLightAnimation;
  engine::Connections m_Clicks;
  const IMinimapAgent* m_Agent = nullptr;
};

class MinimapAgentsList : public Drav::UI::BasePanel {
  CLASS(MinimapAgentsList, Drav::UI::BasePanel)
 public:
  engine::Ref<engine::SceneObject> Content;
};

class MinimapPanel : public Drav::UI::BasePanel {
  CLASS(MinimapPanel, Drav::UI::BasePanel)
 public:
  engine::Ref<engine::ui::RectTransform> RootTransform;         // the window
  engine::Ref<engine::ui::RectTransform> MinimapTransform;      // the picture in it
  engine::Ref<engine::ui::RectTransform> AgentsTransform;       // above it, neither moved nor scaled
  std::vector<engine::Ref<engine::SceneObject>> MinimapObject;  // shown when the opening is over
  engine::Ref<MinimapAgentsList> AgentsListPanel;
  engine::Ref<engine::ui::Button> ButtonExit;
  engine::Ref<engine::ui::Text> TextRegionName;
  engine::Ref<Navigation::NavigationUILineRendererController> NavigationLineRendererCreator;
  engine::Event<> OnShowPanel;

  using BasePanel::Open;
  BasePanel& Open() override;

 private:
  engine::Task<void> ShowContent();
};

class MinimapOptionItem : public engine::Component {
  CLASS(MinimapOptionItem, engine::Component)
 public:
  MinimapOptionItem& SetOption(Options option);
  MinimapOptionItem& SetName(const std::string& name);
  void AddOnClick(std::function<void(Options)> onClick);
  void Release() { m_Clicks.Clear(); }

 private:
  engine::Ref<engine::ui::Text> m_TextName;
  Options m_Option = Options::None;
  engine::Connections m_Clicks;
};

// The menu of one agent, shown beside its icon or its row in the list.
class MinimapOptionPanel : public Drav::UI::BasePanel {
  CLASS(MinimapOptionPanel, Drav::UI::BasePanel)
 public:
  using OnOption = std::function<void(const IMinimapAgent&, Options)>;
  void OpenWith(const IMinimapAgent& agent, engine::ui::RectTransform& target, OnOption onClick);
  void Close() override;

 private:
  engine::Routine WatchOutside();
  engine::Ref<engine::ui::RectTransform> m_Pivot;
  engine::Vec2 m_Offset;
  engine::Ref<MinimapOptionItem> m_TemplateButton;
  engine::Ref<engine::SceneObject> m_Content;
  std::vector<engine::Ref<MinimapOptionItem>> m_Items;
  const IMinimapAgent* m_Agent = nullptr;
  OnOption m_OnClick;
  engine::RoutineHandle m_Watch;
};

}  // namespace Drav::Gameplay::Minimap
