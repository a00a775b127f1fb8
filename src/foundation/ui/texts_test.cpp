// Fonts by language, and the text field of a page.
#include "engine/platform/files.h"
#include "engine/ui/input_field.h"
#include "engine/ui/theme.h"
#include "foundation/ui/testing.h"
#include "foundation/ui/text_settings.h"
#include "foundation/ui/web_gl_styled_input.h"

using namespace engine;
using namespace Drav::UI;
using ui::Stage;

// The width of the same words tells which font is in use, because the fonts compared here differ
// in width.
TEST_CASE("labels take the font of their language, and the start installs fonts and gradients") {
  Stage stage;
  std::string fonts;
  ReadFile("content/fonts.json", fonts);
  content.AddFile("content/fonts.json", fonts);
  SceneObject& label = MakePart(R"({ "text": null, "style": "heading", "FontLocalize": {} })", &stage.Root().Object());
  auto& text = *label.Get<ui::Text>();
  text.Show("<gradient=Currency Gray>Wide words</gradient>");
  float own = text.Wanted(0).x;
  // "Wide words" has 4 + 1 + 5 = 10 characters; the tags don't count.
  CHECK(text.CharacterCount() == 10);  // also while the gradient is unknown
  localization.SetLanguage("ru");
  CHECK(text.Wanted(0).x < own);
  // The language changes back while the label is off and hears no event, so the next check proves
  // that enabling it catches up.
  label.SetActive(false);
  localization.SetLanguage("en");
  label.SetActive(true);
  CHECK(text.Wanted(0).x == own);

  using Drav::AddressableTextSettings;
  // The blank address among the gradients must be skipped, not fail the task.
  CHECK(!AddressableTextSettings::ResolveTextSettings("ui/text_settings", "ui/cyrillic_font", {" ", "Currency Gray"})
             .Failed());
  text.Show("<gradient=Currency Gray>Wide words");
  // Narrower without any change of language: the label follows the new default font of the theme.
  CHECK(text.Wanted(0).x < own);
  // Color and Low differ only if the gradient was found.
  CHECK(text.Layout().Pieces[0].Color != text.Layout().Pieces[0].Low);
  LogCapture log;
  CHECK(AddressableTextSettings::ResolveTextSettings("ui/text_settings", "ui/default_font", {"no such gradient"})
            .Failed());
  // The default font is installed before the gradients are looked up, so it has changed although
  // the task failed.
  CHECK(ui::theme.DefaultFont == ui::FontFamily());
  content.ForgetProblems();
  world.Quit();
}

TEST_CASE("what a player types into the page's text field goes into the game's") {
  using namespace WebGLStyledInput;
  // Stands in for the web page: it keeps the id of the input on show, with 0 for none, and the
  // last text it was sent.
  struct Page : IInputPage {
    int Shown = 0;
    std::string Text;
    void CreateInput(const InputOverlay& overlay) override { Shown = overlay.inputId; }
    void HideInput(int) override { Shown = 0; }
    void SetValue(int, const std::string& value) override { Text = value; }
    std::string GetValue(int) override { return {}; }
  } page;
  Stage stage;
  WebGLInputHelper::UsePage(&page);
  content.AddFile("page.json", R"({ "WebGLInputStyleDefault": { "WebGLInputStyle": null } })");
  auto& field =
      *MakePart(R"({ "input": null, "at": "center", "width": 200, "type": "Alphanumeric" })", &stage.Root().Object())
           .Get<ui::InputField>();
  std::string submitted;
  field.OnSubmit.Add([&](const std::string&) { submitted = field.Value(); });
  stage.Click(field);
  REQUIRE(page.Shown != 0);
  // An id other than the open one must leave the field alone.
  WebGLInputHelper::OnMobileInputChange(page.Shown + 1, "of another field");
  CHECK(field.Value() == "");
  WebGLInputHelper::OnMobileInputChange(page.Shown, "Ёж <b>7");
  // Alphanumeric keeps letters and digits, so the space and both angle brackets drop out, and the
  // filtered text goes back to the page.
  CHECK(field.Value() == "Ёжb7");  // a phone gets no more past the field than keys do
  CHECK(page.Text == "Ёжb7");
  field.SetValue("Ёжb7 and more");
  // Text set by the game keeps its spaces, unlike typed text.
  CHECK(page.Text == "Ёжb7 and more");
  WebGLInputHelper::OnMobileInputAction(page.Shown, "hello");
  CHECK(submitted == "hello");
  CHECK(page.Shown == 0);
  // The page is a local variable, so the helper has to let go of it before the test returns.
  WebGLInputHelper::UsePage(nullptr);
  world.Quit();
}
