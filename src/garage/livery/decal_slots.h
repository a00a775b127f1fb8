#pragma once
// The cards that show one decal each.
#include "customisation/livery/livery_painter_manager.h"
#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"
#include "foundation/helpers.h"
#include "foundation/text_helper.h"

namespace Kelto::LiveryCreatorSystem {

class DecalImageUI : public engine::Component {  // a decal's picture, and what stands for it until it is there
  CLASS(DecalImageUI, engine::Component)
 public:
  void DisplayDecal(const LiveryDecalConfig* config, const engine::Color& color = {});  // none: it is empty

 private:
  engine::Ref<engine::ui::Image> _image;
  engine::Ref<engine::SceneObject> _loading;
  const LiveryDecalConfig* _decalDisplayed = nullptr;
  Drav::NewestLoad _load;
};

class DecalFrame : public engine::ui::Graphic {  // around a selected decal: seen on any paint, and it hides nothing
  CLASS(DecalFrame, engine::ui::Graphic)
 public:
  void Paint(engine::ui::Painter& painter, engine::Vec2 size) override;
};

class PainterSlotUIBase : public engine::Component {  // on a button
  CLASS(PainterSlotUIBase, engine::Component)
 public:
  engine::Event<PainterSlotUIBase&> OnClick;  // not while it is selected

  virtual int DecalID() const = 0;
  int Index() const { return _index; }
  bool IsSelected() const { return _isSelected; }
  void IsSelected(bool selected);

 protected:
  void OnCreate() override;

  engine::Ref<DecalImageUI> _imageDecal;
  int _index = -1;

 private:
  void OnClickButton();
  bool _isSelected = false;
};

class PainterDecalShopSlotUI : public PainterSlotUIBase {
  CLASS(PainterDecalShopSlotUI, PainterSlotUIBase)
 public:
  void Display(int index, const LiveryDecalConfig& config);
  const LiveryDecalConfig* CurrentConfig() const { return _currentConfig; }
  int DecalID() const override { return _currentConfig ? _currentConfig->UniqueID() : 0; }

 private:
  engine::Ref<engine::ui::Text> _textInfo;  // how to get it, while the player doesn't have it
  Drav::UniversalString _stringReceive;
  const LiveryDecalConfig* _currentConfig = nullptr;
};

class PainterDecalLayerSlotUI : public PainterSlotUIBase {
  CLASS(PainterDecalLayerSlotUI, PainterSlotUIBase)
 public:
  void Display(int index, const DecalData& decal);
  const DecalData& Decal() const { return _decal; }
  int DecalID() const override { return _decal.decalID; }

 private:
  DecalData _decal;
};

class DecalSelectorUI : public engine::Component {  // the whole catalogue
  CLASS(DecalSelectorUI, engine::Component)
 public:
  engine::Event<const LiveryDecalConfig*> OnSelectConfig;  // none: the player closed it

  void Show();
  void Hide() { _canvas->SetActive(false); }
  void DisplaySlots();
  void TrySelectDecal(const LiveryDecalConfig* config);
  void Cancel();

 private:
  void OnCreate() override { Hide(); }

  engine::Ref<engine::SceneObject> _canvas;
  engine::Ref<engine::ui::List> _slotsParent;
};

class DecalSelectorSlotUI : public engine::Component {
  CLASS(DecalSelectorSlotUI, engine::Component)
 public:
  void Display(DecalSelectorUI& selector, const LiveryDecalConfig& config);
  void Choose();

 private:
  engine::Ref<DecalImageUI> _imageDecal;
  engine::Ref<DecalSelectorUI> _selector;
  const LiveryDecalConfig* _config = nullptr;
};

class EditorLiveryPainterSlotUI : public engine::Component {  // a place for a decal, empty or filled
  CLASS(EditorLiveryPainterSlotUI, engine::Component)
 public:
  engine::Event<EditorLiveryPainterSlotUI&> OnAddClick, OnSelectClick, OnDeleteClick, OnChangeClick;

  void Display(int index, const DecalData& decal);
  void DisplayAsEmpty();
  void Display();
  void Select(bool isSelected);

  const DecalData& Decal() const { return _decal; }
  int Index() const { return _index; }  // -1 when it is empty
  bool IsEmpty() const { return _isEmpty; }
  bool IsSelected() const { return _isSelected; }

 private:
  void OnCreate() override;
  void OnDisable() override { _imageDecal->DisplayDecal(nullptr); }

  engine::Ref<DecalImageUI> _imageDecal;
  engine::Ref<engine::ui::Button> _buttonAdd, _buttonSelect, _buttonDelete, _buttonChange;
  engine::Ref<engine::SceneObject> _blockEmpty, _blockNotEmpty, _blockSelected, _blockNotSelected;
  DecalData _decal;
  int _index = -1;
  bool _isEmpty = true, _isSelected = false;
};

}  // namespace Kelto::LiveryCreatorSystem
