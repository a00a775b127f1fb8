/*
 * Display and Hide drive three containers, and after either call at most one of them is switched
 * on. Each container fills its own texts from the plate.
 */
#pragma once
// A registration plate in the interface, with a layout for each kind.
#include "engine/ui/graphics.h"
#include "records/number_plates.h"

namespace Kelto::NumberPlateSystem {

enum class TextNumberType : int32_t { Full, Separated };
ENUM(TextNumberType, Full, Separated)

struct SeparatorText {
  CLASS(SeparatorText, void)
  engine::Ref<engine::ui::Text> text;
  int maxLength = -1;  // characters; -1: all that are left
};

class NumberPlateUI : public engine::Component {
  CLASS(NumberPlateUI, engine::Component)
 public:
  // _objectVariant has to be set before any use, while _textArea may be missing.
  class ContainerUI {
    CLASS(ContainerUI, void)
   public:
    bool IsActive() const { return _objectVariant->ActiveSelf(); }
    void IsActive(bool active) { _objectVariant->SetActive(active); }
    void SetData(const Drav::VehicleManagment::NumberPlateData& plate);

   private:
    void SetSeparatedTexts(const std::string& number);

    engine::Ref<engine::SceneObject> _objectVariant;
    // Decides where the number goes: Full writes to _fullTextNumber, Separated spreads it over
    // _separatedTexts in their order.
    TextNumberType _textNumberType = TextNumberType::Full;
    engine::Ref<engine::ui::Text> _fullTextNumber, _textArea;
    std::vector<SeparatorText> _separatedTexts;
  };

  void Display(const Drav::VehicleManagment::NumberPlateData& plate);
  void Hide();

 private:
  ContainerUI _simple, _standard, _square;
};

}  // namespace Kelto::NumberPlateSystem
